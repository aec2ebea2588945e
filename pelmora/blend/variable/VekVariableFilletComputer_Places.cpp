// Which place of the spine a section belongs to.
//
// Usually it is the one that lies in the plane of the section, and for smooth blends the one whose normal plane
// contains the ball's centre. The first rule may fail where the ball stands outside a bend, the second one beyond the
// centre of a bend: there the other one decides.

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekEdgeStart.h"
#include "VekHoldsBetween.h"
#include "VekMathFunctionX.h"
#include "VekMathIntervalND.h"
#include "VekSectionCells.h"
#include "VekSpinePlaces.h"
#include "VekSpineStretches.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekVariableFilletComputer.h"

// A ball that just fits between the supports has no direction. A smaller one has, which is nearly the same.
constexpr double kNearlyWhole = 0.98;
constexpr double kBesideBorder = 10;  // where an edge ends on a border, up to its own accuracy
constexpr double kMuchNearer = 0.5;

void VekVariableFilletComputer::ChoosePlaces() {
  isNearest_ = false;
  const bool usual = isSmooth_ && !IsOnSharpEdge() && !EndsAskew();
  SetRules(usual);
  if (!isSmooth_ || StartsByRules()) return;
  SetRules(!usual);
  if (!StartsByRules()) SetRules(usual);
}

void VekVariableFilletComputer::SetRules(bool isInNormalPlane) {
  shares_ = {};
  if (!isInNormalPlane) shares_ = FindShares();
  isInNormalPlane_ = isInNormalPlane;
  isOnlyRing_ = !shares_.AreWhole() && shares_.isClosed && CountEdges() == 1;
}

// A start that tells its place on the spine belongs to a blend that is there already. That may have been made between
// other limits, and goes on by its own rule.
bool VekVariableFilletComputer::StartsByRules() const {
  constexpr double kAccuracy = 0.1;  // of sections, in resolutions
  if (!inputInits_ || inputInits_->GetNumberOfPoints() == 0 || inputInits_->GetDimension() < dimension_) return true;
  double x[VekBallAlongSpine::kUnknowns], f[4];
  inputInits_->GetPoint(0, x);
  sides_.ToSides(x);
  DescribeBall(1)(x, f);
  return std::fabs(f[kSpine - 1]) <= kAccuracy * tolerance_.Resolution();
}

// All of it, so that blends along parts of one spine fit together.
VekMathInterval VekVariableFilletComputer::GetWholeSpine() const {
  const VekCrvLimits limits = sides_[2].GetCurve()->GetLimits();
  return {limits.GetLowParam() * sides_[2].GetParamScale(), limits.GetHighParam() * sides_[2].GetParamScale()};
}

bool VekVariableFilletComputer::LocateOnEdge(double t, EdgePlace& place) const {
  place.param = t;
  sides_[2].EvalCurve(t, place.spine, 2);
  for (int i = 0; i < 2; ++i) {
    VekSurParam there;
    if (!sides_[i].GetSurface()->InvertPoint(VekMathPoint() + place.spine[0], there)) return false;
    there.GetParams(place.onSupports[2 * i], place.onSupports[2 * i + 1]);
    place.normals[i] = sides_[i].EvalNormalToBlend(place.onSupports + 2 * i);
  }
  return true;
}

// Whether a support ends there, other than in its own beginning.
bool VekVariableFilletComputer::IsOnBorder(const EdgePlace& place) const {
  for (int k = 0; k < 4; ++k)
    if (IsOnBorder(place, k, false) || IsOnBorder(place, k, true)) return true;
  return false;
}

// The same for the low or high end of one parameter of both supports.
bool VekVariableFilletComputer::IsOnBorder(const EdgePlace& place, int k, bool isHigh) const {
  const VekSurface& support = *sides_[k / 2].GetSurface();
  const double at = place.onSupports[k], slack = kBesideBorder * tolerance_.Epsg();
  if (k % 2 ? support.IsClosedV() : support.IsClosedU()) return false;
  return isHigh ? at >= domain_.GetMax(k) - slack : at <= domain_.GetMin(k) + slack;
}

