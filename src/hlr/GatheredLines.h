#pragma once

#include "hlr/QRTHLROutputMaker.h"
#include "looks/QRTGraphicAttributeSet.h"
#include "reps3d/DrawnLines.h"

#include <compare>
#include <cstdint>
#include <map>
#include <utility>
#include <vector>

namespace QRTInternal {

/// Takes the lines of an engine for a picture, where nobody asks for the result of one part: those that look alike become a
/// few large primitives, also where each part has a colour of its own. A page of a million parts has millions of lines.
///
/// It may take lines in space on any thread: their reps are made when they are added.
class GatheredLines : public QRTHLRVisuOutputMaker
{
public:
    void AddTo(QRT3DBagRep& lines); ///< what was gathered, and begins anew

    void CreateOutputVectors(int, int count, const float* points, const QRTGraphicAttributeSet& attribute, int kind,
                             TessFlag status) override;
    void CreateOutput2DVectors(int, int count, const float* points, const QRTGraphicAttributeSet& attribute,
                               const QRTMathPlane& plane, int kind, TessFlag status) override;
    void CreateOutputNurbs(int, int order, const float* controlPoints, int controlCount, const float* knots,
                           int knotCount, float start, float end, const float* weights, const float* bezierKnots,
                           int bezierCount, const QRTMathPlane& plane,
                           const QRTGraphicAttributeSet& attribute) override;
    void StartNewResult() override;
    void StopCurrentResult() override;
    void ActivateFilterOnCurrentResult(QRTVisFilter* filter) override;

private:
    struct Kind
    {
        std::uint32_t lookWord, colorWord; // 0 where lines bring their colours
        TessFlag status;
        auto operator<=>(const Kind&) const = default;
    };
    struct Lines
    {
        std::vector<float> points;                // in pairs
        LargeVector<DrawnLines::Beside> beside{}; // of lines with a pattern: where each began
        struct Color
        {
            std::uint32_t rgba;
            std::size_t end; // of the points that have it
        };
        std::vector<Color> colors{};
    };

    struct Call
    {
        int count, kind;
        QRTGraphicAttributeSet look;
        TessFlag status;
        std::optional<QRTMathPointf> startOfDashes{};
    };

    template <class Use>
    static void TakeCalls(std::vector<Call>& calls, std::vector<float>& points, Use use); ///< use(call, points)
    void Gather(const Call& call, const float* points);
    void MakeReps(); ///< for what this result has beside its lines in space
    static void AddTo(QRT3DCustomRep& rep, const Kind& kind, Lines& lines);

    std::vector<Call> _calls; // for lines of the open result, which a filter may still cut
    std::vector<float> _callPoints;
    std::map<Kind, Lines> _lines;
    std::pair<const Kind, Lines>* _latest = nullptr; // of them: those that follow are mostly alike
    std::vector<std::pair<Kind, Lines>> _full;       // large enough for a primitive
    std::vector<Call> _transparentCalls;             // whose order shows
    std::vector<float> _transparentPoints;
    bool _isOpen = false, _hasReps = false, _isFiltered = false;
};

} // namespace QRTInternal
