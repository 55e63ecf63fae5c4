/*
 * Gives out storage numbers that hold in all rendering contexts and keeps, per context, the record
 * of what each number stands for there. CreateStorage takes a number from the shared lists and
 * makes room in the manager's own table. Giving a number up has two steps:
 * sFreeStorageInAllManagers with a number only queues it, and the overload without arguments later
 * clears the records, makes the number reusable and deletes the driver's names. Resets and
 * removals also go into a change log that sGetChanges reads. Each manager keeps its memory budget
 * apart from this, in an atomic.
 */
#include "card/QRTVisGPUStorageManager.h"

#include "basics/ChangeLog.h"
#include "card/QRTDriver.h"
#include "card/QRTGraphicsCard.h"
#include "card/StorageTable.h"
#include "settings/QRTVisBaseEnv.h"
#include "support/QRTClusterEngine.h"
#include "system/Lasting.h"
#include "system/QRTCNumbers.h"
#include "system/QRTEnvironment.h"
#include "threads/QRTMutex.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <mutex>

using namespace QRTInternal;

const QRTTrace& QRTInternal::GetStorageTrace()
{
    // The trace is created on first use and never destroyed, so destructors that run at the end of
    // the program can still print to it.
    static const QRTTrace& trace = *new QRTTrace("VisGPUStorage", "Visu GPU Storage management");
    return trace;
}

namespace {

constexpr std::uint32_t NoStorage = 0x7fffffff;

// Serves for storage numbers as well as for the driver's names; both use the same two values for
// none.
bool IsNumber(std::uint32_t number)
{
    return number != 0 && number != NoStorage;
}

/// What all managers share, behind one lock.
struct SharedStorages
{
    // A number goes from use to givenUp and from there to free. It must not skip the middle step,
    // because managers may still have records under it until the queue is worked off.
    struct Space : StorageNumbers
    {
        // May hold a number more than once until the queue is worked off.
        std::vector<std::uint32_t> givenUp;
    };

    QRTMutex mutex;
    std::uint32_t spaceCount = 1;
    std::vector<Space> spaces;
    std::vector<QRTVisGPUStorageManager*> managers;

    // Call it with the lock held. The list grows only when a space is asked for, and growing can
    // move the spaces, so the pointer is good only until the lock is released. Null means the
    // space is not among those managed.
    Space* GetSpace(std::uint32_t space)
    {
        if (space >= spaceCount)
            return nullptr;
        if (spaces.size() < spaceCount)
            spaces.resize(spaceCount);
        return &spaces[space];
    }
};

SharedStorages& GetSharedStorages()
{
    static Lasting<SharedStorages> shared; // primitives may end after everything else
    return *shared;
}

/// What was given up or reset.
ChangeLog<QRTVisGPUStorageChange>& GetChanges()
{
    static Lasting<ChangeLog<QRTVisGPUStorageChange>> changes; // as long as the primitives
    return *changes;
}

/// The driver itself tells what is free where one of these exists; then the account is not raised.
bool KeepsAccount()
{
    // The extensions are looked up once, and the first answer serves all managers from then on.
    static const bool keeps =
        !IsOpenGLExtensionPresent("GL_ATI_meminfo") && !IsOpenGLExtensionPresent("GL_NVX_gpu_memory_info");
    return keeps;
}

// A budget given in QRTGFXMEM comes first and is read as bytes, so "5e8" means 500000000. A text
// that doesn't begin with a number gives 0, which leaves no room at all. Next comes the cluster's
// fixed 1 GiB, then the size of the card.
float GetFirstBudget()
{
    if (const char* const given = QRTGetEnv("QRTGFXMEM")) {
        const QRTCNumbers pointed;
        return std::strtof(given, nullptr);
    }
    constexpr float OfCluster = 1 << 30;
    if (const QRTClusterEngine* const engine = QRTClusterEngine::GetClusterEngine();
        engine && engine->IsClusterAvailable())
        return OfCluster;
    constexpr unsigned LeftToOthers = 64 << 20;
    static const unsigned size = QRTGetVideoMemorySize();
    // 64 MiB stay with others, and a card with less than twice that gets no budget: 256 MiB leave
    // 192 MiB, while 100 MiB give 0 instead of 36 MiB. The test also keeps the unsigned
    // subtraction from wrapping on small sizes, such as the 32 MiB assumed for an unknown card.
    return size >= 2 * LeftToOthers ? static_cast<float>(size - LeftToOthers) : 0;
}

} // namespace

