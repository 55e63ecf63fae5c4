#pragma once

#include "looks/QRTGraphicAttributeSet.h"
#include "mathematics/QRTMathDirection.h"
#include "streams/QRTStreamer.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

namespace QRTInternal {

/// Numbers of colours that the scene's map changed become these colours: who reads the file has a map of its own.
QRTGraphicAttributeSet GetLookForFile(QRTGraphicAttributeSet look);

inline bool AreFinite(const float* numbers, std::size_t count)
{
    float sum = 0; // of zeros, or not a number
    for (std::size_t i = 0; i < count; ++i)
        sum += 0 * numbers[i];
    return sum == 0;
}

/// Of normals and the like, which a part is seen without: where one is 0, the face is lit as it lies.
inline void MakeFinite(float* numbers, std::size_t count)
{
    for (std::size_t i = 0; i < count; ++i)
        numbers[i] = std::isfinite(numbers[i]) ? numbers[i] : 0;
}

/// Takes the fields of a record in their order, to write them or to read them: one function for both keeps them in step.
class Fields
{
public:
    enum Direction { Write, Read };

    Fields(QRTStreamer& streamer, Direction direction) : _streamer(&streamer), _direction(direction) {}

    bool IsReading() const { return _direction == Read; }
    /// What was read lacks something, and is sound all the same.
    void NoteLoss() { _hasLosses = true; }
    bool HasLosses() const { return _hasLosses; }
    QRTStreamer& GetStreamer() const { return *_streamer; }

    template <class... Field>
    void operator()(Field&... fields)
    {
        (Take(fields), ...);
    }

    /// How many elements follow, each of so many bytes at least.
    std::size_t Count(std::size_t count, int leastSize = 1)
    {
        auto number = static_cast<std::uint32_t>(count);
        if (!IsReading()) {
            _streamer->WriteUInt(number);
            return count;
        }
        _streamer->ReadUInt(number);
        return _streamer->HasBytes(std::int64_t{number} * leastSize) ? number : 0;
    }

    /// Plain numbers of four bytes.
    template <class Number>
    void Array(Number* numbers, std::size_t count)
    {
        static_assert(sizeof(Number) == sizeof(float));
        constexpr bool isReal = std::is_floating_point_v<Number>;
        using Plain = std::conditional_t<isReal, float, int>;
        auto* const plain = reinterpret_cast<Plain*>(numbers);
        const int length = static_cast<int>(count);
        if constexpr (isReal)
            IsReading() ? ReadFinite(plain, length) : _streamer->WriteFloat(plain, length);
        else
            IsReading() ? _streamer->ReadInt(plain, length) : _streamer->WriteInt(plain, length);
    }

    /// As they are, also what is no number: a part in such a place is nowhere, before it is saved and after.
    void Place(float* numbers, std::size_t count)
    {
        const int length = static_cast<int>(count);
        IsReading() ? _streamer->ReadFloat(numbers, length) : _streamer->WriteFloat(numbers, length);
    }

    /// Normals and the like: tessellators leave some that are no numbers, where points of an outline fall together.
    void Directions(float* numbers, std::size_t count)
    {
        if (!IsReading()) {
            Array(numbers, count);
            return;
        }
        _streamer->ReadFloat(numbers, static_cast<int>(count));
        MakeFinite(numbers, count);
    }

    template <class Number>
    void Array(std::vector<Number>& numbers)
    {
        numbers.resize(Count(numbers.size(), sizeof(Number)));
        Array(numbers.data(), numbers.size());
    }

private:
    template <class Number>
    requires std::is_arithmetic_v<Number> || std::is_enum_v<Number>
    void Take(Number& number)
    {
        using Plain = std::conditional_t<std::is_floating_point_v<Number>, float, std::int32_t>;
        auto plain = static_cast<Plain>(number);
        Array(&plain, 1);
        if (IsReading())
            number = static_cast<Number>(plain);
    }
    void Take(unsigned char& byte) { IsReading() ? _streamer->ReadUChar(byte) : _streamer->WriteUChar(byte); }
    void Take(bool& isSo)
    {
        auto byte = static_cast<unsigned char>(isSo);
        Take(byte);
        isSo = byte != 0;
    }
    template <class T>
    void Take(QRTPoint3<T>& point)
    {
        (*this)(point.x, point.y, point.z);
    }
    template <class T>
    void Take(QRTVector3<T>& vector)
    {
        (*this)(vector.x, vector.y, vector.z);
    }
    void Take(QRTGraphicAttributeSet& look)
    {
        const QRTGraphicAttributeSet written = IsReading() ? look : GetLookForFile(look);
        std::uint32_t words[] = {written.GetLookWord(), written.GetColorWord()};
        Array(words, 2);
        if (IsReading())
            look = QRTGraphicAttributeSet(words[0], words[1]);
    }
    /// May be missing.
    void Take(std::unique_ptr<QRTGraphicAttributeSet>& look)
    {
        bool isThere{look};
        Take(isThere);
        if (!isThere)
            return;
        if (!look)
            look = std::make_unique<QRTGraphicAttributeSet>();
        Take(*look);
    }
    void Take(std::string& text)
    {
        text.resize(Count(text.size()));
        const auto length = static_cast<std::int64_t>(text.size());
        IsReading() ? _streamer->ReadData(text.data(), length) : _streamer->WriteData(text.data(), length);
    }

    void ReadFinite(float* numbers, int count)
    {
        _streamer->ReadFloat(numbers, count);
        const auto length = static_cast<std::size_t>(std::max(count, 0));
        if (AreFinite(numbers, length))
            return;
        MakeFinite(numbers, length);
        NoteLoss();
    }

    QRTStreamer* _streamer;
    const Direction _direction;
    bool _hasLosses = false;
};

} // namespace QRTInternal
