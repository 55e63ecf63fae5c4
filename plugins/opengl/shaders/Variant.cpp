#include "opengl/shaders/Variant.h"

#include <algorithm>
#include <bit>

namespace QRTInternal {

namespace {

using enum ProgramKind::Bit;
constexpr std::uint32_t Shown = Normals | Facing | Shining, // in place of colours
    Kept = LeafColours | Pieces | Levels, Cuts = Cut | Fenced | SmoothCut, Faces = UnderFaces | OnFaces | BehindFaces;

/// What a shape is to the card.
struct Form
{
    std::uint32_t own;     ///< bits that tell it from those below
    std::uint32_t options; ///< what else its programs know, beside cuts
};
constexpr Form Forms[] = {
    {Pixels | Textured, OnFaces},
    {Symbols, Tinted | OnFaces},
    {Outline, Kept | Faces | FaceDepths | Pen | Joined},
    {ProgramKind::Band | Lit, Kept | LeafMaterials | Unlit | Shown},
    {ProgramKind::Band | Unlit, Kept | LeafMaterials},
    {ProgramKind::LitLine, Kept | Faces | Pen | Joined | Normals | Textured},
    {ProgramKind::Head, Faces | Pen},
    {Tinted | Lit, Unlit | Shown | OneSide}, // their colours are with the points of the frame alone
    {Tinted | Unlit, 0},
    {Lit, Kept | LeafMaterials | Unlit | Shown | OneSide | Textured | MadeCoordinates | ProgramKind::Bordered},
    {Unlit, Kept | LeafMaterials | Textured | MadeCoordinates | ProgramKind::Bordered},
    {0, Kept | Faces | Pen | Joined | Textured}, // other lines
};

/// Bits that say nothing without one of others.
constexpr struct
{
    std::uint32_t bit, needed;
} Needs[] = {{MadeCoordinates, Textured},           {SmoothCut, Cut | Fenced},
             {Levels, LeafColours | Pieces},        {BehindFaces, FaceDepths | UnderFaces},
             {LeafMaterials, LeafColours | Pieces}, {Joined, Pen | Textured | Tinted},
             {Joined, Pieces | Textured | Tinted}};

/// Of these there is one at most.
constexpr std::uint32_t Choices[] = {LeafColours | Pieces, Shown, Unlit | OneSide};

} // namespace

bool Variant::IsValid() const
{
    const auto has = [this](std::uint32_t bits) { return (kind & bits) == bits; };
    const Form& form = *std::ranges::find_if(Forms, has, &Form::own); // the last one is anything
    return !(kind & ~(form.own | form.options | Cuts)) &&
           std::ranges::all_of(Needs, [this](const auto& need) { return !(kind & need.bit) || kind & need.needed; }) &&
           std::ranges::none_of(Choices, [this](std::uint32_t choice) { return std::popcount(kind & choice) > 1; }) &&
           (!has(Lit | Unlit) || kind & Cut) && *this == WithoutNeedless();
}

Variant Variant::WithoutNeedless() const
{
    const bool isLit = kind & Lit && !(kind & (Unlit | Normals | Facing));
    return {kind & Lit ? kind : kind & ~std::uint32_t{SmoothCut},
            isLit ? light : LightKind{.passesRods = light.passesRods}};
}

} // namespace QRTInternal
