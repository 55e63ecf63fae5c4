/*
 * Checks, as text, which steps a view takes for each stream and which buffers its passes read and
 * write. Plan builds a plan from a mode, a stream, the content and some facts about the view, and
 * GetText turns it into words, so that most tests only compare short strings. Two tests go down to
 * the single passes: one spells out their reads before the > and their writes after it, the other
 * goes through many views and asks that the two never meet. No viewer or window is made for this.
 */
#include "opengl/streams/StreamPlan.h"

#include "looks/ViewModes.h"

#include <gtest/gtest.h>

using namespace QRTInternal;

namespace {

std::string Plan(int mode, int stream, const StreamContent& content = {}, ViewFacts view = {})
{
    // Replaces any mode in the facts given, so a test names the mode as first argument and only
    // the other facts in braces.
    view.mode = mode;
    return GetText(MakeStreamPlan(view, content, stream));
}

constexpr int FacesAndEdges = Shading | Edges, LinesAlone = HidingFaces | Edges | Outlines;
const StreamContent Wide{.widestLine = 5};

} // namespace

TEST(StreamPlan, FacesTellTheirPlanesBeforeTheFirstLineAsksThem)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTSolids), "RecordPlanes ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTSurfaces), "RecordPlanes ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth), "CopyFaces TestLinesAmongEdges KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTHiddenEdges), "CopyFaces TestHiddenLines ");
}

TEST(StreamPlan, LinesAskFacesWhereverTheseHideThem)
{
    EXPECT_EQ(Plan(Shading, QRTInDepth), "CopyFaces TestLines KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(LinesAlone, QRTInDepth), "CopyFaces TestLinesAmongEdges KeepFaces FadeCrowds ");
    // HiddenEdges must change nothing in this stream, so the two plans are compared with each
    // other and not with a fixed text.
    EXPECT_EQ(Plan(FacesAndEdges | HiddenEdges, QRTInDepth), Plan(FacesAndEdges, QRTInDepth));
    // With neither Shading nor HidingFaces in the mode, no step tests the lines and no faces are
    // kept.
    EXPECT_EQ(Plan(Edges, QRTInDepth), "CopyFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTTransparent), "TestLinesAmongEdges ");
}

TEST(StreamPlan, MarksAskFacesWhereThereAreNoLines)
{
    // Empty content drops the copy, the line test and the fading; the marks alone are reason
    // enough to keep the faces.
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {.isEmpty = true}, {.hasMarks = true}), "TestMarks KeepFaces ");
}

TEST(StreamPlan, ACoverHidesByItsDepthsAlone)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {.coversWideLines = true}), "TakeFaces CopyFaces ClearDepth FadeCrowds ");
}

TEST(StreamPlan, HighlightsAskTheFacesThatWereKept)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTHighlightedInDepth), "CopyFaces TestThinHighlights ");
    // A widest line of 5 is enough to turn the thin test into the overlay test, as blurring does
    // for the furtive stream below.
    EXPECT_EQ(Plan(FacesAndEdges, QRTHighlightedInDepth, Wide), "CopyFaces TestOverlay ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTFurtiveInDepth), "CopyFaces TestThinHighlights ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTFurtiveInDepth, {}, {.isBlurred = true}), "CopyFaces TestOverlay ");
}

TEST(StreamPlan, EachPassDrawsWhatTheOnesBeforeItNeed)
{
    const auto getText = [](int stream, const ViewFacts& view = {}) {
        std::string text;
        // The mode is set in a copy, because the facts come as a constant reference.
        ViewFacts shown = view;
        shown.mode = FacesAndEdges;
        for (const Pass& pass : MakeStreamPlan(shown, {}, stream).passes)
            text += GetText(pass) + '\n';
        return text;
    };
    EXPECT_EQ(getText(QRTSolids), "faces: > Colour Depth Plane\n"
                                  "tubes: FaceDepth FacePlane > Colour Depth Plane\n");
    EXPECT_EQ(getText(QRTTransparent), "cutouts: > Colour Depth Plane\n"
                                       "cutouts: > Colour\n"
                                       "backs: > Colour\n"
                                       "fronts: FaceDepth FacePlane > Colour\n"
                                       "cutouts: ColourBefore > Colour\n"
                                       "cutouts: > Depth Plane\n");
    EXPECT_EQ(getText(QRTInDepth), "all: FaceDepth FacePlane > Colour Depth Coverage\n");
    EXPECT_EQ(getText(QRTInDepth, {.drawsMarksAlone = true}),
              "marks: FaceDepth FacePlane GlassDepth > Colour Depth Plane\n");
    EXPECT_EQ(getText(QRTHiddenEdges), "all: FaceDepth FacePlane > Colour\n"
                                       "highlighted lines: FaceDepth FacePlane > Colour\n");
}

TEST(StreamPlan, NoPassReadsWhatItWrites)
{
    for (const int mode : {0, FacesAndEdges, LinesAlone, FacesAndEdges | HiddenEdges})
        for (int stream = 0; stream <= QRTFlat; ++stream)
            for (const bool isPicture : {true, false})
                for (const bool isAmongMarks : {true, false}) {
                    // Marks and wide lines are present in each combination, so the plans checked
                    // here include what these two ask for.
                    const ViewFacts view{.purpose = isPicture ? QRTDrawRender::Picture : QRTDrawRender::LightDepth,
                                         .mode = mode,
                                         .hasMarks = true,
                                         .drawsMarksAlone = isAmongMarks};
                    for (const Pass& pass : MakeStreamPlan(view, Wide, stream).passes)
                        EXPECT_FALSE(pass.reads.Meets(pass.writes)) << stream << ' ' << mode << ' ' << GetText(pass);
                }
}

TEST(StreamPlan, NoEdgesShowInACoarseReflectionOfFaces)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {}, {.isCoarse = true}), "nothing");
}
