#include "devices3d/QRTSpaceDriverRPC.h"

#include "system/QRTProcess.h"
#include "window/QRTSpaceDriverLink.h"

#include <algorithm>
#include <string_view>

int cMGL3DOpenRPC(HWND* driverWindow)
{
    enum { NoDriver = -2, NoAnswer = -3, NoWindow = -4 };
    if (QRTGetSpaceDriverLink().open() != 0)
        return NoDriver;
    HWND window = 0;
    if (cMGL3DDriverWindow(&window) != 0)
        return NoAnswer;
    if (driverWindow)
        *driverWindow = window;
    return driverWindow && !window ? NoWindow : 0;
}

int cMGL3DCloseRPC()
{
    QRTGetSpaceDriverLink().close();
    return 0;
}

int cMGL3DDriverWindow(HWND* window)
{
    if (!window)
        return -1;
    *window = 0;
    return QRTGetSpaceDriverLink().driverWindow(*window);
}

int cMGL3DMotionData(std::int16_t* six)
{
    if (!six)
        return -1;
    std::fill_n(six, 6, std::int16_t(0));
    return QRTGetSpaceDriverLink().motion(six);
}

int cMGL3DProtection(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t* answer)
{
    if (!answer)
        return -1;
    *answer = 0;
    const std::uint32_t challenge[] = {a, b, c};
    return QRTGetSpaceDriverLink().protection(challenge, *answer);
}

std::uint32_t cMGL3DGetUserMagicNumber()
{
    constexpr std::size_t Longest = 64;
    std::uint32_t number = 5381;
    for (const char letter : std::string_view(QRTGetLoginName()).substr(0, Longest))
        number = number * 33 + static_cast<unsigned char>(letter);
    return number;
}
