/*
 * Narrows a culling render to the surfaces that can hide others. The constructor switches three
 * kinds of elements off in the base. Each surface draw then hands its primitive, with the opcode
 * that names its kind, to RecordOccluder, the one place that decides whether it is recorded.
 */
#include "renders/QRTHardOcclusionMapCullingRender.h"

#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "primitives3d/compact/QRTViz3DFace.h"

QRTHardOcclusionMapCullingRender::QRTHardOcclusionMapCullingRender(const QRTSupport& support)
    : QRTCullingRender(support)
{
    DisableDynamicElements();
    DisableMarkerElements();
    DisableLineicElements();
}

void QRTHardOcclusionMapCullingRender::RecordOccluder(const void* surface, QRTDisplayListOpcode opcode, int value)
{
    // Both ends of the range count: an element of type QRTTransparent is still recorded. The test
    // leans on the order of the enum's values.
    if (IsRecorded(Surfaces) && QRTSolids <= _elementType && _elementType <= QRTTransparent)
        Record(surface, opcode, _elementType, value);
}

void QRTHardOcclusionMapCullingRender::Draw3DFace(QRT3DFaceGP& face)
{
    RecordOccluder(&face, QRTDrawFace3D);
}

void QRTHardOcclusionMapCullingRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    RecordOccluder(&face, QRTDrawPlanarFace3D);
}

void QRTHardOcclusionMapCullingRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    // Cylinders alone pass a value of their own; the other surfaces leave it at 0.
    RecordOccluder(&cylinder, QRTDrawCylinder3D, GetSeenEnd(cylinder));
}

void QRTHardOcclusionMapCullingRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    RecordOccluder(&pipe, QRTDrawCurvedPipe3D);
}

void QRTHardOcclusionMapCullingRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    RecordOccluder(face, QRTDrawVizFace3D);
}
