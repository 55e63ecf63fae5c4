/*
 * Adapts the culling renderer to a cluster, whose engine decides how much is left out here:
 * frustum culling, the culling of small elements and the choice of the level of detail can be
 * switched off or based on distance instead of the usual tests. Without an engine the usual tests
 * of the base class apply. While representations are drawn, those with many children are bracketed
 * as blocks in the display list, and on request their bounding spheres are sent along.
 */
#include "renders/QRTCullingRenderGLCluster.h"

#include "foundation/QRTRep.h"
#include "renders/QRTPooledDisplayList.h"
#include "reps3d/QRT3DRep.h"
#include "support/QRTClusterEngine.h"
#include "support/QRTSupport.h"
#include "system/QRTEnvironment.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>

static constexpr float EyeDistance = 500; // of the displays, in millimetres

// _sag and _size are lengths per unit of distance from the eye. A culling precision of 2 with 4 mm
// in a support unit gives 2 / 4 / 500 = 0.001, so at distance 3000 a radius below 3 is too small.
// _childrenOfBlock reads _engine, which therefore has to be declared before it in the class.
QRTCullingRenderGLCluster::QRTCullingRenderGLCluster(const QRTSupport& support)
    : QRTCullingRender(support),
      _engine(QRTClusterEngine::GetClusterEngine()),
      _childrenOfBlock(_engine ? _engine->GetMinNumberOfChildrenToMakeABlock() : 50),
      _sag(support.GetSagPrecision() / support.GetMMInSupportUnit() / EyeDistance),
      _size(static_cast<float>(support.GetCullingPrecision()) / support.GetMMInSupportUnit() / EyeDistance)
{}

// --- What is left out ------------------------------------------------------------------------------------------------

bool QRTCullingRenderGLCluster::CullsFrustum() const
{
    return !_engine || _engine->DoFrustumCulling(1);
}

int QRTCullingRenderGLCluster::IsDrawable(const QRTGraphicAttributeSet& attributes, const QRT3DBoundingSphere& sphere,
                                          const QRTRep& rep, QRTGraphicMaterial* material)
{
    // Without frustum culling the overload that takes no sphere is used, so the position cannot
    // rule the element out.
    return CullsFrustum() ? QRTCullingRender::IsDrawable(attributes, sphere, rep, material)
                          : QRTCullingRender::IsDrawable(attributes, rep, material);
}

int QRTCullingRenderGLCluster::IsDrawable(const QRTGraphicAttributeSet& attributes, const float* center, float radius,
                                          int element)
{
    if (CullsFrustum())
        return QRTCullingRender::IsDrawable(attributes, center, radius, element);
    // The test is skipped, but the attributes still have to become the current ones before the
    // element is drawn.
    SetCurrentAttribute(attributes);
    return 1;
}

int QRTCullingRenderGLCluster::IsSeen(const float* point, const float* normal)
{
    return !CullsFrustum() || QRTCullingRender::IsSeen(point, normal);
}

float QRTCullingRenderGLCluster::GetDistance(const QRTMathPointf& point) const
{
    // Without a viewpoint the distance is 0, and culling by distance then leaves nothing out.
    const QRT3DViewpoint* const viewpoint = Get3DViewpoint();
    return viewpoint ? (point - viewpoint->GetOrigin()).Length() : 0;
}

int QRTCullingRenderGLCluster::IsToSmall(const QRT3DBoundingSphere& sphere)
{
    switch (_engine ? _engine->GetPixelCullingMode(1) : QRTClusterUsualCulling) {
    case QRTClusterNoCulling:
        return 0;
    case QRTClusterDistanceCulling: {
        // An empty or infinite sphere has no usable radius. It gets size 0, which is never too
        // small.
        const float size = sphere.IsEmpty() || sphere.HasInfinitePart() ? 0 : GetRadius(sphere);
        return size != 0 && GetDistance(sphere.GetCenter()) * _size > size;
    }
    default:
        return QRTCullingRender::IsToSmall(sphere);
    }
}

