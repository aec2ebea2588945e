/*
 * Decides whether two places on a curve lying on a surface are within a tolerance of each other,
 * measured along the curve in the surface's parameter plane. The factories and the replay loader
 * turn their inputs into two curve parameters, which the operator keeps sorted as low_ and high_.
 * RunOperator checks them and stores the verdict of IsWithinTolerance in confusion_, which the
 * dumps, the record and the validation then use. That verdict goes from cheap tests to dear ones,
 * and the length of the curve is computed only when the others leave it open.
 */
#include "pelmora/comparison/VekConfusionPtOnPCrvPtOnPCrvCx2.h"

#include <algorithm>
#include <cmath>

#include "VekConfusionAnswer.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekLocked.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurParam.h"
#include "VekTolerance.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/mass/VekPCrvLengthUV.h"

VekConfusionPtOnPCrvPtOnPCrv::VekConfusionPtOnPCrvPtOnPCrv(VekGeoFactory* factory) : VekOzmOperator(factory) {}

VEK_CLASS_RECORD(VekConfusionPtOnPCrvPtOnPCrv, VekOzmOperator)

VekConfusionPtOnPCrvPtOnPCrvCx2::VekConfusionPtOnPCrvPtOnPCrvCx2(VekGeoFactory* factory,
                                                                 VekSoftwareConfiguration* configuration,
                                                                 const VekCrvParam& first, const VekCrvParam& second,
                                                                 const VekPCurve* curve, double tolerance)
    : VekConfusionPtOnPCrvPtOnPCrv(factory),
      low_(std::min(first, second)),
      high_(std::max(first, second)),
      curve_(const_cast<VekPCurve*>(curve)),
      tolerance_(tolerance),
      configuration_(configuration) {}

// The scale manager is looked up by this operator's address, so it has to go before that address
// can be reused.
VekConfusionPtOnPCrvPtOnPCrvCx2::~VekConfusionPtOnPCrvPtOnPCrvCx2() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

// Sorts again, since IsWithinTolerance counts on low_ not lying above high_, and drops the old
// answer, which belonged to the old places. The curve and the tolerance stay, so another
// RunOperator is enough to get the new answer.
void VekConfusionPtOnPCrvPtOnPCrvCx2::SetParams(const VekCrvParam& first, const VekCrvParam& second) {
  low_ = std::min(first, second), high_ = std::max(first, second);
  confusion_ = false;
}

// The return value is 0 on both ways out; the answer is in confusion_. It is cleared first, so a
// missing curve, or an error raised by the check, leaves false and not the answer of an earlier
// run.
int VekConfusionPtOnPCrvPtOnPCrvCx2::RunOperator() {
  confusion_ = false;
  if (VekReportIf(!VekIsGiven(curve_))) return 0;
  // This has to come before the tests: a comparison with NaN is false, so a NaN tolerance would
  // slip past the rejection of distant ends and count as confused on a line.
  VekRequireFinite(*this, "VekCrvParam", low_, high_, tolerance_);
  confusion_ = IsWithinTolerance();
  return 0;
}

