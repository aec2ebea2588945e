#include "VekProjectionTracks.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekRequireWholeMarch.h"
#include "VekSurface.h"

namespace {

constexpr int kHalvings = 50;

using Track = VekMathSetOfPointsNDWithVectors;

// Finds the place between two neighbours of a track where a quantity changes its sign. The quantity depends on place
// and tangent. Its sign at the first neighbour is given, because at a jump of derivatives the place itself has the
// value of one side only.
template <class Quantity>
bool FindChange(const VekProjectionPair& pair, const double* a, const double* b, const Quantity& quantity, double sign,
                double* x, double* tangent) {
  double low = 0, high = 1;
  std::copy_n(a, 3, x);
  if (!pair.GetTangent(a, a, b, tangent)) return false;
  for (int i = 0; i < kHalvings; ++i) {
    const double middle = 0.5 * (low + high);
    double y[3], t[3];
    if (!pair.SolveBetween(a, b, middle, y) || !pair.GetTangent(y, a, b, t)) return i > 0;
    std::copy_n(y, 3, x), std::copy_n(t, 3, tangent);
    (quantity(y, t) * sign > 0 ? low : high) = middle;
  }
  return true;
}

// Cuts where the quantity changes its sign from one point to the next.
template <class Quantity>
std::vector<VekProjectionTrack> CutAtChanges(const VekProjectionPair& pair, const Track& track,
                                             const Quantity& quantity) {
  constexpr double kRounding = 1e-9, kClearly = 0.1;  // of a tangent
  std::vector<VekProjectionTrack> pieces;
  auto piece = std::make_unique<Track>(3);
  double former = 0;
  for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
    double vector[3], x[3], tangent[3];
    track.GetVector(i, vector);
    const double value = quantity(track[i], vector);
    const bool isChange = value * former < 0 && FindChange(pair, track[i - 1], track[i], quantity, former, x, tangent);
    // Where branches cross, rounding may give the sign. A search for the change then ends on another branch.
    const bool isRounding = isChange && std::min(std::fabs(value), std::fabs(former)) <= kRounding &&
                            std::fabs(quantity(x, tangent)) > kClearly;
    if (isChange && !isRounding) {
      piece->AddPointWithVector(x, tangent);
      pieces.push_back(std::move(piece));
      piece = std::make_unique<Track>(3);
      piece->AddPointWithVector(x, tangent);
    }
    piece->AddPointWithVector(track[i], vector);
    if (value != 0 && !(isRounding && std::fabs(value) <= kRounding)) former = value;
  }
  pieces.push_back(std::move(piece));
  return pieces;
}

// A step of a march may pass a short way back along the curve. Returns the track with a place on each.
Track VisitWaysBack(const VekProjectionPair& pair, const Track& track) {
  constexpr double kLittle = 0.3;  // of the smaller slope at the ends: what a smooth step may have left in its middle
  constexpr double kRounding = 1e-5;  // of a tangent
  constexpr int kSteps = 12;
  Track visiting = track;
  for (int i = track.GetNumberOfPoints() - 1; i > 0; --i) {
    const double *const a = track[i - 1], *const b = track[i];
    double chord = 0, slopes[2], x[3], tangent[3];  // slopes: of the curve's parameter, for the whole step
    for (int k = 0; k < 3; ++k) chord += (b[k] - a[k]) * (b[k] - a[k]) * pair.speed[k] * pair.speed[k];
    for (const int end : {0, 1}) {
      double along = 0;
      track.GetVector(i - 1 + end, tangent);
      for (int k = 0; k < 3; ++k) along += tangent[k] * (b[k] - a[k]) * pair.speed[k] * pair.speed[k];
      slopes[end] = along > 0 ? tangent[2] * chord / along : 0;
    }
    const double sense = slopes[0] > 0 ? 1 : -1, least = std::min(sense * slopes[0], sense * slopes[1]);
    if (!(least > 0) || sense * (1.5 * (b[2] - a[2]) - 0.25 * (slopes[0] + slopes[1])) > kLittle * least) continue;
    const auto goBack = [&](double share) {
      return pair.SolveBetween(a, b, share, x) && pair.GetTangent(x, a, b, tangent) ? -sense * tangent[2] : -HUGE_VAL;
    };
    if (goBack(VekFindPeak(goBack, 0, 1, kSteps)) > kRounding) visiting.InsertPointWithVector(x, tangent, i);
  }
  return visiting;
}

