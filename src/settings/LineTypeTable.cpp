/*
 * Fills the table of line types and answers from it. The constructor first gives all types the
 * values of a solid line, then overwrites the dashed types 2 to 7 and the characters from type 9
 * on. Type n lies at place n - 1 in each array.
 */
#include "settings/LineTypeTable.h"

#include <algorithm>

namespace QRTInternal {

LineTypeTable::LineTypeTable()
{
    patterns.fill(0xFFFF);
    ratios.fill(1);
    kinds.fill(1);
    segmentCounts.fill(0);
    segments.fill(0);

    constexpr struct
    {
        int type;
        unsigned pattern, ratio, count;
        float segments[6];
    } Dashed[] = {
        {2, 0x3333, 4, 2, {1, -1}},        {3, 0x7777, 4, 2, {4, -1.5f}},
        {4, 0x0C3F, 2, 4, {7, -1, 1, -1}}, {5, 0x5757, 8, 6, {7, -1, 1, -1, 1, -1}},
        {6, 0xCCCC, 1, 2, {0.5f, -0.5f}},  {7, 0x7FFB, 4, 4, {2, -1, 10, -1}},
    };
    for (const auto& row : Dashed) {
        const int place = row.type - 1;
        patterns[place] = row.pattern;
        ratios[place] = row.ratio;
        segmentCounts[place] = row.count;
        // Each type owns 20 places, however few it uses: type 4 writes its four segments from
        // place 60 on.
        std::copy_n(row.segments, row.count, segments.begin() + place * MostSegments);
    }

    constexpr unsigned Characters[] = {70, 71, 72, 73, 74, 83, 84, 212, 213, 67, 66}; // from type 9 on
    // Eleven characters from place 8 on: types 9 to 19 become kind 2.
    std::copy(std::begin(Characters), std::end(Characters), patterns.begin() + FirstFree - 1);
    std::fill_n(kinds.begin() + FirstFree - 1, std::size(Characters), 2);
}

void LineTypeTable::Get(int type, std::uint16_t* pattern, std::uint16_t* ratio, std::uint16_t* kind) const
{
    const int place = Has(type) ? type - 1 : 0;
    *pattern = static_cast<std::uint16_t>(patterns[place]);
    *ratio = static_cast<std::uint16_t>(ratios[place]);
    *kind = static_cast<std::uint16_t>(kinds[place]);
}

std::span<const float> LineTypeTable::GetSegments(int type) const
{
    if (!Has(type))
        return {};
    // For type 2 these are the two floats from place 20 on. The span points into this table and
    // mustn't outlive it.
    return std::span(segments).subspan((type - 1) * MostSegments, segmentCounts[type - 1]);
}

} // namespace QRTInternal
