/*
 * Makes a block from a corner and three edge vectors, with one primitive for each face and edge
 * that the mask asks for. Modify stores the shape, and BuildFaces derives the primitives and the
 * bounds from it anew. DrawShading then chooses among them by the view mode and the size of each
 * face.
 */
#include "reps3d/QRT3DCuboidRep.h"

#include "foundation/QRTRender.h"
#include "mathematics/QRTTolerance.h"
#include "reps3d/ShapeDrawing.h"

#include <algorithm>
#include <cmath>

namespace {

using enum QRTGraphicAttributeSet::Type;

float GetLength(const QRTMathVectorf& vector)
{
    return std::sqrt(vector * vector);
}

} // namespace

QRT3DCuboidRep::QRT3DCuboidRep(int mask) : _mask(mask)
{
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(SolidType);
    SetGraphicAttributeSet(look);
}

QRT3DCuboidRep::QRT3DCuboidRep(const QRTMathPointf& origin, const QRTMathVectorf& u, const QRTMathVectorf& v,
                               const QRTMathVectorf& w, int colour)
    : QRT3DCuboidRep(AllFaces)
{
    SetColor(static_cast<unsigned>(colour));
    Modify(origin, u, v, w);
}

QRT3DCuboidRep::QRT3DCuboidRep(const QRT3DCuboidRep& other) : QRT3DRep(other), _mask(other._mask)
{
    // The primitives aren't shared: the copy builds its own from the same shape.
    Modify(other._origin, other._u, other._v, other._w);
}

QRT3DCuboidRep* QRT3DCuboidRep::CreateRep(const QRTMathPointf& origin, const QRTMathVectorf& u, const QRTMathVectorf& v,
                                          const QRTMathVectorf& w, int colour)
{
    return new QRT3DCuboidRep(origin, u, v, w, colour);
}

void QRT3DCuboidRep::Modify(const QRTMathPointf& origin)
{
    _origin = origin;
    BuildFaces();
}

void QRT3DCuboidRep::Modify(const QRTMathPointf& origin, const QRTMathVectorf& u, const QRTMathVectorf& v,
                            const QRTMathVectorf& w)
{
    // The edges have to be stored first, because the other Modify rebuilds everything from them.
    _u = u;
    _v = v;
    _w = w;
    Modify(origin);
}

void QRT3DCuboidRep::GetEdges(QRTMathVectorf& u, QRTMathVectorf& v, QRTMathVectorf& w) const
{
    u = _u;
    v = _v;
    w = _w;
}

void QRT3DCuboidRep::BuildFaces()
{
    _faces.clear();
    _edges.clear();
    // The edges needn't be at right angles, so each of the four space diagonals may be the
    // longest. With u = (1, 0, 0), v = (-1, 1, 0) and w = (0, 0, 1) the sum has length 1.41, but u
    // - v + w has 2.45, which gives a radius of about 1.22.
    const QRTMathVectorf diagonal = _u + _v + _w;
    const float longest =
        std::max({GetLength(diagonal), GetLength(_u + _v - _w), GetLength(_u - _v + _w), GetLength(_v + _w - _u)});
    SetBoundingElement(QRT3DBoundingSphere(_origin + diagonal * 0.5f, longest / 2, 0));

    // Three faces start at the origin and three at the corner across. Bits i and i + 3 belong to
    // parallel faces: mask 9 draws the two that u joins. For right-handed edges a x b points
    // outwards, as w x v is -u at the origin and -v x -w is u at the far corner.
    const QRTMathPointf opposite = _origin + diagonal;
    const struct
    {
        const QRTMathPointf& corner;
        QRTMathVectorf a, b;
    } faces[] = {{_origin, _w, _v},    {_origin, _u, _w},    {_origin, _v, _u},
                 {opposite, -_v, -_w}, {opposite, -_w, -_u}, {opposite, -_u, -_v}};
    for (int i = 0; i < 6; ++i)
        if (_mask >> i & 1)
            AddFace(faces[i].corner, faces[i].a, faces[i].b);
    // The first vector of a row is the edge itself, the others lead to its parallels. Bit 6 stands
    // for u, 7 for v and 8 for w.
    const QRTMathVectorf* const edges[][3] = {{&_u, &_w, &_v}, {&_v, &_u, &_w}, {&_w, &_v, &_u}};
    for (int i = 0; i < 3; ++i)
        if (_mask >> (6 + i) & 1)
            AddEdges(*edges[i][0], *edges[i][1], *edges[i][2]);
}

void QRT3DCuboidRep::AddFace(const QRTMathPointf& corner, const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    _faces.push_back({QRTInternal::OwnPrimitive<QRT3DPlanarFaceGP>(QRTInternal::MakeFlatFace(corner, a, b)),
                      std::min(GetLength(a), GetLength(b))});
}

void QRT3DCuboidRep::AddEdges(const QRTMathVectorf& edge, const QRTMathVectorf& a, const QRTMathVectorf& b)
{
    // The four starts are the origin, then b, a and a + b away from it.
    for (const float j : {0.f, 1.f})
        for (const float k : {0.f, 1.f}) {
            const QRTMathPointf start = _origin + a * j + b * k, end = start + edge;
            const float points[] = {start.x, start.y, start.z, end.x, end.y, end.z};
            _edges.emplace_back(new QRT3DLineGP(points, 2, 1, QRT3DLineGP::Segments));
        }
}

void QRT3DCuboidRep::UpdateTextureCoordinates(QRTMappingOperator* mapping)
{
    for (const Face& face : _faces)
        if (mapping)
            face.primitive->ComputeTextureCoordinates(*mapping);
}

/// Faces without an area aren't drawn, and in a view of edges alone none where there are edges. It has no outlines: views
/// with them show it as others do.
void QRT3DCuboidRep::DrawShading(QRTRender& render, int)
{
    if (!render.IsDrawable(GetGraphicAttributeSet(), GetBoundingElement(), *this, GetGraphicMaterial()) ||
        !render.ViewMode(QRTViewMode::AnyForm))
        return;
    const QRTInternal::ViewModeSwitch outlines(render, QRTViewMode::Outlines, QRTInternal::ShowsLinesAlone(render));
    float scale = 1;
    render.GetToleranceScale(scale);
    // A face is left out when its shorter side is no longer than a hundredth of the length
    // tolerance, times the scale.
    const double tolerance = scale * QRTGetDefaultTolerance().length * 0.01;
    const bool asEdges = QRTInternal::ShowsEdgesAlone(render);
    QRTInternal::DrawWithEdges(render, asEdges, [&] {
        for (const Face& face : _faces)
            if (face.shorterSide > tolerance && !(asEdges && !_edges.empty()))
                face.primitive->Draw(render);
    });
    // The edges are asked for again as lines, since the first question was about the look of the
    // rep.
    QRTGraphicAttributeSet look = GetGraphicAttributeSet();
    look.SetType(LineType);
    if (!_edges.empty() && render.IsDrawable(look))
        for (const auto& edge : _edges)
            edge->Draw(render);
}

void QRT3DCuboidRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    // The base class is named, else this override would call itself.
    const auto draw = [&] { QRT3DRep::DrawPath(render, inside, path); };
    if (QRTInternal::ShowFaces(render, path, false) == QRTInternal::FacesOfPath::Filled)
        QRTInternal::FillOverScene(render, path.GetFurtive(), draw);
    else
        draw();
}
