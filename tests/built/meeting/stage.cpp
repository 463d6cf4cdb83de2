/*
 * Plays the host for one loaded plug-in: it feeds blocks of noise, sets values, loads states, and
 * keeps a record of what a host would believe. Sound goes through Play, which ends in Listen; that
 * takes the edits the plug-in or its editor announced and writes them to `known`. FindUnknown then
 * holds `known` against the real values, leaving out those that something in the saved state
 * drives. Loading, setting and preparing must go through the methods here, or the record and the
 * buffers no longer match the plug-in.
 */
#include "tests/built/meeting/stage.h"

#include <fstream>

// Stops at the first difference, and names the path to it, as in "settings/LFOs: Mode=Normal
// became Pitch". Empty when both are equal.
std::string Compare(const ZXMLItem& a, const ZXMLItem& b) {
  const std::string place = a.name.ToUTF8() + ": ";
  for (const auto& [name, value] : a.GetAttributes())
    if (b.GetAttribute(name) != value)
      return place + name.ToUTF8() + "=" + value.ToUTF8() + " became " + b.GetAttribute(name, "nothing").ToUTF8();
  // The loop found each attribute of `a` in `b`, so an unequal count means that `b` has further
  // ones.
  if (a.GetAttributes().size() != b.GetAttributes().size()) return place + "more attributes";
  if (a.GetSubItems().Count() != b.GetSubItems().Count()) return place + "other items";
  for (int i = 0; i < a.GetSubItems().Count(); i++)
    if (const std::string difference = Compare(a.GetSubItems()[i], b.GetSubItems()[i]); !difference.empty())
      return a.name.ToUTF8() + "/" + difference;
  return a.text == b.text ? "" : place + "another text";
}

void StartAnew(bool withSurround) {
  // Comes first, since it would also delete the files written below.
  std::filesystem::remove_all(GetUserFile(""));
  std::ofstream(GetUserFile("Brenvikpresets.xml"))
      << R"(<presets><preset name="plain"/><preset name="louder" parameterGainOut="6"/></presets>)";
  if (withSurround) std::ofstream(GetUserFile("ZPluginConfiguration.xml")) << R"(<Configuration Surround="1"/>)";
}

const std::vector<std::string>& Stage::Names() {
  static const std::vector<std::string> names = [] {
    constexpr const char* All =
#include "tests/product/parameter_names.inc"
        ;
    // Skips the first character, so the included text has to begin with one that belongs to no
    // name. A name's place in the list is its parameter index: an empty line would shift all that
    // follow.
    std::istringstream lines(All + 1);
    std::vector<std::string> list;
    for (std::string name; std::getline(lines, name);) list.push_back(name);
    return list;
  }();
  return names;
}

Stage::Stage(const std::string& format) : format(format), plugin(ZLoadedPlugin::Open(BuiltPlugin(format.c_str()))) {
  plugin->SetEditListener([this](int index, double value) {
    const std::lock_guard hold(toldLock);
    told.emplace_back(index, value);
  });
  Prepare();
  Begin();
}

// `plugin` shares the pointer without owning it; the editor driver does. So `editor` must be
// initialized first, and CloseEditor drops only its session.
Stage::Stage(const std::string& format, VirtualDisplay& x)
    : format(format),
      editor(std::make_unique<EditorDriver>(x, format.ends_with("vst3") ? PluginFormat::VST3 : PluginFormat::VST2)),
      plugin(std::shared_ptr<void>(), editor->plugin.get()) {
  Begin();
}

void Stage::Begin() {
  channels = plugin->GetOutputChannels();
  pocket = Save();
  KnowAll();
}

