/*
 * Decides whether two stretches of curves coincide within a tolerance, and gives the largest
 * squared gap and, on request, pairs of matching parameters. RunOperator resets the results,
 * ComputeConfusion chooses between a test of straight lines, samples at equal ratios and a walk
 * along both curves, and Verify then refuses stretches that are points. These steps share
 * stretches_, tolerance_, maxSquareGap_ and the caller's mapping_. The mapping is filled first,
 * then converted to edge curves, then thinned, each step reading what the last one left. For
 * curves that part, farPairs_ can keep a place that shows it.
 */
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekConfusionWalk.h"
#include "VekCurveStretch.h"
#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekLine.h"
#include "VekLocked.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekFunctionDistCrvCrv.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

constexpr double kGapUnset = 1e13;    // times a squared epsilon: what the gap is before a run
constexpr double kFarReach = 10;      // tolerances: how far a place is looked for where the curves are apart
constexpr double kNearlyApart = 0.5;  // of what is allowed
// Mappings of 1000 pairs or more are left as they are.
constexpr int kMostPairsToThin = 999;
constexpr double kPairAccuracy = 0.1;  // of the resolution: what the neighbours of a pair give as well

// A VekPLine counts as straight only if its surface is represented by a plane, since a line in the
// parameters of a curved surface may bend in space. Callers rely on this to judge whole stretches
// by their ends.
bool IsStraight(const VekCurve* curve) {
  if (curve->IsATypeOf(VekLine::kType)) return true;
  if (!curve->IsATypeOf(VekPLine::kType)) return false;
  return static_cast<const VekPLine*>(curve)->GetSurface()->GetRepresentation()->IsATypeOf(VekPlane::kType);
}

void AddPair(VekMathSetOfPointsND& pairs, double t1, double t2) {
  const double pair[2] = {t1, t2};
  pairs.AddPoint(pair);
}

// Reports a missing point and falls back on a default parameter, because the constructor needs the
// parameters in its initialisers, before its body can test the points.
VekCrvParam GetParamOf(const VekPointOnCurve* point) {
  VekCrvParam param;
  if (point)
    point->GetParam(param);
  else
    VekOzmnull();
  return param;
}

}  // namespace

// --- Making

VekConfusionCrvCrvCx2::VekConfusionCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekCurve* curve1, const VekCurve* curve2, double tolerance,
                                             const VekCrvParam& start1, const VekCrvParam& end1,
                                             const VekCrvParam& start2, const VekCrvParam& end2,
                                             const VekEdgeCurve* edgeCurve1, const VekEdgeCurve* edgeCurve2)
    : VekConfusionCrvCrv(factory),
      stretches_{{start1, end1, nullptr, edgeCurve1}, {start2, end2, nullptr, edgeCurve2}},
      configuration_(configuration) {
  // Init has to come first, because SetCurves reads the level_ that it sets.
  Init(configuration, tolerance);
  SetCurves(curve1, curve2);
}

VekConfusionCrvCrvCx2::VekConfusionCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekPointOnCurve* start1, const VekPointOnCurve* end1,
                                             const VekPointOnCurve* start2, const VekPointOnCurve* end2,
                                             const double& tolerance)
    : VekConfusionCrvCrv(factory),
      stretches_{{GetParamOf(start1), GetParamOf(end1)}, {GetParamOf(start2), GetParamOf(end2)}},
      configuration_(configuration) {
  Init(configuration, tolerance);
  // If a point is missing the curves stay unset, and RunOperator then ends at its first test with
  // reset results.
  if (!start1 || !end1 || !start2 || !end2) return;
  // Both ends of a stretch must refer to the same curve object; two objects of equal shape are
  // refused, as the pointers are compared.
  if (end1->GetCurve() != start1->GetCurve() || end2->GetCurve() != start2->GetCurve())
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPointOnCurve", "VekCurve");
  SetCurves(start1->GetCurve(), start2->GetCurve());
}

VekConfusionCrvCrvCx2::~VekConfusionCrvCrvCx2() = default;

