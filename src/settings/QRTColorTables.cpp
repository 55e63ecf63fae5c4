#include "settings/QRTColorTables.h"
#include "settings/FirstUse.h"

#include <span>

namespace {

// clang-format off
constexpr int basicColors[QRTBasicColorsSize] = {
    0, 0, 0,       255, 255, 255, 255, 190, 71,  250, 190, 71,  242, 162, 87,  234, 132, 102, 196, 179, 209, 153, 147, 191,
    131, 170, 214, 129, 192, 232, 148, 201, 191, 174, 209, 155, 191, 205, 144, 126, 162, 151, 193, 196, 192, 211, 178, 125,
    255, 128, 128, 255, 255, 128, 128, 255, 128, 0, 255, 128,   128, 255, 255, 0, 128, 255,   255, 128, 192, 255, 128, 255,
    255, 0, 0,     255, 255, 0,   128, 255, 0,   0, 255, 64,    0, 255, 255,   0, 128, 192,   128, 128, 192, 255, 0, 255,
    128, 64, 64,   255, 128, 64,  0, 255, 0,     0, 128, 128,   51, 51, 102,   128, 128, 255, 128, 0, 64,    255, 0, 128,
    128, 0, 0,     255, 128, 0,   0, 128, 0,     0, 128, 64,    0, 0, 255,     0, 0, 160,     128, 0, 128,   128, 0, 255,
};
constexpr int customColors[QRTCustomColorsSize] = {
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
};
// clang-format on

struct ColorTable
{
    const char *name, *key;
    std::span<const int> builtIn;
    QRTSettingRepository* repository = nullptr;

    int GetSize() const { return static_cast<int>(builtIn.size()); }

    void Initialize()
    {
        repository = QRTSettingRepository::GetRepository(name);
        if (repository->IsPresent(key, "int") < GetSize()) {
            repository->WriteSetting(key, builtIn.data(), GetSize());
            repository->Commit();
        }
    }
    void Commit() const
    {
        if (repository)
            repository->Commit();
    }
    void Save() const
    {
        if (repository)
            repository->SaveRepository();
    }
    void Rollback() const
    {
        if (repository)
            repository->Rollback();
    }
};

ColorTable basic = {"BColors", "BasicColorsTable", basicColors},
           custom = {"CColors", "CustomColorsTable", customColors};

template <ColorTable& Table>
void Initialize(int)
{
    Table.Initialize();
}

template <ColorTable& Table>
QRTSettingRepository& GetRepository()
{
    return QRTReadOnFirstUse<Initialize<Table>>(Table.repository);
}

} // namespace

void QRTGetBasicColors(int* table)
{
    GetRepository<basic>().ReadSetting(basic.key, table, QRTBasicColorsSize);
}

void QRTSetBasicColors(int* table)
{
    GetRepository<basic>().WriteSetting(basic.key, table, QRTBasicColorsSize);
}

void QRTInitializeBasicColorsRepository()
{
    basic.Initialize();
}

void QRTCommitBasicColorsRepository()
{
    basic.Commit();
}

void QRTSaveBasicColorsRepository()
{
    basic.Save();
}

void QRTRollbackBasicColorsRepository()
{
    basic.Rollback();
}

void QRTGetCustomColors(int* table)
{
    GetRepository<custom>().ReadSetting(custom.key, table, QRTCustomColorsSize);
}

void QRTSetCustomColors(int* table)
{
    GetRepository<custom>().WriteSetting(custom.key, table, QRTCustomColorsSize);
}

void QRTInitializeCustomColorsRepository()
{
    custom.Initialize();
}

void QRTCommitCustomColorsRepository()
{
    custom.Commit();
}

void QRTSaveCustomColorsRepository()
{
    custom.Save();
}

void QRTRollbackCustomColorsRepository()
{
    custom.Rollback();
}
