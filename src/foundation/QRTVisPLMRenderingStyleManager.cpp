/*
 * Keeps lists of rendering styles in one manager that its users share by count. GetManager makes
 * it for the first user and Destroy deletes it with the last, so each GetManager needs its own
 * Destroy. The lists go with the manager, so a style must be copied before Destroy if it is needed
 * afterwards.
 */
#include "foundation/QRTVisPLMRenderingStyleManager.h"

#include "looks/QRTGraphicMaterial.h"

#include <mutex>
#include <utility>

// --- A style ---------------------------------------------------------------------------------------------------------

QRTVisPLMRenderingStyleData::QRTVisPLMRenderingStyleData() = default;
QRTVisPLMRenderingStyleData::QRTVisPLMRenderingStyleData(const QRTVisPLMRenderingStyleData& other) = default;
QRTVisPLMRenderingStyleData& QRTVisPLMRenderingStyleData::operator=(const QRTVisPLMRenderingStyleData& other) = default;
QRTVisPLMRenderingStyleData::~QRTVisPLMRenderingStyleData() = default;

// Only the lowest bit of each mode counts: 1 and 3 switch it on, 2 leaves it off.
QRTVisPLMRenderingStyleData::QRTVisPLMRenderingStyleData(QRTGraphicMaterial* material,
                                                         const QRTGraphicAttributeSet& edges, int edgeVisibility,
                                                         int filterMode)
    : _material(material), _edges(edges), _showsEdges(edgeVisibility & 1), _filters(filterMode & 1)
{}

void QRTVisPLMRenderingStyleData::SetMeshMaterial(QRTGraphicMaterial* material)
{
    _material = QRTInternal::InUse(material);
}

// --- The manager -------------------------------------------------------------------------------------------------------

namespace {

struct Shared
{
    std::mutex lock;
    QRTVisPLMRenderingStyleManager* manager = nullptr;
    unsigned userCount = 0;
};

Shared& GetShared()
{
    // Never deleted, so destructors that run at the end of the process can still take the lock.
    static Shared& shared = *new Shared;
    return shared;
}

} // namespace

QRTVisPLMRenderingStyleManager* QRTVisPLMRenderingStyleManager::GetManager()
{
    Shared& shared = GetShared();
    const std::scoped_lock guard(shared.lock);
    if (shared.userCount++ == 0)
        shared.manager = new QRTVisPLMRenderingStyleManager;
    return shared.manager;
}

void QRTVisPLMRenderingStyleManager::Destroy()
{
    Shared& shared = GetShared();
    const QRTVisPLMRenderingStyleManager* ended = nullptr;
    {
        const std::scoped_lock guard(shared.lock);
        // At a count of 0 a further call does nothing; without the test the unsigned count would
        // wrap around.
        if (shared.userCount > 0 && --shared.userCount == 0)
            ended = std::exchange(shared.manager, nullptr);
    }
    // Deleting the styles lets go of their materials, which happens here without holding the lock.
    // The shared pointer is already null, so a GetManager in between makes a new manager.
    delete ended;
}

void QRTVisPLMRenderingStyleManager::SetRenderingStyles(unsigned list, QRTVisPLMRenderingStyleData* styles,
                                                        unsigned count)
{
    if (list < ListCount) {
        // This deletes the former array, and with it whatever GetRenderingStyle has pointed to in
        // this list.
        _lists[list].styles.reset(styles);
        _lists[list].count = styles ? count : 0;
    }
}

const QRTVisPLMRenderingStyleData* QRTVisPLMRenderingStyleManager::GetRenderingStyle(unsigned list,
                                                                                     unsigned index) const
{
    // The list is checked before it is used as an index. A caller's -1 becomes a huge unsigned
    // number and gives null too.
    return list < ListCount && index < _lists[list].count ? &_lists[list].styles[index] : nullptr;
}

void QRTVisPLMRenderingStyleManager::ModifyRenderingStyle(unsigned list, unsigned index,
                                                          const QRTVisPLMRenderingStyleData& style)
{
    if (GetRenderingStyle(list, index))
        _lists[list].styles[index] = style;
}
