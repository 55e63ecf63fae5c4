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

    /// Looks for the mirrors when it is called first, in fast mode only for that of the ambiance. Answers their number.
    int Update(QRT3DViewpoint* viewpoint, l_QRTVisInfiniteEnvironment* environment);
    int IsUpdated() const { return _isUpdated; }
    int IsInvalid() const; ///< 1: it wasn't updated yet, or the mirror of the ambiance is gone
    void SetFastUpdateMode(int on) { _isFast = on != 0; }

    const QRT3DMirrorData* GetCurrentMirror() const
    {
        return (*this)[static_cast<int>(_currentID) - 1];
    }                                         ///< null: none
    QRT3DMirrorData* operator[](int i) const; ///< null: none
    void SetCurrentID(unsigned id);           ///< the mirror that is drawn now. Their numbers begin with 1; 0: none
    unsigned GetCurrentID() const { return _currentID; }
    unsigned GetCurrentStencilID() const { return _currentStencilID; }
    unsigned GetStencilID(const QRT3DMirrorGP& mirror) const; ///< 0: the surface belongs to none of these mirrors
    unsigned GetStencilID(unsigned id) const;                 ///< the mirror's number, in the bits of the mask
    void SetStencilBitsMask(unsigned mask) { _stencilBitsMask = mask & 0xFF; }
    unsigned GetStencilBitsMask() const { return _stencilBitsMask; }

    /// A view of what the current mirror shows.
    QRT3DViewpoint* CreateMirroredViewpoint(const QRT3DViewpoint& viewpoint) const;
    /// A view of the surfaces of the mirrors alone.
    QRT3DViewpoint* CreateMirrorViewpoint(const QRT3DViewpoint& viewpoint) const;
    void GetCurrentClippingPlane(QRTMathPointf& point, QRTMathVectorf& normal) const;
    const QRT4x4Matrix& GetInverseTransfoMatrix() const;

    int IsThereAdvancedEffect() const { return _hasBlurredMirror; }
    unsigned GetMaxBlurringPass() const { return _maxBlurringPass; }
    void SetCurrentBlurringPass(unsigned pass) { _currentBlurringPass = static_cast<std::uint8_t>(pass); }
    unsigned GetCurrentBlurringPass() const { return _currentBlurringPass; }
    void SetVisuTexture(QRTVisuTexture* texture); ///< the picture of what the mirrors show in this frame
    QRTVisuTexture* GetVisuTexture() const { return _texture.Get(); }
    void CleanAfterDraw() { SetVisuTexture(nullptr); }
    /// How many pixels of the picture one pixel of that texture covers, while the texture is drawn.
    void SetPixelSize(int size) { _pixelSize = size; }
    int GetPixelSize() const { return _pixelSize; }

    // The effect that blurs what mirrors show, pass after pass. All mirrors get it; null removes it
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
