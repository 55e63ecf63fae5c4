#pragma once

#include "foundation/QRT4x4Matrix.h"
#include "foundation/list.h"
#include "mathematics/QRTMathTypes.h"
#include "system/QRTCallbackManager.h"

class QRTCharacterFont;
class QRTColorMap;
class QRTCullingRender;
class QRTDrawRender;
class QRTPixelImage;
class QRTRender;
class QRTRepRender;
class QRTTexturePixelImage;
class QRTViewpoint;
class QRTVisColorf;
class QRTVisuContext;
class QRTVisuTexture;
class l_QRTSupport;

enum QRTVisShadowMode : std::int32_t;
enum QRTVisShadowVersion : std::int32_t;

/// What a driver is asked to draw, a bit each.
struct _QRTOGLDrawMode
{
    std::uint32_t bits = 0x43E;
};

/// A drawing target: a window, an image or a tile of one. It holds the viewpoints that are drawn into it and what every
/// render and pass reads while it draws. Drivers derive from it; what has no word here does nothing, or answers null, in
/// the base.
class QRTSupport : public QRTCallbackManager
{
    QRTDeclareClass(QRTSupport, QRTCallbackManager)
public:
    QRTSupport(int width, int height, const void* display);
    QRTSupport(const QRTSupport& other); ///< the same views and settings, without subscriptions
    QRTSupport& operator=(const QRTSupport&) = delete;
    ~QRTSupport() override;

    // Views, in ascending order of their priorities
    virtual void AddViewpoint(QRTViewpoint* viewpoint, int afterEqual); ///< takes the caller's reference over
    virtual void RemoveViewpoint(QRTViewpoint* viewpoint);              ///< and hands it back
    virtual QRTCharacterFont* GetCharacterFont() const;

    // The target
    virtual void Draw();
    virtual void SetBackgroundColor(float red, float green, float blue);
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
    virtual list<QRTViewpoint> Culling(list<QRTViewpoint>& viewpoints);
    virtual void Drawing(list<QRTViewpoint>& viewpoints);
    virtual void DrawWithRender(QRTRender& render, list<QRTViewpoint>& viewpoints);
    virtual void SetViewportSize(int width, int height);
    virtual void* ReadZBuffer(int mode);
    virtual void WriteZBuffer(int mode, void* values);
    virtual void RendertoPixelBuffer(int on);
    virtual void SetMultiThreadCullingMode(int on);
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
    void FillRenderWithFilter(QRTRepRender& render);    ///< gives it the filters of this support
    void ResetDL(const list<QRTViewpoint>& viewpoints); ///< their filled display lists go back to the pools
    l_QRTSupport* GetLetter() const;
    _QRTOGLDrawMode GetOGLRenderDrawMode() const;
    int GetSeeThruMode() const;
    QRTMathPlane* GetSeeThruPlane() const;
    int GetBoxNbPlane() const;
    void GetBoxPointAndNormal(QRTMathPointf** points, QRTMathDirectionf** normals);
    int IsClipped(float** points, float** normals, int* mode); ///< the number of planes
    void GetOcclusionMaps(float** size128, float** size64, float** size32, float** size16,
                          float** size8); ///< at first nothing is covered
    void LockUpdatePassAlgoFlag();
    void UnlockUpdatePassAlgoFlag();
    int GetExposeJustDoneFlag() const;
    const list<QRTViewpoint>& GetListOfViewpoint() const;
    QRTColorMap* GetQRTColorMap() const;
    float GetSagPrecision() const; ///< in pixels
    void SetSagPrecision(float pixels);
    int GetCullingPrecision() const; ///< in pixels
    void SetCullingPrecision(int pixels);
    void GetWidthAndHeight(float& width, float& height) const;
    void SetWidthAndHeight(float width, float height);
    float GetRatioWH() const;
    void SetRatioWH(float ratio);
    float GetMMInSupportUnit() const; ///< pixels in a millimetre
    void SetMMInSupportUnit(float pixelsPerMillimetre);
    int ViewMode(int mask) const;
    int GetViewMode() const;
    void SetViewMode(int mode, int flags);
    int GetPolygonMode() const;
    int GetTransparencyMode() const;
    void SetTransparencyMode(int mode);
    int GetBackground3DViewMode() const;
    void SetBackground3DViewMode(int mode);
    void GetStereoMode(int* mode, float* value) const;
    int IsLightingDisabled() const;
    void DisableLighting(int off);
    int AreSpritesActivated() const;
    void ActivateSprites(int on);

    static QRTCharacterFont* _characterFont; ///< set by windows
    static int _MaxNbLight;                  ///< set by drivers

protected:
    // Drivers measure the time of a frame
    void StartTimer();
    void SuspendTimer();
    void ResetTimer();
    void StopTimer();
};
