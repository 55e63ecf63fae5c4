#pragma once

#include "opengl/surroundings/SurroundingsPainter.h"
#include "shared/EffectSource.h"

#include <functional>
#include <map>
#include <span>
#include <tuple>

class QRTGraphicMaterial;
class QRTTexturePixelImage;

namespace QRTInternal {

/// Draws triangles with the effect of a material. A text is made into programs at its first use; one that can't be is reported
/// once and draws nothing.
class EffectPainter
{
public:
    struct Surroundings
    {
        EffectPlace place = EffectPlace::Anywhere;
        Reflection mirror; ///< what a ground reflects
        float opacity = 1; ///< of a background
    };
    struct Mesh
    {
        GLenum shape = GL_TRIANGLE_STRIP;
        std::span<const float> places;      ///< three floats each
        std::span<const float> normals;     ///< empty: towards the eye
        std::span<const float> coordinates; ///< two floats each, or none
        std::span<const float> colours;     ///< four floats each; empty: white
        std::span<const unsigned> indices;  ///< empty: one after the other
        Surroundings surroundings;
    };
    struct Matrices ///< take points as rows
    {
        std::array<float, 16> world, view, projection, whole;
    };
    struct Surface ///< in a scene
    {
        std::uint32_t cuts = 0;           ///< the bits of ProgramKind for what cuts it
        std::array<float, 16> toEye{};    ///< the way into the eye's frame, where it is cut
        std::array<float, 4> highlight{}; ///< a colour that is mixed with the effect's, and its share
    };
    /// A texture of the card by the name that an effect gives it, or of the picture that it has; 0: there is none.
    using FindTexture = std::function<GLuint(const std::string& name, QRTTexturePixelImage* picture)>;

    void Declare(const std::string& name, GLuint texture) { _declared[name] = texture; } ///< 0: no longer
    GLuint FindDeclared(const std::string& name) const
    {
        const auto found = _declared.find(name);
        return found == _declared.end() ? 0 : found->second;
    }

    EffectPainter();
    ~EffectPainter();
    EffectPainter(const EffectPainter&) = delete;
    EffectPainter& operator=(const EffectPainter&) = delete;

    /// The state of the graphics interface is the caller's, but for what the effect's passes ask for. False: nothing was drawn.
    bool Draw(const QRTGraphicMaterial& material, const Mesh& mesh, const Matrices& matrices,
              const FindTexture& findTexture);
    /// `draw` is called for each pass, whose program is in use then: it finds place, normal, coordinates and tint at 0 to 3.
    bool Draw(const QRTGraphicMaterial& material, const Matrices& matrices, const Surface& surface,
              const FindTexture& findTexture, const std::function<void()>& draw)
    {
        return Draw(material, matrices, surface, Surroundings(), findTexture, draw);
    }

private:
    struct Known
    {
        std::shared_ptr<const EffectText> effect; // null: it can't be drawn
        std::vector<Program> passes;              // of its first technique
    };

    bool Draw(const QRTGraphicMaterial& material, const Matrices& matrices, const Surface& surface,
              const Surroundings& surroundings, const FindTexture& findTexture, const std::function<void()>& draw);
    const Known& Find(const std::string& text, std::uint32_t cuts, EffectPlace place);

    std::map<std::tuple<std::string, std::uint32_t, EffectPlace>, Known> _effects; // by their text and what it meets
    std::map<std::string, GLuint> _declared;
    SentVertices _vertices;
};

} // namespace QRTInternal
