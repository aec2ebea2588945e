/*
 * Wraps curvature as functions that are evaluated at given parameters. The surface version takes
 * first and second derivatives from three coordinate functions, turns them into principal
 * curvatures and combines these by the requested type. The extruded version needs one parameter,
 * since its curvature does not change along the rules. The creating functions at the end turn
 * missing input into a null result, so callers must test what they get.
 */
#include "pelmora/extension/VekSurfaceCurvatureFunction.h"

#include <cstring>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathConstants.h"
#include "VekMathCurvature.h"
#include "VekMathDirection.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/ExtensionFactories.h"

VekSurfaceCurvatureFunction::VekSurfaceCurvatureFunction(const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                         const VekMathFunctionXY* z, const VekTolerance& tolerance,
                                                         VekCurvatureType type)
    : VekPGMSurfaceCurvatureFunction(tolerance), xyz_{x, y, z}, type_(type) {}

bool VekSurfaceCurvatureFunction::IsAKindOf(const char* name) const {
  return std::strcmp(name, "VekSurfaceCurvatureFunction") == 0 || VekPGMSurfaceCurvatureFunction::IsAKindOf(name);
}

double VekSurfaceCurvatureFunction::Eval(const double& u, const double& v) const {
  // The constructor takes the three pointers unchecked, so they are tested at each evaluation; a
  // missing one yields the infinite value.
  if (!xyz_[0] || !xyz_[1] || !xyz_[2]) [[unlikely]] {
    VekOzmnull();
    return VekMathInfinite;
  }
  double d[5][3], unused;
  // Call k fills column k of d, so that afterwards each row is a whole vector. The position is not
  // needed and ends in unused.
  for (int k = 0; k < 3; ++k)
    xyz_[k]->Eval(u, v, VekEvalUpToSecond, &unused, &d[0][k], &d[1][k], &d[2][k], &d[3][k], &d[4][k]);
  const VekMathVector Su(d[0]), Sv(d[1]), Suu(d[2]), Suv(d[3]), Svv(d[4]);
  double k1, k2;
  VekMathDirection2D d1, d2;
  // A failed computation also comes out as the infinite value, which callers that add or compare
  // results must expect.
  if (ComputePrincipalCurvatures(Su, Sv, Suu, Suv, Svv, k1, d1, k2, d2) != 0) return VekMathInfinite;
  switch (type_) {
    case VekCurvatureGaussian:
      return k1 * k2;
    case VekCurvatureMean:
      return (k1 + k2) / 2;
    case VekCurvatureMax:
      return k1;
    default:
      return k2;
  }
}

namespace {

// Of an extruded curve, across its rules: C'' (C' x D) / |C' x D|^3.
class ExtrudedCurvature : public VekMathBasisFunctionX {
 public:
  ExtrudedCurvature(const VekCurve* directrix, const VekMathVector& direction)
      : VekMathBasisFunctionX(directrix->GetToleranceObject(), -1), directrix_(directrix), direction_(direction) {}
  const char* IsA() const override { return "VekTabulatedCylCurvatureFunction"; }
  // Refuses a request with any bit besides VekEvalValue, as no derivatives are offered here.
  bool IsOption(int options) const override { return (options & ~VekEvalValue) == 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override {
    const VekCrvParam param = directrix_->CreateParam(t);
    VekCrvEvalLocal at;
    directrix_->Eval(param, VekCrvEvalCommand::EvalUpToSecondDerivative, at);
    VekMathVector first, second;
    at.GetFirstDeriv(first);
    at.GetSecondDeriv(second);
    // The sign tells whether the curve bends towards C' x D. On a circle of radius 2 with a unit D
    // along its axis, C' = (0, 2, 0) and C'' = (-2, 0, 0) give the normal (2, 0, 0) and -4 / 8 =
    // -0.5.
    const VekMathVector normal = first ^ direction_;
    const double size = normal.Norm();
    // Where the curve stands still or runs along D the normal vanishes; 0 is returned there to
    // avoid the division.
    return size > GetTolerance().MinLength() ? second * normal / (size * size * size) : 0;
  }
  // The copy points to the same directrix, which must outlive both.
  VekMathFunctionX* Duplicate() const override { return new ExtrudedCurvature(*this); }

 private:
  const VekCurve* directrix_;
  VekMathVector direction_;
};

}  // namespace

VekSurfaceCurvatureFunction* CreateSurfaceCurvatureFunction(const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                                            const VekMathFunctionXY* z, const VekTolerance& tolerance,
                                                            VekCurvatureType type) {
  if (VekReportMissingItems(1, x, y, z)) return nullptr;
  return new VekSurfaceCurvatureFunction(x, y, z, tolerance, type);
}
VekSurfaceCurvatureFunctionFast* CreateSurfaceCurvatureFunctionFast(const VekMathFunctionXY* x,
                                                                    const VekMathFunctionXY* y,
                                                                    const VekMathFunctionXY* z,
                                                                    const VekTolerance& tolerance,
                                                                    VekCurvatureType type) {
  if (VekReportMissingItems(1, x, y, z)) return nullptr;
  return new VekSurfaceCurvatureFunctionFast(x, y, z, tolerance, type);
}
VekMathFunctionX* CreateTabulatedCylCurvatureFunction(const VekCurve* directrix, const VekMathDirection& direction) {
  if (VekReportMissing(directrix)) return nullptr;
  return new ExtrudedCurvature(directrix, direction);
}
