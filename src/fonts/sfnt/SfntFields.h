#pragma once

/// Where the fields of TrueType and OpenType tables and of their records lie, in bytes from the beginning of each.
namespace QRTInternal::SfntFields {

namespace Collection { // "ttcf"
inline constexpr int FaceCount = 8, Faces = 12;
}
namespace Directory {
inline constexpr int TableCount = 4, Records = 12;
}
namespace DirectoryRecord {
inline constexpr int Offset = 8, Length = 12, Size = 16;
}

namespace Head {
inline constexpr int UnitsPerEm = 18, MacStyle = 44, PlaceFormat = 50;
enum MacStyleBit { IsItalic = 2 };
} // namespace Head
namespace LineHeader { // "hhea" and "vhea"
inline constexpr int Ascender = 4, Descender = 6, LineGap = 8, AdvanceMax = 10, MinFirstBearing = 12,
                     MinSecondBearing = 14, MaxExtent = 16, MetricCount = 34;
}
namespace Metric { // of a glyph in "hmtx" and "vmtx"
inline constexpr int Advance = 0, Bearing = 2, Size = 4, BearingSize = 2;
}
namespace Maxp {
inline constexpr int GlyphCount = 4;
}
namespace OS2 {
inline constexpr int AverageWidth = 2, WeightClass = 4, WidthClass = 6, Panose = 32, UnicodeRanges = 42, Selection = 62,
                     FirstCharacter = 64, LastCharacter = 66, WinAscent = 74, WinDescent = 76, Size = 78;
enum SelectionBit { IsItalic = 1, IsUnderlined = 2, IsStruckOut = 16, IsOblique = 512 };
} // namespace OS2
namespace Post {
inline constexpr int ItalicAngle = 4, UnderlinePosition = 8, UnderlineThickness = 10, IsFixedPitch = 12, Size = 16;
}
namespace PCLT {
inline constexpr int Pitch = 8, Size = 10;
}

enum PlatformIdentifier { Windows = 3 };
namespace Name {
inline constexpr int Count = 2, Texts = 4, Records = 6;
}
namespace NameRecord {
inline constexpr int Platform = 0, Language = 4, Identifier = 6, Length = 8, Offset = 10, Size = 12;
enum LanguageIdentifier { AmericanEnglish = 0x409 };
} // namespace NameRecord

namespace Cmap {
inline constexpr int Count = 2, Records = 4;
}
namespace CmapRecord {
inline constexpr int Platform = 0, Encoding = 2, Offset = 4, Size = 8;
enum EncodingIdentifier { Symbol = 0, Unicode = 1 };
} // namespace CmapRecord
namespace SegmentMap { // four lists: last characters, a gap of two bytes, first characters, deltas, offsets
inline constexpr int Format = 0, DoubleCount = 6, Lists = 14, Gap = 2;
enum FormatIdentifier { Segments = 4 };
} // namespace SegmentMap

namespace Glyph { // in "glyf"
inline constexpr int ContourCount = 0, XMin = 2, YMin = 4, XMax = 6, YMax = 8, Size = 10;
}

namespace Kern {
inline constexpr int Subtables = 4;
}
namespace KernSubtable {
inline constexpr int Count = 6, Pairs = 14;
}
namespace KernPair {
inline constexpr int Left = 0, Right = 2, Value = 4, Size = 6;
}

} // namespace QRTInternal::SfntFields
