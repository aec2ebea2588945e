/*
 * Drives the computation of a horizontal curve from its given values to its checked values, domain
 * and placement, while derived classes supply the solving and the position. ComputeMainParams runs
 * once and keeps its status: Run checks the case, ComputeParamsInt checks the inputs, solves and
 * checks the results, and ComputeTransformation places the curve. The getters hand out what that
 * left behind and fail where a value or the placement is not there. Inputs and computed values are
 * kept in separate sets, so that surplus inputs can be compared with the results.
 */
#include "VekCivilHorizCurveDataImp.h"

#include <cmath>
#include <cstring>

#include "VekCivilHorizCurveDefinition.h"
#include "VekCivilPlacement.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpiralThetaFunctionOfLength.h"
#include "VekTolerance.h"
#include "pelmora/civil/VekCivilVersioning.h"

using Def = VekCivilCurveDef;

// Without forceClothoid the answer for a clothoid depends on the configuration level; for other
// types the flag changes nothing.
bool VekCivilHorizCurveDataImp::IsThetaSpiralType(VekSoftwareConfiguration* configuration, VekCivilCurveType type,
                                                  bool forceClothoid) {
  if (type == VekCivilCurve_Clothoide && !forceClothoid)
    return GetOzmLevel(configuration, "VekCivilHorizCurveDataImp::IsThetaSpiralType") >=
           VekOzmVersionLevel_Civil_Clothoide_ThetaSpiral;
  return VekSpiralThetaFunctionOfLength::IsKnown(type);
}

bool VekCivilHorizCurveDataImp::IsCartesianType(VekCivilCurveType type) {
  return type == VekCivilCurve_Parabola_3 || (type == VekCivilCurve_SineHalfWavelengthDiminishingTangent &&
                                              VekCivilVersioning::IsActive_R48_SineHalfWaveDimTan());
}

// The end of the domain lies before its start, which marks it as not computed; Reset restores the
// same state.
VekCivilHorizCurveDataImp::VekCivilHorizCurveDataImp(VekSoftwareConfiguration* configuration,
                                                     const VekTolerance& tolerance, VekCivilCurveType type,
                                                     const VekCivilHorizParamSet& inputs)
    : VekCivilCurveDataImp(configuration, tolerance, type), inputs_(inputs), start_(0), end_(-tolerance.Scale()) {}

int VekCivilHorizCurveDataImp::IsAKindOf(const char* name) const {
  // IsA is virtual here, so the name of the object's actual class matches without an override.
  return (name && (std::strcmp(name, IsA()) == 0 || std::strcmp(name, "VekCivilHorizCurveDataImp") == 0 ||
                   std::strcmp(name, "VekCivilHorizCurveData") == 0)) ||
         VekCivilCurveDataImp::IsAKindOf(name);
}

// The inputs stay, so the next ComputeMainParams solves them afresh.
void VekCivilHorizCurveDataImp::Reset() {
  computed_.Reset();
  StoreDomain(0, -GetToleranceObject().Scale());
  isPlaced_ = false;
  status_ = Def::NotComputed;
}

Def::CheckParamValue VekCivilHorizCurveDataImp::ComputeMainParams() {
  if (status_ != Def::NotComputed) return status_;
  const VekCivilHorizCurveDefinition definition{GetSoftwareConfiguration(), GetToleranceObject(), GetCivilCurveType()};
  // The status is stored at each step because later steps read it: position code of derived
  // classes tells a point from a curve by it.
  status_ = definition.IsKnown() ? Run() : Def::Issue;
  if (status_ == Def::IsOK) status_ = ComputeParamsInt();
  // A point is placed as well, since it still has a position and a direction.
  if ((status_ == Def::IsOK || status_ == Def::IsAPoint) && !ComputeTransformation()) status_ = Def::Issue;
  return status_;
}

Def::CheckParamValue VekCivilHorizCurveDataImp::ComputeMainParams(double& a2, double& length) {
  // For any other status, a point included, both outputs keep what the caller had in them.
  if (ComputeMainParams() == Def::IsOK) a2 = Computed(Def::A2), length = Computed(Def::LENGTH);
  return status_;
}

