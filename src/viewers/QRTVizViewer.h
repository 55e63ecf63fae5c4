#pragma once

#include "basics/list.h"
#include "command/QRTCommand.h"
#include "mathematics/QRTMathTypes.h"
#include "picking/QRTPickingStyle.h"
#include "viewers/QRTVizCursor.h"

#include <memory>

class CWnd;
class QRT2DBagRep;
class QRT2DRep;
class QRT2DViewpoint;
class QRT2DViewpointEditor;
class QRT3DBoundingSphere;
class QRT3DLightSourceRep;
class QRT3DRep;
class QRT3DViewpoint;
class QRT3DViewpointEditor;
class QRTColorMap;
class QRTDevice;
class QRTDeviceEvent;
class QRTGraphicMaterial;
class QRTGraphicWindow;
class QRTIndicator;
class QRTKeyboardDevice;
class QRTKeyboardEvent;
class QRTManipulator;
class QRTMouseDevice;
class QRTPickPath;
class QRTPickPathList;
class QRTPixelImage;
class QRTRepPath;
class QRTSpaceDevice;
class QRTSupport;
class QRTUnicodeString;
class QRTViewer;
class QRTViewerEvent;
class QRTViewpoint;
class QRTViewpointEditor;
class QRTVisInfiniteEnvironment;
class QRTVisInfiniteEnvironmentOverload;
class QRTVisuAnimationWeakRef;
class QRTVizBasePathElementRep;
class QRTVizContextualMenuHandler;
class QRTVizDisplayContext;
class QRTVizDuration;
class QRTVizPickOptions;
class QRTVizStatusBarHandler;

/// What the user does with the manipulators of a viewer.
enum ViewerInteractiveState : std::int32_t {
    QRTViewerIdle,
    QRTViewerPreactivation,
    QRTViewerActivation,
    QRTViewerManipulation,
    QRTViewerEdition = 5
};

/// Where a viewpoint or an indicator is added; most are added in front.
enum QRTViewerPlacement : std::int32_t { QRTPlacedBehind, QRTPlacedInFront };

/// A viewpoint that a viewer shows, the editor that moves it, and the viewer's subscription to its changes.
struct VP_token
{
    QRTViewpoint* viewpoint;
    QRTViewpointEditor* editor;
    int subscription;
};

/// A stack that programs may use; the library puts nothing on it.
struct QRTStack
{
    int count = 0;
    void* elements[16] = {};
};
#ifdef QRT_SHORT_NAMES
using stack = QRTStack;
#endif

/// A view of scenes in a window of the application: all content enters a window through a viewer, and all events leave
/// through it.
///
/// It owns its graphic window, which needs a driver, its viewpoints, the devices that hear the user, the indicators
/// that act on empty space, and its lights. Most of what it has to say about looks the window keeps; without a window
/// such calls do nothing, or answer 0 or null. Viewers belong to the thread that turns the application's loop.
///
///     auto* const viewer = new QRTViz3DWebViewer("Part", 800, 600);
///     viewer->AddRep(part);
///     viewer->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
///     viewer->Reframe();
///     viewer->Draw(); // and after every change
class QRTVizViewer : public QRTCommand
{
    QRTDeclareClass(QRTVizViewer, QRTCommand)
public:
    QRTDeclareEvent(QRTVizViewer, VIEWER_BACKGROUND_CHANGED)
    QRTDeclareEvent(QRTVizViewer, VIEWER_BEGIN_VIEWPOINT_ANIMATION)
    QRTDeclareEvent(QRTVizViewer, VIEWER_BEGIN_VIEWPOINT_MANIPULATION)
    QRTDeclareEvent(QRTVizViewer, VIEWER_DESTROYED) ///< the viewer still answers; VIEWPOINT_MODIFIED may follow
    QRTDeclareEvent(QRTVizViewer, VIEWER_END_VIEWPOINT_ANIMATION)
    QRTDeclareEvent(QRTVizViewer, VIEWER_END_VIEWPOINT_MANIPULATION)
    QRTDeclareEvent(QRTVizViewer, VIEWER_MAINVIEWPOINT_CHANGED)
    QRTDeclareEvent(QRTVizViewer, VIEWER_SELECTED) ///< your program sends it, the library never does
    QRTDeclareEvent(QRTVizViewer, VIEWER_TRANSFO_MODE_CHANGED)
    QRTDeclareEvent(QRTVizViewer, VIEWER_UPDATE)             ///< after each frame, with a QRTViewerEvent
    QRTDeclareEvent(QRTVizViewer, VIEWER_UPDATE_MANIPULATOR) ///< data: a QRTManipulatorUpdate
    QRTDeclareEvent(QRTVizViewer, VIEWER_VIEWMODE_CHANGED)
    QRTDeclareEvent(QRTVizViewer, VIEWER_VIEWPOINTEDITOR_SET)

