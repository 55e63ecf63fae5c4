#include "reps2d/QRT2DTo3DRep.h"

#include "reps2d/QRT2DBagRep.h"

QRT2DTo3DRep::QRT2DTo3DRep(QRT2DBagRep*, const QRTMathPointf& anchor, const QRTMathDirectionf&,
                           const QRTMathDirectionf&, int staticMode)
    : _staticMode(staticMode), _anchor(anchor)
{}

QRT2DTo3DRep* QRT2DTo3DRep::CreateRep()
{
    return new QRT2DTo3DRep;
}

QRT2DTo3DRep* QRT2DTo3DRep::CreateRep(QRT2DBagRep* drawing, const QRTMathPointf& anchor, const QRTMathDirectionf& x,
                                      const QRTMathDirectionf& y, int staticMode)
{
    return new QRT2DTo3DRep(drawing, anchor, x, y, staticMode);
}

HRESULT QRT2DTo3DRep::AddChild(QRTRep& child)
{
    return QRT3DBagRep::AddChild(child);
}

void QRT2DTo3DRep::SetGraphicMaterial(QRTGraphicMaterial*) {}

QRTGraphicMaterial* QRT2DTo3DRep::GetGraphicMaterial() const
{
    return QRT3DBagRep::GetGraphicMaterial();
}

void QRT2DTo3DRep::DrawShading(QRTRender&, int) {}
void QRT2DTo3DRep::DrawPath(QRTRender&, int, QRTRepPath&) {}
void QRT2DTo3DRep::ComputeBoundingElement(int) {}

QRT3DBoundingSphere QRT2DTo3DRep::GetNoshowBoundingElement(int&)
{
    return _bounds;
}

QRT3DBoundingSphere QRT2DTo3DRep::GetShowBoundingElement()
{
    return _bounds;
}

int QRT2DTo3DRep::IsUVMeshToCompute()
{
    return 0;
}