void VekConfusionCrvCrvCx2::Init(VekSoftwareConfiguration* configuration, double tolerance) {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
  level_ = static_cast<short>(GetOzmLevel(configuration, "VekConfusionCrvCrvCx2::Init"));
  // From this level on, tolerance_ is Epsg wider than the tolerance given. The margin is kept
  // apart so that SetTolerance and CheckSampledConfusion can add the same amount to a new
  // tolerance.
  margin_ = level_ >= VekOzmVersionLevel_InclusionAndConfusion_AddEpsToTol ? GetModelTolerance().Epsg() : 0;
  tolerance_ = tolerance + margin_;
  VekConfusionCrvCrvCx2::ResetResults();
}

void VekConfusionCrvCrvCx2::SetCurves(const VekCurve* curve1, const VekCurve* curve2) {
  const VekCurve* const curves[2] = {curve1, curve2};
  for (const int i : {0, 1}) {
    // The reference makes the loop below replace the curve stored in the stretch. Edge curves that
    // refer to edge curves are followed down to the first curve of another kind, while the
    // edgeCurve of the stretch stays as given.
    const VekCurve*& curve = stretches_[i].curve = curves[i];
    // An edge curve has the parameters of its reference curve.
    while (level_ >= VekOzmVersionLevel_General_Perfo_R20SP5 && curve && curve->IsATypeOf(VekEdgeCurve::kType))
      curve = static_cast<const VekEdgeCurve*>(curve)->GetRefCurve();
  }
}

// --- Options and results

void VekConfusionCrvCrvCx2::SetDefaultOptions() {
  confusionTest_ = verificationTest_ = extremityTest_ = onlyPropagation_ = true;
  reducedStep_ = detectsInvalid_ = false;
  mapping_ = nullptr;
}

int VekConfusionCrvCrvCx2::ResetResults() {
  confusion_ = unverified_ = false;
  // Until a route has measured a gap, GetMaxGap returns the root of this large value, which can't
  // be mistaken for a close match. Options, mapping and far pairs are not touched here.
  maxSquareGap_ = GetModelTolerance().SquareEpsg() * kGapUnset;
  return 0;
}

// Keeps the caller's pointer, so the set must outlive the runs that fill it. Null turns the
// mapping off, and so does a set whose dimension is not 2.
void VekConfusionCrvCrvCx2::FillParamMapping(VekMathSetOfPointsND* pairs) {
  const bool isUsable = !pairs || pairs->GetDimension() == 2;
  mapping_ = isUsable ? pairs : nullptr;
  if (!isUsable)
    VekGetDebugTrace() << "Error in VekConfusionCrvCrvCx2::FillParamMapping, oParamMapping should\n"
                          "have dimension 2\n";
}

double VekConfusionCrvCrvCx2::GetMaxGap() const { return std::sqrt(maxSquareGap_); }

void VekConfusionCrvCrvCx2::SetParams(const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                                      const VekCrvParam& end2) {
  stretches_[0].start = start1, stretches_[0].end = end1;
  stretches_[1].start = start2, stretches_[1].end = end2;
}

// Also drops the mapping and the last answer, as they belong to the old tolerance. A caller who
// wants pairs from the next run must call FillParamMapping again.
void VekConfusionCrvCrvCx2::SetTolerance(double tolerance) {
  tolerance_ = tolerance + margin_;
  mapping_ = nullptr;
  confusion_ = false;
}

// --- The run

int VekConfusionCrvCrvCx2::RunOperator() {
  if (VekReportIf(!VekIsGiven(stretches_[0].curve) || !VekIsGiven(stretches_[1].curve))) return ResetResults();
  VekRequireFinite(*this, "VekCrvParam", stretches_[0].start, stretches_[0].end, stretches_[1].start, stretches_[1].end,
                   tolerance_);
  const VekLocked<const VekCurve> locked[] = {stretches_[0].curve, stretches_[1].curve};
  // Earlier answers are cleared only after the parameters have passed the test for finite values.
  ResetResults();
  ComputeConfusion();
  // Keeps the answer from before Verify, so that a match refused because a stretch is a point can
  // be told from curves that are apart.
  unverified_ = confusion_;
  degenerate_ = 0;
  if (confusion_ && verificationTest_) Verify();
  return 0;
}

bool VekConfusionCrvCrvCx2::HasShrunk(int i, double length) const {
  const Stretch& stretch = stretches_[i];
  return VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), stretch.start, stretch.end, stretch.curve,
                                      length, 0) != 0;
}

