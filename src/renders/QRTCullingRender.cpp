/*
 * Turns each viewpoint of a frame into a filled display list, with the state that goes along with
 * its reps and matrices. Draw, DrawFurtive and DrawDialog start a walk; BeginDraw then takes a
 * list and resets what belongs to one view, the visits add to the list, and EndDraw finishes it
 * and hands it to the viewpoint. Open matrices stand in `_levels` up to `_matrixDepth`, and the
 * camera, the attribute and the view made for the current frame follow them, so opens and closes
 * must pair up. A chain per thread tells which renders are recording, the innermost first.
 */
#include "renders/QRTCullingRender.h"

#include "files/SceneBodies.h"
#include "foundation/QRTRepPath.h"
#include "geometry/QRT3x3Matrix.h"
#include "looks/Inheritance.h"
#include "looks/ViewModes.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafContents.h"
#include "reps3d/QRTLeafPacker.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "threads/QRTMutex.h"
#include "viewpoints/QRT2DViewport.h"
#include "viewpoints/QRT3DViewpoint.h"
#include "viewpoints/QRT3DViewport.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Frames, reps and matrices. What is recorded stands in QRTCullingRenderRecording.cpp, what can be seen in
// QRTCullingRenderVisibility.cpp.

using namespace QRTInternal;

namespace {

constexpr int BoxPlanes = 6;
// If the view has one of these bits, a rep's own view mode changes nothing in it. EndRepViewMode
// tests the same bits, so that it undoes only what was done.
constexpr int KeepsItsForm = Outlines | WithoutHidden | Wireframe | IsoLines | FacesAlone;

const QRTGraphicAttributeSet UsualLook;

// Head of a chain through `_outerRecorder`. One render can begin a list while another on the same
// thread is still filling its own.
thread_local QRTCullingRender* recorder = nullptr;

bool IsMain3D(const QRTViewpoint& viewpoint)
{
    return viewpoint.Is3D() && static_cast<const QRT3DViewpoint&>(viewpoint).IsMain3DViewpoint();
}

} // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

QRTCullingRender::QRTCullingRender(const QRTSupport& support)
    : QRTRepRender(support), _levels(std::make_unique<Level[]>(MostMatrices))
{
    if (!_spritesActivated)
        return;
    void *colors = nullptr, *depths = nullptr;
    _support->GetSprites(&colors, &depths);
    // Without either sprite buffer, this render is the one that collects the places. With at least
    // one, it draws sprites at places handed to it.
    _collectsSprites = !colors && !depths;
    if (_collectsSprites)
        _path = new QRTRepPath;
}

// The copy gets levels of its own, since its walk opens other matrices. What is being recorded
// stays with the other render.
QRTCullingRender::QRTCullingRender(const QRTCullingRender& other)
    : QRTRepRender(other), _levels(std::make_unique<Level[]>(MostMatrices))
{
    CopySettings(other);
}

QRTCullingRender& QRTCullingRender::operator=(const QRTCullingRender& other)
{
    if (this != &other) {
        QRTRepRender::operator=(other);
        CopySettings(other);
    }
    return *this;
}

void QRTCullingRender::CopySettings(const QRTCullingRender& other)
{
    _switchedOff = other._switchedOff;
    _occluderCopies = other._occluderCopies;
    _part = other._part;
    _givenOcclusion = other._givenOcclusion;
    _collectsSprites = other._collectsSprites;
    if (_path)
        _path->Release();
    _path = _collectsSprites ? new QRTRepPath : nullptr;
    _spritePaths = other.GetSpritesRepPath();
}

QRTCullingRender::~QRTCullingRender()
{
    StopRecording(); // memory ended, or somebody gave up
    // Goes over all slots, not just those below `_matrixDepth`: a slot keeps its copies after its
    // matrix is closed, for the next push. Viewpoint and viewport are cloned together, so testing
    // one is enough.
    for (int i = 0; i < MostMatrices; ++i)
        if (_levels[i].viewpoint) {
            _levels[i].viewpoint->Release();
            _levels[i].viewport->Release();
        }
    if (_levelView.viewpoint) {
        _levelView.viewpoint->Release();
        _levelView.viewport->Release();
    }
    if (_path)
        _path->Release();
    if (_ownsSpritePaths)
        for (QRTRepPath* path : _spritePaths)
            path->Release();
}

