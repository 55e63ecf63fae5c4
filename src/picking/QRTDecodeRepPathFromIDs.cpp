/*
 * Follows a chain of model identifiers down a tree of reps, then looks among the elements of the
 * last rep for the sub-identifiers. Find calls itself for the children; it adds each rep before it
 * looks below, and takes back those that lead nowhere.
 */
#include "picking/QRTDecodeRepPathFromIDs.h"

#include "foundation/QRTGraphicPrimitive.h"
#include "foundation/QRTRep.h"
#include "picking/QRTPickPath.h"

#include <algorithm>
#include <span>
#include <vector>

namespace {

bool Find(QRTPickPath& path, QRTRep& rep, std::span<const std::uint32_t> ids)
{
    if (ids.empty())
        return false;
    const std::uint32_t own = rep.GetGeometricModelId();
    const bool isMatched = own != 0;
    if (isMatched && own != ids[0])
        return false;
    const list<QRTRep>* const children = rep.GetChildren();
    if (!isMatched && (!children || children->IsEmpty()))
        return false;

    path.AddRep(rep);
    // A matched rep uses up one identifier, as true counts as 1; one without an identifier hands
    // on all of them.
    const auto below = ids.subspan(isMatched);
    if (children && std::ranges::any_of(*children, [&](QRTRep* child) { return Find(path, *child, below); }))
        return true;
    if (!isMatched)
        path.RemoveRep(rep);
    // A matched rep stays even if nothing below it fits: with ids 7, 9 and no 9 under rep 7, the
    // path ends at 7.
    return isMatched;
}

} // namespace

void QRTDecodeRepPathFromIDs(QRTPickPath& path, QRTRep* root, int idCount, const std::uint32_t* ids, int subIdCount,
                             const std::uint32_t* subIds)
{
    if (!root || !ids || !subIds || idCount <= 0 || !Find(path, *root, {ids, static_cast<std::size_t>(idCount)}) ||
        subIdCount <= 0)
        return;
    QRTRep* const leaf = path[path.Size() - 1];
    const std::span wanted(subIds, static_cast<std::size_t>(subIdCount));
    std::vector<int> numbers;
    for (int i = 0; QRTGraphicPrimitive* const primitive = leaf->GetGeomElement(i); ++i)
        if (std::ranges::count(wanted, primitive->GetGeometricModelId()))
            numbers.push_back(i);
    // The list gets addresses within the vector, so it is filled only after that has stopped
    // growing.
    list<int> elements;
    for (int& number : numbers)
        elements.Append(&number);
    path.Load(elements);
}
