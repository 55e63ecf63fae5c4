/*
 * Does the library's start-up work while its static objects are initialised, and arranges for the
 * undoing at exit. The initialiser of `isLoaded` calls the `enter` functions of `steps` from front
 * to back, then registers `Leave`, which walks the same table backwards. The steps defined here
 * fill global state: the sample count, the trace pointers, the parameter maps and the dictionary
 * that ties classes to interfaces. The other steps are functions declared elsewhere and entered by
 * address.
 */
#include "basics/QRTVizAllocator.h"
#include "devices3d/QRTISpaceDriver.h"
#include "devices3d/QRTSpaceDriverBase.h"
#include "effects/EnterEffectPasses.h"
#include "files/QRTVRXAdhesion.h"
#include "files/QRTVizVRXDocument.h"
#include "foundation/QRTPathElement.h"
#include "foundation/QRTPathElementGC.h"
#include "hlr/QRTPassHLR.h"
#include "images/QRTStatCleaner.h"
#include "settings/LoadedEnvironment.h"
#include "settings/QRTIVizVisualizationSettingAtt.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "settings/QRTVisBaseEnv.h"
#include "settings/QRTVisTraces.h"
#include "settings/QRTVisVRXAdhesionSettingCtrl.h"
#include "settings/QRTVizVisualizationSettingCtrl.h"
#include "settings/SettingComponents.h"
#include "support/QRTWindowsDrawingArea.h"
#include "system/QRTComponents.h"
#include "system/QRTLibraries.h"
#include "system/QRTSysParamMap.h"

#include <array>
#include <cstdlib>
#include <deque>
#include <iterator>

using namespace QRTInternal;

// Stays 0 until `ReadEnvironment`, the first step, has run.
int _Nb_Jittering_Samples = 0;

#define QRTDefineTrace(Pointer, ...) QRTTrace* Pointer = nullptr;
// The list calls the given macro once for each trace, so these definitions and the `new` in
// `MakeTraces` can't drift apart. Each pointer is null until that step.
QRT_EXPORTED_TRACES(QRTDefineTrace)

namespace {

void ReadEnvironment()
{
    LoadedEnvironment::Get();
    _Nb_Jittering_Samples = static_cast<int>(QRTVisBaseEnv::Get_Nb_Samples_FSAA());
}

void MakeTraces()
{
#define QRTMakeTrace(Pointer, Name, Description) Pointer = new QRTTrace(Name, Description);
    // Nothing deletes the traces: this step has no `leave`, so they can still be used while the
    // others are undone.
    QRT_EXPORTED_TRACES(QRTMakeTrace)
}

struct ParameterMap
{
    // `names` must be declared before `map`: members are initialised in that order, and the map is
    // given the address of the array.
    ParameterMap(QRTSysParamMap** list, const char* parameter, const char* key)
        : names{parameter, key, nullptr}, map(list, names.data())
    {}

