#pragma once

#include "opengl/batches/Interlude.h"
#include "opengl/gl/ProgramCache.h"
#include "opengl/gl/StreamBuffers.h"
#include "opengl/shaders/SheetShaders.h"
#include "opengl/shaders/View.h"
#include "reps2d/QRTSheetRecord.h"

#include <array>
#include <span>
#include <vector>

namespace QRTInternal {

class Painter;

/// How records look, as the shader reads it.
struct SheetLook
{
    std::uint32_t colour; ///< bytes, red lowest
    float width;          ///< of lines, in pixels
    std::uint32_t pattern;
    float patternRatio; ///< pixels of a bit

    bool operator==(const SheetLook&) const = default;
};

/// What a group of records stands under: its matrix, and what takes that into the eye's frame. Large numbers are summed
/// apart from small ones.
struct SheetFrame
{
    Affine own, outer;
};

/// Records that stay on the card. They find their looks and their frame by the page that they are drawn for.
struct SheetKept
{
    struct Range
    {
        std::uint32_t first, count;
    };

    GLuint records = 0, groups = 0; ///< textures
    std::vector<Range> ranges;
    std::uint32_t frame = 0; ///< the next one is that of what matrices place on them
    std::int64_t firstLook = 0;
    float smallest = 0, millimetre = 0;           ///< bags that the view shows smaller vanish
    std::array<float, ScreenSizes> textHeights{}; ///< from which on letters of the screen have each size
};

/// Draws what lies in a plane: lines, triangles and marks, all with one program and mostly with one call, in their order
/// among all else that the painter draws. Numbers are good until the painter's next round.
class SheetPainter : public Interlude
{
public:
    explicit SheetPainter(Painter& painter);
    ~SheetPainter() override;

    /// Of all that is drawn from now on: the outlines and styles of letters, and below how many pixels strokes stand in.
    void SetLetters(GLuint shapes, GLuint styles, float smallestReadable);

    /// To be called before numbers are asked for: may flush the painter.
    void MakeRoom(std::size_t records, std::size_t looks = 1);
    std::uint32_t AddLook(const SheetLook& look);
    std::uint32_t AddFrame(const SheetFrame& frame);

    std::uint32_t AddLooks(std::span<const SheetLook> looks); ///< the number of the first one
    void Draw(SheetKept kept);

    /// Room for records that follow the last ones, to be filled before the next call. Images lie in a texture.
    QRTSheetRecord* Add(std::size_t count, GLuint picture = 0);

    void DrawPart(std::uint32_t part, std::uint32_t viewKind) override;

private:
    struct Part // some of the round's records, or kept ones
    {
        SheetKept::Range own;
        SheetKept kept;
        GLuint picture = 0; // of its images
    };
    struct KnownProgram
    {
        Program program;
        GLint page, leastOpacity, smallestReadable, textHeights, facePlace;
    };
    enum TextureUnit : GLint {
        Records,
        Looks,
        Frames,
        OwnCount,
        Groups = OwnCount,
        Shapes,
        Styles,
        BufferCount,
        Picture = BufferCount
    };

    void Send();
    static KnownProgram MakeProgram(std::uint32_t viewKind);
    static void DrawRange(const SheetKept::Range& range);
    void DrawInDepth(const SheetKept::Range& range);

    /// What was gathered since the painter began a round, and what numbers mean there.
    struct Round
    {
        static constexpr std::size_t RecentCount = 256;

        std::uint32_t number = 0;
        bool isSent = false;
        std::vector<QRTSheetRecord> records;
        std::vector<SheetLook> looks;
        std::vector<SheetFrame> frames;
        std::vector<Part> parts;
        std::uint32_t recent[RecentCount]; ///< numbers of looks, by a few bits of what they are

        void Begin(std::uint32_t next);
    };
    struct Letters
    {
        GLuint shapes = 0, styles = 0;
        float smallestReadable = 0;
    };

    Painter& _painter;
    Round _round;
    Letters _letters;
    std::size_t _mostRecords;
    ProgramCache<std::uint32_t, KnownProgram> _programs; ///< by what the view cuts off
    GLuint _textures[OwnCount] = {}, _arrays = 0, _corners = 0;
    StreamBuffers _buffers;
};

} // namespace QRTInternal
