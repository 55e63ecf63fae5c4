/*
 * Keeps the bodies to be computed, each with its place, look and the volumes that cut it. Volumes
 * are pushed first, AddInstance tests a body against those in force, and popping one ends its
 * force but not its life: _volumes holds it until Clear, since instances still name it.
 * AddAssembly fills the list by a walk of its own with a QRTHLRCullingRender.
 */
#include "hlr/QRTHLRDisplayList.h"

#include "hlr/QRTHLRCullingRender.h"
#include "looks/ClearPictures.h"
#include "looks/QRTGraphicMaterial.h"
#include "reps3d/QRT3DRep.h"
#include "settings/QRTVisualizationSettings.h"
#include "support/QRTSupport.h"
#include "threads/QRTMutex.h"
#include "viewpoints/QRT3DViewpoint.h"

#include <algorithm>
#include <iterator>
#include <mutex>
#include <ranges>

/// Its own material, unless a rep above has another one.
static bool IsSeenThrough(const QRTRep& rep)
{
    const QRTGraphicMaterial* const material = rep.GetMaterialInheritance() ? rep.GetGraphicMaterial() : nullptr;
    return material && QRTInternal::HidesNoLines(*material) && !QRTGetOpaqueFaces();
}

QRTHLRDisplayList::~QRTHLRDisplayList() = default;

void QRTHLRDisplayList::AddInstance(QRTRep* rep, const QRT4x4Matrix& position, const QRTGraphicAttributeSet& attribute,
                                    unsigned inherited, const QRTModelIdentificator* model, unsigned view)
{
    if (!rep)
        return;
    std::unique_ptr<QRTVizPtrList<QRTVisHLRClippingVolume>> volumes;
    for (QRTVisHLRClippingVolume* const volume : _active | std::views::reverse) {
        // A rep that isn't 3D can't be tested, and so counts as cut by all volumes in force.
        int code = QRTHLRCrossing;
        if (rep->IsA3DRep())
            volume->Visibility(static_cast<QRT3DRep*>(rep), &position, code);
        if (code == QRTHLRGone)
            return;
        if (code != QRTHLRCrossing)
            continue;
        if (!volumes)
            volumes = std::make_unique<QRTVizPtrList<QRTVisHLRClippingVolume>>();
        if (!volumes->Contains(volume))
            volumes->Append(volume);
    }
    if (!(inherited & (Glass | Opaque | Looks)) && IsSeenThrough(*rep))
        inherited |= Glass;
    _instances.push_back({rep, position, attribute, model, std::move(volumes), nullptr, inherited, view});
}

void QRTHLRDisplayList::AddAssembly(QRT3DRep& assembly)
{
    constexpr int Size = 1, Inside = 1; // no view leaves anything out
    QRTSupport support(Size, Size, nullptr);
    support.SetCullingPrecision(0);
    QRTHLRCullingRender render(support);
    render.ListAll();
    QRTHLRDisplayList& found = *render.GetHLRDisplayList();
    for (QRTVisHLRClippingVolume* const volume : _active) {
        // PushClippingVolume takes over a reference, and this list keeps its own.
        volume->AddRef();
        found.PushClippingVolume(volume);
    }
    const auto view = QRTMake<QRT3DViewpoint>();
    {
        const std::lock_guard walk(QRTCullingRender::GetWalkLock());
        render.BeginDraw(*view);
        assembly.Draw(render, Inside);
        render.EndDraw(*view);
    }
    std::ranges::move(found._instances, std::back_inserter(_instances));
    // The instances just moved may name volumes that were opened inside the assembly, so these
    // have to come along.
    std::ranges::move(found._volumes, std::back_inserter(_volumes));
    found.Clear();
}

void QRTHLRDisplayList::RemoveInstance(unsigned index)
{
    // Later instances move down by one, so indexes that were kept elsewhere, as those in
    // QRTHLRCullingRender, no longer fit.
    if (index < _instances.size())
        _instances.erase(_instances.begin() + index);
}

void QRTHLRDisplayList::RemoveInstances(const std::vector<bool>& gone)
{
    // Counted outside the lambda, as the algorithm may copy it. If gone is shorter than the list,
    // the rest stays: {true, false} with three instances takes out the first alone.
    std::size_t i = 0;
    std::erase_if(_instances, [&](const Instance&) {
        const std::size_t at = i++;
        return at < gone.size() && gone[at];
    });
}

void QRTHLRDisplayList::Clear()
{
    _instances.clear();
    _active.clear();
    _volumes.clear();
}

void QRTHLRDisplayList::Swap(QRTHLRDisplayList& other)
{
    _instances.swap(other._instances);
    _active.swap(other._active);
    _volumes.swap(other._volumes);
}

unsigned QRTHLRDisplayList::GetNbViews() const
{
    unsigned last = 0;
    for (const Instance& instance : _instances)
        last = std::max(last, instance.view);
    return last + 1;
}

void QRTHLRDisplayList::SetInstanceClippedRep(unsigned i, QRTRep* rep)
{
    // The list owns this rep, so handing in the same one again must not end it.
    if (rep != _instances[i].clippedRep.get())
        _instances[i].clippedRep.reset(rep);
}

void QRTHLRDisplayList::PushClippingVolume(QRTVisHLRClippingVolume* volume)
{
    if (!volume)
        return;
    _volumes.push_back(QRTRef<QRTVisHLRClippingVolume>::Take(volume));
    _active.push_back(volume);
}

void QRTHLRDisplayList::PopClippingVolume()
{
    if (!_active.empty())
        _active.pop_back();
}
