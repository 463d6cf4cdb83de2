/*
 * Turns a resource container into tables of colours, fonts, metrics and sizes, and answers a
 * style's queries from them. Loading resources or reading a configuration changes just the
 * container; the tables follow with the next Load, which swaps them in as a whole. Geometry
 * queries combine the tables with the frame and caption sizes that the subclass supplies.
 * PrepareControl stores on each control whether its content is inverted, and the colour and icon
 * queries later read that through IsInverted.
 */
#include "gui/styles/base_style.h"

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "gui/base/control.h"
#include "gui/base/windows.h"
#include "gui/styles/built_in_resources.h"
#include "gui/styles/definition.h"
#include "platform/library.h"

namespace {

bool HasCaption(const ZControl& control) {
  return control.GetCaptionType() != ZCaptionType::None;
}

// Guards the size tables against control types beyond their range, for which the size queries
// return a default point.
bool IsKnown(ZControlType type) {
  const int number = static_cast<int>(type);
  return number >= 0 && number < ZControlTypeTable<ZPoint>::Count;
}

}  // namespace

void ZBaseStyle::LoadResources(ZStream& source) {
  auto container = std::make_shared<ZResourceContainer>();
  container->Load(source);
  // Reached once the container has loaded, so a failure leaves the former resources in place.
  // Assigning the whole struct also resets `builtIn` to false.
  resources = {std::move(container)};
}

void ZBaseStyle::LoadBuiltInResources() {
  OpenStyleResources(GetBuiltInResources(), GetPathDirectory(PathFromSystem(GetModulePath())));
}

void ZBaseStyle::OpenStyleResources(const ZResourceContainer& module, const ZString& moduleFolder) {
  try {
    // The loading is inside the try block too, so a resource that exists but cannot be read also
    // leads on to the file.
    ZMemoryStream stream = module.OpenResource("zstyle");
    LoadResources(stream);
    // Must follow LoadResources, which clears the flag.
    resources.builtIn = &module == &GetBuiltInResources();
    return;
  } catch (const ZException&) {
    // A file may stand in.
  }
  for (const ZString& folder : {moduleFolder, GetCurrentDirectoryPath()}) {
    const ZString path = CombinePaths(folder, "zstyle.zrf");
    if (!ZFile::PathExists(path)) continue;
    ZStdFileStream file(path, ZStdFileStream::Mode::Read);
    // The first file found decides: if it fails to load, the exception leaves this method and the
    // second folder is not tried.
    return LoadResources(file);
  }
  throw ZException("No style definition has been found.");
}

ZResourceContainer& ZBaseStyle::CheckStyleResources() const {
  if (!resources.container) throw ZException("Style resources have not been loaded.");
  return *resources.container;
}

void ZBaseStyle::SaveResources(ZStream& target) {
  CheckStyleResources().Save(target);
}

ZString ZBaseStyle::GetStylesFolder() const {
  if (!StylesFolder.IsEmpty()) return StylesFolder;
  return CombinePaths(ZFile::GetSpecialPath(ZFile::SpecialPath::CommonData), "ZStyles");
}

// Writes into the index of the container, from which the next Load builds its definition. A colour
// that the configuration lacks keeps its present entry, while the scale factors are written in
// either case.
void ZBaseStyle::ReadConfiguration(const ZXMLItem& configuration) {
  ZXMLItem& root = CheckStyleResources().GetIndex();
  for (int i = 0; i < 4; ++i)
    if (const ZString* color = configuration.FindAttribute(GetMainColorKey(i)))
      root.SetAttribute(GetMainColorKey(i), *color);
  for (const char* key : {"ResizeX", "ResizeY"}) root.SetAttribute(key, ReadScaleFactor(configuration, key));
}

// Colours come from the index, so they include changes that no Load has taken up yet; a colour
// missing there is taken from the tables. The scale factors are those of the last Load.
void ZBaseStyle::WriteConfiguration(ZXMLItem& configuration) {
  const ZXMLItem& root = CheckStyleResources().GetIndex();
  for (int i = 0; i < 4; ++i)
    configuration.SetAttribute(GetMainColorKey(i),
                               root.GetAttribute(GetMainColorKey(i), ToHexadecimal(tables.MainColors[i])));
  configuration.SetAttribute("ResizeX", tables.ResizeX);
  configuration.SetAttribute("ResizeY", tables.ResizeY);
}

