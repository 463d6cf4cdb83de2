/*
 * Keeps one plug-in instance busy from three threads besides audio: one serves the editor, one
 * swaps states, one sets parameters, sends MIDI and changes the sample rate. The constructor
 * prepares the plug-in and saves its fresh state before the session exists. Start launches the
 * threads, whose loops run until Stop clears the shared flag and joins them. Stop then puts back
 * rate and state, so the two can alternate for many rounds. The threads pace their disturbances by
 * a step counter that the caller owns and advances.
 */
#include "tests/built/editor/monkey/restless_host.h"

#include "core/base/exception.h"
#include "tests/built/built_plugin.h"

using namespace std::chrono_literals;

namespace {

constexpr double SampleRate = 48000;
// Fixed for the whole run, unlike the rate. It also bounds the offsets of the MIDI events.
constexpr int BlockSize = 512;

/// What would be too many lucky steps away: every modulator in a mode of its own, with a shape made of harmonics and
/// bands in the equalizer that its follower listens through, and two multiparameters with banks.
std::vector<uint8_t> MakeVariedState() {
  constexpr const char* settings = R"(<Signal Mode="Harmonics"/><Envelope><Advanced SideChainEqEnabled="1">
      <SideChainEq><Graph><point x="1.8"/><point x="2.2"/><point x="2.6"/><point x="3"/><point x="3.4"/></Graph>
      </SideChainEq></Advanced></Envelope>)";
  std::string modulators;
  // Gives LFO0 the mode Envelope, LFO1 MIDI Envelope, LFO2 Normal and LFO3 Pitch, all with the
  // same settings inside.
  for (int i = 0; const char* mode : {"Envelope", "MIDI Envelope", "Normal", "Pitch"}) {
    const std::string name = "LFO" + std::to_string(i++);
    modulators += "<" + name + " Enabled=\"1\" Mode=\"" + mode + "\">" + settings + "</" + name + ">";
  }
  const std::string state = "<settings><LFOs>" + modulators + R"(</LFOs><MultiParameters>
      <MultiParameter0 Mode="Banks"/><MultiParameter1 Mode="Banks"/></MultiParameters></settings>)";
  return {state.begin(), state.end()};
}

}  // namespace

// Needs `onEdit` to be set, as calling an empty std::function throws. The constructor fills it
// before the controller gets this handler.
vst3::Result RestlessHost::Handler::performEdit(uint32_t parameter, double value) {
  onEdit(parameter, value);
  return vst3::Ok;
}

RestlessHost::RestlessHost(PluginFormat format, ZPoint position, unsigned seed, const std::atomic<int>& steps)
    : format(format),
      position(position),
      steps(steps),
      seeds(seed),
      plugin(ZLoadedPlugin::Open(format == PluginFormat::VST2 ? BuiltLibrary() : BuiltBundle())) {
  ZSound noise{SampleRate, {}};
  MakeSound("noise", 2, noise);
  plugin->Prepare(SampleRate, BlockSize);
  freshState = plugin->SaveState();
  if (auto* const vst3 = dynamic_cast<ZLoadedVST3*>(plugin.get())) {
    handler.onEdit = vst3->handler.onEdit;
    vst3->controller->setComponentHandler(&handler);
  }
  session = std::make_unique<ZEditorSession>(*plugin, std::move(noise), BlockSize);
}

RestlessHost::~RestlessHost() {
  // Destroying a joinable std::thread ends the process, and a failed assertion can leave the
  // caller's round before its Stop.
  if (running) Stop();
}

void RestlessHost::Start() {
  running = true;
  // The seeds are drawn here, on the calling thread, so that each thread owns its Chance and
  // `seeds` is never shared.
  for (const auto work : {&RestlessHost::ServeEditor, &RestlessHost::LoadStates, &RestlessHost::Automate})
    threads.emplace_back([this, work, seed = seeds.Draw(INT32_MAX)] {
      // An exception that left the thread's function would terminate the process instead of
      // failing the test.
      try {
        (this->*work)(Chance(seed));
      } catch (const ZException& exception) {
        ADD_FAILURE() << exception.message.ToUTF8();
      }
    });
}

