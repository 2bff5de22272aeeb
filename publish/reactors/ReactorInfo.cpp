#include "publish/reactors/ReactorInfo.h"

#include <algorithm>

namespace {

// Sections that describe the list itself.
bool isReserved(ZqText section)
{
    constexpr ZqText whole[] = {u"QVX6Version", u"QVX6MinorVersion", u"Target", u"SheetSet Properties"};
    constexpr ZqText sheet = u"QVX6Sheet";
    return std::ranges::any_of(whole, [&](ZqText name) { return !zqStricmp(name, section); }) ||
        !zqStricmp(section.substr(0, sheet.size()), sheet);
}

}

ZqArray<ZqNameValuePair> ZqPublishListInfo::GetPrivateData(ZqText section) const
{
    ZqArray<ZqNameValuePair> data;
    if (!dsdData) return data;
    for (size_t i = 0; i < dsdData->unrecognizedSections.size(); ++i) {
        if (zqStricmp(dsdData->unrecognizedSections[i], section)) continue;
        const ZqString& line = dsdData->unrecognizedLines[i];
        const size_t equals = line.find(u'=');
        if (equals != line.npos) data.push_back({line.substr(0, equals), line.substr(equals + 1)});
    }
    return data;
}

bool ZqPublishListInfo::WritePrivateSection(ZqText section, const ZqArray<ZqNameValuePair>& data)
{
    if (!dsdData || data.empty() || isReserved(section)) return false;
    ZqArray<ZqString> sections, lines;
    for (size_t i = 0; i < dsdData->unrecognizedSections.size(); ++i) {
        if (!zqStricmp(dsdData->unrecognizedSections[i], section)) continue;
        sections.push_back(std::move(dsdData->unrecognizedSections[i]));
        lines.push_back(std::move(dsdData->unrecognizedLines[i]));
    }
    for (const auto& [name, value] : data) {
        sections.emplace_back(section);
        lines.push_back(name + u'=' + value);
    }
    dsdData->unrecognizedSections = std::move(sections);
    dsdData->unrecognizedLines = std::move(lines);
    return true;
}

void ZqPublishAggregationInfo::AddGlobalProperties(const ZqArray<ZqQXRProperty>& properties)
{
    if (!globalMetadata) return;
    auto& all = globalMetadata->properties;
    all.insert(all.end(), properties.begin(), properties.end());
}

void ZqPublishAggregationInfo::AddGlobalResources(const ZqArray<ZqQXRResource>& resources)
{
    if (!globalMetadata) return;
    auto& all = globalMetadata->resources;
    all.insert(all.end(), resources.begin(), resources.end());
}

void ZqBookmarkReactorInfo::SetBookmarks(const ZqQXRBookmark* tree)
{
    bookmarks = tree;
    if (globalMetadata) globalMetadata->bookmarks = tree;
}
