#include "qvx/xml/PrefixNormalizer.h"

#include "qvx/opc/Constants.h"
#include "qvx/xml/XMLName.h"

#include <utility>

using namespace QVXCore;

namespace QVXToolkit {
namespace {

constexpr std::size_t maxURILength = 2000; // longer ones are dropped, because very many elements may repeat them

// The prefix that readers expect for a namespace, or null if it is unknown.
const char* usualPrefix(std::string_view name)
{
    constexpr std::string_view ours = "QVX-";
    if (name.starts_with(ours)) {
        name.remove_prefix(ours.size());
        for (const OwnPrefix& own : ownPrefixes)
            if (name.starts_with(own.text)) return own.text.data();
        return name.starts_with("ContentPresentation:") ? "" : "qvx:";
    }
    const QVXString uri(name.data());
    static constexpr std::pair<const char16_t*, const char*> standards[] = {{opc::xpsSpace, ""},
        {opc::relationshipsSpace, ""}, {opc::corePropertiesSpace, ""}, {opc::dublinCoreSpace, "dc:"},
        {opc::dublinTermsSpace, "dcterms:"}};
    for (const auto& [known, prefix] : standards)
        if (uri == known) return prefix;
    return uri.view().ends_with(u"/qvxx/2006/11") ? "" : nullptr;
}

bool isDeclaration(const char* attribute)
{
    return *attribute == 'x' && std::strncmp(attribute, "xmlns", 5) == 0 && (!attribute[5] || attribute[5] == ':');
}

}

void PrefixNormalizer::declare(std::string_view attribute, const char* uri)
{
    const std::string prefix(attribute.substr(std::min(attribute.size(), std::strlen("xmlns:"))));
    Declaration declaration{depth_, prefix.empty() ? "" : prefix + ":", {}, uri};
    if (depth_ == 1 && prefix.empty()) rootNamespace_ = uri;
    if (const char* const known = usualPrefix(uri))
        declaration.prefix = known;
    else if (prefix.empty() && *uri && uri != rootNamespace_)
        declaration.prefix = "_:"; // not empty, because readers take elements without a prefix for ours
    const bool isForeign = *withoutPrefix(declaration.prefix.c_str(), allPrefixes);
    if (isForeign && declaration.uri.size() <= maxURILength)
        declaration.name = "xmlns:" + declaration.prefix.substr(0, declaration.prefix.size() - 1);
    const auto place = declarations_.try_emplace(prefix).first;
    place->second.push_back(std::move(declaration));
    order_.push_back(place);
    use(place->second.back());
}

void PrefixNormalizer::use(Declaration& declaration)
{
    if (!declaration.name.empty() && std::exchange(declaration.usedBy, element_) != element_)
        usedDeclarations_.push_back(&declaration);
}

const char* PrefixNormalizer::withUsualPrefix(const char* name, bool isElement)
{
    const char* const colon = std::strchr(name, ':');
    if (!colon && !isElement) return name;
    const std::string_view written(name, colon ? colon - name + 1 : 0);
    const std::string_view prefix = written.substr(0, written.size() - !written.empty());
    if (last_ == declarations_.end() || last_->first != prefix) last_ = declarations_.find(prefix);
    if (last_ == declarations_.end()) return name;
    Declaration& declaration = last_->second.back();
    use(declaration);
    if (declaration.prefix == written) return name;
    return changedNames_.emplace_back(declaration.prefix + (name + written.size())).c_str();
}

void PrefixNormalizer::notifyStartElement(const char* name, const char** attributes)
{
    ++depth_;
    ++element_;
    changedNames_.clear();
    attributes_.clear();
    usedDeclarations_.clear();
    bool isPlain = true; // neither declarations nor prefixed attributes, as in most elements
    for (const char** a = attributes; *a; a += 2)
        if (isDeclaration(*a)) {
            declare(*a, a[1]);
            isPlain = false;
        } else if (isPlain)
            isPlain = !std::strchr(*a, ':');
    const char* const element = withUsualPrefix(name, true);
    if (isPlain && usedDeclarations_.empty()) return reader_.notifyStartElement(element, attributes);
    for (const char** a = attributes; *a; a += 2)
        if (!isDeclaration(*a)) attributes_.insert(attributes_.end(), {withUsualPrefix(*a, false), a[1]});
    for (const Declaration* const declaration : usedDeclarations_)
        attributes_.insert(attributes_.end(), {declaration->name.c_str(), declaration->uri.c_str()});
    attributes_.push_back(nullptr);
    reader_.notifyStartElement(element, attributes_.data());
}

void PrefixNormalizer::notifyEndElement(const char* name)
{
    changedNames_.clear();
    reader_.notifyEndElement(withUsualPrefix(name, true));
    for (; !order_.empty() && order_.back()->second.back().depth == depth_; order_.pop_back()) {
        order_.back()->second.pop_back();
        if (!order_.back()->second.empty()) continue;
        declarations_.erase(order_.back());
        last_ = declarations_.end();
    }
    --depth_;
}

}
