/*
 * Implements a law that rises or falls from one value to another as a single polynomial with zero
 * slope at both ends, and zero curvature at an end whose kind is 1. CreateArcs builds that
 * polynomial from the stored end values, kinds and parameters.
 */
#include "VekSTypeLaw.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathPolynomX.h"

VekSTypeLaw::VekSTypeLaw(VekGeoFactory* holder, double t0, double y0, int kind0, double t1, double y1, int kind1)
    : VekLaw(holder, {t0, t1}), y0_(y0), y1_(y1), kind0_(kind0 != 0), kind1_(kind1 != 0) {
  // One test covers both values, as an infinity or NaN in either makes the sum non-finite.
  RequireFinite(y0 + y1);
}

void VekSTypeLaw::GetEndPoints(double& t0, double& y0, double& t1, double& y1) const {
  t0 = params_[0], y0 = y0_, t1 = params_[1], y1 = y1_;
}

VekLaw* VekSTypeLaw::CopyInto(VekGeoFactory* factory) const {
  return WithOptionOfThis(VekMakeGeometry<VekSTypeLaw>(factory, params_[0], y0_, kind0_, params_[1], y1_, kind1_));
}

void VekSTypeLaw::ScaleValues(double f) {
  // Tested before anything is changed.
  RequireFinite(f * (y0_ + y1_));
  y0_ *= f, y1_ *= f;
  Changed();
}

std::vector<std::unique_ptr<VekMathFunctionX>> VekSTypeLaw::CreateArcs() const {
  // The steps from 0 to 1 over the unit interval whose derivatives vanish at the ends: slope everywhere, curvature
  // where the kind requires it.
  constexpr double kSteps[2][2][6] = {{{0, 0, 3, -2, 0, 0}, {0, 0, 6, -8, 3, 0}},
                                      {{0, 0, 0, 4, -3, 0}, {0, 0, 0, 10, -15, 6}}};
  const double length = params_[1] - params_[0], rise = y1_ - y0_;
  const int degree = 3 + kind0_ + kind1_;
  // The factor is rise / length^k, which stretches the unit step. With length 2, rise 4 and both
  // kinds 0, c[2] = 3 and c[3] = -1, so the end adds 12 - 8 = 4.
  double c[6], factor = rise;
  for (int k = 0; k <= degree; ++k, factor /= length) c[k] = kSteps[kind0_][kind1_][k] * factor;
  c[0] = y0_;
  std::vector<std::unique_ptr<VekMathFunctionX>> arcs;
  arcs.push_back(std::make_unique<VekMathPolynomX>(degree, c));
  return arcs;
}

void VekSTypeLaw::Write(VekGeometryWriter& out) const {
  WriteCommon(out);
  out.Number(y0_);
  out.Int(kind0_);
  out.Number(y1_);
  out.Int(kind1_);
}

VekGeometry* VekSTypeLaw::Read(VekGeometryReader& in) {
  const std::vector<double> params = ReadParams(in);
  in.Require(params.size() == 2, "parameters of a law");
  auto* law = in.Make<VekSTypeLaw>(params[0], 0., 0, params[1], 0., 0);
  law->ReadScaleOption(in);
  // Same order as in Write. The range 0 to 1 matters, as the kinds index kSteps.
  law->y0_ = in.Number(), law->kind0_ = in.Int(0, 1);
  law->y1_ = in.Number(), law->kind1_ = in.Int(0, 1);
  return law;
}
static const VekGeometryKind kind(VekSTypeLaw::kType, "VekSTypeLaw", &VekSTypeLaw::Read);
