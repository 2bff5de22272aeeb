// Stands between a parser and a reader, which then need not care what prefixes a document declares. Names of our own
// namespaces, whatever their version, get the prefixes that our writers use, and those of the public standards that
// packages follow get none. All other names stay as they are written, also with prefixes that nobody declares; an element
// that uses foreign ones has their declarations among its attributes, wherever the document makes them.
#pragma once

#include "qvxcore/XMLCallback.h"

#include <list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace QVXToolkit {

class UsualPrefixes : public QVXCore::QVXXMLCallback {
public:
    explicit UsualPrefixes(QVXCore::QVXXMLCallback& reader) : reader_(reader) {}

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;
    void notifyCharacterData(const char* data, int length) override { reader_.notifyCharacterData(data, length); }

private:
    struct Declaration {
        std::size_t depth;      // of the element that makes it
        std::string prefix;     // as the reader gets it, with its colon
        std::string name, uri;  // of the attribute that declares it; none where the reader needs none
        std::size_t usedBy = 0; // the last element that got it
    };
    using Declarations =
        std::map<std::string, std::vector<Declaration>, std::less<>>; // by the prefixes of the document

    void declare(std::string_view attribute, const char* uri);
    void use(Declaration& made);
    const char* usual(const char* name, bool isElement);

    QVXCore::QVXXMLCallback& reader_;
    Declarations declarations_;                         // in force; the last one of a prefix counts
    Declarations::iterator last_ = declarations_.end(); // looked up last: most elements share theirs
    std::vector<Declarations::iterator> order_;         // in which they were made
    std::string own_;                                   // namespace of a document that is none of the known ones
    std::size_t depth_ = 0, element_ = 0;
    std::list<std::string> changed_; // names of the present element
    std::vector<const char*> attributes_;
    std::vector<const Declaration*> used_;
};

}
