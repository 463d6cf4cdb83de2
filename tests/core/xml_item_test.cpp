/*
 * Checks the ZXMLItem tree in memory: attributes and their conversion to numbers, searching and
 * removing subitems, copying, walking and merging. Trees are built from short documents by Item
 * and compared as text by Text, which keeps the expected results readable. Text does not show the
 * links from subitems to their parents, so IsLinked checks these after operations that copy or
 * move items.
 */
#include "core/xml/xml_item.h"

#include <gtest/gtest.h>

#include "core/base/exception.h"
#include "core/base/random.h"
#include "core/io/memory_stream.h"

namespace {

ZXMLItem Item(const char* document) {
  ZMemoryStream stream;
  stream.WriteString(document);
  stream.Seek(0);
  ZXMLItem item;
  item.Load(stream);
  return item;
}

std::string Text(const ZXMLItem& item) {
  ZMemoryStream stream;
  item.Save(stream, ZXMLItem::Form::Bare);
  std::string text(stream.GetBytes().begin(), stream.GetBytes().end());
  // Cuts off the declaration. The bare form has no line break behind it, so the result starts with
  // the root.
  return text.substr(text.find("?>") + 2);
}

/// Every item knows its parent.
bool IsLinked(const ZXMLItem& item) {
  for (const auto& subItem : item.GetSubItems())
    if (subItem->GetParent() != &item || !IsLinked(*subItem)) return false;
  // Reached when the whole tree below item is linked, as the loop calls this function for each
  // subitem. An item without subitems is linked by definition.
  return true;
}

}  // namespace

TEST(XMLItem, Attributes) {
  ZXMLItem item("a");
  for (const char* name : {"b", "A", "c"}) item.SetAttribute(name, 1);
  // Names are compared without regard to case, so this changes the existing b and keeps its
  // spelling. No sixth attribute appears.
  item.SetAttribute("B", -5);
  item.SetAttribute("half", 0.5);
  item.SetAttribute("on", true);
  EXPECT_EQ(Text(item), R"(<a A="1" b="-5" c="1" half="0.5" on="1"/>)");
  EXPECT_EQ(item.GetAttribute("C"), "1");
  EXPECT_EQ(item.GetAttribute("d", "none"), "none");
  EXPECT_FALSE(item.HasAttribute("d"));
  item.RemoveAttribute("d");
  item.RemoveAttribute("a");
  // Of the five attributes one is gone: removing the missing d does nothing, and "a" removes A.
  EXPECT_EQ(item.GetAttributes().size(), 4u);
  try {
    item.GetRequiredAttribute("d");
    ADD_FAILURE();
  } catch (const ZException& e) {
    EXPECT_EQ(e.message, "Could not find required attribute (d).");
  }
}

// Values out of range are moved to the nearest limit, so 1e9 gives 100 as a double. As an integer
// the same text ends at the e and gives 1. Text behind a number is ignored, as in 12abc. For nan
// and inf GetDouble returns the default, but GetInteger finds no digits and returns 0, not 7.
TEST(XMLItem, NumbersFromOutside) {
  struct {
    const char* text;
    double number;  // default 7, range -10 to 100
    int64_t integer;
    bool flag;
  } cases[] = {{"0.5", 0.5, 0, false}, {"1e9", 100, 1, true},   {"-20", -10, -10, true}, {"nan", 7, 0, false},
               {"inf", 7, 0, false},   {"12abc", 12, 12, true}, {"256", 100, 100, false}};
  for (auto& c : cases) {
    ZXMLItem item;
    item.SetAttribute("x", c.text);
    EXPECT_EQ(item.GetDouble("x", 7, -10, 100), c.number) << c.text;
    EXPECT_EQ(item.GetInteger("x", 7, -10, 100), c.integer) << c.text;
    EXPECT_EQ(item.GetBool("x", true), c.flag) << c.text;
  }
  // A missing attribute gives the default.
  EXPECT_EQ(ZXMLItem().GetDouble("x", 7, 0, 1), 7);
  EXPECT_TRUE(ZXMLItem().GetBool("x", true));
}

