/*
 * Finds the edges that a section tree leaves on one triangle. Each plane is intersected with the
 * triangle, the line found is split where other planes cross it, and a piece is added only if the
 * tree answers differently on its two sides. A piece takes six floats, appended to what points
 * already holds.
 */
#include "clipping/CutBorder.h"

#include "mathematics/QRTMathPoint.h"
#include "mathematics/QRTMathVector.h"

#include <algorithm>

namespace QRTInternal {

/// What one plane cuts may lie beyond another one: each piece between two of them is asked for by itself.
void AddCutBorder(const QRTSectionTree& tree, const std::array<QRTMathPoint, 3>& triangle, std::vector<float>& points)
{
    const auto measure = [](const QRTSectionTree::Node& node, const QRTMathPoint& point) {
        return node.plane[0] * point.x + node.plane[1] * point.y + node.plane[2] * point.z + node.plane[3];
    };
    std::vector<double> places;
    for (const QRTSectionTree::Node& node : tree.nodes) {
        double heights[3];
        std::ranges::transform(triangle, heights, [&](const QRTMathPoint& point) { return measure(node, point); });
        const auto isAbove = [](double height) { return height > 0; };
        // A height of 0 counts as below, so a triangle that lies in the plane is passed over.
        if (std::ranges::none_of(heights, isAbove) || std::ranges::all_of(heights, isAbove))
            continue;
        QRTMathPoint ends[2];
        // Round a triangle the side changes exactly twice, so both ends are filled. Heights of 3
        // and -1 put the point at 0.75 of the edge.
        for (int i = 0, count = 0; i < 3; ++i)
            if (const int next = (i + 1) % 3; isAbove(heights[i]) != isAbove(heights[next]))
                ends[count++] =
                    triangle[i] + (triangle[next] - triangle[i]) * (heights[i] / (heights[i] - heights[next]));
        const QRTMathVector way = ends[1] - ends[0];
        places = {0, 1};
        // The node's own plane measures next to nothing here, and its sign would be mere rounding.
        for (const QRTSectionTree::Node& other : tree.nodes)
            if (const double from = measure(other, ends[0]), to = measure(other, ends[1]);
                &other != &node && (from > 0) != (to > 0))
                places.push_back(from / (from - to));
        std::ranges::sort(places);
        constexpr double Hair = 1e-6;
        // The step grows with the distance from the origin, lest rounding swallow it: 999 away it
        // is 0.001 of the normal.
        const QRTMathVector up(node.plane[0], node.plane[1], node.plane[2]),
            aside = up * (Hair * (1 + (ends[0] - QRTMathPoint()).Length()));
        for (std::size_t i = 1; i < places.size(); ++i) {
            const QRTMathPoint middle = ends[0] + way * ((places[i - 1] + places[i]) / 2);
            if (tree.Ask(middle + aside) == tree.Ask(middle - aside))
                continue;
            for (const double place : {places[i - 1], places[i]}) {
                const QRTMathPoint end = ends[0] + way * place;
                for (const double value : {end.x, end.y, end.z})
                    points.push_back(static_cast<float>(value));
            }
        }
    }
}

} // namespace QRTInternal
