#pragma once

#include "basics/list.h"
#include "clipping/CuttingPlanes.h"
#include "environments/Surroundings.h"
#include "frames/FramePace.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/HeldMaterial.h"
#include "looks/QRTRenderTypes.h"
#include "looks/ViewModes.h"
#include "support/Shadows.h"
#include "system/QRTCallbackManager.h"
#include "system/QRTRef.h"

#include <atomic>
#include <memory>
#include <vector>

class QRT3DBagRepWithBox;
class QRT3DLightSourceRep;
class QRT3DViewpoint;
class QRTCharacterFont;
class QRTColorMap;
class QRTCullingRender;
class QRTDataShadowMapping;
class QRTDrawRender;
class QRTFrameData;
class QRTGraphicMaterial;
class QRTPassContainerGeneral;
class QRTPixelImage;
class QRTPooledThread;
class QRTRender;
class QRTRepPath;
class QRTRepRender;
class QRTString;
class QRTSupportAlgoFactory;
class QRTTexturePixelImage;
class QRTViewpoint;
class QRTVis2DModeFilter;
class QRTVisAdvancedHighlight;
class QRTVisColorf;
class QRTVisContextFilter;
class QRTVisInfiniteEnvironment;
class QRTVisInfiniteEnvironmentOverload;
class QRTVisuContext;
class QRTVisuTexture;
class QRTVizDisplayContext;
class l_QRTSupport;
struct QRTVisAdvancedHighlightData;
struct QRTVisDynamicRenderingQualityData;

/// What a driver is asked to draw, a bit each.
struct _QRTOGLDrawMode
{
    std::uint32_t bits = 0x43E;
};

/// What scenes are drawn into: a window, or a picture. It knows the viewpoints that it shows, and
/// how: view mode, lights, shadows, surroundings. `GetSupport()` answers that of a viewer.
/// Functions without a comment do nothing here, or answer null: drivers derive from it.
///
/// A picture of what a window shows:
///
///     const auto picture = QRTMake<QRTPixelImage>(800, 600, QRTPixelsRGB);
///     const auto support = QRTRef<QRTSupport>::Take(createSupport(window, picture.Get()));
///     support->SetViewMode(QRTViewMode::Shading | QRTViewMode::Edges, 1);
///     support->Draw();
///     picture->WriteToFile("PNG", "part.png");
class QRTSupport : public QRTCallbackManager
{
    QRTDeclareClass(QRTSupport, QRTCallbackManager)
    friend class VisSupportData;

public:
    QRTSupport(int width, int height, const void* display);
    QRTSupport(const QRTSupport& other); ///< the copy shows the same views, in the same way
    QRTSupport& operator=(const QRTSupport&) = delete;
    ~QRTSupport() override;

    // Views, in ascending order of their priorities
    virtual void AddViewpoint(QRTViewpoint* viewpoint, int afterEqual); ///< releases it in the end
    virtual void RemoveViewpoint(QRTViewpoint* viewpoint);              ///< you release it
    void ReplaceViewpoint(QRTViewpoint* former,
                          QRTViewpoint* viewpoint); ///< does both in its place, and nobody hears of it
    virtual QRTCharacterFont* GetCharacterFont() const;

    // The target
    virtual void Draw();
    virtual void SetBackgroundColor(float red, float green, float blue);
    /// The light that comes from everywhere. Each lamp adds its own light to it, so parts may turn
    /// out too bright where both are strong.
    virtual void SetGlobalAmbientLight(float red, float green, float blue);
    virtual void Clear(int mask, const QRTVisColorf& color);
    virtual void Clear(int mask);
    virtual void Clear();
    virtual void ClearStencil(int value);
    virtual void EnableStencil();
    virtual void DisableStencil();
    virtual void FilterDrawToWindow(short x, short y, short width, short height);
    virtual void Swap();
    virtual void SwapBackBuffer();
    virtual void SaveRenderBuffer();
    virtual void RestoreRenderBuffer();
    virtual void SetStereoMode(int mode, float value);
    virtual void SwitchBack();
    virtual void SwitchFront();
    virtual void SwitchBackLeft();
    virtual void SwitchBackRight();
    virtual void SwitchFrontLeft();
    virtual void SwitchFrontRight();
    virtual void SetOcclusionMode(short mode);
    virtual short GetOcclusionMode() const;
    virtual void SetLogicalOperation(int operation);
    virtual void* GetContextId();
    virtual void* GetLocalContextId();
    virtual void* GetSupportId();

