/*
 * Chooses the stream of the display list that the next primitives go into, and keeps it in
 * _elementType. The choice follows from the look given to SetCurrentAttribute, the material given
 * to SetCurrentMaterial, and what InheritAttributes and InheritElementType have opened for the
 * reps below. ChooseStream brings these together, and for a full list it places the piece by way
 * of GetMaterialKind and GetPieceView. Openings are counted, so each one needs a closing with the
 * End bit of its kind.
 */
#include "images/QRTTexturePixelImage.h"
#include "looks/ClearPictures.h"
#include "looks/PiecePlace.h"
#include "looks/QRTGraphicMaterial.h"
#include "looks/TakeColor.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"

// Which stream of the display list primitives go into: it follows from their look, their material, and from what the reps
// above force on them.

using QRTInternal::MaterialKind;
using QRTInternal::PieceView;
using QRTInternal::PlacePiece;
using QRTInternal::PlaceSurface;

namespace {

using enum QRTGraphicAttributeSet::Type;

constexpr int AllInDepth = 43, InFront = 47; // element types that a rep asks for

const QRTGraphicAttributeSet NoLook(0, 255);

// Called when one kind of colour opens while the other is open: the look that came first lends its
// colour and lowlight to the later one, so that both saved looks agree.
void TakeLentColor(QRTGraphicAttributeSet& inner, const QRTGraphicAttributeSet& outer)
{
    QRTInternal::TakeColor(inner, outer);
    inner.SetLowlightMode(outer.IsLowlighted());
}

} // namespace

// --- Attributes ----------------------------------------------------------------------------------------------------------

bool QRTCullingRender::IsFullList() const
{
    return _displayList->GetDisplayListType() == QRTFullDisplayList;
}

bool QRTCullingRender::ShowsOpaqueFaces() const
{
    return _opaqueFaces && _viewMode & QRTViewMode::HidingFaces;
}

/// Reps force their looks on what hangs below them: the outermost one of each kind counts, and for
/// colours that of both kinds.
void QRTCullingRender::InheritAttributes(const QRTGraphicAttributeSet* given, int mode)
{
    if (!_displayList || !given || !mode)
        return;
    using enum QRTInheritance::Kind;
    using QRTInheritance::End;
    const QRTGraphicAttributeSet& a = *given;
    PerLook& state = _inheritanceState;
    bool isChanged = false;
    // Answers true for the outermost opening alone. The first rep finds depth 0, writes its look
    // and leaves 1; a second one below it leaves 2 and writes nothing, so its look is not saved
    // either.
    const auto opens = [&](int kind, int& depth) {
        if (!(mode & kind) || depth++ > 0)
            return false;
        _displayList->AddStateInheritAttribute(a.GetColorWord(), a.GetLookWord(), kind);
        return isChanged = true;
    };
    // Only the closing that brings depth back to 0 counts: from 2, the first leaves 1 and does
    // nothing more, the second writes the end. A closing without an opening is ignored, which
    // keeps depth from going below 0.
    const auto closes = [&](int kind, int& depth) {
        if (!(mode & End(kind)) || depth == 0 || --depth > 0)
            return false;
        _displayList->AddStateInheritAttribute(a.GetColorWord(), a.GetLookWord(), End(kind));
        return isChanged = true;
    };
    if (opens(LineWidth, state.lineWidth))
        _savedLook.TakeThickness(a);
    if (opens(LineType, state.lineType))
        _savedLook.SetLineType(a.GetLineType());
    // If a rep forces red as Color and one below it blue as ASMColor, the later look takes the
    // red, since the outer rep wins across both kinds.
    if (opens(ASMColor, state.asmColor)) {
        _inheritedASMColor = a;
        if (state.color)
            TakeLentColor(_inheritedASMColor, _inheritedColor);
    }
    if (opens(Color, state.color)) {
        _inheritedColor = a;
        if (state.asmColor)
            TakeLentColor(_inheritedColor, _inheritedASMColor);
    }
    // 0 means that nothing is forced, 1 see-through, 2 opaque. GetPieceView casts this number to
    // PieceView::Opacity, so the two must keep the same values.
    if (opens(Alpha, state.alpha))
        _inheritedTransparency = a.IsTransparent() ? 1 : 2;
    opens(Highlight, state.highlight);
    opens(Background, _backgroundDepth);
    opens(Mode2D, _inheritanceDepth.mode2D);
    if (mode & Filter)
        ++state.filter;

    // Closed in the reverse order of opening, so that the entries in the display list nest when
    // one call handles several kinds.
    closes(Mode2D, _inheritanceDepth.mode2D);
    closes(Background, _backgroundDepth);
    closes(Highlight, state.highlight);
    if (closes(Alpha, state.alpha))
        _inheritedTransparency = 0;
    if (closes(Color, state.color))
        _inheritedColor = NoLook;
    if (closes(ASMColor, state.asmColor))
        _inheritedASMColor = NoLook;
    closes(LineType, state.lineType);
    closes(LineWidth, state.lineWidth);
    if (mode & End(Filter) && state.filter > 0)
        --state.filter;

    // Filter is only counted and writes nothing, so a call that changes just that, or a nested
    // depth, keeps the stream.
    if (isChanged)
        ForgetStream();
}