Def::CheckParamValue VekCivilHorizCurveDataImp::ComputeParamsInt() {
  CheckParamValue status = CheckParamsInput();
  // Zero inputs never reach Solve. A point that Solve itself finds is returned below without the
  // check of computed values.
  if (status == Def::IsAPoint) return ComputeParamsFromZero();
  if (status == Def::IsOK) status = Solve();
  return status == Def::IsOK ? CheckParamsComputed() : status;
}

// Given values are taken over and the others become zero. A2 of 0 with a radius of 100 is thus a
// point, while A2 of 0 with a length of 20 contradicts itself.
Def::CheckParamValue VekCivilHorizCurveDataImp::ComputeParamsFromZero() {
  for (int i = 0; i < VekCivilHorizParamSet::kParams; ++i) {
    const auto type = static_cast<ParamType>(i);
    inputs_[i].IsValueSet() ? void(computed_[i] = inputs_[i]) : Store(type, 0);
  }
  const double length = Computed(Def::LENGTH), least = GetToleranceObject().Resolution();
  StoreDomain(0, length);
  return Computed(Def::SHIFTING) > least || length > least ? Def::Inconsistent : Def::IsAPoint;
}

Def::CheckParamValue VekCivilHorizCurveDataImp::CheckParamsInput() const {
  const CheckParamValue status = CheckParamsDomain(inputs_);
  if (status != Def::IsOK) return status;
  if (inputs_.GetNumberOfDefinedParameters() < 2) return Def::NotEnoughParam;
  return inputs_.GetNumberOfInfiniteParameters() > 1 ? Def::Inconsistent : Def::IsOK;
}

// Used for inputs and results alike. The values are tested in a fixed order and the first finding
// decides. Comparisons are written negated so that NaN counts as out of domain.
Def::CheckParamValue VekCivilHorizCurveDataImp::CheckParamsDomain(const VekCivilHorizParamSet& set) const {
  const VekTolerance& tolerance = GetToleranceObject();
  const VekCivilHorizCurveDefinition definition{GetSoftwareConfiguration(), tolerance, GetCivilCurveType()};
  const auto value = [&](ParamType type, double& v) {
    v = set[type].GetValue();
    return set[type].IsValueSet();
  };
  double v;
  if (value(Def::A2, v)) {
    if (!(v >= 0)) return Def::OutOfDomain;
    if (v < tolerance.SquareEpsg()) return Def::IsAPoint;
  }
  if (value(Def::LENGTH, v)) {
    // In older configurations an element of just the resolution is a point.
    const bool isNewer = GetOzmLevel(GetSoftwareConfiguration(), "") >= VekOzmVersionLevel_ApproxClothoid_LengthMin;
    if (!(v >= 0)) return Def::OutOfDomain;
    if (v <= tolerance.Resolution() - (isNewer ? tolerance.MinLength() : 0)) return Def::IsAPoint;
  }
  if (value(Def::RADIUS, v)) {
    if (!(v > 0)) return Def::OutOfDomain;
    if (const CheckParamValue status = definition.CheckRadiusDomain(set); status != Def::IsOK) return status;
  }
  if (value(Def::ANGLE, v) && !StartsOnCircle()) {
    if (!(v >= 0)) return Def::OutOfDomain;
    // Only a given angle can make a point; a computed one may be tiny on a long, flat curve.
    if (&set == &inputs_ && v < tolerance.RelativeEpsilon()) return Def::IsAPoint;
  }
  if (value(Def::SHIFTING, v)) {
    if (!(v >= 0) && !AllowNegativeParameter_SHIFT()) return Def::OutOfDomain;
    return definition.CheckShiftingDomain(set);
  }
  return Def::IsOK;
}

