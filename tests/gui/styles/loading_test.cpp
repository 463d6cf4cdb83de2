/*
 * Tests how a style is loaded: from the built-in resources, from file bytes held in memory, and
 * from a folder by a name in a configuration. Most tests have MakeStyleFile change the built-in
 * definition and pass the bytes on to LoadStyleFile, or write them to a temporary folder. They
 * check what a load yields, what stays in force after a failed one, and which style stands in for
 * one that is missing or damaged. Several tests depend on the order of their steps, as they reuse
 * one style or add files as they go. The last test covers the numbering of snapshot files.
 */
#include <gtest/gtest.h>

#include "gfx/image_files.h"
#include "gui/styles/built_in_resources.h"
#include "gui/styles/snapshot.h"
#include "tests/gui/styles/edited_style.h"
#include "tests/support/failure_message.h"
#include "tests/support/temporary_folder.h"

namespace {

// Pixels count from an alpha of 65 up, about a quarter of full cover, so a picture that consists
// of faint edges is treated as empty.
int CountVisiblePixels(const ZBitmap& image) {
  return static_cast<int>(std::ranges::count_if(image.GetPixels(), [](ZColor pixel) { return pixel.alpha > 64; }));
}

// The icon size does not follow the scale exactly. A factor of 1.25 would call for 20 pixels and
// 0.8 for 12.8, but 16 and 12 are expected.
TEST(BuiltInStyle, HasEveryPictureAtEveryScale) {
  const std::pair<double, int> cases[] = {{0.8, 12}, {1, 16}, {1.25, 16}, {1.5, 24}, {2, 32}};  // scale, icon size
  for (const auto& [scale, size] : cases) {
    ZTexturedStyle style;  // from a file, so that the load decodes and checks everything
    // The init capture makes a plain variable of the scale, since not every compiler lets a lambda
    // capture a structured binding directly.
    LoadStyleFile(style, MakeStyleFile([scale = scale](ZXMLItem& root) { SetScale(root, scale); }));
    for (int i = 0; i < NamesOf(ZStdIcon()).Count(); ++i) {
      const ZBitmap& icon = *style.GetIcon(ZStdIcon(i));
      EXPECT_EQ(icon.GetSize(), (ZPoint{size, size})) << i << " at " << scale;
      EXPECT_GT(CountVisiblePixels(icon), 5) << i << " at " << scale;
    }
    for (int i = 0; i < NamesOf(ZStdBitmap()).Count(); ++i)
      EXPECT_GT(CountVisiblePixels(*style.GetBitmap(ZStdBitmap(i))), 100) << i;
    for (int i = 0; i < NamesOf(ZStdCursor()).Count(); ++i) {
      const ZCursor& cursor = *style.GetCursor(ZStdCursor(i));
      // Comparing two truth values tests both directions: the Hollow cursor must be blank, and the
      // others must show something.
      EXPECT_EQ(CountVisiblePixels(cursor.image) == 0, ZStdCursor(i) == ZStdCursor::Hollow) << i;
      EXPECT_TRUE(cursor.image.GetBounds().Contains(cursor.hotSpot.x, cursor.hotSpot.y)) << i;
    }
  }
}

TEST(BuiltInStyle, BringsItsFontsAlong) {
  ZTexturedStyle style;
  style.Load(nullptr);
  for (int i = 0; i < NamesOf(ZStdFont()).Count(); ++i) {
    ZFont& font = *style.GetFont(ZStdFont(i));
    EXPECT_EQ(font.GetDescriptor().fileName.ToUTF8(), "") << i;  // of an installed font
    EXPECT_FALSE(font.FindGlyph('a').mask.IsEmpty()) << i;
  }
}

TEST(BuiltInStyle, ModulePicturesHaveTheirSizesAndScale) {
  const std::pair<const char*, ZPoint> cases[] = {
      {"LOGO", {32, 32}}, {"MultiBandBypass1", {11, 11}}, {"eqlowslope", {26, 16}}, {"eqeqpoint10", {19, 19}}};
  for (const auto& [name, size] : cases) {
    EXPECT_EQ(ReadResourceImage(GetBuiltInResources(), name).GetSize(), size) << name;
    // The second argument is the scale, so the 32 x 32 logo has to come back as 64 x 64.
    EXPECT_EQ(LoadModuleImage(name, 2).GetSize(), size + size) << name;
    EXPECT_GT(CountVisiblePixels(LoadModuleImage(name, 2)), 40) << name;
  }
}

// One style goes through the whole list, so a failed load must leave it fit for the next case. The
// files ask for scale 2 while the loaded style has scale 1, which would reveal a half-applied
// load: ScaleX(10) would give 20, and the Ok icon would be 32 pixels wide.
TEST(StyleLoading, FailureNamesTheCauseAndChangesNothing) {
  // The returned edit outlives this call and therefore captures by value. The name is a string
  // literal, so its pointer stays valid.
  const auto remove = [](const char* name) { return [=](ZXMLItem& root) { root.RemoveSubItems(name); }; };
  const std::pair<DefinitionEdit, std::string> cases[] = {
      {[](ZXMLItem& root) { root.RemoveAttribute("iconcolor"); }, "Could not find required attribute (iconcolor)."},
      {remove("fonts"), "Could not find required subitem (fonts)."},
      {remove("colors"), "Could not find required attribute (text)."},
      {remove("splitter"), "Could not find required subitem (splitter)."},
      {[](ZXMLItem& root) { root.FindSubItem("hscrollbar")->RemoveAttribute("arrowsize"); },
       "Could not find required attribute (arrowsize)."},
      {[](ZXMLItem& root) { GetEntry(root, "cursorpen").Delete(); }, "Cannot find requested resource (cursorpen)."},
      {[](ZXMLItem& root) { Replace(*root.FindSubItem("fonts"), R"(<bold><face name="No such face"/></bold>)"); },
       "Could not find required attribute (id)."},
      {[](ZXMLItem& root) { Replace(*root.FindSubItem("fonts"), R"(<bold id="knob"/>)"); },
       "Attempt to attach compressed resource using memory-stream."},
      {[](ZXMLItem& root) {
         ZXMLItem& window = root.FindSubItem("window")->GetRequiredSubItem("image").GetRequiredSubItem("normal");
         // Asks for the same picture a thousand times, so that the load runs out of memory and has
         // to undo what it has done so far.
         for (int i = 0; i < 1000; ++i) window.AddSubItem(ParseXml(R"(<image id="knob"/>)"));
       },
       "Out of memory."},
  };
  ZTexturedStyle style;
  style.Load(nullptr);
  for (const auto& [edit, message] : cases) {
    // The file is made outside MessageOf, so an exception from the edit or from saving is not
    // mistaken for a refused load.
    const std::string file = MakeStyleFile([&edit = edit](ZXMLItem& root) {
      SetScale(root, 2);
      edit(root);
    });
    EXPECT_EQ(MessageOf([&] { LoadStyleFile(style, file); }), message);
    EXPECT_EQ(style.ScaleX(10), 10) << message;
    EXPECT_EQ(style.GetIcon(ZStdIcon::Ok)->GetWidth(), 16) << message;
    EXPECT_NO_THROW(style.Load(nullptr)) << "the old resources are back after: " << message;
  }
}

// Missing parts get a substitute instead of an error: the Ok icon becomes a single pixel, and
// Large4 comes out about three times as high as Large3.
TEST(StyleLoading, OptionalItemsMayBeMissing) {
  ZTexturedStyle style;
  LoadStyleFile(style, MakeStyleFile([](ZXMLItem& root) {
                  for (const char* name : {"radiobutton", "rotator", "contentrendering", "invertedcolors"})
                    root.RemoveSubItems(name);
                  Replace(root, "<knob><image/></knob>");
                  GetEntry(root, "iconok").Delete();
                  root.FindSubItem("fonts")->RemoveSubItems("large4");
                  root.SetAttribute("inverticons", 1);
                }));
  EXPECT_EQ(style.GetIcon(ZStdIcon::Ok)->GetSize(), (ZPoint{1, 1}));
  EXPECT_NEAR(style.GetFont(ZStdFont::Large4)->GetAscent(), 3 * style.GetFont(ZStdFont::Large3)->GetAscent(), 3);
  // Row 8, column 8 lies at the middle of the 16-pixel icon. The light colour expected with
  // inverticons is the complement of 20242B, as 255 - 0x20 = 0xDF.
  EXPECT_EQ(style.GetIcon(ZStdIcon::Bullet1)->GetRow(8)[8], ZColor(0xDF, 0xDB, 0xD4));
}

// The pointers are taken before the second load and read after it, so that load has to refill the
// existing objects rather than replace them.
TEST(StyleLoading, ReloadKeepsTheAddressesOfFontsIconsAndCursors) {
  ZTexturedStyle style;
  style.Load(nullptr);
  const ZFont* font = style.GetFont(ZStdFont::Normal);
  const ZBitmap* icon = style.GetIcon(ZStdIcon::Ok);
  const ZCursor* cursor = style.GetCursor(ZStdCursor::Arrow);
  // A dummy for the platform's own cursor. The reload must drop it, or the picture of the old
  // scale would stay in use.
  cursor->native = std::make_shared<int>();
  const int ascent = font->GetAscent();

  ZXMLItem configuration;
  configuration.SetAttribute("Style", ZTexturedStyle::BuiltInStyleName);
  SetScale(configuration, 2);
  style.LoadOrFallBack(configuration, nullptr);
  EXPECT_NEAR(font->GetAscent(), 2 * ascent, 2);  // scaled once, also through a "face" without a height
  EXPECT_EQ(icon->GetWidth(), 32);
  EXPECT_FALSE(cursor->native);
  EXPECT_EQ(style.GetFont(ZStdFont::Normal), font);
}

// Lengths are cut towards zero: 5 * 1.5 = 7.5 gives 7, and -7 * 1.5 = -10.5 gives -10. Without
// scaleall the splitter still grows, but the window border stays at 5 and the panel's frame at 4.
// AlphaEnabled is not a length and keeps its 255 in both cases.
TEST(StyleLoading, OnlySomeLengthsScaleWithoutScaleAll) {
  for (const bool all : {false, true}) {
    ZTexturedStyle style;
    LoadStyleFile(style, MakeStyleFile([all](ZXMLItem& root) {
                    SetScale(root, 1.5);
                    root.SetAttribute("scaleall", all);
                    for (const char* key : {"vsplittersize", "windowbordersizey"}) root.SetAttribute(key, 5);
                  }));
    EXPECT_EQ(style.GetMetric(ZStyleMetric::VSplitterSize), 7);
    EXPECT_EQ(style.GetMetric(ZStyleMetric::WindowBorderSizeY), all ? 7 : 5);
    EXPECT_EQ(style.GetMetric(ZStyleMetric::AlphaEnabled), 255);
    EXPECT_EQ(style.GetFrameSize(ZControlType::Panel, true).x, all ? 6 : 4);
    EXPECT_EQ(style.ScaleX(-7), -10);
  }
}

// The order counts: saving is tried before anything has been opened, and opening before the folder
// holds a file. After the write the same call succeeds, and the value 77 shows that the definition
// came from that file.
TEST(StyleResources, FileBesideTheModuleStandsInForAMissingResource) {
  const TemporaryFolder folder;
  ZTexturedStyle style;
  ZMemoryStream saved;
  EXPECT_EQ(MessageOf([&] { style.SaveResources(saved); }), "Style resources have not been loaded.");
  EXPECT_EQ(MessageOf([&] { style.OpenStyleResources({}, folder.GetPath("")); }),
            "No style definition has been found.");
  folder.Write("zstyle.zrf", MakeStyleFile([](ZXMLItem& root) { root.SetAttribute("deflayoutspace", 77); }));
  style.OpenStyleResources({}, folder.GetPath(""));
  style.Load(nullptr);
  EXPECT_EQ(style.GetMetric(ZStyleMetric::DefLayoutSpace), 77);
}

class StyleConfiguration : public testing::Test {
 protected:
  // The folder is declared before the style, so it already exists here and outlives the style.
  StyleConfiguration() { style.StylesFolder = folder.GetPath(""); }

