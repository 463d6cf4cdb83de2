#pragma once

#include "gui/styles/base_tables.h"

class ZResourceContainer;

/// A style's resources, configuration and plain tables, and the queries that need nothing else. Subclasses add frames,
/// captions and painting.
class ZBaseStyle : public ZStyle {
 public:
  using ConfigurationOpener = void (*)(ZBaseStyle& style, ZControl& owner, std::function<void(bool changed)> onClosed);
  /// For ShowConfigurationWindow. The window needs presets, which the toolkit does not know, so the editor supplies it.
  static inline ConfigurationOpener ConfigurationWindow = nullptr;

  void LoadResources(ZStream& source) override;
  void SaveResources(ZStream& target) override;
  /// Throws "Style resources have not been loaded.".
  ZResourceContainer& CheckStyleResources() const;
  /// Takes the resource "zstyle" of `module`; failing that the file "zstyle.zrf" in `moduleFolder` or in the current
  /// directory. Throws "No style definition has been found.".
  void OpenStyleResources(const ZResourceContainer& module, const ZString& moduleFolder);
  ZString GetStylesFolder() const override;
  /// Main colours and scale factors.
  void ReadConfiguration(const ZXMLItem& configuration) override;
  void WriteConfiguration(ZXMLItem& configuration) override;
  /// When it throws, the resources of the last successful Load are back in place too.
  void Load(ZWindows* owner) override;
  void ShowConfigurationWindow(ZControl& owner, const std::function<void(bool changed)>& onClosed) override;

  /// As of the last Load.
  const std::array<ZColor, 4>& GetMainColors() const { return tables.MainColors; }
  ZVector2DT<double> GetResize() const { return {tables.ResizeX, tables.ResizeY}; }

  const ZBitmap* GetIcon(ZStdIcon icon) override { return &tables.Icons[icon].Get(); }
  const ZBitmap* GetIconFor(ZStdIcon icon, const ZControl* control, uint8_t state) override;
  const ZBitmap* GetBitmap(ZStdBitmap bitmap) override { return &tables.Bitmaps[bitmap].Get(); }
  using ZStyle::GetFont;
  ZFont* GetFont(int font, const ZControl* control, uint8_t state) override;
  const ZCursor* GetCursor(ZStdCursor cursor) override { return &tables.Cursors[cursor].Get(); }
  ZColor GetColor(ZStdColor color, const ZControl* control, uint8_t state) override;
  using ZStyle::GetMetric;
  unsigned GetMetric(int metric) override;
  uint8_t GetTextShadowAlpha(const ZControl& control) const override;
  int ScaleX(int size) override { return static_cast<int>(size * tables.ResizeX); }
  int ScaleY(int size) override { return static_cast<int>(size * tables.ResizeY); }

  ZRect AdjustRectForCaption(const ZControl& control, ZRect rect) const override;
  int AddBorder(const ZControl& control, bool vertical, int size) const override;
  int SubtractBorder(const ZControl& control, bool vertical, int size) const override;
  ZControlRects UpdateControlRects(const ZControl& control) const override;
  bool HitTest(const ZControl& control, ZPoint point) const override;
  bool IsOnCaption(const ZControl& control, ZPoint point) const override;
  ZPoint GetMinimalControlSize(const ZControl& control) const override;
  ZPoint GetDefaultControlSize(const ZControl& control) const override;
  ZPoint GetCollapsedSize(const ZControl& control) const override;
  ZPoint GetOuterSize(const ZControl& control, ZPoint clientSize, bool inner) const override;

  void PrepareControl(ZControl& control) override;
  void ReleaseControl(ZControl&) override {}
  ZControl* GetCaptionButtonControl(const ZCaptionButton&) const override { return nullptr; }
  bool PreviewInput(ZControl&, const ZSystemEvent&) override { return false; }

  virtual int GetCaptionHeight(ZControlType type, ZCaptionType caption, bool windowFrame) const = 0;
  virtual ZPoint GetFrameSize(ZControlType type, bool inner) const = 0;

 protected:
  /// Reads and keeps the subclass's own tables, all or nothing. It may still change the base tables.
  virtual void LoadTables(const ZStyleDefinition& definition, ZBaseTables& base) = 0;
  /// Whether the control's own type or place decides on inverted colours; nothing when its parent does.
  virtual std::optional<bool> GetInversion(const ZControl& control) const;
  /// Whether content is drawn in the colours for dark grounds just now.
  virtual bool IsInverted(const ZControl& control, uint8_t state) const;

  /// The definition that the library brings along.
  void LoadBuiltInResources();
  /// The colour with its alpha scaled by the factors for a drawing state.
  ZColor WithStateAlpha(ZColor color, uint8_t state) const;
  const ZBaseTables& GetTables() const { return tables; }

 private:
  struct Resources {
    std::shared_ptr<ZResourceContainer> container;
    bool builtIn = false;
  };

  ZPoint GetFrame(const ZControl& control, bool inner) const;

  Resources resources;  // what the next Load reads
  Resources loaded;     // what `tables` were read from
  ZBaseTables tables;
};

/// After a Load: sizes and places everything anew in the windows that use `style`. Null stands for the default style.
void RefreshStyleOnWindows(ZWindows& windows, const ZStyle* style);
