/*
 * Works out how a segment or triangle is split when each side may be cut finer towards one of its
 * ends. A side is halved again and again, depending only on the levels at its own two ends, so
 * triangles with a common side get the same points on it. A triangle starts as three chains of
 * points, and strips are peeled off inwards until one chain is uncut and the rest can be filled
 * directly. The results are weights, not positions, and are kept for later calls from any thread.
 */
#include "tessellation/RefinementPatterns.h"

#include <algorithm>
#include <atomic>
#include <memory>

namespace QRTInternal {

namespace {

using Weights2 = std::array<double, 2>;
using Weights3 = std::array<double, 3>;
using Chain = std::vector<std::uint32_t>; // points along a border

/// The points between two others: halves, and halves of these, more of them towards the finer end.
template <class Use>
void ForEachCut(Weights2 first, Weights2 last, unsigned atFirst, unsigned atLast, const Use& use)
{
    if (atFirst == 0 && atLast == 0)
        return;
    const Weights2 middle = {(first[0] + last[0]) / 2, (first[1] + last[1]) / 2};
    // Takes 1 off each level but stops at 0, where unsigned values would wrap. The middle gets the
    // smaller level on both sides, so swapping the ends just mirrors the points. Levels 3 and 0
    // give cuts at 1/8, 1/4 and 1/2; 3 and 3 give all seven multiples of 1/8 in between.
    const unsigned left = atFirst - (atFirst > 0), right = atLast - (atLast > 0), inside = std::min(left, right);
    ForEachCut(first, middle, left, inside, use);
    use(middle);
    ForEachCut(middle, last, inside, right, use);
}

/// Fills what lies within three chains, each of which ends where the next one begins.
class Filling
{
public:
    explicit Filling(TrianglePattern& pattern) : _pattern(pattern) {}

    void Fill(std::array<Chain, 3> chains)
    {
        // Each round shortens all three chains by one point, so the loop ends as soon as one has
        // just its two ends.
        while (std::none_of(chains.begin(), chains.end(), IsUncut))
            PeelLongest(chains);
        const auto uncut = std::count_if(chains.begin(), chains.end(), IsUncut);
        if (uncut == 3)
            Add(chains[2][0], chains[0][0], chains[1][0]);
        else if (uncut == 2)
            FillFan(chains);
        else
            FillBetweenTwo(chains);
    }

private:
    static bool IsUncut(const Chain& chain) { return chain.size() == 2; }
    void Add(std::uint32_t a, std::uint32_t b, std::uint32_t c) { _pattern.triangles.push_back({a, b, c}); }

    void FillFan(const std::array<Chain, 3>& chains)
    {
        const auto cut = std::find_if_not(chains.begin(), chains.end(), IsUncut) - chains.begin();
        // The chain before the cut one begins at the corner opposite to it.
        const std::uint32_t corner = chains[(cut + 2) % 3].front();
        for (std::size_t i = 1; i < chains[cut].size(); ++i)
            Add(corner, chains[cut][i - 1], chains[cut][i]);
    }

    /// From the corner that the two cut chains share towards the uncut one, on the side that is behind.
    void FillBetweenTwo(const std::array<Chain, 3>& chains)
    {
        const auto uncut = std::find_if(chains.begin(), chains.end(), IsUncut) - chains.begin();
        const Chain &in = chains[(uncut + 1) % 3], &out = chains[(uncut + 2) % 3];
        const std::size_t lastIn = in.size() - 1, lastOut = out.size() - 1;
        Add(out[0], out[1], in[lastIn - 1]);
        for (std::size_t i = lastIn - 1, j = 1; i > 0 || j < lastOut;) {
            // Compares how much of each chain is used up, multiplied out to stay in integers.
            const bool isBehind = (lastIn - i) * lastOut <= j * lastIn;
            if (i > 0 && (j == lastOut || isBehind)) {
                Add(out[j], in[i - 1], in[i]);
                --i;
            } else {
                Add(in[i], out[j], out[j + 1]);
                ++j;
            }
        }
    }

