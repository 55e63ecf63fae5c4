/*
 * Carries trees of cuts from one frame to another and makes them comparable, by value and by hash.
 * Only the planes change on the way; the numbers of the nodes and their ways stay. For planes with
 * normals of length 1, MoveInto and MoveOutOf undo each other up to rounding, unless the matrix is
 * flat.
 */
#include "opengl/sections/CutFrames.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace QRTInternal {

namespace {

void SetPlane(QRTSectionTree::Node& node, const double (&plane)[4])
{
    const double size = std::sqrt(plane[0] * plane[0] + plane[1] * plane[1] + plane[2] * plane[2]);
    // The offset is divided too, so that the plane stays in its place and measures distances.
    for (int i = 0; i < 4; ++i)
        node.plane[i] = size > 0 ? plane[i] / size : 0;
}

} // namespace

void MoveInto(const QRTSectionTree& cut, const Affine& placed, QRTSectionTree& moved)
{
    moved = cut;
    for (QRTSectionTree::Node& node : moved.nodes) {
        double plane[4] = {0, 0, 0, node.plane[3]};
        // A matrix that shifts by 5 along x turns the plane x = 7, or (1, 0, 0, -7), into (1, 0,
        // 0, -2).
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 4; ++k)
                plane[k] += node.plane[i] * double{placed.columns[i][k]};
        SetPlane(node, plane);
    }
}

/// By the cofactors of the matrix. A flat one leaves no plane.
QRTSectionTree MoveOutOf(const QRTSectionTree& cut, const Affine& placed)
{
    const auto get = [&](int i, int k) { return double{placed.columns[i % 3][k % 3]}; };
    double cofactors[3][3], determinant = 0;
    // Indices that go round in a circle bring the signs of the cofactors with them.
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k)
            cofactors[i][k] = get(i + 1, k + 1) * get(i + 2, k + 2) - get(i + 1, k + 2) * get(i + 2, k + 1);
    for (int k = 0; k < 3; ++k)
        determinant += get(0, k) * cofactors[0][k];
    QRTSectionTree moved = cut;
    for (QRTSectionTree::Node& node : moved.nodes) {
        double plane[4] = {0, 0, 0, node.plane[3]};
        for (int i = 0; i < 3 && determinant != 0; ++i) {
            // SetPlane doesn't make the determinant superfluous: its size keeps the normal in
            // proportion to the offset, and its sign keeps the positive side where a matrix
            // mirrors.
            for (int k = 0; k < 3; ++k)
                plane[i] += node.plane[k] * cofactors[i][k] / determinant;
            plane[3] -= plane[i] * placed.columns[i][3];
        }
        SetPlane(node, plane);
    }
    return moved;
}

bool AreSame(const QRTSectionTree& a, const QRTSectionTree& b)
{
    return std::ranges::equal(a.nodes, b.nodes, [](const QRTSectionTree::Node& one, const QRTSectionTree::Node& other) {
        return std::ranges::equal(one.plane, other.plane) && one.above == other.above && one.below == other.below;
    });
}

std::uint64_t AddToHash(std::uint64_t hash, std::uint64_t value)
{
    // The factor is odd, so different values never meet when added to the same hash. The rotation
    // brings down the upper bits, as a product carries only upwards.
    constexpr std::uint64_t Spread = 0x9E3779B97F4A7C15;
    return std::rotl((hash ^ value) * Spread, 29);
}

std::uint64_t GetHashOfCut(const QRTSectionTree& cut)
{
    std::uint64_t hash = cut.nodes.size();
    for (const auto& [plane, above, below] : cut.nodes) {
        for (const double value : plane)
            hash = AddToHash(hash, std::bit_cast<std::uint64_t>(value));
        // By way of unsigned 32 bits, as a negative `below` would otherwise fill the upper half
        // too and wipe out `above`.
        hash =
            AddToHash(hash, std::uint64_t{static_cast<std::uint32_t>(above)} << 32 | static_cast<std::uint32_t>(below));
    }
    return hash;
}

} // namespace QRTInternal
