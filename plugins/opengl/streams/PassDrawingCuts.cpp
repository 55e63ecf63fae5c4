#include "opengl/streams/PassDrawing.h"

#include "clipping/CutOrder.h"

#include <algorithm>

// What cuts do to a stream, and how its solids are closed there.

namespace QRTInternal {

CutBorders PassDrawing::GetBorders() const
{
    const bool areLeftOut = _rules.areBordersOfHighlights && _stream != QRTHighlightedInDepth;
    return areLeftOut ? CutBorders::None : _rules.borders;
}

/// What lies under the mouse shows its lines in all views.
bool PassDrawing::HasBorders() const
{
    return _stream == QRTFurtiveInDepth || (GetBorders() != CutBorders::None && _rules.showsBorders);
}

void PassDrawing::OpenCut(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene)
{
    _painter.Flush();
    _cuts.Open(tree, toEye, inScene);
    UpdateView(); // what stays on the card is drawn without asking for the painter
}

void PassDrawing::CloseCut()
{
    if (!_cuts.IsAnyOpen())
        return;
    _painter.Flush();
    _cuts.Close();
    UpdateView();
}

/// Solids are drawn in stream 3, transparent ones in 5, highlighted ones in 42, furtive ones in 44. Among drawn lines open surfaces
/// end in one too.
void PassDrawing::BeginClosing()
{
    _painter.Flush();
    constexpr int WithSolids[] = {QRTSolids, QRTTransparent, QRTHighlightedInDepth, QRTFurtiveInDepth};
    const bool isHighlight = _stream == QRTHighlightedInDepth || _stream == QRTFurtiveInDepth,
               areSheets = _stream == QRTSurfaces && HasBorders();
    if (_painter.GetPasses().DrawsCutoutsAlone() || _painter.GetPasses().Draws(Pass::Drawn::Marks) ||
        _painter.GetPasses().Draws(Pass::Drawn::AllButMarks) || !(areSheets || std::ranges::count(WithSolids, _stream)))
        _cuts.PassOver();
    if (_cuts.BeginClosing(areSheets     ? KeptSections::Sheets
                           : isHighlight ? KeptSections::Highlighted
                                         : KeptSections::Solids))
        UpdateView();
}

std::span<ClosingFace> PassDrawing::FindClosingFaces()
{
    _faces.ExpectCuts();
    return GetSections().Find();
}

void PassDrawing::BeginSolid(std::uint32_t key)
{
    if (IsClosing())
        GetSections().BeginSolid(key);
    _solid = {};
    _isCut = !(key & CutOrder::StaysWhole);
}

} // namespace QRTInternal
