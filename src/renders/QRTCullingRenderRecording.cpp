/*
 * Turns the calls of the drawing walk into entries of the display list. Modes become state entries
 * for the streams they concern, cuts become brackets around what is drawn between their two calls,
 * and primitives become geometry in the stream that _elementType names. A primitive first passes
 * IsRecorded, then RecordLook sets attributes and material, and its own entry follows. Cuts are
 * also kept in _openCuts and _sections, which have to stay in step with the brackets. Without a
 * display list nothing is recorded.
 */
#include "card/QRTDriver.h"
#include "clipping/QRTVisClippingPlanes.h"
#include "clipping/l_QRTVisClippingSectionsFilter.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTGraphicMaterial.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DEdgeGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DMirrorGP.h"
#include "primitives3d/QRT3DPlanarFaceGP.h"
#include "renders/QRTCullingRender.h"
#include "renders/QRTPooledDisplayList.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <bit>

// What goes into the display list. QRTCullingRenderStreams.cpp tells into which of its streams.

namespace {

constexpr int OutsideBackground = 2; // of the background's view mode: what is part of the background is hidden

using Streams = QRTDisplayList::Streams;
constexpr Streams Only(int stream)
{
    return QRTDisplayList::Only(stream);
}

/// Where the material of a surface counts.
constexpr Streams Priorities = ((Only(QRTLastPriority + 1) - 1) & ~(Only(QRTFirstPriority) - 1)) & ~Only(QRTDefault);
// RecordLook gives the current material to these streams. The range in Priorities comes from a
// subtraction: if the first were 4 and the last 6, bits 0 to 6 without bits 0 to 3 would leave 4,
// 5 and 6.
constexpr Streams WithMaterial = QRTDisplayList::Surfaces | Priorities | Only(QRTFlat);
constexpr Streams Furtive = Only(QRTFurtiveInDepth) | Only(QRTFurtive);
// Changes of quality and refinement go to these streams.
constexpr Streams Refined = QRTDisplayList::Surfaces | Only(QRTInDepth) | Only(QRTHiddenEdges) |
                            Only(QRTHighlightedInDepth) | Only(QRTHighlighted) | Only(QRTFurtiveInDepth) |
                            Only(QRTDefault);
// The copies that RecordSurface makes for the occlusion maps lie here.
constexpr Streams Occluders = Only(QRTOccluderSolids) | Only(QRTOccluderSurfaces);
// What a section filter cuts when it doesn't cut all.
constexpr Streams Sectioned = QRTDisplayList::Surfaces | Only(QRTInDepth) | Only(QRTHiddenEdges) |
                              Only(QRTHighlightedInDepth) | Only(QRTHighlighted);

/// Highlighted and furtive parts offer their faces for outlines alone, which other renders know.
bool IsForOutline(int stream, int viewMode)
{
    using namespace QRTViewMode;
    // Outlines must be on and shading off: with both on, the faces are wanted for themselves and
    // are recorded.
    return (stream == QRTHighlightedInDepth || stream == QRTFurtiveInDepth) &&
           (viewMode & (Outlines | Shading)) == Outlines;
}

template <class Primitive>
const void* GetAddress(const Primitive& primitive)
{
    return &primitive;
}
// For a pointer this overload is the more specialised one and wins. Without it the address of the
// parameter itself would be recorded, which is gone after the call.
template <class Primitive>
const void* GetAddress(Primitive* primitive)
{
    return primitive;
}

} // namespace

// --- Modes -------------------------------------------------------------------------------------------------------------------

QRTVizVertexBuffer* QRTCullingRender::SetCurrentVertexBuffer(QRTVizVertexBuffer* buffer)
{
    // The comparison needs the former buffer, so it comes before the base class takes over the new
    // one.
    if (_displayList && buffer != _currentVertexBuffer)
        _displayList->AddSpecialState(QRTDisplayList::Drawn, buffer, QRTVertexBuffer);
    return QRTRepRender::SetCurrentVertexBuffer(buffer);
}

