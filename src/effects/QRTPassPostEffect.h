#pragma once

#include "frames/QRTPass.h"
#include "looks/HeldMaterial.h"
#include "system/QRTRef.h"

#include <algorithm>

class QRTDrawRender;
class QRTSurfacicRep;
class QRTViewpoint;
struct QRT3DViewpoint;

/// Runs an effect over a texture that another pass left in the frame, some times one after the other; then the texture goes
/// from the frame. Its owner keeps it.
class QRTPassPostEffect : public QRTPass
{
public:
    QRTPassPostEffect(const char* texture, const char* effectFile, unsigned iterations, QRTSupport* support,
                      const char* name);
    ~QRTPassPostEffect() override;
    void Execute(QRTFrameData* frame) override;

protected:
    virtual QRTDrawRender* CreateDrawRender(QRTFrameData* frame); ///< the caller deletes it; null: nothing is drawn
    virtual void AddViewpoints(QRTList<QRTViewpoint>& views, QRTFrameData* frame); ///< with a reference for the caller
    virtual void PrepareIteration(int, QRTFrameData*) {}

    QRTGraphicMaterial* GetEffectMaterial(); ///< a copy of its own; null: there is no such file
    void SetIterationCount(unsigned count) { _iterations = std::min(count, MostIterations); }
    bool HasTexture(QRTFrameData& frame) const; ///< another pass has left it

private:
    static constexpr unsigned MostIterations = 100;

    void CoverPicture(int width, int height);

    const QRTString _texture, _file;
    unsigned _iterations;
    QRTInternal::HeldMaterial _effect;
    QRTRef<QRT3DViewpoint> _view; // of one face that covers the picture
    QRTSurfacicRep* _face = nullptr;
    int _width = -1, _height = -1;
};
