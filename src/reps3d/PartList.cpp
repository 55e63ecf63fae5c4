/*
 * Keeps primitives and their looks in drawing order and answers whether they can be seen. Changes
 * by primitive go through FindLast, those by index through Has, so a miss leaves the list as it
 * was. What is still in the list at the end is released with it.
 */
#include "reps3d/PartList.h"

#include "foundation/QRTGraphicPrimitive.h"
#include "foundation/QRTRender.h"
#include "looks/ShadowChanges.h"
#include "reps3d/ShapeDrawing.h"

#include <algorithm>

using namespace QRTInternal;

PartList::~PartList()
{
    // Sorting puts equal pointers side by side, so A, B, A becomes A, A, B and each is released
    // once.
    std::ranges::sort(_parts, {}, &Part::primitive); // one may stand in the list twice
    for (std::size_t i = 0; i < _parts.size(); ++i)
        if (i == 0 || _parts[i].primitive != _parts[i - 1].primitive)
            _parts[i].primitive->Release();
}

int PartList::FindLast(const QRTGraphicPrimitive* primitive) const
{
    // Searches from the back: with A, B, A it finds A at 2, the one drawn last.
    int i = Size() - 1;
    while (i >= 0 && _parts[i].primitive != primitive)
        --i;
    return i;
}

bool PartList::Add(QRTGraphicPrimitive* primitive, const QRTGraphicAttributeSet& attributes)
{
    if (primitive)
        _parts.push_back({primitive, attributes});
    return primitive != nullptr;
}

bool PartList::Remove(const QRTGraphicPrimitive* primitive)
{
    const int i = primitive ? FindLast(primitive) : -1;
    if (i >= 0)
        _parts.erase(_parts.begin() + i);
    return i >= 0;
}

bool PartList::Replace(const QRTGraphicPrimitive* former, QRTGraphicPrimitive* primitive,
                       const QRTGraphicAttributeSet* attributes)
{
    const int i = former && primitive ? FindLast(former) : -1;
    if (i < 0)
        return false;
    // The place in the drawing order stays. The former primitive isn't released here, so it is the
    // caller's again.
    _parts[i].primitive = primitive;
    if (attributes)
        _parts[i].attributes = *attributes;
    return true;
}

bool PartList::SetLook(int i, const QRTGraphicAttributeSet& attributes)
{
    if (!Has(i))
        return false;
    // Must come before the assignment, while the old look is still there to compare with the new
    // one.
    NoteOpacity(_parts[i].attributes, attributes);
    _parts[i].attributes = attributes;
    return true;
}

QRTGraphicPrimitive* PartList::GetPrimitive(int i) const
{
    return Has(i) ? _parts[i].primitive : nullptr;
}

const QRTGraphicAttributeSet& PartList::GetLook(int i) const
{
    // Static, because the function returns a reference that has to outlive the call.
    static const QRTGraphicAttributeSet usual;
    return _parts.empty() ? usual : _parts[Has(i) ? i : 0].attributes;
}

bool PartList::IsDrawable(int i, QRTRender& render) const
{
    // Unlike GetPrimitive, this doesn't check the index: it must lie in the list.
    const QRTGraphicAttributeSet& attributes = _parts[i].attributes;
    return render.IsDrawable(attributes, i) && !(render.showSpace && attributes.IsHidden());
}

bool PartList::HasDetailInSight(QRTRender& render) const
{
    if (!IsCutToBox(render))
        return true;
    for (int i = 0; i < Size(); ++i)
        if (IsDrawable(i, render) && _parts[i].primitive->DetailCulling(&render))
            return true;
    return false;
}
