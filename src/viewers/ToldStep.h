#pragma once

#include "system/As.h"
#include "viewers/QRTVueNotification.h"

namespace QRTInternal {

/// The step of a motion that a manipulator's notification tells of, with a reference for the caller; null: it tells of
/// something else.
template <class Step>
Step* GetToldStep(QRTNotification* notification)
{
    const auto* const wrapper = As<QRTVueNotification>(notification);
    auto* const step = As<Step>(wrapper ? wrapper->GetDataNotification() : nullptr);
    if (step)
        step->AddRef();
    return step;
}

} // namespace QRTInternal
