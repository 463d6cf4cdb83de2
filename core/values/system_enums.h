// Names of languages, countries and thread priorities.
#pragma once

#include "core/threads/thread.h"
#include "core/values/enum_catalogue.h"

namespace ZLocale {

/// Only their names matter: no code tells one from another.
enum class Language { Default };
enum class Country { Default };

const ZEnumNames& NamesOf(Language);
const ZEnumNames& NamesOf(Country);

}  // namespace ZLocale

const ZEnumNames& NamesOf(ZThread::Priority);
