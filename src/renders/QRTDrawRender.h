#pragma once

#include "foundation/QRTRender.h"
#include "frames/VisSubSupportData.h"
#include "looks/QRTDisplayListEntry.h"
#include "looks/QRTVisColorf.h"

#include <memory>
#include <optional>
#include <span>

class QRT3DBoundingGP;
class QRTDataShadowMapping;
class QRTDisplayList;
class QRTPooledDisplayList;
class QRTVisGlowing;
class QRTVisInfiniteBackground;
class QRTVisInfinitePlane;
class QRTVisSSAO;
class QRTVisuStateMachine;
class l_QRT3DMirroring;
class l_QRTVisAdvancedHighlight;
class l_QRTVisClippingSectionsFilter;
class l_QRTVisInfiniteEnvironment;
class QRTWholeBag;
struct QRTLeafRun;
struct QRTSheetRun;
namespace QRTInternal {
struct SolidWalls;
}

/// The offset of the sample that is being drawn, in pixels.
extern constinit thread_local double _X_CurrentPixelJitteringValue, _Y_CurrentPixelJitteringValue;

/// Plays the display lists of a frame, view by view and stream by stream, in the order in which elements cover each
/// other. Graphics drivers derive from it: what the base leaves empty is theirs to draw.
///
/// Below each matrix stands a render of its own, which is kept for the next matrix of the same level. It takes over the
/// look of the one above, and hands its own back when the matrix ends.
class QRTDrawRender : public QRTRender
{
    QRTDeclareClass(QRTDrawRender, QRTRender)
public:
    /// What a picture is drawn for.
    enum QRTRenderMode : std::int32_t {
        Picture = 0,
        LightDepth = 1,
        GroundShadow = 2,
        MirrorMarks = 4,
        MirroredScene = 5,
        MirrorSmoothing = 6,
        SceneGlow = 7,
        BackgroundGlow = 8,
        HighlightMap = 9,
        ShadowBlending = 10,
        PostEffect = 11,
        NormalAlphaMap = 12,
        OcclusionMap = 13
    };

    using QRTRender::Draw2DArcCircle;
    using QRTRender::Draw2DArcEllipse;
    using QRTRender::Draw2DGeometricText;
    using QRTRender::Draw3DMirror;
    using QRTRender::SetCurrentAttribute;

    explicit QRTDrawRender(const QRTSupport& support);
    ~QRTDrawRender() override;

    // Views and streams
    virtual void BeginDrawLeft(QRTViewpoint& viewpoint, int stereo, float value);
    virtual void BeginDrawRight(QRTViewpoint& viewpoint, int stereo, float value);
    virtual void DrawDLL(const QRTList<QRTPooledDisplayList>& lists, QRTVizElementType type); ///< calls DrawDL for each
    virtual void BeginDrawDL(QRTVizElementType type);
    virtual void DrawDL(QRTDisplayList& displayList, QRTVizElementType type); ///< plays one stream
    virtual void EndDrawDL(QRTVizElementType type);
    virtual void EndJitteringDraw(unsigned sample);
    int GetSampleCount() const; ///< the number of samples of the picture that is drawn now
    /// The next calls of Draw make this sample of a picture together, and EndJitteringDraw ends it.
    void DrawSampleInParts(int sample, int count)
    {
        _sampleInParts = sample;
        _sampleCount = count;
    }

    // Shadows
    virtual void DrawHardwareShadowing(QRT3DViewpoint* viewpoint);
    virtual void DrawShaderShadowing(QRT3DViewpoint* viewpoint);
    virtual void DrawDualMapShadowing(QRT3DViewpoint* viewpoint);
    virtual int IsHardwareShadowingEnabled();
    virtual int IsShaderShadowingEnabled();
    virtual int IsDualMapShadowingEnabled();

    // State
    virtual void SetColor(float red, float green, float blue, float alpha);
    virtual void SetRepViewMode(QRTVizElementType type, int mode);
    virtual int FxUpdatePass(bool draw, int& index, int*& types, void**& values);   ///< 1: the stream goes on as it is
    virtual int CgFxUpdatePass(bool draw, int& index, int*& types, void**& values); ///< 1: the stream goes on as it is

