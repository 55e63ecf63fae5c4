/*
 * Checks a hash table from pointer to pointer, first by random insertions and removals beside a
 * std::map, then by small cases for the order of entries and for keys of equal hash. The keys are
 * numbers cast to pointers, so the table may hash and compare them but must not follow them.
 */
#include "basics/QRTVisHashTable.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

namespace {

void* Key(std::uintptr_t number)
{
    return reinterpret_cast<void*>(number);
}

TEST(HashTable, HoldsWhatAMapHolds)
{
    QRTVisHashTable table;
    std::map<void*, void*> expected;
    std::mt19937 random(1);
    for (int step = 0; step < 20000; ++step) {
        // Keys run from 8 to 2400 in steps of 8 and are never null, which Next uses for the start
        // and the end of a walk.
        void* const key = Key(8 * (1 + random() % 300));
        // It grows and shrinks in turn.
        if (random() % 10 < (step / 2000 % 2 ? 3u : 7u)) {
            void* const value = Key(random());
            // For a key already there both report false and keep the former value.
            EXPECT_EQ(table.Insert(key, value), expected.emplace(key, value).second);
        } else {
            table.Remove(key);
            expected.erase(key);
        }
        ASSERT_EQ(table.Size(), static_cast<int>(expected.size()));
    }
    for (const auto& [key, value] : expected) {
        void* found;
        EXPECT_EQ(table.Locate(key, found), key);
        EXPECT_EQ(found, value);
    }
    std::map<void*, void*> walked;
    void* value;
    for (void* key = table.Next(nullptr, value); key; key = table.Next(key, value))
        walked[key] = value;
    EXPECT_EQ(walked, expected);
}

TEST(HashTable, StaysPackedInTheOrderOfInsertion)
{
    QRTVisHashTable table;
    void* value;
    EXPECT_EQ(table.Next(nullptr, value), nullptr);
    for (const int key : {1, 2, 3})
        table.Insert(Key(key), nullptr);
    // The last entry fills the gap, so 1, 2, 3 becomes 3, 2.
    table.Remove(Key(1));
    EXPECT_EQ(table.Get(0), Key(3));
    EXPECT_EQ(table.Get(1), Key(2));
    EXPECT_EQ(table.Get(2), nullptr);
    EXPECT_EQ(table.Get(-1), nullptr);
    table.RemoveAll();
    EXPECT_EQ(table.Size(), 0);
    EXPECT_EQ(table.Locate(Key(2), value), nullptr);
    EXPECT_EQ(value, nullptr);
}

TEST(HashTable, FindsAllKeysOfOneHash)
{
    const auto lastDigit = [](void* key) {
        return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(key) % 10);
    };
    QRTVisHashTable table(20, lastDigit);
    for (const int key : {13, 7, 23, 3})
        table.Insert(Key(key), nullptr);
    // 13, 23 and 3 share the hash 3 and come out in the order of insertion, with 7 passed over. 33
    // has that hash too but is not in the table, so nothing follows it.
    EXPECT_EQ(table.KeyLocate(3), Key(13));
    EXPECT_EQ(table.NextWithKey(Key(13)), Key(23));
    EXPECT_EQ(table.NextWithKey(Key(23)), Key(3));
    EXPECT_EQ(table.NextWithKey(Key(3)), nullptr);
    EXPECT_EQ(table.NextWithKey(Key(33)), nullptr);
    EXPECT_EQ(table.KeyLocate(4), nullptr);
}

} // namespace