Def::CheckParamValue VekCivilHorizCurveDataImp::CheckParamsComputed() const {
  const CheckParamValue status = CheckParamsDomain(computed_);
  // A result out of its domain is a failure of the computation, not of the caller's values, hence
  // the other status.
  if (status != Def::IsOK) return status == Def::OutOfDomain ? Def::Issue : status;
  if (computed_.GetNumberOfDefinedParameters() < GetNumberExpectedParams()) return Def::Inconsistent;
  if (inputs_.GetNumberOfDefinedParameters() < 3) return Def::IsOK;
  // Two values are enough: the others must agree.
  const VekTolerance& tolerance = GetToleranceObject();
  // A2 and LENGTH are not compared. The tolerance grows with the size of the values, so that
  // rounding on large radii is not taken for a contradiction.
  for (const ParamType type : {Def::RADIUS, Def::ANGLE, Def::SHIFTING}) {
    if (!inputs_[type].IsValueSet() || (type == Def::RADIUS && GetCivilCurveType() == VekCivilCurve_Parabola_3))
      continue;
    const double given = inputs_[type].GetValue(), found = Computed(type);
    const double rounding = std::max(std::fabs(given), std::fabs(found)) * tolerance.RelativeEpsilon();
    const double allowed = type == Def::ANGLE ? tolerance.AngleEpsilon() : tolerance.Epsg();
    if (!(std::fabs(given - found) <= allowed + rounding)) return Def::Inconsistent;
  }
  return Def::IsOK;
}

bool VekCivilHorizCurveDataImp::ComputeTransformation() {
  Frame frame;
  isPlaced_ = GetPositionInt(frame);
  if (isPlaced_) placement_ = VekMakeCivilPlacement(frame.point, frame.direction, frame.side);
  double c[6];
  placement_.GetCoef(c);
  // One infinite or NaN coefficient is enough to reject the placement, which ComputeMainParams
  // then reports as Issue.
  for (const double value : c) isPlaced_ = isPlaced_ && std::isfinite(value);
  return isPlaced_;
}

// Replaces the inputs only. After a computation, Reset is needed too, or ComputeMainParams returns
// the earlier status.
void VekCivilHorizCurveDataImp::SetInputs(const VekCivilHorizParam& a, const VekCivilHorizParam& b) {
  inputs_.Reset();
  inputs_.Fill(a);
  inputs_.Fill(b);
}

void VekCivilHorizCurveDataImp::Store(ParamType type, double value) {
  // NaN leaves the value unset, so that it is missing from the count in CheckParamsComputed: a
  // curve that expects three values and has two is Inconsistent.
  if (value != value) return;
  // Minus infinity becomes plus infinity, so that a straight end has one form whichever side it
  // was reached from.
  computed_.Fill(GetToleranceObject(), type, value <= -VekMathInfinite ? VekMathInfinite : value);
}

bool VekCivilHorizCurveDataImp::GetParam(ParamType type, double& value) const {
  if (!computed_[type].IsValueSet()) return false;
  value = Computed(type);
  return true;
}

long VekCivilHorizCurveDataImp::GetParams(double* a2, double* length, double* radius, double* angle,
                                          double* shifting) const {
  // A null pointer means the value is not wanted and cannot fail. The first missing value ends the
  // search, with the outputs before it already written.
  const auto get = [&](ParamType type, double* value) { return !value || GetParam(type, *value); };
  return get(Def::A2, a2) && get(Def::LENGTH, length) && get(Def::RADIUS, radius) && get(Def::ANGLE, angle) &&
                 get(Def::SHIFTING, shifting)
             ? S_OK
             : E_FAIL;
}

bool VekCivilHorizCurveDataImp::GetTransformation(VekMathTransformation2D& placement) const {
  if (isPlaced_) placement = placement_;
  return isPlaced_;
}

bool VekCivilHorizCurveDataImp::GetPosition(VekMathPoint2D& start) const {
  if (isPlaced_) start = placement_ * VekMathPoint2D();
  return isPlaced_;
}

bool VekCivilHorizCurveDataImp::GetPosition(VekMathPoint2D& start, VekMathDirection2D& direction,
                                            VekMathDirection2D& normal) const {
  if (!GetPosition(start)) return false;
  direction = VekMathDirection2D(placement_ * VekMathVector2D(1, 0));
  // The normal is the image of the y axis, so on a mirrored placement it points to the right of
  // the direction.
  normal = VekMathDirection2D(placement_ * VekMathVector2D(0, 1));
  return true;
}

bool VekCivilHorizCurveDataImp::GetInputData_Circle(bool, VekMathPoint2D&, double&, int&) const { return false; }

bool VekCivilHorizCurveDataImp::GetInputData_Line(VekMathPoint2D&, VekMathDirection2D&) const { return false; }
