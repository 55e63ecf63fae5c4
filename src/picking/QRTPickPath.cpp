/*
 * Keeps the way down to a hit and turns its place into world coordinates. Whoever walks the scene
 * calls Push, Load and Pop, with _level as the place of the current rep. Points and directions are
 * stored in the coordinates of the part, and the matrices are applied only when a Global function
 * is called.
 */
#include "picking/QRTPickPath.h"

#include "foundation/QRTRep.h"
#include "geometry/TurnNormal.h"

QRTPickPath::~QRTPickPath() = default;

// --- The way down ----------------------------------------------------------------------------------------------------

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
    // Taken after the old rep has gone, so an equal size means that AddRep added nothing. Then the
    // level goes back to the last rep: with A and B on the path, Push and a second A end at level
    // 1 again.
    const int size = Size();
    AddRep(*rep);
    if (Size() == size)
        --_level;
}

void QRTPickPath::LoadAll(const QRTInternal::RepChain& reps)
{
    SetReps(reps);
    // The next Push and Load go on below the last of these reps; an empty chain gives -1, as at
    // the start.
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

// --- Where it was hit ------------------------------------------------------------------------------------------------

void QRTPickPath::SetNormal(const QRTMathDirectionf& normal)
{
    // Without a tangent of its own the path answers the normal for it, so the old value must be
    // stored before the normal changes.
    SetTangent(GetTangent());
    _normal = normal;
}

void QRTPickPath::SetTangent(const QRTMathDirectionf& tangent)
{
    _common.Set(&Common::tangent, std::optional(tangent));
}

void QRTPickPath::SetDirection(const QRTMathDirectionf& direction)
{
    _common.Set(&Common::tangent, {});
    _normal = direction;
}

const QRT3x3Matrix& QRTPickPath::Get2DMatrix() const
{
    static const QRT3x3Matrix identity;
    return _common->matrix2D ? *_common->matrix2D : identity;
}

void QRTPickPath::SetMatrix(const QRT3x3Matrix& matrix)
{
    // The identity is kept as null, which IsIn2D takes for a hit without a 2D matrix.
    _common.Set(&Common::matrix2D, matrix.IsIdentity() ? nullptr : QRTMake<QRT3x3Matrix>(matrix));
}

QRTMathPointf QRTPickPath::GetGlobalIntersection() const
{
    if (!IsIn2D())
        return GetMatrix() * _intersection;
    const QRTMathPoint2Df point = *_common->matrix2D * QRTMathPoint2Df(_intersection.x, _intersection.y);
    return {point.x, point.y, 0};
}

QRTMathPointf QRTPickPath::GetGlobalPassing() const
{
    return GetMatrix() * _common->passing;
}

QRTMathDirectionf QRTPickPath::GetGlobalNormal() const
{
    constexpr float Surface = 2;
    if (!IsIn2D() && GetDimension() == Surface) {
        // Uneven scaling would tilt a normal off its surface, hence the inverse. With x doubled,
        // the plane x + y = 0 becomes x/2 + y = 0: its normal is along (0.5, 1), whereas the
        // matrix itself would turn (1, 1) into (2, 1).
        QRT4x4Matrix toLeaf;
        GetMatrix().GetInvertedMatrix(toLeaf);
        return QRTMathDirectionf(QRTInternal::TurnBack(_normal, toLeaf));
    }
    if (!IsIn2D()) // of a line it is the way that it runs
        return GetMatrix() * _normal;
    const QRTMathVector2Df normal = *_common->matrix2D * QRTMathVector2Df(_normal.x, _normal.y);
    return {normal.x, normal.y, 0};
}
