/*
 * Pins down what the pointer lists and hash tables hold and in which order. Both count positions
 * from 1, compare elements by address and keep the order of insertion when something is removed.
 * An absent element is located at 0 in a list and as null in a table.
 */
#include <gmock/gmock.h>

#include <numeric>

#include "HashTableAssocHashTable.h"
#include "ZavHashTable.h"
#include "ZavListPtr.h"

namespace {

using testing::ElementsAre;

struct Cell {
  int rank = 0;
};
struct Face : Cell {};

TEST(ListPtr, KeepsOrderThroughEveryRemoval) {
  Cell a{1}, b{2}, c{3}, d{4};
  ZavListPtr<Cell> list{&a, nullptr, &b, &a, &c, nullptr, &d};
  // The null at position 2 counts too, so b stands third until RemoveNulls closes the gap.
  EXPECT_EQ(list.Locate(&b), 3);
  list.RemoveNulls();
  list.RemoveDuplicates();
  EXPECT_THAT(list, ElementsAre(&a, &b, &c, &d));

  // The result follows the order of the list that is asked, not of the argument: {d, a} gives a,
  // d.
  EXPECT_THAT(list.Intersection({&d, &a}), ElementsAre(&a, &d));
  EXPECT_THAT(list.Difference({&d, &a}), ElementsAre(&b, &c));
  EXPECT_TRUE(list.IsSameSet({&d, &c, &b, &a, &a}));
  EXPECT_FALSE(list.IsSameSet({&a, &b, &c}));

  ZavListPtr<Cell> twice{&a, &a};
  // What is already there stays, even twice; b is given twice but is absent just the first time,
  // so it goes in once.
  twice.AppendIfAbsent({&b, &a, &b});
  EXPECT_THAT(twice, ElementsAre(&a, &a, &b));

  list.AppendIfAbsent({&d, &a});
  EXPECT_FALSE(list.Remove(static_cast<Cell*>(nullptr)));
  EXPECT_TRUE(list.Remove(&b));
  EXPECT_EQ(list.Locate(&b), 0);
  // Source and target are the same list here, so the length has to be settled before it grows:
  // three elements become six. The removal of the list from itself further down has the same
  // difficulty while shrinking.
  list.Append(list);
  EXPECT_THAT(list, ElementsAre(&a, &c, &d, &a, &c, &d));
  // A negative answer puts x first, so y minus x sorts downwards: d with rank 4 leads.
  list.QuickSort([](const Cell* x, const Cell* y) { return y->rank - x->rank; });
  EXPECT_THAT(list, ElementsAre(&d, &d, &c, &c, &a, &a));
  list.Remove(list);
  EXPECT_TRUE(list.IsEmpty());
}

TEST(ListPtr, RefusesWrongNumbers) {
  Cell a;
  ZavListPtr<Cell> list{&a};
  for (int wrong : {-1, 0, 2}) EXPECT_THROW(list[wrong], ZavInternalError) << wrong;
  EXPECT_THROW(list.RemoveAt(2), ZavInternalError);
  EXPECT_EQ(list[1], &a);
}

TEST(ListPtr, TakesDerivedObjectsAndManyOfThem) {
  std::vector<Face> faces(1000);
  ZavListPtr<Face> all, even;
  for (std::size_t i = 0; i < faces.size(); ++i) {
    all.Append(&faces[i]);
    if (i % 2 == 0) even.Append(&faces[i]);
  }
  ZavListPtr<Cell> cells = all;
  // The faces with odd index remain, 500 of 1000, and faces[1] moves up to position 1.
  cells.Remove(even);
  EXPECT_EQ(cells.Size(), 500);
  EXPECT_EQ(cells[1], &faces[1]);
  EXPECT_EQ(cells.Intersection(all).Size(), 500);
}

TEST(HashTables, WalkInOrderOfInsertion) {
  std::vector<Cell> cells(100);
  ZavHashTable<Cell> set;
  for (Cell& cell : cells) EXPECT_EQ(set.Insert(&cell), 1);
  // Insert answers 0 for an element that is already in the table.
  EXPECT_EQ(set.Insert(&cells[5]), 0);
  EXPECT_TRUE(set.Remove(&cells[0]));
  EXPECT_FALSE(set.Remove(&cells[0]));
  EXPECT_EQ(set.Size(), 99);
  EXPECT_EQ(set[1], &cells[1]);
  EXPECT_EQ(set.Locate(&cells[0]), nullptr);

  ZavHashTable<Cell> some(ZavListPtr<Cell>{&cells[9], &cells[3], &cells[0]});
  EXPECT_THAT(set.Intersection(some), ElementsAre(&cells[3], &cells[9]));
  EXPECT_FALSE(set.Contains(some));
  some.Remove(&cells[0]);
  EXPECT_TRUE(set.Contains(some));
  EXPECT_TRUE(some.IsSameAs(ZavHashTable<Cell>(ZavListPtr<Cell>{&cells[3], &cells[9]})));
}

TEST(HashTables, MapKeysToOneOrSeveralValues) {
  Cell a, b, c;
  ZavHoxHashTableWithAssoc<Cell, Cell*> images;
  EXPECT_EQ(images.Insert(&a, &b), 0);
  // The answers differ from those of the plain table: 0 for a new key, 1 for one that already has
  // a value. The earlier value b is still the one that Locate finds.
  EXPECT_EQ(images.Insert(&a, &c), 1);
  EXPECT_EQ(images.Insert(&b, &c), 0);
  EXPECT_EQ(images.Locate(&a), &b);
  EXPECT_EQ(images.Locate(&c), nullptr);
  EXPECT_TRUE(images.Remove(&a));
  EXPECT_EQ(images.Locate(&b), &c);

  HashTableAssocHashTable<Cell, int> votes;
  votes.AddLink(&b, 7);
  votes.AddLink(&a, 1);
  // The second link of b joins the first although a came in between, and b stays the first key of
  // the walk.
  votes.AddLink(&b, 8);
  EXPECT_THAT(votes.GetLinks(&b), ElementsAre(7, 8));
  EXPECT_TRUE(votes.GetLinks(&c).empty());
  EXPECT_EQ(votes.begin()->first, &b);
}

}  // namespace
