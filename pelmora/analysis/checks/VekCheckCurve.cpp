/*
 * Checks one curve for too small a size, arcs of uneven speed, vanishing tangents, bad edge curve
 * mappings and self-crossings, and keeps the outcome as flags in found_. The constructor and
 * SetEdgeCurveLimits fix the range in limits_, so these and the mode switches must come before
 * Run. Run reduces the range to one turn and then calls the checks in a fixed order. Text goes to
 * out_ during the checks, whereas the counts and GetCheckResult are derived from found_ and have a
 * meaning only after Run.
 */
#include "pelmora/analysis/VekCheckCurve.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

#include "MinimizeFunctionX.h"
#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoObIntError.h"
#include "VekGeometryChecker.h"
#include "VekGuard.h"
#include "VekHoldsBetween.h"
#include "VekLocked.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSearchAttributes.h"
#include "VekSearchedPart.h"
#include "VekSetOfPointsMapX.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEquationSquareNormDerivCrv.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRequireFinite.h"

VekCheckCurve::VekCheckCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve)
    : VekOzmOperator(factory), curve_(curve), configuration_(configuration) {
  if (curve_)
    curve_->GetLimits(limits_);
  else
    VekOzmnull();
}
VekCheckCurve::~VekCheckCurve() = default;

void VekCheckCurve::SetConsoleOutput() { out_ = &VekOzmOutput::GetOut(); }

// Narrows the range to the stretch between two points and keeps them for CheckEdgeCurve, which
// compares nothing without them. On a curve of another type the call has no effect.
void VekCheckCurve::SetEdgeCurveLimits(VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end) {
  if (!curve_ || !curve_->IsATypeOf(VekEdgeCurve::kType)) return;
  if (!start || !end) return VekOzmnull();
  start_ = start, end_ = end;
  VekCrvParam low, high;
  start->GetParam(curve_, low);
  end->GetParam(curve_, high);
  limits_ = VekCrvLimits(low, high, 1);
}

// Without an output nothing is printed, yet the callers still record their findings.
template <class... Texts>
void VekCheckCurve::Tell(const Texts&... texts) const {
  if (out_) (*out_ << ... << texts);
}

// Hands over each arc with its limits already cut to limits_, so the first and last may be
// partial. With arcs ending at 10, 20 and 30 and a range of 5 to 25, visit gets 5 to 10, 10 to 20
// and 20 to 25.
template <class Visit>
void VekCheckCurve::VisitArcs(const Visit& visit) const {
  double low, high;
  int first, last;
  limits_.GetLocalExtremities(low, high, first, last);
  for (int arc = first; arc <= last; ++arc) {
    VekCrvLimits limits = curve_->GetArcLimits(arc);
    if (!limits.IsEmpty() && limits.SetToIntersection(limits_) == 0) visit(arc, limits);
  }
}

// A result of 0 means that the checks could not be carried out, not that the curve is bad;
// findings are read from the counters.
int VekCheckCurve::Run() {
  Initialize();
  if (VekReportIf(!VekIsGiven(curve_) || !GetFactory())) return 0;
  VekRequireFinite(*this, "VekCrvLimits", limits_);
  const VekLocked<const VekCurve> locked(curve_);
  limits_ = VekGetOneTurn(*curve_, limits_);
  const int level = GetOzmLevel(configuration_.Get(), "VekCheckCurve");
  const bool isPLine = curve_->IsATypeOf(VekPLine::kType);
  found_.isTooSmall = VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), limits_.GetLow(),
                                                   limits_.GetHigh(), curve_, GetFactory()->GetResolution(), 0);
  if (isThorough_) VisitArcs([this](int arc, const VekCrvLimits& limits) { CheckArc(arc, limits); });
  if (!isPLine || level < VekOzmVersionLevel_CheckCurve_OptimPLine) CheckTangents();
  if (isThorough_ && curve_->IsATypeOf(VekEdgeCurve::kType)) {
    if (checksEdgeGap_ && !CheckMaxGap()) return 0;
    // A failed edge curve ends the run with 1, so the crossings and the advanced checks are left
    // out.
    if (!CheckEdgeCurve()) return 1;
  }
  if (!isPLine && curve_->IsATypeOf(VekPCurve::kType)) CheckCrossings();
  if (isAdvanced_) RunAdvanced();
  return 1;
}

