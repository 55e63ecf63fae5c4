/*
 * Serves the visualization settings from an array in memory, with one entry per table row, and
 * writes changes through to the repository. Loading fills the array with defaults and then lays
 * over them the stored values that pass MayBeStored. A setter comes in through the tie or
 * directly, is checked by a Write overload and ends in Store, which changes the repository first
 * and the array second. Getters read only the array, so whatever changes the repository in another
 * way must be followed by ReloadValues.
 */
#include "settings/QRTVizVisualizationSettingCtrl.h"
#include "command/QRTRecord.h"
#include "looks/QRTConvertColor.h"
#include "settings/QRTIVizVisualizationSettingAtt.h"
#include "settings/SettingComponents.h"
#include "system/QRTEnvironment.h"

#include <algorithm>

using namespace QRTInternal;

namespace {

using Setting = VisualizationSetting;

constexpr unsigned MostOfColor = 255;

// Both ends belong to the range. A NaN fails both comparisons and is refused.
bool IsWithin(const SettingRange& range, double value)
{
    // Compared as they are given: the real number 0.01 is a little below the exact one.
    return value >= static_cast<float>(range.least) && value <= static_cast<float>(range.most);
}

/// Some sessions work more finely than others.
bool Is3DAccuracy(Setting setting)
{
    return setting == Setting::Viz3DFixedAccuracy || setting == Setting::Viz3DProportionnalAccuracy;
}
// The lower limit for 3D accuracies in sessions that work more finely, and for stored values in
// every session.
constexpr double FinestAccuracy = 0.001;

// Passes calls of the interface on to the controller and keeps no values of its own.
class VisualizationSettingTie final : public QRTTie<QRTIVizVisualizationSettingAtt, QRTVizVisualizationSettingCtrl>
{
public:
    using QRTTie::QRTTie;

// The Kind of a table row is pasted into the names of two macros, which describe the parameters
// for reading and writing. A new Kind needs such a pair, and Read and Write overloads in the
// controller to match.
#define QRTValue(Kind, Parameter, ...) QRTForwardSetting(Parameter, QRT##Kind##Out, QRT##Kind##In, value)
#define QRTColor(Parameter, ...) QRTForwardSetting(Parameter, QRTColorOut, QRTColorIn, red, green, blue)
    QRT_VISUALIZATION_SETTINGS(QRTValue, QRTColor)
#undef QRTValue
#undef QRTColor
    HRESULT GetBackFaceCullingMode(unsigned char& on) override
    {
        return _object->GetBackFaceCullingMode(on);
    }
    HRESULT SetBackFaceCullingMode(unsigned char on) override
    {
        return _object->SetBackFaceCullingMode(on);
    }
};

/// Setting an accuracy also says which of the two is in force: 1 for the fixed one, 0 for the proportional one.
struct AccuracyMode
{
    Setting accuracy, mode;
    unsigned isFixed;
};
// Storing Viz3DFixedAccuracy, for example, also stores 1 in Viz3DAccuracyMode. Settings that
// aren't listed here change no mode.
constexpr AccuracyMode AccuracyModes[] = {
    {Setting::Viz3DFixedAccuracy, Setting::Viz3DAccuracyMode, 1},
    {Setting::Viz3DProportionnalAccuracy, Setting::Viz3DAccuracyMode, 0},
    {Setting::Viz2DFixedAccuracy, Setting::Viz2DAccuracyMode, 1},
    {Setting::Viz2DProportionnalAccuracy, Setting::Viz2DAccuracyMode, 0},
};

} // namespace

QRTBaseUnknown* CreateTIEQRTIVizVisualizationSettingAttQRTVizVisualizationSettingCtrl(QRTBaseUnknown* object)
{
    return QRTLinkTie<VisualizationSettingTie, QRTVizVisualizationSettingCtrl>(object);
}

QRTBaseUnknown* CreateTIEQRTICreateInstanceQRTVizVisualizationSettingCtrlExt(QRTBaseUnknown*)
{
    return new SettingControllerCreator<QRTVizVisualizationSettingCtrl>;
}

// Must be set before the first call of GetController, because the constructor hands it to the base
// class.
QRTSysParamMap* QRTVizVisualizationSettingCtrl::parameterMaps = nullptr;

QRTVizVisualizationSettingCtrl::QRTVizVisualizationSettingCtrl() : QRTSysSettingController("VisualizationRepository")
{
    SetParamMaps(parameterMaps);
    // This can write missing sizes of culling to the repository, so the commit comes after it.
    ReloadValues();
    Commit(0);
}

HRESULT QRTVizVisualizationSettingCtrl::GetController(const IID& id, void** out)
{
    if (!out)
        return E_FAIL;
    // The static reference makes the controller once, even when several threads ask at the same
    // time. It is never deleted, so code that runs while the process ends can still use it.
    static QRTVizVisualizationSettingCtrl& controller = *new QRTVizVisualizationSettingCtrl;
    return controller.QueryInterface(id, out);
}

