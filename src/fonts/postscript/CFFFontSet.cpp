#include "fonts/postscript/CFFFontSet.h"

#include "fonts/postscript/CharstringNumbers.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <span>

namespace QRTInternal {

CFFIndex::CFFIndex(FontBytes table, std::uint64_t offset, std::uint64_t& end)
{
    constexpr int HeaderSize = 3;
    const int count = table.U16(offset);
    end = offset + 2;
    _isValid = table.Has(offset, 2);
    if (!_isValid || count == 0)
        return;
    _offsetSize = table.U8(offset + 2);
    const std::uint64_t offsetsSize = std::uint64_t(_offsetSize) * (count + 1);
    _isValid = _offsetSize >= 1 && _offsetSize <= 4 && table.Has(offset + HeaderSize, offsetsSize);
    if (!_isValid)
        return;
    _count = count;
    _offsets = table.Part(offset + HeaderSize, offsetsSize);
    const std::uint64_t before = offset + HeaderSize + offsetsSize - 1; // offsets count from 1
    end = before + GetOffset(count);
    _isValid = end > before && end <= table.Size();
    _data = table.Part(before, end - before);
}

std::uint32_t CFFIndex::GetOffset(int position) const
{
    return _offsets.Number(std::uint64_t(position) * _offsetSize, _offsetSize);
}

FontBytes CFFIndex::operator[](int position) const
{
    if (position < 0 || position >= _count)
        return {};
    const std::uint32_t begin = GetOffset(position), end = GetOffset(position + 1);
    return begin >= 1 && end > begin ? _data.Part(begin, end - begin) : FontBytes{};
}

namespace {

constexpr int OfTwoBytes = 12; // begins such an operator
constexpr int TwoBytes(int second)
{
    return OfTwoBytes << 8 | second;
}

enum TopOperator {
    Version = 0,
    Notice = 1,
    FullName = 2,
    FamilyName = 3,
    Weight = 4,
    FontBBox = 5,
    UniqueID = 13,
    Charset = 15,
    Encoding = 16,
    CharStrings = 17,
    Private = 18,
    Copyright = TwoBytes(0),
    IsFixedPitch = TwoBytes(1),
    ItalicAngle = TwoBytes(2),
    UnderlinePosition = TwoBytes(3),
    UnderlineThickness = TwoBytes(4),
    PaintType = TwoBytes(5),
    CharstringType = TwoBytes(6),
    FontMatrix = TwoBytes(7),
    SyntheticBase = TwoBytes(20),
    PostScript = TwoBytes(21),
    RegistryOrderingSupplement = TwoBytes(30),
    FDArray = TwoBytes(36),
    FDSelect = TwoBytes(37),
};
enum PrivateOperator { StdHW = 10, StdVW = 11, Subrs = 19, DefaultWidthX = 20, NominalWidthX = 21 };

/// Operands of one operator, in the order they were written. Missing ones are 0.
class Operands
{
public:
    void Push(double value)
    {
        if (_count < _values.size())
            _values[_count++] = value;
    }
    void Clear() { _count = 0; }

