#pragma once

/// What a view shows, and how. Supports and viewers have one word of these bits, renders walk with it, and reps may bring
/// some of their own: `window.SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1)`.
///
/// Some bits bring others along, and some exclude each other: then the last one set stays. All others add up: Wireframe and
/// HidingFaces stay when `Shading | Edges` come. For a mode alone call `SetViewMode(QRTViewMode::AnyForm, 0)` before.
/// WithoutHidden shows edges and outlines by itself, or with HiddenEdges: Shading, Edges or Outlines in the same
/// call switch it off.
/// Of wires and pipes the edges are but the circles at their ends, so `Outlines` belongs with `Edges`.
namespace QRTViewMode {

enum Bit : int {
    Shading = 0x1,        ///< faces
    Edges = 0x2,          ///< without faces and outlines, bodies that have none show their triangles
    Outlines = 0x4,       ///< of round shapes, from where one looks
    Materials = 0x8,      ///< and their textures
    WithoutHidden = 0x10, ///< lines alone; what lies behind faces is computed, and left out
    HidingFaces = 0x20,   ///< lines alone, at once: faces only hide what lies behind them
    HiddenEdges = 0x40,   ///< dashed
    Wireframe = 0x80,     ///< faces as wires
    IsoLines = 0x100,     ///< on faces, thus never with WithoutHidden. As the mode of a rep: nothing of it
    FacesAlone = 0x200,
    SeeThrough = 0x400, ///< everything is half transparent
    RepsDecide = 0x800, ///< reps with a mode of their own have it in any case
    BlendedEdges = 0x1000,
    WithoutBlendedEdges = 0x2000,
    EdgesAlone = 0x4000,
    WithoutFaces = 0x8000,
    EdgesInFaceColor = 0x10000, ///< edges alone
    WithoutLines = 0x20000,  ///< bodies of wires, see QRTMonoWireRep; lines of other reps stay
    WithoutPlanes = 0x40000, ///< axes, planes of a QRT3DSemanticBagRep, and of a QRT3DCustomRep with SetNamingContext(2)
    WithoutPoints = 0x80000, ///< of bodies, and marks of a QRT3DCustomRep with SetNamingContext(2)

    FormOfView = 0xFFFF, ///< all that a rep or a viewpoint may replace
    AnyForm = 0xFFFFF
};

} // namespace QRTViewMode

namespace QRTInternal {
using enum QRTViewMode::Bit; // the library itself says them plainly
}
