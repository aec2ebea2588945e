#pragma once

#include <string>
#include <vector>

#include "VekMathPoint.h"

class VekGeometry;
class VekMathBox;

// What is drawn of one object: points joined to polylines and quadrangles.
struct VekDisplayMesh {
  std::string name;  // "VekPLine_12"
  int rgb[3] = {0, 0, 0};
  std::vector<VekMathPoint> points;
  std::vector<std::vector<int>> lines;   // from 0
  std::vector<std::vector<int>> facets;  // from 0; three or four corners
  bool isPoint = false;
  bool isEndless = false;  // only a part is drawn, and what lies behind shows through
};

// Creates the meshes of an object; a body gives one for each face and edge. Infinite geometry is drawn over `view`, the
// box of all finite geometry. Objects without a shape have no mesh.
void VekCreateDisplayMeshes(const VekGeometry* object, const VekMathBox& view, std::vector<VekDisplayMesh>& meshes);
// Returns whether the object reaches as far as the model, so that its box is of no use for a view.
bool VekIsEndless(const VekGeometry* object);