HRESULT QRTVizVisualizationSettingCtrl::Rollback()
{
    // The repository must go back first. Reloading before that would fill the array with the very
    // values that are being dropped.
    QRTSysSettingController::Rollback();
    return ReloadValues();
}

HRESULT QRTVizVisualizationSettingCtrl::ResetToAdminValues(const char* const* parameters, int count)
{
    QRTSysSettingController::ResetToAdminValues(parameters, count);
    return ReloadValues();
}

HRESULT QRTVizVisualizationSettingCtrl::ReloadValues()
{
    // Defaults come first because LoadAllValues leaves an entry alone where nothing usable is
    // stored. In the other order they would wipe out the stored values.
    SetDefaultValues();
    LoadAllValues();
    return S_OK;
}

SettingWords QRTVizVisualizationSettingCtrl::GetDefaultBackground()
{
    // The look applies only while nothing is recorded; otherwise the colour is that of the table.
    return QRTGetEnv("QRT_DEV_LOOK") && !QRTRecord::IsRecorded() ? SettingWords{3, 3, 64}
                                                                 : GetRow(Setting::BackgroundRGB).builtIn;
}

// Changes the array only, not the repository. Stored values still replace whatever is chosen here,
// including the colours that depend on the environment.
void QRTVizVisualizationSettingCtrl::SetDefaultValues()
{
    std::transform(VisualizationSettingRows.begin(), VisualizationSettingRows.end(), _values.begin(),
                   [](const VisualizationSettingRow& row) { return row.builtIn; });

    const SettingWords background = At(Setting::BackgroundRGB) = GetDefaultBackground();
    // Derived from the default background, not from a stored one, since nothing has been loaded at
    // this point.
    if (QRTGetEnv("QRT_DEV_NOSHOW")) {
        int hue, saturation, lightness, red, green, blue;
        QRTConvertIntRGBToIntHSL(static_cast<int>(background[0]), static_cast<int>(background[1]),
                                 static_cast<int>(background[2]), &hue, &saturation, &lightness);
        QRTConvertIntHSLToIntRGB(hue, 0, lightness, &red, &green, &blue); // the grey of equal lightness
        At(Setting::NoShowBackgroundRGB) = {static_cast<unsigned>(red), static_cast<unsigned>(green),
                                            static_cast<unsigned>(blue)};
    }
    if (QRTRecord::IsRecorded() || QRTGetEnv("QRT_TEST_HARNESS"))
        At(Setting::SelectedElementRGB) = At(Setting::PreselectedElementRGB) = ClassicOrange;
}

void QRTVizVisualizationSettingCtrl::LoadAllValues()
{
    for (std::size_t i = 0; i < _values.size(); ++i) {
        const VisualizationSettingRow& row = VisualizationSettingRows[i];
        // Starting from the default keeps all words defined even if the read fills only some of
        // them.
        SettingWords stored = _values[i];
        float real = 0;
        const int count = row.kind == SettingKind::Real ? ReadAttr(row.key, &real, 1)
                                                        : ReadAttr(row.key, stored.data(), row.GetWordCount());
        // A real number is kept as its bit pattern in the first word. Read and Store turn it back
        // with bit_cast, so no digits are lost.
        if (row.kind == SettingKind::Real)
            stored = {std::bit_cast<std::uint32_t>(real)};
        // A colour of which only two of three words could be read is dropped as a whole, and the
        // default stays.
        if (count == row.GetWordCount() && MayBeStored(static_cast<Setting>(i), stored))
            _values[i] = stored;
    }
    // Other readers of the repository expect the sizes of culling there.
    for (const Setting cull : {Setting::StaticCull, Setting::DynamicCull}) {
        // Only the count matters here. A size that is stored but was refused above stays in the
        // repository as it is.
        unsigned stored;
        if (ReadAttr(GetKeyOf(cull), &stored, 1) < 1)
            WriteAttr(GetKeyOf(cull), At(cull).data(), 1);
    }
}

HRESULT QRTVizVisualizationSettingCtrl::Read(Setting setting, unsigned char& on) const
{
    on = At(setting)[0] != 0;
    return S_OK;
}

HRESULT QRTVizVisualizationSettingCtrl::Read(Setting setting, unsigned& number) const
{
    // A stored choice that isn't allowed leaves `number` untouched and still answers S_OK, so
    // callers must fill it with their fallback beforehand.
    const unsigned value = At(setting)[0];
    if (GetRow(setting).kind != SettingKind::Choice || Accepts(setting, value))
        number = value;
    return S_OK;
}

HRESULT QRTVizVisualizationSettingCtrl::Read(Setting setting, float& number) const
{
    number = std::bit_cast<float>(At(setting)[0]);
    return S_OK;
}

HRESULT QRTVizVisualizationSettingCtrl::Read(Setting setting, unsigned& red, unsigned& green, unsigned& blue) const
{
    red = At(setting)[0];
    green = At(setting)[1];
    blue = At(setting)[2];
    return S_OK;
}

