/*
 * Codes unit vectors in three independent ways, each with an encoder and a decoder that have to
 * agree on every bit. The 16-bit form sorts the components and stores two table steps, the 36-bit
 * form leaves out the largest component and regains it from the unit length, and the 35-bit form
 * stores two angles. The state kept here is two tables, built on first use and only read
 * afterwards. The 36-bit and 35-bit encoders normalise their input first; the 16-bit one takes it
 * as it comes.
 */
#include "streams/QRTVizNormalCodes.h"

#include "mathematics/QRTTolerance.h"
#include "streams/QRTNormalAxis.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

namespace {

/// Too short a vector stays as it is.
template <class Real>
void Normalise(Real (&vector)[3])
{
    const Real squaredLength = vector[0] * vector[0] + vector[1] * vector[1] + vector[2] * vector[2];
    // Tested before the division, so that a zero vector does not turn into NaN.
    if (squaredLength <= QRTGetDefaultTolerance().squaredLength)
        return;
    const Real length = std::sqrt(squaredLength);
    for (Real& component : vector)
        component /= length;
}

// 16 bits

constexpr unsigned NegativeX = 0x8000;
constexpr unsigned NegativeY = 0x4000;
constexpr unsigned NegativeZ = 0x2000;
constexpr unsigned SwappedZX = 0x1000;
constexpr unsigned SwappedYZ = 0x800;
constexpr unsigned SwappedXY = 0x400;
constexpr int LevelShift = 5;
// Five set bits: the number of the last step, and also the mask that cuts a step out of the code.
constexpr int LastStep = 31;
constexpr float LargestSmallest = 0.57735026f; // 1 / √3: no unit vector has a larger smallest component
constexpr float SmallestStep = 0.018042196f;   // the same in 31 steps

/// The directions between the largest and the middle component, and the length that the smallest one leaves to them.
struct NormalTables
{
    std::array<float, LastStep + 1> angle, sine, cosine, rest;

