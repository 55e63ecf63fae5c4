/*
 * Finds a box that follows the directions of a part rather than those of its coordinates. The
 * first walk gathers the mean and scatter of the vertices; Compute takes the eigenvectors of the
 * scatter as axes, lets TurnAxes settle those that are ambiguous, and measures the part along them
 * with a QRT3DBoundingBoxRender. The walks of TurnAxes come through the same functions: while
 * _flatFaces or _outline is set, triangles or vertices go there and the scatter stays as it was.
 * The representation must be drawn before Compute and has to live until that returns, as _root
 * only points to it.
 */
#include "renders/QRT3DOrientedBoundingBoxRender.h"

#include "foundation/QRTRep.h"
#include "mathematics/QRTMathTransformation.h"
#include "primitives3d/PrimitivePieces.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DIndexedLineGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTSupport.h"
#include "system/As.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

using namespace QRTInternal;

// --- Helpers of the further walks ------------------------------------------------------------------------------------

/// The areas of triangles, by the planes that they are parallel to.
class QRT3DOrientedBoundingBoxRender::FlatFaces
{
public:
    // The cross product points along the normal and is twice as long as the area. As areas are
    // only compared with each other, the factor does no harm.
    void Add(const QRTMathPoint& a, const QRTMathPoint& b, const QRTMathPoint& c)
    {
        constexpr double Steps = 256; // of a component of the normal
        QRTMathVector area = (b - a) ^ (c - a);
        const double size = area.Length();
        // A triangle without area has no normal and would lead to a division by zero. Written this
        // way, the test catches NaN too.
        if (!(size > 0) || !std::isfinite(size))
            return;
        std::array<int, 3> normal;
        // Rounding brings nearly parallel triangles together: the normal (0, 0.6, 0.8) gets the
        // key (0, 154, 205).
        for (int axis = 0; axis < 3; ++axis)
            normal[axis] = static_cast<int>(std::lround(Steps * area[axis] / size));
        // Opposite sides share one key: (0, 0, -256) becomes (0, 0, 256). The area is turned along
        // with it, or the top and bottom of a plate would cancel out instead of adding up.
        if (normal < std::array{0, 0, 0}) {
            area = -area;
            std::ranges::transform(normal, normal.begin(), std::negate());
        }
        _areas[normal] += area;
    }

    QRTMathVector GetLargest() const
    {
        QRTMathVector largest;
        for (const auto& [normal, area] : _areas)
            if (area.SquaredLength() > largest.SquaredLength())
                largest = area;
        return largest;
    }

private:
    std::map<std::array<int, 3>, QRTMathVector> _areas;
};

/// The convex outline of points in a plane. Many may come: those inside go now and then.
class QRT3DOrientedBoundingBoxRender::Outline
{
public:
    // Both directions must be of unit length and at right angles, as the dot products with them
    // serve as coordinates in the plane.
    Outline(const QRTMathDirection& x, const QRTMathDirection& y) : _x(x), _y(y) {}

    void Add(const QRTMathPoint& point)
    {
        if (_points.size() >= _limit) {
            Reduce();
            // Doubling keeps an outline with many corners from being sorted again at each point:
            // if 3000 corners are left, the next pass comes at 6000, and if 100 are left, at 4096.
            _limit = std::max(_limit, 2 * _points.size());
        }
        const QRTMathVector place(point);
        _points.emplace_back(place * _x, place * _y);
    }

