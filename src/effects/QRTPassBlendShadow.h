#pragma once

#include "frames/QRTPass.h"

/// Draws the shadow of one light as the views see it. The picture is laid over the scene later.
class QRTPassBlendShadow : public QRTPass
{
public:
    /// `light` is the place of the light in the frame's list.
    QRTPassBlendShadow(QRTSupport* support, const char* name, unsigned light);
    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassBlendShadow"; }

private:
    const unsigned _light;
};
