#pragma once

#include <vector>

#include "VekPointOnCurve.h"

class VekEdgeCurve;

// A point on an edge curve, created from parameters on one or more of its curves. For those curves it returns the given
// parameters unchanged, so the two ends of a seam stay distinct; for the others the first one is carried over.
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
  using VekPointOnCurve::GetParam;  // on the edge curve itself
  int GetParam(const VekCurve* member,
               VekCrvParam& param) const;  // on any of its curves, or on the edge curve; 0: none
  // Sets the parameter on one of the curves, in place of the given or derived one. Any other curve raises
  // VekGeometricObjectsInputError. No other thread may read the point meanwhile.
  void SetParam(VekCurve* member, const VekCrvParam& param);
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
