/*
 * Measures reps by walking them as if to draw them. Points, segments and triangles are cut by the
 * filters, if these apply, then carried by the current matrix into the space of the boxes, where
 * they widen _all and, if they belong to a surface, _surfaces as well. Matrices are pushed and
 * popped on this one render, with the outer state kept in _levels. What already lies in the boxes
 * is skipped early, since it cannot change them. Switches such as SetFiltersApply belong before
 * the walk, because paired calls look at them at both ends.
 */
#include "renders/QRT3DBoundingBoxRender.h"

#include "clipping/QRTVisFilter.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/l_QRTVisClippingFilter.h"
#include "clipping/l_QRTVisScissorFilter.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT3x3Matrix.h"
#include "mathematics/QRTMathTransformation.h"
#include "system/As.h"
#include "system/QRTRef.h"
#include "tessellation/QRTSurfacicRep.h"
#include "viewpoints/QRTViewpoint.h"
#include "viewpoints/QRTViewport.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

// Boxes, frames, filters and the evaluation of points, segments and triangles. What each primitive consists of stands in
// QRT3DBoundingBoxRenderPrimitives.cpp.

// --- Life ------------------------------------------------------------------------------------------------------------

QRT3DBoundingBoxRender::QRT3DBoundingBoxRender(const QRTSupport& support, const QRTMathTransformation& frame)
    : UnculledRender(support)
{
    constexpr QRTVizSemanticLevel AllReps = -1;
    constexpr int Shaded = 1;
    SetSemanticLevel(AllReps);
    // This picks the overload for transformations, which inverts the frame.
    SetMatrix(frame);
    SetViewMode(Shaded, 1);
}

QRT3DBoundingBoxRender::~QRT3DBoundingBoxRender()
{
    // Goes over all slots, not just the first _depth, because PopMatrix leaves the copies in their
    // slots for the next push.
    for (const Level& level : _levels) {
        if (level.viewpoint)
            level.viewpoint->Release();
        if (level.viewport)
            level.viewport->Release();
    }
}

void QRT3DBoundingBoxRender::Reset()
{
    // Matrix, levels, filters and switches stay as they are; only the boxes and a remembered
    // failure go.
    _all = _surfaces = {};
    _status = S_OK;
}

// --- The boxes -------------------------------------------------------------------------------------------------------

HRESULT QRT3DBoundingBoxRender::GetBoundingBox(QRTMathPoint& low, QRTMathPoint& high) const
{
    // After a failed walk the corners are left untouched, whereas an empty box sets them to zero.
    if (FAILED(_status))
        return _status;
    low = _all.IsEmpty() ? QRTMathPoint() : _all.low;
    high = _all.IsEmpty() ? QRTMathPoint() : _all.high;
    return _all.IsEmpty() ? E_FAIL : S_OK;
}

HRESULT QRT3DBoundingBoxRender::GetBoundingBox(QRTMathPointf& low, QRTMathPointf& high) const
{
    // Starts from the caller's values, so that these come back when the other overload returns
    // without setting the corners.
    QRTMathPoint exactLow(low), exactHigh(high);
    const HRESULT result = GetBoundingBox(exactLow, exactHigh);
    low = QRTMathPointf(exactLow);
    high = QRTMathPointf(exactHigh);
    return result;
}

HRESULT QRT3DBoundingBoxRender::GetBoundingBox3D(QRTMathPointf& low, QRTMathPointf& high) const
{
    if (_status != S_OK)
        return _status;
    // A rep made of lines alone ends here with E_FAIL, though GetBoundingBox succeeds for it.
    low = _surfaces.IsEmpty() ? QRTMathPointf() : QRTMathPointf(_surfaces.low);
    high = _surfaces.IsEmpty() ? QRTMathPointf() : QRTMathPointf(_surfaces.high);
    return _surfaces.IsEmpty() ? E_FAIL : S_OK;
}

// --- The frame -------------------------------------------------------------------------------------------------------

void QRT3DBoundingBoxRender::SetMatrix(const QRTMathTransformation& frame)
{
    QRT4x4Matrix toFrame;
    // The frame leads from its own axes outward, so points need the inverse: with a frame merely
    // moved to x = 10, a point at x = 12 is measured at 2.
    QRT4x4Matrix(frame).GetInvertedMatrix(toFrame);
    SetMatrix(toFrame);
}