// Sets the end of a track where a place of the curve has many feet. Of these it takes the one to which the branch
// leads.
bool SetEndFromInside(const VekProjectionPair& pair, Track& track, bool isEnd) {
  constexpr double kInside = 5;  // resolutions
  const int last = track.GetNumberOfPoints() - 1, at = isEnd ? last : 0;
  double end[3], x[3], tangent[3];
  track.GetPoint(at, end), track.GetPointWithVector(isEnd ? last - 1 : 1, x, tangent);
  const double way = pair.GetLengthOnCurve(end, x);
  if (way <= 2 * kInside * pair.resolution || tangent[2] == 0) return false;
  const double inner[3] = {x[0], x[1], x[2]}, w = std::lerp(end[2], x[2], kInside * pair.resolution / way);
  // So close to the end, a search that starts beside the branch would find another one.
  for (int k = 0; k < 2; ++k)
    x[k] = std::clamp(x[k] + (w - x[2]) / tangent[2] * tangent[k], pair.domain.GetMin(k), pair.domain.GetMax(k));
  const double ahead[3] = {x[0], x[1], w};
  if (!pair.SolveAt(w, x) || pair.GetLengthOnSurface(ahead, x) > way ||
      !pair.GetTangent(x, isEnd ? inner : end, isEnd ? end : inner, tangent) || tangent[2] == 0)
    return false;
  const double step = (end[2] - x[2]) / tangent[2];
  for (int k = 0; k < 2; ++k)
    end[k] = std::clamp(x[k] + step * tangent[k], pair.domain.GetMin(k), pair.domain.GetMax(k));
  if (!pair.IsFoot(end)) return false;
  track.ReplacePoint(at, end);
  track.ReplaceVector(at, tangent);
  return true;
}

// Whether a place is no more than near a branch. At the outline of the surface, where the direction touches it,
// equations that hold but for a trace are met far around.
bool IsLoose(const VekProjectionPair& pair, const double* x) {
  VekMathVector normal;
  if (!pair.direction || !pair.surface->EvalNormal(pair.surface->CreateParam(x[0], x[1]), normal)) return false;
  const double sine = std::fabs(normal * *pair.direction) / (normal.Norm() * pair.direction->Norm());
  return pair.GetMiss(x) > sine * pair.resolution;
}

// Where the curve all but touches the outline, a march goes on along it behind the end of its branch, up to the next
// one. Sets the end where the branch ends.
void DropLooseEnd(const VekProjectionPair& pair, Track& track, bool isEnd) {
  if (!pair.direction) return;
  while (track.GetNumberOfPoints() > 2) {
    const int end = isEnd ? track.GetNumberOfPoints() - 1 : 0, next = isEnd ? end - 1 : 1;
    if (!IsLoose(pair, track[end]) || !IsLoose(pair, track[next])) break;
    track.RemovePoint(end);
  }
  const int last = track.GetNumberOfPoints() - 1, at = isEnd ? last : 0;
  double end[3], inner[3], x[3], tangent[3];
  track.GetPoint(at, end), track.GetPoint(isEnd ? last - 1 : 1, inner);
  const auto holds = [&](double share) {
    double y[3];
    if (!pair.SolveBetween(end, inner, share, y) || IsLoose(pair, y)) return false;
    std::copy_n(y, 3, x);
    return true;
  };
  for (const double share : {0.3, 0.1, 0.03, 0.01, 0.003}) {
    if (holds(share)) continue;
    const double inside = VekBisect(1., share, holds).inside;
    if (inside < 1 && pair.GetTangent(x, isEnd ? inner : end, isEnd ? end : inner, tangent))
      track.ReplacePoint(at, x), track.ReplaceVector(at, tangent);
    return;
  }
}

