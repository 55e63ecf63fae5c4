/*
 * Finds boxes around parts that are tighter than their bounding spheres, as far as a limited
 * amount of work allows. For a list of reps it goes down through bags and takes the sphere of
 * whatever it can't measure; for a single part it returns an empty box instead, so that the caller
 * can tell. Each request has a measurement of its own, whose budget is shared by all bags,
 * elements and points that it visits.
 */
#include "foundation/PartBoxes.h"

#include "foundation/TightSphere.h"
#include "geometry/CreateBoundingSphere.h"
#include "primitives3d/QRT3DCylinderGP.h"
#include "primitives3d/QRT3DFaceGP.h"
#include "primitives3d/QRT3DLineGP.h"
#include "primitives3d/compact/QRTVizVertexBuffer.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRT3DCuboidRep.h"
#include "reps3d/QRT3DCurvedPipeRep.h"
#include "reps3d/QRT3DCylinderRep.h"
#include "reps3d/QRT3DGeomRep.h"
#include "reps3d/QRTVizVertexBufferRep.h"
#include "system/As.h"
#include "tessellation/QRTSurfacicRep.h"

#include <utility>

namespace QRTInternal {

namespace {

/// Parts that move are measured in each frame, so it looks at a few things alone. Of all others the spheres tell.
class PartMeasurement
{
public:
    enum class Faces { ByBoxes, ByVertices }; ///< hosts may have moved these since the boxes were made

    PartMeasurement(int most, Faces faces) : _left(most), _faces(faces) {}

    BoxOfSpheres Measure(const ::list<QRTRep>& reps)
    {
        BoxOfSpheres box;
        for (QRTRep* const rep : reps)
            if (const auto& sphere = static_cast<const QRT3DRep*>(rep)->GetBoundingElement(); sphere.HasFinitePart())
                box += Measure(*rep, sphere);
        return box;
    }

    /// Round nothing where its sphere alone tells.
    BoxOfSpheres MeasurePart(QRTRep& rep, const QRT3DBoundingSphere& sphere)
    {
        const BoxOfSpheres own = MeasureElements(rep);
        constexpr float NearlyAll = 0.9f; // else its host knows of more
        // A box that reaches much less far than the sphere has missed something: with a radius of
        // 10, one whose farthest point is 8 from the centre is dropped, and one that reaches 9.5
        // is kept.
        const bool isWhole =
            !own.IsEmpty() && own.GetFarthestFrom(sphere.GetCenter()) >= NearlyAll * sphere.GetRadius();
        return isWhole ? own : BoxOfSpheres();
    }

private:
    BoxOfSpheres Measure(QRTRep& rep, const QRT3DBoundingSphere& sphere)
    {
        BoxOfSpheres ofSphere;
        ofSphere += sphere;
        if (rep.GetMetaObject() == QRT3DBagRep::MetaObject()) {
            const auto& bag = static_cast<const QRT3DBagRep&>(rep);
            // All children are paid for before the first is visited, so a bag too large for what
            // is left costs no time and counts as its sphere.
            if (!Take(bag.GetChildren()->Size()))
                return ofSphere;
            const BoxOfSpheres inner = Measure(*bag.GetChildren());
            // The children are measured in the frame of the bag, while its sphere and its
            // neighbours are in the one above.
            return bag.GetMatrix() ? inner * *bag.GetMatrix() : inner;
        }
        const BoxOfSpheres own = MeasurePart(rep, sphere);
        return own.IsEmpty() ? ofSphere : own;
    }

