#pragma once

#include "images/QRTPixelImage.h"
#include "system/QRTRef.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <vector>

/// To look at, where QRT_KEEP_PICTURES names a folder. Without a name of its own the picture has that of the test, and a number.
inline void KeepPicture(const std::vector<unsigned char>& pixels, int width, std::string name = {})
{
    const char* const folder = std::getenv("QRT_KEEP_PICTURES");
    if (!folder || pixels.empty())
        return;
    static int number = 0;
    if (name.empty())
        name = testing::UnitTest::GetInstance()->current_test_info()->name() + std::to_string(++number);
    const int height = static_cast<int>(pixels.size()) / 3 / width;
    std::vector<unsigned char> copy = pixels;
    const auto picture = QRTMake<QRTPixelImage>(width, height, QRTPixelsRGB, copy.data(), QRTKeepPixels);
    EXPECT_TRUE(SUCCEEDED(picture->WriteToFile("PNG", (std::string(folder) + '/' + name + ".png").c_str())));
}
