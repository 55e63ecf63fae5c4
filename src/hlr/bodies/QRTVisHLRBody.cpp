#include "hlr/bodies/QRTVisHLRBody.h"

#include "hlr/bodies/QRTVisHLREdge.h"
#include "hlr/bodies/QRTVisHLRFace.h"
#include "hlr/bodies/QRTVisHLRPoint.h"
#include "hlr/bodies/QRTVisHLRTesselEdge.h"
#include "hlr/bodies/QRTVisHLRTriangle.h"

#include <algorithm>

// --- Points and sides ------------------------------------------------------------------------------------------------

void QRTVisHLRPoint::AddTesselEdge(QRTVisHLRTesselEdge* edge)
{
    _tesselEdges.Append(edge);
    ++_count;
}

int QRTVisHLRPoint::GetNumberOfEdges() const
{
    return static_cast<int>(
        std::ranges::count_if(_tesselEdges, [](const QRTVisHLRTesselEdge* edge) { return edge && edge->GetEdge(); }));
}

void QRTVisHLRTesselEdge::ReplacePoint(QRTVisHLRPoint* former, QRTVisHLRPoint* next)
{
    for (QRTVisHLRPoint** const point : {&_point1, &_point2})
        if (former && *point == former) {
            *point = next;
            former->DecreaseRef();
        }
}

static bool AreAtOnePlace(const QRTVisHLRPoint& a, const QRTVisHLRPoint& b)
{
    return static_cast<const QRTMathPointf&>(a) == static_cast<const QRTMathPointf&>(b);
}

int QRTVisHLRTesselEdge::HasSameCoordinates(const QRTVisHLRTesselEdge& other) const
{
    if (!_point1 || !_point2 || !other._point1 || !other._point2)
        return 0;
    return (AreAtOnePlace(*_point1, *other._point1) && AreAtOnePlace(*_point2, *other._point2)) ||
           (AreAtOnePlace(*_point1, *other._point2) && AreAtOnePlace(*_point2, *other._point1));
}

// --- Triangles and faces ---------------------------------------------------------------------------------------------

/// All that ends at a point, but this side, ends at another one from now on.
static void MovePoint(QRTVisHLRPoint* former, QRTVisHLRPoint* next, const QRTVisHLRTesselEdge* side)
{
    if (!former || former == next)
        return;
    ::list<QRTVisHLRTesselEdge>& edges = *former->GetTesselEdges();
    edges.RemoveItem(side);
    for (int i = edges.Size() - 1; next && i >= 0; --i) {
        QRTVisHLRTesselEdge* const edge = edges[i];
        edge->ReplacePoint(former, next);
        next->AddTesselEdge(edge);
        edges.RemovePosition(i);
    }
}

void QRTVisHLRTriangle::ReplaceTesselEdge(unsigned position, QRTVisHLRTesselEdge* next)
{
    if (position < 1 || position > 3 || !next || !_sides[position - 1])
        return;
    const QRTVisHLRTesselEdge& former = *_sides[position - 1];
    QRTVisHLRPoint *const a = former.GetPoint1(), *const b = former.GetPoint2();
    QRTVisHLRPoint *nextA = next->GetPoint1(), *nextB = next->GetPoint2();
    if (!a || !nextA || !AreAtOnePlace(*a, *nextA))
        std::swap(nextA, nextB);
    MovePoint(a, nextA, &former);
    MovePoint(b, nextB, &former);
    _sides[position - 1] = next;
}

QRTVisHLRFace::~QRTVisHLRFace()
{
    EndTriangles();
}

void QRTVisHLRFace::SetTriangles(::list<QRTVisHLRTriangle>* triangles)
{
    if (triangles == _triangles.get())
        return;
    EndTriangles();
    _triangles.reset(triangles);
}

void QRTVisHLRFace::EndTriangles()
{
    if (_triangles)
        for (QRTVisHLRTriangle* const triangle : *_triangles)
            delete triangle;
}

// --- Model edges -----------------------------------------------------------------------------------------------------

/// The end of a chain whose last side, seen from there, is this one.
static QRTVisHLRPoint* GetFreeEnd(const QRTVisHLRTesselEdge& last, const QRTVisHLRTesselEdge* neighbour)
{
    QRTVisHLRPoint* const point = last.GetPoint1();
    return neighbour && (point == neighbour->GetPoint1() || point == neighbour->GetPoint2()) ? last.GetPoint2() : point;
}

