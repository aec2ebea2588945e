/*
 * Finds the least distance between two limited curves and the parameters where it is reached. A
 * run starts from the middles of both limits and then goes by the kind of the curves: two lines,
 * windings around one axis, a line and a curve, or any two curves. Places are offered to Take,
 * which keeps square_ and param_ in step. The best square so far is also the reach of the next
 * search, so the cheap looks at samples and ends come before the search of arcs. Only a contact
 * found by intersection sets the distance without Take.
 */
#include "pelmora/distance/VekDistanceMinCrvCrvCx2.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "MinimizeFunctionX.h"
#include "MinimizeFunctionXY.h"
#include "VekArcStretches.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekEquallyNear.h"
#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathChord.h"
#include "VekMathInterval2D.h"
#include "VekMathLine.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareDistXYs.h"
#include "VekMeetingAttributes.h"
#include "VekOffsetSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnCurve.h"
#include "VekReportIf.h"
#include "VekRestore.h"
#include "VekSearchedPart.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekWinding.h"
#include "pelmora/distance/VekDistanceMinPtCrvCx2.h"
#include "pelmora/distance/VekFunctionSquareDistLnCrv.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

// The least square distance between places where arcs of two curves meet, as far as it is below a known one. Between
// curves of many arcs, few pairs of them are as near as that.
static double FindNearestKnots(const VekCurve* const curves[2], const VekCrvLimits limits[2], double known) {
  constexpr long kMany = 1000;  // pairs of arcs
  int first[2], last[2];
  // Just the inner knots count, each being the start of its arc: limits from arc 2 to arc 5 give
  // the knots 3, 4 and 5.
  for (int i = 0; i < 2; ++i) first[i] = limits[i].GetLow().GetArc() + 1, last[i] = limits[i].GetHigh().GetArc();
  // 30 by 30 knots make 900 pairs, and the known distance is returned as it is; 40 by 25 make
  // 1000, and the search starts. A curve without inner knots has nothing to offer.
  if (last[0] < first[0] || last[1] < first[1] || long(last[0] - first[0] + 1) * (last[1] - first[1] + 1) < kMany)
    return known;
  // The curve with fewer knots is walked through one by one, and the other is asked for its arcs
  // near each of them.
  const int few = last[0] - first[0] < last[1] - first[1] ? 0 : 1, many = 1 - few;
  for (int i = first[few]; i <= last[few]; ++i) {
    const VekMathPoint knot = curves[few]->EvalPoint(curves[few]->CreateParam(0, i));
    curves[many]->VisitArcsNear(knot, first[many], last[many], known, [&](int k) {
      known = std::min(known, knot.SquareDistanceTo(curves[many]->EvalPoint(curves[many]->CreateParam(0, k))));
      return true;
    });
  }
  // This is a bound for the search of arcs and comes without parameters, so it must not be stored
  // in square_.
  return known;
}

VekDistanceMinCrvCrvCx2::VekDistanceMinCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekCurve* curve1, VekCurve* curve2)
    : VekDistanceMinCrvCrv(factory), curve_{curve1, curve2}, configuration_(configuration) {
  // A missing argument is reported, but the object is still made; RunOperator then refuses to run.
  if (!factory || !curve1 || !curve2) VekOzmnull();
  for (int i = 0; i < 2; ++i) {
    if (curve_[i]) limits_[i] = curve_[i]->GetLimits();
    param_[i] = limits_[i].GetLow();
  }
}

VekDistanceMinCrvCrvCx2::VekDistanceMinCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekCurve* curve1, VekCurve* curve2, const VekPointOnCurve* start1,
                                                 const VekPointOnCurve* end1, const VekPointOnCurve* start2,
                                                 const VekPointOnCurve* end2)
    : VekDistanceMinCrvCrvCx2(factory, configuration, curve1, curve2) {
  // Without all four points the limits stay those of the whole curves, set by the other
  // constructor.
  if (VekReportIf(!start1 || !end1 || !start2 || !end2)) return;
  const VekPointOnCurve* const points[2][2] = {{start1, end1}, {start2, end2}};
  for (int i = 0; i < 2; ++i) {
    VekCrvParam ends[2];
    for (int k = 0; k < 2; ++k) points[i][k]->GetParam(ends[k]);
    limits_[i] = VekCrvLimits(ends[0], ends[1], 1);
    param_[i] = limits_[i].GetLow();
  }
}

