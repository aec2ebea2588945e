#pragma once

#include <vector>

#include "VekPointOnCurve.h"

class VekEdgeCurve;

// A point on an edge curve, created from parameters on one or more of its curves. For those curves it returns the given
// parameters unchanged, which tells the two ends of a seam apart; for the others the first one is carried over.
class PELMORA_EXPORT VekPointOnEdgeCurve : public VekPointOnCurve {
 public:
  static constexpr unsigned kType = 0x4310004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPointOnCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPointOnEdgeCurve"; }
  // Curves may be members or the edge curve itself; any other raises VekGeometricObjectsInputError.
  VekPointOnEdgeCurve(VekGeoFactory* holder, VekEdgeCurve* edgeCurve, int count, VekCurve* const* curves,
                      const VekCrvParam* params);
  ~VekPointOnEdgeCurve() override;

  VekEdgeCurve* GetEdgeCurve() const;
  void GetParam(VekCrvParam& param) const override;  // on the edge curve itself
  int GetParam(const VekCurve* member,
               VekCrvParam& param) const;  // on any of its curves, or on the edge curve; 0: none
  // Reports where the point lies on one of the curves, in place of what was given or carried over. Any other curve
  // raises VekGeometricObjectsInputError. For a point that nobody else reads at that moment.
  void SetParam(VekCurve* member, const VekCrvParam& param);
  void GetCoord(VekMathPoint& point) const override;
  int GetSurParam(const VekSurface* surface, VekSurParam& param) const override;
  void Write(VekGeometryWriter& out) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;

 private:
  struct Given {
    VekGeometryUse<VekCurve> curve;
    VekCrvParam param;
  };
  std::vector<Given> given_;
};
