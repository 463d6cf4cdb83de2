/*
 * Shows the banks of a multiparameter side by side and lets the user edit, load, save, sort, move
 * and randomise them. Every edit ends in a posted notification, upon which the owner calls
 * UpdateControls. That call exchanges the drafts in `rows` with the model, rebuilds the value
 * buttons if the number of targets has changed, shows as many columns as there are banks and sets
 * the lights. The value buttons are bound to the drafts and not to the model, so the drafts must
 * outlive them.
 */
#include "editor/modulation/bank_panel.h"

#include "core/base/exception.h"
#include "core/base/rounding.h"
#include "editor/modulation/adapter_editor.h"
#include "editor/modulation/multiparameter_help.h"
#include "editor/modulation/target_panel.h"
#include "editor/modulation/target_value.h"
#include "gui/dialogs/menu.h"
#include "gui/layouts/grid_layout.h"
#include "gui/layouts/strip_layout.h"
#include "gui/widgets/button.h"
#include "gui/widgets/scroller.h"
#include "gui/widgets/static_controls.h"
#include "gui/widgets/tracker.h"
#include "gui/widgets/value_button.h"
#include "plugin/adapter/effect_adapter.h"

namespace Texts = MultiParameterHelp;

namespace {

constexpr int MaximumBanks = ZValueRangeParameters::MaximumBanks;
constexpr uint8_t Centered = ZTextFlags::Center | ZTextFlags::Middle | ZTextFlags::SingleLine;

ZSharedContent TextWithIcon(const char* text, ZStdIcon icon) {
  return ZContentData{.text = Translate(text), .image = icon};
}

}  // namespace

ZBankPanel::ZBankPanel(ZControl* parent, ZAdapterEditor& editor, ZMultiParameter& multiParameter,
                       const ZTargetPanel& targets, std::function<void()> autoGain)
    : ZPanel(parent, "Banks"), editor(editor), multiParameter(multiParameter), model(multiParameter) {
  SetCaption(Translate("Bank control"), ZCaptionType::Small);
  SetHelp(Translate(Texts::BankPanel));

  auto count =
      std::make_unique<ZValueNumber<int>>(&multiParameter.BankCount, ZMultiParameter::FewestBanks, MaximumBanks);
  count->defaultValue = ZMultiParameter::InitialBanks;
  auto& bankCount = Add<ZTracker>("Banks", std::move(count));
  bankCount.SetHelp(Translate(Texts::BankCount));
  bankCount.OnNotify.AddHandler(this, [this](auto&) { PostNotify(); });
  AddLabeledControl(*this, Translate("Number of banks"), bankCount);

  auto& buttons = AddLayout<ZLayoutTop>();
  // The returned handler refers to `targets` and `multiParameter` themselves, so both must outlive
  // the panel. The selected target is asked for at the click, not when the button is made.
  const auto sort = [&](bool descending) {
    return [&, descending] { multiParameter.SortBanks(targets.GetSelected(), descending); };
  };
  AddButton(buttons, "SortUp", TextWithIcon("Sort banks", ZStdIcon::Up), Texts::SortUp, sort(false));
  AddButton(buttons, "SortDown", TextWithIcon("Sort banks", ZStdIcon::Down), Texts::SortDown, sort(true));
  AddButton(buttons, "Reverse", Translate("Reverse"), Texts::Reverse, [&] { multiParameter.ReverseBanks(); });
  if (autoGain) AddButton(buttons, "Auto-gain", Translate("Auto-gain"), Texts::AutoGain, std::move(autoGain));

  scroller = &Add<ZScroller>("Scroller");
  scroller->MinClientSize.y = 220;
  SetClientControl(scroller);
  auto& row = scroller->Container.AddLayout<ZLayoutHorizontal>();
  // Columns for the highest possible number of banks are made once. UpdateControls only shows or
  // hides them, so a change of the bank count never creates or deletes a column.
  for (int bank = 0; bank < MaximumBanks; bank++) columns.push_back(AddColumn(row, bank));
}

// Defined here because the header only declares ZMenu, and deleting `processMenu` needs the
// complete type.
ZBankPanel::~ZBankPanel() = default;

// The action runs before the notification is posted, so the owner's UpdateControls finds the model
// already changed.
ZControl& ZBankPanel::AddButton(ZLayout& layout, const ZString& name, const ZSharedContent& content, const char* help,
                                std::function<void()> action) {
  auto& button = layout.Add<ZButton>(name, content);
  button.SetHelp(Translate(help));
  button.OnClicked.AddHandler(this, [this, action = std::move(action)](auto&) {
    action();
    PostNotify();
  });
  return button;
}

