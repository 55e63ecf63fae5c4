/*
 * Runs several sorts, and the searches and strips that go with them, over arrays of records with m
 * components. The sorts are held to two promises: records end up in lexicographic order, and the
 * permutation tells where each one went. Inputs makes the data, IsInOrder checks the order, and
 * Moved carries the input through the permutation to compare it with the result. Some sorts move
 * values and others only pointers to records, so each kind has its own set of checks.
 */
#include "basics/QRTVisMultipleSort.h"
#include "basics/QRTVisSort.h"

#include <gmock/gmock.h>

#include <limits>
#include <numeric>
#include <random>
#include <vector>

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

/// Records of m components in several orders, with and without equals.
template <class T>
std::vector<std::vector<T>> Inputs(int m)
{
    std::mt19937 random(3);
    std::vector<std::vector<T>> inputs;
    for (const int count : {1, 2, 3, 7, 49, 50, 51, 300, 2000})
        for (const int distinct : {1, 5, 1000000}) {
            std::vector<T> values(count * m);
            // The remainder is made an int before the subtraction, as unsigned values would wrap.
            // With distinct at 5 the values run from -2 to 2, and with 1 all are 0.
            for (T& value : values)
                value = static_cast<T>(static_cast<int>(random() % distinct) - distinct / 2);
            inputs.push_back(values);
            QRTVisHeapSortM(values.data(), m, count);
            inputs.push_back(values);
            std::reverse(values.begin(), values.end());
            inputs.push_back(values);
        }
    return inputs;
}

template <class T>
bool IsInOrder(const std::vector<T>& values, int m)
{
    for (std::size_t i = m; i < values.size(); i += m)
        if (std::lexicographical_compare(values.begin() + i, values.begin() + i + m, values.begin() + i - m,
                                         values.begin() + i))
            return false;
    return true;
}

template <class T>
std::vector<T*> Pointers(std::vector<T>& values, int m)
{
    std::vector<T*> pointers;
    for (std::size_t i = 0; i < values.size(); i += m)
        pointers.push_back(&values[i]);
    return pointers;
}

template <class T>
std::vector<T> Moved(const std::vector<T>& input, const std::vector<int>& permutation)
{
    // The -77 stays in places that no element was sent to, and at() throws for a number out of
    // range, such as the -1 that permutations start with. T can be a pointer type too; such values
    // are compared and not followed.
    std::vector<T> moved(input.size(), T(-77));
    for (std::size_t i = 0; i < input.size(); ++i)
        moved.at(permutation[i]) = input[i];
    return moved;
}

template <class T>
void ExpectContiguousSorts()
{
    for (const int m : {1, 3})
        for (const std::vector<T>& input : Inputs<T>(m)) {
            // Permutations here have one entry for each value, not for each record. Mind the
            // counts: QRTVisHeapSortM takes the number of records, size / m, and MultipleSort the
            // number of values.
            const int size = static_cast<int>(input.size());
            const auto check = [&](const char* what, auto sort) {
                std::vector<T> values = input;
                std::vector<int> permutation(size, -1);
                sort(values.data(), permutation.data());
                EXPECT_TRUE(IsInOrder(values, m)) << what << ", " << size / m << " records of " << m;
                EXPECT_EQ(Moved(input, permutation), values) << what << ", " << size / m << " records of " << m;
            };
            check("heap sort of records", [&](T* values, int* p) { QRTVisHeapSortM(values, m, size / m, p); });
            if (m == 1)
                check("heap sort", [&](T* values, int* p) { QRTVisHeapSort(values, size, p); });
            if constexpr (!std::is_same_v<T, double>) {
                check("multiple sort", [&](T* values, int* p) { MultipleSort(values, m, size, p); });
                if (m == 1)
                    check("single sort", [&](T* values, int* p) { SingleSort(values, size, p); });
            }
        }
}

TEST(Sort, PutsValuesInOrderAndTellsWhereTheyWent)
{
    ExpectContiguousSorts<int>();
    ExpectContiguousSorts<float>();
    ExpectContiguousSorts<double>();
}

