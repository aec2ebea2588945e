#pragma once

#include "VekLists.h"
#include "VekUnicodeString.h"

class VekGeoFactory;

// Writes objects as a model file (<path>.obj with its .mtl: curves as polylines, surfaces as meshes of their limits,
// points as small octahedra, one group an object named "type_tag") and as a picture (<path>.svg: the same seen from a
// corner, with texts, and short vectors continued as dashed rays), with the annotations in <path>.txt when there are
// any. Null: the visible objects of the container. Colours are those put on the objects. Returns the number of objects
// drawn.
PELMORA_EXPORT int VekOzmWriteDisplay(VekGeoFactory* factory, const VekUnicodeString& path,
                                      const VekListPtrVekGeometry* objects = nullptr);
