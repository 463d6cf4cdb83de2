/*
 * Adds preset buttons to a control's caption and opens the window in which presets are managed. A
 * click either loads a preset through the manager or reaches ShowPresetWindow, which opens the
 * manager's document, runs an online exchange if one is due and gives the new window to a
 * PresetWindowHolder. The holder is attached to the manager's view, where the next call finds it
 * and replaces its window.
 */
#include "editor/presets/preset_buttons.h"

#include "core/base/exception.h"
#include "editor/presets/exchange_progress.h"
#include "editor/presets/preset_window.h"
#include "gui/base/caption_button.h"
#include "plugin/presets/online_exchange.h"
#include "plugin/presets/preset_manager.h"

namespace {

/// Owns a manager's preset window. It belongs to the window of the buttons, not to their control: loading a preset may
/// rebuild that control.
class PresetWindowHolder final : public ZPresetView {
 public:
  /// Deletes the manager's previous window.
  static void Keep(std::unique_ptr<ZPresetWindow> window, ZPresetManagerBase& manager, ZControl& ownerWindow) {
    // The cast requires that nothing but a PresetWindowHolder is ever attached to this view.
    auto* holder = static_cast<PresetWindowHolder*>(manager.view.Get());
    if (holder && holder->window) holder->window->TopLevel.HideWindow();
    if (holder) holder->DeletePresetWindow();
    // A holder is used again while the buttons are in the same window. From another window a new
    // one is made there, so that the preset window belongs to the window it was opened from; the
    // old holder stays behind empty.
    if (!holder || holder->ownerWindow != &ownerWindow) {
      holder = &ownerWindow.AdoptObject(std::make_unique<PresetWindowHolder>());
      holder->ownerWindow = &ownerWindow;
      holder->link = manager.view.Attach(*holder);
    }
    holder->window = std::move(window);
  }

  void DeletePresetWindow() override { window.reset(); }

 private:
  // Serves for comparison only and is never dereferenced.
  const ZControl* ownerWindow = nullptr;
  std::unique_ptr<ZPresetWindow> window;
  ZViewLink link;
};

/// False when the editor was closed during the exchange.
bool ExchangeIfDue(ZPresetManagerBase& manager, ZPresetDocument& document, ZControl& owner) {
  const ZString page = manager.OnlineExchangeUrl();
  // Without a page, or before the exchange is due, the caller simply goes on.
  if (page.IsEmpty() || !IsOnlineExchangeDue(document.Root(), manager.OnlineExchangeDays)) return true;
  const ZControlRef<> survivor = &owner;
  try {
    if (!RunOnlinePresetExchange(manager, page, owner, manager.OnlineExchangeDays)) return false;
  } catch (const ZException&) {
    // Nobody asked for this exchange, so its failure is not reported.
  }
  // The document was opened before the exchange, which may have changed the file, possibly even
  // when it failed later.
  document.Refresh();
  // Becomes false if the owner was deleted while events were delivered.
  return survivor;
}

ZCaptionButton& AddButton(ZControl& control, const char* name, const ZSharedContent& content, const char* help,
                          std::function<void(uint8_t keys)> action) {
  ZCaptionButton& button = control.AddCaptionButton(name, content);
  button.Help = Translate(help);
  button.OnClick.AddHandler(&button, [action = std::move(action)](auto& click) { action(click.item->ClickKeys); });
  return button;
}

}  // namespace

void ShowPresetWindow(const ZPresetType& type, ZControl& owner) {
  ZPresetManagerBase& manager = type.manager;
  auto document = std::make_unique<ZPresetDocument>(manager.OpenDocument());
  try {
    document->CompressFile();
  } catch (const ZException&) {
    // Plain presets work just as well.
  }
  // After false the owner may be gone, so nothing below may run.
  if (!ExchangeIfDue(manager, *document, owner)) return;

  auto window = std::make_unique<ZPresetWindow>(type, std::move(document), owner);
  ZPresetWindow& shown = *window;
  // The previous window is deleted here, before the new one is shown. `shown` stays valid because
  // only the pointer moves.
  PresetWindowHolder::Keep(std::move(window), manager, *owner.Window);
  shown.TopLevel.ShowModeless(&owner);
}

ZCaptionButton& CreatePresetsButton(const ZPresetType& type, ZControl& control, ZPresetsButtonOptions options) {
  // `type` is copied here and into the click handlers because it may be a temporary: callers can
  // pass a plain manager, which is converted for the call.
  const auto fits = [type](const ZXMLItem& preset) { return type.Fits(preset); };
  ZContentData content{.image = ZStdIcon::Directory};
  if (options.full) content.text = Translate("Presets");
  const char* const help =
      options.menu ? "<name>Presets button</name> displays a menu, where you can load and add presets. "
                     "<control>Edit</control> opens a window where you can manage them."
                   : "<name>Presets button</name> displays a window where you can load and manage available presets. "
                     "Hold <control>Ctrl</control> to load a random preset instead.";
  ZCaptionButton& presets =
      AddButton(control, "presetbutton", content, help, [type, &control, fits, menu = options.menu](uint8_t keys) {
        // Without a menu, Ctrl loads a random preset and a plain click opens the window. With a
        // menu, Ctrl has no effect here, and the window opens only if ShowPresetMenu returns true.
        if (!menu && (keys & ZKeys::Ctrl))
          type.manager.LoadRandomPreset(fits);
        else if (!menu || ShowPresetMenu(type, control))
          ShowPresetWindow(type, control);
      });
  if (options.full) {
    AddButton(control, "presetprevious", ZStdIcon::Left, "<name><img icon=left> button</name> loads previous preset.",
              [type, fits](uint8_t) { type.manager.LoadNextPreset(-1, fits); });
    AddButton(control, "presetnext", ZStdIcon::Right, "<name><img icon=right> button</name> loads next preset.",
              [type, fits](uint8_t) { type.manager.LoadNextPreset(1, fits); });
  }
  // The button added last: "presetnext" with the full set, otherwise the presets button itself.
  control.CaptionButtons.back()->GapBefore = true;
  return presets;
}

ZCaptionButton& CreateRandomButton(ZPresetManagerBase& manager, ZControl& control) {
  ZCaptionButton& button = AddButton(control, "Random", Translate("Random"),
                                     "<name>Random button</name> mixes your presets, of which it needs at least two. "
                                     "It can't be undone, except by \"Cancel\" where a window has it.",
                                     [&manager](uint8_t) { manager.ApplyRandomPresetMix(); });
  button.GapBefore = true;
  return button;
}
