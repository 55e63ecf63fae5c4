#pragma once

#include "system/QRTTrace.h"

namespace QRTInternal {

const QRTTrace& GetSchedulerTrace(); ///< "VisuScheduler"
const QRTTrace& GetResourceTrace();  ///< "VisuResources"

} // namespace QRTInternal