QRTVisHLRPoint* QRTVisHLREdge::GetPoint1() const
{
    const int size = _tesselEdges.Size();
    return size > 0 && _tesselEdges[0] ? GetFreeEnd(*_tesselEdges[0], size > 1 ? _tesselEdges[1] : nullptr) : nullptr;
}

QRTVisHLRPoint* QRTVisHLREdge::GetPoint2() const
{
    const int size = _tesselEdges.Size();
    if (size == 0 || !_tesselEdges[size - 1])
        return nullptr;
    return size == 1 ? _tesselEdges[0]->GetPoint2() : GetFreeEnd(*_tesselEdges[size - 1], _tesselEdges[size - 2]);
}

QRTVisHLREdge* QRTVisHLREdge::GetNextEdge(QRTVisHLRPoint* end) const
{
    QRTVisHLREdge* next = nullptr;
    if (end)
        for (const QRTVisHLRTesselEdge* const side : *end->GetTesselEdges()) {
            if (!side->GetEdge() || side->GetEdge() == this)
                continue;
            if (next)
                return nullptr;
            next = side->GetEdge();
        }
    return next;
}

/// Chains keep their order: they grow at their last side, by the others as one meets them.
int QRTVisHLREdge::MergeNextEdge(QRTVisHLRPoint*& end)
{
    const auto reverse = [](::list<QRTVisHLRTesselEdge>& chain) {
        ::list<QRTVisHLRTesselEdge> reversed;
        for (int i = chain.Size() - 1; i >= 0; --i)
            reversed.Append(chain[i]);
        chain.Swap(reversed);
    };
    if (!end)
        return -1;
    if (_tesselEdges.Size() > 1 && GetPoint1() == end && GetPoint2() != end)
        reverse(_tesselEdges);
    while (QRTVisHLREdge* const next = GetNextEdge(end)) {
        if (next->GetFinalState())
            break;
        next->SetMerged();
        const bool isTurned = next->GetPoint1() != end;
        QRTVisHLRPoint* const farEnd = isTurned ? next->GetPoint1() : next->GetPoint2();
        const ::list<QRTVisHLRTesselEdge>& chain = *next->GetTesselEdges();
        for (int i = 0, size = chain.Size(); i < size; ++i) {
            QRTVisHLRTesselEdge* const side = chain[isTurned ? size - 1 - i : i];
            _tesselEdges.Append(side);
            side->SetEdge(this);
        }
        end = farEnd;
    }
    return 0;
}

// --- Bodies ----------------------------------------------------------------------------------------------------------

QRTVisHLRBody::~QRTVisHLRBody()
{
    const auto end = [](const auto& elements) {
        for (auto* const element : elements)
            delete element;
    };
    end(_faces);
    end(_edges);
    end(_tesselEdges);
    end(_points);
}

void QRTVisHLRBody::MergeInternalEdges()
{
    constexpr int Junction = 3, Passage = 2; // so many sides of model edges meet
    for (QRTVisHLREdge* const edge : _edges) {
        QRTVisHLRPoint *first = edge->GetPoint1(), *last = edge->GetPoint2();
        if (edge->IsMerged() || edge->GetFinalState() || !first || !last)
            continue;
        const int atFirst = first->GetNumberOfEdges(), atLast = last->GetNumberOfEdges();
        if (atFirst >= Junction && atLast == Passage)
            edge->MergeNextEdge(last);
        else if (atLast >= Junction && atFirst == Passage)
            edge->MergeNextEdge(first);
    }
    const auto getRest = [](const ::list<QRTVisHLREdge>& edges) {
        auto rest = std::make_unique<::list<QRTVisHLREdge>>();
        for (QRTVisHLREdge* const edge : edges)
            if (!edge->IsMerged())
                rest->Append(edge);
        return rest;
    };
    for (QRTVisHLRFace* const face : _faces)
        if (face->GetEdges())
            face->SetEdges(getRest(*face->GetEdges()).release());
    const auto rest = getRest(_edges);
    for (QRTVisHLREdge* const edge : _edges)
        if (edge->IsMerged())
            delete edge;
    _edges.Swap(*rest);
}
