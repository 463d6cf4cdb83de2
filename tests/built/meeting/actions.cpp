#include "tests/built/meeting/actions.h"

#include "core/io/memory_stream.h"

namespace {

/// Changes some settings of the state, as a project does that was saved with them. Modulators, controllers and
/// multiparameters are replaced whole. "@" stands for a parameter.
void ChangeState(Stage& stage, std::string changes, double value) {
  static constexpr const char* targets[] = {"Equalizer band 4 - Gain 4",
                                            "Equalizer band 4 - Frequency 4",
                                            "Equalizer band 4 - Enable 4",
                                            "Equalizer band 4 - Dynamics 4",
                                            "Output gain",
                                            "Dry/wet",
                                            "High-pass",
                                            "MultiParameter 2",
                                            "LFO 2 - Frequency"};
  if (const size_t at = changes.find('@'); at != std::string::npos)
    changes.replace(at, 1, targets[static_cast<int>(value * (std::size(targets) - 1) + 0.5)]);
  const std::string text = "<settings " + changes + "</settings>";
  const ZXMLItem changed = ReadState({text.begin(), text.end()});
  ZXMLItem state = ReadState(stage.Save());
  for (const auto& [name, setting] : changed.GetAttributes()) state.SetAttribute(name, setting);
  for (const auto& holder : changed.GetSubItems())
    for (const auto& item : holder->GetSubItems()) {
      ZXMLItem& own = state.GetOrAddSubItem(holder->name);
      own.RemoveSubItems(item->name);
      own.AddSubItem(*item);
    }
  ZMemoryStream stream;
  state.SaveCompressed(stream, ZXMLItem::Form::Bare);
  const auto bytes = stream.GetBytes();
  stage.Load({bytes.begin(), bytes.end()});
}

constexpr const char* settings[] = {
    R"(AGC="0">)",
    R"(AGC="1">)",
    R"(upsampling="1">)",
    R"(upsampling="2">)",
    R"(upsampling="3" hqupsampling="0">)",
    R"(ChannelMode="Left + Right">)",
    R"(ChannelMode="Left">)",
    R"(ChannelMode="Mono">)",
    R"(ChannelMode="Stereo">)",
    R"(ChannelMode="Mono + Stereo">)",
    R"(MaxLFOBlockSize="32">)",
};

#define TARGET R"(<Parameter ParameterName="@" Value="0.3" MaxValue="0.7" FullRange="4"/>)"
constexpr const char* modulators[] = {
    R"(><LFOs><LFO0 Mode="Normal" Enabled="1" RestoreWhenDisabled="1">)" TARGET "</LFO0></LFOs>",
    R"(><LFOs><LFO0 Mode="Normal" Enabled="1" RestoreWhenDisabled="1"><Sync Enabled="1"/>)" TARGET "</LFO0></LFOs>",
    R"(><LFOs><LFO1 Mode="Envelope" Enabled="1" RestoreWhenDisabled="1">)" TARGET "</LFO1></LFOs>",
    R"(><LFOs><LFO1 Mode="MIDI Envelope" Enabled="1" RestoreWhenDisabled="1">)" TARGET "</LFO1></LFOs>",
    R"(><LFOs><LFO2 Mode="Random" Enabled="1" RestoreWhenDisabled="1">)" TARGET "</LFO2></LFOs>",
    R"(><LFOs><LFO3 Mode="Pitch" Enabled="1" RestoreWhenDisabled="1">)" TARGET "</LFO3></LFOs>",
};
constexpr const char* multiParameters[] = {
    R"(><MultiParameters><MultiParameter0 Mode="Normal">)" TARGET "</MultiParameter0></MultiParameters>",
    R"(><MultiParameters><MultiParameter0 Mode="Switch" SwitchTime="0.05">)" TARGET
    "</MultiParameter0></MultiParameters>",
    R"(><MultiParameters><MultiParameter1 Mode="Trigger" Value="0" SwitchTime="0.05">)" TARGET
    "</MultiParameter1></MultiParameters>",
    R"(><MultiParameters><MultiParameter1 Mode="Normal">)" TARGET "</MultiParameter1></MultiParameters>",
};
#undef TARGET

constexpr double rates[] = {44100, 48000, 96000, 22050};
constexpr int blocks[] = {512, 64, 2048, 333};

constexpr Action actions[] = {
    {"set a main parameter", 84, [](Stage& stage, int which, double value) { stage.Set(which, value); }},
    {"set band 4", 11, [](Stage& stage, int which, double value) { stage.Set(40 + which, value); }},
    {"set a driver", 20, [](Stage& stage, int which, double value) { stage.Set(84 + which, value); }},
    {"set any parameter", Stage::Parameters, [](Stage& stage, int which, double value) { stage.Set(which, value); }},
    {"repeat all values", 1, [](Stage& stage, int, double) { stage.RepeatValues(); }},
    {"keep the state", 1, [](Stage& stage, int, double) { stage.pocket = stage.Save(); }},
    {"load the kept state", 1, [](Stage& stage, int, double) { stage.Load(stage.pocket); }},
    {"load settings", std::size(settings),
     [](Stage& stage, int which, double value) { ChangeState(stage, settings[which], value); }},
    {"load a modulator", std::size(modulators),
     [](Stage& stage, int which, double value) { ChangeState(stage, modulators[which], value); }},
    {"load a multiparameter", std::size(multiParameters),
     [](Stage& stage, int which, double value) { ChangeState(stage, multiParameters[which], value); }},
    {"restart", 1, [](Stage& stage, int, double) { stage.Prepare(); }},
    {"change the rate", std::size(rates),
     [](Stage& stage, int which, double) {
       stage.rate = rates[which];
       stage.Prepare();
     }},
    {"change the block", std::size(blocks),
     [](Stage& stage, int which, double) {
       stage.block = blocks[which];
       stage.Prepare();
     }},
    {"bypass", 2, [](Stage& stage, int which, double) { stage.SetBypass(which == 1); }},
    {"render offline", 2,
     [](Stage& stage, int which, double) {
       stage.plugin->offline = which == 1;
       stage.Prepare();
     }},
    {"change the tempo", 1, [](Stage& stage, int, double value) { stage.plugin->transport.tempo = 20 + 300 * value; }},
    {"jump", 1, [](Stage& stage, int, double value) { stage.plugin->transport.quarters = 100 * value - 10; }},
    {"play or stop", 2, [](Stage& stage, int which, double) { stage.plugin->transport.playing = which == 1; }},
    {"begin a note", 16,
     [](Stage& stage, int which, double value) { stage.plugin->SendMIDI(0, 0x90 + which, 60, 1 + 126 * value); }},
    {"end a note", 16, [](Stage& stage, int which, double) { stage.plugin->SendMIDI(0, 0x80 + which, 60, 0); }},
    {"move a pedal", 16,
     [](Stage& stage, int which, double value) { stage.plugin->SendMIDI(0, 0xB0 + which, 64, 127 * value); }},
    {"move a controller", 120,
     [](Stage& stage, int which, double value) { stage.plugin->SendMIDI(0, 0xB0, which, 127 * value); }},
    {"play silence", 1, [](Stage& stage, int, double value) { stage.Play(static_cast<int>(10000 * value), 0); }},
    {"play for a while", 1, [](Stage& stage, int, double value) { stage.Play(static_cast<int>(50000 * value)); }},
};

}  // namespace

std::span<const Action> GetActions() {
  return actions;
}

void Run(const Step& step, Stage& stage) {
  const auto action = std::ranges::find(actions, step.action, &Action::name);
  if (action == std::end(actions)) throw std::invalid_argument(step.action);
  action->run(stage, step.which, step.value);
}
