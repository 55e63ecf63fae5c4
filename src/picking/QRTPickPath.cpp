#include "picking/QRTPickPath.h"

#include "foundation/QRTRep.h"

QRTPickPath::~QRTPickPath() = default;

void QRTPickPath::Pop()
{
    RemoveRepAt(_level);
    --_level;
}

/// The rep takes the place of the last one of its level. One that stands further up already doesn't come twice.
void QRTPickPath::Load(const QRTRep* rep)
{
    if (!rep)
        return;
    if (_level < 0)
        _level = 0;
    else
        RemoveRepAt(_level);
    const int size = Size();
    AddRep(*rep);
    if (Size() == size)
        --_level;
}

void QRTPickPath::LoadAll(const QRTInternal::RepChain& reps)
{
    SetReps(reps);
    _level = reps.Size() - 1;
}

void QRTPickPath::Load(int subElement)
{
    _subElement = subElement;
    ::list<int> indices;
    if (subElement != NoSubElement)
        indices.Append(&subElement);
    SetSubElementList(indices);
}

void QRTPickPath::Load(const list<int>& subElements)
{
    SetSubElementList(subElements);
    const list<int>& own = GetSubElementList();
    _subElement = own.IsEmpty() ? NoSubElement : *own[0];
}

const QRT3x3Matrix& QRTPickPath::Get2DMatrix() const
{
    static const QRT3x3Matrix identity;
    return _matrix2D ? *_matrix2D : identity;
}

void QRTPickPath::SetMatrix(const QRT3x3Matrix& matrix)
{
    _matrix2D = matrix.IsIdentity() ? nullptr : QRTMake<QRT3x3Matrix>(matrix);
}

QRTMathPointf QRTPickPath::GetGlobalIntersection() const
{
    if (!IsIn2D())
        return _matrix * _intersection;
    const QRTMathPoint2Df point = *_matrix2D * QRTMathPoint2Df(_intersection.x, _intersection.y);
    return {point.x, point.y, 0};
}

QRTMathDirectionf QRTPickPath::GetGlobalNormal() const
{
    if (!IsIn2D())
        return _matrix * _normal;
    const QRTMathVector2Df normal = *_matrix2D * QRTMathVector2Df(_normal.x, _normal.y);
    return {normal.x, normal.y, 0};
}
