#pragma once

#include "clipping/QRTVisFilter.h"

/// What becomes of a layer filter in a group above, and of the table when the filter is updated.
enum QRTVisFilterMergeMode : std::int32_t {
    QRTLayersReplace,         ///< only this filter counts. Updates change nothing
    QRTLayersMerge,           ///< layers are hidden that one of both filters hides. Updates change nothing
    QRTLayersMergeAndReplace, ///< layers are hidden that one of both filters hides. An update replaces the table
    QRTLayersReplaceAndExtend ///< only this filter counts. An update hides further layers beside the first ones
};

/// Hides some layers below the bag that has the filter. Its table has a byte for each of 1024 layers, which is 0 where the layer is
/// hidden. Layers from 1000 on are never hidden.
class QRTVisLayerFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisLayerFilter, Layer)

public:
    static QRTVisLayerFilter* Create(const unsigned char shown[1024], QRTVisFilterMergeMode mode);

    void Modify(const unsigned char shown[1024], QRTVisFilterMergeMode mode);
    void UpdateLayerFilter(const unsigned char shown[1024]);

    /// Tells which layers are hidden. Here a byte is 0 where the layer is shown.
    void GetLayerFilter(unsigned char hidden[1024], QRTVisFilterMergeMode& mode) const;

private:
    QRTVisLayerFilter() = default;
};
