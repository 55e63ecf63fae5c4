#pragma once

#include "opengl/batches/Pass.h"
#include "opengl/gl/GL.h"
#include "renders/QRTDrawRender.h"

#include <cstdint>
#include <string>
#include <vector>

namespace QRTInternal {

/// How the shapes of a stream meet the depths and colours that are there.
struct StreamState
{
    int last; ///< of the streams that are drawn so
    bool isLit, blends, keepsOrder, testsDepth, writesDepth;
    GLenum depthTest = GL_LEQUAL;
    bool coversSame = false; ///< what was drawn in the same place, perhaps from numbers of other matrices
};
const StreamState& GetStreamState(int stream);

/// What comes before the shapes of a stream, in this order. Lines ask the planes of faces once all of these are there: see LineDepths.
enum class StreamStep {
    TakeFaces,       ///< wide lines and marks stand on faces as these lie now
    RecordPlanes,    ///< surfaces tell in which plane each pixel lies …
    RecordOwnPlanes, ///< … and no shadow falls on those of other views
    CopyFaces,       ///< what comes asks their depths as they are now
    ClearDepth,
    TestLines,           ///< lines ask in each pixel whether faces hide them …
    TestLinesAmongEdges, ///< … and outlines fill what edges lack
    TestMarks,           ///< … or marks do
    KeepFaces,           ///< for highlights, and all that comes over the finished picture
    TestHiddenLines,     ///< of these only what faces hide shows
    FadeCrowds,          ///< thin lines grow faint where they crowd
    FreezeDepth,         ///< lines leave it as it is: highlighted ones cover others then
    TestOverlay,         ///< wide lines and marks ask the faces that were kept …
    TestThinHighlights,  ///< … or thin lines do
    Count
};

/// What follows from the view for all of its streams.
struct ViewFacts
{
    QRTDrawRender::QRTRenderMode purpose = QRTDrawRender::Picture;
    int mode = 0; ///< bits of QRTViewMode
    bool is3D = true;
    bool hasMarks = false;
    bool isCoarse = false;      ///< as reflections are
    bool isBlurred = false;     ///< the mean of several pictures, over which this one is drawn
    bool isOverPicture = false; ///< it highlights what the finished picture shows
    bool isAllInDepth = false;  ///< also streams that lie over the scene otherwise
    bool isOverOthers = false;  ///< other views have drawn faces on which its shadows mustn't fall
    bool tellsPlanes = true;    ///< its surfaces do
    bool hasPlanes = true;      ///< … or have done so
    bool drawsMarksAlone = false, areMarksDrawn = false; ///< below glass
    bool drawsCutouts = true, drawsGlass = true;         ///< else the others alone: shadows come between them
};

/// What a display list holds for a stream.
struct StreamContent
{
    bool isEmpty = false;
    float widestLine = 1; ///< pixels
    bool coversWideLines = false, leavesDepth = false;
};

/// All that the drawing of a stream's list asks of the pass. It follows from the two above alone.
struct StreamPlan
{
    bool isDrawn = true;
    bool showsPicturesAlone = false; ///< of glass, where they are opaque
    std::vector<Pass> passes;        ///< each for all that was gathered
    bool areWiresOnFaces = false;    ///< else they go back with these
    bool clampsDepth = false;        ///< it may reach out of the space that the picture below shows
    std::uint32_t steps = 0;         ///< a bit for each

    bool Has(StreamStep step) const { return steps >> static_cast<int>(step) & 1; }
    bool operator==(const StreamPlan&) const = default;
};
StreamPlan MakeStreamPlan(const ViewFacts& view, const StreamContent& content, int stream);
std::string GetText(const StreamPlan& plan); ///< such as "CopyFaces TestLines KeepFaces "
std::string GetText(const Pass& pass);       ///< such as "cutouts, borders: ColourBefore > Colour"

} // namespace QRTInternal
