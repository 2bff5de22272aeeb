#include "TempFolder.h"
#include "qvx/package/SpecialResources.h"
#include "qvx/package/reader/PackageReader.h"
#include "qvx/presentation/PresentationResources.h"
#include "qvx/publisher/Model.h"
#include "qvx/publisher/PackagePublishers.h"
#include "qvx/publisher/PlotAndData.h"
#include "qvxcore/Utf.h"

#include <gtest/gtest.h>

using namespace QVXCore;
using namespace QVXToolkit;

namespace {

constexpr int metres = 2;

// A wall with a door, and the view from the garden.
std::unique_ptr<QVXModel> house(QVXContent* content, unsigned metadataVersion)
{
    auto model = std::make_unique<QVXModel>(u"House", QVXString(), QVXString(), QVXString(), u"The house");
    model->open(content, metres, metadataVersion);
    model->setShowCompass(1);
    Q3DCamera camera;
    camera.position[1] = 2.5F;
    model->createView(u"Home", camera);
    {
        QVXOpenSegment wall(model->openSegment(), u"Wall");
        wall.addProperty(u"Height", u"2.5", u"Size", u"double", u"m");
        QVXOpenSegment door(wall.openSegment(), u"Door");
        door.addProperty(u"Width", u"0.9", u"Size", u"double", u"m");
    }
    model->close();
    return model;
}

template<class Publisher> void publishAll(const std::string& file, const QVXString& password, unsigned metadataVersion)
{
    Publisher publisher(QVXFile(file.c_str()), password, u"maker", u"product", u"1", u"toolkit", u"2");
    const auto model = house(publisher.getContent(), metadataVersion);
    model->publish(publisher);
    const std::string page = "<Canvas/>";
    QVXPlot plot(u"Plan", [&page] { return new QVXBufferInputStream(page.data(), page.size()); });
    plot.paper.units = 0;
    plot.paper.width = 297;
    plot.paper.height = 210;
    plot.publish(publisher);
    QVXData data(u"Notes");
    data.addProperty(u"Author", u"Ada", {}, {}, {});
    data.publish(publisher);
    publisher.publish();
}

std::vector<std::string> labelsBelow(const std::vector<QVXContentPresentationNode*>& nodes)
{
    std::vector<std::string> labels;
    for (QVXContentPresentationNode* const node : nodes) {
        labels.push_back(toUtf8(node->label().view()));
        for (const std::string& label : labelsBelow(node->nodes.all()))
            labels.push_back(labels.front() + "/" + label);
    }
    return labels;
}

}

TEST(PackagePublisher, makesASectionOfEverythingInBothForms)
{
    const TempFolder folder;
    for (const bool isXps : {false, true})
        for (const QVXString password : {u"", u"secret"})
            for (const unsigned version : {0u, 1u}) {
                SCOPED_TRACE(std::to_string(isXps) + std::to_string(password.empty()) + std::to_string(version));
                const std::string file = folder / "house.qvx";
                isXps ? publishAll<QVXXPackagePublisher>(file, password, version)
                      : publishAll<QVX6PackagePublisher>(file, password, version);

                QVXPackageReader reader(QVXFile(file.c_str()), password);
                const std::vector<QVXSection*>& sections = reader.getManifest()->sections();
                ASSERT_EQ(sections.size(), 3u);
                EXPECT_EQ(sections[0]->title(), u"House");
                EXPECT_EQ(sections[1]->title(), u"Plan");
                EXPECT_EQ(sections[2]->title(), u"Notes");
                for (QVXSection* const section : sections)
                    section->readDescriptor(nullptr);
                EXPECT_EQ(sections[2]->findProperty(u"Author", {})->value(), u"Ada");

                QVXSection& model = *sections[0];
                auto graphics = model.findResourcesByRole(u"3d streaming graphics");
                ASSERT_TRUE(graphics.valid());
                const auto hidden = [&](const char16_t* name) {
                    const QVXProperty* const found = graphics.get()->findProperty(name, u"hidden");
                    return found ? found->value() : QVXString(u"none");
                };
                EXPECT_EQ(hidden(u"_GyroboxShowCompass"), u"on");
                EXPECT_EQ(hidden(u"_GyroboxHomeCameraPosition"), u"0 2.5 0");
                EXPECT_EQ(hidden(u"_EdgeColor"), u"none");

                model.readContentPresentations();
                auto resources = model.findResourcesByRole(u"content presentation");
                ASSERT_TRUE(resources.valid());
                auto& presentations = dynamic_cast<QVXContentPresentationResource&>(*resources.get());
                std::vector<std::string> labels;
                for (QVXContentPresentation* const presentation : presentations.presentations.all())
                    for (QVXContentPresentationView* const view : presentation->views.all())
                        for (const std::string& label : labelsBelow(view->nodes.all()))
                            labels.push_back(label);
                const std::vector<std::string> expected = version == 0
                    ? std::vector<std::string>{"Home", "Wall", "Wall/Door"}
                    : std::vector<std::string>{"Home"};
                EXPECT_EQ(labels, expected);
            }
}
