#pragma once

/// 1 on a system whose windows answer accessibility requests and lead a magnifier; there is none here.
constexpr int QRTIsWindowsNT5OrLater()
{
    return 0;
}
