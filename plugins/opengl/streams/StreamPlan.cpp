#include "opengl/streams/StreamPlan.h"

#include "looks/ViewModes.h"
#include "opengl/meshes/Shape.h"

#include <algorithm>
#include <iterator>

namespace QRTInternal {

namespace {

constexpr StreamState States[] = {
    // last, lit, blends, keeps its order, tests depth, writes depth
    {QRTOccluderSurfaces, false, false, false, true, true},
    {QRTLights, false, false, true, true, true},
    {QRTSolids, true, false, false, true, true},
    {QRTSurfaces, true, false, false, true, true},
    {QRTTransparent, true, true, true, true, false, GL_LEQUAL, true},
    {QRTInDepth, false, false, false, true, true},
    {QRTHiddenEdges, false, false, false, true, false, GL_GREATER}, // where something lies in front of them
    {QRTLastPriority, false, true, true, false, false},             // over the scene
    {QRTHighlightedInDepth, true, false, false, true, true, GL_LEQUAL, true},
    {QRTHighlighted, false, true, true, false, false}, // over everything
    {QRTFurtiveInDepth, false, false, true, true, true, GL_LEQUAL, true},
    {QRTFurtive, false, true, true, false, false},
    {QRTFlat, false, true, true, false, false},
};

constexpr const char* StepNames[] = {"TakeFaces",           "RecordOffsets", "RecordOwnOffsets",  "OffsetFaces",
                                     "OffsetFacesForEdges", "ClearDepth",    "TestLines",         "TestLinesAmongEdges",
                                     "TestWideLines",       "TestMarks",     "KeepFaces",         "FadeCrowds",
                                     "FreezeDepth",         "TestOverlay",   "TestThinHighlights"};
static_assert(std::size(StepNames) == static_cast<std::size_t>(StreamStep::Count));

} // namespace

const StreamState& GetStreamState(int stream)
{
    return *std::ranges::find_if(States, [stream](const StreamState& state) { return stream <= state.last; });
}

StreamPlan MakeStreamPlan(const ViewFacts& view, const StreamContent& content, int stream)
{
    StreamPlan plan;
    const auto add = [&plan](StreamStep step, bool isWanted = true) {
        plan.steps |= std::uint32_t{isWanted} << static_cast<int>(step);
    };
    const bool hasFaces = view.mode & (Shading | HidingFaces), isLines = stream == QRTInDepth,
               isGlass = stream == QRTTransparent, hasContent = !content.isEmpty,
               isInDepth = GetStreamState(stream).testsDepth || view.isAllInDepth;

    plan.isDrawn = !(view.isCoarse && isLines && view.mode & Shading); // edges would be too wide
    // Light goes through the rest of glass, and one sees shadows behind it
    plan.showsPicturesAlone =
        isGlass && (view.purpose == QRTDrawRender::LightDepth || view.purpose == QRTDrawRender::GroundShadow ||
                    view.purpose == QRTDrawRender::ShadowBlending);
    plan.areWiresOnFaces = stream == QRTFurtiveInDepth || (stream >= QRTInDepth && hasFaces); // of one under the mouse
    if (view.drawsMarksAlone)
        return plan;

    constexpr float Outline = 2.2f; // steps aside by half a pixel, onto round faces that touch its own
    const bool hasOutlines = view.isMain && view.mode & (HidingFaces | Outlines);
    plan.edgeWidth = hasOutlines ? std::max(content.widestThinLine, Outline) : content.widestThinLine;
    plan.clampsDepth = stream == QRTFurtiveInDepth || stream == QRTFurtive || view.isOverPicture;

    const bool coversWideLines = isLines && content.coversWideLines;
    const bool testsLines = (isLines || (isGlass && view.purpose == QRTDrawRender::Picture)) && hasContent &&
                            hasFaces && !content.coversWideLines && !(view.mode & HiddenEdges);
    const bool testsWideLines = isLines && hasContent && hasFaces && content.widestLine > Look::Wide;
    const bool testsMarks = isLines && hasFaces && view.hasMarks;
    add(StreamStep::TakeFaces, coversWideLines);
    if (hasContent && view.is3D) {
        if (stream == QRTSolids || stream == QRTSurfaces)
            add(view.isOverOthers ? StreamStep::RecordOwnOffsets : StreamStep::RecordOffsets);
        else if (stream >= QRTInDepth && isInDepth)
            add(testsLines ? StreamStep::OffsetFacesForEdges : StreamStep::OffsetFaces);
    }
    if (coversWideLines) {
        add(StreamStep::ClearDepth);
    } else {
        if (testsLines)
            add(view.mode & Edges ? StreamStep::TestLinesAmongEdges : StreamStep::TestLines);
        else if (testsWideLines) // dashes show where others are hidden
            add(StreamStep::TestWideLines);
        else
            add(StreamStep::TestMarks, testsMarks);
        add(StreamStep::KeepFaces, testsWideLines || testsMarks || (isLines && testsLines));
    }
    add(StreamStep::FadeCrowds, isLines && hasContent);
    add(StreamStep::FreezeDepth, content.leavesDepth);
    const bool isHighlight = stream == QRTHighlightedInDepth;
    if ((isHighlight || stream == QRTFurtiveInDepth) && (content.widestLine > Look::Wide || view.isBlurred))
        add(StreamStep::TestOverlay);
    else
        add(StreamStep::TestThinHighlights, isHighlight);
    return plan;
}

std::string GetText(const StreamPlan& plan)
{
    if (!plan.isDrawn)
        return "nothing";
    std::string text;
    for (int i = 0; i < static_cast<int>(StreamStep::Count); ++i)
        if (plan.Has(static_cast<StreamStep>(i)))
            text += std::string(StepNames[i]) + ' ';
    return text;
}

} // namespace QRTInternal
