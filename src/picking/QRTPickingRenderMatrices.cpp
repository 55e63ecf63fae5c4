#include "picking/QRTPickingRender.h"

#include "geometry/TurnNormal.h"
#include "viewpoints/QRT2DViewpoint.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <cmath>

using namespace QRTInternal;

// Below a matrix of the scene a render of its own has the window, its ray and what cuts them in the frame of the parts, so
// that these are tested in their own numbers.

namespace {

/// An upright rectangle doesn't stay one below it.
bool IsTurned(const QRT3x3Matrix& matrix)
{
    QRTMathVector2Df x, y;
    QRTMathPoint2Df origin;
    matrix.GetComponents(x, y, origin);
    return x.y != 0 || y.x != 0;
}

/// Leaves some thickness, too little to be seen, of what the matrix presses into a plane: so that it has an inverse.
QRT4x4Matrix MakeThick(const QRT4x4Matrix& matrix)
{
    constexpr double OfSize = 1e-4;
    const float* const m = matrix.GetMatrix();
    const QRTMathVector axes[] = {QRTMathVector(m[0], m[1], m[2]), QRTMathVector(m[4], m[5], m[6]),
                                  QRTMathVector(m[8], m[9], m[10])};
    const QRTMathVector areas[] = {axes[1] ^ axes[2], axes[2] ^ axes[0], axes[0] ^ axes[1]}; // all face the same way
    QRTMathVector normal = *std::ranges::max_element(areas, {}, [](const auto& area) { return area * area; });
    normal.Normalize();
    QRTMathVector pressed(areas[0] * normal, areas[1] * normal, areas[2] * normal);
    const double size = std::sqrt(pressed.Length());
    pressed.Normalize();
    const auto get = [&](int axis, double part) {
        return QRTMathVectorf(axes[axis] + normal * (part * size * OfSize));
    };
    return {get(0, pressed.x), get(1, pressed.y), get(2, pressed.z), QRTMathVectorf(m + 12)};
}

} // namespace

int QRTPickingRender::GetCurrentMatrix(QRT4x4Matrix& modelToWorld) const
{
    modelToWorld = _path.GetMatrix();
    return 1;
}

std::unique_ptr<QRTPickingRender> QRTPickingRender::MakeChild() const
{
    return std::unique_ptr<QRTPickingRender>(new QRTPickingRender(*this));
}

const QRT4x4Matrix* QRTPickingRender::MakeInvertible(const QRT4x4Matrix& matrix, QRT4x4Matrix& thick)
{
    const auto isInvertible = [tolerance = QRTGetDefaultTolerance().determinant](const QRT4x4Matrix& one) {
        return std::abs(one.GetDeterminant()) > tolerance;
    };
    if (isInvertible(matrix))
        return &matrix;
    thick = MakeThick(matrix);
    return isInvertible(thick) ? &thick : nullptr;
}

