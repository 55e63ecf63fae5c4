/*
 * Gives dialogs their two colour tables out of two repositories. No copy is held here: each getter
 * reads the repository into the caller's array, and each setter writes the whole table from it.
 * When a repository is read, Complete puts in the built-in table if the stored one won't do. Both
 * tables take the same path and differ in key, size and defaults.
 */
#include "settings/QRTColorTables.h"
#include "settings/SmallRepository.h"

using namespace QRTInternal;

namespace {

// clang-format off
constexpr int BasicColors[QRTBasicColorsSize] = {
    0, 0, 0,       255, 255, 255, 255, 190, 71,  250, 190, 71,  242, 162, 87,  234, 132, 102, 196, 179, 209, 153, 147, 191,
    131, 170, 214, 129, 192, 232, 148, 201, 191, 174, 209, 155, 191, 205, 144, 126, 162, 151, 193, 196, 192, 211, 178, 125,
    255, 128, 128, 255, 255, 128, 128, 255, 128, 0, 255, 128,   128, 255, 255, 0, 128, 255,   255, 128, 192, 255, 128, 255,
    255, 0, 0,     255, 255, 0,   128, 255, 0,   0, 255, 64,    0, 255, 255,   0, 128, 192,   128, 128, 192, 255, 0, 255,
    128, 64, 64,   255, 128, 64,  0, 255, 0,     0, 128, 128,   51, 51, 102,   128, 128, 255, 128, 0, 64,    255, 0, 128,
    128, 0, 0,     255, 128, 0,   0, 128, 0,     0, 128, 64,    0, 0, 255,     0, 0, 160,     128, 0, 128,   128, 0, 255,
};
constexpr int CustomColors[QRTCustomColorsSize] = {
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
    255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0,
};
// clang-format on

constexpr const char *BasicKey = "BasicColorsTable", *CustomKey = "CustomColorsTable";

// Size is deduced from the built-in table, so the length that is tested and the length that is
// written can't differ.
template <int Size>
void Complete(QRTSettingRepository& repository, const char* key, const int (&builtIn)[Size])
{
    // IsPresent answers with a count here. A basic table of 143 numbers is replaced as a whole,
    // not filled up to 144.
    if (repository.IsPresent(key, "int") < Size) {
        repository.WriteSetting(key, builtIn, Size);
        // Committed at once, as no caller knows of this write; after a setter the commit is up to
        // the caller.
        repository.Commit();
    }
}

// Initialized at compile time, so code that runs before main may use it, whatever the order of
// static objects.
constinit SmallRepository basic("BColors",
                                [](QRTSettingRepository& stored) { Complete(stored, BasicKey, BasicColors); });
constinit SmallRepository custom("CColors",
                                 [](QRTSettingRepository& stored) { Complete(stored, CustomKey, CustomColors); });

} // namespace

void QRTGetBasicColors(int* table)
{
    // The caller's array must have room for all 144 numbers, as no length is passed in.
    basic.Get().ReadSetting(BasicKey, table, QRTBasicColorsSize);
}

void QRTSetBasicColors(int* table)
{
    basic.Get().WriteSetting(BasicKey, table, QRTBasicColorsSize);
}

void QRTInitializeBasicColorsRepository()
{
    basic.Initialize(0);
}

QRTDefineRepositoryFunctions(BasicColors, basic)

void QRTGetCustomColors(int* table)
{
    custom.Get().ReadSetting(CustomKey, table, QRTCustomColorsSize);
}

void QRTSetCustomColors(int* table)
{
    // Reads 64 numbers from the caller, the fourth of each colour among them.
    custom.Get().WriteSetting(CustomKey, table, QRTCustomColorsSize);
}

void QRTInitializeCustomColorsRepository()
{
    custom.Initialize(0);
}

QRTDefineRepositoryFunctions(CustomColors, custom)
