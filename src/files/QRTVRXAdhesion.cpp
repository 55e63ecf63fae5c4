/*
 * Decides which data of applications go into a scene file beside the scene, and lets components
 * write and read them. One name ties this together: it is the key in the repository, the name of
 * the component and that of its container in the file. For a write,
 * QRTApplicativeContainersVRXSettingsOverride adapts the settings first, and
 * QRTFetchApplicativeContainers then writes the containers and a list of their names.
 * QRTLoadApplicativeContainers follows that list, not the settings. The switch isActivated and the
 * request for the test container are shared by the whole process.
 */
#include "files/QRTVRXAdhesion.h"

#include "files/QRTVRXContainer.h"
#include "files/QRTVRXSetting.h"
#include "files/SceneProtocols.h"
#include "foundation/QRTModelIdentificator.h"
#include "foundation/QRTRep.h"
#include "settings/QRTInterfaceIdentifiers.h"
#include "settings/QRTVisVRXAdhesionSettingCtrl.h"
#include "streams/QRTStreamer.h"
#include "system/QRTComponents.h"
#include "system/QRTEnvironment.h"
#include "system/QRTRef.h"
#include "system/QRTSettingRepository.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace {

using Settings = QRTVisVRXAdhesionSettingCtrl;

// With 0 no containers are written and the settings aren't adapted. Loading and
// QRTGetVRXAdhesionCurrentlyRequested don't look at it.
int isActivated = 1;
unsigned isTestRequested = 0;
constexpr const char* TestName = "TSTForVisuContainer";
constexpr std::string_view Overridden = "K1K2_QMW"; // the write setting may say more of it than the repository
constexpr std::string_view WithoutModel = "Voxels"; // of the scene alone

QRTSettingRepository& GetRepository()
{
    static QRTSettingRepository& repository = *QRTSettingRepository::GetRepository("VRXFormat", 0, 1, nullptr);
    return repository;
}

/// What the write setting says of a container; none: it's the repository's.
std::optional<bool> GetOverride(const char* name, const QRTVRXSetting* setting)
{
    // 0 says nothing, and the repository decides. WithKLV demands the container, and another value
    // forbids it, whatever the repository holds.
    const int flag = setting && name == Overridden ? setting->GetKLVOverrideFlag() : 0;
    return flag ? std::optional(flag == QRTVRXSetting::WithKLV) : std::nullopt;
}

bool IsRequested(const char* name, const QRTVRXSetting* setting)
{
    return GetOverride(name, setting).value_or(QRTGetVRXRepositoryValue(name) == 1);
}

/// When a file is written, a container of which nothing is known is offered too.
bool IsOffered(const char* name, const QRTVRXSetting* setting)
{
    // The low byte decides. -1 stands for a key that can't be read, its low byte is 255, and the
    // container is offered; 0 isn't, and neither is 256, whose low byte is 0.
    return GetOverride(name, setting).value_or((QRTGetVRXRepositoryValue(name) & 0xFF) != 0);
}

template <class Interface>
QRTRef<Interface> FindComponent(const char* name, const IID& id)
{
    void* component = nullptr;
    const HRESULT result = QRTInstantiateComponent(name, id, &component);
    return QRTRef<Interface>::Take(SUCCEEDED(result) ? static_cast<Interface*>(component) : nullptr);
}

QRTBaseUnknown* GetModel(QRTRep* rep)
{
    const QRTModelIdentificator* const identificator = rep ? rep->GetIdentificator() : nullptr;
    return identificator ? identificator->GetId() : nullptr;
}

} // namespace

// --- Components --------------------------------------------------------------------------------------------------------

namespace {

template <std::size_t I>
class ApplicativeComponent : public QRTBaseUnknown
{
    // Each index makes a class of its own, as a component is registered by its class name. With
    // three keys the indices would be 0 to 3, and 3, the one behind the last key, would get
    // TestName.
    QRTDeclareClassAs(ApplicativeComponent, I < Settings::Keys.size() ? Settings::Keys[I] : TestName, QRTBaseUnknown)
public:
    static void Enter()
    {
        QRTRegisterComponent(ClassName(), []() -> QRTBaseUnknown* { return new ApplicativeComponent; });
    }
};

} // namespace

void QRTInternal::EnterApplicativeComponents()
{
    []<std::size_t... I>(std::index_sequence<I...>)
    {
        (ApplicativeComponent<I>::Enter(), ...);
    }
    (std::make_index_sequence<Settings::Keys.size() + 1>()); // and the one for tests
}

