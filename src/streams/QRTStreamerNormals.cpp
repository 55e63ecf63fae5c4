/*
 * Stores normals as two 16-bit components plus a small code and works the third component out
 * again when reading. Arrays go through WriteNormalsArray and ReadNormalsArray, which choose the
 * layout by the version; their readers check the sizes first and rebuild the third components in
 * groups of 64. Single normals are brought to length 1 and written with a four-bit code, followed
 * by the components unless the code alone is exact. Polar vectors hold two angles and a three-bit
 * flag each, with the angles of all vectors ahead of the flags.
 */
#include "mathematics/QRTTolerance.h"
#include "streams/QRTNormalAxis.h"
#include "streams/QRTStreamer.h"
#include "streams/QRTVizNormalCodes.h"

#include <algorithm>
#include <cmath>

// Normals. Two components of 16 bits; the third follows from the length 1, and a code tells its sign.
//
//   by axis          count of the 16-bit values · the values · four bits a normal, two in a byte (QRTNormalAxis)
//   by hemisphere    x and y of all normals · one bit a normal, set for a negative z       before version 1101221

namespace {

constexpr int FloatsOfNormal = 3;

constexpr std::int64_t Groups(std::int64_t count, int groupSize)
{
    // Rounds up, so that a last group that is not full still gets its byte: 5 normals at two in a
    // byte take 3 bytes.
    return (count + groupSize - 1) / groupSize;
}

constexpr int AxisCodesInByte = 2;
constexpr int HemispheresInByte = 8;

constexpr unsigned char BitsOfAxis = 4;
constexpr unsigned char BitsOfPolarFlag = 3;

/// The stored components of the next normals as floats, and their third ones, which are worked out together.
struct NormalGroup
{
    static constexpr int Size = 64;

    float a[Size], b[Size], third[Size];

    // Takes 2 * Size values even when fewer normals remain, so a buffer needs that much room
    // behind its last component. What is worked out from the surplus is not used.
    void Read(const short* components) ///< of as many normals as it holds
    {
        for (int i = 0; i < Size; ++i) {
            a[i] = components[2 * i] * QRTNormalAxis::Step;
            b[i] = components[2 * i + 1] * QRTNormalAxis::Step;
        }
        FindThird();
    }

private:
    /// The square root of 1 - a² - b² by approximation, as every reader of these streams has always made it. A root that
    /// is good enough waits for the others.
    void FindThird()
    {
        float square[Size];
        int settled[Size];
        for (int i = 0; i < Size; ++i) {
            square[i] = 1 - (a[i] * a[i] + b[i] * b[i]);
            const double quotient = 1.0f / (square[i] + 1.0f);
            // First guess for the root. A square of 0.64 gives about 0.8002, and one step of the
            // loop below brings it to 0.8.
            third[i] = static_cast<float>((quotient + 0.25) * square[i] + 0.25);
        }
        for (int i = 0; i < Size; ++i) {
            // Rounded components can make a² + b² reach or pass 1. The third one is then 0 and
            // settled from the start.
            settled[i] = square[i] <= 0;
            // For squares up to 0.03 the formula gives at least 0.25, while the root is below
            // 0.174; these start from 0.05.
            third[i] = settled[i] ? 0 : square[i] <= 0.03f ? 0.05f : third[i];
        }
        for (int waiting = Size; waiting > 0;) {
            waiting = Size;
            for (int i = 0; i < Size; ++i) {
                // Newton's step, the mean of the guess and square / guess. For a third component
                // of 0 this divides by zero, but the result is dropped because that root is
                // already settled.
                const float better = (square[i] / third[i] + third[i]) * 0.5f;
                const int settles = std::abs(third[i] - better) < QRTNormalAxis::Step;
                // Comes before settled is updated, so the step that settles a root is still taken.
                // Swapping the two lines would change the decoded values.
                third[i] = settled[i] ? third[i] : better;
                settled[i] |= settles;
                waiting -= settled[i];
            }
        }
    }
};

} // namespace

void QRTStreamer::WriteNormalsArray(const float* normals, int count)
{
    // The count is one of floats, three to a normal; a remainder of one or two is not written.
    const int normalCount = std::max(count, 0) / FloatsOfNormal;
    if (_version < QRTStreamVersion::NormalsByAxis)
        WriteNormalsByHemisphere(normals, normalCount);
    else
        WriteNormalsByAxis(normals, normalCount);
}

void QRTStreamer::ReadNormalsArray(float* normals, int count)
{
    const int normalCount = count / FloatsOfNormal;
    const bool sound =
        count >= 0 && (_version < QRTStreamVersion::NormalsByAxis ? ReadNormalsByHemisphere(normals, normalCount)
                                                                  : ReadNormalsByAxis(normals, normalCount));
    if (!sound) {
        _corrupted = true;
        // A reader may fail after it has filled some normals. All are cleared, so no half-read
        // array reaches the caller.
        std::fill_n(normals, std::max(count, 0), 0.0f);
    }
}

