#include "renders/QRTCullingRender.h"

QRTCullingRender::QRTCullingRender(const QRTSupport& support) : QRTRepRender(support) {}

QRTCullingRender::QRTCullingRender(const QRTCullingRender& other) : QRTRepRender(other) {}

QRTCullingRender& QRTCullingRender::operator=(const QRTCullingRender&)
{
    return *this;
}

QRTCullingRender::~QRTCullingRender() {}

int QRTCullingRender::IsMaterialInDLTranspart(const QRTGraphicMaterial*) const
{
    return 0;
}

int QRTCullingRender::ComputeOcclusion(const QRT3DBoundingSphere&)
{
    return 0;
}

void QRTCullingRender::DisableDynamicElements() {}

void QRTCullingRender::DisableMarkerElements() {}

void QRTCullingRender::DisableLineicElements() {}

void QRTCullingRender::DisableMain3DHighlight() {}

list<QRTRepPath> QRTCullingRender::GetSpritesRepPath() const
{
    return {};
}

void QRTCullingRender::SetSpritesRepPath(list<QRTRepPath>&) {}

void QRTCullingRender::UseLeafBlocks() {}

int QRTCullingRender::InitDrawRepresentation(QRTRep&)
{
    return 0;
}

int QRTCullingRender::ExitDrawRepresentation(QRTRep&, int, void*&)
{
    return 0;
}

int QRTCullingRender::InitEndDrawRepresentation(QRTRep&, void*&)
{
    return 0;
}

void QRTCullingRender::ExitEndDrawRepresentation(QRTRep&) {}
