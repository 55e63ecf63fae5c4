/*
 * Caches a sphere for each child that a block lists among its others. The block's number and
 * version together tell whether the cache still holds. The returned reference is to the one array
 * kept here, so a call for another block overwrites it.
 */
#include "reps3d/QRTPickSpheres.h"

#include "reps3d/QRT3DBagRep.h"
#include "reps3d/QRTLeafBlock.h"

namespace {

/// Blocks hear when a leaf or a plain bag changes. Of bags of other kinds nobody tells them.
bool IsFollowed(const QRTRep& child)
{
    return !child.GetChildren() || child.GetMetaObject() == QRT3DBagRep::MetaObject();
}

} // namespace

const QRTSphereArray& QRTPickSpheres::GetOfOthers(const QRT3DBagRep& bag, const QRTLeafBlock& block,
                                                  std::uint32_t firstChild)
{
    if (_number == block.number && _version == block.version)
        return _spheres;
    _number = block.number;
    _version = block.version;
    _spheres = QRTSphereArray(block.others.size());
    for (std::size_t i = 0; i < block.others.size(); ++i) {
        const auto& child =
            static_cast<const QRT3DRep&>(*(*bag.GetChildren())[static_cast<int>(firstChild + block.others[i].place)]);
        const QRT3DBoundingSphere& sphere = child.GetBoundingElement();
        // Only a sphere of finite size, with no part in millimetres, can be stored. Other
        // children, and those whose changes go unheard, are put everywhere so that no pick misses
        // them.
        const bool isSimple = sphere.HasFinitePart() && !sphere.HasInfinitePart() && sphere.GetRadiusMM() == 0;
        if (!IsFollowed(child) || !(isSimple || sphere.IsEmpty()))
            _spheres.Set(i, {}, QRTFourSpheres::Everywhere);
        else if (isSimple)
            _spheres.Set(i, sphere.GetCenter(), sphere.GetRadius());
    }
    return _spheres;
}