void QRTCullingRender::SetInside(int inside)
{
    if (!_displayList || inside == _inside)
        return;
    // The state is followed while recording, but leaves an entry only if the driver's switch is
    // on.
    _inside = inside;
    static constinit QRTDriverSwitch tellsInside(150);
    if (tellsInside.IsOn())
        _displayList->AddSpecialState(QRTDisplayList::Drawn, inside, QRTInside);
}

void QRTCullingRender::SetFurtive(int furtive)
{
    // Any value but 0 makes what follows furtive; 2 also leaves a flag in the list.
    _furtive = furtive != 0;
    if (!_displayList)
        return;
    constexpr int Marked = 2;
    if (furtive == Marked)
        _displayList->AddSpecialState(QRTDisplayList::Drawn, Marked, QRTFurtiveFlag);
    // The furtive state and the mode that puts all in depth together name the stream. Furtive
    // parts go to QRTFurtiveInDepth or QRTFurtive, others to QRTInDepth or back to the default of
    // the list. The stream chosen before is forgotten, as it belonged to the former state.
    _elementType = _furtive ? (_allElementsInZ ? QRTFurtiveInDepth : QRTFurtive)
                            : (_allElementsInZ ? static_cast<int>(QRTInDepth) : _displayList->GetDefaultList(0));
    ForgetStream();
}

void QRTCullingRender::SetAllElementInZMode(int on)
{
    QRTRepRender::SetAllElementInZMode(on);
    if (!_displayList)
        return;
    _displayList->AddSpecialState(Only(QRTDefault), on, QRTAllElementsInZ);
    ForgetStream();
}

void QRTCullingRender::SetPolygonMode(int mode)
{
    // The mode reaches just the stream of the present element type, so that type has to be set
    // first. The colour mask works the same way, while polygon offset and clipping mode go to all
    // that is drawn.
    if (_displayList)
        _displayList->AddSpecialState(Only(_elementType), mode, QRTPolygonMode);
}

void QRTCullingRender::SetPolygonOffset(int on)
{
    if (_displayList)
        _displayList->AddSpecialState(QRTDisplayList::Drawn, on, QRTPolygonOffset);
}

void QRTCullingRender::SetClippingMode(int mode)
{
    if (_displayList)
        _displayList->AddSpecialState(QRTDisplayList::Drawn, mode, QRTClippingMode);
}

void QRTCullingRender::SetColorMask(int mask)
{
    if (_displayList)
        _displayList->AddSpecialState(Only(_elementType), mask, QRTColorMask);
}

void QRTCullingRender::SetQuality(float quality)
{
    QRTRepRender::SetQuality(quality);
    // The bits of the float are stored, not its rounded value: 0.5 goes in as 0x3F000000 and can
    // be read back exactly.
    if (_displayList)
        _displayList->AddSpecialState(Refined, std::bit_cast<std::uint32_t>(quality), QRTQuality);
}

void QRTCullingRender::ActivateRefinement(unsigned mode)
{
    // An unchanged mode leaves no entry. The test comes before the base class is told, while
    // _refinement still holds the former mode.
    if (_displayList && mode != _refinement)
        _displayList->AddSpecialState(Refined, mode, QRTRefinement);
    QRTRepRender::ActivateRefinement(mode);
}

void QRTCullingRender::PushToleranceScale(float scale)
{
    QRTRepRender::PushToleranceScale(scale);
    // The scale has to fit into an integer, and the sign tells how to read it. From 1 upwards it
    // is rounded, so 2.6 becomes 3; below 1 it is stored as negative millionths, so 0.25 becomes
    // -250000.
    constexpr float Millionth = 1e6f;
    if (_displayList)
        _displayList->AddSpecialState(
            QRTDisplayList::Drawn, static_cast<int>(scale >= 1 ? scale + 0.5f : -scale * Millionth), QRTToleranceScale);
}

