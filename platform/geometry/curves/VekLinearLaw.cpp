/*
 * Implements a law whose value runs straight from y0_ at the first parameter to y1_ at the second.
 * The slope is worked out from these ends whenever it is needed, so scaling has just the two
 * values to change. Write and Read must keep the same order of items.
 */
#include "VekLinearLaw.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathLinearX.h"

VekLinearLaw::VekLinearLaw(VekGeoFactory* holder, double t0, double y0, double t1, double y1)
    : VekLaw(holder, {t0, t1}), y0_(y0), y1_(y1) {
  // One sum tests both values: NaN or infinity in either leaves a sum that is not finite.
  RequireFinite(y0 + y1);
}

void VekLinearLaw::GetCoef(double& a, double& b) const {
  a = (y1_ - y0_) / (params_[1] - params_[0]);
  b = y0_ - a * params_[0];
}

void VekLinearLaw::GetEndPoints(double& t0, double& y0, double& t1, double& y1) const {
  t0 = params_[0], y0 = y0_, t1 = params_[1], y1 = y1_;
}

VekLaw* VekLinearLaw::CopyInto(VekGeoFactory* factory) const {
  return WithOptionOfThis(VekMakeGeometry<VekLinearLaw>(factory, params_[0], y0_, params_[1], y1_));
}

void VekLinearLaw::ScaleValues(double f) {
  RequireFinite(f * (y0_ + y1_));
  y0_ *= f, y1_ *= f;
  Changed();
}

std::vector<std::unique_ptr<VekMathFunctionX>> VekLinearLaw::CreateArcs() const {
  std::vector<std::unique_ptr<VekMathFunctionX>> arcs;
  // The constant is the value at the start, not GetCoef's b: through (2, 10) and (4, 16) the slope
  // is 3, b is 4, and here 10 is passed.
  arcs.push_back(std::make_unique<VekMathLinearX>((y1_ - y0_) / (params_[1] - params_[0]), y0_));
  return arcs;
}

void VekLinearLaw::Write(VekGeometryWriter& out) const {
  WriteCommon(out);
  out.Number(y0_);
  out.Number(y1_);
}

VekGeometry* VekLinearLaw::Read(VekGeometryReader& in) {
  const std::vector<double> params = ReadParams(in);
  in.Require(params.size() == 2, "parameters of a law");
  auto* law = in.Make<VekLinearLaw>(params[0], 0., params[1], 0.);
  law->ReadScaleOption(in);
  law->y0_ = in.Number(), law->y1_ = in.Number();
  return law;
}
static const VekGeometryKind kind(VekLinearLaw::kType, "VekLinearLaw", &VekLinearLaw::Read);
