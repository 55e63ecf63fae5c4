/*
 * Keeps the parts that effects draw until they are asked for again by their number.
 */
#include "opengl/EffectShapes.h"

#include "opengl/card/Painter.h"

namespace QRTInternal {

void EffectShapes::Draw(const Part& part)
{
    // Numbers start at zero in each round. Parts may go only when the round has changed, or
    // numbers given to the painter would lead to others.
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
    _effects.Draw(
        *part.effect, part.matrices, {viewKind, part.toEye},
        [this](const std::string& name) { return _effects.FindDeclared(name); },
        [&] {
            glVertexAttrib4fv(Tint, part.colour.data());
            _painter.DrawCorners(part.shape);
        });
}

} // namespace QRTInternal
