// A part is one file of a package, with a name, content and relationships. Derive from OPCPart if the content comes
// from a stream, and from OPCXMLPart if the part writes itself as an XML document.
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
    virtual QVXCore::QVXString uri() const;             // path and name
    virtual QVXCore::QVXString relationshipUri() const; // of the file that lists the relationships

    // Returns a new stream with the content, which the caller deletes, or null if there is no content. A stream given
    // to setInputStream is always read from the same position. If it cannot seek back there, the second call throws.
    virtual QVXCore::QVXInputStream* getInputStream();
    // Without a size, the stream is asked for it.
    virtual void setInputStream(QVXCore::QVXInputStream* stream, std::uint64_t size, bool own);
    std::uint64_t size() const { return size_; }
    virtual void write(QVXCore::QVXOutputStream& out);

private:
    QVXCore::QVXString path_, name_;
    std::uint64_t size_ = 0;
    QVXCore::PerhapsOwned<QVXCore::QVXInputStream> stream_;
    std::optional<std::uint64_t> left_; // bytes available in stream_ when it was first read
};

class OPCXMLPart : public OPCPart {
public:
    virtual void serializeXML(QVXCore::QVXXMLSerializer& xml) = 0; // with its header

    QVXCore::QVXInputStream* getInputStream() override; // in memory, or a long one in a temporary file
    virtual void setUseTempFile(bool on) { useTempFile_ = on; }
    virtual bool useTempFile() const { return useTempFile_; }
    void write(QVXCore::QVXOutputStream& out) override; // directly, without keeping the document anywhere

private:
    bool useTempFile_ = true;
};

// Replaces a part that `holder` owns and links to. Returns the old part, which now belongs to the caller. `type` is a
// text. It is only converted to a string if there is a new part, because this may throw, and destructors call this
// function with null.
template<class Part, class Type>
Part* exchangePart(OPCRelationshipContainer& holder, Held<Part>& held, Part* part, const Type& type)
{
    if (part && held.get() == part) return nullptr;
    if (held) holder.deleteRelationshipsByTarget(held.get());
    Part* const before = held.release();
    held.reset(part, true);
    if (part) holder.addRelationship(part, type);
    return before;
}

// Replaces a part that `holder` links to. The new part takes over the relationships of the old one.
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
