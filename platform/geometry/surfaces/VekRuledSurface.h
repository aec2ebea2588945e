#pragma once

#include "VekSurface.h"
#include "VekSurfaceProfile.h"

class VekCrvLimits;

// (1 - s) C0(t) + s C1(m(t)): straight rulings between two curves whose limits correspond affinely, end to end. u is
// the first curve's parameter (patches at the arcs of both), v = s times the mean length of the rulings.
//
// Each evaluation evaluates both curves. Where these lie on ruled surfaces themselves, the work doubles from level to
// level; surfaces that would need thousands of evaluations for one are refused.
class PELMORA_EXPORT VekRuledSurface : public VekSurface {
 public:
  VekRuledSurface(VekGeoFactory* holder, VekCurve* first, const VekCrvLimits& onFirst, VekCurve* second,
                  const VekCrvLimits& onSecond);
  VekRuledSurface(VekGeoFactory* holder, VekCurve* first, const VekCrvLimits& onFirst, VekCurve* second,
                  const VekCrvLimits& onSecond, double unit);  // `unit`: v per unit of s
  static constexpr unsigned kType = VekRuledSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekRuledSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);
  void VisitReferences(VekReferenceVisitor& visitor) const override;

  VekCurve* GetCurve(int rank) const;  // 0 or 1
  void GetCurveLimits(int rank, VekCrvLimits& limits) const;

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override { limits = maxLimits_; }
  unsigned GetChangeCounter() const override;
  int GetTransformation1D(VekMathTransformation1D& u, VekMathTransformation1D& v) const override;
  VekIsoParameter GetStraightIso() const override { return VekIsoU; }
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 private:
  VekSurfaceProfile curves_[2];
  double low_[2], high_[2];   // the corresponding ranges
  VekSurNaturalMap mapV_;     // to s
  VekSurPatchAxis axisU_;     // cut at the arcs of both curves
  std::vector<int> arcs_[2];  // by patch
  VekSurLimits maxLimits_;
};
