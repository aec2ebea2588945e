/*
 * Holds a single finite number as the value of a law and presents it as one linear arc. Reading
 * and writing must keep the same order: the common part first, the value last.
 */
#include "VekConstantLaw.h"

#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathLinearX.h"

VekConstantLaw::VekConstantLaw(VekGeoFactory* holder, double start, double end, double value)
    : VekLaw(holder, {start, end}), value_(value) {
  RequireFinite(value);
}

VekLaw* VekConstantLaw::CopyInto(VekGeoFactory* factory) const {
  return WithOptionOfThis(VekMakeGeometry<VekConstantLaw>(factory, params_[0], params_[1], value_));
}

void VekConstantLaw::ScaleValues(double f) {
  // The product is tested, not the factor, because two finite numbers can overflow when
  // multiplied.
  RequireFinite(f * value_);
  value_ *= f;
  Changed();
}

std::vector<std::unique_ptr<VekMathFunctionX>> VekConstantLaw::CreateArcs() const {
  std::vector<std::unique_ptr<VekMathFunctionX>> arcs;
  arcs.push_back(std::make_unique<VekMathLinearX>(0., value_));
  return arcs;
}

void VekConstantLaw::Write(VekGeometryWriter& out) const {
  WriteCommon(out);
  out.Number(value_);
}

VekGeometry* VekConstantLaw::Read(VekGeometryReader& in) {
  const std::vector<double> params = ReadParams(in);
  in.Require(params.size() == 2, "parameters of a law");
  // The value comes after the scale option in the stream, so the law is made with 0 and completed
  // below.
  auto* law = in.Make<VekConstantLaw>(params[0], params[1], 0.);
  law->ReadScaleOption(in);
  law->value_ = in.Number();
  return law;
}
// Constructed during static initialisation, with the type number, name and reader of this class.
static const VekGeometryKind kind(VekConstantLaw::kType, "VekConstantLaw", &VekConstantLaw::Read);
