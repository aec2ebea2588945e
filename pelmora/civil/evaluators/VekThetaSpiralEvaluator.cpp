/*
 * Evaluates a plane curve given by its tangent angle: theta_ supplies the angle and curvature at a
 * length, the derivatives follow from its sine and cosine, and points come from path_, which works
 * from the same function. The two must stay in step, so the setters change theta_ first and then
 * reset path_. Records and the creating functions build theta_ first and give no evaluator where
 * the type has no law. The spiral stays at the origin; a wrapping evaluator applies any placement.
 */
#include "VekThetaSpiralEvaluator.h"

#include <cmath>
#include <cstring>

#include "VekCartesianPoint.h"
#include "VekCivilComparison.h"
#include "VekCivilHorizCurveDataImp.h"
#include "VekClothoideEvaluator.h"
#include "VekGeoFactory.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekOzmStream.h"
#include "pelmora/civil/VekCivilVersioning.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

using Str = VekGeoOpDebug;

// Sets no domain, unlike the constructor below: what the base makes of `data` stands. theta must
// not be null, since the members use it unchecked.
VekThetaSpiralEvaluator::VekThetaSpiralEvaluator(const Data& data,
                                                 std::unique_ptr<VekSpiralThetaFunctionOfLength> theta)
    : VekBasis2DCurveEvaluator(data), theta_(std::move(theta)) {}

VekThetaSpiralEvaluator::VekThetaSpiralEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                 std::unique_ptr<VekSpiralThetaFunctionOfLength> theta)
    : VekBasis2DCurveEvaluator(configuration, tolerance), theta_(std::move(theta)) {
  // Reads the member, because the argument has been moved from and is null by now.
  SetDomain(0, theta_->GetLength(), true);
}

int VekThetaSpiralEvaluator::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "Vek2DCurveFunctionXEvaluator") == 0) || VekBasis2DCurveEvaluator::IsAKindOf(name);
}

long VekThetaSpiralEvaluator::Eval(double s, double xy[2]) const {
  path_.Eval(*theta_, s, xy);
  return S_OK;
}

// The tangent has length 1, so nothing is integrated. The result is signed: from 30 to 10 gives
// -20.
long VekThetaSpiralEvaluator::ComputeLength(double from, double to, double& length) const {
  length = to - from;
  return S_OK;
}

long VekThetaSpiralEvaluator::EvalFirstDerivInt(double s, double xy[2]) const {
  const double theta = theta_->Eval(s);
  xy[0] = std::cos(theta), xy[1] = std::sin(theta);
  return S_OK;
}

long VekThetaSpiralEvaluator::EvalSecondDerivInt(double s, double xy[2]) const {
  const double theta = theta_->Eval(s), k = theta_->EvalFirstDeriv(s);
  xy[0] = -k * std::sin(theta), xy[1] = k * std::cos(theta);
  return S_OK;
}

// The product rule applied to the second derivative. At theta 0 with k = 0.01 and dk = 0.0001 it
// gives (-0.0001, 0.0001).
long VekThetaSpiralEvaluator::EvalThirdDerivInt(double s, double xy[2]) const {
  const double theta = theta_->Eval(s), k = theta_->EvalFirstDeriv(s), dk = theta_->EvalSecondDeriv(s);
  const double c = std::cos(theta), si = std::sin(theta);
  xy[0] = -dk * si - k * k * c, xy[1] = dk * c - k * k * si;
  return S_OK;
}

long VekThetaSpiralEvaluator::ComputeAngle(double from, double to, double& angle) const {
  if (!VekCivilVersioning::IsActive_R48_MigrationANGLE()) return ComputeAngleDefault(from, to, angle);
  angle = theta_->Eval(to) - theta_->Eval(from);
  // Theta falls along a curve drawn turning to the right, so the difference is negated and the
  // turn counts as positive.
  if (IsDecreasing()) angle = -angle;
  return S_OK;
}

double VekThetaSpiralEvaluator::ComputeTotalAngle() const {
  double angle = 0;
  ComputeAngle(0, GetLength(), angle);
  return angle;
}