void ZBaseStyle::Load(ZWindows* owner) {
  ZStyle::Load(owner);
  if (!resources.container) LoadBuiltInResources();
  try {
    const ZStyleDefinition definition(resources.container);
    // Everything that can fail works on `next`, so that an exception leaves the current tables as
    // they were. The subclass may still alter `next` before it is moved into place.
    ZBaseTables next(definition, resources.builtIn);
    LoadTables(definition, next);
    tables = std::move(next);
    // The copy shares the container, so later changes to its index show through both.
    loaded = resources;
  } catch (const ZException&) {
    // If no Load has succeeded yet, this leaves no container, and the next Load tries the built-in
    // resources again.
    resources = loaded;
    throw;
  }
}

void ZBaseStyle::ShowConfigurationWindow(ZControl& owner, const std::function<void(bool)>& onClosed) {
  if (ConfigurationWindow) ConfigurationWindow(*this, owner, onClosed);
}

const ZBitmap* ZBaseStyle::GetIconFor(ZStdIcon icon, const ZControl* control, uint8_t state) {
  // Without an inverted icon colour in the definition, or without a control, the plain icon is
  // used.
  const bool inverted = tables.InvertedIconColor && control && IsInverted(*control, state);
  return inverted ? &tables.InvertedIcons[icon].Get() : GetIcon(icon);
}

ZFont* ZBaseStyle::GetFont(int font, const ZControl*, uint8_t) {
  // Numbers outside the table, such as -1, select the normal font.
  const bool known = font >= 0 && font < tables.Fonts.Count;
  return &tables.Fonts[known ? static_cast<ZStdFont>(font) : ZStdFont::Normal].Get();
}

unsigned ZBaseStyle::GetMetric(int metric) {
  const bool known = metric >= 0 && metric < tables.Metrics.Count;
  return known ? tables.Metrics[static_cast<ZStyleMetric>(metric)] : 0;
}

// The factors of all states that apply are multiplied. With 0.5 for disabled and 1.5 for
// highlighted, an alpha of 200 becomes 150. A factor above 1 can exceed the range, hence the clamp
// before the cast.
ZColor ZBaseStyle::WithStateAlpha(ZColor color, uint8_t state) const {
  float factor = state & ZDrawState::Enabled ? 1 : tables.StateAlphas[0];
  if (state & ZDrawState::Focused) factor *= tables.StateAlphas[1];
  if (state & ZDrawState::Highlighted) factor *= tables.StateAlphas[2];
  if (state & ZDrawState::Clicked) factor *= tables.StateAlphas[3];
  color.alpha = static_cast<uint8_t>(std::clamp(color.alpha * factor, 0.0f, 255.0f));
  return color;
}

bool ZBaseStyle::IsInverted(const ZControl& control, uint8_t) const {
  // The two flags cancel each other: inverted content on an inverted background uses the normal
  // colours.
  return control.InvertedContent != control.InvertedBackground;
}

ZColor ZBaseStyle::GetColor(ZStdColor which, const ZControl* control, uint8_t state) {
  // Without a control the state is ignored as well, so the alpha stays unscaled.
  if (!control) return tables.Colors[which];
  const bool inverted = IsInverted(*control, state);
  // An inverted colour given by the definition takes precedence over the computed one below.
  if (inverted && tables.InvertedColors[which]) return WithStateAlpha(*tables.InvertedColors[which], state);

  const ZColor color = WithStateAlpha(tables.Colors[which], state);
  const int value = ToHSV(color).value;
  // Depends on the order of the enumeration: colours before Red have their brightness mirrored,
  // for example 40 to 215, and those from Red on take the mixture below.
  if (which < ZStdColor::Red) return inverted ? WithValue(color, static_cast<uint8_t>(255 - value)) : color;
  // Red, green and blue move a third of the way towards the brightness of the text.
  const int text = ToHSV(tables.Colors[ZStdColor::Text]).value;
  // With a brightness of 240 and text at 30, this gives 160 + 10 = 170, or 160 + 75 = 235 when
  // inverted. The shares add up to at most 255, so the cast loses nothing.
  return WithValue(color, static_cast<uint8_t>(2 * value / 3 + (inverted ? 255 - text : text) / 3));
}

uint8_t ZBaseStyle::GetTextShadowAlpha(const ZControl& control) const {
  return tables.ContentRendering[control.GetControlType()].TextShadowAlpha;
}

ZPoint ZBaseStyle::GetFrame(const ZControl& control, bool inner) const {
  // With a window border, the metrics replace the frame of the control type, and `inner` makes no
  // difference.
  if (!control.FrameBorder) return GetFrameSize(control.GetControlType(), inner);
  return {tables.Metrics[ZStyleMetric::WindowBorderSizeX], tables.Metrics[ZStyleMetric::WindowBorderSizeY]};
}

