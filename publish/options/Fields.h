// Enumerates the publish options, so that they can be loaded, saved and compared in one way. The functions below call
// `io` for each option with its name in the registry, its value and, if it is simply copied to and from publish lists,
// the list's member. Options.cpp has the functions to pass as `io`, and the options that follow other rules.
#pragma once

#include "publish/options/Options.h"

namespace publish {

// Publish lists and the registry store the password mode as two flags. These classes convert it from and to the flags.
// When reading, ProtectionFlag must be assigned before PromptFlag.
template<class Mode> struct ProtectionFlag {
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
template<class Mode> struct PromptFlag {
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
    io(u"QvxPwdProtected", ProtectionFlag{options.passwordProtection}, list.pwdProtectPublishedQVX);
    io(u"PromptForPwd", PromptFlag{options.passwordProtection}, list.promptForPassword);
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
