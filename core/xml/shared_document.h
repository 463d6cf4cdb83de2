#pragma once

#include <functional>

#include "core/xml/xml_item.h"

/// Read-modify-write of an XML file that other instances and processes change too: takes a file lock, loads the current
/// content, calls `change` on it, then saves and returns the result. If there is no file, `change` gets an empty
/// element named `root`.
///
/// Atomic: when `change` or the disk fails, this throws and the file is unchanged. A damaged file is kept beside the
/// new one, with "damaged" in its name.
ZXMLItem ChangeSharedDocument(const ZString& path, const ZString& root, const std::function<void(ZXMLItem&)>& change);