// The distance of the end circle's centre from the start tangent, less the radius: written so that a flat transition,
// where both are large and nearly equal, keeps its digits.
double VekThetaSpiralEvaluator::ComputeShifting() const {
  const double length = GetLength(), k = theta_->EvalFirstDeriv(length);
  if (k == 0) return 0;
  double end[2];
  Eval(length, end);
  const double radius = 1 / std::fabs(k), side = k > 0 ? 1 : -1, theta = theta_->Eval(length);
  const double half = std::sin(theta / 2), y = side * end[1];
  // y + radius * cos(theta) is the height of the centre, mirrored so that the circle lies to the
  // left. Less the radius, this is y - radius * (1 - cos(theta)), and the half angle avoids
  // subtracting nearly equal numbers. A clothoid of length 60 ending at radius 300 has theta 0.1
  // and y about 1.9986: 1.9986 - 600 * 0.002498 = 0.4998. A centre below the tangent has its
  // height negated first.
  return y + radius * std::cos(theta) >= 0 ? y - 2 * radius * half * half : -y - radius * (1 + std::cos(theta));
}

void VekThetaSpiralEvaluator::SetLength(double length) {
  theta_->SetLength(length);
  path_.Reset();
  SetDomain(0, length, true);
}

void VekThetaSpiralEvaluator::SetStartCurvature(double curvature) {
  theta_->SetStartCurvature(curvature);
  path_.Reset();
}

void VekThetaSpiralEvaluator::SetEndCurvature(double curvature) {
  theta_->SetEndCurvature(curvature);
  path_.Reset();
}

void VekThetaSpiralEvaluator::SetParam(ParamType type, double value) {
  if (type == VekCivilCurveDef::LENGTH) SetLength(value);
  if (type == VekCivilCurveDef::RADIUS) SetEndCurvature(1 / value);
}

double VekThetaSpiralEvaluator::GetParam(ParamType type) const {
  switch (type) {
    case VekCivilCurveDef::A2:
      return GetLength() / GetEndCurvature();
    case VekCivilCurveDef::RADIUS:
      return GetEndCurvature();
    case VekCivilCurveDef::LENGTH:
      return GetLength();
    case VekCivilCurveDef::ANGLE:
      return ComputeTotalAngle();
    case VekCivilCurveDef::SHIFTING:
      return ComputeShifting();
    default:
      return 0;
  }
}

// A length of 100 gives 25 to 175. RADIUS is taken as a radius here, the form that SetParam
// expects; types other than these two give 0 to 0.
void VekThetaSpiralEvaluator::GetParamRange(ParamType type, double& low, double& high) const {
  const double value = type == VekCivilCurveDef::LENGTH   ? GetLength()
                       : type == VekCivilCurveDef::RADIUS ? 1 / GetEndCurvature()
                                                          : 0;
  low = 0.25 * value, high = 1.75 * value;
}

void VekThetaSpiralEvaluator::ParameterScan(VekGeoFactory* factory, ParamType a, ParamType b, ParamType c) {
  if (!factory) return;
  constexpr int kSteps = 200;
  constexpr double kSize = 100;  // of the drawing, in both directions
  double lowA, highA, lowB, highB;
  // Both ranges are fixed before the loop, because they depend on the current values, which
  // SetParam changes at each step.
  GetParamRange(a, lowA, highA);
  GetParamRange(b, lowB, highB);
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      const double u = static_cast<double>(i) / kSteps, v = static_cast<double>(j) / kSteps;
      // With a LENGTH of 60 at the start, i = 50 gives u = 0.25 and a length of 15 + 0.25 * 90 =
      // 37.5, drawn at x = 25. The curve keeps the values of the last step.
      SetParam(a, lowA + u * (highA - lowA));
      SetParam(b, lowB + v * (highB - lowB));
      factory->CreateCartesianPoint(kSize * u, kSize * v, GetParam(c));
    }
}

bool VekThetaSpiralEvaluator::CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D*,
                                          const VekMathTransformation2D*, VekOzmOutput* out) const {
  // The cast is unchecked: the caller must pass an evaluator of this class.
  const auto& recorded = static_cast<const VekThetaSpiralEvaluator&>(other);
  const VekCivilComparison compare{GetTolerance(), "ThetaSpiral", out};
  return compare.Length("LENGTH", GetLength(), recorded.GetLength()) &&
         compare.Value("R1", "invR1", GetStartCurvature(), recorded.GetStartCurvature()) &&
         compare.Value("R2", "invR2", GetEndCurvature(), recorded.GetEndCurvature());
}

