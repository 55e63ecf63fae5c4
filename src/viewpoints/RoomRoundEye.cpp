/*
 * Finds how much room there is around the eye before the nearest thing drawn, by shrinking _room
 * from one rep to the next. Add walks the queued groups and passes over blocks, leaves and reps
 * whose bounds lie beyond the present _room, so an early near find saves work later. What is left
 * goes through AddRep to a Measurement, which works on triangles and segments in the frame of the
 * leaf. All leaves share one budget of triangles, and a leaf that can't be measured counts by its
 * bounding sphere. Once _room falls below _least, the rest of the queue is dropped.
 */
#include "viewpoints/RoomRoundEye.h"

#include "foundation/QRTLeafContent.h"
#include "foundation/TightSphere.h"
#include "looks/QRTDisplayListEntry.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/SolidWalls.h"
#include "primitives3d/compact/FaceBoxes.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps2d/QRT2DTo3DRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurveRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DLightSourceRep.h"
#include "reps3d/QRT3DLineRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "system/As.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

namespace QRTInternal {

namespace {

/// From the eye to a box, by the way to its middle and half of its sides. 0 where these aren't square to each other.
float GetDistance(QRTMathVectorf way, const std::array<QRTMathVectorf, 3>& halfSides)
{
    constexpr float Skewed = 1e-6f;
    const auto& [a, b, c] = halfSides;
    // The limit grows with the size of the box, so the test doesn't depend on the unit. The answer
    // 0 keeps a skewed box from being passed over while there is any room left.
    if (std::max({std::abs(a * b), std::abs(b * c), std::abs(c * a)}) > Skewed * (a * a + b * b + c * c))
        return 0;
    // Each side takes off as much of the way as the box covers: a way of (10, 0, 0) and a half
    // side of (2, 0, 0) give 20 / 4 = 5, held to 1, and leave 8. Inside the box nothing is left. A
    // flat box has a side of length 0, which would divide by zero.
    for (const QRTMathVectorf& side : halfSides)
        if (const float squared = side.SquaredLength(); squared > 0)
            way -= side * std::clamp(way * side / squared, -1.f, 1.f);
    return way.Length();
}

/// … and to a segment.
float GetDistance(const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    const QRTMathVectorf way = b - a;
    const float squared = way.SquaredLength();
    // The foot of the eye on the line, held between the ends. From (-1, 3, 0) to (3, 3, 0) the
    // part is 4 / 16 = 0.25, the point (0, 3, 0) and the distance 3. Where both ends coincide, a
    // itself counts.
    const float part = squared > 0 ? std::clamp(-(a * way) / squared, 0.f, 1.f) : 0;
    return (a + way * part).Length();
}

} // namespace

/// Of what a leaf draws, from a point in its frame.
class RoomRoundEye::Measurement
{
public:
    /// Farthest: no point of the leaf is farther away, where one asks whether it holds the eye. 0: nobody does.
    Measurement(const QRTMathPointf& eye, float reach, float farthest, int& trianglesLeft)
        : _eye(eye), _farthest(farthest), _trianglesLeft(trianglesLeft), _nearest(reach)
    {}

