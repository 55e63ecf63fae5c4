#pragma once

#include <cstdint>
#include <string>

namespace QRTInternal {

/// What a program is made for. Each bit is a name that the shader texts ask for; see ShaderTexts.cpp.
struct ProgramKind
{
    enum Bit : std::uint32_t {
        Lit = 1,                 ///< by the lights, from both sides
        Textured = 2,            ///< with a picture over the surface
        MadeCoordinates = 4,     ///< … whose coordinates follow from planes or from the reflection
        Tinted = 8,              ///< each point has a colour of its own
        Cut = 16,                ///< by planes
        Fenced = 32,             ///< by prisms over polygons
        Pen = 64,                ///< lines with a width or a pattern
        Symbols = 128,           ///< markers
        Pixels = 256,            ///< pictures and letters that keep their size in pixels
        LeafColours = 512,       ///< colours stay on the card with the leaves. Others needn't look for any
        Pieces = 1024,           ///< of many shapes, whose corners are fetched by number
        OneSide = 2048,          ///< of lit surfaces only what turns away from the eye, or only what faces it
        LeafMaterials = 8192,    ///< materials too, for surfaces
        CapCount = 16384,        ///< of closed bodies: how many hold a point of the cap's plane
        CapColour = 32768,       ///< … and the colour of those
        Normals = 65536,         ///< in place of the colours, for effects
        Facing = 131072,         ///< … or how much they look at the eye …
        Shining = 262144,        ///< … or what glows of them
        Levels = 524288,         ///< of detail, which the card chooses
        Outline = 1048576,       ///< of round shapes: lines that show from some places
        Unlit = 2097152,         ///< surfaces: as their colour is
        Rims = 4194304,          ///< lines where cuts leave closed bodies
        AtEdges = 8388608,       ///< with the two of caps: behind the edges of cuts, and nowhere else
        PointColours = 16777216, ///< of lines: each point has its own
        FaceDepths = 33554432,   ///< with Outline: it knows what lies before it …
        BehindFaces = 67108864,  ///< … and only what is hidden shows
        UnderFaces = 134217728,  ///< lines: they ask the planes of faces
        OnFaces = 268435456,     ///< marks, letters, pictures, wide lines: what bears them covers no part of them
        TellsPlane = 536870912,  ///< surfaces tell their planes; all else tells none
        Joined = 1073741824,     ///< with Pen and Pieces: each pixel is seen through one stretch of a line
        SmoothCut = 2147483648,  ///< surfaces: each sample of a pixel is cut off by itself

        CapCrowd = CapCount | CapColour,    ///< closed bodies where they are many, see OrderBits
        CapFolded = CapColour | TellsPlane, ///< … where the surfaces of some are folded
        LitLine = Lit | PointColours,       ///< as a thin rod
        SortedLine = LitLine | OneSide,     ///< … that lies well before all faces. With UnderFaces: all others
        Band = Tinted | PointColours, ///< surfaces: the near side of a rod, which turns with the eye, and its ends
        Head = Tinted | Joined,       ///< lines: of an arrow, see MarkHead.glsl
        Parted = Textured | Joined,   ///< surfaces whose picture hides in part: its opaque pixels, or the others, alone
        Bordered = Parted | FaceDepths ///< … the others but for the borders of opaque ones, or these borders
    };
    static constexpr int Count = 32;
    static constexpr int RimsAtOnce = 8; ///< by so many planes

    /// Whether they are marks, letters or pictures, which look for the face that bears them.
    static constexpr bool StandsOnFace(std::uint32_t kind) { return kind & OnFaces && !(kind & Pen); }

    /// Whether the card is told what lies beyond a cut, before its pixels are asked.
    static constexpr bool ClipsAtCut(std::uint32_t kind)
    {
        return kind & (CapCount | CapColour) ? !(kind & AtEdges)
                                             : kind & Cut && !(kind & (Pen | Rims | Pixels | Symbols));
    }
};

/// Of solids in a crowd those are counted whose CutOrder has the lowest value found there, from the bit `known` on. They are told
/// apart by the bits below it, down to `counted`; below 0: by the sums of their numbers.
struct OrderBits
{
    static constexpr int All = 29, AtOnce = 4;
    int known = All, counted = All - AtOnce;
};

/// By which light surfaces are lit: they have programs of their own for it.
struct LightKind
{
    bool isOne = false;      ///< see View::HasOneLight
    int shadows = 0;         ///< that the surface looks up itself
    bool passesRods = false; ///< on its way to the eye, see Picture::OpenRods; also that of what isn't lit

    auto operator<=>(const LightKind&) const = default;
};

/// Cut faces are found by geometry, see KeptSections, and not counted by the card: while the environment variable QRTSections is set.
bool HasSections();

std::string GetVertexShader(std::uint32_t kind);
std::string GetGeometryShader(std::uint32_t kind); ///< empty: none
std::string GetFragmentShader(std::uint32_t kind, const LightKind& light = {});

/// Where the table of cuts is bound, for all.
constexpr int CutTextureUnit = 15;
constexpr int EdgeTextureUnit = 14; ///< depths of the edges of cuts, while these are drawn
constexpr int SumTextureUnit =
    13; ///< which solids hold the points of a cap, while it gets its colours; then which is on top. In crowds: what is known
constexpr int DepthTextureUnit = 12; ///< of all faces, for their outlines
constexpr int GlassDepthUnit = 11;   ///< … and of glass, for marks
constexpr int RodTextureUnit = 10;   ///< colours of Picture::OpenRods …
constexpr int RodDepthUnit = 16;     ///< … and their depths
constexpr int PlaneTextureUnit = 40;
constexpr int FirstMapUnit = 17;    ///< what lights see, see ShadowOverlay
constexpr int ShadowBlockPlace = 1; ///< … and where that lies, beside the view's block

// What texts of others begin with: names for the kind and the view's block of uniforms. The second one defines
// IsCutOff(vec3), for a place in the eye's frame; its sampler is called `cuts`. The third one IsUnderFace(float) of UnderFaces:
// its sampler is `faceDepths`.
std::string GetShaderStart(std::uint32_t kind);
std::string GetShadowText(std::size_t count); ///< GetShade, for pixels that have GetStrength and know the projection

} // namespace QRTInternal
