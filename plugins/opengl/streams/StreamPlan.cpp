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

constexpr const char* StepNames[] = {"TakeFaces",     "RecordPlanes", "RecordOwnPlanes",   "CopyFaces",
                                     "SeparateLines", "ClearDepth",   "TestLines",         "TestLinesAmongEdges",
                                     "TestMarks",     "KeepFaces",    "TestHiddenLines",   "FadeCrowds",
                                     "FreezeDepth",   "TestOverlay",  "TestThinHighlights"};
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

    plan.clampsDepth = stream == QRTFurtiveInDepth || stream == QRTFurtive || view.isOverPicture;

    const bool coversWideLines = isLines && content.coversWideLines;
    const bool testsLines = (isLines || (isGlass && view.purpose == QRTDrawRender::Picture)) && hasContent &&
                            hasFaces && !content.coversWideLines;
    add(StreamStep::TakeFaces, coversWideLines);
    if (hasContent && view.is3D) {
        if (stream == QRTSolids || stream == QRTSurfaces)
            add(view.isOverOthers ? StreamStep::RecordOwnPlanes : StreamStep::RecordPlanes);
        else if (stream >= QRTInDepth && isInDepth)
            add(testsLines ? StreamStep::SeparateLines : StreamStep::CopyFaces);
    }
    if (coversWideLines) {
        add(StreamStep::ClearDepth);
    } else {
        if (testsLines)
            add(view.mode & Edges ? StreamStep::TestLinesAmongEdges : StreamStep::TestLines);
        else
            add(StreamStep::TestMarks, isLines && hasFaces && view.hasMarks);
        add(StreamStep::KeepFaces, isLines && hasFaces && (testsLines || view.hasMarks));
    }
    add(StreamStep::TestHiddenLines, stream == QRTHiddenEdges);
    add(StreamStep::FadeCrowds, isLines && hasContent);
    add(StreamStep::FreezeDepth, content.leavesDepth);
    if (stream == QRTHighlightedInDepth || stream == QRTFurtiveInDepth)
        add(content.widestLine > Look::Wide || view.isBlurred ? StreamStep::TestOverlay
                                                              : StreamStep::TestThinHighlights);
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
