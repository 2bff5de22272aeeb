// One file of a package: a name, bytes and links. Derive from OPCPart for bytes that come as a stream, from OPCXMLPart
// for a document that the part writes of itself.
#pragma once

#include "qvx/opc/Relationships.h"
#include "qvx/xml/Ownership.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/PerhapsOwned.h"

#include <optional>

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

    // A new one each time, the caller's; null when there are no bytes. One that was set is read again from where it stood
    // then; one that can't go back is refused.
    virtual QVXCore::QVXInputStream* getInputStream();
    // Without a size, the stream is asked for it.
    virtual void setInputStream(QVXCore::QVXInputStream* stream, std::uint64_t size, bool own);
    std::uint64_t size() const { return size_; }
    virtual void write(QVXCore::QVXOutputStream& out); // the same bytes

private:
    QVXCore::QVXString path_, name_;
    std::uint64_t size_ = 0;
    QVXCore::PerhapsOwned<QVXCore::QVXInputStream> stream_;
    std::optional<std::uint64_t> left_; // in it when it was first read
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

// Puts another part in the place of one that its holder owns and links to. The one before is the caller's.
template<class Part, class Type> // a text, which destructors must not copy: that may fail
Part* exchangePart(OPCRelationshipContainer& holder, Held<Part>& held, Part* part, const Type& type)
{
    if (part && held.get() == part) return nullptr;
    if (held) holder.deleteRelationshipsByTarget(held.get());
    Part* const before = held.release();
    held.reset(part, true);
    if (part) holder.addRelationship(part, type);
    return before;
}

// Puts another part in the place of one that its holder links to. The new one takes over the old one's links.
template<class Part> void replacePart(
    OPCRelationshipContainer& holder, Held<Part>& held, Part* part, bool own, const QVXCore::QVXString& type)
{
    if (held.get() == part) return held.reset(part, own);
    if (held) {
        holder.deleteRelationshipsByTarget(held.get());
        for (const OPCRelationship& relationship : held->allRelationships())
            part->addRelationship(
                {relationship.type, relationship.target, {}, relationship.external, relationship.part});
    }
    held.reset(part, own);
    holder.addRelationship(part, type);
}

}