    // Drawing
    virtual QRTCullingRender* CreateCullingRender(); ///< the caller deletes it
    virtual QRTDrawRender* CreateDrawingRender();    ///< the caller deletes it
    virtual QRTList<QRTViewpoint> Culling(QRTList<QRTViewpoint>& viewpoints);
    virtual void Drawing(QRTList<QRTViewpoint>& viewpoints);
    virtual void DrawWithRender(QRTRender& render, QRTList<QRTViewpoint>& viewpoints);
    virtual void SetViewportSize(int width, int height);
    virtual void* ReadZBuffer(int mode);
    virtual void WriteZBuffer(int mode, void* values);
    virtual void RendertoPixelBuffer(int on);
    virtual void SetMultiThreadCullingMode(int on);
    int GetMultiThreadCullingMode() const { return _modes.cullingThreads; } ///< 0: one thread culls
    virtual void DrawMapToWindow(int name, float x, float y, float width, float height);
    virtual void DrawMapToWindow(QRTVisuTexture* texture, float x, float y, float width, float height);
    virtual void SetShadowMapSize(int size);
    virtual void SetShadowMode(QRTVisShadowMode mode);
    virtual void SetShadowOnFlag(unsigned char on);
    virtual int IsShadowMappingPossible(QRTVisShadowVersion version);
    virtual int IsShadowMappingPossible();
    virtual QRTPixelImage* GrabPixelImage(int x, int y, int width, int height, QRTPixelImage* into, int flag);
    virtual QRTPixelImage* GrabPixelZImage(int x, int y, int width, int height, QRTTexturePixelImage* into, int flag);
    virtual void GrabZToTexture(int x, int y, int width, int height, QRTVisuTexture* texture);
    virtual void EmptySprites();
    virtual void ReadSprites(int flag);
    virtual void GetSprites(void** colors, void** depths);
    virtual void ComputeVideoSize();
    virtual QRTVisuContext* GetVisuContext();
    virtual HRESULT GivePBuffer(int& width, int& height); ///< E_FAIL
    virtual void UnsetContext();
    virtual short SetContext(); ///< 1
    virtual void SetShadowOffset();
    virtual void UnsetShadowOffset();
    virtual void DrawSpot(float cutOff, float nearDistance, QRT4x4Matrix projection);
    virtual unsigned PolyhedralHLR();

    // What renders read
    void FillRenderWithFilter(QRTRepRender& render); ///< gives it the filters of this support
    QRTVisContextFilter* GetViewModeContextualFilter() const { return _filters.ofViewMode.Get(); }
    void SetViewModeContextualFilter(QRTVisContextFilter* filter); ///< of the views that hide lines, axes or points
    void ResetDL(const QRTList<QRTViewpoint>& viewpoints);         ///< their filled display lists go back to the pools
    void InitViewpoints();                                         ///< reframes those that nobody has placed yet
    l_QRTSupport* GetLetter() const { return _letter; }
    const QRTList<QRTViewpoint>& GetListOfViewpoint() const { return _viewpoints; }
    QRT3DViewpoint* GetMain3DViewpoint() const; ///< null: it shows no 3D scene

    // Size. The unit is a pixel
    void GetWidthAndHeight(float& width, float& height) const;
    void SetWidthAndHeight(float width, float height);
    float GetRatioWH() const { return _size.pixelRatio; }
    void SetRatioWH(float ratio) { _size.pixelRatio = ratio; }
    float GetMMInSupportUnit() const { return _size.pixelsPerMillimetre; } ///< how many pixels a millimetre has
    /// For a window on another screen. Call Resize of its viewer afterwards, also where the size is the same.
    void SetMMInSupportUnit(float pixelsPerMillimetre) { _size.pixelsPerMillimetre = pixelsPerMillimetre; }
    /// On paper lines have the millimetres of their thickness (settings/QRTLineSettings.h), on screens its pixels.
    bool IsOfPaper() const { return _size.isOfPaper; }
    void SetOfPaper(bool on) { _size.isOfPaper = on; }
    void GetScale(float& x, float& y) const;
    void SetScale(float x, float y);
    const void* GetDisplay() const { return _display; }