QRTVisGPUStorageManager::QRTVisGPUStorageManager(QRTVisuContext* context) : _context(context), _free(GetFirstBudget())
{
    // The budget has been worked out before this point, so the driver and the environment are not
    // asked under the lock. Once it is in the list, the static functions reach this manager from
    // other threads.
    const std::lock_guard lock(GetSharedStorages().mutex);
    GetSharedStorages().managers.push_back(this);
    GetStorageTrace().Print("\n\nCreating a GPU Storage Manager (%p) associated to the VisuContext %p", this, _context);
    GetStorageTrace().Print("\n\tIt has a Internal Memory of %f bytes free to create storages", _free.load());
}

QRTVisGPUStorageManager::~QRTVisGPUStorageManager()
{
    SharedStorages& shared = GetSharedStorages();
    const std::lock_guard lock(shared.mutex);
    // Leaving the list under the lock ensures that no static function walks into a manager that is
    // going away.
    std::erase(shared.managers, this);
    GetStorageTrace().Print("\n\nStarting destruction of the GPU Storage Manager %p", this);
    GetStorageTrace().Print("\n\tDestroying array(s) handling storage IDs");
    for (std::size_t space = 0; space < _spaces.size(); ++space)
        GetStorageTrace().Print("\n\t\t%d ID(s) were left inside for memory space number %d",
                                static_cast<int>(_spaces[space].size()), static_cast<int>(space));
    GetStorageTrace().Print("\n\nThe GPU Storage Manager %p associated to the VisuContext %p is now destroyed.\n", this,
                            _context);
    // Only the last manager empties the shared lists. The highest number stays as it is, since
    // primitives can outlive the managers and still hold numbers below it.
    if (!shared.managers.empty())
        return;
    GetStorageTrace().Print("\n\tDestroying static array(s) handling reusable storage IDs");
    for (std::size_t space = 0; space < shared.spaces.size(); ++space) {
        GetStorageTrace().Print("\n\t\t%d unused ID(s) were left inside for memory space number %d",
                                static_cast<int>(shared.spaces[space].free.size()), static_cast<int>(space));
        shared.spaces[space].free.clear();
        // No manager is left that could have a record for these, so there is nothing more to
        // clear.
        shared.spaces[space].givenUp.clear();
    }
}

std::uint32_t QRTVisGPUStorageManager::CreateStorage(std::uint32_t number, std::uint32_t space)
{
    SharedStorages& shared = GetSharedStorages();
    const std::lock_guard lock(shared.mutex);
    SharedStorages::Space* const common = shared.GetSpace(space);
    // 0 is never a valid number, so the caller can tell the failure from a storage.
    if (!common)
        return 0;
    if (number != 0) { // others keep data behind it, which would be lost
        GetStorageTrace().Print("\n\n\tUsing Storage ID=%d", number);
    } else if (!common->free.empty()) {
        number = common->Take();
        GetStorageTrace().Print("\n\n\tReusing Storage ID=%d in Manager %p - %d Storages are left to reuse", number,
                                this, static_cast<int>(common->free.size()));
    } else {
        number = common->Take();
        GetStorageTrace().Print("\n\n\tCreating new Storage ID=%d", number);
    }
    // Here space is below spaceCount, so this can only lengthen the list of tables, never cut one
    // off.
    if (_spaces.size() <= space)
        _spaces.resize(shared.spaceCount);
    constexpr std::size_t FirstPlaces = 1000;
    // Growth goes by the highest number given out in the space, by whichever manager, and not by
    // the number asked for. Records may move, so don't keep a pointer from GetStorage across this
    // call.
    GrowStorageTable(_spaces[space], common->highest, FirstPlaces);
    return number;
}

QRTVisGPUStorage* QRTVisGPUStorageManager::GetStorage(std::uint32_t number, std::uint32_t space)
{
    // The test for 0 must come before the index, as number - 1 would wrap around. With a table of
    // 1000 records, numbers 1 to 1000 are found at 0 to 999. A record that is found may still be
    // empty.
    if (space >= _spaces.size() || number == 0 || number > _spaces[space].size())
        return nullptr;
    return &_spaces[space][number - 1];
}

// Only collects the name; the caller must pass the list to Delete, or the memory stays taken on
// the card. As the size is given back and then set to 0, a second call for the same record changes
// neither the list nor the budget. Frame, value and index offset are left as they were.
void QRTVisGPUStorageManager::Forget(QRTVisGPUStorage& storage, std::vector<std::uint64_t>& names)
{
    if (IsNumber(storage.GetID()))
        names.push_back(storage.GetID());
    storage.SetID(0);
    IncreaseMemFree(static_cast<float>(storage.GetSize()));
    storage.SetSize(0);
}

