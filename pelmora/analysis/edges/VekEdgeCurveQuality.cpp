// How far apart the curves of an edge curve are.

#include "pelmora/analysis/VekEdgeCurveQuality.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekLocked.h"
#include "VekMapX.h"
#include "VekOzmVersionLevels.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

// The two curves between the ends that are measured, locked as long as this lives.
struct VekEdgeCurveQuality::Stretches {
  Stretches(VekCurve* a, VekCurve* b) : curves{a, b} {}
  const VekLocked<VekCurve> curves[2];
  VekCrvParam starts[2], ends[2];
};

// Works with squared distances throughout, so a square root is needed only once, when
// ComputeMaxGap returns.
struct VekEdgeCurveQuality::Gap {
  void Take(double square, const VekCrvParam& on1, const VekCrvParam& on2) {
    // An equal gap keeps the places found first. ComputeMaxGap offers both ends before the
    // samples, so an inner sample must be really larger to replace them.
    if (square <= this->square) return;
    this->square = square;
    on[0] = on1, on[1] = on2;
  }
  // Lies below every squared distance, so the first pair of places is taken even when the curves
  // touch there and the square is 0.
  double square = -1;
  VekCrvParam on[2];
  bool isInside = false;  // whether some sample is further apart than the ends
};

// The other constructors end up here. start and end may both be null, which GetStretches reads as
// the whole edge curve; one without the other is reported there.
VekEdgeCurveQuality::VekEdgeCurveQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                         const VekPointOnEdgeCurve* end, const VekCurve* curve1, const VekCurve* curve2)
    : factory_(factory),
      edgeCurve_(edgeCurve),
      start_(start),
      end_(end),
      pair_{const_cast<VekCurve*>(curve1), const_cast<VekCurve*>(curve2)},
      configuration_(configuration) {}

// Leaves the pair empty, because ComputeGlobalMaxGap puts each two of the curves into it in turn.
VekEdgeCurveQuality::VekEdgeCurveQuality(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                         const VekPointOnEdgeCurve* end, int count, VekCurve** curves)
    : VekEdgeCurveQuality(factory, configuration, edgeCurve, start, end, nullptr, nullptr) {
  if (VekReportIf(count > 0 && !edgeCurve)) return;
  for (int i = 0; i < count; ++i) {
    // Places are carried from curve to curve through the edge curve, so a curve that it does not
    // own is refused.
    if (!edgeCurve->IsOwning(curves[i])) VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument);
    curves_.push_back(curves[i]);
  }
  // A count of 0 is allowed: ComputeGlobalMaxGap then collects the curves from the edge curve,
  // anew at each call.
  hasGivenCurves_ = count > 0;
}

// With no configuration, ComputeGlobalMaxGap still tells the places, as it does at a recent level.
VekEdgeCurveQuality::VekEdgeCurveQuality(VekGeoFactory* factory, VekEdgeCurve* edgeCurve,
                                         const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                         const VekCurve* curve1, const VekCurve* curve2)
    : VekEdgeCurveQuality(factory, nullptr, edgeCurve, start, end, curve1, curve2) {}
VekEdgeCurveQuality::VekEdgeCurveQuality(VekGeoFactory* factory, VekEdgeCurve* edgeCurve,
                                         const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end, int count,
                                         VekCurve** curves)
    : VekEdgeCurveQuality(factory, nullptr, edgeCurve, start, end, count, curves) {}
VekEdgeCurveQuality::~VekEdgeCurveQuality() = default;

// Index i of starts and ends belongs to curves[i]. A start may have the larger parameter when a
// curve runs the other way, so the users of a stretch work with ratios and absolute lengths.
bool VekEdgeCurveQuality::GetStretches(Stretches& stretches) const {
  if (VekReportIf((start_ || end_) && VekIsMissing(start_, end_))) return false;
  const VekCrvLimits limits = edgeCurve_->GetLimits();
  for (const int i : {0, 1}) {
    if (start_) {
      start_->GetParam(stretches.curves[i], stretches.starts[i]);
      end_->GetParam(stretches.curves[i], stretches.ends[i]);
    } else {
      edgeCurve_->GetEquivalentParam(limits.GetLow(), edgeCurve_, stretches.curves[i], stretches.starts[i]);
      edgeCurve_->GetEquivalentParam(limits.GetHigh(), edgeCurve_, stretches.curves[i], stretches.ends[i]);
    }
  }
  return true;
}