void QRT3DBoundingBoxRender::SetMatrix(const QRT4x4Matrix& matrix)
{
    _matrix = matrix;
    // Lets Carry hand points back as they are, without a detour through the matrix.
    _hasMatrix = !matrix.IsIdentity();
}

int QRT3DBoundingBoxRender::GetCurrentMatrix(QRT4x4Matrix& matrix) const
{
    matrix = _matrix;
    return 1;
}

QRTMathPoint QRT3DBoundingBoxRender::Carry(const QRTMathPoint& point) const
{
    if (!_hasMatrix)
        return point;
    // The translation stands in elements 12 to 14: with m[12] = 5 and otherwise the identity, (1,
    // 2, 3) becomes (6, 2, 3).
    const float* const m = _matrix.GetMatrix();
    const auto along = [&](int axis) {
        return m[axis] * point.x + m[4 + axis] * point.y + m[8 + axis] * point.z + m[12 + axis];
    };
    return {along(0), along(1), along(2)};
}

/// One render serves all levels; it remembers what held outside.
QRT3DBoundingBoxRender::Level& QRT3DBoundingBoxRender::Enter()
{
    // The vector only grows, and slots are used again at the same depth. Growing may move them, so
    // the returned reference holds only until the next Enter.
    if (_depth == _levels.size())
        _levels.emplace_back();
    Level& outside = _levels[_depth++];
    outside.matrix = _matrix;
    outside.hasMatrix = _hasMatrix;
    if (_viewpoint)
        _viewpoint->Clone(&outside.viewpoint);
    if (_viewport)
        _viewport->Clone(&outside.viewport);
    return outside;
}

QRTRender* QRT3DBoundingBoxRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    // Enter comes first, since the lines below change the view and the matrix that it has to save.
    const Level& outside = Enter();
    if (_viewpoint)
        *this *= matrix;
    // The new matrix applies first, then what held outside. This overload takes the product as it
    // is, without inverting it.
    SetMatrix(matrix * outside.matrix);
    return this;
}

QRTRender* QRT3DBoundingBoxRender::PushMatrix(const QRT3x3Matrix& matrix)
{
    QRTMathVector2Df x, y;
    QRTMathPoint2Df origin;
    matrix.GetComponents(x, y, origin);
    // The 2D matrix becomes one in space that leaves z alone.
    const QRT4x4Matrix inSpace({x.x, x.y, 0}, {y.x, y.y, 0}, {0, 0, 1}, {origin.x, origin.y, 0});
    // The other overload calls Enter itself, so this path must not do so; one PopMatrix undoes
    // exactly one level.
    if (!_viewport2D)
        return PushMatrix(inSpace);
    const Level& outside = Enter();
    *this *= matrix;
    SetMatrix(inSpace * outside.matrix);
    return this;
}

void QRT3DBoundingBoxRender::PopMatrix(QRTRender*)
{
    // A pop without a push changes nothing.
    if (_depth == 0)
        return;
    const Level& outside = _levels[--_depth];
    _matrix = outside.matrix;
    _hasMatrix = outside.hasMatrix;
    // The view is copied back rather than handed over, so the slot keeps its copy for later
    // pushes.
    if (_viewpoint)
        outside.viewpoint->Clone(&_viewpoint);
    if (_viewport)
        outside.viewport->Clone(&_viewport);
}

// --- The walk --------------------------------------------------------------------------------------------------------

int QRT3DBoundingBoxRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    const auto* const body = QRTInternal::As<QRTSurfacicRep>(&rep);
    // Set anew for each rep, so that the mark of an edited body does not stick to the next one.
    _areBoxesOld = body && body->IsEdited();
    // 2D reps cannot be measured without a view. The failure stays until Reset and is what the box
    // getters then return.
    if (_measures2D && (!_viewpoint || !_viewport)) {
        _status = E_FAIL;
        return 0;
    }
    // Without filters the base class is left out and the rep entered at once.
    // EndDrawRepresentation asks the same switch, so it must not change between the two calls.
    return _filtersApply ? QRTRepRender::DrawRepresentation(rep, inside, state) : 1;
}

int QRT3DBoundingBoxRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    return _filtersApply ? QRTRepRender::EndDrawRepresentation(rep, state) : 1;
}

