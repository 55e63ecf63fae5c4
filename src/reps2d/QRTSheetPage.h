#pragma once

#include "geometry/QRT2DBoundingBox.h"
#include "geometry/QRT3x3Matrix.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "reps2d/QRTSheetRecord.h"

#include <atomic>
#include <vector>

/// What some children of a bag draw, in their order. Frames that play a page hold it, and it never changes.
struct QRTSheetPage
{
    struct Group
    {
        QRT3x3Matrix matrix;
        float size; ///< of a bag inside the page; too small a one vanishes
    };
    struct Other
    {
        std::uint32_t place, record; ///< a child that takes the ordinary visit, before this record
    };

    void AddRef() const { ++_references; }
    void Release() const
    {
        if (--_references == 0)
            delete this;
    }

    std::uint64_t number = 0; ///< that no other page ever has
    std::uint32_t version = 0;
    QRT2DBoundingBox box; ///< of what is drawn, not of the reps
    std::vector<QRTSheetRecord> records;
    std::vector<QRTGraphicAttributeSet> looks; ///< as they are drawn: what bags lend is in them
    std::vector<Group> groups;
    std::vector<Other> others;
    std::uint32_t characterCount = 0; ///< of texts

private:
    ~QRTSheetPage() = default;

    mutable std::atomic<int> _references = 1;
};
