#include "pelmora/blend/VekVariableFilletTool.h"

#include <algorithm>
#include <cmath>

#include "CreateCombination.h"
#include "SolveFunctionX.h"
#include "VekIdOf.h"
#include "VekLaw.h"
#include "VekMathInterval.h"
#include "VekMathQuinticX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSpineLaw.h"
#include "VekTolerance.h"
#include "VekToolRecord.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasContinuity = 2, kNewest = 2 };

}  // namespace

// Shows where the radius law has its constraints.
static const bool areDrawn =
    VekSwitchInteger("VekConnectMarchingDebug") != 0 || VekSwitchInteger("VekConnectInterpolDebug") != 0;

VekVariableFilletTool::VekVariableFilletTool(VekSoftwareConfiguration* configuration, VekCurve* spine, VekLaw* radius,
                                             VekLaw* mapping)
    : VekSectionTool(configuration), spine_(spine), radius_(std::make_unique<VekSpineLaw>(spine, radius, mapping)) {
  if (!radius || !mapping) VekOzmnull();
}

VekVariableFilletTool::~VekVariableFilletTool() = default;

VEK_CLASS_RECORD(VekVariableFilletTool, VekConnectTool)

VekLaw* VekVariableFilletTool::GetRadius() const { return radius_->GetValue(); }
VekLaw* VekVariableFilletTool::GetMapping() const { return radius_->GetMapping(); }
const VekMathFunctionX* VekVariableFilletTool::GetRadiusFunction() const { return radius_->GetFunction(); }

int VekVariableFilletTool::GetCutterDimension(CutterType type) const {
  if (type == CutterCrvSur) return continuityMode_ == G1 ? 17 : 14;
  return type == CutterSurSur ? 15 : 0;
}

// --- Where the radius does not vary

bool VekVariableFilletTool::IsRadiusConstantOnArc(int arc) const {
  return radius_->IsConstantOnArc(arc, [this](const VekMathPolynomX* p) { return IsPolynomialConstant(p); });
}

bool VekVariableFilletTool::IsToolConstantAtPoint(double t) const {
  return radius_->IsConstantAt(t, [this](const VekMathPolynomX* p) { return IsPolynomialConstant(p); });
}

bool VekVariableFilletTool::IsToolConstantOnDomain(double& t0, double& t1) const {
  return radius_->IsConstantOn(t0, t1, [this](const VekMathPolynomX* p) { return IsPolynomialConstant(p); });
}

bool VekVariableFilletTool::CheckIfNoRadiusVariationAreaHasBeenSkipped(double t0, double t1) {
  int before0, after0, before1, after1;
  if (!GetRadiusConstraintSpineParametersArc(std::min(t0, t1), before0, after0) ||
      !GetRadiusConstraintSpineParametersArc(std::max(t0, t1), before1, after1))
    return true;
  if (after0 == 0) return true;  // both behind the last constraint
  for (int k = after0; k < before1; ++k)
    if (!IsRadiusConstantOnArc(std::min(constraintIndices_[k], constraintIndices_[k + 1]) + 1)) return false;
  return true;
}

// --- Constraints on the spine

bool VekVariableFilletTool::ComputeSpineParametersAtRadiusConstraints(VekRawColldouble& params,
                                                                      VekRawCollint& constraints) const {
  params.RemoveAll();
  constraints.RemoveAll();
  if (VekReportIf(!GetRadius() || !GetMapping())) return false;
  const double epsilon = radius_->GetTolerance().Epsg();
  double low, high;
  GetMapping()->GetLimits(low, high);
  for (int i = 0; i < GetRadius()->GetNumberOfConstraints(); ++i) {
    double t = 0;
    if (radius_->FindSpineParam(GetRadius()->GetConstraintParam(i), t) != VekMathOK) continue;
    params.Append(std::fabs(t - low) < epsilon ? low : std::fabs(t - high) < epsilon ? high : t);
    constraints.Append(i);
    if (!areDrawn) continue;
    if (VekReportIf(!spine_ || !spine_->GetFactory())) return false;
    constexpr int kWhite[3] = {15, 15, 15};
    VekGeoOpDebug::DrawPointOnCurve(spine_, params[params.Size()], kWhite);
  }
  const int n = params.Size();
  if (n < 2) {
    params.RemoveAll(VekRawColldouble::ReleaseMemory);
    constraints.RemoveAll(VekRawCollint::ReleaseMemory);
    return false;
  }
  const bool followsSpine =
      GetOzmLevel(configuration_.Get(), "VekVariableFilletTool::ComputeSpineParametersAtRadiusConstraints") >=
      VekOzmVersionLevel_Fillet_R18SP2;
  if (followsSpine && params[1] > params[n] + epsilon) {
    std::reverse(params.begin(), params.end());
    std::reverse(constraints.begin(), constraints.end());
  }
  return true;
}

