#pragma once

#include <vector>

#include "VekMathBox.h"
#include "VekPGMGeoBox.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFace;
class VekGeoFactory;

// A box with the faces that may cross it. The faces are borrowed.
class VekGeoBox : public VekPGMGeoBox {
 public:
  VekGeoBox(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathBox& box,
            const std::vector<VekGeoFace*>& faces);

  bool IsEmpty() const { return faces_.empty(); }
  // Eight new octants, x slowest and z fastest; null where no face is. The caller deletes them and the array.
  VekPGMGeoBox** Subdivide() override;
  // Where the line through the middle of the box that is parallel to the given one meets the faces inside the box:
  // rows (x, y, z, s), with s along the given line from its origin. Appends to the set, which is made when it is
  // missing and something was found. Returns how many.
  int IntersectLine(const VekMathLine& line, VekMathSetOfPointsND*& result) override;
  // The same along the 13 lines of VekGeoOctreeSolver.
  int IntersectThirteenLines(VekMathSetOfPointsND* results[13]) override;

 private:
  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  const VekMathBox box_;
  std::vector<VekGeoFace*> faces_;
};