    /// Along the shorter side of the smallest rectangle around it. One of its sides lies on an edge of the outline.
    QRTMathVector GetShortSide()
    {
        // The search below needs the corners in order around a convex outline.
        Reduce();
        const std::size_t count = _points.size();
        // Stays the answer if there are fewer than three corners, where no rectangle can be
        // compared.
        QRTMathVector2D shortSide(1, 0);
        double smallest = std::numeric_limits<double>::infinity();
        std::size_t right = 1, top = 1, left = 1; // the farthest corners, seen from the edge; they go around with it
        for (std::size_t i = 0; count > 2 && i < count; ++i) {
            const QRTMathVector2D edge = Get(i + 1) - Get(i), along = edge / edge.Length(), up(-along.y, along.x);
            // On a convex outline the distance rises up to the farthest corner and then falls, so
            // the first step that gains nothing ends the search. The numbers may pass the count,
            // as Get wraps them around.
            const auto advance = [&](std::size_t& corner, const QRTMathVector2D& direction) {
                while ((Get(corner + 1) - Get(corner)) * direction > 0)
                    ++corner;
            };
            advance(right, along);
            top = std::max(top, right);
            advance(top, up);
            // Between the edge and the right corner each step leads away from the left, so a
            // search begun there would stop at once.
            left = std::max(left, top);
            advance(left, -along);
            const double width = (Get(right) - Get(left)) * along, height = (Get(top) - Get(i)) * up;
            // For the corners (0, 0), (2, 0), (2, 1), (0, 1) the first edge gives width 2 and
            // height 1, so the direction up is kept. The other edges give the same area and change
            // nothing.
            if (width * height < smallest) {
                smallest = width * height;
                shortSide = width < height ? along : up;
            }
        }
        return shortSide.x * _x + shortSide.y * _y;
    }

private:
    const QRTMathPoint2D& Get(std::size_t i) const { return _points[i % _points.size()]; }

    /// Leaves the corners of the outline, counterclockwise.
    void Reduce()
    {
        // The walks along the lower and the upper side rely on this order, with y deciding between
        // equal x.
        std::ranges::sort(_points, [](const auto& a, const auto& b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
        std::vector<QRTMathPoint2D> corners;
        const auto walk = [&corners](auto from, auto to) { // the last point belongs to the way back
            const std::size_t first = corners.size();
            for (auto point = from; point != to; ++point) {
                // Drops corners that don't turn left. Zero counts among them, which removes
                // duplicates and points on a straight edge, so that no edge of length zero is left
                // to divide by. Counting from first protects the corners of the way out during the
                // way back.
                while (corners.size() >= first + 2 &&
                       ((corners.end()[-1] - corners.end()[-2]) ^ (*point - corners.end()[-2])) <= 0)
                    corners.pop_back();
                corners.push_back(*point);
            }
            corners.pop_back();
        };
        if (_points.size() > 2) {
            walk(_points.begin(), _points.end());
            walk(_points.rbegin(), _points.rend());
            _points.swap(corners);
        }
    }

    const QRTMathVector _x, _y;
    std::vector<QRTMathPoint2D> _points;
    std::size_t _limit = 4096;
};

// --- What the part consists of ---------------------------------------------------------------------------------------

QRT3DOrientedBoundingBoxRender::QRT3DOrientedBoundingBoxRender(const QRTSupport& support)
    : QRT3DBoundingBoxRender(support, QRTMathTransformation())
{}

int QRT3DOrientedBoundingBoxRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    // The first 3D representation to be drawn stays the root, also during the further walks, which
    // start from it.
    if (!_root)
        _root = As<QRT3DRep>(&rep);
    return QRT3DBoundingBoxRender::DrawRepresentation(rep, inside, state);
}

void QRT3DOrientedBoundingBoxRender::AddVertex(const float* vertex)
{
    const QRTMathPoint point = Carry(QRTMathPoint(QRTMathPointf(vertex)));
    // A single infinite or undefined coordinate would spoil the mean for good. While faces are
    // collected, loose points say nothing about planes and are left out.
    if (_flatFaces || !std::isfinite(point.x + point.y + point.z))
        return;
    if (_outline) {
        _outline->Add(point);
        return;
    }
    // Updates the mean and the scatter in one pass, with the distances before and after the mean
    // moves. For x = 2 and then 4, the mean goes from 2 to 3 and the second point adds 2 * 1 = 2,
    // the sum of the squared distances from 3.
    const QRTMathVector before = point - _mean;
    _mean = _mean + before / ++_count;
    const QRTMathVector after = point - _mean;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            _scatter(row, column) += before[row] * after[column];
}

/// Vertices count once, however many triangles meet there. Triangles whose vertices aren't before the end are none.
template <class Walk>
void QRT3DOrientedBoundingBoxRender::AddTriangles(const float* vertices, unsigned end, Walk forEach)
{
    if (!vertices)
        return;
    _places.clear();
    forEach([&](unsigned i, unsigned j, unsigned k, int) {
        if (std::max({i, j, k}) >= end)
            return false;
        const auto get = [&](unsigned place) { return Carry(QRTMathPoint(QRTMathPointf(vertices + place))); };
        // Planes need whole triangles, the other walks just their vertices. In the first case the
        // list stays empty and no vertex is added below.
        if (_flatFaces)
            _flatFaces->Add(get(i), get(j), get(k));
        else
            _places.insert(_places.end(), {i, j, k});
        return false;
    });
    // Equal places must be neighbors for unique to find them. The two triangles of a quad give six
    // places, of which four remain.
    std::ranges::sort(_places);
    _places.erase(std::unique(_places.begin(), _places.end()), _places.end());
    for (const unsigned place : _places)
        AddVertex(vertices + place);
}

void QRT3DOrientedBoundingBoxRender::AddSurface(QRT3DBoundingGP& surface)
{
    const SurfaceLists lists(surface);
    AddTriangles(lists.vertices, static_cast<unsigned>(lists.vertexFloats),
                 [&](auto use) { GetTriangleLists(lists).ForEach(use); });
}

// Goes to AddSurface directly, so the setting that the base class consults for faces has no
// influence here.
void QRT3DOrientedBoundingBoxRender::Draw3DFace(QRT3DFaceGP& face)
{
    AddSurface(face);
}

void QRT3DOrientedBoundingBoxRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    AddSurface(face);
}

void QRT3DOrientedBoundingBoxRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    AddSurface(cylinder);
}

void QRT3DOrientedBoundingBoxRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    AddSurface(pipe);
}

void QRT3DOrientedBoundingBoxRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    if (face && _currentVertexBuffer)
        AddTriangles(_currentVertexBuffer->GetVertices(), FloatsOfVertex * _currentVertexBuffer->GetNumberOfVertices(),
                     [&](auto use) { ForEachTriangle(*face, use); });
}

void QRT3DOrientedBoundingBoxRender::Draw3DIndexedLine(QRT3DIndexedLineGP& line)
{
    float* vertices = nullptr;
    unsigned count = 0;
    line.GetVertices(vertices, count);
    // Takes the vertices straight from the array, each once, however often the indices name it.
    for (unsigned i = 0; vertices && i < count; ++i)
        AddVertex(vertices + FloatsOfVertex * i);
}

void QRT3DOrientedBoundingBoxRender::ImmediateDraw3DLine(const float* points, int count, int, TessFlag)
{
    for (int i = 0; points && i < count; ++i)
        AddVertex(points + 3 * i);
}

/// They have a size only where there are symbols.
void QRT3DOrientedBoundingBoxRender::ImmediateDraw3DMarker(const float* points, int count, QRTSymbolType)
{
    if (_characterFont)
        ImmediateDraw3DLine(points, count, 0, QRTTessOrdinary);
}

// --- The box ---------------------------------------------------------------------------------------------------------

