#include "bench/Bench.h"
#include "export3d/ClassNames.h"
#include "export3d/NavTree.h"
#include "export3d/Publisher.h"
#include "export3d/Selection.h"
#include "export3d/Stream3dQvx.h"
#include "host/api/host.h"
#include "host/runtime/Folders.h"
#include "qvx/publisher/Model.h"
#include "qvx/publisher/PackagePublishers.h"
#include "qvxcore/Utf.h"
#include "tests/TempFolder.h"
#include "tests/export3d/Recorder.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <ctime>

using namespace publish;

namespace {

std::uint64_t exportModel(ZqDbDatabase& drawing, const std::string& file)
{
    Zq3dQvxPublisher publisher;
    Set3dQvxPublisher(&publisher);
    Zq3dQvxPropertiesPublisherImp properties;
    Zq3dQvxPropNav tree({});
    publisher.setPropertiesPublisher(&properties);
    publisher.setNavigator(&tree);
    Zq3dQvxConfig all;
    publish::selectAll(all, drawing);
    publisher.begin(&drawing, QVXCore::toUtf16(file));
    for (const ObjectIdRefPath& entity : all.entityRefs)
        publisher.publishEntity(entity, all.refPaths[size_t(entity.pathIndex)]);
    const bool isWritten = publisher.end();
    Set3dQvxPublisher(nullptr);
    return isWritten ? std::uint64_t(tree.rootNode()->count()) : 0;
}

using Shapes = std::vector<ZqArray<Recorder::Shape>>; // one element for each entity

// Writes the shapes of an export again without the exporter. If `file` is empty, writes only the stream; otherwise a
// package in which each entity is an object with one property.
std::uint64_t writeShapes(const Shapes& entities, const std::string& file)
{
    using namespace QVXToolkit;
    QVX6PackagePublisher package(QVXCore::QVXFile(file.c_str()), u"", u"", u"", u"", u"", u"");
    QVXModel model(u"Shapes", u"", u"", u"", u"");
    model.open(package.getContent(), 0, 0);
    const auto copy = [](const ZqGePoint3d& from, float* to) {
        to[0] = float(from.x), to[1] = float(from.z), to[2] = float(-from.y);
    };
    const QVXCore::QVXString name = u"Entity";
    for (const auto& shapes : entities) {
        QVXSegment segment = model.openSegment();
        segment.open(file.empty() ? nullptr : &name, false);
        if (!file.empty()) segment.addProperty(u"Type", u"Entity", u"General", u"", u"");
        for (const auto& [kind, look, points, text, style] : shapes)
            if (kind == 's') {
                TK_Line& line = segment.getLineHandler();
                copy(points[0], line.points), copy(points[1], line.points + 3);
                line.serialize(0);
            } else {
                TK_Circle& arc = segment.getCircularArcHandler();
                copy(points[0], arc.start), copy(points[1], arc.middle), copy(points[2], arc.end);
                arc.serialize(0);
            }
        segment.close();
    }
    model.close();
    if (!file.empty()) model.publish(package), package.publish();
    return entities.size();
}

// Creates a drawing with `count` shapes: each as an entity of its own, or a thousand at a time in a block.
std::shared_ptr<ZqDbDatabase> drawingOf(int count, bool inBlocks)
{
    const TempFolder folder;
    std::ofstream out(folder / "model.krt");
    const auto shapes = [&](int n) {
        for (int i = 0; i < n; ++i) {
            const int x = i % 40, y = i / 40;
            if (i % 4 == 0)
                out << "<circle at=\"" << x << ' ' << y << "\" radius=\"0.4\"/>\n";
            else
                out << "<polyline closed=\"yes\" points=\"" << x << ' ' << y << ' ' << x + 1 << ' ' << y << ' ' << x
                    << ' ' << y + 1 << "\"/>\n";
        }
    };
    out << "<drawing version=\"1\"><block name=\"Thousand\">";
    shapes(1000);
    out << "</block><layout name=\"Model\">";
    if (!inBlocks) shapes(count);
    for (int i = 0; inBlocks && i < count / 1000; ++i)
        out << "<insert block=\"Thousand\" at=\"" << i % 100 * 50 << " 0\" rotation=\"" << i << "\"/>\n";
    out << "</layout></drawing>";
    out.close();
    auto drawing = std::make_shared<ZqDbDatabase>();
    drawing->readKrtFile(QVXCore::toUtf16(folder / "model.krt"));
    return drawing;
}

// CPU time and peak memory of an export in a separate process.
struct Cost {
    double seconds = 0, megabytes = 0;
};
Cost costOf(int count, bool inBlocks)
{
    const TempFolder folder;
    host::tempFolder(); // created now, or the child process would create one and leave it behind
    const pid_t child = fork();
    if (child == 0) {
        bench::keepMemory();
        const auto drawing = drawingOf(count, inBlocks);
        double best = 1e9;
        for (int round = 0; round < 3; ++round) {
            const std::clock_t start = std::clock(); // CPU time, because other load would delay the longer job more
            if (exportModel(*drawing, folder / "model.qvx") == 0) _exit(1);
            best = std::min(best, double(std::clock() - start) / CLOCKS_PER_SEC);
        }
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        std::ofstream(folder / "cost") << best << ' ' << double(usage.ru_maxrss) / 1024;
        _exit(0);
    }
    waitpid(child, nullptr, 0);
    Cost cost;
    std::ifstream(folder / "cost") >> cost.seconds >> cost.megabytes;
    return cost;
}

template<bool inBlocks, double Cost::*what> bench::Values tenfold()
{
    constexpr int most = inBlocks ? 1'000'000 : 100'000;
    return {costOf(most, inBlocks).*what, costOf(most / 10, inBlocks).*what};
}

bench::Pair compareWithShapes(const std::shared_ptr<ZqDbDatabase>& drawing, bool inPackage)
{
    const auto shapes = std::make_shared<Shapes>();
    Recorder recorder;
    ZqStream3dQvx stream(*drawing, recorder);
    for (const ZqDbObjectId id : zqdbOpen<ZqDbBlockTableRecord>(drawing->modelSpace)->shownEntities()) {
        stream.drawEntity(*zqdbOpen<ZqDbEntity>(id));
        shapes->push_back(std::exchange(recorder.shapes, {}));
    }
    const auto folder = std::make_shared<TempFolder>();
    const std::string file = *folder / "model.qvx";
    return {[=] { return folder ? exportModel(*drawing, file) : 0; },
        [=] { return writeShapes(*shapes, inPackage ? file : std::string()); }};
}

const bench::Row entities("export a model of 100,000 entities", "publish their shapes by hand", 2,
    [] { return compareWithShapes(drawingOf(100'000, false), true); });
const bench::Row references("export 1,000 references of 1,000 entities", "write their shapes only", 3,
    [] { return compareWithShapes(drawingOf(1'000'000, true), false); });
const bench::ValueRow entityTime(
    "time for 100,000 entities in a model", "s", "for 10,000", 11, tenfold<false, &Cost::seconds>);
const bench::ValueRow entityMemory("memory at most for them", "MB", "for 10,000", 11, tenfold<false, &Cost::megabytes>);
const bench::ValueRow referenceTime(
    "time for 1,000 references of 1,000 entities", "s", "for 100", 11, tenfold<true, &Cost::seconds>);
const bench::ValueRow referenceMemory("memory at most for them", "MB", "for 100", 11, tenfold<true, &Cost::megabytes>);

}
