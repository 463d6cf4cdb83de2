// Check boxes and radio buttons.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/values/value_storage.h"
#include "gui/base/control_content.h"
#include "gui/base/styled_controls.h"

class ZBitmap;
class ZCheckBox;

/// Makes check boxes radio buttons: changing one member checks it and unchecks the others. The members stay grouped
/// when this object is destroyed first.
class ZCheckBoxGroup {
 public:
  /// A box that is on is switched off when the group has a checked member already.
  void Add(ZCheckBox& box);
  /// The member that is on; null without one.
  ZCheckBox* GetCurrent() const;

 private:
  friend class ZCheckBox;
  using Members = std::vector<ZControlRef<ZCheckBox>>;
  std::shared_ptr<Members> members = std::make_shared<Members>();
};

/// A caption beside a box with two or three states. Toggles on the press and posts `OnNotify`.
///
///     panel.Add<ZCheckBox>("invert", Translate("Invert"), &settings.invert);
class ZCheckBox : public ZControlContent, public ZStyledCheckBox {
 public:
  /// A bool, a ZCheckBoxState or a number, or a pointer to one.
  using State = ZValueStorage<int>;
  /// Drawn instead of the style's image of a state. The image is not owned.
  struct StateImage {
    const ZBitmap* image = nullptr;
    uint8_t alpha = 255;
  };

  ZCheckBox(ZControl* parent, const ZString& name, const ZSharedContent& content = ZString(), const State& state = 0);

  bool ThreeState = false;  // clicks also reach "grayed"

  ZCheckBoxState GetState() const;
  bool IsChecked() const { return GetState() == ZCheckBoxState::On; }
  /// Binds or sets the state (ZValueStorage::Assign). Does not notify. Any change of a radio button checks it.
  void SetState(const State& state);
  /// What a click does.
  void Toggle();
  bool IsRadioButton() const { return group != nullptr; }

  /// Both throw for a number that is no state.
  const StateImage& GetStateImage(ZCheckBoxState state) const;
  void SetStateImage(ZCheckBoxState state, StateImage image);

  Mark GetStyledMark() const override;
  void LoadFromXml(const ZXMLItem& item) override;
  bool SaveState(ZXMLItem& item) override;
  void LoadState(const ZXMLItem& item) override;
  ZPoint GetMinimalContentSize() override;
  void AdjustRects(ZRect& border, ZRect& client) override;
  bool ProcessInput(const ZSystemEvent& event) override;
  ZCursorChoice GetCursor(ZPoint) override { return ZStdCursor::Link; }

 private:
  friend class ZCheckBoxGroup;
  void Store(ZCheckBoxState next);

  State state;
  ZCheckBoxState defaultState;  // for a saved state that does not mention the box
  std::shared_ptr<ZCheckBoxGroup::Members> group;
  std::array<StateImage, 3> stateImages;
};

/// A check box whose caption is a bold title over an explanation. Both are styled text.
class ZCheckBoxWithInfo : public ZCheckBox {
 public:
  ZCheckBoxWithInfo(ZControl* parent, const ZString& name, const ZString& title, const ZString& info,
                    const State& state = 0);
};
