#pragma once

#include "effects/QRTPassPostEffect.h"

/// Blurs what mirrors show, each as much as it wants. A QRTPassMirroringTexture before it leaves that in the frame, as the
/// texture "AdvancedMirroring".
class QRTPassSmoothTexture : public QRTPassPostEffect
{
public:
    QRTPassSmoothTexture(const char* texture, QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassSmoothTexture"; }
    QRTDrawRender* CreateDrawRender(QRTFrameData* frame) override;
    void AddViewpoints(QRTList<QRTViewpoint>& views, QRTFrameData* frame) override;
    void PrepareIteration(int i, QRTFrameData* frame) override;
};
