#pragma once

#include <cstdint>
#include <vector>

class QRTVisuContext;

/// What one rendering context has on the graphics card for a texture number.
class QRTVisTexturesStorage
{
public:
    std::uint32_t GetID() const { return _name; } ///< the driver's name; 0: none
    void SetID(std::uint32_t name) { _name = name; }
    std::uint32_t IsValid() const { return _valid; } ///< 0: the pixels must be sent again
    void SetValid(std::uint32_t valid) { _valid = valid; }

private:
    std::uint32_t _name = 0, _valid = 0;
};

/// The numbers of textures, which hold in every rendering context, and what they stand for in one of them.
class QRTVisTexturesStorageManager
{
public:
    explicit QRTVisTexturesStorageManager(QRTVisuContext* context);
    virtual ~QRTVisTexturesStorageManager(); ///< leaves the card alone: DestroyAllStorages comes first
    QRTVisTexturesStorageManager(const QRTVisTexturesStorageManager&) = delete;
    QRTVisTexturesStorageManager& operator=(const QRTVisTexturesStorageManager&) = delete;

    /// 0 asks for a new number, or one that was given up; another one becomes known here.
    std::uint32_t CreateStorage(std::uint32_t number);
    QRTVisTexturesStorage* GetStorage(std::uint32_t number); ///< null: unknown here
    void DestroyStorage(std::uint32_t number);
    void DestroyAllStorages();

    /// Makes each context current in turn. Where one is in use on another thread, the texture goes with the next one that
    /// is made there.
    static void sFreeStorageInAllManagers(std::uint32_t number);
    static void sResetStorageInAllManagers(std::uint32_t number);

private:
    void DeleteLeft();

    QRTVisuContext* _context;
    std::vector<QRTVisTexturesStorage> _storages; ///< that of number n is at n - 1
    std::vector<std::uint32_t> _left;             ///< names of textures that nobody needs
};