VekDistanceMinCrvCrvCx2::~VekDistanceMinCrvCrvCx2() = default;

VekGeoOpTimer* VekDistanceMinCrvCrvCx2::GetTimer() { return VekTimerOf<"VekDistanceMinCrvCrv">(); }

// --- Options and results

void VekDistanceMinCrvCrvCx2::SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) {
  limits_[0] = first, limits_[1] = second;
}

void VekDistanceMinCrvCrvCx2::SetMaxDistance(double distance) {
  // A negative distance is ignored. In maxSquare_ a negative value means that there is no maximum.
  if (distance >= 0) maxSquare_ = distance * distance;
}

// Ask only after a run that got as far as its first place; until then square_ may be -1.
double VekDistanceMinCrvCrvCx2::GetDistance() const { return std::sqrt(square_); }

// The comparison is strict. When no place is nearer than the maximum, the run leaves square_ equal
// to maxSquare_, and the answer is no.
VekBoolean VekDistanceMinCrvCrvCx2::MinDistanceFound() const { return maxSquare_ < 0 || maxSquare_ > square_; }

void VekDistanceMinCrvCrvCx2::GetCurveParam(const VekCurve* curve, VekCrvParam& param) const {
  // Whatever is not the first curve is taken for the second. If both are the same curve, the
  // parameter is that of the first.
  param = param_[curve == curve_[0] ? 0 : 1];
}

VekPointOnCurve* VekDistanceMinCrvCrvCx2::GetPointOnCurve(const VekCurve* curve) const {
  if (VekReportIf(!GetFactory())) return nullptr;
  for (int i = 0; i < 2; ++i)
    if (curve && curve == curve_[i]) return GetFactory()->CreatePointOnCurve(param_[i], curve_[i]);
  return nullptr;
}

// --- The run

int VekDistanceMinCrvCrvCx2::RunOperator() {
  // A run that is refused below leaves this mark instead of the distance of an earlier run.
  square_ = -1;
  if (VekReportIf(!GetFactory() || !VekIsGiven(curve_[0]) || !VekIsGiven(curve_[1]))) return 0;
  VekRequireFinite(*this, "VekCrvLimits", limits_[0], limits_[1]);
  if (limits_[0].IsEmpty() || limits_[1].IsEmpty()) return 0;
  const VekRestore first(limits_[0]), second(limits_[1]);  // the next run may find the curves elsewhere
  for (int i = 0; i < 2; ++i) limits_[i] = VekGetSearchedPart(*curve_[i], limits_[i]);
  // Nothing is known yet, so the first place measured is nearer than this.
  square_ = HUGE_VAL;
  VekCrvParam middle[2];
  for (int i = 0; i < 2; ++i) middle[i].SetParam(0.5, limits_[i]);
  // The middles give the later steps a finite reach to start from.
  Take(middle[0], middle[1]);
  if (maxSquare_ >= 0 && square_ > (1 - GetModelTolerance().RelativeEpsilon()) * maxSquare_) {
    // From here on only places nearer than the maximum are of interest. With a maximum of 3 and
    // middles 5 apart, square_ goes from 25 to 9, while param_ still tells the middles.
    square_ = maxSquare_;
    if (AreApartByOffset()) return 0;
  }
  const VekLocked<const VekCurve> locked[] = {curve_[0], curve_[1]};
  std::unique_ptr<VekMathCurve> form[2];
  bool isLine[2];
  for (int i = 0; i < 2; ++i) {
    form[i].reset(curve_[i]->HasMathCurve() ? curve_[i]->CreateMathCurve() : nullptr);
    isLine[i] = form[i] && form[i]->IsATypeOf(VekMathCurve::kLine);
  }
  if (isLine[0] && isLine[1]) {
    RunLineLine();
  } else if (const auto pair = VekWindingPair::Find(curve_, limits_); pair && (pair->count > 0 || pair->sine == 0)) {
    // This needs places where the windings cross, or windings that run side by side, with a sine
    // of 0. Pairs with neither are left to the branches below.
    RunWindings(*pair);
  } else if (isLine[0] || isLine[1]) {
    const int side = isLine[0] ? 0 : 1;
    RunLineCurve(side, static_cast<const VekMathLine&>(*form[side]));
  } else {
    RunCurveCurve();
    // TakeContact judges directions and gap at param_, so a parameter that is nearly an end has to
    // be that end first.
    SnapToLimits();
    TakeContact();
  }
  // The contact, or one of the other branches, may have set new parameters.
  SnapToLimits();
  return 0;
}

