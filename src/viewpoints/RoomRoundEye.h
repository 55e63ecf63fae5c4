#pragma once

#include "geometry/QRT4x4Matrix.h"
#include "reps3d/PlacedParts.h"

#include <limits>
#include <vector>

class QRT2DTo3DRep;
class QRTRepPath;
class QRTSphereArray;
struct QRTLeafPiece;

namespace QRTInternal {

class BoxOfSpheres;

/// How far from the eye the scene begins, in whatever direction, so that a view which turns has the same room.
///
/// Spheres tell it of nearly all parts. Those that reach to the eye, as of a hall that it stands in, are measured by their
/// triangles, unless a closer bound lies beyond, as that of a long pipe. The faces by which cuts close solids count where the
/// eye is in one: from outside none is nearer than its surface.
class RoomRoundEye
{
public:
    /// Room below `least` is as good as none, beyond `most` nobody asks for it. What has a size in millimetres grows by
    /// `perMillimetre` of its distance for each.
    RoomRoundEye(float least, float most, float perMillimetre)
        : _least(least), _room(most), _perMillimetre(perMillimetre)
    {}

    struct Cuts
    {
        float distance = std::numeric_limits<float>::infinity(); ///< of the nearest plane
        bool areOfAll = false;                                   ///< else of groups
    };
    void Add(const QRT3DBagRep& scene, const QRT4x4Matrix& toCamera, int isShowSpace, const Cuts& cuts);
    float Get() const { return _room; }

private:
    struct Frame // of the children of a group
    {
        Frame(const QRT4x4Matrix& matrix, bool mayBeCut)
            : toCamera(matrix), scaling(matrix.GetLargestScaling()), isCut(mayBeCut)
        {
            matrix.GetInvertedMatrix(fromCamera);
        }
        Frame(const Frame& outside, const QRT3DBagRep& group)
            : Frame(GetMatrixInside(group, outside.toCamera),
                    outside.isCut ||
                        group.GetMetaObject() != QRT3DBagRep::MetaObject()) // others may cut what they hold
        {}
        QRT4x4Matrix toCamera;
        QRT4x4Matrix fromCamera; // unless that is flat
        float scaling;
        bool isCut;
    };
    class Measurement;

    void AddRep(const QRT3DRep& rep, const Frame& frame);
    bool AddLeaf(QRTRepPath& path, const Frame& frame);
    float MeasureElements(const QRT3DRep& rep, const Frame& frame);
    static float MeasurePlane(const QRT2DTo3DRep& drawing, const Frame& frame);
    template <class Use>
    void ForEachNear(const QRTSphereArray& spheres, const Frame& frame, Use use) const; ///< use(number)
    bool IsBeyond(const QRTMathPointf& center, float radius, const Frame& frame) const;
    bool IsBeyond(const BoxOfSpheres& box, const QRT4x4Matrix& matrix, const Frame& frame) const;

    const float _least;
    float _room;
    float _nearestCut = std::numeric_limits<float>::infinity();
    const float _perMillimetre;
    int _trianglesLeft = 1 << 14;            // whoever has more round the eye has no room
    std::vector<PlacedGroup<Frame>> _groups; // to be looked into
};

} // namespace QRTInternal
