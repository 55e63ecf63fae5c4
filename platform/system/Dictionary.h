#pragma once

#include "system/QRTComponents.h"

namespace QRTInternal {

/// Who makes the implementation of interface `id` for a class: its own entry, else that of its nearest base; or null.
QRTTieCreator QRTFindTieCreator(const QRTMetaClass* implementer, const QRTGUID& id);

} // namespace QRTInternal
