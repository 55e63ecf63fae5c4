#pragma once

#include "basics/list.h"

class QRT3DViewpoint;
class QRTPickPathList;
class QRTViewpoint;

namespace QRTInternal {

/// Views of parts of the window lie over the main one, and the later ones over the earlier, whatever the depths are: what
/// they show is hit first.
void PutUppermostFirst(QRTPickPathList& hits, const QRTList<QRTViewpoint>& views, const QRT3DViewpoint* main);

} // namespace QRTInternal