// Where branches cross on a border, or touch it, equations that hold but for a trace are met far around the place. The
// exact end is where the branch leads from inside.
bool SetEndOnBorder(const VekProjectionPair& pair, Track& track, bool isEnd) {
  constexpr double kExact = 1e-7;             // resolutions
  constexpr double kShares[] = {0.05, 0.15};  // of the way to the place before
  const int last = track.GetNumberOfPoints() - 1, at = isEnd ? last : 0;
  double end[3], inner[3], places[2][3], tangents[2][3];
  track.GetPoint(at, end), track.GetPoint(isEnd ? last - 1 : 1, inner);
  const double miss = pair.GetMiss(end);
  int border = -1;
  for (int k = 0; k < 2; ++k)
    if ((end[k] == pair.domain.GetMin(k) || end[k] == pair.domain.GetMax(k)) && inner[k] != end[k]) border = k;
  if (border < 0 || miss <= kExact * pair.resolution) return false;
  for (const int i : {0, 1})
    if (!pair.SolveBetween(end, inner, kShares[i], places[i]) ||
        !pair.GetTangent(places[i], isEnd ? inner : end, isEnd ? end : inner, tangents[i]))
      return false;
  // The tangents turn evenly.
  const double between = places[0][border] - places[1][border], left = end[border] - places[0][border];
  if (!(left / between > 0)) return false;
  double exact[3], tangent[3];
  for (int k = 0; k < 3; ++k) tangent[k] = tangents[0][k] + left / between * (tangents[0][k] - tangents[1][k]);
  const double mean = 0.5 * (tangent[border] + tangents[0][border]);
  for (int k = 0; k < 3; ++k) exact[k] = places[0][k] + left / mean * 0.5 * (tangent[k] + tangents[0][k]);
  exact[border] = end[border];
  if (!pair.domain.ContainsPoint(exact) || !(pair.GetMiss(exact) < miss)) return false;
  const double size = std::hypot(tangent[0], tangent[1], tangent[2]);
  for (double& value : tangent) value /= size;
  track.ReplacePoint(at, exact);
  track.ReplaceVector(at, tangent);
  return true;
}

// Where the curve ends on an axis, or at another place with many feet, a march nears the end in small steps, or goes on
// along these feet. Neither shows where the branch ends: the end follows what comes behind them.
void DropNearManyFeet(const VekProjectionPair& pair, Track& track, bool isEnd) {
  constexpr double kShort = 10;  // resolutions
  while (track.GetNumberOfPoints() > 2) {
    const int end = isEnd ? track.GetNumberOfPoints() - 1 : 0, next = isEnd ? end - 1 : 1;
    if (pair.GetLengthOnCurve(track[end], track[next]) > kShort * pair.resolution || !pair.HasManyFeet(track[end]))
      return;
    track.RemovePoint(next);
  }
}

}  // namespace

// At an end on a crease, rounding decides which side's tangent is found; where a place of the curve has a whole line of
// feet, the tangent there is arbitrary. The right one continues the tangents of the track.
void VekSetEndTangents(const VekProjectionPair& pair, Track& track) {
  constexpr double kInside = 0.5;  // resolutions
  constexpr double kOfWay = 1e-3;  // between two places: in a large model, rounding is larger than a resolution there
  constexpr double kSharp = 2;     // times the turn between two places inside
  for (const bool isEnd : {false, true}) {
    DropNearManyFeet(pair, track, isEnd);
    const int last = track.GetNumberOfPoints() - 1;
    const double *end = track[isEnd ? last : 0], *inner = track[isEnd ? last - 1 : 1];
    if (pair.HasManyFeet(end) && SetEndFromInside(pair, track, isEnd)) continue;
    if (SetEndOnBorder(pair, track, isEnd)) continue;
    const double way = std::max(pair.GetLengthOnSurface(end, inner), pair.GetLengthOnCurve(end, inner));
    const double step = std::max(kInside * pair.resolution / way, kOfWay);
    double x[3], near[3], far[3];
    const auto getTangent = [&](double share, double* tangent) {
      return pair.SolveBetween(end, inner, share, x) &&
             pair.GetTangent(x, isEnd ? inner : end, isEnd ? end : inner, tangent);
    };
    if (way <= 10 * kInside * pair.resolution || !getTangent(step, near) || !getTangent(2 * step, far)) continue;
    double own[3], bend = 0, gap = 0;
    track.GetVector(isEnd ? last : 0, own);
    for (int k = 0; k < 3; ++k) {
      const double change = near[k] - far[k];
      near[k] += change, bend += change * change, gap += (own[k] - near[k]) * (own[k] - near[k]);
    }
    if (gap <= kSharp * kSharp * bend) continue;  // the branch bends so much that its end may well be right
    const double size = std::hypot(near[0], near[1], near[2]);
    for (double& value : near) value /= size;
    track.ReplaceVector(isEnd ? last : 0, near);
  }
}

