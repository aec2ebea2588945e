#pragma once

#include "VekLists.h"
#include "VekUnicodeString.h"

class VekGeoFactory;

// Writes objects as a model file (<path>.obj with its .mtl: curves as polylines, surfaces as meshes of their limits,
// points as small octahedra, one group an object named "type_tag") and as a picture (<path>.svg: the same seen from a
// corner, with texts, and short vectors continued as dashed rays). Annotations go to <path>.txt. Without a list,
// writes the visible objects of the container. Colours and visibility are those set with VekOzmDebug, which keeps them
// only with debugging. Returns the number of objects drawn.
PELMORA_EXPORT int VekOzmWriteDisplay(VekGeoFactory* factory, const VekUnicodeString& path,
                                      const VekListPtrVekGeometry* objects = nullptr);
