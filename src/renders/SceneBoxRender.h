#pragma once

#include "geometry/QRTFourSpheres.h"
#include "renders/QRT3DBoundingBoxRender.h"
#include "reps3d/QRTLeafBox.h"
#include "reps3d/QRTLeafForm.h"
#include "system/QRTRef.h"

#include <memory>
#include <unordered_map>

class QRT3DBagRep;
class QRTLeafPacker;

namespace QRTInternal {

/// Finds the box of scenes that were drawn before. Frames have packed the leaves of their bags into blocks, and each block
/// keeps a box in the frame of its bag: only what reaches out of the box found so far is visited. Of surfaces alone it finds
/// no more than that needs. Who starts a walk holds QRTCullingRender::GetWalkLock.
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
        QRTLeafForm form;
        bool arePacked;
        QRTLeafBox box;

        std::uint32_t GetPlace(std::size_t i) const;
    };
    struct MeasuredContent
    {
        std::shared_ptr<const QRTLeafBlock::Content> content; // another one can't have its address
        QRTLeafBox box;
    };
    class Reach;

    std::vector<Children> GetChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer);
    void AddChildren(const QRT3DBagRep& bag, QRTLeafPacker& packer, std::vector<Children>& children);
    std::vector<std::uint32_t> FindFarthest(const std::vector<Children>& children, const Reach& reach) const;
    void UpdateKnown();
    bool IsWithinKnown(const QRTLeafBox& carried) const;
    bool IsWithinKnown(const QRT3DBagRep& bag, const Children& children, std::size_t i, const QRT4x4Matrix& toBox);

    const QRTLeafBox& GetBox(const QRT3DBagRep& bag, QRTLeafPacker& packer);
    QRTLeafBox GetBox(const QRTLeafBlock::Other& bag, const QRTLeafForm& form);
    void AddLeaves(const QRTLeafBlock& block, QRTLeafBox& box);
    const QRTLeafBox& GetBox(const std::shared_ptr<const QRTLeafBlock::Content>& content);

    QRTLeafBox _known; // of surfaces
    std::unordered_map<const void*, MeasuredContent> _contents;
    QRT3DBoundingBoxRender _single; // measures one of them
};

} // namespace QRTInternal