    // Cuts
    virtual void DrawClippingPlanes(float* record);
    virtual void DrawClippingPlanesPass2(float* record);
    virtual void EndDrawClippingPlanes(float* record);
    virtual void DrawClippingSections(l_QRTVisClippingSectionsFilter* filter); ///< keeps the filter
    virtual void DrawClippingSectionsPass2(l_QRTVisClippingSectionsFilter* filter);
    virtual void EndDrawClippingSections(l_QRTVisClippingSectionsFilter* filter); ///< forgets it
    virtual void DrawSubClippingSections(l_QRTVisClippingSectionsFilter* filter, int part);
    virtual void DrawSubClippingSectionsPass2(l_QRTVisClippingSectionsFilter* filter, int part);
    virtual void EndDrawSubClippingSections(l_QRTVisClippingSectionsFilter* filter);

    // Primitives that depend on the view: each calls DrawDynamicGP
    virtual void Draw2DGeometricText(QRT2DGeometricTextGP& text, QRTViewpoint* viewpoint, QRTViewport* viewport);
    virtual void Draw2DArcCircle(QRT2DArcCircleGP& arc, QRTViewpoint* viewpoint, QRTViewport* viewport);
    virtual void Draw2DArcEllipse(QRT2DArcEllipseGP& arc, QRTViewpoint* viewpoint, QRTViewport* viewport);

    /// An image between two corners in a drawing, turned and stretched as its group is.
    virtual void ImmediateDraw2DImage(const float*, const float*, const QRTPixelImage*) {}

    // Surroundings and screen effects
    virtual void DrawInfiniteBackgrounds(const QRTList<QRTVisInfiniteBackground>& backgrounds);
    virtual void DrawInfinitePlane(QRTVisInfinitePlane& plane, float ratio);
    virtual void DrawGlowing(QRTVisGlowing* glowing);
    virtual void DrawSSAO(QRTVisSSAO* occlusion);
    virtual void DrawAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight);
    virtual void GetClippingVolumeDomains(float*& vertices, float*& normals, int& floats, int*& indices,
                                          int*& triangles,
                                          int& zones); ///< the zones of the filter that DrawClippingSections keeps
    virtual int IsClippingSectionsPass2Activated();
    /// In a cut: its key in QRTInternal::CutOrder, and the thickness and dashes of its edges.
    virtual void BeginSolid(std::uint32_t, const QRTGraphicAttributeSet&) {}
    virtual void SetWallsOfSolid(const QRTInternal::SolidWalls&) {} ///< then, where they have several colours
    virtual void DrawSurfaceAtCut(QRT3DBoundingGP&) {} ///< only its border shows there, and nothing else of it
    virtual void Draw3DMirror(QRT3DMirrorGP& mirror, unsigned dimension);
    virtual void BlendShadowOnScene();
    virtual void BindShaderShadowTexture();
    virtual void UnbindShaderShadowTexture();
    virtual void ResetDefaultFxMaterial();
    virtual void SetDefaultFxMaterial(QRTGraphicMaterial* material);
    virtual void SetAlphaTransparency(int dialog);

    // Leaves by the block
    /// Asked when a stream begins. 0: it is played written out in full.
    virtual int DrawsLeaves(QRTVizElementType type);
    /// How many from the first on: the next comes alone.
    virtual std::size_t DrawLeaves(std::span<const QRTLeafRun> leaves);
    virtual bool DrawBagAgain(const QRTWholeBag& bag); ///< true: drawn as the last time. Else the player plays it …
    virtual void EndBag(const QRTWholeBag& bag, bool isComplete); ///< … then says so
    virtual int DrawsPages(QRTVizElementType type); ///< asked when a stream begins. 0: it is played written out in full
    virtual void DrawPages(std::span<const QRTSheetRun> pages); ///< wholly, one after the other

    // Of every render
    void Draw(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void DrawFurtive(QRTList<QRTViewpoint>& viewpoints, int stereo, float value) override;
    void BeginDraw(QRTViewpoint& viewpoint) override;
    QRT3DViewpoint* Get3DViewpoint() const override;
    QRTRender* PushMatrix(const QRT3x3Matrix& matrix) override;
    QRTRender* PushMatrix(const QRT4x4Matrix& matrix) override;
    void PopMatrix(QRTRender* child) override;
    void SetForeground(const int& index) override;
    void SetForegroundRGBA(int rgba) override;
    void BeginCover(const QRTGraphicAttributeSet& look) override;
    void SetCurrentAttribute(const QRTGraphicAttributeSet& attributes) override;
    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;

    // Draw as seen in the given view; without one they do nothing
    void DrawDynamicGP(QRTDynamicGP& primitive, QRTViewpoint* viewpoint, QRTViewport* viewport);
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive, QRTViewpoint* viewpoint, QRTViewport* viewport);

    // What passes set before they draw
    void SetInfiniteEnvironment(l_QRTVisInfiniteEnvironment* environment);
    void SetMirroring(l_QRT3DMirroring* mirroring);
    void SetAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight);
    int IsAdvancedHighlightActivated() const;
    void SetShadowMappingDataList(const QRTList<QRTDataShadowMapping>& data) { _shadowData = data; }
    QRTDataShadowMapping* GetShadowMappingData(int i) const; ///< null past the end
    void SetWorkingShadowLightNumber(unsigned number) { _shadowLight = number; }
    unsigned GetWorkingShadowLightNumber() const { return _shadowLight; }
    void SetBlendingShadowMaterial(QRTGraphicMaterial* material);
    void SetVisuStateMachine(QRTVisuStateMachine* machine) { _stateMachine = machine; }
    void SetRenderMode(QRTRenderMode mode) { _renderMode = mode; }
    QRTRenderMode GetRenderMode() const { return _renderMode; }
    bool IsBehindOthers() const { return _isBehindOthers; } ///< parts of other views are drawn before the surroundings
    void SetRenderShadowStage(int stage) { _shadowStage = stage; }
    int GetRenderShadowStage() const { return _shadowStage; }
    void SetNbJitteringSamples(int count) { _sampleCount = count > 1 ? count : 1; }
    int GetNbJitteringSamples() const { return _sampleCount; }
    void SetSubSupportData(const VisSubSupportData& data) { _subSupport = data; }
    void FilterDialog(int on) { _filtersDialog = on != 0; }
    void DeactivateFSAA() { _isFSAAActive = false; }
    void LockMaterialChg(unsigned flag) { _materialLock = flag; }
    void UnlockMaterialChg() { _materialLock = 0; }
    void GetGlobalAmbientLight(float& red, float& green, float& blue) const;

    /// The part of the viewpoint that the support draws, and where it lies in the support. Outside of it x and y are the
    /// size of the render.
    void GetGLViewportInSubSupportContext(QRTViewpoint* viewpoint, int& x, int& y, int& width, int& height, int& dx,
                                          int& dy) const;

