// How the host stores the objects of a drawing. Modules use host/api/Database.h instead.
#pragma once

#include "host/api/Entities.h"
#include "host/api/Layouts.h"
#include "host/api/Paths.h"

#include <map>
#include <optional>

namespace host {

// The bits of ZqDbDatabase::dbmod. A changed view is saved with the drawing, but doesn't count as an unsaved change.
constexpr int objectsChanged = 1;
constexpr int viewChanged = 16;

}

struct ZqDbDatabase::Contents {
    explicit Contents(ZqDbDatabase& database); // creates the objects that every drawing has, such as layer 0
    ~Contents();
    Contents(const Contents&) = delete;
    Contents& operator=(const Contents&) = delete;

    // Must be called after another database has taken over these contents, so that object ids find it.
    void setDatabase(ZqDbDatabase& database);

    // The kinds of named objects. Those of the first five kinds are stored in tables, in the order of the file, and the
    // others in dictionaries.
    enum Kind {
        linetypes,
        textStyles,
        materials,
        layers,
        blocks,
        images, // the first kind of file reference; the others follow in the order of zqFileReferenceKeys
        pageSetups = images + std::size(zqFileReferenceKeys),
        layouts,
        overrides, // page setups in the extension of a layout
        kindCount
    };
    ZqArray<ZqDbObjectId> tables[images];

    // Only set in a linked drawing: the model space of the drawing that the user opened.
    ZqDbObjectId shownIn;

    // How much there is to draw. host/drawing/LinkCosts.h has the limits.
    struct Cost {
        uint64_t strokes = 0;
        int depth = 0; // levels of nested blocks
    };
    std::map<ZqDbObjectId, Cost> costs; // by block or layout contents, without linked drawings
    Cost modelCost;                     // of model space, with linked drawings

    // All texts in the file that have a field. Drawings that link to this one use the list to update them.
    ZqArray<ZqDbObjectId> fieldTexts;

    // The files of this drawing and of all linked drawings, including missing ones, as they were just before they were
    // read. Images are not included.
    std::map<ZqString, ZqFileState> files;

    // Hashes of the file that was read, unless it was a pipe, and of all files and pipes to which the drawing was saved.
    std::map<ZqString, size_t> hashes;

    // The state of the drawing's own file when it could not be read again. While the file stays like that, refresh()
    // fails without another error message. Each command resets this.
    std::optional<ZqFileState> unreadable;

    // The names of selected layouts that no longer existed when the drawing was read again. Empty once the user has
    // been told or has selected other layouts.
    ZqString missingLayouts;

    // The values to save for variables that have another value during this run only.
    std::map<ZqText, int> valuesToSave;

    ZqDbObject* find(ZqDbObjectId id) const; // null when there is none
    void erase(ZqDbObjectId id);

    // The object must exist and be a T: nothing is checked.
    template<class T> T& get(ZqDbObjectId id) const { return static_cast<T&>(*find(id)); }

    // With handle 0, the object gets a free handle later, when assignHandles() is called.
    ZqDbObjectId add(std::unique_ptr<ZqDbObject> object, uint64_t handle = 0);

    template<class T> T& make(uint64_t handle)
    {
        auto object = std::make_unique<T>();
        T& made = *object;
        add(std::move(object), handle);
        return made;
    }
    template<class T> T& makeRecord(Kind table, ZqText name)
    {
        T& record = make<T>(handleFor(table, name));
        record.name = name;
        tables[table].push_back(record.objectId());
        return record;
    }
    ZqDbLayout& makeLayout(ZqText name, bool model);

    uint64_t handleOf(ZqDbObjectId id);
    ZqDbObjectId byHandle(uint64_t handle);

    // Assigns all missing handles. If two objects were added with the same handle, returns one of them, else null.
    ZqDbObjectId assignHandles();

    // The handle of a named object is a hash of its name and its owner's handle. So it is the same in every session
    // without being saved.
    static uint64_t handleFor(uint64_t owner, ZqText name);
    static constexpr uint64_t firstNamedHandle = uint64_t(1) << 40; // smaller handles are for entities

private:
    struct Place {
        std::unique_ptr<ZqDbObject> object;
        uint64_t handle;
    };

    ZqDbObjectId idOf(size_t place) const { return {number_ << 32 | place}; }

    ZqDbDatabase* database_;
    const uint64_t number_; // of the drawing: the upper 32 bits of its object ids
    ZqArray<Place> places_;
    ZqArray<uint32_t> byHandle_; // indices of places_, sorted by handle; shorter than places_ when out of date
};

namespace host {

using Contents = ZqDbDatabase::Contents;
using Kind = Contents::Kind;

}
