// The contents of a drawing, for those in the host who read, write and draw it.
#pragma once

#include "host/api/Entities.h"
#include "host/api/Layouts.h"
#include "host/api/Paths.h"

#include <map>

namespace host {

// The bits of ZqDbDatabase::dbmod. Another view is saved, but nobody is asked about it.
constexpr int objectsChanged = 1;
constexpr int viewChanged = 16;

}

struct ZqDbDatabase::Contents {
    explicit Contents(ZqDbDatabase& database); // with what every drawing has
    ~Contents();
    Contents(const Contents&) = delete;
    Contents& operator=(const Contents&) = delete;
    void moveTo(ZqDbDatabase& database); // its ids lead there from now on

    // The kinds of objects with names. The first five lie in tables, in the order of the file; the others in
    // dictionaries.
    enum Kind {
        linetypes,
        textStyles,
        materials,
        layers,
        blocks,
        images, // the first of zqFileReferenceKeys, which all have names of their own
        pageSetups = images + std::size(zqFileReferenceKeys),
        layouts,
        overrides,
        kindCount
    };
    ZqArray<ZqDbObjectId> tables[images];

    // In a linked drawing, model space of the drawing that is open and shows it. Else null.
    ZqDbObjectId shownIn;

    // How much there is to draw.
    struct Cost {
        uint64_t strokes = 0;
        int depth = 0; // how deep blocks stand within blocks
    };
    std::map<ZqDbObjectId, Cost> costs; // of blocks and the contents of layouts, without linked drawings
    Cost modelCost;                     // with them

    ZqArray<ZqDbObjectId> fieldTexts; // held by the file; each sheet brings those of linked drawings up to date

    // The drawing's file and all that are linked to it, as they were before they were read; missing ones, too.
    std::map<ZqString, ZqFileState> files;
    size_t fileHash = 0; // the bytes of its own file, as they were read or saved

    // The values that the file keeps for variables which have others for this run.
    std::map<ZqText, int> ownValues;

    ZqDbObject* find(ZqDbObjectId id) const; // null when there is none
    void erase(ZqDbObjectId id);

    // For an object that is known to be there, and to be a T.
    template<class T> T& get(ZqDbObjectId id) const { return static_cast<T&>(*find(id)); }

    // Takes an object in. One without a handle gets the next free one as soon as somebody asks for a handle.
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

    // Gives all objects their handles. Answers null, or one of two objects that came with the same.
    ZqDbObjectId settleHandles();

    // An object with a name gets a handle that follows from it, so that it is the same in every session without being
    // saved.
    static uint64_t handleFor(uint64_t owner, ZqText name);
    static constexpr uint64_t firstNamed = uint64_t(1) << 40; // the handles below are for entities

private:
    struct Place {
        std::unique_ptr<ZqDbObject> object;
        uint64_t handle;
    };

    ZqDbObjectId idOf(size_t place) const { return {number_ << 32 | place}; }

    ZqDbDatabase* database_;
    const uint64_t number_; // of the drawing; the upper half of its ids
    ZqArray<Place> places_;
    ZqArray<uint32_t> byHandle_; // the places, sorted by handle; fewer when some have joined since
};

namespace host {

using Contents = ZqDbDatabase::Contents;
using Kind = Contents::Kind;

}
