#pragma once

class ZXMLItem;

/// The plug-in makes the best of every style; its author wants to know what is wrong. Throws a list of all texts that
/// are no colours, and of all pictures that are not among the `resources`. The definition is as its author wrote it.
void CheckStyle(const ZXMLItem& definition, const ZXMLItem& resources);
