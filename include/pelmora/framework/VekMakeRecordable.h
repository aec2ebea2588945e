#pragma once

#include "PelmoraExport.h"

class VekExtOzmReplay;

// Does the work of IsRecordable for an operator that can be replayed: returns a new replay object, and sets the runtime
// level to 1 and the version of the operator's data to `version`.
PELMORA_EXPORT VekExtOzmReplay* VekMakeRecordable(short& levelOfRuntime, short& versionOfStream, short version);