// Lower bounds of the length can only reject and upper bounds can only accept, so each early
// return is final. What passes all of them is settled by the computed length.
bool VekConfusionPtOnPCrvPtOnPCrvCx2::IsWithinTolerance() const {
  const double span = high_ - low_;
  // Parameters this close on one arc are the same place whatever tolerance_ is, even 0. On
  // different arcs the test is skipped and the geometry decides.
  if (low_.GetArc() == high_.GetArc() && span < curve_->GetToleranceObject().MinLength()) return true;

  constexpr int kChords = 4;
  double places[kChords + 1][2];
  // Fills one of five places at the shares 0, 0.25, 0.5, 0.75 and 1 between low_ and high_. The
  // two ends use the given parameters themselves, so no rounding from the interpolation moves
  // them.
  const auto evaluate = [&](int i) {
    VekCrvParam param;
    param.SetParam(static_cast<double>(i) / kChords, low_, high_);
    const VekSurParam at = curve_->GetSurParam(i == 0 ? low_ : i == kChords ? high_ : param);
    at.GetParams(places[i][0], places[i][1]);
  };
  const auto measure = [&](int i, int k) {
    return std::hypot(places[k][0] - places[i][0], places[k][1] - places[i][1]);
  };
  // Only the ends are evaluated at first. No way between them is shorter than their straight
  // distance, so a distance above the tolerance rejects without touching the inner places.
  evaluate(0), evaluate(kChords);
  if (measure(0, kChords) > tolerance_) return false;
  // On a line that straight distance is the length itself, and it has just been found to be within
  // the tolerance.
  if (curve_->IsATypeOf(VekPLine::kType)) return true;

  {
    // The equations u and v are used only inside this block, while the lock is held.
    const VekLocked<const VekCurve> lock(curve_);
    const VekMathFunctionX *u = nullptr, *v = nullptr;
    curve_->GetEquationUV(u, v);
    // Gathers an upper bound of the speed in the parameter plane. If |u'| stays within 3 and |v'|
    // within 4, the speed is at most 5, and a span of 0.1 cannot be longer than 0.5.
    double speed = 0;
    for (const VekMathFunctionX* f : {u, v}) {
      // The derivative range is asked for only where the function reports option 0x20. Otherwise
      // an infinite range stands in, the bound becomes infinite, and the shortcut below does not
      // accept.
      const bool isBounded = f && VekMathNativeOptions(*f) & 0x20;
      const VekMathInterval image = isBounded ? f->EvalFirstDeriv(VekMathInterval(low_.GetParam(), high_.GetParam()))
                                              : VekMathInterval(0, HUGE_VAL);
      // A range can reach further below zero than above it: from -4 to 1 the largest speed is 4,
      // so both ends are compared by absolute value.
      speed = std::hypot(speed, std::max(std::fabs(image.GetMin()), std::fabs(image.GetMax())));
    }
    if (speed * span < tolerance_) return true;
  }

  // Catches a curve that leaves and comes back. With a tolerance of 1, ends 0.5 apart pass the
  // first test, but four chords of 0.5 add up to 2, and the curve is at least that long.
  double chain = 0;
  for (int i = 1; i < kChords; ++i) evaluate(i);
  for (int i = 0; i < kChords; ++i) chain += measure(i, i + 1);
  if (chain > tolerance_) return false;
  // Reached only when the bounds disagree. The last argument shrinks with the tolerance: for a
  // tolerance of 0.1 it is 0.001.
  VekPCrvLengthUV length(configuration_.Get(), low_, high_, curve_, 0.01 * tolerance_);
  length.Run();
  // A length equal to the tolerance still counts as confused. The speed bound above can be strict,
  // because a tie there merely falls through to this test.
  return tolerance_ >= length.GetLength();
}

// --- Factories

static VekConfusionPtOnPCrvPtOnPCrv* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekPointOnCurve& first, const VekPointOnCurve& second, double tolerance,
                                          VekSkillValue skill) {
  // The type test is what makes the static_cast below valid. A missing curve and a curve of
  // another kind raise the same error.
  const VekCurve* const curve = first.GetCurve();
  if (!curve || !curve->IsATypeOf(VekPCurve::kType))
    VekRaiseInput(VekGeoOpeInputError::InvalidSupport, "VekPointOnCurve", "VekPCurve", "CreateConfusionOnSurface");
  // The curves are compared by address, so an equal curve held in another object is refused.
  // Parameters mean nothing across two curves.
  if (second.GetCurve() != curve) VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "PointOnCurve", "VekCurve");
  VekCrvParam a, b;
  first.GetParam(a), second.GetParam(b);
  return VekFinishOperator(new VekConfusionPtOnPCrvPtOnPCrvCx2(factory, configuration, a, b,
                                                               static_cast<const VekPCurve*>(curve), tolerance),
                           skill);
}

static VekConfusionPtOnPCrvPtOnPCrv* Make(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          const VekPointOnEdgeCurve& first, const VekPointOnEdgeCurve& second,
                                          const VekPCurve* curve, double tolerance, VekSkillValue skill) {
  VekCrvParam a, b;
  // Each point has to yield a parameter on the given curve. If the first cannot, the second is not
  // asked and the error is raised at once.
  if (!first.GetParam(curve, a) || !second.GetParam(curve, b))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "PointOnCurve", "VekCurve");
  return VekFinishOperator(new VekConfusionPtOnPCrvPtOnPCrvCx2(factory, configuration, a, b, curve, tolerance), skill);
}

// Takes no skill and does not go through VekFinishOperator, so the caller gets the operator as
// constructed and has to run it. The replay loader uses this overload.
VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekCrvParam& first, const VekCrvParam& second,
                                                          const VekPCurve* curve, double tolerance) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return new VekConfusionPtOnPCrvPtOnPCrvCx2(factory, configuration, first, second, curve, tolerance);
}

