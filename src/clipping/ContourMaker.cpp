/*
 * Turns directed lines, given in any order, into closed contours and loose polylines. Make links
 * ends that lie in one point, walks along the links to get chains, and gives out the closed ones
 * at once; open ones are joined over gaps, the nearest ends first. Lines and chains count their
 * ends alike: twice the number, plus 1 for the far end, so that end ^ 1 leads across and end / 2
 * tells whose it is. The steps hand on their results in members, so their order in Make is fixed.
 */
#include "clipping/ContourMaker.h"

#include "geometry/BoxRound.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <utility>

namespace QRTInternal {

namespace {

/// Where a line may go on from a point, so that it passes by all others on its way within a hair.
class Sleeve
{
public:
    Sleeve(const QRTMathVectorf& normal, float hair) : _normal(normal), _hair(hair) {}

    void Begin(const QRTMathPointf& point)
    {
        _from = point;
        _farthest = 0;
        _left = std::numeric_limits<float>::infinity();
        _right = -_left;
    }
    // Each point passed narrows the wedge of directions in which a straight line from the start
    // still passes it within the hair. False means that the line must bend at the point before.
    bool GoesOnTo(const QRTMathPointf& point)
    {
        const QRTMathVectorf way = point - _from;
        // Points within a hair of the start give no sure direction. They are passed by until one
        // lies farther off, and that one sets the axes.
        if (_farthest == 0) {
            const float length = way.Length();
            if (length <= _hair)
                return true;
            _along = way / length;
            _aside = _normal ^ _along;
        }
        // A point that leads no farther is refused too, else a way that turns back would lose its
        // tip.
        const float along = way * _along, aside = way * _aside;
        if (along <= _farthest || aside < _right * along || aside > _left * along)
            return false;
        // With a hair of 0.1 and a first point 10 ahead the bounds are 0.01 to either side, so a
        // point 20 ahead may lie up to 0.2 aside.
        _farthest = along;
        _left = std::min(_left, (aside + _hair) / along);
        _right = std::max(_right, (aside - _hair) / along);
        return true;
    }

private:
    const QRTMathVectorf _normal;
    const float _hair;
    QRTMathPointf _from;
    QRTMathVectorf _along, _aside;
    float _farthest = 0, _left = 0, _right = 0;
};

/// What lies farthest from any point is a corner.
void BeginAtCorner(std::span<QRTMathPointf> contour)
{
    const QRTMathPointf from = contour.front();
    // The start of a contour is kept untested, so one in the middle of an edge would remain as a
    // needless point.
    std::ranges::rotate(contour, std::ranges::max_element(contour, {}, [&](const QRTMathPointf& point) {
                            return (point - from).SquaredLength();
                        }));
}

} // namespace

void Polylines::Clear()
{
    points.clear();
    ends.clear();
}

void Polylines::DropStraightOn(const QRTMathVectorf& normal, float hair, bool areClosed)
{
    Sleeve sleeve(normal, hair);
    // Points are thinned in place: kept never runs ahead of the point that is read.
    std::size_t first = 0, kept = 0;
    std::vector<std::uint32_t> endsOfKept;
    for (const std::uint32_t end : ends) {
        const std::span line = std::span(points).subspan(first, end - first);
        first = end;
        if (areClosed)
            BeginAtCorner(line);
        const std::size_t begin = kept;
        const QRTMathPointf start = line.front(); // may be written over
        points[kept++] = start;
        sleeve.Begin(start);
        // A closed line is followed one step further, back to its start, so that its last point
        // goes too if it lies on the closing edge.
        for (std::size_t i = 1; i < line.size() + areClosed; ++i) {
            if (sleeve.GoesOnTo(i < line.size() ? line[i] : start))
                continue;
            // The last point let through becomes a corner, and a new sleeve begins there. It lets
            // its first point through in any case, so that answer needs no look.
            points[kept++] = line[i - 1];
            sleeve.Begin(line[i - 1]);
            sleeve.GoesOnTo(i < line.size() ? line[i] : start);
        }
        if (!areClosed)
            points[kept++] = line.back();
        // Taking kept back lets the next line write over one that has too few corners left.
        if (kept < begin + (areClosed ? 3 : 2))
            kept = begin;
        else
            endsOfKept.push_back(static_cast<std::uint32_t>(kept));
    }
    points.resize(kept);
    ends = std::move(endsOfKept);
}

void Contours::Clear()
{
    closed.Clear();
    loose.Clear();
}

void Contours::DropStraightOn(const QRTMathVectorf& normal, float hair)
{
    closed.DropStraightOn(normal, hair, true);
    loose.DropStraightOn(normal, hair, false);
}

void ContourMaker::Add(const QRTMathPointf& from, const QRTMathPointf& to)
{
    // A line without length begins and ends in one point, and could be linked to itself.
    if (from == to)
        return;
    _ends.push_back(from);
    _ends.push_back(to);
}

int ContourMaker::Make(Contours& contours, float widestGap)
{
    contours.Clear();
    _size = 0;
    if (_ends.empty())
        return 0;
    Measure();
    Link();
    MakeChains();
    for (const Chain& chain : _chains)
        if (!chain.isOpen) {
            std::vector<QRTMathPointf>& points = contours.closed.points;
            const std::size_t first = points.size();
            points.insert(points.end(), _points.begin() + chain.first, _points.begin() + chain.last);
            AddContour(contours.closed, first, chain.length < 0);
        }
    // This renumbers the chains, so their ends may be numbered only from here on. Their places in
    // _points stay valid.
    std::erase_if(_chains, [](const Chain& chain) { return !chain.isOpen; });
    if (_chains.empty())
        return 0;
    const int gaps = Join(widestGap);
    AddJoined(contours);
    return gaps;
}

void ContourMaker::Measure()
{
    BoxRound<QRTMathPointf> box;
    for (const QRTMathPointf& end : _ends)
        box.Add(end);
    const QRTMathVectorf reach = box.GetSize();
    _size = reach.Length();
    // Reaches of 3, 4 and 0 give a size of 5 and axis 1. Join sorts the loose ends along this
    // axis.
    _axis = reach.x >= std::max(reach.y, reach.z) ? 0 : reach.y >= reach.z ? 1 : 2;
}

/// First those that go on in the same way. Where triangles turn both ways, two lines may begin in one place.
void ContourMaker::Link()
{
    const auto count = static_cast<std::uint32_t>(_ends.size());
    _links.resize(count);
    _numbers.Restart(count);
    _table.assign(2 * std::size_t{count},
                  None); // where lines begin in each point, and where others end there; links lead on
    // Going backwards puts the lowest end at the head of each list. Until the pairs are made,
    // _links holds the next end in the list; then the partner takes its place.
    for (std::uint32_t end = count; end-- > 0;)
        _links[end] = std::exchange(_table[2 * _numbers.Find(_ends[end]) + end % 2], end);
    const auto take = [this](std::uint32_t& first) { return std::exchange(first, _links[first]); };
    for (std::size_t i = 0; i < 2 * _numbers.GetAll().size(); i += 2)
        for (std::uint32_t &begin = _table[i], &end = _table[i + 1]; begin != None || end != None;) {
            // A begin takes an end while there are both, and what is left pairs up among itself.
            // Three begins and one end give two pairs; an odd number leaves one end loose.
            const std::uint32_t one = take(begin != None ? begin : end);
            std::uint32_t& others = end != None ? end : begin;
            const std::uint32_t other = others != None ? take(others) : None;
            _links[one] = other;
            if (other != None)
                _links[other] = one;
        }
}

void ContourMaker::MakeChains()
{
    _points.clear();
    _chains.clear();
    const auto count = static_cast<std::uint32_t>(_ends.size());
    std::vector<std::uint32_t>& done = _table; // needed no more
    done.assign(count / 2, 0);
    // Open chains go first, from their loose ends, else one could be entered in its middle and be
    // torn in two. What is not done after that lies in loops.
    for (const bool areOpen : {true, false})
        for (std::uint32_t end = 0; end < count; ++end)
            if (!done[end / 2] && (!areOpen || _links[end] == None))
                Walk(end);
}

/// From this end of a line on.
void ContourMaker::Walk(std::uint32_t end)
{
    const auto first = static_cast<std::uint32_t>(_points.size());
    const bool isOpen = _links[end] == None;
    // Each line adds only the point it leads to. An open chain needs its first point besides,
    // while in a closed one the last line adds it.
    if (isOpen)
        _points.push_back(_ends[end]);
    float length = 0, onwards = 0;
    for (; end != None && !_table[end / 2]; end = _links[end ^ 1]) {
        const float way = (_ends[end] - _ends[end ^ 1]).Length();
        length += way;
        // A line entered at its odd end is walked against its direction. Lengths of 3 onwards and
        // 1 against it make 4 in all, and 2 onwards.
        onwards += end % 2 ? -way : way;
        _table[end / 2] = 1;
        _points.push_back(_ends[end ^ 1]);
    }
    // So the even end of an open chain is where its lines mostly come from, which Join needs to
    // pair unlike ends. Closed chains keep the sign for AddContour.
    if (isOpen && onwards < 0)
        std::reverse(_points.begin() + first, _points.end());
    _chains.push_back({first, static_cast<std::uint32_t>(_points.size()), isOpen ? length : onwards, isOpen});
}

const QRTMathPointf& ContourMaker::GetEnd(std::uint32_t end) const
{
    const Chain& chain = _chains[end / 2];
    return _points[end % 2 ? chain.last - 1 : chain.first];
}

/// All that are so near, the nearest first.
void ContourMaker::FindJoints(float reach, bool isAnyWay, std::vector<std::uint32_t>& loose)
{
    // Erasing keeps the order along _axis, on which the early break depends.
    std::erase_if(loose, [&](std::uint32_t end) { return _partners[end] != None; });
    _joints.clear();
    for (std::size_t i = 0; i < loose.size(); ++i)
        for (std::size_t k = i + 1; k < loose.size(); ++k) {
            const std::uint32_t a = loose[i], b = loose[k];
            if (GetEnd(b)[_axis] - GetEnd(a)[_axis] > reach)
                break;
            const float distance = (GetEnd(a) - GetEnd(b)).Length();
            // Both ends of one chain may pair as well, which closes it. Putting the lower end
            // first settles the order of joints that are equally wide.
            if (distance <= reach && (isAnyWay || a % 2 != b % 2))
                _joints.push_back({distance, {std::min(a, b), std::max(a, b)}});
        }
    std::sort(_joints.begin(), _joints.end());
}

int ContourMaker::Join(float widestGap)
{
    constexpr std::size_t Many = 512; // a body with so many gaps is no solid
    const auto count = static_cast<std::uint32_t>(_chains.size());
    std::vector<std::uint32_t> loose(2 * count), groups(count);
    std::iota(loose.begin(), loose.end(), 0);
    std::iota(groups.begin(), groups.end(), 0);
    std::ranges::sort(loose, {}, [this](std::uint32_t end) { return GetEnd(end)[_axis]; });
    _partners.assign(2 * std::size_t{count}, None);
    std::vector<float> lengths;
    for (const Chain& chain : _chains)
        lengths.push_back(chain.length);
    const auto find = [&](std::uint32_t chain) {
        // Leads to the chain that stands for the whole group, and shortens the way for later
        // calls. Only the length kept there is up to date.
        while (groups[chain] != chain)
            chain = groups[chain] = groups[groups[chain]];
        return chain;
    };
    int gaps = 0;
    const auto join = [&](float reach, bool isAnyWay) {
        FindJoints(reach, isAnyWay, loose);
        for (const auto& [distance, ends] : _joints) {
            const auto [a, b] = ends;
            if (_partners[a] != None || _partners[b] != None)
                continue;
            const std::uint32_t first = find(a / 2), second = find(b / 2);
            // A gap is measured against all that hangs together by now: for lengths of 10 and 30 a
            // widestGap of 0.05 allows 2. Within one group its length counts once.
            const float length = first == second ? lengths[first] : lengths[first] + lengths[second];
            const bool isCrack = distance <= Crack * _size;
            if (!isCrack && distance > widestGap * length)
                continue;
            _partners[a] = b;
            _partners[b] = a;
            groups[first] = second;
            lengths[second] = length;
            gaps += !isCrack;
        }
    };
    // Cracks come first, where directions agree and then whichever way, so that wider gaps are
    // sought only among the ends that remain.
    join(Crack * _size, false);
    join(Crack * _size, true);
    // With such a reach nearly every pair is a candidate, so the work grows with the square of the
    // loose ends.
    if (static_cast<std::size_t>(std::ranges::count(_partners, None)) <= Many)
        join(_size, false);
    // Each end that stays loose counts by itself: a single chain left open adds 2.
    return gaps + static_cast<int>(std::ranges::count(_partners, None));
}

/// What has a loose end goes first.
void ContourMaker::AddJoined(Contours& contours)
{
    std::vector<bool> areDone(_chains.size());
    for (const bool areLoose : {true, false})
        for (std::uint32_t start = 0; start < _partners.size(); ++start) {
            if (areDone[start / 2] || (areLoose && _partners[start] != None))
                continue;
            Polylines& lines = areLoose ? contours.loose : contours.closed;
            const std::size_t first = lines.points.size();
            float onwards = 0;
            // Crosses a chain to its other end, then the gap to the partner. No point is put in
            // between: the neighbours in the list make the straight line over the gap.
            for (std::uint32_t end = start; end != None && !areDone[end / 2]; end = _partners[end ^ 1]) {
                areDone[end / 2] = true;
                const Chain& chain = _chains[end / 2];
                onwards += end % 2 ? -chain.length : chain.length;
                const std::size_t before = lines.points.size();
                lines.points.insert(lines.points.end(), _points.begin() + chain.first, _points.begin() + chain.last);
                if (end % 2)
                    std::reverse(lines.points.begin() + static_cast<std::ptrdiff_t>(before), lines.points.end());
            }
            if (areLoose)
                lines.ends.push_back(static_cast<std::uint32_t>(lines.points.size()));
            else
                AddContour(lines, first, onwards < 0);
        }
}

/// From that point on, unless nothing lies in it.
void ContourMaker::AddContour(Polylines& contours, std::size_t first, bool isTurned)
{
    std::vector<QRTMathPointf>& points = contours.points;
    const auto begin = points.begin() + static_cast<std::ptrdiff_t>(first);
    points.erase(std::unique(begin, points.end()), points.end());
    while (points.size() > first + 1 && points.back() == points[first])
        points.pop_back();
    // Two lines that lead there and back leave two points, which is no contour. Its points are
    // taken out again, so that points and ends stay in step.
    if (points.size() < first + 3) {
        points.resize(first);
        return;
    }
    if (isTurned)
        std::reverse(points.begin() + static_cast<std::ptrdiff_t>(first), points.end());
    contours.ends.push_back(static_cast<std::uint32_t>(points.size()));
}

} // namespace QRTInternal
