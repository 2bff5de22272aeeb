// Loads the publishing module as the host does for users, and opens a drawing. Each layout has its own words, which
// show what a published file contains.
#pragma once

#include "HostFixture.h"
#include "host/PdfPage.h"
#include "host/editor/Variables.h"
#include "qvxcore/Utf.h"

#include <sstream>

class HouseFixture : public HostFixture {
protected:
    HouseFixture()
    {
        EXPECT_TRUE(zqrxLoadModule(u"libzqpublish.so", true, true)) << printed;
        writeFile(house, R"(<drawing version="1">
            <pagesetup name="Sheet" config="KRT To PDF.kpc" media="A5" plot="layout" scale="1:1"/>
            <layout name="Model" model="yes" tab="0" media="A5" plot="extents" scale="1:1">
                <text at="0 0" height="5">Left</text>
                <text at="100 0" height="5">Right</text>
            </layout>
            <layout name="Ground" tab="1" current="yes" selected="yes" media="A4" plot="layout" scale="1:1">
                <text at="50 50" height="5">Kitchen</text>
            </layout>
            <layout name="Upper" tab="2" pagesetup="Sheet">
                <text at="50 50" height="5">Bedroom</text>
            </layout>
        </drawing>)");
        create_directory(folder.path() / "out");
        zqDocManagerPtr()->appContextOpenDocument(QVXCore::toUtf16(house));
    }

    // Returns the words of a published PDF, or an empty string if the file does not exist.
    std::string words(const std::string& name) const
    {
        if (!std::filesystem::exists(folder / name)) return {};
        std::istringstream text(pdfText(folder / name));
        std::string all;
        for (std::string word; text >> word;)
            all += (all.empty() ? "" : " ") + word;
        return all;
    }

    static ZqDbDatabase& drawing() { return *zqdbHostApplicationServices()->workingDatabase(); }

    static ZqString variable(ZqText name) { return *host::variableText(name); }

    // Changes the open drawing, but not its file, which still contains "Kitchen".
    static void changeKitchenToWorkshop()
    {
        const auto ground =
            zqdbOpen<ZqDbLayout>(zqdbHostApplicationServices()->layoutManager()->findLayoutNamed(u"Ground"));
        const auto contents = zqdbOpen<ZqDbBlockTableRecord>(ground->blockTableRecordId);
        zqdbOpen<ZqDbText>(contents->entities.at(0), zqForWrite)->text = u"Workshop";
    }

    const std::string house = folder / "house.krt";
};
