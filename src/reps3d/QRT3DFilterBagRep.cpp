/*
 * Keeps a list of filters that are pushed on the render before the group's content is drawn and
 * popped after it. The list holds plain pointers, so the code pairs AddRef and Release by hand
 * wherever a filter comes or goes. Adding, removing and emptying also raise the shared counter
 * filterChanges. Constructors acquire the list of updates before drawing and the destructor
 * releases it, once for each object.
 */
#include "reps3d/QRT3DFilterBagRep.h"

#include "clipping/FilterChanges.h"
#include "clipping/QRTVisBeforeDrawData.h"
#include "clipping/QRTVisLayerFilter.h"
#include "foundation/QRTRender.h"

#include <algorithm>

QRT3DFilterBagRep::QRT3DFilterBagRep()
{
    QRTVisAcquireBeforeDrawList();
}

QRT3DFilterBagRep::QRT3DFilterBagRep(const QRT3DFilterBagRep& other) : QRT3DBagRep(other)
{
    QRTVisAcquireBeforeDrawList();
    TakeFilters(other);
}

QRT3DFilterBagRep& QRT3DFilterBagRep::operator=(const QRT3DFilterBagRep& other)
{
    // Without this check EmptyFilters would clear the very list that TakeFilters is about to copy.
    if (this == &other)
        return *this;
    QRT3DBagRep::operator=(other);
    EmptyFilters();
    TakeFilters(other);
    return *this;
}

QRT3DFilterBagRep::~QRT3DFilterBagRep()
{
    EmptyFilters();
    QRTVisReleaseBeforeDrawList();
}

void QRT3DFilterBagRep::TakeFilters(const QRT3DFilterBagRep& other)
{
    for (QRTVisFilter* const filter : other._filters) {
        filter->AddRef();
        _filters.Append(filter);
    }
}

HRESULT QRT3DFilterBagRep::AddFilter(QRTVisFilter* filter)
{
    if (!filter || _filters.Contains(filter))
        return E_FAIL;
    filter->AddRef();
    _filters.Append(filter);
    ++QRTInternal::filterChanges;
    return S_OK;
}

HRESULT QRT3DFilterBagRep::RemoveFilter(QRTVisFilter* filter)
{
    if (!filter || !_filters.Contains(filter))
        return E_FAIL;
    _filters.RemoveItem(filter);
    ++QRTInternal::filterChanges;
    // Released last, because this may end the filter, and by then the list no longer points to it.
    filter->Release();
    return S_OK;
}

void QRT3DFilterBagRep::EmptyFilters()
{
    list<QRTVisFilter> filters;
    // The member list is empty before the first Release, so whatever a dying filter sets off finds
    // no stale pointers here.
    filters.Swap(_filters);
    ++QRTInternal::filterChanges;
    for (QRTVisFilter* const filter : filters)
        filter->Release();
}

int QRT3DFilterBagRep::GetFilterNumber(unsigned type) const
{
    const auto isOfType = [type](const QRTVisFilter* filter) { return filter->IsATypeOfFilter(type) != 0; };
    // Asked for Any it answers 0, even when the group has filters.
    return type == QRTVisFilter::Any ? 0 : static_cast<int>(std::count_if(_filters.begin(), _filters.end(), isOfType));
}

bool QRT3DFilterBagRep::HasOnly(std::initializer_list<unsigned> types) const
{
    // With an empty list of types, a single filter is enough to make this false.
    return std::ranges::all_of(_filters, [&](const QRTVisFilter* filter) {
        return std::ranges::any_of(types, [=](unsigned type) { return filter->IsATypeOfFilter(type) != 0; });
    });
}

HRESULT QRT3DFilterBagRep::GetLayerFilter(unsigned char* layers) const
{
    for (const QRTVisFilter* const filter : _filters)
        if (filter->IsATypeOfFilter(QRTVisLayerFilter::GetFilterType())) {
            // The call needs a place for the merge mode, but callers of this function don't get to
            // know it.
            QRTVisFilterMergeMode mode;
            static_cast<const QRTVisLayerFilter*>(filter)->GetLayerFilter(layers, mode);
            return S_OK;
        }
    return E_FAIL;
}

void QRT3DFilterBagRep::UpdateLayerFilter(const unsigned char* layers)
{
    for (QRTVisFilter* const filter : _filters)
        if (filter->IsATypeOfFilter(QRTVisLayerFilter::GetFilterType()))
            static_cast<QRTVisLayerFilter*>(filter)->UpdateLayerFilter(layers);
}

void QRT3DFilterBagRep::ComputeBoundingElement(int space)
{
    if (QRTVisBeforeDrawList* const updates = QRTVisGetBeforeDrawList())
        for (QRTVisFilter* const filter : _filters)
            if (QRTVisBeforeDrawData* const update = filter->GiveUpdateData()) {
                QRTVisRegisterBeforeDrawData(updates, update);
                // The list of updates has had its chance to take the data, so the reference from
                // GiveUpdateData is given back.
                update->Release();
            }
    QRT3DBagRep::ComputeBoundingElement(space);
}

void QRT3DFilterBagRep::BeginContent(QRTRender& render)
{
    for (QRTVisFilter* const filter : _filters)
        render.PushFilter(filter);
}

void QRT3DFilterBagRep::EndContent(QRTRender& render)
{
    // Popped in reverse, for three filters 2, 1, 0. The list must not change between BeginContent
    // and EndContent, or pushes and pops no longer match.
    for (int i = _filters.Size(); i-- > 0;)
        render.PopFilter(_filters[i]);
}
