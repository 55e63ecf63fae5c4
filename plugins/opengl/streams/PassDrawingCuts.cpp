#include "opengl/streams/PassDrawing.h"

#include <algorithm>
#include <utility>

// What cuts do to a stream, and how its solids are closed there.

namespace QRTInternal {

void PassDrawing::OpenCut(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene)
{
    _painter.Flush();
    _cutLevels.push_back({!_isSilent, _isSilent});
    if (!_isSilent)
        _cuts.Push(tree, toEye, inScene);
    _isSilent |= _isClosing; // it has closed its own before
    UpdateView();            // what stays on the card is drawn without asking for the painter
}

CutBorders PassDrawing::GetBorders() const
{
    const bool areLeftOut = _hasBordersOfHighlightsAlone && _stream != QRTHighlightedInDepth;
    return areLeftOut ? CutBorders::None : _borders;
}

/// Solids are drawn in stream 3, transparent ones in 5, highlighted ones in 42, furtive ones in 44. Among drawn lines open surfaces
/// end in one too.
void PassDrawing::BeginClosing()
{
    _painter.Flush();
    // A cut within one that is being closed has closed its own before
    _isSilent |= _isClosing || _painter.DrawsCutoutsAlone() || _painter.Draws(Pass::Drawn::Marks) ||
                 _painter.Draws(Pass::Drawn::AllButMarks);
    constexpr int WithSolids[] = {QRTSolids, QRTTransparent, QRTHighlightedInDepth, QRTFurtiveInDepth};
    const bool areSheets = _stream == QRTSurfaces && HasBorders();
    _isSilent |= !areSheets && !std::ranges::count(WithSolids, _stream);
    if (_isSilent)
        return;
    _isClosing = true;
    const bool isHighlight = _stream == QRTHighlightedInDepth || _stream == QRTFurtiveInDepth;
    _sections->BeginSolids(_cuts.GetNodes(), areSheets     ? KeptSections::Sheets
                                             : isHighlight ? KeptSections::Highlighted
                                                           : KeptSections::Solids);
    UpdateView();
}

void PassDrawing::BeginSolid(std::uint32_t key)
{
    if (IsClosing())
        _sections->BeginSolid(key);
    _cutColour.reset();
    _cutPicture.reset();
    _colourOfEdges.reset();
    _walls = nullptr;
    _skipsFaces = false;
}

std::uint32_t PassDrawing::GetCutColour(std::uint32_t ofFace)
{
    if (!_cutColour)
        _cutColour = ofFace;
    return *_cutColour;
}

std::uint32_t PassDrawing::GetCutPicture(std::uint32_t ofFace)
{
    if (!_cutPicture)
        _cutPicture = ofFace;
    return *_cutPicture;
}

bool PassDrawing::HasEdgesAtCuts() const
{
    return _stream >= QRTInDepth && !_cuts.GetNodes().empty();
}

bool PassDrawing::GoOnClosing()
{
    if (!IsClosing())
        return false;
    if (!_sections->AreTold()) {
        _sections->Find();
        _hasCuts = true;
        return true;
    }
    _painter.Flush();
    _isClosing = false;
    return false;
}

void PassDrawing::CloseCut()
{
    if (_cutLevels.empty())
        return;
    _painter.Flush();
    if (_cutLevels.back().isOpen)
        _cuts.Pop();
    _isSilent = _cutLevels.back().wasSilent;
    _cutLevels.pop_back();
    UpdateView();
}

} // namespace QRTInternal
