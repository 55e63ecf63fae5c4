/*
 * Implements the drawing calls of its base class by handing them to a SupportPicture that it owns.
 * As the base is a template parameter, different kinds of targets get the same overrides. Little
 * is decided here: missing arguments of Clear are filled in, a successful save is noted in the
 * base, and the shadow offset is scaled. SetContext and UnsetContext pass on the beginning and the
 * end of the picture's use.
 */
#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "images/QRTTexturePixelImage.h"
#include "looks/QRTVisColorf.h"
#include "opengl/driver/QRTGLRender.h"
#include "opengl/driver/SupportPicture.h"
#include "support/QRTSupport.h"

#include <utility>

namespace QRTInternal {

/// What a window and a support without one answer alike, by their picture.
template <class Base>
class DrawingTarget : public Base
{
public:
    // The picture gets a reference to this object while it is still being built: Base is complete
    // by then, but classes derived from this one are not.
    template <class... Arguments>
    explicit DrawingTarget(Arguments&&... arguments) : Base(std::forward<Arguments>(arguments)...), _picture(*this)
    {}

    short SetContext() override { return _picture.Begin(); }
    void UnsetContext() override { _picture.End(); }

    void Clear(int mask, const QRTVisColorf& colour) override { _picture.Clear(mask, colour); }
    // The shorter forms call the longer ones through `this`, so a class that overrides the longest
    // one changes all three.
    void Clear(int mask) override { this->Clear(mask, GetClearColour()); }
    void Clear() override { this->Clear(SupportPicture::Everything); }
    void ClearStencil(int value) override { _picture.ClearStencil(value); }

    void SaveRenderBuffer() override
    {
        // Only a save that worked makes the target restorable; after a failed one the mark stays
        // as it was.
        if (_picture.Save())
            this->SetRestorable(1);
    }
    void RestoreRenderBuffer() override { _picture.Restore(); }

    void* ReadZBuffer(int mode) override { return _picture.ReadDepths(mode); }
    void WriteZBuffer(int mode, void* values) override { _picture.WriteDepths(mode, values); }
    QRTPixelImage* GrabPixelImage(int x, int y, int width, int height, QRTPixelImage* into, int flag) override
    {
        return _picture.GrabColours(x, y, width, height, into, flag);
    }
    QRTPixelImage* GrabPixelZImage(int x, int y, int width, int height, QRTTexturePixelImage* into, int) override
    {
        return _picture.GrabDepths(x, y, width, height, into);
    }

    /// The scene without its sprites is kept when it is drawn; until then there is none.
    void GetSprites(void** colours, void** depths) override
    {
        *colours = *depths = _picture.GetKeptScene() ? &_picture.GetKeptScene() : nullptr;
    }
    void EmptySprites() override { _picture.ForgetScene(); }

    // Each call makes a new renderer, and no pointer to it is kept here, so releasing it falls to
    // whoever asked for it.
    QRTDrawRender* CreateDrawingRender() override { return new QRTGLRender(*this, _picture); }
    void SetViewportSize(int width, int height) override { _picture.SetViewport(width, height); }
    HRESULT GivePBuffer(int& width, int& height) override { return _picture.GiveHelper(width, height); }
    void RendertoPixelBuffer(int on) override { _picture.UseHelper(on != 0); }
    void SetShadowOffset() override
    {
        int factor, units;
        // Fills both numbers. `this->` is needed because Base depends on the template's parameter,
        // and its members wouldn't be found otherwise.
        this->GetShadowPolygonOffset(factor, units);
        constexpr float OfCell = 0.25f; // surfaces tell how they rise: no more is left than what a cell rounds
        // Only the factor is scaled: 4 becomes 1.0, while the units pass unchanged.
        _picture.SetOffset(OfCell * static_cast<float>(factor), static_cast<float>(units));
    }
    // The offset that was in force before SetShadowOffset isn't remembered here, so such pairs
    // can't be nested.
    void UnsetShadowOffset() override { _picture.SetUsualOffset(); }
    // The second number is ignored; only the angle and the projection reach the picture.
    void DrawSpot(float cutOff, float, QRT4x4Matrix projection) override
    {
        _picture.CoverAroundCone(cutOff, projection);
    }
    void DrawMapToWindow(int name, float x, float y, float width, float height) override
    {
        _picture.DrawTexture(static_cast<unsigned>(name), x, y, width, height);
    }
    void DrawMapToWindow(QRTVisuTexture* texture, float x, float y, float width, float height) override
    {
        _picture.DrawTexture(texture, x, y, width, height);
    }

protected:
    SupportPicture& GetPicture() { return _picture; }

private:
    /// The background, and clear pixels in pictures that know them.
    QRTVisColorf GetClearColour() const
    {
        // Set by the call below, which takes their addresses.
        float red, green, blue;
        this->GetBackgroundColor(&red, &green, &blue);
        return {red, green, blue, 0};
    }

    // As a member it is destroyed before Base, so the target it refers to still has its base while
    // the picture is taken down.
    SupportPicture _picture;
};

} // namespace QRTInternal
