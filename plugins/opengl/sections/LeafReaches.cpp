/*
 * Tells for the leaves of a block whether a tree of planes keeps, removes or cuts them, allowing
 * for rounding. Begin sets the block and the cut and has to come first; Ask and AskTouched then
 * walk the tree through AskBelow. At each plane Find tries the leaf's sphere, and only if that
 * doesn't decide does Measure go through the points. What was measured is relative to the sphere's
 * centre and remembered for the first planes, so it outlasts planes that only move along their
 * normals.
 */
#include "opengl/sections/LeafReaches.h"

#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/BodyLine.h"
#include "reps3d/QRTLeafBlock.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

namespace QRTInternal {

namespace {

/// Of what is drawn, three floats each; those of edges lie among the vertices of their faces. Empty: nobody knows.
std::span<const float> GetPoints(const QRTLeafPiece& piece)
{
    void* const primitive = const_cast<void*>(piece.primitive);
    if (piece.opcode == QRTDrawLine3D) {
        const auto& line = *static_cast<QRT3DLineGP*>(primitive);
        return {line.GetPoints(), 3 * static_cast<std::size_t>(line.GetNbPoints())};
    }
    // For an edge the first of its two surfaces is taken, so the points are those of that whole
    // face, not of the edge alone.
    QRT3DBoundingGP* surfaces[2] = {};
    if (piece.opcode == QRTDrawEdge3D)
        static_cast<QRT3DEdgeGP*>(primitive)->GetBoundingGPs(&surfaces[0], &surfaces[1]);
    else if (piece.opcode == QRTDrawFace3D)
        surfaces[0] = static_cast<QRT3DFaceGP*>(primitive);
    const QRTVizVertexBuffer* const buffer = surfaces[0] ? surfaces[0]->GetVertexBuffer() : nullptr;
    if (!buffer || !buffer->GetVertices())
        return {};
    return {buffer->GetVertices(), 3 * std::size_t{buffer->GetNumberOfVertices()}};
}

/// A line that stands for a thin body, which is closed.
bool IsBodyLine(const QRTLeafPiece& piece)
{
    return piece.opcode == QRTDrawLine3D &&
           static_cast<const QRT3DLineGP*>(piece.primitive)->GetMetaObject() == BodyLine::MetaObject();
}

bool IsEdge(const QRTLeafPiece& piece)
{
    return piece.isEdge;
}

bool IsOfSolid(const QRTLeafPiece& piece)
{
    return piece.opcode == QRTDrawFace3D && piece.look.GetType() == QRTGraphicAttributeSet::SolidType;
}

} // namespace

void LeafReaches::Begin(const QRTLeafBlock& block, std::uint64_t state, std::span<const CutNode> inEye,
                        const Affine& toEye, const QRTSectionTree& here)
{
    // Block and cut are kept by address, so both have to live until the last question. The block
    // isn't compared with the one before: a different one needs a different state.
    _block = &block;
    _cut = &here;
    const QRTLeafBounds& bounds = block.bounds;
    const std::array<float, 3> center = toEye(bounds.center.x, bounds.center.y, bounds.center.z);
    const double distance = std::hypot(center[0], center[1], center[2]);
    const std::size_t count = std::min(here.nodes.size(), MostPlanes);
    bool isSame = std::exchange(_state, state) == state && _normals.size() == count;
    _normals.resize(count);
    for (std::size_t i = 0; i < count; ++i) {
        const double* const plane = here.nodes[i].plane;
        const std::array normal{plane[0], plane[1], plane[2]};
        // The exchange stores each new normal even after one has differed. Offsets aren't
        // compared, since reaches don't depend on them.
        isSame &= std::exchange(_normals[i], normal) == normal;
    }
    if (!isSame)
        _reaches.assign(count * block.GetCount(), {});
    _doubts.clear();
    for (const CutNode& node : inEye) {
        double scaling = 0; // heights grow so much on the way to the eye
        for (int axis = 0; axis < 3; ++axis) {
            double along = 0;
            for (int k = 0; k < 3; ++k)
                along += double{node.plane[k]} * toEye.columns[k][axis];
            scaling += along * along;
        }
        scaling = std::sqrt(scaling);
        // In the block's units, as distances from the eye are divided by the scaling. A plane 100
        // from the eye, a block 200 away with radius 50 and scaling 2 give 0.00001 * (500 / 2 +
        // 100) = 0.0035.
        _doubts.push_back(Hair * ((std::abs(node.plane[3]) + 2 * distance) / scaling + 2 * double{bounds.outerRadius}));
    }
    _doubt = _doubts.empty() ? 0 : std::ranges::max(_doubts);
}

std::pair<QRTSectionTree::Answer, bool> LeafReaches::Ask(std::uint32_t leaf)
{
    _mayTouch = false;
    const QRTSectionTree::Answer answer =
        AskBelow(_cut->nodes.empty() ? std::int32_t{QRTSectionTree::Kept} : 0, leaf, 1);
    return {answer, _mayTouch};
}

// Needs a cut with at least one node. The leaf counts as smaller here, so that going slightly past
// a plane isn't a cut. With a hair of 0.03, a solid that reaches 0.005 into the kept side goes, as
// a third of a hair is 0.01. One that reaches 0.005 into the removed side passes the first
// question, but not the second, which allows 0.002: it is cut.
QRTSectionTree::Answer LeafReaches::AskTouched(std::uint32_t leaf)
{
    constexpr double Touching = -1. / 3, Least = -1. / 15;
    const std::span<const QRTLeafPiece> pieces = _block->GetContent(leaf).pieces;
    const bool isSolid = std::ranges::any_of(pieces, IsOfSolid),
               hasEdgesAlone = std::ranges::all_of(pieces, IsEdge); // in views without faces
    if (!isSolid && !hasEdgesAlone)
        return QRTSectionTree::Cut;
    const QRTSectionTree::Answer answer = AskBelow(0, leaf, Touching);
    if (answer != QRTSectionTree::Kept)
        return answer;
    return isSolid ? AskBelow(0, leaf, Least) : QRTSectionTree::Cut; // one that is cut after all would stay open
}

/// By the sphere round it, and where that doesn't tell by its points.
LeafReaches::Extent LeafReaches::Find(std::size_t number, std::uint32_t leaf)
{
    const QRTMathPoint center(_block->spheres.GetCenter(leaf));
    const double radius = _block->spheres.GetRadius(leaf);
    const double(&plane)[4] = _cut->nodes[number].plane;
    const double middle = plane[0] * center.x + plane[1] * center.y + plane[2] * center.z + plane[3];
    Reach unknown;
    // Planes beyond the first eight use the local one and are measured again each time. Otherwise
    // each plane has a row of all leaves: with 100 leaves, plane 2 and leaf 5 are at 205.
    Reach& reach = number < MostPlanes ? _reaches[number * _block->GetCount() + leaf] : unknown;
    if (reach.originAway < 0) {
        const float* const origin = _block->matrices[leaf].GetMatrix() + 12;
        reach.originAway = QRTMathPointf(origin).DistanceTo(QRTMathPointf(center));
    }
    const double hair = _doubts[number] + Hair * reach.originAway;
    // The sphere lies wholly on one side, even with the hair, so no point needs to be read.
    if (std::abs(middle) > radius + hair)
        return {middle - radius, middle + radius, hair};
    // A part measured earlier is enough while it still crosses the plane. With -2 to 3 known and
    // the middle at 1 it spans -1 to 4; with the middle moved to 2.5 it spans 0.5 to 5.5, and the
    // rest has to be measured.
    if (!reach.isWhole && !(middle + reach.low < -hair && middle + reach.high > hair))
        Measure(plane, leaf, middle, hair, reach);
    return {middle + reach.low, middle + reach.high, hair};
}

QRTSectionTree::Answer LeafReaches::AskBelow(std::int32_t node, std::uint32_t leaf, double growth)
{
    constexpr double Thin = 0.05; // if a hair is more of the body, nobody knows
    while (node >= 0) {
        const auto& [plane, above, below] = _cut->nodes[static_cast<std::size_t>(node)];
        const auto [low, high, hair] = Find(static_cast<std::size_t>(node), leaf);
        _mayTouch |= std::min(std::abs(low), std::abs(high)) <= hair;
        const double margin = growth * hair;
        // Applies where the leaf counts as smaller. It also rules out a leaf that fits between
        // both margins and would belong to either side: a margin of 0.01 needs a thickness of at
        // least 0.2.
        if (-margin > Thin * (high - low))
            return QRTSectionTree::Cut;
        // The leaf reaches both sides, but is whole or gone all the same if both sides agree. Cut
        // on one side already settles it.
        if (low <= margin && high >= -margin) {
            const QRTSectionTree::Answer answer = AskBelow(above, leaf, growth);
            return answer != QRTSectionTree::Cut && AskBelow(below, leaf, growth) == answer ? answer
                                                                                            : QRTSectionTree::Cut;
        }
        node = low > margin ? above : below;
    }
    // Links below 0 are the answers themselves.
    return static_cast<QRTSectionTree::Answer>(node);
}

/// Most leaves that are cut have some points on both sides among the first.
void LeafReaches::Measure(const double (&normal)[4], std::uint32_t leaf, double middle, double hair, Reach& reach) const
{
    constexpr float Endless = std::numeric_limits<float>::infinity();
    const QRTMathPointf center = _block->spheres.GetCenter(leaf);
    const auto& matrix = _block->matrices[leaf];
    const float* const m = matrix.GetMatrix();
    double plane[4]; // in the leaf's own frame
    for (int row = 0; row < 4; ++row)
        plane[row] = normal[0] * m[4 * row] + normal[1] * m[4 * row + 1] + normal[2] * m[4 * row + 2];
    // Heights count from the sphere's centre, and the plane's own offset normal[3] stays out. That
    // is why a reach remains true when the plane moves.
    plane[3] -= normal[0] * center.x + normal[1] * center.y + normal[2] * center.z;
    const float radius = _block->spheres.GetRadius(leaf);
    double low = std::numeric_limits<double>::infinity(), high = -low;
    const float* last = nullptr;
    for (const QRTLeafPiece& piece : _block->GetContent(leaf).pieces) {
        if (IsBodyLine(piece)) { // it is wider than its points tell
            reach = {-Endless, Endless, reach.originAway, true};
            return;
        }
        const std::span<const float> points = GetPoints(piece);
        if (points.empty()) { // nobody knows
            reach = {-radius, radius, reach.originAway, true};
            return;
        }
        // Neighbouring pieces often share a buffer, such as a face and its edges; it needs reading
        // only once in a row.
        if (std::exchange(last, points.data()) == points.data())
            continue;
        for (std::size_t i = 0; i < points.size(); i += 3) {
            const double height = plane[0] * points[i] + plane[1] * points[i + 1] + plane[2] * points[i + 2] + plane[3];
            low = std::min(low, height);
            high = std::max(high, height);
            // Points on both sides settle this plane, so the rest is skipped and the reach is
            // marked as not whole.
            if (middle + low < -hair && middle + high > hair) {
                reach = {static_cast<float>(low), static_cast<float>(high), reach.originAway, false};
                return;
            }
        }
    }
    // Without any piece low stays above high, and the thickness test in AskBelow then answers Cut.
    reach = {static_cast<float>(low), static_cast<float>(high), reach.originAway, true};
}

} // namespace QRTInternal