/// Where a view shows lines alone, the areas of a drawing are some of them: faces would have no colour there, or cover its letters.
/// Those that one sees through do neither.
void QRTCullingRender::SetCurrentAttribute(const QRTGraphicAttributeSet& attributes)
{
    // The second call gets past this test only because LineType lies below SurfaceType.
    if (_isInDrawing && attributes.GetType() >= SurfaceType && !attributes.IsTransparent()) {
        QRTGraphicAttributeSet look = attributes;
        look.SetType(LineType);
        QRTCullingRender::SetCurrentAttribute(look);
        return;
    }
    if (!_displayList || attributes == _currentAttribute)
        return;
    _elementType = ChooseStream(attributes);
    // _recordedAttribute keeps the look as given, because SetCurrentMaterial and
    // InheritElementType choose again from it; _currentAttribute may lose its transparency below.
    _recordedAttribute = _currentAttribute = attributes;
    _priority = attributes.GetPriority();
    if (ShowsOpaqueFaces() && attributes.GetType() >= SurfaceType)
        _currentAttribute.SetTransparentMode(0);
}

int QRTCullingRender::ChooseStream(const QRTGraphicAttributeSet& attributes) const
{
    const unsigned type = attributes.GetType();
    const bool is2DMode = _2DMode == QRT2DModeDim || _2DMode == QRT2DModeDimAndPick;
    // The order of these tests is their precedence. Choice by priority comes first; any other
    // override except InDepthAlone keeps the stream that _elementType holds; InDepthAlone falls
    // through and is taken up by GetPieceView.
    if (_elementTypeOverride == ByPriority)
        return _2DMode != QRT2DModeOff && _2DModeState != 1 ? _displayList->GetDefaultList(1)
                                                            : ChooseStreamByPriority(attributes);
    if (_elementTypeOverride && _elementTypeOverride != QRTInternal::InDepthAlone)
        return _elementType;
    if (is2DMode && _2DModeState == 1 && type <= LineType)
        return QRTDefault;
    const int stream = IsFullList() ? int{PlacePiece(attributes, GetMaterialKind(), GetPieceView()).stream}
                       : _furtive   ? int{QRTFurtive}
                                    : int{QRTDefault};
    // QRTDefault is exchanged for the list's own default, which is asked for separately in 2D
    // mode. The return for dimmed 2D above passes it on as it is.
    return stream == QRTDefault ? _displayList->GetDefaultList(_2DMode != QRT2DModeOff) : stream;
}

PieceView QRTCullingRender::GetPieceView() const
{
    PieceView view;
    view.opacity = static_cast<PieceView::Opacity>(_inheritedTransparency);
    view.lit = _elementTypeOverride == QRTInternal::InDepthAlone ? PieceView::LitAsItIs : PieceView::NotLit;
    view.showsMaterials = _viewMode & QRTViewMode::Materials;
    view.showsGlassOpaque = ShowsOpaqueFaces();
    view.areAllInDepth = _allElementsInZ;
    view.isFurtive = _furtive;
    return view;
}

/// That holds now. Pictures may be seen through, too.
MaterialKind QRTCullingRender::GetMaterialKind() const
{
    // Glass is tested first, so a material with a see-through texture counts as glass even if its
    // properties are not active.
    return !_currentMaterial                                     ? MaterialKind::None
           : _isMaterialSeenThrough                              ? MaterialKind::Glass
           : _currentMaterial->GetMaterialPropertiesActivation() ? MaterialKind::Opaque
                                                                 : MaterialKind::None;
}

bool QRTCullingRender::AreSurfacesSeenThrough() const
{
    const bool hidesNoLines = !(_viewMode & QRTViewMode::Materials) && _currentMaterial && _isMaterialSeenThrough;
    return (_inheritedTransparency == 1 || hidesNoLines) && !ShowsOpaqueFaces();
}