// Replaces the gap by that of a march along both curves, when they run within the tolerance.
void VekEdgeCurveQuality::MeetConfusion(const Stretches& s, double tolerance, bool fine, double& gap) const {
  const std::unique_ptr<VekConfusionCrvCrv> confusion(
      VekCreateConfusion(factory_, configuration_.Get(), s.curves[0], s.curves[1], tolerance, s.starts[0], s.ends[0],
                         s.starts[1], s.ends[1], edgeCurve_, edgeCurve_));
  // The gap stays as it was when no march can be set up or when it finds no confusion.
  // ComputeMaxGap relies on this to notice a failure.
  if (!confusion) return;
  confusion->UnsetOnlyPropagation();
  confusion->UnsetVerificationTest();
  if (fine) confusion->SetReducedStep();
  confusion->Run();
  if (confusion->GetConfusion()) gap = confusion->GetMaxGap();
}

// Takes a place of one curve and the place of the other that belongs to it: the foot, unless the mapping gives that
// already.
void VekEdgeCurveQuality::Sample(const Stretches& s, int from, double ratio, Gap& worst) const {
  const int to = 1 - from;
  VekCrvParam on[2];
  on[from].SetParam(ratio, s.starts[from], s.ends[from]);
  edgeCurve_->GetEquivalentParam(on[from], s.curves[from], s.curves[to], on[to]);
  const VekMathPoint point = s.curves[from]->EvalPoint(on[from]);
  VekMathPoint image;
  VekMathVector tangent;
  s.curves[to]->Eval(on[to], VekCrvEvalCommand::EvalUpToFirstDerivative, &image, &tangent);
  double square = point.SquareDistanceTo(image);
  // The foot can only be nearer than the mapped place, so a mapped distance that does not beat the
  // worst one needs no search.
  if (square <= worst.square) return;
  worst.isInside = true;
  // At a foot the gap is perpendicular to the tangent and this product is about zero. The mapped
  // place then serves as it is, and the costlier search is left out.
  if (std::fabs(VekMathVector(image, point) * tangent) >= factory_->GetResolution()) {
    // Limiting the search to the stretch keeps the foot from sliding past the measured ends.
    VekDistanceMinPtCrvCx2 foot(factory_, configuration_.Get(), point, s.curves[to],
                                VekCrvLimits(s.starts[to], s.ends[to], 1));
    foot.Run();
    on[to] = foot.GetParam();
    square = point.SquareDistanceTo(s.curves[to]->EvalPoint(on[to]));
  }
  worst.Take(square, on[0], on[1]);
}

// One step of Newton's method from the largest gap towards a place where the distance is stationary on both curves.
void VekEdgeCurveQuality::Reconverge(const Stretches& s, int n, Gap& worst) const {
  VekMathPoint p[2];
  VekMathVector d1[2], d2[2];
  for (const int i : {0, 1})
    s.curves[i]->Eval(worst.on[i], VekCrvEvalCommand::EvalUpToSecondDerivative, &p[i], &d1[i], &d2[i]);
  const VekMathVector gap(p[1], p[0]);
  const double g1 = d1[0] * gap, g2 = d1[1] * gap;
  // The distance is stationary where g1 and g2 are both zero. Their derivatives give the system
  // a*s1 - b*s2 = -g1 and b*s1 + c*s2 = -g2 for the two steps, which is solved below by
  // determinants.
  const double a = d2[0] * gap + d1[0].SquareNorm(), b = d1[0] * d1[1], c = d2[1] * gap - d1[1].SquareNorm();
  const double determinant = a * c + b * b;
  // Near zero the system has no definite solution, as for parallel straight lines, and the sampled
  // gap stands.
  if (determinant * determinant <= edgeCurve_->GetToleranceObject().SquareAngleEpsilon()) return;
  const double steps[2] = {-(b * g2 + c * g1) / determinant, (b * g1 - a * g2) / determinant};
  double moved[2];
  for (const int i : {0, 1}) {
    const double start = s.starts[i].GetParam(), end = s.ends[i].GetParam();
    moved[i] = worst.on[i].GetParam() + steps[i];
    // A step must be shorter than one sampling interval, below 1 for a stretch from 0 to 10 with n
    // = 10, and must end strictly inside the stretch. The negated comparison also refuses a step
    // that is not a number.
    if (!(std::fabs(steps[i]) < std::fabs(end - start) / n) || (moved[i] - end) * (moved[i] - start) >= 0) return;
  }
  // Each moved place is paired with its mapped partner, not with the other moved place, so the gap
  // is still one between places that the edge curve holds to correspond. If neither is larger,
  // Take keeps the sample.
  for (const int i : {0, 1}) {
    VekCrvParam on[2];
    on[i] = s.curves[i]->CreateParam(moved[i]);
    edgeCurve_->GetEquivalentParam(on[i], s.curves[i], s.curves[1 - i], on[1 - i]);
    const double square = s.curves[0]->EvalPoint(on[0]).SquareDistanceTo(s.curves[1]->EvalPoint(on[1]));
    worst.isInside |= square > worst.square;
    worst.Take(square, on[0], on[1]);
  }
}

