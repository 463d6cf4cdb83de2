#pragma once

#include <functional>

#include "core/xml/xml_item.h"

/// Changes an XML file that other instances and other processes change, too: waits for them, reads what is there now,
/// has `change` work on it, and puts the result in its place, which it also returns. While there is no file, `change`
/// gets an empty element with the name `root`.
///
/// All or nothing: when `change` or the disk fails, this throws and the file is as it was. A file that is damaged is
/// kept beside the new one, with "damaged" in its name.
ZXMLItem ChangeSharedDocument(const ZString& path, const ZString& root, const std::function<void(ZXMLItem&)>& change);
