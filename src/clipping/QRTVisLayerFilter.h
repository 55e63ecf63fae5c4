#pragma once

#include "clipping/QRTVisFilter.h"

/// How a layer filter gets on with the one around it, and what updates do to its table.
enum QRTVisFilterMergeMode : std::int32_t {
    QRTLayersReplace,         ///< it alone counts; updates are ignored
    QRTLayersMerge,           ///< hidden by either is hidden; updates are ignored
    QRTLayersMergeAndReplace, ///< the same; an update replaces the table
    QRTLayersReplaceAndExtend ///< it alone counts; an update hides more, beside what was hidden at first
};

/// Hides the reps of some layers below the place where it is pushed. A table has a byte for each of 1024 layers, not 0 where
/// the layer is shown; from layer 1000 on nothing is hidden.
class QRTVisLayerFilter : public QRTVisFilter
{
    QRTDeclareFilter(QRTVisLayerFilter, Layer)

public:
    static QRTVisLayerFilter* Create(const unsigned char shown[1024], QRTVisFilterMergeMode mode);

    void Modify(const unsigned char shown[1024], QRTVisFilterMergeMode mode);
    void UpdateLayerFilter(const unsigned char shown[1024]);

    /// The table as it was built, but a byte is not 0 where the layer is hidden.
    void GetLayerFilter(unsigned char hidden[1024], QRTVisFilterMergeMode& mode) const;

private:
    QRTVisLayerFilter() = default;
};
