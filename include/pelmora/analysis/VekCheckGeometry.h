#pragma once

#include "PelmoraExport.h"

// Whether operators of this process check the geometry that they create: 1 yes, -1 no, 0 not decided yet.
PELMORA_EXPORT int GetCheckGeometry();
PELMORA_EXPORT void SetCheckGeometry(int check);
