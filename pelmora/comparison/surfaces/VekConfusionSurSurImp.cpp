/*
 * Decides whether two surfaces coincide within a tolerance over the region bounded by one loop of
 * edges, each edge with a pcurve on either surface. RunOperator clears the former results and
 * calls Decide, which tries identity, then equal canonical definitions, then sampling. Sampling
 * orients the loop on both surfaces, picks one of them, lays lines of constant u and constant v
 * across it, clips these to the loop and measures points on them against the other surface.
 * Options must be set before the run; squareDistance_ and places_ keep the worst sample found so
 * far.
 */
#include "pelmora/comparison/VekConfusionSurSurImp.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSphere.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "VekToleranceOf.h"
#include "VekTorus.h"
#include "pelmora/distance/VekPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

namespace {

// The order carries meaning: GetRank returns the index in this list, 0 for a plane up to 4 for a
// torus and 5 for the rest, and ChooseSurface prefers the higher rank.
constexpr unsigned kCanonicals[] = {VekPlane::kType, VekSphere::kType, VekCylinder::kType, VekCone::kType,
                                    VekTorus::kType};

// Canonical surfaces from the simplest kind on; all others come last.
int GetRank(const VekSurface& surface) {
  const VekSurface* const basic = surface.GetBasicSurface();
  int rank = 0;
  for (const unsigned kind : kCanonicals) {
    if (basic->IsATypeOf(kind)) break;
    ++rank;
  }
  return rank;
}

// Origin and axis of a canonical surface. The two other directions are read and dropped, since
// turning a surface of revolution about its axis does not change it.
struct Frame {
  explicit Frame(const VekCanonicalSurface& surface) {
    VekMathVector x, y;
    const VekMathAxis frame = surface.GetAxis();
    frame.GetOrigin(origin), frame.GetDirections(x, y, axis);
  }
  VekMathPoint origin;
  VekMathVector axis;
};

// Equality is a difference of norm zero, with no tolerance. AreParallel accepts opposite vectors
// too, but still compares lengths: (0,0,1) and (0,0,2) do not match.
bool AreEqual(const VekMathVector& a, const VekMathVector& b) { return (a - b).Norm() == 0; }
bool AreEqual(const VekMathPoint& a, const VekMathPoint& b) { return (a - b).Norm() == 0; }
bool AreParallel(const VekMathVector& a, const VekMathVector& b) { return AreEqual(a, b) || AreEqual(a, -b); }

// Drops the point onto the axis line and asks whether it moved. Dividing by a * a allows an axis
// that is not of unit length: with origin 0, axis (0,0,2) and point (0,0,6) the factor is 12 / 4 =
// 3, and the foot is the point itself.
bool IsOnAxis(const VekMathPoint& point, const Frame& frame) {
  const VekMathVector& a = frame.axis;
  return AreEqual(frame.origin + a * (((point - frame.origin) * a) / (a * a)), point);
}

// Sides of a parameter box, index 0 for u and 1 for v. GetRatio needs both sides positive, which
// DecideBySampling checks before ChooseSurface asks for it; a box of 10 by 2 gives 5.
struct Extent {
  double low[2], high[2];
  explicit Extent(const VekSurLimits& box) { box.GetExtremities(low[0], low[1], high[0], high[1]); }
  double Get(int direction) const { return high[direction] - low[direction]; }
  double GetRatio() const { return std::max(Get(0), Get(1)) / std::min(Get(0), Get(1)); }
};

// Spreads up to `count` places over intervals, by their lengths, in the middle of equal parts.
std::vector<double> Spread(const std::vector<std::pair<double, double>>& intervals, int count, double minSpacing) {
  // With intervals (0,1) and (2,5) and a count of 4, the total is 4, the shares round to 1 and 3,
  // and the places are 0.5, 2.5, 3.5 and 4.5.
  double total = 0;
  for (const auto& [low, high] : intervals) total += high - low;
  std::vector<double> places;
  for (const auto& [low, high] : intervals) {
    const double length = high - low;
    // A single interval takes the whole count. The comparison also catches a total of zero, which
    // would otherwise divide zero by zero.
    const int share = length >= total ? count : static_cast<int>(count * length / total + 0.5);
    // Parts are never shorter than minSpacing; an interval shorter than that gets no place.
    const int n = static_cast<int>(std::min<double>(share, length / minSpacing));
    for (int j = 0; j < n; ++j) places.push_back(low + (j + 0.5) * length / n);
  }
  return places;
}

void SetPositive(double& option, double value) {
  if (value > 0) option = value;
}

}  // namespace

