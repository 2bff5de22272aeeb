// One file of a package: a name, bytes and links. Derive from OPCPart for bytes that come as a stream, from OPCXMLPart
// for a document that the part writes of itself.
#pragma once

#include "qvx/opc/Relationships.h"
#include "qvx/xml/Ownership.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/PerhapsOwned.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace QVXToolkit {

class OPCPart : public OPCRelationshipContainer, public QVXCore::QVXOwnable {
public:
    ~OPCPart() override { _notifyDelete(); }

    virtual void setPath(const QVXCore::QVXString& path) { path_ = path; }
    virtual void setName(const QVXCore::QVXString& name);
    virtual const QVXCore::QVXString& path() const { return path_; }
    virtual const QVXCore::QVXString& name() const { return name_; }
    virtual QVXCore::QVXString uri() const;             // both together
    virtual QVXCore::QVXString relationshipUri() const; // of the part that lists the links

    // A new one each time, the caller's; null when there are no bytes. One that was set is read only once.
    virtual QVXCore::QVXInputStream* getInputStream();
    // Without a size, the stream is asked for it.
    virtual void setInputStream(QVXCore::QVXInputStream* stream, std::uint64_t size, bool own);
    std::uint64_t size() const { return size_; }
    virtual void write(QVXCore::QVXOutputStream& out); // the same bytes

private:
    QVXCore::QVXString path_, name_;
    std::uint64_t size_ = 0;
    QVXCore::PerhapsOwned<QVXCore::QVXInputStream> stream_;
};

class OPCXMLPart : public OPCPart {
public:
    virtual void serializeXML(QVXCore::QVXXMLSerializer& xml) = 0; // with its header

    QVXCore::QVXInputStream* getInputStream() override; // in memory, or a long one in a temporary file
    virtual void setUseTempFile(bool on) { useTempFile_ = on; }
    virtual bool useTempFile() const { return useTempFile_; }
    void write(QVXCore::QVXOutputStream& out) override; // with no such detour

private:
    bool useTempFile_ = true;
};

// Parts in order. Those that it owns go with it; one that somebody else deletes drops out.
template<class Part = OPCPart> class OPCPartContainer : private QVXCore::QVXOwner {
public:
    OPCPartContainer() = default;
    ~OPCPartContainer() override
    {
        for (Part* const part : std::exchange(parts_, {}))
            letGo(this, part);
    }
    OPCPartContainer(const OPCPartContainer&) = delete;
    OPCPartContainer& operator=(const OPCPartContainer&) = delete;

    const std::vector<Part*>& parts() const { return parts_; }
    Part* last() const { return parts_.empty() ? nullptr : parts_.back(); }
    bool contains(const Part* part) const { return std::ranges::find(parts_, part) != parts_.end(); }
    void add(Part* part, bool own)
    {
        parts_.push_back(part);
        hold(this, part, own);
    }
    // Behind another part, or in front of all. False if it is here already, or the other is not.
    bool insert(Part* part, const Part* behind, bool own)
    {
        if (contains(part) || (behind && !contains(behind))) return false;
        parts_.insert(behind ? std::ranges::find(parts_, behind) + 1 : parts_.begin(), part);
        hold(this, part, own);
        return true;
    }
    bool remove(Part* part) // whether it was here; it is the caller's if it was owned
    {
        if (std::erase(parts_, part) == 0) return false;
        if (!part->disown(this, true)) part->unobserve(this);
        return true;
    }

private:
    void ownedObjectDeleted(QVXCore::IQVXOwnable* object) override
    {
        std::erase_if(parts_, [&](Part* part) { return static_cast<QVXCore::IQVXOwnable*>(part) == object; });
    }

    std::vector<Part*> parts_;
};

// Puts another part in the place of one that its holder links to. The new one takes over the old one's links.
template<class Part> void replacePart(OPCRelationshipContainer& holder, QVXCore::PerhapsOwned<Part>& held, Part* part,
    bool own, const QVXCore::QVXString& type)
{
    if (held.get() == part) return;
    if (held) {
        holder.deleteRelationshipsByTarget(held.get());
        for (const OPCRelationship& relationship : held->allRelationships())
            part->addRelationship(
                {relationship.type, relationship.target, {}, relationship.external, relationship.part});
    }
    held = {part, own};
    holder.addRelationship(part, type);
}

}
