#pragma once

#include "renders/QRTCullingRender.h"

/// Records highlighted parts in the one colour in which they are drawn apart, as a mask. Nothing of them is transparent, nor
/// turned away.
class QRTPrivateCullingRender : public QRTCullingRender
{
    QRTDeclareClass(QRTPrivateCullingRender, QRTCullingRender)

public:
    using QRTCullingRender::SetCurrentAttribute;

    explicit QRTPrivateCullingRender(const QRTSupport& support) : QRTCullingRender(support) {}

    void InheritAttributes(const QRTGraphicAttributeSet* attributes, int mode) override;
    void InheritElementType(int type, int on) override;
    void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes) override;
    int IsSeen(const float*, const float*) override { return 1; }
};
