// Makes the images that surround ambiances: surroundings FOLDER. Build and run it after a change here, and keep the images:
//   g++ -std=c++20 -O2 -Isrc -Iplatform tools/surroundings/surroundings.cpp -Lbuild/checked/lib -lQRTViz -lQRTPlatform …

#include "images/QRTPixelImage.h"
#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTMathVector.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <functional>
#include <string>

namespace {

using Vector = QRTMathVector; // directions, and colours from 0 to 1

double Mix(double a, double b, double share)
{
    return a + (b - a) * share;
}

Vector Mix(const Vector& a, const Vector& b, double share)
{
    return a + share * (b - a);
}

double Smooth(double from, double to, double value)
{
    const double part = std::clamp((value - from) / (to - from), 0., 1.);
    return part * part * (3 - 2 * part);
}

/// Of a point of a lattice, 0 … 1.
double GetNoise(int x, int y, int seed)
{
    std::uint32_t value =
        std::uint32_t(x) * 374761393u + std::uint32_t(y) * 668265263u + std::uint32_t(seed) * 974634777u;
    value = (value ^ value >> 13) * 1274126177u;
    return ((value ^ value >> 16) & 0xFFFFFF) / double(0xFFFFFF);
}

int Wrap(int value, int period)
{
    return period ? (value % period + period) % period : value;
}

/// Smooth between the points; several sizes on top of each other. It repeats after so many in x and in y, if that isn't 0.
double GetClouds(double x, double y, int seed, int octaves, int period = 0, int periodY = 0)
{
    double sum = 0, weight = 0.5;
    for (int i = 0; i < octaves; ++i, x *= 2, y *= 2, weight /= 2, period *= 2, periodY *= 2) {
        const int left = int(std::floor(x)), low = int(std::floor(y));
        const auto get = [&](int dx, int dy) {
            return GetNoise(Wrap(left + dx, period), Wrap(low + dy, periodY), seed + i);
        };
        const double u = Smooth(0, 1, x - left), v = Smooth(0, 1, y - low);
        sum += weight * Mix(Mix(get(0, 0), get(1, 0), u), Mix(get(0, 1), get(1, 1), u), v);
    }
    return sum;
}

struct Landscape
{
    Vector zenith, horizon, haze, meadow;
    double clouds; // how much of the sky they cover

    /// Hills stand in the haze, the farther ones paler.
    Vector operator()(const Vector& direction) const
    {
        const Vector sun = Vector(-1, -1, 0.97) / Vector(-1, -1, 0.97).Length();
        const double height = std::asin(std::clamp(direction.z, -1., 1.)) * 2 / QRTPI; // -1 … 1
        Vector color = Mix(horizon, zenith, std::pow(std::max(height, 0.), 0.55));
        if (direction.z > 0.02) {
            const double x = direction.x / direction.z, y = direction.y / direction.z;
            const double cloud = GetClouds(0.9 * x + 11, 0.9 * y + 7, 3, 6);
            const double cover = Smooth(1 - clouds, 1.1 - clouds / 2, cloud) * Smooth(0.02, 0.25, direction.z);
            color = Mix(color, Mix(Vector(1, 1, 1), horizon, 0.25), 0.85 * cover);
        }
        const double glow = std::pow(std::max(direction * sun, 0.), 24);
        color = Mix(color, Vector(1, 0.98, 0.9), 0.6 * glow);
        const double around = std::atan2(direction.y, direction.x) / (2 * QRTPI) + 0.5; // 0 … 1
        for (int ridge = 0; ridge < 3; ++ridge) {
            const int count = 6 + 5 * ridge;
            const double top = (0.075 - 0.022 * ridge) * (0.35 + GetClouds(around * count, 0, 20 + ridge, 5, count));
            const Vector hill = Mix(haze, meadow, 0.25 + 0.25 * ridge);
            color = Mix(color, hill, Smooth(top + 0.002, top - 0.002, height));
        }
        const double mist = std::exp(-std::max(height, 0.) / 0.014); // the ground of an ambiance begins in it
        return Mix(Mix(color, haze, mist), Mix(haze, meadow, 0.5), Smooth(-0.02, -0.3, height));
    }
};

/// A bright room without corners, with a soft light above.
Vector GetStudio(const Vector& direction)
{
    const double height = direction.z / std::max({std::abs(direction.x), std::abs(direction.y), std::abs(direction.z)});
    const double x = direction.x / std::max(std::abs(direction.z), 1e-9),
                 y = direction.y / std::max(std::abs(direction.z), 1e-9);
    const Vector wall = Mix(Vector(0.52, 0.58, 0.65), Vector(0.78, 0.83, 0.88), Smooth(-1, 1, height));
    if (height < 1 || direction.z < 0)
        return wall;
    const double lamp = Smooth(0.62, 0.5, std::abs(x)) * Smooth(0.62, 0.5, std::abs(y));
    return Mix(wall, Vector(1, 1, 1), lamp);
}

/// The direction in which a pixel of a face lies. Faces meet in the middle of their outermost pixels.
Vector GetDirection(int face, double u, double v)
{
    const Vector directions[] = {{v, u, 1}, {u, v, -1}, {-1, u, v}, {1, -u, v}, {u, 1, v}, {-u, -1, v}};
    return directions[face] / directions[face].Length();
}

/// Ripples that the wind has left, in grains of several tones; the ambiance adds its colour. Grounds repeat with the image,
/// which is 1 wide and high.
Vector GetSand(double x, double y)
{
    const double bend = GetClouds(4 * x, 4 * y, 40, 3, 4, 4);
    const double ripple = std::sin(2 * QRTPI * (9 * y + 2 * x + 1.6 * bend));
    const double dune = GetClouds(3 * x, 3 * y, 50, 4, 3, 3), grain = GetClouds(128 * x, 128 * y, 60, 2, 128, 128);
    const double light = 0.9 + 0.35 * (dune - 0.47) + 0.035 * ripple + 0.16 * (grain - 0.38);
    return light * Vector(1, 0.92, 0.93);
}

/// Gravel: white stones and dark gaps. Each cell of a lattice has the middle of one stone.
Vector GetStones(double x, double y)
{
    constexpr int Cells = 14;
    const int column = int(std::floor(Cells * x)), row = int(std::floor(Cells * y));
    double nearest = 9, second = 9, tone = 0;
    for (int i = row - 2; i <= row + 2; ++i)
        for (int k = column - 2; k <= column + 2; ++k) {
            const int a = Wrap(k, Cells), b = Wrap(i, Cells);
            const double distance = std::hypot(k + 0.1 + 0.8 * GetNoise(a, b, 70) - Cells * x,
                                               i + 0.1 + 0.8 * GetNoise(a, b, 71) - Cells * y);
            if (distance < nearest)
                tone = GetNoise(a, b, 72);
            second = std::min(second, std::max(distance, nearest));
            nearest = std::min(nearest, distance);
        }
    const double stone = Smooth(0.02, 0.3, second - nearest), rough = GetClouds(64 * x, 64 * y, 73, 3, 64, 64);
    const double light = stone * (0.45 + 0.45 * tone) + 0.2 * (rough - 0.4);
    return light * Vector(1, 1, 1);
}

bool Write(const std::string& path, const char* format, int size, const std::function<Vector(double, double)>& get,
           QRTPixelImageFormat colours = QRTPixelsRGB)
{
    auto* const image = new QRTPixelImage(size, size, colours);
    unsigned char* pixel = image->GetPixelsToModify();
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            Vector color;
            for (const double dy : {-0.25, 0.25})
                for (const double dx : {-0.25, 0.25})
                    color += 0.25 * get(column + dx, row + dy);
            for (int i = 0; i < image->GetbytesPerPixel(); ++i)
                *pixel++ = static_cast<unsigned char>(std::clamp(color[i], 0., 1.) * 255 + 0.5);
        }
    const bool isWritten = image->WriteToFile(format, path.c_str()) == 0;
    image->Release();
    std::printf("%s %s\n", isWritten ? "wrote" : "FAILED", path.c_str());
    return isWritten;
}

