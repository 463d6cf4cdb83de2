/*
 * Tests the listing, packing, merging and numbering of preset items on XML trees that Parse builds
 * from short texts. Names joins the names of a folder's presets in the order in which
 * CollectPresetItems returns them, so one string comparison checks a whole tree. The packing test
 * expands what it has packed and compares the text with the one from before, and the merging test
 * lists its target again to see where each new preset went.
 */
#include "plugin/presets/preset_file.h"

#include "core/base/exception.h"
#include "tests/plugin/presets/presets_folder.h"

namespace {

std::string Names(const ZXMLItem& folder) {
  std::string names;
  for (const ZXMLItem* preset : CollectPresetItems(folder)) names += preset->GetAttribute("name").ToUTF8();
  return names;
}

// A and D are the folder's own, so they come before B and C of the folder x, and E of the inner
// folder comes last. Tags count in either case, and Other is passed over.
TEST(PresetFile, ListsAFoldersOwnPresetsFirst) {
  EXPECT_EQ(Names(Parse("<p><preset name='A'/><Directory Name='x'><preset name='B'/><directory><preset name='E'/>"
                        "</directory><preset name='C'/></Directory><Other/><Preset Name='D'/></p>")),
            "ADBCE");
}

TEST(PresetFile, PacksPresetsAndGivesThemBack) {
  ZXMLItem document = Parse(
      "<p><preset name='A' x='1'><Graph><point y='3'/></Graph></preset><Directory Name='d'><preset name='B'/>"
      "</Directory></p>");
  const std::string plain = document.GetSubItems()[0].ToHexText(false).ToUTF8();
  EXPECT_EQ(CompressPresetItems(document), 2);
  // What is packed already is not counted again.
  EXPECT_EQ(CompressPresetItems(document), 0);
  const ZXMLItem& packed = document.GetSubItems()[0];
  EXPECT_EQ(packed.GetAttribute("name"), "A");
  EXPECT_EQ(packed.GetAttribute("compressed"), "1");
  // Only the name and the mark stay readable; x='1' has gone into the packed text together with
  // the graph.
  EXPECT_EQ(packed.GetAttributes().size(), 2u);
  EXPECT_TRUE(packed.GetSubItems().IsEmpty());
  EXPECT_EQ(packed.text.ToUTF8().substr(0, 4), "78DA");
  EXPECT_EQ(ExpandPresetItem(packed).ToHexText(false).ToUTF8(), plain);

  // The value of the mark does not matter: 0 or an empty one still throws when the text can't be
  // unpacked.
  for (const char* damaged :
       {"<preset compressed='1'>78DA00</preset>", "<preset compressed='0'>no</preset>", "<preset compressed=''/>"})
    EXPECT_THROW(ExpandPresetItem(Parse(damaged)), ZException) << damaged;

  // The first one without a name ends it.
  ZXMLItem nameless = Parse("<p><preset name='A'/><preset/><preset name='B'/></p>");
  // A has been packed although the result is 0, so 0 does not mean that the document is unchanged.
  EXPECT_EQ(CompressPresetItems(nameless), 0);
  EXPECT_TRUE(nameless.GetSubItems()[0].HasAttribute("compressed"));
  EXPECT_FALSE(nameless.GetSubItems()[2].HasAttribute("compressed"));
}

TEST(PresetFile, MergesWhatHasANewName) {
  ZXMLItem target = Parse("<p><preset name='Warm Pad'/><Directory Name='D'><preset name='A'/></Directory></p>");
  const ZXMLItem source = Parse(
      "<q><preset name='warm pad'/><preset/><preset name='B' ExchangeIndex='3'/><preset name='b'/>"
      "<Directory Name='d'><preset name='A'/><preset name='C'/></Directory>"
      "<Directory Name='New'><preset name='E'/><Directory Name='f'><preset name='G'/></Directory></Directory></q>");
  // The five are B, b, C, E and G. Names match in either case, so "warm pad" and the A in "d" are
  // known already, and the nameless one is left out. B and b both come in, as each is compared
  // with what the target had before.
  EXPECT_EQ(MergePresetItems(target, source, 9), 5);
  EXPECT_EQ(Names(target), "Warm PadBbACEG");
  for (const ZXMLItem* preset : CollectPresetItems(target)) {
    const bool isOwn = preset->GetAttribute("name") == "Warm Pad" || preset->GetAttribute("name") == "A";
    // A preset that comes in gets the index of the merge, even B, which had brought a 3.
    EXPECT_EQ(preset->GetAttribute("ExchangeIndex"), isOwn ? "" : "9");
  }
  // With false only the two presets without an index get one; with true all seven are overwritten.
  EXPECT_EQ(SetExchangeIndex(target, false, 0), 2);
  EXPECT_EQ(SetExchangeIndex(target, true, 1), 7);
}

}  // namespace
