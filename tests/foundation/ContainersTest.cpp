#include "foundation/QRTSortedSetOfObject.h"
#include "foundation/list.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

int a, b, c, d;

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

    EXPECT_EQ(numbers.RemoveItem(&b), 4) << "the last one";
    EXPECT_EQ(numbers.RemoveItem(&b), 2);
    EXPECT_EQ(numbers.RemoveItem(&b), 4) << "absent: the size";
    EXPECT_THAT(numbers, ElementsAre(&c, &a, nullptr, &d));
}

TEST(List, KeepsItsOrderThroughManyAdditionsAndRemovals)
{
    std::vector<int> values(1000);
    list<int> numbers;
    std::vector<int*> expected;
    for (int i = 0; i < 1000; ++i) {
        if (i % 3) {
            numbers.Append(&values[i]);
            expected.push_back(&values[i]);
        } else {
            numbers.InsertFirst(&values[i]);
            expected.insert(expected.begin(), &values[i]);
        }
        if (i % 5 == 0) {
            numbers.RemovePosition(i / 5);
            expected.erase(expected.begin() + i / 5);
        }
    }
    EXPECT_THAT(numbers, testing::ElementsAreArray(expected));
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
    numbers.RemoveItem(&a); // behind the cursor
    numbers.RemoveItem(&c); // under it
    EXPECT_EQ(numbers.Next(), &d);
    EXPECT_EQ(numbers.Next(), nullptr);
}

TEST(SetOfObject, HoldsPointersInOrder)
{
    QRTSetOfObject set;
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
        byAddress += &numbers[4 - (&number - numbers)];
        byAddress += &number;
    }
    byValue += nullptr;
    EXPECT_THAT(Elements(byValue), ElementsAre(numbers + 1, numbers + 2, numbers + 4, numbers));
    EXPECT_THAT(Elements(byAddress), ElementsAre(numbers, numbers + 1, numbers + 2, numbers + 3, numbers + 4));

    EXPECT_EQ(byValue.Find(&numbers[3]), 1) << "by its equal";
    byValue -= &numbers[3];
    EXPECT_EQ(byValue.Find(&numbers[2]), -1);
    byValue -= &numbers[2];
    EXPECT_EQ(byValue.GetSize(), 3);
}
