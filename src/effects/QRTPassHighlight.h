#pragma once

#include "effects/QRTPassPostEffect.h"

/// Draws what is highlighted into a picture of its own, from which outline, halo and shine are made.
class QRTPassHighlight : public QRTPassPostEffect
{
    QRTDeclareClass(QRTPassHighlight, QRTVizBaseIUnknown)
public:
    QRTPassHighlight(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassHighlight"; }
};
