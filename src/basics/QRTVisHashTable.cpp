/*
 * A chained hash table whose heads and entries share one block. Entries fill the block from the
 * front, so walking over all keys is a walk over an array, while the chains serve the lookups. A
 * full table moves to a larger block and a sparse one to a smaller block, and both put every entry
 * in again. Pointers to entries are therefore good only until the next insertion or removal.
 */
#include "basics/QRTVisHashTable.h"

#include "system/QRTError.h"
#include "system/QRTProcess.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <string>

namespace {

constexpr std::uint32_t SmallestTable = 5;
constexpr int SmallestShrunk = 12; // a table with fewer entries keeps its size

} // namespace

std::uint32_t QRTVisHashIt(void* key)
{
    // Only the low 32 bits count, and the shift keeps their sign: 0x80000010 gives 0xE0000004.
    return static_cast<std::uint32_t>(static_cast<std::int32_t>(reinterpret_cast<std::uintptr_t>(key)) >> 2);
}

int QRTVisHashCompare(void* a, void* b)
{
    return a == b;
}

QRTVisHashTable::QRTVisHashTable(int size, Hash hash, Compare compare) : _compare(compare), _hash(hash)
{
    if (!Allocate(std::max(SmallestTable, UpToNiceModulo(std::max(size, 0)))))
        QRTThrow(QRTResourceError(QRTOutOfMemory));
}

QRTVisHashTable::~QRTVisHashTable()
{
    std::free(_heads);
}

/// The next number that no small prime divides, so that regular addresses spread over all buckets.
std::uint32_t QRTVisHashTable::UpToNiceModulo(std::uint32_t size)
{
    const auto isNice = [](std::uint32_t number) {
        // Only primes below the number are tried, so that 11 or 19 pass themselves: 10 becomes 11,
        // and 25 becomes 29.
        return std::ranges::none_of(std::initializer_list<std::uint32_t>{2, 3, 5, 7, 11, 13, 17, 19},
                                    [=](std::uint32_t prime) { return prime < number && number % prime == 0; });
    };
    while (!isNice(size))
        ++size;
    return size;
}

// On failure the members still describe the old block. On success they describe an empty new one,
// and the old block is not freed: the caller must have kept its address.
bool QRTVisHashTable::Allocate(std::uint32_t buckets)
{
    if (buckets > std::uint32_t{std::numeric_limits<std::int32_t>::max()})
        return false;
    void* const block = std::malloc(buckets * (sizeof(Entry*) + sizeof(Entry)));
    if (!block)
        return false;
    _heads = static_cast<Entry**>(block);
    _entries = reinterpret_cast<Entry*>(_heads + buckets);
    _buckets = static_cast<std::int32_t>(buckets);
    RemoveAll();
    return true;
}

int QRTVisHashTable::ReAllocate(int size)
{
    const std::uint32_t wanted = size < 1 ? 2 * static_cast<std::uint32_t>(_buckets) : static_cast<std::uint32_t>(size);
    Entry** const oldBlock = _heads;
    const Entry* const oldEntries = _entries;
    const int oldCount = _count;
    // There is at least one place for each old entry, so the insertions below never make the table
    // grow again.
    if (!Allocate(UpToNiceModulo(std::max(wanted, static_cast<std::uint32_t>(oldCount))))) {
        QRTSysLogAbend(("VISU : Failed to resize the QRTVisHashTable with size : " + std::to_string(size)).c_str());
        return 0;
    }
    for (int i = 0; i < oldCount; ++i)
        Insert(oldEntries[i].key, oldEntries[i].value);
    std::free(oldBlock);
    return 1;
}

int QRTVisHashTable::Insert(void* key, void* value)
{
    Entry** link = &Bucket(key);
    for (; *link; link = &(*link)->next)
        if (_compare((*link)->key, key))
            return 0;
    if (_count == _buckets) {
        if (!ReAllocate(0))
            return -1;
        // The old block is freed and `link` pointed into it, so the search for the end of the
        // chain starts anew.
        return Insert(key, value);
    }
    *link = NextEmptyBucket();
    **link = {key, value, nullptr};
    ++_count;
    return 1;
}

void QRTVisHashTable::Remove(void* key)
{
    Entry** link = &Bucket(key);
    while (*link && !_compare((*link)->key, key))
        link = &(*link)->next;
    if (!*link)
        return;
    Entry* const freed = *link;
    *link = freed->next;

    // The last entry fills the hole to keep the entries packed. The link that led to it must then
    // lead to its new place, and hashing its key finds the chain, so that key must still be
    // readable.
    Entry* const last = _entries + --_count;
    if (freed != last) {
        Entry** toLast = &Bucket(last->key);
        while (*toLast != last)
            toLast = &(*toLast)->next;
        *freed = *last;
        *toLast = freed;
    }
    // With 101 buckets, 25 entries are few enough: 27 are asked for, which gives 29 buckets.
    if (_count >= SmallestShrunk && std::int64_t{4} * _count < _buckets)
        ReAllocate(static_cast<int>(_count * 1.1));
}

void QRTVisHashTable::RemoveAll()
{
    std::fill_n(_heads, _buckets, nullptr);
    _count = 0;
}

QRTVisHashTable::Entry* QRTVisHashTable::LocateBucket(void* key) const
{
    Entry* entry = Bucket(key);
    while (entry && !_compare(entry->key, key))
        entry = entry->next;
    return entry;
}

void* QRTVisHashTable::Locate(void* key, void*& value) const
{
    const Entry* const entry = LocateBucket(key);
    value = entry ? entry->value : nullptr;
    // The key tells a stored null value from a missing entry.
    return entry ? entry->key : nullptr;
}

void* QRTVisHashTable::KeyLocate(std::uint32_t hash) const
{
    // Different hashes can share a bucket, so the whole hash is compared along the chain.
    return FirstOfHash(_heads[hash % static_cast<std::uint32_t>(_buckets)], hash);
}

void* QRTVisHashTable::NextWithKey(void* key) const
{
    const Entry* const entry = key ? LocateBucket(key) : nullptr;
    return entry ? FirstOfHash(entry->next, _hash(key)) : nullptr;
}

void* QRTVisHashTable::FirstOfHash(const Entry* chain, std::uint32_t hash) const
{
    while (chain && _hash(chain->key) != hash)
        chain = chain->next;
    return chain ? chain->key : nullptr;
}

void* QRTVisHashTable::Next(void* key, void*& value) const
{
    value = nullptr;
    const Entry* next = _entries;
    if (key) {
        const Entry* const entry = LocateBucket(key);
        // A key removed during a walk is no longer found and ends the walk, so fetch the next key
        // before removing one.
        if (!entry)
            return nullptr;
        next = entry + 1;
    }
    if (next == NextEmptyBucket())
        return nullptr;
    value = next->value;
    return next->key;
}

void* QRTVisHashTable::Get(int position) const
{
    return position >= 0 && position < _count ? _entries[position].key : nullptr;
}
