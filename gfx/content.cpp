/*
 * Gives a handle its own record before a change, and makes records from values.
 */
#include "gfx/content.h"

#include "core/base/sole_holder.h"
#include "core/values/value.h"

ZContentData& ZSharedContent::Edit() {
  if (!IsSoleHolder(data)) data = std::make_shared<ZContentData>(*data);
  return *data;
}

ZSharedContent GetContent(const ZValue& value) {
  return ZSharedContent(value.GetDisplayText());
}
