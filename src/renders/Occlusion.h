#pragma once

#include "geometry/QRT4x4Matrix.h"

#include <vector>

class QRT3DViewpoint;
class QRTRep;
class QRTSupport;
class QRTViewpoint;

namespace QRTInternal {

/// What large parts of a scene hide from an eye: the occlusion maps of a support, with the camera for which they were
/// filled. A sphere is looked up in the map on which it covers a few cells.
class Occlusion
{
public:
    enum class Answer {
        Seen,   ///< whole, with all that lies in it
        Partly, ///< perhaps
        Hidden  ///< whole
    };
    class Frame;

    Occlusion(QRTSupport& support, const QRT3DViewpoint& view);

    /// True: it was filled for this view, or for one that this view was copied from.
    bool IsOf(const QRTViewpoint& view) const;
    bool HidesNothing() const { return _hidesNothing; }

private:
    static constexpr int LevelCount = 5, FinestSide = 128;
    static constexpr float Nowhere = 3e38f;

    struct Map // the lowest row comes first. Each cell has these:
    {
        std::vector<float> farthest; // the greatest depth to which one sees there
        std::vector<float> nearest;  // the smallest such depth in one of the finest cells that it stands for
    };
    struct Axis // leads from the frame of the eye to parts of the picture
    {
        float scale, shift, pixel; // of a screen: the picture may have several for it
    };

    float GetDistance(float depth) const;

    Map _maps[LevelCount]; // the finest first
    const QRTRep* _scene;
    QRT4x4Matrix _toEye;
    Axis _x, _y;
    float _depthScale, _depthShift;
    bool _isPerspective, _hidesNothing;
};

/// Asks for spheres that stand below a matrix.
class Occlusion::Frame
{
public:
    static constexpr float ThinLines = 1.5f, Symbols = 5;

    Frame(const Occlusion& occlusion, const QRT4x4Matrix& toScene);

    struct Look
    {
        Answer answer;
        float hiddenFrom; ///< what lies in the sphere, and no nearer to the eye than this, is hidden
    };
    /// `around`: how many pixels something in it may reach out of the sphere, since it keeps its size on the screen.
    Look At(const QRTMathPointf& center, float radius, float around = Symbols) const;
    /// Answers faster than Look.
    bool IsHidden(const QRTMathPointf& center, float radius, float around = Symbols) const;
    /// The distance along the sight from the eye to the sphere.
    float GetDistance(const QRTMathPointf& center, float radius) const
    {
        const float* const m = _toEye.GetMatrix();
        return -(center.x * m[2] + center.y * m[6] + center.z * m[10] + m[14]) - radius * _scaling;
    }

private:
    struct Cells;
    Cells FindCells(const QRTMathPointf& center, float radius, float around) const;

    const Occlusion& _occlusion;
    const QRT4x4Matrix _toEye;
    const float _scaling;
};

} // namespace QRTInternal