// All the names go to the driver in a single call, and an empty list doesn't reach it.
static void Delete(const std::vector<std::uint64_t>& names)
{
    if (!names.empty())
        DeleteRenderAllData(names.data(), static_cast<std::uint32_t>(names.size()));
}

void QRTVisGPUStorageManager::DestroyStorage(std::uint32_t number, std::uint32_t space)
{
    GetStorageTrace().Print("\nDestroying the Storage ID=%d (memory space %d) stored in the GPU Manager %p", number,
                            space, this);
    // The number itself stays taken and other managers keep their records; only this manager's
    // data goes. The change is logged before the driver loses the name, and not at all if there
    // was none.
    std::vector<std::uint64_t> names;
    if (QRTVisGPUStorage* const storage = GetStorage(number, space))
        Forget(*storage, names);
    if (!names.empty())
        GetChanges().Add({number, space});
    Delete(names);
}

void QRTVisGPUStorageManager::DestroyAllStorages()
{
    // One entry with number 0 stands for all of them. The tables keep their length, so GetStorage
    // still finds each number afterwards, with an empty name.
    GetChanges().Add({0, 0});
    std::vector<std::uint64_t> names;
    for (std::size_t space = 0; space < _spaces.size(); ++space) {
        GetStorageTrace().Print("\nDestroying all the storages from memory space %d of GPU Manager %p",
                                static_cast<int>(space), this);
        for (QRTVisGPUStorage& storage : _spaces[space])
            Forget(storage, names);
    }
    Delete(names);
}

void QRTVisGPUStorageManager::DestroyAllUnusedStorages()
{
    GetChanges().Add({0, 0});
    std::vector<std::uint64_t> names;
    for (std::size_t space = 0; space < _spaces.size(); ++space) {
        GetStorageTrace().Print("\nDestroying all the unused Storages stored in the memory space %d of GPU Manager %p",
                                static_cast<int>(space), this);
        for (QRTVisGPUStorage& storage : _spaces[space])
            if (storage.GetFrame() == 0 && storage.GetValue() == 0)
                Forget(storage, names);
    }
    Delete(names);
}

void QRTVisGPUStorageManager::IncreaseMemFree(float bytes)
{
    // Testing for 0 first spares the look at the extensions when empty records are forgotten.
    if (bytes != 0 && KeepsAccount())
        _free += bytes;
}

// Returns the whole free amount, not what would remain: with 1000 free, asking for 300 gives 1000
// and asking for 1200 gives 0. Where shared memory is allowed the budget doesn't count, and the
// request itself comes back.
float QRTVisGPUStorageManager::CheckMemFree(float bytes) const
{
    if (QRTVisBaseEnv::IsVBOInSharedAllowed())
        return bytes;
    // Read once, so that the comparison and the answer agree even if another thread gives memory
    // back in between.
    const float free = _free;
    return bytes > free ? 0 : free;
}

void QRTVisGPUStorageManager::GetMemoryUsed(std::uint32_t* bytes, std::uint32_t space) const
{
    *bytes = 0;
    if (space < _spaces.size())
        for (const QRTVisGPUStorage& storage : _spaces[space])
            *bytes += IsNumber(storage.GetID()) ? storage.GetSize() : 0;
}

void QRTVisGPUStorageManager::GetNbVBO(std::uint32_t* count, std::uint32_t space) const
{
    *count = 0;
    if (space < _spaces.size())
        for (const QRTVisGPUStorage& storage : _spaces[space])
            *count += IsNumber(storage.GetID());
}

std::uint16_t QRTVisGPUStorageManager::GetFrame() const
{
    const std::lock_guard lock(GetSharedStorages().mutex);
    return _frame;
}

void QRTVisGPUStorageManager::IncreaseFrameCounter()
{
    const std::lock_guard lock(GetSharedStorages().mutex);
    // After 65535 the counter goes on with 1, because a storage stamped with 0 would count as one
    // to be filled again.
    if (++_frame == 0)
        _frame = 1;
}

void QRTVisGPUStorageManager::UpdateFrameCounterOnStorage(std::uint32_t number, std::uint32_t space)
{
    QRTVisGPUStorage* const storage = GetStorage(number, space);
    if (storage && storage->GetFrame() != 0)
        storage->SetFrame(GetFrame());
}

// ---- all managers

