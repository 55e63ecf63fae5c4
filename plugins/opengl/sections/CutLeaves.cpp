/*
 * Tells what cuts leave of the leaves of a block, in two ways. CutRest brings the cuts into the
 * frame of the leaves' bounds and asks with spheres, which is cheap. AskTouchedCuts looks closely
 * at a single leaf that touches a cut, and may find it wholly kept or removed: CutAsker goes down
 * the tree with the box of the faces, then with the lines added, and both answers must agree. In
 * doubt the answer is Cut.
 */
#include "opengl/sections/CutLeaves.h"

#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/BodyLine.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

// ---- what is left

CutRest::CutRest(std::span<const CutNode> cuts, const Affine& toEye)
{
    constexpr float Hair = 1e-5f;
    for (const auto& [inEye, ways] : cuts) {
        QRTSectionTree::Node& node = _tree.nodes.emplace_back();
        for (int i = 0; i < 4; ++i)
            node.plane[i] = double{inEye[0]} * toEye.columns[0][i] + double{inEye[1]} * toEye.columns[1][i] +
                            double{inEye[2]} * toEye.columns[2][i];
        const double size = std::hypot(node.plane[0], node.plane[1], node.plane[2]);
        // The offset is the sum of two parts that may cancel, so the error follows from their
        // sizes and has to be taken before they are added. With -10000 and 10002 only 2 is left,
        // but for a size of 1 the slack is 0.2.
        const double hair = Hair * (std::abs(node.plane[3]) + std::abs(inEye[3])) / size;
        _slack = std::max(_slack, static_cast<float>(hair));
        node.plane[3] += inEye[3];
        for (double& value : node.plane)
            value /= size;
        node.above = static_cast<std::int32_t>(ways[0]);
        node.below = static_cast<std::int32_t>(ways[1]);
    }
}

QRTSectionTree::Answer CutRest::Ask(const QRTLeafBounds& bounds) const
{
    const QRTMathPointf& center = bounds.center;
    // The largest slack of all nodes widens the sphere, so that a plane moved by rounding is
    // rather met than missed.
    return _tree.Ask(QRTMathPoint(center), double{bounds.outerRadius} + _slack);
}