    bool Add(const QRTLeafPiece& piece) ///< false: nobody knows where it is
    {
        void* const primitive = const_cast<void*>(piece.primitive);
        if (piece.opcode == QRTDrawFace3D)
            return Add(*static_cast<QRT3DFaceGP*>(primitive), IsWall(piece));
        // An edge is accepted unmeasured. A piece of another kind makes the whole leaf unknown.
        return piece.isEdge || (piece.opcode == QRTDrawLine3D && Add(*static_cast<const QRT3DLineGP*>(primitive)));
    }
    bool Add(const QRT3DRep& rep) ///< only a visit tells what these draw, but it is their finest shape
    {
        // Compares the exact class, because a derived one may draw something else.
        const auto is = [&](const QRTMetaClass* kind) { return rep.GetMetaObject() == kind; };
        if (is(QRT3DCylinderRep::MetaObject())) {
            const auto& cylinder = static_cast<const QRT3DCylinderRep&>(rep);
            return IsBeyond(cylinder) || Add(cylinder.GeomCylinder());
        }
        if (is(QRT3DCurvedPipeRep::MetaObject()))
            return Add(As<QRT3DBoundingGP>(static_cast<const QRT3DCurvedPipeRep&>(rep).GeomCurvedPipe()));
        if (is(QRT3DLineRep::MetaObject())) {
            float ends[6];
            static_cast<const QRT3DLineRep&>(rep).Get(ends);
            return Add(QRT3DLineGP(ends, 2, 0, QRT3DLineGP::Segments));
        }
        if (is(QRT3DCurveRep::MetaObject())) {
            QRT3DPolylineGP* line;
            float sag;
            static_cast<const QRT3DCurveRep&>(rep).GetWireframeLOD(0, line, sag);
            return line && Add(*line);
        }
        const auto* const block = dynamic_cast<const QRT3DCuboidRep*>(&rep);
        return block && Add(*block);
    }
    /// The reach, where all of it lies beyond. 0: there are edges alone. Those of a body lie on its faces.
    float Get() const { return _hasShape ? _nearest : 0; }
    bool HoldsEye() const { return _holdsEye; }

private:
    bool Add(QRT3DFaceGP& surface, bool isWall)
    {
        auto* const face = surface.GetCompactFace();
        const QRTVizVertexBuffer* const buffer = surface.GetVertexBuffer();
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        if (!face || !vertices)
            return false; // it is on the card alone
        // The indices of triangles are offsets into the floats, not numbers of vertices, so the
        // bound is counted in floats too.
        const unsigned end = FloatsOfVertex * buffer->GetNumberOfVertices();
        const auto at = [&](unsigned i) { return QRTMathPointf(vertices + i) - _eye; };
        // Answering true ends the walk, and the leaf then counts as unknown. With 5 triangles
        // left, the sixth ends it. A triangle with an index out of range isn't measured, but still
        // uses up the budget.
        const auto add = [&](unsigned i, unsigned j, unsigned k, int) {
            _hasShape = true;
            if (std::max({i, j, k}) < end)
                AddTriangle(at(i), at(j), at(k));
            return --_trianglesLeft < 0;
        };
        // Never ends the walk: leaving out one crossed wall would turn the answer of HoldsEye
        // round.
        const auto pass = [&](unsigned i, unsigned j, unsigned k, int) {
            if (std::max({i, j, k}) < end)
                PassTriangle(at(i), at(j), at(k));
            return false;
        };
        // Sight has length 1, so the segment ends no nearer than the farthest point of the leaf,
        // and no wall in that direction lies behind its end.
        const RaySegment sight{_eye, _eye + Sight * _farthest};
        if (isWall && _farthest > 0)
            ForEachTriangleNear(*face, *buffer, std::span(&sight, 1), pass);
        const FaceBoxes* const boxes = FaceBoxes::Get(*face, *buffer);
        if (!boxes || !boxes->IsReady())
            return !ForEachTriangle(*face, add);
        // Set beforehand, because the boxes may rule out every triangle, and add would then never
        // run. Get would take that for a leaf without a shape and answer 0 instead of the reach.
        _hasShape = true;
        return !WithTriangleLists(*face,
                                  [&](const auto& lists) { return boxes->ForEachAround(lists, _eye, _nearest, add); });
    }
    bool IsBeyond(const QRT3DCylinderRep& cylinder)
    {
        QRTMathPointf base, top;
        float radius;
        // The distance to the axis less the radius is never more than the real one: an axis 10
        // away with a radius of 3 counts as 7.
        return cylinder.GetShape(base, top, radius) && IsBeyond(GetDistance(base - _eye, top - _eye) - radius);
    }
    bool IsBeyond(float distance) ///< of a shape
    {
        const bool isBeyond = distance >= _nearest;
        // Something is known to be there, though no triangle of it was looked at.
        _hasShape |= isBeyond;
        return isBeyond;
    }
    bool Add(QRT3DBoundingGP* shape)
    {
        if (!shape)
            return false;
        const QRTMathVectorf half(shape->GetBoxDimensions()); // 0: nobody has measured it
        // A box at some distance can't hold the eye, so its walls needn't be counted for that
        // either.
        if (half != QRTMathVectorf() && IsBeyond(GetDistance(QRTMathPointf(shape->GetBoxCenter()) - _eye,
                                                             {{{half.x, 0, 0}, {0, half.y, 0}, {0, 0, half.z}}})))
            return true;
        return !ForEachTriangle(*shape, [&](const float* a, const float* b, const float* c, int) {
            _hasShape = true;
            AddWall(QRTMathPointf(a) - _eye, QRTMathPointf(b) - _eye, QRTMathPointf(c) - _eye);
            return --_trianglesLeft < 0;
        });
    }
    bool Add(const QRT3DCuboidRep& block)
    {
        _hasShape = true;
        QRTMathVectorf u, v, w;
        block.GetEdges(u, v, w);
        const QRTMathVectorf corner = block.GetOrigin() - _eye, opposite = corner + u + v + w;
        // Half the way to both opposite corners leads to the middle of the block.
        if (GetDistance((corner + opposite) * 0.5f, {u * 0.5f, v * 0.5f, w * 0.5f}) >= _nearest)
            return true;
        // Each pair of edges spans one face at the corner and its counterpart at the opposite
        // corner, two triangles each: 3 * 2 * 2 = 12, as taken from the budget below.
        for (const auto& [a, b] : {std::pair(u, v), std::pair(v, w), std::pair(w, u)}) {
            AddWall(corner, corner + a, corner + b);
            AddWall(corner + a, corner + b, corner + a + b);
            AddWall(opposite, opposite - a, opposite - b);
            AddWall(opposite - a, opposite - b, opposite - a - b);
        }
        return (_trianglesLeft -= 12) >= 0;
    }
    bool Add(const QRT3DLineGP& line)
    {
        _hasShape |= line.GetNbPoints() > 0;
        const auto at = [&](int i) { return QRTMathPointf(line.GetPoints() + FloatsOfVertex * i) - _eye; };
        // The first round joins the last point to the first, and a single point becomes a segment
        // of length 0. Joining points that the line leaves apart can only make the distance
        // smaller, never too large.
        for (int i = 0, last = line.GetNbPoints() - 1; i <= last; last = i++) // open ones count as closed
            AddSegment(at(last), at(i));
        return true;
    }

