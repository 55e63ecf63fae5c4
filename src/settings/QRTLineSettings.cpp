#include "settings/QRTLineSettings.h"
#include "settings/FirstUse.h"
#include "settings/LineTypeTable.h"
#include "support/QRTVizDisplayContext.h"
#include "viewers/QRTVizViewer.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

QRTVizDisplayContext* GetCurrentContext()
{
    QRTVizViewer* const viewer = QRTVizViewer::GetCurrentViewer();
    return viewer ? viewer->GetDisplayContext() : nullptr;
}

HRESULT SetLock(QRTSettingRepository& repository, const char* key, int lock)
{
    return lock ? repository.Lock(key) : repository.Unlock(key);
}

char GetLock(const QRTSettingRepository& repository, const char* key)
{
    char lock = 'V';
    repository.GetLock(key, lock);
    return lock;
}

template <class Table>
int GetSize(const Table& table)
{
    return static_cast<int>(table.size());
}

} // namespace

// ---- Line types

namespace {

QRTSettingRepository* lineTypeRepository = nullptr;

LineTypeTable& GetLineTypes()
{
    static LineTypeTable types;
    return types;
}

QRTSettingRepository& GetLineTypeRepository()
{
    return QRTReadOnFirstUse<QRTInitializeLinetypeRepository>(lineTypeRepository);
}

bool IsFree(int type)
{
    return LineTypeTable::Has(type) && type >= LineTypeTable::firstFree;
}

/// Into the table only what the repository took.
template <class Table>
void Write(const char* key, Table& table, int place, typename Table::value_type value)
{
    Table changed = table;
    changed[place] = value;
    if (GetLineTypeRepository().WriteSetting(key, changed.data(), GetSize(changed)) == GetSize(changed))
        table = changed;
}

} // namespace

void QRTInitializeLinetypeRepository(int mode)
{
    lineTypeRepository = QRTSettingRepository::GetRepository("LinetypeRepository");
    if (mode == 2)
        lineTypeRepository->ResetToAdminValues();

    LineTypeTable& types = GetLineTypes() = LineTypeTable();
    const auto read = [](const char* key, auto& table) {
        lineTypeRepository->ReadSetting(key, table.data(), GetSize(table));
    };
    read("Pattern", types.patterns);
    read("Ratio", types.ratios);
    read("Type", types.kinds);
    read("NbSeg", types.segmentCounts);
    read("DefSeg", types.segments);
    for (unsigned& count : types.segmentCounts)
        count = std::min<unsigned>(count, LineTypeTable::mostSegments);
}

void QRTCommitLinetypeRepository()
{
    if (lineTypeRepository)
        lineTypeRepository->Commit();
}

void QRTSaveLinetypeRepository()
{
    if (lineTypeRepository)
        lineTypeRepository->SaveRepository();
}

void QRTRollbackLinetypeRepository()
{
    if (lineTypeRepository)
        lineTypeRepository->Rollback();
    QRTInitializeLinetypeRepository(0);
}

QRTSettingRepository* QRTGetLinetypeRepository()
{
    return &GetLineTypeRepository();
}

void QRTGetLinetype(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type,
                    QRTVizDisplayContext* context)
{
    if (context) {
        context->GetLinetype(index, pattern, ratio, type);
        return;
    }
    GetLineTypeRepository();
    GetLineTypes().Get(index, pattern, ratio, type);
}

const float* QRTGetLinetypeSegments(int index, unsigned* count)
{
    if (QRTVizDisplayContext* const context = GetCurrentContext()) {
        float* copy = nullptr;
        context->GetLinetypeSegments(index, count, &copy);
        const std::unique_ptr<float, decltype(&std::free)> owner(copy, std::free);
        if (!copy)
            return nullptr;
        thread_local std::array<float, LineTypeTable::count * LineTypeTable::mostSegments> kept;
        float* const place = kept.data() + (index - 1) * LineTypeTable::mostSegments;
        std::copy_n(copy, *count, place);
        return place;
    }
    GetLineTypeRepository();
    const std::span<const float> segments = GetLineTypes().GetSegments(index);
    *count = static_cast<unsigned>(segments.size());
    return segments.empty() ? nullptr : segments.data();
}

void QRTSetLinetype(int index, unsigned short pattern, unsigned short ratio, unsigned short type)
{
    if (!IsFree(index))
        return;
    GetLineTypeRepository();
    LineTypeTable& types = GetLineTypes();
    Write("Pattern", types.patterns, index - 1, pattern);
    Write("Ratio", types.ratios, index - 1, ratio);
    Write("Type", types.kinds, index - 1, type);
}