ZRect ZBaseStyle::AdjustRectForCaption(const ZControl& control, ZRect rect) const {
  // The caption height replaces the top edge instead of being added to it, so it has to cover the
  // frame above the caption.
  if (HasCaption(control))
    rect.top = GetCaptionHeight(control.GetControlType(), control.GetCaptionType(), control.FrameBorder);
  return rect;
}

int ZBaseStyle::AddBorder(const ZControl& control, bool vertical, int size) const {
  const ZPoint frame = GetFrame(control, false);
  return size + 2 * (vertical ? frame.y : frame.x);
}

int ZBaseStyle::SubtractBorder(const ZControl& control, bool vertical, int size) const {
  // Adding the border to 0 gives the border alone: with a frame of 4, a size of 100 becomes 92.
  return size - AddBorder(control, vertical, 0);
}

ZControlRects ZBaseStyle::UpdateControlRects(const ZControl& control) const {
  const ZPoint size = control.GetSize();
  const auto inside = [&](ZPoint frame) {
    // Edges are inclusive: a width of 100 with a frame of 4 gives columns 4 to 95.
    return AdjustRectForCaption(control, {frame.x, frame.y, size.x - 1 - frame.x, size.y - 1 - frame.y});
  };
  return {inside(GetFrame(control, false)), inside(GetFrame(control, true))};
}

bool ZBaseStyle::HitTest(const ZControl& control, ZPoint point) const {
  return control.VisibleRect.Contains(point.x, point.y);
}

bool ZBaseStyle::IsOnCaption(const ZControl& control, ZPoint point) const {
  // Without a caption, the top strip as high as the inner frame counts as one.
  return point.y < (HasCaption(control) ? GetCaptionHeight(control.GetControlType(), control.GetCaptionType(), false)
                                        : GetFrameSize(control.GetControlType(), true).y);
}

ZPoint ZBaseStyle::GetMinimalControlSize(const ZControl& control) const {
  if (!IsKnown(control.GetControlType())) return {};
  const ZPoint frame = GetFrame(control, false);
  // The table holds outer sizes, so the frame is taken off on both sides: 50 with a frame of 4
  // leaves 42.
  return tables.MinimalControlSizes[control.GetControlType()] - frame - frame;
}

ZPoint ZBaseStyle::GetDefaultControlSize(const ZControl& control) const {
  if (!IsKnown(control.GetControlType())) return {};
  const ZPoint size = tables.DefaultControlSizes[control.GetControlType()];
  const ZPoint minimum = tables.MinimalControlSizes[control.GetControlType()];
  return {std::max(size.x, minimum.x), std::max(size.y, minimum.y)};
}

ZPoint ZBaseStyle::GetCollapsedSize(const ZControl& control) const {
  return {0, HasCaption(control)
                 ? GetCaptionHeight(control.GetControlType(), control.GetCaptionType(), control.FrameBorder)
                 : 2 * GetFrameSize(control.GetControlType(), true).y};
}

ZPoint ZBaseStyle::GetOuterSize(const ZControl& control, ZPoint clientSize, bool inner) const {
  const ZPoint frame = GetFrame(control, inner);
  // The counterpart of UpdateControlRects. A client area of 100 by 50 with a frame of 4 and a
  // caption of 24 needs 108 by 78. Without a caption the top stays at the frame's height.
  const int top = AdjustRectForCaption(control, {.top = frame.y}).top;
  return {clientSize.x + 2 * frame.x, top + clientSize.y + frame.y};
}

std::optional<bool> ZBaseStyle::GetInversion(const ZControl& control) const {
  const int8_t invert = tables.ContentRendering[control.GetControlType()].Invert;
  // Values other than 0 and 1 leave the decision to the parent.
  return invert == 0 || invert == 1 ? std::optional(invert == 1) : std::nullopt;
}

void ZBaseStyle::PrepareControl(ZControl& control) {
  std::optional<bool> inverted;
  // The nearest control with a decision wins, starting with the control itself; if none has one,
  // the content is not inverted. The result is stored, so it has to be computed again when a
  // parent's decision changes.
  for (const ZControl* deciding = &control; deciding && !inverted; deciding = deciding->Parent)
    inverted = GetInversion(*deciding);
  control.InvertedContent = inverted.value_or(false);
}

void RefreshStyleOnWindows(ZWindows& windows, const ZStyle* style) {
  if (!style) style = windows.DefaultStyle.get();
  // Goes through a copy of the list, so that the loop stays valid if reapplying a style adds or
  // removes windows. Empty references are skipped.
  for (const ZControlRef<>& window : std::vector<ZControlRef<>>(windows.Windows.begin(), windows.Windows.end()))
    if (window && &window->GetStyle() == style) window->ReapplyStyle();
}