    // Precision, in pixels
    float GetSagPrecision() const { return _pace.GetPrecision().sag; } ///< coarser while something moves
    void SetSagPrecision(float pixels) { _pace.SetSag(pixels); }
    int GetCullingPrecision() const { return _pace.GetPrecision().culling; }
    void SetCullingPrecision(int pixels) { _pace.SetCulling(pixels); }

    // View mode. While the scene is seen through a plane it is always the same
    int GetViewMode() const { return ViewMode(~0); }
    int ViewMode(int mask) const;
    /// Switches bits of QRTViewMode on or off. Bits that don't go with the new ones are switched off.
    void SetViewMode(int bits, int on);
    int GetPolygonMode() const { return _modes.polygon; }
    int GetDithering() const { return _modes.formerView; }
    int GetSeeThruMode() const { return _seeThru.isOn; }
    void SetSeeThruMode(unsigned on) { _seeThru.isOn = on & 1; }
    QRTMathPlane* GetSeeThruPlane() const { return _seeThru.plane.get(); }
    void SetSeeThruPlane(const QRTMathPlane* plane); ///< copies it; null changes nothing
    QRTVis2DModeType Get2DMode() const { return _2DMode.type; }
    void Set2DMode(QRTVis2DModeType type); ///< switched off, it forgets its plane
    void SetSpecific2DMode(int) {}
    QRTMathPlane* Get2DModePlane() const { return _2DMode.plane.get(); }
    void Set2DModePlane(const QRTMathPlane& plane); ///< copies it

    // Up to six planes cut what is shown. A box of six, with normals that point outwards, only leaves out whole parts
    int IsClipped(float** points, float** normals, int* mode); ///< answers how many planes cut the view
    void AddClippingPlane(int count, const float* points, const float* normals, int mode);
    void RemoveClippingPlane();
    int GetBoxNbPlane() const { return _cullingBox.GetCount(); }
    void GetBoxPointAndNormal(QRTMathPointf** points, QRTMathDirectionf** normals);
    void SetBoxPointAndNormal(int count, const float* points, const float* normals); ///< other counts: no box

    // Colours and lights
    QRTColorMap* GetQRTColorMap() const { return _colorMap.get(); }
    QRTColorMap* GetColorMap() const { return _colorMap.get(); }
    void GetBackgroundColor(float* red, float* green, float* blue) const;
    void GetGlobalAmbientLight(float* red, float* green, float* blue) const;
    int IsAmbientActivated() const { return _light.isAmbientOn; }
    void SetAmbientActivation(unsigned on);
    int AddLight() { return ++_light.count; } ///< the new count
    void ResetLight() { _light.count = 0; }
    static int GetMaxLightNumber() { return _MaxNbLight; }
    int IsLightingDisabled() const { return _light.isDisabled; }
    void DisableLighting(int off) { _light.isDisabled = off; }
    void ActivateLowlight(int) {}
    int IsLowlightActivated() const { return 0; }
    int GetLightViewerMode() const { return _light.viewerMode; }
    void SetLightViewerMode(int mode) { _light.viewerMode = mode; }
    QRTGraphicMaterial* GetGraphicMaterial() const { return _material.Get(); }
    void SetGraphicMaterial(QRTGraphicMaterial* material);
    void ResetGraphicMaterial() { SetGraphicMaterial(nullptr); }
    QRTGraphicMaterial* GetDefaultFxMaterial() const { return _defaultFxMaterial.Get(); }
    void SetDefaultFxMaterial(QRTGraphicMaterial* material);
    void GetDefaultMaterialProperties(float& a, float& b, float& c) const;
    void SetDefaultMaterialProperties(float a, float b, float c);