void QRTCullingRender::PopToleranceScale(float former)
{
    // There is no stack here: the caller keeps the former scale and hands it back, and it is
    // recorded like a new one.
    PushToleranceScale(former);
}

// --- Cuts ----------------------------------------------------------------------------------------------------------------------

/// What is cut away hides nothing.
Streams QRTCullingRender::GetCutStreams(Streams furtive, Streams usual) const
{
    // Furtive parts have streams of their own, and the cut is then confined to those. Otherwise
    // the copies for the occlusion maps must be cut too, or they would still cover what the cut
    // lays open.
    return _furtive ? furtive : _occluderCopies ? usual | Occluders : usual;
}

void QRTCullingRender::OpenCutOf(QRTSectionTree tree)
{
    // The cut is noted even without a 3D viewpoint, because its removal takes one entry away in
    // any case. The inverted product leads from the scene to the coordinates in which the tree was
    // given.
    OpenCut& cut = _openCuts.emplace_back(std::move(tree));
    GetProduct().GetInvertedMatrix(cut.fromScene);
    if (!_viewpoint3D)
        return;
    const QRTMathPoint eye(cut.fromScene * _viewpoint3D->GetOrigin());
    // The distance is measured in the coordinates of the tree and brought back to those of the
    // scene. If the matrix enlarges ten times, 50 there are 5 here. With unequal scalings the
    // largest one gives the lowest value, so the distance isn't overstated.
    _displayList->NoteCut(static_cast<float>(cut.tree.GetDistance(eye)) / cut.fromScene.GetLargestScaling());
}

void QRTCullingRender::AddClippingPlanes(const float* record)
{
    if (!_displayList || !record)
        return;
    // The planes are made anew in the arena of the list, so the entries don't refer to the
    // caller's record. Both ends of the bracket carry the same value.
    const std::uint64_t value =
        QRTDisplayList::AsValue(_displayList->GetArena().Make<QRTVisClippingPlanes>(QRTVisClippingPlanes::Of(record)));
    _displayList->Open(QRTDisplayList::Bracket::ClippingPlanes, {value, QRTClippingPlanes},
                       {value, QRTEndClippingPlanes}, GetCutStreams(Furtive, QRTDisplayList::Drawn));
    OpenCutOf(QRTSectionTree::Of(QRTVisClippingPlanes::Of(record)));
}

void QRTCullingRender::RemoveClippingPlanes(const float* record)
{
    if (!_displayList || !record)
        return;
    // The record isn't compared with the one that was added: the innermost bracket is closed.
    // Planes and sections share _openCuts, so they must be removed in the reverse order of their
    // coming.
    _displayList->Close(QRTDisplayList::Bracket::ClippingPlanes);
    if (!_openCuts.empty())
        _openCuts.pop_back();
}

void QRTCullingRender::AddClippingSections(l_QRTVisClippingSectionsFilter* filter)
{
    if (!_displayList || !filter)
        return;
    // The filter itself goes into the list, not a copy of it, so it has to live as long as the
    // list is used.
    const std::uint64_t value = QRTDisplayList::AsValue(filter);
    // The sub-bracket of the outer sections is closed first, so that the new bracket doesn't open
    // inside it. At the end a sub-bracket is opened for the filter that is now the innermost.
    _displayList->Close(QRTDisplayList::Bracket::SubClippingSections);
    _displayList->Open(
        QRTDisplayList::Bracket::ClippingSections, {value, QRTClippingSections}, {value, QRTEndClippingSections},
        filter->CutsAll() ? GetCutStreams(Furtive, QRTDisplayList::Drawn) : GetCutStreams(Only(QRTFurtive), Sectioned));
    _sections.push_back(filter);
    OpenCutOf(filter->GetTree());
    ReopenSubSections();
}

void QRTCullingRender::RemoveClippingSections(l_QRTVisClippingSectionsFilter*)
{
    if (!_displayList || _sections.empty())
        return;
    // The argument isn't looked at: the sections added last are taken away. The sub-bracket lies
    // inside and is closed before its sections, and the filter that is then the last gets a new
    // one.
    _sections.pop_back();
    _openCuts.pop_back();
    _displayList->Close(QRTDisplayList::Bracket::SubClippingSections);
    _displayList->Close(QRTDisplayList::Bracket::ClippingSections);
    ReopenSubSections();
}