// Orient may swap the ends of a side to follow the loop, so start can be the higher parameter.
// Limits are built from the lower one to the higher.
VekCrvLimits VekConfusionSurSurImp::Side::GetLimits() const {
  return start.GetParam() <= end.GetParam() ? VekCrvLimits(start, end) : VekCrvLimits(end, start);
}

// The three curve lists and the limits run in parallel, one item per edge, so their sizes must
// agree. Limits are copied into edges_, which lets the caller drop its own after the call.
VekConfusionSurSurImp::VekConfusionSurSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurface* surface1, const VekSurface* surface2,
                                             const VekRawCollint& loopSizes, const VekListPtrVekPCurve& pcurves1,
                                             const VekListPtrVekPCurve& pcurves2, const VekListPtrVekEdgeCurve& edges,
                                             const VekListPtrVekCrvLimits& limits, double tolerance)
    : VekConfusionSurSur(factory),
      configuration_(configuration),
      surfaces_{surface1, surface2},
      loopSizes_(loopSizes.begin(), loopSizes.end()) {
  const int n = edges.Size();
  if (pcurves1.Size() != n || pcurves2.Size() != n || limits.Size() != n)
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "pcurves", "edges");
  // These lists count from 1, edges_ from 0. A null entry in limits becomes default limits.
  for (int i = 1; i <= n; ++i)
    edges_.push_back({{pcurves1[i], pcurves2[i]}, edges[i], limits[i] ? *limits[i] : VekCrvLimits()});
  // The surface's own limits serve until SetSurfaceLimits replaces them. A null surface is let
  // through here, and Decide turns it into an error state.
  for (int i = 0; i < 2; ++i)
    if (surfaces_[i]) limits_[i] = surfaces_[i]->GetLimits();
  // Each length option begins at the factory's resolution, and a tolerance that is zero or
  // negative falls back to it as well.
  const double resolution = VekToleranceOf(factory).Resolution();
  tolerance_ = tolerance > 0 ? tolerance : resolution;
  maxGap_ = intersectionTolerance_ = minSpacing_ = resolution;
  debugTolerance_ = resolution * 0.001;
}

// The scale manager is looked up by the address of this operator, so its entry has to go before
// the address can be used again.
VekConfusionSurSurImp::~VekConfusionSurSurImp() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

// Either pointer may be null. Limits that are empty or have no width in u or v are ignored, and
// the former ones stay.
void VekConfusionSurSurImp::SetSurfaceLimits(const VekSurLimits* on1, const VekSurLimits* on2) {
  const VekSurLimits* const given[2] = {on1, on2};
  for (int i = 0; i < 2; ++i)
    if (given[i] && !given[i]->IsEmpty() && Extent(*given[i]).Get(0) > 0 && Extent(*given[i]).Get(1) > 0)
      limits_[i] = *given[i];
}