void QRTStreamer::WriteNormalsByHemisphere(const float* normals, int normalCount)
{
    const std::int64_t signSize = Groups(normalCount, HemispheresInByte);
    unsigned char* const signs = Scratch(_bytes, signSize);
    short* const components = Scratch(_shorts, 2 * std::int64_t{normalCount});
    // The flags below are only or-ed in, so the bytes must start at zero.
    std::fill_n(signs, signSize, 0);
    for (int i = 0; i < normalCount; ++i, normals += FloatsOfNormal) {
        components[2 * i] = QRTNormalAxis::Component(normals[0]);
        components[2 * i + 1] = QRTNormalAxis::Component(normals[1]);
        // Lowest bit first: normal 10 has its flag in byte 1, bit 2.
        signs[i / HemispheresInByte] |= (normals[2] < 0) << i % HemispheresInByte;
    }
    WriteData(components, 2 * std::int64_t{sizeof(short)} * normalCount);
    WriteData(signs, signSize);
}

bool QRTStreamer::ReadNormalsByHemisphere(float* normals, int normalCount)
{
    const std::int64_t signSize = Groups(normalCount, HemispheresInByte);
    // Checked before the buffers are requested, so a damaged count does not lead to a huge
    // allocation.
    if (!HasBytes(2 * std::int64_t{sizeof(short)} * normalCount + signSize))
        return false;
    unsigned char* const signs = Scratch(_bytes, signSize);
    short* const components = Scratch(_shorts, 2 * (std::int64_t{normalCount} + NormalGroup::Size));
    ReadShort(components, 2 * normalCount);
    ReadData(signs, signSize);

    NormalGroup group;
    for (int i = 0; i < normalCount; ++i, normals += FloatsOfNormal) {
        const int place = i % NormalGroup::Size;
        // A new group is decoded at normals 0, 64, 128 and so on; those between take their place
        // in the current one.
        if (place == 0)
            group.Read(components + 2 * i);
        const bool below = signs[i / HemispheresInByte] >> i % HemispheresInByte & 1;
        normals[0] = group.a[place];
        normals[1] = group.b[place];
        normals[2] = QRTNormalAxis(below).Sign() * group.third[place];
    }
    return true;
}

void QRTStreamer::WriteNormalsByAxis(const float* normals, int normalCount)
{
    const std::int64_t codeSize = Groups(normalCount, AxisCodesInByte);
    unsigned char* const codes = Scratch(_bytes, codeSize);
    short* const components = Scratch(_shorts, 2 * std::int64_t{normalCount});
    short* end = components;
    for (int i = 0; i < normalCount; ++i, normals += FloatsOfNormal) {
        const QRTNormalAxis axis(normals[0], normals[1], normals[2]);
        unsigned char& pair = codes[i / AxisCodesInByte];
        // The first normal of a pair sets the whole byte and so clears what the scratch buffer
        // held; the second adds its code in the upper four bits. Normal 5 goes to the upper half
        // of byte 2.
        pair = static_cast<unsigned char>(i % AxisCodesInByte ? pair | axis.Code() << 4 : axis.Code());
        // An exact axis needs no components, so each normal adds either two values or none. Three
        // normals with one exact among them give 4 values and 2 bytes of codes.
        if (!axis.IsExact()) {
            *end++ = QRTNormalAxis::Component(normals[axis.First()]);
            *end++ = QRTNormalAxis::Component(normals[axis.Second()]);
        }
    }
    const int componentCount = static_cast<int>(end - components);
    // The reader can't derive this number before it has the codes, which come last, so it is
    // written ahead of both.
    WriteInt(componentCount);
    WriteShort(components, componentCount);
    WriteData(codes, codeSize);
}