    NormalTables()
    {
        const auto sixDecimals = [](double value) { return static_cast<float>(std::round(value * 1e6) / 1e6); };
        for (int i = 0; i <= LastStep; ++i) {
            const double ratio = double(i) / LastStep;
            angle[i] = sixDecimals(std::atan(ratio));
            sine[i] = sixDecimals(std::sin(std::atan(ratio)));
            cosine[i] = sixDecimals(std::cos(std::atan(ratio)));
            // The smallest component is ratio / √3, so its square is ratio² / 3. At step 31 the
            // other two share √(2/3) = 0.816497.
            rest[i] = sixDecimals(std::sqrt(1 - ratio * ratio / 3));
        }
    }
};

const NormalTables& GetNormalTables()
{
    // The language lets one thread build the tables while others wait for it, so callers need no
    // lock.
    static const NormalTables tables;
    return tables;
}

// The steps are even in the tangent, not in the angle, so the nearest one has to be searched. A
// ratio of 0.5 has the angle 0.463648, between 0.450661 (step 15) and 0.476467 (step 16), and gets
// 16. A tie goes to the lower step.
unsigned NearestAngle(float angle)
{
    const auto& angles = GetNormalTables().angle;
    // The search leaves out both ends, so the result lies between 1 and 31 and the entry below it
    // exists.
    const auto above = std::lower_bound(angles.begin() + 1, angles.end() - 1, angle);
    const auto below = above - 1;
    return static_cast<unsigned>((angle - *above > *below - angle ? above : below) - angles.begin());
}

// 36 bits

/// `unit` is the length 1. The sum is formed in the precision of the components.
template <class Sum, class Out>
void Decode36(Sum a, Sum b, unsigned char code, double unit, Out& x, Out& y, Out& z)
{
    const QRTNormalAxis axis(code);
    if (!axis.IsCode())
        return;
    // The encoder sets no a and b for an exact axis. Whatever they hold is dropped, and the
    // largest component gets the full length.
    if (axis.IsExact())
        a = b = 0;
    // Rounding, or a pair that no encoder wrote, can make a² + b² exceed unit²; without the limit
    // the root would be NaN.
    const double third = std::sqrt(std::max(0.0, unit * unit - (a * a + b * b)));
    Out* const vector[] = {&x, &y, &z};
    *vector[axis.First()] = static_cast<Out>(a);
    *vector[axis.Second()] = static_cast<Out>(b);
    *vector[axis.Largest()] = static_cast<Out>(axis.Sign() * third);
}

// 35 bits

constexpr double QuarterTurn = std::numbers::pi / 2;
constexpr int LastAngle = 65535;

/// The cosines of the first quarter turn; read backwards, its sines.
const std::vector<double>& GetCosines()
{
    static const std::vector<double> cosines = [] {
        std::vector<double> table(LastAngle + 1);
        // The last entry keeps its initial 0, because std::cos of a quarter turn gives about
        // 6e-17. Vectors along an axis thus decode with true zeros.
        for (int i = 0; i < LastAngle; ++i)
            table[i] = std::cos(QuarterTurn * i / LastAngle);
        return table;
    }();
    return cosines;
}

// Rounds to the nearest of 65535 steps, a half downwards: an eighth of a turn is 32767.5 steps and
// becomes 32767.
unsigned short PartOfQuarterTurn(double angle)
{
    const double steps = std::clamp(angle / QuarterTurn * LastAngle, 0.0, double{LastAngle});
    const double whole = std::floor(steps);
    return static_cast<unsigned short>(whole + (steps - whole > 0.5));
}

void Encode35(const float* given, unsigned char& flag, unsigned short* angles)
{
    double vector[] = {given[0], given[1], given[2]};
    Normalise(vector);
    auto [x, y, z] = vector;
    // Rounding can leave z slightly beyond 1, where std::acos would return NaN.
    double polar = std::acos(std::clamp(z, -1.0, 1.0));
    // The equator counts as lower, with a polar angle of 0 after the subtraction.
    const bool lower = z <= 0;
    if (lower)
        polar -= QuarterTurn;

    // The azimuth, counted from the axis where its quadrant begins.
    unsigned quadrant = 0;
    double azimuth = 0;
    if (y >= 0 && x > 0) {
        azimuth = std::atan2(y, x);
    } else if (x <= 0 && y > 0) {
        quadrant = 1;
        azimuth = std::atan2(y, x) - QuarterTurn;
    } else if (x < 0 && y <= 0) {
        quadrant = 2;
        // For y = +0 std::atan2 returns +π, and adding half a turn would give a full one, which is
        // then clamped to the wrong end of the quadrant.
        azimuth = y == 0 ? 0 : std::atan2(y, x) + 2 * QuarterTurn;
    } else if (x >= 0 && y < 0) {
        quadrant = 3;
        azimuth = std::atan2(y, x) + QuarterTurn;
    }
    // For (0, -1, 0) the quadrant is 3 and z counts as lower, so the flag is 7 and both angles are
    // 0. At the poles no branch applies, and quadrant and azimuth stay 0.
    flag = static_cast<unsigned char>(lower | quadrant << 1);
    angles[0] = PartOfQuarterTurn(polar);
    angles[1] = PartOfQuarterTurn(azimuth);
}

void Decode35(unsigned char flag, const unsigned short* angles, double (&vector)[3])
{
    const std::vector<double>& cosines = GetCosines();
    // Each pair holds the cosine and the sine. Step 65535 is the whole quarter turn, so the sine
    // of step i is the cosine of step 65535 - i.
    const double polar[] = {cosines[angles[0]], cosines[LastAngle - angles[0]]};
    const double azimuth[] = {cosines[angles[1]], cosines[LastAngle - angles[1]]};
    const bool lower = flag & 1;
    const double radius = polar[!lower];
    double x = 0, y = 0;
    // Turns the cosine and sine by one quarter for each quadrant. A flag of 8 or more matches no
    // case and leaves x and y at 0.
    switch (flag >> 1) {
    case 0:
        x = azimuth[0], y = azimuth[1];
        break;
    case 1:
        x = -azimuth[1], y = azimuth[0];
        break;
    case 2:
        x = -azimuth[0], y = -azimuth[1];
        break;
    case 3:
        x = azimuth[1], y = -azimuth[0];
        break;
    }
    vector[0] = x * radius;
    vector[1] = y * radius;
    vector[2] = lower ? -polar[1] : polar[0];
}

} // namespace

unsigned short QRTVizCompressNormal(float x, float y, float z)
{
    // The signs are taken before the sorting, so they belong to the original x, y and z. For (0,
    // 0.6, -0.8) the sign of z and the swaps ZX and YZ are set, the step is 23 and the level 0:
    // 0x3817.
    unsigned code = (x < 0 ? NegativeX : 0) | (y < 0 ? NegativeY : 0) | (z < 0 ? NegativeZ : 0);
    float largest = std::abs(x), smallest = std::abs(y), middle = std::abs(z);
    const auto order = [&code](float& lesser, float& greater, unsigned swapped) {
        if (lesser > greater) {
            std::swap(lesser, greater);
            code |= swapped;
        }
    };
    // The first two exchanges bring the maximum to the front, the third sorts the rest. Equal
    // values are not swapped and set no bit.
    order(middle, largest, SwappedZX);
    order(smallest, largest, SwappedXY);
    order(smallest, middle, SwappedYZ);

    const unsigned step = largest <= 1e-10f ? LastStep : NearestAngle(std::atan(middle / largest));
    // Relies on unit length, unlike the step, which needs only a ratio. The level is cut off, not
    // rounded: 0.3 gives 16.1 and thus 16. The limit of 31 keeps longer input out of the swap
    // bits.
    const double level = smallest / LargestSmallest * double{LastStep};
    return static_cast<unsigned short>(code | step | (level < LastStep ? unsigned(level) : LastStep) << LevelShift);
}

