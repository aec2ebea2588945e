/*
 * Approximates a curve or a set of functions by one spline within a tolerance. RunOperator makes
 * one or two attempts through Approximate, which gets the cutting and the function from the input,
 * lets RunEngine find a spline, moves it onto other knots where needed, and creates a curve if the
 * checks hold. An Attempt carries knots, poles and deviations between these steps. Options are
 * stored in members and read during the run, so they have to be set before it; result_ and
 * deviation_ hold the outcome.
 */
#include "pelmora/approximation/VekFrFApproxCurveCx2.h"

#include <algorithm>
#include <vector>

#include "VekApproxInputGeoInfo.h"
#include "VekFrFApprox2DCurveOnSupportFunc.h"
#include "VekFrFApproxCutting.h"
#include "VekFrFApproxUtility.h"
#include "VekFrFApproxXCx2.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekOzmVersionLevels.h"
#include "VekPNurbs.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekRequireFinite.h"

static constexpr int kUnlimited = 1 << 14, kUnlimitedEach = 16;  // arcs, and for each one of the input

// One attempt: its options, and the spline that results.
struct VekFrFApproxCurveCx2::Attempt {
  // The degree asked for; the one that was reached is in knots.
  int degree;
  double tolerance;
  int maxSegments = 0;
  std::unique_ptr<VekFrFApproxFunctionX> function;
  VekFrFApproxCutting cutting;
  VekKnotVector knots;
  std::vector<double> poles;
  double deviation = -1;
  // Above 0, the spline counts as leaving the support by more than the gap; Approximate decides
  // whether that is acceptable.
  double secondRatio = -1;
};

// The other constructors pack their input and delegate here. The smallest length starts out equal
// to the tolerance.
VekFrFApproxCurveCx2::VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           std::unique_ptr<VekApproxInputGeoInfo> input, double tolerance)
    : VekFrFApproxCurve(factory),
      configuration_(configuration),
      input_(std::move(input)),
      tolerance_(tolerance),
      minLength_(tolerance) {
  // The default limit on arcs follows the level of the configuration, so the same input can
  // succeed under one level and fail under another.
  maxSegments_ = GetOzmLevel(configuration, "") >= VekOzmVersionLevel_ApproxCrv_MaxArc_1024 ? 1024 : 64;
}

VekFrFApproxCurveCx2::VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekCurve* curve, const VekCrvLimits& limits, double tolerance,
                                           int inSpace)
    : VekFrFApproxCurveCx2(factory, configuration, std::make_unique<VekApproxInputGeoInfo>(curve, limits, inSpace != 0),
                           tolerance) {}

VekFrFApproxCurveCx2::VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathFunctionX* x, const VekMathFunctionX* y,
                                           const VekMathFunctionX* z, const VekMathInterval& interval, double tolerance)
    : VekFrFApproxCurveCx2(
          factory, configuration,
          std::make_unique<VekApproxInputGeoInfo>(std::vector<const VekMathFunctionX*>{x, y, z}, interval, nullptr),
          tolerance) {}

VekFrFApproxCurveCx2::VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathFunctionX* u, const VekMathFunctionX* v,
                                           const VekMathInterval& interval, VekSurface* support, double tolerance)
    : VekFrFApproxCurveCx2(
          factory, configuration,
          std::make_unique<VekApproxInputGeoInfo>(std::vector<const VekMathFunctionX*>{u, v}, interval, support),
          tolerance) {}

VekFrFApproxCurveCx2::VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekCivilCurveEvaluatorImp* evaluator, const VekMathInterval& interval,
                                           VekSurface* support, double tolerance)
    : VekFrFApproxCurveCx2(factory, configuration,
                           std::make_unique<VekApproxInputGeoInfo>(evaluator, interval, support), tolerance) {}

VekFrFApproxCurveCx2::~VekFrFApproxCurveCx2() {
  input_.reset();
  VekGeoQBRScaleManager::DeleteScaleManager(this);  // last: it may close the container of the input
}