namespace {
// Square speeds along one arc, and that of its mean speed. On a surface both are measured in the parameter plane.
struct Speeds {
  // Looks at the start, middle and end first and leaves squares empty when one of them is slow or
  // two neighbours coincide; callers must allow for that. The ratios divide by count - 1, so count
  // must be at least 2; with 6 they are 0, 0.2 and so on up to 1.
  Speeds(const VekCurve& curve, const VekCrvLimits& limits, int count) {
    const bool isOnSurface = curve.IsATypeOf(VekPCurve::kType);
    const auto eval = [&](double ratio, VekMathPoint& point, VekMathVector& d1) {
      VekCrvParam param;
      param.SetParam(ratio, limits.GetLow(), limits.GetHigh());
      if (!isOnSurface) {
        curve.Eval(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &point, &d1);
        return;
      }
      VekSurParam place;
      VekMathVector2D d;
      static_cast<const VekPCurve&>(curve).EvalUV(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &d);
      point.SetCoord(place.GetParamU(), place.GetParamV(), 0);
      d1.SetCoord(d[0], d[1], 0);
    };
    const VekTolerance& tolerance = curve.GetToleranceObject();
    VekMathPoint p[3];
    VekMathVector d[3];
    for (int i = 0; i < 3; ++i) {
      eval(0.5 * i, p[i], d[i]);
      if (d[i].SquareNorm() < tolerance.SquareMinLength()) return;
    }
    for (const int i : {0, 1})
      if (VekMathVector(p[i], p[i + 1]).SquareNorm() < tolerance.SquareEpsg()) return;
    constexpr int kSteps = 32;  // their mean is right for a helix of many turns, too, whose chords are short
    double mean = 0;
    // Each step takes the middle of its interval: the first ratio is 0.5 / 32 = 0.015625, the last
    // 0.984375.
    for (int i = 0; i < kSteps; ++i) {
      eval((i + 0.5) / kSteps, p[0], d[0]);
      mean += d[0].Norm() / kSteps;
    }
    squareMean = mean * mean;
    for (int i = 0; i < count; ++i) {
      VekMathPoint point;
      VekMathVector d1;
      eval(static_cast<double>(i) / (count - 1), point, d1);
      squares.push_back(d1.SquareNorm());
    }
  }
  std::vector<double> squares;  // empty: too short, or standing still, to say anything
  double squareMean = 0;
};
}  // namespace

// Six samples decide on a warning, thirty on an error. The finer look depends on a flag shared by
// all arcs, so after one uneven arc the later ones get it too.
void VekCheckCurve::CheckArc(int arc, const VekCrvLimits& limits) {
  if (VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), limits.GetLow(), limits.GetHigh(), curve_,
                                   GetFactory()->GetResolution(), 0)) {
    found_.hasShortArc = true;
    Tell("WARNING : Arc number ", arc, " too short\n");
    return;
  }
  // Splines on surfaces are expected to run evenly.
  const bool isPSpline = curve_->IsATypeOf(VekPSpline::kType);
  // The bounds apply to squares: 0.01 and 4 allow speeds from 0.1 to 2 times the mean, 0.7 and 1.5
  // about 0.84 to 1.22 times.
  const double least = isPSpline ? 0.7 : 0.01, most = isPSpline ? 1.5 : 4;
  const Speeds few(*curve_, limits, 6);
  for (const double square : few.squares) {
    if (square >= least * few.squareMean && square <= most * few.squareMean) continue;
    found_.isUnevenlyParametrised = true;
    Tell("WARNING : Bad parameterization on arc ", arc, "  Distortion = ", std::sqrt(square / few.squareMean), "\n");
  }
  if (!found_.isUnevenlyParametrised) return;
  const Speeds many(*curve_, limits, 30);
  if (many.squares.empty()) return;
  const auto [min, max] = std::minmax_element(many.squares.begin(), many.squares.end());
  // Squares again, so 100 stands for a speed ratio of 10: squares of 0.04 and 9 differ by a factor
  // of 225 and fail, while 1 and 64 pass. A minimum of zero needs no special case, as nothing is
  // divided by it.
  if (*max <= 100 * *min) return;
  found_.isBadlyParametrised = true;
  Tell("ERROR : Bad parameterization on arc ", arc, "\n  Max Distortion = ", std::sqrt(*max / few.squareMean),
       "\n  Min Distortion = ", std::sqrt(*min / few.squareMean), "\n");
}

