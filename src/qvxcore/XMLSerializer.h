// Writes an XML document, in order, as UTF-8 and without any whitespace of its own.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/String.h"
#include "qvxcore/UUID.h"

#include <concepts>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace QVXCore {

template<class T>
concept XMLNumber = std::same_as<T, int> || std::same_as<T, std::int64_t> || std::same_as<T, std::uint64_t> ||
    std::same_as<T, float> || std::same_as<T, double>;

// A prefix stands directly before its name and brings its own colon. A name that XML does not allow is refused. Texts may
// hold any character: what XML cannot hold becomes U+FFFD.
class QVXXMLSerializer : public QVXCoreMemory {
public:
    // The provider makes identifiers for objects that still have none when they are written.
    explicit QVXXMLSerializer(QVXUUID& provider);
    virtual ~QVXXMLSerializer();

    // The stream stays the caller's, and must live until it is detached. Only detach can tell that the last bytes did
    // not arrive. An open document goes on in the next stream.
    void attach(QVXOutputStream* stream);
    void detach();
    class Attachment;

    bool isAtStart() const { return starts_.empty(); } // no element is open
    void emitXMLHeader();
    void startElement(const QVXString& name, const QVXString& prefix = {});

    // Directly after startElement. An empty value writes nothing, nor does a namespace (with the prefix "xmlns:") that is
    // declared here or further out. Numbers have to be finite.
    void addAttribute(const QVXString& name, const QVXString& value, const QVXString& prefix = {});
    template<XMLNumber Number>
    void addAttribute(const QVXString& name, const Number* values, std::uint64_t count, const QVXString& prefix = {});
    template<XMLNumber Number> void addAttribute(const QVXString& name, Number value, const QVXString& prefix = {})
    {
        addAttribute(name, &value, 1, prefix);
    }

    void addCData(const QVXString& text);         // once, directly after the attributes
    void insertXMLStream(QVXInputStream* stream); // ready-made UTF-8 XML, to the end of the stream
    void endElement();

    std::function<void(const QVXString& name)> onElement; // hears of each that is started, and may refuse it

    const QVXString& nextUUID(bool compact) { return provider_.next(compact); }

private:
    class XMLOutputStream;

    QVXUUID& provider_;
    struct Namespace {
        std::size_t depth; // of its element
        std::u16string prefix, uri;
    };
    bool declare(const QVXString& prefix, const QVXString& uri);
    void closeElement();

    std::unique_ptr<XMLOutputStream> stream_;
    bool startTagOpen_ = false;
    std::u16string names_; // of the open elements, one behind the other
    std::vector<std::size_t> starts_;
    std::vector<Namespace> namespaces_; // of the open elements
};

// Attaches a stream until finish. Without that, as when an exception is on its way, the stream gets nothing more, and
// the elements opened since are forgotten: the serializer is ready for the next document.
class QVXXMLSerializer::Attachment {
public:
    Attachment(QVXXMLSerializer& serializer, QVXOutputStream& stream);
    ~Attachment();
    Attachment(const Attachment&) = delete;
    Attachment& operator=(const Attachment&) = delete;

    void finish(); // detaches, and throws when the last bytes did not arrive

private:
    QVXXMLSerializer& serializer_;
    std::size_t open_; // elements, from before
    bool startTagOpen_;
    bool finished_ = false;
};

}
