#pragma once

#include "frames/QRTPass.h"
#include "system/QRTBaseUnknown.h"

class l_QRTVisInfiniteEnvironment;
struct QRTVisInfiniteEnvUpdateData;

/// Lets the surroundings of a support follow its scene, in two steps: where the frame is culled, and where the graphics
/// context is.
class QRTPassUpdateEnvironment : public QRTPass
{
    QRTDeclareClass(QRTPassUpdateEnvironment, QRTBaseUnknown)
public:
    enum Step : int { Geometry, Drawing };
    QRTPassUpdateEnvironment(QRTSupport* support, int step, const char* name);

    void Execute(QRTFrameData* frame) override;

protected:
    const char* GetTraceName() const override { return "QRTPassUpdateEnvironment"; }

private:
    void Draw(const QRTFrameData& frame, const QRTVisInfiniteEnvUpdateData& update,
              l_QRTVisInfiniteEnvironment& environment) const;

    const int _step;
};
