#include "opengl/streams/PassDrawing.h"

#include "clipping/CutOrder.h"
#include "opengl/gl/DrawState.h"
#include "opengl/sections/CutEdges.h"
#include "opengl/shaders/ShaderTexts.h"
#include "opengl/sheets/PlaceOnView.h"
#include "primitives3d/QRT3DBoundingGP.h"

#include <algorithm>
#include <span>
#include <utility>

// What cuts do to a stream, and how its solids are closed there.

namespace QRTInternal {

void PassDrawing::OpenCut(const QRTSectionTree& tree, const WayToEye& toEye, const QRTSectionTree& inScene)
{
    _painter.Flush();
    _cutLevels.push_back({!_isSilent, _isSilent});
    if (!_isSilent)
        _cuts.Push(tree, toEye, inScene);
    _isSilent |= HasSections() && IsClosing(); // it has closed its own before
    UpdateView();                              // what stays on the card is drawn without asking for the painter
}

Painter::CapLines PassDrawing::GetCapLines() const
{
    const bool areLeftOut = _hasCapLinesOfHighlightsAlone && _stream != QRTHighlightedInDepth;
    return areLeftOut ? Painter::CapLines::Later : _capLines;
}

/// Solids are drawn in stream 3, transparent ones in 5, highlighted ones in 42, furtive ones in 44. Among drawn lines open surfaces
/// end in one too.
void PassDrawing::BeginClosing()
{
    _painter.Flush();
    // A cut within one that is being closed has closed its own before
    _isSilent |= !_caps.empty() || _painter.DrawsCutoutsAlone() || (_painter.DrawsBacksAlone() && !HasSections()) ||
                 _painter.Draws(Pass::Drawn::Marks) || _painter.Draws(Pass::Drawn::AllButMarks);
    if (_isSilent)
        return;
    constexpr int WithSolids[] = {QRTSolids, QRTTransparent, QRTHighlightedInDepth, QRTFurtiveInDepth};
    if (HasSections()) {
        const bool areSheets = _stream == QRTSurfaces && HasCapLines();
        _isSilent = !areSheets && !std::ranges::count(WithSolids, _stream);
        if (_isSilent)
            return;
        _caps.emplace_back();
        const bool isHighlight = _stream == QRTHighlightedInDepth || _stream == QRTFurtiveInDepth;
        _sections->BeginSolids(_cuts.GetNodes(), areSheets     ? KeptSections::Sheets
                                                 : isHighlight ? KeptSections::Highlighted
                                                               : KeptSections::Solids);
        UpdateView();
        return;
    }
    const bool hasLines = (QRTSolids <= _stream && _stream <= QRTTransparent) || _stream == QRTHighlightedInDepth;
    if (_stream == QRTHighlightedInDepth && !std::exchange(_hasOwnCapLines, true))
        _painter.ForgetCapOutlines();
    _painter.SetCapLines(hasLines ? GetCapLines() : Painter::CapLines::None, AreCapLinesBlack());
    _cuts.BeginClosing();
    _faces = FindFaces(_cuts.GetPlanes(), _cuts.GetNodes(), _scene.Get().projection);
    if (std::ranges::count(WithSolids, _stream))
        FindCaps();
    if (_painter.OutlinesCaps())
        _caps.emplace_back().place = _scene.Get().GetPlace();
    if (_stream == QRTHighlightedInDepth)
        std::ranges::reverse(_caps); // it begins with the last one of solids, which may lie on top
    if (_caps.empty())
        _isSilent = true;
    else
        BeginCap();
}

/// The last one comes first: so the farthest layer does.
void PassDrawing::FindCaps()
{
    std::vector<CutStack::Cap> found;
    for (CutStack::Cap& cap : _cuts.GetCaps(_scene.Get(), _faces, _stream == QRTTransparent)) {
        int layers = 1;
        if (cap.hasLayers) {
            _caps = {cap};
            FindClosed();
            UpdateView();
            layers = _painter.CountCapLayers(GetCapFaces());
        }
        for (cap.layer = layers; cap.layer-- > 0;)
            found.push_back(cap);
    }
    _caps = std::move(found);
}

CapPainter::Faces PassDrawing::GetCapFaces() const
{
    const CutStack::Cap& cap = _caps.back();
    return {cap.place, cap.planes.size() > 1 ? static_cast<int>(cap.corners.size()) : 0, cap.layer};
}

/// Highlighted ones have the lowest numbers: they cover themselves.
constexpr std::uint32_t NumbersOfHighlights = CutOrder::Prime / 4;

/// The same one has the same number whenever the content comes again. Among glass, highlighted ones come with all others.
void PassDrawing::BeginSolid(std::uint32_t key, bool isHighlighted)
{
    if (HasSections() && IsClosing())
        _sections->BeginSolid(key);
    if (IsClosing())
        _cutOrder = CutOrder::AddNumber(
            key, CountSolids(1) - (isHighlighted && _stream == QRTTransparent ? NumbersOfHighlights : 0));
    else if (HasEdgesAtCuts())
        _cutOrder = key;
    _cutColour.reset();
    _cutPicture.reset();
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

void PassDrawing::CountSolidsAnew()
{
    _solidCount = _stream == QRTHighlightedInDepth ? 0 : NumbersOfHighlights;
}

/// Of other cuts than the last one highlighted parts and glass ask what lies on top.
void PassDrawing::ExpectOnCaps(bool highlights, bool glass)
{
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    const PixelRectangle part = CardState::Get().part;
    const float pixels = static_cast<float>(part.x + part.width) * static_cast<float>(part.y + part.height);
    const int most = CapLayers::GetMostCaps(pixels * static_cast<float>(std::max(samples, 1)));
    _mostClosedCuts = highlights || glass ? most : 1;
    _areCapsHighlighted = highlights;
}

/// Solids may lie on top of glass that the same cut ends, and of highlighted ones, where they show already. These cover glass, which
/// therefore has a place of its own.
CapPainter::Former PassDrawing::FindFormer(const ClosedCut& now) const
{
    using enum CapPainter::Former::Kind;
    const bool isHighlight = now.stream == QRTHighlightedInDepth, isGlass = now.stream == QRTTransparent;
    const int count = static_cast<int>(_closedCuts.size());
    int solids = count; // none
    for (int place = 0; place < count && solids != _lastClosed; ++place) {
        const ClosedCut& known = _closedCuts[place];
        if (known.nodes != now.nodes || known.planes != now.planes || known.layer != now.layer)
            continue;
        if (isHighlight && known.stream != QRTTransparent)
            return {known.stream != now.stream ? Drawn : Same, place};
        if (isGlass && known.stream != QRTTransparent)
            solids = place;
        else if (!isHighlight && (place == _lastClosed || known.stream == now.stream))
            return {place == _lastClosed ? Same : Other, place};
    }
    if (solids < count)
        return {Drawn, _areCapsHighlighted && count < _mostClosedCuts ? count : solids, solids};
    return {Other, std::min(count, _mostClosedCuts - 1)};
}

void PassDrawing::BeginCap()
{
    _expected = {};
    CountSolidsAnew();
    FindClosed();
    UpdateView();
    if (_scene.Get().capPlaneCount + _scene.Get().capEdgeCount == 0) { // rims alone: what lies on top stays known
        _painter.BeginCap({}, GetCapFaces());
        return;
    }
    ClosedCut now{_cuts.GetNodes(), _caps.back().planes, _caps.back().layer, _stream};
    const CapPainter::Former former = FindFormer(now);
    _painter.BeginCap(former, GetCapFaces());
    _lastClosed = former.place;
    _closedCuts.resize(std::max<std::size_t>(_closedCuts.size(), _lastClosed + 1));
    _closedCuts[_lastClosed] = std::move(now);
    _hasCaps = true;
}

CutLeaves PassDrawing::FindCutLeaves(const WayToEye& toEye) const
{
    if (_caps.empty() || HasSections())
        return {_cuts.GetPlanes(), toEye.GetMatrix()};
    const CutStack::Cap& cap = _caps.back();
    const std::span rims = std::span(_closed).first(2 * static_cast<std::size_t>(_scene.Get().capRimCount));
    return {_cuts.GetPlanes(), cap.planes.empty() ? rims : cap.rims, _closedEdges, GetBeside(_scene.Get(), cap.place),
            toEye.GetMatrix()};
}

/// In which solids or their borders end.
std::vector<View::Four> PassDrawing::GetClosedPlanes() const
{
    if (!_caps.back().planes.empty())
        return _caps.back().planes;
    std::vector<View::Four> planes;
    for (std::size_t i = 0; i < static_cast<std::size_t>(_scene.Get().capRimCount); ++i)
        planes.push_back(_closed[2 * i]);
    for (const CutEdge& edge : _closedEdges)
        planes.push_back(edge.first);
    return planes;
}

/// Faces of one solid share their points.
bool PassDrawing::ExpectInCap(QRT3DBoundingGP& surface, const WayToEye& toEye)
{
    if (!IsClosing() || HasSections())
        return false;
    const void* const buffer = surface.GetVertexBuffer();
    const std::pair now(buffer ? buffer : &surface, toEye);
    if (_expected == now)
        return true;
    int allocated = 0, count = 0;
    float* points = nullptr;
    surface.GetVertices(&allocated, &points, &count);
    const bool isKnown = points && count > 0;
    if (isKnown) {
        const Affine matrix = toEye.GetMatrix();
        const std::span<const float> all(points, static_cast<std::size_t>(count));
        _painter.ExpectInCap(PlaceOnView(_scene.Get(), matrix).Find(FindSlices(GetClosedPlanes(), all, matrix)));
        _expected = now;
    }
    surface.ClearVertices(&allocated, &points, &count);
    return isKnown;
}

/// As a rule many of them lie where others do. Large ones may be long, and cut across.
void PassDrawing::ExpectInCap(const QRTLeafRun& leaves, const WayToEye& toEye)
{
    constexpr int Large = 1 << 16; // pixels
    const PlaceOnView places(_scene.Get(), toEye.GetMatrix());
    const PixelRectangle known = _painter.GetCapPlace();
    const QRTLeafBounds& bounds = leaves.block->bounds;
    const PixelRectangle all = places.Find(bounds.center, bounds.outerRadius);
    if ((all | known) == known)
        return;
    PixelRectangle place;
    const QRTSphereArray& spheres = leaves.block->spheres;
    for (std::uint32_t i = 0; i < leaves.chosen.count; ++i) {
        const std::uint32_t leaf = leaves.chosen[i];
        PixelRectangle part = places.Find(spheres.GetCenter(leaf), spheres.GetRadius(leaf));
        if (std::int64_t{part.width} * part.height > Large && (place | part) != place) {
            const Affine leafToEye = Affine::FromRows(leaves.block->matrices[leaf].GetMatrix()) * toEye.GetMatrix();
            const std::vector<std::span<const float>> surfaces = GetSurfacePoints(leaves.block->GetContent(leaf));
            PixelRectangle slices;
            for (const std::span<const float> points : surfaces)
                slices = slices | places.Find(FindSlices(GetClosedPlanes(), points, leafToEye));
            part = surfaces.empty() ? part : part & slices;
        }
        place = place | part;
    }
    _painter.ExpectInCap(place & all);
}

bool PassDrawing::HasEdgesAtCuts() const
{
    return _stream >= QRTInDepth && !_cuts.GetNodes().empty();
}

bool PassDrawing::GoOnClosing()
{
    if (_isSilent || _caps.empty())
        return false;
    if (HasSections()) {
        if (!_sections->AreTold()) {
            _sections->Find();
            _hasCaps = true;
            return true;
        }
        _painter.Flush();
        _caps.clear();
        return false;
    }
    CountSolidsAnew();
    if (!_painter.EndCap())
        return true;
    _caps.pop_back();
    if (_caps.empty())
        return false;
    BeginCap();
    return true;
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

/// Which planes and edges the card needs for it.
void PassDrawing::FindClosed()
{
    View& view = _scene.Change();
    _closed.clear();
    _closedEdges.clear();
    _closedNodes = _cuts.GetNodes().size();
    if (const CutStack::Cap& cap = _caps.back(); !cap.planes.empty()) {
        if (cap.planes.size() > 1)
            _closed.push_back(cap.front);
        _closed.insert(_closed.end(), cap.planes.begin(), cap.planes.end());
        view.capPlaneCount = static_cast<int>(_closed.size());
        view.capRimCount = view.capEdgeCount = 0;
        if (_painter.OutlinesCaps()) { // their rims too, as far as solids on top leave them
            _closed.insert(_closed.end(), cap.rims.begin(), cap.rims.end());
            view.capRimCount = static_cast<int>(cap.planes.size());
        }
        if (cap.planes.size() > 1)
            _closed.insert(_closed.end(), cap.corners.begin(), cap.corners.end());
        return;
    }
    const std::vector<CutPlane>& planes = _cuts.GetPlanes();
    const bool isOpen = _stream == QRTSurfaces;
    for (std::size_t i = 0; i < planes.size(); ++i)
        if (!_faces[i].faces.empty() &&
            (isOpen || !CutStack::HasCap(_faces[i], view.IsPerspective(), _stream == QRTTransparent)))
            _closed.insert(_closed.end(), {planes[i].plane, _faces[i].FindStrip()});
    if (!isOpen)
        _closedEdges = FindEdges(planes, _faces, view.projection);
    view.capPlaneCount = 0;
    view.capRimCount = static_cast<int>(_closed.size() / 2);
    view.capEdgeCount = static_cast<int>(_closedEdges.size());
    for (const CutEdge& edge : _closedEdges)
        _closed.insert(_closed.end(), {edge.from, edge.to, edge.first, edge.second});
}

} // namespace QRTInternal
