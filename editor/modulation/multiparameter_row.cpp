/*
 * Builds the strip of multiparameter buttons and keeps their looks in step with the model. The
 * constructor walks the adapter's multiparameters and passes each index to
 * CreateMultiParameterButton, which wires the clicks to the target windows and nests a slider and
 * a switch in the button. After that the row itself holds no state: the callback given to
 * FollowMultiParameter reads title, learning state and mode from the model and shows them. The
 * windows and the adapter's multiparameters are captured by reference, so both must outlive the
 * handlers.
 */
#include "editor/modulation/multiparameter_row.h"

#include "core/base/exception.h"
#include "core/text/formatter.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/multiparameter_controls.h"
#include "editor/modulation/target_button.h"
#include "editor/modulation/target_windows.h"
#include "gui/layouts/strip_layout.h"
#include "gui/layouts/switch_layout.h"
#include "gui/widgets/tracker.h"
#include "plugin/adapter/effect_adapter.h"

namespace {

constexpr char ButtonHelp[] =
    "<name>Multiparameter button</name> displays settings of the multiparameter. Click on it using your right mouse "
    "button or use the <reference><img icon=pencil> button</reference> to display additional menu with learning "
    "capabilities - <reference>Learn</reference> activates the learning mode, <reference>Clear & learn</reference> "
    "also deletes all associated parameters and then activates the learning mode. After that every parameter you touch "
    "will be associated to the multiparameter including the range you moved. Learning mode is then stopped by clicking "
    "the multiparameter button.";
constexpr char PencilHelp[] =
    "<name><img icon=Pencil> button</name> shows <reference>smart learn</reference> menu. You can also use right mouse "
    "button. In smart learn mode the multiparameter does not work and rather records your actions. You can use every "
    "automatable parameter and use it normally. When you change a parameter, the plugin associates it with the "
    "multiparameter and also records the interval of values you set.<p><example>For example, to record a frequency "
    "slider and make a multiparameter control it from 1Hz to 10Hz, just enable the smart learn mode, click the slider, "
    "then move it from 1Hz to 10Hz. Then disable the learning mode by clicking on the button.</example><p>The menu "
    "also lets you reorder the multiparameters. Note that reordering does not preserve multiparameters that control "
    "other multiparameters.";

// The handlers run long after this function has returned, so they copy `index` and take the
// windows by reference. The slider and the switch are both created up front; which of them shows
// is decided later by the model's mode.
void CreateMultiParameterButton(ZLayout& row, ZAdapterEditor& editor, ZTargetWindows& windows, int index) {
  auto& button = row.Add<ZTargetButton>(Format("multiparam{0}", index), [&windows, index](ZControl& owner) {
    windows.ShowMultiParameterSmartLearnMenu(index, owner);
  });
  button.Describe(Translate(ButtonHelp), Translate(PencilHelp), index == 0);
  button.OnClicked.AddHandler(&button, [&windows, index](auto&) { windows.OpenMultiParameterEditor(index); });

  auto& bottom = button.AddLayout<ZLayoutBottom>();
  button.MoveLastLayoutTo(0);  // the slider runs below the pencil too
  auto& editors = bottom.Add<ZContainer>("Editors");
  editors.LayoutBorder = {button.ScaleX(2), button.ScaleY(2)};
  bottom.Space = -button.ScaleY(2);
  auto& either = editors.AddLayout<ZLayoutSwitch>();
  auto& slider = either.Add<ZTracker>("value");
  BindMultiParameterValue(slider, editor, index);
  auto& toggle = either.Add<ZButton>("switch", ZContentData{.image = ZStdIcon::Enable, .imageAlpha = 127});
  toggle.SetSwitchedContent(ZStdIcon::Enable);
  toggle.SetControlType(ZControlType::CaptionButton);  // as low as the slider
  toggle.SetHelp(
      Translate("<name>Switch</name> moves the controlled parameters from one end of their ranges to the other. In "
                "<value>trigger</value> mode they return by themselves."));
  toggle.InParentHelp = false;  // it is only there in these modes
  BindMultiParameterSwitch(toggle, editor, index);

  const ZMultiParameter& model = editor.Adapter.MultiParameters[index];
  // This callback captures by reference, which works after the return because what it uses are
  // themselves references to controls and to the model. The parameter `index` is a local value and
  // would dangle here, hence `model.index`. With index 0 and an empty name the title becomes
  // "Multiparameter 1".
  editor.FollowMultiParameter(index, button, [&] {
    const ZString name = model.GetTexts().name;
    button.ShowTitle(name.IsEmpty() ? Format(Translate("Multiparameter {0}"), model.index + 1) : name,
                     model.IsLearning());
    const bool isSwitch = model.IsSwitch();
    // The layout is touched when either control is in the wrong state. If both are visible and the
    // mode is not a switch, the toggle's true differs from false and the slider is shown alone;
    // the next call finds both as wanted and does nothing.
    if (toggle.IsVisible() != isSwitch || slider.IsVisible() == isSwitch)
      either.ShowOnly(isSwitch ? static_cast<ZControl*>(&toggle) : &slider, true);
  });
}

}  // namespace

ZMultiParameterRow::ZMultiParameterRow(ZControl* parent, const ZString& name, ZAdapterEditor& editor,
                                       ZTargetWindows& windows)
    : ZContainer(parent, name) {
  SaveSubControlState = false;
  auto& row = AddLayout<ZLayoutTop>();
  // `model.index` is used again as a subscript into the same collection, so it has to equal the
  // position of the model there.
  for (const ZMultiParameter& model : editor.Adapter.MultiParameters)
    CreateMultiParameterButton(row, editor, windows, model.index);
}
