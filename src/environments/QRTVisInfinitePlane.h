#pragma once

#include "looks/QRTVisColorf.h"
#include "mathematics/QRTMathDirection.h"

#include <cstdint>
#include <vector>

class QRT3DMirrorData;
class QRT3DViewpoint;
struct QRTVisInfinitePlaneShadow;

/// A plane without end below or behind the scene: coloured, with two grids of lines, shadows and a mirror image.
class QRTVisInfinitePlane
{
public:
    virtual ~QRTVisInfinitePlane() = default;

    virtual int IsOkToDraw() const { return _planeIndices.size() >= 3; }

    /// When it is drawn. Above 0: before the scene, seen from its front; below 0: after it, seen from behind; 0: not.
    virtual float ComputeDrawRatio(const QRT3DViewpoint* viewpoint) const;
    virtual int IsLinkToMirror(const QRT3DMirrorData*) const { return 0; }

    const float* GetNormal() const { return _normal.Data(); }
    const float* GetMainDir() const { return _mainDirection.Data(); }
    const float* GetCenter() const { return _center.Data(); }
    int IsWithZBuffer() const { return _isWithZBuffer; }
    int IsBackFaceActivated() const { return _showsBack; }

    unsigned GetGridVerticesSize(unsigned i) const { return GetGrid(i).vertices.size() / 3; }
    const float* GetGridVertices(unsigned i) const { return GetGrid(i).vertices.data(); }
    const float* GetGridColors(unsigned i) const { return GetGrid(i).colors.data(); }
    std::uint8_t GetGridWidth(unsigned i) const { return GetGrid(i).width; }
    std::uint8_t GetGridLineType(unsigned i) const { return GetGrid(i).lineType; }

    unsigned GetPlaneIndexSize() const { return _planeIndices.size(); }
    const unsigned* GetPlaneIndex() const { return _planeIndices.data(); }
    const float* GetPlaneVertices() const { return _planeVertices.data(); }
    const float* GetPlaneColors() const { return _planeColors.data(); }
    const QRTVisColorf& GetPlaneColor(int i) const { return _colors[i != 0]; }

    const float* GetShadowCenter() const { return _shadowCenter.Data(); }
    float GetShadowSize() const { return _shadowSize; }
    float GetShadowIntensity() const { return _shadowIntensity; }
    int IsShadowActivated() const { return !_shadows.empty(); }
    const QRTVisInfinitePlaneShadow* GetShadow(unsigned i) const { return i < _shadows.size() ? _shadows[i] : nullptr; }
    float GetMirrorCoef() const { return _mirrorCoefficient; }

protected:
    struct Grid
    {
        std::vector<float> vertices, colors;
        std::uint8_t width = 1, lineType = 1;
    };
    const Grid& GetGrid(unsigned i) const { return _grids[i != 0]; }

    QRTMathVectorf _normal{0, 0, 1}, _mainDirection{1, 0, 0};
    QRTMathPointf _center, _shadowCenter;
    bool _isWithZBuffer = false, _showsBack = false;
    Grid _grids[2];
    std::vector<unsigned> _planeIndices;
    std::vector<float> _planeVertices, _planeColors;
    QRTVisColorf _colors[2];
    float _shadowSize = 0, _shadowIntensity = 0, _mirrorCoefficient = 0;
    std::vector<QRTVisInfinitePlaneShadow*> _shadows;
};