void VekFrFApproxCurveCx2::SetMaximumDegree(int degree, bool minimizeArcs) {
  maxDegree_ = degree, minimizesArcs_ = minimizeArcs;
}

void VekFrFApproxCurveCx2::SetSideContinuity(int both) { side_ = left_ = right_ = both; }

// side_ keeps the weaker of the two ends, so 2 and 0 give 0. RunEngine uses it for the inner knots
// below degree 5.
void VekFrFApproxCurveCx2::SetSideContinuities(int left, int right) {
  left_ = left, right_ = right, side_ = std::min(left, right);
}

// The knots are copied, so the caller keeps its own. With keepMultiplicities 1 the degree is fixed
// to that of the knots and, from degree 5 on, the arc limit to their number of arcs. A later
// SetMaximumDegree overwrites the maximum again, so the order of calls matters.
void VekFrFApproxCurveCx2::SetKnotVector(const VekKnotVector* knots, int keepMultiplicities) {
  // Done before the copy so that an empty vector counts as none and the degree below stays as it
  // is.
  if (knots && knots->GetNumberOfArcs() == 0) knots = nullptr;
  knots_ = knots ? std::make_unique<VekKnotVector>(*knots) : nullptr;
  keepMultiplicities_ = keepMultiplicities;
  if (knots && keepMultiplicities == 1) {
    minDegree_ = maxDegree_ = knots->GetDegree();
    if (maxDegree_ >= 5) maxSegments_ = knots->GetNumberOfArcs();
  }
}

// Gives 0 on success and 1 on failure; after a failure result_ is null.
int VekFrFApproxCurveCx2::RunOperator() {
  result_ = nullptr, deviation_ = -1;
  if (VekReportIf(!GetFactory() || !input_ || !input_->IsComplete())) return 1;
  VekRequireFinite(*this, "VekMathInterval", input_->GetDomain().GetMin(), input_->GetDomain().GetMax(), tolerance_);
  // -1 stands for a degree that was not set.
  const int degree = maxDegree_ == -1 ? 5 : maxDegree_;
  // Unless few arcs matter more, degree 5 gets a first try under strict checks. With a maximum
  // degree of 8, the run at degree 8 takes place only if that try fails.
  if (!minimizesArcs_ && degree > 5 && Approximate(5, false)) return 0;
  return Approximate(degree, true) ? 0 : 1;
}