// By more than rounding.
bool VekDistanceMinCrvCrvCx2::IsNearer(double square, double thanSquare) const {
  // The margin is a length, so it has to be taken from the distances and not from their squares.
  return std::sqrt(square) < std::sqrt(thanSquare) - VekGetRoundingOfDistances(GetModelTolerance());
}

bool VekDistanceMinCrvCrvCx2::Take(const VekCrvParam& first, const VekCrvParam& second) {
  const VekMathPoint place = curve_[0]->EvalPoint(first);
  const double square = place.SquareDistanceTo(curve_[1]->EvalPoint(second));
  // Written this way round, the test also turns away a distance that is not a number.
  if (!(square < square_)) return false;
  // Of places that are equally near, as where a line crosses a circle, the first one stays: rounding must not choose.
  constexpr double kAside = 10;  // resolutions
  const VekTolerance& model = GetModelTolerance();
  // A gain within rounding is accepted only close to the place already held, where it refines that
  // place. With a resolution of 0.001, one 0.005 away is taken and one 5 away is not.
  if (!IsNearer(square, square_) && place.DistanceTo(curve_[0]->EvalPoint(param_[0])) > kAside * model.Resolution())
    return false;
  square_ = square;
  param_[0] = first, param_[1] = second;
  return true;
}

// --- Lines

// Where the segments face each other the perpendicular decides, else an end. Parallel ones are as near wherever they
// face each other: the first end of the second line that does so is returned, else one of the first line.
void VekDistanceMinCrvCrvCx2::RunLineLine() {
  VekMathPoint ends[2][2];
  VekMathVector along[2];
  for (int i = 0; i < 2; ++i) {
    ends[i][0] = curve_[i]->EvalPoint(limits_[i].GetLow()), ends[i][1] = curve_[i]->EvalPoint(limits_[i].GetHigh());
    along[i] = ends[i][1] - ends[i][0];
  }
  const auto at = [&](int side, double ratio) {
    VekCrvParam param;
    param.SetParam(ratio, limits_[side]);
    return param;
  };
  const VekTolerance& model = GetModelTolerance();
  const VekMathVector between = ends[1][0] - ends[0][0];
  const double a = along[0].SquareNorm(), b = along[1].SquareNorm(), c = along[0] * along[1];
  const double determinant = (along[0] ^ along[1]).SquareNorm();
  const bool isParallel = determinant <= model.SquareAngleEpsilon() * a * b;
  // Being strict, this also keeps out a line of no length, whose determinant is 0, and so the
  // divisions below are possible.
  if (determinant > model.SquareRelativeEpsilon() * a * b) {
    const double p = between * along[0], q = between * along[1];
    // s and t are shares of the two segments. From (0, 0) to (2, 0) and from (1, 1) to (1, 3), a =
    // b = 4, c = 0, p = q = 2 and the determinant is 16. That gives s = 0.5 and t = -0.5, so the
    // perpendicular misses the second segment and its end (1, 1) decides.
    const double s = (b * p - c * q) / determinant, t = (c * p - a * q) / determinant;
    if (s >= 0 && s <= 1 && t >= 0 && t <= 1) {
      Take(at(0, s), at(1, t));
      // Lines between the two bounds are solved and still count as parallel, so they go on to the
      // choice of an end.
      if (!isParallel) return;
    }
  }
  const auto getPair = [&](int side, int k) {
    const int other = 1 - side;
    // The end k of one line is paired with the place nearest to it on the other.
    const double foot = VekNearestShare(ends[side][k] - ends[other][0], along[other]);
    return side == 0 ? std::pair(at(0, k), at(1, foot)) : std::pair(at(0, foot), at(1, k));
  };
  for (const int side : {0, 1})
    for (const int k : {0, 1}) {
      const auto [first, second] = getPair(side, k);
      Take(first, second);
    }
  if (!isParallel || !MinDistanceFound()) return;
  const double most = GetDistance() + model.Epsg();  // rounding must not choose the place
  for (const int side : {1, 0})
    for (const int k : {0, 1}) {
      const auto [first, second] = getPair(side, k);
      if (curve_[0]->EvalPoint(first).DistanceTo(curve_[1]->EvalPoint(second)) > most) continue;
      // Only the place is exchanged. square_ keeps the least value found, from which this one may
      // differ by the tolerance.
      param_[0] = first, param_[1] = second;
      return;
    }
}

