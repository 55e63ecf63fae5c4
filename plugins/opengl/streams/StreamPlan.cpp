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

constexpr const char* StepNames[] = {
    "TakeFaces", "RecordPlanes", "RecordOwnPlanes", "CopyFaces",  "ClearDepth",  "TestLines",   "TestLinesAmongEdges",
    "TestMarks", "KeepFaces",    "TestHiddenLines", "FadeCrowds", "FreezeDepth", "TestOverlay", "TestThinHighlights"};
static_assert(std::size(StepNames) == static_cast<std::size_t>(StreamStep::Count));
constexpr const char* TargetNames[] = {"Colour",       "Depth",     "Plane",     "Coverage",
                                       "ColourBefore", "FaceDepth", "FacePlane", "GlassDepth"};
static_assert(std::size(TargetNames) == static_cast<std::size_t>(Target::Count));

/// What is opaque on glass comes before all that blends: it hides from its true place, so that edges lie on it as on faces, then covers
/// faces in the same place as glass does. Glass covers the borders of opaque pixels as it covers these, wherever it comes in the order:
/// so they are drawn later, in the colours that it left of them. From afar most pixels of a tree are half clear, though few of its
/// texels are: in the end they hide lines as they do faces.
std::vector<Pass> MakePassesOfGlass(const ViewFacts& view, bool showsPicturesAlone, TargetSet reads)
{
    using enum Target;
    using Drawn = Pass::Drawn;
    using enum Pass::Pixels;
    if (showsPicturesAlone)
        return {{Drawn::Cutouts, OpaqueTexels, {}, {Colour, Depth}}};
    if (view.mode & HidingFaces) // where lines are all that shows, no pixel among glass hides any
        return {{Drawn::Backs, All, {}, {Colour}}, {Drawn::Fronts, All, reads, {Colour}}};
    const TargetSet plane = view.hasPlanes ? TargetSet{Plane} : TargetSet();
    std::vector<Pass> passes;
    if (view.drawsCutouts)
        passes = {{Drawn::Cutouts, Opaque, {}, plane | TargetSet{Colour, Depth}, true},
                  {Drawn::Cutouts, Opaque, {}, {Colour}}};
    if (view.drawsGlass)
        passes.insert(passes.end(), {{Drawn::Backs, Clear, {}, {Colour}},
                                     {Drawn::Fronts, Clear, reads, {Colour}},
                                     {Drawn::Cutouts, Borders, {ColourBefore}, {Colour}},
                                     {Drawn::Cutouts, MostlyOpaque, {}, plane | TargetSet{Depth}, true}});
    return passes;
}

std::vector<Pass> MakePasses(const ViewFacts& view, const StreamPlan& plan, int stream)
{
    using enum Target;
    using enum Pass::Drawn;
    using Step = StreamStep;
    constexpr Pass::Pixels AllPixels = Pass::Pixels::All;
    const auto hasAny = [&plan](std::initializer_list<StreamStep> steps) {
        return std::ranges::any_of(steps, [&plan](StreamStep step) { return plan.Has(step); });
    };
    const StreamState& state = GetStreamState(stream);
    const bool isLit = hasAny({Step::RecordPlanes, Step::RecordOwnPlanes}) && view.tellsPlanes;
    TargetSet reads, writes = {Colour};
    if (hasAny({Step::TakeFaces, Step::TestLines, Step::TestLinesAmongEdges, Step::TestMarks, Step::TestHiddenLines,
                Step::TestOverlay, Step::TestThinHighlights}))
        reads = {FaceDepth, FacePlane};
    if (state.writesDepth && !plan.Has(Step::FreezeDepth))
        writes = writes | TargetSet{Depth};
    if (isLit)
        writes = writes | TargetSet{Plane};
    if (plan.Has(Step::FadeCrowds))
        writes = writes | TargetSet{Coverage};
    if (view.drawsMarksAlone)
        return {{Marks, AllPixels, {FaceDepth, FacePlane, GlassDepth}, {Colour, Depth, Plane}}};
    if (stream == QRTTransparent)
        return MakePassesOfGlass(view, plan.showsPicturesAlone, reads);
    if (state.keepsOrder) // one sees the inside of lit surfaces through their outside
        return {{Backs, AllPixels, reads, writes}, {Fronts, AllPixels, reads, writes}};
    if (isLit)
        return {{Faces, AllPixels, {}, writes}, {Tubes, AllPixels, {FaceDepth, FacePlane}, writes}};
    std::vector<Pass> passes = {{view.areMarksDrawn ? AllButMarks : All, AllPixels, reads, writes}};
    if (stream == QRTHiddenEdges ||
        plan.Has(Step::FreezeDepth)) // no depths tell lines apart: the last one is a highlighted one
        passes.push_back({HighlightedLines, AllPixels, reads, writes});
    return passes;
}

} // namespace