    enum Style : std::uint32_t {
        KeepsBackgroundIndicator = 0x4, ///< the indicator stays when the main viewpoint changes
        AnchorTop = 0x20,               ///< the 2D view grows from this side; without one from its middle
        AnchorBottom = 0x40,
        AnchorLeft = 0x80,
        AnchorRight = 0x100
    };

    QRTVizViewer(const QRTString& name, int width, int height, std::uint32_t style = 0); ///< the size is in pixels
    QRTVizViewer(const QRTVizViewer&) = delete;
    QRTVizViewer& operator=(const QRTVizViewer&) = delete;
    ~QRTVizViewer() override;

    // What it shows. Reps stay yours: they live on after the viewer, and one that you Destroy leaves its views by itself
    virtual void AddRep(QRT3DRep* rep);
    virtual void AddRep(QRT2DRep* rep);
    virtual void RemoveRep(QRT3DRep* rep);
    virtual void RemoveRep(QRT2DRep* rep);
    virtual void RemoveReps(QRT3DRep* rep); ///< quick for many reps: after the last one call EndRemoveReps
    virtual void RemoveReps(QRT2DRep* rep); ///< quick for many reps: after the last one call End2DRemoveReps
    virtual void End2DRemoveReps();
    virtual void EndRemoveReps();
    virtual void AddRepFurtive(QRT3DRep* rep); ///< it is drawn after all others; faces before it hide it
    virtual void AddRepFurtive(QRT2DRep* rep);
    virtual void RemoveRepFurtive(QRT3DRep* rep);
    virtual void RemoveRepFurtive(QRT2DRep* rep);
    virtual void RemoveRepsFurtive(QRT3DRep* rep);
    virtual void RemoveRepsFurtive(QRT2DRep* rep);
    virtual void End2DRemoveRepsFurtive();
    virtual void EndRemoveRepsFurtive();

    virtual void Draw(); ///< shows what has changed; many calls in a row give one frame
    /// Moves the camera so that it sees the whole scene, with what filters hide. Call it before the first
    /// picture, since the camera looks nowhere near at first. Of a text only the point counts that it is tied to.
    virtual void Reframe();
    virtual void ReframeAllViewpoints() {}

    // Paths drawn over the last picture, without a frame. While one is due they show nothing, also after GetSupport()->Draw():
    // first let the message loop turn until GRAPHICWINDOW_SWAP. The next frame is without them: who wants them to stay draws
    // them again after that. With an advanced highlight, or samples, those that aren't furtive ask for a frame
    virtual void BeginDrawElement();
    virtual void DrawElement(QRTRepPath& path);
    virtual void EndDrawElement(unsigned keep); ///< 1: what was drawn stays in the picture
    virtual void DrawElements(QRTList<QRTRepPath>& paths);
    virtual void UndrawElement(QRTRepPath& path); ///< a furtive path vanishes at once, others with the next frame
    virtual void UndrawElements(QRTList<QRTRepPath>& paths);

