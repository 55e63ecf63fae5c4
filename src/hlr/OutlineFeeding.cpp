/*
 * Passes the tessellation of a surface to an outline builder and turns the outlines it finds into
 * a line primitive. FeedOutlines picks the route from the types of both builder and surface, with
 * triangles as the fallback. The view is set through SetOutlineView, and MakeOutlineLine collects
 * the result from the same builder. None of these functions takes the lock that GetOutlineLock
 * returns; that is left to their callers.
 */
#include "hlr/OutlineFeeding.h"

#include "foundation/QRTRender.h"
#include "hlr/QRT3DCurvedPipeOutlineBuilder.h"
#include "hlr/QRT3DCylinderOutlineBuilder.h"
#include "mathematics/QRTMathDirection.h"
#include "primitives3d/QRT3DCurvedPipeGP.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "viewpoints/QRT3DViewpoint.h"

namespace {

void FeedCylinder(QRT3DCylinderOutlineBuilder& builder, QRT3DCylinderGP& cylinder)
{
    float *points = nullptr, *normals = nullptr, axis[3], direction[3];
    int count = 0;
    cylinder.Get(&points, &count, &normals, axis, direction);
    builder.AddTesselation(points, count, normals, axis, direction);
}

void FeedPipe(QRT3DCurvedPipeOutlineBuilder& builder, QRT3DCurvedPipeGP& pipe)
{
    float *centres = nullptr, *rings = nullptr, *start = nullptr, *end = nullptr, inverseRadius;
    int sectionCount = 0, ringSize = 0;
    // The inverse radius is fetched because Get has a parameter for it; the builder isn't given
    // it.
    pipe.Get(&centres, &sectionCount, &rings, &ringSize, &start, &end, &inverseRadius);
    builder.AddTesselation(centres, sectionCount, rings, ringSize, start, end);
}

void FeedTriangles(QRTOutlineBuilder& builder, QRT3DBoundingGP& surface)
{
    int allocated = 0, vertexCount = 0, normalCount = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
    float *vertices = nullptr, *normals = nullptr;
    int *triangles = nullptr, *strips = nullptr, *stripLengths = nullptr, *fans = nullptr, *fanLengths = nullptr;
    surface.Get(&allocated, &vertices, &vertexCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
    // Without vertices the builder is fed nothing, but Clear below still gets what Get handed out.
    // The surface's address goes along as an opaque tag for the triangles, and isn't meant to be
    // read as an int.
    if (vertices)
        builder.AddTesselation(vertices, triangles, triangleCount, strips, stripLengths, stripCount, fans, fanLengths,
                               fanCount, reinterpret_cast<int*>(&surface));
    surface.Clear(&allocated, &vertices, &vertexCount, &normals, &normalCount, &triangles, &triangleCount, &strips,
                  &stripCount, &stripLengths, &fans, &fanCount, &fanLengths);
}

} // namespace

namespace QRTInternal {

std::mutex& GetOutlineLock()
{
    // Initialised at compile time, so it can be used even while other static objects are being
    // constructed.
    static constinit std::mutex lock;
    return lock;
}

void SetOutlineView(QRTOutlineBuilder& builder, const QRTRender& render)
{
    // Without a 3D viewpoint the builder keeps the parameters it had. The last argument is true
    // for perspective and false for any other projection.
    if (const QRT3DViewpoint* const viewpoint = render.Get3DViewpoint())
        builder.SetViewingParameters(viewpoint->GetOrigin().Data(), viewpoint->GetSightDirection().Data(),
                                     viewpoint->GetProjectionType() == QRTPerspectiveProjection);
}

void FeedOutlines(QRTOutlineBuilder& builder, QRT3DBoundingGP& surface)
{
    auto* const cylinders = dynamic_cast<QRT3DCylinderOutlineBuilder*>(&builder);
    auto* const pipes = dynamic_cast<QRT3DCurvedPipeOutlineBuilder*>(&builder);
    // Both sides must match: a cylinder given to a general builder is fed as triangles, and so is
    // a plain surface given to a cylinder builder. The type test is what makes the static_cast
    // valid.
    if (cylinders && surface.IsAKindOf(QRT3DCylinderGP::MetaObject()))
        FeedCylinder(*cylinders, static_cast<QRT3DCylinderGP&>(surface));
    else if (pipes && surface.IsAKindOf(QRT3DCurvedPipeGP::MetaObject()))
        FeedPipe(*pipes, static_cast<QRT3DCurvedPipeGP&>(surface));
    else
        FeedTriangles(builder, surface);
}

QRT3DLineGP* MakeOutlineLine(QRTOutlineBuilder& builder)
{
    float* points = nullptr;
    int count = 0, **owners = nullptr;
    builder.GetOutlines(&points, &count, &owners);
    // Each outline is a segment with two ends, so 3 outlines give 6 points. Without outlines there
    // is no primitive, and callers must expect null.
    return count > 0 ? new QRT3DLineGP(points, 2 * count, 1, QRT3DLineGP::Segments) : nullptr;
}

} // namespace QRTInternal
