#pragma once

#include "opengl/batches/CallList.h"
#include "opengl/batches/Pass.h"
#include "opengl/batches/ShapePrograms.h"
#include "opengl/gl/DrawState.h"
#include "opengl/shaders/LineDepths.h"
#include "opengl/shaders/ShaderTexts.h"

#include <array>
#include <cstdint>
#include <functional>

namespace QRTInternal {

/// Gives calls to the card. It knows what the last one has set, and changes what differs.
class CallDrawer
{
public:
    /// Of surfaces. Offset: they take what was set, if any. TellPlanes: see Picture::RecordPlanes. Ahead: they
    /// cover all that they touch
    enum class Surfaces { Offset, TellPlanes, Ahead };
    /// Of the stencil: what glass tinges later; lines that grow faint where they crowd.
    static constexpr GLint UnderGlass = 0x40, FadingEdge = 0x20, AllBits = 0xFF;
    /// What outlines, other lines, and marks with letters and pictures know of faces: bits of ProgramKind.
    struct KnownFaces
    {
        std::uint32_t outlineKind = 0, lineKind = 0, markKind = 0;
        float depthPlace[2] = {0, 0}; ///< where their depths were taken, from a pixel's middle …
        bool haveCuts = false;        ///< … and whether some are those of cuts

        std::array<float, 3> GetPlace() const ///< as IsUnderFace of shaders wants it
        {
            return {depthPlace[0], depthPlace[1], static_cast<float>(haveCuts)};
        }
    };
    struct SurfaceManner
    {
        GLenum filling = GL_FILL;                ///< of looks that are filled
        float wireWidth = 1;                     ///< of looks that are not, in pixels
        bool areWiresOnFaces = false;            ///< they come before these
        float offsetFactor = 0, offsetUnits = 0; ///< that surfaces take …
        float mostOffset = 0;                    ///< … at most
        bool showColours = true;
    };
    struct LineManner
    {
        bool areJoined = false;    ///< thin ones are bands, too
        bool tellFaces = false;    ///< from lines, by UnderGlass
        float fadingWidth = 0;     ///< of those that are marked by FadingEdge, at most. 0: none
        bool coverBlurred = false; ///< others, by a pixel more
        bool tellWidths = false;   ///< rods, see CrowdedLines::BeginRods
    };
    struct PassManner
    {
        Pass::Drawn drawn = Pass::Drawn::All;
        Pass::Pixels pixels = Pass::Pixels::All; ///< of cutouts
        bool hasBorders = false;                 ///< … these are drawn by themselves
    };
    /// What holds for all calls of a flush.
    struct Manner
    {
        DrawState state;            ///< in which each call is drawn, but for what its look asks
        std::uint32_t viewKind = 0; ///< the bits of ProgramKind that follow from the view
        LightKind light;
        std::uint32_t shownInstead = 0; ///< this kind of program's picture of surfaces, and rods for Normals
        bool areMarksOnTop = false;     ///< marks and letters hide what is highlighted later
        bool isSeenThrough = false;     ///< perhaps
        Surfaces surfaces = Surfaces::Offset;
        KnownFaces faces;
        SurfaceManner filled;
        LineManner lines;
        PassManner pass;

        /// To edges that may lie in the plane of a cut.
        bool TellsCutLeaves() const { return viewKind & ProgramKind::Cut && faces.lineKind & ProgramKind::UnderFaces; }
        bool AreSurfacesAhead() const { return surfaces == Surfaces::Ahead; }
    };
    /// Where the card finds what the stage held: buffers, and the textures that show them.
    struct Staged
    {
        GLuint points = 0, corners = 0, tints = 0;
        GLuint pointTexture = 0, cornerTexture = 0;
    };

    explicit CallDrawer(const Stage& stage);
    CallDrawer(const CallDrawer&) = delete;
    CallDrawer& operator=(const CallDrawer&) = delete;
    ~CallDrawer();

    void Begin(const Manner& manner, const Staged& staged);
    void Forget(); ///< others draw meanwhile, or may have bound what the last call needs no more
    /// With bits of ProgramKind that this pass asks of lit surfaces. Parted: it shows nothing else.
    void Draw(const Call& call, std::uint32_t more);
    bool IsParted(const Call& call) const; ///< where pictures are
    bool IsSurface(const Call& call) const { return call.kind != Call::Other && GetMode(call) == GL_TRIANGLES; }
    bool IsLine(const Call& call) const { return call.kind != Call::Other && GetMode(call) == GL_LINES; }
    bool IsBodyLine(const Call& call) const;
    bool IsMark(const Call& call) const;  ///< or a letter, or an image that keeps its size
    void DrawCorners(const Shape& shape); ///< with the program in use. Places, normals, coordinates come at 0 to 2
    void End();
    bool MakeNextProgram() { return _programs.MakeNext(); }

    /// Asked before each call: when it answers true the rest is left out. Null: nobody is in a hurry.
    void SetInterruption(std::function<bool()> isInterrupted) { _isInterrupted = std::move(isInterrupted); }
    bool IsInterrupted() const { return _isInterrupted && _isInterrupted(); }

private:
    struct Applied
    {
        const ShapeProgram* program = nullptr;
        std::uint32_t look = Shape::None;
        int kind = -1; // unknown
        GLuint points = 0, corners = 0, instances = 0, first = 0, textures[UnitCount] = {};
    };

    void UseArray(GLuint attribute, bool on);
    void Bind(TextureUnit unit, GLuint texture);
    void Point(const Shape& shape);
    void Point(const Call& call);
    DrawState::Offset GetOffset() const;
    DrawState GetState(const Call& call, std::uint32_t kind) const;
    GLenum GetMode(const Call& call) const;
    bool IsFading(const Call& call) const;
    bool FindKind(const Call& call, std::uint32_t more, std::uint32_t& kind) const;
    void DrawAs(std::uint32_t kind, const Call& call, std::uint32_t more);
    void DrawShape(const Call& call);
    void DrawPieces(const Pieces& pieces, const ShapeProgram& program);

    const Stage& _stage;
    Manner _manner;
    Staged _staged;
    ShapePrograms _programs;
    Applied _applied;
    std::uint32_t _usedArrays = 0; // a bit for each attribute
    GLuint _arrays = 0;
    std::function<bool()> _isInterrupted;
    // Null: the card has none
    PFNGLDRAWELEMENTSINSTANCEDBASEVERTEXBASEINSTANCEPROC _drawElementsFrom;
    PFNGLDRAWARRAYSINSTANCEDBASEINSTANCEPROC _drawArraysFrom;
};

} // namespace QRTInternal