  // Returns the name of the style in force after the load. The message must be empty, so falling
  // back from a missing style does not count as a failure.
  std::string Choose(const char* name) {
    ZXMLItem configuration;
    configuration.SetAttribute("Style", name);
    EXPECT_TRUE(style.LoadOrFallBack(configuration, nullptr).IsEmpty());
    return style.GetStyleName().ToUTF8();
  }

  TemporaryFolder folder;
  ZTexturedStyle style;
};

// With no usable file the built-in style steps in. Otherwise a style called Default comes first,
// and without one the first name in alphabetical order, which is Dawn although Night was written
// earlier. Apple.txt is passed over for its extension. Case does not matter in a name, but a path
// such as "./Night" is not accepted as one.
TEST_F(StyleConfiguration, MissingStyleFallsBackInOrder) {
  EXPECT_EQ(Choose("Gone"), "Default (light)");
  for (const char* name : {"Night.zrf", "Dawn.zrf", "Apple.txt"}) folder.Write(name, MakeStyleFile());
  EXPECT_EQ(Choose("Gone"), "Dawn");
  folder.Write("Default.zrf", MakeStyleFile());
  EXPECT_EQ(Choose("Gone"), "Default");
  EXPECT_EQ(Choose(""), "Default");
  EXPECT_EQ(Choose("./Night"), "Default");
  EXPECT_EQ(Choose("night"), "Night");
  EXPECT_EQ(Choose("Default (light)"), "Default (light)");
  EXPECT_EQ(style.GetAvailableStyles().Join(",").ToUTF8(), "Default (light),Dawn,Default,Night");
}

TEST_F(StyleConfiguration, DamagedStyleGivesTheBuiltInOneAndIsNotSaved) {
  // Two kinds of damage: a file cut off after 3000 bytes, and an intact file whose definition
  // lacks a required item.
  folder.Write("Cut.zrf", MakeStyleFile().substr(0, 3000));
  folder.Write("Partial.zrf", MakeStyleFile([](ZXMLItem& root) { root.RemoveSubItems("tabset"); }));
  for (const char* name : {"Cut", "Partial"}) {
    ZXMLItem configuration = ParseXml(R"(<c maincolor2="112233FF" ResizeX="1.25"/>)"), saved;
    configuration.SetAttribute("Style", name);
    EXPECT_FALSE(style.LoadOrFallBack(configuration, nullptr).IsEmpty()) << name;
    EXPECT_EQ(style.GetMainColors()[2], ZColor(0x11, 0x22, 0x33));
    EXPECT_EQ(style.GetMainColors()[1], ZColor(0xF9, 0xA0, 0x02));

    // The inner parentheses keep the comma from splitting the macro's argument. In contrast to
    // LoadOrFallBack, these two calls let the exception out.
    EXPECT_ANY_THROW((style.ReadConfiguration(configuration), style.Load(nullptr)));  // as the style window does it
    style.WriteConfiguration(saved);
    // The damaged name is not written back, but the chosen colour and scale are. ResizeY was not
    // in the configuration and is saved as 1.
    EXPECT_EQ(saved.GetAttribute("Style").ToUTF8(), "Default (light)");
    EXPECT_EQ(saved.GetAttribute("maincolor2").ToUTF8(), "112233FF");
    EXPECT_EQ(saved.GetAttribute("ResizeX").ToUTF8(), "1.25");
    EXPECT_EQ(saved.GetAttribute("ResizeY").ToUTF8(), "1");
  }
}

// The factor is held between 0.8 and 2, and "nan", which no comparison could put in that range,
// counts as 1.
TEST_F(StyleConfiguration, ScaleIsClamped) {
  const std::pair<const char*, int> cases[] = {{"1.5", 150}, {"0", 80}, {"-1", 80}, {"1e9", 200}, {"nan", 100}};
  for (const auto& [text, percent] : cases) {
    ZXMLItem configuration;
    configuration.SetAttribute("ResizeX", text);
    style.LoadOrFallBack(configuration, nullptr);
    EXPECT_EQ(style.ScaleX(100), percent) << text;
  }
}

TEST(Snapshot, TakesTheFirstFreeNumberAndOverwritesTheLast) {
  const TemporaryFolder folder;
  const auto next = [&] { return GetSnapshotPath(folder.GetPath(""), "tarnwell Brenvik"); };
  EXPECT_EQ(next(), folder.GetPath("Brenvik00.png"));
  // Fills the numbers one by one. Once 00 to 06 exist, 07 is next; when all hundred are taken, 99
  // is given out again.
  for (int i = 0; i < 100; ++i) {
    folder.Write("Brenvik" + std::to_string(i / 10) + std::to_string(i % 10) + ".png", "");
    if (i == 6) {
      EXPECT_EQ(next(), folder.GetPath("Brenvik07.png"));
    }
  }
  EXPECT_EQ(next(), folder.GetPath("Brenvik99.png"));
}

}  // namespace
