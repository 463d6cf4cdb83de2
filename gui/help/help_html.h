// Turns the help of a tree of controls into HTML, with a picture of each control.
#pragma once

#include <map>
#include <vector>

#include "core/base/string.h"
#include "gfx/bitmap.h"
#include "gfx/style_enums.h"

class ZCaptionButton;
class ZControl;
class ZPictureFolder;
class ZStyle;
class ZXMLItem;

/// Replaces the tags of help texts by HTML. Tags that HTML has too stay as they are.
ZString ConvertHelpMarkupToHTML(ZString text);

class ZHelpExport {
 public:
  /// Captures the window. `productName` is the title of the plug-in's editor.
  ZHelpExport(ZControl& window, ZPictureFolder& pictures, ZString productName);

  /// The HTML of a control, its caption buttons and its visible descendants. Throws when a picture can't be saved.
  ZString ExportHelpToHTML(const ZControl& control);
  /// One description for each kind of control met so far. Dialogs collect none.
  std::vector<ZString> GetControlTypes() const;

 private:
  struct ControlType {
    ZString name, html;
  };

  ZString DescribeControl(const ZControl& control, const ZString& help);
  ZString DescribeCaptionButton(const ZControl& control, const ZCaptionButton& button);
  ZString GetParagraph(const ZString& help);
  /// Puts pictures in the place of the icons in running text.
  ZString ExportIcons(ZString html);
  void CollectControlType(const ZControl& control, const ZXMLItem& record);
  /// These return the path of the saved picture.
  ZString ExportControlImage(const ZControl& control, bool ofControlType = false);
  ZString ExportCaptionButtonImage(const ZControl& control, const ZCaptionButton& button);

  const ZBitmap capture;
  ZStyle& style;
  ZPictureFolder& pictures;
  const ZString productName;
  std::vector<ControlType> controlTypes;
  std::map<ZStdIcon, ZString> icons;  // the tags of those that were saved
};
