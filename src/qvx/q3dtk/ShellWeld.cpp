#include "qvx/q3dtk/ShellWeld.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <unordered_map>

namespace q3dtk {

namespace {

constexpr std::int32_t none = -1;

// Puts vertices that can be merged into groups. Every vertex is compatible with all others of its group, not only with
// its neighbours, so a chain of close vertices does not become a single one.
class Welder {
public:
    Welder(const ShellVertices& shell, std::span<const std::int32_t> face_list, const WeldTolerances& tolerances)
        : shell_(shell),
          point_limit_(tolerances.point < 0 ? shortest_edge(face_list) * tolerances.point * -0.01
                                            : tolerances.point * tolerances.point),
          normal_limit_(2 - 2 * std::cos(tolerances.normal)),
          parameter_limit_(tolerances.parameter * tolerances.parameter),
          cell_(std::sqrt(point_limit_)),
          previous_(shell.points.size() / 3, none)
    {
    }

    // Finds or creates a group for the vertex, and returns its number.
    std::int32_t place(std::int32_t vertex)
    {
        // A vertex that equals an earlier one gets the same group, but does not become a member. Otherwise, thousands
        // of vertices in one point would all be compared with each other.
        const auto [twin, is_first] = twins_.try_emplace(hash_all(vertex), Twin{vertex, none});
        if (!is_first && equal(vertex, twin->second.vertex) && weld_compatible(vertex, vertex))
            return twin->second.group;
        const std::int32_t group = find_place(vertex);
        if (is_first) twin->second.group = group;
        return group;
    }

private:
    struct Twin {
        std::int32_t vertex, group;
    };
    struct Group {
        std::int32_t last; // last vertex of the group; previous_ leads to the others
        std::int32_t next; // next group that began in the same cell
    };

    std::int32_t find_place(std::int32_t vertex)
    {
        std::int32_t found = none;
        const int reach = cell_ > 0 ? 1 : 0;
        for (int x = -reach; x <= reach; ++x)
            for (int y = -reach; y <= reach; ++y)
                for (int z = -reach; z <= reach; ++z) {
                    const auto cell = cells_.find(cell_of(vertex, x, y, z));
                    for (std::int32_t group = cell == cells_.end() ? none : cell->second; group != none;
                         group = groups_[std::size_t(group)].next)
                        if ((found == none || group < found) && fits(vertex, group)) found = group;
                }
        if (found == none) {
            found = std::int32_t(groups_.size());
            std::int32_t& in_cell = cells_.try_emplace(cell_of(vertex, 0, 0, 0), none).first->second;
            groups_.push_back({none, in_cell});
            in_cell = found;
        }
        previous_[std::size_t(vertex)] = std::exchange(groups_[std::size_t(found)].last, vertex);
        return found;
    }

    static std::uint64_t mix(std::uint64_t number, double value) // 0 and -0 alike
    {
        return (number ^ std::hash<double>()(value)) * 0x9E3779B97F4A7C15;
    }
    std::span<const float> values(std::span<const float> of, std::size_t width, std::int32_t vertex) const
    {
        return of.empty() ? of : of.subspan(width * std::size_t(vertex), width);
    }
    std::uint64_t hash_beside_point(std::uint64_t number, std::int32_t vertex, bool normals, bool parameters) const
    {
        if (normals)
            for (const float v : values(shell_.normals, 3, vertex))
                number = mix(number, v);
        if (parameters)
            for (const float v : values(shell_.parameters, shell_.parameter_width, vertex))
                number = mix(number, v);
        if (!shell_.appearances.empty()) number = mix(number, shell_.appearances[std::size_t(vertex)]);
        return number ^ number >> 32;
    }
    std::uint64_t hash_all(std::int32_t vertex) const
    {
        std::uint64_t number = 0;
        for (const float v : values(shell_.points, 3, vertex))
            number = mix(number, v);
        return hash_beside_point(number, vertex, true, true);
    }
    bool have_matching_attributes(std::int32_t a, std::int32_t b) const
    {
        for (const std::span<const char> is_set : shell_.is_set)
            if (!is_set.empty() && is_set[std::size_t(a)] != is_set[std::size_t(b)]) return false;
        return shell_.appearances.empty() || shell_.appearances[std::size_t(a)] == shell_.appearances[std::size_t(b)];
    }
    bool equal(std::int32_t a, std::int32_t b) const
    {
        const auto same = [&](std::span<const float> of, std::size_t width) {
            return std::ranges::equal(values(of, width, a), values(of, width, b));
        };
        return have_matching_attributes(a, b) && same(shell_.points, 3) && same(shell_.normals, 3) &&
            same(shell_.parameters, shell_.parameter_width);
    }

    // Returns a hash of the cell that is x, y and z cells away from the vertex. It includes normals and parameters that
    // have no tolerance, as they must be equal. If two cells have the same hash, there are only more vertices to
    // compare.
    std::uint64_t cell_of(std::int32_t vertex, int x, int y, int z) const
    {
        const float* const p = &shell_.points[3 * std::size_t(vertex)];
        const int beside[] = {x, y, z};
        std::uint64_t number = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const double at = cell_ > 0 ? std::floor(p[axis] / cell_) + beside[axis] : p[axis];
            number = mix(number, at);
        }
        return hash_beside_point(number, vertex, normal_limit_ == 0, parameter_limit_ == 0);
    }