// Refuses stretches that are mere points.
void VekConfusionCrvCrvCx2::Verify() {
  const VekTolerance& model = GetModelTolerance();
  bool isPoint[2];
  for (const int i : {0, 1}) isPoint[i] = HasShrunk(i, model.Resolution());
  if (isPoint[0] || isPoint[1]) {
    confusion_ = false;
    // The code adds 1 for the first stretch and 2 for the second, so 3 means that both are points.
    degenerate_ = (isPoint[0] ? 1 : 0) + (isPoint[1] ? 2 : 0);
  }
  if (level_ < VekOzmVersionLevel_StabilizeWireWireIntersection || !mapping_ || mapping_->GetNumberOfPoints() == 0)
    return;
  // ThinMapping removes only inner pairs, so the first and last pair still bound the whole match.
  // After a conversion they are parameters of the edge curves.
  const double *first = (*mapping_)[0], *last = (*mapping_)[mapping_->GetNumberOfPoints() - 1];
  // The span of the parameters is weighed against rounding at their size, so the same small span
  // can pass near 0 and count as a point near a billion. Scale keeps the bound above zero when
  // both parameters are 0.
  for (const int i : {0, 1})
    isPoint[i] = (std::fabs(first[i]) + model.Scale() + std::fabs(last[i])) * model.RelativeEpsilon() >
                 std::fabs(last[i] - first[i]);
  if (isPoint[0] || isPoint[1]) confusion_ = false;
  if (isPoint[0] != isPoint[1])
    degenerate_ = isPoint[0] ? 1 : 2;
  else if (!confusion_)
    degenerate_ = 3;
}

void VekConfusionCrvCrvCx2::ComputeConfusion() {
  const VekCurve *const curve1 = stretches_[0].curve, *const curve2 = stretches_[1].curve;
  if (!curve1 || !curve2) return VekOzmnull();
  // The routes are tried from the cheapest to the dearest.
  const double resolution = GetModelTolerance().Resolution();
  // For two straight curves the answer of the line test is final: a refusal does not go on to the
  // samples or the walk.
  if (onlyPropagation_ && IsStraight(curve1) && IsStraight(curve2)) {
    confusion_ = ComputeLinesConfusion();
  } else if (onlyPropagation_ && !(detectsInvalid_ && resolution < GetGivenTolerance()) && CheckSampledConfusion(0)) {
    confusion_ = true;
  } else {
    // Comes here when the samples failed or were passed over. Failed samples prove nothing yet, as
    // curves in the same place may run at different paces, which the walk can follow. They are
    // passed over when invalid curves are to be detected and the tolerance exceeds the resolution,
    // because only the walk is told to refuse turning back. The middle test spares the walk where
    // the curves are plainly apart.
    double t1, t2;
    confusion_ = (!confusionTest_ || IsMiddleOnOther()) && Propagate(t1, t2, true) == VekConfusionWalk::Confused;
  }
  // If Propagate has already kept the pair where the walk parted, no search is needed.
  if (!confusion_ && keepsSeparation_ && !farPairs_) FindFarPair();
  if (!confusion_ || !mapping_) return;
  if (stretches_[0].edgeCurve && stretches_[1].edgeCurve)
    ConvertMappingToEdgeCurves(mapping_, curve1, stretches_[0].edgeCurve, curve2, stretches_[1].edgeCurve);
  // Thinning follows the conversion because it measures on the second edge curve when both are
  // given, and so needs pairs in that curve's parameters.
  ThinMapping();
}