    const std::array<const char*, 3> names;
    const QRTSysParamMap map;
};

std::deque<ParameterMap>& GetParameterMaps()
{
    // A deque, because `emplace_back` leaves the elements where they are, and with them the arrays
    // whose addresses the maps were given. It is made on the heap and not deleted, so no
    // destructor at exit competes with `DropParameterMaps`.
    static std::deque<ParameterMap>& maps = *new std::deque<ParameterMap>;
    return maps;
}

void MakeParameterMaps()
{
    // Here a setting's key is also the name of its parameter; the rows below name the two
    // separately.
    for (const char* key : QRTVisVRXAdhesionSettingCtrl::Keys)
        GetParameterMaps().emplace_back(&QRTVisVRXAdhesionSettingCtrl::parameterMaps, key, key);
    for (const VisualizationSettingRow& row : VisualizationSettingRows)
        GetParameterMaps().emplace_back(&QRTVizVisualizationSettingCtrl::parameterMaps, row.parameter, row.key);
}

void DropParameterMaps()
{
    // From the back, so that the map made last ends first.
    while (!GetParameterMaps().empty())
        GetParameterMaps().pop_back();
}

/// Also the interfaces whose classes other libraries bring.
void EnterInterfaces()
{
// An entry X yields `IID_X` and the text "X"; whatever else the entry holds falls into the dots.
#define QRTEnterInterface(Interface, ...)                                                                              \
    QRTFillDictionary(                                                                                                 \
        IID_##Interface,                                                                                               \
        fct_RetrieveMetaObject(#Interface, QRTOrdinaryClass, QRTBaseUnknown::MetaObject(), "QRTNull", "Kestrova", 0));
    QRT_INTERFACES(QRTEnterInterface)
}

/// Which class offers which interface. Setting controllers offer that of all controllers without a line here.
void EnterClasses()
{
    QRTFillDictionary(QRTPathElement::MetaObject(), QRTISearchObject::MetaObject(),
                      CreateTIEQRTISearchObjectQRTPathElement);
    QRTFillDictionary(QRTVizVRXDocument::MetaObject(), QRTIVRXDocument::MetaObject(),
                      CreateTIEQRTIVRXDocumentQRTVizVRXDocument);
    QRTFillDictionary(QRTSpaceDriverBase::MetaObject(), QRTISpaceDriver::MetaObject(),
                      CreateTIEQRTISpaceDriverQRTSpaceDriverBase);
    // Hands over a function that makes a driver, not a driver.
    QRTRegisterComponent("QRTSpaceDriverBase", []() -> QRTBaseUnknown* { return new QRTSpaceDriverBase; });
    // A setting controller takes two entries: its creator's extension offers `QRTICreateInstance`,
    // and the controller itself offers its own settings interface.
    QRTFillDictionary(SettingControllerCreator<QRTVisVRXAdhesionSettingCtrl>::GetExtension(),
                      QRTICreateInstance::MetaObject(), CreateTIEQRTICreateInstanceQRTVisVRXAdhesionSettingCtrlExt);
    QRTFillDictionary(QRTVisVRXAdhesionSettingCtrl::MetaObject(), QRTIVisVRXAdhesionSettingAtt::MetaObject(),
                      CreateTIEQRTIVisVRXAdhesionSettingAttQRTVisVRXAdhesionSettingCtrl);
    QRTFillDictionary(SettingControllerCreator<QRTVizVisualizationSettingCtrl>::GetExtension(),
                      QRTICreateInstance::MetaObject(), CreateTIEQRTICreateInstanceQRTVizVisualizationSettingCtrlExt);
    QRTFillDictionary(QRTVizVisualizationSettingCtrl::MetaObject(), QRTIVizVisualizationSettingAtt::MetaObject(),
                      CreateTIEQRTIVizVisualizationSettingAttQRTVizVisualizationSettingCtrl);
}

/// Libraries that come when somebody first asks for what they offer.
void EnterPlugins()
{
    QRTSysAddToCtlg("QRT3DRep", "QRTProtocolHLRPlaneView", "QRTVisHiddenLines");
}

// clang-format off

/// What happens when the library is loaded, in this order; the end of the process undoes it in reverse. All else is made
/// on first use. A step starts no thread, opens no window, no graphics library and no file.
constexpr struct Step
{
    // Must be set in each row, as it is called without a check.
    void (*enter)();
    void (*leave)() = nullptr; // null: what it made stays
} steps[] = {
    {ReadEnvironment},
    {QRTPathElementGC::Begin, QRTPathElementGC::CheckUp},
    {MakeTraces},
    {MakeParameterMaps, DropParameterMaps},
    {EnterInterfaces},
    {EnterClasses},
    {EnterApplicativeComponents},
    {EnterEffectPasses},
    {EnterPlugins},
    {QRTVizAllocator::MakePools},
    {QRTWindowsDrawingArea::RegisterMessage},
    {QRTPassHLR::Enter},
    {QRTStatCleaner::CallOnExit},
};

// clang-format on

void Leave()
{
    // `DropParameterMaps` therefore runs before `QRTPathElementGC::CheckUp`.
    for (auto step = std::rbegin(steps); step != std::rend(steps); ++step)
        if (step->leave)
            step->leave();
}

// Only the initialiser matters; nobody needs the value.
[[maybe_unused]] const bool isLoaded = [] {
    for (const Step& step : steps)
        step.enter();
    // Registered after the steps, since exit handlers run in reverse: `Leave` comes before the
    // handlers that a step registered and before the destructors of statics that a step made.
    std::atexit(Leave);
    return true;
}();

} // namespace