    /// Puts a chain of one point less before the longest one, and fills the strip between them.
    void PeelLongest(std::array<Chain, 3>& chains)
    {
        const auto longest = std::max_element(chains.begin(), chains.end(),
                                              [](const Chain& a, const Chain& b) { return a.size() < b.size(); }) -
                             chains.begin();
        Chain &outer = chains[longest], &after = chains[(longest + 1) % 3], &before = chains[(longest + 2) % 3];
        // Fill peels only while each chain has at least 3 points, so lastInner is 1 or more.
        const std::size_t lastOuter = outer.size() - 1, lastInner = lastOuter - 1;
        Chain inner = {before[before.size() - 2]};
        // Copies, not references: push_back below may move the points to new memory.
        const Weights3 from = _pattern.points[inner[0]], to = _pattern.points[after[1]];
        for (std::size_t i = 1; i < lastInner; ++i) {
            const double part = static_cast<double>(i) / static_cast<double>(lastInner);
            Weights3 point;
            for (std::size_t k = 0; k < 3; ++k)
                point[k] = from[k] + part * (to[k] - from[k]);
            inner.push_back(static_cast<std::uint32_t>(_pattern.points.size()));
            _pattern.points.push_back(point);
        }
        inner.push_back(after[1]);

        for (std::size_t i = 0, j = 0; i < lastOuter || j < lastInner;) {
            // The last piece of the outer chain waits until the inner one is used up, so that the
            // far corner gets a single triangle, like the near one. With all sides cut once the
            // strip has 3 triangles, and Fill adds the fourth.
            const bool isBehind = i != lastInner && j * lastOuter >= i * lastInner;
            if (j == lastInner || isBehind) {
                Add(inner[j], outer[i], outer[i + 1]);
                ++i;
            } else {
                Add(outer[i], inner[j + 1], inner[j]);
                ++j;
            }
        }
        // Both neighbours give up their corner on the peeled side, so each chain again ends where
        // the next one begins.
        after.erase(after.begin());
        before.pop_back();
        outer = std::move(inner);
    }

    TrianglePattern& _pattern;
};

std::unique_ptr<const TrianglePattern> MakeTrianglePattern(const TrianglePattern::Levels& levels)
{
    auto pattern = std::make_unique<TrianglePattern>();
    pattern->points = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const auto cut = [&](std::uint32_t first, std::uint32_t last, unsigned atFirst, unsigned atLast) {
        Chain chain = {first};
        ForEachCut({1, 0}, {0, 1}, atFirst, atLast, [&](const Weights2& at) {
            Weights3 point = {};
            // The corners are points 0 to 2, so a corner's number is also the place of its weight.
            point[first] = at[0];
            point[last] = at[1];
            chain.push_back(static_cast<std::uint32_t>(pattern->points.size()));
            pattern->points.push_back(point);
        });
        chain.push_back(last);
        return chain;
    };
    Chain side12 = cut(1, 2, levels.side12at1, levels.side12at2);
    // Runs from 2 to 0 to close the ring of chains, hence the level at 2 comes first.
    Chain side20 = cut(2, 0, levels.side02at2, levels.side02at0);
    Chain side01 = cut(0, 1, levels.side01at0, levels.side01at1);
    Filling(*pattern).Fill({std::move(side12), std::move(side20), std::move(side01)});
    return pattern;
}

/// Made when they are first asked for, and kept.
class TrianglePatterns
{
public:
    ~TrianglePatterns()
    {
        for (const auto& pattern : _patterns)
            delete pattern.load();
    }
    const TrianglePattern& Get(const TrianglePattern::Levels& levels)
    {
        // Reads the six levels as digits in base 4: 1, 0, 0, 0, 0, 2 gives 1 * 1024 + 2 = 1026.
        // Levels must stay below 4.
        std::size_t place = 0;
        for (const unsigned level : {levels.side12at1, levels.side12at2, levels.side02at0, levels.side02at2,
                                     levels.side01at0, levels.side01at1})
            place = place * RefinementLevels + level;
        std::atomic<const TrianglePattern*>& pattern = _patterns[place];
        if (const TrianglePattern* const known = pattern.load(std::memory_order_acquire))
            return *known;
        auto made = MakeTrianglePattern(levels);
        const TrianglePattern* first = nullptr; // another thread may have been faster
        // The winner's pattern stays in the table for good. A loser finds it in `first`, and
        // `made` deletes the spare one.
        return pattern.compare_exchange_strong(first, made.get()) ? *made.release() : *first;
    }

private:
    // 4 to the power of 6 places, so this has to grow with RefinementLevels.
    std::array<std::atomic<const TrianglePattern*>, 4096> _patterns = {};
};

} // namespace

const SegmentPattern& GetSegmentPattern(unsigned atFirst, unsigned atLast)
{
    static const auto patterns = [] {
        std::array<SegmentPattern, RefinementLevels * RefinementLevels> made;
        // Place 8 stands for levels 2 and 0; there the first end has the weights 1, 3/4, 1/2 and
        // 0.
        for (unsigned i = 0; i < made.size(); ++i) {
            made[i].push_back({1, 0});
            ForEachCut({1, 0}, {0, 1}, i / RefinementLevels, i % RefinementLevels,
                       [&](const Weights2& at) { made[i].push_back(at); });
            made[i].push_back({0, 1});
        }
        return made;
    }();
    return patterns[atFirst * RefinementLevels + atLast];
}

const TrianglePattern& GetTrianglePattern(const TrianglePattern::Levels& levels)
{
    static TrianglePatterns patterns;
    return patterns.Get(levels);
}

} // namespace QRTInternal
