#include "pelmora/analysis/VekEdgeCurveSharpnessCut.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "MinimizeFunctionX.h"
#include "SolveFunctionX.h"
#include "VekBisect.h"
#include "VekEdgeCurve.h"
#include "VekEquationSharpChange.h"
#include "VekFactoryTools.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSearchAttributes.h"
#include "VekSmoothEdge.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"

static constexpr double kRounding = 1e-6;  // part of the threshold
static constexpr int kSamples = 50;        // of a stretch

VekEdgeCurveSharpnessCut::VekEdgeCurveSharpnessCut(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* start,
                                                   VekPointOnEdgeCurve* end, short side, VekPCurve* pcurve1,
                                                   VekSurface* surface1, short orientation1, VekPCurve* pcurve2,
                                                   VekSurface* surface2, short orientation2)
    : VekGeoOperator(factory),
      pcurves_{pcurve1, pcurve2},
      threshold_(VekCornerSine),
      edgeCurve_(edgeCurve),
      surfaces_{surface1, surface2},
      start_(start),
      end_(end),
      side_(side),
      orientations_{orientation1, orientation2},
      configuration_(configuration) {
  for (const VekSurface* surface : surfaces_) VekGeoUtility::Lock(surface, this);
}

VekEdgeCurveSharpnessCut::~VekEdgeCurveSharpnessCut() {
  for (const VekSurface* surface : surfaces_) VekGeoUtility::UnLock(surface, this);
}

void VekEdgeCurveSharpnessCut::SetAngularTol(double radians) { threshold_ = std::sin(radians); }
void VekEdgeCurveSharpnessCut::SetMinMaxAngleComputation(bool onlyThat) { extremes_ = onlyThat ? kAlone : kWithZones; }

const VekEdgeCurveSharpnessCut::Zone& VekEdgeCurveSharpnessCut::GetZone(const char* getter) const {
  if (cursor_ < 0 || cursor_ >= static_cast<int>(zones_.size()))
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextZone", getter);
  return zones_[cursor_];
}

