/*
 * Provides the functions by which the application gets, sets and locks its visualization settings.
 * Most go through one setting controller; a smaller group of integers is copied into memory and
 * written straight to the repository. Both need the shared `repository`, which the first call to
 * GetController fills by initializing, so that call has to come before the store is used. Macros
 * expand the lists of settings into the accessors. The switches at the end live in memory alone:
 * they aren't stored and have no locks.
 */
#include "settings/QRTVisualizationSettings.h"
#include "card/ShaderPossible.h"
#include "settings/LoadedEnvironment.h"
#include "settings/QRTVizVisualizationSettingCtrl.h"
#include "system/QRTComponents.h"
#include "system/QRTSettingInfo.h"

#include <algorithm>
#include <vector>

using namespace QRTInternal;

namespace {

using Setting = VisualizationSetting;

/// A setting that the library keeps a copy of.
struct CopiedSetting
{
    const char* key;
    SettingCategory category;
    int builtIn;
    int place; // in the array of integers that old repositories hold
    int value = 0;
};

// Expanded from the same list as `copies`, so an enumerator is the index of its row there.
enum class Copied {
#define QRTName(Name, ...) Name,
    QRT_COPIED_SETTINGS(QRTName)
#undef QRTName
};

// The value is left out of the rows and starts as 0; the initialization puts in the real one.
CopiedSetting copies[] = {
#define QRTCopy(Name, Key, Category, Default, Place) {Key, SettingCategory::Category, Default, Place},
    QRT_COPIED_SETTINGS(QRTCopy)
#undef QRTCopy
};

struct Repository
{
    QRTSettingRepository* store = nullptr;
    QRTVizVisualizationSettingCtrl* controller = nullptr; // null: nothing was read yet
    // Taken at the first initialization and left alone by later ones. Show answers with it, so a
    // changed mode doesn't show in that getter while the process runs.
    int firstIsoparGeneration = 0;
    bool isSpaceNavigating = false;
} repository;

constexpr int IsoparPlace = 44; // in the array of old repositories

/// The stored value, else what an old repository holds at that place, else the built-in one.
int ReadCopy(const char* key, int place, int builtIn)
{
    // The old array counts only if it has exactly 90 integers and all of them arrive; otherwise
    // whole[place] might not have been filled.
    constexpr int WholeCount = 90;
    int whole[WholeCount], value = builtIn;
    if (repository.store->IsPresent("Integers", "int") == WholeCount &&
        repository.store->ReadSetting("Integers", whole, WholeCount) == WholeCount)
        value = whole[place];
    // Comes last so that the key's own value wins. If nothing is stored under the key, the value
    // found so far has to survive this call.
    repository.store->ReadSetting(key, &value, 1);
    return value;
}

// Writes to the store alone. The copies in memory follow when the initialization reads them again
// afterwards.
void WriteBuiltInValues()
{
    for (const VisualizationSettingRow& row : VisualizationSettingRows) {
        // The place of a row in the table is its enumerator, so rows and enumerators must keep the
        // same order: the row at place 2 is the setting with the value 2.
        const Setting setting = static_cast<Setting>(&row - VisualizationSettingRows.data());
        SettingWords words = row.builtIn;
        if (setting == Setting::FullSceneAntiAliasingMode || setting == Setting::PreSelNavigatorStartedByArrowKeys)
            continue; // these two stay as the user chose them
        // The background and the two selection colours don't take the words of their rows but
        // values that the controller defines.
        if (setting == Setting::BackgroundRGB)
            words = QRTVizVisualizationSettingCtrl::GetDefaultBackground();
        if (setting == Setting::SelectedElementRGB || setting == Setting::PreselectedElementRGB)
            words = QRTVizVisualizationSettingCtrl::ClassicOrange;

        // The table keeps a real number as the bits of its first word: 0x3F800000 stands for 1.0.
        // For rows of other kinds the result goes unused.
        const float real = std::bit_cast<float>(words[0]);
        if (row.kind == SettingKind::Real)
            repository.store->WriteSetting(row.key, &real, 1);
        else
            repository.store->WriteSetting(row.key, words.data(), row.GetWordCount());
    }
    const int noBox = 0;
    repository.store->WriteSetting("Highlight Box", &noBox, 1);
    for (const CopiedSetting& copy : copies)
        repository.store->WriteSetting(copy.key, &copy.builtIn, 1);
}

void ResetCategory(SettingCategory category)
{
    // A null list with count 0 asks the controller to reset everything.
    if (category == SettingCategory::All) {
        repository.controller->ResetToAdminValues(nullptr, 0);
        return;
    }
    // Collects the names to reset. Rows go by their parameter name here, although
    // WriteBuiltInValues stores them under their key; copied settings have just the key. Two names
    // are added by hand for their categories.
    std::vector<const char*> parameters;
    if (category == SettingCategory::AxisSystem)
        parameters.push_back("AxisSystemLength");
    if (category == SettingCategory::Navigation)
        parameters.push_back("Highlight Box");
    if (category != SettingCategory::Elsewhere) {
        for (const VisualizationSettingRow& row : VisualizationSettingRows)
            if (row.category == category)
                parameters.push_back(row.parameter);
        for (const CopiedSetting& copy : copies)
            if (copy.category == category)
                parameters.push_back(copy.key);
    }
    // An empty list mustn't be passed on: its data may be null and its count is 0, which is the
    // way to ask for a reset of everything.
    if (!parameters.empty())
        repository.controller->ResetToAdminValues(parameters.data(), static_cast<int>(parameters.size()));
}

// The way to the controller for all accessors. The initialization mustn't come through here, since
// entering a static again while it is being built is undefined; that is why its helpers use
// repository.controller directly.
QRTVizVisualizationSettingCtrl& GetController()
{
    [[maybe_unused]] static const bool isRead = [] { // once, also when several threads ask first
        // Someone may have initialized explicitly before, perhaps with another mode; then nothing
        // is read again.
        if (!repository.controller)
            QRTInitializeVisualizationRepository(0, 0);
        return true;
    }();
    return *repository.controller;
}

// The type in which the controller takes and gives a setting of this kind; kinds other than flags
// and reals travel as unsigned.
template <SettingKind Kind>
using Argument = std::conditional_t<Kind == SettingKind::Flag, unsigned char,
                                    std::conditional_t<Kind == SettingKind::Real, float, unsigned>>;

// A flag is compared with 0 instead of cast, because a cast to unsigned char would turn 256 into
// 0.
template <SettingKind Kind, class T>
Argument<Kind> Give(T value)
{
    if constexpr (Kind == SettingKind::Flag)
        return value != 0;
    else
        return static_cast<Argument<Kind>>(value);
}

/// What a getter answers; most answer the value itself.
template <Setting Asked, class T>
T Show(T value)
{
    // Chosen at compile time, so each getter contains just its own case. Gravity answers 2 for any
    // value but 0. While space navigation is in progress, the minimum FPS mode comes from the
    // setting for space. The shader mode is on only if shaders are possible as well. What is
    // stored stays as it is.
    if constexpr (Asked == Setting::Gravity)
        return value ? 2 : 0;
    else if constexpr (Asked == Setting::MinimumFPSMode)
        return repository.isSpaceNavigating ? QRTGetMinimumSpaceFPSMode() : value;
    else if constexpr (Asked == Setting::ShaderMode)
        return value && ShaderPossible();
    else if constexpr (Asked == Setting::IsoparGenerationMode)
        return repository.firstIsoparGeneration;
    else
        return value;
}

// Takes the method to ask as a pointer, so one body serves all settings of the controller. If the
// controller fails, the answer is 'V'.
char GetLock(HRESULT (QRTVizVisualizationSettingCtrl::*ask)(QRTSettingInfo*))
{
    QRTSettingInfo info;
    return SUCCEEDED((GetController().*ask)(&info)) ? info.GetLock() : 'V';
}

// Any lock but 0 locks. Whatever error the controller reports, the caller gets -1.
HRESULT SetLock(HRESULT (QRTVizVisualizationSettingCtrl::*change)(unsigned char), int lock)
{
    return SUCCEEDED((GetController().*change)(lock != 0)) ? 0 : -1;
}

CopiedSetting& GetCopy(Copied which)
{
    GetController(); // reads them too
    return copies[static_cast<std::size_t>(which)];
}

void SetCopy(Copied which, int value)
{
    CopiedSetting& copy = GetCopy(which);
    // The copy changes only after the store has taken the value, so a refused change leaves the
    // getter with the old one.
    if (repository.store->WriteSetting(copy.key, &value, 1) == 1)
        copy.value = value;
}

char GetCopyLock(Copied which)
{
    char lock = 'V';
    // GetCopy comes first not just for the key: it also makes sure that repository.store is set
    // before the next line uses it.
    const char* const key = GetCopy(which).key;
    repository.store->GetLock(key, lock);
    return lock;
}

HRESULT SetCopyLock(Copied which, int lock)
{
    const char* const key = GetCopy(which).key;
    // Hands on the store's own result, unlike SetLock, which reduces it to 0 or -1.
    return lock ? repository.store->Lock(key) : repository.store->Unlock(key);
}

} // namespace

