#include "host/api/Geometry.h"

#include <algorithm>

namespace {

using Row = const double (&)[4];

double along(Row row, double x, double y, double z) { return row[0] * x + row[1] * y + row[2] * z; }

}

ZqGeVector3d& ZqGeVector3d::normalize()
{
    const double size = length();
    return size > 0 ? *this = *this * (1 / size) : *this;
}

ZqGeVector3d& ZqGeVector3d::transformBy(const ZqGeMatrix3d& matrix)
{
    const auto& m = matrix.entry;
    return *this = {along(m[0], x, y, z), along(m[1], x, y, z), along(m[2], x, y, z)};
}

ZqGeVector3d ZqGeVector3d::perpVector() const
{
    // If the vector is nearly parallel to the z axis, their cross product would be inaccurate. The y axis is used then.
    const double nearPole = length() / 64;
    const bool steep = std::abs(x) < nearPole && std::abs(y) < nearPole;
    const ZqGeVector3d axis = steep ? ZqGeVector3d{0, 1, 0} : ZqGeVector3d{0, 0, 1};
    return axis.crossProduct(*this).normalize();
}

ZqGePoint3d& ZqGePoint3d::transformBy(const ZqGeMatrix3d& matrix)
{
    const auto& m = matrix.entry;
    return *this = {along(m[0], x, y, z) + m[0][3], along(m[1], x, y, z) + m[1][3], along(m[2], x, y, z) + m[2][3]};
}

ZqGeMatrix3d& ZqGeMatrix3d::setToTranslation(const ZqGeVector3d& by)
{
    return setCoordSystem({by.x, by.y, by.z}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
}

ZqGeMatrix3d& ZqGeMatrix3d::setToScaling(const ZqGeScale3d& scale)
{
    return setCoordSystem({}, {scale.sx, 0, 0}, {0, scale.sy, 0}, {0, 0, scale.sz});
}

ZqGeMatrix3d& ZqGeMatrix3d::setToRotation(double angle, const ZqGeVector3d& axis, const ZqGePoint3d& center)
{
    const ZqGeVector3d n = ZqGeVector3d(axis).normalize();
    const double cosine = std::cos(angle), sine = std::sin(angle);
    const auto turned = [&](const ZqGeVector3d& v) {
        return v * cosine + n.crossProduct(v) * sine + n * (n.dotProduct(v) * (1 - cosine));
    };
    const ZqGeVector3d fromCenter = center - ZqGePoint3d{};
    return setCoordSystem(center - turned(fromCenter), turned({1, 0, 0}), turned({0, 1, 0}), turned({0, 0, 1}));
}

ZqGeMatrix3d& ZqGeMatrix3d::setCoordSystem(
    const ZqGePoint3d& origin, const ZqGeVector3d& x, const ZqGeVector3d& y, const ZqGeVector3d& z)
{
    return *this = {{{x.x, y.x, z.x, origin.x}, {x.y, y.y, z.y, origin.y}, {x.z, y.z, z.z, origin.z}, {0, 0, 0, 1}}};
}

ZqGeMatrix3d ZqGeMatrix3d::operator*(const ZqGeMatrix3d& first) const
{
    ZqGeMatrix3d product;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            double sum = 0;
            for (int i = 0; i < 4; ++i)
                sum += entry[row][i] * first.entry[i][column];
            product.entry[row][column] = sum;
        }
    return product;
}

ZqGeMatrix3d ZqGeMatrix3d::inverse() const
{
    const ZqGeVector3d x{entry[0][0], entry[1][0], entry[2][0]};
    const ZqGeVector3d y{entry[0][1], entry[1][1], entry[2][1]};
    const ZqGeVector3d z{entry[0][2], entry[1][2], entry[2][2]};
    const double volume = x.dotProduct(y.crossProduct(z));
    if (volume == 0) return {}; // singular: there is no inverse

    const ZqGeVector3d rows[] = {
        y.crossProduct(z) * (1 / volume), z.crossProduct(x) * (1 / volume), x.crossProduct(y) * (1 / volume)};
    const ZqGeVector3d origin{entry[0][3], entry[1][3], entry[2][3]};
    ZqGeMatrix3d result;
    for (int i = 0; i < 3; ++i) {
        const ZqGeVector3d& row = rows[i];
        const double values[] = {row.x, row.y, row.z, -row.dotProduct(origin)};
        std::copy(values, values + 4, result.entry[i]);
    }
    return result;
}

namespace {

bool isSmall(double value, double reference) { return std::abs(value) <= 1e-9 * reference; }

ZqGeVector3d column(const ZqGeMatrix3d& m, int i) { return {m.entry[0][i], m.entry[1][i], m.entry[2][i]}; }

}

bool ZqGeMatrix3d::isScaledOrtho() const
{
    const ZqGeVector3d x = column(*this, 0), y = column(*this, 1), z = column(*this, 2);
    return isSmall(x.dotProduct(y), x.length() * y.length()) && isSmall(y.dotProduct(z), y.length() * z.length()) &&
        isSmall(z.dotProduct(x), z.length() * x.length());
}

bool ZqGeMatrix3d::isUniScaledOrtho() const
{
    const double x = column(*this, 0).length(), y = column(*this, 1).length(), z = column(*this, 2).length();
    return isScaledOrtho() && isSmall(x - y, x) && isSmall(x - z, x);
}

ZqGeScale3d ZqGeMatrix3d::extractScale() const
{
    const ZqGeVector3d x = column(*this, 0), y = column(*this, 1), z = column(*this, 2);
    return {x.length(), y.length(), x.crossProduct(y).dotProduct(z) < 0 ? -z.length() : z.length()};
}
