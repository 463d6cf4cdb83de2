// Tests of the real plug-in with its whole editor, without a display. The test's thread is the GUI thread, the host's
// thread and the audio thread at once; TestGui has the mouse, the keys and the clock.
//
//     TEST_F(EditorTest, OutputGainKnobIsHeardAndRecorded) {
//       TypeValue(Get("GainOut"), "-6");
//       EXPECT_NEAR(MeasureGain(1000), -6, 0.01);
//       EXPECT_EQ(TakeEditedNames(), Names{"Output gain"});
//     }
#pragma once

#include <mutex>

#include "editor/shell/shell_editor.h"
#include "plugin/shell/effect_shell.h"
#include "tests/support/gui/gui_test.h"

class ZDynamicEqAudioEffectPlugin;
class ZEmbeddedEditor;

/// Keeps what a plug-in tells its host.
class RecordingHost final : public ZAudioPluginAdapter {
 public:
  struct Edit {
    int identifier;  // ZHostInput::Bypass for the bypass
    double value;
  };

  /// Since the last call. Edits may come from the plug-in's worker.
  std::vector<Edit> TakeEdits();

  std::vector<ZPoint> sizeRequests;
  std::atomic<int> latencyReports{0};
  std::atomic<int> stateChanges{0};

 private:
  void SendAutomation(int identifier, double value) override;
  void SendBypassAutomation(bool bypass) override;
  void SendStateChange() override { stateChanges++; }
  void GenerateMIDIEvent(int, const ZMIDIMessage&) override {}
  void ReportLatency(int) override { latencyReports++; }
  bool ChangeEditorSize(int width, int height) override;

  std::mutex lock;
  std::vector<Edit> edits;
};

/// A new instance, prepared for stereo at 48 kHz, with its editor open and active.
class EditorTest : public GuiTest {
 protected:
  using Names = std::vector<std::string>;
  static constexpr double SampleRate = 48000;

  /// A scale of 2 is 200 %.
  explicit EditorTest(double scale = 1);
  ~EditorTest() override;

  // The editor. Each opening builds new controls.

  void OpenEditor();
  void CloseEditor();
  /// Throws while it is closed.
  ZShellEditor& Editor() const;
  /// A control of the editor by its path; see TestGui::Find.
  template <class T = ZControl>
  T& Get(const std::string& path) const {
    return Find<T>(Editor(), path);
  }
  /// What a label, button, value control or edit shows, or else a control's caption; without markup.
  static std::string TextOf(ZControl& control);
  std::string TextOf(const std::string& path) const { return TextOf(Get(path)); }
  /// Enters a value as a user does: Shift and a click, the text, Enter.
  void TypeValue(ZControl& valueControl, const ZString& text);
  /// Clicks the first row of the open menu whose text begins with `text`. Throws without one.
  void ChooseFromMenu(const std::string& text);
  /// Lets the editor's 50 ms tick run once.
  void Tick() { Advance(ZGuiTimer::TickMilliseconds); }

  // The host. Parameters go by their full names, such as "Output gain" or "Equalizer band 4 - Gain 4".

  /// Throws for an unknown name.
  int FindParameter(const std::string& name) const;
  /// Sets a parameter to the value that it shows as `text`, as automation does, and lets the editor follow.
  void Automate(const std::string& name, const ZString& text);
  std::string ParameterText(const std::string& name) const;
  /// Has a modulator move the parameter, and switches it on.
  ZLFO& Modulate(const std::string& name, int modulator = 0);
  /// The parameters that the host was told of since the last call, each once, in the order of their first edits.
  Names TakeEditedNames();

  // The sound.

  /// Plays a sine, on the side-chain too, with the editor's ticks in between. Answers the gain of the left channel over
  /// the second half of that time, in dB.
  double MeasureGain(double hertz, double levelDb = -18, double seconds = 0.4);

  ZDynamicEqAudioEffectPlugin& Effect() const;

  RecordingHost host;

 private:
  std::unique_ptr<ZAudioPlugin> ownedPlugin;

 protected:
  ZTarnwellAudioEffectPlugin& plugin;
  const std::unique_ptr<ZEmbeddedEditor> embedded;  // as the host formats see the editor
};
