/*
 * Turns clipping volumes into one tree of planes. GetTree gets a tree for each plane, profile or
 * section volume, and Join hangs it behind the ends that were kept so far, so what stays has
 * passed all of them. An empty tree cuts nothing: Join passes it over, and without volumes it is
 * the result.
 */
#include "Cut.h"

#include "clipping/PolygonTree.h"
#include "hlr/QRTVisHLRClippingVolume.h"

#include <cstdint>
#include <memory>

namespace HiddenLines {
namespace {

/// The tree keeps what both do.
void Join(QRTSectionTree& tree, const QRTSectionTree& next)
{
    if (next.nodes.empty())
        return;
    // With 2 nodes there, Kept ends lead to 2, and a way to node 1 of the next tree becomes 3.
    const auto first = static_cast<std::int32_t>(tree.nodes.size());
    // Done before the new nodes are added, or their own Kept ends would lead back to their first
    // node.
    for (QRTSectionTree::Node& node : tree.nodes)
        for (std::int32_t* const way : {&node.above, &node.below})
            if (*way == QRTSectionTree::Kept)
                *way = first;
    for (QRTSectionTree::Node node : next.nodes) {
        for (std::int32_t* const way : {&node.above, &node.below})
            if (*way >= 0)
                *way += first;
        tree.nodes.push_back(node);
    }
}

QRTSectionTree MakeTree(const QRTMathPlane& plane)
{
    const QRTMathVector kept(plane.GetNormal());
    QRTSectionTree tree;
    // What the normal points to is below the node, and kept. (0, 0, 1) through z = 5 gives {0, 0,
    // -1, 5}: at z = 7 that is -2.
    tree.nodes.push_back({{-kept.x, -kept.y, -kept.z, kept * QRTMathVector(plane.GetOrigin())},
                          QRTSectionTree::Removed,
                          QRTSectionTree::Kept});
    return tree;
}

/// Its polygon stands across the prism.
QRTSectionTree MakeTree(const QRTVisHLRClippingVolumeBy2DProfile& profile)
{
    float* vertices = nullptr;
    int count = 0;
    profile.ComputeVertex(vertices, count); // on the near end, and then on the far one
    // Frees the array on the early return, too.
    const std::unique_ptr<float[]> kept(vertices);
    if (count < 3)
        return {};
    const auto get = [&](int i) { return QRTMathPoint(QRTMathPointf(vertices + 3 * i)); };
    const QRTMathPlane end(get(0), get(count) - get(0));
    QRTInternal::Polygon polygon;
    for (int i = 0; i < count; ++i) {
        QRTMathPoint& corner = polygon.emplace_back();
        end.Project(get(i), corner.x, corner.y);
    }
    QRTSectionTree tree = QRTInternal::MakePolygonTree(polygon);
    for (auto& [plane, above, below] : tree.nodes) {
        // Sides of the polygon become planes along the prism. None stands across it, so its ends
        // don't cut.
        const QRTMathVector normal =
            QRTMathVector(end.GetFirstDirection()) * plane[0] + QRTMathVector(end.GetSecondDirection()) * plane[1];
        for (int i = 0; i < 3; ++i)
            plane[i] = normal[i];
        // The polygon counts from the origin of the end plane: a side at 3 along a direction where
        // that origin is at 10 goes from -3 to -13.
        plane[3] -= normal * QRTMathVector(end.GetOrigin());
    }
    return tree;
}

} // namespace

QRTSectionTree GetTree(const QRTVizPtrList<QRTVisHLRClippingVolume>& volumes)
{
    QRTSectionTree tree;
    for (QRTVisHLRClippingVolume* const volume : volumes) {
        if (volume->IsAKindOf(QRTVisHLRClippingVolumeByPlanes::MetaObject())) {
            QRTVizPtrList<QRTMathPlane> planes;
            QRT3DBoundingSphere sphere;
            const int* identifiers = nullptr;
            static_cast<QRTVisHLRClippingVolumeByPlanes*>(volume)->GetDefinition(planes, sphere, identifiers);
            for (const QRTMathPlane* const plane : planes)
                Join(tree, MakeTree(*plane));
        } else if (volume->IsAKindOf(QRTVisHLRClippingVolumeBy2DProfile::MetaObject())) {
            Join(tree, MakeTree(*static_cast<QRTVisHLRClippingVolumeBy2DProfile*>(volume)));
        } else if (volume->IsAKindOf(QRTVisHLRClippingVolumeBySections::MetaObject())) {
            Join(tree, static_cast<QRTVisHLRClippingVolumeBySections*>(volume)->GetTree());
        }
    }
    return tree;
}

} // namespace HiddenLines
