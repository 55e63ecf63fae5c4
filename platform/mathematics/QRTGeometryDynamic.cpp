/*
 * Keeps one creator for each kind in an atomic slot, which is null until somebody provides one.
 */
#include "mathematics/QRTGeometryDynamic.h"

#include <atomic>

namespace {

std::atomic<QRTGeometryDynamic::Creator> creators[2];

} // namespace

QRTGeometryDynamic::Creator QRTGeometryDynamic::Load(Kind kind)
{
    return creators[kind];
}

void QRTGeometryDynamic::Provide(Kind kind, Creator creator)
{
    creators[kind] = creator;
}