// The ball beside a place of an edge, wherever supports and spine end: so the answer is the same for all faces on the
// same surfaces.
bool VekVariableFilletComputer::FindBallAt(const EdgePlace& place, double part, double* x) const {
  double lengths[VekBallAlongSpine::kUnknowns];
  FindLengths(lengths);
  const double radius = VekEvalLaw(*size_, sides_[2], place.param),
               far = radius + 2 * FindWayToCentre(place, radius).Norm();
  VekMathIntervalND domain = domain_;
  const auto setRange = [&](int k, double low, double high, bool isClosed) {
    const double more = isClosed ? 0 : far / lengths[k];
    domain.SetInterval(k, {low - more, high + more});
  };
  const VekMathInterval spine = GetWholeSpine();
  setRange(kSpine, spine.GetMin(), spine.GetMax(), false);
  for (int k = 0; k < kSpine; ++k) {
    const VekBlendSide& side = sides_[k / 2];
    double limits[4], uv[2] = {place.onSupports[k / 2 * 2], place.onSupports[k / 2 * 2 + 1]};
    side.GetSurface()->GetMaxLimits().GetExtremities(limits[0], limits[1], limits[2], limits[3]);
    VekMathVector ends[2];
    for (const int end : {0, 1}) uv[k % 2] = limits[2 * end + k % 2], ends[end] = side.EvalPoint(uv);
    setRange(k, limits[k % 2], limits[2 + k % 2], (ends[0] - ends[1]).Norm() <= tolerance_.Resolution());
  }
  const VekEdgeStartKind kind = {part * wholeReach_, [&](double grown) { return CreateEquation(part * grown); },
                                 [&](double* y) { y[kSpine] = place.param; }};
  return VekEdgeStart(kind, sides_, domain, tolerance_).GrowFromPlace(place.onSupports, nullptr, nullptr, x);
}

// From the edge to the centre of the ball between the tangent planes.
VekMathVector VekVariableFilletComputer::FindWayToCentre(const EdgePlace& place, double radius) {
  return (place.normals[0] + place.normals[1]) * (radius / (1 + place.normals[0] * place.normals[1]));
}

bool VekVariableFilletComputer::IsTouching(const EdgePlace& place) const {
  return (place.normals[0] ^ place.normals[1]).Norm() <= tolerance_.AngularTolerance();
}

// Where the supports touch and the ball stands between them, it rolls from one edge to the next one. Returns whether
// that one leads into both supports. `inwards`: 1 or -1, along the spine.
bool VekVariableFilletComputer::HasNeighbour(const EdgePlace& place, int inwards) const {
  constexpr double kLeastSine = 1e-3;  // of its angle with a border that it leaves
  const VekMathVector normal = place.normals[0];
  if (normal * place.normals[1] > 0) return true;
  const VekMathVector own = place.spine[1] * (inwards / place.spine[1].Norm()), across = normal ^ own;
  VekBlendContact contacts[2];
  double onOwn = 0, onAcross = 0;  // how the way between the supports grows: 2 * onOwn * x * y + onAcross * y * y
  for (const int i : {0, 1}) {
    double d[2];
    sides_[i].Eval(place.onSupports + 2 * i, true, contacts[i]);
    if (!contacts[i].isRegular || !contacts[i].FindMove(across, d)) return true;
    const VekMathVector turn = (contacts[i].Nu * d[0] + contacts[i].Nv * d[1]) * sides_[i].GetSide();
    onOwn += turn * own, onAcross += turn * across;
  }
  const VekMathVector next = across * (2 * onOwn) - own * onAcross;
  if (!(next.Norm() > 0)) return true;
  for (int k = 0; k < 4; ++k) {
    double d[2];
    contacts[k / 2].FindMove(next / next.Norm(), d);
    const double move = d[k % 2];
    if (std::fabs(move) > kLeastSine && IsOnBorder(place, k, move > 0)) return false;
  }
  return true;
}

// How far the centre of a ball is from that of the bend, as a part of the way from there to the
// edge: below 0 beyond the centre, above 1 outside the bend.
double VekVariableFilletComputer::EvalRoom(const EdgePlace& place, const VekMathVector& toCentre) {
  return 1 - toCentre * place.spine[2] / place.spine[1].SquareNorm();
}