bool VekVariableFilletTool::FindConstraints() {
  return constraintParams_.Size() > 0 ||
         ComputeSpineParametersAtRadiusConstraints(constraintParams_, constraintIndices_);
}

bool VekVariableFilletTool::GetSpineParametersAtRadiusConstraints(VekRawColldouble& params) {
  FindConstraints();
  params = constraintParams_;
  return true;
}

bool VekVariableFilletTool::GetRadiusConstraintIndex(int k, int& constraint) {
  if (VekReportIf(k < 1 || k > constraintIndices_.Size())) return false;
  constraint = constraintIndices_[k];
  return true;
}

bool VekVariableFilletTool::GetRadiusConstraintSpineParametersArc(double t, int& before, int& after) {
  before = after = 0;
  if (!FindConstraints()) return false;
  const VekRawColldouble& params = constraintParams_;
  const int n = params.Size();
  const double epsilon = radius_->GetTolerance().Epsg();
  if (t <= params[1] - epsilon) {
    after = 1;
  } else if (t >= params[n] + epsilon) {
    before = n;
  } else {
    for (before = 1; before < n - 1 && params[before + 1] < t;) ++before;
    after = std::fabs(t - params[before]) < epsilon ? before : before + 1;
    if (after > before && std::fabs(t - params[after]) < epsilon) before = after;
  }
  return true;
}

void VekVariableFilletTool::UpdateSamplingForQualityCheck(const VekRawColldouble& params, double a0, double a1,
                                                          double a2, double b0, double b1, double b2, double length,
                                                          VekMathSetOfPointsND& samples) const {
  const VekTolerance& tolerance = radius_->GetTolerance();
  const double epsilon = tolerance.Epsg();
  if (!(length > 0)) return;
  VekRawColldouble inside;
  for (const double t : params)
    if (t > std::min(a0, b0) - epsilon && t < std::max(a0, b0) + epsilon) inside.Append(t);
  const VekMathQuinticX spine(a0, a1, a2, b0, b1, b2, length);
  VekRawColldouble sampled;
  for (int i = 0; i < samples.GetNumberOfPoints(); ++i) sampled.Append(spine.Eval(samples[i][0] * length));
  for (int k = 1; k < inside.Size(); ++k) {
    const double low = std::min(inside[k], inside[k + 1]), high = std::max(inside[k], inside[k + 1]);
    if (std::any_of(sampled.begin(), sampled.end(), [&](double t) { return t > low + epsilon && t < high - epsilon; }))
      continue;
    const VekMathFunctionX* const function = &spine;
    const double one = 1;
    const std::unique_ptr<const VekMathFunctionX> rest(CreateCombination(1, &function, &one, -(low + high) / 2));
    const VekMathInterval domain(-epsilon, length + epsilon);
    double x = 0.5 * length;
    if (SolveNewtonFunctionX(*rest, domain, VekMathInterval(rest->Eval(-epsilon), rest->Eval(length + epsilon)), 0, x,
                             tolerance, nullptr, configuration_.Get()) == VekMathOK)
      samples.AddPoint(&(x /= length));
  }
}

// --- Record

const VekString* VekVariableFilletTool::GetOperatorId() { return VekIdOf<"VekVariableFilletTool">(); }

void VekVariableFilletTool::WriteInput(VekOzmStream& stream) {
  VekGeometry* const objects[3] = {GetRadius(), GetMapping(), spine_};
  stream.WriteGeometryZ9(objects, 3);
  stream.WriteLong(continuityMode_ == G1);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekVariableFilletTool(VekOzmStream& stream, short, short version) {
  VekToolGeometry record(stream, 3);
  int isG1 = 0;
  if (version >= kHasContinuity) stream.ReadLong(isG1);
  if (!record.IsComplete()) return nullptr;
  auto* const tool = record.Finish(new VekVariableFilletTool(
      nullptr, record.GetCurve(2), record.GetLaw<VekLaw>(0, 0, 1, "VekVariableFilletTool::Radius"),
      record.GetLaw<VekLaw>(1, 1, 0, "VekVariableFilletTool::Mapping")));
  tool->SetContinuityMode(isG1 == 1 ? VekVariableFilletTool::G1 : VekVariableFilletTool::Plain);
  return tool;
}
static const VekReplayLoader loader("VekVariableFilletTool", &VekLoadVekVariableFilletTool, kNewest);
