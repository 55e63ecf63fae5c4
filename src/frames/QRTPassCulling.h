#pragma once

#include "frames/QRTPass.h"

#include <memory>

class QRTCullingRender;
class QRTViewpoint;

/// Walks the scenes of the views and records what can be seen.
class QRTPassCulling : public QRTPass
{
public:
    QRTPassCulling(QRTSupport* support, const char* name);
    void PreExecute(QRTFrameData* frame) override;
    void Execute(QRTFrameData* frame) override;

protected:
    void Prepare(QRTFrameData& frame) const;
    std::unique_ptr<QRTCullingRender> MakeRender(const QRTFrameData& frame) const; ///< null: there is none to be had
    void Cull(const QRTFrameData& frame, QRTList<QRTViewpoint>& viewpoints) const; ///< on the calling thread
    static QRTList<QRTViewpoint> GetShownViewpoints(const QRTFrameData& frame);
};