// Counts below 1 are raised to 1, here and for the points per line, which keeps the divisor of the
// confidence level above zero.
int VekConfusionSurSurImp::SetNumLines(int u, int v) {
  numLines_[0] = std::max(u, 1), numLines_[1] = std::max(v, 1);
  return 1;
}
int VekConfusionSurSurImp::SetNumPointsPerLine(int u, int v) {
  numPoints_[0] = std::max(u, 1), numPoints_[1] = std::max(v, 1);
  return 1;
}
void VekConfusionSurSurImp::SetConfusionTolerance(double length) { SetPositive(tolerance_, length); }
void VekConfusionSurSurImp::SetMaxAllowableGap(double length) { SetPositive(maxGap_, length); }
void VekConfusionSurSurImp::SetIntersectionTolerance(double length) { SetPositive(intersectionTolerance_, length); }
void VekConfusionSurSurImp::SetMinDistBetweenSamplingPoints(double length) { SetPositive(minSpacing_, length); }
// Unlike the other lengths, a negative value is accepted here; only zero leaves the option alone.
void VekConfusionSurSurImp::SetDebugPointInLoopTolerance(double length) {
  if (length != 0) debugTolerance_ = length;
}

// squareDistance_ is -1 until a sample has been measured, so -1 also comes back when identity or
// equal canonicals settled the answer.
double VekConfusionSurSurImp::GetMaxDistance() { return squareDistance_ >= 0 ? std::sqrt(squareDistance_) : -1; }

VekSoftwareConfiguration* VekConfusionSurSurImp::GetSoftwareConfiguration() const {
  return GetOzmLevel(configuration_.Get(), "VekConfusionSurSurImp::GetSoftwareConfiguration") >=
                 VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig
             ? configuration_.Get()
             : nullptr;
}

// The return value tells only whether an error was caught. A run that ends in kError without a
// throw still returns 0, so callers must look at the state too.
int VekConfusionSurSurImp::RunOperator() {
  Forget();
  try {
    // Both surfaces stay locked while Decide runs. The locks belong to the try block and are
    // released before the handler starts.
    const VekLocked<const VekSurface> locked[] = {surfaces_[0], surfaces_[1]};
    Decide();
  } catch (VekError::ThrowSmartPtr& error) {
    // Distances and places of a half-finished run are cleared before the error is passed on or
    // turned into kError.
    Forget();
    if (VekEndsTheRun(error.Get())) throw;
    state_ = kError;
    return 1;
  }
  return 0;
}

// Resets results only. Options and input stay, so the operator can run again with changed
// settings.
void VekConfusionSurSurImp::Forget() {
  state_ = kUnknown;
  numSamples_ = 0;
  confidence_ = 0;
  squareDistance_ = -1;
  places_[0] = places_[1] = VekSurParam();
}

// Goes from the cheapest test to the dearest. The first two proofs hold for the whole surfaces,
// hence a confidence of 100 with no samples; AreSameCanonicals returning false proves nothing and
// leads on to sampling.
void VekConfusionSurSurImp::Decide() {
  if (loopSizes_.size() != 1)
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "There should be one edge-curve loop.", "Run2");
  if (!VekIsGiven(surfaces_[0]) || !VekIsGiven(surfaces_[1])) {
    VekOzmnull();
    state_ = kError;
  } else if (surfaces_[0] == surfaces_[1]) {
    state_ = kConfused, confidence_ = 100;
  } else if (checkCanonicals_ && AreSameCanonicals()) {
    state_ = kConfusedCanonicals, confidence_ = 100;
  } else {
    state_ = DecideBySampling();
  }
}

