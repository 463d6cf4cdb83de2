/*
 * Shows a table in which the user ticks the channels that surround processing includes, with the
 * speaker each channel feeds in three common layouts. The boxes are bound to the adapter's own
 * flags, so a click only has to prepare the processing anew, and loaded settings only need a
 * redraw.
 */
#include "editor/shell/surround_window.h"

#include "core/base/exception.h"
#include "editor/modulation/adapter_editor.h"
#include "gui/layouts/grid_layout.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/static_controls.h"
#include "plugin/adapter/effect_adapter.h"

namespace {

struct SpeakerLayout {
  const char *title, *labelName;
  const char* speakers[ZAudioPlugin::BusStride];  // null where the layout has no such channel
};
// Names left out at the end become null: 5.1 has six, so its cells stay empty from the seventh
// channel on.
constexpr SpeakerLayout SpeakerLayouts[] = {
    {"5.1", "51", {"L", "R", "C", "LFe", "L surr", "R surr"}},
    {"6.1", "61", {"L", "R", "C", "LFe", "L surr", "R surr", "C surround"}},
    {"7.1", "71", {"L", "R", "C", "LFe", "L surr", "R surr", "L center", "R center"}},
};

}  // namespace

ZSurroundSettingsWindow::ZSurroundSettingsWindow(ZControl& owner, ZAdapterEditor& editor)
    : ZWindow("SurroundSettings") {
  TopLevel.InitializeWindow(&owner, Translate("Surround settings"));
  SaveSubControlState = false;
  auto& panel = Add<ZPanel>("EnabledChannels");
  SetClientControl(&panel);
  // Five columns: the box, the channel number and one for each speaker layout. Another layout in
  // the table needs another column here.
  auto& grid = panel.AddLayout<ZLayoutGrid>(5);
  // Leaves the corner above the boxes empty, so that the headings stand over their columns.
  grid.NextCell();
  grid.Add<ZStatic>("Number", "Channel").SetFont(ZStdFont::Bold);
  for (const SpeakerLayout& layout : SpeakerLayouts)
    grid.Add<ZStatic>(layout.title, layout.title).SetFont(ZStdFont::Bold);

  ZAudioPlugin& plugin = editor.Adapter;
  for (int channel = 0; channel < ZAudioPlugin::BusStride; channel++) {
    // Channels count from 0 in the code and from 1 on screen. Channel 0 gives the names "check1"
    // and "index1", and "511" for its 5.1 label.
    const ZString number = ZString::FromInteger(channel + 1);
    grid.Add<ZCheckBox>("check" + number, ZString(), &plugin.surroundChannels[channel])
        .OnNotify.AddHandler(this, [&plugin](auto&) { plugin.InitProcessing(); });
    grid.Add<ZStatic>("index" + number, number);
    for (const SpeakerLayout& layout : SpeakerLayouts) {
      if (const char* speaker = layout.speakers[channel])
        grid.Add<ZStatic>(layout.labelName + number, speaker);
      else
        grid.NextCell();
    }
  }
  editor.OnSettingsLoaded.AddHandler(this, [this](auto&) { Invalidate(); });
}
