// The namespaces that were declared on an element, by their prefixes without colon.
#pragma once

#include "qvx/xml/XMLName.h"
#include "qvx/xml/XMLSerializable.h"

#include <map>
#include <string>

namespace QVXToolkit {

class DeclaredNamespaces {
public:
    // Returns null if the prefix is taken. The result is valid as long as this object.
    const QVXXMLNamespace* add(const QVXCore::QVXString& prefix, const QVXCore::QVXString& uri)
    {
        QVXXMLNamespace declared(prefix, uri);
        std::u16string_view name = prefix.view();
        if (name.ends_with(u':')) name.remove_suffix(1);
        const auto [place, added] = byPrefix_.try_emplace(std::u16string(name), std::move(declared));
        return added ? &place->second : nullptr;
    }
    void addAll(const DeclaredNamespaces& others)
    {
        byPrefix_.insert(others.byPrefix_.begin(), others.byPrefix_.end());
    }
    // Adds the namespaces that an element declares, except those that packages use themselves.
    void read(const char** attributes)
    {
        constexpr std::string_view declaration = "xmlns:";
        for (const char** a = attributes; *a; a += 2) {
            if (!std::string_view(*a).starts_with(declaration) || !a[1] || !*a[1]) continue;
            const std::string prefix = *a + declaration.size() + std::string(":");
            const bool isOwn =
                prefix == "schemaLocation:" || !*withoutPrefix(prefix.c_str(), widePrefixes | dataPrefix);
            if (!isOwn) add(prefix.c_str(), a[1]);
        }
    }
    void write(QVXCore::QVXXMLSerializer& xml) const
    {
        for (const auto& [prefix, declared] : byPrefix_)
            xml.addAttribute(QVXCore::QVXString(prefix), declared.uri(), u"xmlns:");
    }

private:
    std::map<std::u16string, QVXXMLNamespace> byPrefix_;
};

}