// Combines up to two measurements, a march along both curves and a set of samples, and returns the
// larger. A missing curve or edge curve gives 0, the same value as curves that coincide.
double VekEdgeCurveQuality::ComputeMaxGap(VekCrvParam* onCurve1, VekCrvParam* onCurve2, double tolerance) {
  if (!pair_[0] || !pair_[1] || !edgeCurve_) return 0;
  if (VekReportIf(!factory_)) return 0;
  Stretches s(pair_[0], pair_[1]);
  if (!GetStretches(s)) return 0;

  double gap = 0;
  const bool triesConfusion = tolerance > factory_->GetResolution();
  if (triesConfusion) {
    // No real gap is negative, so a value still below zero after the call means that the march
    // gave no answer.
    gap = -1;
    MeetConfusion(s, tolerance, true, gap);
    if (gap < 0) gap = 0, numberOfPoints_ = 50;  // curves that are not confused are looked at more closely
  }
  Gap worst;
  worst.Take(s.curves[0]->EvalPoint(s.starts[0]).SquareDistanceTo(s.curves[1]->EvalPoint(s.starts[1])), s.starts[0],
             s.starts[1]);
  worst.Take(s.curves[0]->EvalPoint(s.ends[0]).SquareDistanceTo(s.curves[1]->EvalPoint(s.ends[1])), s.ends[0],
             s.ends[1]);
  const int n = numberOfPoints_ == 0 ? 10 : numberOfPoints_;
  // The first curve is sampled at whole steps and the second at half steps, so the places
  // interleave: n = 10 gives ratios 0.1 to 0.9 on one and 0.05 to 0.95 on the other.
  for (int k = 1; k < n; ++k) Sample(s, 0, static_cast<double>(k) / n, worst);
  for (int k = 0; k < n; ++k) Sample(s, 1, (k + 0.5) / n, worst);
  for (const int from : {0, 1}) {  // short arcs, patches and waves may lie between these places
    const double start = s.starts[from].GetParam(), end = s.ends[from].GetParam();
    const std::vector<double> places = VekSpreadOverArcs(s.curves[from], start, end, 1);
    constexpr size_t kOfOne = 5;
    if (places.size() <= kOfOne) continue;
    // Sample wants a ratio of the stretch: place 3 between 2 and 6 becomes 0.25. The ends are left
    // out, having been measured above.
    for (const double place : places)
      if (place != start && place != end) Sample(s, from, (place - start) / (end - start), worst);
  }
  // Comes after all samples, since one Newton step only helps from a place already close to the
  // peak.
  if (reconverges_) Reconverge(s, n, worst);

  // Reached when the largest distance is at an end and no march was asked for. The march is then
  // run only if the edge curve itself declares more than was seen.
  if (!triesConfusion && !worst.isInside) {
    const std::unique_ptr<VekMapX> map(edgeCurve_->CreateMapX(s.curves[0], s.curves[1]));
    if (VekReportIf(!map)) return 0;
    // The edge curve declares a larger gap than the samples show.
    const double declared = edgeCurve_->GetMaxGap();
    if (declared * declared > worst.square && map->IsATypeOf(VekMapXSetOfPoints)) {
      const bool isScaled = GetOzmLevel(configuration_.Get(), "VekEdgeCurveQuality::ComputeMaxGap") >=
                            VekOzmVersionLevel_Sweep_XScaleR31SP2;
      // From the level tested above, the width follows the scale of the model: at scale 10 it
      // becomes 1.
      constexpr double kWide = 0.1;  // in the nominal unit
      MeetConfusion(s, isScaled ? kWide * edgeCurve_->GetToleranceObject().Scale() : kWide, false, gap);
    }
  }
  // The places are those of the worst sample, while the returned gap may come from the march.
  if (onCurve1) *onCurve1 = worst.on[0];
  if (onCurve2) *onCurve2 = worst.on[1];
  return std::max(gap, std::sqrt(worst.square));
}