template <class T>
void ExpectPointerSorts()
{
    constexpr int M = 2;
    for (std::vector<T> input : Inputs<T>(M)) {
        const std::vector<T*> before = Pointers(input, M);
        const int count = static_cast<int>(before.size());
        // The records stay where they are and only the pointers move. With newToOld the
        // permutation goes the other way: entry i is the old place of the pointer now at i, so it
        // is applied to the result and must give back the start.
        const auto check = [&](const char* what, auto sort, bool newToOld = false) {
            std::vector<T*> pointers = before;
            std::vector<int> permutation(count, -1);
            sort(pointers.data(), permutation.data());
            std::vector<T> values;
            for (const T* record : pointers)
                values.insert(values.end(), record, record + M);
            EXPECT_TRUE(IsInOrder(values, M)) << what << ", " << count;
            EXPECT_EQ(newToOld ? Moved(pointers, permutation) : Moved(before, permutation),
                      newToOld ? before : pointers)
                << what << ", " << count;
        };
        check("heap sort", [&](T** records, int* p) { QRTVisHeapSortMOpt(records, M, count, p); });
        check("insertion sort", [&](T** records, int* p) { QRTVisInsertionSortMOpt(records, M, count, p); });
        if constexpr (!std::is_same_v<T, double>) {
            check(
                "intro sort", [&](T** records, int* p) { QRTVisIntroSortMOpt(records, M, count, p); }, true);
            check("multiple sort", [&](T** records, int* p) { MultipleSortOpt(records, M, count, p); });
        }
    }
}

TEST(Sort, MovesPointersAndTellsWhereTheyWent)
{
    ExpectPointerSorts<int>();
    ExpectPointerSorts<float>();
    ExpectPointerSorts<double>();
}

TEST(Sort, NumbersOfTheCallerTakePart)
{
    // Values and records: the place at each element's number. Pointers: the number of the new place.
    int values[] = {30, 10, 20};
    // 30 has the number 2 and ends at place 2, so numbers[2] becomes 2; likewise 10 with the
    // number 0 and 20 with the number 1.
    int numbers[] = {2, 0, 1};
    QRTVisHeapSort(values, 3, numbers, 1);
    EXPECT_THAT(numbers, ElementsAre(0, 1, 2));

    int records[] = {30, 10, 20};
    int* pointers[] = {records, records + 1, records + 2};
    // 30 moves to the last place, whose number is 9, 10 to the first with 7, and 20 to the middle
    // with 8.
    int ofPlaces[] = {7, 8, 9};
    QRTVisHeapSortMOpt(pointers, 1, 3, ofPlaces, 1);
    EXPECT_THAT(ofPlaces, ElementsAre(9, 7, 8));

    int* again[] = {records, records + 1, records + 2};
    // Here the numbers go along with their pointers: 10 brings 8, 20 brings 9 and 30 brings 7.
    int travelling[] = {7, 8, 9};
    QRTVisIntroSortMOpt(again, 1, 3, travelling, 1);
    EXPECT_THAT(travelling, ElementsAre(8, 9, 7));
}

TEST(Sort, TakesTheCallersComparison)
{
    double values[] = {1, 3, 2};
    QRTVisHeapSort(values, 3, [](const double& a, const double& b) { return (a < b) - (a > b); });
    EXPECT_THAT(values, ElementsAre(3, 2, 1));

    void* addresses[] = {values + 2, values, values + 1};
    QRTVisHeapSort(addresses, 3);
    EXPECT_THAT(addresses, ElementsAre(values, values + 1, values + 2));
}

TEST(Sort, LeavesTinyAndMissingInputAlone)
{
    int permutation[] = {5, 5};
    QRTVisHeapSort<int>(nullptr, 3, permutation);
    SingleSort<float>(nullptr, 3, permutation);
    EXPECT_THAT(permutation, ElementsAre(5, 5));

    int value = 4;
    SingleSort(&value, 1, permutation);
    EXPECT_THAT(permutation, ElementsAre(0, 5));
    int record[] = {9, 8};
    MultipleSort(record, 2, 2, permutation);
    EXPECT_THAT(permutation, ElementsAre(0, 1));

    int* pointers[] = {record, record + 1};
    MultipleSortOpt(pointers, 1, 2, nullptr);
    EXPECT_EQ(pointers[0], record) << "without a permutation nothing moves";
}

TEST(Sort, LeavesRecordsInOrderWhereTheyAre)
{
    std::vector<int> values; // equals too, and more than the partitions of a short array
    // Neighbouring records are often equal, for instance {0, 0} for i from 0 to 6, and equal ones
    // have to keep their order.
    for (int i = 0; i < 30000; ++i)
        values.insert(values.end(), {i / 1000, i / 7});
    const std::vector<int> before = values;
    std::vector<int> permutation(values.size());
    MultipleSort(values.data(), 2, static_cast<int>(values.size()), permutation.data());
    EXPECT_EQ(values, before);
    EXPECT_TRUE(std::is_sorted(permutation.begin(), permutation.end()));
}

