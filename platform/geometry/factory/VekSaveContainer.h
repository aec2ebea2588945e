#pragma once

#include "PelmoraExport.h"
#include "VekLists.h"

class VekGeoFactory;

// Writes the roots (null: every explicit object) with all they are built on. The file appears whole or not at all: it
// is written beside its place and renamed. Returns 0; a file that cannot be written raises an input error.
//
// Other threads may run operators, make and remove geometry meanwhile; without roots, what operators keep for a moment
// may be in the file, too. They may not change geometry that is saved.
PELMORA_EXPORT int VekSaveContainer(VekGeoFactory* factory, const char* path,
                                    const VekListPtrVekGeometry* roots = nullptr);

// Opens a container with the saved objects, their tags and modes; evaluation is the same to the last bit. `roots` gets
// the objects saved as roots, in their order. A damaged file raises an input error with the place, the tag and the
// reason, and leaves no container behind.
PELMORA_EXPORT VekGeoFactory* VekLoadContainer(const char* path, VekListPtrVekGeometry* roots = nullptr);