// ---- The repository

void QRTInitializeVisualizationRepository(int mode, int category)
{
    // Works in a fixed order: store, controller, the changes that the mode asks for, then the
    // copies, so that they show what was just written or reset. Mode 1 writes the built-in values,
    // mode 2 resets one category, and other modes only read. The category matters in mode 2 alone.
    repository.store = QRTSettingRepository::GetRepository("VisualizationRepository");
    // Noted before the controller is made, as the isopar generation below is read in the first run
    // only.
    const bool isFirst = !repository.controller;
    if (isFirst) {
        void* controller = nullptr;
        QRTVizVisualizationSettingCtrl::GetController(IID_IUnknown, &controller);
        // The pointer was handed out as the base class, so it goes back through that class. A cast
        // from void* straight to the controller would be wrong if the base didn't lie at its
        // start.
        repository.controller = static_cast<QRTVizVisualizationSettingCtrl*>(static_cast<QRTBaseUnknown*>(controller));
    }

    if (mode == 1)
        WriteBuiltInValues();
    else if (mode == 2)
        ResetCategory(static_cast<SettingCategory>(category));
    for (CopiedSetting& copy : copies)
        copy.value = ReadCopy(copy.key, copy.place, copy.builtIn);
    if (isFirst)
        repository.firstIsoparGeneration = ReadCopy("Isopar Generation", IsoparPlace, 0);
    repository.store->Commit();
}

