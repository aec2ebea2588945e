#pragma once

#include "PelmoraExport.h"

class VekGeometry;
class VekOzmOutput;

// Writes the name of a geometry as dumps print it: its class and its persistent tag, "VekPLine 27". A null geometry is
// written as "NULL". Every caller gives mode 3; lower modes write less: 1 the class, 2 the tag.
PELMORA_EXPORT void VekOzmName(const VekGeometry* geometry, VekOzmOutput& out, int mode);
