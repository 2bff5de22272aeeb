// A drawing of 100,000 entities for benchmarks.
#pragma once

#include "host/api/host.h"
#include "qvxcore/Utf.h"
#include "tests/TempFolder.h"

#include <fstream>
#include <memory>

inline constexpr int entityCount = 100'000;

// A town plan in the form in which the host saves it. As on most drawings, most entities are outlines and lines.
class Town {
public:
    Town()
    {
        std::ofstream out(path_);
        out << "<drawing version=\"1\">\n<layer name=\"Houses\"/><layer name=\"Streets\"/><layer name=\"Names\"/>\n"
               "<block name=\"Tree\"><circle at=\"0 0\" radius=\"1.5\"/></block>\n<layout name=\"Model\">\n";
        for (int i = 0; i < entityCount; ++i) {
            const double x = i % 317 * 12.35, y = i / 317 * 9.875;
            const auto at = [&](double dx, double dy) { out << x + dx << ' ' << y + dy << ' '; };
            switch (i % 10) {
            case 0:
                out << "<text layer=\"Names\" at=\"" << x << ' ' << y << "\" height=\"2.5\">No. " << i << "</text>\n";
                break;
            case 1:
                out << "<circle at=\"" << x << ' ' << y << "\" radius=\"0.75\"/>\n";
                break;
            case 2:
                out << "<insert block=\"Tree\" at=\"" << x << ' ' << y << "\" rotation=\"" << i % 360 << "\"/>\n";
                break;
            case 3:
            case 4:
            case 5:
                out << "<polyline layer=\"Houses\" points=\"";
                at(0, 0), at(8.25, 0), at(8.25, 6.5), at(3, 6.5), at(0, 5);
                out << "\" closed=\"yes\"/>\n";
                break;
            default:
                out << "<line layer=\"Streets\" from=\"" << x << ' ' << y << "\" to=\"" << x + 9.5 << ' ' << y + 4.75
                    << "\"/>\n";
            }
        }
        out << "</layout></drawing>\n";
        out.close();
        read()->saveAs(QVXCore::toUtf16(path_));
    }

    const std::string& path() const { return path_; }

    std::unique_ptr<ZqDbDatabase> read() const
    {
        auto drawing = std::make_unique<ZqDbDatabase>();
        drawing->readKrtFile(QVXCore::toUtf16(path_));
        return drawing;
    }

private:
    const TempFolder folder_;
    const std::string path_ = folder_ / "town.krt";
};

inline const Town& town()
{
    static const Town made;
    return made;
}
