// The header, the bottom bar, the main menu and the windows behind them.

#include <filesystem>
#include <fstream>
#include <set>

#include "core/io/path_text.h"
#include "editor/host/embedded_editor.h"
#include "editor/host/shown_text.h"
#include "editor/product/brenvik_editor.h"
#include "editor/shell/abcd_editor.h"
#include "gui/base/window_system.h"
#include "gui/dialogs/menu.h"
#include "gui/help/help_text.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/edit.h"
#include "gui/widgets/fitting_scroller.h"
#include "gui/widgets/scroll_bar.h"
#include "gui/widgets/selector.h"
#include "gui/widgets/tracker.h"
#include "platform/folders.h"
#include "product/product.h"
#include "tests/support/editor/editor_test.h"
#include "tests/support/gui/test_display.h"
#include "tests/support/plain_text.h"
#include "tests/support/settings.h"
#include "tests/support/temporary_folder.h"
#include "tests/support/variable.h"
#include "tests/support/web_server.h"

namespace fs = std::filesystem;

namespace {

// Compared whole with what TakeErrors returns, both where no server is set and where the server
// answers with 404, so these cases have to go on sharing one wording.
const ZString NoConnection = "Couldn't connect to Tarnwell server. Please check your internet connection.";

// Tests work the editor through its controls and read the result from controls, from the plugin or
// from measured sound. ExpectBox and ExpectProgress only queue a handler for a modal window to
// come, so they must be called before the click or command that opens it, and in the order in
// which the windows appear.
struct Shell : EditorTest {
  using EditorTest::EditorTest;