// Three coordinates for each point, in the primitive's own data and not copied. Empty means that
// the points can't be told. For an edge these are all vertices of its first surface, not just
// those along the edge.
std::span<const float> GetPoints(const QRTLeafPiece& piece)
{
    void* const primitive = const_cast<void*>(piece.primitive);
    if (piece.opcode == QRTDrawLine3D) {
        const auto& line = *static_cast<QRT3DLineGP*>(primitive);
        return {line.GetPoints(), 3 * static_cast<std::size_t>(line.GetNbPoints())};
    }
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

bool IsBodyLine(const QRTLeafPiece& piece)
{
    // The opcode has to be tested first, as the cast holds only for lines.
    return piece.opcode == QRTDrawLine3D &&
           static_cast<const QRT3DLineGP*>(piece.primitive)->GetMetaObject() == BodyLine::MetaObject();
}

// ---- what only touches a cut

namespace {

/// Of a leaf, in its own frame.
struct LeafBox
{
    // It starts inside out, so that the first point sets both ends.
    float low[3] = {INFINITY, INFINITY, INFINITY}, high[3] = {-INFINITY, -INFINITY, -INFINITY};

    void Add(const float* point)
    {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
    }
};

/// What the cuts leave of a leaf in its box.
class CutAsker
{
public:
    CutAsker(std::span<const CutNode> cuts, const Affine& toEye, std::span<const QRTLeafPiece> pieces, double farthest)
        : _cuts(cuts), _toEye(toEye), _pieces(pieces), _farthest(farthest)
    {}

    /// Cut: also where it lies farther away.
    QRTSectionTree::Answer AskTouched(const LeafBox& box)
    {
        // Both are reset because one asker serves for several boxes. The second pass below has a
        // smaller tolerance, and `_touches` still holds what the first one found.
        _touches = _isStrict = false;
        QRTSectionTree::Answer answer = Ask(0, box);
        _isStrict = answer == QRTSectionTree::Kept; // one that is cut after all would stay open
        if (_isStrict)
            answer = Ask(0, box);
        return _touches ? answer : QRTSectionTree::Cut;
    }

private:
    /// Within which pixels may be taken for some on the other side.
    double GetDoubt(const View::Four& plane) const
    {
        constexpr double Hair = 1e-5;
        return Hair * (std::abs(plane[3]) + _farthest);
    }

    QRTSectionTree::Answer Ask(int node, const LeafBox& box)
    {
        constexpr double Hair = 5e-6, Thin = 0.05; // of the distance. If that is more of the body, nobody knows
        constexpr double Least = 2e-6;             // of that from the eye: pixels so far beyond a plane stay
        if (node < 0)
            return static_cast<QRTSectionTree::Answer>(node);
        const auto& [plane, ways] = _cuts[static_cast<std::size_t>(node)];
        // Seen along the normal, the box goes from `middle - reach` to `middle + reach`, in the
        // eye's units. `most` is the largest share of a single axis in `reach`; `size` adds up the
        // terms that may cancel in the offset.
        double middle = plane[3], reach = 0, most = 0, size = std::abs(middle), inLeaf[4];
        for (int axis = 0; axis < 4; ++axis) {
            double along = 0;
            for (int i = 0; i < 3; ++i)
                along += double{plane[i]} * _toEye.columns[i][axis];
            inLeaf[axis] = along;
            middle += axis < 3 ? along * (double{box.low[axis]} + box.high[axis]) / 2 : along;
            if (axis < 3) {
                const double half = std::abs(along) * (double{box.high[axis]} - box.low[axis]) / 2;
                reach += half;
                most = std::max(most, half);
            } else {
                size += std::abs(along);
            }
        }
        // Now this is the whole plane in the leaf's frame, ready for Measure.
        inLeaf[3] += plane[3];
        const double hair = _isStrict ? Least * std::abs(plane[3]) : Hair * size;
        // For a size of 2000 the usual hair is 0.01, so a box with a reach below 0.2 is too thin
        // to be judged.
        if (hair > Thin * reach)
            return QRTSectionTree::Cut;
        double low = middle - reach, high = middle + reach;
        // If the normal runs along an axis of the box, `reach - most` is 0 and the box's ends are
        // as good as its points. Otherwise its corners may cross a plane that the body itself
        // doesn't reach.
        if (low < -hair && high > hair && reach - most > hair) // it stands askew, and is larger than what it holds
            Measure(inLeaf, hair, low, high);
        const int above = static_cast<int>(ways[0]), below = static_cast<int>(ways[1]);
        // The plane goes through, so both sides have to come to the same answer, and a cut in
        // either one settles it.
        if (low < -hair && high > hair) {
            const QRTSectionTree::Answer answer = Ask(above, box);
            return answer != QRTSectionTree::Cut && Ask(below, box) == answer ? answer : QRTSectionTree::Cut;
        }
        // One end near the plane is enough. The flag gathers over the nodes on the way and isn't
        // cleared before the next AskTouched.
        _touches |= std::min(std::abs(low), std::abs(high)) <= std::max(hair, GetDoubt(plane));
        return Ask(low < -hair ? below : above, box);
    }

    /// How far the points lie from a plane. Most leaves that are cut have some on both sides among the first.
    void Measure(const double plane[4], double hair, double& low, double& high) const
    {
        double lowest = INFINITY, highest = -INFINITY;
        const float* last = nullptr;
        // The range of the box is replaced only after all pieces were measured. It stays if a
        // piece can't tell its points, and also once points lie on both sides, since the box
        // already says so.
        for (const QRTLeafPiece& piece : _pieces) {
            const std::span<const float> points = GetPoints(piece);
            if (points.empty())
                return;
            // Pieces in a row may share their points, which need measuring only once.
            if (std::exchange(last, points.data()) == points.data())
                continue;
            for (std::size_t i = 0; i < points.size(); i += 3) {
                const double distance =
                    plane[0] * points[i] + plane[1] * points[i + 1] + plane[2] * points[i + 2] + plane[3];
                lowest = std::min(lowest, distance);
                highest = std::max(highest, distance);
                if (lowest < -hair && highest > hair)
                    return;
            }
        }
        low = lowest;
        high = highest;
    }

    const std::span<const CutNode> _cuts;
    const Affine& _toEye;
    const std::span<const QRTLeafPiece> _pieces;
    const double _farthest;
    bool _touches = false, _isStrict = false;
};

/// What is joined for drawing has no box before it is asked for.
void MeasureBox(QRT3DBoundingGP& surface)
{
    const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
    const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
    if (!vertices || buffer->GetNumberOfVertices() == 0)
        return;
    LeafBox box;
    for (unsigned i = 0; i < buffer->GetNumberOfVertices(); ++i)
        box.Add(vertices + 3 * std::size_t{i});
    for (int axis = 0; axis < 3; ++axis) {
        // Written into the surface itself, where AddBox reads it again through the pointers that
        // it already holds.
        surface.GetBoxCenter()[axis] = (box.high[axis] + box.low[axis]) / 2;
        surface.GetBoxDimensions()[axis] = (box.high[axis] - box.low[axis]) / 2;
    }
}

/// False: nobody knows its size.
bool AddBox(QRT3DBoundingGP& surface, LeafBox& box)
{
    const float *const center = surface.GetBoxCenter(), *const half = surface.GetBoxDimensions();
    // The sum counts, as a flat face has no extent along one axis and is known all the same.
    const auto isKnown = [half] { return half[0] + half[1] + half[2] > 0; };
    if (!isKnown())
        MeasureBox(surface);
    // Two opposite corners are enough for a box along the axes.
    for (const float side : {-1.f, 1.f}) {
        const float corner[] = {center[0] + side * half[0], center[1] + side * half[1], center[2] + side * half[2]};
        box.Add(corner);
    }
    return isKnown();
}

/// False: there is no solid, or it can't be told.
bool AddFaces(const QRTLeafBlock::Content& content, LeafBox& box)
{
    bool isSolid = false;
    for (const QRTLeafPiece& piece : content.pieces) {
        if (piece.opcode != QRTDrawFace3D)
            continue;
        // A single face of unknown size spoils the answer, while one solid face is enough for the
        // result. The box may be half filled then, but the caller doesn't ask with it.
        if (!AddBox(*static_cast<QRT3DFaceGP*>(const_cast<void*>(piece.primitive)), box))
            return false;
        isSolid |= piece.look.GetType() == QRTGraphicAttributeSet::SolidType;
    }
    return isSolid;
}

/// As bodies have in views without faces. Other lines stay where they lie in a plane.
bool HasEdgesAlone(const QRTLeafBlock::Content& content)
{
    return std::ranges::all_of(content.pieces, [](const QRTLeafPiece& piece) { return piece.isEdge; });
}

/// False: there is something else too.
bool AddLines(const QRTLeafBlock::Content& content, LeafBox& box)
{
    for (const QRTLeafPiece& piece : content.pieces) {
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.opcode == QRTDrawLine3D) {
            const auto& line = *static_cast<QRT3DLineGP*>(primitive);
            for (int i = 0; i < line.GetNbPoints(); ++i)
                box.Add(line.GetPoints() + 3 * i);
        } else if (piece.opcode == QRTDrawEdge3D) { // it lies on its faces
            QRT3DBoundingGP* faces[2] = {};
            static_cast<QRT3DEdgeGP*>(primitive)->GetBoundingGPs(&faces[0], &faces[1]);
            // The first face is enough, since its box holds the edge too.
            if (!faces[0] || !AddBox(*faces[0], box))
                return false;
        } else if (piece.opcode != QRTDrawFace3D) {
            return false;
        }
    }
    return true;
}

/// The farthest point of a leaf from the eye, and from where it is placed.
double FindFarthest(const Affine& toEye, const Affine& leafToEye, const QRTLeafBlock& block, std::uint32_t leaf)
{
    const auto getLength = [](const std::array<float, 3>& vector) {
        double length = 0;
        for (const double along : vector)
            length += along * along;
        return std::sqrt(length);
    };
    const QRTMathPointf center = block.spheres.GetCenter(leaf);
    // The root of the summed squares is never less than the largest stretch of the matrix: scaling
    // by 2 along all axes gives 3.46. So the result may be too large, but not too small.
    double scaling = 0;
    for (const float* const column : toEye.columns) // at most it grows by their length together
        for (int i = 0; i < 3; ++i)
            scaling += double{column[i]} * column[i];
    return getLength(toEye(center.x, center.y, center.z)) + std::sqrt(scaling) * block.spheres.GetRadius(leaf) +
           getLength(leafToEye(0, 0, 0));
}

} // namespace

