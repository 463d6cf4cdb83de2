/*
 * Loads a textured style from a file of the styles folder or from the built-in resources, and
 * answers questions about the layout and colours of controls. ReadConfiguration chooses the source
 * and reads its resources, and Load must follow it. LoadTables fills the elements, from which the
 * queries further down take their answers. Two names are kept: styleName is the chosen style and
 * loadedStyleName the last one that was loaded with success, to which a failed Load returns.
 */
#include "gui/styles/textured_style.h"

#include "core/base/exception.h"
#include "core/base/string_compare.h"
#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/module/module.h"
#include "core/xml/xml_item.h"
#include "gui/base/control.h"
#include "gui/base/styled_controls.h"

std::unique_ptr<ZStyle> CreateDefaultStyle() {
  return std::make_unique<ZTexturedStyle>();
}

ZStyleInfo ZTexturedStyle::GetInfo() const {
  return {0, 1, "ZTexturedStyle", "Universal textured style using XML definition", "Tarnwell"};
}

// A folder that was set explicitly wins, then the maker's data folder if it holds one. The common
// folder is returned without a check, so callers must expect that it doesn't exist.
ZString ZTexturedStyle::GetStylesFolder() const {
  if (!StylesFolder.IsEmpty()) return StylesFolder;
  const ZString own = GetPathIn(ZModuleUser()->GetMakerDataPath(), "ZTexturedStyles");
  if (!own.IsEmpty() && ZFile::PathExists(own)) return own;
  return CombinePaths(ZFile::GetSpecialPath(ZFile::SpecialPath::CommonData), "ZTexturedStyles");
}

ZStringList ZTexturedStyle::FindStyleFiles() const {
  ZStringList names;
  const ZString folder = GetStylesFolder();
  // An inaccessible folder counts as one without styles, not as an error.
  if (!ZFile::IsAccessibleDirectory(folder)) return names;
  for (const ZFile::FileEntry& file : ZFile::GetFileList(folder, false, true))
    if (EqualNoCase(GetFileExtension(file.name), "zrf")) names.Add(file.name);
  return names;
}

ZStringList ZTexturedStyle::GetAvailableStyles() const {
  ZStringList names;
  names.Add(BuiltInStyleName);
  // A file with the built-in style's name is left out, because ReadConfiguration takes that name
  // for the built-in style and doesn't look at files.
  for (const ZString& file : FindStyleFiles())
    if (!EqualNoCase(RemoveExtension(file), BuiltInStyleName)) names.Add(RemoveExtension(file));
  const auto isInUse = [&](const ZString& name) { return EqualNoCase(name, styleName); };
  // The style in use stays in the list even when its file has gone.
  if (!styleName.IsEmpty() && std::none_of(names.begin(), names.end(), isInUse)) names.Add(styleName);
  return names;
}

// Tries the wanted file, then "Default", then the first file found, and the built-in resources
// when there are no files. If the wanted style is already loaded but its file is missing, its
// resources are kept instead.
void ZTexturedStyle::ReadConfiguration(const ZXMLItem& configuration) {
  const ZString wanted = configuration.GetAttribute("Style");
  // The name is only compared with the folder's entries, so it cannot lead to a file outside the folder.
  const ZStringList files = EqualNoCase(wanted, BuiltInStyleName) ? ZStringList() : FindStyleFiles();
  const auto find = [&](const ZString& name) {
    return std::find_if(files.begin(), files.end(),
                        [&](const ZString& file) { return EqualNoCase(RemoveExtension(file), name); });
  };
  auto file = find(wanted);
  const bool isInUse = !wanted.IsEmpty() && EqualNoCase(wanted, loadedStyleName);
  if (file == files.end() && isInUse && !EqualNoCase(wanted, BuiltInStyleName))
    return ZBaseStyle::ReadConfiguration(configuration);  // its file is gone
  if (file == files.end()) file = find("Default");
  if (file == files.end()) file = files.begin();

  // Also true when the built-in style is wanted. `file` is then the end of the list and must not
  // be dereferenced.
  if (files.IsEmpty()) {
    LoadBuiltInResources();
    styleName = BuiltInStyleName;
  } else {
    ZStdFileStream stream(CombinePaths(GetStylesFolder(), *file), ZStdFileStream::Mode::Read);
    LoadResources(stream);
    // Set after the resources were read, so that a file that can't be read leaves the former name.
    styleName = RemoveExtension(*file);
  }
  ZBaseStyle::ReadConfiguration(configuration);
}