const StreamState& GetStreamState(int stream)
{
    return *std::ranges::find_if(States, [stream](const StreamState& state) { return stream <= state.last; });
}

static void AddSteps(StreamPlan& plan, const ViewFacts& view, const StreamContent& content, int stream)
{
    const auto add = [&plan](StreamStep step, bool isWanted = true) {
        plan.steps |= std::uint32_t{isWanted} << static_cast<int>(step);
    };
    const bool hasFaces = view.mode & (Shading | HidingFaces), isLines = stream == QRTInDepth,
               isGlass = stream == QRTTransparent, hasContent = !content.isEmpty,
               isInDepth = GetStreamState(stream).testsDepth || view.isAllInDepth;

    const bool coversWideLines = isLines && content.coversWideLines;
    const bool testsLines = (isLines || (isGlass && view.purpose == QRTDrawRender::Picture)) && hasContent &&
                            hasFaces && !content.coversWideLines;
    add(StreamStep::TakeFaces, coversWideLines);
    if (hasContent && view.is3D) {
        if (stream == QRTSolids || stream == QRTSurfaces)
            add(view.isOverOthers ? StreamStep::RecordOwnPlanes : StreamStep::RecordPlanes);
        else if (stream >= QRTInDepth && isInDepth)
            add(StreamStep::CopyFaces);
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
}

StreamPlan MakeStreamPlan(const ViewFacts& view, const StreamContent& content, int stream)
{
    StreamPlan plan;
    const bool hasFaces = view.mode & (Shading | HidingFaces);
    plan.isDrawn = !(view.isCoarse && stream == QRTInDepth && view.mode & Shading); // edges would be too wide
    // Light goes through the rest of glass, and one sees shadows behind it
    plan.showsPicturesAlone = stream == QRTTransparent && (view.purpose == QRTDrawRender::LightDepth ||
                                                           view.purpose == QRTDrawRender::GroundShadow ||
                                                           view.purpose == QRTDrawRender::ShadowBlending);
    plan.areWiresOnFaces = stream == QRTFurtiveInDepth || (stream >= QRTInDepth && hasFaces); // of one under the mouse
    if (!view.drawsMarksAlone) {
        plan.clampsDepth = stream == QRTFurtiveInDepth || stream == QRTFurtive || view.isOverPicture;
        AddSteps(plan, view, content, stream);
    }
    plan.passes = MakePasses(view, plan, stream);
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

std::string GetText(const Pass& pass)
{
    static const char* const drawn[] = {"all",   "backs", "fronts",        "cutouts",          "faces",
                                        "tubes", "marks", "all but marks", "highlighted lines"};
    std::string text = drawn[static_cast<std::size_t>(pass.drawn)];
    text += ':';
    const auto add = [&text](TargetSet targets) {
        for (int i = 0; i < static_cast<int>(Target::Count); ++i)
            if (targets.Has(static_cast<Target>(i)))
                text += std::string(" ") + TargetNames[i];
    };
    add(pass.reads);
    text += " >";
    add(pass.writes);
    return text;
}

} // namespace QRTInternal
