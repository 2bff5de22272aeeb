#include "WriteLimit.h"
#include "host/testing/HostFixture.h"
#include "qvxcore/Utf.h"

namespace {

// All that a drawing can hold, as it is saved.
constexpr std::string_view everything = R"(<drawing version="1">
  <variable name="ATTMODE" value="2"/>
  <variable name="CVPORT" value="2"/>
  <linetype name="Dashed" dashes="12 -6"/>
  <textstyle name="Notes" font="DejaVu Serif" size="2.5" width="0.8" oblique="15"/>
  <layer name="0" color="#102030"/>
  <layer name="Walls" color="3" linetype="Dashed" weight="50" transparency="30" off="yes" frozen="yes" plot="no"/>
  <file name="Logo" kind="image" source="logo.png"/>
  <file name="Scan" kind="pointcloud" source="/scans/1 &amp; 2.ply"/>
  <block name="Door" base="1 2 3">
    <attdef handle="1" tag="NO" invisible="yes" at="200 200" height="150">0</attdef>
  </block>
  <block name="Both">
    <insert handle="2" block="Door" at="0 0" scale="1 -1"/>
  </block>
  <block name="Site" base="5 5" path="site.krt"/>
  <pagesetup name="A3 sheet" config="KRT To PDF.kpc" media="A3" scale="1:1" centered="yes"/>
  <pagesetup name="Odd" model="yes" media="Roll" paper="500 3000" paperunits="inches" plot="window" window="1 2 3 4.5" scale="3:7" origin="-5 0.25" rotation="90" dpi="300"/>
  <layout name="Model" tab="0" model="yes" plot="display">
    <view target="4000 3000" height="7000" direction="1 0 0" twist="90"/>
    <line handle="3" layer="Walls" color="byblock" linetype="ByBlock" ltscale="2" weight="byblock" transparency="byblock" visible="no" normal="0 0 -1" from="0 0" to="1 1 1"/>
    <polyline handle="4" points="0 0 900 0 0 900" bulges="0 0.4142 0" width="20" elevation="7" closed="yes"/>
    <polyline handle="5" color="200" points="0 0 900 0" widths="0 20 20 0"/>
    <circle handle="6" at="1 1" radius="0.1"/>
    <arc handle="7" at="1 1" radius="3" start="33.3" end="270"/>
    <hatch handle="8" weight="default" points="0 0 5 0 5 5" bulges="1 0 0" angle="45" spacing="0.5"/>
    <insert handle="A" block="Both" at="2000 0" scale="2" rotation="30">
      <attribute handle="B" tag="NO" at="2200 200" height="150">12</attribute>
    </insert>
  </layout>
  <layout name="Ground" pagesetup="A3 sheet" current="yes" tab="1" selected="yes" media="A4" centered="no">
    <viewport handle="C" at="210 155" size="400 264" target="4000 3000" direction="0 -1 0" scale="1:50" twist="5" frozen="0;Walls" on="no"/>
    <text handle="9" at="10 8" height="5" rotation="90" width="0.5" oblique="-10" style="Notes" align="right" field="file"> a&lt;b &amp; c </text>
    <image handle="D" file="Logo" at="380 5" u="30 0" v="0 12"/>
    <extension>
      <pagesetup name="ZqPublish_PlotSettingsOverride" media="A4" plot="extents"/>
    </extension>
  </layout>
</drawing>
)";

class DrawingFile : public HostFixture {
protected:
    ZqString path(const std::string& name) const { return QVXCore::toUtf16(folder / name); }

    ZqStatus read(std::string_view text)
    {
        writeFile(folder / "plan.krt", text);
        return drawing.readKrtFile(path("plan.krt"));
    }

    ZqDbDatabase drawing;
};

}

TEST_F(DrawingFile, comesBackAsItWas)
{
    ASSERT_EQ(read(everything), zqOk) << printed;
    ASSERT_EQ(drawing.saveAs(path("copy.krt")), zqOk) << printed;
    EXPECT_EQ(readFile(folder / "copy.krt"), everything);
    EXPECT_EQ(drawing.dbmod, 0);
}