bool QRTCullingRender::IsNearSideEnough(const QRTGraphicAttributeSet& look) const
{
    const bool hasPicture =
        _viewMode & QRTViewMode::Materials && _currentMaterial && _currentMaterial->HasTextureOrEffect();
    return !hasPicture && _displayList && ChooseSurfaceStream(look) != QRTTransparent;
}

int QRTCullingRender::ChooseSurfaceStream(const QRTGraphicAttributeSet& attributes) const
{
    return PlaceSurface(attributes, GetMaterialKind(), GetPieceView());
}

/// Priorities have two streams each, the second for plain elements in front of those of the same priority.
int QRTCullingRender::ChooseStreamByPriority(const QRTGraphicAttributeSet& attributes) const
{
    const int priority = static_cast<int>(attributes.GetPriority());
    // Priority 8 gives offset 16 and priority 9 gives 19. With _advancedPriority, 7 gives 14 + 1 =
    // 15, 8 gives 16 + 2 = 18 and 9 gives 19 + 1 = 20. Offset 17 is left out, and no two
    // priorities share a stream.
    const int stream = 2 * priority + (priority <= 8 ? QRTFirstPriority : QRTFirstPriority + 1);
    switch (attributes.GetType()) {
    case LineType:
        return QRTInDepth;
    case SurfaceType:
        return QRTSurfaces;
    case SolidType:
        return QRTSolids;
    default:
        return !_advancedPriority ? stream : priority == 8 ? stream + 2 : stream + 1;
    }
}

void QRTCullingRender::InheritElementType(int type, int on)
{
    if (!_displayList)
        return;
    _elementTypeOverride = on;
    if (on) {
        const bool inDepth = _allElementsInZ;
        // Both requests ask for furtive first, so it outranks the highlight. A type that is
        // neither of them is used as the stream itself.
        if (type == AllInDepth)
            _elementType = _furtive ? (inDepth ? QRTFurtiveInDepth : QRTFurtive) : AllInDepth;
        else if (type == InFront)
            _elementType = _furtive                                      ? (inDepth ? QRTFurtiveInDepth : QRTFurtive)
                           : inDepth                                     ? QRTInDepth
                           : _inheritanceState.highlight && IsFullList() ? QRTHighlighted
                                                                         : _displayList->GetDefaultList(0);
        else
            _elementType = type;
    }
    // Copied first, so that the look outlasts whatever ForgetStream does to the member. Setting it
    // again chooses the stream under the new override, or without one if it has just ended.
    const QRTGraphicAttributeSet attributes = _recordedAttribute;
    ForgetStream();
    SetCurrentAttribute(attributes);
}

// --- Materials -------------------------------------------------------------------------------------------------------------

int QRTCullingRender::IsMaterialInDLTranspart(const QRTGraphicMaterial* material) const
{
    if (!material)
        return 0;
    // Active properties with some transparency are enough by themselves. A see-through texture
    // counts only if its function is above 1.
    if (material->GetMaterialPropertiesActivation() == 1 && material->GetCoefficient(QRTTransparency) > 0)
        return 1;
    constexpr int Decal = 1; // and 0: the texture covers what lies below it
    const QRTTexturePixelImage* const texture = material->GetTextureImage();
    return static_cast<int>(material->GetTextureFunction()) > Decal && texture && texture->IsTransparent();
}

void QRTCullingRender::SetCurrentMaterial(QRTGraphicMaterial* material)
{
    if (!_displayList)
        return;
    _currentMaterial = material;
    // For a null material IsMaterialInDLTranspart answers 0, so *material is not reached. The flag
    // must be set before the stream is chosen, since GetMaterialKind reads it.
    _isMaterialSeenThrough = IsMaterialInDLTranspart(material) &&
                             (_viewMode & QRTViewMode::Materials || QRTInternal::HidesNoLines(*material));
    // A look may be set before its material: surfaces and solids are then placed again for the new
    // one.
    if (!_elementTypeOverride && IsFullList() && !_furtive && _recordedAttribute.GetType() >= SurfaceType)
        _elementType = ChooseSurfaceStream(_recordedAttribute);
}

QRTGraphicMaterial* QRTCullingRender::SetCurrentMaterialShader(QRTGraphicMaterial* material, const QRTBoundingElement*)
{
    SetCurrentMaterial(material);
    return material && material->IsShader() ? material : nullptr;
}