    /// Of those it shows, the one that the user moves, by the editor that SetViewpointEditor gave it before. A further
    /// one has none at first, and stands still. Who made the editor ends it by Release, after RemoveViewpoint:
    ///
    ///     auto* const editor = new QRTBasic3DViewpointEditor("Inset", *inset, QRTBasic3DViewpointEditorMode::TurnAround);
    ///     viewer->SetViewpointEditor(inset, editor);
    ///     viewer->SetMainViewpoint(inset);
    virtual void SetMainViewpoint(QRTViewpoint* viewpoint);

    // The last 20 views of the main viewpoint: each 3D one has its own history. Each change that shows is a step, once
    // there are parts, and each flight; its BeginModification and EndModification(1) make one of several. All that sets
    // up the first picture is one
    virtual void SaveViewpoint(); ///< adds a step; changes of the view do so by themselves
    virtual int IsPreviousViewpoint() const;
    virtual void DisplayPreviousViewpoint();
    virtual int IsNextViewpoint() const;
    virtual void DisplayNextViewpoint();

    virtual void ZoomIn();
    virtual void ZoomOut();
    virtual void SetSaveIndicatorCursor(int cursor);
    virtual int GetSaveIndicatorCursor() const;
    virtual QRTViewpointEditor* SetViewpointEditor(QRTViewpointEditor* editor); ///< answers the former editor
    virtual QRT2DViewpointEditor* Get2DViewpointEditor() const;
    virtual QRT3DViewpointEditor* Get3DViewpointEditor() const;

    // Steps of manipulators, as the devices ask for them
    virtual void Preactivate(QRTManipulator* manipulator, QRTDevice* device);
    virtual void MoveOver(QRTManipulator* manipulator, QRTDevice* device);
    virtual void Move(QRTManipulator* manipulator, QRTDevice* device);
    virtual void EndPreactivate(QRTManipulator* manipulator, QRTDevice* device);
    virtual void Activate(QRTManipulator* manipulator, QRTDevice* device);
    virtual void BeginManipulate(QRTManipulator* manipulator, QRTDevice* device);
    virtual void Manipulate(QRTManipulator* manipulator, QRTDevice* device);
    virtual void EndManipulate(QRTManipulator* manipulator, QRTDevice* device);
    virtual void Context(QRTManipulator* manipulator, QRTDevice* device);
    virtual void EndContext(QRTManipulator* manipulator, QRTDevice* device);
    virtual void Edit(QRTManipulator* manipulator, QRTDevice* device);
    virtual void ReceiveKeyEvent(QRTKeyboardEvent& event);

    virtual void SetOcclusionMode(int mode);
    virtual void SetFullScreen(int on);
    virtual int IsFullScreen() const;
    virtual void SetBackgroundColor(float red, float green, float blue, int save);
    virtual void SetGraduatedBackground(int on); ///< 0 hides all that hangs in GetbackgroundBag()
    virtual void SetSaveBackgroundColor(float red, float green, float blue); ///< the viewer only keeps it for you

    virtual void Create(CWnd* parent); ///< null: the window exists only in the process
    virtual void GetLastUpdateDuration(float&, float&, float&, float&, float&); ///< all are 0
    virtual float GetLastUpdateDuration() const; ///< how long the last frame took, in seconds
    virtual void SetPreselectModeOn(int) {}
    virtual void RestoreLastMainViewpoint();
    virtual void ActivateScalePlane(int, float, float, float, int, float, float) {}
    virtual int IsScalePlaneActivated() const { return 0; }
    /// 1 during a click with Alt; windows tell it to the viewer that the host has made the current one. A host that shows
    /// what lies behind asks GetAltDrillSelectorFlag when it hears a QRTActivate, and calls StartDrill of the mouse device.
    virtual void EnableAltDrillSelector(int on);

    // The viewers of the process
    static QRTVizViewer* GetCurrentViewer(); ///< null: there is none
    static void SetCurrentViewer(QRTVizViewer* viewer);
    static QRTVizViewer* GetSelectedViewer(); ///< null: there is none
    static void SetSelectedViewer(QRTVizViewer* viewer);
    static void InitViewerClassList();          ///< begins a walk over all viewers
    static QRTVizViewer* GetNextClassElement(); ///< the next one; null after the last
    static void GetSessionDynamicQuality(float& sag, int& pixels);
    static void SetSessionDynamicQuality(float sag, int pixels);