    void AddSegment(const QRTMathVectorf& a, const QRTMathVectorf& b)
    {
        _nearest = std::min(_nearest, GetDistance(a, b));
    }
    void AddTriangle(const QRTMathVectorf& a, const QRTMathVectorf& b, const QRTMathVectorf& c)
    {
        const QRTMathVectorf normal = (b - a) ^ (c - a);
        const float size = normal.Length(), height = std::abs(a * normal);
        // The height still holds the size as a factor, which saves a division for planes that are
        // too far away. For (0, 0, 5), (1, 0, 5) and (0, 1, 5) it is 5 and the size 1, so a
        // _nearest of 4 ends here. A triangle without area has no plane and goes on to its edges.
        if (height >= _nearest * size && size > 0)
            return;
        const bool isAbove = (a ^ b) * normal >= 0 && (b ^ c) * normal >= 0 && (c ^ a) * normal >= 0;
        if (isAbove && size > 0) {
            // No minimum is needed, since the test above has shown that this is smaller. Where the
            // foot of the eye lies outside the triangle, the nearest point is on one of its edges.
            _nearest = height / size;
            return;
        }
        AddSegment(a, b);
        AddSegment(b, c);
        AddSegment(c, a);
    }

    void AddWall(const QRTMathVectorf& a, const QRTMathVectorf& b, const QRTMathVectorf& c)
    {
        AddTriangle(a, b, c);
        PassTriangle(a, b, c);
    }
    /// Whatever way one looks, one passes an odd number of walls of a solid that holds the eye.
    void PassTriangle(const QRTMathVectorf& a, const QRTMathVectorf& b, const QRTMathVectorf& c)
    {
        // Divided by the volume, ofBC, ofCA and ofAB are the shares of a, b and c in Sight. If
        // they all have the sign of the volume, the triangle lies ahead; one behind the eye has
        // the opposite signs and isn't counted. From outside a block the flag flips twice and ends
        // false, from inside once.
        const float ofAB = Sight * (a ^ b), ofBC = Sight * (b ^ c), ofCA = Sight * (c ^ a), volume = a * (b ^ c);
        _holdsEye ^= volume > 0 ? std::min({ofAB, ofBC, ofCA}) >= 0 : std::max({ofAB, ofBC, ofCA}) < 0;
    }

    static constexpr QRTMathVectorf Sight{0.31f, 0.592f, 0.744f}; // of length 1, along no usual edge