bool WriteFace(const std::string& path, const char* format, int size, int face,
               const std::function<Vector(const Vector&)>& get)
{
    const auto place = [size](double i) { return 2 * i / (size - 1) - 1; };
    return Write(path, format, size, [&](double x, double y) {
        // Seen large, a smooth sky of 256 tones has bands, unless noise breaks them.
        const double noise =
            (GetNoise(static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y)), 90) - 0.5) / 255;
        return get(GetDirection(face, place(x), place(y))) + noise * Vector(1, 1, 1);
    });
}

} // namespace

int main(int count, char** arguments)
{
    const std::string folder = std::string(count > 1 ? arguments[1] : ".") + '/';
    const Landscape summer{{0.23, 0.45, 0.80}, {0.80, 0.89, 0.97}, {0.85, 0.87, 0.97}, {0.50, 0.60, 0.45}, 0.55};
    const Landscape evening{{0.20, 0.33, 0.58}, {0.95, 0.80, 0.64}, {0.80, 0.68, 0.58}, {0.34, 0.29, 0.24}, 0.45};
    constexpr int Size = 512, SmallSize = 256;
    bool isDone = true;

    const int numbers[] = {5, 6, 1, 3, 2, 4}; // of top, bottom, front, back, right, left
    const char* const names[] = {"top", "bottom", "front", "back", "right", "left"};
    for (int face = 0; face < 6; ++face) {
        isDone &= WriteFace(folder + "VisInfiniteBackground" + std::to_string(numbers[face]) + ".jpg", "JPEG_HIGH",
                            Size, face, summer);
        isDone &= WriteFace(folder + "Playground_" + names[face] + ".png", "PNG", SmallSize, face, evening);
    }
    const char* const walls[] = {"top", "bottom", "near"};
    for (int face = 0; face < 3; ++face)
        isDone &= WriteFace(folder + "CrystalLab_" + walls[face] + ".jpg", "JPEG_HIGH", Size, face, GetStudio);
    const auto writeGround = [&](const char* name, Vector (&get)(double, double), QRTPixelImageFormat colours) {
        isDone &= Write(
            folder + "VisInfiniteGround_" + name + ".rgba", "RGB", Size,
            [&](double x, double y) { return get((x + 0.5) / Size, (y + 0.5) / Size); }, colours);
    };
    writeGround("sand", GetSand, QRTPixelsRGB);
    writeGround("stone", GetStones, QRTPixelsGrey);
    return isDone ? 0 : 1;
}