// Measures only the ends: between straight stretches run at an even pace, the gap at equal ratios
// is nowhere larger than at the worse end. A gap equal to the tolerance is refused.
bool VekConfusionCrvCrvCx2::ComputeLinesConfusion() {
  const Stretch &s1 = stretches_[0], &s2 = stretches_[1];
  const double most = tolerance_ * tolerance_;
  VekMathPoint starts[2], ends[2];
  double lengths[2];
  for (const int i : {0, 1}) {
    starts[i] = stretches_[i].curve->EvalPoint(stretches_[i].start);
    ends[i] = stretches_[i].curve->EvalPoint(stretches_[i].end);
    lengths[i] = starts[i].DistanceTo(ends[i]);
  }
  const double atStart = starts[0].SquareDistanceTo(starts[1]), atEnd = ends[0].SquareDistanceTo(ends[1]);
  if (atStart >= most) return false;
  // Stored before the far ends are judged, so a refusal there still leaves the gap at the start
  // for GetMaxGap.
  maxSquareGap_ = atStart;
  if (atEnd >= most) return false;
  maxSquareGap_ = std::max(atStart, atEnd);
  // Refuses only if both lines are shorter than Epsg. A point against a longer line passes here
  // and is left to Verify.
  if (std::max(lengths[0], lengths[1]) < GetModelTolerance().Epsg()) return false;
  if (!mapping_) return true;
  mapping_->Reset();
  AddPair(*mapping_, s1.start.GetParam(), s2.start.GetParam());
  // The older rule ends where the shorter line ends.
  double t1 = s1.end.GetParam(), t2 = s2.end.GetParam();
  // The longer line is cut in proportion: with lengths 10 and 8, t1 ends at 0.8 of the first
  // stretch and t2 at the end of the second. As the lengths differ by more than Epsg, the longer
  // one, which divides, can't be zero.
  if (level_ < VekOzmVersionLevel_General_Perfo_R20SP5 &&
      std::fabs(lengths[1] - lengths[0]) > GetModelTolerance().Epsg()) {
    if (lengths[1] < lengths[0])
      t1 = s1.start.GetParam() + (s1.end - s1.start) * (lengths[1] / lengths[0]);
    else
      t2 = s2.start.GetParam() + (s2.end - s2.start) * (lengths[0] / lengths[1]);
  }
  AddPair(*mapping_, t1, t2);
  return true;
}

// Compares the curves at equal ratios of their stretches, from cheap tests to dear ones, and stops
// at the first place too far apart. maxSquareGap keeps its old value if the starts already fail;
// after a later failure it holds the largest gap accepted so far.
bool VekConfusionCrvCrvCx2::SampleConfusion(const VekCurve* curve1, const VekCurve* curve2, const VekCrvParam& start1,
                                            const VekCrvParam& end1, const VekCrvParam& start2, const VekCrvParam& end2,
                                            double tolerance, double& maxSquareGap, bool alwaysSample) {
  if (VekIsMissing(curve1, curve2)) return false;
  const double most = tolerance * tolerance;
  const auto gapAt = [&](const VekCrvParam& p1, const VekCrvParam& p2) {
    return curve1->EvalPoint(p1).SquareDistanceTo(curve2->EvalPoint(p2));
  };
  const double atStart = gapAt(start1, start2);
  // At the ends a gap equal to the tolerance still passes, while the samples between them must be
  // strictly closer.
  if (atStart > most) return false;
  maxSquareGap = atStart;
  const double atEnd = gapAt(end1, end2);
  if (atEnd > most) return false;
  maxSquareGap = std::max(maxSquareGap, atEnd);
  if (!alwaysSample && IsStraight(curve1) && IsStraight(curve2)) return true;

  // Both parameters lie at the same fraction of their own range. Curves that share a path but run
  // along it at different paces can therefore fail, so a refusal is not proof that they are apart.
  const auto agreesAt = [&](double ratio) {
    VekCrvParam p1, p2;
    p1.SetParam(ratio, start1, end1);
    p2.SetParam(ratio, start2, end2);
    const double gap = gapAt(p1, p2);
    if (gap >= most) return false;
    maxSquareGap = std::max(maxSquareGap, gap);
    return true;
  };
  for (int k = 1; k <= 9; ++k)
    if (!agreesAt(k / 10.)) return false;
  if (!VekHoldsBetween(agreesAt)) return false;  // spirals of ten turns pass a straight line at each of these places

  // Samples at regular ratios may miss short pieces. Where the curves are nearly too far apart, the
  // worst place may lie between the samples.
  const VekCurveStretch stretches[2] = {{*curve1, start1, end1}, {*curve2, start2, end2}};
  // Turns places within a piece into ratios of the whole stretch. For a piece from 6 to 9 on a
  // stretch of length 12, three samples lie at 6, 7 and 8, which gives 0.5, 0.583 and 0.667. The
  // end of a piece is left to the start of the next one or to the end test. The test of the length
  // prevents a division by zero.
  const auto agreesOnPieces = [&](const VekCurveStretch& stretch, int samples) {
    for (int piece = 0; piece < stretch.GetNumberOfPieces() && stretch.GetLength() > 0; ++piece) {
      const double from = stretch.GetPieceStart(piece), length = stretch.GetPieceEnd(piece) - from;
      for (int k = 0; k < samples; ++k)
        if (!agreesAt((from + k * length / samples) / stretch.GetLength())) return false;
    }
    return true;
  };
  for (const VekCurveStretch& stretch : stretches)
    if (stretch.GetNumberOfPieces() > 1 && !agreesOnPieces(stretch, 3)) return false;
  // Both sides are squares, so half of what is allowed means about 0.71 of the tolerance: with
  // 0.1, gaps up to about 0.0707 are accepted without the denser samples.
  if (maxSquareGap <= kNearlyApart * most) return true;
  return agreesOnPieces(stretches[0], 12) && agreesOnPieces(stretches[1], 12);
}