// --- Settings ----------------------------------------------------------------------------------------------------------

int QRTGetVRXRepositoryValue(const char* key)
{
    // value is used after ReadSetting has reported one value, and not otherwise. The answer -1 is
    // what IsOffered takes for an unknown key.
    unsigned value;
    return key && GetRepository().ReadSetting(key, &value, 1) == 1 ? static_cast<int>(value) : -1;
}

HRESULT QRTSetVRXRepositoryValue(const char* key, int value)
{
    const auto stored = static_cast<unsigned>(value);
    return key && GetRepository().WriteSetting(key, &stored, 1) == 1 ? S_OK : E_FAIL;
}

HRESULT QRTSaveVRXRepository()
{
    return GetRepository().SaveRepository();
}

int QRTGetLightSceneGraph()
{
    // The environment is asked once, at the first call. If the variable is there, it wins over the
    // repository whatever it contains, and QRTSetLightSceneGraph then doesn't change the answer.
    static const bool isForced = QRTGetEnv("QRTLightSceneGraph") != nullptr;
    return isForced ? 1 : QRTGetVRXRepositoryValue("LightSceneGraph");
}

void QRTSetLightSceneGraph(int on)
{
    QRTSetVRXRepositoryValue("LightSceneGraph", on);
}

int QRTGetVRXAdhesionActivated()
{
    return isActivated;
}

void QRTSetVRXAdhesionActivated(int on)
{
    isActivated = on;
}

int QRTGetVRXAdhesionCount()
{
    return static_cast<int>(Settings::Keys.size());
}

const char* QRTGetVRXAdhesionName(int i)
{
    return 0 <= i && i < QRTGetVRXAdhesionCount() ? Settings::Keys[static_cast<std::size_t>(i)] : nullptr;
}

int QRTGetVRXAdhesionCurrentlyRequested(const QRTVRXSetting* setting)
{
    // Two keys that are requested and the test container make 3. A test request adds 1 however
    // large its value is.
    int count = isTestRequested != 0;
    for (const char* const name : Settings::Keys)
        count += IsRequested(name, setting);
    return count;
}

unsigned QRTGetVRX_TSTForVisuContainer()
{
    return isTestRequested;
}

HRESULT QRTSetVRX_TSTForVisuContainer(unsigned on)
{
    isTestRequested = on;
    return S_OK;
}

namespace {

/// Asks the controller of the repository; a failure when it can't be made.
template <class Ask>
HRESULT AskController(Ask ask)
{
    void* found = nullptr;
    const HRESULT result = Settings::GetController(IID_QRTIVisVRXAdhesionSettingAtt, &found);
    if (FAILED(result))
        return result;
    const auto controller =
        QRTRef<QRTIVisVRXAdhesionSettingAtt>::Take(static_cast<QRTIVisVRXAdhesionSettingAtt*>(found));
    return ask(*controller);
}

} // namespace