void ZTexturedStyle::WriteConfiguration(ZXMLItem& configuration) {
  ZBaseStyle::WriteConfiguration(configuration);
  configuration.SetAttribute("Style", styleName);
}

void ZTexturedStyle::Load(ZWindows* owner) {
  try {
    ZBaseStyle::Load(owner);
  } catch (const ZException&) {
    // Otherwise WriteConfiguration would save the name of a style that failed to load.
    styleName = loadedStyleName;
    throw;
  }
  // No name was chosen if Load runs without ReadConfiguration before it.
  if (styleName.IsEmpty()) styleName = BuiltInStyleName;
  loadedStyleName = styleName;
}

// Returns an empty text on success, else the message of the first failure, after the built-in
// style was loaded in its place. The other settings are kept. A failure of the built-in style
// itself goes to the caller.
ZString ZTexturedStyle::LoadOrFallBack(const ZXMLItem& configuration, ZWindows* owner) {
  try {
    ReadConfiguration(configuration);
    Load(owner);
    return {};
  } catch (const ZException& failure) {
    ZXMLItem builtIn = configuration;
    builtIn.SetAttribute("Style", BuiltInStyleName);
    ReadConfiguration(builtIn);
    Load(owner);
    return failure.message;
  }
}

void ZTexturedStyle::LoadTables(const ZStyleDefinition& definition, ZBaseTables& base) {
  // The new elements are complete before they are assigned; if the definition is faulty and this
  // throws, the old ones stay. The sizes are raised afterwards, since they come from the new
  // elements.
  elements = ZElements(definition);
  elements.GrowControlSizes(base);
}

const ZElementCaption* ZTexturedStyle::FindCaptionElement(ZControlType type, ZCaptionType caption) const {
  const ZElementFramed* framed = elements.FindFramed(type);
  return framed ? framed->FindCaption(caption) : nullptr;
}

const ZElementButton* ZTexturedStyle::FindButtonElement(ZControlType type) const {
  if (type == ZControlType::Button) return &elements.Button;
  return type == ZControlType::CaptionButton ? &elements.CaptionButton : nullptr;
}

std::optional<bool> ZTexturedStyle::GetInversion(const ZControl& control) const {
  // An element in a caption lies on its parent's bar, so the parent's types decide.
  if (control.CaptionElement && control.Parent) {
    const ZElementCaption* bar = FindCaptionElement(control.Parent->GetControlType(), control.Parent->GetCaptionType());
    if (bar && bar->Invert) return true;
  }
  return ZBaseStyle::GetInversion(control);
}

bool ZTexturedStyle::IsInverted(const ZControl& control, uint8_t state) const {
  // A known fill under the content decides before anything else.
  if (state & (OnDarkFill | OnLightFill)) return state & OnDarkFill;
  const ZElementButton* button = FindButtonElement(control.GetControlType());
  constexpr uint8_t Pressed = ZDrawState::Enabled | ZDrawState::Clicked;
  // A pressed button with an inverted image is judged by its own fill alone, not by the inversion
  // of its surroundings. Both bits are needed: a disabled button doesn't count as pressed.
  const bool hasOwnGround = button && button->InvertedImage && (state & Pressed) == Pressed;
  if (!hasOwnGround && ZBaseStyle::IsInverted(control, state)) return true;
  // The user may choose a dark main colour.
  return button && IsDark(button->GetImage(control.InvertedContent, control.GetSize().y), control, state);
}

// Finds the colour behind a control's content. A translucent fill is mixed with the ground of the
// parent, and so on upwards until a fill is opaque or no parent is left, where white is assumed.
ZColor ZTexturedStyle::GetGround(const ZControl* control) const {
  if (!control) return {255, 255, 255};
  const ZElementStates* const frame = elements.FindFrame(control->GetControlType());
  const ZColor fill = frame ? frame->Normal.Paint.FillColor : ZColor();
  return fill.alpha == 255 ? fill : Mix(GetGround(control->Parent), fill, fill.alpha);
}

bool ZTexturedStyle::IsDark(const ZElementStates& element, const ZControl& control, uint8_t state) const {
  const std::optional<ZColor> fill = element.GetFill(state);
  // Without a fill there is nothing to judge, and the element doesn't count as dark.
  if (!fill) return false;
  return !IsLight(fill->alpha == 255 ? *fill : Mix(GetGround(control.Parent), *fill, fill->alpha));
}