protected:
    QRTDrawRender(const QRTDrawRender& parent);

    /// The render of the level below: drivers answer with one of their own class. It is kept.
    virtual std::unique_ptr<QRTDrawRender> CreateLevel() const;

    /// What a stream writes only where it changes: it goes on with what the level below had last.
    void TakeLook(const QRTDrawRender& other);

    QRT3DViewport* Get3DViewport() const override;
    void GetViewDirection(float plane[4]) const; ///< in the frame of the current matrix
    /// Of the transparent stream. Shadows lie on the opaque pixels of pictures, and under all that one sees through.
    enum class GlassShare { All, Opaque, Clear };
    GlassShare GetGlassShare() const { return _glassShare; } ///< that is drawn now
    int GetPlayedStream() const { return _playedType; }
    void SetPlayedStream(int type) { _playedType = type; } ///< colours depend on it
    int GetInheritedKinds() const;                         ///< that reps force on what is drawn
    void DrawStandard3DViewpoint(QRT3DViewpoint& viewpoint);
    void DrawZ(QRT3DViewpoint& viewpoint);
    void DrawSeeThru(QRT3DViewpoint& viewpoint);
    void DrawShadowInScene(QRT3DViewpoint& viewpoint);
    virtual void BeginSample(QRTList<QRTViewpoint>&) {}              ///< before the first of its views is drawn
    void DrawWithoutColors(const QRTViewpoint& viewpoint, int last); ///< all solids and surfaces up to that stream

    l_QRTVisInfiniteEnvironment* _infiniteEnvironment = nullptr;
    l_QRT3DMirroring* _mirroring = nullptr;
    QRTGraphicMaterial* _defaultFxMaterial = nullptr;
    QRTVisuStateMachine* _stateMachine = nullptr;
    int _referenceValue = 0;

    struct Color
    {
        float red = 0, green = 0, blue = 0, alpha = 1;
    };
    /// What reps above lend to all that is drawn now, but for its opacity, which only a highlight forces too. None: nothing,
    /// or not the same to all.
    struct LentColor
    {
        Color color;
        bool isForAll; ///< else lines whose rep lends them a colour by itself are black
    };
    std::optional<LentColor> GetLentColor() const;
    float GetLentOpacity() const { return _color.alpha; } ///< while a rep above lends one
    bool AreLentLinesBlack() const;                       ///< where a part's colour is lent …
    bool AreLinesLentColor() const;                       ///< … or they show it now

