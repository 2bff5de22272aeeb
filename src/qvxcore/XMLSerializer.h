// Writes an XML document, in order, as UTF-8 and without any whitespace of its own.
#pragma once

#include "qvxcore/CoreMemory.h"
#include "qvxcore/InputStream.h"
#include "qvxcore/OutputStream.h"
#include "qvxcore/String.h"
#include "qvxcore/UUID.h"

#include <concepts>
#include <memory>
#include <string>
#include <vector>

namespace QVXCore {

template<class T>
concept XMLNumber = std::same_as<T, int> || std::same_as<T, float> || std::same_as<T, double>;

// A prefix stands directly before its name and brings its own colon. Texts may hold any character: what XML cannot hold
// becomes U+FFFD.
class QVXXMLSerializer : public QVXCoreMemory {
public:
    // The provider makes identifiers for objects that still have none when they are written.
    explicit QVXXMLSerializer(QVXUUID& provider);
    virtual ~QVXXMLSerializer();

    // The stream stays the caller's, and must live until it is detached. Only detach can tell that the last bytes did
    // not arrive. An open document goes on in the next stream.
    void attach(QVXOutputStream* stream);
    void detach();

    void emitXMLHeader();
    void startElement(const QVXString& name, const QVXString& prefix = {});

    // Directly after startElement. An empty value writes nothing.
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

    const QVXString& nextUUID(bool compact) { return provider_.next(compact); }

private:
    class XMLOutputStream;

    QVXUUID& provider_;
    std::unique_ptr<XMLOutputStream> stream_;
    bool startTagOpen_ = false;
    std::u16string names_; // of the open elements, one behind the other
    std::vector<std::size_t> starts_;
};

}