HRESULT QRT3DOrientedBoundingBoxRender::Compute(QRTMathPointf& low, QRTMathPointf& high, QRT4x4Matrix& frame)
{
    // No 3D representation was drawn, so there is nothing to measure, and the results stay
    // untouched.
    if (!_root)
        return S_FALSE;
    constexpr double LeastScatter = 1e-6;
    const double size = _scatter.InfiniteNorm();
    // A single point has no spread and thus no directions. The negated test also refuses NaN.
    if (!(size >= LeastScatter))
        return E_FAIL;
    // Scaling doesn't change the eigenvectors, and it makes the numbers independent of the size of
    // the part and the count of its vertices.
    _scatter /= size;
    double spreads[3];
    QRTMathDirection axes[3];
    if (_scatter.EigenVectors(spreads, axes) != 3)
        return E_FAIL;
    // Relies on the spreads being in ascending order, as it compares them by their index.
    TurnAxes(spreads, axes);

    // Computed rather than taken from axes[2], which makes the frame right-handed and keeps it
    // valid after the turn, which may leave axes[2] outdated.
    const QRTMathVector third = axes[0] ^ axes[1];
    const QRTMathTransformation found(QRTMath3x3Matrix(axes[0], axes[1], third), QRTMathVector());
    QRT3DBoundingBoxRender box(*GetSupport(), found);
    _root->Draw(box, 1);
    QRTMathPointf foundLow, foundHigh;
    // The results are written only after this has succeeded.
    if (FAILED(box.GetBoundingBox(foundLow, foundHigh)))
        return E_FAIL;
    low = foundLow;
    high = foundHigh;
    frame = QRT4x4Matrix(found);
    return S_OK;
}

/// Where a part spreads equally, all axes there are as good: the smallest rectangle decides, and in a part that is as thick
/// everywhere its largest flat side comes first.
void QRT3DOrientedBoundingBoxRender::TurnAxes(const double (&spreads)[3], QRTMathDirection (&axes)[3])
{
    // The tolerance is relative: 0.9995 and 1 count as equal, 0.99 and 1 don't.
    const auto areEqual = [&](int smaller, int larger) {
        constexpr double Tolerance = 1e-3;
        return spreads[larger] - spreads[smaller] <= Tolerance * spreads[larger];
    };
    // Must come first: if the smallest equals the largest, the other two tests hold as well.
    if (areEqual(0, 2)) {
        FlatFaces faces;
        _flatFaces = &faces;
        _root->Draw(*this, 1);
        // The faces are local to this block, and the next walk would go on collecting them instead
        // of reaching the outline.
        _flatFaces = nullptr;
        // Without any area, as in a part made of lines, the eigenvector stays.
        if (const QRTMathVector largest = faces.GetLargest(); largest.SquaredLength() > 0)
            axes[0] = QRTMathDirection(largest);
        TurnAxesAround(0, axes);
    } else if (areEqual(1, 2)) {
        // Only the smallest spread stands out, as in a flat disc, so its axis is kept and the
        // other two turn around it. In the next case it is the largest, as in a rod.
        TurnAxesAround(0, axes);
    } else if (areEqual(0, 1)) {
        TurnAxesAround(2, axes);
    }
}

void QRT3DOrientedBoundingBoxRender::TurnAxesAround(int normal, QRTMathDirection (&axes)[3])
{
    const QRTMathVector n = axes[normal];
    // The helper axis must not be parallel to n, or the product vanishes. From |n.x| = 0.5 on,
    // |n.y| is at most about 0.87, so the y axis will do.
    const QRTMathDirection x(std::abs(n.x) < 0.5 ? n ^ QRTMathVector(1, 0, 0) : n ^ QRTMathVector(0, 1, 0));
    Outline outline(x, QRTMathDirection(n ^ x));
    _outline = &outline;
    _root->Draw(*this, 1);
    _outline = nullptr;
    // Compute reads the first two axes, so both must be right at the end. Around axis 0 just axis
    // 1 changes; around axis 2 both are replaced, the second following from the first.
    const int next = normal == 0 ? 1 : 0;
    axes[next] = QRTMathDirection(outline.GetShortSide());
    if (normal == 2)
        axes[1] = QRTMathDirection(n ^ axes[0]);
}

// Answers S_FALSE without a representation and E_FAIL where no axes or box can be found. The part
// is drawn once here and up to three more times in Compute, so it must not change in between.
HRESULT QRTVizGetOrientedBoundingBox(QRT3DRep* rep, QRTMathPointf& low, QRTMathPointf& high, QRT4x4Matrix& frame)
{
    if (!rep)
        return S_FALSE;
    constexpr float Size = 100;
    const QRTSupport support(Size, Size, nullptr);
    QRT3DOrientedBoundingBoxRender render(support);
    rep->Draw(render, 1);
    return render.Compute(low, high, frame);
}