    // What it owns
    QRTSupport* GetSupport() const; ///< its QRTGraphicWindow; null: there is no graphics driver
    QRTMouseDevice* GetMouseDevice() const;
    QRTKeyboardDevice* GetKeyboardDevice() const;
    QRTSpaceDevice* GetSpaceDevice() const;
    QRTViewerEvent* GetMouseVEvent() const;
    QRTKeyboardEvent* GetKeyboardEvent() const;
    QRTViewerEvent* GetSpaceVEvent() const;
    QRTPickPath& GetCurrentPath();
    QRTStack* GetDelayedStack();
    std::uint32_t GetViewerStyle() const;
    QRTColorMap* GetQRTColormap();
    QRTVizPickOptions& GetPickingOptions();
    QRT2DBagRep* GetbackgroundBag() const; ///< hangs behind the scene: put a photo here, in pixels from the middle
    ViewerInteractiveState GetInteractiveState() const;
    void SetInteractiveState(ViewerInteractiveState state);
    int GetSpaceFocus() const;
    void SetSpaceFocus(int focus);
    /// 1 before Create: the user moves the view, with editors that the viewer makes, and zooms the scene with the wheel.
    void SetLocalTransformation(int on);
    int GetLocalTransformation() const { return _localTransformation; }
    void ReloadModifier(); ///< tells the mouse event which keys are held now

    // Viewpoints. The four getters are never null
    QRTViewpoint* GetMainViewpoint() const;
    QRT3DViewpoint* GetMain3DViewpoint() const; ///< never null: the main viewpoint, if that is a 3D one
    QRT2DViewpoint* GetMain2DViewpoint() const;
    QRT2DViewpoint* GetOverlayViewpoint() const;
    void AddViewpoint(QRTViewpoint* viewpoint, QRTViewerPlacement placement); ///< the viewer holds it while it shows it
    void AddForeGroundViewpoint(QRTViewpoint* viewpoint);
    void RemoveViewpoint(QRTViewpoint* viewpoint);
    const QRTList<VP_token>& GetViewpointEditionList() const;
    void SetViewpointEditor(QRTViewpoint* viewpoint, QRTViewpointEditor* editor); ///< moves it once it is the main one
    /// These reps lie over the picture, and stay there when the camera moves. Their unit is a pixel, counted from the lower
    /// left corner of the window.
    void AddRepOverlay(QRT2DRep* rep);
    void RemoveRepOverlay(QRT2DRep* rep);
    void AddRepFurtiveOverlay(QRT2DRep* rep);
    void RemoveRepFurtiveOverlay(QRT2DRep* rep);
    /// 1: a recording is made or replayed. The eye goes there straight, and to the other side through the parts. After
    /// QRTVisu3DViewpointAnimation::SetAnimationMode(1) it goes round them, as one who turns a board over.
    int AnimateViewpoint(const QRT3DViewpoint& target);
    int AnimateViewpoint(const QRT2DViewpoint& target);
    /// To look squarely at a plane that is parallel to theirs, with the model's origin in the middle. The farther c lies from a,
    /// the farther away is the eye. Whoever wants a face there sets a copy of the camera (QRT3DViewpoint::Set) and moves to that.
    int AnimateViewpoint(const QRTMathPointf& a, const QRTMathPointf& b, const QRTMathPointf& c);
    const QRT3DViewpoint& GetAnimationTarget() const; ///< where the camera is flying to, or where it stands
    void AddAnimation(QRTVisuAnimationWeakRef* animation);
    void AbortAllAnimations(unsigned char flag);
    float AlarmClockForAnimations(); ///< seconds until the next step; 0: now; -1: no animation is left