// isFinal sets how strict the checks are. An earlier attempt is dropped when it misses the
// tolerance or leaves the support, as another one follows. The last attempt may hand out a spline
// beyond the tolerance, so callers have to look at the deviation.
bool VekFrFApproxCurveCx2::Approximate(int degree, bool isFinal) {
  const VekTolerance& lengths = GetModelTolerance();
  VekFrFApproxCutting cutting = input_->CreateCutting(lengths);
  const double low = input_->GetDomain().GetMin(), high = input_->GetDomain().GetMax();
  if (firstCuts_.Size() + preferredCuts_.Size() > 0) {
    // The candidates are read before the cutting is replaced and are then given to Watch;
    // otherwise the breaks of the input would be lost with the old cutting.
    std::vector<double> breaks = cutting.GetCandidates(low, high);
    cutting = VekFrFApproxCutting::BuildCuttingFromCuts({firstCuts_.begin(), firstCuts_.end()},
                                                        {preferredCuts_.begin(), preferredCuts_.end()}, lengths);
    cutting.Watch(std::move(breaks));
  } else if (doubleInsertion_ && maxSegments_ > 0) {  // room for an arc across every break
    // This changes the member, so the higher limit also holds for the check on arcs at the end and
    // for later attempts.
    maxSegments_ = std::max(maxSegments_, cutting.GetArcsForBridges(low, high));
  }
  Attempt attempt{.degree = degree,
                  .tolerance = tolerance_,
                  .function = input_->CreateFunction(toleranceIn3D_),
                  .cutting = std::move(cutting),
                  .knots = VekKnotVector(degree),
                  .poles = {}};
  attempt.function->SetInternalMinLength(minLength_);

  VekFrFApprox2DCurveOnSupportFunc* onSupport = nullptr;
  bool checksInput = false;
  const double gap = lengths.Resolution();
  if (input_->GetSupport()) {
    const int level = GetOzmLevel(configuration_.Get(), "VekFrFApproxCurveCx2::Initialize");
    // The cast relies on CreateFunction giving this type whenever the input has a support.
    onSupport = static_cast<VekFrFApprox2DCurveOnSupportFunc*>(attempt.function.get());
    // Below this level no gap is set: GetInputGap stays at -1 and SecondaryErrorRatio gives -1 for
    // any value.
    if (level >= VekOzmVersionLevel_ApproxCurve_CheckPCurveWithinSupport) {
      onSupport->SetSupportGap(gap);
      checksInput = level >= VekOzmVersionLevel_ApproxCurve_InputPCurveGap;
    }
  }

  attempt.maxSegments = maxSegments_;
  // 0 means no limit to the caller, but the engine still gets a number: 100 candidates give
  // max(16384, 1600) = 16384, and 2000 give 32000.
  if (maxSegments_ == 0) {
    const size_t arcs = attempt.cutting.GetCandidates(low, high).size();
    attempt.maxSegments = std::max(kUnlimited, kUnlimitedEach * static_cast<int>(arcs));
  }

  // Knots that are not the engine's own are reached by a fit to a spline that is nearer to the input than the
  // tolerance.
  const bool needsFit =
      knots_ || (degree >= 3 && degree < 5) || (degree >= 5 && innerContinuity_ > VekFrFApproxXCx2::kMostContinuity);
  // tolerance_ itself stays, so the checks at the end use the caller's figure: with 0.01 the
  // engine works to 0.0025, and the moved spline is judged against 0.01.
  if (needsFit) attempt.tolerance /= 4;
  if (!RunEngine(attempt)) return false;
  // The target is built from the attempt before the move replaces its knots. A single arc has no
  // inner knots to change, so it is moved only onto knots that the caller gave.
  if (knots_ || (needsFit && attempt.knots.GetNumberOfArcs() > 1)) MoveOntoKnots(attempt, GetTargetKnots(attempt));
  deviation_ = attempt.deviation;

  // Outside the support only where the input is, too.
  const double inputGap = onSupport ? onSupport->GetInputGap() : -1;
  // A spline outside the support can pass in the last attempt only and, with checksInput, only if
  // the input is outside by at least the gap as well.
  if (attempt.secondRatio > 0) {
    if (!isFinal || (checksInput && gap > inputGap)) return false;
  } else {
    // The spline itself is no problem here, but an input without a curve behind it still fails
    // when it strays by the gap or more.
    if (checksInput && inputGap >= gap && !input_->HasCurve()) return false;
    if (!isFinal && deviation_ > tolerance_) return false;
  }
  // Checked on the final knots, since the move may have changed both the arcs and the degree. A
  // limit of 0 is not applied.
  const int arcs = attempt.knots.GetNumberOfArcs();
  if ((maxSegments_ != 0 && arcs > maxSegments_) || (degree != 0 && attempt.knots.GetDegree() > degree)) return false;
  // Breaks that were kept on request may be less smooth; without that request, the inner
  // continuity is a condition for success.
  if (!keepsBreaks_ && !attempt.knots.IsContinuousOnDomain(innerContinuity_, 1, arcs)) return false;
  result_ = CreateResult(attempt);
  return result_ != nullptr;
}

