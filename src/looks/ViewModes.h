#pragma once

/// What a view shows, and how: `viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges | QRTViewMode::Materials, 1)`. Reps
/// may have a mode of their own, which they take in place of the view's.
///
/// Modes that were set stay when others are added: `Shading | Edges` doesn't end Wireframe or HidingFaces. To get one mode alone,
/// call `SetViewMode(QRTViewMode::AnyForm, 0)` before. Some modes exclude each other, and then the last one that was set stays.
/// WithoutHidden shows edges and outlines by itself. Combine it with HiddenEdges at most: Shading, Edges or Outlines in the same
/// call switch it off.
///
/// The edges of wires and pipes are only the circles at their ends. Set `Outlines` with `Edges` to see their sides too.
namespace QRTViewMode {

enum Bit : int {
    Shading = 0x1,        ///< faces
    Edges = 0x2,          ///< in views that show edges alone, bodies that have none show their triangles
    Outlines = 0x4,       ///< the borders of round shapes, as seen from the camera
    Materials = 0x8,      ///< materials and their textures
    WithoutHidden = 0x10, ///< lines alone, without those behind faces; they are computed, which may take a moment
    HidingFaces = 0x20,   ///< lines alone, without those behind faces; they are drawn at once, as shaded views are
    HiddenEdges = 0x40,   ///< with WithoutHidden: hidden lines are dashed
    Wireframe = 0x80,     ///< the triangles of faces as lines
    /// Lines on faces, which WithoutHidden doesn't show. A rep with this mode of its own isn't shown.
    IsoLines = 0x100,
    FacesAlone = 0x200,
    SeeThrough = 0x400, ///< everything is half transparent
    RepsDecide = 0x800, ///< reps with a mode of their own take it in every view
    BlendedEdges = 0x1000,
    WithoutBlendedEdges = 0x2000,
    EdgesAlone = 0x4000,
    WithoutFaces = 0x8000,
    EdgesInFaceColor = 0x10000, ///< edges alone, in the colours of their faces
    WithoutLines = 0x20000,     ///< leaves out bodies that consist of wires (QRTMonoWireRep). Lines of other reps stay
    /// Leaves out axes, and planes of a QRT3DSemanticBagRep or of a QRT3DCustomRep with SetNamingContext(2).
    WithoutPlanes = 0x40000,
    WithoutPoints = 0x80000, ///< leaves out points of bodies, and marks of a QRT3DCustomRep with SetNamingContext(2)

    FormOfView = 0xFFFF, ///< all modes that a rep or a viewpoint may replace by its own
    AnyForm = 0xFFFFF
};

} // namespace QRTViewMode

namespace QRTInternal {
using enum QRTViewMode::Bit; // inside the library the names stand alone
}
