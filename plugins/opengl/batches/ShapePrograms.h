#pragma once

#include "opengl/gl/ProgramCache.h"
#include "opengl/meshes/Shape.h"
#include "opengl/shaders/ShaderTexts.h"

#include <cstdint>
#include <vector>

namespace QRTInternal {

/// Textures that the programs read, each by a unit of its own.
enum TextureUnit : GLint {
    PictureUnit,
    LeafUnit,
    FrameUnit,
    ColourUnit,
    PieceUnit,
    PointUnit,
    CornerUnit,
    MaterialUnit,
    LevelUnit,
    CutLeafUnit,
    UnitCount
};

/// A program for shapes of one kind, and the places of what it is told.
struct ShapeProgram
{
    Program program;
    GLint ambient, diffuse, specular, isHighlighted, opacity, isClosed, pictureRule, pictureFrame, reflects, pen,
        symbol, leafColour, cut, level, facePlace, showsOpaque, isWire, areHighlightsAlone, shownSide, isPrint,
        isCutFace, tellsWidth, mostPlaces, repeats, fading, isSmoothLetter;

    void Apply(const Look& look, std::uint32_t kind, float widening) const; ///< of lines. And comes into use
};

/// Each is made when somebody needs it first. Which one comes into use then is open.
class ShapePrograms
{
public:
    /// Without a name: it can't be made now
    const ShapeProgram& Get(const Variant& variant);

    /// What is shown now may be cut next, or be seen through: the first picture of that needn't wait for its programs. Makes one of
    /// them. False: all are there
    bool MakeNext();

private:
    static ShapeProgram Make(const Variant& variant);
    void Expect(const Variant& variant);

    ProgramCache<Variant, ShapeProgram> _programs;
    std::vector<Variant> _expected;
};

} // namespace QRTInternal
