// The program that makes style files from a user's definition.

#include <fstream>
#include <sstream>

#include "core/io/file_stream.h"
#include "core/module/resource_container.h"
#include "gfx/image_files.h"
#include "tests/built/built_plugin.h"
#include "tests/support/temporary_folder.h"

namespace {

// Runs the program as a process of its own and judges it by exit status, error output and the
// style file it leaves. Make writes a definition into a temporary folder, runs the program on it
// and keeps the outcome in `succeeded`; Load then reads the file of that last run, so it belongs
// after a Make that succeeded. Definitions refer to the colours of this palette by name, as in
// "$ink".
constexpr const char* Palette =
    R"(<palette ink="20242B" accent="F9A002" outline="C6CAD1" mark="102030" markedge="7C8491" markink="20242B"
                knob="444B58" knobedge="262B34" tick="E0E3E8" sign="444B58"/>)";

class StyleFiles : public testing::Test {
 protected:
  /// What the program says about the definition.
  std::string Make(const std::string& definition) {
    // Without this, a file from an earlier Make in the same test would pass for the result of this
    // one.
    std::filesystem::remove(style);
    folder.Write("own.xml", definition);
    // The quotes keep paths with spaces in one piece for the shell. Only the error output goes to
    // a file.
    const std::string command = "'" + BuiltPlugin("assets") + "' '" + folder.GetPath("own.xml").ToUTF8() + "' '" +
                                style + "' 2>'" + folder.GetPath("errors").ToUTF8() + "'";
    succeeded = std::system(command.c_str()) == 0;
    std::ostringstream text;
    // If the program said nothing, no characters are copied and the result is an empty string,
    // which tests take as "no complaints".
    text << std::ifstream(folder.GetPath("errors").ToUTF8()).rdbuf();
    return text.str();
  }

  ZResourceContainer Load() const {
    ZStdFileStream file(ZString::FromUTF8(style), ZStdFileStream::Mode::Read);
    ZResourceContainer resources;
    resources.Load(file);
    return resources;
  }

  TemporaryFolder folder;
  // Built from `folder`, which therefore has to be declared before it.
  const std::string style = folder.GetPath("Own.zrf").ToUTF8();
  bool succeeded = false;
};

TEST_F(StyleFiles, ErrorsAreNamedAndNothingIsWritten) {
  const std::pair<const char*, const char*> cases[] = {
      {R"(<style iconcolor="$ink">)", "</style> is missing"},
      {R"(<style iconcolor="1E21ZZ"></style>)", R"(style: iconcolor="1E21ZZ" is no colour)"},
      {R"(<style iconcolor="$ink"><colors text="FFF" disabledalpha="0.6"/></style>)", R"(style/colors: text="FFF")"},
      {R"(<style iconcolor="$ink"><on><normal><image id="chekon"/></normal></on></style>)",
       R"(style/on/normal/image: id="chekon" is no picture's name)"},
      {R"(<style iconcolor="$ink"><controlcheckbox iconon="chekon"/></style>)", R"(iconon="chekon" is no picture)"},
      {R"(<style iconcolor="$inc"></style>)", "(inc)"},
      {R"(<style iconcolor="$ink"><fonts><normal id="Nowhere Sans"/></fonts></style>)",
       "Font Nowhere Sans was not found"},
  };
  // The palette goes behind the first '>', which ends the opening style tag, so it becomes the
  // first item inside. The case without a closing tag still lacks it afterwards.
  for (const auto& [definition, message] : cases) {
    std::string text = definition;
    text.insert(text.find('>') + 1, Palette);
    EXPECT_NE(Make(text).find(message), std::string::npos) << message;
    EXPECT_FALSE(succeeded || std::filesystem::exists(style)) << message;
  }
}

TEST_F(StyleFiles, PicturesHaveTheColoursOfTheDefinition) {
  EXPECT_EQ(Make("<style iconcolor=\"E4E8EF\">" + std::string(Palette) + "</style>"), "");
  ASSERT_TRUE(succeeded);
  const ZResourceContainer resources = Load();
  const auto getMiddle = [&](const char* name) {
    const ZBitmap image = ReadResourceImage(resources, name);
    return image.GetRow(image.GetHeight() / 2)[image.GetWidth() / 2];
  };
  // The first colour is given directly as iconcolor, the second comes from `mark` in the palette,
  // so both ways are covered.
  EXPECT_EQ(getMiddle("iconbullet1"), ZColor(0xE4, 0xE8, 0xEF));
  EXPECT_EQ(getMiddle("checkoff"), ZColor(0x10, 0x20, 0x30));
}

// The window of the base is like its panel, and the derived style changes only the palette and the
// panel. Its colour must become 304050 instead of 102030 and its corner size 2 instead of 4, while
// height 9 stays. Copying the panel to the window before the changes are applied would give the
// old values.
TEST_F(StyleFiles, ChangesReachWhatTheBaseMakesAlike) {
  folder.Write("base.xml", R"(<style iconcolor="$ink">)" + std::string(Palette) +
                               R"(<panel color="$mark" cornersize="4" height="9"/><window like="panel"/></style>)");
  ASSERT_EQ(Make(R"(<style base="base.xml"><palette mark="304050"/><panel cornersize="2"/></style>)"), "");
  const ZResourceContainer resources = Load();
  const ZXMLItem& window = resources.GetIndex().GetRequiredSubItem("window");
  EXPECT_EQ(window.GetAttribute("color").ToUTF8(), "304050");
  EXPECT_EQ(window.GetAttribute("cornersize").ToUTF8(), "2");
  EXPECT_EQ(window.GetAttribute("height").ToUTF8(), "9");
}

}  // namespace
