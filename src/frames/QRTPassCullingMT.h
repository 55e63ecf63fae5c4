#pragma once

#include "frames/QRTPassCulling.h"

/// Culls the 3D views on several threads, each of which walks a share of the scene.
class QRTPassCullingMT : public QRTPassCulling
{
public:
    QRTPassCullingMT(QRTSupport* support, const char* name);
    void Execute(QRTFrameData* frame) override;

private:
    void CullTogether(QRTFrameData& frame, QRTList<QRTViewpoint>& viewpoints, int walk);

    const int _threadCount;
};
