// A question is about the settings that it was asked for. The host may load another project before the user answers.

#include "editor/shell/abcd_editor.h"
#include "gui/widgets/panel.h"
#include "product/effect.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/settings.h"

namespace {

TEST_F(EditorTest, YesChangesNothingInAProjectThatCameAfterTheQuestion) {
  Get<ZPanel>("AutoEqualizer").SetCollapsed(false);
  FelquistCore& core = Effect().GetAutomaticEqualizer();
  for (const auto which : {FelquistCore::Analysis::Source, FelquistCore::Analysis::Target}) {
    core.ToggleAnalysis(which);
    // The two analyses hear different signals, 100 and 5000, so that there is a difference to
    // equalize or separate.
    MeasureGain(which == FelquistCore::Analysis::Source ? 100 : 5000);
    core.ToggleAnalysis(which);
  }
  Automate("Equalizer band 4 - Gain 4", "9");
  Modulate("Output gain");
  const ZXMLItem project = Save(plugin);

  const auto choose = [this](const char* menu, const char* text) {
    return [=, this] {
      Click(Get(menu));
      ChooseFromMenu(text);
    };
  };
  const auto equalize = [this](int index) {
    return [=, this] { Click({*Get("AutoEqualizer").Children[index], {8, 8}}); };
  };
  const std::pair<const char*, std::function<void()>> questions[] = {
      {"Reset", [this] { Click(Get("Bands/Reset")); }},
      {"Randomize", choose("LFOMenu", "Randomize")},
      {"Randomize (only enabled)", choose("LFOMenu", "Randomize (only enabled)")},
      {"Clear & Learn", choose("lfo0/Menu", "Clear & Learn")},
      {"Equalize", equalize(2)},
      {"Separate", equalize(3)},
      {"Select slot E", [this] { Click(Get("Morph")); }},
  };
  for (const auto& [name, ask] : questions) {
    // No saved state can equal this text, so a command that asks nothing fails in the comparison
    // below.
    std::string loaded = "no question";
    // Plays the host that loads a project while the question is open, notes the state and only
    // then answers yes.
    const auto answer = [&](ZControl& question) {
      Load(plugin, project);
      Tick();
      loaded = Save(plugin).ToHexText(false).ToUTF8();
      Click(Find(question, "yesbutton"));
    };
    // Some commands first open a slot editor, and their question comes when that is confirmed. The
    // answer is set up before the click on its button, because the click does not return until the
    // question is closed.
    InModal([&](ZControl& window) {
      if (!dynamic_cast<ZABCDEditor*>(&window)) return answer(window);
      InModal(answer);
      Click(Find(window, "okbutton"));
    });
    ask();
    // Progress below 0 means that no computation is running. Waiting for it lets a late result
    // reach the plugin, where the comparison would find it.
    EXPECT_TRUE(WaitUntil([&] { return core.GetProgress() < 0; }));
    EXPECT_EQ(Save(plugin).ToHexText(false).ToUTF8(), loaded) << name;
    EXPECT_FALSE(plugin.Modulators[0].IsLearning()) << name;
  }
}

}  // namespace
