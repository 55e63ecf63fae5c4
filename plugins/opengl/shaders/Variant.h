#pragma once

#include <compare>
#include <cstdint>

namespace QRTInternal {

/// What a program is made for. Each bit is a name that the shader texts ask for; see ShaderTexts.cpp.
struct ProgramKind
{
    enum Bit : std::uint32_t {
        Lit = 1,               ///< by the lights, from both sides
        Textured = 2,          ///< with a picture over the surface
        MadeCoordinates = 4,   ///< … whose coordinates follow from planes or from the reflection
        Tinted = 8,            ///< each point has a colour of its own
        Cut = 16,              ///< by planes
        Fenced = 32,           ///< by prisms over polygons
        Pen = 64,              ///< lines with a width or a pattern
        Symbols = 128,         ///< markers
        Pixels = 256,          ///< pictures and letters that keep their size in pixels
        LeafColours = 512,     ///< colours stay on the card with the leaves. Others needn't look for any
        Pieces = 1024,         ///< of many shapes, whose corners are fetched by number
        OneSide = 2048,        ///< of lit surfaces only what turns away from the eye, or only what faces it
        LeafMaterials = 4096,  ///< materials too, for surfaces
        Normals = 8192,        ///< in place of the colours, for effects
        Facing = 16384,        ///< … or how much they look at the eye …
        Shining = 32768,       ///< … or what glows of them
        Levels = 65536,        ///< of detail, which the card chooses
        Outline = 131072,      ///< of round shapes: lines that show from some places
        Unlit = 262144,        ///< surfaces: as their colour is
        PointColours = 524288, ///< looks of lines: each point has its own. Programs have it with others alone
        FaceDepths = 1048576,  ///< with Outline: it knows what lies before it …
        BehindFaces = 2097152, ///< … and only what is hidden shows
        UnderFaces = 4194304,  ///< lines: they ask the planes of faces
        OnFaces = 8388608,     ///< marks, letters, pictures, wide lines: what bears them covers no part of them
        Joined = 16777216,     ///< with Pen and Pieces: each pixel is seen through one stretch of a line
        SmoothCut = 33554432,  ///< surfaces: each sample of a pixel is cut off by itself

        LitLine = Lit | PointColours, ///< as a thin rod
        Band = Tinted | PointColours, ///< surfaces: the near side of a rod, which turns with the eye, and its ends
        Head = Tinted | Joined,       ///< lines: of an arrow, see MarkHead.glsl
        Parted = Textured | Joined,   ///< surfaces whose picture hides in part: its opaque pixels, or the others, alone
        Bordered = Parted | FaceDepths ///< … the others but for the borders of opaque ones, or these borders
    };
    static constexpr int Count = 26;

    /// Whether they are marks, letters or pictures, which look for the face that bears them.
    static constexpr bool StandsOnFace(std::uint32_t kind) { return kind & OnFaces && !(kind & Pen); }

    /// Whether the card is told what lies beyond a cut, before its pixels are asked.
    static constexpr bool ClipsAtCut(std::uint32_t kind) { return kind & Cut && !(kind & (Pen | Pixels | Symbols)); }
};

/// By which light surfaces are lit: they have programs of their own for it.
struct LightKind
{
    bool isOne = false;      ///< see View::HasOneLight
    int shadows = 0;         ///< that the surface looks up itself
    bool passesRods = false; ///< on its way to the eye, see Picture::OpenRods; also that of what isn't lit

    auto operator<=>(const LightKind&) const = default;
};

/// One program of shapes, as a value.
struct Variant
{
    std::uint32_t kind = 0; ///< bits of ProgramKind
    LightKind light;

    /// Whether shapes may ask for it. Any other one is compiled to something that nobody means, and reported.
    bool IsValid() const;
    /// What asks for no light is the same by each, and only surfaces are cut off smoothly.
    Variant WithoutNeedless() const;

    auto operator<=>(const Variant&) const = default;
};

} // namespace QRTInternal
