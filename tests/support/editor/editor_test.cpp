/*
 * Runs the plug-in and its editor in one process with a recording host in place of a real one. The
 * constructor prepares the sound before it opens the editor, and the helpers then work from both
 * ends: through controls and menus as a user, or through parameters as a host. What the plug-in
 * reports lands in RecordingHost, from which TakeEditedNames empties it. Editor and timers only
 * move on when a helper lets the test clock run, so helpers that change something from the host's
 * side end with a tick.
 */
#include "tests/support/editor/editor_test.h"

#include <numbers>

#include "editor/host/embedded_editor.h"
#include "editor/host/shown_text.h"
#include "editor/product/brenvik_editor.h"
#include "gui/lists/list_box.h"
#include "plugin/host/host_input.h"
#include "product/effect.h"
#include "product/product.h"
#include "tests/support/plain_text.h"

namespace {

constexpr int BlockSize = 480;
constexpr uintptr_t HostWindow = 0x4000000;

}  // namespace

// Leaves an empty list behind under the same lock, so an edit that arrives meanwhile is kept for
// the next call and none is reported twice.
std::vector<RecordingHost::Edit> RecordingHost::TakeEdits() {
  const std::lock_guard hold(lock);
  return std::exchange(edits, {});
}

void RecordingHost::SendAutomation(int identifier, double value) {
  const std::lock_guard hold(lock);
  edits.push_back({identifier, value});
}

void RecordingHost::SendBypassAutomation(bool bypass) {
  SendAutomation(ZHostInput::Bypass, bypass);
}

bool RecordingHost::ChangeEditorSize(int width, int height) {
  sizeRequests.push_back({width, height});
  return true;
}

// The members are built in the order of their declaration: the plug-in, the reference to it, then
// the editor that works on it. Destruction runs backwards, so the editor goes before the plug-in,
// and the host, declared earlier, outlives both.
EditorTest::EditorTest(double scale)
    : GuiTest(scale),
      ownedPlugin(CreatePluginObject()),
      plugin(static_cast<ZTarnwellAudioEffectPlugin&>(*ownedPlugin)),
      embedded(CreateBrenvikEditor(plugin)) {
  plugin.SetHost(&host);
  plugin.SetProcessingFormat(2, 2);
  plugin.SetHostSampleRate(SampleRate);
  plugin.SetMaxBlockSize(BlockSize);
  plugin.InitProcessing();
  OpenEditor();
}

EditorTest::~EditorTest() {
  CloseEditor();
}

void EditorTest::OpenEditor() {
  if (!embedded->Open(HostWindow)) throw std::runtime_error("The editor did not open");
  Editor().TopLevel.ActivateWindow();
  Tick();
}

// Settling runs the deferred events, in which the closed editor is deleted.
void EditorTest::CloseEditor() {
  embedded->Close();
  Settle();
}

ZShellEditor& EditorTest::Editor() const {
  ZPluginEditor* const window = static_cast<ZThreadedEditor&>(*embedded).GetWindow();
  if (!window) throw std::runtime_error("The editor is closed");
  return static_cast<ZShellEditor&>(*window);
}

ZDynamicEqAudioEffectPlugin& EditorTest::Effect() const {
  return static_cast<ZDynamicEqAudioEffectPlugin&>(*plugin.GetEffect());
}

std::string EditorTest::TextOf(ZControl& control) {
  return PlainText(GetShownText(control).ToUTF8());
}

void EditorTest::TypeValue(ZControl& valueControl, const ZString& text) {
  Click(valueControl, ZKeys::Shift);
  Type(text);
  Key(ZKeyCode::Enter);
}

