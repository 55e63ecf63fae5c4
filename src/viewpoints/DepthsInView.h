#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "geometry/QRTFourSpheres.h"
#include "reps3d/PlacedParts.h"

#include <limits>
#include <vector>

namespace QRTInternal {

/// How far from the eye the parts lie that a parallel view shows. The others count where the depth buffer tells all of them
/// apart; one at 1e12 mm, as broken imports have it, would leave the rest less than a step of it.
///
/// What culling has packed is looked at by the block, so that a frame asks no part by itself.
class DepthsInView
{
public:
    /// The target lies at `focus`, and the corners of the view at `reach` from the line of sight; half of the whole scene's depth
    /// is `half`.
    DepthsInView(float focus, float reach, float pixel, float pixelsPerMillimetre, float half)
        : _focus(focus),
          _reach(Margin * reach),
          _fine(Steps * pixel),
          _millimetre(pixelsPerMillimetre * pixel),
          _areCoarse(half > Finest * _fine),
          _areTooMany(half > Usual * _fine)
    {}

    bool AreCoarse() const { return _areCoarse; } ///< the steps that the whole scene leaves: a look at the parts pays

    void Add(const QRT3DBagRep& scene, const QRT4x4Matrix& toCamera, int isShowSpace);

    /// All parts that are seen lie so far from the target that they didn't count.
    bool HasPartsBeyondAlone() const { return _nearest > _farthest && !_hasGround && _beyond < Nowhere; }
    float GetNextBeyond() const { return _beyond; }
    void Get(float& depth, float& half) const; ///< nothing new where the view shows no part

private:
    struct Frame // of the children of a group
    {
        explicit Frame(const QRT4x4Matrix& matrix) : toCamera(matrix), scaling(matrix.GetLargestScaling()) {}
        Frame(const Frame& outside, const QRT3DBagRep& group) : Frame(GetMatrixInside(group, outside.toCamera)) {}
        QRT4x4Matrix toCamera;
        float scaling;
    };

    static constexpr float Nowhere = std::numeric_limits<float>::infinity();
    static constexpr float Steps = 1 << 23; // of the depth buffer, on each side of the middle
    static constexpr float Margin = 2;
    // Pixels for a step
    static constexpr float Finest = 1.f / 16; // nobody sees less
    static constexpr float Usual = 2;         // up to here every part counts that is seen
    static constexpr float Coarsest = 16;     // what lies beyond would cost all others their order

    void AddRep(const QRT3DRep& rep, const Frame& frame);
    void AddSpheres(const std::vector<QRTFourSpheres>& fours, const Frame& frame);
    bool TellsNothing(const QRTMathPointf& center, float radius, const Frame& frame) const;
    void AddPart(float depth, float radius);
    void Widen(float nearest, float farthest);

    const float _focus, _reach, _fine, _millimetre;
    const bool _areCoarse, _areTooMany;
    float _nearest = Nowhere, _farthest = -Nowhere, _beyond = Nowhere;
    bool _hasGround = false;                 // without end
    std::vector<PlacedGroup<Frame>> _groups; // too deep to count as one: to be looked into
};

} // namespace QRTInternal
