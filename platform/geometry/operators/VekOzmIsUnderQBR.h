#pragma once

#include "PelmoraExport.h"

// Tells whether this thread replays a record in batch mode. Operators then leave no debug geometry behind.
struct PELMORA_EXPORT VekOzmIsUnderQBR {
  static bool IsUnderQBR();
};