// Definitions are compared exactly: what rounding sets apart is left to the samples.
bool VekConfusionSurSurImp::AreSameCanonicals() const {
  const VekSurface* const basic[2] = {surfaces_[0]->GetBasicSurface(), surfaces_[1]->GetBasicSurface()};
  // Fills both typed pointers only if the two basic surfaces are of kind T. A pair of different
  // kinds therefore fails each test below and reaches the final false.
  const auto both = [&]<class T>(const T*& a, const T*& b) {
    if (!basic[0]->IsATypeOf(T::kType) || !basic[1]->IsATypeOf(T::kType)) return false;
    a = static_cast<const T*>(basic[0]), b = static_cast<const T*>(basic[1]);
    return true;
  };
  if (const VekPlane * a, *b; both(a, b)) {
    VekMathPlane p, q;
    a->GetPlane(p), b->GetPlane(q);
    // Normals must match exactly, but the offset between the planes may go up to tolerance_. With
    // tolerance 0.01, parallel planes 0.005 apart pass and planes 0.02 apart go to sampling.
    return AreParallel(p.GetNormal(), q.GetNormal()) && p.DistanceTo(q.GetOrigin()) < tolerance_ &&
           q.DistanceTo(p.GetOrigin()) < tolerance_;
  }
  if (const VekCylinder * a, *b; both(a, b)) {
    const Frame f(*a), g(*b);
    // The origin may sit anywhere along the axis and the axis may point either way, as neither
    // changes the cylinder.
    return a->GetRadius() == b->GetRadius() && AreParallel(f.axis, g.axis) && IsOnAxis(g.origin, f) &&
           IsOnAxis(f.origin, g);
  }
  if (const VekCone * a, *b; both(a, b)) {
    VekMathPoint apex[2];
    a->GetApex(apex[0]), b->GetApex(apex[1]);
    // The axes must agree in direction too: about the same apex, an opposed axis opens the cone
    // the other way.
    return a->GetAngle() == b->GetAngle() && AreEqual(apex[0], apex[1]) && AreEqual(Frame(*a).axis, Frame(*b).axis);
  }
  // The axis is left out, because a sphere is the same about any direction.
  if (const VekSphere * a, *b; both(a, b))
    return a->GetRadius() == b->GetRadius() && AreEqual(Frame(*a).origin, Frame(*b).origin);
  if (const VekTorus * a, *b; both(a, b)) {
    const Frame f(*a), g(*b);
    // A torus mirrors onto itself through the plane of its centre circle, so opposed axes are
    // accepted, but the origins have to coincide.
    return a->GetMajorRadius() == b->GetMajorRadius() && a->GetMinorRadius() == b->GetMinorRadius() &&
           AreEqual(f.origin, g.origin) && AreParallel(f.axis, g.axis);
  }
  return false;
}

// Prepares the loop on both surfaces, then samples one of them. The result goes to state_; only
// kConfused also sets the count and the confidence.
int VekConfusionSurSurImp::DecideBySampling() {
  if (edges_.empty() || loopSizes_[0] != static_cast<int>(edges_.size())) return kError;
  Loop loops[2];
  bool isLarge = false;
  for (int i = 0; i < 2; ++i) {
    if (!Orient(i, loops[i])) return kError;
    const Extent extent(loops[i].box);
    if (!(extent.Get(0) > 0 && extent.Get(1) > 0)) return kError;
    // Dividing by units turns parameters into lengths: a side of 0.5 with a unit of 0.1 is 5 long.
    // PlaceLines keeps one tolerance free at either border, so a loop must be wider than two on at
    // least one surface.
    isLarge |=
        std::min(extent.Get(0) / loops[i].units[0], extent.Get(1) / loops[i].units[1]) > 2 * intersectionTolerance_;
  }
  if (!isLarge) return kLoopTooSmall;
  // other has no meaning while sampled is -1, so it must not be used before the next test.
  const int sampled = ChooseSurface(loops), other = 1 - sampled;
  if (sampled < 0) return kGapsTooLarge;
  const Loop& loop = loops[sampled];
  std::vector<double> lines[2];
  for (int direction = 0; direction < 2; ++direction) {
    // No value is a failure, while an empty list only means there is no room in this direction.
    // The other direction may still supply lines.
    auto placed = PlaceLines(sampled, loop, direction);
    if (!placed) return kError;
    lines[direction] = std::move(*placed);
  }
  if (lines[0].empty() && lines[1].empty()) return kNoSamples;

  // One solver serves all samples. It looks for points on the surface that was not chosen, within
  // tolerance_ and that surface's limits.
  const std::unique_ptr<VekPtSur> solver(
      VekCreatePtSurForInclusion(GetFactory(), configuration_.Get(), VekMathPoint(), surfaces_[other], tolerance_));
  if (!solver) return kError;
  solver->SetLimits(limits_[other]);
  solver->BestSolution = true;

  int count = 0;
  for (int direction = 0; direction < 2; ++direction)
    for (const double line : lines[direction]) {
      CheckInterrupt();
      const auto crossings = Clip(sampled, loop, direction, line);
      if (!crossings) return kError;
      // A line that starts outside the loop crosses it an even number of times. With an odd count
      // inside and outside cannot be told apart, so the line is skipped without failing the run.
      if (crossings->size() % 2) continue;
      std::vector<std::pair<double, double>> inside;
      // Sorted crossings pair up as entry and exit: 1, 4, 6, 9 gives the stretches 1 to 4 and 6 to
      // 9.
      for (size_t i = 0; i < crossings->size(); i += 2) inside.emplace_back((*crossings)[i], (*crossings)[i + 1]);
      // The place found for one sample starts the search for the next on the same line. Each line
      // begins without one, since its first point may lie far from the last of the line before.
      std::optional<VekSurParam> start;
      // Points run along the other parameter, so the spacing is converted with that parameter's
      // unit.
      for (const double at : Spread(inside, numPoints_[direction], minSpacing_ * loop.units[1 - direction])) {
        ++count;
        const VekSurParam param =
            direction == 0 ? surfaces_[sampled]->CreateParam(line, at) : surfaces_[sampled]->CreateParam(at, line);
        const Sample sample = TestSample(*solver, sampled, param, start);
        // One far sample disproves the confusion, so the rest need not be measured.
        if (sample != Sample::Near) return sample == Sample::Far ? kNotConfused : kError;
      }
    }
  if (count == 0) return kNoSamples;
  numSamples_ = count;
  // Share of the planned samples that were tested. With 5 lines of 10 points each way 100 are
  // planned, so 80 tested give 80. The factors 1. keep the products out of integer arithmetic.
  confidence_ = 100. * count / (1. * numLines_[0] * numPoints_[0] + 1. * numLines_[1] * numPoints_[1]);
  return kConfused;
}