namespace {

// Follows the branch between two neighbours of a track. A march can step over a bend that is narrower than its steps,
// or onto another strand of the branch close by.
class Link {
 public:
  Link(const VekProjectionPair& pair, const VekMathIntervalND& part) : pair_(pair), part_(part) {}

  // Adds as many places as the branch needs to be followed safely from a to b. Returns false when it does not lead
  // there.
  bool Follow(const VekProjectionPlace& a, const double* ta, const VekProjectionPlace& b, const double* tb,
              Track& track, int depth = 0) const {
    constexpr double kGood = 0.5;      // resolutions that a smooth arc misses the branch by
    constexpr double kShort = 5;       // resolutions
    constexpr double kStraight = 0.9;  // cosine between a tangent and the chord
    constexpr int kMostHalvings = 16;
    double chord[3], middle[3];
    const double length = GetLength(a.x, b.x), bends[2] = {length / GetSize(ta), length / GetSize(tb)};
    VekProjectionPlace next;
    for (int k = 0; k < 3; ++k) {
      chord[k] = b.x[k] - a.x[k], middle[k] = 0.5 * (a.x[k] + b.x[k]);
      next.x[k] = std::clamp(middle[k] + (ta[k] * bends[0] - tb[k] * bends[1]) / 8, part_.GetMin(k), part_.GetMax(k));
    }
    // Where the direction is nearly tangent to the surface, an arc misses by little however far it is from the branch.
    const bool isBent = pair_.direction && std::min(GetCosine(ta, chord), GetCosine(tb, chord)) < kStraight;
    const VekProjectionPlace foretold = next;
    const bool isGood = pair_.direction ? !isBent && pair_.GetMiss(next.x) <= kGood * pair_.resolution
                                        : pair_.PassesBy(next.x, chord, kGood * pair_.resolution);
    if (isGood) return true;
    // Round an axis a branch may be no longer than that, and turn in it.
    const bool isClose = !pair_.direction && pair_.GetMiss(next.x) <= kGood * pair_.resolution;
    if (pair_.EvalFoot(a.x).DistanceTo(pair_.EvalFoot(b.x)) <= (isClose ? kShort : 1) * pair_.resolution) return true;
    double tangent[3];
    if (depth == kMostHalvings || !pair_.SolveOnPlane(part_, chord, middle, next.x) ||
        std::max(GetLength(a.x, next.x), GetLength(next.x, b.x)) > length ||
        !pair_.GetTangent(next.x, a.x, b.x, tangent))
      return false;
    if (isBent && pair_.GetLengthOnSurface(foretold.x, next.x) <= kGood * pair_.resolution) return true;
    if (!Follow(a, ta, next, tangent, track, depth + 1)) return false;
    track.AddPointWithVector(next.x, tangent);
    return Follow(next, tangent, b, tb, track, depth + 1);
  }

 private:
  double GetSize(const double* t) const {
    return std::hypot(t[0] * pair_.speed[0], t[1] * pair_.speed[1], t[2] * pair_.speed[2]);
  }
  double GetLength(const double* a, const double* b) const {
    const double d[3] = {b[0] - a[0], b[1] - a[1], b[2] - a[2]};
    return GetSize(d);
  }

  double GetCosine(const double* a, const double* b) const {
    double product = 0;
    for (int k = 0; k < 3; ++k) product += a[k] * pair_.speed[k] * b[k] * pair_.speed[k];
    return product / (GetSize(a) * GetSize(b));
  }

  const VekProjectionPair& pair_;
  const VekMathIntervalND& part_;
};

// Adds the same track with the places that its bends take, cut where it leaves the branch. False when it does.
bool FollowTrack(const VekProjectionPair& pair, const VekMathIntervalND& part, const Track& track,
                 std::vector<VekProjectionTrack>& pieces) {
  const Link link(pair, part);
  bool isWhole = true;
  auto piece = std::make_unique<Track>(3);
  const auto end = [&] {
    if (piece->GetNumberOfPoints() > 1) pieces.push_back(std::move(piece));
    piece = std::make_unique<Track>(3);
  };
  VekProjectionPlace former;
  double formerTangent[3];
  for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
    VekProjectionPlace place;
    double tangent[3];
    track.GetPointWithVector(i, place.x, tangent);
    Track between(3);
    if (i > 0 && !link.Follow(former, formerTangent, place, tangent, between))
      end(), isWhole = false;
    else if (between.GetNumberOfPoints() > 0)
      piece->AddSet(between, 0);
    piece->AddPointWithVector(place.x, tangent);
    former = place, std::copy_n(tangent, 3, formerTangent);
  }
  end();
  return isWhole;
}

