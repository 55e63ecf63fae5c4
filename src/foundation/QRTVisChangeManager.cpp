/*
 * Looks up the registered change manager at the first request and keeps it for later ones.
 */
#include "foundation/QRTVisChangeManager.h"

#include "basics/QRTVizBaseCodeExtensionID.h"

#include <atomic>

namespace {

std::atomic<QRTVisChangeManager*> found = nullptr;
std::atomic<bool> hasEnded = false;

} // namespace

QRTVisChangeManager::~QRTVisChangeManager()
{
    found = nullptr;
    hasEnded = true;
}

const QRTVizBaseCodeExtensionID* QRTVisChangeManager::ClassID()
{
    static const QRTVizBaseCodeExtensionID& protocol =
        *new QRTVizBaseCodeExtensionID(nullptr, nullptr, "QRTVisChangeManager", nullptr);
    return &protocol;
}

QRTVisChangeManager* QRTVisChangeManager::GetChangeManager()
{
    // Nothing sets hasEnded back, so after a manager's destruction no other is looked up.
    if (hasEnded)
        return nullptr;
    // A lookup that finds none leaves null, and the next call tries again.
    if (!found)
        found = static_cast<QRTVisChangeManager*>(GetExt(ClassID(), "VisEChangeManager"));
    QRTVisChangeManager* const manager = found;
    return manager ? manager->GetManager() : nullptr;
}