/// The driver then closes whatever is cut, also blocks and transparent parts.
bool QRTCullingRender::CutsAllAtOnce()
{
    // The support is asked once, and the answer serves all renders from then on.
    static const bool cuts = IsClippingSectionsSupported() != 0;
    return cuts;
}

bool QRTCullingRender::SplitsSections() const
{
    // Splitting is needed only where sections are open, the driver can't cut all at once, and
    // transparent surfaces may appear, by materials or by the transparency mode.
    return !_sections.empty() && !CutsAllAtOnce() && !_furtive && !(_viewMode & QRTViewMode::HidingFaces) &&
           (_viewMode & QRTViewMode::Materials || _support->GetTransparencyMode());
}

/// Transparent surfaces are cut one by one, so that their caps come in the right order.
void QRTCullingRender::ReopenSubSections()
{
    if (!SplitsSections())
        return;
    const std::uint64_t value = QRTDisplayList::AsValue(_sections.back());
    // Closing and opening in a row starts a new bracket. As RecordSurface calls this after each
    // transparent surface, two surfaces A and B end up in one bracket each.
    _displayList->Close(QRTDisplayList::Bracket::SubClippingSections);
    _displayList->Open(QRTDisplayList::Bracket::SubClippingSections, {value, QRTSubClippingSections},
                       {value, QRTEndSubClippingSections}, Only(QRTTransparent));
}

Streams QRTCullingRender::GetScissorStreams() const
{
    return GetCutStreams(Furtive, QRTDisplayList::Drawn);
}

void QRTCullingRender::DrawScissor(float* polygon, const QRTGraphicAttributeSet& attributes)
{
    if (!_displayList || !polygon)
        return;
    // The first number tells whether there is a border. If so, the attributes go along to draw it;
    // if not, the polygon alone makes up the bracket.
    const bool hasBorder = polygon[0] >= 1;
    if (hasBorder)
        _displayList->OpenScissor(polygon, attributes, GetScissorStreams());
    else
        _displayList->Open(QRTDisplayList::Bracket::Scissor, {QRTDisplayList::AsValue(polygon), QRTScissor},
                           {0, QRTEndScissor}, GetScissorStreams());
    if (hasBorder && _viewport2D && IsRecorded(Lines)) // it is seen also where nothing inside is in sight
        _displayList->AddBrackets(ChooseStream(attributes));
}

void QRTCullingRender::EndDrawScissor()
{
    if (_displayList)
        _displayList->Close(QRTDisplayList::Bracket::Scissor);
}

// --- Primitives ------------------------------------------------------------------------------------------------------------------

/// Without lines only what hides others is wanted: the areas of marks and drawings belong to their lines.
bool QRTCullingRender::IsRecorded(Kind kind) const
{
    // A surface in a stream beyond QRTTransparent is switched off together with Lines instead of
    // Surfaces. Since a missing display list gives false as well, callers may use the list once
    // this is true.
    const bool isArea = kind == Surfaces && _elementType > QRTTransparent;
    return _displayList && !(_switchedOff & (isArea ? Lines : kind)) &&
           !(_switchedOff & Transparent && _elementType == QRTTransparent) &&
           !(_backgroundDepth > 0 && _background3DViewMode & OutsideBackground);
}