    // Indicators hear the mouse where no part is. Each setter answers the former one
    QRTIndicator* SetIndicator(QRTIndicator* indicator, QRTViewerPlacement placement);
    QRTIndicator* SetBackgroundIndicator(QRTIndicator* indicator);
    /// It has the mouse before all manipulators. With GetDefaultBackgroundIndicator() a selection may begin on any part, and
    /// a polygon have corners there.
    QRTIndicator* SetForegroundIndicator(QRTIndicator* indicator);
    QRTIndicator* GetBackgroundIndicator() const;
    QRTIndicator* GetForegroundIndicator() const;
    QRTIndicator* GetDefaultBackgroundIndicator() const;

    // Picking and manipulators
    /// The polygon of QRTPickInsidePolygon has x and y for each point, in pixels from the lower left corner. All else counts
    /// from the upper one. Lines are found by their middle, however wide they are. Faces and edges count also where the view
    /// doesn't show them, unless a view mode tells what does: with QRTViewMode::Shading edges don't. Of all styles but
    /// QRTPickWithoutBackground the last hit is an empty path, for the background: it has no rep.
    /// A `path` leads from a rep of the viewer down to a group or part: only what hangs there is found.
    void Pick(QRTPickingStyle style, float x, float y, float halfWidth, float halfHeight, QRTPickPathList& hits,
              QRTRepPath* path = nullptr, const float* polygon = nullptr, int count = 0, int viewMode = 0);
    /// Along a line, with pixels of the window round it. QRTPickNormal finds every place where it meets a face, as thicknesses
    /// and clearances need them: one hit, or two where it only grazes a body, since it enters and leaves that at once. Hits with
    /// a depth of 1 are no further places, but stand for a whole face. Texts and pictures that turn to the eye are left out.
    /// QRTPickSimple has one hit for each face, so of a cylinder or sphere only the near side.
    /// Both meet surfaces also where the picture on them is clear, and lines within the pixels: these have a dimension of 1.
    /// With a `path` nothing is found: pick without one, and take the hits that contain it (hit->Contains(path)).
    void Pick(QRTPickingStyle style, const QRTMathPointf& origin, const QRTMathDirectionf& direction,
              float nearDistance, float farDistance, float halfWidth, float halfHeight, QRTPickPathList& hits,
              QRTRepPath* path, int viewMode);
    void IncrementPick(float x, float y, QRTPickPathList& hits, int); ///< picks once after each DoPickNextTime
    void DoPickNextTime();
    void DontPickNextTime();
    int IsThereAPickingNextTime() const;
    int GetPickWindowSize() const; ///< how many pixels beside the cursor still count
    void SetPickWindowSize(int);   ///< does nothing: the user's setting decides
    void SetPickEditor();
    int GetPickEditor() const;
    int GetAltDrillSelectorFlag() const;
    QRTManipulator* ChooseManipulator(QRTPickPathList& hits, QRTPickPath& found);
    void AddManipOnRepPath(QRTVizBasePathElementRep* element);
    void RemoveManipOnRepPath(QRTVizBasePathElementRep* element);
    void SetManipulatorToActive(QRTManipulator* manipulator); ///< this one goes on with the drag that is under way
    QRTManipulator* GetManipulatorToActive() const;
    void RemoveManipulatorToActive();
    void CheckAutomaticBehavior();
    void UnreferenceManipulator(QRTManipulator* manipulator); ///< a manipulator that ends calls this
    void SendQRTContext(QRTManipulator* manipulator, QRTNotification* notification);

    // Pixels and model
    void GetGraphicSize(float* width, float* height) const; ///< the size of the window in pixels
    float GetMMInSupportUnit() const;                       ///< pixels per millimetre; 1 without a window
    /// Where the mouse is now. After a slow frame a click may have been elsewhere: GetMouseVEvent()->GetDeviceEvent(), a
    /// QRTMouseEvent, tells where, and GetMouseVEvent()->GetPickPath() what it hit.
    void GetMousePosition(int* x, int* y) const;
    void ComputeModelFromDeviceEvent(QRTMathPointf& nearPoint, QRTMathPointf& farPoint, QRTViewpoint& viewpoint,
                                     QRTDeviceEvent& event) const;
    void GetViewpointCoordinatesFromPixel(QRTMathPointf& nearPoint, QRTMathPointf& farPoint,
                                          const QRTViewpoint& viewpoint, float x, float y) const;