void QRTSetLinetypeSegments(int index, unsigned count, const float* segments)
{
    if (!IsFree(index))
        return;
    QRTSettingRepository& repository = GetLineTypeRepository();
    LineTypeTable& types = GetLineTypes();
    LineTypeTable changed = types;
    const unsigned kept = std::min<unsigned>(count, LineTypeTable::mostSegments);
    std::copy_n(segments, kept, changed.segments.begin() + (index - 1) * LineTypeTable::mostSegments);
    if (repository.WriteSetting("DefSeg", changed.segments.data(), GetSize(changed.segments)) < 0)
        return;
    types.segments = changed.segments;
    Write("NbSeg", types.segmentCounts, index - 1, kept);
}

char QRTGetLockLinetype()
{
    return GetLock(GetLineTypeRepository(), "Linetype");
}

HRESULT QRTSetLockLinetype(int lock)
{
    return SetLock(GetLineTypeRepository(), "Linetype", lock);
}

void QRTSetModifyLineFont()
{
    const int isModified = 1;
    GetLineTypeRepository().WriteSetting("Font", &isModified, 1);
}

// ---- Thicknesses

namespace {

constexpr int thicknessCount = 63, storedThicknesses = 55;
constexpr float thinnest = 0.13f;

struct Thicknesses
{
    Thicknesses()
    {
        pixels.fill(1);
        millimetres.fill(thinnest);
        constexpr float standard[] = {thinnest, 0.35f, 0.7f, 1, 1.4f, 2, 2.3f, 2.6f};
        for (const int first : {0, storedThicknesses}) // the standard ones stand at both ends
            for (int i = 0; i < static_cast<int>(std::size(standard)); ++i) {
                pixels[first + i] = i + 1;
                millimetres[first + i] = standard[i];
            }
    }

    std::array<int, thicknessCount> pixels;
    std::array<float, thicknessCount> millimetres;
};

QRTSettingRepository* thicknessRepository = nullptr;

Thicknesses& GetThicknesses()
{
    static Thicknesses thicknesses;
    return thicknesses;
}

QRTSettingRepository& GetThicknessRepository()
{
    return QRTReadOnFirstUse<QRTInitializeThicknessRepository>(thicknessRepository);
}

template <class Table>
void WriteThickness(const char* key, Table& table, int index, typename Table::value_type value)
{
    if (index < 1 || index > storedThicknesses)
        return;
    Table changed = table;
    changed[index - 1] = value;
    if (GetThicknessRepository().WriteSetting(key, changed.data(), storedThicknesses) == storedThicknesses)
        table = changed;
}

} // namespace

void QRTInitializeThicknessRepository(int mode)
{
    thicknessRepository = QRTSettingRepository::GetRepository("ThicknessRepository");
    if (mode == 2)
        thicknessRepository->ResetToAdminValues();
    Thicknesses& thicknesses = GetThicknesses() = Thicknesses();
    thicknessRepository->ReadSetting("Pixel", thicknesses.pixels.data(), storedThicknesses);
    thicknessRepository->ReadSetting("MM", thicknesses.millimetres.data(), storedThicknesses);
}

void QRTCommitThicknessRepository()
{
    if (thicknessRepository)
        thicknessRepository->Commit();
}

void QRTSaveThicknessRepository()
{
    if (thicknessRepository)
        thicknessRepository->SaveRepository();
}

void QRTRollbackThicknessRepository()
{
    if (thicknessRepository)
        thicknessRepository->Rollback();
    QRTInitializeThicknessRepository(0);
}

QRTSettingRepository* QRTGetThicknessRepository()
{
    return &GetThicknessRepository();
}

float QRTGetMMThickness(int index, int useContext)
{
    if (QRTVizDisplayContext* const context = useContext ? GetCurrentContext() : nullptr)
        return context->GetThicknessInMM(index);
    GetThicknessRepository();
    return index >= 1 && index <= thicknessCount ? GetThicknesses().millimetres[index - 1] : thinnest;
}

int QRTGetPixelThickness(int index, int useContext)
{
    if (QRTVizDisplayContext* const context = useContext ? GetCurrentContext() : nullptr)
        return context->GetThicknessInPixel(index);
    GetThicknessRepository();
    return index >= 1 && index <= thicknessCount ? GetThicknesses().pixels[index - 1] : 1;
}

void QRTSetMMThickness(int index, float millimetres)
{
    GetThicknessRepository();
    WriteThickness("MM", GetThicknesses().millimetres, index, millimetres);
}

void QRTSetPixelThickness(int index, int pixels)
{
    GetThicknessRepository();
    WriteThickness("Pixel", GetThicknesses().pixels, index, pixels);
}

char QRTGetLockThickness()
{
    return GetLock(GetThicknessRepository(), "Pixel");
}

HRESULT QRTSetLockThickness(int lock)
{
    return SetLock(GetThicknessRepository(), "Pixel", lock);
}
