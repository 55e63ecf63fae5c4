#pragma once

class QRT3DCylinderRep;
class QRTLightXmlElementItf;
class QRTRep;
class QRTSurfacicRep;

namespace QRTInternal {

class SceneXMLStreamer;

// A cylinder stands in documents as a body, which has coarser sides, and edges of one thickness for all views. What it is made of
// stands beside its faces.

void WriteForm(const QRT3DCylinderRep& cylinder, QRTLightXmlElementItf& element, SceneXMLStreamer& streamer);
/// The caller's. Null: it is none, or other programs have changed its faces.
QRTRep* MakeCylinderOf(const QRTSurfacicRep& body, const QRTLightXmlElementItf& element, SceneXMLStreamer& streamer);

} // namespace QRTInternal
