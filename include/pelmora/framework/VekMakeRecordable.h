#pragma once

#include "PelmoraExport.h"

class VekExtOzmReplay;

// The result of IsRecordable for an operator that can be replayed: a new replay object, level of runtime 1, and
// `version`: that of the data that the operator writes.
PELMORA_EXPORT VekExtOzmReplay* VekMakeRecordable(short& levelOfRuntime, short& versionOfStream, short version);
