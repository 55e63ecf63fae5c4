#pragma once

#include "opengl/batches/Interlude.h"
#include "opengl/meshes/Shape.h"
#include "opengl/surroundings/EffectPainter.h"

#include <vector>

namespace QRTInternal {

class Painter;

/// Surfaces whose look is an effect. Each is drawn by programs of its own, in its place among all else that the painter
/// draws.
class EffectShapes : public Interlude
{
public:
    struct Part
    {
        const QRTGraphicMaterial* effect;
        Shape shape;
        std::array<float, 4> colour;
        bool isHighlighted; ///< by its colour
        EffectPainter::Matrices matrices;
        std::array<float, 16> toEye;
        EffectPainter::FindTexture findTexture;
    };

    EffectShapes(Painter& painter, EffectPainter& effects) : _painter(painter), _effects(effects) {}
    void Draw(const Part& part);

    void DrawPart(std::uint32_t part, std::uint32_t viewKind) override;

private:
    Painter& _painter;
    EffectPainter& _effects;
    std::uint32_t _round = 0; // of the painter
    std::vector<Part> _parts;
};

} // namespace QRTInternal
