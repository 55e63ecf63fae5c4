/*
 * Holds the choices for writing a scene as XML and answers questions about them. The constructor
 * sets the defaults for the format, SetStreamingOptions overwrites those picked by a mask, and the
 * getters are asked while writing. Two of the getters, ConvertEdgesToLines and AllowLODGeneration,
 * derive their answer from several options, so it can differ from the flag that
 * GetStreamingOptions returns. Materials aren't handled here but passed to components created for
 * each call.
 */
#include "files/QRTVizXMLStreamOptions.h"

#include "files/XMLMaterialStreaming.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "system/QRTComponents.h"
#include "system/QRTRef.h"

#include <algorithm>

namespace {

QRTGraphicAttributeSet MakeLook(std::uint32_t rgba)
{
    QRTGraphicAttributeSet look;
    // Marks the color as direct, so that it is taken as a color and not as an index into a color
    // map.
    look.SetColor(QRTGraphicAttributeSet::DirectColor);
    look.SetColorRGBA(rgba);
    return look;
}

HRESULT GetMaterialStreaming(const char* component, QRTRef<QRTIXMLMeshMaterialStreaming>& streaming)
{
    void* found = nullptr;
    const HRESULT result = QRTInstantiateComponent(component, IID_QRTIXMLMeshMaterialStreaming, &found);
    streaming = QRTRef<QRTIXMLMeshMaterialStreaming>::Take(static_cast<QRTIXMLMeshMaterialStreaming*>(found));
    return result;
}

} // namespace

// Any value other than QRTVizXMLForK ends up as QRTVizXMLForXAML, so _format holds one of these
// two.
QRTVizXMLStreamOptions::QRTVizXMLStreamOptions(_QRTVizXMLFormat format)
    : _format(format == QRTVizXMLForK ? QRTVizXMLForK : QRTVizXMLForXAML)
{
    if (_format == QRTVizXMLForK)
        return;
    _set.allowLODGeneration = _set.saveMaterials = 0;
    // The defaults save types 0 to 5. For XAML this leaves type 0 alone, as the fill starts at the
    // second entry.
    std::fill(std::begin(_set.saveTypes) + 1, std::end(_set.saveTypes), std::uint8_t{0});
}

QRTVizXMLStreamOptions::~QRTVizXMLStreamOptions() = default;

QRTGraphicAttributeSet QRTVizXMLStreamOptions::GetDefaultFaceAttribute() const
{
    return MakeLook(0xD2D2FFFF);
}

QRTGraphicAttributeSet QRTVizXMLStreamOptions::GetDefaultLineAttribute() const
{
    return MakeLook(0x000000FF);
}

QRTGraphicAttributeSet QRTVizXMLStreamOptions::GetDefaultEdgeAttribute() const
{
    return GetDefaultLineAttribute();
}

QRTGraphicAttributeSet QRTVizXMLStreamOptions::GetDefaultPointAttribute() const
{
    return GetDefaultLineAttribute();
}

QRTSymbolType QRTVizXMLStreamOptions::GetDefaultPointSymbol() const
{
    return QRTSymbolCross;
}

// --- Materials -------------------------------------------------------------------------------------------------------

HRESULT QRTVizXMLStreamOptions::StreamMaterial(QRTGraphicMaterial* material, QRTLightXmlElementItf* element) const
{
    QRTRef<QRTIXMLMeshMaterialStreaming> streaming;
    const HRESULT result = GetMaterialStreaming("XMLMeshMaterialStream", streaming);
    return FAILED(result) ? result : streaming->Stream(material, element);
}

HRESULT QRTVizXMLStreamOptions::UnStreamMaterial(QRTLightXmlElementItf* element, QRTGraphicMaterial*& material) const
{
    QRTRef<QRTIXMLMeshMaterialStreaming> streaming;
    const HRESULT result = GetMaterialStreaming("XMLMeshMaterialUnStream", streaming);
    return FAILED(result) ? result : streaming->UnStream(element, material);
}

// --- Options ---------------------------------------------------------------------------------------------------------

_QRTVizXMLFormat QRTVizXMLStreamOptions::GetStreamingFormat() const
{
    return _format;
}

_QRTVizXMLFacesGroupMode QRTVizXMLStreamOptions::FacesGroupMode() const
{
    return _set.facesGroupMode;
}

int QRTVizXMLStreamOptions::ConvertEdgesToLines() const
{
    // A mode other than 0 overrules the flag: with the default mode 2 the answer is 1 even if
    // edgesAsLines is 0.
    return _set.facesGroupMode != 0 || _set.edgesAsLines;
}

int QRTVizXMLStreamOptions::AllowLODGeneration() const
{
    const bool isGrouped = _set.facesGroupMode == 1 || _set.facesGroupMode == 2;
    // Saving type 1 in mode 1 or 2 is enough, whatever the flag says. With the XAML defaults, type
    // 1 and the flag are both off, so the answer is 0 despite mode 2.
    return (_set.saveTypes[1] && isGrouped) || _set.allowLODGeneration;
}

int QRTVizXMLStreamOptions::SaveShowSpace() const
{
    return _set.saveShowSpace;
}

int QRTVizXMLStreamOptions::SaveNoShowSpace() const
{
    return _set.saveNoShowSpace;
}

int QRTVizXMLStreamOptions::SaveShowFreeSpace() const
{
    return _set.saveShowFreeSpace;
}

int QRTVizXMLStreamOptions::SaveMaterials() const
{
    return _set.saveMaterials;
}

int QRTVizXMLStreamOptions::SaveType(_QRTVizXMLType type) const
{
    // A type outside the array, such as -1 or 12, counts as not saved.
    return 0 <= type && type < static_cast<int>(std::size(_set.saveTypes)) ? _set.saveTypes[type] : 0;
}

void QRTVizXMLStreamOptions::GetStreamingOptions(_QRTVizXMLSetOfOptions& set) const
{
    set = _set;
}

void QRTVizXMLStreamOptions::SetStreamingOptions(const _QRTVizXMLSetOfOptions& set, unsigned mask)
{
    // Each call uses up one bit of the mask, whether or not the member is taken, so the order of
    // the calls below is the meaning of the bits. A mask of 0x42 has bits 1 and 6 and takes
    // edgesAsLines and saveMaterials.
    auto takeNext = [&, bit = 0](auto member) mutable {
        if (mask >> bit++ & 1)
            _set.*member = set.*member;
    };
    using Set = _QRTVizXMLSetOfOptions;
    takeNext(&Set::facesGroupMode);
    for (const auto flag : {&Set::edgesAsLines, &Set::saveShowSpace, &Set::saveNoShowSpace, &Set::saveShowFreeSpace,
                            &Set::allowLODGeneration, &Set::saveMaterials})
        takeNext(flag);
    constexpr unsigned Types = 1 << 7;
    // One bit stands for the whole array: the twelve types are replaced together or not at all.
    if (mask & Types)
        std::ranges::copy(set.saveTypes, _set.saveTypes);
}