QRTMutex& QRTCullingRender::GetWalkLock()
{
    static constinit QRTMutex lock;
    return lock;
}

// Asks the innermost recorder of the calling thread. On false nothing has taken the primitive, and
// the caller still has to deal with it.
bool QRTCullingRender::KeepForList(QRTGraphicPrimitive& primitive)
{
    if (!recorder || !recorder->_displayList)
        return false;
    recorder->_displayList->Keep(primitive);
    return true;
}

// Takes this render out of the chain wherever it stands. If C records inside B and B inside A, and
// B stops, C's outer recorder becomes A. It looks through the chain of the calling thread, so it
// belongs on the thread that began the recording; if the render isn't in there, nothing happens.
void QRTCullingRender::StopRecording()
{
    for (QRTCullingRender** place = &recorder; *place; place = &(*place)->_outerRecorder)
        if (*place == this) {
            *place = std::exchange(_outerRecorder, nullptr);
            return;
        }
}

// Leaf blocks go off with the first mode above 0 and stay off when the mode returns to 0;
// UseLeafBlocks has to be called again.
void QRTCullingRender::SetMultiThreadMode(int on)
{
    _multiThreadMode = std::max(on, 0);
    _usesLeafBlocks &= !_multiThreadMode;
}

// --- Frames ----------------------------------------------------------------------------------------------------------

void QRTCullingRender::Draw(list<QRTViewpoint>& viewpoints, int stereo, float value)
{
    if (!_support)
        return;
    // Deferred, because in multi-thread mode whoever starts the shared walk holds the lock
    // already. The destructor unlocks only what was locked here.
    std::unique_lock<QRTMutex> walk(GetWalkLock(), std::defer_lock);
    if (!IsMultiThreadMode())
        walk.lock();
    const LeafContents::Walk contents;
    if (_spritesActivated)
        DrawWithSprites(viewpoints);
    else
        QRTRepRender::Draw(viewpoints, stereo, value);
}

/// One render collects where the sprites stand; the next one draws them there, and all views in front of that scene: also
/// another one of it.
void QRTCullingRender::DrawWithSprites(list<QRTViewpoint>& viewpoints)
{
    // Take a view A, the scene S and a view B, in this order. The collecting render draws A and S,
    // then returns. The other one skips A, draws just the sprite paths in S, and then B in full.
    bool isSceneReached = false;
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint)
            continue;
        const bool isScene = IsMain3D(*viewpoint);
        if (_collectsSprites) {
            // The path starts anew at each viewpoint. Paths noted before aren't touched by this,
            // since AddRepToPath gives them away and goes on with a copy.
            if (_path) {
                _path->Empty();
                _path->SetViewpoint(viewpoint);
            }
            DrawViewpoint(viewpoint);
            if (isScene)
                return;
        } else if (isSceneReached) {
            DrawViewpoint(viewpoint);
        } else if (isScene) {
            DrawPathes(_spritePaths, *viewpoint, 0);
        }
        isSceneReached |= isScene;
    }
}

void QRTCullingRender::DrawFurtive(list<QRTViewpoint>& viewpoints, int stereo, float value)
{
    if (!_support || (_spritesActivated && _collectsSprites))
        return;
    std::unique_lock<QRTMutex> walk(GetWalkLock(), std::defer_lock);
    if (!IsMultiThreadMode())
        walk.lock();
    QRTRepRender::DrawFurtive(viewpoints, stereo, value);
}