// Whether the spine is an edge of both supports that bends nearly as sharply as the ball above it. Beyond the centre of
// a bend its normal planes come back: there, and so all along the edge, the place follows from the plane of the
// section. Where the supports touch, tangent planes say nothing about the ball.
bool VekVariableFilletComputer::IsOnSharpEdge() const {
  constexpr int kPlaces = 32;
  constexpr double kLeastRoom = 0.05, kHardlyBent = 0.2;  // the latter: the curvature, times the ball's radius
  for (const double t : VekSpreadOverBends(sides_[2], GetWholeSpine(), kPlaces)) {
    const double radius = VekEvalLaw(*size_, sides_[2], t);
    EdgePlace place;
    sides_[2].EvalCurve(t, place.spine, 2);
    const double speed = place.spine[1].Norm();
    if ((place.spine[1] ^ place.spine[2]).Norm() * radius >= kHardlyBent * speed * speed * speed &&
        LocateOnEdge(t, place) && !IsTouching(place) && EvalRoom(place, FindWayToCentre(place, radius)) < kLeastRoom)
      return true;
  }
  return false;
}

// Whether the spine is an edge that ends where the blend runs past it at an angle, as where supports touch and several
// edges meet. Normal planes of neighbouring edges are not the same there, while the section's plane is.
bool VekVariableFilletComputer::EndsAskew() {
  constexpr double kLeastSine = 1e-4;
  const VekMathInterval whole = GetWholeSpine();
  VekMathVector ends[2][2];
  sides_[2].EvalCurve(whole.GetMin(), ends[0], 1), sides_[2].EvalCurve(whole.GetMax(), ends[1], 1);
  if ((ends[0][0] - ends[1][0]).Norm() <= tolerance_.Resolution() &&
      ends[0][1].GetAngleTo(ends[1][1]) <= tolerance_.AngularTolerance())
    return false;
  for (const double end : {whole.GetMin(), whole.GetMax()}) {
    EdgePlace place;
    if (!LocateOnEdge(end, place)) return false;
    const bool isTouching = IsTouching(place);
    if (isTouching && HasNeighbour(place, end == whole.GetMin() ? 1 : -1)) return true;
    if (isTouching || IsOnBorder(place)) continue;  // there is no neighbour
    // Each rule finds a ball on one side of a bend only.
    double x[VekBallAlongSpine::kUnknowns];
    const auto findBall = [&](bool isInNormalPlane) {
      isInNormalPlane_ = isInNormalPlane;
      return FindBallAt(place, kNearlyWhole, x);
    };
    if (!findBall(true) && !findBall(false)) continue;
    VekMathVector way[2];
    sides_[2].EvalCurve(x[kSpine], way, 1);
    const VekMathVector along = sides_[0].EvalNormalToBlend(x) ^ sides_[1].EvalNormalToBlend(x + 2);
    if ((along ^ way[1]).Norm() > kLeastSine * along.Norm() * way[1].Norm()) return true;
  }
  return false;
}

// Where the planes of sections fold, the normal planes of the edge decide. Beside it one way fades into the other, up
// to the end of an open edge at the most: its neighbour does not see the fold.
VekSectionShares VekVariableFilletComputer::FindShares() {
  constexpr int kPlaces = 64;
  constexpr double kLongest = 8;  // fading, in reaches
  const VekMathInterval whole = GetWholeSpine();
  VekSectionShares found{{}, whole.GetMin(), whole.Length() / kPlaces, sides_[2].GetCurve()->IsClosed() != 0};
  const std::vector<int> folds = FindFolds(kPlaces);
  for (int k = 0; k <= kPlaces && !folds.empty(); ++k) {
    double share = 1;
    for (const int fold : folds) {
      int way = std::abs(k - fold), most = k < fold ? fold : kPlaces - fold;
      if (found.isClosed) way = std::min(way, kPlaces - way), most = kPlaces / 2;
      share = std::min(share, way > 0 ? way / std::min(kLongest * wholeReach_ / found.step, double(most)) : 0);
    }
    found.values.push_back(VekRise(share));
  }
  return found;
}

