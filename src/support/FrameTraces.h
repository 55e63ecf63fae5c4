#pragma once

#include "system/QRTTrace.h"

namespace QRTInternal {

const QRTTrace& GetSchedulerTrace(); ///< "VisuScheduler"
const QRTTrace& GetResourceTrace();  ///< "VisuResources"
const QRTTrace& GetContextTrace();   ///< "VisuContext"
const QRTTrace& GetStorageTrace();   ///< "VisGPUStorage"

} // namespace QRTInternal
