#pragma once

#include <memory>

#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekFrFNurbsBipar;

// Extends a NURBS surface beyond a border by a patch, one Bezier arc of degree 1 or 2 across it, with the same tangent
// planes or also the same curvatures. The surface is first cut at the border.
class PELMORA_EXPORT VekBasicExtrapolNurbsBipar : public VekOzmVirtual {
 public:
  // `side`: 0 extends along u beyond u = `cut`, 1 along v. `low`, `high`: the part of the border to keep. `length`:
  // that of the patch in space, on average. `order`: 1 or 2. `orientation`: 1 beyond the high end, -1 the low one.
  // Where that leaves less than half an arc of the surface, its other part stays and the patch lies over it. Other
  // orders, sides and empty ranges raise VekFrFOpeInputError, and so does a run without a length, or of order 2 where
  // the surface has no tangent across the border.
  VekBasicExtrapolNurbsBipar(VekSoftwareConfiguration* configuration, VekFrFNurbsBipar* surface, int side, double cut,
                             double low, double high, double length, int order, int orientation);
  ~VekBasicExtrapolNurbsBipar() override;
  void SetExtrapolationParameter(double length) { length_ = length; }
  void SetMaxExtrapolationLength(double length) { longest_ = length; }
  // Order 1: the length counts at this control point of the border, or the nearest where the surface leaves it.
  void SetStartingIndexOnBorder(int row) {
    if (order_ == 1) row_ = row;
  }
  void Run();
  VekFrFNurbsBipar* GetExtrapolatedNurbsBipar();  // the caller's; null where the border has no direction across

 private:
  friend class VekBasicExtrapolNurbsBiparOperator;
  void MakePatch();

  VekConfigurationRef configuration_;
  VekFrFNurbsBipar* surface_;
  int side_;
  double cut_, low_, high_, length_, longest_ = 0;
  int order_, orientation_, row_ = -1;
  std::unique_ptr<VekFrFNurbsBipar> result_;
};
