/*
 * Lets any bag class draw with a tolerance scale of its own. Each of the three ways to draw sets
 * the scale on the render, calls the bag's own method and puts the former scale back.
 */
#pragma once

#include "foundation/QRTRender.h"
#include "system/QRTResult.h"

namespace QRTInternal {

/// What hangs below the bag is drawn with a tolerance scale of its own. Scales of nested bags do not multiply.
template <class Bag>
class BagWithToleranceScale : public Bag
{
public:
    HRESULT SetToleranceScale(float scale)
    {
        _scale = scale;
        return S_OK;
    }
    HRESULT GetToleranceScale(float& scale) const
    {
        scale = _scale;
        return S_OK;
    }

    void Draw(QRTRender& render, int inside) override
    {
        // Needs a name: a temporary would end before the bag draws.
        const Scale scale(render, _scale);
        Bag::Draw(render, inside);
    }
    void DrawShading(QRTRender& render, int inside) override
    {
        const Scale scale(render, _scale);
        Bag::DrawShading(render, inside);
    }
    void DrawPath(QRTRender& render, int inside, QRTRepPath& path) override
    {
        const Scale scale(render, _scale);
        Bag::DrawPath(render, inside, path);
    }

private:
    // Restores the scale in its destructor, so also when drawing throws. A bag of 3 inside one of
    // 2 pushes 3, not 6, and hands 2 back.
    class Scale
    {
    public:
        Scale(QRTRender& render, float scale) : _render(render)
        {
            // Has to be read before the push replaces it.
            _render.GetToleranceScale(_former);
            _render.PushToleranceScale(scale);
        }
        Scale(const Scale&) = delete;
        Scale& operator=(const Scale&) = delete;
        ~Scale() { _render.PopToleranceScale(_former); }

    private:
        QRTRender& _render;
        float _former = 1;
    };

    float _scale = 1;
};

} // namespace QRTInternal
