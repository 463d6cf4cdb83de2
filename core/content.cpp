#include "core/content.h"

#include "core/sole_holder.h"

ZContentData& ZSharedContent::Edit() {
  if (!IsSoleHolder(data)) data = std::make_shared<ZContentData>(*data);
  return *data;
}