void QRTVisGPUStorageManager::sFreeStorageInAllManagers(std::uint32_t number, std::uint32_t space)
{
    SharedStorages& shared = GetSharedStorages();
    const std::lock_guard lock(shared.mutex);
    // Numbers that were never given out are dropped here, as they would otherwise end up in the
    // free list. Without managers there is no record to clear, and the number isn't queued.
    SharedStorages::Space* const common = IsNumber(number) ? shared.GetSpace(space) : nullptr;
    if (!common || number > common->highest || shared.managers.empty())
        return;
    GetStorageTrace().Print(
        "\nStorage ID=%d from memory space %d has asked to be destroyed in all the GPU Storage Manager", number, space);
    // This loop only writes the trace. The records stay usable until the queue is worked off.
    for (QRTVisGPUStorageManager* const manager : shared.managers)
        if (manager->GetStorage(number, space))
            GetStorageTrace().Print("\n\n\tStorage is destroyed in GPU Manager %p\n", static_cast<void*>(manager));
    common->givenUp.push_back(number);
}

void QRTVisGPUStorageManager::sFreeStorageInAllManagers()
{
    SharedStorages& shared = GetSharedStorages();
    std::vector<std::uint64_t> names;
    {
        const std::lock_guard lock(shared.mutex);
        for (std::uint32_t space = 0; space < shared.spaces.size(); ++space) {
            SharedStorages::Space& common = shared.spaces[space];
            // A number given up twice must enter the free list once, or two primitives would later
            // get the same one: 7, 3, 7 becomes 3, 7.
            std::ranges::sort(common.givenUp);
            const auto twice = std::ranges::unique(common.givenUp);
            common.givenUp.erase(twice.begin(), twice.end());
            for (const std::uint32_t number : common.givenUp) {
                GetStorageTrace().Print("\n\tStorage ID=%d is set as reusable in all the GPU Storage Manager", number);
                GetChanges().Add({number, space});
                for (QRTVisGPUStorageManager* const manager : shared.managers)
                    if (QRTVisGPUStorage* const storage = manager->GetStorage(number, space)) {
                        // Forget comes first because it needs the name and the size. Emptying the
                        // whole record then also clears frame, value and index offset, so the next
                        // owner of the number starts with nothing of the old one.
                        manager->Forget(*storage, names);
                        *storage = {};
                    }
            }
            // The numbers become reusable under the same lock that covered the clearing, so
            // CreateStorage can't hand one out while an old record remains.
            common.free.insert(common.free.end(), common.givenUp.begin(), common.givenUp.end());
            if (!common.givenUp.empty())
                GetStorageTrace().Print("\n\t%d Storages can be reused in memory space %d",
                                        static_cast<int>(common.free.size()), space);
            common.givenUp.clear();
        }
    }
    // The lock is already released, so other threads needn't wait for the driver.
    Delete(names);
}

void QRTVisGPUStorageManager::sResetStorageInAllManagers(std::uint32_t number, std::uint32_t space)
{
    if (!IsNumber(number))
        return;
    GetStorageTrace().Print(
        "\nStorage ID=%d (in memory space %d) has asked to be reseted in all the GPU Storage Manager", number, space);
    const std::lock_guard lock(GetSharedStorages().mutex);
    // Name and size stay; frame 0 alone asks for new contents. UpdateFrameCounterOnStorage leaves
    // that 0 alone, so a reset isn't lost when the storage is drawn before it is refilled.
    for (QRTVisGPUStorageManager* const manager : GetSharedStorages().managers)
        if (QRTVisGPUStorage* const storage = manager->GetStorage(number, space))
            storage->SetFrame(0);
    GetChanges().Add({number, space});
}

std::uint64_t QRTVisGPUStorageManager::sGetChanges(std::uint64_t since, std::vector<QRTVisGPUStorageChange>& changes)
{
    return GetChanges().Get(since, changes);
}

std::uint32_t QRTVisGPUStorageManager::sGetOGLID(std::uint32_t number, std::uint32_t space)
{
    const std::lock_guard lock(GetSharedStorages().mutex);
    std::uint32_t name = 0;
    if (IsNumber(number))
        for (QRTVisGPUStorageManager* const manager : GetSharedStorages().managers)
            if (const QRTVisGPUStorage* const storage = manager->GetStorage(number, space))
                name = storage->GetID();
    return name;
}

QRTMutex& QRTVisGPUStorageManager::sGetMutex()
{
    return GetSharedStorages().mutex;
}

void QRTVisGPUStorageManager::SetNumberOfMemorySpaceToManage(std::uint32_t count)
{
    const std::lock_guard lock(GetSharedStorages().mutex);
    // The count begins at 1, so only space 0 is accepted until it is raised; 3 allows spaces 0 to
    // 2. Lists and tables follow later, when a space is first asked for.
    GetSharedStorages().spaceCount = count;
}

std::uint32_t QRTVisGPUStorageManager::GetNumberOfMemorySpaceManaged()
{
    const std::lock_guard lock(GetSharedStorages().mutex);
    return GetSharedStorages().spaceCount;
}
