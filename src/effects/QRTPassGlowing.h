#pragma once

#include "effects/QRTPassPostEffect.h"

/// Draws what glows, of the scene and of its backgrounds, into pictures of their own and lets them run.
class QRTPassGlowing : public QRTPassPostEffect
{
    QRTDeclareClass(QRTPassGlowing, QRTVizBaseIUnknown)
public:
    QRTPassGlowing(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassGlowing"; }
};
