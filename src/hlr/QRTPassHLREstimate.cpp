#include "hlr/QRTHLRDisplayList.h"
#include "hlr/QRTPassHLR.h"
#include "hlr/SurfaceSize.h"
#include "reps3d/QRT3DBagRep.h"
#include "reps3d/RodLook.h"
#include "support/PaperScale.h"
#include "support/QRTSupport.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <limits>
#include <unordered_map>

using namespace QRTInternal;

// How long an engine will need for its lines.

static float GetWidthOfThinLines(const QRTSupport& support)
{
    constexpr int Thinnest = 1;
    return GetLineWidth(support, Thinnest);
}

/// It is a length, in perspective at the depth 1.
double QRTPassHLR::GetSizeOfDots(const QRT3DViewpoint& scene) const
{
    float width, height;
    _support->GetWidthAndHeight(width, height);
    const auto getPoint = [&](float x) {
        QRTMathPointf nearPoint, farPoint;
        scene.ComputeModelFromPixel(x, height / 2, nearPoint, farPoint, width, height, _support->GetMMInSupportUnit(),
                                    _support->GetRatioWH());
        return farPoint;
    };
    const QRTMathPointf middle = getPoint(width / 2);
    const double length = middle.DistanceTo(getPoint(width / 2 + GetWidthOfOneLine(GetWidthOfThinLines(*_support))));
    return scene.GetProjectionType() == QRTPerspectiveProjection
               ? length / ((middle - scene.GetOrigin()) * QRTMathVectorf(scene.GetSightDirection()))
               : length;
}

/// Half a pixel, and a hair: two lines that end at one point leave no gap, and neither looks out beyond the border of the face.
/// Those of wide pens are whole.
double QRTPassHLR::GetReachOfThinLines(const QRT3DViewpoint& scene) const
{
    constexpr float Thin = 1.5f, Reach = 0.501f;
    const float lineWidth = GetWidthOfThinLines(*_support);
    return lineWidth > Thin ? 0 : GetSizeOfDots(scene) * Reach / (lineWidth + 1);
}

static bool IsDot(const QRTHLRDisplayList& instances, unsigned i, const QRT3DViewpoint& scene, double size)
{
    const QRTRep& rep = *instances.GetInstanceRep(i);
    if (!rep.IsA3DRep())
        return false;
    QRT3DBoundingSphere sphere = static_cast<const QRT3DRep&>(rep).GetBoundingElement();
    if (!sphere.HasFinitePart() || sphere.HasInfinitePart())
        return false;
    sphere *= instances.GetInstancePosition(i);
    const double depth = (sphere.GetCenter() - scene.GetOrigin()) * QRTMathVectorf(scene.GetSightDirection());
    return 2 * sphere.GetRadius() < size * (scene.GetProjectionType() == QRTPerspectiveProjection ? depth : 1);
}

/// The seconds that the engine will need, at the pace of its last large picture. More than the patience isn't worked out.
double QRTPassHLR::Estimate(const QRTHLRDisplayList& instances, const QRT3DViewpoint& scene, double patience)
{
    constexpr double OfCopy = 0.2; // of a part that stands elsewhere too
    constexpr double OfDot = 10;   // which is all that one sees of a small one
    SurfaceSize size(*_support);
    std::unordered_map<const QRTRep*, std::size_t> known;
    _size = 0;
    if (patience == std::numeric_limits<double>::infinity())
        return 0;
    const double sizeOfDots = GetSizeOfDots(scene);
    for (unsigned i = 0; i < instances.NbInstances() && _size * _pace <= patience; ++i) {
        if (IsDot(instances, i, scene, sizeOfDots)) {
            _size += OfDot;
            continue;
        }
        std::size_t& ofRep = known[instances.GetInstanceRep(i)];
        const bool isCopy = ofRep > 0;
        if (!isCopy)
            ofRep = size.Get(*instances.GetInstanceRep(i));
        _size += static_cast<double>(ofRep) * (isCopy ? OfCopy : 1);
    }
    return _size * _pace;
}
