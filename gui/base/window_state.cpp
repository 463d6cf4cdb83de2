// How the user left a window: one small file for each, named after the window, with an element for each named control.

#include "core/base/exception.h"
#include "core/io/file_stream.h"
#include "core/io/file_system.h"
#include "core/io/path_text.h"
#include "core/module/module.h"
#include "core/xml/xml_item.h"
#include "core/xml/xml_syntax.h"
#include "gui/base/caption_button.h"
#include "gui/base/control.h"
#include "gui/base/style.h"
#include "gui/base/window_system.h"
#include "platform/directory.h"

namespace {

constexpr int FarthestPixel = 1 << 24;
constexpr int ScaleUnit = 1000;  // a stored scale of 1000 is 100 %

/// A control's name as the XML writer stores it.
ZString ElementName(ZString name) {
  // Characters from 128 up stay as they are. Names that differ only in replaced characters end as
  // the same element name, which SaveState allows for.
  for (int i = 0; i < name.Length(); i++)
    if (name[i] < 128 && ClassOf(static_cast<char>(name[i])) != ZMarkupClass::Word) name.SetAt(i, u'_');
  if (name.IsEmpty() || name[0] == u'?') return "_" + name.Mid(1);
  return name;
}

// Positions pass a negative `least`, as a window may stand left of or above the origin. Sizes and
// scales pass 1, so that no scale of 0 gets into the division in LoadWindowSize.
int ReadLength(const ZXMLItem& item, const char* key, int missing, int least) {
  return static_cast<int>(item.GetInteger(key, missing, least, FarthestPixel));
}

}  // namespace

// Returns whether the item holds something worth keeping. The parent's call goes by that when it
// keeps or deletes the element it made for this control.
bool ZControl::SaveState(ZXMLItem& item) {
  bool worthKeeping = Collapsable;
  if (Collapsable) item.SetAttribute("collapsed", collapsed);
  for (const auto& button : CaptionButtons)
    if (button->Switch) item.SetAttribute(ElementName(button->Name), button->SwitchState.Get());
  if (IsWindow()) worthKeeping |= TopLevel.SaveWindowRect(item);
  if (!SaveSubControlState) return worthKeeping;
  for (ZControl* child : Children) {
    if (!child->EnableSaveState || !child->HasOwnName()) continue;
    const ZString name = ElementName(child->Name);
    // Looked up before GetOrAddSubItem makes the element. If an earlier sibling has already filled
    // one of the same name, a child with nothing to keep must not delete it.
    const bool shared = item.FindSubItem(name);
    ZXMLItem& childItem = item.GetOrAddSubItem(name);
    if (child->SaveState(childItem))
      worthKeeping = true;
    else if (!shared)
      childItem.Delete();
  }
  return worthKeeping;
}

void ZControl::LoadState(const ZXMLItem& item) {
  // Comes before LoadWindowRect, since LoadWindowSize looks at `collapsed` to bring the collapsed
  // size up to date.
  if (Collapsable) SetCollapsed(item.GetBool("collapsed", false));
  if (SaveSubControlState)
    for (const auto& button : CaptionButtons)
      if (button->Switch) button->SwitchState.Set(item.GetBool(ElementName(button->Name), button->SwitchState.Get()));
  if (IsWindow()) TopLevel.LoadWindowRect(item);
  if (!SaveSubControlState) return;
  // Counts by index and reads the size anew in each round, so that a LoadState that adds children
  // doesn't leave the loop with a stale iterator.
  for (size_t i = 0; i < Children.size(); i++) {
    ZControl& child = *Children[i];
    if (!child.EnableSaveState || !child.HasOwnName()) continue;
    if (const ZXMLItem* childItem = item.FindSubItem(ElementName(child.Name))) child.LoadState(*childItem);
  }
}

bool ZTopLevel::SaveWindowRect(ZXMLItem& item) const {
  if (SaveWindowPos && chosenPos) {
    item.SetAttribute("windowposx", chosenPos->x);
    item.SetAttribute("windowposy", chosenPos->y);
  }
  // root.Size is now that of the maximized window, so it isn't written, and a size already in the
  // item stays.
  if (SaveWindowSize && IsWindowMaximized()) {
    item.SetAttribute("maximized", true);
  } else if (SaveWindowSize) {
    item.RemoveAttribute("maximized");
    item.SetAttribute("windowsizex", root.Size.x);
    item.SetAttribute("windowsizey", root.Size.y);
    item.SetAttribute("windowscalex", root.ScaleX(ScaleUnit));
    item.SetAttribute("windowscaley", root.ScaleY(ScaleUnit));
  }
  return SaveWindowPos;
}