void VekDistanceMinCrvCrvCx2::RunLineCurve(int side, const VekMathLine& line) {
  const int other = 1 - side;
  // The order matters: samples and ends bring square_ down over the full limits, and only then can
  // the turns that are too far away be left out.
  LookAtSamples();
  LookAtEnds();
  LeaveOutTurns();
  const VekTolerance& model = GetModelTolerance();
  const VekMathVector direction = line.GetDirection();
  VekMathSetOfPointsND minima(1);
  for (const VekStretchPair& pair : VekFindNearStretches(curve_, limits_, std::sqrt(square_))) {
    CheckInterrupt();
    const VekArcStretch& stretch = pair.on[other];
    VekMathBox near = stretch.box;
    // The stretches were chosen with the distance known before the loop. Take may have lowered it
    // since, so each box is tested again with the present one.
    near.Inflate(std::sqrt(square_));
    if (!near.IsIntersecting(line)) continue;
    const VekMathFunctionX* xyz[3];
    curve_[other]->GetArcEquation(stretch.arc, xyz[0], xyz[1], xyz[2]);
    const VekMeetingAttributes attributes(std::sqrt(square_), model);
    // The place on the line follows from the one on the curve as the foot of a perpendicular, so
    // one variable is enough.
    MinimizeFunctionX(
        VekFunctionSquareDistLnCrv(configuration_.Get(), xyz, line.GetOrigin(), VekMathDirection(direction), model),
        VekMathInterval(stretch.low, stretch.high), minima, &attributes.list, configuration_.Get());
    for (int i = 0; i < minima.GetNumberOfPoints(); ++i) {
      const VekCrvParam place = curve_[other]->CreateParam(minima[i][0], stretch.arc);
      // The foot in the parameter of the line. With origin (1, 0, 0), direction x and scale 2, the
      // point (7, 3, 0) gives 6 / 2 = 3.
      const double foot = (curve_[other]->EvalPoint(place) - line.GetOrigin()) * direction / line.GetScale();
      if (foot < limits_[side].GetLowParam() || foot > limits_[side].GetHighParam()) continue;  // the ends answer
      const VekCrvParam onLine = curve_[side]->CreateParam(foot);
      side == 0 ? Take(onLine, place) : Take(place, onLine);
    }
  }
}

// --- Windings

