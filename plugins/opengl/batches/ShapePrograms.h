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

/// Where nothing else is bound: it stays for many shapes.
inline void BindForLong(GLuint unit, GLuint texture)
{
    glActiveTexture(GL_TEXTURE0 + unit);
    glBindTexture(GL_TEXTURE_2D, texture);
    glActiveTexture(GL_TEXTURE0 + PictureUnit);
}

/// What programs are told, by the names that shaders have for it.
#define SHAPE_UNIFORMS(NAME)                                                                                           \
    NAME(ambient)                                                                                                      \
    NAME(diffuse)                                                                                                      \
    NAME(specular)                                                                                                     \
    NAME(isHighlighted) NAME(opacity) NAME(isClosed) NAME(isPrint) NAME(isCutFace) NAME(isWire) NAME(shownSide)        \
        NAME(pictureRule) NAME(pictureFrame) NAME(reflects) NAME(mostPlaces) NAME(repeats) NAME(isSmoothLetter)        \
            NAME(showsOpaque) NAME(pen) NAME(symbol) NAME(fading) NAME(tellsWidth) NAME(areHighlightsAlone)            \
                NAME(havePointsColours) NAME(facePlace) NAME(leafColour) NAME(cut) NAME(level)

/// A program for shapes of one kind, and the places of what it is told.
struct ShapeProgram
{
    Program program;
#define PLACE(name) GLint name;
    SHAPE_UNIFORMS(PLACE)
#undef PLACE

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