void Stage::Listen() {
  if (editor && editor->session) {
    editor->session->Idle();
    for (const ZEditorSession::Edit& edit : editor->session->TakeEdits()) told.emplace_back(edit.index, edit.value);
  }
  std::vector<std::pair<int, double>> edits;
  {
    const std::lock_guard hold(toldLock);
    // Takes the edits out so that the lock is free while Automate runs. What is told meanwhile
    // waits for the next call.
    edits.swap(told);
  }
  for (const auto& [index, value] : edits)
    if (index < Parameters) {
      // Counts before `known` is overwritten. An edit by the plug-in then replaces what the host
      // had set, and its value is checked again even if it was moving.
      needlessEdits += known[index] == value;
      known[index] = value;
      moving.erase(index);
      set.erase(index);
    }
  if (!editor)                                                                // else its session does that
    for (const auto& [index, value] : edits) plugin->Automate(index, value);  // hosts hand edits back
}

// Answers with the first value that differs from the host's record, or nothing. What was driven
// when last read stays exempt through `moving` until an edit or Set makes it known.
std::string Stage::FindUnknown() {
  std::set<int> driven = FindDriven();
  Listen();
  driven.insert(moving.begin(), moving.end());
  for (int i = 0; i < Parameters; i++)  // modulators that write them go on meanwhile
    if (Names()[i].ends_with("Automated value")) driven.insert(i);
  for (int i = 0; i < Parameters; i++)
    if (const double value = plugin->GetValue(i); !driven.contains(i) && !(std::abs(value - known[i]) < 1e-5)) {
      std::ostringstream text;
      text << Names()[i] << " is " << value << ", and the host knows " << known[i];
      return text.str();
    }
  return "";
}

void Stage::AwaitPreset() {
  const bool wasOffline = std::exchange(plugin->offline, true);  // such blocks wait for it
  Play(4096);
  plugin->offline = wasOffline;
  if (!Eventually([this] { return FindUnknown().empty(); }, 2)) throw std::runtime_error(FindUnknown());
  Play(1024);
}

void Stage::CloseEditor() {
  if (!editor) return;
  editor->Close();
  // Collects the last edits while the session still exists.
  Listen();
  editor->session.reset();
  loudest = 0;  // it was heard between other sounds
}

void Stage::KnowAll() {
  known.resize(Parameters);
  for (int i = 0; i < Parameters; i++) known[i] = plugin->GetValue(i);
  moving = FindDriven();
}

void Stage::Set(int index, double value) {
  set[index] = value;
  plugin->Automate(index, value);
  // Listen runs at its end and may erase `set[index]`, if the plug-in announces an edit of its own
  // for it.
  Play(1024);                              // up-sampling delays it
  known[index] = plugin->GetValue(index);  // switches and lists have few values
  if (FindDriven().contains(index))
    moving.insert(index);
  else
    moving.erase(index);
}

void Stage::RepeatValues() {
  // Sends what was set rather than what was read back, as a switch may have rounded it.
  for (int i = 0; i < Parameters; i++) plugin->Automate(i, set.contains(i) ? set[i] : known[i]);
  Play(1024);
  for (const auto& [index, value] : set) known[index] = plugin->GetValue(index);
}

void Stage::Load(const std::vector<uint8_t>& state) {
  if (!plugin->LoadState(state)) throw std::runtime_error("the plug-in refuses a state");
  KnowAll();
  set.clear();
}

// Has to follow a change of `rate` or `block`, since Play hands over up to `block` frames at once.
void Stage::Prepare() {
  plugin->Prepare(rate, block);
}

void Stage::SetBypass(bool on) {
  if (auto* const vst2 = dynamic_cast<ZLoadedVST2*>(plugin.get()))
    vst2->Call(vst2::ToEffect::SetBypass, 0, on);
  else
    plugin->Automate(plugin->FindParameter("Bypass"), on);
  Play(1024);
}

