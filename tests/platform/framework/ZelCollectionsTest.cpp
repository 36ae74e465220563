#include "platform/framework/ZelColl.h"
#include "platform/framework/ZelHashTable.h"
#include "platform/framework/ZelList.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {
int items[8];

TEST(List, KeepsItsCursorOnTheNextItemWhileOthersGo)
{
    list<int> walked;
    for (int& item : items) walked.Append(&item);
    walked.First();
    EXPECT_EQ(walked.Next(), &items[0]);
    EXPECT_EQ(walked.Next(), &items[1]);

    EXPECT_EQ(walked.Remove(&items[0]), 0); // before the cursor
    EXPECT_EQ(walked.Current(), &items[2]);
    EXPECT_EQ(walked.Remove(&items[2]), 1); // under it
    EXPECT_EQ(walked.Current(), &items[3]);
    EXPECT_EQ(walked.Remove(&items[7]), 5); // behind it
    EXPECT_EQ(walked.Remove(&items[7]), -1);
    int left = 0;
    while (walked.Next()) ++left;
    EXPECT_EQ(left, 4);
    EXPECT_EQ(walked.Next(), nullptr);
    walked.Empty();
    EXPECT_EQ(walked.Next(), nullptr);
    EXPECT_EQ(walked[0], nullptr);
    EXPECT_EQ(walked[-1], nullptr);
}

TEST(List, HoldsWhatWasPutInWhicheverSideItGrowsAndShrinksOn)
{
    std::mt19937 random(7);
    for (int round = 0; round < 20; ++round) {
        list<int> some;
        std::vector<int*> expected;
        for (int step = 0; step < 400; ++step) {
            int* const item = &items[random() % 8];
            const int at = expected.empty() ? 0 : int(random() % expected.size());
            switch ((random() + unsigned(round)) % 6) {
            case 0: some.Append(item), expected.push_back(item); break;
            case 1: some.Prepend(item), expected.insert(expected.begin(), item); break;
            case 2: some.Insert(at, item), expected.insert(expected.begin() + at, item); break;
            case 3:
                if (!expected.empty()) some.Replace(at, item), expected[size_t(at)] = item;
                break;
            default:
                if (expected.empty()) break;
                EXPECT_EQ(some.RemoveAt(round % 2 ? 0 : at), expected[size_t(round % 2 ? 0 : at)]);
                expected.erase(expected.begin() + (round % 2 ? 0 : at));
            }
            ASSERT_EQ(std::vector<int*>(some.Items(), some.Items() + some.Count()), expected);
            const int found = some.LocateOnly(item);
            ASSERT_EQ(found >= 0, std::find(expected.begin(), expected.end(), item) != expected.end());
            if (found >= 0) ASSERT_EQ(some[found], item);
        }
    }
}

TEST(List, LosesManyElementsInAnyOrder)
{
    std::vector<int> items(3000);
    std::vector<int*> expected;
    list<int> some;
    for (int& item : items) some.Append(&item), expected.push_back(&item);
    std::mt19937 random(7);
    const auto check = [&] {
        ASSERT_EQ(some.Count(), int(expected.size()));
        ASSERT_EQ(std::vector<int*>(some.Items(), some.Items() + some.Count()), expected);
    };
    for (int step = 0; !expected.empty(); ++step) {
        const size_t at = random() % expected.size();
        EXPECT_TRUE(some.RemoveOnly(expected[at]));
        if (step % 50 == 0) EXPECT_FALSE(some.RemoveOnly(expected[at]));
        expected.erase(expected.begin() + long(at));
        ASSERT_EQ(some.Count(), int(expected.size()));
        switch (step < 600 ? 0 : random() % 400) { // long enough undisturbed to know all places
        case 1: check(); break;
        case 2: some.Append(&items[0]), some.RemoveAt(some.Count() - 1); break;
        case 3:
            some.Next();
            EXPECT_EQ(some.Current(), expected.size() > 1 ? expected[1] : nullptr);
            some.First();
            break;
        case 4: some = list<int>(some); break;
        }
    }
    check();
}

