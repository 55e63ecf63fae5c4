/*
 * Holds back the line calls of a result and, once it stops, sorts their segments by look, colour
 * and status, so that many calls end up in few primitives. StartNewResult opens a result,
 * CreateOutputVectors collects, StopCurrentResult sorts, and AddTo builds one rep for the bag from
 * all that was gathered since the last time. If a filter is activated, the held calls and the
 * later ones go to the base class instead. Flat vectors and curves go there in any case.
 */
#include "hlr/GatheredLines.h"

#include "primitives3d/PrimitivePieces.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCustomRep.h"

#include <utility>

namespace QRTInternal {

void GatheredLines::StartNewResult()
{
    // Sorts what an earlier result still holds, before new calls mix with it.
    StopCurrentResult();
    _isOpen = true;
}

template <class Use>
void GatheredLines::TakeCalls(std::vector<Call>& calls, std::vector<float>& points, Use use)
{
    // The points of all calls lie end to end, three floats each: after a call with 2 points the
    // next one starts at float 6. `use` must not add to the lists that are being walked; Gather
    // therefore fills others.
    const float* next = points.data();
    for (const Call& call : calls) {
        use(call, next);
        next += 3 * call.count;
    }
    calls.clear();
    points.clear();
}

void GatheredLines::StopCurrentResult()
{
    TakeCalls(_calls, _callPoints, [&](const Call& call, const float* points) { Gather(call, points); });
    LeaveResult(); // the pass knows how far its picture reaches
    _isOpen = _hasReps = _isFiltered = false;
}

void GatheredLines::MakeReps()
{
    // The exchange starts the base class's result at most once for each of ours, however many
    // calls need it.
    if (_isOpen && !std::exchange(_hasReps, true))
        QRTHLRVisuOutputMaker::StartNewResult();
}

void GatheredLines::ActivateFilterOnCurrentResult(QRTVisFilter* filter)
{
    // The base class needs its result before the held calls are replayed into it. They are taken
    // out of the list, so StopCurrentResult will not gather them a second time.
    MakeReps();
    _isFiltered = true;
    TakeCalls(_calls, _callPoints, [&](const Call& call, const float* points) {
        QRTHLRVisuOutputMaker::CreateOutputVectors(0, call.count, points, call.look, call.kind, call.status);
    });
    QRTHLRVisuOutputMaker::ActivateFilterOnCurrentResult(filter);
}

void GatheredLines::CreateOutput2DVectors(int number, int count, const float* points,
                                          const QRTGraphicAttributeSet& attribute, const QRTMathPlane& plane, int kind,
                                          TessFlag status)
{
    MakeReps();
    QRTHLRVisuOutputMaker::CreateOutput2DVectors(number, count, points, attribute, plane, kind, status);
}

void GatheredLines::CreateOutputNurbs(int number, int order, const float* controlPoints, int controlCount,
                                      const float* knots, int knotCount, float start, float end, const float* weights,
                                      const float* bezierKnots, int bezierCount, const QRTMathPlane& plane,
                                      const QRTGraphicAttributeSet& attribute)
{
    MakeReps();
    QRTHLRVisuOutputMaker::CreateOutputNurbs(number, order, controlPoints, controlCount, knots, knotCount, start, end,
                                             weights, bezierKnots, bezierCount, plane, attribute);
}

void GatheredLines::CreateOutputVectors(int number, int count, const float* points,
                                        const QRTGraphicAttributeSet& attribute, int kind, TessFlag status)
{
    if (_isFiltered)
        return QRTHLRVisuOutputMaker::CreateOutputVectors(number, count, points, attribute, kind, status);
    if (!_isOpen || !points || count <= 0)
        return;
    // The start of the dashes holds for one call; the exchange keeps it from reaching the next.
    _calls.push_back({count, kind, attribute, status, std::exchange(_startOfDashes, std::nullopt)});
    _callPoints.insert(_callPoints.end(), points, points + 3 * count);
}

void GatheredLines::Gather(const Call& call, const float* points)
{
    const auto& [count, kind, attribute, status, startOfDashes] = call;
    // Transparent lines are not merged: each call stays whole, with its own look.
    if (attribute.IsTransparent()) {
        _transparentCalls.push_back(call);
        _transparentPoints.insert(_transparentPoints.end(), points, points + 3 * count);
        return;
    }
    constexpr unsigned Solid = 1;
    constexpr std::size_t ManyFloats = 1 << 18;
    // Lines with a direct colour share one entry whatever that colour is, and their colours are
    // noted as runs below. Highlighted and lowlighted ones are kept apart by colour.
    const bool bringsColor = attribute.HasDirectColor() && !attribute.IsHighlighted() && !attribute.IsLowlighted();
    const Kind key{attribute.GetLookWord(), bringsColor ? 0 : attribute.GetColorWord(), status};
    // Calls of the same kind in a row skip the search.
    if (!_latest || _latest->first != key)
        _latest = &*_lines.try_emplace(key).first;
    Lines& lines = _latest->second;
    ForEachSegment(count, kind, [&](int from, int to, int) {
        for (const int end : {from, to}) {
            lines.points.insert(lines.points.end(), points + 3 * end, points + 3 * end + 3);
            if (attribute.GetLineType() != Solid) {
                // Separate segments start their dashes anew. In a connected line both ends refer
                // to one start, the given one or the first point, so the pattern runs on across
                // the corners.
                const float* const start = kind == QRT3DLineGP::Segments ? points + 3 * from
                                           : startOfDashes               ? startOfDashes->Data()
                                                                         : points;
                lines.beside.push_back({{start[0], start[1], start[2]}, {}});
            }
        }
        return false;
    });
    // A new run begins only where the colour changes. Three red segments and then two blue ones
    // give the ends 6 and 10, counted in points.
    if (lines.colors.empty() || lines.colors.back().rgba != attribute.GetColorWord())
        lines.colors.push_back({attribute.GetColorWord(), 0});
    lines.colors.back().end = lines.points.size() / 3;
    // Tested after the whole call, so an entry can exceed the limit by what the last call brought.
    // The emptied entry stays in the map, and `_latest` stays usable.
    if (lines.points.size() > ManyFloats)
        _full.emplace_back(key, std::exchange(lines, {}));
}

void GatheredLines::AddTo(QRT3DCustomRep& rep, const Kind& kind, Lines& lines)
{
    auto& [points, beside, colors] = lines;
    // An entry whose lines have moved to `_full` may have got no new ones; it has no colour to
    // read below either.
    if (points.empty())
        return;
    const bool hasColors = colors.size() > 1;
    if (hasColors) {
        beside.resize(points.size() / 3);
        std::size_t i = 0;
        // `i` runs on from one colour to the next: with the ends 6 and 10, points 0 to 5 get the
        // first and 6 to 9 the second.
        for (const auto& [rgba, end] : colors)
            for (; i < end; ++i)
                beside[i].SetColor(rgba);
    }
    auto* const primitive =
        beside.empty() ? new QRT3DLineGP(points.data(), static_cast<int>(points.size() / 3), 1, QRT3DLineGP::Segments)
                       : new DrawnLines(points, std::move(beside), false, hasColors);
    primitive->SetTessStatus(kind.status);
    rep.AddGP(primitive, {kind.lookWord, colors.front().rgba});
}

void GatheredLines::AddTo(QRT3DBagRep& bag)
{
    // Brings in the calls of a result that is still open.
    StopCurrentResult();
    QRT3DCustomRep* const rep = QRT3DCustomRep::CreateRep();
    for (auto& [kind, lines] : std::exchange(_full, {}))
        AddTo(*rep, kind, lines);
    for (auto& [kind, lines] : std::exchange(_lines, {}))
        AddTo(*rep, kind, lines);
    // It pointed into the map that has just been emptied.
    _latest = nullptr;
    TakeCalls(_transparentCalls, _transparentPoints, [&](const Call& call, const float* points) {
        auto* const line = new QRT3DLineGP(points, call.count, 1, call.kind);
        line->SetTessStatus(call.status);
        rep->AddGP(line, call.look);
    });
    // Without any primitive the bag gets nothing, and the rep is given up here.
    if (rep->GetGPSize() > 0)
        AddLines(*rep, bag);
    else
        rep->Destroy();
}

} // namespace QRTInternal