// Which of the places that cut an edge into `count` parts lie where the planes of sections fold. They only do where the
// ball stands outside a bend, as round a branch inside a pipe. Most places there need no ball: how flat the planes are
// changes steadily.
std::vector<int> VekVariableFilletComputer::FindFolds(int count) {
  constexpr double kFarthest = 20;   // in radii: where the supports nearly touch, their tangent planes hold no ball
  constexpr int kLongestStep = 16;   // in parts
  constexpr double kSteady = 0.25;   // how far the middle of a step may be off its chord, as a part of what is left
  constexpr double kNearFold = 1.5;  // so flat, planes may turn over between any two places
  const VekMathInterval whole = GetWholeSpine();
  std::vector<EdgePlace> places(static_cast<size_t>(count) + 1);
  std::vector<double> flatness(places.size(), HUGE_VAL);
  isInNormalPlane_ = true;  // outside a bend there is always such a ball
  const auto isOutside = [&](int k) {
    EdgePlace& place = places[size_t(k)];
    const double t = std::lerp(whole.GetMin(), whole.GetMax(), double(k) / count);
    if (!IsBent(t) || !LocateOnEdge(t, place) || IsTouching(place)) return false;
    const double radius = VekEvalLaw(*size_, sides_[2], t);
    const VekMathVector toCentre = FindWayToCentre(place, radius);
    return toCentre.Norm() <= kFarthest * radius && IsOutside(place, toCentre);
  };
  const auto eval = [&](int k) { return flatness[size_t(k)] = EvalFlatness(places[size_t(k)]); };
  const std::function<void(int, int)> search = [&](int from, int to) {
    if (to - from < 2) return;
    const int middle = std::midpoint(from, to);
    const double low = flatness[size_t(from)], high = flatness[size_t(to)], between = eval(middle);
    const double least = std::min({low, between, high});
    if (to - from <= kLongestStep && least >= kNearFold &&
        std::fabs(between - std::midpoint(low, high)) <= kSteady * (least - 1))
      return;
    search(from, middle), search(middle, to);
  };
  for (int k = 0, first = -1; k <= count + 1; ++k) {
    const bool isIn = k <= count && isOutside(k);
    if (isIn && first < 0) first = k;
    if (isIn || first < 0) continue;
    eval(first), eval(k - 1), search(first, k - 1);
    first = -1;
  }
  isInNormalPlane_ = false;
  std::vector<int> folds;
  for (int k = 0; k <= count; ++k)
    if (flatness[size_t(k)] < 1) folds.push_back(k);
  return folds;
}

// False where the spine is straight.
bool VekVariableFilletComputer::IsBent(double t) const {
  constexpr double kStraight = 1e-6;  // the curvature, times the reach
  VekMathVector spine[3];
  sides_[2].EvalCurve(t, spine, 2);
  return (spine[1] ^ spine[2]).Norm() * wholeReach_ > kStraight * std::pow(spine[1].Norm(), 3);
}

// Whether the centre of a ball stands outside the bend of an edge.
bool VekVariableFilletComputer::IsOutside(const EdgePlace& place, const VekMathVector& toCentre) {
  constexpr double kHardly = 0.2;  // as a part of the bend's radius
  return EvalRoom(place, toCentre) >= 1 + kHardly;
}

