/*
 * Chooses which depths the lines, marks and highlights of a stream are tested against, and hands
 * them to the painter. BeginStream sets what holds for the stream, the steps of a plan then ask
 * for kept faces, a fresh copy or one made earlier, and EndStream goes back to recording colours.
 * Lines, marks and overlays share _areAsked, so the first of them to ask in a stream decides. What
 * is known of planes, cuts and cleared depths lasts until BeginView.
 */
#include "opengl/streams/FacesBelow.h"

#include "looks/QRTDisplayListEntry.h"
#include "opengl/targets/KeptScene.h"

#include <utility>

namespace QRTInternal {

void FacesBelow::BeginStream(int stream, bool areLinesAlone, Picture& picture)
{
    const bool isHighlight = stream == QRTHighlightedInDepth || stream == QRTFurtiveInDepth;
    _stream = stream;
    _areLinesAlone = areLinesAlone;
    _areAsked = false;
    _painter.SetSurfaces(isHighlight || (_tellsPlanes && stream == QRTTransparent) ? CallDrawer::Surfaces::Ahead
                                                                                   : CallDrawer::Surfaces::Offset);
    // TestLines takes this copy in QRTInDepth, and QRTHiddenEdges shows faces by the same one, so
    // it relies on QRTInDepth having come before.
    if (areLinesAlone && stream == QRTInDepth)
        _copy = picture.CopyDepths(_quad);
    const bool showsFaces = areLinesAlone && (stream == QRTInDepth || stream == QRTHiddenEdges);
    _painter.ShowFaceDepths(isHighlight ? picture.GetFaces() : showsFaces ? _copy : 0, stream == QRTHiddenEdges);
    _painter.StandOnGlass(isHighlight ? picture.GetFacesAndGlass() : 0);
    // Marks drawn under glass begin QRTInDepth themselves and must not use up the flag. Otherwise
    // && leaves _areMarksDrawn alone in other streams, so what EndMarksUnderGlass told waits for
    // the next QRTInDepth, which takes it once.
    if (!_painter.GetPasses().Draws(Pass::Drawn::Marks))
        _areKept = stream == QRTInDepth && std::exchange(_areMarksDrawn, false);
}

void FacesBelow::EndStream()
{
    if (std::exchange(_records, false))
        Picture::RecordColours();
}

void FacesBelow::RecordPlanes(Picture& picture, bool isOverOthers)
{
    // Planes begin once a view. Where the picture refuses, _tellsPlanes falls too, and PassDrawing
    // asks no more until TellPlanes turns it on again.
    if (!_hasPlanes)
        _tellsPlanes = _hasPlanes = picture.BeginPlanes(_quad, isOverOthers);
    if (!_tellsPlanes)
        return _painter.SetSurfaces(CallDrawer::Surfaces::Offset);
    picture.RecordPlanes();
    _records = true;
    _painter.SetSurfaces(CallDrawer::Surfaces::TellPlanes);
}

void FacesBelow::BeginLines(Picture& picture)
{
    _painter.Flush();
    if (_hasOwnDepths && !_hasPlanes) // those of others may wait longer
        return;
    if (const GLuint depths = picture.BeginLines(_quad))
        _copy = depths;
    if (_stream == QRTInDepth)
        _painter.SetSurfaces(CallDrawer::Surfaces::Offset);
}

void FacesBelow::TestLines(Picture& picture, bool areAmongEdges)
{
    // Kept faces are preferred. Next comes the copy that BeginLines or BeginStream made in
    // QRTInDepth, and failing that the depths as they are now.
    if (!std::exchange(_areAsked, true))
        _painter.HideUnderFaces(_areKept                                                  ? picture.GetFaces()
                                : _stream == QRTInDepth && (_hasPlanes || _areLinesAlone) ? _copy
                                                                                          : picture.CopyDepths(_quad),
                                areAmongEdges, _hasCuts && _hasPlanes);
}

bool FacesBelow::TestHiddenLines(Picture& picture)
{
    const GLuint faces = picture.GetFaces();
    // Without kept faces nothing is set, and false lets PassDrawing leave the depth test as it is.
    if (faces)
        _painter.HideUnderFaces(faces, false, _hasCuts, true);
    return faces != 0;
}

void FacesBelow::TestThinHighlights(Picture& picture)
{
    const GLuint kept = picture.GetFaces();
    if (const GLuint faces = kept ? kept : picture.GetPlanes() ? picture.CopyDepths(_quad) : 0)
        _painter.HideUnderFaces(faces, true, false);
}

void FacesBelow::TakeFaces(Picture& picture)
{
    if (!std::exchange(_areAsked, true))
        _painter.StandOnFaces(_areKept ? picture.GetFaces() : picture.CopyDepths(_quad));
}

void FacesBelow::TestMarks(Picture& picture)
{
    if (!_areLinesAlone && !_areKept) // else they stand there already
        TakeFaces(picture);
}

void FacesBelow::Keep(Picture& picture)
{
    if (!_areKept)
        picture.KeepFaces();
}

/// Marks, texts and wide lines of highlighted and furtive elements, as others do.
void FacesBelow::TestOverlay(Picture& picture)
{
    // The flag is raised on the right of ||, so other streams keep it for their own lines and
    // marks.
    if ((_stream != QRTHighlightedInDepth && _stream != QRTFurtiveInDepth) || std::exchange(_areAsked, true))
        return;
    const GLuint faces = picture.GetFaces();
    _painter.StandOnFaces(faces ? faces : picture.CopyDepths(_quad));
}

void FacesBelow::DrawKept(KeptScene& scene, Picture& picture)
{
    if (_tellsPlanes && scene.HasPlanes() && !_hasPlanes)
        _hasPlanes = picture.BeginPlanes(_quad);
    if (_hasPlanes)
        picture.RecordPlanes();
    scene.Draw(picture);
    ExpectCuts();
    if (_hasPlanes)
        Picture::RecordColours();
}

void FacesBelow::BeginGlass(Picture& picture)
{
    if (_tellsPlanes && !_hasPlanes) // there are no other surfaces
        _hasPlanes = picture.BeginPlanes(_quad);
}

void FacesBelow::BeginMarksUnderGlass(GLuint glass, Picture& picture)
{
    // Has to follow BeginStream, which takes glass off the painter and chooses other surfaces.
    _painter.StandOnFaces(picture.CopyDepths(_quad, true));
    _painter.StandOnGlass(glass);
    if (!_hasPlanes)
        return;
    picture.RecordPlanes(); // faces behind them go on telling theirs
    _records = true;
    _painter.SetSurfaces(CallDrawer::Surfaces::TellPlanes);
}

} // namespace QRTInternal
