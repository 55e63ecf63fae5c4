/*
 * Checks the pointer containers, the list and the sets of objects, for order, duplicates, null,
 * lookup, removal, copying and the cursor. The elements are addresses of ints that belong to the
 * tests. Small cases spell out the expected order, a long random run compares the list with a
 * std::vector given the same changes, and two more use the list with very many elements and from
 * several threads.
 */
#include "basics/QRTSortedSetOfObject.h"
#include "basics/list.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <random>
#include <thread>
#include <vector>

using testing::ElementsAre;

namespace {

int a, b, c, d;

// Zero makes two elements equal for the sorted set, so it keeps just one of them. The difference
// must fit in an int, as it does for the numbers 1 to 5.
int CompareNumbers(void* x, void* y)
{
    return *static_cast<int*>(x) - *static_cast<int*>(y);
}

template <class Set>
std::vector<void*> Elements(const Set& set)
{
    std::vector<void*> elements;
    for (int i = 0; i < set.GetSize(); ++i)
        elements.push_back(set[i]);
    return elements;
}

} // namespace

TEST(List, GrowsAtBothEnds)
{
    list<int> numbers;
    numbers.Append(&b);
    numbers.InsertFirst(&a);
    numbers.Append(nullptr);
    numbers.Append(&b);
    EXPECT_THAT(numbers, ElementsAre(&a, &b, nullptr, &b));

    numbers.AppendIfAbsent(&a);
    numbers.AppendIfAbsent(nullptr);
    numbers.InsertFirstIfAbsent(&b);
    numbers.InsertFirstIfAbsent(nullptr);
    EXPECT_EQ(numbers.Size(), 4);
    numbers.InsertFirstIfAbsent(&c);
    numbers.AppendIfAbsent(&d);
    EXPECT_THAT(numbers, ElementsAre(&c, &a, &b, nullptr, &b, &d));

    // In c, a, b, null, b, d the last b stands at 4 and the other at 2. The third result, again 4,
    // is no position but the size left.
    EXPECT_EQ(numbers.RemoveItem(&b), 4) << "the last one";
    EXPECT_EQ(numbers.RemoveItem(&b), 2);
    EXPECT_EQ(numbers.RemoveItem(&b), 4) << "absent: the size";
    EXPECT_THAT(numbers, ElementsAre(&c, &a, nullptr, &d));
}

/// Every operation at every length, against an array that does the same by walking.
TEST(List, KeepsItsOrderThroughManyAdditionsAndRemovals)
{
    std::mt19937 random(1);
    std::vector<int> values(1500);
    list<int> numbers;
    std::vector<int*> expected;
    // The base() of a reverse iterator points one past the element found, hence the - 1. For a, b,
    // a the last a gives 3 - 1 = 2; with nothing found base() is begin() and the result is -1.
    const auto lastOf = [&expected](const int* value) {
        return static_cast<int>(std::find(expected.rbegin(), expected.rend(), value).base() - expected.begin()) - 1;
    };
    for (int step = 0; step < 60000; ++step) {
        // Append and InsertFirst work only in alternate stretches of 10000 steps, so the list
        // grows long and then shrinks again.
        const bool growing = step / 10000 % 2 == 0;
        int* const value = random() % 50 ? &values[random() % values.size()] : nullptr;
        const int size = numbers.Size(), position = size ? static_cast<int>(random() % size) : 0;
        switch (random() % 8) {
        case 0:
        case 1:
            if (growing) {
                numbers.Append(value);
                expected.push_back(value);
            }
            break;
        case 2:
            if (growing) {
                numbers.InsertFirst(value);
                expected.insert(expected.begin(), value);
            }
            break;
        case 3:
            numbers.AppendIfAbsent(value);
            if (value && lastOf(value) < 0)
                expected.push_back(value);
            break;
        case 4:
            if (size) {
                numbers.Replace(position, value);
                expected[position] = value;
            }
            break;
        case 5:
            if (size) {
                numbers.RemovePosition(position);
                expected.erase(expected.begin() + position);
            }
            break;
        default:
            // Locate reports an absent element as -1, RemoveItem as the size, which is why size
            // was read before anything changed.
            const int found = lastOf(value);
            ASSERT_EQ(numbers.Locate(value), found);
            if (found >= 0)
                expected.erase(expected.begin() + found);
            ASSERT_EQ(numbers.RemoveItem(value), found < 0 ? size : found);
        }
        ASSERT_EQ(numbers.Size(), static_cast<int>(expected.size()));
        if (!expected.empty()) {
            const int asked = static_cast<int>(random() % expected.size());
            ASSERT_EQ(numbers[asked], expected[asked]);
        }
        if (step % 500 == 0) {
            ASSERT_TRUE(std::equal(numbers.begin(), numbers.end(), expected.begin(), expected.end()));
        }
    }
}

