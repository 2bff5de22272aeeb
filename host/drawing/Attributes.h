// The attributes of the XML element that is being read, and the named objects that they may refer to.
#pragma once

#include "host/drawing/Contents.h"
#include "host/drawing/Values.h"

#include <map>
#include <stdexcept>

namespace host {

std::string inQuotes(std::string_view text); // long texts are truncated

// The named objects that the file has defined so far. Letter case is ignored.
class Names {
public:
    // Registers a name that the file defines, and returns its id. For a new object, the id is null and the caller sets
    // it. Throws if the name is already defined.
    ZqDbObjectId& define(Kind kind, std::string_view name);

    // Registers a built-in object, such as layer 0. If `canBeDefined` is true, the file can define it to change it.
    void addKnown(Kind kind, ZqText name, ZqDbObjectId id, bool canBeDefined);
    void forget(Kind kind) { known_[kind].clear(); }

    ZqDbObjectId find(Kind kind, std::string_view name);
    bool has(Kind kind, std::string_view name) const;

private:
    bool isOtherFile(std::string_view name) const; // a file reference, but not to an image

    struct Entry {
        ZqDbObjectId id;
        bool isDefined = false;
    };
    std::map<ZqString, Entry> known_[Contents::kindCount];

    // The result of the last lookup, because neighbouring entities mostly use the same names.
    struct {
        std::string name;
        ZqDbObjectId id;
    } last_[Contents::kindCount];
};

// Each attribute is consumed when it is read. finish() throws if the element has one that was never asked for.
class Attributes {
public:
    explicit Attributes(Names& names) : names_(names) {}

    void start(const char** list);
    void finish() const;

    const char* take(const char* name);         // null when there is none
    const char* takeRequired(const char* name); // throws when there is none
    const char* find(const char* name) const;   // also finds consumed attributes; null when there is none

    // These read attributes into a field. The unnamed parameter of an optional attribute is its default, which only the
    // writer uses.
    template<class T> void optional(const char* name, T&& field, std::string_view)
    {
        if (const char* const text = take(name)) convert(name, text, [&] { read(text, field); });
    }
    template<class T> void required(const char* name, T&& field)
    {
        const char* const text = takeRequired(name);
        convert(name, text, [&] { read(text, field); });
    }

    void optional(const char* name, Kind kind, ZqDbObjectId& id, std::string_view)
    {
        if (const char* const text = take(name)) convert(name, text, [&] { id = names_.find(kind, text); });
    }
    void required(const char* name, Kind kind, ZqDbObjectId& id)
    {
        const char* const text = takeRequired(name);
        convert(name, text, [&] { id = names_.find(kind, text); });
    }
    void optional(const char* name, Kind kind, ZqArray<ZqDbObjectId>& ids);

private:
    template<class F> static void convert(const char* name, const char* text, F&& work)
    {
        try {
            work();
        } catch (const std::runtime_error& error) {
            throw std::runtime_error(name + ('=' + inQuotes(text)) + ": " + error.what());
        }
    }

    Names& names_;
    const char** list_ = nullptr;
    size_t count_ = 0;
    uint64_t taken_ = 0; // one bit for each attribute
};

}
