#pragma once

#include "frames/QRTPass.h"

/// Lets the surroundings of a support follow its scene, in two steps: where the frame is culled, and where the graphics
/// context is.
class QRTPassUpdateEnvironment : public QRTPass
{
public:
    enum Step : int { Geometry, Drawing };
    QRTPassUpdateEnvironment(QRTSupport* support, int step, const char* name);

    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassUpdateEnvironment"; }

private:
    const int _step;
};