ZBankPanel::Column ZBankPanel::AddColumn(ZLayout& row, int bank) {
  const ZString number = ZString::FromInteger(bank + 1);
  auto& container = row.Add<ZContainer>(number);
  container.MinClientSize.x = 76;
  auto& stack = container.AddLayout<ZLayoutGrid>(1);
  auto& indicator = stack.Add<ZColorBox>(number, ZSharedContent(number, Centered), true);
  indicator.StyleColor = ZStdColor::Highlight;
  indicator.CornerRadius = ScaleX(3);

  const auto add = [&](const char* name, const ZSharedContent& content, const char* help,
                       std::function<void()> action) {
    // The buttons have the same help in every column, so only those of the first bank add theirs
    // to the help of the parent.
    AddButton(stack, name, content, help, std::move(action)).InParentHelp = bank == 0;
  };
  // Loading a bank changes the multiparameter's own value. LoadBank answers the new one, and the
  // host is told of it as if the user had turned the control.
  add("Load", ZStdIcon::Load, Texts::Load,
      [this, bank] { editor.ReportEdit(multiParameter.Value, multiParameter.LoadBank(bank)); });
  add("Save", ZStdIcon::Save, Texts::Save, [this, bank] { multiParameter.SaveBank(bank); });
  add("Random", Translate("R"), Texts::Random,
      [this, bank] { editor.Adapter.RandomizeBank(multiParameter.index, bank); });
  add("Process", ZStdIcon::Process, Texts::Process, [this, bank] { ShowBankProcessMenu(bank); });
  stack.Add<ZSpacer>("gap", ZPoint{4, 4});
  // The "values" container stays empty until UpdateControls finds the number of targets and has
  // the buttons made.
  return {&container, &stack.Add<ZContainer>("values"), &indicator};
}

// The old buttons go before the drafts they are bound to. All new drafts are then in place before
// the first button takes a reference to one.
void ZBankPanel::CreateValueButtons(int targetCount) {
  for (const Column& column : columns) column.values->DeleteChildren();
  rows.clear();
  for (int entry = 0; entry < targetCount; entry++) rows.emplace_back(model, entry);
  for (int bank = 0; bank < MaximumBanks; bank++) {
    auto& stack = columns[bank].values->AddLayout<ZLayoutGrid>(1);
    // The buttons are added in the order of `rows`, so the child at position n of each column
    // belongs to target n. UpdateControls relies on this when it picks Children[entry].
    for (ZTargetDraft& row : rows) {
      auto value = std::make_unique<ZTargetValue<float>>(editor.Adapter, row.Values, row.Values.Banks[bank]);
      stack.Add<ZValueButton>(ZString::FromInteger(bank), std::move(value)).OnNotify.AddHandler(this, [this](auto&) {
        PostNotify();
      });
    }
  }
}

// The drafts are synchronised before the counts are compared, so an edit that is still waiting in
// a draft is handled before CreateValueButtons can discard it.
void ZBankPanel::UpdateControls() {
  for (size_t entry = 0; entry < rows.size(); entry++)
    if (rows[entry].Sync())
      for (const Column& column : columns) column.values->Children[entry]->Actualise();

  const int targetCount = model.Count(), count = multiParameter.BankCount;
  if (targetCount != std::ssize(rows) || count != shownBankCount) {
    {
      // Holds the layout back while buttons and columns change. The block ends before
      // UpdateLayout, so the panel is laid out once, with everything in place.
      const ZSuspendLayout once(*this);
      if (targetCount != std::ssize(rows)) CreateValueButtons(targetCount);
      shownBankCount = count;
      for (int bank = 0; bank < MaximumBanks; bank++) columns[bank].container->SetVisible(bank < count);
      // The old minimum is cleared before the new one is worked out. Otherwise the width needed
      // for 8 banks could persist after a change to 4.
      scroller->Container.MinSize = {};
      scroller->Container.ApplyDefaultSizes();
      scroller->Container.ComputeMinimalSize();
    }
    UpdateLayout();
  }
  // Runs on every call, as the value can move while the numbers of targets and banks stay the
  // same.
  UpdateBankIndicators();
}

// The two banks around the value share the light.
void ZBankPanel::UpdateBankIndicators() {
  // With 4 banks and a value of 0.5, `place` is 3 * 0.5 = 1.5, so `below` is 1 and `level` is
  // 127.5 rounded up to 128. Bank 1, counted from 0, gets 127, bank 2 gets 128 and the others 0.
  // At a value of 1, `below` is 3 and `level` 0, so the last bank has the full 255 and no bank
  // after it is needed.
  const double place = (shownBankCount - 1) * multiParameter.Value.Get();
  const int below = static_cast<int>(place), level = RoundHalfUp((place - below) * 255);
  for (int bank = 0; bank < shownBankCount; bank++) {
    const auto brightness = static_cast<uint8_t>(bank == below ? 255 - level : bank == below + 1 ? level : 0);
    ZColorBox& indicator = *columns[bank].indicator;
    // Stores the new brightness and compares it with the old one in a single step, so an indicator
    // whose light stays the same is not painted again.
    if (std::exchange(indicator.Opacity, brightness) != brightness) indicator.Invalidate();
  }
}

// The menu is shown without waiting for a choice, so it is kept in a member. Opening another
// replaces it.
void ZBankPanel::ShowBankProcessMenu(int bank) {
  processMenu = std::make_unique<ZMenu>(nullptr, "PresetProcessMenu");
  for (int to = 0; to < shownBankCount; to++) {
    // Captures the bank numbers by value, because the command runs after this method has returned.
    // MoveBank answers the multiparameter's value after the move, which the host must hear of.
    const auto move = [this, bank, to] {
      editor.ReportEdit(multiParameter.Value, multiParameter.MoveBank(bank, to));
      PostNotify();
    };
    const ZString text = Translate("Move to bank ") + ZString::FromInteger(to + 1);
    // The bank's own place is listed but disabled, so that the entries keep the numbering of the
    // columns.
    processMenu->AddCommand(text, std::nullopt, move).Enabled = to != bank;
  }
  processMenu->TopLevel.ShowModeless(this);
}