// With a CaptionHeight of 20 and a TopBorder of 3, this gives 20 in a window's frame and 23
// elsewhere. Switchers have no caption height.
int ZTexturedStyle::GetCaptionHeight(ZControlType type, ZCaptionType caption, bool windowFrame) const {
  const ZElementCaption* element = type == ZControlType::Switcher ? nullptr : FindCaptionElement(type, caption);
  return element ? element->CaptionHeight + (windowFrame ? 0 : element->TopBorder) : 0;
}

ZPoint ZTexturedStyle::GetFrameSize(ZControlType type, bool) const {
  const ZElementStates* frame = elements.FindFrame(type);
  return frame ? frame->Border : ZPoint();
}

ZControlRects ZTexturedStyle::UpdateControlRects(const ZControl& control) const {
  ZRect own;  // empty: the type has no rule of its own
  if (control.GetControlType() == ZControlType::Tracker) own = GetTrackerValueButtonRect(control);
  if (control.GetControlType() == ZControlType::Rotator) own = ZRect::FromSize({}, control.GetSize());
  // An empty rectangle leaves the work to the base class; that includes a tracker that shows no
  // value box.
  const ZControlRects rects = own.IsEmpty() ? ZBaseStyle::UpdateControlRects(control) : ZControlRects{own, own};
  const ZElementStates* frame = elements.FindFrame(control.GetControlType());
  const ZPoint offset = frame ? frame->ContentOffset : ZPoint();
  return {rects.border.Moved(offset.x, offset.y), rects.client.Moved(offset.x, offset.y)};
}

ZPoint ZTexturedStyle::GetCollapsedSize(const ZControl& control) const {
  const int frame = GetFrameSize(control.GetControlType(), true).y;
  const ZElementCaption* caption = FindCaptionElement(control.GetControlType(), control.GetCaptionType());
  // With a caption of 20 and a frame of 4 the height is 24; without a caption, the two frame edges
  // remain, 8.
  return {0, (caption ? caption->CaptionHeight : frame) + frame};
}

ZRect ZTexturedStyle::OffsetContentRect(ZControl& control, ZRect rect) const {
  const ZElementButton* button = FindButtonElement(control.GetControlType());
  if (!button || !(control.GetDrawState() & ZDrawState::Clicked)) return rect;
  return rect.Moved(button->ContentMove.x, button->ContentMove.y);
}

// Gives no width when the box is disabled, unwanted or too wide for the control. An interval needs
// room for two values. For a width of 50 the control must have at least 65 pixels, so that some of
// the track is left.
std::optional<int> ZTexturedStyle::GetValueButtonWidth(const ZElementSlider& element, const ZControl& control) {
  const auto* value = dynamic_cast<const ZStyledValue*>(&control);
  if (!element.EnableValueButton || !value || !value->ShowsValueButton()) return std::nullopt;
  const int width =
      std::max(element.ValueButton.GetNaturalSize().x, value->GetValueTextWidth()) * (value->ShowsInterval() ? 2 : 1);
  return control.GetSize().x >= 1.3 * width ? std::optional(width) : std::nullopt;
}

// Returns the place of x as a share of the track. It isn't clamped: x before the track gives a
// negative share, x behind it more than 1. For a width of 200, borders of 2 and a box of 45, the
// length is 200 - 4 - 46 = 150, and x = 77 gives 0.5.
double ZTexturedStyle::GetTrackerValueAt(const ZControl& tracker, int x) const {
  int length = tracker.GetSize().x - 2 * elements.Tracker.BorderSize;
  const auto box = GetValueButtonWidth(elements.Tracker, tracker);
  // A track as high as the control ends one pixel before the box; a line below the number keeps
  // the full length.
  if (box && elements.Tracker.TrackHeight == 0) length -= *box + 1;
  return length > 0 ? static_cast<double>(x - elements.Tracker.BorderSize) / length : 0;
}

ZRect ZTexturedStyle::GetTrackerValueButtonRect(const ZControl& tracker) const {
  const auto box = GetValueButtonWidth(elements.Tracker, tracker);
  const ZPoint size = tracker.GetSize();
  // The box lies at the right end, for 45 of 200 pixels from 155 to 199. UpdateControlRects takes
  // the empty rectangle as a sign that there is no box.
  return box ? ZRect{std::max(size.x - *box, 0), 0, size.x - 1, size.y - 1} : ZRect();
}
