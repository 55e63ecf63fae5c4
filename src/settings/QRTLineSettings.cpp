/*
 * Answers and changes line types and thicknesses through two tables in memory, each with a
 * repository behind it and a function that fills the table from there. Where a display context
 * applies, the getters let it answer and leave the tables alone; otherwise they call Get() of the
 * repository before they look into the table. Setters check range and lock first, then write a
 * changed copy to the repository, and the table follows when the write went through. Numbers of
 * types and thicknesses start at 1, places in the tables at 0.
 */
#include "settings/QRTLineSettings.h"
#include "settings/LineTypeTable.h"
#include "settings/QRTVizDisplayContext.h"
#include "settings/SmallRepository.h"
#include "settings/ThicknessTable.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

using namespace QRTInternal;

namespace {

template <class Table>
int GetSize(const Table& table)
{
    return static_cast<int>(table.size());
}

} // namespace

// ---- Line types

namespace {

// Built on the first call, so the table doesn't depend on the order in which the statics of other
// sources are made.
LineTypeTable& GetLineTypes()
{
    static LineTypeTable types;
    return types;
}

void ReadLineTypes(QRTSettingRepository& repository)
{
    // Starts again from a default table, so nothing of an earlier reading survives where the
    // repository delivers no value.
    LineTypeTable& types = GetLineTypes() = LineTypeTable();
    const auto read = [&repository](const char* key, auto& table) {
        repository.ReadSetting(key, table.data(), GetSize(table));
    };
    read("Pattern", types.patterns);
    read("Ratio", types.ratios);
    read("Type", types.kinds);
    read("NbSeg", types.segmentCounts);
    read("DefSeg", types.segments);
    // The counts come from storage. One above MostSegments would reach into the segments of the
    // next type, as each type has just that many places.
    for (unsigned& count : types.segmentCounts)
        count = std::min<unsigned>(count, LineTypeTable::MostSegments);
}

constinit SmallRepository lineTypes("LinetypeRepository", ReadLineTypes);

// Guards the setters: a number that passes can be used as place index - 1, belongs to the types
// open to change, and the table isn't locked.
bool IsFree(int type)
{
    return LineTypeTable::Has(type) && type >= LineTypeTable::FirstFree && QRTGetLockLinetype() != 'L';
}

/// Into the table only what the repository took.
template <class Table>
void Write(const char* key, Table& table, int place, typename Table::value_type value)
{
    // A key holds the values of all types as one array, so changing one type writes the whole
    // array. The copy keeps the table untouched until the repository reports the full count.
    Table changed = table;
    changed[place] = value;
    if (lineTypes.Get().WriteSetting(key, changed.data(), GetSize(changed)) == GetSize(changed))
        table = changed;
}

} // namespace

void QRTInitializeLinetypeRepository(int mode)
{
    lineTypes.Initialize(mode);
}

QRTSettingRepository* QRTGetLinetypeRepository()
{
    return &lineTypes.Get();
}

QRTDefineRepositoryFunctions(Linetype, lineTypes)

void QRTGetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    QRTVizDisplayContext* context)
{
    if (context) {
        context->GetLinetype(index, pattern, ratio, type);
        return;
    }
    // Called for its effect, the result isn't needed: the repository has to be there before the
    // table is asked.
    lineTypes.Get();
    GetLineTypes().Get(index, pattern, ratio, type);
}

const float* QRTGetLinetypeSegments(int index, unsigned* count)
{
    if (QRTVizDisplayContext* const context = QRTVizDisplayContext::GetCurrent()) {
        float* copy = nullptr;
        context->GetLinetypeSegments(index, count, &copy);
        // The copy of the context came from malloc and belongs to the caller, so it is freed on
        // both ways out, also when it is null.
        const std::unique_ptr<float, decltype(&std::free)> owner(copy, std::free);
        if (!copy)
            return nullptr;
        // Has a place for every type, so asking for another type doesn't overwrite the segments
        // handed out before. With 20 segments for each, those of type 3 start at (3 - 1) * 20 =
        // 40.
        thread_local std::array<float, LineTypeTable::Count * LineTypeTable::MostSegments> kept;
        float* const place = kept.data() + (index - 1) * LineTypeTable::MostSegments;
        std::copy_n(copy, *count, place);
        return place;
    }
    lineTypes.Get();
    const std::span<const float> segments = GetLineTypes().GetSegments(index);
    *count = static_cast<unsigned>(segments.size());
    // The pointer of an empty span needn't be null, so the lack of segments is turned into null
    // here.
    return segments.empty() ? nullptr : segments.data();
}

void QRTSetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short type)
{
    if (!IsFree(index))
        return;
    lineTypes.Get();
    LineTypeTable& types = GetLineTypes();
    // Three keys, three writes: each value is taken over or refused by itself, so one may change
    // while another stays.
    Write("Pattern", types.patterns, index - 1, pattern);
    Write("Ratio", types.ratios, index - 1, ratio);
    Write("Type", types.kinds, index - 1, type);
}

void QRTSetLinetypeSegments(int index, unsigned count, const float* segments)
{
    if (!IsFree(index))
        return;
    QRTSettingRepository& repository = lineTypes.Get();
    LineTypeTable& types = GetLineTypes();
    LineTypeTable changed = types;
    // Of 25 segments the first 20 are kept, and 20 is also the count that gets stored.
    const unsigned kept = std::min<unsigned>(count, LineTypeTable::MostSegments);
    std::copy_n(segments, kept, changed.segments.begin() + (index - 1) * LineTypeTable::MostSegments);
    // The segments go before their count. If they are refused, the function ends here and the old
    // count still fits the old segments.
    if (repository.WriteSetting("DefSeg", changed.segments.data(), GetSize(changed.segments)) < 0)
        return;
    types.segments = changed.segments;
    Write("NbSeg", types.segmentCounts, index - 1, kept);
}

// The lock hangs on the key "Linetype", which holds none of the values. IsFree asks it for both
// setters, so one lock covers all the tables of line types.
char QRTGetLockLinetype()
{
    return lineTypes.GetLock("Linetype");
}

HRESULT QRTSetLockLinetype(int lock)
{
    return lineTypes.SetLock("Linetype", lock);
}

void QRTSetModifyLineFont()
{
    const int isModified = 1;
    lineTypes.Get().WriteSetting("Font", &isModified, 1);
}

// ---- Thicknesses

namespace {

ThicknessTable& GetThicknesses()
{
    static ThicknessTable thicknesses;
    return thicknesses;
}

constinit SmallRepository thicknesses("ThicknessRepository", [](QRTSettingRepository& repository) {
    // The order matters: a fresh table, then the standard values, then what is stored on top. The
    // repository holds the first StoredCount places; those behind them keep what they have by
    // then.
    ThicknessTable& read = GetThicknesses() = ThicknessTable();
    read.SetStandard(0); // until the user changes them
    repository.ReadSetting("Pixel", read.pixels.data(), ThicknessTable::StoredCount);
    repository.ReadSetting("MM", read.millimetres.data(), ThicknessTable::StoredCount);
});

// The range is checked before index - 1 is used. Thicknesses above StoredCount are turned away
// because they aren't stored, and the count written is StoredCount rather than the size of the
// table.
template <class Table>
void WriteThickness(const char* key, Table& table, int index, typename Table::value_type value)
{
    if (index < 1 || index > ThicknessTable::StoredCount || QRTGetLockThickness() == 'L')
        return;
    Table changed = table;
    changed[index - 1] = value;
    if (thicknesses.Get().WriteSetting(key, changed.data(), ThicknessTable::StoredCount) == ThicknessTable::StoredCount)
        table = changed;
}

} // namespace

void QRTInitializeThicknessRepository(int mode)
{
    thicknesses.Initialize(mode);
}

QRTSettingRepository* QRTGetThicknessRepository()
{
    return &thicknesses.Get();
}

QRTDefineRepositoryFunctions(Thickness, thicknesses)

float QRTGetMMThickness(int index, int useContext)
{
    // With useContext 0 the current viewer isn't even looked up, and the answer comes from the
    // table.
    if (QRTVizDisplayContext* const context = useContext ? QRTVizDisplayContext::GetCurrent() : nullptr)
        return context->GetThicknessInMM(index);
    thicknesses.Get();
    return GetThicknesses().GetMillimetres(index);
}

int QRTGetPixelThickness(int index, int useContext)
{
    if (QRTVizDisplayContext* const context = useContext ? QRTVizDisplayContext::GetCurrent() : nullptr)
        return context->GetThicknessInPixel(index);
    thicknesses.Get();
    return GetThicknesses().GetPixels(index);
}

void QRTSetMMThickness(int index, float millimetres)
{
    thicknesses.Get();
    WriteThickness("MM", GetThicknesses().millimetres, index, millimetres);
}

void QRTSetPixelThickness(int index, int pixels)
{
    thicknesses.Get();
    WriteThickness("Pixel", GetThicknesses().pixels, index, pixels);
}

// The lock of "Pixel" stands for both tables: WriteThickness asks it before it changes millimetres
// too.
char QRTGetLockThickness()
{
    return thicknesses.GetLock("Pixel");
}

HRESULT QRTSetLockThickness(int lock)
{
    return thicknesses.SetLock("Pixel", lock);
}