/// Not when it is endless, nor when all of it lies where surfaces were found already.
int QRT3DBoundingBoxRender::IsDrawable(const QRTGraphicAttributeSet&, const QRT3DBoundingSphere& sphere, const QRTRep&,
                                       QRTGraphicMaterial*)
{
    if (sphere.IsInfinite())
        return 0;
    // For these spheres the radius alone does not tell how far the rep reaches, and with no
    // surface yet there is nothing to compare with; so the rep is entered.
    if (!sphere.HasFinitePart() || sphere.HasInfinitePart() || sphere.GetRadiusMM() > 0 || _surfaces.IsEmpty())
        return 1;
    const double radius = sphere.GetRadius() * double{_hasMatrix ? _matrix.GetLargestScaling() : 1};
    const QRTMathVector reach(radius, radius, radius);
    const QRTMathPoint center = Carry(QRTMathPoint(sphere.GetCenter()));
    // If two opposite corners lie in a box along the axes, so does all between them. With surfaces
    // from 0 to 10 on each axis, a sphere at 5 with radius 2 is skipped; at 9 it reaches 11 and is
    // entered. _all needs no test, as it contains _surfaces.
    return !(_surfaces.Contains(center - reach) && _surfaces.Contains(center + reach));
}

// --- What cuts -------------------------------------------------------------------------------------------------------

void QRT3DBoundingBoxRender::PushFilter(QRTVisFilter* filter)
{
    if (_filtersApply && filter)
        filter->Update();
    QRTRepRender::PushFilter(filter);
}

int QRT3DBoundingBoxRender::GetfiltersComputing() const
{
    // The users of _filters ask this first, so they touch the stack only while it holds something.
    return _filtersApply && HasFilters();
}

void QRT3DBoundingBoxRender::Push(l_QRTVisFilter* letter)
{
    if (!_filtersApply || !letter)
        return;
    // The stack is made with the first filter, so a measurement without any does without it.
    if (!_filters)
        _filters = QRTVisFiltersStack::Create();
    letter->Push(*this, *_filters);
}

void QRT3DBoundingBoxRender::Pop(l_QRTVisFilter* letter)
{
    if (_filtersApply && letter && _filters)
        letter->Pop(*this, *_filters);
}

void QRT3DBoundingBoxRender::AddClippingPlanes(const float* record)
{
    if (record)
        Push(QRTMake<l_QRTVisClippingFilter>(QRTVisClippingPlanes::Of(record)).Get());
}

// The record is not looked at: whatever was pushed last goes, so calls have to be nested properly.
void QRT3DBoundingBoxRender::RemoveClippingPlanes(const float*)
{
    if (GetfiltersComputing())
        _filters->PopLetter();
}

void QRT3DBoundingBoxRender::AddScissor(l_QRTVisScissorFilter* letter)
{
    Push(letter);
}

void QRT3DBoundingBoxRender::RemoveScissor(l_QRTVisScissorFilter* letter)
{
    Pop(letter);
}

void QRT3DBoundingBoxRender::AddClippingPlanes(l_QRTVisClippingFilter* letter)
{
    Push(letter);
}

void QRT3DBoundingBoxRender::RemoveClippingPlanes(l_QRTVisClippingFilter* letter)
{
    Pop(letter);
}

// Sections leave the boxes as they are: neither call touches the stack.
void QRT3DBoundingBoxRender::AddClippingSections(l_QRTVisClippingSectionsFilter*) {}
void QRT3DBoundingBoxRender::RemoveClippingSections(l_QRTVisClippingSectionsFilter*) {}

// Expects the point in the coordinates of the rep, before Carry. One filter that rejects it is
// enough.
bool QRT3DBoundingBoxRender::IsFiltered(const QRTMathPointf& point)
{
    if (!GetfiltersComputing())
        return false;
    return std::ranges::any_of(_filters->GetLetters(),
                               [&](l_QRTVisFilter* letter) { return letter->IsPointFiltered(point, *this); });
}

// --- Points, segments, triangles -------------------------------------------------------------------------------------

bool QRT3DBoundingBoxRender::IsKnown(const QRTMathPoint& measured, Element element) const
{
    // A surface point may lie within _all, thanks to lines or markers, and still widen _surfaces;
    // so each kind is tested against the box that it could change last.
    return (element == Element::Surface ? _surfaces : _all).Contains(measured);
}

void QRT3DBoundingBoxRender::Add(const QRTMathPoint& measured, Element element)
{

    // One coordinate that is infinite or no number spoils the sum, so a single test covers all
    // three.
    if (!std::isfinite(measured.x + measured.y + measured.z))
        return;
    _all.Add(measured);
    if (element == Element::Surface)
        _surfaces.Add(measured);
}

