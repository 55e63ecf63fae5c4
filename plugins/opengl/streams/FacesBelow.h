#pragma once

#include "opengl/batches/Painter.h"
#include "opengl/targets/Picture.h"

namespace QRTInternal {

class CrowdedLines;
class KeptScene;

/// What lines, marks and texts of a view know of the faces below them. Surfaces tell their depths and planes, which wait in the
/// picture until somebody asks: see LineDepths.
class FacesBelow
{
public:
    FacesBelow(Painter& painter, ScreenQuad& quad) : _painter(painter), _quad(quad) {}

    void BeginView() { _hasPlanes = _hasCuts = _hasOwnDepths = _areMarksDrawn = false; }
    void TellPlanes(bool on) { _tellsPlanes = on; } ///< surfaces of the scene, in this view
    bool TellsPlanes() const { return _tellsPlanes; }
    bool HasPlanes() const { return _hasPlanes; }
    void ExpectCuts() { _hasCuts = true; }          ///< perhaps some of them close solids
    void ForgetOthers() { _hasOwnDepths = true; }   ///< what other views drew hides nothing here
    bool AreMarksDrawn() const { return _areKept; } ///< below glass

    void BeginStream(int stream, bool areLinesAlone, Picture& picture);
    void EndStream();

    // Steps of a plan, see StreamStep
    bool RecordsPlanes() const { return _records; }         ///< surfaces tell theirs now
    void RecordPlanes(Picture& picture, bool isOverOthers); ///< no shadow falls on what other views drew then
    void BeginLines(Picture& picture);
    void TestLines(Picture& picture, bool areAmongEdges);
    bool TestHiddenLines(Picture& picture); ///< only what faces hide shows. False: all does, since there are none
    void TestThinHighlights(Picture& picture);
    void TakeFaces(Picture& picture);
    void TestMarks(Picture& picture);
    void Keep(Picture& picture);
    void TestOverlay(Picture& picture);

    void DrawKept(KeptScene& scene, Picture& picture); ///< with the planes of its surfaces
    void BeginGlass(Picture& picture);
    /// They stand on faces and on glass, whose depths are told with those of faces.
    void BeginMarksUnderGlass(GLuint glass, Picture& picture);
    void EndMarksUnderGlass(bool areDrawn) { _areMarksDrawn = areDrawn; }

private:
    Painter& _painter;
    ScreenQuad& _quad;
    int _stream = 0;
    GLuint _copy = 0; ///< of their depths
    bool _tellsPlanes = false, _hasPlanes = false, _records = false;
    bool _hasCuts = false, _hasOwnDepths = false;
    bool _areLinesAlone = false;
    bool _areAsked = false;                        ///< in this stream
    bool _areMarksDrawn = false, _areKept = false; ///< as they were before the marks that came before glass
};

} // namespace QRTInternal
