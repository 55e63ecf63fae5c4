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

TEST(StreamPlan, FacesTellTheirPlanesBeforeTheFirstLineAsksThem)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTSolids), "RecordPlanes ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTSurfaces), "RecordPlanes ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth), "SeparateLines TestLinesAmongEdges KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTHiddenEdges), "CopyFaces TestHiddenLines ");
}

TEST(StreamPlan, LinesAskFacesWhereverTheseHideThem)
{
    EXPECT_EQ(Plan(Shading, QRTInDepth), "SeparateLines TestLines KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(LinesAlone, QRTInDepth), "SeparateLines TestLinesAmongEdges KeepFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges | HiddenEdges, QRTInDepth), Plan(FacesAndEdges, QRTInDepth));
    EXPECT_EQ(Plan(Edges, QRTInDepth), "CopyFaces FadeCrowds ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTTransparent), "TestLinesAmongEdges ");
}

TEST(StreamPlan, MarksAskFacesWhereThereAreNoLines)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {.isEmpty = true}, {.hasMarks = true}), "TestMarks KeepFaces ");
}

TEST(StreamPlan, ACoverHidesByItsDepthsAlone)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {.coversWideLines = true}), "TakeFaces CopyFaces ClearDepth FadeCrowds ");
}

TEST(StreamPlan, HighlightsAskTheFacesThatWereKept)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTHighlightedInDepth), "CopyFaces TestThinHighlights ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTHighlightedInDepth, Wide), "CopyFaces TestOverlay ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTFurtiveInDepth), "CopyFaces TestThinHighlights ");
    EXPECT_EQ(Plan(FacesAndEdges, QRTFurtiveInDepth, {}, {.isBlurred = true}), "CopyFaces TestOverlay ");
}

TEST(StreamPlan, NoEdgesShowInACoarseReflectionOfFaces)
{
    EXPECT_EQ(Plan(FacesAndEdges, QRTInDepth, {}, {.isCoarse = true}), "nothing");
}
