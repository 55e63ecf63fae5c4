/*
 * Holds the one registered manager in an atomic pointer; setting another replaces it without
 * deleting the former.
 */
#include "foundation/QRTVizBaseAbstractManager.h"

#include <atomic>

namespace {

std::atomic<QRTVizBaseAbstractManager*> registeredManager = nullptr;

} // namespace

QRTVizBaseAbstractManager* sGetVizBaseManager()
{
    return registeredManager;
}

void sSetVizBaseManager(QRTVizBaseAbstractManager* manager)
{
    registeredManager = manager;
}
