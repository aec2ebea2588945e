#pragma once

#include <cstdint>

#include "PelmoraExport.h"

// Grows with every change of shape of any object of any container, and with every removal: who depends on many objects
// need not ask each of them for its own counter (VekGeometry::GetChangeCounter).
PELMORA_EXPORT uint64_t VekGetCounterOfAllChanges();
void VekCountChange();  // after the object's own counter