void RestlessHost::Stop() {
  running = false;
  // The exchange leaves `threads` empty for the next Start.
  for (std::thread& thread : std::exchange(threads, {})) thread.join();
  // Higher rates take larger buffers.
  session->player->BetweenBlocks([&] { plugin->Prepare(SampleRate, BlockSize); });
  EXPECT_TRUE(plugin->LoadState(freshState));
  plugin->SaveState();  // the plug-in may keep the last one
}

bool RestlessHost::IsDue(int& due, int mean, Chance& chance) const {
  const int now = steps.load(std::memory_order_relaxed);
  if (now < due) return false;
  // The first call only sets a date, since `due` was 0. Later, with a mean of 30 at step 100, the
  // next date falls between 101 and 160.
  return std::exchange(due, now + 1 + chance.Draw(2 * mean)) != 0;
}

void RestlessHost::OpenEditor() {
  session->OpenEditor(position);
  window = session->window->GetHandle();
  openings++;
}

void RestlessHost::ServeEditor(Chance chance) {
  OpenEditor();
  for (int reopening = 0, resizing = 0; running; std::this_thread::sleep_for(10ms)) {
    session->Idle();
    session->TakeEdits();
    if (IsDue(resizing, 300, chance))
      session->window->Resize(plugin->ResizeEditor({chance.Draw(1000), chance.Draw(1000)}));
    if (IsDue(reopening, 300, chance)) {
      if (chance.OneIn(8)) session->window.reset();  // some hosts destroy the parent first
      session->CloseEditor();
      OpenEditor();
    }
  }
  const ZPoint size = plugin->GetEditorSize().value_or(ZPoint());
  // Measured while the editor is still open. Stop joins this thread, so reading the result
  // afterwards needs no lock.
  keptBytes = sizeof(ZColor) * size.x * size.y;
  session->CloseEditor();
}

void RestlessHost::LoadStates(Chance chance) {
  // The first three stay: else all states would soon come from a few.
  std::vector<std::vector<uint8_t>> states(8, MakeVariedState());
  states[0] = freshState;
  for (int saving = 0, loading = 0, shuffling = 0; running; std::this_thread::sleep_for(13ms)) {
    // Saves replace only slots 3 to 7. Slot 0 stays fresh, 1 and 2 stay varied.
    if (IsDue(saving, 30, chance)) states[3 + chance.Draw(5)] = plugin->SaveState();
    if (IsDue(loading, 50, chance)) {
      EXPECT_TRUE(plugin->LoadState(chance.Of(states)));
      loads++;
    }
    if (IsDue(shuffling, 400, chance))
      for (int i = 0; i < 100; i++) SetAnyParameter(chance);
  }
}

void RestlessHost::SetAnyParameter(Chance& chance) {
  const int index = chance.Draw(static_cast<int>(plugin->GetParameters().size()));
  // VST 3 hands over changes with the blocks.
  if (format == PluginFormat::VST2)
    plugin->SetValue(index, chance.Value());
  else
    session->player->QueueValue(index, chance.Value());
  plugin->GetText(index);
}

void RestlessHost::Automate(Chance chance) {
  auto* const vst2 = dynamic_cast<ZLoadedVST2*>(plugin.get());
  for (int automating = 0, playing = 0, restarting = 0; running; std::this_thread::sleep_for(7ms)) {
    if (IsDue(automating, 2, chance)) SetAnyParameter(chance);
    if (IsDue(playing, 8, chance))
      session->player->BetweenBlocks([&] {
        static constexpr uint8_t noteOffOnAndController[] = {0x80, 0x90, 0xB0};
        plugin->SendMIDI(chance.Draw(BlockSize), chance.Of(noteOffOnAndController), chance.Draw(128), chance.Draw(128));
        if (chance.OneIn(20)) plugin->transport.playing = !plugin->transport.playing;
        // Nothing here reads the plug-in's MIDI output, so it is dropped before it piles up.
        if (vst2) vst2->midiOutput.clear();
      });
    if (IsDue(restarting, 500, chance))
      session->player->BetweenBlocks([&] {
        static constexpr double rates[] = {8000, 44100, 48000, 192000};
        plugin->Prepare(chance.Of(rates), BlockSize);
      });
  }
}