void ZTopLevel::LoadWindowRect(const ZXMLItem& item) {
  // A size that is refused takes the position and the maximized state with it.
  if (SaveWindowSize && !LoadWindowSize(item)) return;
  if (SaveWindowPos && item.HasAttribute("windowposx"))
    chosenPos = {ReadLength(item, "windowposx", root.Pos.x, -FarthestPixel),
                 ReadLength(item, "windowposy", root.Pos.y, -FarthestPixel)};
  if (!SaveWindowSize || !item.GetBool("maximized", false)) return;
  PlaceOnScreen();  // which is where it goes back to
  Maximize();
}

bool ZTopLevel::LoadWindowSize(const ZXMLItem& item) {
  // The window may have been left when the style had another scale.
  const auto read = [&](const char* sizeKey, int missing, const char* scaleKey, int scale) {
    // A width of 800 stored at scale 1000 becomes 800 * 1500 / 1000 = 1200 when the scale is now
    // 1500. The product is taken as a double because 16777216 * 1000 doesn't fit an int.
    const double size = static_cast<double>(ReadLength(item, sizeKey, missing, 1)) * scale;
    return static_cast<int>(std::clamp(size / ReadLength(item, scaleKey, scale, 1), 1.0, 0.0 + FarthestPixel));
  };
  const ZPoint size{read("windowsizex", root.Size.x, "windowscalex", root.ScaleX(ScaleUnit)),
                    read("windowsizey", root.Size.y, "windowscaley", root.ScaleY(ScaleUnit))};
  if (!MinimalSizeComputed) root.ComputeMinimalSize();
  const ZRect area = GetHomeArea();
  if (size.x > 2 * area.Width() || size.y > 2 * area.Height()) return false;  // no user has left it so
  // With a work area 1920 wide, a stored 3000 is cut to 1920, while 3841 was refused above. The
  // minimum is applied last, so it wins where the work area is smaller.
  root.Size = {std::max(std::min(size.x, area.Width()), root.MinSize.x),
               std::max(std::min(size.y, area.Height()), root.MinSize.y)};
  if (root.collapsed) root.CollapsedSize = root.GetStyle().GetCollapsedSize(root);
  return true;
}

ZString ZTopLevel::GetStateFilePath() const {
  const ZString folder = ZModuleUser()->GetModuleDataPath();
  // An empty path means that nothing is stored: WriteStateFile and ReadStateFile both return on
  // it.
  if (folder.IsEmpty() || !root.HasOwnName()) return {};
  ZString name = root.Name;
  name.ReplaceChar(u'/', "_");
  name.ReplaceChar(u'\\', "_");
  return CombinePaths(folder, name + ".winstate");
}

// A window works without its saved state, so failures are not worth a message.

void ZTopLevel::WriteStateFile() {
  try {
    const ZString path = GetStateFilePath();
    if (path.IsEmpty()) return;
    ZXMLItem item("ControlState");
    root.SaveState(item);
    ZFileReplacement file(path);
    item.Save(file.Stream(), ZXMLItem::Form::Compact);
    file.CommitWithoutSync();
  } catch (const ZException&) {
  }
}

void ZTopLevel::ReadStateFile() {
  try {
    const ZString path = GetStateFilePath();
    if (path.IsEmpty() || !ZFile::PathExists(path)) return;
    ZXMLItem item;
    // Damage shows in two ways, by this flag or by an exception. Either way the file goes to
    // KeepDamagedFile and nothing of it is loaded.
    bool damaged = false;
    try {
      item.LoadFromFile(path, &damaged);
    } catch (const ZException& exception) {
      // No fault of the file: the process is out of handles, or the network is away.
      if (exception.code == ZErrorCode::CannotOpen && MayRead(PathToSystem(path))) return;
      damaged = true;
    }
    if (damaged)
      KeepDamagedFile(path);
    else
      root.LoadState(item);
  } catch (const ZException&) {
  }
}