/// The render below the next matrix. One that was there before learns what may have changed since. Filters and styles keep
/// more in a render than can be told, and so get a new one.
QRTPickingRender& QRTPickingRender::EnterLevel()
{
    if (!_child || _plmViewMode >= 0) {
        _child = MakeChild();
        return *_child;
    }
    QRTPickingRender& child = *_child;
    child.showSpace = showSpace;
    child.insideHiddenBag = insideHiddenBag;
    child._currentAttribute = _currentAttribute;
    child._viewMode = _viewMode;
    child._inside = _inside;
    child._toleranceScale = _toleranceScale;
    child._quality = _quality;
    child._refinement = _refinement;
    child._semanticLevel = _semanticLevel;
    child._2DMode = _2DMode;
    child._2DModeState = _2DModeState;
    child._2DModeLocks = _2DModeLocks;
    child._inheritanceDepth = {};
    child._inheritanceDepth.highlight = _inheritanceDepth.highlight;
    child._inheritanceDepth.filter = _inheritanceDepth.filter;
    child._inheritanceState = _inheritanceState;
    child._inheritedColor = _inheritedColor;
    child._inheritedASMColor = _inheritedASMColor;
    child._savedLook = _savedLook;
    child._currentVertexBuffer = _currentVertexBuffer;
    child._priority = _priority;
    child._references.assign(1, 0);
    child._referenceTop = 0;

    child._path = _path;
    child._way = _way;
    child._scissors = _scissors;
    child._lineMode = _lineMode;
    child._clippingBox = _clippingBox;
    child._box2D = _box2D;
    child._isTurned2D = _isTurned2D;
    child._near = _near;
    child._far = _far;
    child._whole = _whole;
    child._fromEye = _fromEye;
    child._eye = _eye;
    child._cuts = _cuts;
    child._cutPlanes = _cutPlanes;
    child._isParted = _isParted;
    child._cornerRays.clear();
    child._priorityRepDepth = _priorityRepDepth;
    child._elementMode = _elementMode;
    child._isEnabled = _isEnabled;
    child._disabledDepth = _disabledDepth;
    child._lentOpacity = _lentOpacity;
    child._lentColour = _lentColour;
    if (_viewport)
        _viewport->Clone(&child._viewport);
    if (_viewpoint2D)
        _viewpoint->Clone(&child._viewpoint);
    child.TakeStyle(*this);
    return child;
}

QRTRender* QRTPickingRender::PushMatrix(const QRT4x4Matrix& given)
{
    QRT4x4Matrix thick;
    const QRT4x4Matrix* const matrix = MakeInvertible(given, thick);
    if (!matrix)
        return nullptr;
    QRTPickingRender& child = EnterLevel();
    child *= *matrix;
    QRT4x4Matrix toWorld;
    toWorld.multiply(*matrix, _path.GetMatrix());
    child._path.SetMatrix(toWorld);
    return &child;
}

QRTRender* QRTPickingRender::PushMatrix(const QRT3x3Matrix& matrix)
{
    if (!_viewport2D)
        return PushMatrix(matrix.GetInSpace());
    QRTPickingRender& child = EnterLevel();
    child *= matrix;
    child._path.SetMatrix(matrix * _path.Get2DMatrix());
    return &child;
}

void QRTPickingRender::PopMatrix(QRTRender* child)
{
    if (child && child == _child.get())
        _child->GiveStyle(*this);
}

/// Planes move into the frame below a matrix without its inverse.
void QRTPickingRender::MoveFrustumBelow(const QRT4x4Matrix& matrix)
{
    const QRTMathVectorf origin(matrix.GetMatrix() + 12);
    const auto move = [&](float& x, float& y, float& z, float& d) {
        const QRTMathVectorf normal(x, y, z);
        const QRTMathVectorf turned = TurnBack(normal, matrix);
        const float length = turned.Length();
        const float scale = length > 0 ? 1 / length : 0;
        d = (origin * normal + d) * scale;
        x = turned.x * scale;
        y = turned.y * scale;
        z = turned.z * scale;
    };
    const auto moveAll = [&](QRT3DViewport& viewport) {
        float *x, *y, *z, *d;
        viewport.GetPlanes(&x, &y, &z, &d);
        for (int i = 0; i < viewport.GetNbPlanes(); ++i)
            move(x[i], y[i], z[i], d[i]);
    };
    if (_viewport3D)
        moveAll(*_viewport3D);
    if (_clippingBox)
        moveAll(*_clippingBox);

    const float scale = matrix.GetLargestScaling(); // what is pressed flat may be seen from above
    _eye.offset = (_eye.offset + origin * _eye.sight) / scale;
    _eye.sight = TurnBack(_eye.sight, matrix) / scale;
    _eye.depth /= scale;
}

void QRTPickingRender::MoveRayBelow(const QRT4x4Matrix& matrix)
{
    matrix.GetInvertedMatrix(_inverseMatrix);
    for (QRTMathPointf* point : {&_near, &_far, &_whole.near, &_whole.far})
        _inverseMatrix.multiply(*point);
    _ray = _far - _near;
}

