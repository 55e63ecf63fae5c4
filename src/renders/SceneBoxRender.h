#pragma once

#include "geometry/QRTFourSpheres.h"
#include "renders/QRT3DBoundingBoxRender.h"
#include "system/QRTRef.h"

#include <array>
#include <unordered_map>

class QRT3DBagRep;
class QRTLeafPacker;
struct QRTLeafBlock;

namespace QRTInternal {

/// Finds the box of scenes that were drawn before. Frames have packed the leaves of their bags into blocks, which tell where
/// each one lies: only those are visited that reach out of the box. Who starts a walk holds QRTCullingRender::GetWalkLock.
class SceneBoxRender : public QRT3DBoundingBoxRender
{
public:
    SceneBoxRender(const QRTSupport& support, const QRTMathTransformation& frame);

    bool DrawLeavesOf(QRTRep& bag, int inside) override;

private:
    struct Children // of one page, packed ones or all others
    {
        QRTRef<const QRTLeafBlock> block;
        const QRTSphereArray& spheres;
        std::uint32_t firstChild;
        bool arePacked;

        std::uint32_t GetPlace(std::size_t i) const;
    };
    struct Box
    {
        QRTMathPointf low, high;
        bool isEmpty = true;
    };
    class Reach;

    static std::vector<Children> GetChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer);
    static void AddChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer, std::vector<Children>& children);
    std::vector<std::uint32_t> FindFarthest(const std::vector<Children>& children, const Reach& reach) const;
    void UpdateKnown();
    bool IsWithinKnown(const Children& children, std::size_t i, const float* toBox);
    const Box& GetBoxOf(const void* primitive);

    Box _known;                                  // of surfaces
    std::unordered_map<const void*, Box> _boxes; // of primitives, in their own frame
    QRT3DBoundingBoxRender _single;              // measures one of them
};

} // namespace QRTInternal
