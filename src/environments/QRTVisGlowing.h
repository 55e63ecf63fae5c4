#pragma once

class QRTVisuTexture;

/// The glow round bright parts: two textures, and how far it reaches in each.
class QRTVisGlowing
{
public:
    QRTVisuTexture* GetVisuTexture(unsigned i) const { return _textures[i != 0]; }
    void SetEffectSize(float size, unsigned i)
    {
        if (i < 2)
            _effectSizes[i] = size;
    }
    float GetEffectSize(unsigned i) const { return _effectSizes[i != 0]; }

protected:
    QRTVisuTexture* _textures[2] = {};
    float _effectSizes[2] = {};
};