// A tolerance of 0 stands for the operator's own, which already contains the margin; another value
// gets the margin added. The gap and the mapping change only on success, so after a refusal
// Propagate starts from clean results. Two pairs are enough for the mapping, as the samples were
// matched at equal ratios.
bool VekConfusionCrvCrvCx2::CheckSampledConfusion(double tolerance) {
  const Stretch &s1 = stretches_[0], &s2 = stretches_[1];
  double gap = 0;
  if (!SampleConfusion(s1.curve, s2.curve, s1.start, s1.end, s2.start, s2.end,
                       tolerance == 0 ? tolerance_ : tolerance + margin_, gap, true))
    return false;
  maxSquareGap_ = gap;
  if (mapping_) {
    mapping_->Reset();
    AddPair(*mapping_, s1.start.GetParam(), s2.start.GetParam());
    AddPair(*mapping_, s1.end.GetParam(), s2.end.GetParam());
  }
  return true;
}

// Looks in one direction only, from the middle of the first stretch to the second. A miss rules
// out a match, while a hit proves nothing about the rest and leaves the decision to Propagate.
bool VekConfusionCrvCrvCx2::IsMiddleOnOther() const {
  const Stretch &s1 = stretches_[0], &s2 = stretches_[1];
  VekCrvParam middle;
  middle.SetParam(0.5, s1.start, s1.end);
  VekInclusionPtCrvImp inclusion(GetFactory(), configuration_.Get(), s1.curve->EvalPoint(middle), s2.curve,
                                 GetGivenTolerance(), VekCrvLimits(s2.start, s2.end));
  inclusion.Run();
  return inclusion.NextPoint();
}

