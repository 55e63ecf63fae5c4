#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "looks/QRTRenderTypes.h"
#include "system/QRTResult.h"

#include <cstdint>

class QRTLightXmlElementItf;
class QRTGraphicMaterial;

enum _QRTVizXMLFormat : std::int32_t { QRTVizXMLForK = 0, QRTVizXMLForXAML = 1 };
enum _QRTVizXMLFacesGroupMode : std::int32_t {};
enum _QRTVizXMLType : std::int32_t {}; ///< 0 to 11
struct _QRTVizXMLSetOfOptions
{
    _QRTVizXMLFacesGroupMode facesGroupMode{2};
    std::uint8_t edgesAsLines = 1, saveShowSpace = 1, saveNoShowSpace = 0, saveShowFreeSpace = 0,
                 allowLODGeneration = 1, saveMaterials = 1;
    std::uint8_t saveTypes[12] = {1, 1, 1, 1, 1, 1};
};

/// Tells in which form of XML a scene is written, which parts of it, and which looks are usual there, so that they needn't be
/// written.
class QRTVizXMLStreamOptions
{
public:
    explicit QRTVizXMLStreamOptions(_QRTVizXMLFormat);
    virtual ~QRTVizXMLStreamOptions();
    virtual QRTGraphicAttributeSet GetDefaultFaceAttribute() const;
    virtual QRTGraphicAttributeSet GetDefaultLineAttribute() const;
    virtual QRTGraphicAttributeSet GetDefaultEdgeAttribute() const;
    virtual QRTGraphicAttributeSet GetDefaultPointAttribute() const;
    virtual QRTSymbolType GetDefaultPointSymbol() const;
    virtual HRESULT StreamMaterial(QRTGraphicMaterial*, QRTLightXmlElementItf*) const;
    virtual HRESULT UnStreamMaterial(QRTLightXmlElementItf*, QRTGraphicMaterial*&) const;
    _QRTVizXMLFormat GetStreamingFormat() const;
    _QRTVizXMLFacesGroupMode FacesGroupMode() const;
    int ConvertEdgesToLines() const;
    int AllowLODGeneration() const;
    int SaveShowSpace() const;
    int SaveNoShowSpace() const;
    int SaveShowFreeSpace() const;
    int SaveMaterials() const;
    int SaveType(_QRTVizXMLType) const;
    void GetStreamingOptions(_QRTVizXMLSetOfOptions&) const;
    /// Bits of the mask: 0 the mode for groups of faces, 1 to 6 the flags in their order, 7 the types.
    void SetStreamingOptions(const _QRTVizXMLSetOfOptions&, unsigned mask);

private:
    _QRTVizXMLFormat _format;
    _QRTVizXMLSetOfOptions _set;
};
