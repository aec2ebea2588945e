#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VekCrvParam.h"
#include "VekMathBox.h"
#include "VekPGMGeoFace.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekFace;
class VekGeoFactory;
class VekLineLattice;
class VekMathVector;
class VekPCurve;
class VekPositionPtLoop;
class VekSurface;
class VekSurfaceCells;

// A face of a body, prepared for queries with many lines and boxes. The geometry is
// borrowed.
class PELMORA_EXPORT VekGeoFace : public VekPGMGeoFace {
 public:
  // `orientation`: of the face in its shell.
  VekGeoFace(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekFace* face, short orientation);
  ~VekGeoFace() override;

  const VekMathBox& GetBox() const { return box_; }
  bool IsInside(const VekSurParam& place);  // also true on the outer loop; false inside a hole
  void GetNormal(const VekSurParam& place, VekMathVector& normal) const;  // of length 1, into the matter
  bool IntersectsBox(const VekMathBox& box);                              // never false where the surface meets it
  // Calls visit(i, j, t, place, point) where a line of the lattice meets the face.
  using Visit = std::function<void(int i, int j, double t, const VekSurParam& place, const VekMathPoint& point)>;
  void IntersectLines(const VekLineLattice& lines, const int low[2], const int high[2], const Visit& visit);

 private:
  struct Loop {
    std::vector<const VekPCurve*> curves;
    std::vector<VekCrvParam> starts, ends;
    std::unique_ptr<VekPositionPtLoop> position;  // made by the first question
  };
  int FindPosition(Loop& loop, const VekSurParam& place) const;

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekSurface* surface_;
  const VekSurLimits limits_;
  VekMathBox box_;
  short orientation_;
  std::vector<Loop> loops_;  // the outer one first
  std::unique_ptr<VekSurfaceCells> cells_;
};