// Builds one side per edge, in the order of edges_, and turns sides so that each ends where the
// next begins. Returns false, which becomes kError, if a curve is absent, limits are empty or
// cannot be carried over, or the box stays empty.
bool VekConfusionSurSurImp::Orient(int surface, Loop& loop) const {
  std::vector<VekSurParam> starts, ends;
  for (const Edge& edge : edges_) {
    const VekPCurve* const pcurve = edge.pcurves[surface];
    if (VekReportIf(!VekIsGiven(pcurve) || !VekIsGiven(edge.edge))) return false;
    Side side;
    const VekCurve* const reference = edge.edge->GetRefCurve();
    // The limits are given on the edge's reference curve; each end must be translated to the
    // parameter of this pcurve.
    if (edge.limits.IsEmpty() ||
        edge.edge->GetEquivalentParam(edge.limits.GetLow(), reference, pcurve, side.start) != 0 ||
        edge.edge->GetEquivalentParam(edge.limits.GetHigh(), reference, pcurve, side.end) != 0)
      return false;
    VekSurParam a, b;
    pcurve->GetSurParam(side.start, a), pcurve->GetSurParam(side.end, b);
    starts.push_back(a), ends.push_back(b);
    loop.sides.push_back(side);
    // A side of no length adds nothing to the box but stays in loop.sides, whose indices must
    // match edges_.
    if (side.start.GetParam() == side.end.GetParam()) continue;
    VekSurLimits box = pcurve->GetBoxUV(side.GetLimits());
    loop.box.AddInside(box);
  }
  // The surface parameters and the side are swapped together, since the later tests compare starts
  // and ends again.
  const auto reverse = [&](size_t i) {
    std::swap(starts[i], ends[i]);
    std::swap(loop.sides[i].start, loop.sides[i].end);
  };
  for (size_t i = 1; i < starts.size(); ++i) {
    if (i == 1) {  // the nearest two ends of the first edges decide which way the loop begins
      const double distances[] = {starts[0].SquareDistanceTo(starts[1]), starts[0].SquareDistanceTo(ends[1]),
                                  ends[0].SquareDistanceTo(starts[1]), ends[0].SquareDistanceTo(ends[1])};
      const auto nearest = std::min_element(distances, distances + 4) - distances;
      // The index holds two answers: below 2 the start of the first edge is nearest, and odd means
      // the end of the second. For 1, start to end, both are reversed; for 2, end to start,
      // neither.
      if (nearest < 2) reverse(0);
      if (nearest % 2) reverse(1);
    } else if (ends[i - 1].SquareDistanceTo(ends[i]) < ends[i - 1].SquareDistanceTo(starts[i])) {
      reverse(i);
    }
  }
  if (loop.box.IsEmpty()) return false;
  MeasureUnits(surface, loop);
  return true;
}

