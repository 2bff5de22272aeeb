// Passes an XML document from a parser to a reader, and replaces the prefixes that the document happens to use. Names
// in our own namespaces, whatever their version, get the prefixes that our writers use. Names in the namespaces of
// public standards get their usual prefix, or none. All other names stay as they are, except that elements without a
// prefix get "_:" if their default namespace is foreign. If an element uses a foreign prefix, the declaration is added
// to its attributes, even if it was made further out.
#pragma once

#include "qvxcore/XMLCallback.h"

#include <list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace QVXToolkit {

class PrefixNormalizer : public QVXCore::QVXXMLCallback {
public:
    explicit PrefixNormalizer(QVXCore::QVXXMLCallback& reader) : reader_(reader) {}

    void notifyStartElement(const char* name, const char** attributes) override;
    void notifyEndElement(const char* name) override;
    void notifyCharacterData(const char* data, int length) override { reader_.notifyCharacterData(data, length); }

private:
    struct Declaration {
        std::size_t depth;      // depth of the element that makes it
        std::string prefix;     // for the reader, with its colon
        std::string name, uri;  // the attribute that declares it; no name if the reader does not need it
        std::size_t usedBy = 0; // number of the last element that used it
    };
    using Declarations = std::map<std::string, std::vector<Declaration>, std::less<>>; // by the prefix in the document

    void declare(std::string_view attribute, const char* uri);
    void use(Declaration& declaration);
    const char* withUsualPrefix(const char* name, bool isElement);

    QVXCore::QVXXMLCallback& reader_;
    Declarations declarations_;                         // valid at present; the last one for a prefix counts
    Declarations::iterator last_ = declarations_.end(); // the last one looked up: most elements share it
    std::vector<Declarations::iterator> order_;         // all declarations, in the order in which they were made
    std::string rootNamespace_; // default namespace of the root element, which counts as ours even if it is unknown
    std::size_t depth_ = 0, element_ = 0;
    std::list<std::string> changedNames_; // for the current element
    std::vector<const char*> attributes_;
    std::vector<const Declaration*> usedDeclarations_;
};

}