    bool fits(std::int32_t vertex, std::int32_t group) const
    {
        for (std::int32_t other = groups_[std::size_t(group)].last; other != none;
             other = previous_[std::size_t(other)])
            if (!weld_compatible(vertex, other)) return false;
        return true;
    }

    static float distance(const float* a, const float* b)
    {
        const float x = a[0] - b[0], y = a[1] - b[1], z = a[2] - b[2];
        return x * x + y * y + z * z;
    }

    bool weld_compatible(std::int32_t vertex, std::int32_t other) const
    {
        if (!have_matching_attributes(vertex, other)) return false;
        const std::size_t a = std::size_t(vertex), b = std::size_t(other), width = shell_.parameter_width;
        if (!(distance(&shell_.points[3 * a], &shell_.points[3 * b]) <= point_limit_)) return false;
        if (!shell_.normals.empty() && !(distance(&shell_.normals[3 * a], &shell_.normals[3 * b]) <= normal_limit_))
            return false;
        for (std::size_t i = 0; !shell_.parameters.empty() && i < width; ++i) {
            const float difference = shell_.parameters[width * a + i] - shell_.parameters[width * b + i];
            if (!(difference * difference <= parameter_limit_)) return false;
        }
        return true;
    }

    double shortest_edge(std::span<const std::int32_t> face_list) const // returns the squared length
    {
        float shortest = 1e30f;
        for (std::size_t at = 0; at < face_list.size();) {
            const std::size_t count = std::size_t(std::abs(face_list[at++]));
            for (std::size_t i = 0; i < count; ++i) {
                const std::int32_t a = face_list[at + i], b = face_list[at + (i ? i : count) - 1];
                const float length = distance(&shell_.points[3 * std::size_t(a)], &shell_.points[3 * std::size_t(b)]);
                if (length > 0 && length < shortest) shortest = length;
            }
            at += count;
        }
        return shortest;
    }

    const ShellVertices& shell_;
    const double point_limit_, normal_limit_, parameter_limit_, cell_;
    std::vector<Group> groups_;
    std::vector<std::int32_t> previous_; // the previous vertex in the same group
    std::unordered_map<std::uint64_t, std::int32_t> cells_;
    std::unordered_map<std::uint64_t, Twin> twins_; // the first of several equal vertices, by its hash
};

// Removes vertices of polygons that are now equal to the one before. Strips and fans keep theirs, because the triangles
// after a removed vertex would face the other way.
void renumber_faces(std::span<const std::int32_t> face_list, bool are_strips, Renumbering& welded)
{
    std::int32_t face = none;
    bool has_face = false; // whether the current face is kept; its holes are removed with it
    for (std::size_t at = 0; at < face_list.size();) {
        const std::int32_t count = face_list[at++];
        const auto vertices = face_list.subspan(at, std::size_t(std::abs(count)));
        at += vertices.size();
        const std::size_t start = welded.face_list.size();
        welded.face_list.push_back(0);
        std::int32_t before = vertices.empty() ? none : welded.new_vertices[std::size_t(vertices.back())];
        for (const std::int32_t vertex : vertices) {
            const std::int32_t now = welded.new_vertices[std::size_t(vertex)];
            if (are_strips || now != before) welded.face_list.push_back(now);
            before = now;
        }
        const std::int32_t left = std::int32_t(welded.face_list.size() - start) - 1;
        if (are_strips) {
            for (std::int32_t i = 2; i < left; ++i)
                welded.faces.push_back(++face);
        } else {
            if (count > 0) ++face, has_face = left >= 3;
            if (count > 0 && has_face) welded.faces.push_back(face);
        }
        welded.face_list[start] = count < 0 ? -left : left;
        if (!are_strips && (left < 3 || !has_face)) welded.face_list.resize(start);
    }
}

}

Renumbering weld_shell_vertices(const ShellVertices& shell, std::span<const std::int32_t> face_list, bool are_strips,
    const WeldTolerances& tolerances)
{
    const std::size_t n = shell.points.size() / 3;
    assert(shell.normals.empty() || shell.normals.size() == 3 * n);
    assert(shell.parameters.empty() || shell.parameters.size() == shell.parameter_width * n);
    assert(shell.appearances.empty() || shell.appearances.size() == n);
    std::vector<char> used(n);
    for (std::size_t i = 0; i < shell.appearances.size(); ++i)
        used[i] = shell.appearances[i] != 0;
    for (std::size_t at = 0; at < face_list.size();)
        for (std::size_t left = std::size_t(std::abs(face_list[at++])); left > 0; --left)
            used[std::size_t(face_list[at++])] = 1;

    struct Ordered {
        float key;
        std::int32_t vertex;
    };
    std::vector<Ordered> order;
    for (std::size_t i = 0; i < n; ++i) {
        const float* const p = &shell.points[3 * i];
        const float sum = p[0] + p[1] + p[2];
        if (used[i]) order.push_back({std::isnan(sum) ? INFINITY : sum, std::int32_t(i)});
    }
    std::ranges::stable_sort(order, {}, &Ordered::key);

    Renumbering welded;
    welded.new_vertices.assign(n, none);
    Welder welder(shell, face_list, tolerances);
    for (const Ordered& next : order) {
        const std::int32_t group = welder.place(next.vertex);
        welded.new_vertices[std::size_t(next.vertex)] = group;
        if (std::size_t(group) == welded.vertices.size()) welded.vertices.push_back(next.vertex);
    }
    if (welded.vertices.size() < n) renumber_faces(face_list, are_strips, welded);
    return welded;
}

}