// Around one axis the distance is least where the curves cross on the unrolled cylinder. Those that run side by side
// there keep theirs, and one of the ends faces the other curve. The result is the place nearest to the definition.
void VekDistanceMinCrvCrvCx2::RunWindings(const VekWindingPair& pair) {
  // No crossing means that the windings run side by side, and then an end is enough.
  if (pair.count == 0) return LookAtEnds();
  const double start = curve_[0]->GetMaxLimits().GetLowParam(), step = pair.step[0];
  // The crossing nearest to the start of the definition, kept among those that exist. With the
  // first at 1, a step of 6 and a start at 14, 13 / 6 rounds to 2 and the parameter is 13. A step
  // of 0 would divide by zero.
  const double k = step == 0 ? 0 : std::clamp(std::round((start - pair.first[0]) / step), 0., pair.count - 1.);
  // The same k must serve both curves, since a crossing is one pair of parameters.
  Take(curve_[0]->CreateParam(pair.first[0] + k * step), curve_[1]->CreateParam(pair.first[1] + k * pair.step[1]));
}

void VekDistanceMinCrvCrvCx2::LeaveOutTurns() {
  // The second curve is measured against the limits of the first as just narrowed. This is sound
  // only if square_ already belongs to a real place or to the maximum. RunOperator puts the limits
  // back at its end.
  for (int i = 0; i < 2; ++i)
    if (const auto winding = VekWinding::Find(*curve_[i], limits_[i]))
      if (const auto near = winding->GetTurnsNear(*curve_[1 - i], limits_[1 - i], std::sqrt(square_)))
        limits_[i] = *near;
}

// --- Any two curves

// An arc may be a mere place, as the border of a ball at its pole. Then no pair of parameters is better than the next,
// which a search would find out for each.
bool VekDistanceMinCrvCrvCx2::TakeFromStill(const VekStretchPair& pair) {
  for (int side = 0; side < 2; ++side) {
    const VekArcStretch &still = pair.on[side], &stretch = pair.on[1 - side];
    VekMathPoint low, high;
    still.box.GetLow(low), still.box.GetHigh(high);
    // The box of an arc that is a mere place has a diagonal within the tolerance.
    if (low.DistanceTo(high) > GetModelTolerance().Epsg()) continue;
    const VekCurve& other = *curve_[1 - side];
    // All parameters of the still arc give the same place, so its low one will do.
    const VekCrvParam at = curve_[side]->CreateParam(still.low, still.arc);
    VekDistanceMinPtCrvCx2 nearest(
        GetFactory(), configuration_.Get(), curve_[side]->EvalPoint(at), &other,
        VekCrvLimits(other.CreateParam(stretch.low, stretch.arc), other.CreateParam(stretch.high, stretch.arc)));
    nearest.Run();
    side == 0 ? Take(at, nearest.GetParam()) : Take(nearest.GetParam(), at);
    // The pair is dealt with even if Take has refused the place, and needs no search.
    return true;
  }
  return false;
}

void VekDistanceMinCrvCrvCx2::RunCurveCurve() {
  LookAtSamples();
  LookAtEnds();
  LeaveOutTurns();
  const double noise = GetModelTolerance().SquareMinLength();
  // At a distance of almost nothing there is no nearer place to find, and a contact already
  // settles the result.
  if (square_ <= noise || TakeContact()) return;
  constexpr double kRounding = 1e-9, kSame = 1e-14;
  // The knots may give a shorter reach than square_. The small addition keeps pairs that lie just
  // at that reach from being lost to rounding.
  const double reach = std::sqrt(FindNearestKnots(curve_, limits_, square_)) * (1 + kRounding);
  std::vector<VekStretchPair> pairs = VekFindNearStretches(curve_, limits_, reach, VekWindingArcs::kTurnByTurn);
  const auto apart = [](const VekStretchPair& pair) { return pair.on[0].box.SquareDistanceTo(pair.on[1].box); };
  // Near boxes come first, because they are likely to lower square_ soon. The sort is stable, so
  // pairs equally far apart keep their order and the result does not vary.
  std::stable_sort(pairs.begin(), pairs.end(),
                   [&](const VekStretchPair& a, const VekStretchPair& b) { return apart(a) < apart(b); });
  for (const VekStretchPair& pair : pairs) {
    // Curves that keep their distance come no nearer anywhere, but for rounding.
    if (apart(pair) >= square_ * (1 - kSame) || square_ <= noise) break;
    // The boxes are sorted, so the break above ends the search for all later pairs too. If square_
    // has come down to 2 and the next boxes are 2.5 apart, in squares, nothing behind them can be
    // nearer.
    if (TakeFromStill(pair)) continue;
    const VekMathFunctionX* xyz[2][3];
    for (int i = 0; i < 2; ++i) curve_[i]->GetArcEquation(pair.on[i].arc, xyz[i][0], xyz[i][1], xyz[i][2]);
    SearchArcs(VekMathSquareDistXYs(3, xyz[0], xyz[1], configuration_.Get()), pair, 0);
  }
}