std::vector<VekProjectionTrack> MarchWith(const VekProjectionPair& pair, const VekMathIntervalND& part,
                                          const VekProjectionPlace& start, double sag) {
  const double widths[2] = {std::hypot(pair.domain.GetInterval(0).Length() * pair.speed[0],
                                       pair.domain.GetInterval(1).Length() * pair.speed[1]),
                            pair.domain.GetInterval(2).Length() * pair.speed[2]};
  constexpr double kLongest = 2e-3;  // of the curve: a march has a greatest number of steps
  constexpr int kGroups[2] = {2, 1};
  VekMathAttrString singularity("VekMathSingularity", 1), vectors("WithVectors", 1),
      incomplete("VekMathAcceptNonCompleteSetStrong", 1);
  VekMathAttrDecomposition decomposition(2, kGroups);
  VekMathAttrRepartition repartition(sag * pair.resolution, 1e-3 * pair.resolution,
                                     std::max(0.1 * std::min(widths[0], widths[1]), kLongest * widths[1]));
  double speeds[3], x[3];
  for (int k = 0; k < 3; ++k) speeds[k] = pair.speed[k] * pair.units[k], x[k] = start.x[k] / pair.units[k];
  VekMathAttrDoubleArray distortion("VekMathParamDistortion", 3, speeds, 1);
  VekMathAttrList list;
  list.AddAttribute(singularity), list.AddAttribute(vectors), list.AddAttribute(incomplete);
  list.AddAttribute(decomposition), list.AddAttribute(repartition), list.AddAttribute(distortion);

  int n = 1, capacity = 1;
  auto* branches = new VekMathSetOfPointsND* [1] { nullptr };
  const struct Release {  // also when the march is interrupted
    VekMathSetOfPointsND**& array;
    ~Release() { delete[] array; }
  } release{branches};
  const VekMathDiagnostic done = pair.system->CleverSolve(pair.ToEven(part), n, capacity, x, nullptr, branches, &list);
  std::vector<VekProjectionTrack> tracks;
  for (int i = 0; i < n; ++i) {
    const std::unique_ptr<VekMathSetOfPointsND> branch(branches[i]);
    const auto* const track = dynamic_cast<const Track*>(branch.get());
    if (done != VekMathOK || !track || track->GetNumberOfPoints() < 2) continue;
    tracks.push_back(std::make_unique<Track>(pair.FromEven(*track)));
    VekSetEndTangents(pair, *tracks.back());
  }
  VekRequireWholeMarch(*pair.system);
  return tracks;
}

}  // namespace

std::vector<VekProjectionTrack> VekMarchProjection(const VekProjectionPair& pair, const VekProjectionPlace& start) {
  const VekMathIntervalND part = pair.GetSmoothPart(start.x);
  // A start that was found close beside a border has been moved there, off its branch: that begins on the border, a
  // little farther away where it crosses at a small angle.
  constexpr double kNear = 10, kOff = 0.01;  // resolutions
  VekProjectionPlace first = start;
  const bool isOff = pair.GetMiss(start.x) > kOff * pair.resolution;
  const auto isNear = [&](const double* x) {
    return pair.IsSamePlace(start.x, x) ||
           (isOff && std::max(pair.GetLengthOnSurface(start.x, x), pair.GetLengthOnCurve(start.x, x)) <=
                         kNear * pair.resolution);
  };
  for (int k = 0; k < 2; ++k) {
    VekProjectionPlace onBorder = start;
    const bool isOnBorder = start.x[k] == pair.domain.GetMin(k) || start.x[k] == pair.domain.GetMax(k);
    if (isOnBorder && pair.SolveWith(part, k, onBorder.x) && isNear(onBorder.x)) first = onBorder;
  }
  // A march that lost its branch is made with shorter steps.
  std::vector<VekProjectionTrack> pieces;
  for (const double sag : {kProjectionSag, 0.1 * kProjectionSag, 0.01 * kProjectionSag}) {
    pieces.clear();
    bool isWhole = true;
    for (const VekProjectionTrack& track : MarchWith(pair, part, first, sag))
      isWhole = FollowTrack(pair, part, *track, pieces) && isWhole;
    if (isWhole) break;
  }
  return pieces;
}

