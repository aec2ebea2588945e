#pragma once

#include "PelmoraExport.h"

class VekExtOzmReplay;

// The answer of IsRecordable for an operator that can be replayed: level of runtime 1, the version of what the operator
// writes, and a new replay object.
PELMORA_EXPORT VekExtOzmReplay* VekMakeRecordable(short& levelOfRuntime, short& versionOfStream, short version);