// Descends from the nearest pair of a coarse grid.
void VekDistanceMinCrvCrvCx2::LookAtSamples() {
  // Curves that go on far beyond their definition are mostly near each other where they are defined.
  const VekCrvLimits given[] = {limits_[0], limits_[1]};
  bool isWide = false;
  for (int i = 0; i < 2; ++i) {
    constexpr double kMuchWider = 100;
    const VekCrvLimits own = curve_[i]->GetMaxLimits();
    // A curve defined on 0 to 1 but limited to -500 to 500 is 1000 times as wide and is first
    // sampled on 0 to 1. Limits that do not contain the whole definition are left alone.
    if (!(given[i].GetHighParam() - given[i].GetLowParam() > kMuchWider * (own.GetHighParam() - own.GetLowParam())) ||
        !given[i].IsContaining(own))
      continue;
    limits_[i] = own, isWide = true;
  }
  // The inner call finds these curves limited to their definition, which is not wide, and so the
  // calls end there.
  if (isWide) LookAtSamples();
  // The limits asked for are put back, and the same look follows over their full width.
  std::copy_n(given, 2, limits_);
  constexpr int kSamples = 10;
  VekCrvParam params[2][kSamples];
  VekMathPoint points[2][kSamples];
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < kSamples; ++k) {
      // The shares run from 0 to 1 in ninths, so both ends are among the samples.
      params[i][k].SetParam(k / (kSamples - 1.), limits_[i]);
      points[i][k] = curve_[i]->EvalPoint(params[i][k]);
    }
  // All 100 pairs are compared by more than rounding, so of equally near ones the first is kept.
  int best[2] = {0, 0};
  for (int i = 0; i < kSamples; ++i)
    for (int k = 0; k < kSamples; ++k)
      if (IsNearer(points[0][i].SquareDistanceTo(points[1][k]),
                   points[0][best[0]].SquareDistanceTo(points[1][best[1]])))
        best[0] = i, best[1] = k;
  const VekMathFunctionX* xyz[2][3];
  double at[2], low[2], high[2];
  for (int i = 0; i < 2; ++i) {
    curve_[i]->GetEquation(xyz[i][0], xyz[i][1], xyz[i][2]);
    at[i] = params[i][best[i]].GetParam();
    limits_[i].GetExtremities(low[i], high[i]);
  }
  // The sample is offered before the descent, so a descent that ends farther away cannot spoil the
  // result.
  Take(params[0][best[0]], params[1][best[1]]);
  const VekMathSquareDistXYs distance(3, xyz[0], xyz[1], configuration_.Get());
  const VekMathAttrScaleOption scale(2, 1);
  // The descent starts at the values in at, stays within the limits and leaves its result in at.
  MinimizeNewtonFunctionXY(distance, at[0], at[1], low[0], high[0], low[1], high[1], GetModelTolerance(), &scale,
                           configuration_.Get());
  Take(curve_[0]->CreateParam(at[0]), curve_[1]->CreateParam(at[1]));
}

