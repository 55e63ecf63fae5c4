#include "Dashes.h"

#include <cmath>
#include <tuple>

namespace HiddenLines {
namespace {

/// Numbers of ends are twice that of the line, and 1 more for its last point.
class Meetings
{
public:
    Meetings(std::span<const MeetingLine> lines, const std::vector<Run>& runs, double near);

    bool IsFree(std::uint32_t end) const { return _partners[end] == None; }
    std::vector<std::uint32_t> Follow(std::uint32_t end) const; ///< where the dashes enter each line

private:
    const QRTMathVector2D& GetPlace(std::uint32_t end) const { return _lines[end / 2].ends[end % 2]; }
    int GetBend(std::uint32_t end, std::uint32_t other) const;
    bool MayMeet(std::uint32_t end, std::uint32_t other) const
    {
        constexpr int Sharp = -35; // of a bend
        return GetBend(end, other) < Sharp || !(_lines[end / 2].isLong || _lines[other / 2].isLong);
    }

    const std::span<const MeetingLine> _lines;
    const std::vector<Run>& _runs;
    std::vector<std::uint32_t> _partners; // of ends; None: it has none
};

/// They meet on the picture: of two edges that lie on each other there only one was kept. Where more than two meet those go on
/// that bend the least.
Meetings::Meetings(std::span<const MeetingLine> lines, const std::vector<Run>& runs, double near)
    : _lines(lines), _runs(runs), _partners(2 * lines.size(), None)
{
    const QRTMathVector2D aslant(0.851, 0.525); // hardly ever many ends lie beside each other then, not even in a grid
    std::vector<std::pair<double, std::uint32_t>> ends;
    ends.reserve(_partners.size());
    for (std::uint32_t end = 0; end < _partners.size(); ++end)
        ends.emplace_back(GetPlace(end) * aslant, end);
    std::ranges::sort(ends);
    std::vector<std::tuple<int, std::uint32_t, std::uint32_t>> pairs;
    for (std::size_t i = 0; i < ends.size(); ++i)
        for (std::size_t k = i + 1; k < ends.size() && ends[k].first - ends[i].first < near; ++k)
            if (const auto [a, b] = std::minmax(ends[i].second, ends[k].second);
                a / 2 != b / 2 && (GetPlace(a) - GetPlace(b)).SquaredLength() < near * near && MayMeet(a, b))
                pairs.emplace_back(GetBend(a, b), a, b);
    std::ranges::sort(pairs);
    for (const auto& [bend, a, b] : pairs)
        if (IsFree(a) && IsFree(b)) {
            _partners[a] = b;
            _partners[b] = a;
        }
}

/// In space, where it stays the same while the view turns, and in steps: edges of a cube bend alike. -50: not at all.
int Meetings::GetBend(std::uint32_t end, std::uint32_t other) const
{
    constexpr float Steps = 50;
    const auto getWay = [&](std::uint32_t number) {
        const std::vector<QRTMathPointf>& points = _runs[_lines[number / 2].run].points;
        QRTMathVectorf way = number % 2 ? points.end()[-2] - points.back() : points[1] - points[0];
        way.Normalize();
        return way;
    };
    return static_cast<int>(std::lround(Steps * (getWay(end) * getWay(other))));
}

std::vector<std::uint32_t> Meetings::Follow(std::uint32_t end) const
{
    std::vector<std::uint32_t> entered;
    for (std::uint32_t next = end; next != None && (entered.empty() || next != end); next = _partners[next ^ 1])
        entered.push_back(next);
    return entered;
}

} // namespace

/// Round a contour they begin with the same line, from wherever one looks. All run the same way round: those beside them go along.
std::vector<DashesBefore> JoinMeetingLines(std::span<const MeetingLine> lines, const std::vector<Run>& runs,
                                           double near)
{
    const Meetings meetings(lines, runs, near);
    std::vector<DashesBefore> found;
    std::vector<bool> isUsed(lines.size());
    const auto use = [&](const std::vector<std::uint32_t>& entered) {
        double before = 0;
        for (const std::uint32_t end : entered) {
            isUsed[end / 2] = true;
            if (entered.size() > 1)
                found.push_back({end / 2, end % 2 != 0, before});
            before += lines[end / 2].length;
        }
    };
    const auto getSize = [&](const std::vector<std::uint32_t>& entered) {
        const QRTMathVector2D& first = lines[entered[0] / 2].ends[entered[0] % 2];
        double size = 0;
        for (const std::uint32_t end : entered)
            size += (lines[end / 2].ends[end % 2] - first) ^ (lines[end / 2].ends[1 - end % 2] - first);
        return size;
    };
    const auto follow = [&](std::uint32_t end) {
        const std::vector<std::uint32_t> entered = meetings.Follow(end);
        const std::uint32_t otherEnd = (meetings.IsFree(end) ? entered.back() : end) ^ 1;
        use(getSize(entered) < 0 ? meetings.Follow(otherEnd) : entered);
    };
    for (std::uint32_t end = 0; end < 2 * lines.size(); ++end)
        if (!isUsed[end / 2] && meetings.IsFree(end))
            follow(end);
    for (std::uint32_t i = 0; i < lines.size(); ++i)
        if (!isUsed[i])
            follow(2 * i); // closed
    return found;
}

} // namespace HiddenLines
