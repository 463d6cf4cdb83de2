// Builds controls and layouts from the elements of a window definition. LoadChildrenFromXml is the entry point.
//
//     <panel><top><button id="ok" text="Ok"/></top><edit clientlayout="1"/></panel>
#pragma once

#include "gui/base/xml_loader.h"

class ZString;

/// Makes an unnamed child of `parent`.
using ZControlCreator = ZControl& (*)(ZControl& parent);

/// Adds an element for a control class from outside the toolkit. Names ignore case. GUI thread.
void RegisterControlElement(const ZString& name, ZControlCreator creator);
