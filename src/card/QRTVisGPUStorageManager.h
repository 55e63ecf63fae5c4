#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

class QRTMutex;
class QRTVisuContext;

/// What one rendering context has on the graphics card for a storage number.
class QRTVisGPUStorage
{
public:
    std::uint32_t GetID() const { return _name; } ///< the driver's name; 0 or 0x7FFFFFFF: none
    void SetID(std::uint32_t name) { _name = name; }
    std::uint32_t GetSize() const { return _size; } ///< bytes
    void SetSize(std::uint32_t size) { _size = size; }
    std::uint32_t GetIndexOffset() const { return _indexOffset; }
    void SetIndexOffset(std::uint32_t offset) { _indexOffset = offset; }
    std::uint16_t GetFrame() const { return _frame; } ///< of the last use; 0: to be filled again
    void SetFrame(std::uint16_t frame) { _frame = frame; }
    std::uint16_t GetValue() const { return _value; } ///< the driver's own
    void SetValue(std::uint16_t value) { _value = value; }

private:
    std::uint32_t _name = 0, _size = 0, _indexOffset = 0;
    std::uint16_t _frame = 0, _value = 0;
};

struct QRTVisGPUStorageChange
{
    std::uint32_t number, space; ///< number 0: anything may have changed
};

/// Primitives name their data on the graphics card by small numbers that hold in every rendering context; each context has
/// such a manager, which knows what they stand for there. Numbers count in memory spaces of their own. What is given up
/// from any thread waits until the driver asks for it, with a context current.
class QRTVisGPUStorageManager
{
public:
    explicit QRTVisGPUStorageManager(QRTVisuContext* context);
    virtual ~QRTVisGPUStorageManager(); ///< leaves the card alone: DestroyAllStorages comes first
    QRTVisGPUStorageManager(const QRTVisGPUStorageManager&) = delete;
    QRTVisGPUStorageManager& operator=(const QRTVisGPUStorageManager&) = delete;

    /// 0 asks for a new number, or one that was given up; another one becomes known here.
    std::uint32_t CreateStorage(std::uint32_t number, std::uint32_t space);
    QRTVisGPUStorage* GetStorage(std::uint32_t number, std::uint32_t space); ///< null: unknown here
    void DestroyStorage(std::uint32_t number, std::uint32_t space);
    void DestroyAllStorages();
    void DestroyAllUnusedStorages();

    // The memory budget, in bytes
    void IncreaseMemFree(float bytes);
    void DecreaseMemFree(float bytes) { _free -= bytes; }
    float CheckMemFree(float bytes) const; ///< 0: there is no room
    void GetMemoryUsed(std::uint32_t* bytes, std::uint32_t space) const;
    void GetNbVBO(std::uint32_t* count, std::uint32_t space) const;

    /// The view mode of materials has changed, and what was packed for the card with it.
    void SetResetFlag(int on) { _mustReset = on; }
    int GetResetFlag() const { return _mustReset; }

    std::uint16_t GetFrame() const;
    void IncreaseFrameCounter();
    void UpdateFrameCounterOnStorage(std::uint32_t number, std::uint32_t space); ///< one to be filled again stays so

    static void sFreeStorageInAllManagers(std::uint32_t number, std::uint32_t space); ///< from any thread
    static void sFreeStorageInAllManagers(); ///< what was given up goes; a context must be current
    static void sResetStorageInAllManagers(std::uint32_t number, std::uint32_t space);
    /// Adds what was given up or reset on any card since this was asked last, for who lists it elsewhere. Answers the
    /// `since` of the next time; the first one is 0.
    static std::uint64_t sGetChanges(std::uint64_t since, std::vector<QRTVisGPUStorageChange>& changes);
    static std::uint32_t sGetOGLID(std::uint32_t number, std::uint32_t space);
    static QRTMutex& sGetMutex();
    static void SetNumberOfMemorySpaceToManage(std::uint32_t count);
    static std::uint32_t GetNumberOfMemorySpaceManaged();

private:
    using Table = std::vector<QRTVisGPUStorage>; ///< of one space; the record of number n is at n - 1

    void Forget(QRTVisGPUStorage& storage, std::vector<std::uint64_t>& names); ///< its name is added to the others

    QRTVisuContext* _context;
    std::atomic<float> _free; // other threads give back too
    int _mustReset = 0;
    std::uint16_t _frame = 1; ///< never 0
    std::vector<Table> _spaces;
};
