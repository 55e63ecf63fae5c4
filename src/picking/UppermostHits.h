#pragma once

class QRT3DViewpoint;
class QRTPickPathList;

namespace QRTInternal {

/// Views of parts of the window lie over the main one, whatever the depths are: what they show is hit first.
void PutUppermostFirst(QRTPickPathList& hits, const QRT3DViewpoint* main);

} // namespace QRTInternal
