// The built plug-in's help, as a user asks for it.

#include <filesystem>
#include <fstream>
#include <regex>

#include "tests/built/own_home.h"
#include "tests/support/driver/editor_driver.h"
#include "tests/support/variable.h"

namespace {

namespace fs = std::filesystem;

// Asks for help in both ways, as a page in the browser and by F1 over a control. For the page, a
// small script named xdg-open notes what it is told to open, and the test reads that page and
// checks its headings and pictures.
std::string ReadAll(const fs::path& path) {
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}

TEST(EditorHelp, BrowserShowsAllControlsAndF1TheOneUnderThePointer) {
  const OwnHome home;
  const fs::path folder = getenv("HOME"), log = folder / "opened";
  // The temporary stream closes at the end of the statement, so the script is complete before it
  // is run. printf adds no line break, which leaves the bare path in the log.
  std::ofstream(folder / "xdg-open") << "#!/bin/sh\nprintf %s \"$1\" >" << log.string() << "\n";
  fs::permissions(folder / "xdg-open", fs::perms::owner_all);
  VirtualDisplay x;
  EditorDriver editor(x, PluginFormat::VST3);

  // The folder comes first, so its xdg-open is found before one of the system.
  const ScopedVariable searchPath("PATH", folder.string() + ":" + getenv("PATH"));
  editor.Click("/CaptionPanel/Help");
  editor.Click("help/Generate");
  // The shell creates the log before printf fills it, so its existence alone is not enough.
  EXPECT_TRUE(editor.WaitUntil([&] { return fs::exists(log) && fs::file_size(log) > 0; }));

  const fs::path page = ReadAll(log);
  const std::string html = std::regex_replace(ReadAll(page), std::regex("%20"), " ");
  EXPECT_NE(html.find("<h1>Tarnwell Brenvik</h1>"), html.npos);
  for (const char* heading : {"<h2>Equalizer shape graph</h2>", "<h2>Automatic equalizer panel</h2>"})
    EXPECT_NE(html.find(heading), html.npos) << heading;
  const std::regex picture("<img src=\"([^\"]+)\"");
  int pictures = 0;
  for (std::sregex_iterator found(html.begin(), html.end(), picture), end; found != end; ++found, ++pictures)
    EXPECT_TRUE(fs::exists(page.parent_path() / (*found)[1].str())) << (*found)[1];
  EXPECT_GT(pictures, 20);

  for (const auto& [control, text] : {std::pair{"GainOut", "Output gain defines"},
                                      {"container/AGC", "automatic gain compensation"},
                                      {"AutoEqualizer/CaptionPanel", "Automatic equalizer panel"}}) {
    editor.MoveTo(control);
    editor.Key("F1");
    EXPECT_NE(editor.Find("help/static").text.find(text), std::string::npos);
    // The help must be gone before the next round, or its old text could be read again.
    editor.Key("Escape");
    EXPECT_TRUE(editor.IsGone("help"));
  }
}

}  // namespace
