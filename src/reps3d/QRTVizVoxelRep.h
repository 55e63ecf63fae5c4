#pragma once

#include "basics/QRTVizPtrList.h"
#include "primitives3d/QRTVizVoxelGP.h"
#include "reps3d/QRT3DCustomRep.h"

class QRTRepPath;

/// Shows a model as voxels, small cubes that hang in a tree. Files of large scenes may have such a tree, which tells quickly
/// whether something of the scene is seen or cut.
class QRTVizVoxelRep : public QRT3DCustomRep
{
    QRTDeclareClass(QRTVizVoxelRep, QRT3DCustomRep)
    friend class QRTDmuAccess;

public:
    QRTVizVoxelRep(); ///< has no tree until one is read
    QRTVizVoxelRep(const QRTMathPointf& center, int halfSize, const QRTVizPtrList<_QRTVizVoxelLevel>& levels);

    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    virtual void StreamProxy(QRTStreamer& streamer); ///< writes the whole tree into this stream
    virtual void UnStreamProxy(QRTStreamer& streamer);

    QRTVizVoxelGP* GetVoxelGP() const { return _tree; }

    // These functions do what the tree does. Without a tree they do nothing, or answer 0 and null
    void AddLevel(_QRTVizVoxelLevel* level);
    void ClearAllLevels() {}
    unsigned GetNbLevels() const { return _tree ? _tree->GetNbLevels() : 0; }
    unsigned GetCurrentNbLevels() const { return _tree ? _tree->GetCurrentNbLevels() : 0; }
    unsigned GetNeededLevel() const { return _tree ? _tree->GetNeededLevel() : 0; }
    _QRTVizVoxelLevel* UnstreamLevel(QRTStreamer* streamer, unsigned i) const;

    // Whether two trees meet, as the functions of QRTVizVoxelGP tell. -1: a rep is null
    static int Intersection(QRTVizVoxelRep* a, QRTVizVoxelRep* b, float tolerance, const QRT4x4Matrix* placementA,
                            const QRT4x4Matrix* placementB);
    static int Intersection(QRTVizVoxelRep* rep, const float* plane, float tolerance, const QRT4x4Matrix* placement);

private:
    static constexpr float AroundCube = 1.7320508f; ///< the half diagonal of a cube of half size 1

    void SetTree(QRTVizVoxelGP* tree, float radiusOfHalfSize);

    QRTVizVoxelGP* _tree = nullptr; // the custom rep's own
};

QRTVizVoxelRep* QRTReadVoxel(const char* path);                ///< reads the voxels of a scene file; null: it has none
QRTVizPtrList<QRTVizVoxelRep> QRTReadVoxels(const char* path); ///< reads all voxels of a scene file

/// A path to each scene file below the last rep of this path.
QRTVizPtrList<QRTRepPath> GetVRXReps(QRTRepPath& path);

/// Whether the voxels of the scene file at the end of a path meet the plane there where they are shown. -1: it has none.
int Intersect(QRTRepPath& path, const float* plane, float tolerance);
int Intersect(QRTVizVoxelRep* a, QRTVizVoxelRep* b, float tolerance, const QRT4x4Matrix* placementA,
              const QRT4x4Matrix* placementB);
int Intersect(QRTVizVoxelRep* rep, const float* plane, float tolerance, const QRT4x4Matrix* placement);