    // Shadows. Each light that throws one has its data; only drivers that know the version draw them. Some light stays in them, for
    // the eye: SetShadowColor of the data takes it all, with black and an alpha of 255
    QRTVisShadowMode GetShadowMode() const;
    unsigned char GetShadowOnFlag() const { return _shadows.AreOn(); }
    QRTVisShadowVersion GetShadowVersion() const { return _shadows.settings.version; }
    void SetShadowVersion(QRTVisShadowVersion version);
    int GetShadowMapSize() const { return _shadows.settings.mapSize; } ///< in pixels, of each side
    void GetShadowPolygonOffset(int& factor, int& units) const;
    void SetShadowPolygonOffset(int factor, int units);
    QRTVisLightViewFittingMode GetLightViewFitting() const { return _shadows.settings.fitting; }
    void SetLightViewFitting(QRTVisLightViewFittingMode mode);
    void SetLightViewFitting(QRTVisLightViewFittingMode mode, QRT3DViewpoint*) { SetLightViewFitting(mode); }
    void AddShadowingLight(QRT3DLightSourceRep* light); ///< it throws shadows from each place where it hangs
    void SetShadowingLight(QRT3DLightSourceRep* light); ///< it alone throws shadows
    void RemoveShadowingLight(QRT3DLightSourceRep* light);
    void UpdateLightShadowData(QRTDataShadowMapping* data);  ///< takes the place of the others of its light
    QRT3DLightSourceRep* GetShadowingLight(int i) const;     ///< null after the last
    QRTDataShadowMapping* GetShadowMappingData(int i) const; ///< null after the last
    /// What throws them; null while they are off.
    QRT3DBagRepWithBox* GetShadowingRep() const { return _shadows.GetScene(); }
    void SetAllShadowMapUpdateFlag() {}

    // Effects on the picture
    void ActivateAdvancedHighlight(unsigned on, const QRTVisAdvancedHighlightData& data);
    int IsAdvancedHighlightActivated() const { return static_cast<bool>(_highlight); }
    void ActivateMirroring(int on);
    int IsMirroringActivated() const { return _surroundings.HasMirrors(); } ///< 1 also where the ambiance has a mirror