bool QRTStreamer::ReadNormalsByAxis(float* normals, int normalCount)
{
    int componentCount;
    ReadInt(componentCount);
    const std::int64_t codeSize = Groups(normalCount, AxisCodesInByte);
    // No normal has more than two components, so a larger count is damage. Twice normalCount can't
    // overflow, as it is at most a third of the greatest int.
    if (componentCount < 0 || componentCount > 2 * normalCount ||
        !HasBytes(std::int64_t{sizeof(short)} * componentCount + codeSize))
        return false;
    short* const components = Scratch(_shorts, std::int64_t{componentCount} + 2 * NormalGroup::Size);
    unsigned char* const codes = Scratch(_bytes, codeSize);
    ReadShort(components, componentCount);
    ReadData(codes, codeSize);

    NormalGroup group;
    int taken = 0; // of the components
    for (int i = 0; i < normalCount; ++i, normals += FloatsOfNormal) {
        const QRTNormalAxis axis(codes[i / AxisCodesInByte] >> 4 * (i % AxisCodesInByte) & 0xF);
        if (!axis.IsCode())
            return false;
        if (axis.IsExact()) {
            normals[axis.First()] = normals[axis.Second()] = 0;
            normals[axis.Largest()] = axis.Sign();
            continue;
        }
        // Counts only the normals that have components. Exact ones take no place in a group, so i
        // would not do here.
        const int place = taken / 2 % NormalGroup::Size;
        if (place == 0) {
            // Keeps a new group from starting behind the stored values. Running out in the middle
            // of a group stays within the extra room of the buffer and shows in the last
            // comparison.
            if (taken >= componentCount)
                return false;
            group.Read(components + taken);
        }
        normals[axis.First()] = group.a[place];
        normals[axis.Second()] = group.b[place];
        normals[axis.Largest()] = axis.Sign() * group.third[place];
        taken += 2;
    }
    // Values left over, or too few of them, mean that codes and components do not belong together.
    return taken == componentCount;
}

// Unit vectors

void QRTStreamer::EncodeNormal(const float* normal)
{
    float x = normal[0], y = normal[1], z = normal[2];
    const float squaredLength = x * x + y * y + z * z;
    // A vector of nearly no length is encoded as it is, which avoids a division by zero.
    if (squaredLength > QRTGetDefaultTolerance().squaredLength) {
        const float length = std::sqrt(squaredLength);
        x /= length;
        y /= length;
        z /= length;
    }
    const float vector[] = {x, y, z};
    const QRTNormalAxis axis(x, y, z);
    WriteBits(axis.Code(), BitsOfAxis);
    if (!axis.IsExact()) {
        WriteShort(QRTNormalAxis::Component(vector[axis.First()]));
        WriteShort(QRTNormalAxis::Component(vector[axis.Second()]));
    }
}

unsigned char QRTStreamer::ReadNormalCode(short& a, short& b)
{
    unsigned code;
    ReadBits(code, BitsOfAxis);
    // For an exact code nothing follows in the stream, and a and b keep what the caller has set.
    // Both DecodeNormal methods therefore start them at 0.
    if (!QRTNormalAxis(code).IsExact()) {
        ReadShort(a);
        ReadShort(b);
    }
    return static_cast<unsigned char>(code);
}

void QRTStreamer::DecodeNormal(float* normal)
{
    short a = 0, b = 0;
    const unsigned char code = ReadNormalCode(a, b);
    QRTVizUnCompressNormal36(a, b, code, normal[0], normal[1], normal[2]);
}

void QRTStreamer::DecodeNormal(short* normal)
{
    short a = 0, b = 0;
    const unsigned char code = ReadNormalCode(a, b);
    QRTVizUnCompressNormal36(a, b, code, normal[0], normal[1], normal[2]);
}

void QRTStreamer::EncodePolarVector(const float* vector)
{
    EncodePolarVectors(1, vector);
}

void QRTStreamer::DecodePolarVector(float* vector)
{
    // The same order as EncodePolarVectors writes for a count of 1: two angles, then the flag.
    unsigned short angles[2];
    ReadUShort(angles, 2);
    unsigned flag;
    ReadBits(flag, BitsOfPolarFlag);
    const auto code = static_cast<unsigned char>(flag);
    DecodePolarVectors35(1, &code, angles, vector, 1);
}

void QRTStreamer::EncodePolarVectors(unsigned count, const float* vectors)
{
    std::vector<unsigned char> flags(count);
    std::vector<unsigned short> angles(2 * std::size_t{count});
    EncodePolarVector35(count, vectors, flags.data(), angles.data());
    WriteData(angles.data(), std::int64_t{2 * sizeof(short)} * count);
    for (const unsigned char flag : flags)
        WriteBits(flag, BitsOfPolarFlag);
}

// Unpacks the stream but does not turn the angles into vectors. The buffer receives 2 * count
// angles and, right behind them, count flags of one byte, so it needs 5 * count bytes.
void QRTStreamer::DecodePolarVectors(unsigned count, void* packed)
{
    auto* const angles = static_cast<unsigned short*>(packed);
    const std::int64_t angleCount = std::int64_t{2} * count;
    auto* const flags = reinterpret_cast<unsigned char*>(angles + angleCount);
    // Has to be asked before ReadValues moves the position. If angles are missing, no flags are
    // read and they stay 0.
    const bool complete = HasBytes(angleCount * std::int64_t{sizeof(short)});
    ReadValues(angles, angleCount);
    std::fill_n(flags, count, 0);
    for (unsigned i = 0; complete && i < count; ++i) {
        unsigned flag;
        ReadBits(flag, BitsOfPolarFlag);
        flags[i] = static_cast<unsigned char>(flag);
    }
}