    double operator[](std::size_t position) const { return position < _count ? _values[position] : 0; }
    template <class Integer>
    void Get(Integer& value, std::size_t position = 0) const
    {
        using Limits = std::numeric_limits<Integer>;
        value = static_cast<Integer>(std::clamp((*this)[position], double(Limits::min()), double(Limits::max())));
    }
    void Get(float& value) const { value = static_cast<float>((*this)[0]); }
    template <std::size_t Size>
    void Get(std::array<float, Size>& values) const
    {
        for (std::size_t i = 0; i < Size; ++i)
            values[i] = static_cast<float>((*this)[i]);
    }

private:
    std::array<double, 48> _values;
    std::size_t _count = 0;
};

/// Reads the decimal digits of a real number, two in a byte, up to their end mark.
double ReadReal(FontBytes dict, std::size_t& at)
{
    static constexpr const char* Digits[] = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                             "8", "9", ".", "E", "E-", "",  "-", ""};
    constexpr int End = 15;
    std::array<char, 64> text;
    std::size_t length = 0;
    for (bool isOpen = true; isOpen && at < dict.Size(); ++at)
        for (const int nibble : {dict.U8(at) >> 4, dict.U8(at) & 0xF}) {
            isOpen = isOpen && nibble != End;
            for (const char* digit = Digits[nibble]; isOpen && *digit && length < text.size(); ++digit)
                text[length++] = *digit;
        }
    double value = 0;
    std::from_chars(text.data(), text.data() + length, value);
    return std::isfinite(value) ? value : 0;
}

/// Calls `visit(operation, operands)` for each entry of a dictionary.
template <class Visitor>
void WalkDict(FontBytes dict, Visitor visit)
{
    Operands operands;
    for (std::size_t at = 0; at < dict.Size();) {
        const int first = dict.U8(at++);
        if (IsCharstringNumber(first)) {
            operands.Push(ReadCharstringNumber(first, [&] { return dict.U8(at++); }));
        } else if (first == 28) {
            operands.Push(dict.S16(at));
            at += 2;
        } else if (first == 29) {
            operands.Push(dict.S32(at));
            at += 4;
        } else if (first == 30) {
            operands.Push(ReadReal(dict, at));
        } else {
            visit(first == OfTwoBytes ? TwoBytes(dict.U8(at++)) : first, operands);
            operands.Clear();
        }
    }
}

/// Tells whether the font is keyed by character identifiers.
bool ReadTopDict(FontBytes dict, CFFTopDictStruct& font)
{
    bool isCIDKeyed = false;
    WalkDict(dict, [&](int operation, const Operands& operands) {
        switch (operation) {
        case Version:
            return operands.Get(font.version);
        case Notice:
            return operands.Get(font.Notice);
        case Copyright:
            return operands.Get(font.Copyright);
        case FullName:
            return operands.Get(font.FullName);
        case FamilyName:
            return operands.Get(font.FamilyName);
        case Weight:
            return operands.Get(font.Weight);
        case PostScript:
            return operands.Get(font.PostScript);
        case IsFixedPitch:
            return operands.Get(font.isFixedPitch);
        case ItalicAngle:
            return operands.Get(font.ItalicAngle);
        case UnderlinePosition:
            return operands.Get(font.UnderlinePosition);
        case UnderlineThickness:
            return operands.Get(font.UnderlineThickness);
        case PaintType:
            return operands.Get(font.PaintType);
        case CharstringType:
            return operands.Get(font.CharstringType);
        case FontMatrix:
            return operands.Get(font.FontMatrix);
        case FontBBox:
            return operands.Get(font.FontBBox);
        case UniqueID:
            return operands.Get(font.UniqueID);
        case SyntheticBase:
            return operands.Get(font.SyntheticBase);
        case Charset:
            return operands.Get(font.charset);
        case Encoding:
            return operands.Get(font.Encoding);
        case CharStrings:
            return operands.Get(font.CharStrings);
        case FDArray:
            return operands.Get(font.FDArray);
        case FDSelect:
            return operands.Get(font.FDSelect);
        case Private:
            operands.Get(font.PrivateSize, 0);
            return operands.Get(font.PrivateOffset, 1);
        case RegistryOrderingSupplement:
            isCIDKeyed = true;
            return;
        }
    });
    return isCIDKeyed;
}

/// Which dictionary each glyph belongs to.
std::vector<std::uint8_t> ReadFontDictSelection(FontBytes selection, int glyphs)
{
    enum { ByGlyph = 0, ByRange = 3 };
    std::vector<std::uint8_t> dicts(glyphs);
    if (selection.U8(0) == ByGlyph) {
        for (int glyph = 0; glyph < glyphs; ++glyph)
            dicts[glyph] = selection.U8(1 + glyph);
    } else if (selection.U8(0) == ByRange) {
        const int ranges = selection.U16(1);
        for (int at = 3; at < 3 + 3 * ranges; at += 3) {
            const int first = selection.U16(at), next = std::min<int>(selection.U16(at + 3), glyphs);
            if (first < next)
                std::fill(dicts.begin() + first, dicts.begin() + next, selection.U8(at + 2));
        }
    }
    return dicts;
}

} // namespace

