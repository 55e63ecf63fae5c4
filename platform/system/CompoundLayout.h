#pragma once

#include "system/QRTResult.h"
#include "system/StoredNumber.h"

#include <cstddef>
#include <cstdint>

/// What stands in compound files, as their openly documented format says.
namespace QRTInternal::CompoundLayout {

inline constexpr std::uint64_t Page = 4096;
inline constexpr std::uint64_t LockedPage = 0x7FFFF000; // belongs to nobody in large files; small ones end before it
inline constexpr std::uint32_t SmallSector = 512, LargeSector = 4096, ShortSector = 64;
inline constexpr std::size_t TableStartsInHeader = 109;

enum Sector : std::uint32_t {
    Free = 0xFFFFFFFF,
    LastOfChain = 0xFFFFFFFE,
    OfTable = 0xFFFFFFFD,
    OfTableStarts = 0xFFFFFFFC,
    Largest = 0xFFFFFFFA
};
enum EntryKind : std::uint8_t { NoEntry = 0, FolderEntry = 1, StreamEntry = 2, RootEntry = 5 };
inline constexpr std::uint32_t Nobody = 0xFFFFFFFF; // among entries

struct Header
{
    std::uint8_t signature[8] = {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1};
    std::uint8_t classId[16] = {};
    Little16 minorVersion = 0x3E, version = 3, byteOrder = 0xFFFE;
    Little16 sectorShift = 9, shortShift = 6;
    std::uint8_t reserved[6] = {};
    Little32 folderSectors, tableSectors, firstOfFolders, transaction, smallestInFile = 4096;
    Little32 firstOfShortTable = LastOfChain, shortTableSectors;
    Little32 firstOfTableStarts = LastOfChain, tableStartSectors;
    Little32 tableStarts[TableStartsInHeader];
};
static_assert(sizeof(Header) == 512);

struct Entry
{
    static constexpr std::size_t MostUnits = 32; // with the zero behind them

    Little16 name[MostUnits] = {};
    Little16 nameBytes;
    std::uint8_t kind = NoEntry, isBlack = 1;
    Little32 left = Nobody, right = Nobody, child = Nobody;
    std::uint8_t classId[16] = {};
    Little32 state;
    Little64 created, changed;
    Little32 firstSector;
    Little64 size;
};
static_assert(sizeof(Entry) == 128);

constexpr std::uint64_t RoundUp(std::uint64_t value, std::uint64_t step)
{
    return (value + step - 1) / step * step;
}

/// `done` by reference: the call that sets it may stand beside it.
inline bool IsWhole(HRESULT result, const std::uint64_t& done, std::uint64_t size)
{
    return SUCCEEDED(result) && done == size;
}

} // namespace QRTInternal::CompoundLayout