void VekEdgeCurveSharpnessCut::GetExtremities(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const {
  const Zone& zone = GetZone("GetExtremities");
  start = zone.start, end = zone.end;
}

void VekEdgeCurveSharpnessCut::GetMinMaxAngle(double& min, double& max, VekCrvParam* atMin, VekCrvParam* atMax) const {
  if (extremes_ == kNone) return;
  min = least_.angle, max = largest_.angle;
  if (atMin) edgeCurve_->CreateParam(least_.param, *atMin);
  if (atMax) edgeCurve_->CreateParam(largest_.param, *atMax);
}

static bool IsPlane(const VekSurface* surface) { return surface->GetBasicSurface()->IsATypeOf(VekPlaneType); }

int VekEdgeCurveSharpnessCut::RunOperator() {
  zones_.clear();
  cursor_ = -1;
  if (VekIsMissing(GetFactory(), edgeCurve_, start_, end_, pcurves_[0], pcurves_[1], surfaces_[0], surfaces_[1])) {
    VekOzmnull();
    return 1;
  }
  const int level = GetOzmLevel(configuration_.Get(), "");
  VekCrvParam start, end;
  start_->GetParam(start);
  end_->GetParam(end);
  VekEquationSharpChange change(configuration_.Get(), edgeCurve_, side_, pcurves_[0], surfaces_[0], orientations_[0],
                                pcurves_[1], surfaces_[1], orientations_[1], start, end,
                                edgeCurve_->GetToleranceObject());
  bool isInverted = false;
  if (level >= VekOzmVersionLevel_VekEdgeCurveSharpnessCut_InversePoec && start > end) {
    std::swap(start, end);
    isInverted = true;
  }
  const VekMathInterval range(start.GetParam(), end.GetParam());
  if (extremes_ != kNone) {
    least_.param = largest_.param = range.Middle();
    least_.angle = largest_.angle = change.EvalAngle(range.Middle());
  }
  if (level >= VekOzmVersionLevel_General_Perfo_SP3 && IsPlane(surfaces_[0]) && IsPlane(surfaces_[1])) {
    // One angle all along.
    if (extremes_ != kAlone) {
      const bool isSmooth = std::fabs(change.Eval(range.Middle())) < std::fabs(threshold_) * (1 + kRounding);
      zones_.push_back({isSmooth ? kSmooth : kSharp, start_, end_});
    }
    return 1;
  }
  FindShortArcs(range);
  if (extremes_ == kAlone) {
    FindExtremeAngles(change, range);
    return 1;
  }

  if (level >= VekOzmVersionLevel_EdgeCurveSharpnessCut_Perfo) change.SetTangentProjection(true);
  std::vector<VekMathInterval> gaps;
  const std::vector<VekMathInterval> notches = FindNotches(change, range, gaps);
  const std::vector<VekMathInterval> stretches = SplitAtSharpPlaces(change, range);
  std::vector<double> cuts, missed;
  bool isSmooth = true;
  auto notch = notches.begin();
  for (const VekMathInterval& stretch : stretches) {
    while (notch != notches.end() && notch->GetMax() < stretch.GetMin()) ++notch;
    const bool hasNotch = notch != notches.end() && notch->GetMin() < stretch.GetMax();
    if (!FindCuts(change, range, hasNotch, stretch, cuts, isSmooth)) return 1;
  }
  CutAtGapEnds(change, range, gaps, cuts);
  const auto isCut = [&](double from, double to) {
    const auto next = std::lower_bound(cuts.begin(), cuts.end(), from - GetFactory()->GetResolution());
    return next != cuts.end() && *next <= to + GetFactory()->GetResolution();
  };
  // One cut may stand for the whole short smooth gap to the next notch.
  constexpr double kHalf = 0.6;
  const double step = (range.GetMax() - range.GetMin()) / kSamples;
  for (size_t i = 0; i < notches.size(); ++i) {
    const double low = notches[i].GetMin(), high = notches[i].GetMax();
    const double before = i > 0 ? kHalf * (low - notches[i - 1].GetMax()) : step,
                 after = i + 1 < notches.size() ? kHalf * (notches[i + 1].GetMin() - high) : step;
    if (!isCut(low - before, (low + high) / 2)) missed.push_back(low);
    if (!isCut((low + high) / 2, high + after)) missed.push_back(high);
  }
  cuts.insert(cuts.end(), missed.begin(), missed.end());
  std::sort(cuts.begin(), cuts.end());
  if (cuts.empty()) {
    zones_.push_back({isSmooth ? kSmooth : kSharp, start_, end_});
    if (extremes_ != kNone) FindExtremeAngles(change, range);
    return 1;
  }
  CutAtRoots(change, range, std::move(cuts), isInverted);
  return 1;
}

// The solver's work is limited, so a long edge is solved in stretches. They end where the faces surely meet sharply: no
// zone ends there.
std::vector<VekMathInterval> VekEdgeCurveSharpnessCut::SplitAtSharpPlaces(const VekEquationSharpChange& change,
                                                                          const VekMathInterval& range) const {
  constexpr int kArcs = 64;  // a stretch has at least as many
  constexpr double kSure = 2;
  std::vector<VekMathInterval> stretches;
  double from = range.GetMin();
  int arcs = 0;
  for (const VekMathInterval& arc : shortArcs_) {
    if (++arcs <= kArcs) continue;
    for (const double ratio : {.25, .5, .75}) {
      const double place = arc.GetMin() + ratio * (arc.GetMax() - arc.GetMin());
      if (!(std::fabs(change.Eval(place)) > kSure * std::fabs(threshold_))) continue;
      stretches.emplace_back(from, place);
      from = place, arcs = 0;
      break;
    }
  }
  stretches.emplace_back(from, range.GetMax());
  return stretches;
}

// Appends the places of a stretch where zones meet. `isSmooth` becomes false when the stretch is not smooth all along.
// Returns false when the sine can not be computed.
bool VekEdgeCurveSharpnessCut::FindCuts(VekEquationSharpChange& change, const VekMathInterval& range, bool hasNotch,
                                        const VekMathInterval& stretch, std::vector<double>& cuts,
                                        bool& isSmooth) const {
  // When it is smooth all along, a few samples are enough.
  VekMathAttrDoubleValue zero(AttrFunctionXAbsoluteTolerance, threshold_);
  VekMathAttrIntegerValue samples(AttrFunctionXSamplingPoints, 10);
  VekSearchAttributes search(edgeCurve_->GetToleranceObject(), 0);
  search.list.AddAttribute(zero);
  search.list.AddAttribute(samples);
  VekMathSetOfPointsND roots(1);
  const auto solve = [&] { return SolveFunctionX(change, stretch, roots, &search.list, 1, configuration_.Get()); };
  change.SetTransferByEdgeCurve(false);
  if (solve() == VekMathNullFunction && !hasNotch) return true;
  samples.SetValue(kSamples);
  // Where the faces are tangent the sine is only noise, which may use up the solver's work. The roots found by then
  // serve: what lies between them is judged by its own angles.
  const VekMathDiagnostic solved = solve();
  if (solved != VekMathOK && solved != VekMathMaxIteration && solved != VekMathNullFunction) return false;
  if (solved != VekMathNullFunction) isSmooth = false;
  if (roots.GetNumberOfPoints() > 0) {
    change.SetTransferByEdgeCurve(true);
    solve();
  }
  for (int i = 0; i < roots.GetNumberOfPoints(); ++i)
    if (!change.IsNearIntervalBound(range, roots[i][0], GetFactory()->GetResolution())) cuts.push_back(roots[i][0]);
  return true;
}

void VekEdgeCurveSharpnessCut::FindShortArcs(const VekMathInterval& range) {
  std::vector<double> places = {range.GetMin(), range.GetMax()};
  for (const VekPCurve* pcurve : pcurves_) {
    VekCrvParam ends[2], onEdge;
    if (edgeCurve_->GetEquivalentParam(edgeCurve_->CreateParam(range.GetMin()), edgeCurve_, pcurve, ends[0]) != 0 ||
        edgeCurve_->GetEquivalentParam(edgeCurve_->CreateParam(range.GetMax()), edgeCurve_, pcurve, ends[1]) != 0)
      continue;
    const auto [low, high] = std::minmax({ends[0].GetParam(), ends[1].GetParam()});
    std::vector<double> breaks;
    VekAddFormulaBreaks(pcurve, low, high, breaks);
    for (const double t : breaks)
      if (edgeCurve_->GetEquivalentParam(pcurve->CreateParam(t), pcurve, edgeCurve_, onEdge) == 0 &&
          range.GetMin() < onEdge.GetParam() && onEdge.GetParam() < range.GetMax())
        places.push_back(onEdge.GetParam());
  }
  std::sort(places.begin(), places.end());
  constexpr double kShort = 1. / 10, kNothing = 1e-9;  // parts of the range
  const double length = range.GetMax() - range.GetMin();
  shortArcs_.clear();
  for (size_t i = 1; i < places.size(); ++i) {
    const double part = (places[i] - places[i - 1]) / length;
    if (kNothing < part && part < kShort) shortArcs_.emplace_back(places[i - 1], places[i]);
  }
}

// In a smooth gap the solver may find only the places of the least angles, not the ends.
void VekEdgeCurveSharpnessCut::CutAtGapEnds(const VekEquationSharpChange& change, const VekMathInterval& range,
                                            const std::vector<VekMathInterval>& gaps, std::vector<double>& cuts) const {
  constexpr double kNear = 0.01;  // part of the gap
  const double resolution = GetFactory()->GetResolution();
  std::vector<double> all;
  auto next = cuts.begin();
  for (const VekMathInterval& gap : gaps) {
    const double low = gap.GetMin(), high = gap.GetMax(), near = std::max(resolution, kNear * (high - low));
    const auto first = std::lower_bound(next, cuts.end(), low - near),
               last = std::upper_bound(first, cuts.end(), high + near);
    const bool isKnown = last - first == 2 && first[0] <= low + near && first[1] >= high - near;
    if (isKnown || high - low < resolution) continue;
    all.insert(all.end(), next, first);
    for (const double end : {low, high})
      if (!change.IsNearIntervalBound(range, end, resolution)) all.push_back(end);
    next = last;
  }
  all.insert(all.end(), next, cuts.end());
  cuts = std::move(all);
}

std::vector<VekMathInterval> VekEdgeCurveSharpnessCut::FindNotches(const VekEquationSharpChange& change,
                                                                   const VekMathInterval& range,
                                                                   std::vector<VekMathInterval>& gaps) const {
  const double smooth =
      std::max(std::fabs(threshold_) * (1 + kRounding), edgeCurve_->GetToleranceObject().AngleEpsilon());
  const auto getState = [&](double t) {
    const double sine = change.Eval(t);
    return std::fabs(sine) < smooth ? 0 : sine < 0 ? -1 : 1;
  };
  std::vector<VekMathInterval> notches;
  double start = 0, end = 0;  // of the sharp stretch or gap, and of the arc before
  bool hasStart = false;
  constexpr int kEdgeEnd = 2;
  int beforeGap = 0;  // the state there; 0: no gap
  for (const VekMathInterval& arc : shortArcs_) {
    if (arc.GetMin() != end) hasStart = false, beforeGap = 0;
    end = arc.GetMax();
    constexpr int kSteps = 8;
    double from = arc.GetMin();
    int before = getState(from);
    if (from == range.GetMin() && before == 0) start = from, beforeGap = kEdgeEnd;
    for (int i = 1; i <= kSteps; ++i) {
      const double to = arc.GetMin() + (arc.GetMax() - arc.GetMin()) * i / kSteps;
      const int after = getState(to);
      if (before != after) {
        // On the smooth side, where there is one: a smooth zone has no sharp end.
        const auto sides = VekBisect<40>(from, to, [&](double t) { return getState(t) == before; });
        const double cut = before == 0 ? sides.inside : sides.outside;
        if (hasStart) notches.emplace_back(start, cut);
        if (beforeGap == kEdgeEnd || (beforeGap != 0 && after == beforeGap)) gaps.emplace_back(start, cut);
        start = cut, hasStart = after != 0, beforeGap = after == 0 ? before : 0;
      }
      from = to, before = after;
    }
  }
  if (end == range.GetMax() && beforeGap != 0 && beforeGap != kEdgeEnd) gaps.emplace_back(start, end);
  return notches;
}

void VekEdgeCurveSharpnessCut::CutAtRoots(VekEquationSharpChange& change, const VekMathInterval& range,
                                          std::vector<double> roots, bool isInverted) {
  struct Part {
    Sharpness sharpness;
    double end;
  };
  std::vector<Part> parts;  // neighbours that are both smooth are one
  roots.push_back(range.GetMax());
  double from = range.GetMin();
  for (const double to : roots) {
    const VekMathInterval interval(from, to);
    if (extremes_ != kNone) {
      for (const double t : {from, interval.Middle(), to}) TakeAngle(t, change.EvalAngle(t));
      FindExtremeAngles(change, interval);
    }
    const Sharpness sharpness = Classify(change, interval);
    if (!parts.empty() && sharpness == kSmooth && parts.back().sharpness == kSmooth)
      parts.back().end = to;
    else
      parts.push_back({sharpness, to});
    from = to;
  }
  VekPointOnEdgeCurve* point = isInverted ? end_ : start_;
  for (const Part& part : parts) {
    const bool isLast = &part == &parts.back();
    VekPointOnEdgeCurve* const next =
        isLast ? (isInverted ? start_ : end_)
               : GetFactory()->CreatePointOnEdgeCurve(edgeCurve_, edgeCurve_->CreateParam(part.end), edgeCurve_);
    zones_.push_back({part.sharpness, point, next});
    point = next;
  }
}

// An interval between two roots is smooth when the sine stays below the threshold all over it.
VekEdgeCurveSharpnessCut::Sharpness VekEdgeCurveSharpnessCut::Classify(const VekEquationSharpChange& change,
                                                                       const VekMathInterval& range) const {
  double sine = change.Eval(range.Middle());
  if (std::fabs(sine) < std::fabs(threshold_)) {
    VekMathAttrString best(AttrFunctionXAbsoluteExtremum), brent("BrentMethod");
    VekSearchAttributes search(edgeCurve_->GetToleranceObject(), 0);
    search.list.AddAttribute(best);
    if (GetOzmLevel(configuration_.Get(), "") >= VekOzmVersionLevel_EdgeCurveSharpnessCut_Perfo)
      search.list.AddAttribute(brent);
    VekMathSetOfPointsND extrema(1);
    if (sine <= 0)
      MinimizeFunctionX(change, range, extrema, &search.list, configuration_.Get());
    else
      MaximizeFunctionX(change, range, extrema, &search.list, configuration_.Get());
    if (extrema.GetNumberOfPoints() > 0) sine = change.Eval(extrema[0][0]);
  }
  // A tangent stretch was cut where the sine reaches the threshold: there it is as large as that but for rounding.
  return std::fabs(sine) < std::fabs(threshold_) * (1 + kRounding) ? kSmooth : kSharp;
}

void VekEdgeCurveSharpnessCut::FindExtremeAngles(VekEquationSharpChange& change, const VekMathInterval& range) {
  VekMathAttrString best(AttrFunctionXAbsoluteExtremum), brent("BrentMethod"), sampling("BrentMethodTrueSampling");
  VekMathAttrIntegerValue samples(AttrFunctionXSamplingPoints, 45);
  VekSearchAttributes search(edgeCurve_->GetToleranceObject(), 0);
  for (VekMathAttribute* attribute :
       {static_cast<VekMathAttribute*>(&best), static_cast<VekMathAttribute*>(&brent),
        static_cast<VekMathAttribute*>(&sampling), static_cast<VekMathAttribute*>(&samples)})
    search.list.AddAttribute(*attribute);
  change.SetTransferByEdgeCurve(true);
  const auto searchIn = [&](const VekMathInterval& part) {
    VekMathSetOfPointsND largest(1), least(1);
    change.SetAngleMode(true);
    MaximizeFunctionX(change, part, largest, &search.list, configuration_.Get());
    MinimizeFunctionX(change, part, least, &search.list, configuration_.Get());
    change.SetAngleMode(false);
    for (const VekMathSetOfPointsND* extrema : {&largest, &least})
      for (int i = 0; i < extrema->GetNumberOfPoints(); ++i) {
        const double t = (*extrema)[i][0];
        TakeAngle(t, change.EvalAngle(t));
      }
  };
  searchIn(range);
  auto arc = std::partition_point(shortArcs_.begin(), shortArcs_.end(),
                                  [&](const VekMathInterval& before) { return before.GetMax() <= range.GetMin(); });
  for (; arc != shortArcs_.end() && arc->GetMin() < range.GetMax(); ++arc) {
    const VekMathInterval part(std::max(arc->GetMin(), range.GetMin()), std::min(arc->GetMax(), range.GetMax()));
    const double known[2] = {least_.angle, largest_.angle};
    for (const double t : {.25, .5, .75}) {
      const double param = part.GetMin() + t * (part.GetMax() - part.GetMin());
      TakeAngle(param, change.EvalAngle(param));
    }
    if (least_.angle < known[0] || largest_.angle > known[1]) searchIn(part);
  }
}

// A new extreme must beat the old one by more than rounding.
void VekEdgeCurveSharpnessCut::TakeAngle(double param, double angle) {
  const double epsilon = edgeCurve_->GetToleranceObject().AngleEpsilon();
  if (angle < 0) return;
  if (angle + epsilon < least_.angle) least_ = {angle, param};
  if (angle > largest_.angle + epsilon) largest_ = {angle, param};
}

VekEdgeCurveSharpnessCut* VekCreateEdgeSharpnessCut(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                    const VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                                    const VekPointOnEdgeCurve* end, short side,
                                                    const VekPCurve* pcurve1, const VekSurface* surface1,
                                                    short orientation1, const VekPCurve* pcurve2,
                                                    const VekSurface* surface2, short orientation2) {
  if (VekReportMissing(factory, edgeCurve, start, end, pcurve1, surface1, pcurve2, surface2)) return nullptr;
  return new VekEdgeCurveSharpnessCut(
      factory, configuration, const_cast<VekEdgeCurve*>(edgeCurve), const_cast<VekPointOnEdgeCurve*>(start),
      const_cast<VekPointOnEdgeCurve*>(end), side, const_cast<VekPCurve*>(pcurve1), const_cast<VekSurface*>(surface1),
      orientation1, const_cast<VekPCurve*>(pcurve2), const_cast<VekSurface*>(surface2), orientation2);
}
