#pragma once

#include "system/QRTCollection.h"

#include <cstdint>

class QRTSupport;

/// What a pass has to itself, or to its frame, while it runs.
struct QRTVisualizationResource
{
    enum Kind : std::uint32_t { GraphicsContext = 0, DrawingSupport = 1 };
    enum Sharing : std::uint32_t { NO_SHARE = 0, SHARE_IN_FRAME = 1 }; // all others: shared by everybody

    static constexpr std::uint64_t OnlyContext = 1; // all contexts count as one

    std::uint32_t kind = GraphicsContext;
    std::uint64_t object = OnlyContext;
    std::uint32_t sharing = NO_SHARE;

    static QRTVisualizationResource Context() { return {}; }
    static QRTVisualizationResource Support(const QRTSupport* support, std::uint32_t sharing)
    {
        return {DrawingSupport, reinterpret_cast<std::uintptr_t>(support), sharing};
    }
    bool IsSameThing(const QRTVisualizationResource& other) const
    {
        return kind == other.kind && object == other.object;
    }
    bool operator==(const QRTVisualizationResource&) const = default;
};

using QRTListValQRTVisualizationResource = QRTCollection<QRTVisualizationResource>;