// Below 1 where the planes of sections come back at a place of an edge, or turn away from it.
double VekVariableFilletComputer::EvalFlatness(const EdgePlace& place) const {
  constexpr double kLeastRoom = 0.3;  // of the way from the edge to where neighbouring planes cross
  constexpr double kStep = 1e-4;      // of the reach
  constexpr double kMostAskew = 0.5;  // of the ball's distance: how far along the edge the section's plane meets it
  double x[VekBallAlongSpine::kUnknowns], tangent[VekBallAlongSpine::kUnknowns], part = 1;
  if (!FindBallAt(place, part, x) && !FindBallAt(place, part = kNearlyWhole, x)) return 0;
  if (CreateEquation(part)->EvalTangent(x, tangent) != VekMathOK) return 0;
  const VekBallAlongSpine ball = DescribeBall(part);
  VekMathVector spine[2], centres[2], along[2];
  sides_[2].EvalCurve(x[kSpine], spine, 1);
  for (const int i : {0, 1}) {
    double y[VekBallAlongSpine::kUnknowns];
    for (int k = 0; k < VekBallAlongSpine::kUnknowns; ++k)
      y[k] = x[k] + (i ? 1 : -1) * kStep * wholeReach_ * tangent[k];
    const VekTriple<double> centre = ball.LocateCentre(y);
    centres[i] = VekMathVector(centre.x[0], centre.x[1], centre.x[2]);
    // Where the supports nearly touch, their tangent planes say little about the ball.
    if (!IsOutside(place, centres[i] - place.spine[0])) return HUGE_VAL;
    along[i] = sides_[0].EvalNormalToBlend(y) ^ sides_[1].EvalNormalToBlend(y + 2);
    const double sine = along[i].Norm();
    if (sine <= kVekParallelSine) return 0;  // the contacts are opposite each other, and planes turn about them
    along[i] = along[i] / sine;
  }
  const VekMathVector arm = spine[0] - centres[0];
  const double room = (along[0] * arm - along[1] * (spine[0] - centres[1])) / (along[0] * (centres[1] - centres[0])),
               askew = std::fabs(along[0] * arm) * spine[1].Norm() / (arm.Norm() * std::fabs(along[0] * spine[1]));
  return std::min(room / kLeastRoom, kMostAskew / askew);
}

// Whether the places of a track lie on the other side of an edge that goes round: the planes of sections hold those,
// too. The ball that belongs there may stand on a face of any shape, so that only the distance shows it.
bool VekVariableFilletComputer::IsAcrossRing(const VekBlendTrack& track) const {
  const VekMathSetOfPointsND& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1;
  for (const int k : {last / 2, last / 4, last - last / 4}) {
    double x[VekBallAlongSpine::kUnknowns];
    points.GetPoint(k, x);
    const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
    const auto isNearer = [&](double t) {
      return (sides_[2].EvalPoint(&t) - middle).Norm() <
             kMuchNearer * (sides_[2].EvalPoint(x + kSpine) - middle).Norm();
    };
    const double nearest =
        VekFindNearest(factory_, configuration_, sides_[2], sides_[2].GetCurve()->GetLimits(), middle);
    EdgePlace place;
    if (!isNearer(nearest) || !LocateOnEdge(nearest, place)) return false;
    double y[VekBallAlongSpine::kUnknowns];
    std::copy_n(x, VekBallAlongSpine::kUnknowns, y);
    y[kSpine] = nearest;
    if (!FindInRules(y) || !isNearer(y[kSpine])) return false;
  }
  return true;
}

// Whether another ball, which grows out of the edge, stands much nearer to it all along the track. It need not lie on
// the supports: another face may begin there. Where the track ends, that ball may have ended, too.
bool VekVariableFilletComputer::IsFarFromEdge(const VekBlendTrack& track) const {
  const VekMathSetOfPointsND& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1;
  const auto measure = [&](const double* x) {
    const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
    return (sides_[2].EvalPoint(x + kSpine) - middle).Norm();
  };
  const auto isFarAt = [&](double part) {
    const int k = std::min(static_cast<int>(part * last), last - 1);
    const double share = part * last - k;
    double x[VekBallAlongSpine::kUnknowns], beside[VekBallAlongSpine::kUnknowns];
    for (int c = 0; c < VekBallAlongSpine::kUnknowns; ++c) x[c] = std::lerp(points[k][c], points[k + 1][c], share);
    EdgePlace place;
    if (!LocateOnEdge(x[kSpine], place) || !FindBallAt(place, 1, beside)) return part == 0 || part == 1;
    return measure(beside) < kMuchNearer * measure(x);
  };
  return VekHoldsBetween(isFarAt) && isFarAt(0) && isFarAt(1);
}

// The planes across an edge pass blends of other edges, too. They go when there is one beside this edge.
void VekVariableFilletComputer::RemoveFarFromEdge() {
  if (tracks_.size() < 2) return;
  std::vector<bool> areNear;
  for (const VekBlendTrack& track : tracks_) areNear.push_back(!IsFarFromEdge(track));
  if (std::find(areNear.begin(), areNear.end(), true) == areNear.end()) return;
  SpreadOverSeams(areNear);
  areNear.flip();
  RemoveTracks(areNear);
}