// Unlike Draw, it takes the walk lock in multi-thread mode too. The filters are off for all
// dialogs and get their former state back at the end, so a return in between would leave them off.
void QRTCullingRender::DrawDialog(list<QRTViewpoint>& viewpoints, int, float)
{
    if (!_support)
        return;
    const std::lock_guard walk(GetWalkLock());
    const bool filtersWereActive = GetFilterActivation();
    SetFilterActivation(false);
    // A channel other than 0 picks another pooled list, and keeps BeginDraw from using the
    // occlusion maps and from noting the scene.
    constexpr unsigned DialogChannel = 2;
    for (QRTViewpoint* viewpoint : viewpoints) {
        if (!viewpoint || (_spritesActivated && _collectsSprites && IsMain3D(*viewpoint)))
            continue;
        list<QRTRep>& reps = viewpoint->GetDialogRepList();
        if (reps.IsEmpty())
            continue;
        showSpace = viewpoint->IsShowSpace();
        // The view mode is changed before BeginDraw, which reads it to decide whether a material
        // is set, and is put back after EndDraw for the next viewpoint.
        const unsigned formerViewMode = _viewMode;
        SetViewMode(Materials, 1);
        SetViewMode(Edges, 0);
        BeginDraw(*viewpoint, DialogChannel);
        _displayList->AddDialogState(1);
        for (int i = 0; i < reps.Size(); ++i) {
            if (reps[i]->IsInvalid())
                reps[i]->ComputeBoundingElement(1);
            reps[i]->Draw(*this, 0);
        }
        _displayList->AddDialogState(0);
        EndDraw(*viewpoint);
        _viewMode = formerViewMode;
    }
    SetFilterActivation(filtersWereActive);
}

void QRTCullingRender::BeginDraw(QRTViewpoint& viewpoint)
{
    BeginDraw(viewpoint, 0);
}

// Opens the recording of one viewpoint. The render serves one view after another, so whatever the
// last walk left behind is reset here, even if that walk broke off with matrices still open.
void QRTCullingRender::BeginDraw(QRTViewpoint& viewpoint, unsigned channel)
{
    if (!_support)
        return;
    // A list that was already set on the viewpoint is filled as it is; the pool is asked only if
    // there is none.
    if (!viewpoint.GetDisplayListToFill())
        viewpoint.SetDisplayListToFill(viewpoint.Is3D() ? viewpoint.GetPooledDisplayList3D(channel)
                                                        : viewpoint.GetPooledDisplayList2D(channel));
    _displayList = viewpoint.GetDisplayListToFill();
    // Leaves the chain before joining it. After a BeginDraw without EndDraw, this render would
    // otherwise become its own outer recorder, and a search through the chain would not end.
    StopRecording();
    _outerRecorder = std::exchange(recorder, this);
    float *points = nullptr, *normals = nullptr;
    int mode = 0;
    const int planeCount = _support->IsClipped(&points, &normals, &mode);
    _displayList->SetClippingPlanes(planeCount, points, normals, mode);
    _displayList->SetSpritesMode(_spritesActivated);

    PrepareViewport(viewpoint);
    _matrixDepth = _ignoredMatrices = _backgroundDepth = 0;
    _placesInBlock.clear();
    _levelView.isCurrent = false;
    // The maps count only for channel 0 and for the viewpoint they were made of. Maps that hide
    // nothing are dropped to spare the tests, unless hidden things are to be marked.
    _occlusion = channel == 0 && _givenOcclusion && _givenOcclusion->IsOf(viewpoint) ? _givenOcclusion : nullptr;
    if (_occlusion && _occlusion->HidesNothing() && !MarksHidden())
        _occlusion = nullptr;
    _elementTypeOverride = _inheritedTransparency = 0;
    _isMaterialSeenThrough = false;
    _opaqueFaces = QRTGetOpaqueFaces();
    _showsBorderEdges = QRTGetBorderEdgesMode();
    _currentMaterial = nullptr;
    _currentVertexBuffer = nullptr;
    _sections.clear();
    _characterCount = nullptr;
    FindLetteredLineTypes();
    _recordedAttribute = QRTGraphicAttributeSet();
    ForgetStream();
    _elementType = _displayList->GetDefaultList(0);
    if (IsFullList() && IsMain3D(viewpoint)) {
        // Holds from the start of the view. Each rep outside the 3D background ends it for the
        // time of its visit, and starts it again afterwards.
        if (HasBackgroundMode())
            InheritAttributes(&UsualLook, QRTInheritance::Background);
        // Replaces the default stream taken just before. EndDraw clears the flag, so that it
        // doesn't reach the next view.
        if (QRTGetAllZBufferElementMode()) {
            _elementType = QRTInDepth;
            _allElementsInZ = 1;
        }
    }
    QRTRepRender::BeginDraw(viewpoint);
    if (_viewMode & QRTViewMode::Materials && IsMain3D(viewpoint))
        SetCurrentMaterial(_support->GetGraphicMaterial()); // of parts that have none
    // The camera starts in the frame of the scene. OpenMatrix moves it down, and CloseMatrix puts
    // the saved one back.
    if (_viewpoint3D && _viewport3D)
        _camera = QRTInternal::SceneCamera(*_viewport3D, *_viewpoint3D);
    if (channel == 0 && IsMain3D(viewpoint) && _viewport3D)
        SceneBodies::NoteScene(*this);
    if (_viewpoint3D)
        _displayList->SetLeafView({*_viewpoint3D, _modelSag, _sagPrecision});
}

