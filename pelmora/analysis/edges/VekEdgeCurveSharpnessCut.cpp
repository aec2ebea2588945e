/*
 * Splits a stretch of an edge into smooth and sharp zones by the sine of the angle between the two
 * surfaces, and can also find the smallest and largest angle. RunOperator orders the range, cuts
 * it at the breaks of both p-curves, samples the sine in each piece and locates the changes by
 * bisection. Raw stretches are then merged or cut and become zones whose neighbours share an end
 * point. The pieces must be found first, since both the sampling and the search for extremes read
 * them. Tolerance and angle mode have to be set before the run, and results are read through a
 * cursor.
 */
#include "pelmora/analysis/VekEdgeCurveSharpnessCut.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "MinimizeFunctionX.h"
#include "VekBisect.h"
#include "VekEdgeCurve.h"
#include "VekEquationSharpChange.h"
#include "VekFactoryTools.h"
#include "VekFindPeak.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSearchAttributes.h"
#include "VekSmoothEdge.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekRaiseInput.h"

// Raises the limit slightly, from 0.5 to 0.5000005 for instance, so a sine that equals the
// threshold up to rounding counts as smooth.
static constexpr double kRounding = 1e-6;  // part of the threshold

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
  // Each lock is released in the destructor with the same holder, so the surfaces must stay the
  // same for the life of the operator.
  for (const VekSurface* surface : surfaces_) VekGeoUtility::Lock(surface, this);
}

VekEdgeCurveSharpnessCut::~VekEdgeCurveSharpnessCut() {
  for (const VekSurface* surface : surfaces_) VekGeoUtility::UnLock(surface, this);
}

// The threshold is compared with sines, so it is stored as one: 30 degrees becomes 0.5. Beyond 90
// degrees the sine falls again, and 150 degrees gives the same limit as 30.
void VekEdgeCurveSharpnessCut::SetAngularTol(double radians) { threshold_ = std::sin(radians); }
// With onlyThat the run yields angles and no zones; otherwise it yields both. If no angles are
// requested, GetMinMaxAngle leaves its arguments untouched.
void VekEdgeCurveSharpnessCut::SetMinMaxAngleComputation(bool onlyThat) { extremes_ = onlyThat ? kAlone : kWithZones; }

// RunOperator leaves the cursor at -1, before the first zone, so reading without moving it raises
// an error that names the getter.
const VekEdgeCurveSharpnessCut::Zone& VekEdgeCurveSharpnessCut::GetZone(const char* getter) const {
  if (cursor_ < 0 || cursor_ >= static_cast<int>(zones_.size()))
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextZone", getter);
  return zones_[cursor_];
}