bool QRTVizVisualizationSettingCtrl::Accepts(Setting setting, double value) const
{
    SettingRange range = GetRow(setting).range;
    // Bit n of the mask stands for choice n. With the mask 60, binary 111100, the value 3 gives 60
    // >> 3 = 7, whose last bit is 1, so it is taken; 1 gives 30 and is refused. Values from 32 on
    // are sorted out first, because shifting a 32-bit number that far is undefined.
    if (range.choices)
        return value < 32 && (range.choices >> static_cast<unsigned>(value) & 1);
    // The limit is the picking window's size at this moment. Making that window smaller later
    // doesn't change the accurate size already stored.
    if (setting == Setting::AccuratePickingWindowSize)
        range.most = At(Setting::PickingWindowSize)[0];
    if (Is3DAccuracy(setting) && QRTGetEnv("QRT_ALLOWED_ACCURACY_MICRON_ONLYFOR_PXR_WQD"))
        range.least = FinestAccuracy;
    return IsWithin(range, value);
}

/// What no setter would ever have taken was written by hand or by another version. Choices are told apart when they are
/// read.
bool QRTVizVisualizationSettingCtrl::MayBeStored(Setting setting, const SettingWords& words) const
{
    SettingRange range = GetRow(setting).range;
    // Doesn't ask the environment, unlike Accepts: an accuracy set in a finer session must survive
    // loading in an ordinary one.
    if (Is3DAccuracy(setting))
        range.least = FinestAccuracy;
    switch (GetRow(setting).kind) {
    case SettingKind::Number:
        return IsWithin(range, words[0]);
    case SettingKind::Real:
        return IsWithin(range, std::bit_cast<float>(words[0]));
    case SettingKind::Color:
        return std::ranges::max(words) <= MostOfColor;
    default:
        return true;
    }
}

// The way to the repository for all setters here. If the write fails, the array keeps its old
// value, so both still agree. It doesn't commit.
HRESULT QRTVizVisualizationSettingCtrl::Store(Setting setting, const SettingWords& words)
{
    const VisualizationSettingRow& row = GetRow(setting);
    const float real = std::bit_cast<float>(words[0]);
    const int written = row.kind == SettingKind::Real ? WriteAttr(row.key, &real, 1)
                                                      : WriteAttr(row.key, words.data(), row.GetWordCount());
    if (written != row.GetWordCount())
        return E_FAIL;
    At(setting) = words;
    return S_OK;
}

HRESULT QRTVizVisualizationSettingCtrl::Write(Setting setting, unsigned char on)
{
    // Any value but 0 is stored as 1.
    return Store(setting, {on != 0});
}

HRESULT QRTVizVisualizationSettingCtrl::Write(Setting setting, unsigned number)
{
    if (Accepts(setting, number))
        return Store(setting, {number});
    // A choice that isn't allowed is stored as 0, whereas a number out of its range is refused and
    // changes nothing.
    return GetRow(setting).kind == SettingKind::Choice ? Store(setting, {0}) : E_FAIL;
}

HRESULT QRTVizVisualizationSettingCtrl::Write(Setting setting, float number)
{
    if (!Accepts(setting, number) || FAILED(Store(setting, {std::bit_cast<std::uint32_t>(number)})))
        return E_FAIL;
    // Reached only once the accuracy is stored, so a refused accuracy doesn't switch the mode.
    for (const AccuracyMode& row : AccuracyModes)
        if (row.accuracy == setting)
            Store(row.mode, {row.isFixed});
    return S_OK;
}

HRESULT QRTVizVisualizationSettingCtrl::Write(Setting setting, unsigned red, unsigned green, unsigned blue)
{
    // One part above 255 refuses the whole colour, so it is never stored in part.
    return std::max({red, green, blue}) > MostOfColor ? E_FAIL : Store(setting, {red, green, blue});
}

// Of the four modes 1 and 2 count as on, 0 and 3 as off. A change stays within its pair: 0 and 1, or 2 and 3.

HRESULT QRTVizVisualizationSettingCtrl::GetBackFaceCullingMode(unsigned char& on) const
{
    const unsigned mode = At(Setting::BackFaceCullingMode)[0];
    // For a mode that isn't allowed, `on` keeps the caller's value.
    if (Accepts(Setting::BackFaceCullingMode, mode))
        on = mode == 1 || mode == 2;
    return S_OK;
}

HRESULT QRTVizVisualizationSettingCtrl::SetBackFaceCullingMode(unsigned char on)
{
    const unsigned mode = At(Setting::BackFaceCullingMode)[0];
    // The second pair is reversed because 2 is its mode for on: from mode 3, switching on picks
    // pair[1][1] = 2, and from 2, switching off picks pair[1][0] = 3. The test for less than 4
    // keeps the index inside the array; any higher mode becomes 0.
    const unsigned pair[2][2] = {{0, 1}, {3, 2}};
    return Store(Setting::BackFaceCullingMode, {mode < 4 ? pair[mode / 2][on != 0] : 0});
}