void QRTCullingRender::EndDraw(QRTViewpoint& viewpoint)
{
    if (!_support)
        return;
    QRTRepRender::EndDraw(viewpoint); // its filters may still record
    StopRecording();
    // The list is finished before the viewpoint gets it. Emptying the slot afterwards makes the
    // next BeginDraw take a list from the pool instead of adding to this one.
    if (_displayList) {
        _displayList->Finish();
        viewpoint.AddFilledDisplayList(_displayList);
        viewpoint.SetDisplayListToFill(nullptr);
        _displayList = nullptr;
    }
    _allElementsInZ = 0;
    ResetViewport(viewpoint);
}

bool QRTCullingRender::IsClippedToBox(const QRTViewpoint& viewpoint) const
{
    return _support->GetBoxNbPlane() == BoxPlanes && IsMain3D(viewpoint);
}

// Undoes the box that PrepareViewport put in place of the viewport. A window of 800 by 600 gives
// the centre 400, 300 and the half sizes 400, 300.
void QRTCullingRender::ResetViewport(QRTViewpoint& viewpoint)
{
    if (IsClippedToBox(viewpoint))
        viewpoint.CreateViewportFrom(_width / 2, _height / 2, _width / 2, _height / 2, _width, _height,
                                     _pixelsPerMillimetre, _pixelRatio);
}

// Chooses the viewport from the given part first, then from the whole window if the view has no
// pixels of its own, else from the view itself. A part from 100 to 300 across and 50 to 150 down
// gives the centre 200, 100 and the half sizes 100, 50.
void QRTCullingRender::PrepareViewport(QRTViewpoint& viewpoint)
{
    int x, y, width, height;
    viewpoint.GetGLViewport(x, y, width, height);
    if (!_part.IsEmpty()) {
        float left, right, top, bottom;
        _part.GetParameter(&left, &right, &top, &bottom);
        viewpoint.CreateViewportFrom((left + right) / 2, (top + bottom) / 2, (right - left) / 2, (bottom - top) / 2,
                                     _width, _height, _pixelsPerMillimetre, _pixelRatio);
    } else if (width < 1 || height < 1) {
        viewpoint.CreateViewportFrom(_width / 2, _height / 2, _width / 2, _height / 2, _width, _height,
                                     _pixelsPerMillimetre, _pixelRatio);
    } else {
        viewpoint.CreateViewport(_width, _height, _pixelsPerMillimetre, _pixelRatio);
    }

    QRTViewport* const viewport = viewpoint.GetViewport();
    if (!viewport)
        return;
    if (viewport->IsAKindOf(QRT2DViewport::MetaObject())) {
        if (_support->IsAKindOf("QRTPrintSupport")) { // what touches the edge of the paper is printed
            constexpr float Margin = 0.001f;
            auto& sheet = static_cast<QRT2DViewport&>(*viewport);
            float left, right, bottom, top;
            // Here the bottom comes before the top, the other way round than in the parameters of
            // `_part`. A sheet from 0 to 200 then reaches from -0.001 to 200.001.
            sheet.GetParameter(&left, &right, &bottom, &top);
            sheet = QRT2DViewport(left - Margin, right + Margin, bottom - Margin, top + Margin);
        }
    } else if (IsClippedToBox(viewpoint)) {
        QRTMathPointf* points;
        QRTMathDirectionf* normals;
        _support->GetBoxPointAndNormal(&points, &normals);
        // Written into the existing object, so the viewpoint keeps its viewport. The cast holds
        // because IsClippedToBox is true for main 3D viewpoints alone.
        static_cast<QRT3DViewport&>(*viewport) = QRT3DViewport(BoxPlanes, points, normals);
    }
}

// --- The visit of a rep ------------------------------------------------------------------------------------------------