// Runs the engine and copies its knots, poles and deviations into the attempt. If the engine
// fails, these keep their former values.
bool VekFrFApproxCurveCx2::RunEngine(Attempt& attempt) {
  const VekMathInterval& domain = input_->GetDomain();
  VekFrFApproxXCx2 engine(GetModelTolerance(), *attempt.function, attempt.cutting, domain.GetMin(), domain.GetMax());
  engine.SetTolerance(attempt.tolerance);
  // Below degree 3 a single segment is asked for, whatever the limit.
  engine.SetDegreeAndSegments(attempt.degree, attempt.degree < 3 ? 1 : attempt.maxSegments);
  if (maxSegments_ == 0 && attempt.degree >= 3) engine.SetMoreSegments();
  // The minimum is kept between 1 and the degree of this attempt: a minimum of 6 becomes 5 when
  // degree 5 is tried first.
  engine.SetMinDegree(std::min(std::max(minDegree_, 1), attempt.degree));
  const int ends = attempt.degree < 3 ? 0 : 1;
  // Below degree 5 innerContinuity_ is not used here; for degrees 3 and 4 it comes in later, with
  // the target knots. At degree 3, side_ 2 gives 2 and side_ -1 gives 1.
  const int inner = attempt.degree >= 5 ? innerContinuity_ : side_ >= 0 && !keepsBreaks_ ? side_ : 1;
  engine.SetContinuities(inner, left_ >= 0 ? left_ : ends, right_ >= 0 ? right_ : ends);
  if (keepsBreaks_) doubleInsertion_ ? engine.SetSingleInsertionFallback() : engine.SetKeepBreaks();
  if (!engine.Run()) return false;
  attempt.knots = engine.GetKnotVectorAndPoles(attempt.poles);
  // The engine may return more arcs than the limit; raising it keeps GetTargetKnots from being
  // held to fewer than were already found.
  attempt.maxSegments = std::max(attempt.maxSegments, attempt.knots.GetNumberOfArcs());
  attempt.deviation = engine.GetDeviation();
  attempt.secondRatio = engine.GetMaxSecondRatio();
  return true;
}

// Those that the caller gave, over the same parameters; else as smooth as the degree allows.
VekKnotVector VekFrFApproxCurveCx2::GetTargetKnots(const Attempt& attempt) const {
  const VekKnotVector& found = attempt.knots;
  if (!knots_)
    return VekFrFApproxUtility::BuildTargetKnotVector(*attempt.function, found, attempt.poles, attempt.degree,
                                                      std::max(innerContinuity_, VekFrFApproxXCx2::kMostContinuity),
                                                      keepsBreaks_, 0.7 * tolerance_, attempt.maxSegments);
  VekKnotVector target = found;
  const double low = found.GetKnots()[0], high = found.GetKnots()[found.GetNumberOfArcs()];
  const double from = knots_->GetKnots()[0], to = knots_->GetKnots()[knots_->GetNumberOfArcs()];
  // A linear map takes the caller's range onto the one found. Knots from 1 to 3 on a domain from
  // 10 to 14 give the factor 2 and the shift 10 - 2 * 1 = 8, so 1 goes to 10 and 3 to 14. The
  // given knots must span more than a single value.
  const double factor = (high - low) / (to - from);
  target.Set(*knots_, factor, low - factor * from, GetModelTolerance());
  return target;
}

// The nearest spline on other knots, and how far it lies from the input.
void VekFrFApproxCurveCx2::MoveOntoKnots(Attempt& attempt, const VekKnotVector& target) {
  // An end that was not set counts as 1, and more than 2 is cut to 2. The first number returned
  // replaces the engine's deviation, which belonged to the old knots.
  attempt.deviation = VekFrFApproxUtility::ChangeKnotVector(target, left_ < 0 ? 1 : std::min(left_, 2),
                                                            right_ < 0 ? 1 : std::min(right_, 2), *attempt.function,
                                                            attempt.knots, attempt.poles)[0];
}

// On a support the poles are pairs of u and v and go to the factory as they are. In space they are
// a flat row of x, y and z, so 12 numbers make 4 points.
VekCurve* VekFrFApproxCurveCx2::CreateResult(const Attempt& attempt) {
  if (input_->GetSupport())
    return GetFactory()->CreatePNurbs(attempt.knots, 0, attempt.poles.data(), nullptr, input_->GetSupport());
  VekMathSetOfPoints points(static_cast<int>(attempt.poles.size()) / 3);
  for (int i = 0; i < points.GetSize(); ++i)
    points[i] = VekMathPoint(attempt.poles[3 * i], attempt.poles[3 * i + 1], attempt.poles[3 * i + 2]);
  return GetFactory()->CreateNurbsCurve(attempt.knots, 0, points, nullptr);
}
