/*
 * Gives letters their defaults and the tools they share. Left alone, a letter drops each rep on
 * the walk but keeps all points; lines, triangles and polygons are judged through the virtual
 * IsPointFiltered, so overriding that one changes all four answers. A letter that must know its
 * place pushes itself with PushWithPlace, which leaves a matrix on the stack for GetToFilter to
 * read.
 */
#include "clipping/l_QRTVisFilter.h"

#include "basics/EndAfterFrames.h"
#include "basics/QRTVizIntList.h"
#include "clipping/KeptStretch.h"
#include "clipping/QRTVisFiltersStack.h"
#include "clipping/QRTVisPublisher.h"
#include "foundation/QRTRepRender.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "mathematics/QRTMathPoint.h"

#include <memory>
#include <utility>

namespace {

/// How the filter lies to the render since its push.
struct Placed : QRTVisFiltersStack::WalkState
{
    QRT4x4Matrix toFilter; // from the render's frame
};

} // namespace

l_QRTVisFilter::~l_QRTVisFilter() = default;

unsigned l_QRTVisFilter::AddRef()
{
    return ++_references;
}

unsigned l_QRTVisFilter::Release()
{
    // The count is taken once from the decrement, because the letter may be gone by the return.
    // Where EndAfterFrames answers true, the ending is left to it, and deleting here too would end
    // the letter twice.
    const unsigned count = --_references;
    if (count == 0 && !QRTInternal::EndAfterFrames(this))
        delete this;
    return count;
}

void l_QRTVisFilter::Push(QRTRepRender&, QRTVisFiltersStack& stack)
{
    stack.PushLetter(this);
}

void l_QRTVisFilter::Pop(QRTRepRender&, QRTVisFiltersStack& stack)
{
    stack.PopLetter();
}

void l_QRTVisFilter::PushWithPlace(QRTRepRender& render, QRTVisFiltersStack& stack)
{
    auto placed = std::make_unique<Placed>();
    QRT4x4Matrix matrix;
    if (render.GetCurrentMatrix(matrix))
        matrix.GetInvertedMatrix(placed->toFilter);
    stack.PushLetter(this, std::move(placed));
}

bool l_QRTVisFilter::GetToFilter(const QRTRepRender& render, QRT4x4Matrix& toFilter) const
{
    const QRTVisFiltersStack* const stack = render.GetFiltersStack();
    // The cast is unchecked: a letter that asks for its place must not leave another kind of state
    // with its push.
    const auto* const placed = stack ? static_cast<const Placed*>(stack->GetState(*this)) : nullptr;
    if (!placed)
        return false;
    // The render's matrix of now is joined with the inverse of the one at the push, so only the
    // movement since then remains; with no change between, the two cancel out.
    render.GetCurrentMatrix(toFilter);
    toFilter *= placed->toFilter;
    return true;
}

const QRTGraphicAttributeSet& l_QRTVisFilter::GetDimmedLook()
{
    static const QRTGraphicAttributeSet dimmed = [] {
        QRTGraphicAttributeSet look;
        look.SetLowlightMode(1);
        return look;
    }();
    return dimmed;
}

int l_QRTVisFilter::IsFiltered(QRTRep&, QRTRepRender&)
{
    return 1;
}

void l_QRTVisFilter::FilterRepresentation(QRTRep&, QRTRepRender&) {}
void l_QRTVisFilter::EndFilterRepresentation(QRTRep&, QRTRepRender&) {}

int l_QRTVisFilter::IsPointFiltered(const QRTMathPointf&, QRTRepRender&)
{
    return 0;
}

int l_QRTVisFilter::IsLineFiltered(const QRTMathPointf& a, const QRTMathPointf& b, QRTRepRender& render,
                                   float*& segments, int& count)
{
    // Cleared first, so that the caller finds nothing to free: this default answers 0 or 1, never
    // 2.
    segments = nullptr;
    count = 0;
    return IsPointFiltered(a, render) && IsPointFiltered(b, render);
}

int l_QRTVisFilter::IsTriangleFiltered(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c,
                                       QRTRepRender& render, float*& triangles, int& count)
{
    triangles = nullptr;
    count = 0;
    return IsPointFiltered(a, render) && IsPointFiltered(b, render) && IsPointFiltered(c, render);
}

int l_QRTVisFilter::IsPolygonFiltered(const QRTVizIntList& polygon, QRTVizIntList&, QRTRepRender& render)
{
    // Coordinates lie flat, three to a point: of 7 numbers, those at 0 to 2 and 3 to 5 are asked
    // and the last is left out. One kept point keeps the whole polygon; an empty one goes.
    for (int i = 0; i + 2 < polygon.Size(); i += 3)
        if (!IsPointFiltered({polygon[i], polygon[i + 1], polygon[i + 2]}, render))
            return 0;
    return 1;
}

void l_QRTVisFilter::Update() {}

HRESULT l_QRTVisFilter::Publish(QRTVisPublisher&)
{
    return E_FAIL;
}

HRESULT l_QRTVisFilter::Stream(QRTStreamer&, int)
{
    return E_FAIL;
}

void l_QRTVisFilter::UnStream(QRTStreamer&) {}

bool l_QRTVisFilter::MayCut(const QRT3DBoundingSphere&, const QRTRepRender&) const
{
    return false;
}

bool l_QRTVisFilter::RemovesWhole(const QRTRep&, const QRT3DBoundingSphere&, const QRTRepRender&) const
{
    return false;
}

bool l_QRTVisFilter::CutLine(const QRTMathPoint&, const QRTMathPoint&, const QRTRepRender&,
                             std::vector<QRTInternal::KeptStretch>&) const
{
    return false;
}

bool l_QRTVisFilter::Concerns(const QRTRep&, const QRTRepRender&) const
{
    return true;
}

HRESULT l_QRTVisFilter::PublishName(QRTVisPublisher& publisher, const char* section)
{
    if (publisher.OpenSection(section) < 0)
        return E_FAIL;
    publisher.CloseSection(section);
    return S_OK;
}