void QRTCommitVisualizationRepository()
{
    // Without a controller nothing has been read or changed through these functions, so it isn't
    // made just to commit.
    if (repository.controller)
        repository.controller->Commit(0);
}

void QRTSaveVisualizationRepository()
{
    if (repository.controller)
        repository.controller->SaveRepository(nullptr);
}

void QRTRollbackVisualizationRepository()
{
    if (repository.controller)
        repository.controller->Rollback();
    // The copies in memory know nothing of the rollback, so they are read again. If nothing was
    // read before, this is the first initialization.
    QRTInitializeVisualizationRepository(0, 0);
}

QRTSettingRepository* QRTGetVisualizationRepository()
{
    GetController();
    return repository.store;
}

// ---- The settings

#define QRTLockAccessors(Parameter, Name)                                                                              \
    char QRTGetLock##Name()                                                                                            \
    {                                                                                                                  \
        return GetLock(&QRTVizVisualizationSettingCtrl::Get##Parameter##Info);                                         \
    }                                                                                                                  \
    HRESULT QRTSetLock##Name(int lock)                                                                                 \
    {                                                                                                                  \
        return SetLock(&QRTVizVisualizationSettingCtrl::Set##Parameter##Lock, lock);                                   \
    }
// Value and type pass through two steps. A getter starts from 0, which stands if the controller
// fills in nothing, converts to the public type and lets Show adapt it. A setter brings the value
// into the controller's type with Give. What the controller returns is dropped, so a caller
// doesn't learn from a setter whether the change was taken.
#define QRTValueAccessors(Kind, Parameter, Key, Type, Name, ...)                                                       \
    Type QRTGet##Name()                                                                                                \
    {                                                                                                                  \
        Argument<SettingKind::Kind> value = 0;                                                                         \
        GetController().Get##Parameter(value);                                                                         \
        return Show<Setting::Parameter>(static_cast<Type>(value));                                                     \
    }                                                                                                                  \
    void QRTSet##Name(Type value)                                                                                      \
    {                                                                                                                  \
        GetController().Set##Parameter(Give<SettingKind::Kind>(value));                                                \
    }                                                                                                                  \
    QRTLockAccessors(Parameter, Name)
// The three pointers are dereferenced at once, so none may be null.
#define QRTColorAccessors(Parameter, Key, Name, ...)                                                                   \
    void QRTGet##Name(unsigned* red, unsigned* green, unsigned* blue)                                                  \
    {                                                                                                                  \
        GetController().Get##Parameter(*red, *green, *blue);                                                           \
    }                                                                                                                  \
    void QRTSet##Name(unsigned red, unsigned green, unsigned blue)                                                     \
    {                                                                                                                  \
        GetController().Set##Parameter(red, green, blue);                                                              \
    }                                                                                                                  \
    QRTLockAccessors(Parameter, Name)
// These go to the copies and the store and leave the controller out, apart from the initialization
// that GetCopy triggers.
#define QRTCopiedAccessors(Name, ...)                                                                                  \
    int QRTGet##Name()                                                                                                 \
    {                                                                                                                  \
        return GetCopy(Copied::Name).value;                                                                            \
    }                                                                                                                  \
    void QRTSet##Name(int value)                                                                                       \
    {                                                                                                                  \
        SetCopy(Copied::Name, value);                                                                                  \
    }                                                                                                                  \
    char QRTGetLock##Name()                                                                                            \
    {                                                                                                                  \
        return GetCopyLock(Copied::Name);                                                                              \
    }                                                                                                                  \
    HRESULT QRTSetLock##Name(int lock)                                                                                 \
    {                                                                                                                  \
        return SetCopyLock(Copied::Name, lock);                                                                        \
    }
QRT_VISUALIZATION_SETTINGS(QRTValueAccessors, QRTColorAccessors)
QRT_COPIED_SETTINGS(QRTCopiedAccessors)

int QRTGetInstantIsoparGeneration()
{
    // Asks the controller directly and not through Show, so it gives the current mode and not the
    // one from the first initialization.
    unsigned char mode = 0;
    GetController().GetIsoparGenerationMode(mode);
    return mode;
}

float QRTGetRealK13DCurveAccuracy()
{
    // Maps the range 0.1 to 1 evenly onto 0.3 to 1: 0.1 gives 0.3, 0.55 gives 0.65 and 1 gives 1.
    // Accuracies outside are cut off, so 0.01, which would come to 0.23, also gives 0.3.
    return std::clamp((QRTGet3DCurveAccuracy() - 0.1f) * 0.7f / 0.9f + 0.3f, 0.3f, 1.f);
}

float QRTGetFlyCollisionShereRadius()
{
    return QRTGetFlyCollisionSphereRadius();
}

char QRTGetLockFollowGroundAltitutde()
{
    return QRTGetLockFollowGroundAltitude();
}

// Mode and ratio share one lock, so locking either of them locks both.
char QRTGetLockSharpeSmoothEdgesMode()
{
    return QRTGetLockSharpeSmoothEdgesRatio();
}

HRESULT QRTSetLockSharpeSmoothEdgesMode(int lock)
{
    return QRTSetLockSharpeSmoothEdgesRatio(lock);
}

// ---- Switches of the process

namespace {

// Both selection modes start from the same flag of the loaded environment: if it is set, faces are
// picked through edges and with the picking window, otherwise not through edges and at the exact
// point. Afterwards each has its own setter, and changing one leaves the other.
struct Switches
{
    QRTVizFacesSelectionModeInWireframe facesInWireframe =
        LoadedEnvironment::Get().selectsFacesThroughEdges ? QRTFacesThroughEdges : QRTFacesNotThroughEdges;
    QRTVizUsePickingWindowSizeForFaces windowForFaces =
        LoadedEnvironment::Get().selectsFacesThroughEdges ? QRTPickingWindowForFaces : QRTExactPointForFaces;
    int externalDiscretization = 0, uvMesh0 = 0, sharpness = 0, wysiwyg = 0;
    float targetSagForMesh0 = 0.1f;
    // Kept apart from the accuracy, so that 0 can be an accuracy that was set.
    int hasTransientAccuracy = 0;
    float transientAccuracy = 0;

    static Switches& Get()
    {
        static Switches switches;
        return switches;
    }
};

// A mode out of range falls back to 0 and not to the nearest limit: with 2 as the most, both 3 and
// -1 give 0.
int UpTo(int most, int mode)
{
    return mode >= 0 && mode <= most ? mode : 0;
}

} // namespace

QRTVizFacesSelectionModeInWireframe QRTGetNewFacesSelectionForWireframeMode()
{
    return Switches::Get().facesInWireframe;
}

void QRTSetNewFacesSelectionForWireframeMode(QRTVizFacesSelectionModeInWireframe mode)
{
    Switches::Get().facesInWireframe = mode;
}

QRTVizUsePickingWindowSizeForFaces QRTGetUsePickingWindowSizeForFaces()
{
    return Switches::Get().windowForFaces;
}

void QRTSetUsePickingWindowSizeForFaces(QRTVizUsePickingWindowSizeForFaces mode)
{
    Switches::Get().windowForFaces = mode;
}

int QRTGetExternalDiscretizationMode()
{
    return Switches::Get().externalDiscretization;
}

void QRTSetExternalDiscretizationMode(int mode)
{
    // Taken as it comes, without the range check that the sharpness and wysiwyg modes get.
    Switches::Get().externalDiscretization = mode;
}

int QRTGetUVMesh0Mode()
{
    return Switches::Get().uvMesh0;
}

void QRTSetUVMesh0Mode(int mode)
{
    Switches::Get().uvMesh0 = mode;
}

int QRTGetSharpnessMode()
{
    return Switches::Get().sharpness;
}

void QRTSetSharpnessMode(int mode)
{
    Switches::Get().sharpness = UpTo(1, mode);
}

int QRTGetWysiwygMode()
{
    return Switches::Get().wysiwyg;
}

void QRTSetWysiwygMode(int mode)
{
    Switches::Get().wysiwyg = UpTo(2, mode);
}

float QRTGetTargetSagForMesh0()
{
    return Switches::Get().targetSagForMesh0;
}

void QRTSetTargetSagForMesh0(float sag)
{
    Switches::Get().targetSagForMesh0 = sag;
}

int QRTGetTransientAccMode(float& accuracy)
{
    // Filled in also when the answer is 0. It is then 0 or the accuracy that was set last, so
    // callers have to look at the result first.
    accuracy = Switches::Get().transientAccuracy;
    return Switches::Get().hasTransientAccuracy;
}

void QRTSetTransientAccMode(float accuracy)
{
    Switches::Get().transientAccuracy = accuracy;
    Switches::Get().hasTransientAccuracy = 1;
}

void QRTUnsetTransientAccMode()
{
    // Clears the flag alone; the accuracy stays until the next one is set.
    Switches::Get().hasTransientAccuracy = 0;
}

void QRTSetSpaceNavigationInProgress(int isMoving)
{
    // Switches the getter of the minimum FPS mode between its own setting and the one for space,
    // by way of Show. It neither stores anything nor starts the initialization.
    repository.isSpaceNavigating = isMoving != 0;
}