// Missing pointers give nullptr, while points whose curves do not fit raise an error from Make;
// callers have to expect both.
VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekPointOnCurve* first, const VekPointOnCurve* second,
                                                          double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second)) return nullptr;
  return Make(factory, configuration, *first, *second, tolerance, skill);
}

// Works as the overload above but without a configuration, so the operator holds a null one.
VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory* factory, const VekPointOnCurve* first,
                                                       const VekPointOnCurve* second, double tolerance,
                                                       VekSkillValue skill) {
  if (VekReportMissing(first, second)) return nullptr;
  return Make(factory, nullptr, *first, *second, tolerance, skill);
}

VekConfusionPtOnPCrvPtOnPCrv* VekCreateConfusionOnSurface(VekGeoFactory* factory,
                                                          VekSoftwareConfiguration* configuration,
                                                          const VekPointOnEdgeCurve* first,
                                                          const VekPointOnEdgeCurve* second, const VekPCurve* curve,
                                                          double tolerance, VekSkillValue skill) {
  if (VekReportMissing(factory, first, second)) return nullptr;
  return Make(factory, configuration, *first, *second, curve, tolerance, skill);
}

// Also passes a null configuration; the two points are turned into parameters of the given curve
// by Make.
VekConfusionPtOnPCrvPtOnPCrv* CreateConfusionOnSurface(VekGeoFactory* factory, const VekPointOnEdgeCurve* first,
                                                       const VekPointOnEdgeCurve* second, const VekPCurve* curve,
                                                       double tolerance, VekSkillValue skill) {
  if (VekReportMissing(first, second)) return nullptr;
  return Make(factory, nullptr, *first, *second, curve, tolerance, skill);
}

// --- Record, replay and dumps

const VekString* VekConfusionPtOnPCrvPtOnPCrvCx2::GetOperatorId() { return VekIdOf<"VekConfusionPtOnPCrvPtOnPCrv">(); }

// Writes the sorted parameters, so "_StartParam" is the lower one even if the caller gave it
// second. The loader reads the same names in the same order, and sorting them again there changes
// nothing.
void VekConfusionPtOnPCrvPtOnPCrvCx2::WriteInput(VekOzmStream& stream) {
  VekGeometry* curve = curve_;
  stream.WriteGeometryZ9(&curve, 1, "_crv");
  stream.WriteCrvParam(low_, curve_, "_StartParam");
  stream.WriteCrvParam(high_, curve_, "_EndParam");
  VekConfusionAnswer::WriteTerms(stream, tolerance_, configuration_.Get());
}

void VekConfusionPtOnPCrvPtOnPCrvCx2::WriteOutput(VekOzmStream& stream) {
  VekConfusionAnswer::Write(stream, confusion_);
}

void VekConfusionPtOnPCrvPtOnPCrvCx2::DumpOutput(VekOzmOutput& out) {
  VekConfusionAnswer::Tell(out, confusion_, "curve !!! ");
}

void VekConfusionPtOnPCrvPtOnPCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekConfusionAnswer::Tell(out, VekConfusionAnswer::Read(stream), "curve !!! ");
}

uchar VekConfusionPtOnPCrvPtOnPCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  return VekConfusionAnswer::Validate(stream, out, confusion_);
}

// Rebuilds the operator from what WriteInput wrote. The curve is read and its type tested first,
// since both parameters are read against it; a wrong or missing geometry gives nullptr.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConfusionPtOnPCrvPtOnPCrv(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "_crv", "VekConfusionPtOnPCrvPtOnPCrv");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekPCurve::kType))) return nullptr;
  const auto* curve = VekReadAs<VekPCurve>(input.geometry);
  VekCrvParam first, second;
  double tolerance = 0;
  VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve, first, nullptr, "_StartParam");
  VekGeoQBRScaleManager::ReadCrvParam(input.scale.get(), stream, curve, second, nullptr, "_EndParam");
  VekSoftwareConfiguration* configuration = nullptr;
  VekConfusionAnswer::ReadTerms(input.scale.get(), stream, tolerance, configuration);
  // The unique_ptr owns the operator until HandOver takes it over.
  return input.HandOver(std::unique_ptr<VekConfusionPtOnPCrvPtOnPCrv>(
      VekCreateConfusionOnSurface(input.factory, configuration, first, second, curve, tolerance)));
}
static const VekReplayLoader loader("VekConfusionPtOnPCrvPtOnPCrv", &VekLoadVekConfusionPtOnPCrvPtOnPCrv, 1);