void QRTPickingRender::operator*=(const QRT4x4Matrix& matrix)
{
    MoveRayBelow(matrix);
    MoveFrustumBelow(matrix);
    _isViewpointCurrent = false;
    if (!_fromEye)
        return;
    _fromEye->MoveBelow(matrix);
    PlaceWindow();
}

/// As the eye has it. What cuts left of the ray stays the same part.
void QRTPickingRender::PlaceWindow()
{
    const QRTMathVectorf former = _whole.far - _whole.near;
    const float size = former * former;
    const float first = size > 0 ? (_near - _whole.near) * former / size : 0;
    const float last = size > 0 ? (_far - _whole.near) * former / size : 1;
    _whole = {_fromEye->GetNear(), _fromEye->GetFar()};
    const QRTMathVectorf way = _whole.far - _whole.near;
    _near = _whole.near + way * first;
    _far = _whole.near + way * last;
    _ray = _far - _near;
    if (_viewport3D)
        _fromEye->PlacePlanes(*_viewport3D);
}

void QRTPickingRender::operator*=(const QRT3x3Matrix& matrix)
{
    _viewpoint2D->MoveBelow(matrix);
    if (_box2D) {
        _isTurned2D |= IsTurned(matrix);
        QRT4x4Matrix inverseInSpace;
        matrix.GetInSpace().GetInvertedMatrix(inverseInSpace);
        *_box2D *= inverseInSpace;
    }
    PlaceWindow2D();
}

/// Where the view has it: kilometres from the origin, too, it lies as exactly as what is drawn below a matrix.
void QRTPickingRender::PlaceWindow2D()
{
    const Window& w = _window;
    const auto look = [&](float x, float y) {
        QRTMathPointf near, far;
        _viewpoint->ComputeModelFromPixel(x, y, near, far, _width, _height, _pixelsPerMillimetre, _pixelRatio);
        return near;
    };
    _near = _far = _whole.near = _whole.far = look(w.x, w.y);
    const QRTMathPointf topLeft = look(w.x - w.halfWidth, w.y - w.halfHeight),
                        topRight = look(w.x + w.halfWidth, w.y - w.halfHeight),
                        bottomLeft = look(w.x - w.halfWidth, w.y + w.halfHeight),
                        bottomRight = look(w.x + w.halfWidth, w.y + w.halfHeight);
    const auto [xMin, xMax] = std::minmax({topLeft.x, topRight.x, bottomLeft.x, bottomRight.x});
    const auto [yMin, yMax] = std::minmax({topLeft.y, topRight.y, bottomLeft.y, bottomRight.y});
    *_viewport2D = QRT2DViewport(xMin, xMax, yMin, yMax);
    if (!_box2D)
        return;
    float *x, *y, *z, *d;
    _box2D->GetPlanes(&x, &y, &z, &d);
    constexpr int FrontAndBack = 2; // as MakeBox2D has them
    for (int i = FrontAndBack; const QRTMathPointf& place : {topLeft, topRight, topLeft, bottomLeft}) {
        d[i] = -(x[i] * place.x + y[i] * place.y);
        ++i;
    }
}

/// The view as it looks from this frame.
QRT3DViewpoint* QRTPickingRender::Get3DViewpoint() const
{
    if (!_isViewpointCurrent && _viewpoint3D && _worldViewpoint) {
        _isViewpointCurrent = true;
        QRTViewpoint* own = _viewpoint3D;
        _worldViewpoint->Clone(&own);
        QRT4x4Matrix inverse;
        _path.GetMatrix().GetInvertedMatrix(inverse);
        *_viewpoint3D *= inverse;
    }
    return _viewpoint3D;
}

/// The least size of what is drawn at all, at this place.
float QRTPickingRender::Get3DModelCulling(const QRT3DBoundingSphere& sphere)
{
    if (!_viewpoint3D)
        return _modelCulling;
    return _modelCulling *
           (_eye.isPerspective ? QRTMathVectorf(sphere.GetCenter()) * _eye.sight + _eye.offset : _eye.depth);
}
