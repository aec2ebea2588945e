#pragma once

#include "PelmoraExport.h"

class VekGeometry;
class VekOzmOutput;

// Writes the name of a geometry as dumps print it: its class and its persistent tag, "VekPLine 27". A null geometry is
// written as "NULL". Mode 3 is the usual one; mode 1 writes only the class, mode 2 only the tag.
PELMORA_EXPORT void VekOzmName(const VekGeometry* geometry, VekOzmOutput& out, int mode);
