#pragma once

#include "geometry/QRT3DBoundingSphere.h"

#include <initializer_list>

class QRT3DBagRep;

namespace QRTInternal {

/// Planes that cut a view: three floats each for a point and for the normal, which points to what is kept.
struct ViewCut
{
    const float* points = nullptr;
    const float* normals = nullptr;
    int count = 0;
};

/// Round what scenes show, where that is clearly smaller than `known`, the sphere round their own ones. Those reach far
/// beyond walls and floors, and grow from group to group: a view that is framed on them shows a hall small.
QRT3DBoundingSphere GetSphereOfParts(const QRT3DBoundingSphere& known, std::initializer_list<const QRT3DBagRep*> scenes,
                                     int isShowSpace, const ViewCut& cut);

} // namespace QRTInternal
