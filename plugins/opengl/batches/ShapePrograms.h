#pragma once

#include "opengl/gl/ProgramCache.h"
#include "opengl/meshes/Shape.h"
#include "opengl/shaders/ShaderTexts.h"

#include <cstdint>
#include <utility>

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
    OrderUnit,
    UnitCount
};

/// A program for shapes of one kind, and the places of what it is told.
struct ShapeProgram
{
    Program program;
    GLint ambient, diffuse, specular, isHighlighted, opacity, isClosed, pictureRule, pictureFrame, reflects, pen,
        symbol, leafColour, cut, level, firstRim, areOnFaces, borderLook, blackLines, facePlace, orderBits, showsOpaque,
        isWire, areHighlightsAlone, isPrint, isCutFace, tellsWidth, mostPlaces, repeats, fading, isSmoothLetter;

    void Apply(const Look& look, std::uint32_t kind, float widening) const; ///< of lines. And comes into use
};

/// Each is made when somebody needs it first. Which one comes into use then is open.
class ShapePrograms
{
public:
    /// Bits of ProgramKind. Without a name: it can't be made now
    const ShapeProgram& Get(std::uint32_t kind, LightKind light);

private:
    static ShapeProgram Make(std::uint32_t kind, LightKind light);

    ProgramCache<std::pair<std::uint32_t, LightKind>, ShapeProgram> _programs;
};

} // namespace QRTInternal
