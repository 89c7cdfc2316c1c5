/*
 * Checks how a journal of changes is composed, followed and edited. A small text notation drives
 * it: Report parses items into the journal, Text writes them back in the same form, and Lasts and
 * Firsts answer with the letters of the objects found. Each letter stands for one body, made on
 * first use and kept in a map, so the same letter means the same object through a whole test.
 */
#include <gtest/gtest.h>

#include <map>
#include <sstream>

#include "Solids.h"

// Objects are written as letters; an item as "type firsts>lasts".
class Journal : public testing::Test {
 protected:
  ZavGeometry* Object(char name) {
    // A reference into the map: a new letter starts as null there, and the body assigned below is
    // stored under it.
    ZavBody*& body = _Objects[name];
    if (!body) body = _Scene.factory.CreateBody(std::string(1, name));
    return body;
  }

  ZavListPtrZavGeometry Objects(const std::string& names) {
    ZavListPtrZavGeometry objects;
    for (const char name : names) objects.Append(Object(name));
    return objects;
  }

  static std::string Names(const ZavListPtrZavGeometry& objects) {
    std::string names;
    // The cast holds because Object makes nothing but bodies, each named by its letter.
    for (const ZavGeometry* object : objects) names += static_cast<const ZavBody*>(object)->GetName();
    return names;
  }

  void Report(const std::string& items) {
    std::istringstream stream(items);
    // Type and objects are split at white space, so an item has none around its arrow. Either side
    // of the arrow may be empty, as in "27 b>" or "21 >n".
    for (std::string type, objects; stream >> type >> objects;) {
      const size_t arrow = objects.find('>');
      journal.Report(std::stoi(type), Objects(objects.substr(0, arrow)), Objects(objects.substr(arrow + 1)));
    }
  }

  std::string Text() const {
    std::ostringstream text;
    // Next(nullptr) gives the first item and null ends the walk, so an empty journal becomes an
    // empty string.
    for (const auto* item = journal.Next(nullptr); item; item = journal.Next(item))
      text << (item == journal.Next(nullptr) ? "" : " ") << item->GetType() << " " << Names(item->GetFirstObjs()) << ">"
           << Names(item->GetLastObjs());
    return text.str();
  }

  std::string Lasts(char name, int type = 0) {
    ZavListPtrZavGeometry lasts;
    journal.FindLasts(Object(name), lasts, type);
    return Names(lasts);
  }

  std::string Firsts(char name) {
    ZavListPtrZavGeometry firsts;
    journal.FindFirsts(Object(name), firsts);
    return Names(firsts);
  }

  ZavHoxJournalList journal;

 private:
  Scene _Scene;
  std::map<char, ZavBody*> _Objects;
};

TEST_F(Journal, TassComposesStepsIntoOne) {
  const std::pair<const char*, const char*> cases[] = {
      {"23 a>b 23 b>c", "23 a>c"},
      {"23 a>b 23 x>y", "23 a>b 23 x>y"},     // nothing to compose: stays as it is
      {"24 a>bc 23 b>d", "24 a>cd"},          // one half changed again
      {"24 a>bc 27 b>", "23 a>c"},            // one half went
      {"24 a>bc 25 bc>d", "23 a>d"},          // split and joined again
      {"23 a>b 25 bx>c", "25 ax>c"},          // a changed face merged with an untouched one
      {"24 a>bc 25 cx>d", "24 a>b 25 ax>d"},  // half of it merged with another one
      {"23 a>b 27 b>", "27 a>"},
      {"23 a>b 26 b>", "26 a>"},
      {"21 p>n 23 n>m", "21 p>m"},         // created and changed is created
      {"21 >n 27 n>", ""},                 // created and deleted was never there
      {"23 a>b 21 b>n", "23 a>b 21 a>n"},  // what grows out of an object leaves it alone
      {"21 >n 23 a>b 25 bn>c", "23 a>c"},
      {"23 a>b 23 b>a", "23 a>a"},
  };
  for (const auto& [reported, composed] : cases) {
    // The journal is reused from case to case, and items left over would be composed with the next
    // ones.
    journal.RemoveAll();
    Report(reported);
    journal.Tass();
    EXPECT_TRUE(journal.IsTassed());
    EXPECT_EQ(Text(), composed) << reported;
  }
}

TEST_F(Journal, FollowsChainsBothWays) {
  Report("24 a>bc 23 b>d 27 c> 21 d>n 25 dx>e");
  // a splits into b and c; c is deleted, b becomes d, and d merges with x into e. The creation of
  // n out of d isn't followed unless its type is asked for.
  EXPECT_EQ(Lasts('a'), "e");
  EXPECT_EQ(Lasts('x'), "e");
  EXPECT_EQ(Lasts('c'), "");
  EXPECT_EQ(Lasts('n'), "");  // not named as an input
  EXPECT_EQ(Lasts('d', ZavJournal_Creation), "n");
  EXPECT_EQ(Firsts('e'), "ax");
  // Backwards the creation counts: n leads to d, then b, then a.
  EXPECT_EQ(Firsts('n'), "a");
  EXPECT_EQ(Firsts('z'), "");
  ZavListPtrZavGeometry lasts;
  journal.FindAllLastGeometry(lasts);
  // The order is that of the items reported: n comes from the fourth, e from the fifth.
  EXPECT_EQ(Names(lasts), "ne");
}

TEST_F(Journal, KeepsNumbersAndMovesItemsBetweenJournals) {
  journal.Report(21, Objects("a"), Objects("b"), 3);
  ZavHoxJournalList copy;
  journal.Duplicate(&copy);
  auto other = std::make_unique<ZavHoxJournalList>();
  other->Report(23, Objects("b"), Objects("c"));
  // The journal takes ownership of the other one, so its items stay valid after the move.
  journal.InsertJournal(std::move(other));
  journal.Tass();
  // The creation a>b and the change b>c become one creation a>c, which keeps the number 3 of the
  // first item.
  EXPECT_EQ(Text(), "21 a>c");
  EXPECT_EQ(journal.Next(nullptr)->GetInfo(), 3);
  EXPECT_EQ(copy.GetNbItems(), 1);
  journal.RemoveReport(journal.Next(nullptr));
  EXPECT_TRUE(journal.IsEmpty());
}