std::unique_ptr<CFFFontSet> CFFFontSet::Read(FontBytes table)
{
    auto set = std::make_unique<CFFFontSet>();
    std::uint64_t end = table.U8(2); // of the header
    set->_names = CFFIndex(table, end, end);
    const CFFIndex topDicts(table, end, end);
    set->_strings = CFFIndex(table, end, end);
    set->_globalSubroutines = CFFIndex(table, end, end);
    if (!set->_names.IsValid() || !topDicts.IsValid() || !set->_strings.IsValid() ||
        !set->_globalSubroutines.IsValid() || topDicts.GetCount() == 0 || topDicts.GetCount() > set->_names.GetCount())
        return nullptr;
    set->_topDicts.resize(set->_names.GetCount());
    for (int i = 0; i < topDicts.GetCount(); ++i)
        set->_isCIDKeyed |= ReadTopDict(topDicts[i], set->_topDicts[i]);

    CFFTopDictStruct& font = set->_topDicts.front();
    if (font.CharStrings > 0) {
        font.charStrings = CFFIndex(table, font.CharStrings, end);
        if (!font.charStrings.IsValid())
            return nullptr;
    }
    const bool isRead = set->_isCIDKeyed ? set->ReadFontDicts(table, font)
                                         : set->ReadPrivateDict(table, font.PrivateSize, font.PrivateOffset, font);
    return isRead ? std::move(set) : nullptr;
}

bool CFFFontSet::ReadPrivateDict(FontBytes table, std::int32_t size, std::int32_t offset, CFFTopDictStruct& font)
{
    CFFFDPrivateStruct& dict = font.privateDicts.emplace_back();
    if (size <= 0 || offset <= 0)
        return true; // nothing is shared
    if (!table.Has(offset, size))
        return false;
    WalkDict(table.Part(offset, size), [&](int operation, const Operands& operands) {
        switch (operation) {
        case StdHW:
            return operands.Get(dict.StdHW);
        case StdVW:
            return operands.Get(dict.StdVW);
        case Subrs:
            return operands.Get(dict.Subrs);
        case DefaultWidthX:
            return operands.Get(dict.defaultWidthX);
        case NominalWidthX:
            return operands.Get(dict.nominalWidthX);
        }
    });
    if (dict.Subrs <= 0)
        return true;
    std::uint64_t end;
    dict.localSubroutines = CFFIndex(table, std::uint64_t(offset) + dict.Subrs, end);
    return dict.localSubroutines.IsValid();
}

bool CFFFontSet::ReadFontDicts(FontBytes table, CFFTopDictStruct& font)
{
    std::uint64_t end;
    const CFFIndex dicts(table, std::max(font.FDArray, 0), end);
    if (font.FDArray <= 0 || font.FDSelect <= 0 || !dicts.IsValid())
        return false;
    for (int i = 0; i < dicts.GetCount(); ++i) {
        std::int32_t size = 0, offset = 0;
        WalkDict(dicts[i], [&](int operation, const Operands& operands) {
            if (operation == Private) {
                operands.Get(size, 0);
                operands.Get(offset, 1);
            }
        });
        if (!ReadPrivateDict(table, size, offset, font))
            return false;
    }
    font.fontDictOfGlyph = ReadFontDictSelection(table.From(font.FDSelect), font.charStrings.GetCount());
    return true;
}

const CFFFDPrivateStruct* CFFFontSet::GetPrivateDict(int glyph) const
{
    const CFFTopDictStruct& font = GetFont();
    const std::size_t dict = _isCIDKeyed ? font.fontDictOfGlyph[glyph] : 0;
    return dict < font.privateDicts.size() ? &font.privateDicts[dict] : nullptr;
}

int CFFFontSet::GetStandardStemWidth() const
{
    return GetFont().privateDicts.empty() ? -1 : GetFont().privateDicts.front().StdVW;
}

} // namespace QRTInternal
