// Writes an XML document from start to end, as UTF-8 and without adding any whitespace.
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

// Prefixes must include their colon. Names that XML does not allow throw an exception, and so do texts with an unpaired
// lead surrogate. All other characters that XML does not allow become U+FFFD.
class QVXXMLSerializer : public QVXCoreMemory {
public:
    // `provider` creates identifiers for objects that have none yet when they are written.
    explicit QVXXMLSerializer(QVXUUID& provider);
    virtual ~QVXXMLSerializer();

    // The stream is not owned, and must live until it is detached. Always call detach() at the end: it reports errors
    // in writing the last bytes, which the destructor ignores. Open elements stay open and can be continued in the next
    // stream.
    void attach(QVXOutputStream* stream);
    void detach();
    class Attachment;

    bool isAtStart() const { return starts_.empty(); } // no element is open
    void emitXMLHeader();
    void startElement(const QVXString& name, const QVXString& prefix = {});

    // Only directly after startElement. Empty values are not written. Neither is a namespace (prefix "xmlns:") if this
    // element has already declared the prefix, or an enclosing one has declared it for the same URI. Numbers must be
    // finite.
    void addAttribute(const QVXString& name, const QVXString& value, const QVXString& prefix = {});
    template<XMLNumber Number>
    void addAttribute(const QVXString& name, const Number* values, std::uint64_t count, const QVXString& prefix = {});
    template<XMLNumber Number> void addAttribute(const QVXString& name, Number value, const QVXString& prefix = {})
    {
        addAttribute(name, &value, 1, prefix);
    }

    void addCData(const QVXString& text);         // once, directly after the attributes
    void insertXMLStream(QVXInputStream* stream); // copies finished XML in UTF-8, to the end of the stream
    void endElement();

    std::function<void(const QVXString& name)> onElement; // called before each element; may throw to reject it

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
    // The names of all open elements, one after the other, and where each one starts.
    std::u16string names_;
    std::vector<std::size_t> starts_;
    std::vector<Namespace> namespaces_; // of the open elements
};

// Attaches a stream for one document, until finish(). If the scope ends without it, for example because of an
// exception, nothing more is written to the stream, and all elements opened in the meantime are dropped. So the
// serializer is ready for the next document.
class QVXXMLSerializer::Attachment {
public:
    Attachment(QVXXMLSerializer& serializer, QVXOutputStream& stream);
    ~Attachment();
    Attachment(const Attachment&) = delete;
    Attachment& operator=(const Attachment&) = delete;

    void finish(); // detaches; throws if the last bytes cannot be written

private:
    QVXXMLSerializer& serializer_;
    std::size_t open_; // number of elements that were open before
    bool startTagOpen_;
    bool finished_ = false;
};

}