/// Comes before whatever is recorded for the next primitive, so that nothing comes between the two.
void QRTCullingRender::RecordLook(int stream)
{
    // This is a copy, because the type may be altered for the one entry while _recordedAttribute
    // has to stay as it is for the next primitives.
    QRTGraphicAttributeSet look = _recordedAttribute;
    const bool isOverItself =
        _elementTypeOverride == QRTInternal::InDepthAlone && look.GetType() >= QRTGraphicAttributeSet::SurfaceType;
    if (isOverItself && stream == QRTTransparent && !_displayList->IsCutOpen())
        look.SetType(QRTGraphicAttributeSet::LineType); // tells the driver
    _displayList->SetLastAttribute(stream, &look);
    if (WithMaterial & Only(stream))
        _displayList->SetCurrentMaterial(stream, _currentMaterial);
    else if (stream == QRTHighlightedInDepth) { // surfaces that a path selects lie there among lines
        // Lines get a null material in this stream, or they would take over that of a surface
        // recorded before them.
        const bool isSurface = _recordedAttribute.GetType() >= QRTGraphicAttributeSet::SurfaceType;
        _displayList->SetCurrentMaterial(stream, isSurface ? _currentMaterial : nullptr);
    }
}

void QRTCullingRender::Record(const void* primitive, QRTDisplayListOpcode opcode, int stream, int value)
{
    RecordLook(stream);
    // A value of 0 stands for none and leaves no entry. Any other goes between the look and the
    // geometry, right before the primitive it belongs to.
    if (value)
        _displayList->AddValue(stream, value);
    _displayList->AddGeometry(stream, primitive, opcode);
}

void QRTCullingRender::RecordHere(Kind kind, const void* primitive, QRTDisplayListOpcode opcode)
{
    if (IsRecorded(kind))
        Record(primitive, opcode, _elementType);
}

void QRTCullingRender::KeepView()
{
    // The first view that is found stays with the list. The 3D pair is preferred, and without a
    // viewpoint or viewport nothing is kept.
    if (_displayList->HasView() || !_viewpoint || !_viewport)
        return;
    if (_viewpoint3D && _viewport3D)
        _displayList->SetView(*Get3DViewpoint(), *Get3DViewport());
    else
        _displayList->SetView(*_viewpoint, *_viewport);
}

/// For primitives whose shape depends on the view: it goes along, once for each matrix.
void QRTCullingRender::RecordWithView(Kind kind, const void* primitive, QRTDisplayListOpcode opcode)
{
    if (!IsRecorded(kind))
        return;
    KeepView();
    RecordLook(_elementType);
    _displayList->AddViewGeometry(_elementType, primitive, opcode);
}

/// 0 without a texture, 1 or 2 with one of that dimension. Effects draw as with a picture.
int QRTCullingRender::GetTextureStep(QRT3DBoundingGP* surface, bool withEffect) const
{
    // The result is added to an opcode by RecordSurface. A picture counts only if it is laid on by
    // coordinates. A given surface is asked whether it has any, and without them it is drawn
    // plain; for a null surface they are taken for granted. A shader without a picture gives 2 if
    // the caller wants effects.
    constexpr int ByCoordinates = 0, Picture = 2;
    const QRTGraphicMaterial* const material = _currentMaterial;
    if (!material)
        return 0;
    if (!material->GetTextureImage())
        return withEffect && material->IsShader() ? Picture : 0;
    if (static_cast<int>(material->GetMappingFunction()) != ByCoordinates)
        return 0;
    float* coordinates = nullptr;
    if (surface)
        surface->GetTextureCoordinates(&coordinates);
    return coordinates || !surface ? material->GetDimTextureImage() : 0;
}

/// A surface, with its copy for the occlusion maps when these are wanted.
void QRTCullingRender::RecordSurface(const void* surface, QRTDisplayListOpcode plain, int textureStep, int value)
{
    const int stream = _elementType;
    // The textured opcodes must follow the plain one directly, in the order of their dimension: a
    // step of 1 or 2 is simply added.
    Record(surface, static_cast<QRTDisplayListOpcode>(plain + textureStep), stream, value);
    if (stream == QRTTransparent)
        ReopenSubSections();
    constexpr int WithSurfaces = 2;
    // GetCutStreams looks at whether the number is 0, while surfaces are copied here at 2 alone.
    if (_occluderCopies != WithSurfaces)
        return;
    // The copy takes the plain opcode, as a texture doesn't matter for what it covers. The value
    // goes along, so that a cylinder closes the same end in both.
    if (stream == QRTSolids || stream == QRTSurfaces)
        Record(surface, plain, stream == QRTSolids ? QRTOccluderSolids : QRTOccluderSurfaces, value);
}

