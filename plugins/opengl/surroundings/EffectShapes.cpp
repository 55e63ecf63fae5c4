/*
 * Keeps what a shape with an effect needs until the painter comes to it: Draw stores the part and
 * hands over its number, by which DrawPart finds it again. Numbers start anew with each round, and
 * the material must live until its part is drawn.
 */
#include "opengl/surroundings/EffectShapes.h"

#include "opengl/batches/Painter.h"

namespace QRTInternal {

void EffectShapes::Draw(const Part& part)
{
    if (_round != _painter.GetRound()) {
        _round = _painter.GetRound();
        _parts.clear();
    }
    _parts.push_back(part);
    _painter.Draw(*this, static_cast<std::uint32_t>(_parts.size() - 1));
}

void EffectShapes::DrawPart(std::uint32_t number, std::uint32_t viewKind)
{
    constexpr GLuint Tint = 3;
    const Part& part = _parts[number];
    EffectPainter::Surface surface{viewKind, part.toEye, {}};
    if (part.isHighlighted) { // as with pictures on a surface, both are told
        surface.highlight = part.colour;
        surface.highlight[3] = 0.5f;
    }
    _effects.Draw(*part.effect, part.matrices, surface, part.findTexture, [&] {
        glVertexAttrib4fv(Tint, part.colour.data());
        _painter.DrawCorners(part.shape);
    });
}

} // namespace QRTInternal