// Searches the range for minima of the square speed and reports the first one found, unless the
// surface under the curve explains it. No minimum means no finding.
void VekCheckCurve::CheckTangents() {
  if (limits_.GetHighParam() <= limits_.GetLowParam()) return;
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  // Parameters are lengths, so speeds are about 1; a curve that is slow all along only has other parameters.
  double usual = 0;
  for (const double share : kVekShares) {
    VekCrvParam param;
    param.SetParam(share, limits_);
    usual = std::max(usual, curve_->EvalFirstDeriv(param).SquareNorm());
  }
  const VekEquationSquareNormDerivCrv speed(configuration_.Get(), curve_, tolerance);
  // The limit scales with slow curves: a largest square speed of 0.04 gives 4e-8, while anything
  // from 1 upwards gives 1e-6, which is a speed of 0.001.
  VekMathAttrDoubleValue limit(AttrFunctionXLimitValue, 1e-6 * std::min(1., usual));
  VekMathAttrString best(AttrFunctionXAbsoluteExtremum), method(AttrFunctionXDiscretizationMethod);
  VekSearchAttributes search(tolerance, 0);
  search.list.AddAttribute(limit);
  search.list.AddAttribute(best);
  search.list.AddAttribute(method);
  VekMathSetOfPointsND minima(1);
  MinimizeFunctionX(speed, VekMathInterval(limits_.GetLowParam(), limits_.GetHighParam()), minima, &search.list,
                    configuration_.Get());
  if (minima.GetNumberOfPoints() == 0) return;
  const VekCrvParam place = curve_->CreateParam(minima[0][0]);
  if (curve_->IsATypeOf(VekPCurve::kType)) {
    // At a pole of its surface a curve may stand still in space.
    const auto* pcurve = static_cast<const VekPCurve*>(curve_);
    VekMathVector Su, Sv;
    const VekSurParam onSurface = pcurve->GetSurParam(place);
    pcurve->GetSurface()->EvalFirstDeriv(onSurface, Su, Sv);
    if (std::min(Su.SquareNorm(), Sv.SquareNorm()) < tolerance.SquareAngleEpsilon()) return;
  }
  found_.hasNullTangent = true;
  found_.nullTangent = place.GetParam();
  Tell("ERROR : Tangent null at global parameter ", found_.nullTangent, "\n");
}

// Nested edge curves come first, each with a VekCheckCurve of its own over the same stretch, and
// only then the mapping of this one. False makes Run stop; without both end points the result is
// true.
bool VekCheckCurve::CheckEdgeCurve() {
  auto* edgeCurve = static_cast<VekEdgeCurve*>(curve_);
  const double resolution = GetFactory()->GetResolution(), gap = edgeCurve->GetMaxGap();
  if (!start_ || !end_) return true;

  VekEdgeCurveIterator iterator(edgeCurve);
  while (VekCurve* const member = iterator.Next()) {
    if (!member->IsATypeOf(VekEdgeCurve::kType)) continue;
    auto* nested = static_cast<VekEdgeCurve*>(member);
    VekPointOnEdgeCurve* ends[2] = {start_, end_};
    for (VekPointOnEdgeCurve*& end : ends) {
      VekCrvParam param;
      end->GetParam(nested, param);
      end = GetFactory()->CreatePointOnEdgeCurve(nested, param, nested);
    }
    VekCheckCurve check(GetFactory(), nullptr, nested);
    check.SetEdgeCurveLimits(ends[0], ends[1]);
    // The error is held back until the temporary points are removed; raised at once, it would
    // leave them in the factory.
    VekError* const error = VekGuard([&] { check.Run(); });
    for (VekPointOnEdgeCurve* end : ends) GetFactory()->Remove(end);
    if (error) error->raise();
    if (check.GetNumberOfErrors() == 0) continue;
    found_.hasEdgeCurveError = true;
    return false;
  }
  // The bound is the declared gap plus one percent, but at least the resolution: with a resolution
  // of 0.001, a gap of 0.01 gives 0.0101 and a gap of 0.0002 gives 0.001.
  if (edgeCurve->CheckReportAndMapping(start_, end_, std::max(1.01 * gap, resolution))) return true;
  Tell("WARNING: Check Report And Mapping EdgeCurve KO CONTACT ZPV la oui ****\n");
  return false;
}

