#pragma once

#include "system/QRTBaseUnknown.h"

class QRTGraphicMaterial;
class QRTLightXmlElementItf;

/// Writes materials into XML elements and reads them back. Applications bring it as the components "XMLMeshMaterialStream"
/// and "XMLMeshMaterialUnStream"; without them scenes go without materials.
class QRTIXMLMeshMaterialStreaming : public QRTBaseUnknown
{
    QRTDeclareClass(QRTIXMLMeshMaterialStreaming, QRTBaseUnknown)
public:
    virtual HRESULT UnStream(QRTLightXmlElementItf* element, QRTGraphicMaterial*& material) = 0;
    virtual HRESULT Stream(QRTGraphicMaterial* material, QRTLightXmlElementItf* element) = 0;
};