// Makes a getter and a setter for each flag. The getter drops the result of AskController, so
// without a controller it answers 0, the value that on starts with. The setter passes the result
// on, and keeps just the low byte of its argument: 256 becomes 0.
#define QRTAccessFlag(Parameter)                                                                                       \
    int QRTGetVRX_##Parameter()                                                                                        \
    {                                                                                                                  \
        unsigned char on = 0;                                                                                          \
        AskController([&](auto& controller) { return controller.Get##Parameter(on); });                                \
        return on;                                                                                                     \
    }                                                                                                                  \
    HRESULT QRTSetVRX_##Parameter(unsigned on)                                                                         \
    {                                                                                                                  \
        return AskController(                                                                                          \
            [&](auto& controller) { return controller.Set##Parameter(static_cast<unsigned char>(on)); });              \
    }
QRT_VRX_ADHESION_SETTINGS(QRTAccessFlag)
#undef QRTAccessFlag

// --- Writing -----------------------------------------------------------------------------------------------------------

HRESULT QRTApplicativeContainersVRXSettingsOverride(QRTRep* rep, QRTVRXSetting* setting)
{
    if (!rep || !setting)
        return E_INVALIDARG;
    if (!isActivated)
        return S_FALSE;
    QRTBaseUnknown* const model = GetModel(rep);
    if (!model)
        return E_FAIL;
    for (const char* const name : Settings::Keys) {
        // Unlike QRTFetchApplicativeContainers this asks IsRequested, so a container unknown to
        // the repository may be offered for writing but has no say here.
        if (!IsRequested(name, setting))
            continue;
        int isRequired = 0;
        const auto component = FindComponent<QRTIVRXContainer>(name, IID_QRTIVRXContainer);
        // The flag is switched on here but not off: a component that doesn't need it can't take it
        // from another one or from the caller.
        if (component && SUCCEEDED(component->IsShowAndNoShowRequired(model, rep, isRequired)) && isRequired == 1)
            setting->SetShowAndNoShowFlag(1);
    }
    return S_OK;
}

HRESULT QRTFetchApplicativeContainers(QRTRep* rep, QRTVRXContainer* parent, QRTBaseUnknown* model,
                                      const QRTVRXSetting* setting)
{
    if (!parent)
        return E_INVALIDARG;
    if (!isActivated)
        return S_FALSE;
    // A model given by the caller wins over that of the rep. A rep without an identificator is a
    // failure, whereas one whose identificator has no model goes on with null.
    if (!model && rep) {
        if (!rep->GetIdentificator())
            return E_FAIL;
        model = GetModel(rep);
    }
    std::vector<const char*> names;
    for (const char* const name : Settings::Keys)
        if (IsOffered(name, setting) && (model || name == WithoutModel))
            names.push_back(name);
    if (isTestRequested & 0xFF)
        names.push_back(TestName);

    QRTVRXContainer* all = nullptr; // made for the first one that is written
    std::vector<const char*> written;
    for (const char* const name : names) {
        const auto component = FindComponent<QRTIVRXContainer>(name, IID_QRTIVRXContainer);
        if (!component)
            continue;
        // The parent is made at the first component that exists, so a file for which none does
        // gets no empty container.
        if (!all && !(all = parent->CreateChildContainer(QRTInternal::ApplicativeContainers)))
            return E_FAIL;
        QRTVRXContainer* const container = all->CreateChildContainer(name);
        // A component that fails loses its own container and its place in the list, and the others
        // go on. delete also accepts the null of a container that couldn't be made.
        if (container && SUCCEEDED(component->Stream(container, model, rep)))
            written.push_back(name);
        else
            delete container;
    }
    if (written.empty()) {
        delete all;
        return S_OK;
    }
    QRTStreamer* const list = all->GetStreamer();
    if (!list) {
        delete all;
        return E_FAIL;
    }
    // The count goes first, since ReadNames needs it to know how many names follow. The list is
    // written after the containers, when it is certain which ones succeeded.
    list->WriteInt(static_cast<int>(written.size()), 1);
    for (const char* const name : written)
        list->WriteString(name);
    return S_OK;
}

// --- Reading -----------------------------------------------------------------------------------------------------------

namespace {

/// What the containers are called, as far as the list is sound. It stays where it is for the next reader.
std::vector<std::string> ReadNames(QRTStreamer& list)
{
    const unsigned start = list.GetCurrentPosition();
    std::vector<std::string> names;
    int count = 0;
    list.ReadInt(count);
    for (int i = 0; i < count && !list.IsCorrupted(); ++i) {
        int length = 0;
        list.ReadInt(length);
        // The length comes from the file, so it is checked against the stream before a string of
        // that size is made. The names read so far are kept.
        if (!list.HasBytes(length))
            break;
        std::string& name = names.emplace_back(static_cast<std::size_t>(length), 0);
        list.ReadChar(name.data(), length);
    }
    list.SetCurrentPosition(start);
    return names;
}

} // namespace

HRESULT QRTLoadApplicativeContainers(QRTRep* rep, QRTBaseUnknown* model, QRTVRXContainer* parent,
                                     const QRTListValQRTUnicodeString* names)
{
    if (!parent)
        return E_INVALIDARG;
    QRTVRXContainer* const all = parent->GetChildContainer(QRTInternal::ApplicativeContainers);
    QRTStreamer* const list = all ? all->GetStreamer() : nullptr;
    // Without a list there are no such data to load, and S_FALSE says so. ReadFrom in
    // QRTUVRFiles.cpp hands it on if the scene is whole.
    if (!list)
        return S_FALSE;
    for (const std::string& name : ReadNames(*list)) {
        if (names && !names->Locate(QRTUnicodeString(name.c_str())))
            continue;
        QRTVRXContainer* const container = all->GetChildContainer(name.c_str());
        if (!container)
            continue;
        const auto component = FindComponent<QRTIUVRContainerUnstream>(name.c_str(), IID_QRTIUVRContainerUnstream);
        // The result isn't looked at, so that one component which fails doesn't keep the others
        // from loading. What is answered below depends on the list alone.
        if (component)
            component->UnStream(container, model, rep);
    }
    return list->IsCorrupted() ? E_FAIL : S_OK;
}