VekProjectionTrack VekDropLooseEnds(const VekProjectionPair& pair, const VekProjectionTrack& track) {
  auto tight = std::make_unique<Track>(3);
  tight->AddSet(*track, 0);
  for (const bool isEnd : {false, true}) DropLooseEnd(pair, *tight, isEnd);
  VekSetEndTangents(pair, *tight);
  if (tight->GetNumberOfPoints() == 2 && IsLoose(pair, (*tight)[0]) && IsLoose(pair, (*tight)[1])) return nullptr;
  return tight;
}

void VekReachEnds(const VekProjectionPair& pair, Track& track) {
  constexpr double kNear = 5, kNearAxis = 100;  // resolutions
  for (const bool isEnd : {false, true}) {
    double x[3], tangent[3];
    track.GetPointWithVector(isEnd ? track.GetNumberOfPoints() - 1 : 0, x, tangent);
    if (tangent[2] == 0) continue;
    const bool isUp = (tangent[2] > 0) == isEnd;
    const double end = isUp ? pair.domain.GetMax(2) : pair.domain.GetMin(2), step = end - x[2];
    const double way = std::fabs(step) * pair.speed[2];
    if (step == 0 || way > kNearAxis * pair.resolution) continue;
    for (int k = 0; k < 2; ++k) x[k] += step / tangent[2] * tangent[k];
    x[2] = end;
    // Rounding may lead what runs along a border over it.
    if (!pair.direction && pair.GetOvershoot(x) <= pair.resolution)
      for (int k = 0; k < 2; ++k) x[k] = std::clamp(x[k], pair.domain.GetMin(k), pair.domain.GetMax(k));
    if (!pair.domain.ContainsPoint(x) || !pair.IsFoot(x)) continue;
    // Beside an axis, on which all round there are feet, a march loses its branch earlier.
    if (way > kNear * pair.resolution && !pair.HasManyFeet(x)) continue;
    if (isEnd) {
      track.AddPointWithVector(x, tangent);
    } else {
      Track longer(3);
      longer.AddPointWithVector(x, tangent);
      longer.AddSet(track, 0);
      track = std::move(longer);
    }
  }
}

bool VekLeaveTrack(const VekProjectionPair& pair, const Track& track, bool isEnd, VekProjectionPlace& next) {
  track.GetPoint(isEnd ? track.GetNumberOfPoints() - 1 : 0, next.x);
  next.x[2] += (isEnd ? 1 : -1) * pair.resolution / pair.speed[2];
  if (!pair.domain.GetInterval(2).Contains(next.x[2]) || !pair.SolveWith(pair.wide, 2, next.x) || !pair.IsFoot(next.x))
    return false;
  const double overshoot = pair.GetOvershoot(next.x);
  return overshoot > 0 && overshoot <= pair.resolution;
}

bool VekCrossCrease(const VekProjectionPair& pair, const Track& track, bool isEnd, VekProjectionPlace& next) {
  constexpr double kBehind = 0.01;  // resolutions
  const int n = track.GetNumberOfPoints();
  const double *end = track[isEnd ? n - 1 : 0], *inner = track[isEnd ? n - 2 : 1];
  for (int k = 0; k < 3; ++k) {
    const double beside = kBehind * pair.resolution / pair.speed[k], reach = 0.1 * beside;
    if (inner[k] == end[k]) continue;
    const auto isBefore = [&](const VekCrease& crease, double value) {
      return crease.k != k ? crease.k < k : crease.value < value;
    };
    for (auto crease = std::lower_bound(pair.creases.begin(), pair.creases.end(), end[k] - 2 * reach, isBefore);
         crease != pair.creases.end() && crease->k == k && crease->value <= end[k] + 2 * reach; ++crease) {
      if (std::fabs(end[k] - crease->value) > reach) continue;
      std::copy_n(end, 3, next.x);
      next.x[k] = crease->value + (inner[k] < end[k] ? beside : -beside);
      if (pair.domain.GetInterval(k).Contains(next.x[k]) && pair.SolveWith(pair.domain, k, next.x) &&
          pair.IsSamePlace(end, next.x) && pair.IsFoot(next.x))
        return true;
    }
  }
  return false;
}

