#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "environments/QRTVisAdvancedHighlightData.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "looks/HeldMaterial.h"
#include "system/QRTRef.h"

class QRTVisuContext;
class QRTVisuTexture;

/// The highlight of a frame that is drawn as an effect on the picture.
class l_QRTVisAdvancedHighlight : public QRTVizBaseIUnknown
{
public:
    /// The name of its texture in frames and effect files.
    static constexpr char TextureName[] = "AdvancedHighlightTexture";

    static l_QRTVisAdvancedHighlight* Create(const QRTVisAdvancedHighlightData& data);
    ~l_QRTVisAdvancedHighlight() override;
    const QRTVisAdvancedHighlightData& GetData() const { return _data; }
    QRTGraphicMaterial* GetMaterial() const { return _effect.Get(); }
    void Activate(unsigned on) { _isActive = on; } ///< by its pass: something is highlighted
    int IsActive() const { return _isActive; }
    int ReplacesUsual() const; ///< 1: it is shown in place of the usual highlight
    void SetBounds(const QRT3DBoundingSphere& bounds) { _bounds = bounds; }
    const QRT3DBoundingSphere& GetBounds() const { return _bounds; } ///< of all that is highlighted

    void SetVisuTexture(QRTVisuTexture* texture);
    int Bind(float, float, float, float, QRTVisuContext* context); ///< 0: there is nothing to draw
    void UnBind(QRTVisuContext* context);
    void CleanAfterDraw();

private:
    explicit l_QRTVisAdvancedHighlight(const QRTVisAdvancedHighlightData& data);

    const QRTVisAdvancedHighlightData _data;
    unsigned _isActive = 0;
    QRT3DBoundingSphere _bounds;
    QRTInternal::HeldMaterial _effect;
    QRTRef<QRTVisuTexture> _map;
};