  ZSelector& Slots() { return Get<ZSelector>("presets"); }
  // Takes a capital letter, since its distance from 'A' is the item index: 'A' is 0 and 'H' is 7.
  // The click goes to the middle of that item's cell.
  void ClickSlot(char letter) {
    const ZRect cell = Slots().GetItemRect(letter - 'A');
    Click({Slots(), {(cell.left + cell.right) / 2, (cell.top + cell.bottom) / 2}});
  }
  // Chooses a row of the main menu. If the row opens a modal window, its handler must be queued
  // already, because the choice does not return before that window has closed.
  void Command(const std::string& text) {
    Click(Get("settings"));
    ChooseFromMenu(text);
  }
  // Returns with the window still open, so a test can go on using the reference while it changes
  // the plugin or loads a state. Once the window is closed, call this again for a new reference.
  ZControl& OpenSettings() {
    Command("Settings");
    return *FindWindow("Settings");
  }
  // Looks only at the direct children of the group and takes the first box whose text begins with
  // `text`, so "High" does not match "Very high". It throws if there is none, which ends the test
  // with the text that was looked for.
  static ZCheckBox& FindBox(ZControl& window, const char* group, const std::string& text) {
    for (ZControl* child : Find(window, group).Children)
      if (auto* box = dynamic_cast<ZCheckBox*>(child); box && TextOf(*box).starts_with(text)) return *box;
    throw std::runtime_error("No box " + text);
  }
  /// The next modal window is a message box that begins with `text`.
  void ExpectBox(std::string text, const char* answer) {
    // Captures by value, since the handler runs after ExpectBox has returned. Of `answer` just the
    // pointer is copied, so pass a literal or something else that lives until the window opens.
    InModal([=, this](ZControl& box) {
      // Cutting the shown text to the same length, rather than testing for a prefix, makes a
      // failure print both texts.
      EXPECT_EQ(TextOf(Find(box, "Info")).substr(0, text.size()), text);
      Click(Find(box, answer));
    });
  }
  /// The next modal window shows the progress of a request.
  void ExpectProgress() {
    InModal([this](ZControl& window) {
      // Presses nothing: the request itself has to end the window by setting a result, whether it
      // succeeds or fails.
      EXPECT_TRUE(WaitUntil([&] { return window.TopLevel.ModalResult != ZResult::None; }));
    });
  }
  void LoadState(const ZXMLItem& state) {
    Load(plugin, state);
    Tick();
  }
  fs::path DataFile(const char* name) { return CombinePaths(Editor().GetModule().GetModuleDataPath(), name).ToUTF8(); }
  /// From now on no setting can be stored, not even by the superuser.
  void BlockDataFolders() {
    // Puts plain files where the folders were. Creating something below a file fails for root too,
    // whereas removed write permissions would not stop root.
    const fs::path folder = Editor().GetModule().GetMakerDataPath().ToUTF8();
    const fs::path own = Editor().GetModule().GetModuleDataPath().ToUTF8();
    for (const fs::path& path : {own, folder}) {
      fs::remove_all(path);
      // A path that ends in a slash has no file name and can't be opened as a file, so its parent
      // path is taken: "/a/b/" becomes "/a/b". The folder has to be gone first, since a stream
      // can't open a folder for writing.
      std::ofstream(path.has_filename() ? path : path.parent_path()) << "in the way";
    }
  }
};

TEST_F(Shell, TabFollowsRowsAndColumns) {
  // Opened so that its controls are among the stops of the walk.
  Get("AutoEqualizer").SetCollapsed(false);
  Settle();
  std::string backwards;
  const ZControl* last = Editor().TopLevel.GetFocusedControl();
  // Holds the stops so far, the starting one included. The first control met a second time ends
  // the walk, before it is compared, so the return to the beginning does not count as a step
  // backwards.
  std::set stops{last};
  for (;;) {
    Key(ZKeyCode::Tab);
    const ZControl* const focused = Editor().TopLevel.GetFocusedControl();
    if (!stops.insert(focused).second) break;
    // A step is backwards if the new control ends above the old one and does not begin further
    // right. From (200, 300) to a control 50 high at (200, 100) it is, since 150 <= 300 and 200 <=
    // 200. To (400, 100), the top of a next column, it is not.
    if (focused->AbsPos.y + focused->Size.y <= last->AbsPos.y && focused->AbsPos.x <= last->AbsPos.x)
      backwards += " " + last->Name.ToUTF8() + ">" + focused->Name.ToUTF8();
    last = focused;
  }
  // Guards the check below: a walk that got stuck after a few controls would find nothing
  // backwards either.
  EXPECT_GT(stops.size(), 50u);
  EXPECT_EQ(backwards, "");
}

// Slot A gets -6 dB and H gets 3 dB, while B keeps its 0 dB, so the measured gain tells which slot
// is really heard and not just which one is marked.
TEST_F(Shell, SlotsKeepTheirSettingsAndABGoesBack) {
  TypeValue(Get("GainOut"), "-6");
  Click(Get("AH"));
  EXPECT_EQ(Slots().GetSelected(), 1) << "without an earlier switch";
  EXPECT_NEAR(MeasureGain(1000), 0, 0.01);
  ClickSlot('H');
  TypeValue(Get("GainOut"), "3");
  ClickSlot('A');
  EXPECT_EQ(TextOf("GainOut"), "-6.00 dB");
  // The last switch was from H to A, so the button has to lead back to H, index 7, and not to B as
  // it did at the beginning.
  Click(Get("AH"));
  EXPECT_EQ(Slots().GetSelected(), 7);
  EXPECT_NEAR(MeasureGain(1000), 3, 0.01);

  // Saved with H active. The click on B then makes H the slot before, and loading makes H active
  // again, so going back to the slot before would change nothing. B, index 1, is expected instead.
  ZXMLItem project = Save(plugin);
  ClickSlot('B');
  LoadState(project);
  Click(Get("AH"));
  EXPECT_EQ(Slots().GetSelected(), 1) << "slot H, the one before, is active already";
}

TEST_F(Shell, ALoadedStateShowsInTheHeaderTheBarAndTheOpenSettings) {
  ZXMLItem state = Save(plugin);
  // The index counts from 0, so 3 is slot D. The stored name "Mono + Stereo" differs from the
  // shown ones: the bar reads "M+S" and the box "Mid + Side".
  for (const auto& [key, value] : {std::pair{"upsampling", "3"},
                                   {"hqupsampling", "0"},
                                   {"PresetIndex", "3"},
                                   {"ChannelMode", "Mono + Stereo"},
                                   {"MaxLFOBlockSize", "100"}})
    state.SetAttribute(key, value);
  // Opened before the state is loaded, since a window that is already on the screen has to follow
  // as well.
  ZControl& settings = OpenSettings();
  // Shows that "High" is checked beforehand; otherwise the last check of this test would prove
  // nothing.
  EXPECT_TRUE(FindBox(settings, "Modulator", "High").IsChecked());
  LoadState(state);
  EXPECT_EQ(TextOf("upsampling"), "3x");
  EXPECT_EQ(Slots().GetSelected(), 3);
  EXPECT_EQ(TextOf("ChannelMode"), "M+S");
  EXPECT_FALSE(Find<ZCheckBox>(settings, "hqupsampling").IsChecked());
  EXPECT_TRUE(FindBox(settings, "Channel", "Mid + Side").IsChecked());
  EXPECT_FALSE(FindBox(settings, "Channel", "Left + Right").IsChecked());
  EXPECT_FALSE(FindBox(settings, "Modulator", "High").IsChecked()) << "no entry has that size";
}

TEST_F(Shell, ChannelModesAreHeardAndSurroundNeedsItsActivation) {
  TypeValue(Get("GainOut"), "-6");
  Click(Get("ChannelMode"));
  // Item 7 has to stay disabled as long as surround has not been activated.
  EXPECT_FALSE(dynamic_cast<ZMenu&>(*FindWindow("ChannelModeMenu")).GetItem(7).Enabled);
  ChooseFromMenu("Right");
  EXPECT_EQ(TextOf("ChannelMode"), "R");
  // The output gain is -6 dB, yet 0 dB is measured: in this mode the measured signal passes
  // unprocessed. In "Mid + Side" below, the same setting is heard as -6 dB.
  EXPECT_NEAR(MeasureGain(1000), 0, 0.01);

  ZControl& settings = OpenSettings();
  Click(FindBox(settings, "Channel", "Mid + Side"));
  EXPECT_EQ(TextOf("ChannelMode"), "M+S");
  EXPECT_NEAR(MeasureGain(1000), -6, 0.01);
  EXPECT_FALSE(FindBox(settings, "Channel", "Surround").IsEnabled());
  EXPECT_FALSE(settings.FindControl("SurroundSettings"));
  // Has to be queued before the click, which opens this box at once.
  ExpectBox("Please restart your host", "okbutton");
  Click(Find(settings, "SurroundActivated"));
  // The window is closed and opened again, since the surround box is expected to be enabled in a
  // newly opened window.
  Key(ZKeyCode::Escape);

  ZControl& reopened = OpenSettings();
  EXPECT_TRUE(FindBox(reopened, "Channel", "Surround").IsEnabled());
  InModal([&](ZControl& window) {
    EXPECT_EQ(TextOf(Find(window, "617")), "C surround");
    // Box 3 has to switch entry 3 and leave its neighbour 2 alone, which would reveal an index
    // that is off by one. The change has to last although the window is left with Escape.
    Click(Find(window, "check3"));
    Key(ZKeyCode::Escape);
  });
  Click(Find(reopened, "SurroundSettings"));
  EXPECT_FALSE(plugin.surroundChannels[2]);
  EXPECT_TRUE(plugin.surroundChannels[3]);
}

TEST_F(Shell, SoundSettingsTakeEffectAtOnce) {
  Wheel(Get("upsampling"), 1);
  EXPECT_EQ(plugin.GetUpsamplingFactor(), 2);
  // Taken with high quality still on, as the value that the latency has to fall below once the box
  // is switched off.
  const int highQualityLatency = plugin.GetLatencySamples();
  TypeValue(Get("GainOut"), "-12");
  Click(Get("AGC"));
  // With -12 dB of output gain, a result above -3 dB means that the AGC has made up for more than
  // 9 dB of the loss.
  EXPECT_GT(MeasureGain(1000, -18, 8), -3);

  ZControl& settings = OpenSettings();
  Click(Find(settings, "hqupsampling"));
  EXPECT_LT(plugin.GetLatencySamples(), highQualityLatency);
  Click(FindBox(settings, "Modulator", "Very high"));
  EXPECT_EQ(plugin.MaxLFOBlockSize, 8);
}

TEST_F(Shell, PreferencesAreStoredOrElseGoBack) {
  EXPECT_EQ(Editor().GetConfiguration().plugins.GetAttribute("OnlinePresetExchange"), "0");
  ZControl& settings = OpenSettings();
  Click(Find(settings, "showconfirmations"));
  EXPECT_FALSE(Editor().GetConfiguration().GetConfirmationEnabled());
  // Clicked twice: switching on has to give an address and switching off has to empty it again.
  // This runs while storing still works, for comparison with the blocked folders below.
  Click(Find(settings, "enableonlinepresetexchange"));
  EXPECT_FALSE(plugin.Presets.OnlineExchangeUrl().IsEmpty());
  Click(Find(settings, "enableonlinepresetexchange"));
  EXPECT_TRUE(plugin.Presets.OnlineExchangeUrl().IsEmpty());

  // From here on storing fails, so each click has to bring exactly one error and leave the box as
  // it was. A box that kept its new state would show a setting that is lost with the next start.
  BlockDataFolders();
  for (const char* name :
       {"enableonlinepresetexchange", "automationcompatibilitymode", "TabletMode", "SurroundActivated"}) {
    auto& box = Find<ZCheckBox>(settings, name);
    const bool before = box.IsChecked();
    Click(box);
    EXPECT_EQ(TakeErrors().size(), 1u) << name;
    EXPECT_EQ(box.IsChecked(), before) << name;
  }
  // The boxes going back is not enough: the global setting behind one of them must not have
  // changed either.
  EXPECT_FALSE(TabletMode);

  CloseEditor();
  OpenEditor();
  Command("Set default settings");
  EXPECT_EQ(TakeErrors().size(), 1u) << "and no box that reports success";
}

TEST_F(Shell, ResetForgetsSizeAndStyleOnlyAfterYes) {
  // Opens the style window and confirms it without touching anything. Afterwards the host may have
  // been asked for no size but the present one.
  InModal([&](ZControl& window) { Click(Find(window, "ok")); });
  Command("Style");
  EXPECT_EQ(host.sizeRequests, std::vector{Editor().GetSize()});
  ExpectBox("Default editor size has", "okbutton");
  Command("Set default editor size");

  EXPECT_FALSE(fs::exists(DataFile("Style.cfg"))) << "a mere look must not undo what another host has chosen";
  // Gives the reset a file to delete. After "No" both this file and the default size stored above
  // have to be there still.
  std::ofstream(DataFile("Style.cfg")) << "<StyleConfiguration/>";
  ExpectBox("Are you sure", "nobutton");
  Command("Reset default");
  EXPECT_TRUE(fs::exists(DataFile("Style.cfg")));
  EXPECT_EQ(Editor().GetConfiguration().GetDefaultSize(plugin.name), Editor().GetSize());
  for (int round = 0; round < 2; round++) {  // the second one finds no file
    // Two windows follow one command: first the question, then the report. They are queued in that
    // order.
    ExpectBox("Are you sure", "yesbutton");
    ExpectBox("Default editor size and style has", "okbutton");
    Command("Reset default");
    EXPECT_FALSE(fs::exists(DataFile("Style.cfg")));
    // An empty point means that no default size is stored for this plugin.
    EXPECT_EQ(Editor().GetConfiguration().GetDefaultSize(plugin.name), ZPoint());
  }
}

TEST_F(Shell, WithoutAPlaceForUserDataStyleLeavesTheHostsCurrentFolderAlone) {
  const TemporaryFolder folder;
  const fs::path before = fs::current_path();
  // A file name joined to an empty folder is a relative path and would end up in the current
  // folder. That is therefore a temporary one here, where such a file can be looked for.
  fs::current_path(folder.GetPath("").ToUTF8());
  SetKnownFolder(KnownFolder::UserData, "");
  InModal([&](ZControl& window) {
    // Moves the scale so that there is something to store, which then has to fail with one error.
    Find<ZTracker>(window, "resizex").SetNormalizedValue(0.5);
    Settle();
    Click(Find(window, "ok"));
  });
  Command("Style");
  EXPECT_EQ(TakeErrors().size(), 1u);
  EXPECT_FALSE(fs::exists("Style.cfg"));

  // The same danger when deleting: the reset has to report an error and must not remove a file of
  // that name which happens to lie in the current folder.
  std::ofstream("Style.cfg") << "of another program";
  ExpectBox("Are you sure", "yesbutton");
  Command("Reset default");
  EXPECT_EQ(TakeErrors().size(), 1u);
  EXPECT_TRUE(fs::exists("Style.cfg"));
  // Both the known folder and the current folder belong to the whole process, so later tests would
  // inherit them. The current folder is left before `folder` goes out of scope.
  SetKnownFolder(KnownFolder::UserData, {});
  fs::current_path(before);
}

TEST_F(Shell, AllEditorsFollowTheScaleBothWays) {
  const ZPoint original = Editor().GetSize();
  // Declared before the editors, so that it is destroyed after them: each editor refers to its
  // plugin.
  const std::unique_ptr<ZAudioPlugin> instances[] = {CreatePluginObject(), CreatePluginObject()};
  const auto open = CreateBrenvikEditor(*instances[0]), closed = CreateBrenvikEditor(*instances[1]);
  open->Open(1);
  // Sets both sliders to `position`, leaves the window by `answer` and returns the new size, after
  // checking that the host was asked for it and that both other editors have it too.
  const auto scaleTo = [&](double position, const char* answer) {
    InModal([=, this](ZControl& window) {
      for (const char* slider : {"resizex", "resizey"}) Find<ZTracker>(window, slider).SetNormalizedValue(position);
      Settle();
      Click(Find(window, answer));
    });
    // Opened and closed again before each change, so that this editor has a size of its own from
    // before and has to follow while it is closed.
    closed->Open(2);
    closed->Close();
    Command("Style");
    EXPECT_EQ(host.sizeRequests.back(), Editor().GetSize());
    for (ZEmbeddedEditor* other : {open.get(), closed.get()}) EXPECT_EQ(other->GetSize(), Editor().GetSize());
    return Editor().GetSize();
  };
  // Cancel has to bring back the original size even though the sliders were at their end. The next
  // two calls scale up and then down, since following in one direction does not prove the other.
  EXPECT_EQ(scaleTo(1, "cancel"), original);
  EXPECT_GT(scaleTo(0.5, "ok").y, original.y * 1.3);
  EXPECT_LT(scaleTo(0, "ok").y, original.y * 0.9);
}

// Gives the four slots at the corners of the pad different gains: A -12 at the top left, B 4 at
// the top right, C -4 at the bottom left and D 8 at the bottom right. B is set last and so stays
// active, hence each test begins with a gain of 4.
struct Morphing : Shell {
  Morphing() {
    for (const auto& [slot, gain] : {std::pair{'A', "-12"}, {'C', "-4"}, {'D', "8"}, {'B', "4"}}) {
      ClickSlot(slot);
      TypeValue(Get("GainOut"), gain);
    }
  }
  // Reads the parameter and not a control, so it also works when the editor is closed. The
  // conversion stops at the unit: "+4.00 dB" gives 4.
  double Gain() { return std::stod(ParameterText("Output gain")); }
};

TEST_F(Morphing, TheMarkerBlendsAndCancelRestores) {
  InModal([&](ZControl& window) {
    auto& pad = dynamic_cast<ZABCDEditor&>(window);
    EXPECT_EQ(Gain(), 4);
    // Drops the names that the fixture's own edits have left, so that the later check sees just
    // those of the drag.
    TakeEditedNames();
    const ZPoint marker = pad.GetMarker();
    // Pressed six pixels beside the marker, to tell grabbing it from making it jump to the
    // pointer.
    Press({pad, marker + ZPoint{-6, 6}});
    EXPECT_EQ(pad.GetMarker(), marker) << "a press on the marker only grabs it";
    // Far more than the pad is high, so the marker stops at the edge. From B it goes down to D
    // with 8 dB, then left to C with -4 dB.
    MoveBy({0, 1000});
    EXPECT_NEAR(Gain(), 8, 0.01);
    MoveBy({-1000, 0});
    Release();
    EXPECT_NEAR(Gain(), -4, 0.01);
    Click({pad, {(pad.ClientRect.left + pad.ClientRect.right) / 2, (pad.ClientRect.top + pad.ClientRect.bottom) / 2}});
    // In the middle all four slots count the same: (-12 + 4 - 4 + 8) / 4 = -1 dB.
    EXPECT_NEAR(MeasureGain(1000), -1, 0.1);
    EXPECT_EQ(TextOf("GainOut"), ParameterText("Output gain"));
    EXPECT_EQ(TakeEditedNames(), Names{"Output gain"});
    Click(Find(window, "cancelbutton"));
  });
  // Opens the window; the handler queued above runs inside this click.
  Click(Get("Morph"));
  EXPECT_EQ(TextOf("GainOut"), "+4.00 dB");
  EXPECT_FALSE(TakeEditedNames().empty()) << "the host would keep the blend";
}

TEST_F(Morphing, TheBlendReplacesTheActiveSlotOrGoesToE) {
  // Queues a drag from the marker to the bottom left corner, which is slot C with -4 dB, and the
  // confirmation. It opens nothing itself: the click on "Morph" has to follow.
  const auto dragToC = [&] {
    InModal([this](ZControl& window) {
      Drag({window, dynamic_cast<ZABCDEditor&>(window).GetMarker()}, {-1000, 1000});
      ClickOutside();  // on the host's "Play"
      Click(Find(window, "okbutton"));
    });
  };
  dragToC();
  // Answers the question that comes after the confirmation, so it is queued after dragToC. With
  // "Yes" the blend goes to slot E, index 4, and B keeps its 4 dB.
  InModal([this](ZControl&) { Key(ZKeyCode::Enter); });  // "Yes"
  Click(Get("Morph"));
  EXPECT_EQ(Slots().GetSelected(), 4);
  dragToC();  // from "E" on nothing is asked
  Click(Get("Morph"));
  ClickSlot('B');
  EXPECT_EQ(Gain(), 4);

  dragToC();
  // With "No" the blend replaces slot B. E still holds the earlier one, so both give -4 dB in the
  // end.
  ExpectBox("Preset B is currently selected", "nobutton");
  Click(Get("Morph"));
  for (const char slot : {'E', 'B'}) {
    ClickSlot(slot);
    EXPECT_EQ(Gain(), -4) << slot;
  }
}

TEST_F(Morphing, CancelKeepsAStateThatTheHostHasLoaded) {
  // The state holds 4 dB in slot B, and the slot is then changed to 7. In the first round, a
  // cancel that restored what was set when the window opened would give 7, and one that kept the
  // blend would give -4.
  ZXMLItem state = Save(plugin);
  TypeValue(Get("GainOut"), "7");
  for (const bool drags : {false, true}) {
    InModal([&](ZControl& window) {
      Drag({window, dynamic_cast<ZABCDEditor&>(window).GetMarker()}, {-1000, 1000});
      LoadState(state);
      if (drags) {
        const auto& pad = dynamic_cast<ZABCDEditor&>(window);
        const ZPoint marker = pad.GetMarker();
        Drag({window, marker}, {40, 0});
        EXPECT_EQ(pad.GetMarker().x, marker.x + 40) << "reading the slots anew does not end the drag";
      }
      Click(Find(window, "cancelbutton"));
    });
    Click(Get("Morph"));
    EXPECT_EQ(Gain(), 4) << drags;
  }
}

TEST_F(Morphing, ClosingTheEditorInADragRestoresTheSettings) {
  InModal([&](ZControl& window) {
    // Pressed and not released, so the editor closes in the middle of a drag and without any
    // answer to the window. That has to count as a cancel.
    Press({window, {100, 100}});
    CloseEditor();
  });
  Click(Get("Morph"));
  EXPECT_EQ(Gain(), 4);
}

TEST_F(Shell, WithoutAServerOnlineCommandsFailAtOnce) {
  for (const char* command : {"Check for updates", "Home", "Audio tutorials"}) {
    Command(command);
    EXPECT_EQ(TakeErrors(), std::vector{NoConnection}) << command;
  }
}

TEST_F(Shell, PagesAndMailGoToTheDesktop) {
  const TemporaryFolder programs;
  const std::string log = programs.GetPath("opened").ToUTF8();
  // The search path holds nothing but an empty folder, so no program for opening addresses is
  // found and the command has to say so.
  const ScopedVariable searchPath("PATH", programs.GetPath("").ToUTF8());
  ExpectBox("Could not open your mail client.", "okbutton");
  Command("Mail support");

  // Stands in for the desktop's opener and writes its first argument into the log. From here on
  // the same command succeeds.
  fs::permissions(programs.Write("xdg-open", "#!/bin/sh\necho \"$1\" >" + log).ToUTF8(), fs::perms::owner_all);
  Editor().GetConfiguration().plugins.SetAttribute("Server", "tarnwell.example:81");
  Editor().GetConfiguration().plugins.SetAttribute("SupportMail", "help@tarnwell.example");
  for (const auto& [command, address] : {std::pair{"Home", "http://tarnwell.example:81/plugins/product.php?id=Brenvik"},
                                         {"Audio tutorials", "http://tarnwell.example:81/audiotutorials/"},
                                         {"Mail support", "mailto:help@tarnwell.example?subject=Brenvik"}}) {
    Command(command);
    std::string opened;
    // The script runs as a process of its own, and the log may still be missing or hold the
    // address of the round before. It is therefore read again until the expected address is there.
    EXPECT_TRUE(WaitUntil([&] { return std::ifstream(log) >> opened && opened == address; })) << opened;
  }
}

TEST_F(Shell, UpdateCheckTellsWhatTheServerAnswered) {
  // One answer for each check, in this order: 7.10 has to count as nothing new, 7.20 as a newer
  // version, and the 404 as a failed connection. "ok" and "OK" both have to be accepted.
  WebServer server({HttpOk + "ok\n7.10\n", HttpOk + "OK\n7.20\n", "HTTP/1.0 404 Not Found\r\n\r\nNo such page\n"});
  Editor().GetConfiguration().plugins.SetAttribute("Server", server.GetAddress().c_str());
  ExpectProgress();
  ExpectBox("No new updates have been found.", "okbutton");
  Command("Check for updates");
  ExpectProgress();
  ExpectBox("There is a newer version 7.20 available.", "nobutton");
  Command("Check for updates");
  ExpectProgress();
  Command("Check for updates");
  EXPECT_EQ(TakeErrors(), std::vector{NoConnection});
}

TEST_F(Shell, ANoteThatWasNotSentComesBack) {
  // The first answer has a text, which counts as a refusal and is shown. The second has an empty
  // body, which means that the note was accepted.
  WebServer server({HttpOk + "Try again.", HttpOk});
  Editor().GetConfiguration().plugins.SetAttribute("Server", server.GetAddress().c_str());
  // Queues one round of the form: it has to open with `found` in its field, then gets `typed` and
  // is confirmed.
  const auto send = [&](std::string found, const char* typed) {
    InModal([=, this](ZControl& form) {
      EXPECT_EQ(Find<ZEdit>(form, "text").GetText().ToUTF8(), found);
      Click(Find(form, "text"));
      Type(typed);
      Click(Find(form, "okbutton"));
    });
  };
  // All windows up to the last box follow from the one command below. The form comes back after
  // each failure: empty after the empty note, and with "hello" after the refusal, so that nothing
  // has to be typed again.
  send("", "");
  ExpectBox("You did not specify any note.", "closebutton");
  send("", "hello");
  ExpectProgress();
  ExpectBox("Try again.", "closebutton");
  send("hello", "");
  ExpectProgress();
  ExpectBox("Your note has successfully been posted.", "okbutton");
  Command("Contact support");
  // Two requests for three rounds show that the empty note was not sent. It is an ASSERT because
  // the next line reads the second entry.
  ASSERT_EQ(server.requests.size(), 2u);
  EXPECT_NE(server.requests[1].find("text=hello&subject=BRENVIK"), std::string::npos) << server.requests[1];
}

TEST_F(Shell, CommandsThatNeedAServerSayThatThereIsNone) {
  for (const char* command : {"Check for updates", "Home", "Audio tutorials", "Contact support"}) {
    Click(Get("settings"));
    auto& menu = dynamic_cast<ZMenu&>(*FindWindow("MixerModeMenu"));
    // Stays empty if no row begins with the command, and then the check below fails as well.
    std::string row;
    for (int i = 0; i < menu.Count(); i++)
      if (const std::string text = PlainText(GetShownText(menu.GetListItem(i).GetContent()).ToUTF8());
          text.starts_with(command))
        row = text;
    EXPECT_TRUE(row.ends_with(" No server is set up.")) << row;
    ChooseFromMenu(command);
    EXPECT_EQ(TakeErrors(), std::vector{NoConnection}) << command;
  }
}

// The parameter is the scale of the editor, on a screen of 1366 by 768 pixels.
struct SmallScreen : Shell, testing::WithParamInterface<double> {
  SmallScreen() : Shell(GetParam()) { GetDisplay().workArea = {0, 0, 1366, 768}; }
  static bool IsSeenWhole(ZControl& control) {
    const ZPoint corner = control.GetScreenPosition(), size = control.GetSize();
    // Being on the screen is not enough, since a parent may clip the control. The edges of a
    // rectangle are inclusive: a control of 100 by 20 is seen whole if its visible part is {0, 0,
    // 99, 19}.
    return corner.x >= 0 && corner.y >= 0 && corner.x + size.x <= 1366 && corner.y + size.y <= 768 &&
           control.VisibleRect == ZRect{0, 0, size.x - 1, size.y - 1};
  }
};
INSTANTIATE_TEST_SUITE_P(, SmallScreen, testing::Values(1.0, 1.25, 1.5, 2.0));

TEST_P(SmallScreen, MenuStyleSlidersAndSettingsAreWithinReach) {
  Click(Get("settings"));
  auto& menu = dynamic_cast<ZMenu&>(*FindWindow("MixerModeMenu"));
  EXPECT_TRUE(IsSeenWhole(menu));
  EXPECT_EQ(menu.Count(), 17);
  // All rows have to fit without scrolling, at each of the scales. Whoever adds a row to the menu
  // has to change both numbers.
  EXPECT_GE(menu.GetVisibleCount(), 17);
  InModal([&](ZControl& window) {
    for (const char* name : {"resizex", "resizey", "ok"}) EXPECT_TRUE(IsSeenWhole(Find(window, name))) << name;
    Click(Find(window, "ok"));
  });
  ChooseFromMenu("Style");

  ZControl& settings = OpenSettings();
  EXPECT_TRUE(IsSeenWhole(settings));
  auto& body = Find<ZFittingScroller>(settings, "body");
  EXPECT_GE(body.ClientRect.Width(), body.Container.MinSize.x) << "texts are cut";
  // Turns the wheel far beyond the end, so that the settings at the bottom come into view however
  // long the content is.
  Wheel(Find(settings, "hqupsampling"), -200);
  EXPECT_TRUE(IsSeenWhole(FindBox(settings, "Modulator", "Extreme")));
}

TEST_P(SmallScreen, BandWindowFitsAndScrolls) {
  RightClick(Get("enable1"));
  ZControl& window = *FindWindow("EqBandSettingsDynamic");
  EXPECT_TRUE(IsSeenWhole(window));
  Wheel(Find(window, "bandtype"), -100);
  const ZControl& ok = Find(window, "okbutton");
  // Only the height matters here: the button must not be cut off by the lower edge, wherever the
  // content is scrolled to.
  EXPECT_EQ(ok.VisibleRect.Height(), ok.GetSize().y);
  EXPECT_GE(CollectHelp(window).markup.FindNoCase("Harmonics panel"), 0);
}

TEST_P(SmallScreen, NoScaleTakesTheButtonsOutOfReach) {
  InModal([&](ZControl& window) {
    // Both positions are tried in the same open window. The button then has to be within reach of
    // the mouse for the click that confirms the larger one.
    for (const double position : {0.5, 1.0}) {
      for (const char* slider : {"resizex", "resizey"}) Find<ZTracker>(window, slider).SetNormalizedValue(position);
      Settle();
    }
    Click(Find(window, "ok"));
  });
  Command("Style");
  EXPECT_LE(Editor().GetSize().x, 1366);
  // The editor may not take the full height of the screen: at most 768 - 80 = 688 pixels.
  EXPECT_LE(Editor().GetSize().y, 768 - 80);
}

}  // namespace