TEST(XMLItem, SubItems) {
  ZXMLItem root = Item(R"(<r><preset Name="ABC"/><b/><Preset name="x"/><PRESET/></r>)");
  // Element name, attribute name and value all match in any case: "X" finds the third subitem,
  // whose value is "x".
  EXPECT_EQ(root.FindSubItem("preset", "name", "X"), &root.GetSubItems()[2]);
  EXPECT_EQ(root.FindSubItem("preset", "Name", "y"), nullptr);
  EXPECT_EQ(&root.GetOrAddSubItem("B"), &root.GetSubItems()[1]);
  int count = 0;
  // The comparison adds 1 for each item with the right parent, so 3 means that all three spellings
  // were found and are linked.
  for (ZXMLItem& item : ZXMLItemsNamed(root, "preset")) count += item.GetParent() == &root;
  EXPECT_EQ(count, 3);
  root.RemoveSubItems("preset");
  EXPECT_EQ(Text(root), "<r><b/></r>");
  root.GetSubItems()[0].Delete();
  EXPECT_TRUE(root.GetSubItems().IsEmpty());
}

TEST(XMLItem, CopiesOfAnything) {
  ZXMLItem root = Item(R"(<r x="1">t<a><b y="2"><c/></b></a></r>)");
  ZXMLItem copy = root;
  EXPECT_EQ(Text(copy), Text(root));
  // Source and target are the same item, so the subitems have to be taken as they were at the
  // start; otherwise the copying would feed on its own results. One subitem becomes two here, and
  // the next line adds a third.
  copy.CopySubItems(copy);
  copy.AddSubItem(copy);
  EXPECT_TRUE(IsLinked(copy));
  EXPECT_EQ(copy.GetSubItems().Count(), 3);
  // From itself, and from below itself.
  root = *&root;
  // The source lies inside the tree that the assignment replaces. It must be copied or detached
  // before the old subitems go.
  root = root.GetSubItems()[0].GetSubItems()[0];
  EXPECT_EQ(Text(root), R"(<b y="2"><c/></b>)");
  EXPECT_TRUE(IsLinked(root));
}

// The walk visits parents before their subitems and leaves out the item it starts from. Deleting
// the current item also drops what is below it, so without a the items a1 and a2 are not visited,
// but the walk goes on with b.
TEST(XMLItem, WalksATree) {
  struct {
    const char* deleted;
    const char* visited;
  } cases[] = {{"", "a a1 a2 b b1 "},
               {"a1", "a a1 a2 b b1 "},
               {"a", "a b b1 "},
               {"a2", "a a1 a2 b b1 "},
               {"b1", "a a1 a2 b b1 "}};
  for (auto& c : cases) {
    ZXMLItem root = Item("<r><a><a1/><a2/></a><b><b1/></b></r>");
    // The walk ends with the item that it began with, not with the whole document.
    ZXMLItem outer("outer");
    ZXMLItem& start = outer.AddSubItem(root);
    outer.AddSubItem("behind");
    ZXMLItemTreeIterator walk(start);
    std::string visited;
    while (ZXMLItem* item = walk.Next()) {
      visited += item->name.ToUTF8() + " ";
      if (item->name == c.deleted) {
        walk.DeleteCurrent();
        // After the deletion there is no current item until Next is called, and asking for one
        // throws rather than returning a deleted item.
        EXPECT_THROW(walk.GetItem(), ZException);
      }
    }
    EXPECT_EQ(visited, c.visited) << c.deleted;
    EXPECT_THROW(walk.GetItem(), ZException);
  }
}

// Merging depends on random choices, so no single result can be expected. The test checks what
// must hold for each seed: the links are intact, the a of the other item has been taken out of it,
// and u does not get into the result.
TEST(XMLItem, MergesAtRandom) {
  const char* own = R"(<r x="1">own<a v="1"><s/></a><b v="1"/></r>)";
  const char* foreign = R"(<r x="2" y="2">other<a v="2"><t/></a><c v="2"><u/></c></r>)";
  std::set<std::string> results;
  for (uint32_t seed = 0; seed < 200; seed++) {
    ZXMLItem item = Item(own), other = Item(foreign);
    // Set just before merging, so the outcome depends on the seed alone.
    SetRandomState(seed * 7919);
    item.Merge(other, true);
    EXPECT_TRUE(IsLinked(item));
    EXPECT_FALSE(other.FindSubItem("a"));
    std::string text = Text(item);
    EXPECT_EQ(text.find("<u/>"), text.npos) << text;
    results.insert(text);
  }
  // More than 50 different results out of 200 show that the choices really vary.
  EXPECT_GT(results.size(), 50u);
}
