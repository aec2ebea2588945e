#pragma once

#include <memory>

#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekFrFNurbsBipar;

// Extends a NURBS surface beyond a border by one patch. With order 1, the patch is ruled and continues the tangent
// planes; with order 2, also the curvatures. The surface is first cut at the border.
class PELMORA_EXPORT VekBasicExtrapolNurbsBipar : public VekOzmVirtual {
 public:
  // `side`: 0 extends along u beyond the border u = `cut`, 1 along v. `low`, `high`: the part of the border to keep.
  // `length`: the average length of the patch in space; it is shorter where it would turn back. `order`: 1 or 2.
  // `orientation`: 1 extends the high end, -1 the low end. When the cut would leave less than half an arc of the
  // surface, its other part is kept, and the patch lies over it. Other orders, other sides and empty ranges raise
  // VekFrFOpeInputError. So does a run without a length, and one of order 2 where the surface has no tangent across the
  // border.
  VekBasicExtrapolNurbsBipar(VekSoftwareConfiguration* configuration, VekFrFNurbsBipar* surface, int side, double cut,
                             double low, double high, double length, int order, int orientation);
  ~VekBasicExtrapolNurbsBipar() override;
  void SetExtrapolationParameter(double length) { length_ = length; }
  void SetMaxExtrapolationLength(double length) { longest_ = length; }
  // For order 1: measures the length at this control point of the border, or at the nearest regular one.
  void SetStartingIndexOnBorder(int row) {
    if (order_ == 1) row_ = row;
  }
  void Run();
  VekFrFNurbsBipar* GetExtrapolatedNurbsBipar();  // the caller's; null when there is no direction across the border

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
