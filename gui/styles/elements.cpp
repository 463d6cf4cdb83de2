/*
 * Assembles the elements of a style from the root of its definition, each from its named sub-item.
 * Constructors read nested parts through ReadRequired, which throws if one is missing, or
 * ReadOptional, which leaves the target alone; only the rotary controls swallow the error.
 * Afterwards FindFramed and FindFrame map a control type to its loaded element, and
 * GrowControlSizes uses that map to raise the sizes in the base tables. The pointers returned
 * point into the ZElements object and last no longer than it does.
 */
#include "gui/styles/elements.h"

#include "core/base/exception.h"
#include "gui/styles/definition.h"

namespace {

template <class Element = ZElementStates>
Element ReadRequired(const ZXMLItem& parent, const char* name, const ZStyleDefinition& definition) {
  return Element(parent.GetRequiredSubItem(name), definition);
}

// Without the sub-item the element keeps the value it had. The overload below leaves an optional
// empty instead, so that callers can tell and fall back, as FindFramed does with List.
void ReadOptional(const ZXMLItem& parent, const char* name, const ZStyleDefinition& definition,
                  ZElementStates& element) {
  if (const ZXMLItem* item = parent.FindSubItem(name)) element = ZElementStates(*item, definition);
}

template <class Element>
void ReadOptional(const ZXMLItem& parent, const char* name, const ZStyleDefinition& definition,
                  std::optional<Element>& element) {
  if (const ZXMLItem* item = parent.FindSubItem(name)) element.emplace(*item, definition);
}

ZElementArc ReadArc(const ZXMLItem& item, const ZStyleDefinition& definition) {
  const auto readLength = [&](const char* name) {
    // The smaller factor serves both directions, so the ring stays round: with ScaleAll and
    // factors 1.5 and 1.25 a radius of 20 becomes 25. The limits apply before scaling.
    return std::clamp(ReadReal(item, name, 0), 0.0, 1000.0) *
           std::min(definition.GetElementScale().x, definition.GetElementScale().y);
  };
  ZElementLayout tint;
  tint.Read(item, definition);
  const ZColor color = ReadColor(item, "color", {});
  // Only the value colour follows the main colours; the other two are taken as given.
  return {readLength("radius"), readLength("width"), color, ReadColor(item, "disabledcolor", color),
          tint.Tint(ReadColor(item, "valuecolor", {}), definition)};
}

}  // namespace

ZElementCaption::ZElementCaption(const ZXMLItem& item, const ZStyleDefinition& definition)
    : ZElementStates(item, definition) {
  CaptionTextColor = ReadColor(item, "captiontextcolor", {255, 255, 255});
  // The text colour is tinted only if "captiontext" exists, and the weights come from that
  // sub-item alone, not from the element around it.
  if (const ZXMLItem* text = item.FindSubItem("captiontext")) {
    ZElementLayout tint;
    tint.Read(*text, definition);
    CaptionTextColor = tint.Tint(CaptionTextColor, definition);
  }
  CaptionTextOp = ParseEnum<ZColorOp>(item.GetAttribute("captiontextop"));
  CaptionFont = ParseEnum<ZStdFont>(item.GetAttribute("captionfont"));
  // Kept unscaled because it is also the default of "captionimageheight": at ResizeY 1.5 a height
  // of 20 gives 30 for both. Scaling it here would turn the second into 45.
  const int height = ReadRequiredInteger(item, "captionheight");
  CaptionHeight = definition.ScaleY(height);
  // The borders and the text offset scale only with ScaleAll, while both caption heights and
  // FitText follow the factors in every case.
  TopBorder = definition.ScaleDetailY(ReadInteger(item, "topborder"));
  CaptionImageHeight = definition.ScaleY(ReadInteger(item, "captionimageheight", height));
  ContentTopBorder = definition.ScaleDetailY(ReadInteger(item, "contenttopborder"));
  ContentBottomBorder = definition.ScaleDetailY(ReadInteger(item, "contentbottomborder"));
  ContentLeftBorder = definition.ScaleDetailX(ReadInteger(item, "contentleftborder"));
  ContentRightBorder = definition.ScaleDetailX(ReadInteger(item, "contentrightborder"));
  CaptionTextOffset = definition.ScaleDetailY(ReadInteger(item, "captiontextoffset"));
  BackgroundUnderCaption = ReadInteger(item, "backgroundundercaption") != 0;
  CenterText = ReadInteger(item, "centertext", 1) != 0;
  // Only 1 turns this on; the two flags above take any number but 0.
  Invert = ReadInteger(item, "invert") == 1;
  FitText = definition.ScaleX(ReadInteger(item, "fittext"));
}

