#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "card/QRTVisuTexture.h"
#include "environments/QRT3DMirrorData.h"
#include "geometry/QRT4x4Matrix.h"
#include "looks/HeldMaterial.h"
#include "system/QRTRef.h"

#include <cstdint>
#include <memory>
#include <vector>

class QRT3DBagRep;
class QRT3DMirrorGP;
class QRT3DViewpoint;
class QRTRep;
class l_QRTVisInfiniteEnvironment;

/// The mirrors of a view, as one state of the scene has them, and which of them is being drawn. In the stencil buffer each
/// has a number of its own.
class l_QRT3DMirroring : public QRTVizBaseIUnknown
{
public:
    static l_QRT3DMirroring* Create();
    ~l_QRT3DMirroring() override;

    /// Looks for the mirrors, once; in fast mode only for the one of the ambiance. Answers their number.
    int Update(QRT3DViewpoint* viewpoint, l_QRTVisInfiniteEnvironment* environment);
    int IsUpdated() const { return _isUpdated; }
    int IsInvalid() const; ///< 1: not updated, or the ambiance's mirror is gone
    void SetFastUpdateMode(int on) { _isFast = on != 0; }

    const QRT3DMirrorData* GetCurrentMirror() const
    {
        return (*this)[static_cast<int>(_currentID) - 1];
    }                                         ///< null: none
    QRT3DMirrorData* operator[](int i) const; ///< null: none
    void SetCurrentID(unsigned id);           ///< from 1 on; 0: none
    unsigned GetCurrentID() const { return _currentID; }
    unsigned GetCurrentStencilID() const { return _currentStencilID; }
    unsigned GetStencilID(const QRT3DMirrorGP& mirror) const; ///< 0: not one of these
    unsigned GetStencilID(unsigned id) const;                 ///< its bits, in those of the mask
    void SetStencilBitsMask(unsigned mask) { _stencilBitsMask = mask & 0xFF; }
    unsigned GetStencilBitsMask() const { return _stencilBitsMask; }

    QRT3DViewpoint* CreateMirroredViewpoint(const QRT3DViewpoint& viewpoint) const; ///< what the current mirror shows
    QRT3DViewpoint* CreateMirrorViewpoint(const QRT3DViewpoint& viewpoint) const;   ///< of the mirrors alone
    void GetCurrentClippingPlane(QRTMathPointf& point, QRTMathVectorf& normal) const;
    const QRT4x4Matrix& GetInverseTransfoMatrix() const;

    int IsThereAdvancedEffect() const { return _hasBlurredMirror; }
    unsigned GetMaxBlurringPass() const { return _maxBlurringPass; }
    void SetCurrentBlurringPass(unsigned pass) { _currentBlurringPass = static_cast<std::uint8_t>(pass); }
    unsigned GetCurrentBlurringPass() const { return _currentBlurringPass; }
    void SetVisuTexture(QRTVisuTexture* texture); ///< what the mirrors of this frame show
    QRTVisuTexture* GetVisuTexture() const { return _texture.Get(); }
    void CleanAfterDraw() { SetVisuTexture(nullptr); }
    /// Of that texture and while it is drawn, in pixels of the picture.
    void SetPixelSize(int size) { _pixelSize = size; }
    int GetPixelSize() const { return _pixelSize; }

    // The effect that blurs what mirrors show, pass after pass. On all of them; null takes it off
    void SetAdvancedMaterial(QRTGraphicMaterial* effect);
    int UpdateAdvancedMaterial(const QRT3DMirrorGP& mirror); ///< 0: this one is blurred enough
    void UpdateAdvancedMaterialSizes(float width, float height, float c, float d);

private:
    struct End
    {
        void operator()(QRTRep* rep) const;
    };
    using Bag = std::unique_ptr<QRT3DBagRep, End>;

    l_QRT3DMirroring();
    void FindMirrors(QRT3DViewpoint& viewpoint);
    Bag GatherSurfaces();

    std::vector<QRTRef<QRT3DMirrorData>> _mirrors;
    QRTRef<QRTVisuTexture> _texture;
    QRTRef<QRT3DMirrorData> _mirrorOfAmbiance;
    Bag _lights, _surfaces; // of the scene, and of the mirrors, blurred ones last
    Bag _blurringSurfaces;  // the same with the effect
    QRTInternal::HeldMaterial _effect;
    int _pixelSize = 1;
    unsigned _currentID = 0, _currentStencilID = 0, _stencilBitsMask = 0;
    std::uint8_t _currentBlurringPass = 0, _maxBlurringPass = 1;
    bool _isUpdated = false, _isFast = false, _hasBlurredMirror = false;
};