    // What surrounds the scene: an ambiance, others pushed on top of it, and overloads that change the one in force
    void SetInfiniteEnvironment(const QRTString& name);
    void SetInfiniteEnvironment(QRTVisInfiniteEnvironment* ambiance); ///< null ends it
    void PushInfiniteEnvironment(const QRTString& name);
    void PopInfiniteEnvironment();
    void PushOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload);
    void PopOverloadInfiniteEnvironment(QRTVisInfiniteEnvironmentOverload* overload); ///< null: the last one
    void InvalidInfiniteEnv();
    void CloneInfiniteEnvironment(const QRTSupport& other);
    QRTVisInfiniteEnvironment* GetCloneOfInfiniteEnvironment(); ///< yours to release; null: there is none
    const QRTString& GetInfiniteEnvironmentRootName() const;    ///< of the one that was set
    /// By name: "PushEnv", "DefaultBackground", "DefaultLights", "DefaultProjection", "DefaultGravity", "Update"; null and
    /// others: is there any?
    int IsEnvironmentActivated(const char* name);
    int IsGlowingActivated();
    int IsSSAOActivated();
    void SetDynamicRenderingQuality(const QRTVisDynamicRenderingQualityData& quality);

    // A ground with a grid, for those who have no ambiance
    void ActivateGridPlane(int on, const QRTMathDirectionf& normal, const QRTMathDirectionf& mainDirection);
    void ModifyGridPlane(int isAutomatic, QRTMathPointf origin, float radius);
    int IsGridPlaneActivated() const;
    void UpdateGridPlane();
    void UpdateInfiniteEnvGround() { UpdateGridPlane(); }
    void LockGridPlaneAutoPosition(int on); ///< each 1 needs a 0 in the end
    void LockInfiniteEnvGroundUpdate(int on) { LockGridPlaneAutoPosition(on); }

    // Lines
    QRTVizDisplayContext* GetDisplayContext() const { return _displayContext.Get(); }
    void SetDisplayContext(QRTVizDisplayContext* context);
    /// Lengths of dashes and gaps, kept for hosts that draw lines themselves. Those of the scene follow the display context.
    void GetLinetypeTable(int counts[7], float lengths[7][16]) const;
    void SetLinetypeTable(const int counts[7], const float lengths[7][16]);

    // Other modes
    /// 1: the card smooths all edges as it draws. Jittering samples, below, draw the picture so many times, moved by parts
    /// of a pixel, and take the mean: finer and slower, for pictures at rest. With 4 and more the patterns vanish that fins and
    /// thin parts have from afar. Marks and annotation texts stay crisp. New viewers take the first from the setting
    /// AntiAliasingMode. FullSceneAntiAliasingMode and AntiAliasingOffset are kept for hosts and change no picture.
    int GetAntiAliasingMode() const { return _modes.antiAliasing; }
    void SetAntiAliasingMode(int mode) { _modes.antiAliasing = mode; }
    int GetTransparencyMode() const { return _modes.transparency; }
    void SetTransparencyMode(int mode) { _modes.transparency = mode; }
    int IsFogOn() const { return _modes.fog; }
    void SetFogMode(int on) { _modes.fog = on; }
    int GetBackground3DViewMode() const { return _modes.background3D; }
    void SetBackground3DViewMode(int mode) { _modes.background3D = mode; }
    int GetBlankingPolygonMode() const { return _modes.blankingPolygon; }
    void SetBlankingPolygonMode(int mode) { _modes.blankingPolygon = mode; }
    int GetDisplayLayerType() const { return _modes.displayLayer; }
    void SetDisplayLayerType(int type) { _modes.displayLayer = type; }
    void Set2DLayoutPrintMode(int mode); ///< 0 to 2
    int GetLogicalOperation() const { return _modes.logicalOperation; }
    int GetDrawBuffer() const { return _modes.drawsToFront; } ///< 0 back, 1 front
    void GetStereoMode(int* mode, float* value) const;
    int GetMirror() const { return _modes.mirror; }
    /// For displays that show the picture mirrored: 1 left and right, 2 top and bottom, 3 both. Clicks are turned round, too.
    void SetMirror(int sides) { _modes.mirror = sides; }
    int GetMultiTexture() const { return _modes.multiTexture; }
    void SetMultiTexture(int on) { _modes.multiTexture = on; }
    int GetNbJitteringSamples() const; ///< at least 1
    void SetNbJitteringSamples(int count) { _modes.jitteringSamples = count; }
    int Is_Super_Sampling_FSAA() const { return _modes.jitteringSamples > 0; }
    int Is_Super_Sampling_FSAA(int& samples) const;
    int GetFullScreenParameter(int* a, int* b, int* c, int* d) const; ///< 1: the last two are set
    void SetFullScreenParameter(int a, int b, int c, int d);
    _QRTOGLDrawMode GetOGLRenderDrawMode() const { return _drawMode; }
    void SetOGLRenderDrawMode(_QRTOGLDrawMode mode) { _drawMode = mode; }
    int GetDrawPathMode() const { return _modes.drawPath; }
    int GetDomeMode() const { return _modes.dome; }
    void* GetState() const { return _driverData.state; }
    std::uint32_t& GetNVRenderNormal() { return _driverData.normalMap; }
    float& GetNVRenderNormalWidth() { return _driverData.normalMapWidth; }
    float& GetNVRenderNormalHeight() { return _driverData.normalMapHeight; }
    void* GetShaderCompileAction() const { return _shaderActions.compile; }
    void SetShaderCompileAction(void* action) { _shaderActions.compile = action; }
    void* GetShaderDrawAction() const { return _shaderActions.draw; }
    void SetShaderDrawAction(void* action) { _shaderActions.draw = action; }
    int GetPBufferActivated() const { return _modes.usesPixelBuffer; }
    void SetPBufferActivated(int on) { _modes.usesPixelBuffer = on; }
    int GetAllowAdvancedDrawingCapabilities() const { return _modes.allowsAdvancedDrawing; }
    void SetAllowAdvancedDrawingCapabilities(int on) { _modes.allowsAdvancedDrawing = on; }
    int GetFrameBufferObjectId() const { return _frameBufferObject; }
    int AreSpritesActivated() const { return _sprites.isOn; }
    void ActivateSprites(int on);
    const QRTList<QRTRepPath>& GetSpritesList() const { return _sprites.paths; }
    void SetSpritesList(QRTList<QRTRepPath>& paths); ///< takes them over
    void ResetSpritesList();
    short GetUpdateSpritesMapsFlag() const { return _sprites.mustUpdateMaps; }
    void SetUpdateSpritesMapsFlag(short on) { _sprites.mustUpdateMaps = on; }

    /// Five maps of 128, 64, 32, 16 and 8 values square: how near what covers each place is. At first nothing is covered.
    void GetOcclusionMaps(float** size128, float** size64, float** size32, float** size16, float** size8);

    // Frames
    static void SetAlgoFactory(QRTSupportAlgoFactory* factory); ///< in place of the usual one; null changes nothing
    void DrawSceneDirectly(QRTViewpoint* viewpoint, short doNotSwap); ///< one frame, at once; null: of all views
    void DoDrawJob() { DrawSceneDirectly(nullptr, 0); }
    void InitAlgoData(QRTFrameData* frame);    ///< hands the state of this support to a frame that is about to begin
    QRTPooledThread* GetContextThread() const; ///< null, unless "QRTVisuNoThread" is 0

    // The tree of passes that draws this support is built again after some changes
    QRTPassContainerGeneral* GetPassContainer() const;       ///< the new one, if there is any; null: not built yet
    void SetNewPassContainer(QRTPassContainerGeneral* root); ///< for the next frame; takes the reference over
    void UncachePassContainer();                             ///< the next frame begins
    void UpdateAlgo();                                       ///< builds the tree that its settings ask for
    short GetUpdatePassAlgoFlag() const { return _passes.mustUpdate; }
    void SetUpdatePassAlgoFlag(short on);
    void LockUpdatePassAlgoFlag() { ++_passes.lockCount; }
    void UnlockUpdatePassAlgoFlag() { --_passes.lockCount; }
    int GetExposeJustDoneFlag() const { return _passes.isExposeJustDone; }
    void UnsetExposeJustDoneFlag() { _passes.isExposeJustDone = false; }
    /// The next frame shows the scenes of the last one.
    void SetExposeJustDoneFlag() { _passes.isExposeJustDone = true; }

    // While something moves, a frame that takes too long is cut short, and the next ones are coarser
    void UseTimer(int on);
    int GetUseTimer() const { return _pace.IsUsed(); }
    int GetInterruptDraw() const { return _pace.IsInterrupted(); }
    void SetInterruptDraw(int on) { _pace.SetInterrupted(on); } ///< from any thread

    static QRTCharacterFont* _characterFont; ///< set by the first window or rendering context …
    static void MakeCharacterFont();         ///< … with this, from any thread
    static int _MaxNbLight;                  ///< set by drivers

