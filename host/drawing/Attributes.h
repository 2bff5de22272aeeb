// The attributes of an element that is being read, and the names that they may refer to.
#pragma once

#include "host/drawing/Contents.h"
#include "host/drawing/Values.h"

#include <map>
#include <stdexcept>

namespace host {

std::string inQuotes(std::string_view text); // and cut, if it is long

// The names so far. Letter case is ignored.
class Names {
public:
    // The place for the id of a new name. What every drawing has may be described once.
    ZqDbObjectId& define(Kind kind, std::string_view name);
    void addKnown(Kind kind, ZqText name, ZqDbObjectId id, bool mayBeDescribed);
    void forget(Kind kind) { known_[kind].clear(); }

    ZqDbObjectId find(Kind kind, std::string_view name);
    bool has(Kind kind, std::string_view name) const;

private:
    struct Entry {
        ZqDbObjectId id;
        bool isDescribed = false;
    };
    std::map<ZqString, Entry> known_[Contents::kindCount];

    // Neighbours are mostly alike, on the same layer for instance.
    struct {
        std::string name;
        ZqDbObjectId id;
    } last_[Contents::kindCount];
};

// Each attribute is taken once, and in the end none may remain.
class Attributes {
public:
    explicit Attributes(Names& names) : names_(names) {}

    void start(const char** list);
    void finish() const;

    const char* take(const char* name); // null when there is none
    const char* takeNeeded(const char* name);
    const char* find(const char* name) const; // taken or not; null when there is none

    template<class T> void may(const char* name, T&& field, std::string_view)
    {
        if (const char* const text = take(name)) convert(name, text, [&] { read(text, field); });
    }
    template<class T> void need(const char* name, T&& field)
    {
        const char* const text = takeNeeded(name);
        convert(name, text, [&] { read(text, field); });
    }

    void may(const char* name, Kind kind, ZqDbObjectId& id, std::string_view)
    {
        if (const char* const text = take(name)) convert(name, text, [&] { id = names_.find(kind, text); });
    }
    void need(const char* name, Kind kind, ZqDbObjectId& id)
    {
        const char* const text = takeNeeded(name);
        convert(name, text, [&] { id = names_.find(kind, text); });
    }
    void may(const char* name, Kind kind, ZqArray<ZqDbObjectId>& ids);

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
    uint64_t taken_ = 0; // a bit for each
};

}
