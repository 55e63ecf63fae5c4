#pragma once

#include "system/QRTTrace.h"

class QRT3DBagRep;
class QRTFrameData;
class QRTSupport;

namespace QRTInternal {

const QRTTrace& GetSchedulerTrace(); ///< "VisuScheduler"
const QRTTrace& GetResourceTrace();  ///< "VisuResources"
const QRTTrace& GetContextTrace();   ///< "VisuContext"
const QRTTrace& GetStorageTrace();   ///< "VisGPUStorage"
const QRTTrace& GetShadowTrace();    ///< "VisuShadowMapping"

/// What shows in the scene where the frame's first light shines, while "VisuShadowMapping" is active; else null.
QRT3DBagRep* GetShadowBoxes(const QRTSupport& support, const QRTFrameData& frame);

} // namespace QRTInternal