// Walks along both curves from their starts and returns the outcome of the walk, or 0 if it never
// began. t1 and t2 receive the parameters reached, or those of the starts if the ends are too far
// apart. The mapping is filled even if the walk fails, and then covers the part walked.
int VekConfusionCrvCrvCx2::Propagate(double& t1, double& t2, bool fine) {
  const Stretch &s1 = stretches_[0], &s2 = stretches_[1];
  if (VekReportIf(!s1.curve || !s2.curve)) return 0;
  t1 = s1.start.GetParam(), t2 = s2.start.GetParam();
  if (mapping_) mapping_->Reset();
  // Ends that are too far apart refuse the match before the cost of a walk. Without the extremity
  // test the stretches may end at different places, so this shortcut would be wrong.
  if (fine && extremityTest_ &&
      s1.curve->EvalPoint(s1.end).SquareDistanceTo(s2.curve->EvalPoint(s2.end)) > tolerance_ * tolerance_)
    return 0;
  const VekCurveStretch stretch1(*s1.curve, s1.start, s1.end), stretch2(*s2.curve, s2.start, s2.end);
  // Gives 15 or 50 places, and 150 or 500 with the reduced step.
  const int places = (onlyPropagation_ ? 15 : 50) * (reducedStep_ ? 10 : 1);
  VekConfusionWalk walk(stretch1, stretch2, tolerance_, places, GetModelTolerance());
  if (!extremityTest_) walk.AllowShiftedStart();
  if (detectsInvalid_) walk.RefuseTurningBack();
  const int outcome = walk.Run();
  t1 = stretch1.GetParam(walk.GetReached(0)), t2 = stretch2.GetParam(walk.GetReached(1));
  maxSquareGap_ = walk.GetMaxSquareGap();
  if (const VekConfusionWalk::Pair* parting = walk.GetParting(); parting && keepsSeparation_)
    KeepFarPair(stretch1.GetParam(parting->place[0]), stretch2.GetParam(parting->place[1]));
  if (!mapping_) return outcome;
  for (const VekConfusionWalk::Pair& pair : walk.GetPairs())
    AddPair(*mapping_, stretch1.GetParam(pair.place[0]), stretch2.GetParam(pair.place[1]));
  double speed = 0;  // parameters need not be lengths
  for (const VekConfusionWalk::Pair& pair : walk.GetPairs())
    speed = std::max({speed, s1.curve->EvalFirstDeriv(s1.curve->CreateParam(stretch1.GetParam(pair.place[0]))).Norm(),
                      s2.curve->EvalFirstDeriv(s2.curve->CreateParam(stretch2.GetParam(pair.place[1]))).Norm()});
  // The accuracy is a length but the pairs are parameters, so it is divided by the highest speed
  // found, which gives the strictest bound. With a resolution of 0.001 and a speed of 10,
  // parameters may be off by 0.00001. If all speeds are zero, 1 avoids a division by zero.
  mapping_->Simplify(kPairAccuracy * GetModelTolerance().Resolution() / (speed > 0 ? speed : 1));
  return outcome;
}

// Looks for a place where the curves are too far apart: first among samples, then by a search from the worst of them.
void VekConfusionCrvCrvCx2::FindFarPair() {
  const Stretch &s1 = stretches_[0], &s2 = stretches_[1];
  const VekTolerance& model = GetModelTolerance();
  const double allowed = tolerance_ + model.Epsg();
  // The reach is ten times the tolerance, so that feet beyond the tolerance are found too and
  // their distance can be measured.
  VekInclusionPtCrvImp inclusion(GetFactory(), configuration_.Get(), VekMathPoint(), s2.curve, kFarReach * tolerance_,
                                 VekCrvLimits(s2.start, s2.end));
  double worst = -1, t1 = 0, t2 = 0;
  for (int k = 0; k <= 10; ++k) {
    VekCrvParam sample;
    sample.SetParam(0.1 * k, s1.start, s1.end);
    inclusion.SetPoint(s1.curve->EvalPoint(sample));
    inclusion.Run();
    // The nearest foot counts for a sample. If there is none within reach, least stays -1 and
    // can't replace worst, so that sample is passed over.
    double least = -1, foot = 0;
    while (inclusion.NextPoint())
      if (const double distance = inclusion.GetDistance(); least < 0 || distance < least)
        least = distance, foot = inclusion.GetParam().GetParam();
    if (least > worst) worst = least, t1 = sample.GetParam(), t2 = foot;
  }
  if (worst < 0) return;
  // A sample beyond the allowed distance is kept as it is. Otherwise the curves part between the
  // samples, if at all, and a Newton search starts from the worst one. Its result is used only if
  // it converges and the function is within Epsg of zero there; if not, no pair is kept.
  if (worst <= allowed) {
    // A stretch may run backwards, so its parameters are put in order for the interval.
    const auto interval = [](const Stretch& s) {
      return VekMathInterval(std::min(s.start, s.end).GetParam(), std::max(s.start, s.end).GetParam());
    };
    VekFunctionDistCrvCrv gap(configuration_.Get(), model, s1.curve, interval(s1), s2.curve, interval(s2), allowed);
    gap.SetInit(t1, t2);
    const VekMathAttrScaleOption scale(1, 1);
    if (SolveNewtonFunctionX(gap, interval(s1), VekMathInterval(-allowed, allowed), 1, t1, model, &scale,
                             configuration_.Get()) != VekMathOK ||
        std::fabs(gap.Eval(t1)) > model.Epsg())
      return;
    gap.GetLastData(t1, t2);
  }
  KeepFarPair(t1, t2);
}

