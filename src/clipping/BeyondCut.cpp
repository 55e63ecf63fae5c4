/*
 * Decides whether a body lies wholly beyond a plane, or wholly in those parts of a section tree
 * that give one answer. LiesBeyond compares the bounding sphere with the plane first and looks at
 * points when that does not settle it: corners for blocks, cylinders and pipes, else the pieces of
 * the leaf's content. PointsBeyond judges the points in the body's own frame and remembers whether
 * any of the body is truly beyond. EndsIn asks the same question down the tree. What cannot be
 * judged gives false.
 */
#include "clipping/BeyondCut.h"

#include "clipping/PolygonCuts.h"
#include "clipping/QRTSectionTree.h"
#include "foundation/QRTLeafContent.h"
#include "foundation/QRTRep.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/SolidTurn.h"
#include "primitives3d/SurfaceLists.h"
#include "primitives3d/compact/QRTViz3DEdge.h"
#include "primitives3d/compact/QRTViz3DEdgeIndicesIterator.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "system/As.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace QRTInternal {

namespace {

/// Looks for a point that stays. Most bodies that are cut have one among the first.
class PointsBeyond
{
public:
    PointsBeyond(const HalfSpace& kept, const QRT4x4Matrix& toCut) : _kept(kept.CarryBack(toCut))
    {
        // Allows for the rounding of large numbers in the plane's offset and in the body's
        // placement, which the body's own coordinates do not show. An offset of 5000000 alone
        // gives 1.
        _hair =
            RoundingOfPlaces * (std::abs(kept.offset) + GetSize(kept.outwards, QRTMathPoint(toCut * QRTMathPointf())));
    }

    bool Has(const QRTLeafPiece& piece)
    {
        void* const primitive = const_cast<void*>(piece.primitive);
        switch (piece.opcode) {
        case QRTDrawFace3D:
            return Has(*static_cast<QRT3DFaceGP*>(primitive));
        case QRTDrawEdge3D:
            return Has(*static_cast<QRT3DEdgeGP*>(primitive));
        case QRTDrawLine3D: {
            const auto& line = *static_cast<const QRT3DLineGP*>(primitive);
            return Has({line.GetPoints(), FloatsOfVertex * static_cast<std::size_t>(line.GetNbPoints())}, piece.isEdge);
        }
        default:
            // A piece of another kind cannot be judged, so the whole leaf counts as not beyond.
            return false;
        }
    }
    /// Corners of the body.
    bool Has(std::span<const float> points, bool areOfBody = true)
    {
        for (std::size_t i = 0; i < points.size(); i += FloatsOfVertex) {
            const Side side = GetSide(&points[i]);
            if (side == Kept)
                return false;
            // Points of lines that are not edges can refuse through a kept point, yet they do not
            // prove a body.
            _hasBody |= areOfBody && side == Beyond;
        }
        return true;
    }
    bool HaveBody() const { return _hasBody; } ///< else it lies in the plane, or there are lines alone

private:
    bool Has(QRT3DFaceGP& surface)
    {
        auto* const face = surface.GetCompactFace();
        const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        if (!face || !vertices)
            return false; // it is on the card alone
        const unsigned end = FloatsOfVertex * buffer->GetNumberOfVertices();
        // The callback's true stands for a kept corner, hence the negation.
        return !ForEachTriangle(*face, [&](unsigned i, unsigned j, unsigned k, int) {
            for (const unsigned at : {i, j, k}) {
                // Indices are positions in the array of floats, and so is end. One past the end
                // counts as on the plane: it neither refuses nor proves a body.
                const Side side = at < end ? GetSide(vertices + at) : OnPlane;
                if (side == Kept)
                    return true;
                _hasBody |= side == Beyond;
            }
            return false;
        });
    }
    // Edges can refuse through a kept point but leave _hasBody alone, so edges of this kind
    // without faces never count as a body.
    bool Has(QRT3DEdgeGP& owner) const
    {
        auto* const edge = owner.GetCompactEdge();
        const QRTVizVertexBuffer* const buffer = owner.GetVertexBuffer();
        if (!edge || !buffer || !buffer->GetVertices() || !edge->FitsInto(*buffer))
            return false;
        QRTViz3DEdgeIndicesIterator indices(*edge);
        // Makes the indices count floats, as the pointer arithmetic below needs; vertex numbers
        // would land on wrong coordinates.
        indices.SetVerticesIndicesAsPosInArray(1);
        for (unsigned i = 0; i < edge->GetSize(); ++i)
            if (GetSide(buffer->GetVertices() + indices.GetIndex(i)) == Kept)
                return false;
        return true;
    }
    enum Side { Kept, OnPlane, Beyond };
    Side GetSide(const float* point) const
    {
        const QRTMathPoint place{QRTMathPointf(point)};
        // The tolerance grows with the size of the coordinates, since their rounding does too.
        const double height = _kept.Measure(place), hair = _hair + Rounding * GetSize(_kept.outwards, place);
        return height < -hair ? Kept : height > hair ? Beyond : OnPlane;
    }
    static double GetSize(const QRTMathVector& a, const QRTMathPoint& b) ///< of what is summed
    {
        // Adds up sizes, because terms that cancel still carry their rounding. With outwards (0.6,
        // -0.8, 0) and the point (400, 300, 0) the products 240 and -240 sum to 0, but the size is
        // 480, which adds 0.00048 to the tolerance.
        return std::abs(a.x * b.x) + std::abs(a.y * b.y) + std::abs(a.z * b.z);
    }

