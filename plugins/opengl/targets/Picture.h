#pragma once

#include "opengl/targets/FacePlanes.h"
#include "opengl/targets/FadedRods.h"
#include "opengl/targets/KeptFaces.h"
#include "opengl/targets/MeanPicture.h"

#include <cstdint>
#include <functional>

namespace QRTInternal {

class CrowdedLines;
class ScreenQuad;
struct View;

/// A picture on the card that is drawn into: colours, depth and stencil, each pixel in one or several samples, and one
/// saved copy of it. Belongs to the context that is current when it gets its size; every operation needs that context.
///
/// Copies and what is read are whole, whatever scissor and masks hold back of drawing.
class Picture
{
public:
    Picture() = default;
    ~Picture() { Resize(0, 0, 0); }
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    /// False: the card has no room. What was drawn is lost, also when the size stays. With glare it knows how much brighter
    /// than white surfaces are, for shadows that fall on them; see ScreenQuad::LimitGlare.
    bool Resize(int width, int height, int samples, bool hasGlare = false);
    int GetWidth() const { return _form.width; }
    int GetHeight() const { return _form.height; }
    int GetSamples() const { return _form.samples; }
    bool HasGlare() const { return _form.hasGlare; }

    void Bind() const; ///< what follows is drawn into it
    void Save();
    void Restore();
    bool Take(const Picture& other);     ///< its colours and depths, with all samples. False: the card has no room
    void Show(bool saved = false) const; ///< the colours, or the saved ones, into the window that is current

    // Rows come lowest first, x and y count from the lower left corner.
    /// Into rows of so many pixels; 0: as long as what is read.
    void ReadColours(int x, int y, int width, int height, std::uint8_t* pixels, GLenum order = GL_RGBA,
                     int rowLength = 0) const;
    void ReadDepths(int x, int y, int width, int height, float* depths) const; ///< 0 near, 1 far
    void WriteDepths(const float* depths);                                     ///< of the whole picture

    // With one sample a pixel, as they are now
    GLuint GetColours() const; ///< a texture
    GLuint GetDepths() const;  ///< a texture

    // With all samples: textures of them where there are several
    GLuint GetColourSamples() const { return _drawn.colours; }
    GLuint GetDepthSamples() const { return _drawn.depths; }

    /// What follows is drawn from them, and has one sample a pixel. A texture that lasts until the next one is asked for
    GLuint BindPlain() const;

    /// Those of the first samples, which stay as they are while more is drawn. 0: the card has no room. So do planes, if those who
    /// ask them write more
    GLuint CopyDepths(ScreenQuad& quad, bool arePlanesWritten = false);

    GLuint CopyColours(); ///< as they are now, with one sample a pixel. 0: the card has no room
    /// Copies the colours. Where lines that are drawn from now on crowd these show through: see CrowdedLines. False: there is no room
    bool BeginFading();
    void Fade(CrowdedLines& lines, bool areRods, const View& view); ///< of rods the depths were copied, too
    // See FadedRods
    void ExpectGlass(bool on) { _rods.ExpectGlass(on); }
    FadedRods::Textures OpenRods(ScreenQuad& quad) { return _rods.Open(_form, quad); }
    void CloseRods(ScreenQuad& quad) { _rods.Close(_form, quad); }

    /// Wide edges and outlines reach before their faces. Who draws over them later, also over the finished picture, asks for those that
    /// the last copy held. They are put aside by EndStream, which needs that copy, too.
    void KeepFaces() { _faces.Expect(); }
    GLuint GetFaces() const { return _faces.Get(); } ///< a texture; 0: there were no such lines
    GLuint GetFacesAndGlass() const
    {
        return _faces.GetWithGlass();
    } ///< … with what FindDepths had added to them. 0: nothing

    // Surfaces tell their planes as further colours.
    /// What was there has none; it may belong to others, so that no shadow falls on it. False: the card has no room for them.
    bool BeginPlanes(ScreenQuad& quad, bool isOfOthers = false);
    void RecordPlanes() const { _planes.Record(); }         ///< surfaces tell theirs, …
    static void RecordColours() { DrawInto(false, false); } ///< … until this is called
    /// Answers the depths of faces, as CopyDepths does. 0: they were asked before.
    GLuint BeginLines(ScreenQuad& quad);
    void EndStream();    ///< faces are put aside, see KeepFaces
    void ForgetDepths(); ///< something else is drawn
    // Textures, see FacePlanes. 0: nobody told
    GLuint GetNormals() const { return _planes.GetNormals(); }
    GLuint GetPlanes() const { return _planes.Get(); }
    GLuint GetPlainPlanes() const
    {
        return _planes.GetPlain();
    } ///< with one sample a pixel, as the last copy of depths

    /// … with what `draw` would add to them: it goes into another picture. A texture; 0: the card has no room
    GLuint FindDepths(ScreenQuad& quad, const std::function<void()>& draw);

    /// One of `count` pictures whose mean is wanted: with the last one it becomes the picture.
    void AddToMean(int number, int count, ScreenQuad& quad);
    bool IsMean() const { return _mean.IsShown(); } ///< its lines are blurred. The depths are those of the last one
    void ForgetMean() { _mean.Forget(); }           ///< something else is drawn

private:
    void Copy(const PictureBuffers& from, GLuint to, GLbitfield what) const; ///< all of it
    bool HasRoomForCopy();
    bool HasRoomForMarks();
    void DeleteMarks();
    void CopyPlanesAside();
    bool CopyPlanes(const Picture& other);
    const PictureBuffers& GetPlain() const;

    PictureForm _form;
    PictureBuffers _drawn;
    PictureBuffers _saved; ///< made when something is saved
    PictureBuffers
        _plain; ///< of a picture with several samples: one for each pixel. Of others made when depths are copied
    /// Made for the first edges: with the colours that are drawn, and a copy of the stencil that marks these.
    PictureBuffers _marked;
    FacePlanes _planes;
    KeptFaces _faces;
    FadedRods _rods;
    MeanPicture _mean;
    bool _areLinesDue = false, _areSavedDue = false; ///< … of the saved copy
};

} // namespace QRTInternal