bool VekGoOnInside(const VekProjectionPair& pair, const Track& track, bool isEnd, VekProjectionPlace& next) {
  constexpr double kBehind = 2, kAtBorder = 1e-3;  // resolutions
  constexpr double kAlong = 1e-6;                  // sine: what runs along a border does not leave there
  const int n = track.GetNumberOfPoints();
  const double *end = track[isEnd ? n - 1 : 0], *inner = track[isEnd ? n - 2 : 1];
  double tangent[3];
  if (std::equal(track[0], track[0] + 3, track[n - 1]) || !pair.GetTangent(end, inner, end, tangent)) return false;
  const VekMathIntervalND part = pair.GetSmoothPart(inner);
  const double speed = std::hypot(tangent[0] * pair.speed[0], tangent[1] * pair.speed[1], tangent[2] * pair.speed[2]);
  for (int k = 0; k < 3; ++k) {
    const double left = tangent[k] > 0 ? part.GetMax(k) - end[k] : end[k] - part.GetMin(k);
    if (left * pair.speed[k] <= kAtBorder * pair.resolution && std::fabs(tangent[k]) * pair.speed[k] > kAlong * speed)
      return false;
    next.x[k] = end[k] + kBehind * pair.resolution / speed * tangent[k];
  }
  const VekProjectionPlace ahead = next;
  return pair.SolveOnPlane(part, tangent, ahead.x, next.x) && pair.IsFoot(next.x);
}

std::vector<VekProjectionTrack> VekCutAtFolds(const VekProjectionPair& pair, const VekProjectionTrack& track) {
  std::vector<VekProjectionTrack> pieces =
      CutAtChanges(pair, VisitWaysBack(pair, *track), [](const double*, const double* tangent) { return tangent[2]; });
  // A closed branch starts somewhere between two folds.
  const double *first = (*pieces.front())[0], *last = (*pieces.back())[pieces.back()->GetNumberOfPoints() - 1];
  if (pieces.size() > 2 && std::equal(first, first + 3, last)) {
    pieces.back()->AddSet(*pieces.front(), 1);
    pieces.front() = std::move(pieces.back());
    pieces.pop_back();
  }
  for (const VekProjectionTrack& piece : pieces)
    if ((*piece)[0][2] > (*piece)[piece->GetNumberOfPoints() - 1][2]) piece->AutoInvert();
  return pieces;
}

void VekJoinTracks(const VekProjectionPair& pair, std::vector<VekProjectionTrack>& tracks) {
  constexpr double kCorner = 1e-3;  // sine that arcs can smooth out
  constexpr double kGap = 0.1;      // resolutions: beside an axis or a centre feet are no more exact than that
  const auto goesOn = [&](const Track& a, const Track& b) {
    const int last = a.GetNumberOfPoints() - 1;
    double before[3], after[3], products[3] = {};
    for (int k = 0; k < 3; ++k)
      if (std::fabs(a[last][k] - b[0][k]) * pair.speed[k] > kGap * pair.resolution) return false;
    a.GetVector(last, before), b.GetVector(0, after);
    for (int k = 0; k < 3; ++k) {
      const double s = pair.speed[k] * pair.speed[k];
      products[0] += before[k] * before[k] * s, products[1] += before[k] * after[k] * s,
          products[2] += after[k] * after[k] * s;
    }
    return products[1] > 0 &&
           products[0] * products[2] - products[1] * products[1] <= kCorner * kCorner * products[0] * products[2];
  };
  // By the parameter of the curve where they begin.
  std::vector<std::pair<double, size_t>> starts;
  for (size_t i = 0; i < tracks.size(); ++i) starts.emplace_back((*tracks[i])[0][2], i);
  std::sort(starts.begin(), starts.end());
  const double near = kGap * pair.resolution / pair.speed[2];
  // Chains of tracks, by their first ones. They are put together at the end, so that no points are copied twice.
  const size_t none = tracks.size();
  std::vector<size_t> following(none, none), last(none);
  std::vector<bool> isTaken(none);
  std::iota(last.begin(), last.end(), size_t{0});
  const auto findNext = [&](size_t i) {
    const Track& track = *tracks[last[i]];
    const double end = track[track.GetNumberOfPoints() - 1][2];
    size_t first = none;
    for (auto at = std::lower_bound(starts.begin(), starts.end(), std::pair(end - near, size_t{0}));
         at != starts.end() && at->first <= end + near; ++at)
      if (at->second != i && at->second < first && !isTaken[at->second] && goesOn(track, *tracks[at->second]))
        first = at->second;
    return first;
  };
  for (size_t i = 0; i < none; ++i)
    for (size_t next; !isTaken[i] && (next = findNext(i)) < none;)
      following[last[i]] = next, last[i] = last[next], isTaken[next] = true;
  for (size_t i = 0; i < none; ++i) {
    if (isTaken[i]) continue;
    for (size_t next = following[i]; next < none; next = following[next]) {
      tracks[i]->AddSet(*tracks[next], 1);
      tracks[next].reset();
    }
  }
  std::erase(tracks, nullptr);
}