QRTSectionTree::Answer AskTouchedCuts(std::span<const CutNode> cuts, const Affine& toEye, const QRTLeafBlock& block,
                                      std::uint32_t leaf)
{
    const QRTLeafBlock::Content& content = block.GetContent(leaf);
    // The boxes are in the leaf's own frame, but the spheres in that of the block, so both
    // matrices are needed.
    const Affine leafToEye = Affine::FromRows(block.matrices[leaf].GetMatrix()) * toEye;
    CutAsker asker(cuts, leafToEye, content.pieces, FindFarthest(toEye, leafToEye, block, leaf));
    LeafBox box;
    // Edges alone are taken as removed in advance. If their box turns out otherwise, the
    // comparison below fails and they count as cut.
    const QRTSectionTree::Answer ofFaces = HasEdgesAlone(content)   ? QRTSectionTree::Removed
                                           : AddFaces(content, box) ? asker.AskTouched(box)
                                                                    : QRTSectionTree::Cut;
    // The box still holds the faces and grows by the lines, so the second question is about both
    // together. If the lines reach beyond a plane that the faces only touch, the answers may
    // differ and the leaf is cut.
    const bool isSame = ofFaces != QRTSectionTree::Cut && AddLines(content, box) && asker.AskTouched(box) == ofFaces;
    return isSame ? ofFaces : QRTSectionTree::Cut;
}

} // namespace QRTInternal