ZElementFramed::ZElementFramed(const ZXMLItem& item, const ZStyleDefinition& definition)
    : Image(ReadRequired(item, "image", definition)),
      SmallCaption(ReadRequired<ZElementCaption>(item, "smallcaption", definition)),
      NormalCaption(ReadRequired<ZElementCaption>(item, "normalcaption", definition)),
      LargeCaption(ReadRequired<ZElementCaption>(item, "largecaption", definition)) {}

const ZElementCaption* ZElementFramed::FindCaption(ZCaptionType type) const {
  switch (type) {
    case ZCaptionType::Small:
      return &SmallCaption;
    case ZCaptionType::Normal:
      return &NormalCaption;
    case ZCaptionType::Large:
      return &LargeCaption;
    // Callers must expect null for a type without a caption.
    default:
      return nullptr;
  }
}

ZElementLarge::ZElementLarge(const ZXMLItem& item, const ZStyleDefinition& definition)
    : ZElementStates(item, definition), FromHeight(definition.ScaleY(ReadInteger(item, "fromheight"))) {}

ZElementButton::ZElementButton(const ZXMLItem& item, const ZStyleDefinition& definition)
    : Image(ReadRequired(item, "image", definition)),
      ContentMove{definition.ScaleDetailX(ReadInteger(item, "contentmovex")),
                  definition.ScaleDetailY(ReadInteger(item, "contentmovey"))} {
  ReadOptional(item, "invertedimage", definition, InvertedImage);
  ReadOptional(item, "largeimage", definition, LargeImage);
}

ZElementCheckBox::ZElementCheckBox(const ZXMLItem& item, const ZStyleDefinition& definition)
    : Image(ReadRequired(item, "image", definition)),
      On(ReadRequired(item, "on", definition)),
      Off(ReadRequired(item, "off", definition)),
      Grayed(ReadRequired(item, "grayed", definition)) {}

ZElementSlider::ZElementSlider(const ZXMLItem& item, const ZStyleDefinition& definition)
    : Image(ReadRequired(item, "image", definition)),
      Selector(ReadRequired(item, "selector", definition)),
      SelectorOverlay(ReadInteger(item, "selectoroverlay") != 0),
      FillFromZero(ReadInteger(item, "fillfromzero") != 0),
      BorderSize(definition.ScaleDetailX(ReadInteger(item, "bordersize"))),
      TrackHeight(definition.ScaleDetailY(ReadInteger(item, "trackheight"))),
      EnableValueButton(ReadInteger(item, "enablevaluebutton") != 0) {
  ReadOptional(item, "background", definition, Background);
  // Without the flag a missing "valuebutton" is no error, and one that is there is not read.
  if (!EnableValueButton) return;
  ValueButton = ReadRequired(item, "valuebutton", definition);
  // With ScaleAll the width was scaled while reading, and doing it again would apply the factor
  // twice. Otherwise the first picture's minimal width is scaled here: 40 at ResizeX 1.5 becomes
  // 60, and narrower buttons get a later picture that fits, or none.
  if (ValueButton.Normal.Images.empty() || definition.ScaleAll) return;
  int& minWidth = ValueButton.Normal.Images.front().Layout.MinWidth;
  minWidth = definition.ScaleX(minWidth);
}