// Sets how much parameter makes one unit of length, from the mean speed at nine places of the box.
// A mean speed of 10 along u gives a unit of 0.1, so a length of 2 spans 0.2 in u.
void VekConfusionSurSurImp::MeasureUnits(int surface, Loop& loop) const {
  constexpr int kPlaces = 3;  // each way
  const Extent extent(loop.box);
  double speeds[2] = {0, 0};
  for (int i = 0; i < kPlaces * kPlaces; ++i) {
    // The places sit at 1/6, 1/2 and 5/6 of each side, away from the border of the box.
    const double shares[2] = {(i % kPlaces + 0.5) / kPlaces, (i / kPlaces + 0.5) / kPlaces};
    VekMathVector along[2];
    surfaces_[surface]->EvalFirstDeriv(
        surfaces_[surface]->CreateParam(std::lerp(extent.low[0], extent.high[0], shares[0]),
                                        std::lerp(extent.low[1], extent.high[1], shares[1])),
        along[0], along[1]);
    for (const int k : {0, 1}) speeds[k] += along[k].Norm() / (kPlaces * kPlaces);
  }
  // A direction with no speed at all takes 1, which avoids a division by zero.
  for (const int k : {0, 1}) loop.units[k] = speeds[k] > 0 ? 1 / speeds[k] : 1;
}

// Widest gap in space between one side's end and the next one's start, the last side leading back
// to the first. Measured on points rather than parameters, it compares directly with maxGap_.
double VekConfusionSurSurImp::GetGap(int surface, const Loop& loop) const {
  double gap = 0;
  const size_t n = edges_.size();
  for (size_t i = 0; i < n; ++i) {
    const size_t next = (i + 1) % n;
    gap = std::max(gap, edges_[i]
                            .pcurves[surface]
                            ->EvalPoint(loop.sides[i].end)
                            .DistanceTo(edges_[next].pcurves[surface]->EvalPoint(loop.sides[next].start)));
  }
  return gap;
}

// A closed loop comes before an open one, a long box before a compact one, the less simple kind before the simpler one.
int VekConfusionSurSurImp::ChooseSurface(const Loop loops[2]) const {
  const bool isOpen[2] = {GetGap(0, loops[0]) > maxGap_, GetGap(1, loops[1]) > maxGap_};
  if (isOpen[0] && isOpen[1]) return -1;
  // The flag doubles as an index: if loop 0 is open, 1 is returned, and otherwise 0.
  if (isOpen[0] != isOpen[1]) return isOpen[0];
  const double ratios[2] = {Extent(loops[0].box).GetRatio(), Extent(loops[1].box).GetRatio()};
  // A ratio counts only when more than twice the other: 10 against 4 picks the first, 10 against 6
  // leaves it to the ranks.
  if (ratios[0] > 2 * ratios[1]) return 0;
  if (ratios[1] > 2 * ratios[0]) return 1;
  const int ranks[2] = {GetRank(*surfaces_[0]), GetRank(*surfaces_[1])};
  // Samples the less simple surface, so that the solver searches the simpler one. For a plane and
  // a torus, points are taken on the torus.
  if (ranks[0] != ranks[1]) return ranks[1] > ranks[0];
  return ratios[0] < ratios[1];
}

