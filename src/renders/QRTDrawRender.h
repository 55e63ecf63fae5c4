#pragma once

#include "foundation/QRTRender.h"

#include <span>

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
struct QRTLeafBlock;
struct VisSubSupportData;

enum QRTVizElementType : std::int32_t;

/// The offset of the sample that is being drawn, in pixels.
extern double _X_CurrentPixelJitteringValue, _Y_CurrentPixelJitteringValue;

/// Plays display lists. Graphics drivers derive from it: what the base leaves empty is theirs to draw.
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

    explicit QRTDrawRender(const QRTSupport& support);
    ~QRTDrawRender() override;

    // Views and streams
    virtual void BeginDrawLeft(QRTViewpoint& viewpoint, int stereo, float value);
    virtual void BeginDrawRight(QRTViewpoint& viewpoint, int stereo, float value);
    virtual void DrawDLL(const list<QRTPooledDisplayList>& lists, QRTVizElementType type); ///< calls DrawDL for each
    virtual void BeginDrawDL(QRTVizElementType type);
    virtual void DrawDL(QRTDisplayList& displayList, QRTVizElementType type); ///< plays one stream
    virtual void EndDrawDL(QRTVizElementType type);
    virtual void EndJitteringDraw(unsigned sample);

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
    virtual int CgFxUpdatePass(bool draw, int& index, int*& types, void**& values); ///< 1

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

    // Surroundings and screen effects
    virtual void DrawInfiniteBackgrounds(const list<QRTVisInfiniteBackground>& backgrounds);
    virtual void DrawInfinitePlane(QRTVisInfinitePlane& plane, float ratio);
    virtual void DrawGlowing(QRTVisGlowing* glowing);
    virtual void DrawSSAO(QRTVisSSAO* occlusion);
    virtual void DrawAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight);
    virtual void GetClippingVolumeDomains(float*& vertices, float*& normals, int& floats, int*& indices,
                                          int*& triangles,
                                          int& zones); ///< of the filter that DrawClippingSections keeps
    virtual int IsClippingSectionsPass2Activated();
    virtual void Draw3DMirror(QRT3DMirrorGP& mirror, unsigned dimension);
    virtual void BlendShadowOnScene();
    virtual void BindShaderShadowTexture();
    virtual void UnbindShaderShadowTexture();
    virtual void ResetDefaultFxMaterial();
    virtual void SetDefaultFxMaterial(QRTGraphicMaterial* material);
    virtual void SetAlphaTransparency(int dialog);

    // Leaves by the block
    virtual int
    DrawsLeaves(QRTVizElementType type); ///< asked when a stream begins. 0: it is played written out in full
    virtual void DrawLeaves(const QRTLeafBlock& block, std::span<const std::uint32_t> chosen); ///< chosen empty: all

    void DrawDynamicGP(QRTDynamicGP& primitive) override;
    void DrawDynamicGP(QRTDynamicGP& primitive, QRTViewpoint* viewpoint, QRTViewport* viewport);
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive) override;
    void DrawQRTVizDynamicPrimitive(QRTVizDynamicPrimitive& primitive, QRTViewpoint* viewpoint, QRTViewport* viewport);

    // What passes set before they draw
    void SetInfiniteEnvironment(l_QRTVisInfiniteEnvironment* environment);
    void SetMirroring(l_QRT3DMirroring* mirroring);
    void SetAdvancedHighlight(l_QRTVisAdvancedHighlight* highlight);
    int IsAdvancedHighlightActivated() const;
    void SetShadowMappingDataList(const list<QRTDataShadowMapping>& data);
    QRTDataShadowMapping* GetShadowMappingData(int i) const; ///< null past the end
    void SetWorkingShadowLightNumber(unsigned number);
    unsigned GetWorkingShadowLightNumber() const;
    void SetBlendingShadowMaterial(QRTGraphicMaterial* material);
    void SetVisuStateMachine(QRTVisuStateMachine* machine);
    void SetRenderMode(QRTRenderMode mode);
    QRTRenderMode GetRenderMode() const;
    void SetRenderShadowStage(int stage);
    int GetRenderShadowStage() const;
    void SetNbJitteringSamples(int count);
    int GetNbJitteringSamples() const;
    void SetSubSupportData(const VisSubSupportData& data);
    void FilterDialog(int on);
    void DeactivateFSAA();
    void LockMaterialChg(unsigned flag);
    void UnlockMaterialChg();
    void GetGlobalAmbientLight(float& red, float& green, float& blue) const;
    void GetGLViewportInSubSupportContext(QRTViewpoint* viewpoint, int& x, int& y, int& width, int& height, int& dx,
                                          int& dy) const;

protected:
    QRTDrawRender(const QRTDrawRender& parent);

    void GetViewDirection(float plane[4]) const; ///< in the frame of the current matrix
    void DrawStandard3DViewpoint(QRT3DViewpoint& viewpoint);
    void DrawZ(QRT3DViewpoint& viewpoint);
    void DrawSeeThru(QRT3DViewpoint& viewpoint);
    void DrawShadowInScene(QRT3DViewpoint& viewpoint);

    l_QRTVisInfiniteEnvironment* _infiniteEnvironment = nullptr;
    l_QRT3DMirroring* _mirroring = nullptr;
    QRTGraphicMaterial* _defaultFxMaterial = nullptr;
};