void VekConfusionCrvCrvCx2::KeepFarPair(double t1, double t2) {
  // The set is made with its first pair, so a null farPairs_ means that no place is known. Later
  // pairs are added to it.
  if (!farPairs_) farPairs_ = std::make_unique<VekMathSetOfPointsND>(2);
  AddPair(*farPairs_, t1, t2);
}

// --- Pairs of parameters

void VekConfusionCrvCrvCx2::ConvertMappingToEdgeCurves(VekMathSetOfPointsND* pairs, const VekCurve* curve1,
                                                       const VekEdgeCurve* edgeCurve1, const VekCurve* curve2,
                                                       const VekEdgeCurve* edgeCurve2) {
  // All four curves are required, as both parameters of a pair are converted.
  if (!pairs || VekIsMissing(curve1, edgeCurve1, curve2, edgeCurve2)) return VekOzmnull();
  const VekCurve* const curves[2] = {curve1, curve2};
  const VekEdgeCurve* const edgeCurves[2] = {edgeCurve1, edgeCurve2};
  for (int i = 0; i < pairs->GetNumberOfPoints(); ++i)
    for (const int k : {0, 1}) {
      VekCrvParam onEdge;
      // A result other than 0 means that the parameter has no equivalent on the edge curve.
      if (edgeCurves[k]->GetEquivalentParam(curves[k]->CreateParam((*pairs)[i][k]), curves[k], edgeCurves[k], onEdge))
        VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekCurve", "VekEdgeCurve");
      // Pairs are overwritten in place, so a filled mapping may be converted only once: a second
      // pass would read parameters of the edge curve as those of the curve.
      pairs->SetCoordAtPoint(i, k, onEdge.GetParam());
    }
}

void VekMapConfusionParameters(VekMathSetOfPointsND* pairs, const VekCurve* curve1, const VekEdgeCurve* edgeCurve1,
                               const VekCurve* curve2, const VekEdgeCurve* edgeCurve2) {
  if (VekReportMissing(curve1, curve2)) return;
  VekConfusionCrvCrvCx2::ConvertMappingToEdgeCurves(pairs, curve1, VekGivenOrNull(edgeCurve1), curve2,
                                                    VekGivenOrNull(edgeCurve2));
}

// Removes pairs that follow from their neighbours. Mappings with decreasing parameters keep all pairs.
void VekConfusionCrvCrvCx2::ThinMapping() {
  VekMathSetOfPointsND& pairs = *mapping_;
  if (pairs.GetNumberOfPoints() > kMostPairsToThin) return;
  const double smallest = GetModelTolerance().Epsg(), accuracy = kPairAccuracy * GetModelTolerance().Resolution();
  const Stretch& second = stretches_[1];
  const VekCurve* const curve = stretches_[0].edgeCurve && second.edgeCurve ? second.edgeCurve : second.curve;
  // i stays where it is after a removal, so the same pair is tested with its next two neighbours.
  // The first and last pair are never removed.
  for (int i = 0; i + 2 < pairs.GetNumberOfPoints();) {
    // The ratios tell how far the middle pair lies between its neighbours on each curve. For
    // (0,0), (1,2), (4,8) both are 0.25, so (1,2) follows from the others and can go.
    double ratios[2];
    for (const int k : {0, 1})
      ratios[k] = (pairs[i + 1][k] - pairs[i][k]) / std::max(smallest, pairs[i + 2][k] - pairs[i][k]);
    // On a long curve a small difference of ratios is a long way.
    const auto isNear = [&] {
      // Rebuilds the second parameter from the first one's ratio, 2 in the case above, and
      // measures how far that moves the point on the curve.
      const double given = std::lerp(pairs[i][1], pairs[i + 2][1], ratios[0]);
      return curve->EvalPoint(curve->CreateParam(given))
                 .DistanceTo(curve->EvalPoint(curve->CreateParam(pairs[i + 1][1]))) <= accuracy;
    };
    // The cheap comparison of ratios comes first, so the curve is evaluated only for pairs that
    // already agree within a thousandth.
    if (std::fabs(ratios[0] - ratios[1]) <= 0.001 * std::fabs(ratios[0]) && isNear())
      pairs.RemovePoint(i + 1);
    else
      ++i;
  }
}
