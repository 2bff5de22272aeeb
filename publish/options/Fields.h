// The publish options, each with the name of its stored value, and with its member of lists where one is a mere copy of
// the other. They are stored in this order. What has rules of its own beyond that has them in Options.cpp.
#pragma once

#include "publish/options/Options.h"

namespace publish {

// Lists, like the settings, keep the password mode as two flags.
template<class Mode> struct Protects {
    Mode& mode;

    operator bool() const
    {
        return mode == ZqPublishOptionsBase::askWhenPublishing || mode == ZqPublishOptionsBase::passwordInOptions;
    }
    void operator=(bool on) const
    {
        mode = on ? ZqPublishOptionsBase::passwordInOptions : ZqPublishOptionsBase::noPassword;
    }
};
template<class Mode> struct Asks { // after the other
    Mode& mode;

    operator bool() const { return mode == ZqPublishOptionsBase::askWhenPublishing; }
    void operator=(bool on) const
    {
        if (on && mode == ZqPublishOptionsBase::passwordInOptions) mode = ZqPublishOptionsBase::askWhenPublishing;
    }
};

void fields(const auto& io, auto& options, auto& list)
{
    io(u"Name", options.fileName);
    io(u"Location", options.location);
    io(u"FolioFormat", options.publishFormat);
    io(u"MultiSheetFile", options.isMultiSheetFolio);
    io(u"MergeControl", options.isLineMerge);
    io(u"QvxPwdProtected", Protects{options.passwordProtection}, list.pwdProtectPublishedQVX);
    io(u"PromptForPwd", Asks{options.passwordProtection}, list.promptForPassword);
    io(u"IncludeLayerInfo", options.includeLayerInfo, list.includeLayerInfo);
    io(u"IncludeBlockInfo", options.includeBlockInfo, list.includeBlockInfo);
    io(u"BlockTmplFilePath", options.blockTemplateFile, list.blockTemplatePath);
}

void publishFields(const auto& io, auto& options, auto& list)
{
    io(u"PromptForFileName", options.promptForFileName, list.promptForQvxName);
    io(u"IncludeSheetInfo", options.includeSheetInfo, list.includeSheetInfo);
    io(u"IncludeSheetSetInfo", options.includeSheetSetInfo, list.includeSheetSetInfo);
    io(u"GroupByXrefHierarchy", options.groupByXrefHierarchy, list.options3d.groupByXrefHierarchy);
    io(u"IncludeMaterials", options.publishWithMaterials, list.options3d.includeMaterials);
}

void autoPublishFields(const auto& io, auto& options)
{
    io(u"PublishOn", options.publishOnOption);
    io(u"IncludeOption", options.includeOption);
    io(u"PublishTo", options.publishToOption);
}

}
