#include "host/api/Curves.h"

#include <gtest/gtest.h>

namespace {

constexpr double quarter = std::numbers::pi / 2;

void expectAt(const ZqGePoint3d& found, const ZqGePoint3d& expected)
{
    EXPECT_LT(found.distanceTo(expected), 1e-9)
        << "found " << found.x << ' ' << found.y << ' ' << found.z << ", expected " << expected.x << ' ' << expected.y
        << ' ' << expected.z;
}

}

TEST(Geometry, matrixProductsApplyTheLastFactorFirst)
{
    ZqGeMatrix3d turn, move, grow;
    turn.setToRotation(quarter, {0, 0, 5}, {1, 0, 0});
    move.setToTranslation({0, 0, 7});
    grow.setToScaling({2, 3, 1});
    const ZqGeMatrix3d all = turn * move * grow;

    expectAt(ZqGePoint3d{1, 1, 1}.transformBy(all), {-2, 1, 8});
    expectAt(ZqGePoint3d{-2, 1, 8}.transformBy(all.inverse()), {1, 1, 1});

    ZqGeVector3d direction{0, 1, 0};
    EXPECT_EQ(direction.transformBy(move).y, 1); // vectors are not affected by translations
}

TEST(Geometry, perpVectorIsPerpendicularToAnyNormal)
{
    const ZqGeVector3d up = ZqGeVector3d{0, 0, 1}.perpVector();
    EXPECT_EQ(up.x, 1);
    for (const ZqGeVector3d& normal : {ZqGeVector3d{0, 0, -1}, {1, 0, 0}, {0, -3, 0}, {1e-9, 1e-9, 1}, {1, 2, 3}}) {
        EXPECT_NEAR(normal.perpVector().length(), 1, 1e-12);
        EXPECT_NEAR(normal.perpVector().dotProduct(normal), 0, 1e-12);
    }
}

TEST(Curves, anArcGoesThroughItsThreePoints)
{
    const ZqGeCircArc3d arc({2, 0, 4}, {0, -2, 4}, {-2, 0, 4}); // the lower half
    expectAt(arc.center, {0, 0, 4});
    const auto points = arc.getSamplePoints(arc.startAng, arc.endAng, 0.01);
    expectAt(points.front(), {2, 0, 4});
    expectAt(points[points.size() / 2], {0, -2, 4});
    expectAt(points.back(), {-2, 0, 4});
}

TEST(Curves, samplePointsStayWithinTheDeviation)
{
    const ZqGeCircArc3d circle({0, 0, 0}, {0, 0, 1}, 100);
    const auto points = circle.getSamplePoints(0, 4 * quarter, 0.5);
    const ZqGePoint3d middle = points[0] + (points[1] - points[0]) * 0.5;
    EXPECT_GE(middle.distanceTo(circle.center), 99.5);
    EXPECT_LT(points.size(), 40u);
    expectAt(points.back(), points.front());
}

TEST(Curves, samplePointsAreLimitedForAnyDeviation)
{
    for (const double distance : {1e-300, 0.0, -1.0, std::nan("")})
        EXPECT_LT(ZqGeCircArc3d({}, {0, 0, 1}, 1e11).getSamplePoints(0, 1e300, distance).size(), 20'000u);
}
