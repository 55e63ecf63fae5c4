#pragma once

#include "basics/list.h"

class QRTVizViewer;

namespace QRTInternal {

/// The viewers of the process, in the order in which they were made. The cursor of the list is the hosts'.
const QRTList<QRTVizViewer>& GetViewers();

} // namespace QRTInternal