private:
    bool IsLentLowlight() const;
    int GetLentASMColor() const;
    bool LendsDirectColorToAll() const;
    bool _choosesColour = false; // the primitive that is being drawn
    class Player;
    class InView;

    void RestoreLook();

    // Frames
    void DrawView(QRTViewpoint& viewpoint, bool isLastSample, bool isRightEye);
    void DrawMainViewpoint(QRT3DViewpoint& viewpoint, bool isLastSample, bool isRightEye);
    bool DrawWithShadows(QRT3DViewpoint& viewpoint);
    void DrawFurtiveView(QRTViewpoint& viewpoint);
    void HideBehindFaces(const QRTViewpoint& viewpoint);
    void BlendShadowUnderGlass(const QRTViewpoint& viewpoint);
    void DrawStream(const QRTViewpoint& viewpoint, int type, bool isSkipped = false);
    void DrawStreams(const QRTViewpoint& viewpoint, int first, int last, bool isSkipped = false);
    void SetSample(int sample, int count) const;

    // Surroundings
    void DrawInfiniteEnvironment();
    void EndDrawInfiniteEnvironment();
    void PreparePlane(unsigned index);
    void DrawPendingPlane(unsigned index);
    void DrawSecondPlane();
    void KeepAboveGround();
    bool IsPlaneAmongClippingPlanes(const QRTVisInfinitePlane& plane, float ratio) const;

    // Levels
    QRTDrawRender& EnterLevel();
    void UpdateView() const;

    // Colours
    void SetKeptColor(const Color& color);
    void SetMapColor(int index);
    void ToggleColor(int index, bool restoresHighlight = false);
    void KeepLentColor(int index, const QRTGraphicAttributeSet& lender);
    void SetInheritedColor(bool withDirectColor);
    void SwitchTexturesOff();
    bool BeginColorChange();
    void EndColorChange(bool isAfterLowlight);
    bool IsColorOfLines() const
    {
        return _playedType == QRTInDepth || _playedType == QRTHiddenEdges || _playedType == QRTDefault;
    }

    QRTDrawRender* _parent = nullptr;
    std::unique_ptr<QRTDrawRender> _child; // of the level below
    const QRT4x4Matrix* _matrix = nullptr; // that made this level
    mutable bool _isViewCurrent = true;

    int _playedType = 0;
    Color _color;
    bool _isColorToggled = false; // colour 239 or a cover stands in for it
    bool _areTexturesOff = false, _wereTexturesOff = false;

    QRTList<QRTDataShadowMapping> _shadowData;
    VisSubSupportData _subSupport;
    unsigned _materialLock = 0, _shadowLight = 0;
    int _shadowStage = 0, _sampleCount, _sample = 0;
    std::optional<int> _sampleInParts;
    QRTRenderMode _renderMode = Picture;
    GlassShare _glassShare = GlassShare::All;
    bool _isFSAAActive = false, _filtersDialog = false, _onlyHides = false;
    float _planeRatios[2] = {}; // of the planes that wait; 0: none
    bool _isBehindOthers = false;
    unsigned _sceneNumber = 0; // of the main view that is drawn
    int _planeClipping = -1;   // of the state machine, while a plane cuts the scene
    l_QRTVisAdvancedHighlight* _advancedHighlight = nullptr;
    QRTGraphicMaterial* _blendingShadowMaterial = nullptr;
    l_QRTVisClippingSectionsFilter* _clippingSections = nullptr;
    QRTVisColorf _globalAmbientLight;
};
