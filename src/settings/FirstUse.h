#pragma once

#include "system/QRTSettingRepository.h"

/// A repository that the first question opens and reads with `Initialize(0)`, once, also when several threads ask first.
template <void (*Initialize)(int mode)>
QRTSettingRepository& QRTReadOnFirstUse(QRTSettingRepository* const& repository)
{
    [[maybe_unused]] static const bool isRead = [&] {
        if (!repository)
            Initialize(0);
        return true;
    }();
    return *repository;
}