int QRTCullingRender::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    // The rep's view mode is applied between the two pieces, since ExitDrawRepresentation already
    // reads `_viewMode`. For a sprite that is being collected the visit ends here, before any mode
    // is changed.
    if (!_support || !InitDrawRepresentation(rep))
        return 0;
    BeginRepViewMode(rep);
    return ExitDrawRepresentation(rep, inside, state);
}

int QRTCullingRender::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    if (!_support)
        return 0;
    const int answer = InitEndDrawRepresentation(rep, state);
    // 0 comes back for a collected sprite, among others. Its visit stopped before BeginRepViewMode
    // and before the background was ended, so there is nothing to undo.
    if (answer) {
        EndRepViewMode(rep);
        ExitEndDrawRepresentation(rep);
    }
    return answer;
}

int QRTCullingRender::InitDrawRepresentation(QRTRep& rep)
{
    if (_collectsSprites) {
        if (_path)
            _path->AddRep(rep);
        // One flag is enough to tell InitEndDrawRepresentation about it: the contents of a sprite
        // aren't visited, so sprites don't nest. Lights are noted as well, but their visit goes
        // on.
        if (rep.IsASprite()) {
            AddRepToPath(rep);
            _isInSprite = true;
            return 0;
        }
        if (rep.IsAKindOf("QRT3DLightSourceRep"))
            AddRepToPath(rep);
    }
    if (HasBackgroundMode() && !rep.IsIn3DBackground())
        InheritAttributes(&UsualLook, QRTInheritance::End(QRTInheritance::Background));
    return 1;
}

/// Notes where the rep stands: the path goes into the list, and the visit on with a copy.
void QRTCullingRender::AddRepToPath(QRTRep&)
{
    if (!_path)
        return;
    // The list takes over this very path. Without the copy, the RemoveRep at the end of the visit
    // would shorten the path that was just noted.
    _spritePaths.Append(_path);
    _ownsSpritePaths = true;
    _path = new QRTRepPath(*_path);
}

int QRTCullingRender::ExitDrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    _isInDrawing = _viewMode & (WithoutHidden | HidingFaces) && _viewpoint3D && !rep.IsA3DRep();
    return QRTRepRender::DrawRepresentation(rep, inside, state);
}

int QRTCullingRender::InitEndDrawRepresentation(QRTRep& rep, void*& state)
{
    if (_collectsSprites) {
        // Must come before the early answer for sprites: AddRep was called for them too, and each
        // needs its RemoveRep.
        if (_path)
            _path->RemoveRep(rep);
        if (std::exchange(_isInSprite, false))
            return 0;
    }
    return QRTRepRender::EndDrawRepresentation(rep, state);
}

void QRTCullingRender::ExitEndDrawRepresentation(QRTRep& rep)
{
    _isInDrawing = false;
    if (HasBackgroundMode() && !rep.IsIn3DBackground())
        InheritAttributes(&UsualLook, QRTInheritance::Background);
}

/// The outermost rep with a view mode of its own decides for all that hangs below it.
void QRTCullingRender::BeginRepViewMode(QRTRep& rep)
{
    if (_viewModeRep)
        return;
    int flag = 0;
    const int mode = rep.ViewMode(FormOfView, &flag);
    if (!mode || (flag && !(_viewMode & RepsDecide)))
        return;
    // Claimed even if the view then keeps its form, so that reps further down can't bring in a
    // mode of their own. The former bits are saved before any change, since EndRepViewMode writes
    // them back in each case.
    _viewModeRep = &rep;
    _repSavedViewMode = _viewMode & FormOfView;
    if (_viewMode & KeepsItsForm)
        return;
    const bool isWireframe = mode & Wireframe;
    // Wireframe is recorded as shaded surfaces, with a polygon mode in the list that turns them
    // into lines. Isolines by themselves leave no bit of the form; any other mode is taken as it
    // is.
    const int shown = isWireframe ? Wireframe | Shading : mode == IsoLines ? 0 : mode;
    _viewMode = (_viewMode & ~FormOfView) | shown;
    if (isWireframe && _displayList)
        _displayList->AddSpecialState(QRTDisplayList::Surfaces, 1, QRTPolygonMode);
}