// Takes the first match from the top, so "2" picks "20 Hz" if that row comes before "2 kHz". The
// cast also fails when no window is active, which gives the same exception as a wrong window.
void EditorTest::ChooseFromMenu(const std::string& text) {
  auto* const menu = dynamic_cast<ZListBoxBase*>(GetActiveWindow());
  if (!menu) throw std::runtime_error("No menu is open to choose '" + text + "' from");
  for (int i = 0; i < menu->Count(); i++) {
    if (!PlainText(GetShownText(menu->GetListItem(i).GetContent()).ToUTF8()).starts_with(text)) continue;
    // Scrolling moves the rows, so the rectangle must be read after it.
    menu->EnsureVisible(i);
    const ZRect row = menu->GetItemRect(i);
    return Click({*menu, {(row.left + row.right) / 2, (row.top + row.bottom) / 2}});
  }
  throw std::runtime_error("The menu has no row '" + text + "'");
}

int EditorTest::FindParameter(const std::string& name) const {
  for (int identifier = 0; identifier < plugin.GetParameterCount(); identifier++)
    if (plugin.GetParameterID(identifier).ToUTF8() == name) return identifier;
  throw std::runtime_error("There is no parameter '" + name + "'");
}

void EditorTest::Automate(const std::string& name, const ZString& text) {
  const int identifier = FindParameter(name);
  plugin.SetParameterFromHost(identifier, plugin.ParseParameterValueName(identifier, text));
  Tick();
}

std::string EditorTest::ParameterText(const std::string& name) const {
  return plugin.GetParameterValueName(FindParameter(name)).ToUTF8();
}

// Answers the plug-in's own modulator, not a copy, so that a test can go on to set it up.
ZLFO& EditorTest::Modulate(const std::string& name, int modulator) {
  ZLFO& moving = plugin.Modulators[modulator];
  moving.ChooseParameter(0, FindParameter(name));
  moving.GetFirst().ParameterEnabled = true;
  moving.SwitchOn();
  return moving;
}

EditorTest::Names EditorTest::TakeEditedNames() {
  Names names;
  for (const RecordingHost::Edit& edit : host.TakeEdits()) {
    // The bypass has an identifier of its own and is named here without asking the plug-in for a
    // parameter.
    const std::string name =
        edit.identifier == ZHostInput::Bypass ? "Bypass" : plugin.GetParameterID(edit.identifier).ToUTF8();
    if (std::ranges::count(names, name) == 0) names.push_back(name);
  }
  return names;
}

double EditorTest::MeasureGain(double hertz, double levelDb, double seconds) {
  constexpr int SideChain = ZAudioPlugin::BusStride;
  float input[BlockSize], left[BlockSize], right[BlockSize];
  const float* inputs[ZAudioPlugin::SlotCount] = {};
  // Both main channels and both side-chain channels read the same buffer. The outputs have their
  // own, so the input is still intact when its power is summed.
  inputs[0] = inputs[1] = inputs[SideChain] = inputs[SideChain + 1] = input;
  float* outputs[ZAudioPlugin::SlotCount] = {left, right};
  const double amplitude = std::pow(10, levelDb / 20), step = 2 * std::numbers::pi * hertz / SampleRate;
  // The default 0.4 s makes 19200 samples, or 40 blocks of 10 ms. Blocks 20 to 39 are measured,
  // after the first half has let the sound settle. A very short time still gives one block, which
  // is then measured whole.
  const int blocks = std::max(static_cast<int>(seconds * SampleRate / BlockSize), 1);
  double inputPower = 0, outputPower = 0;
  for (int block = 0; block < blocks; block++) {
    for (int i = 0; i < BlockSize; i++)
      input[i] = static_cast<float>(amplitude * std::sin(step * (block * BlockSize + i)));
    plugin.ProcessHostBlock(inputs, outputs, BlockSize);
    Advance(static_cast<int>(1000 * BlockSize / SampleRate));
    for (int i = 0; i < BlockSize && block >= blocks / 2; i++) {
      inputPower += input[i] * input[i];
      outputPower += left[i] * left[i];
    }
  }
  // The ratio is one of powers, hence the factor 10: half the power gives about -3 dB. An output
  // of pure silence gives minus infinity.
  return 10 * std::log10(outputPower / inputPower);
}