void ZElementRotary::Read(const ZXMLItem& root, const char* name, const ZStyleDefinition& definition) {
  // Any ZException ends the reading, whether the item is missing or one of its parts cannot be
  // read. What was read before it stays and the rest keeps its defaults, so the order of the reads
  // decides what is left.
  try {
    const ZXMLItem& item = root.GetRequiredSubItem(name);
    KeepRound = ReadInteger(item, "keepround") != 0;
    // The ring, the body and the pointer fit together only while all are scaled alike.
    ZStyleDefinition dial = definition;
    // With factors 1.5 and 1.25 both become 1.25. The copy still draws on the same pixel budget.
    // The value button and the background are read with the original definition and keep separate
    // factors.
    if (KeepRound) dial.ResizeX = dial.ResizeY = std::min(definition.ResizeX, definition.ResizeY);
    ReadOptional(item, "image", dial, Image);
    ReadOptional(item, "selector", dial, Selector);
    ReadOptional(item, "valuebutton", definition, ValueButton);
    ReadOptional(item, "background", definition, Background);
    BaseAngle = ReadReal(item, "baseangle", BaseAngle);
    SelectorRatio = std::clamp(ReadReal(item, "selectorratio", SelectorRatio), -100.0, 100.0);
    if (const ZXMLItem* arc = item.FindSubItem("arc")) Arc = ReadArc(*arc, dial);
  } catch (const ZException&) {
    // Styles that were made before these controls existed are still good for all others.
  }
}

// LocatorLength reads Locator, so Locator must be declared before it in the class: members are
// initialised in order of declaration. The value is the height of the first picture, or the
// "height" attribute when there are no pictures.
ZElementScrollBar::ZElementScrollBar(const ZXMLItem& item, const ZStyleDefinition& definition)
    : Image(ReadRequired(item, "image", definition)),
      Locator(ReadRequired(item, "locator", definition)),
      ArrowSize(definition.ScaleDetailX(ReadRequiredInteger(item, "arrowsize"))),
      LocatorLength(Locator.Normal.Paint.Height) {}

ZElementItems::ZElementItems(const ZXMLItem& item, const ZStyleDefinition& definition)
    : Image(ReadRequired(item, "image", definition)),
      Item(ReadRequired(item, "item", definition)),
      SelectedItem(ReadRequired(item, "selecteditem", definition)) {
  ReadOptional(item, "largeselecteditem", definition, LargeSelectedItem);
}

ZElementRows::ZElementRows(const ZXMLItem& item, const ZStyleDefinition& definition)
    : Selector(ReadRequired(item, "selector", definition)),
      SelectedItem(ReadRequired(item, "selecteditem", definition)) {}

ZElements::ZElements(const ZStyleDefinition& definition) {
  const ZXMLItem& root = definition.GetRoot();
  // The member's type selects the constructor and the name the sub-item, which lets "menu" be read
  // twice: as Menu and as MenuRows.
  const auto read = [&]<class Element>(const char* name, Element& element) {
    element = ReadRequired<Element>(root, name, definition);
  };
  read("window", Window);
  read("panel", Panel);
  read("control", Control);
  ReadOptional(root, "list", definition, List);
  read("edit", Edit);
  read("menu", Menu);
  read("button", Button);
  read("captionbutton", CaptionButton);
  read("checkbox", CheckBox);
  // A style without "radiobutton" uses its check box for both. The same pictures are then loaded
  // again and count twice against the pixel budget.
  read(root.FindSubItem("radiobutton") ? "radiobutton" : "checkbox", RadioButton);
  read("tracker", Tracker);
  read("progressbar", ProgressBar);
  Rotator.Read(root, "rotator", definition);
  Knob.Read(root, "knob", definition);
  read("hscrollbar", HScrollBar);
  read("vscrollbar", VScrollBar);
  read("tabset", TabSet);
  read("menubar", MenuBar);

  // The three icon attributes must exist, but a name without a resource gives one transparent
  // pixel instead of an error.
  const ZXMLItem& checks = root.GetRequiredSubItem("controlcheckbox");
  const auto loadCheck = [&](const char* key) {
    return definition.LoadStyleImage(checks.GetRequiredAttribute(key), definition.GetElementScale());
  };
  CheckIconOn = loadCheck("iconon");
  CheckIconOff = loadCheck("iconoff");
  CheckIconGrayed = loadCheck("icongrayed");
  CheckIconAlpha = ReadByte(checks, "alpha", 255);

  read("listcontrol", ListRows);
  read("menu", MenuRows);
  const ZXMLItem& tree = root.GetRequiredSubItem("treecontrol");
  TreeLineColor = ReadColor(tree, "linecolor", {0, 0, 0, 0xA0});
  TreeFillColor = ReadColor(tree, "fillcolor", {0xC0, 0xC0, 0xC0, 0xC0});
  // The default is scaled like a given value: with ScaleAll and ResizeY 1.5, 3 becomes 4.
  TreeParentCrossOffset = definition.ScaleDetailY(ReadInteger(tree, "parentcrossoffset", 3));
  ReadOptional(tree, "collapsed", definition, TreeCollapsed);
  ReadOptional(tree, "expanded", definition, TreeExpanded);
  const ZXMLItem& splitter = root.GetRequiredSubItem("splitter");
  SplitterVImage = ReadRequired(splitter, "vimage", definition);
  SplitterHImage = ReadRequired(splitter, "himage", definition);
}