int QRTCullingRenderGLCluster::Get3DLODNumber(const QRT3DBoundingSphere& sphere, int count, const float* sags)
{
    switch (_engine ? _engine->GetLODMode(1) : QRTClusterUsualLOD) {
    case QRTClusterCoarsestLOD:
        return count - 1;
    case QRTClusterMiddleLOD:
        return (count - 1) / 2;
    case QRTClusterFinestLOD:
        return 0;
    case QRTClusterDistanceLOD: {
        // Measured to the far side of the sphere. Level 0 is the finest, and sags have to rise
        // with the level. For sags 0, 0.1, 0.5 and 2 and an allowed sag of 0.6 the loop stops at 3
        // and the answer is 2, the coarsest level still within the limit. sags[0] is not read, so
        // level 0 is the answer if no other fits.
        const float sag = (GetDistance(sphere.GetCenter()) + sphere.GetRadius()) * _sag;
        int level = 1;
        while (level < count && sags[level] <= sag)
            ++level;
        return std::min(level, count) - 1;
    }
    default:
        return QRTCullingRender::Get3DLODNumber(sphere, count, sags);
    }
}

// --- What belongs together -------------------------------------------------------------------------------------------

bool QRTCullingRenderGLCluster::IsBlock(QRTRep& rep) const
{
    // The limit itself is not enough: at 50, a representation needs 51 children.
    const list<QRTRep>* const children = rep.GetChildren();
    return _displayList && children && children->Size() > _childrenOfBlock;
}

bool QRTCullingRenderGLCluster::SendsSphere(QRTRep& rep) const
{
    static const bool areWanted = QRTGetEnv("QRTClusterSendBoundingSpheres") != nullptr;
    const list<QRTRep>* const children = areWanted && rep.IsA3DRep() ? rep.GetChildren() : nullptr;
    return _displayList && children && children->Size() > 1;
}

int QRTCullingRenderGLCluster::DrawRepresentation(QRTRep& rep, int inside, void*& state)
{
    // The block is opened before the sphere, so the sphere lies inside it and the children inside
    // both.
    if (IsBlock(rep))
        _displayList->Open(QRTDisplayList::Bracket::Cluster, {0, QRTClusterBlock}, {1, QRTClusterBlock});
    if (SendsSphere(rep))
        SendBoundingSphere(static_cast<QRT3DRep&>(rep).GetBoundingElement());
    return QRTCullingRender::DrawRepresentation(rep, inside, state);
}

int QRTCullingRenderGLCluster::EndDrawRepresentation(QRTRep& rep, void*& state)
{
    const int answer = QRTCullingRender::EndDrawRepresentation(rep, state);
    // Nothing remembers what was opened; the same tests are asked again. Their answers must not
    // change between the two calls, or the brackets no longer match. The base class ends first, so
    // that its records still fall inside.
    for (const bool isOpen : {SendsSphere(rep), IsBlock(rep)})
        if (isOpen)
            _displayList->Close(QRTDisplayList::Bracket::Cluster);
    return answer;
}

void QRTCullingRenderGLCluster::SendBoundingSphere(const QRT3DBoundingSphere& sphere)
{
    constexpr float Everywhere = 1e10f;
    const QRTMathPointf center = sphere.GetCenter();
    // Infinity is checked first and gets a radius meant to cover everything; an empty sphere gets
    // 0.
    const float size = sphere.HasInfinitePart() ? Everywhere : sphere.IsEmpty() ? 0 : GetRadius(sphere);
    const float fields[] = {center.x, center.y, center.z, size};
    // The array ends with this call, so the list is given a duplicate to point to. The bracket
    // opened next stays open until EndDrawRepresentation closes it.
    const void* const record = _displayList->DuplicateElem(fields, sizeof fields);
    _displayList->Open(QRTDisplayList::Bracket::Cluster, {QRTDisplayList::AsValue(record), QRTClusterSphere},
                       {0, QRTEndClusterSphere});
}
