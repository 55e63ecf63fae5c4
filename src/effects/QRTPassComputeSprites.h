#pragma once

#include "frames/QRTPass.h"

#include <array>

/// Where parts are marked as sprites, the rest of the scene is drawn once and kept as a picture: frames draw the sprites
/// alone into it. This pass draws that picture, and finds the sprites, when it is asked for or the view has changed.
class QRTPassComputeSprites : public QRTPass
{
public:
    QRTPassComputeSprites(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassComputeSprites"; }

private:
    using Look = std::array<float, 26>; // place of the eye, what it sees, where and how that is drawn
    Look GetLook(const QRTFrameData& frame) const;

    Look _look{};
};