TEST(List, KeepsItsOrderWhileElementsAreReplacedOneByOne)
{
    std::vector<int> items(6000);
    std::vector<int*> expected, others;
    list<int> some;
    for (size_t i = 0; i < items.size(); ++i) (i % 2 ? others : expected).push_back(&items[i]);
    for (int* item : expected) some.Append(item);
    std::mt19937 random(7);
    for (int step = 0; step < 30000; ++step) {
        const size_t at = random() % expected.size(), next = random() % others.size();
        ASSERT_TRUE(some.RemoveOnly(expected[at]));
        ASSERT_FALSE(some.RemoveOnly(others[next]));
        if (random() % 2) std::swap(expected[at], others[next]); // else the same comes back
        some.Append(expected[at]);
        std::rotate(expected.begin() + long(at), expected.begin() + long(at) + 1, expected.end());
        if (step % 5000 && random() % 4000) continue;
        ASSERT_EQ(std::vector<int*>(some.Items(), some.Items() + some.Count()), expected) << step;
    }
    ASSERT_EQ(std::vector<int*>(some.Items(), some.Items() + some.Count()), expected);
}

TEST(List, FindsTheLastOfEquals)
{
    ZelVizPtrList<int> some;
    for (int* item : {&items[1], &items[2], &items[1]}) some.Append(item);
    some.Prepend(nullptr);
    EXPECT_EQ(some.Locate(&items[1]), 3);
    EXPECT_EQ(some.Locate(nullptr), 0);
}

TEST(ZelColl, CountsFromOne)
{
    ZelRawCollint numbers;
    for (int number : {3, 1, 3, 2, 1, 3}) numbers.Append(number);
    EXPECT_EQ(numbers.Locate(3, 2), 3);
    EXPECT_EQ(numbers.Locate(9), 0);
    EXPECT_EQ(numbers.RemoveDuplicates(), 3);
    EXPECT_EQ(numbers.Size(), 3);
    EXPECT_EQ(numbers[1] * 100 + numbers[2] * 10 + numbers[3], 312);
    numbers.InsertAt(1, numbers[3]); // an item of its own, which moves
    EXPECT_EQ(numbers[1], 2);
    EXPECT_EQ(numbers.RemoveValue(3), 2);
    EXPECT_EQ(numbers.RemoveValue(3), 0);

    ZelListValZelString names;
    for (const char* name : {"c", "a", "b", "a"}) names.Append(name);
    names.Append(names);
    names.QuickSort();
    std::string sorted;
    for (int i = 1; i <= names.Size(); ++i) sorted += names[i];
    EXPECT_EQ(sorted, "aaaabbcc");
}

unsigned int Poor(const void* key) { return *static_cast<const int*>(key) % 3; } // collides all the time
int Differ(const void* a, const void* b) { return *static_cast<const int*>(a) - *static_cast<const int*>(b); }

TEST(ZelHashTable, FindsTheCallersEntriesByKey)
{
    std::vector<int> numbers(500);
    for (int i = 0; i < 500; ++i) numbers[i] = i;
    ZelHashTable table(Poor, Differ, 4);
    for (int& number : numbers) EXPECT_EQ(table.Insert(&number), 1);

    int key = 123, absent = 1000;
    EXPECT_EQ(table.Insert(&key), 0);
    EXPECT_EQ(table.Locate(&key), &numbers[123]);
    EXPECT_EQ(table.Locate(&absent), nullptr);
    const ZelHashTable copy = table;
    table.RemoveAll();
    EXPECT_EQ(table.Locate(&key), nullptr);
    EXPECT_EQ(copy.Locate(&key), &numbers[123]);

    ZelHashTable addresses;
    for (int& number : numbers) EXPECT_EQ(addresses.Insert(&number), 1);
    EXPECT_EQ(addresses.Insert(&numbers[7]), 0);
    EXPECT_EQ(addresses.Locate(&key), nullptr);
}

TEST(ZelSysSimpleHashTable, TakesEachItemOnce)
{
    ZelSysSimpleHashTable set(
        0, [](void* item) { return Poor(item); }, [](void* a, void* b) { return int(Differ(a, b) == 0); });
    int numbers[] = {1, 4, 7, 4};
    EXPECT_EQ(set.Insert(&numbers[0]), 1);
    EXPECT_EQ(set.Insert(&numbers[1]), 1);
    EXPECT_EQ(set.Insert(&numbers[2]), 1);
    EXPECT_EQ(set.Insert(&numbers[3]), 0);
    EXPECT_EQ(set.Insert(&numbers[0]), 0);
}
}