// Looks for a pair of mapped points as far apart as the declared gap and prints the first. A gap
// above the resolution is told but not counted; false means that a map could not be made.
bool VekCheckCurve::CheckMaxGap() const {
  const auto* edgeCurve = static_cast<const VekEdgeCurve*>(curve_);
  const VekCurve* const reference = edgeCurve->GetRefCurve();
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  const double gap = edgeCurve->GetMaxGap();
  if (gap <= GetFactory()->GetResolution()) return true;
  Tell("WARNING: Max Gap (", gap, ") bigger than resolution \n");
  VekEdgeCurveIterator iterator(edgeCurve);
  while (VekCurve* const member = iterator.Next()) {
    if (member == reference) continue;
    const std::unique_ptr<VekMapX> map(edgeCurve->CreateMapX(reference, member));
    if (VekReportIf(!map)) return false;
    if (!map->IsATypeOf(VekMapXSetOfPoints)) continue;
    const std::unique_ptr<VekMathSetOfPointsND> pairs(
        static_cast<const VekSetOfPointsMapX&>(*map).CreateMathSetOfPointsND());
    for (int i = 0; i < pairs->GetNumberOfPoints(); ++i) {
      const double* const pair = (*pairs)[i];
      const double distance = reference->EvalPoint(reference->CreateParam(pair[0]))
                                  .DistanceTo(member->EvalPoint(member->CreateParam(pair[1])));
      // A pair may fall short of the declared gap by Epsg and still be taken as the place where it
      // occurs.
      if (distance < gap - tolerance.Epsg()) continue;
      Tell("Max Gap found between RefCrv(", reference->GetPersistentTag(), ") and Curve(", member->GetPersistentTag(),
           ") on params: RefPar = ", pair[0], "; CoCrvPar = ", pair[1], "\n");
      return true;
    }
  }
  return true;
}

// Each flag counts once however many arcs set it, so the result is at most 5. GetCheckResult sizes
// its array by this count, so a new error flag has to be added here as well.
int VekCheckCurve::GetNumberOfErrors() const {
  return found_.isTooSmall + found_.hasNullTangent + found_.hasEdgeCurveError + found_.hasBadGeometry +
         found_.isBadlyParametrised;
}
int VekCheckCurve::GetNumberOfWarnings() const { return found_.hasShortArc + found_.isUnevenlyParametrised; }

// Returns as many errors as are counted, or null for none. The array and its errors are allocated
// here and not kept, so they pass to the caller.
VekError** VekCheckCurve::GetCheckResult(int& count) const {
  count = GetNumberOfErrors();
  if (count == 0) return nullptr;
  auto** const errors = new VekError*[count];
  int n = 0;
  // Only two flags have an error of their own; the others are filled up with number 13. A curve
  // that is too small and has bad geometry gives 14, then 13.
  if (found_.isTooSmall) errors[n++] = new VekGeoObIntError(14, "GeoObIntCurveToSmall");
  if (found_.hasNullTangent) {
    char where[32];
    std::snprintf(where, sizeof where, "%g", found_.nullTangent);
    errors[n] = new VekGeoObIntError(17, "GeoObIntNullTangentCurve");
    errors[n++]->SetParameters(1, where);
  }
  while (n < count) errors[n++] = new VekGeoObIntError(13, "GeoObIntBadGeometry");
  return errors;
}

VekCheckCurve* VekCreateCheckCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                   const VekCurve* curve) {
  if (VekReportMissing(factory, curve)) return nullptr;
  return new VekCheckCurve(factory, configuration, const_cast<VekCurve*>(curve));
}

// Called by packs of geometry.
static VekGeometryChecker::Findings Check(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          VekCurve* curve, VekOzmOutput& out, bool advanced) {
  VekCheckCurve check(factory, configuration, curve);
  check.SetOutput(out);
  if (advanced) check.SetAdvancedMode();
  check.Run();
  return {check.GetNumberOfErrors(), check.GetNumberOfWarnings()};
}
// Built during static initialisation; nothing else here refers to Check.
static const VekGeometryChecker checker(static_cast<VekGeometryChecker::CheckCurve>(&Check));