    static constexpr double Rounding = 1e-6;         // of the matrices up to there too
    static constexpr double RoundingOfPlaces = 2e-7; // kilometres from the origin it is a millimetre
    const HalfSpace _kept;                           // in the frame of the body
    double _hair;
    bool _hasBody = false;
};

std::vector<float> GetCorners(const QRT3DCuboidRep& block)
{
    QRTMathVectorf u, v, w;
    block.GetEdges(u, v, w);
    std::vector<float> corners;
    for (int i = 0; i < 8; ++i) {
        // Each bit of i switches one edge on: 5 is binary 101 and gives origin + u + w.
        const auto isAt = [i](int edge) { return static_cast<float>(i >> edge & 1); };
        const QRTMathPointf corner = block.GetOrigin() + u * isAt(0) + v * isAt(1) + w * isAt(2);
        corners.insert(corners.end(), {corner.x, corner.y, corner.z});
    }
    return corners;
}

/// Of blocks, cylinders and pipes, which draw themselves when they are visited. Empty: it is something else.
std::vector<float> GetCorners(const QRTRep& leaf)
{
    if (const auto* const block = dynamic_cast<const QRT3DCuboidRep*>(&leaf))
        return GetCorners(*block);
    const auto* const cylinder = As<QRT3DCylinderRep>(&leaf);
    const auto* const pipe = As<QRT3DCurvedPipeRep>(&leaf);
    QRTGraphicPrimitive* const round = cylinder ? cylinder->GeomCylinder() : pipe ? pipe->GeomCurvedPipe() : nullptr;
    auto* const body = round ? As<QRT3DBoundingGP>(round) : nullptr;
    if (!body)
        return {};
    const SurfaceLists lists(*body);
    // Copied into the vector, because lists ends with this function.
    return {lists.vertices, lists.vertices + lists.vertexFloats};
}

} // namespace

bool LiesBeyond(const HalfSpace& kept, const QRT4x4Matrix& toCut, std::span<const QRTLeafPiece> pieces)
{
    PointsBeyond points(kept, toCut);
    // One object sees all pieces, so a face can prove the body for the edges beside it. HaveBody
    // is asked last, when the points have been seen; with no pieces it makes the answer false.
    return std::ranges::all_of(pieces, [&](const QRTLeafPiece& piece) { return points.Has(piece); }) &&
           points.HaveBody();
}

/// Few have to be looked at: most lie on one side as a whole.
bool LiesBeyond(const HalfSpace& kept, const QRT4x4Matrix& toCut, const QRTRep& leaf, const QRT3DBoundingSphere& sphere)
{
    // The comparison below needs a centre and a radius of a finite part alone.
    if (!sphere.HasFinitePart() || sphere.HasInfinitePart() || sphere.GetRadiusMM() > 0)
        return false;
    const HalfSpace here = kept.CarryBack(toCut);
    // Carried back, outwards need not have length 1, and Measure scales with it, so the radius
    // must as well. With length 2 and radius 5 the reach is 10, and a height above 10.02 settles
    // it.
    const double height = here.Measure(QRTMathPoint(sphere.GetCenter())),
                 reach = sphere.GetRadius() * here.outwards.Length();
    constexpr double OnPlane = 0.01; // marks and flat parts there stay
    if (height > reach + OnPlane * here.outwards.Length())
        return true;
    // The whole sphere is on the kept side, so no point has to be looked at.
    if (height < -reach)
        return false;
    if (const std::vector<float> corners = GetCorners(leaf); !corners.empty()) {
        PointsBeyond points(kept, toCut);
        return points.Has(corners) && points.HaveBody();
    }
    QRTLeafContent content;
    // GetHeldFaces has its turn when the leaf gives no content of its own. If both fail, the
    // answer is false.
    return (leaf.GetLeafContent(content) || GetHeldFaces(leaf, content)) && LiesBeyond(kept, toCut, content.pieces);
}

bool EndsIn(QRTSectionTree::Answer answer, const QRTSectionTree& cut, const QRT4x4Matrix& toCut, const QRTRep& leaf,
            const QRT3DBoundingSphere& sphere)
{
    const auto isAll = [&](const auto& self, std::int32_t number) {
        // Negative numbers are answers, the others are places in nodes. This return must also stay
        // first: it fixes the result type as bool before the lambda calls itself.
        if (number < 0)
            return number == answer;
        const auto& [plane, above, below] = cut.nodes[static_cast<std::size_t>(number)];
        const HalfSpace lower{{plane[0], plane[1], plane[2]}, plane[3]};
        const bool isAllAbove = self(self, above), isAllBelow = self(self, below);
        // If both sides end in the answer, the plane does not matter. If just the side above does,
        // the body must lie beyond the lower half, and the other way round for below. LiesBeyond,
        // the costly part, is skipped when neither side does.
        return (isAllAbove && isAllBelow) || (isAllAbove && LiesBeyond(lower, toCut, leaf, sphere)) ||
               (isAllBelow && LiesBeyond(lower.GetOther(), toCut, leaf, sphere));
    };
    // The walk starts at node 0, which an empty tree does not have.
    return !cut.nodes.empty() && isAll(isAll, 0);
}

} // namespace QRTInternal