// The outer ends are the very points given at construction. Inner ones are created during the run,
// and two neighbouring zones return the same object.
void VekEdgeCurveSharpnessCut::GetExtremities(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const {
  const Zone& zone = GetZone("GetExtremities");
  start = zone.start, end = zone.end;
}

void VekEdgeCurveSharpnessCut::GetMinMaxAngle(double& min, double& max, VekCrvParam* atMin, VekCrvParam* atMax) const {
  if (extremes_ == kNone) return;
  min = least_.angle, max = largest_.angle;
  // The places are kept as plain parameters of the edge curve and turned into its parameter
  // objects only on request.
  if (atMin) edgeCurve_->CreateParam(least_.param, *atMin);
  if (atMax) edgeCurve_->CreateParam(largest_.param, *atMax);
}

static bool IsPlane(const VekSurface* surface) { return surface->GetBasicSurface()->IsATypeOf(VekPlaneType); }

int VekEdgeCurveSharpnessCut::RunOperator() {
  zones_.clear();
  cursor_ = -1;
  if (VekReportIf(
          VekIsMissing(GetFactory(), edgeCurve_, start_, end_, pcurves_[0], pcurves_[1], surfaces_[0], surfaces_[1])))
    return 1;
  const int level = GetOzmLevel(configuration_.Get(), "");
  VekCrvParam start, end;
  start_->GetParam(start);
  end_->GetParam(end);
  // Built with the ends in the order given, before they are swapped below.
  VekEquationSharpChange change(configuration_.Get(), edgeCurve_, side_, pcurves_[0], surfaces_[0], orientations_[0],
                                pcurves_[1], surfaces_[1], orientations_[1], start, end,
                                edgeCurve_->GetToleranceObject());
  const bool isBackwards = start > end;
  // Everything after this relies on an ascending range. Only isInverted remembers that the request
  // ran the other way.
  if (isBackwards) std::swap(start, end);
  const bool isInverted = isBackwards && level >= VekOzmVersionLevel_VekEdgeCurveSharpnessCut_InversePoec;
  const VekMathInterval range(start.GetParam(), end.GetParam());
  if (extremes_ != kNone) {
    // Gives TakeAngle a first value to compare with, and serves as the full answer between two
    // planes.
    least_.param = largest_.param = range.Middle();
    least_.angle = largest_.angle = change.EvalAngle(range.Middle());
  }
  // Planes have constant normals, so one sample in the middle decides for the entire edge and the
  // search is skipped.
  if (level >= VekOzmVersionLevel_General_Perfo_SP3 && IsPlane(surfaces_[0]) && IsPlane(surfaces_[1])) {
    // One angle all along.
    if (extremes_ != kAlone) {
      const bool isSmooth = std::fabs(change.Eval(range.Middle())) < std::fabs(threshold_) * (1 + kRounding);
      zones_.push_back({isSmooth ? kSmooth : kSharp, start_, end_});
    }
    return 1;
  }
  // Needed on both ways below, as FindStretches and FindExtremeAngles read pieces_ and expect at
  // least one.
  FindPieces(range);
  if (extremes_ == kAlone) {
    FindExtremeAngles(change, range);
    return 1;
  }

  if (level >= VekOzmVersionLevel_EdgeCurveSharpnessCut_Perfo) change.SetTangentProjection(true);
  change.SetTransferByEdgeCurve(true);
  TakeZones(change, range, isInverted);
  return 1;
}

// Cuts the range where the description of either p-curve breaks, so that the sine can be expected
// to run smoothly within a piece. A p-curve whose ends cannot be mapped adds no cuts.
void VekEdgeCurveSharpnessCut::FindPieces(const VekMathInterval& range) {
  std::vector<double> places = {range.GetMin(), range.GetMax()};
  for (const VekPCurve* pcurve : pcurves_) {
    VekCrvParam ends[2], onEdge;
    if (edgeCurve_->GetEquivalentParam(edgeCurve_->CreateParam(range.GetMin()), edgeCurve_, pcurve, ends[0]) != 0 ||
        edgeCurve_->GetEquivalentParam(edgeCurve_->CreateParam(range.GetMax()), edgeCurve_, pcurve, ends[1]) != 0)
      continue;
    // A p-curve may run against the edge curve, so its two ends are put in order first.
    const auto [low, high] = std::minmax({ends[0].GetParam(), ends[1].GetParam()});
    std::vector<double> breaks;
    VekAddFormulaBreaks(pcurve, low, high, breaks);
    for (const double t : breaks)
      if (edgeCurve_->GetEquivalentParam(pcurve->CreateParam(t), pcurve, edgeCurve_, onEdge) == 0 &&
          range.GetMin() < onEdge.GetParam() && onEdge.GetParam() < range.GetMax())
        places.push_back(onEdge.GetParam());
  }
  std::sort(places.begin(), places.end());
  constexpr double kNothing = 1e-9;  // part of the range
  pieces_.clear();
  // A break present on both p-curves appears twice and would give an empty piece: 0, 0.4, 0.4, 1
  // leaves the pieces 0 to 0.4 and 0.4 to 1.
  for (size_t i = 1; i < places.size(); ++i)
    if (places[i] - places[i - 1] > kNothing * (range.GetMax() - range.GetMin()))
      pieces_.emplace_back(places[i - 1], places[i]);
  // A range too narrow for any piece is kept whole, because later code takes the first and last
  // piece without asking.
  if (pieces_.empty()) pieces_.push_back(range);
}

// Returns stretches in ascending order, each with its side (-1, 0 for smooth, 1) and its end; a
// stretch begins where the one before ends. The sides of both signs are kept apart, so an edge
// that changes from convex to concave is divided.
std::vector<VekEdgeCurveSharpnessCut::Stretch> VekEdgeCurveSharpnessCut::FindStretches(
    const VekEquationSharpChange& change) const {
  const double level =
      std::max(std::fabs(threshold_) * (1 + kRounding), edgeCurve_->GetToleranceObject().AngleEpsilon());
  const auto getSide = [&](double sine) { return std::fabs(sine) < level ? 0 : sine < 0 ? -1 : 1; };
  struct Sample {
    double t, sine;
  };
  std::vector<Sample> samples;  // between two neighbours the sine rises or falls all the way
  std::vector<Sample> own;      // of a piece
  for (const VekMathInterval& piece : pieces_) {
    constexpr double kAll = 50, kLeast = 8, kBeside = 1e-6;  // pieces may meet in a crease
    const double share = (piece.GetMax() - piece.GetMin()) / (pieces_.back().GetMax() - pieces_.front().GetMin());
    // Samples are shared out by length: a piece with 0.3 of the range gets 15 steps, and one with
    // 0.1 gets 8 rather than 5.
    const int steps = static_cast<int>(std::max(kLeast, std::ceil(kAll * share)));
    own.clear();
    for (int i = 0; i <= steps; ++i) {
      // The first and last sample are moved just inside the piece. At a crease exactly on the
      // border, the value could belong to the neighbour.
      const double t = std::lerp(piece.GetMin(), piece.GetMax(), std::clamp(double(i) / steps, kBeside, 1 - kBeside));
      own.push_back({t, change.Eval(t)});
      // One sine that is not a finite number gives up the whole search, and the run ends without
      // zones.
      if (!std::isfinite(own.back().sine)) return {};
    }
    samples.insert(samples.end(), own.begin(), own.end());
    for (size_t i = 0; i < own.size(); ++i) {
      const Sample &at = own[i], &before = own[i > 0 ? i - 1 : 0], &after = own[std::min(i + 1, own.size() - 1)];
      const int side = getSide(at.sine);
      for (const int sense : {-1, 1}) {  // the sine may reach another side between the samples, and turn back
        // rise is not negative when the sample is a local peak in this sense, and most is the
        // larger difference to a neighbour, taken as the height the true peak may still gain.
        const double rise = std::min(sense * (at.sine - before.sine), sense * (at.sine - after.sine)),
                     most = std::max(sense * (at.sine - before.sine), sense * (at.sine - after.sine));
        const double next = side == 0 ? level : -level;
        // With level 0.1, sines 0.05, 0.08, 0.04 could reach 0.12 and are searched, while 0.05,
        // 0.06, 0.05 reach only 0.07 and are not. A sample already on the outer side in this sense
        // has no further side to reach.
        if (side == sense || rise < 0 || sense * at.sine + most < next) continue;
        const double peak = VekFindPeak([&](double t) { return sense * change.Eval(t); }, before.t, after.t, 25);
        samples.push_back({peak, change.Eval(peak)});
      }
    }
  }
  // The peaks were added behind the samples of their piece, but the walk below needs ascending
  // places.
  std::sort(samples.begin(), samples.end(), [](const Sample& a, const Sample& b) { return a.t < b.t; });

  std::vector<Stretch> stretches;
  int side = getSide(samples.front().sine);
  double from = samples.front().t;
  for (const Sample& to : samples) {
    const int goal = getSide(to.sine);
    // Two turns suffice between neighbours: from -1 to 0 and from 0 to 1. Where the sine jumps at
    // a crease, the first turn already reaches the goal. The second sets the side to the goal, so
    // the walk goes on from the side of the sample.
    for (int i = 0; i < 2 && side != goal; ++i) {  // over the middle
      const VekBisection turn = VekBisect(from, to.t, [&](double t) { return getSide(change.Eval(t)) == side; });
      stretches.push_back({side, side == 0 ? turn.inside : turn.outside});  // a smooth zone has no sharp end
      from = turn.outside;
      side = i == 0 ? getSide(change.Eval(from)) : goal;
    }
    from = to.t;
  }
  stretches.push_back({side, pieces_.back().GetMax()});
  return stretches;
}

// Whether the angle only passes zero, or comes near it and turns back: such a stretch between sharp ones is no smooth
// zone, but a cut.
bool VekEdgeCurveSharpnessCut::IsPassage(const VekEquationSharpChange& change, double from, double to,
                                         double& cut) const {
  constexpr int kSteps = 16;
  constexpr double kFlat = 1. / 8;  // of the threshold, over the middle half
  double sines[kSteps + 1];
  for (int i = 0; i <= kSteps; ++i) sines[i] = change.Eval(std::lerp(from, to, double(i) / kSteps));
  // Looks at samples 4 to 12 of 0 to 16, leaving out the outer quarters where the sine is still
  // coming from or going to the threshold.
  const auto [least, most] = std::minmax_element(sines + kSteps / 4, sines + kSteps - kSteps / 4 + 1);
  // A sine that hardly changes there marks a real smooth zone. With a threshold of 0.2, a spread
  // below 0.025 counts as flat, and cut is not set.
  if (*most - *least < kFlat * std::fabs(threshold_)) return false;
  int turns = 0;  // of its size
  // Counts where the size of the sine changes between falling and rising. Running from -0.2 to 0.2
  // it falls to zero and rises again, one turn; two separate dips make three, and the zone stays
  // smooth.
  for (int i = 1; i < kSteps; ++i)
    turns += (std::fabs(sines[i]) < std::fabs(sines[i - 1])) != (std::fabs(sines[i + 1]) < std::fabs(sines[i]));
  cut = VekFindPeak([&](double t) { return -std::fabs(change.Eval(t)); }, from, to);
  return turns <= 1;
}

// What is shorter than the resolution is no zone: there the edge changes at once from one side to the other, or not at
// all.
void VekEdgeCurveSharpnessCut::TakeZones(VekEquationSharpChange& change, const VekMathInterval& range,
                                         bool isInverted) {
  const auto isNear = [&](double a, double b) {
    return change.IsNearIntervalBound(VekMathInterval(a, a), b, GetFactory()->GetResolution());
  };
  std::vector<Stretch> zones;
  double from = range.GetMin();
  const std::vector<Stretch> stretches = FindStretches(change);
  for (const Stretch& stretch : stretches) {
    const double middle = std::midpoint(from, stretch.end);
    const bool isLast = &stretch == &stretches.back();
    // On a closed edge both ends meet in space although the stretch is long, so the middle must be
    // near as well.
    const bool isShort = isNear(from, stretch.end) && isNear(from, middle);  // a ring only ends where it begins
    // A short stretch is divided between its neighbours at its middle; the last one goes wholly to
    // the zone before it. If nothing else was kept, even a short last stretch becomes a zone, so
    // there is at least one.
    if (isShort && (!isLast || !zones.empty())) {
      if (!zones.empty()) zones.back().end = isLast ? stretch.end : middle;
    } else if (!zones.empty() && zones.back().side == stretch.side) {
      zones.back().end = stretch.end;
    } else {
      zones.push_back(stretch);
    }
    from = stretch.end;
  }
  from = range.GetMin();
  for (size_t i = 0; i < zones.size();) {
    const double to = zones[i].end;
    double cut;
    // Only a smooth zone with neighbours on both sides can be a passage; at an end of the range
    // there is nothing to cut it from.
    if (zones[i].side == 0 && i > 0 && i + 1 < zones.size() && IsPassage(change, from, to, cut)) {
      zones[i - 1].end = cut;
      // The next zone moves into this index, so i is not advanced.
      zones.erase(zones.begin() + static_cast<ptrdiff_t>(i));
    } else {
      ++i;
    }
    from = to;
  }

  VekPointOnEdgeCurve* ends[2] = {start_, end_};
  // Zones are listed by rising parameter. For a request from 8 down to 2 the first one begins at
  // 2, which is the given end point. A single zone keeps the order of the request.
  if (isInverted && zones.size() > 1) std::swap(ends[0], ends[1]);
  VekPointOnEdgeCurve* point = ends[0];
  from = range.GetMin();
  for (const Stretch& zone : zones) {
    if (extremes_ != kNone) {
      const VekMathInterval interval(from, zone.end);
      // The ends and the middle are measured directly, as the search below may miss an extreme on
      // the border.
      for (const double t : {from, interval.Middle(), zone.end}) TakeAngle(t, change.EvalAngle(t));
      FindExtremeAngles(change, interval);
    }
    const bool isLast = &zone == &zones.back();
    VekPointOnEdgeCurve* const next =
        isLast ? ends[1]
               : GetFactory()->CreatePointOnEdgeCurve(edgeCurve_, edgeCurve_->CreateParam(zone.end), edgeCurve_);
    zones_.push_back({zone.side == 0 ? kSmooth : kSharp, point, next});
    point = next, from = zone.end;
  }
}

// Searches the range for the largest and smallest angle and hands every find to TakeAngle, so
// results from several calls add up over the zones.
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
    // Angle mode holds only while the extrema are searched. It must be off again afterwards, since
    // the zone code expects Eval to give the sine.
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
  constexpr double kShort = 0.1;  // of the edge: samples over the whole range may miss such a piece
  const double length = pieces_.back().GetMax() - pieces_.front().GetMin();
  // Pieces are in ascending order, so the first one that ends beyond the start of the range is
  // found by halving.
  auto arc = std::partition_point(pieces_.begin(), pieces_.end(),
                                  [&](const VekMathInterval& before) { return before.GetMax() <= range.GetMin(); });
  for (; arc != pieces_.end() && arc->GetMin() < range.GetMax(); ++arc) {
    // On an edge of length 100 a piece of 5 gets a closer look, and one of 20 is left to the
    // search above.
    if (arc->GetMax() - arc->GetMin() >= kShort * length) continue;
    const VekMathInterval part(std::max(arc->GetMin(), range.GetMin()), std::min(arc->GetMax(), range.GetMax()));
    const double known[2] = {least_.angle, largest_.angle};
    const auto isKnown = [&](double share) {
      const double param = std::lerp(part.GetMin(), part.GetMax(), share);
      TakeAngle(param, change.EvalAngle(param));
      // The probes are recorded as well, and a search of the part follows only if one of them
      // improved on the extremes known before.
      return !(least_.angle < known[0] || largest_.angle > known[1]);
    };
    if (!VekHoldsBetween(isKnown)) searchIn(part);
  }
}

// A new extreme must beat the old one by more than rounding.
void VekEdgeCurveSharpnessCut::TakeAngle(double param, double angle) {
  const double epsilon = edgeCurve_->GetToleranceObject().AngleEpsilon();
  // A negative value is not taken as an angle and changes neither extreme.
  if (angle < 0) return;
  if (angle + epsilon < least_.angle) least_ = {angle, param};
  if (angle > largest_.angle + epsilon) largest_ = {angle, param};
}

// Returns null after a report when a needed object is missing, before the constructor would lock
// the surfaces. The configuration may be null; the side and the orientations are passed on
// unchecked.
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
