#include "foundation/QRTRepRender.h"

QRTRepRender::QRTRepRender(const QRTSupport& support) : QRTRender(support) {}

QRTRepRender::~QRTRepRender() {}

void QRTRepRender::BeginDraw(QRTViewpoint&) {}

void QRTRepRender::BeginDraw(QRTViewpoint&, unsigned) {}

void QRTRepRender::SetFilterRepViewMode(int) {}

void QRTRepRender::UnSetFilterRepViewMode() {}

void QRTRepRender::AddClippingPlanes(const float*) {}

void QRTRepRender::RemoveClippingPlanes(const float*) {}

void QRTRepRender::AddClippingSections(l_QRTVisClippingSectionsFilter*) {}

void QRTRepRender::RemoveClippingSections(l_QRTVisClippingSectionsFilter*) {}

int QRTRepRender::IsOutside(float, float, float) const
{
    return 0;
}

int QRTRepRender::CheckParallelepipedBox(const float*, const float*, int)
{
    return 0;
}

void QRTRepRender::AddFilterForMainViewpoints(QRTVisFilter*) {}

void QRTRepRender::SetLayersFilter(const unsigned char*) {}

QRTRepRender::QRTRepRender(const QRTRepRender& parent) : QRTRender(parent) {}

QRTRepRender& QRTRepRender::operator=(const QRTRepRender& other)
{
    QRTRender::operator=(other);
    return *this;
}

void QRTRepRender::DrawViewpoint(QRTViewpoint*) {}

void QRTRepRender::DrawFurtiveViewpoint(QRTViewpoint*) {}
