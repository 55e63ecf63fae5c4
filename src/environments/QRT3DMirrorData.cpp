#include "environments/QRT3DMirrorData.h"

#include "mathematics/QRTMathDirection.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "system/As.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace {

QRT4x4Matrix MakeReflection(const QRTMathPointf& point, const QRTMathVectorf& normal)
{
    const QRTMathVector n(normal.x, normal.y, normal.z), p(point.x, point.y, point.z);
    const auto reflect = [&n](const QRTMathVector& v) {
        const QRTMathVector image = v - n * (2 * (n * v));
        return QRTMathVectorf(static_cast<float>(image.x), static_cast<float>(image.y), static_cast<float>(image.z));
    };
    const QRTMathVector shift = n * (2 * (n * p));
    return QRT4x4Matrix(
        reflect({1, 0, 0}), reflect({0, 1, 0}), reflect({0, 0, 1}),
        QRTMathVectorf(static_cast<float>(shift.x), static_cast<float>(shift.y), static_cast<float>(shift.z)));
}

} // namespace

QRT3DMirrorData::QRT3DMirrorData(QRT3DMirrorRep* rep, QRTRepPath* path, const QRT4x4Matrix* matrix)
    : _rep(rep), _path(QRTRef<QRTRepPath>::Take(path ? new QRTRepPath(*path) : nullptr))
{
    Update(matrix);
}

QRT3DMirrorRep* QRT3DMirrorData::GiveRep() const
{
    return static_cast<QRT3DMirrorRep*>(_rep.GiveRep());
}

void QRT3DMirrorData::Update(const QRT4x4Matrix* matrix)
{
    const QRT3DMirrorRep* const rep = GiveRep();
    if (!rep)
        return;
    rep->GetMirrorCoord(_clipPoint, _clipNormal);
    if (matrix) {
        _clipPoint = *matrix * _clipPoint;
        _clipNormal = QRTMathDirectionf(*matrix * _clipNormal);
    }
    _reflection = MakeReflection(_clipPoint, _clipNormal);
    _reflection.GetInvertedMatrix(_inverse);
    if (matrix) {
        QRT4x4Matrix toRep;
        matrix->GetInvertedMatrix(toRep);
        _inverse = toRep * _inverse;
    }
}

void QRT3DMirrorData::GetClippingPlane(QRTMathPointf& point, QRTMathVectorf& normal) const
{
    point = _clipPoint;
    normal = _clipNormal;
}

int QRT3DMirrorData::IsBlurred() const
{
    const QRT3DMirrorRep* const rep = GiveRep();
    return rep && rep->GetBlurringLevel() != 0 ? static_cast<int>(rep->GetBlurringNumPass()) : 0;
}

int QRT3DMirrorData::IsLinkToGP(const QRT3DMirrorGP* gp) const
{
    const QRT3DMirrorRep* const rep = GiveRep();
    return rep && rep->IsLinkToGP(gp);
}

QRT3DViewpoint* QRT3DMirrorData::CreateMirrorViewpoint(const QRT3DViewpoint& source, QRT3DBagRep* bag) const
{
    const QRT3DMirrorRep* const rep = GiveRep();
    if (!rep)
        return nullptr;
    auto* const mirrored = new QRT3DViewpoint(source);
    if (QRT3DBagRep* const chosen = rep->GetMirroredReps()) {
        for (QRTRep* const part : *chosen->GetChildren())
            if (auto* const element = QRTInternal::As<QRTVizBasePathElementRep>(part))
                element->FollowPath(); // it may have moved
        mirrored->AddRep(chosen);
        if (bag)
            mirrored->AddRep(bag);
    } else {
        for (QRTRep* const child : *source.GetBag().GetChildren())
            mirrored->AddRep(static_cast<QRT3DRep*>(child));
    }
    const QRTMathDirectionf sight = _reflection * source.GetSightDirection(),
                            up = _reflection * source.GetUpDirection();
    const QRTMathPointf eye = _reflection * source.GetOrigin();
    mirrored->BeginModification();
    if (source.IsProjectionDirection()) {
        mirrored->Set(eye, _reflection * source.GetProjectionDirection(), up);
        mirrored->SetProjectionDirection(sight);
    } else {
        mirrored->Set(eye, sight, up);
    }
    mirrored->SetIndirectAxisMode(); // a reflection turns the frame
    mirrored->EndModification(0);
    return mirrored;
}