void QRTCullingRender::EndRepViewMode(QRTRep& rep)
{
    if (_viewModeRep != &rep)
        return;
    _viewModeRep = nullptr;
    _viewMode = (_viewMode & ~FormOfView) | _repSavedViewMode;
    // The polygon mode is taken back under the conditions under which it was set: the view didn't
    // keep its form, and the rep asks for wireframe.
    if (!(_repSavedViewMode & KeepsItsForm) && rep.ViewMode(Wireframe, nullptr) && _displayList)
        _displayList->AddSpecialState(QRTDisplayList::Surfaces, 0, QRTPolygonMode);
}

list<QRTRepPath> QRTCullingRender::GetSpritesRepPath() const
{
    // Clears the flag that makes the destructor release the paths. It is mutable because reading
    // them hands them over.
    _ownsSpritePaths = false;
    return _spritePaths;
}

void QRTCullingRender::SetSpritesRepPath(list<QRTRepPath>& paths)
{
    _spritePaths.RemoveAll();
    _spritePaths.Swap(paths);
    _ownsSpritePaths = false;
}

// --- Matrices ----------------------------------------------------------------------------------------------------------

QRTCullingRender::Level& QRTCullingRender::EnterLevel(const QRT4x4Matrix* matrix)
{
    // Saves what holds outside the new matrix, in the slot of the old depth: at depth 2 it fills
    // slot 2, and the depth becomes 3. The caller must have checked that the depth is below
    // MostMatrices. A null matrix marks a level of a 2D view.
    Level& outside = _levels[_matrixDepth++];
    outside.matrix = matrix;
    outside.attribute = _recordedAttribute;
    outside.vertexBuffer = _currentVertexBuffer;
    outside.refinement = _refinement;
    return outside;
}

/// Matrices from there on multiply, down from the frame of the bag.
bool QRTCullingRender::EnterBlock(const QRTRep& bag, int place)
{
    // Blocks don't nest, and the bag must be of exactly this class, since the cast and the packer
    // are meant for it and not for classes derived from it.
    if (!_placesInBlock.empty() || !_displayList || !_viewport3D || place < 0 ||
        bag.GetMetaObject() != QRT3DBagRep::MetaObject() ||
        !QRTLeafPacker::Holds(static_cast<const QRT3DBagRep&>(bag), place))
        return false;
    // Opens a matrix for the frame of the bag itself. From here on exactly one level is open for
    // the block, which PushMatrix and PopMatrix replace.
    OpenMatrix(_placesInBlock.emplace_back());
    return true;
}

void QRTCullingRender::LeaveBlock()
{
    // One close is enough, however many places were stacked, because the block holds a single
    // level.
    _placesInBlock.clear();
    CloseMatrix();
}

QRTRender* QRTCullingRender::PushMatrix(const QRT4x4Matrix& matrix)
{
    // Inside a block the product replaces the open matrix instead of going on top of it. After
    // pushes of A and B the places are the bag's frame, A, and A combined with B, while
    // `_matrixDepth` has grown by one in all.
    if (!_placesInBlock.empty()) {
        QRT4x4Matrix place;
        place.multiply(matrix, _placesInBlock.back());
        CloseMatrix();
        OpenMatrix(_placesInBlock.emplace_back(place));
    } else if (_displayList) {
        OpenMatrix(matrix);
    }
    return this;
}

void QRTCullingRender::OpenMatrix(const QRT4x4Matrix& matrix)
{
    // Matrices beyond the deepest level are only counted, and what lies below them is recorded in
    // the frame of the 50th. With 52 pushes the count is 2, and the first two closes just bring it
    // back to 0.
    if (_matrixDepth == MostMatrices) {
        ++_ignoredMatrices;
        return;
    }
    // Copied into the arena of the list, because the list and the level refer to the matrix after
    // the caller's own may be gone.
    Level& outside = EnterLevel(_displayList->GetArena().Make<QRT4x4Matrix>(matrix));
    outside.camera = _camera;
    _camera.MoveBelow(matrix);
    _levelView.isCurrent = false;
    _displayList->AddSpecialState(outside.matrix, QRTPushMatrix4);
}

