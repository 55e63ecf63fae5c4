#pragma once

#include "reps3d/QRTLeafPacker.h"

#include <cstddef>
#include <memory>
#include <span>
#include <vector>

/// Neighbours in a wide bag that are packed together. Who changed is known by its address alone until the pages are asked for:
/// it may have left.
struct QRTLeafPacker::Pages
{
    static constexpr std::size_t FromChildren = 1024, Size = 256;

    std::vector<QRTRep*> children; // as they were cut
    std::vector<std::unique_ptr<QRTLeafPacker>> packers;
    std::vector<const QRTRep*> newChildren; // since then

    void Follow(std::span<QRTRep* const> now, const QRTLeafForm& form);
    QRTLeafPacker* Find(int place) const; // -1: the child has left, null
};