void QRTCullingRender::Draw3DFace(QRT3DFaceGP& face)
{
    if (IsRecorded(Surfaces) && !IsForOutline(_elementType, _viewMode))
        RecordSurface(&face, QRTDrawFace3D, GetTextureStep(&face, true));
}

void QRTCullingRender::Draw3DBufferedFace(QRT3DFaceGP& face, int index)
{
    if (!IsRecorded(Surfaces))
        return;
    // The look is recorded before the index already, so that the index stands directly before the
    // face it is meant for.
    RecordLook(_elementType);
    _displayList->AddSpecialGeometry(_elementType, index, QRTBufferedFaceIndex);
    RecordSurface(&face, QRTDrawBufferedFace3D, GetTextureStep(&face, true));
}

void QRTCullingRender::Draw3DPlanarFace(QRT3DPlanarFaceGP& face)
{
    if (IsRecorded(Surfaces) && !IsForOutline(_elementType, _viewMode))
        RecordSurface(&face, QRTDrawPlanarFace3D, GetTextureStep(&face, true));
}

void QRTCullingRender::DrawQRTViz3DFace(QRTViz3DFace* face)
{
    if (IsRecorded(Surfaces))
        RecordSurface(face, QRTDrawVizFace3D, GetTextureStep(nullptr, false));
}

int QRTCullingRender::GetSeenEnd(QRT3DCylinderGP& cylinder) const
{
    enum End { Near = 1, Far = 2 };
    float *points = nullptr, *normals = nullptr, axis[3], unitAxis[3];
    int count = 0;
    cylinder.Get(&points, &count, &normals, axis, unitAxis);
    // The camera at the time of recording decides, so the answer holds for this view. It is 1 or 2
    // and thus never the 0 that Record would leave out. Without points the origin stands in.
    const bool isNear = _camera.IsFacing(points ? QRTMathPointf(points) : QRTMathPointf(), QRTMathVectorf(axis));
    return isNear ? Near : Far;
}

void QRTCullingRender::Draw3DCylinder(QRT3DCylinderGP& cylinder, int)
{
    if (IsRecorded(Surfaces))
        RecordSurface(&cylinder, QRTDrawCylinder3D, GetTextureStep(&cylinder, false), GetSeenEnd(cylinder));
}

void QRTCullingRender::Draw3DCurvedPipe(QRT3DCurvedPipeGP& pipe)
{
    if (IsRecorded(Surfaces))
        RecordSurface(&pipe, QRTDrawCurvedPipe3D, GetTextureStep(&pipe, false));
}

/// A mirror that its picture alone makes transparent stands among the opaque surfaces: it shows what lies before it.
void QRTCullingRender::Draw3DMirror(QRT3DMirrorGP& mirror)
{
    if (!IsRecorded(Surfaces) || !_support)
        return;
    const int stream = _elementType;
    const QRTGraphicMaterial* const material = _currentMaterial;
    // Four things together show that the picture alone brings the transparency: the coefficient is
    // 0, a texture function is set, there is an image, and its format is one of the two listed. If
    // one fails, the mirror stays where it is.
    if (stream == QRTTransparent && material && material->GetCoefficient(QRTTransparency) == 0 &&
        static_cast<int>(material->GetTextureFunction()) != 0 && material->GetTextureImage()) {
        constexpr int WithAlpha[] = {1, 3}; // pixel formats
        const int format = static_cast<int>(material->GetTextureImage()->GetFormat());
        if (std::find(std::begin(WithAlpha), std::end(WithAlpha), format) != std::end(WithAlpha))
            _elementType = QRTSurfaces;
    }
    // RecordSurface reads the stream from _elementType, hence the change for this one call. A
    // mirror moved to QRTSurfaces opens no new sub-bracket and gets its copy like other surfaces
    // there.
    RecordSurface(&mirror, QRTDrawMirror3D, GetTextureStep(&mirror, false));
    _elementType = stream;
}

