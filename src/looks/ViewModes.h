#pragma once

namespace QRTInternal {

/// What a view mode shows. Supports have one, renders walk with it, and reps may bring some bits of their own.
enum ViewModeBit : int {
    Shading = 0x1,
    Edges = 0x2,
    Outlines = 0x4,
    Materials = 0x8,
    WithoutHidden = 0x10, ///< what lies behind faces is left out by computation
    ShowsAll = 0x20,
    HiddenEdges = 0x40, ///< dashed
    Wireframe = 0x80,   ///< faces as wires
    OfHidden = 0x100,
    Fixed = 0x200,
    RepsDecide = 0x800, ///< reps with a mode of their own have it in any case
    BlendedEdges = 0x1000,
    WithoutBlendedEdges = 0x2000,
    WithoutFaces = 0x8000,
    FormOfView = 0xFFFF, ///< all that a rep or a viewpoint may replace
    WithoutLines = 0x20000,
    WithoutPlanes = 0x40000,
    WithoutPoints = 0x80000,
    AnyForm = 0xFFFFF
};

} // namespace QRTInternal