    const QRTMathPointf _eye;
    const float _farthest;
    // Refers to the count of the RoomRoundEye, so what one leaf uses up is missing for the next.
    int& _trianglesLeft;
    float _nearest;
    bool _hasShape = false, _holdsEye = false;
};

void RoomRoundEye::Add(const QRT3DBagRep& scene, const QRT4x4Matrix& toCamera, int isShowSpace, const Cuts& cuts)
{
    _nearestCut = cuts.distance;
    _groups.push_back({&scene, Frame(toCamera, cuts.areOfAll)});
    const auto add = [&](const QRT3DRep& rep, const Frame& frame) {
        AddRep(rep, frame);
        // Emptying the queue ends the search early, as a smaller room would make no difference any
        // more.
        if (_room < _least)
            _groups.clear();
    };
    ForEachPlaced(_groups, isShowSpace, add,
                  [&](const QRTLeafBlock& block, QRTLeafPacker& packer, const Frame& frame, auto addLeaf) {
                      // The tests go from cheap to exact: first the sphere round the whole block,
                      // then the sphere of each leaf, then its box.
                      if (IsBeyond(block.bounds.center, block.bounds.outerRadius, frame))
                          return;
                      QRTLeafBoxes& boxes = packer.GetBoxes();
                      ForEachNear(block.spheres, frame, [&](std::size_t leaf) {
                          const auto number = static_cast<std::uint32_t>(leaf);
                          if (!IsBeyond(boxes.Get(block, number), block.matrices[leaf], frame))
                              addLeaf(leaf);
                      });
                  });
}

/// Four at a time: hardly any are.
template <class Use>
void RoomRoundEye::ForEachNear(const QRTSphereArray& spheres, const Frame& frame, Use use) const
{
    using Row = QRTFourSpheres::Row;
    const float* const m = frame.toCamera.GetMatrix();
    const std::vector<QRTFourSpheres>& fours = spheres.GetFours();
    for (std::size_t i = 0; i < fours.size(); ++i) {
        const QRTFourSpheres& four = fours[i];
        // The eye is the origin of the camera's frame, so the length of the transformed centre is
        // its distance. Squares are compared to save the root.
        const Row x = four.x * m[0] + four.y * m[4] + four.z * m[8] + m[12],
                  y = four.x * m[1] + four.y * m[5] + four.z * m[9] + m[13],
                  z = four.x * m[2] + four.y * m[6] + four.z * m[10] + m[14],
                  reach = four.radius * frame.scaling + _room;
        // A negative radius marks a lane that is never near; its reach alone could still be
        // positive.
        const QRTFourSpheres::Mask isNear = (four.radius >= 0) & (x * x + y * y + z * z <= reach * reach);
        if (isNear[0] | isNear[1] | isNear[2] | isNear[3])
            for (std::size_t lane = 0; lane < 4; ++lane)
                if (isNear[lane])
                    use(4 * i + lane);
    }
}

bool RoomRoundEye::IsBeyond(const QRTMathPointf& center, float radius, const Frame& frame) const
{
    const float reach = _room + frame.scaling * radius;
    return QRTMathVectorf(frame.toCamera * center).SquaredLength() > reach * reach;
}

/// The matrix carries the box into the frame.
bool RoomRoundEye::IsBeyond(const BoxOfSpheres& box, const QRT4x4Matrix& matrix, const Frame& frame) const
{
    // An empty box tells nothing, so the leaf is kept for a closer look.
    if (box.IsEmpty())
        return false;
    std::array<QRTMathVectorf, 3> sides = box.GetHalfSides(matrix);
    for (QRTMathVectorf& side : sides)
        side = frame.toCamera * side;
    return GetDistance(QRTMathVectorf(frame.toCamera * (matrix * box.GetMiddle())), sides) >= _room;
}

void RoomRoundEye::AddRep(const QRT3DRep& rep, const Frame& frame)
{
    const QRT3DBoundingSphere& sphere = rep.GetBoundingElement();
    if (_room < _least || sphere.IsEmpty() ||
        rep.IsAKindOf(QRT3DLightSourceRep::MetaObject())) // one sees its light alone
        return;
    // The radius in millimetres takes a share of the distance, the other one a fixed length. At
    // 100 away, with 5 mm, 0.01 per millimetre, a radius of 10 and a scaling of 1, this gives 100
    // * 0.95 - 10 = 85.
    const float distance =
        QRTMathVectorf(frame.toCamera * sphere.GetCenter()).Length() * (1 - sphere.GetRadiusMM() * _perMillimetre) -
        frame.scaling * sphere.GetRadius();
    if (!sphere.HasInfinitePart() && distance >= _room)
        return;
    if (const auto* const element = As<QRTVizBasePathElementRep>(&rep);
        element && AddLeaf(element->GetRepPath(), frame))
        return;
    if (const QRT3DBagRep* const group = AsGroup(rep)) {
        // Only queued; its children get their turn in the walk that Add has started.
        _groups.push_back({group, frame});
        return;
    }
    // The sphere bounds the answer from below: where the measurement gives 0 and the sphere is 3
    // away, the room is still 3. With an infinite part the sphere says nothing, and 0 stands.
    _room = std::min(_room, std::max(MeasureElements(rep, frame), sphere.HasInfinitePart() ? 0 : distance));
}

/// Of a path that is highlighted, where it stands. False: that isn't a part itself.
bool RoomRoundEye::AddLeaf(QRTRepPath& path, const Frame& frame)
{
    // The path is walked from the leaf upwards, so the first rep it gives is the leaf, and the
    // loop below meets only what is above it.
    path.InitToLeafRep();
    const auto* const leaf = As<QRT3DRep>(path.NextFatherRep());
    // Refusing a leaf that is a path element itself also keeps AddRep and AddLeaf from calling
    // each other again and again.
    if (!leaf || leaf->IsAKindOf(QRTVizBasePathElementRep::MetaObject()))
        return false;
    QRT4x4Matrix toScene;
    while (const QRTRep* const above = path.NextFatherRep())
        if (const auto* const bag = As<QRT3DBagRep>(above); bag && bag->GetMatrix())
            toScene *= *bag->GetMatrix();
    AddRep(*leaf, Frame(toScene * frame.toCamera, true));
    return true;
}

/// 0: some of it may be anywhere.
float RoomRoundEye::MeasureElements(const QRT3DRep& rep, const Frame& frame)
{
    if (const auto* const drawing = As<QRT2DTo3DRep>(&rep))
        return MeasurePlane(*drawing, frame);
    const QRT3DBoundingSphere& sphere = rep.GetBoundingElement();
    // A size in millimetres has no fixed measure in the leaf's frame, and a matrix with
    // determinant 0 has no way back to it.
    if (sphere.GetRadiusMM() > 0 || frame.toCamera.GetDeterminant() == 0)
        return 0;
    constexpr float Beyond = 1.001f; // or rounding would take room for what lies there
    // The eye is carried into the leaf's frame once, instead of each vertex into the camera's.
    // Dividing by the largest scaling gives at most the real distance: with a scaling of 2, a
    // triangle 8 away in the leaf counts as 4.
    const float scaling = frame.fromCamera.GetLargestScaling();
    const QRTMathPointf eye = frame.fromCamera * QRTMathPointf();
    // Only a cut nearer than the present room can matter. Otherwise the farthest distance stays 0,
    // and the walls of faces aren't counted.
    const bool showsInside = frame.isCut && _nearestCut < _room;
    Measurement measurement(eye, Beyond * scaling * _room,
                            showsInside ? (sphere.GetCenter() - eye).Length() + sphere.GetRadius() : 0, _trianglesLeft);
    QRTLeafContent content;
    const bool isKnown =
        rep.GetLeafContent(content)
            ? std::ranges::all_of(content.pieces, [&](const QRTLeafPiece& piece) { return measurement.Add(piece); })
            : measurement.Add(rep);
    const float nearest = isKnown ? measurement.Get() / scaling : 0;
    // A body that holds the eye is seen from inside where the cut opens it, so the room ends at
    // the cut at the latest.
    return showsInside && measurement.HoldsEye() ? std::min(nearest, _nearestCut) : nearest;
}

/// Whatever bounds a drawing has, it lies there.
float RoomRoundEye::MeasurePlane(const QRT2DTo3DRep& drawing, const Frame& frame)
{
    const bool isFixed = drawing.GetStaticMode() != QRT2DTo3DRep::FacesViewer;
    // A drawing that turns with the viewer, or one with 3D children, isn't confined to one fixed
    // plane.
    if (!isFixed || std::ranges::any_of(*drawing.GetChildren(), &QRTRep::IsA3DRep))
        return 0;
    const QRT4x4Matrix toCamera = drawing.GetMatrix() ? *drawing.GetMatrix() * frame.toCamera : frame.toCamera;
    const float* const m = toCamera.GetMatrix();
    // The first two rows are the drawing's axes as the camera sees them, and the fourth is a point
    // of its plane. A normal of (0, 0, 2) and a place of (3, 4, 10) give 20 / 2 = 10.
    const QRTMathVectorf normal = QRTMathVectorf(m) ^ QRTMathVectorf(m + 4), place(m + 12);
    const float size = normal.Length();
    return size > 0 ? std::abs(place * normal) / size : 0;
}

} // namespace QRTInternal