const ZElementFramed* ZElements::FindFramed(ZControlType type) const {
  switch (type) {
    case ZControlType::Window:
      return &Window;
    case ZControlType::Panel:
      return &Panel;
    case ZControlType::ListBox:
    case ZControlType::TreeControl:
      return List ? &*List : &Control;
    case ZControlType::Control:
      return &Control;
    case ZControlType::Edit:
    case ZControlType::Switcher:
      return &Edit;
    case ZControlType::Menu:
      return &Menu;
    default:
      return nullptr;
  }
}

const ZElementStates* ZElements::FindFrame(ZControlType type) const {
  if (const ZElementFramed* framed = FindFramed(type)) return &framed->Image;
  using Type = ZControlType;
  // The pairs hold references, so the address returned is that of the member and outlives this
  // local table.
  const std::pair<Type, const ZElementStates&> frames[] = {{Type::Button, Button.Image},
                                                           {Type::CaptionButton, CaptionButton.Image},
                                                           {Type::CheckBox, RadioButton.Image},
                                                           {Type::Tracker, Tracker.Image},
                                                           {Type::ProgressBar, ProgressBar.Image},
                                                           {Type::Rotator, Rotator.Image},
                                                           {Type::Knob, Knob.Image},
                                                           {Type::HScrollBar, HScrollBar.Image},
                                                           {Type::VScrollBar, VScrollBar.Image},
                                                           {Type::TabSet, TabSet.Image},
                                                           {Type::MenuBar, MenuBar.Image}};
  for (const auto& [owner, element] : frames)
    if (owner == type) return &element;
  return nullptr;
}

void ZElements::GrowControlSizes(ZBaseTables& tables) const {
  // Sizes only grow, each axis by itself: 20 x 20 with a natural size of 24 x 16 becomes 24 x 20.
  const auto grow = [&](ZControlType type, const ZElementStates& element) {
    const ZPoint natural = element.GetNaturalSize();
    for (ZPoint* size : {&tables.DefaultControlSizes[type], &tables.MinimalControlSizes[type]})
      *size = {std::max(size->x, natural.x), std::max(size->y, natural.y)};
  };
  using Type = ZControlType;
  // The result of FindFrame is dereferenced unchecked, so a type may join this list only if
  // FindFrame knows it.
  for (const Type type :
       {Type::Panel, Type::Control, Type::Edit, Type::Menu, Type::Button, Type::CaptionButton, Type::Tracker,
        Type::ProgressBar, Type::HScrollBar, Type::VScrollBar, Type::TabSet, Type::MenuBar})
    grow(type, *FindFrame(type));
  // A tab set or menu bar must hold its items too, so each axis grows to the larger of frame and
  // item.
  grow(Type::TabSet, TabSet.Item);
  grow(Type::MenuBar, MenuBar.Item);
}