void QRTVizUnCompressNormal(unsigned short code, float& x, float& y, float& z)
{
    const NormalTables& tables = GetNormalTables();
    const unsigned step = code & LastStep;
    const unsigned level = code >> LevelShift & LastStep;
    x = tables.rest[level] * tables.cosine[step];
    y = level * SmallestStep;
    z = tables.rest[level] * tables.sine[step];

    // The swaps are undone in the reverse of the encoder's order, and the signs come last; any
    // other order would mix up the components.
    if (code & SwappedYZ)
        std::swap(y, z);
    if (code & SwappedXY)
        std::swap(x, y);
    if (code & SwappedZX)
        std::swap(z, x);
    if (code & NegativeX)
        x = -x;
    if (code & NegativeY)
        y = -y;
    if (code & NegativeZ)
        z = -z;
}

void QRTVizCompressNormal36(float x, float y, float z, short& a, short& b, unsigned char& code)
{
    float vector[] = {x, y, z};
    Normalise(vector);
    const QRTNormalAxis axis(vector[0], vector[1], vector[2]);
    code = static_cast<unsigned char>(axis.Code());
    if (!axis.IsExact()) {
        a = QRTNormalAxis::Component(double{vector[axis.First()]});
        b = QRTNormalAxis::Component(double{vector[axis.Second()]});
    }
}

void QRTVizUnCompressNormal36(short a, short b, unsigned char code, short& x, short& y, short& z)
{
    Decode36(double(a), double(b), code, QRTNormalAxis::Unit, x, y, z);
}

void QRTVizUnCompressNormal36(short a, short b, unsigned char code, float& x, float& y, float& z)
{
    Decode36(a * QRTNormalAxis::Step, b * QRTNormalAxis::Step, code, 1, x, y, z);
}

void QRTVizUnCompressNormal36(short a, short b, unsigned char code, double& x, double& y, double& z)
{
    constexpr double Step = 3.051850947599719e-5;
    Decode36(a * Step, b * Step, code, 1, x, y, z);
}

void QRTVizSimulateNormalCompression36(float x, float y, float z, short& outX, short& outY, short& outZ)
{
    // Must be set here, because the encoder leaves them alone for an exact axis and they are
    // passed on by value.
    short a = 0, b = 0;
    unsigned char code;
    QRTVizCompressNormal36(x, y, z, a, b, code);
    QRTVizUnCompressNormal36(a, b, code, outX, outY, outZ);
}

void QRTVizSimulateNormalCompression36(float x, float y, float z, float& outX, float& outY, float& outZ)
{
    short a = 0, b = 0;
    unsigned char code;
    QRTVizCompressNormal36(x, y, z, a, b, code);
    QRTVizUnCompressNormal36(a, b, code, outX, outY, outZ);
}

void EncodePolarVector35(const float* vector, unsigned char* flag, unsigned short* angles)
{
    Encode35(vector, *flag, angles);
}

void EncodePolarVector35(unsigned count, const float* vectors, unsigned char* flags, unsigned short* angles)
{
    for (unsigned i = 0; i < count; ++i, vectors += 3, angles += 2)
        Encode35(vectors, flags[i], angles);
}

void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* angles, float* vectors,
                          int normalise)
{
    constexpr double WellNormalised = 1e-8;
    for (unsigned i = 0; i < count; ++i, vectors += 3, angles += 2) {
        double vector[3];
        Decode35(flags[i], angles, vector);
        std::copy_n(vector, 3, vectors);
        if (!normalise)
            continue;
        // Measured on the floats already rounded, but in double, so that the error of the rounding
        // itself is seen and corrected.
        const double length = std::hypot(double{vectors[0]}, double{vectors[1]}, double{vectors[2]});
        if (std::abs(length - 1) > WellNormalised)
            for (int k = 0; k < 3; ++k)
                vectors[k] = static_cast<float>(vectors[k] / length);
    }
}

void DecodePolarVectors35(unsigned count, const unsigned char* flags, const unsigned short* angles, double* vectors)
{
    for (unsigned i = 0; i < count; ++i, vectors += 3, angles += 2) {
        double vector[3];
        Decode35(flags[i], angles, vector);
        std::copy_n(vector, 3, vectors);
    }
}
