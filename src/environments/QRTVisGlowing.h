#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "environments/QRTVisGlowingData.h"
#include "looks/HeldMaterial.h"
#include "system/QRTRef.h"

class QRTVisuContext;
class QRTVisuTexture;

/// The glow round bright things. Kind 0 is the glow of the scene, all other kinds are that of the backgrounds.
class QRTVisGlowing : public QRTVizBaseIUnknown
{
public:
    static constexpr char TextureName[] = "GlowingTexture"; ///< the name of the texture in frames and effect files

    static QRTVisGlowing* Create(const QRTVisGlowingData& data);
    ~QRTVisGlowing() override;
    const QRTVisGlowingData& GetData() const { return _data; }
    QRTGraphicMaterial* GetMaterial() const { return _effect.Get(); }

    QRTVisuTexture* GetVisuTexture(unsigned kind) const { return _maps[kind != 0].Get(); }
    void SetVisuTexture(QRTVisuTexture* texture, unsigned kind);
    float GetEffectSize(unsigned kind) const { return _sizes[kind != 0]; }
    void SetEffectSize(float size, unsigned kind) ///< kinds from 2 on are ignored
    {
        if (kind < 2)
            _sizes[kind] = size;
    }
    int Bind(QRTVisuContext* context, unsigned kind); ///< 0: there is nothing to draw
    void UnBind(QRTVisuContext* context, unsigned kind);
    void CleanAfterDraw();

private:
    explicit QRTVisGlowing(const QRTVisGlowingData& data);

    const QRTVisGlowingData _data;
    QRTInternal::HeldMaterial _effect;
    QRTRef<QRTVisuTexture> _maps[2];
    float _sizes[2];
};