void VekThetaSpiralEvaluator::DumpData(VekOzmOutput& out) const {
  out << " Spiral evaluator of type " << Str::StringFromCivilCurveType(GetCurveType()) << "\n";
  const auto line = [&](const char* name, double value) { out << name << Str::StringFromDouble(value) << "\n"; };
  if (GetStartCurvature() <= 0) {
    out << "  TSC evaluator\n";
    line("    Length: ", GetLength());
    line("    Radius: ", 1 / GetEndCurvature());
  } else {
    out << "  CSC evaluator\n";
    line("    Length: ", GetLength());
    line("    R1    : ", 1 / GetStartCurvature());
    line("    R2    : ", 1 / GetEndCurvature());
  }
}

// Read takes the values back in this order, so a change here needs a new version and a branch
// there.
void VekThetaSpiralEvaluator::StreamData(VekOzmStream& stream) const {
  stream.WriteLong(GetCurveType());
  stream.WriteDouble(GetLength());
  stream.WriteDouble(GetStartCurvature());
  stream.WriteDouble(GetEndCurvature());
  stream.WriteBoolean(IsReverse());
}

VekBasis2DCurveEvaluator* VekThetaSpiralEvaluator::Read(VekOzmStream& stream, int version, const Data& data) {
  // The exponent is the power of length in a value: 1 for lengths and radii, -1 for curvatures.
  const auto read = [&](double exponent) {
    return VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, exponent);
  };
  enum { kHasBothCurvatures = 2, kHasSense = 5, kLacksFormerSense = 6 };  // versions of the record
  uchar reverse = 0;
  const int type = stream.Read<int>();
  const double length = read(1);
  double start = 0, end;
  if (version < kHasBothCurvatures) {
    end = 1 / read(1);
  } else {
    start = read(-1);
    end = read(-1);
    if (version < kHasSense) {
      const bool inOrder = stream.Read<bool>();
      // A false flag means that the two curvatures were stored the other way round. The sign is
      // taken after the swap, as the function wants magnitudes: an end of -0.002 becomes 0.002
      // with `reverse` set.
      if (!inOrder) std::swap(start, end);
      reverse = end < 0;
      end = std::fabs(end);
    } else {
      // Version 5 holds two flags. The first is read to move past it, and the second overwrites
      // it.
      if (version < kLacksFormerSense) stream.ReadBoolean(reverse);
      stream.ReadBoolean(reverse);
    }
  }
  auto theta = VekCreateThetaFunctionOfLength(*data.tolerance, static_cast<VekCivilCurveType>(type), length, start, end,
                                              reverse != 0);
  // The type number comes straight from the record; one without a law gives null. The caller owns
  // the result.
  return theta ? new VekThetaSpiralEvaluator(data, std::move(theta)) : nullptr;
}

std::unique_ptr<VekThetaSpiralEvaluator> VekNewThetaSpiralEvaluator(const VekTolerance& tolerance,
                                                                    VekSoftwareConfiguration* configuration,
                                                                    VekCivilCurveType type, double length,
                                                                    double startCurvature, double endCurvature,
                                                                    bool reverse) {
  auto theta = VekCreateThetaFunctionOfLength(tolerance, type, length, startCurvature, endCurvature, reverse);
  return theta ? std::make_unique<VekThetaSpiralEvaluator>(tolerance, configuration, std::move(theta)) : nullptr;
}

long VekCreateThetaSpiralEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                   VekCivilCurveType type, const VekMathTransformation2D& placement, double length,
                                   double endCurvature, VekBasis2DCurveEvaluator*& evaluator) {
  // That evaluator takes length times end radius instead of a curvature: 60 / (1/300) = 18000.
  if (type == VekCivilCurve_Clothoide && !VekCivilHorizCurveDataImp::IsThetaSpiralType(configuration, type, false))
    return VekCreateClothoideEvaluator(tolerance, configuration, placement, length / endCurvature, 0, length,
                                       evaluator);
  return VekCreateThetaSpiralEvaluator(tolerance, configuration, type, placement, length, 0, endCurvature, false,
                                       evaluator);
}

long VekCreateThetaSpiralEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                   VekCivilCurveType type, const VekMathTransformation2D& placement, double length,
                                   double startCurvature, double endCurvature, bool reverse,
                                   VekBasis2DCurveEvaluator*& evaluator) {
  // Cleared first, so that a failure leaves the caller with null and not with an old pointer.
  evaluator = nullptr;
  auto spiral =
      VekNewThetaSpiralEvaluator(tolerance, configuration, type, length, startCurvature, endCurvature, reverse);
  if (!spiral) return E_FAIL;
  evaluator = new VekLinearTransformed2DCurveEvaluator(tolerance, configuration, placement, spiral.release());
  return S_OK;
}