void QRT3DBoundingBoxRender::AddPoint(const float* point, Element element)
{
    const QRTMathPointf given(point);
    const QRTMathPoint measured = Carry(QRTMathPoint(given));
    // The boxes are asked before the filters: a point that they contain changes nothing, whether
    // it is cut or not.
    if (!IsKnown(measured, element) && !IsFiltered(given))
        Add(measured, element);
}

void QRT3DBoundingBoxRender::InitializeExtremities(const float* points, int index)
{
    const QRTMathPointf given(points + index);
    // If the first point is cut, the old boxes stay; they are not emptied.
    if (IsFiltered(given))
        return;
    _all = _surfaces = {};
    Add(Carry(QRTMathPoint(given)), Element::Surface);
}

void QRT3DBoundingBoxRender::EvaluateAsNewExtremityPoint(const float* points, int index)
{
    AddPoint(points + index, Element::Surface);
}

/// Each filter cuts what the one before has left; `ask` asks it about one piece.
template <std::size_t Corners, class Ask>
void QRT3DBoundingBoxRender::AddPieces(const float* const (&corners)[Corners], Element element, Ask ask)
{
    // Pieces lie within the element, so if all its corners are known, cutting it could not widen a
    // box.
    if (std::ranges::all_of(
            corners, [&](const float* corner) { return IsKnown(Carry(QRTMathPoint(QRTMathPointf(corner))), element); }))
        return;
    // Pieces stand one after another, Corners points each; the filters see them in the coordinates
    // of the rep.
    std::vector<QRTMathPointf> pieces(std::begin(corners), std::end(corners)), remaining;
    for (l_QRTVisFilter* const letter : _filters->GetLetters()) {
        remaining.clear();
        for (std::size_t i = 0; i < pieces.size(); i += Corners) {
            float* cutPieces = nullptr;
            int count = 0;
            // Any other answer drops the piece, as neither branch below then keeps anything of it.
            constexpr int Whole = 0, Cut = 2;
            const int answer = ask(*letter, &pieces[i], cutPieces, count);
            if (answer == Whole)
                remaining.insert(remaining.end(), &pieces[i], &pieces[i] + Corners);
            // Three floats make a point: two triangles are 6 points, read from 18 floats.
            for (std::size_t k = 0; answer == Cut && cutPieces && k < count * Corners; ++k)
                remaining.emplace_back(cutPieces + 3 * k);
            // The filter hands over the memory of its pieces, so it is freed for every answer;
            // null does no harm.
            std::free(cutPieces);
        }
        pieces.swap(remaining);
    }
    for (const QRTMathPointf& point : pieces)
        Add(Carry(QRTMathPoint(point)), element);
}

bool QRT3DBoundingBoxRender::AddSegment(const float* a, const float* b)
{
    // Uncut, a segment reaches no farther than its ends. With filters the ends do not suffice: of
    // a segment from -10 to 10, cut to -1 to 1, both ends are gone but the middle counts.
    if (!GetfiltersComputing()) {
        AddPoint(a, Element::Line);
        AddPoint(b, Element::Line);
        return false;
    }
    AddPieces({a, b}, Element::Line,
              [this](l_QRTVisFilter& letter, const QRTMathPointf* ends, float*& pieces, int& count) {
                  return letter.IsLineFiltered(ends[0], ends[1], *this, pieces, count);
              });
    return false;
}

bool QRT3DBoundingBoxRender::AddTriangle(const float* a, const float* b, const float* c)
{
    if (!GetfiltersComputing()) {
        for (const float* point : {a, b, c})
            AddPoint(point, Element::Surface);
        return false;
    }
    AddPieces({a, b, c}, Element::Surface,
              [this](l_QRTVisFilter& letter, const QRTMathPointf* corners, float*& pieces, int& count) {
                  return letter.IsTriangleFiltered(corners[0], corners[1], corners[2], *this, pieces, count);
              });
    return false;
}

HRESULT ComputeBoundingBoxFromRep(QRTSupport& support, QRTRep& rep, QRTMathPointf& low, QRTMathPointf& high)
{
    QRT3DBoundingBoxRender render(support, QRTMathTransformation());
    rep.Draw(render, 1);
    // The result is not passed on: a rep in which nothing was measured gives zero corners and
    // S_OK.
    render.GetBoundingBox(low, high);
    return S_OK;
}
