#include "opengl/streams/StreamPlan.h"

#include "looks/ViewModes.h"

#include <gtest/gtest.h>

using namespace QRTInternal;

namespace {

std::string Plan(int mode, int stream, const StreamContent& content = {}, ViewFacts view = {})
{
    view.mode = mode;
    return GetText(MakeStreamPlan(view, content, stream));
}

constexpr int FacesAndEdges = Shading | Edges, LinesAlone = HidingFaces | Edges | Outlines;
const StreamContent Wide{.widestLine = 5};

} // namespace

TEST(StreamPlan, FacesGoBackBehindTheirEdgesBeforeTheFirstOfThem)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTSolids), "RecordOffsets ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTSurfaces), "RecordOffsets ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth), "OffsetFacesForEdges TestLinesAmongEdges KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTHiddenEdges), "OffsetFaces ");
}

TEST(StreamPlan, LinesAskFacesWhereverTheseHideThem)
{
    EXPECT_EQ(Plan(Shading, QRTInDepth), "OffsetFacesForEdges TestLines KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(LinesAlone, QRTInDepth), "OffsetFacesForEdges TestLinesAmongEdges KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(Edges, QRTInDepth), "OffsetFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTTransparent), "TestLinesAmongEdges ");
}

TEST(StreamPlan, WhereHiddenEdgesShowOnlyWideLinesAndMarksAsk)
{
    EXPECT_EQ(Plan(FacesAndEdges | HiddenEdges, QRTInDepth), "OffsetFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges | HiddenEdges, QRTInDepth, Wide), "OffsetFaces TestWideLines KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges | HiddenEdges, QRTInDepth, {}, {.hasMarks = true}),
              "OffsetFaces TestMarks KeepFaces FadeCrowds ");
}

TEST(StreamPlan, ACoverHidesByItsDepthsAlone)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {.coversWideLines = true}),
              "TakeFaces OffsetFaces ClearDepth FadeCrowds ");
}

TEST(StreamPlan, HighlightsAskTheFacesThatWereKept)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTHighlightedInDepth), "OffsetFaces TestThinHighlights ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTHighlightedInDepth, Wide), "OffsetFaces TestOverlay ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTFurtiveInDepth, {}, {.isBlurred = true}), "OffsetFaces TestOverlay ");
}

TEST(StreamPlan, NoEdgesShowInACoarseReflectionOfFaces)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {}, {.isCoarse = true}), "nothing");
}
