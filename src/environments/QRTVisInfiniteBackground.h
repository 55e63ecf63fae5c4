#pragma once

#include "basics/QRTVizBaseIUnknown.h"
#include "looks/HeldMaterial.h"
#include "mathematics/QRTMathVector.h"

#include <array>
#include <vector>

class QRTTexturePixelImage;

/// What is seen behind a scene in every direction, for drivers: geometry round the eye, from -1 to 1, with colours, images or
/// an effect. The base is a cube.
class QRTVisInfiniteBackground : public QRTVizBaseIUnknown
{
public:
    enum QRTVisBackgroundType : std::uint32_t {
        SixFaces = 1, ///< each has four vertices and a material
        Effect,
        ColoredStrip,
        OneColor, ///< the material has the colour and its transparency
        Image     ///< the image fills the view
    };

    virtual void UpdateBeforeDraw() {} ///< sets the values of its effect, which other backgrounds share
    virtual QRTVisInfiniteBackground* GetGlowBackground() { return nullptr; } ///< its own; drawn where backgrounds glow
    /// Call it when another background covers all below the horizon: then effects needn't draw that.
    void EndAtHorizon(const QRTMathVectorf& up);

    QRTVisBackgroundType GetType() const { return _type; }
    unsigned GetPriority() const { return _priority; } ///< higher ones are drawn later
    void SetPriority(unsigned priority) { _priority = priority; }
    QRTGraphicMaterial* GetMaterial(unsigned i) const { return i < _materials.size() ? _materials[i].Get() : nullptr; }
    unsigned GetSize() const { return _size; } ///< the number of indices, or of vertices if there are no indices
    const unsigned* GetIndex() const { return _indices; } ///< the indices of a strip; null: there are none
    const float* GetVertices() const { return _vertices; }
    const float* GetColors() const { return _colors; } ///< four floats for each vertex; null: there are none
    const float* GetTextureCoords() const { return _textureCoordinates; }

protected:
    explicit QRTVisInfiniteBackground(QRTVisBackgroundType type) : _type(type) {}

    static QRTInternal::HeldMaterial CreateMaterial(QRTTexturePixelImage* texture, float transparency = 0);
    void SetMaterial(unsigned i, const QRTInternal::HeldMaterial& material);
    void UseEffect(const QRTInternal::HeldMaterial& effect) ///< the effect draws the cube
    {
        _type = Effect;
        SetMaterial(0, effect);
    }
    void SetData(unsigned size, const unsigned* indices, const float* vertices, const float* colors,
                 const float* textureCoordinates);
    void StandUp(unsigned vertexCount, const QRTMathVectorf& up); ///< turns the vertices so that their z axis leads up

    static const unsigned _defaultIndex[18];
    static const float _defaultVertices[24];

private:
    QRTVisBackgroundType _type;
    unsigned _priority = 0, _size = 18;
    std::array<QRTInternal::HeldMaterial, 6> _materials;
    const unsigned* _indices = _defaultIndex;
    const float *_vertices = _defaultVertices, *_colors = nullptr, *_textureCoordinates = nullptr;
    std::vector<float> _turnedVertices;
};
