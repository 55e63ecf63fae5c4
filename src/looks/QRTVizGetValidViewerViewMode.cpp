/*
 * Makes view modes consistent by adding the bits that a mode needs and clearing those that it
 * rules out. QRTVizGetValidViewerViewMode does the work: it joins the implied bits, the mode and
 * the extra bits, then clears conflicts in a fixed order. Conflicts are looked up in the mode, so
 * its bits mostly win over those of the extra. The other functions call it with chosen arguments
 * and compare what went in with what came out. All of them work on their arguments alone and keep
 * no state.
 */
#include "looks/QRTVizGetValidViewerViewMode.h"

#include "looks/ViewModes.h"

#include <initializer_list>

using enum QRTViewMode::Bit;

namespace {

/// Ways to draw a whole scene; each rules the others out.
constexpr int Styles = Wireframe | FacesAlone | SeeThrough | EdgesAlone | EdgesInFaceColor;

// Any one of these bits needs faces, so Shading comes with it: Materials (0x8) alone becomes 0x9.
constexpr int ImplyFaces = Materials | HidingFaces | Wireframe | FacesAlone | SeeThrough;
constexpr int ImplyEdges =
    HidingFaces | BlendedEdges | WithoutBlendedEdges | EdgesAlone | WithoutFaces | EdgesInFaceColor;
constexpr int NotWithoutHidden = Shading | Edges | Outlines | Materials | HidingFaces | Styles | IsoLines | RepsDecide |
                                 BlendedEdges; // what brings faces back

/// In this order: a bit that is asked for switches others off.
constexpr struct
{
    // One bit of `asked` is enough to clear all of `excluded`.
    int asked, excluded;
} exclusions[] = {
    {Edges | Outlines, FacesAlone},
    {Wireframe, (Styles & ~Wireframe) | Materials | HidingFaces | HiddenEdges | RepsDecide},
    {IsoLines, FacesAlone | SeeThrough | EdgesAlone | RepsDecide},
    {HiddenEdges, Styles},
    {Materials, Styles | HidingFaces},
    {HidingFaces, Styles | Materials},
    {WithoutHidden, NotWithoutHidden | WithoutBlendedEdges},
    {FacesAlone, Edges | Outlines | Materials | HidingFaces | HiddenEdges | Wireframe | IsoLines | SeeThrough |
                     RepsDecide | BlendedEdges | WithoutBlendedEdges | EdgesAlone},
    {SeeThrough, (Styles & ~SeeThrough) | Materials | HidingFaces | HiddenEdges | IsoLines | RepsDecide},
    {EdgesAlone, Shading | Outlines | Materials | HidingFaces | HiddenEdges | Wireframe | IsoLines | FacesAlone |
                     SeeThrough | RepsDecide},
    {Shading, EdgesAlone | EdgesInFaceColor},
    {Outlines, EdgesAlone | EdgesInFaceColor},
    {EdgesInFaceColor,
     Shading | Outlines | Materials | HidingFaces | HiddenEdges | Wireframe | SeeThrough | RepsDecide},
};

int GetImpliedBits(int mode, int extra)
{
    // Together with WithoutHidden from the extra bits, HiddenEdges only dashes computed lines and
    // needs no faces.
    const bool showsHidden = mode & HiddenEdges && !(extra & WithoutHidden);
    return (mode & ImplyFaces || showsHidden ? Shading : 0) | (mode & ImplyEdges || showsHidden ? Edges : 0) |
           (mode & HidingFaces ? Outlines : 0);
}

int GetPossibleBits(int mode, int extra)
{
    int taken = mode;
    // With Shading go the modes that build on it: for mode 0x1 and extra 0xA, Materials is dropped
    // and 0x2 is the answer.
    if (mode & Shading)
        taken |= ImplyFaces | HiddenEdges;
    if (taken & Edges)
        taken |= ImplyEdges | HiddenEdges | WithoutLines | WithoutPlanes | WithoutPoints;
    if (taken & Outlines)
        taken |= HidingFaces;
    // HiddenEdges without WithoutHidden needs faces and edges, so the answer may have bits that
    // the caller didn't pass: mode 0x10 and extra 0x40 give 0x43.
    if (taken & WithoutHidden && extra & HiddenEdges)
        extra |= Shading | Edges;
    return extra & ~taken;
}

} // namespace