// How much farther from the edge a section in a fold would be at another place that it belongs to as well, next to the
// nearest one. Positive where there is none.
double VekVariableFilletComputer::CompareWithNearest(const double* x) const {
  constexpr double kSame = 100;  // resolutions
  if (DescribeBall(1).EvalShareOfSection(x[kSpine]) == 1) return reach_;
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5,
                      own = sides_[2].EvalPoint(x + kSpine);
  double y[VekBallAlongSpine::kUnknowns];
  std::copy_n(x, VekBallAlongSpine::kUnknowns, y);
  y[kSpine] = VekFindNearest(factory_, configuration_, sides_[2], sides_[2].GetCurve()->GetLimits(), middle);
  if (!FindInRules(y)) return reach_;
  const VekMathVector other = sides_[2].EvalPoint(y + kSpine);
  if ((other - own).Norm() <= kSame * tolerance_.Resolution()) return reach_;
  return (other - middle).Norm() - (own - middle).Norm();
}

// Balls that roll on from one part of a closed edge to another stand at places of both. They belong to the nearer one,
// so that the blend is there once.
void VekVariableFilletComputer::LeaveToNearerPlaces() {
  if (!sides_[2].GetCurve()->IsClosed() || shares_.AreWhole() || tracks_.empty()) return;
  KeepWhere([this](const double* x) { return CompareWithNearest(x); });
}

// Whether sections of the cells may belong to places of the stretch.
bool VekVariableFilletComputer::MayStandAt(const VekSpineStretch& stretch, const VekSectionCells& cells) const {
  const auto isAcross = [&] {
    const double mean = std::midpoint(stretch.low[0], stretch.high[0]);
    return stretch.IsAcross(cells.middles[0] + cells.normals[0] * mean,
                            cells.GetExtent(0, stretch.way) + mean * cells.turns[0] + stretch.high[0] - mean);
  };
  if (isInNormalPlane_) return isAcross();
  const VekMathInterval share = shares_.GetRange(stretch.range.GetMin(), stretch.range.GetMax());
  if (share.GetMin() < 1) return share.GetMax() > 0 || isAcross();
  return cells.CanHold(stretch.middle, stretch.reach);
}

// The place of the spine that belongs to the section, near its contacts.
void VekVariableFilletComputer::FindOnSpines(double* x) const {
  const VekBlendSide& spine = sides_[2];
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
  const VekMathVector normals[2] = {sides_[0].EvalNormalToBlend(x), sides_[1].EvalNormalToBlend(x + 2)};
  const double near = FindNearestOnSpine(2, middle);
  if (!isInNormalPlane_ && shares_.AreWhole()) {
    x[kSpine] = VekFindInPlane(spine, near, middle, normals[0] ^ normals[1]);
    return;
  }
  const double radius = size_->Eval(near / spine.GetParamScale());
  const VekMathVector centre = middle + (normals[0] + normals[1]) * (0.5 * radius);
  x[kSpine] = FindNearestOnSpine(2, centre);
  if (!shares_.AreWhole()) FindInRules(x);
}

// Moves a place of the spine to the next one that belongs to the section by the rules that hold there. False when there
// is none near.
bool VekVariableFilletComputer::FindInRules(double* x) const {
  constexpr int kSteps = 20;
  const VekBallAlongSpine ball = DescribeBall(1);
  VekGradient<1> unknowns[VekBallAlongSpine::kUnknowns], f[4];
  for (int k = 0; k < kSpine; ++k) unknowns[k] = x[k];
  for (int step = 0; step < kSteps; ++step) {
    unknowns[kSpine].value = x[kSpine], unknowns[kSpine].d[0] = 1;
    ball(unknowns, f);
    if (std::fabs(f[3].value) <= tolerance_.Epsg()) return true;
    if (!(std::fabs(f[3].d[0]) > 0)) return false;
    x[kSpine] -= std::clamp(f[3].value / f[3].d[0], -reach_, reach_);
  }
  return false;
}