    // Objects of your program that the viewer calls. They must live as long as they are set
    void SetCursorHandler(QRTVizCursor* handler);
    QRTVizCursor::QRTVizStyle SetCursor(QRTVizCursor::QRTVizStyle style); ///< answers the former shape
    void SetStatusBarHandler(QRTVizStatusBarHandler* handler);
    void SetStatusBarTemporaryText(QRTUnicodeString text);
    void SetContextualMenuHandler(QRTVizContextualMenuHandler* handler);
    QRTViewer* GetQRTViewer() const; ///< the viewer of your program around this one

    // Frames
    void LockDrawRequest(int on);
    void GenerateUpdateEvent(); ///< sends VIEWER_UPDATE, though no frame was drawn
    void SetLastUpdateDuration(QRTVizDuration* duration);
    void GetLastUpdateDuration(QRTVizDuration** duration) const;
    void GetMultiThreadCullingPerformances(int* count, float** times) const;

    // Background and surroundings
    void GetBackgroundColor(float* red, float* green, float* blue) const;
    void GetSaveBackgroundColor(float* red, float* green, float* blue) const;
    int IsBackgroundGraduated() const;
    void SetGradientStyle(int style); ///< 0 to 2; it shows after the next UpdateBackground
    void UpdateBackground(const char* = nullptr, void* = nullptr, QRTNotification* = nullptr, void* = nullptr, int = 0);
    /// QRTVisInfiniteEnvironmentFactory lists them; "None" ends it. Some make the view parallel or perspective, unless the main
    /// viewpoint's LockProjectionType(1) keeps it as it is.
    void SetInfiniteEnvironment(const QRTString& name);
    void SetInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance);
    void PushInfiniteEnvironment(const QRTString& name);
    void PopInfiniteEnvironment();
    void PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload);
    void PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload);
    QRTVisInfiniteEnvironment* GetCloneOfInfiniteEnvironment();
    QRTString GetInfiniteEnvironmentRootName() const;
    void LockInfiniteEnvGroundUpdate(int on);

    // Lights and materials
    void SetLightSourceReps(QRT3DLightSourceRep* first, QRT3DLightSourceRep* second); ///< the viewer ends them
    void GetLightSourceReps(const QRT3DLightSourceRep*& first, const QRT3DLightSourceRep*& second) const;
    // Gives the lights to another view that SetMain3DViewpoint marks, which has one of its own until then, and again after
    // SetLightSourceReps. Null: to all of these in the window
    void UpdateLights(QRT3DViewpoint* viewpoint);
    void SetLightSourceTexture(); ///< neon lamps, which are mirrored in all parts
    void UpdateActiveLightSource();
    void SetGlobalAmbientLight(float red, float green, float blue); ///< QRTSupport tells how it adds to the lamps
    void GetGlobalAmbientLight(float* red, float* green, float* blue) const;
    void SetAmbientActivation(unsigned on);
    void SetDefaultMaterialProperties(float ambient, float diffuse, float specular);
    void SetTexture(QRTGraphicMaterial* material); ///< lies on all parts without a material of their own
    QRTGraphicMaterial* GetTexture() const;
    void ResetTexture();

    // Modes
    void SetViewMode(int bits, int on); ///< see QRTViewMode; it sends VIEWER_VIEWMODE_CHANGED
    int ViewMode(int mask) const;
    void SetMesh(int on);
    void SetEdge(int on);
    void SetOutLine(int on);
    void SetMaterialRep(int on);
    void SetHLR(int on);
    void SetOutlineMode(int mode); ///< the viewer keeps the value; it changes no picture
    int GetOutlineMode() const;
    void SetTransparencyMode(int mode);
    int GetTransparencyMode() const;
    void SetAntiAliasingMode(int mode); ///< 1 smooths edges; QRTSupport.h tells of finer ways
    int GetAntiAliasingMode() const;
    void SetStaticQuality(float sag, int pixels); ///< leaves out parts with a radius of fewer pixels; 0 shows all
    void GetStaticQuality(float& sag, int& pixels) const;
    void SetDynamicQuality(float sag, int pixels); ///< the same, for as long as the view moves
    void GetDynamicQuality(float& sag, int& pixels) const;
    void SetStereoMode(int mode, float value); ///< the viewer keeps the value: both eyes see one picture
    void GetStereoMode(int* mode, float* value) const;
    void SetPolygonDrawingMode(int mode);
    void SetLogicalOperation(int operation); ///< the viewer keeps the value; it changes no picture
    int GetOcclusionMode() const;
    void ActivateSprites(int on);
    int AreSpritesActivated() const;
    void EmptySprites();
    QRTVizDisplayContext* GetDisplayContext() const; ///< null: the view follows the user's settings
    void SetDisplayContext(QRTVizDisplayContext* context);
    void GetLinetypeTable(int counts[7], float lengths[7][16]) const;

    // The window
    void ChangeFocusMagnifier(int x, int y, int width, int height);
    void Resize(float width, float height); ///< it stays in the corner of its parent window
    // A picture of the window, for which both draw a frame. For films GetSupport()->Draw() and its GrabPixelImage are quicker
    QRTPixelImage* GrabPixelImage(int x, int y, int width, int height, QRTPixelImage* into);
    QRTPixelImage* GrabPixelImage(); ///< a picture without the two lowest rows of the window
    void* ReadFrameBuffer(int buffer);
    void* ReadZBuffer(int buffer);

