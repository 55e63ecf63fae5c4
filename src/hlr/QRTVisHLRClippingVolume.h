#pragma once

#include "basics/QRTVizPtrList.h"
#include "clipping/QRTSectionTree.h"
#include "geometry/QRT3DBoundingSphere.h"
#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathPlane.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTRef.h"

#include <memory>
#include <utility>
#include <vector>

class QRT3DRep;
class QRT3DViewpoint;
class QRTVisFilter;
struct QRTMathBox;

/// How a rep lies to a volume: cut away, kept as it is, or cut. The last one is also the answer where nobody can tell.
enum QRTHLRVisibility : std::int32_t { QRTHLRGone, QRTHLRWhole, QRTHLRCrossing };

/// What cuts a part of the scene, for views without hidden lines. Engines read it from the list of instances.
class QRTVisHLRClippingVolume : public QRTBaseUnknown
{
    QRTDeclareClass(QRTVisHLRClippingVolume, QRTBaseUnknown)

public:
    virtual HRESULT Visibility(QRT3DRep* rep, const QRT4x4Matrix* position, int& code) const = 0;
    /// Gives a filter that cuts the same, with a reference for the caller, and the sphere for which it was made. Null: nothing is
    /// cut.
    virtual HRESULT ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere& sphere) = 0;

protected:
    HRESULT ComputeBoundingBox(QRT3DRep* rep, const QRT4x4Matrix* position, QRTMathBox& box) const;
};

class QRTVisHLRClippingVolumeByPlanes : public QRTVisHLRClippingVolume
{
    QRTDeclareClass(QRTVisHLRClippingVolumeByPlanes, QRTVisHLRClippingVolume)

public:
    /// Takes over the planes, whose normals point to what stays. `identifiers` has a number for each plane, or is null.
    QRTVisHLRClippingVolumeByPlanes(QRTVizPtrList<QRTMathPlane>& planes, const QRT3DBoundingSphere& sphere,
                                    const int* identifiers);
    QRTVisHLRClippingVolumeByPlanes(const QRTVisHLRClippingVolumeByPlanes&) = delete;
    QRTVisHLRClippingVolumeByPlanes& operator=(const QRTVisHLRClippingVolumeByPlanes&) = delete;
    ~QRTVisHLRClippingVolumeByPlanes() override;

    /// All of it stays this object's.
    void GetDefinition(QRTVizPtrList<QRTMathPlane>& planes, QRT3DBoundingSphere& sphere, const int*& identifiers) const;
    const QRT3DBoundingSphere& GetBoundingSphere() const { return _sphere; }
    HRESULT Visibility(QRT3DRep* rep, const QRT4x4Matrix* position, int& code) const override;
    HRESULT ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere& sphere) override;

private:
    std::vector<std::unique_ptr<QRTMathPlane>> _planes;
    std::vector<int> _identifiers;
    const QRT3DBoundingSphere _sphere;
    QRTRef<QRTVisFilter> _filter; // once somebody asked
};

/// The prism that a profile sweeps along the normal of its plane, as in all views.
class QRTVisHLRClippingVolumeBy2DProfile : public QRTVisHLRClippingVolume
{
    QRTDeclareClass(QRTVisHLRClippingVolumeBy2DProfile, QRTVisHLRClippingVolume)

public:
    /// `points`: two numbers each, in the plane z = 0 of `position`. The viewpoint stands in the scene.
    QRTVisHLRClippingVolumeBy2DProfile(unsigned count, const float* points, const QRT4x4Matrix& position,
                                       const QRT3DBoundingSphere& sphere, const QRT3DViewpoint& viewpoint);
    ~QRTVisHLRClippingVolumeBy2DProfile() override;

    QRTMathDirectionf GetSightDirection() const { return QRTMathDirectionf(_sight); }
    HRESULT Visibility(QRT3DRep* rep, const QRT4x4Matrix* position, int& code) const override;
    HRESULT ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere& sphere) override;
    /// Gives `count` points on the near side of the sphere, then as many on its far side, three numbers each. Free them by
    /// delete[].
    virtual HRESULT ComputeVertex(float*& vertices, int& count) const;

private:
    QRTMathPoint Place(const QRTMathPoint2Df& point) const; ///< in the scene
    QRTMathPlane GetPlane(double depth) const;

    std::vector<QRTMathPoint2Df> _points;
    const QRT4x4Matrix _position;
    const QRT3DBoundingSphere _sphere;
    const QRTMathVector _sight, _along; // the prism
    const bool _isPerspective;
    QRTRef<QRTVisFilter> _filter; // once somebody asked
};

/// What the sections of a filter keep.
class QRTVisHLRClippingVolumeBySections : public QRTVisHLRClippingVolume
{
    QRTDeclareClass(QRTVisHLRClippingVolumeBySections, QRTVisHLRClippingVolume)

public:
    /// The tree stands in the scene, as does the sphere round all that it cuts.
    QRTVisHLRClippingVolumeBySections(QRTSectionTree tree, const QRT3DBoundingSphere& sphere)
        : _tree(std::move(tree)), _sphere(sphere)
    {}

    const QRTSectionTree& GetTree() const { return _tree; }
    const QRT3DBoundingSphere& GetBoundingSphere() const { return _sphere; }
    HRESULT Visibility(QRT3DRep* rep, const QRT4x4Matrix* position, int& code) const override;
    HRESULT ComputeEquivalentFilter(QRTVisFilter*& filter, QRT3DBoundingSphere& sphere) override; ///< E_FAIL: none

private:
    const QRTSectionTree _tree;
    const QRT3DBoundingSphere _sphere;
};
