#pragma once

class ZControl;
class ZXMLItem;

/// Makes the controls and layouts that the subitems of `item` describe. Defined in gui/xml/, which knows all classes.
void LoadChildrenFromXml(ZControl& parent, const ZXMLItem& item);