TEST(List, LeavesInAnyOrderWithoutAWalk)
{
    constexpr int Count = 300000; // walking would take minutes
    std::vector<int> values(Count);
    list<int> numbers;
    for (int& value : values)
        numbers.AppendIfAbsent(&value);
    // 7919 shares no factor with 300000, so each index comes up once, in scattered order. Near the
    // end the product reaches about 2.4 billion, more than a 32-bit int holds, hence LL.
    for (int i = 0; i < Count; ++i)
        numbers.RemoveItem(&values[i * 7919LL % Count]);
    EXPECT_TRUE(numbers.IsEmpty());
    EXPECT_EQ(sizeof(numbers), sizeof(void*));
}

TEST(List, IsReadBySeveralThreads)
{
    std::vector<int> values(5000);
    list<int> numbers;
    for (int& value : values)
        numbers.Append(&value);
    // Removing the even elements leaves values[2 * i + 1] at position i, so positions differ from
    // those at which the elements were added.
    for (int i = 0; i < 5000; i += 2)
        numbers.RemoveItem(&values[i]);
    std::vector<std::thread> threads;
    std::atomic<int> faults = 0;
    for (int thread = 0; thread < 4; ++thread)
        threads.emplace_back([&, thread] {
            for (int i = 0; i < 2500; ++i) {
                int* const value = &values[2 * i + 1];
                // Odd threads read by position and even ones look up by element, so both kinds of
                // reading overlap. Faults are counted atomically and checked after the join.
                faults += thread % 2 ? numbers[i] != value : numbers.Locate(value) != i;
                if (i == 100 * thread)
                    faults += numbers.begin()[i] != value;
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_EQ(faults, 0);
}

TEST(List, CopiesAreIndependentAndKeepTheCursor)
{
    list<int> numbers;
    for (int* number : {&a, &b, &c})
        numbers.Append(number);
    numbers.SetCursor(2);
    list<int> copy;
    copy.Append(&d);
    copy = numbers;
    copy = *&copy;
    EXPECT_EQ(copy.Next(), &c);
    copy.Append(&d);
    numbers.RemoveAll();
    EXPECT_TRUE(numbers.IsEmpty());
    EXPECT_THAT(copy, ElementsAre(&a, &b, &c, &d));
    EXPECT_TRUE(list<int>(numbers).IsEmpty());
}

TEST(List, CursorStaysOnTheNextElement)
{
    list<int> numbers;
    for (int* number : {&a, &b, &c, &d})
        numbers.Append(number);
    numbers.Start();
    EXPECT_EQ(numbers.Next(), &a);
    EXPECT_EQ(numbers.Next(), &b);
    // The cursor is at position 2, on c. Removing a shifts it to 1, still on c; removing c leaves
    // it on d.
    numbers.RemoveItem(&a); // behind the cursor
    numbers.RemoveItem(&c); // under it
    EXPECT_EQ(numbers.Next(), &d);
    EXPECT_EQ(numbers.Next(), nullptr);
}

TEST(SetOfObject, HoldsPointersInOrder)
{
    QRTSetOfObject set;
    // The null is ignored, while the second &a is kept. The cast gives the braced list a single
    // element type, without which it would not compile.
    for (int* number : {&a, &b, &a, static_cast<int*>(nullptr)})
        set += number;
    EXPECT_THAT(Elements(set), ElementsAre(&a, &b, &a));
    EXPECT_EQ(set.IsMember(&a), 2);
    EXPECT_EQ(set.IsMember(&c), -1);
    EXPECT_EQ(set[-1], nullptr);
    EXPECT_EQ(set[3], nullptr);

    QRTSetOfObject copy(set);
    set -= &a;
    set -= &c;
    EXPECT_THAT(Elements(set), ElementsAre(&a, &b));
    set = *&set;
    EXPECT_THAT(Elements(set), ElementsAre(&a, &b));
    set.Empty();
    EXPECT_EQ(set.GetSize(), 0);
    EXPECT_THAT(Elements(copy), ElementsAre(&a, &b, &a));
}

TEST(SetOfObject, SortedSetsKeepOneOfEqualElements)
{
    int numbers[] = {5, 1, 3, 3, 4};
    QRTSortedSetOfObject byValue(0, CompareNumbers), byAddress;
    for (int& number : numbers) {
        byValue += &number;
        // Each address is added twice and out of order. The set without a comparison function
        // sorts by address and keeps one of each.
        byAddress += &numbers[4 - (&number - numbers)];
        byAddress += &number;
    }
    byValue += nullptr;
    EXPECT_THAT(Elements(byValue), ElementsAre(numbers + 1, numbers + 2, numbers + 4, numbers));
    EXPECT_THAT(Elements(byAddress), ElementsAre(numbers, numbers + 1, numbers + 2, numbers + 3, numbers + 4));

    EXPECT_EQ(byValue.Find(&numbers[3]), 1) << "by its equal";
    // Removal goes by the comparison too: &numbers[3] was never kept, yet it takes out
    // &numbers[2], as both hold 3. The next removal then finds nothing.
    byValue -= &numbers[3];
    EXPECT_EQ(byValue.Find(&numbers[2]), -1);
    byValue -= &numbers[2];
    EXPECT_EQ(byValue.GetSize(), 3);
}