std::vector<VekProjectionTrack> VekCutAtCusps(const VekProjectionPair& pair, const VekProjectionTrack& track) {
  constexpr double kOnePlace = 1e-3, kStill = 1e-3;  // resolutions; of the speed of the curve
  // There the tangent in the parameter plane changes its sense: it is compared with the one before.
  std::vector<VekProjectionTrack> pieces;
  auto piece = std::make_unique<Track>(3);
  const auto add = [&](const double* x, const double* tangent) {  // a place may be a cusp already
    const int n = piece->GetNumberOfPoints();
    const double* const last = n ? (*piece)[n - 1] : nullptr;
    if (!last ||
        std::max(pair.GetLengthOnSurface(last, x), pair.GetLengthOnCurve(last, x)) > kOnePlace * pair.resolution)
      piece->AddPointWithVector(x, tangent);
  };
  const auto end = [&] {
    if (piece->GetNumberOfPoints() > 1) pieces.push_back(std::move(piece));
    piece = std::make_unique<Track>(3);
  };
  const auto getSpeed = [&](const double* t) {  // of the image, in speeds of the curve
    return std::hypot(t[0] * pair.speed[0], t[1] * pair.speed[1]) / (std::fabs(t[2]) * pair.speed[2]);
  };
  const auto standsStill = [&](const double* t) { return t[2] != 0 && getSpeed(t) < kStill; };
  double former[3] = {};
  int still = -1;  // the first of the places after the former one that are close to a cusp, or on one
  for (int i = 0; i < track->GetNumberOfPoints(); ++i) {
    double vector[3], x[3], tangent[3];
    track->GetVector(i, vector);
    const bool isStill = standsStill(vector);
    if (isStill && i > 0 && i + 1 < track->GetNumberOfPoints()) {
      if (still < 0) still = i;
      continue;
    }
    const auto along = [&](const double*, const double* t) {
      return t[0] * former[0] * pair.speed[0] * pair.speed[0] + t[1] * former[1] * pair.speed[1] * pair.speed[1];
    };
    const bool turns = !isStill && along(nullptr, vector) < 0;  // at rest rounding gives the sense
    bool isCut = turns && FindChange(pair, (*track)[(still < 0 ? i : still) - 1], (*track)[i], along, 1, x, tangent) &&
                 standsStill(tangent);
    if (turns && !isCut && still >= 0) {  // on an axis there are no tangents to search with
      int slowest = still;
      for (int k = still; k < i; ++k) {
        double speeds[2];
        for (const int other : {0, 1})
          track->GetVector(other ? k : slowest, tangent), speeds[other] = getSpeed(tangent);
        if (speeds[1] < speeds[0]) slowest = k;
      }
      track->GetPointWithVector(slowest, x, tangent), isCut = true;
    }
    const auto cut = [&] {
      add(x, tangent);
      end();
      add(x, tangent);
      isCut = false;
    };
    for (; still >= 0 && still < i; ++still) {
      double place[3], ahead[3];
      track->GetPointWithVector(still, place, ahead);
      if (isCut && place[2] >= x[2]) cut();
      add(place, ahead);
    }
    still = -1;
    if (isCut) cut();
    add((*track)[i], vector);
    if (!isStill) std::copy_n(vector, 3, former);
  }
  end();
  return pieces;
}