QRTRender* QRTCullingRender::PushMatrix(const QRT3x3Matrix& matrix)
{
    // Without a 2D viewport the matrix is carried over into space. In a 2D view there is no camera
    // to move: the viewpoint and viewport themselves are changed, so copies of them go into the
    // slot first.
    if (!_viewport2D)
        return PushMatrix(matrix.GetInSpace());
    if (!_displayList)
        return this;
    if (_matrixDepth == MostMatrices) {
        ++_ignoredMatrices;
        return this;
    }
    Level& outside = EnterLevel(nullptr);
    _viewpoint->Clone(&outside.viewpoint);
    _viewport->Clone(&outside.viewport);
    *this *= matrix;
    _displayList->AddSpecialState(_displayList->GetArena().Make<QRT3x3Matrix>(matrix), QRTPushMatrix3);
    return this;
}

void QRTCullingRender::PopMatrix(QRTRender*)
{
    CloseMatrix();
    if (_placesInBlock.empty())
        return;
    // The frame of the bag stays at the bottom until LeaveBlock, so with paired calls there is a
    // place left to open again.
    _placesInBlock.pop_back();
    OpenMatrix(_placesInBlock.back());
}

void QRTCullingRender::CloseMatrix()
{
    if (!_displayList || _matrixDepth == 0)
        return;
    // Ignored matrices were opened last, so they are closed first, before any real level.
    if (_ignoredMatrices > 0) {
        --_ignoredMatrices;
        return;
    }
    const Level& outside = _levels[--_matrixDepth];
    if (outside.matrix) {
        _camera = outside.camera;
    } else {
        outside.viewpoint->Clone(&_viewpoint);
        outside.viewport->Clone(&_viewport);
    }
    _currentVertexBuffer = outside.vertexBuffer;
    _refinement = outside.refinement;
    _levelView.isCurrent = false;
    _displayList->AddSpecialState(nullptr, QRTPopMatrix);
    // Comes after the pop is recorded, so that the attribute holds outside the matrix that was
    // closed.
    SetCurrentAttribute(outside.attribute);
}

// Multiplies from the innermost matrix outwards; levels of 2D views have none and are skipped.
// While the level view is current, its stored product is the answer.
QRT4x4Matrix QRTCullingRender::GetProduct() const
{
    if (_levelView.isCurrent)
        return _levelView.toScene;
    QRT4x4Matrix product;
    for (int i = _matrixDepth - 1; i >= 0; --i)
        if (_levels[i].matrix)
            product *= *_levels[i].matrix;
    return product;
}

int QRTCullingRender::GetCurrentMatrix(QRT4x4Matrix& modelToWorld) const
{
    modelToWorld = GetProduct();
    return 0;
}

// Copies the view of the scene and moves it by the inverse of the product into the current frame.
// The flag is set last: GetProduct would otherwise answer with the product of an earlier frame.
void QRTCullingRender::UpdateLevelView() const
{
    if (_levelView.isCurrent)
        return;
    _viewpoint->Clone(&_levelView.viewpoint);
    _viewport->Clone(&_levelView.viewport);
    QRT4x4Matrix inverse;
    _levelView.toScene = GetProduct();
    _levelView.toScene.GetInvertedMatrix(inverse);
    static_cast<QRT3DViewpoint&>(*_levelView.viewpoint) *= inverse;
    static_cast<QRT3DViewport&>(*_levelView.viewport) *= inverse;
    _levelView.isCurrent = true;
}

// With no matrix open, the current frame is that of the scene and the real viewpoint will do.
// Otherwise the answer is a shared copy, whose contents change once it is asked for again under
// another matrix.
QRT3DViewpoint* QRTCullingRender::Get3DViewpoint() const
{
    if (!_viewpoint3D || !_viewport3D || _matrixDepth == 0)
        return _viewpoint3D;
    UpdateLevelView();
    return static_cast<QRT3DViewpoint*>(_levelView.viewpoint);
}

QRT3DViewport* QRTCullingRender::Get3DViewport() const
{
    if (!_viewpoint3D || !_viewport3D || _matrixDepth == 0)
        return _viewport3D;
    UpdateLevelView();
    return static_cast<QRT3DViewport*>(_levelView.viewport);
}

void QRTCullingRender::PushReference()
{
    QRTRepRender::PushReference();
    RecordReference();
}

void QRTCullingRender::PopReference()
{
    QRTRepRender::PopReference();
    RecordReference();
}

// Called after the base class has moved the top, so a pop records the value that holds again.
void QRTCullingRender::RecordReference()
{
    if (_displayList)
        _displayList->AddSpecialState(_references[_referenceTop], QRTReferenceValue);
}