// `channels` changes only if the plug-in accepts. For VST3, a count other than 1, 2, 6 or 8
// throws.
void Stage::SetChannels(int count) {
  if (auto* const vst2 = dynamic_cast<ZLoadedVST2*>(plugin.get())) {
    vst2::SpeakerArrangement speakers{0, count};
    if (vst2->Call(vst2::ToEffect::SetSpeakerArrangement, 0, reinterpret_cast<intptr_t>(&speakers), &speakers))
      channels = count;
  } else if (auto* const vst3 = dynamic_cast<ZLoadedVST3*>(plugin.get())) {
    static const std::map<int, vst3::Arrangement> arrangements{{1, vst3::MonoArrangement},
                                                               {2, vst3::StereoArrangement},
                                                               {6, vst3::Surround51Arrangement},
                                                               {8, vst3::Music80Arrangement}};
    // VST3 takes new bus arrangements only while the component is inactive.
    vst3->component->setActive(0);
    vst3::Arrangement output = arrangements.at(count), inputs[] = {output, output};
    if (vst3->processor->setBusArrangements(inputs, 2, &output, 1) == vst3::Ok) channels = count;
  }
  Prepare();
}

// Two stages that rewind and then play equally long get the same noise at the same position, which
// comparing their sound relies on.
void Stage::Rewind() {
  noise.seed(1);
  plugin->transport = {};
}

void Stage::Settle() {
  Play(3000);
  // Set to 0 so that only the next 1000 frames count as steady. If 0.9 was heard before and these
  // reach 0.2, `steady` becomes at least 0.2 and `loudest` returns to 0.9.
  const double before = std::exchange(loudest, 0);
  Play(1000);
  steady = std::max(steady, loudest);
  loudest = std::max(loudest, before);
}

// Returns the channels one after another, not interleaved: 10240 frames in stereo give 20480
// samples. The last block may be shorter: 1000 frames in blocks of 512 are 512 and 488.
std::vector<float> Stage::Play(int frames, double level) {
  const auto amplitude = static_cast<float>(Input * level);
  std::uniform_real_distribution<float> sample(-1, 1);
  Channels in(plugin->GetInputChannels(), block), out(plugin->GetOutputChannels(), block);
  std::vector<std::vector<float>> heard(out.samples.size());
  for (int at = 0; at < frames; at += block) {
    const int count = std::min(block, frames - at);
    // Frames are the outer loop, so the noise is the same for any block size. Silence draws
    // nothing from it.
    if (level != 0)
      for (int i = 0; i < count; i++)
        for (auto& channel : in.samples) channel[i] = amplitude * sample(noise);
    plugin->Process(in.pointers.data(), out.pointers.data(), count);
    for (size_t side = 0; side < heard.size(); side++) {
      const std::vector<float>& channel = out.samples[side];
      for (int i = 0; i < count; i++) {
        // Stays false once a sample fails. `loudest` can't show this, as std::max keeps the old
        // value when the new one is not a number.
        isFinite = isFinite && std::isfinite(channel[i]);
        loudest = std::max<double>(loudest, std::abs(channel[i]));
      }
      heard[side].insert(heard[side].end(), channel.begin(), channel.begin() + count);
    }
  }
  Listen();
  for (size_t side = 1; side < heard.size(); side++)
    heard[0].insert(heard[0].end(), heard[side].begin(), heard[side].end());
  return heard[0];
}

std::set<int> Stage::FindDriven() {
  static constexpr const char* all[] = {"LFOs", "Controllers", "NoteControllers", "MultiParameters"};
  return FindDriven(all);
}

std::set<int> Stage::FindDriven(std::span<const char* const> holders) {
  std::set<int> driven;
  ZXMLItem state = ReadState(Save());
  for (const char* const holder : holders)
    if (ZXMLItem* const items = state.FindSubItem(holder)) {
      ZXMLItemTreeIterator iterator(*items);
      while (const ZXMLItem* const item = iterator.Next()) {
        if (!item->HasAttribute("ParameterName")) continue;
        const std::string name = item->GetAttribute("ParameterName").ToUTF8();
        // An empty name stands for the first parameter, and names that are not in the list are
        // left out.
        const auto found = name.empty() ? Names().begin() : std::ranges::find(Names(), name);
        if (found != Names().end()) driven.insert(static_cast<int>(found - Names().begin()));
      }
    }
  return driven;
}