void VekDistanceMinCrvCrvCx2::LookAtEnds() {
  for (const bool isHigh : {false, true})
    for (int side = 0; side < 2; ++side) {
      const int other = 1 - side;
      const VekCrvParam end = isHigh ? limits_[side].GetHigh() : limits_[side].GetLow();
      VekDistanceMinPtCrvCx2 nearest(GetFactory(), configuration_.Get(), curve_[side]->EvalPoint(end), curve_[other],
                                     limits_[other]);
      // Nothing farther than the known place is of use, which lets the search of the other curve
      // stop early.
      nearest.SetMaxSqrDist(square_);
      nearest.Run();
      // Without a nearer place the parameter of this search must not be used.
      if (!(nearest.GetSquareDistance() < square_)) continue;
      // Take expects the parameter of the first curve first, whichever curve the end belongs to.
      side == 0 ? Take(end, nearest.GetParam()) : Take(nearest.GetParam(), end);
    }
}

// Whole curves may be as near as the known place, as of parallel circles and rings through each other's centre: only
// what is nearer than that by more than rounding is looked for. Where the solver gives up, the longer stretch is
// halved.
void VekDistanceMinCrvCrvCx2::SearchArcs(const VekMathSquareDistXYs& distance, const VekStretchPair& pair, int depth) {
  CheckInterrupt();
  const VekArcStretch &on1 = pair.on[0], &on2 = pair.on[1];
  constexpr double kRounding = 0.1;  // epsilons
  // With a known distance of 2 and an Epsg of 0.001 the reach is 1.9999. It is kept from going
  // below 0 when the curves almost touch.
  const double reach = std::max(0., std::sqrt(square_) - kRounding * GetModelTolerance().Epsg());
  const VekMeetingAttributes attributes(reach, GetModelTolerance());
  VekMathSetOfPointsND minima(2);
  const VekMathInterval x(on1.low, on1.high), y(on2.low, on2.high);
  const VekMathDiagnostic diagnostic =
      distance.Minimize(VekMathInterval2D(x, y), minima, &attributes.list, configuration_.Get());
  for (int i = 0; i < minima.GetNumberOfPoints(); ++i)
    Take(curve_[0]->CreateParam(minima[i][0], on1.arc), curve_[1]->CreateParam(minima[i][1], on2.arc));
  constexpr int kMostHalvings = 40;
  // A constant distance has no better place in its halves. The bound on the depth ends the halving
  // where the solver never settles: shared between both stretches, 40 halvings shorten each about
  // a million times.
  if (diagnostic == VekMathOK || diagnostic == VekMathConstantFunction || depth >= kMostHalvings) return;
  // The reach was set before the minima above were taken, so it is at worst too long. Each half
  // starts with a fresh one.
  for (const VekStretchPair& half : VekHalveStretches(curve_, pair, reach)) SearchArcs(distance, half, depth + 1);
}

// Curves on a surface and on an offset of it come no nearer than the offset.
bool VekDistanceMinCrvCrvCx2::AreApartByOffset() const {
  std::vector<const VekSurface*> supports[2];
  const auto add = [&](int side, const VekCurve* curve) {
    // Other curves name no surface and add nothing. A side without surfaces makes the answer
    // false, and the search goes on.
    if (curve->IsATypeOf(VekPCurve::kType))
      supports[side].push_back(static_cast<const VekPCurve*>(curve)->GetSurface());
  };
  for (int i = 0; i < 2; ++i)
    if (curve_[i]->IsATypeOf(VekEdgeCurve::kType)) {
      const auto* edge = static_cast<const VekEdgeCurve*>(curve_[i]);
      // An edge curve stands for several curves, and each of them may lie on another surface.
      for (const VekCurve* member = edge->GetNextCurve(nullptr); member; member = edge->GetNextCurve(member))
        add(i, member);
    } else {
      add(i, curve_[i]);
    }
  const auto getOffset = [](const VekSurface* surface, const VekSurface* reference) {
    // -1 means that the surface is no offset of the other one. It cannot be mistaken for a
    // distance, which is never negative.
    if (!surface->IsATypeOf(VekOffsetSurface::kType)) return -1.;
    const auto* offset = static_cast<const VekOffsetSurface*>(surface);
    return offset->GetReferenceSurface() == reference ? std::fabs(offset->GetOffset()) : -1.;
  };
  for (const VekSurface* first : supports[0])
    for (const VekSurface* second : supports[1]) {
      // Either surface may be the offset of the other.
      const double offset = std::max(getOffset(first, second), getOffset(second, first));
      // The caller has made sure that there is a maximum. With an offset of -5 and a maximum of 4,
      // 16 is below 25, so no place within the maximum can exist.
      if (offset >= 0 && maxSquare_ <= offset * offset * (1 + GetModelTolerance().RelativeEpsilon())) return true;
    }
  return false;
}

