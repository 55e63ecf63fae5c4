#pragma once

#include "support/QRTPass.h"

class QRTViewpoint;

/// Walks the scenes of the views and records what can be seen.
class QRTPassCulling : public QRTPass
{
public:
    QRTPassCulling(QRTSupport* support, const char* name);
    void PreExecute(QRTFrameData* frame) override;
    void Execute(QRTFrameData* frame) override;

protected:
    void Cull(QRTFrameData& frame, list<QRTViewpoint>& viewpoints); ///< on the calling thread
    static list<QRTViewpoint> GetShownViewpoints(const QRTFrameData& frame);
};