protected:
    void TellDestroyed();        ///< first thing in the destructor of each kind
    void SaveChangedViewpoint(); ///< unless it shows the same as before
    void JoinUnseenSteps();      ///< with the one that comes
    void NoteDirectPictures() const;
    void SetQRTViewer(QRTViewer* viewer); ///< also into the events of its devices

    // What the 3D and the 2D viewer read and write
    QRT3DViewpoint* _main3DViewpoint = nullptr; ///< its own, whichever is the main one
    QRT2DViewpoint* _main2DViewpoint = nullptr;
    QRTViewpoint* _lastMainViewpoint = nullptr;
    int _savesOnModify3D = 1, _savesOnModify2D = 1; ///< 0 while a change is no step of the history
    int _localTransformation = 0;

private:
    struct State; // what it owns and remembers

    // Its life
    void MakeViewpoints(int width, int height);
    void MakeIndicators();
    void TakeSettings();
    void GiveDevices(QRTViewpointEditor* editor);
    void LeaveManipulators();
    void EndIndicators();
    void EndLights();
    void MakeBackgroundViewpoint();
    void EndBackground();
    void LetOthersDraw();

    // What it hears
    void InterpretUpdate(const char*, void*, QRTNotification* event, void*, int); // its window has drawn
    void ViewpointModified(const char*, void*, QRTNotification*, void*, int);
    void CheckAnimationsCB(const char*, void*, QRTNotification*, void*, int);
    static void WakeUpAnimations(void* viewer);

    // What the user does
    using ManipulatorStep = std::int32_t (QRTManipulator::*)(QRTNotification*, QRTManipulator*);
    void DrillActivate(QRTManipulator* manipulator, QRTDevice* device);
    void PlugIn(QRTManipulator* manipulator, QRTDevice* device, ManipulatorStep activate);
    QRTManipulator* FindManipulator(QRTPickPath& path);
    bool IsActivating(const QRTVizBasePathElementRep& element);

    void UpdateEnvironment();
    float GetPixelZoom() const; // at which one unit of a 2D view is a pixel
    bool Remembers3D() const;   // whose history it is
    void ZoomBy(float distance);
    QRT3DBoundingSphere GetShownSphere(QRT3DViewpoint& camera) const;
    void GiveViewpoint(QRTRepPath& path);
    bool UndrawFromPicture(QRTList<QRTRepPath>& paths);

    const std::unique_ptr<State> _state;
};
