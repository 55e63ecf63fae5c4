#pragma once

#include <cstdint>

std::uint32_t QRTVisHashIt(void* key);   ///< from the address; objects are aligned, so its two lowest bits say nothing
int QRTVisHashCompare(void* a, void* b); ///< 1 when both are the same pointer

/// Maps untyped keys to untyped values, with the caller's hash and comparison. Owns neither.
/// Keys are never null. Entries stay packed, in the order of insertion until one is removed.
class QRTVisHashTable
{
public:
    using Hash = std::uint32_t (*)(void* key);
    using Compare = int (*)(void* stored, void* searched); ///< not 0: equal

    struct Entry
    {
        void* key;
        void* value;
        Entry* next; ///< in the same bucket
    };

    explicit QRTVisHashTable(int size = 0, Hash hash = QRTVisHashIt, Compare compare = QRTVisHashCompare);
    QRTVisHashTable(const QRTVisHashTable&) = delete;
    QRTVisHashTable& operator=(const QRTVisHashTable&) = delete;
    ~QRTVisHashTable();

    int Insert(void* key, void* value); ///< 1 added, 0 an equal key is there and stays, -1 no memory
    void Remove(void* key);             ///< the last entry moves into the place that gets free
    void RemoveAll();                   ///< keeps the memory
    int ReAllocate(int size);           ///< 1: room for `size` entries, below 1 for twice as many as now

    void* Locate(void* key, void*& value) const; ///< the stored key and its value, or null twice
    Entry* LocateBucket(void* key) const;        ///< valid until the table changes
    void* KeyLocate(std::uint32_t hash) const;   ///< the first key of that hash
    void* NextWithKey(void* key) const;          ///< the next key of the same hash
    void* Next(void* key, void*& value) const;   ///< all keys in turn: null gives the first, null ends
    void* Get(int position) const;
    int Size() const { return _count; }
    void PrintStats() const {}

private:
    static std::uint32_t UpToNiceModulo(std::uint32_t size);
    bool Allocate(std::uint32_t buckets);
    void* FirstOfHash(const Entry* chain, std::uint32_t hash) const;
    Entry*& Bucket(void* key) const { return _heads[_hash(key) % static_cast<std::uint32_t>(_buckets)]; }
    Entry* NextEmptyBucket() const { return _entries + _count; }

    Compare _compare;
    Hash _hash;
    Entry** _heads = nullptr; // one block: the heads of the buckets, then as many entries
    Entry* _entries = nullptr;
    std::int32_t _buckets = 0;
    std::int32_t _count = 0;
};