int QRTVizGetValidViewerViewMode(int mode, int complete, int extra)
{
    if (!complete)
        return GetPossibleBits(mode, extra);
    int result = GetImpliedBits(mode, extra) | mode | extra;
    const auto exclude = [&](int bits) {
        // Clearing the bit in the mode too keeps it from switching others off in a later rule.
        result &= ~bits;
        mode &= ~bits;
    };
    if (mode & WithoutBlendedEdges)
        exclude(BlendedEdges | FacesAlone);
    else if (mode & BlendedEdges)
        exclude(WithoutBlendedEdges | FacesAlone);
    // This runs before the table, whose rule for WithoutHidden would otherwise clear the faces and
    // edges that were asked for. Mode 0x51 thus becomes 0x43, while 0x50 has nothing that brings
    // faces back and stays 0x50.
    if (mode & NotWithoutHidden || (mode & WithoutBlendedEdges && !(result & WithoutHidden))) {
        if (result & HiddenEdges) {
            result |= Shading | Edges;
            mode |= Shading | Edges;
        }
        exclude(WithoutHidden);
    }
    // Of two bits that exclude each other, the one with the earlier rule wins. What the loser
    // implied may stay: Materials with HidingFaces (0x28) ends as 0xF.
    for (const auto& rule : exclusions)
        if (mode & rule.asked)
            exclude(rule.excluded);
    // Here an extra bit wins over the mode: RepsDecide with an extra IsoLines leaves IsoLines
    // alone.
    if (mode & RepsDecide && result & (Styles | WithoutHidden | IsoLines))
        result &= ~RepsDecide;
    return result;
}

int QRTVizGetValidRepFilterViewMode(int mode, int complete, int extra)
{
    constexpr int Nothing = IsoLines; // of the rep is shown
    // The bit is taken out before the check and put back after it, since its rule would clear
    // others, such as RepsDecide.
    return mode == 0 ? 0 : QRTVizGetValidViewerViewMode(mode & ~Nothing, complete, extra) | (mode & Nothing);
}

void QRTVizGetIncompatibleAndRemovedViewModes(int mode, int viewerMode, int& incompatible, int& removed)
{
    incompatible = removed = 0;
    const auto valid = static_cast<unsigned>(QRTVizGetValidViewerViewMode(viewerMode, 1, 0));
    // Takes the lowest set bit in each round, until none is left.
    for (unsigned rest = valid; rest; rest &= rest - 1) {
        const int bit = static_cast<int>(rest & -rest), both = QRTVizGetValidViewerViewMode(mode, 1, bit);
        // With Wireframe against a viewer of 0x9, Shading fits, but Materials is lost and goes to
        // `removed`. A mode of 0 has no bit that could survive, so every bit of the viewer counts
        // as incompatible.
        if (!(both & mode))
            incompatible |= bit;
        else if (!(both & bit))
            removed |= bit;
    }
}

QRTVizViewModesFeedback QRTVizValidateRepFilterViewerViewMode(int filterMode, int viewerMode)
{
    using Feedback = QRTVizViewModesFeedback;
    const int filter = QRTVizGetValidViewerViewMode(filterMode, 1, 0);
    if (filterMode & ~filter)
        return {Feedback::FilterIsInvalid, filter};
    const int viewer = QRTVizGetValidRepFilterViewMode(viewerMode, 1, 0);
    if (viewerMode & ~viewer)
        return {Feedback::ViewerIsInvalid, viewer};
    const bool hasIsoLines = viewer & IsoLines, lacksOutlines = viewer & Outlines && !(filter & Outlines);
    // A viewer mode of 0 agrees with any valid filter. IsoLines in the viewer make missing
    // outlines unimportant.
    if (viewerMode == 0 || (filter & RepsDecide && (hasIsoLines || !lacksOutlines)))
        return {Feedback::Agree, 0};

    const int missing = (filter & RepsDecide ? 0 : RepsDecide) | (!hasIsoLines && lacksOutlines ? Outlines : 0);
    int possible = 0;
    // Each bit is tried as the mode with the filter as extra, and is possible if it survives. A
    // Wireframe filter makes RepsDecide fail, so the answer is Exclude with 0x800.
    for (const int bit : {int{RepsDecide}, int{Outlines}})
        possible |= QRTVizGetValidViewerViewMode(bit, 1, filter) & bit;
    if (missing & ~possible)
        return {Feedback::Exclude, missing & ~possible};
    return missing ? Feedback{Feedback::MayBeAdded, missing} : Feedback{Feedback::NothingToAdd, 0};
}