protected:
    // Drivers tell when frames begin and end, where the settings ask for a least frame rate
    void StartTimer();                                                ///< the first frame of a movement begins
    void SuspendTimer();                                              ///< a frame is drawn
    void ResetTimer();                                                ///< the next one begins, finer or coarser
    void StopTimer();                                                 ///< the movement is over
    void SetFrameTime(float seconds) { _pace.SetFrameTime(seconds); } ///< how long the last frame took

    void SetCullingThreads(int count) { _modes.cullingThreads = count; }
    void SetVisuContext(QRTVisuContext* context) { _visuContext = context; }
    void SetFrameBufferObjectId(int name) { _frameBufferObject = name; }
    void SetState(void* state) { _driverData.state = state; }
    void SetDomeMode(int mode) { _modes.dome = mode; }
    void SetDrawPathMode(int mode) { _modes.drawPath = mode; } ///< not 0: the picture isn't saved under overlays
    int IsRestorable() const { return _isRestorable; }         ///< RestoreRenderBuffer has a picture to put back
    void SetRestorable(int on) { _isRestorable = on; }

private:
    struct Size
    {
        float width, height;
        float pixelRatio = 1, pixelsPerMillimetre = 1;
        float scaleX = 1, scaleY = 1;
        bool isOfPaper = false;
    };
    struct Modes
    {
        int view = 3, formerView = 0, polygon = 0, background3D = 0;
        int antiAliasing = 0, transparency = 0, fog = 0, logicalOperation = 0, drawsToFront = 0;
        int stereo = 0;
        float stereoValue = 0.5f;
        int mirror = 0, multiTexture = 0, jitteringSamples = 0, drawPath = 0, dome = 0;
        int blankingPolygon = 1, displayLayer = -1, usesPixelBuffer = 1, allowsAdvancedDrawing = 1;
        int fullScreen[4] = {};
        int cullingThreads = 0;
        short occlusion = 0;
    };
    struct SeeThru
    {
        bool isOn = false;
        std::unique_ptr<QRTMathPlane> plane;
    };
    struct Mode2D
    {
        QRTVis2DModeType type = QRT2DModeOff;
        std::unique_ptr<QRTMathPlane> plane;
    };
    struct Light
    {
        float ambient[3] = {0.5f, 0.5f, 0.5f};
        unsigned isAmbientOn = 1;
        int count = 0, isDisabled = 0, viewerMode;
        float materialProperties[3];
    };
    struct LineTypes // lengths of the segments, in millimetres
    {
        int counts[7] = {0, 2, 2, 4, 6, 2, 4};
        float lengths[7][16] = {{}, {1, 1}, {4, 1.5f}, {7, 1, 1, 1}, {7, 1, 1, 1, 1, 1}, {1, 1}, {2, 1, 10, 1}};
    };
    struct Sprites
    {
        int isOn = 0;
        short mustUpdateMaps = 0;
        QRTList<QRTRepPath> paths;
    };
    struct Filters
    {
        QRTRef<QRTVisContextFilter> ofViewMode;
        QRTRef<QRTVis2DModeFilter> of2DMode; // while there is a 2D mode with its plane
    };
    struct DriverData // nobody else reads it
    {
        void* state = nullptr;
        std::uint32_t normalMap = 0;
        float normalMapWidth = 0, normalMapHeight = 0;
    };
    struct ShaderActions // the host's
    {
        void *compile = nullptr, *draw = nullptr;
    };
    struct Passes
    {
        QRTRef<QRTPassContainerGeneral> root, newRoot;
        short mustUpdate = 1;
        std::atomic<short> lockCount = 0; // passes that run
        bool isExposeJustDone = false;
    };

    void TakeSettingsOf(const QRTSupport& other);
    void TakeShadowsOf(const QRTSupport& other);
    void ResetCardMemory(int formerView);
    void Update2DModeFilter();

    const void* _display;
    QRTList<QRTViewpoint> _viewpoints; // a reference on each
    Size _size;
    QRTInternal::FramePace _pace;
    Modes _modes;
    SeeThru _seeThru;
    Mode2D _2DMode;
    QRTInternal::CuttingPlanes _clipping;
    QRTInternal::CullingBox _cullingBox;
    Light _light;
    LineTypes _lineTypes;
    Sprites _sprites;
    Passes _passes;
    _QRTOGLDrawMode _drawMode;
    Filters _filters;
    QRTInternal::Shadows _shadows;
    QRTRef<QRTVisAdvancedHighlight> _highlight;
    QRTInternal::Surroundings _surroundings{*this};
    DriverData _driverData;
    ShaderActions _shaderActions;
    std::unique_ptr<QRTColorMap> _colorMap;
    std::vector<float> _occlusionMaps; // one behind the other
    l_QRTSupport* _letter;
    QRTInternal::HeldMaterial _material, _defaultFxMaterial;
    QRTRef<QRTVizDisplayContext> _displayContext;
    QRTVisuContext* _visuContext = nullptr; // the driver's
    int _frameBufferObject = 0, _isRestorable = 0;
    bool _isCardMemoryReset = false; // for materials; once is enough
};
