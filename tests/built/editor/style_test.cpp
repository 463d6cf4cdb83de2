// What the built plug-in makes of the user's style files.

#include <filesystem>
#include <fstream>

#include "core/module/resource_container.h"
#include "gui/styles/built_in_resources.h"
#include "tests/built/built_plugin.h"
#include "tests/built/own_home.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/own_folders.h"

namespace {

/// The bytes of the built-in style, with changes to its definition.
std::string MakeStyleFile(const std::function<void(ZXMLItem& root)>& edit) {
  // The package is a container whose resource zstyle is itself a container, so two are loaded, one
  // from within the other.
  ZResourceContainer package, style;
  package.LoadFromMemory(GetBuiltInPackage());
  ZMemoryStream source = package.OpenResource("zstyle"), file;
  style.Load(source);
  // Changes the index in place; Save then writes the container with it.
  edit(style.GetIndex());
  style.Save(file);
  return {file.GetBytes().begin(), file.GetBytes().end()};
}

struct UserStyle : testing::Test {
  static void Write(const std::string& name, const std::string& bytes) {
    // The temporary stream is closed at the end of the statement, so the file is complete before a
    // plug-in starts.
    std::ofstream(GetUserFile(name), std::ios::binary) << bytes;
  }
  static void Configure(const std::string& text) { Write("Tarnwell Brenvik/Style.cfg", text); }

  /// Starts the plug-in anew, checks that its editor works, and answers how its band list looks.
  std::vector<uint32_t> GetLook() {
    EditorDriver editor(x, PluginFormat::VST3);
    editor.TypeValue("GainOut", "-6");
    EXPECT_TRUE(editor.Shows("GainOut", "-6.00 dB"));
    editor.Screenshot();
    return x.GetPixels(editor.Find("Bands").box);
  }

  OwnHome home;
  VirtualDisplay x;
};

TEST_F(UserStyle, ADamagedOrMissingOneGivesTheBuiltInOne) {
  // Taken before any style file is written, as the reference for the comparisons below.
  const std::vector<uint32_t> builtIn = GetLook();
  Configure("<StyleConfiguration Style=\"Mi");
  EXPECT_TRUE(GetLook() == builtIn) << "a damaged configuration";
  // Well-formed this time, but Mine does not exist yet and the sizes are no usable numbers.
  Configure(R"(<StyleConfiguration Style="Mine" ResizeX="nan" ResizeY="inf"/>)");
  EXPECT_TRUE(GetLook() == builtIn) << "no such style";

  const std::string red =
      MakeStyleFile([](ZXMLItem& root) { root.GetRequiredSubItem("colors").SetAttribute("text", "C00000"); });
  Write("ZTexturedStyles/Mine.zrf", red);
  // Proves that Mine.zrf is read at all; otherwise the comparisons in the loop would hold for
  // nothing.
  EXPECT_FALSE(GetLook() == builtIn) << "a sound style is used";

  const std::pair<const char*, std::string> damaged[] = {
      {"empty", ""},
      {"cut short", red.substr(0, red.size() / 2)},
      {"without its last element", MakeStyleFile([](ZXMLItem& root) { root.RemoveSubItems("splitter"); })},
      {"with a broken picture", MakeStyleFile([](ZXMLItem& root) {
         // Alters the size in the picture's entry alone; the colours stay red, so a style accepted
         // by mistake would show.
         root.GetRequiredSubItem("resources").FindSubItem("resource", "id", "iconhelp")->SetAttribute("size", 9);
       })}};
  for (const auto& [what, bytes] : damaged) {
    // The configuration still names Mine, so replacing the file is enough.
    Write("ZTexturedStyles/Mine.zrf", bytes);
    EXPECT_TRUE(GetLook() == builtIn) << what;
  }
}

TEST_F(UserStyle, ValuesBesideThePointerCanBeReadInTheDarkExample) {
  std::filesystem::copy_file(BuiltPlugin("Dark.zrf"), GetUserFile("ZTexturedStyles/Dark.zrf"));
  Configure(R"(<StyleConfiguration Style="Dark"/>)");
  EditorDriver editor(x, PluginFormat::VST3);
  const NativePoint point = editor.Find("Graph").At(0.3, 0.7);
  // Shift must be down before the press and stay so until the pixels are read.
  const auto listen = editor.Hold("Shift_L");
  editor.Press(point);
  // A box 60 wide and 24 high, beginning 22 to the right of the pointer and centred on its height.
  std::vector<uint32_t> label = x.GetPixels({point.x + 22, point.y - 12, 60, 24});
  // Green stands for brightness: 0x2060FF becomes 0x60.
  for (uint32_t& pixel : label) pixel = pixel >> 8 & 0xFF;  // green
  const auto [darkest, lightest] = std::ranges::minmax(label);
  // Text and background must differ by more than 150 of 255 steps.
  EXPECT_GT(lightest - darkest, 150);
}

}  // namespace
