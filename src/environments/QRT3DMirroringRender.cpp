/*
 * Collects mirrors and lights while a scene is walked through. The filter calls keep the path to
 * the visited rep and the matrix calls keep a stack; the draw calls only read these. Each push
 * must therefore have its pop, or later mirrors get a wrong place.
 */
#include "environments/QRT3DMirroringRender.h"

#include "environments/QRT3DMirrorData.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DMirrorRep.h"
#include "reps3d/QRTVizBasePathElementRep.h"
#include "system/As.h"

QRT3DMirroringRender::QRT3DMirroringRender(const QRTSupport& support, list<QRT3DMirrorData>* mirrors,
                                           QRT3DBagRep* lightBag)
    : QRTRepRender(support), _mirrors(mirrors), _lightBag(lightBag)
{}

int QRT3DMirroringRender::FilterRepresentation(QRTRep& rep)
{
    // If the base class returns nonzero, the path stays as it was.
    if (QRTRepRender::FilterRepresentation(rep))
        return 1;
    _path.AddRep(rep, 1);
    return 0;
}

void QRT3DMirroringRender::EndFilterRepresentation(QRTRep& rep)
{
    _path.RemoveRep(rep);
    QRTRepRender::EndFilterRepresentation(rep);
}

QRTRender* QRT3DMirroringRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    _matrices.push_back(matrix);
    return this;
}

void QRT3DMirroringRender::PopMatrix(QRTRender*)
{
    if (!_matrices.empty())
        _matrices.pop_back();
}

int QRT3DMirroringRender::IsDrawable(const QRTGraphicAttributeSet&, const QRT3DBoundingSphere& sphere, const QRTRep&,
                                     QRTGraphicMaterial*)
{
    return !sphere.IsInfinite();
}

void QRT3DMirroringRender::Draw3DMirror(QRT3DMirrorGP&)
{
    if (!_mirrors)
        return;
    QRT4x4Matrix toScene;
    // With A pushed before B, this multiplies by B and then by A, so the matrix leads from the rep
    // outwards.
    for (std::size_t i = _matrices.size(); i-- > 0;)
        toScene *= _matrices[i];
    auto* const mirror = QRTInternal::As<QRT3DMirrorRep>(_path[_path.Size() - 1]);
    _mirrors->Append(QRT3DMirrorData::Create(mirror, &_path, _matrices.empty() ? nullptr : &toScene));
}

void QRT3DMirroringRender::DrawLightSource(QRT3DLightSourceGP&)
{
    if (!_lightBag || _path.Size() == 0)
        return;
    // The light needs a path of its own, because the walk goes on changing `_path`.
    const auto own = QRTRef<QRTRepPath>::Take(new QRTRepPath(_path));
    auto* const light = new QRTVizBasePathElementRep(own.Get(), 0);
    QRT3DBoundingSphere everywhere;
    // The light isn't bound to one place. IsDrawable of this class answers 0 for such a sphere.
    everywhere.SetInfinite();
    light->SetBoundingElement(everywhere);
    _lightBag->AddChild(*light);
}