TEST(Sort, SurvivesWhatIsNoNumber)
{
    constexpr float None = std::numeric_limits<float>::quiet_NaN();
    std::mt19937 random(5);
    std::vector<float> input(3000);
    for (float& value : input)
        value = random() % 3 ? static_cast<float>(random() % 50) : None;
    std::vector<int> permutation(input.size());
    std::vector<float> values = input;
    MultipleSort(values.data(), 3, 3000, permutation.data());
    std::vector<float*> pointers = Pointers(input, 3);
    MultipleSortOpt(pointers.data(), 3, 1000, permutation.data());
    QRTVisIntroSortMOpt(pointers.data(), 3, 1000, permutation.data());
    // About one value in three is not a number and compares false with everything, so no order is
    // asked for, only that each index from 0 to 999 is still there once.
    std::sort(permutation.begin(), permutation.begin() + 1000);
    for (int i = 0; i < 1000; ++i)
        ASSERT_EQ(permutation[i], i);
}

TEST(Sort, SearchesWithinATolerance)
{
    const int values[] = {1, 4, 9};
    EXPECT_EQ(SingleSearch(values, 3, 7, 2), 2);
    EXPECT_EQ(SingleSearch(values, 3, 7, 1), -1);
    EXPECT_EQ(SingleSearch(values, 0, 7, 1), -1);
    constexpr int Lowest = std::numeric_limits<int>::min();
    // In 32 bits the highest int minus the lowest would wrap to -1, which would pass as within 5.
    const int extremes[] = {Lowest, std::numeric_limits<int>::max()};
    EXPECT_EQ(SingleSearch(extremes + 1, 1, Lowest, 5), -1) << "the difference does not wrap";

    const float records[] = {0, 1, 0, 5, 2, 2, 3, 1};
    // The result is the index of the record's first value, not the number of the record, so it
    // goes up in twos.
    for (int i = 0; i < 8; i += 2) {
        const float key[] = {records[i], records[i + 1] + 0.0005f};
        EXPECT_EQ(MultipleSearch(records, 2, 8, key, 0.001f), i);
    }
}

TEST(Sort, WeldsWhatLiesWithinATolerance)
{
    // Neighbours chain; pointers are compared with the one that stayed.
    float chain[] = {0, 0, 0, 0.0008f, 0, 0, 0.0016f, 0, 0, 0.5f, 0, 0};
    std::vector<float*> pointers;
    for (int i = 0; i < 12; i += 3)
        pointers.push_back(chain + i);
    int count = 4;
    int places[] = {3, 2, 1, 0};
    // 0.0008 lies within 0.001 of the 0 that stayed and goes; 0.0016 does not and stays. So the
    // old places 0, 1, 2, 3 become 0, 0, 1, 2, and the entries 3, 2, 1, 0 turn into 2, 1, 0, 0.
    MultipleStripOpt(pointers.data(), 3, &count, places, 0.001f);
    EXPECT_EQ(count, 3);
    EXPECT_THAT(places, ElementsAre(2, 1, 0, 0));
    EXPECT_EQ(pointers[1], chain + 6);

    int size = 12;
    // Here each record is compared with its neighbour: 0.0016 is 0.0008 away from the one before
    // and goes too. The size counts values, so two records leave 6.
    MultipleStrip(chain, 3, &size, nullptr, 0.001f);
    EXPECT_EQ(size, 6);
    EXPECT_FLOAT_EQ(chain[3], 0.5f);
}

TEST(Sort, TellsWhereEveryValueWentThroughSortAndStrip)
{
    std::mt19937 random(9);
    std::vector<int> input(900);
    for (int& value : input)
        value = random() % 7;
    std::vector<int> values = input;
    std::vector<int> permutation(input.size());
    int size = 900;
    MultipleSort(values.data(), 3, size, permutation.data());
    MultipleStrip(values.data(), 3, &size, permutation.data(), 0);
    EXPECT_LE(size, 3 * 7 * 7 * 7);
    // The strip has carried the sort's permutation on, so an entry leads from an input value to
    // its copy in the record that was kept; with tolerance 0 both are the same.
    for (int i = 0; i < 900; ++i) {
        ASSERT_LT(permutation[i], size);
        ASSERT_EQ(values[permutation[i]], input[i]);
    }
}

} // namespace
