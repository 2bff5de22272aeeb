// Shapes to test the compression of shells with.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <map>
#include <vector>

struct Shape {
    std::vector<float> points;       // x, y and z of each
    std::vector<std::int32_t> faces; // for each, the number of its points and their indices
};

// A wavy sheet of squares. `orientation` gets the row and the column of a square, and returns 1 to add it, -1 to add it
// upside down, or 0 to leave a hole.
template<class Orientation> Shape sheet(std::int32_t rows, std::int32_t columns, Orientation orientation)
{
    Shape shape;
    for (std::int32_t row = 0; row <= rows; ++row)
        for (std::int32_t column = 0; column <= columns; ++column) {
            const float x = float(column), y = float(row);
            shape.points.insert(shape.points.end(), {x, y, 5 * std::sin(x / 9) * std::cos(y / 7)});
        }
    for (std::int32_t row = 0; row < rows; ++row)
        for (std::int32_t column = 0; column < columns; ++column) {
            const std::int32_t a = row * (columns + 1) + column, b = a + 1, c = b + columns + 1, d = c - 1;
            const int direction = orientation(row, column);
            if (direction > 0) shape.faces.insert(shape.faces.end(), {4, a, b, c, d});
            if (direction < 0) shape.faces.insert(shape.faces.end(), {4, d, c, b, a});
        }
    return shape;
}

// The surface of a body that consists of unit cubes. `solid` gets a position, with coordinates from 0 to size - 1, and
// returns whether there is a cube.
template<class Solid> Shape cubes(std::int32_t size, Solid solid)
{
    Shape shape;
    std::map<std::array<std::int32_t, 3>, std::int32_t> numbers;
    const auto inside = [&](std::array<std::int32_t, 3> at) {
        for (const std::int32_t i : at)
            if (i < 0 || i >= size) return false;
        return bool(solid(at[0], at[1], at[2]));
    };
    for (std::int32_t i = 0; i < size * size * size; ++i) {
        const std::array<std::int32_t, 3> cube = {i / size / size, i / size % size, i % size};
        for (std::int32_t side = 0; inside(cube) && side < 6; ++side) {
            const std::int32_t axis = side / 2, up = side % 2;
            std::array<std::int32_t, 3> neighbour = cube;
            neighbour[axis] += up ? 1 : -1;
            if (inside(neighbour)) continue;
            shape.faces.push_back(4);
            for (const std::int32_t corner : {0, 1, 3, 2}) {
                std::array<std::int32_t, 3> at = cube;
                at[axis] += up;
                at[(axis + 1) % 3] += (up ? corner : corner >> 1) & 1;
                at[(axis + 2) % 3] += (up ? corner >> 1 : corner) & 1;
                const auto [number, is_new] = numbers.try_emplace(at, std::int32_t(numbers.size()));
                if (is_new) shape.points.insert(shape.points.end(), at.begin(), at.end());
                shape.faces.push_back(number->second);
            }
        }
    }
    return shape;
}

// A scanned figure of 69666 triangles, or an empty shape if its package is not installed.
inline Shape scanned_figure()
{
    Shape shape;
    std::FILE* const file = std::fopen("/usr/share/glmark2/models/bunny.obj", "r");
    if (!file) return shape;
    for (char line[200]; std::fgets(line, sizeof line, file);) {
        float x, y, z;
        std::int32_t a, b, c;
        if (std::sscanf(line, "v %f %f %f", &x, &y, &z) == 3) shape.points.insert(shape.points.end(), {x, y, z});
        if (std::sscanf(line, "f %d %d %d", &a, &b, &c) == 3)
            shape.faces.insert(shape.faces.end(), {3, a - 1, b - 1, c - 1});
    }
    std::fclose(file);
    return shape;
}