    /// Round nothing where some of it is unknown.
    BoxOfSpheres MeasureElements(QRTRep& rep)
    {
        BoxOfSpheres box;
        if (const auto* const round = As<QRT3DCylinderRep>(&rep))
            return round->GeomCylinder() && Add(*round->GeomCylinder(), box) ? box : BoxOfSpheres();
        if (const auto* const bent = As<QRT3DCurvedPipeRep>(&rep))
            return bent->GeomCurvedPipe() && Add(*bent->GeomCurvedPipe(), box) ? box : BoxOfSpheres();
        if (rep.GetMetaObject() == QRTVizVertexBufferRep::MetaObject()) {
            const QRTVizVertexBuffer* const points = static_cast<QRTVizVertexBufferRep&>(rep).GetVertexBuffer();
            const int count = points && points->GetVertices() ? static_cast<int>(points->GetNumberOfVertices()) : 0;
            // Without vertices this passes null, which fails and so gives an empty box.
            return Add(count ? points->GetVertices() : nullptr, count, box) ? box : BoxOfSpheres();
        }
        int first = 0;
        if (const auto* const body = As<QRT3DGeomRep>(&rep)) {
            const auto* const tessellated = As<QRTSurfacicRep>(&rep);
            // An edited tessellation may no longer fit the boxes of its faces, so its vertices are
            // read even where boxes would do otherwise.
            const Faces faces = tessellated && tessellated->IsEdited() ? Faces::ByVertices : _faces;
            // Elements are numbered with faces and edges first: with 6 faces and 12 edges the loop
            // below starts at 18, and only the faces and what comes after the edges are measured.
            first = body->GeomNumberOfFaces() + body->GeomNumberOfEdges(); // these lie on faces
            for (int i = 0; i < body->GeomNumberOfFaces(); ++i)
                if (QRT3DFaceGP* const face = body->GeomFace(i); !face || !Take(1) || !Add(*face, box, faces))
                    return {};
        }
        // One element that can't be measured discards the whole box, since a box round the others
        // would be too small.
        for (int i = first; QRTGraphicPrimitive* const element = rep.GetGeomElement(i); ++i)
            if (!Take(1) || !Add(*element, box))
                return {};
        // Only a cuboid whose elements gave nothing is measured by its edges; this takes nothing
        // from the budget.
        if (const auto* const block = box.IsEmpty() ? dynamic_cast<const QRT3DCuboidRep*>(&rep) : nullptr)
            Add(*block, box);
        return box;
    }

    static void Add(const QRT3DCuboidRep& block, BoxOfSpheres& box)
    {
        QRTMathVectorf u, v, w;
        block.GetEdges(u, v, w);
        // All eight corners are needed, since the edges needn't be parallel to the axes.
        for (const float alongU : {0.f, 1.f})
            for (const float alongV : {0.f, 1.f})
                for (const float alongW : {0.f, 1.f}) {
                    const QRTMathPointf corner = block.GetOrigin() + u * alongU + v * alongV + w * alongW;
                    box.Add(corner);
                }
    }

    bool Add(QRT3DBoundingGP& surface, BoxOfSpheres& box) { return Add(surface, box, _faces); }
    bool Add(QRT3DBoundingGP& surface, BoxOfSpheres& box, Faces faces)
    {
        // A buffer that was just read is neither paid for nor read again. Without a buffer the
        // stored box has to do.
        if (const auto* const points = faces == Faces::ByVertices ? surface.GetVertexBuffer() : nullptr)
            return std::exchange(_lastPoints, points) == points || // faces may share them
                   Add(points->GetVertices(), static_cast<int>(points->GetNumberOfVertices()), box);
        const QRTMathPointf middle(surface.GetBoxCenter());
        const QRTMathVectorf half(surface.GetBoxDimensions());
        // The dimensions count from the middle to each side: a middle of 5 and a half of 2 give 3
        // to 7.
        box.Add({middle - half, middle + half});
        // The point added for an unmeasured surface does no harm, as callers drop the box on
        // failure.
        return half != QRTMathVectorf(); // else nobody has measured it
    }

    bool Add(QRTGraphicPrimitive& element, BoxOfSpheres& box)
    {
        if (auto* const surface = As<QRT3DBoundingGP>(&element))
            return Add(*surface, box);
        const auto* const line = As<QRT3DLineGP>(&element);
        return line && Add(line->GetPoints(), line->GetNbPoints(), box);
    }

    // Points are three floats each. Those without a place are paid for but skipped; if that leaves
    // none, the box stays empty and counts as unknown.
    bool Add(const float* points, int count, BoxOfSpheres& box)
    {
        if (!points || !Take(count))
            return false;
        for (int i = 0; i < count; ++i)
            if (HasPlace(points + 3 * i))
                box.Add(QRTMathPointf(points + 3 * i));
        return true;
    }

    // What is refused is subtracted too, so after one refusal all later ones fail: from 256,
    // taking 200 leaves 56, then taking 100 leaves -44, and even 0 is refused.
    bool Take(int count) { return (_left -= count) >= 0; }

    int _left;
    const Faces _faces;
    // Only the last buffer is remembered, so sharing is noticed just between surfaces that are
    // read one after the other.
    const QRTVizVertexBuffer* _lastPoints = nullptr;
};

} // namespace

BoxOfSpheres GetBoxOfParts(const ::list<QRTRep>& reps)
{
    constexpr int Most = 256;
    return PartMeasurement(Most, PartMeasurement::Faces::ByBoxes).Measure(reps);
}

BoxOfSpheres GetBoxOfPart(QRT3DRep& part)
{
    constexpr int Most = 1 << 25; // as long as a frame takes
    return PartMeasurement(Most, PartMeasurement::Faces::ByVertices).MeasurePart(part, part.GetBoundingElement());
}

} // namespace QRTInternal