// Curves that touch, side by side or at an end, may keep a gap within the tolerance. Then the intersection decides.
bool VekDistanceMinCrvCrvCx2::TakeContact() {
  const VekTolerance& model = GetModelTolerance();
  constexpr double kContact = 10;  // square resolutions
  // The intersection is tried only for a gap that is more than nothing and less than about 3.2
  // resolutions, the root of 10. It also needs a configuration that is new enough.
  if (!configuration_.Get() || !MinDistanceFound() || square_ <= model.SquareMinLength() ||
      square_ >= kContact * model.SquareResolution() ||
      GetOzmLevel(configuration_.Get(), "VekDistanceMinCrvCrvCx2::RunOperator") <
          VekOzmVersionLevel_IntersectionCrvCrv_MeanPlaneMethod)
    return false;
  const VekMathVector along[2] = {curve_[0]->EvalFirstDeriv(param_[0]), curve_[1]->EvalFirstDeriv(param_[1])};
  // Side by side means that the directions are parallel, either way round, within the angle
  // tolerance.
  bool touches = (along[0] ^ along[1]).Norm() <= model.AngleEpsilon() * along[0].Norm() * along[1].Norm();
  // At an end the gap need not be perpendicular to the curve.
  const VekMathVector gap = curve_[1]->EvalPoint(param_[1]) - curve_[0]->EvalPoint(param_[0]);
  constexpr double kUpright = 0.01;
  // Between inner places the shortest gap is perpendicular to both curves. A cosine above 0.01,
  // about half a degree off, shows that an end is involved.
  for (int i = 0; i < 2; ++i) touches = touches || std::fabs(gap * along[i]) > kUpright * gap.Norm() * along[i].Norm();
  if (!touches) return false;
  // The operator is made without being run, because the limits and the method have to be set
  // first.
  const std::unique_ptr<VekIntersectionCrvCrv> meeting(
      VekCreateIntersection(GetFactory(), configuration_.Get(), curve_[0], curve_[1], VekSkillUnrun));
  meeting->UseLimits(&limits_[0], &limits_[1]);
  meeting->SetPlaneMethod(true);
  meeting->Run();
  if (meeting->GetNumberOfPoints() > 0) {
    // The walk begins before the first point, so one step is needed to reach it.
    meeting->BeginningPoint(), meeting->NextPoint();
    for (int i = 0; i < 2; ++i) param_[i] = meeting->GetCurveParam(curve_[i], i + 1);
  } else if (meeting->GetNumberOfCurves() > 0) {
    meeting->BeginningCurve(), meeting->NextCurve();
    meeting->GetFirstConfusionParam(param_[0], param_[1]);
  } else {
    // The curves do not meet for the intersection either, and the gap found stays the result.
    return false;
  }
  // Set directly, since Take would measure the small gap again.
  square_ = 0;
  return true;
}

void VekDistanceMinCrvCrvCx2::SnapToLimits() {
  // Only the parameter moves, by less than the tolerance; square_ is not measured again.
  const double same = GetModelTolerance().Epsg();
  for (int i = 0; i < 2; ++i)
    for (const VekCrvParam& end : {limits_[i].GetLow(), limits_[i].GetHigh()})
      if (std::fabs(param_[i] - end) < same) param_[i] = end;
}