// Measures every two of the curves and keeps the largest gap. Fewer than two curves have no gap
// and give 0.
double VekEdgeCurveQuality::ComputeGlobalMaxGap(VekCrvParam* onCurve1, VekCrvParam* onCurve2, double tolerance) {
  if (!hasGivenCurves_) {
    if (VekReportIf(!edgeCurve_)) return 0;
    curves_.clear();
    VekEdgeCurveIterator iterator(edgeCurve_);
    iterator.SetLeafScan(1);
    iterator.SetRepetitions(0);
    while (VekCurve* const curve = iterator.Next()) curves_.push_back(curve);
  }
  if (curves_.size() < 2) return 0;
  // The quicker route carries one place to all curves at once. It tells no places, does no Newton
  // step and reads both end points, so each of these conditions is needed.
  if (tolerance == 0 && !reconverges_ && !onCurve1 && !onCurve2 && !VekIsMissing(start_, end_))
    return ComputeSampledGlobalGap();

  const bool tellsPlaces =
      onCurve1 && onCurve2 &&
      (!configuration_.Get() || GetOzmLevel(configuration_.Get(), "VekEdgeCurveQuality::ComputeGlobalMaxGap") >=
                                    VekOzmVersionLevel_ConnectCheckers_Surf_ReconvergeGap);
  // Kept because the loop overwrites pair_, and the caller's places refer to the curves given at
  // construction.
  VekCurve* const asked[2] = {pair_[0], pair_[1]};
  double worst = 0;
  for (size_t i = 0; i < curves_.size(); ++i)
    for (size_t j = i + 1; j < curves_.size(); ++j) {
      pair_[0] = curves_[i], pair_[1] = curves_[j];
      VekCrvParam on[2];
      const double gap = ComputeMaxGap(&on[0], &on[1], tolerance);
      if (gap <= worst) continue;
      worst = gap;
      if (!tellsPlaces) continue;
      // Places are written only when the pair that takes the lead is the one asked for. The second
      // test handles the reverse order, so onCurve1 still belongs to the first curve asked for.
      if (pair_[0] == asked[0] && pair_[1] == asked[1]) *onCurve1 = on[0], *onCurve2 = on[1];
      if (pair_[0] == asked[1] && pair_[1] == asked[0]) *onCurve1 = on[1], *onCurve2 = on[0];
    }
  return worst;
}

double VekEdgeCurveQuality::ComputeSampledGlobalGap() {
  struct Pair {
    VekCurve *a, *b, *reference;
    double square;
  };
  std::vector<Pair> pairs;  // each once, those only that were the worst at some sample
  double worst = 0;
  const size_t count = curves_.size();
  std::vector<VekMathPoint> points(count);
  // Without symmetry only the first curve sets the places. With it each curve does so in turn,
  // which finds gaps that depend on the direction of the mapping.
  for (size_t r = 0; r < (isSymmetrized_ ? count : 1); ++r) {
    VekCurve* const reference = curves_[r];
    int n = 10;
    if (const VekKnotVector* knots = reference->GetKnotVector(); knots && numberOfPointsPerArc_ != 0)
      if (reference->GetNumberOfArcs() > 2) n = reference->GetNumberOfArcs() * numberOfPointsPerArc_;
    VekCrvParam start, end;
    start_->GetParam(reference, start);
    end_->GetParam(reference, end);
    for (const double at : VekSpreadOverArcs(reference, start.GetParam(), end.GetParam(), n)) {
      const VekCrvParam place = reference->CreateParam(at);
      for (size_t j = 0; j < count; ++j) {
        VekCrvParam image = place;
        if (j != r) edgeCurve_->GetEquivalentParam(place, reference, curves_[j], image);
        points[j] = curves_[j]->EvalPoint(image);
        // The points before j already belong to this place, so each two curves are compared once
        // per place.
        for (size_t k = 0; k < j; ++k) {
          const double square = points[j].SquareDistanceTo(points[k]);
          // Equal gaps go on, so that several pairs can share the worst value, even when that is
          // 0.
          if (square < worst) continue;
          worst = square;
          const auto known = std::find_if(pairs.begin(), pairs.end(), [&](const Pair& pair) {
            return pair.a == curves_[j] && pair.b == curves_[k] && pair.reference == reference;
          });
          if (known == pairs.end())
            pairs.push_back({curves_[j], curves_[k], reference, square});
          else
            known->square = square;
        }
      }
    }
  }
  // Pairs that led for a while and were overtaken hold a smaller square and drop out. The
  // reference is listed too, since its places led to the gap.
  for (const Pair& pair : pairs)
    if (pair.square == worst)
      for (VekCurve* const curve : {pair.a, pair.b, pair.reference}) worstCurves_.Append(curve);
  return std::sqrt(worst);
}

// The list is filled by ComputeSampledGlobalGap, so it has content after a ComputeGlobalMaxGap
// that took that route. Its indices start at 1.
void VekEdgeCurveQuality::GetListOfCurvesOfGlobalMaxGap(VekListPtrVekCurve& curves) const {
  for (int i = 1; i <= worstCurves_.Size(); ++i) curves.Append(worstCurves_[i]);
}