// Most primitives leave a single entry: how, of which kind, under which name, and the operation that tells of it.
// clang-format off
#define QRT_RECORD(How, Kind, Name, Operation, Parameter)                                                                  \
    void QRTCullingRender::Operation(Parameter primitive) { How(Kind, GetAddress(primitive), QRTDraw##Name); }
// The first row becomes Draw3DMarker, which calls RecordHere with Markers, the address of the
// marker and QRTDrawMarker3D. The kind decides which switch leaves the primitive out, so the UV
// lines and edges go with the surfaces. RecordWithView is for rows whose shape depends on the
// view.
QRT_RECORD(RecordHere,     Markers,  Marker3D,              Draw3DMarker,               QRT3DMarkerGP&)
QRT_RECORD(RecordHere,     Markers,  VizMarker3D,           DrawQRTViz3DMarker,         QRTViz3DMarker*)
QRT_RECORD(RecordHere,     Surfaces, VizIndexedMarker3D,    DrawQRTVizIndexed3DMarker,  QRTVizIndexed3DMarker*)
QRT_RECORD(RecordHere,     Lines,    Line3D,                Draw3DLine,                 QRT3DLineGP&)
QRT_RECORD(RecordHere,     Lines,    VizLine3D,             DrawQRTViz3DLine,           QRTViz3DLine*)
QRT_RECORD(RecordWithView, Surfaces, VizUVLine3D,           DrawQRTVizUV3DLine,         QRTVizUV3DLine*)
QRT_RECORD(RecordHere,     Lines,    IndexedLine3D,         Draw3DIndexedLine,          QRT3DIndexedLineGP&)
QRT_RECORD(RecordHere,     Lines,    BufferedIndexedLine3D, Draw3DBufferedIndexedLine,  QRT3DIndexedLineGPVBO&)
QRT_RECORD(RecordHere,     Lines,    Edge3D,                Draw3DEdge,                 QRT3DEdgeGP&)
QRT_RECORD(RecordHere,     Lines,    BufferedEdge3D,        Draw3DBufferedEdge,         QRT3DEdgeGP&)
QRT_RECORD(RecordHere,     Lines,    VizEdge3D,             DrawQRTViz3DEdge,           QRTViz3DEdge*)
QRT_RECORD(RecordWithView, Surfaces, VizUVEdge3D,           DrawQRTVizUV3DEdge,         QRTVizUV3DEdge*)
QRT_RECORD(RecordWithView, Surfaces, VizUVFace3D,           DrawQRTVizUV3DFace,         QRTVizUV3DFace*)
QRT_RECORD(RecordWithView, Surfaces, PrimitiveSet,          DrawPrimitiveSet,           QRTVizPrimitiveSet*)
QRT_RECORD(RecordWithView, Dynamic,  Dynamic,               DrawDynamicGP,              QRTDynamicGP&)
QRT_RECORD(RecordWithView, Dynamic,  VizDynamic,            DrawQRTVizDynamicPrimitive, QRTVizDynamicPrimitive&)
#undef QRT_RECORD
// clang-format on

void QRTCullingRender::Draw3DEdges(QRT3DEdgeGP** edges, int count, int)
{
    if (!IsRecorded(Lines))
        return;
    // All edges of the array share one look, so it is set once and they follow as a single group
    // of entries.
    _displayList->SetLastAttribute(_elementType, &_recordedAttribute);
    _displayList->AddGeometries(_elementType, edges, count, QRTDrawEdge3D);
}

void QRTCullingRender::DrawLightSource(QRT3DLightSourceGP& light)
{
    // Lights have a stream of their own and depend neither on the switches nor on the current
    // look.
    if (_displayList)
        _displayList->AddGeometry(QRTLights, &light, QRTDrawLightSource);
}