// Chooses where the lines of one direction lie: forbidden bands are merged, and the lines are
// spread over what is left. Needs at least one edge, which DecideBySampling has checked.
std::optional<std::vector<double>> VekConfusionSurSurImp::PlaceLines(int surface, const Loop& loop,
                                                                     int direction) const {
  const Extent extent(loop.box);
  const double low = extent.low[direction], high = extent.high[direction];
  const double tolerance = intersectionTolerance_ * loop.units[direction],
               minSpacing = minSpacing_ * loop.units[direction];
  const auto coordinate = [&](const VekSurParam& p) { return direction == 0 ? p.GetParamU() : p.GetParamV(); };

  // Lines stay away from the corners of the loop and from where its edges turn back.
  std::vector<std::pair<double, double>> bands;
  const auto avoid = [&](double a, double b) {
    bands.emplace_back(std::max(std::min(a, b) - tolerance, low), std::min(std::max(a, b) + tolerance, high));
    // Bands are cut to the box. One left without width returns false and fails the whole
    // placement.
    return bands.back().first < bands.back().second;
  };
  for (size_t i = 0; i < edges_.size(); ++i) {
    const size_t next = (i + 1) % edges_.size();
    VekSurParam end, start;
    edges_[i].pcurves[surface]->GetSurParam(loop.sides[i].end, end);
    edges_[next].pcurves[surface]->GetSurParam(loop.sides[next].start, start);
    const VekSurLimits box = edges_[i].pcurves[surface]->GetBoxUV(loop.sides[i].GetLimits());
    const Extent own(box);
    // The first band spans any jump between two sides; the others surround the lowest and highest
    // coordinate of this edge.
    if (!avoid(coordinate(end), coordinate(start)) || !avoid(own.low[direction], own.low[direction]) ||
        !avoid(own.high[direction], own.high[direction]))
      return std::nullopt;
  }
  std::sort(bands.begin(), bands.end());
  std::vector<std::pair<double, double>> gaps;
  // Bands may overlap, so the sweep keeps the farthest end reached. Over 0 to 10 with tolerance
  // 0.1 and corners at 0, 4 and 10, the free gaps are 0.1 to 3.9 and 4.1 to 9.9.
  double reached = bands[0].second;
  for (const auto& band : bands) {
    if (band.first > reached) gaps.emplace_back(reached, band.first);
    reached = std::max(reached, band.second);
  }
  if (reached - bands[0].first < minSpacing) return std::vector<double>();
  return Spread(gaps, numLines_[direction], minSpacing);
}

