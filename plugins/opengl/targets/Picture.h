#pragma once

#include "opengl/gl/GL.h"
#include "opengl/shaders/View.h"

#include <array>
#include <cstdint>
#include <functional>

namespace QRTInternal {

class CrowdedLines;
class ScreenQuad;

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
    int GetWidth() const { return _width; }
    int GetHeight() const { return _height; }
    int GetSamples() const { return _samples; }
    bool HasGlare() const { return _hasGlare; }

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
    /// They stay as they are when glass comes behind them: it takes on their colours there, in the part of the pixel that they cover,
    /// which their opacity tells. Until they are closed again, no depth keeps it from that. Textures; 0: none have faded
    struct Rods
    {
        GLuint colours = 0, depths = 0;
    };
    void ExpectGlass(bool on) { _isGlassExpected = on; } ///< else nobody opens those that fade now
    Rods OpenRods(ScreenQuad& quad);
    void CloseRods(ScreenQuad& quad);

    /// Wide edges and outlines reach before their faces. Who draws over them later, also over the finished picture, asks for those that
    /// the last copy held, in the part that is drawn into. They are put aside by EndStream, which needs that copy, too.
    void KeepFaces() { _areFacesDue = true; }
    GLuint GetFaces() const { return _areFacesKept ? _faces.depths : 0; } ///< a texture; 0: there were no such lines
    GLuint GetFacesAndGlass() const; ///< … with what FindDepths had added to them. 0: nothing

    // Surfaces tell their planes as further colours.
    /// What was there has none; it may belong to others, so that no shadow falls on it. False: the card has no room for them.
    bool BeginPlanes(ScreenQuad& quad, bool isOfOthers = false);
    void RecordPlanes() const;   ///< surfaces tell theirs, …
    static void RecordColours(); ///< … until this is called
    /// Answers the depths of faces, as CopyDepths does. 0: they were asked before.
    GLuint BeginLines(ScreenQuad& quad);
    void EndStream();   ///< faces are put aside, see KeepFaces
    void ForgetDepths() ///< something else is drawn
    {
        _areLinesDue = _areNormalsKnown = _arePlanesKnown = _areFacesKept = _areRodsKept = _areRodsOpen = false;
    }
    /// How surfaces lie and shine, which shadows ask: with glare alone, see NormalPacking.glsl. A texture; 0: nobody told
    GLuint GetNormals() const { return _areNormalsKnown ? _normals : 0; }
    /// What their depths rise within a pixel, to the right and upwards. A texture; 0: nobody told
    GLuint GetPlanes() const { return _arePlanesKnown ? _planes : 0; }
    /// … with one sample a pixel, as the last copy of depths.
    GLuint GetPlainPlanes() const
    {
        return !_arePlanesKnown ? 0 : _arePlanesSampled || _arePlanesCopied ? _plainPlanes : _planes;
    }

    /// … with what `draw` would add to them: it goes into another picture. A texture; 0: the card has no room
    GLuint FindDepths(ScreenQuad& quad, const std::function<void()>& draw);

    /// One of `count` pictures whose mean is wanted: with the last one it becomes the picture.
    void AddToMean(int number, int count, ScreenQuad& quad);
    bool IsMean() const { return _isMean; } ///< its lines are blurred. The depths are those of the last one
    void ForgetMean() { _isMean = false; }  ///< something else is drawn

private:
    struct Buffers
    {
        GLuint frame = 0, colours = 0, depths = 0; // textures

        bool Make(const Picture& like, int samples);
        void Delete();
    };
    void Copy(const Buffers& from, GLuint to, GLbitfield what) const;
    void CopyPart(const Buffers& from, GLuint to, GLbitfield what) const; ///< that is drawn into
    void DeleteMarks();
    bool HasRoomForMarks();
    void PutFacesAside();
    bool MakePlanes();
    void CopyPlanesAside();
    bool HasRoomForPlanes();
    bool CopyPlanes(const Picture& other);
    void DeletePlanes();
    bool HasRoomForRods();
    void DeleteRods();
    const Buffers& GetPlain() const;

    int _width = 0, _height = 0, _samples = 0;
    bool _hasGlare = false;
    Buffers _drawn;
    Buffers _saved; ///< made when something is saved
    Buffers _plain; ///< of a picture with several samples: one for each pixel. Of others made when depths are copied
    GLuint _meanFrame = 0, _mean = 0; ///< made when a mean is wanted
    /// Made for the first edges: with the colours that are drawn, and a copy of the stencil that marks these.
    Buffers _marked;
    GLuint _plainPlanes = 0;
    GLuint _planes = 0;     ///< … and in which plane each pixel lies
    GLuint _normals = 0;    ///< of surfaces, with glare alone. A texture with the samples of the picture
    Buffers _faces;         ///< made when some are kept
    Buffers _other;         ///< … when FindDepths is asked
    Buffers _rods;          ///< … when the first ones fade
    GLuint _behindRods = 0; ///< … a texture: the depth there, and which samples of the pixel have a rod that hides
    bool _areFacesKept = false, _areSavedFacesKept = false, _areFacesDue = false;
    bool _isGlassFound = false;
    bool _isGlassExpected = false, _areRodsKept = false, _areRodsOpen = false;
    PixelRectangle _partOfRods;                      ///< that was drawn with them
    PixelRectangle _glassPart;                       ///< where it belongs to the faces that are kept
    bool _areLinesDue = false, _areSavedDue = false; ///< … of the saved copy
    bool _arePlanesKnown = false;                    ///< also of the saved copy
    bool _arePlanesSampled = false;                  ///< as often as the picture
    bool _arePlanesCopied = false;                   ///< with the depths, though there is one sample
    bool _areNormalsKnown = false;                   ///< of what is drawn now
    bool _isMean = false, _isSavedMean = false;
};

} // namespace QRTInternal
