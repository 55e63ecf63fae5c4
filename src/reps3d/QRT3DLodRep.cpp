/*
 * Keeps levels of detail in two parallel arrays, reps and sags, and passes each draw on to one
 * level. ChooseLevel hands the sags to the render along with the number of levels, so AddLod and
 * SuppressLod must change both arrays together.
 */
#include "reps3d/QRT3DLodRep.h"

#include "foundation/QRTRender.h"

#include <algorithm>

QRT3DLodRep::~QRT3DLodRep()
{
    for (std::size_t i = _levels.size(); i-- > 0;)
        _levels[i]->Destroy();
}

int QRT3DLodRep::AddLod(QRT3DRep* level, float sag)
{
    if (!level)
        return -1;
    _levels.push_back(level);
    _sags.push_back(sag);
    SetBoundingElement(_levels[0]->GetBoundingElement());
    LookChanged();
    return NbLods() - 1;
}

QRT3DRep* QRT3DLodRep::GetLod(int i) const
{
    return 0 <= i && i < NbLods() ? _levels[i] : nullptr;
}

float QRT3DLodRep::GetLodSag(int i) const
{
    return 0 <= i && i < NbLods() ? _sags[i] : 0;
}

void QRT3DLodRep::SuppressLod(int i)
{
    if (NbLods() == 1)
        i = 0;
    if (i < 0 || i >= NbLods())
        return;
    _levels[i]->Destroy();
    _levels.erase(_levels.begin() + i);
    _sags.erase(_sags.begin() + i);
    if (_levels.empty())
        SetBoundingElement(QRT3DBoundingSphere());
    LookChanged();
}

QRT3DRep& QRT3DLodRep::ChooseLevel(QRTRender& render) const
{
    // Needs at least one level: both callers turn back on an empty rep first, as there would be
    // nothing to refer to. The clamp keeps the render's answer in range: with 3 levels, -1 becomes
    // 0 and 5 becomes 2.
    const int level = render.Get3DLODNumber(GetBoundingElement(), NbLods(), _sags.data());
    return *_levels[std::clamp(level, 0, NbLods() - 1)];
}

void QRT3DLodRep::DrawShading(QRTRender& render, int inside)
{
    if (_levels.empty() || !OkToDraw(render, &inside))
        return;
    QRT3DRep& level = ChooseLevel(render);
    render.PushReference();
    level.Draw(render, inside);
    render.PopReference();
}

void QRT3DLodRep::DrawPath(QRTRender& render, int inside, QRTRepPath& path)
{
    if (_levels.empty() || (IsFiltered() && !render.FilterInheritance()))
        return;
    QRT3DRep& level = ChooseLevel(render);
    render.PushReference();
    level.DrawPath(render, inside, path);
    render.PopReference();
}