// Finds where one line crosses the loop, as sorted values of the running parameter. No value means
// the intersection failed and ends the run; an empty list means the line is unclear and is passed
// over.
std::optional<std::vector<double>> VekConfusionSurSurImp::Clip(int surface, const Loop& loop, int direction,
                                                               double position) const {
  const Extent extent(loop.box);
  const auto at = [&](double running) {
    return direction == 0 ? surfaces_[surface]->CreateParam(position, running)
                          : surfaces_[surface]->CreateParam(running, position);
  };
  // A line that ends on an edge would give an unclear crossing: it begins and ends well outside the loop.
  const double margin = 0.1 * extent.Get(1 - direction);
  // The line must be declared before meeting, which keeps using it: locals are destroyed in
  // reverse order.
  const VekTemporary<VekPLine> line(GetFactory()->CreatePLine(at(extent.low[1 - direction] - margin),
                                                              at(extent.high[1 - direction] + margin),
                                                              edges_[0].pcurves[surface]->GetSurface()));
  if (!line) return std::nullopt;

  std::vector<double> crossings;
  std::unique_ptr<VekIntersectionPCrvPCrv> meeting;
  for (size_t i = 0; i < edges_.size(); ++i) {
    const VekPCurve* const pcurve = edges_[i].pcurves[surface];
    const VekCrvLimits limits = loop.sides[i].GetLimits();
    if (meeting) {
      // The intersector and its settings are kept from edge to edge; only the pcurve and its
      // limits change.
      meeting->SetPCurve(pcurve, limits);
    } else {
      meeting = std::make_unique<VekIntersectionPCrvPCrv>(GetFactory(), configuration_.Get(), pcurve, limits,
                                                          line.get(), line->GetLimits());
      meeting->SetExtremityTol(intersectionTolerance_);
      meeting->SetConfusionTol(intersectionTolerance_);
      meeting->SetTangentialTolerance(intersectionTolerance_ * 0.01);
      meeting->SetStabilizeConfusions(1);
    }
    if (meeting->Run() != 0) return std::nullopt;
    // An edge that runs along the line has no single crossing, so the whole line is given up.
    if (meeting->GetNumberOfConfusions() > 0) return std::vector<double>();
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      VekCrvParam param;
      meeting->GetCurveParam(pcurve, param);
      const VekSurParam place = pcurve->GetSurParam(param);
      const double coordinates[2] = {place.GetParamU(), place.GetParamV()};
      // The point must lie on the line as seen from the edge, and both curves must truly cross
      // there. A mere touch would shift the pairing of entries and exits.
      if (std::fabs(coordinates[direction] - position) > intersectionTolerance_ * loop.units[direction] ||
          meeting->GetPointCrossing(pcurve) != VekIntersectionPCrvPCrvCrossingTrue ||
          meeting->GetPointCrossing(line.get()) != VekIntersectionPCrvPCrvCrossingTrue)
        return std::vector<double>();
      crossings.push_back(coordinates[1 - direction]);
    }
  }
  std::sort(crossings.begin(), crossings.end());
  // Only exactly equal neighbours are merged, which is why sorting comes first.
  crossings.erase(std::unique(crossings.begin(), crossings.end()), crossings.end());
  return crossings;
}

// Measures one point against the other surface. start gives a nearby place to search from and
// receives the place found; squareDistance_ and places_ are updated when this sample is the worst
// so far.
VekConfusionSurSurImp::Sample VekConfusionSurSurImp::TestSample(VekPtSur& solver, int surface, const VekSurParam& param,
                                                                std::optional<VekSurParam>& start) {
  const VekMathPoint point = surfaces_[surface]->EvalPoint(param);
  constexpr int kIterationLimit = 7;
  if (start) {
    solver.SetPoint(point, *start);
    if (solver.Run() != 0) return Sample::Failed;
    const int diagnostic = solver.GetDiagnostic();
    if (diagnostic != 0 && diagnostic != kIterationLimit) return Sample::Failed;
    // Running out of steps is no failure: dropping start sends the point through the full search
    // below.
    if (diagnostic == kIterationLimit) start.reset();
  }
  if (!start) {
    solver.SetPoint(point);
    if (solver.Run() != 0) return Sample::Failed;
  }
  const bool isWidened = solver.GetNumberOfPoints() != 1;
  if (isWidened) {  // beyond the tolerance, or missed from the start: the whole surface reports how far it is
    // The bound of tolerance_ hides how far a distant point is. It is widened to the model size
    // for this search and put back afterwards, or later samples would search with the wide bound.
    solver.SetMaxDistanceBound(GetModelTolerance().ModelSize());
    solver.SetPoint(point);
    if (solver.Run() != 0 || solver.GetNumberOfPoints() != 1) return Sample::Failed;
  }
  // The place found beside the former one may not be the nearest. That counts where it is farther than all before.
  if (start && !isWidened && solver.GetSquareDistance() > squareDistance_) {
    solver.SetPoint(point);
    if (solver.Run() != 0 || solver.GetNumberOfPoints() != 1) return Sample::Failed;
  }
  const double squareDistance = solver.GetSquareDistance();
  start = solver.GetSurParam();
  if (isWidened) solver.SetMaxDistanceBound(tolerance_);
  const bool isFar = squareDistance > tolerance_ * tolerance_;
  if (isFar || squareDistance > squareDistance_) {
    squareDistance_ = squareDistance;
    // Stored by surface, not by role: the sampled surface may be either one.
    places_[surface] = param, places_[1 - surface] = *start;
  }
  return isFar ? Sample::Far : Sample::Near;
}
