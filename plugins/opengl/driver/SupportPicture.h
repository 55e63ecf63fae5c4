#pragma once

#include "card/QRTVisuContextManager.h"
#include "geometry/QRT4x4Matrix.h"
#include "opengl/sections/ClosingFaces.h"
#include "opengl/targets/KeptScene.h"
#include "opengl/targets/Picture.h"
#include "system/QRTResult.h"

class QRTPixelImage;
class QRTSupport;
class QRTVisColorf;
class QRTVisuContext;
class QRTVisuTexture;

namespace QRTInternal {

class QRTGLContext;

/// What a window and a support without one have in common: a picture on the card and the context that draws it.
class SupportPicture
{
public:
    explicit SupportPicture(QRTSupport& support) : _support(support) {}
    ~SupportPicture() { SetContext(nullptr); }
    SupportPicture(const SupportPicture&) = delete;
    SupportPicture& operator=(const SupportPicture&) = delete;

    void SetContext(QRTVisuContext* context); ///< the picture begins anew in it
    QRTGLContext* GetContext() const { return _context; }
    void SetSize(int width, int height); ///< the picture is made when it is needed

    static bool IsOver(); ///< nothing can be drawn any more; the first time it tells why

    /// Between the two the context is current and what is drawn goes into the picture. They nest. False: there is neither,
    /// and nothing to end.
    bool Begin();
    void End();
    class Use
    {
    public:
        explicit Use(SupportPicture& picture) : _picture(picture), _isReady(picture.Begin()) {}
        ~Use()
        {
            if (_isReady)
                _picture.End();
        }
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;
        explicit operator bool() const { return _isReady; }

    private:
        SupportPicture& _picture;
        const bool _isReady;
    };

    // The operations of supports
    enum Part : int { Colours = 0x4000, Depths = 0x100, Stencil = 0x400, Everything = Colours | Depths | Stencil };
    void Clear(int mask, const QRTVisColorf& colour);
    void ClearStencil(int value);
    bool Save(); ///< false: there is nothing to save
    bool Restore();
    void* ReadColours();        ///< malloc, 4 bytes RGBA a pixel
    void* ReadDepths(int mode); ///< malloc; 6: floats, 0: bytes, others null
    void WriteDepths(int mode, const void* values);
    QRTPixelImage* GrabColours(int x, int y, int width, int height, QRTPixelImage* into, int flag);
    QRTPixelImage* GrabDepths(int x, int y, int width, int height, QRTPixelImage* into);
    void SetViewport(int width, int height);   ///< from 0, 0; a 0: the whole picture
    void SetOffset(float factor, float units); ///< of surfaces, in place of the usual one …
    void SetUsualOffset();
    void SetFilling(GLenum filling) { _filling = filling; } ///< GL_FILL, GL_LINE or GL_POINT
    GLenum GetFilling() const { return _filling; }          ///< of the scene's surfaces
    void DrawTexture(unsigned name, float x, float y, float width, float height);
    void DrawTexture(QRTVisuTexture* texture, float x, float y, float width, float height);

    void CoverAroundCone(float halfAngle, const QRT4x4Matrix& projection); ///< in degrees: nothing is seen beside it
    void FillOcclusionMaps();                                              ///< of the support, from what is drawn

    // Another picture, for maps that a pass draws and copies
    HRESULT GiveHelper(int& width, int& height); ///< its size, which may be less than was asked for
    void UseHelper(bool on) { _usesHelper = on && _helperWidth > 0; } ///< without one it stays with its own

    // What stays while sprites move
    void KeepScene(const float projection[16]);
    void ForgetScene()
    {
        _scene.Forget();
        _cutsOfScene = {};
    }
    KeptScene& GetKeptScene() { return _scene; }
    ClosingFaces::Kept& GetCutsOfScene() { return _cutsOfScene; }

    Picture& GetPicture() { return _usesHelper ? _helper : _picture; } ///< what is drawn into now

private:
    void Enter();
    void EndPictures();
    bool Prepare();

    QRTSupport& _support;
    QRTGLContext* _context = nullptr;
    QRTVisuContextManager::Current _outer; ///< what the thread draws with around this picture
    Picture _picture, _helper;
    KeptScene _scene;
    ClosingFaces::Kept _cutsOfScene;
    std::uint32_t _losses = 0; ///< of the context, when the pictures were made
    int _width = 0, _height = 0, _helperWidth = 0, _helperHeight = 0;
    bool _usesHelper = false, _isSaved = false;
    GLenum _filling = GL_FILL;
};

} // namespace QRTInternal
