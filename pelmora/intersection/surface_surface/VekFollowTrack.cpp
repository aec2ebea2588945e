#include "VekFollowTrack.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "VekBesideLines.h"
#include "VekCommonNormal.h"
#include "VekMathHermite.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekSurSurInterpol.h"

namespace {

constexpr double kRough = 0.5;  // in resolutions: where the surfaces hardly part
constexpr int kSamples = 16;    // along an arc

std::unique_ptr<VekMathSetOfPointsNDWithVectors> CopyPart(const VekMathSetOfPointsNDWithVectors& track, int first,
                                                          int last) {
  auto part = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, last - first + 1);
  double vector[4];
  for (int i = first; i <= last; ++i) track.GetVector(i, vector), part->AddPointWithVector(track[i], vector);
  part->SetLastTangent(vector);
  track.GetVector(first, vector), part->SetFirstTangent(vector);
  return part;
}

// The direction in which the curve leaves the end `x` of a track, as three places lead to it that lie `step` and more
// from it along the way `way`. False where it can't be told from another branch.
bool LeadToEnd(const VekSurSurPair& pair, const double* x, const double* way, double step, bool isStart,
               double* vector) {
  constexpr double kShares[] = {3, -3, 1};  // lead from three places to the one before them
  double normal[4];
  for (int k = 0; k < 4; ++k) normal[k] = way[k] * pair.speed[k] * pair.speed[k], vector[k] = 0;
  for (int i = 0; i < 3; ++i) {
    double y[4], tangents[3 * 4], level = 0, along = 0;
    int count = 0;
    for (int k = 0; k < 4; ++k) y[k] = x[k] + (i + 1) * step * way[k], level += normal[k] * y[k];
    if (pair.system->SolveOnHyperPlane(pair.domain, normal, -level, y) != VekMathOK ||
        pair.system->EvalTangents(y, count, tangents) != VekMathOK || count != 1)
      return false;
    for (int k = 0; k < 4; ++k) along += tangents[k] * normal[k];
    const double share = std::copysign(kShares[i], (isStart ? along : -along) * kShares[i]);
    for (int k = 0; k < 4; ++k) vector[k] += share * tangents[k];
  }
  return true;
}

// Equal pipes cross in two branches. When the pipes are equal but for rounding, these miss each other by a hair, and
// the true ones turn just before they meet, where the surfaces don't tell one way from another. Leaves out the places
// at which such a track turns, and lets it run straight into its end; null when no end needs it.
std::unique_ptr<VekMathSetOfPointsNDWithVectors> LeaveOutTurns(const VekSurSurPair& pair,
                                                               const VekMathSetOfPointsNDWithVectors& track) {
  constexpr double kBeside = 0.005;  // of the track: over such a way a curve that doesn't turn is nearly straight
  constexpr double kTurn = 0.99875;  // the cosine of an angle
  const int n = track.GetNumberOfPoints();
  std::vector<double> positions(static_cast<size_t>(n));
  for (int i = 1; i < n; ++i) {
    double way[4];
    for (int k = 0; k < 4; ++k) way[k] = track[i][k] - track[i - 1][k];
    positions[static_cast<size_t>(i)] = positions[static_cast<size_t>(i) - 1] + pair.ComputeLength(way);
  }
  const double near = kBeside * positions.back();
  int kept[2] = {0, n - 1};
  double vectors[2][4];
  bool turns[2] = {};
  for (const int isLast : {0, 1}) {
    const int end = isLast ? n - 1 : 0, inwards = isLast ? -1 : 1;
    const double* const x = track[end];
    if (!pair.system->IsInSingularNeighbourhood(x) || pair.ComputeGap(x) > kArcTolerance * pair.resolution) continue;
    double way[4], vector[4];
    int ahead = 0;  // the last place that lies beside the end
    const auto isBeside = [&](int i) {
      return std::fabs(positions[static_cast<size_t>(end + i * inwards)] - positions[static_cast<size_t>(end)]) < near;
    };
    while (ahead + 2 < n && isBeside(ahead + 1)) ++ahead;
    for (int k = 0; k < 4; ++k) way[k] = track[end + (ahead + 1) * inwards][k] - x[k];
    if (!LeadToEnd(pair, x, way, near / pair.ComputeLength(way), end == 0, vectors[isLast])) continue;
    for (int i = 0; i <= ahead && !turns[isLast]; ++i) {
      track.GetVector(end + i * inwards, vector);
      turns[isLast] = !(pair.ComputeCosine(vector, vectors[isLast]) > kTurn);
    }
    if (turns[isLast]) kept[isLast] = end + (ahead + 1) * inwards;
  }
  if ((!turns[0] && !turns[1]) || kept[0] >= kept[1]) return nullptr;
  auto straight = CopyPart(track, kept[0], kept[1]);
  if (turns[0]) straight->InsertPointWithVector(track[0], vectors[0], 0), straight->SetFirstTangent(vectors[0]);
  if (turns[1]) {
    straight->InsertPointWithVector(track[n - 1], vectors[1], straight->GetNumberOfPoints());
    straight->SetLastTangent(vectors[1]);
  }
  return straight;
}

// A crease belongs to what begins there. So an end on the upper side of a smooth part is seen on the surface beyond,
// which may touch the other one there, and rounding can lead one on the lower side there, too. This leaves strips along
// both out that are narrower than rounding shows. False when no end lies in them.
bool LeaveSidesOut(const VekSurSurPair& pair, VekMathImplicitSystem& system, VekMathIntervalND& part,
                   VekMathSetOfPointsNDWithVectors& track) {
  constexpr double kWidth = 1e-9;  // of the part
  for (int k = 0; k < 4; ++k) {
    const double width = kWidth * part.GetInterval(k).Length();
    if (part.GetMax(k) < pair.domain.GetMax(k)) part.SetMax(k, part.GetMax(k) - width);
    if (part.GetMin(k) > pair.domain.GetMin(k)) part.SetMin(k, part.GetMin(k) + width);
  }
  bool isMoved = false;
  const int last = track.GetNumberOfPoints() - 1;
  for (const int end : {0, last}) {
    double x[4], tangent[4], way[4], own[4], along = 0;
    for (int k = 0; k < 4; ++k) x[k] = std::clamp(track[end][k], part.GetMin(k), part.GetMax(k));
    std::copy_n(x, 4, own);
    const bool isInside = std::equal(x, x + 4, track[end]),
               isOnSeam = std::ranges::any_of(std::array{0, 1, 2, 3}, [&](int k) { return pair.CrossSeam(k, own); });
    if ((isInside && !isOnSeam) || system.EvalTangent(x, tangent) != VekMathOK) continue;
    const double* const next = track[end == 0 ? 1 : last - 1];
    for (int k = 0; k < 4; ++k) way[k] = end == 0 ? next[k] - x[k] : x[k] - next[k], along += tangent[k] * way[k];
    for (double& t : tangent) t = along < 0 ? -t : t;
    track.GetVector(end, own);
    constexpr double kSame = 1e-4;  // a cosine: else the direction is that on the other side of the seam
    if (isInside && pair.ComputeCosine(own, tangent) > 1 - kSame) continue;
    if (pair.ComputeCosine(own, way) > pair.ComputeCosine(tangent, way)) std::copy_n(own, 4, tangent);  // a branch
    for (int k = 0; k < 4; ++k)
      if (pair.IsPole(k, x[k])) tangent[k ^ 1] = own[k ^ 1];  // there any longitude solves the system
    track.ReplacePoint(end, x), track.ReplaceVector(end, tangent);
    isMoved = true;
  }
  return isMoved;
}

// An end of a track where branches cross: beside it, arcs may be off the true curve while the surfaces keep this gap.
struct Crossing {
  VekMathPoint place;
  double reach, gap;
};

class Interpolation : public VekSurSurInterpol {
 public:
  Interpolation(const VekSurSurPair& pair, const std::vector<Crossing>& crossings, VekMathImplicitSystem& system,
                const VekMathIntervalND& part, double squareTolerance)
      : VekSurSurInterpol(pair.configuration.Get(), &system, &pair.equations[0][0], part, squareTolerance,
                          pair.resolution * pair.resolution, pair.tolerance),
        pair_(pair),
        crossings_(crossings) {}

 private:
  using VekSurSurInterpol::Quality;
  double Quality(const double* X) override {
    for (const Crossing& crossing : crossings_)
      if (const double gap = pair_.ComputeGap(X);
          gap <= crossing.gap && pair_.EvalPoint(X).DistanceTo(crossing.place) <= crossing.reach)
        return gap * gap;
    return VekSurSurInterpol::Quality(X);
  }

  const VekSurSurPair& pair_;
  const std::vector<Crossing>& crossings_;
};

// Makes arcs that follow a track: their parameters, places, first and second derivatives.
class ArcMaker {
 public:
  using Sets = VekArcSets;

  // `contact`: the system of a track along which the surfaces touch, null where they cross. `smoothPart`: null for the
  // whole domain.
  ArcMaker(const VekSurSurPair& pair, VekMathImplicitSystem* contact, const VekMathIntervalND* smoothPart,
           bool takesFewArcs, bool checksArcs)
      : pair_(pair),
        isContact_(contact != nullptr),
        system_(contact ? *contact : *pair.system),
        smoothPart_(smoothPart),
        part_(smoothPart ? *smoothPart : pair.domain),
        takesFewArcs_(takesFewArcs),
        checksArcs_(checksArcs) {
    // Mostly parameters are lengths, or nearly so. Where knots from 0 to 1 span a large surface, a curve that bends
    // evenly in space would bend suddenly in the parameters.
    constexpr double kAlike = 10;
    const auto hasOtherUnit = [](double speed) { return speed > kAlike || speed * kAlike < 1; };
    if (std::any_of(pair.speed, pair.speed + 4, hasOtherUnit)) std::copy_n(pair.speed, 4, lengths_);
  }

  // False when there are no arcs that lie on both surfaces.
  bool Follow(const VekMathSetOfPointsNDWithVectors& track, Sets& sets) {
    PassBorders(track);
    for (int i = 0; i < track.GetNumberOfPoints() && isContact_; ++i) {
      ownGap_ = std::max(ownGap_, pair_.ComputeGap(track[i]));
      for (const double share : {0.25, 0.5, 0.75}) {  // a shallow dimple may lie there
        double x[4];
        if (i > 0) pair_.EvalOnTrack(track, i - share, x), ownGap_ = std::max(ownGap_, pair_.ComputeGapAcross(x));
      }
    }
    // A surface that meets itself keeps no gap where its loops vanish.
    const bool mayBeTorn = !isContact_ && pair_.surface[0] != pair_.surface[1];
    if (const auto straight = mayBeTorn ? LeaveOutTurns(pair_, track) : nullptr) {
      crossings_ = FindCrossings(track, true);
      if (Interpolate(*straight, sets)) return true;
    }
    if (mayBeTorn) crossings_ = FindCrossings(track, false);
    if (isContact_) return Interpolate(track, sets);
    return FollowOverLines(track, sets) || Interpolate(track, sets) || FollowRoughly(track, sets) ||
           FollowClosely(track, sets) || FollowOverSaddles(track, sets);
  }

 private:
  // A curve that touches a border may lie beyond it by what rounding has moved both.
  void PassBorders(const VekMathSetOfPointsNDWithVectors& track) {
    constexpr double kNear = 100, kRoom = 2;  // resolutions: between its places the curve reaches farther
    for (int k = 0; k < 4; ++k) {
      // Behind an inner border, another wall may begin.
      const VekSurface& surface = *pair_.surface[k / 2];
      double most[2][2];
      surface.GetMaxLimits().GetExtremities(most[0][0], most[1][0], most[0][1], most[1][1]);
      const double unit = pair_.resolution / pair_.speed[k], low = pair_.domain.GetMin(k),
                   high = pair_.domain.GetMax(k);
      const bool isSmooth = surface.GetContinuityAcrossPatches() > 0,
                 endsLow = part_.GetMin(k) == low && (isSmooth || low <= most[k % 2][0]),
                 endsHigh = part_.GetMax(k) == high && (isSmooth || high >= most[k % 2][1]);
      for (int i = 1; i + 1 < track.GetNumberOfPoints(); ++i) {
        if (endsLow && track[i][k] < low + kNear * unit) part_.SetMin(k, low - kRoom * unit);
        if (endsHigh && track[i][k] > high - kNear * unit) part_.SetMax(k, high + kRoom * unit);
      }
    }
  }

  struct Manner {
    bool isSparse;                     // as few arcs as possible, or one between any two points of the track
    double shortest;                   // arc, in resolutions
    bool isFlat;                       // any arc will do on which the surfaces coincide
    double tolerance = kArcTolerance;  // in resolutions
  };
  enum Outcome { kGood, kBad, kTooManyArcs };

  // Tries one manner after the other.
  bool Interpolate(const VekMathSetOfPointsNDWithVectors& track, Sets& sets) const {
    constexpr Manner kFew{true, 1, false}, kFlat{true, 1, true};
    const VekMathIntervalND& part = part_;
    const int last = track.GetNumberOfPoints() - 1;
    const bool endsAtContact =
        pair_.system->IsInSingularNeighbourhood(track[0]) || pair_.system->IsInSingularNeighbourhood(track[last]);
    if (smoothPart_) {
      VekMathIntervalND inner = part;
      VekMathSetOfPointsNDWithVectors moved = track;
      if (LeaveSidesOut(pair_, system_, inner, moved) && Try(kFew, inner, moved, sets) == kGood) return true;
    }
    // Where few arcs leave the surfaces, more are needed. Beside a pole the longitude turns within less than a
    // resolution: there arcs must be shorter still.
    for (const Manner& manner : {kFew, Manner{false, 1, false}, Manner{false, 0.01, false}}) {
      const Outcome outcome = Try(manner, part, track, sets);
      if (outcome == kGood) return true;
      if (outcome == kTooManyArcs) break;
    }
    // A curve that ends at a contact may not be known so exactly.
    return endsAtContact && Try(kFlat, part, track, sets) == kGood;
  }

  // With nodes beside the lines between patches that the track crosses.
  bool FollowOverLines(const VekMathSetOfPointsNDWithVectors& track, Sets& sets) const {
    VekMathIntervalND part = part_;
    VekMathSetOfPointsNDWithVectors moved = track;
    if (smoothPart_) LeaveSidesOut(pair_, system_, part, moved);
    std::vector<int> nodes;
    const auto finer = VekAddPlacesBesideLines(pair_, system_, part, moved, nodes);
    return finer && Try({true, 1, false}, part, *finer, sets, nodes) == kGood;
  }

  // Where the surfaces hardly part, a crossing may turn faster than arcs can: from one flat patch to the next, or
  // beside a saddle. The surfaces tell little of its place there, and what lies on both of them is as good.
  bool FollowRoughly(const VekMathSetOfPointsNDWithVectors& track, Sets& sets) const {
    const VekMathIntervalND& part = part_;
    const int last = track.GetNumberOfPoints() - 1;
    const double gap = std::max(pair_.ComputeGap(track[0]), pair_.ComputeGap(track[last])) / pair_.resolution;
    return (gap <= kArcTolerance && Try({true, 1, true}, part, track, sets) == kGood) ||
           Try({true, 1, true, kRough}, part, track, sets) == kGood;
  }

  // Where two branches pass each other at a saddle that is lower than the resolution, a march may go straight on, from
  // one branch to the other. The surfaces are one there, but the way over the saddle is no closer than it is high.
  bool FollowOverSaddles(const VekMathSetOfPointsNDWithVectors& track, Sets& sets) const {
    return Try({true, 1, true, 1}, part_, track, sets) == kGood;
  }

  // What is left when arcs can't bend as the curve does: a chain of short ones from place to place, which only turn
  // where two of them meet. So a crossing always has a geometry, however suddenly it turns.
  bool FollowClosely(const VekMathSetOfPointsNDWithVectors& track, Sets& sets) const {
    constexpr size_t kMostPlaces = 1000, kMostOfPoint = 16;
    const size_t mostPlaces = kMostPlaces + kMostOfPoint * static_cast<size_t>(track.GetNumberOfPoints());
    const VekMathIntervalND& part = part_;
    std::vector<Place> places;
    for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
      Place& place = places.emplace_back();
      for (int k = 0; k < 4; ++k) {
        const double value = track[i][k];
        place[static_cast<size_t>(k)] = std::clamp(value, part.GetMin(k), part.GetMax(k));
        if (std::fabs(value - place[static_cast<size_t>(k)]) * pair_.speed[k] > pair_.resolution) return false;
      }
    }
    for (bool isClose = false; !isClose;) {
      if (places.size() < 2 || places.size() > mostPlaces || !Chain(places, sets)) return false;
      std::vector<Place> closer{places[0]};
      for (size_t i = 1; i < places.size(); ++i) {
        if (!KeepsClose(sets, static_cast<int>(i))) closer.push_back(FindBetween(places[i - 1], places[i]));
        closer.push_back(places[i]);
      }
      isClose = closer.size() == places.size();
      places = std::move(closer);
    }
    return true;
  }

  using Place = std::array<double, 4>;

  // Arcs through places, which bend there as their neighbours tell. False when two of these are one.
  bool Chain(const std::vector<Place>& places, Sets& sets) const {
    const size_t n = places.size();
    std::vector<Place> ways(n), along(n), bends(n);  // the ways are of unit length and lead to each place
    std::vector<double> params{0};
    for (size_t i = 1; i < n; ++i) {
      for (size_t k = 0; k < 4; ++k) ways[i][k] = places[i][k] - places[i - 1][k];
      const double length = std::sqrt(Dot(ways[i].data(), ways[i].data()));
      if (!(length > 0)) return false;
      for (double& part : ways[i]) part /= length;
      params.push_back(params.back() + length);
    }
    for (size_t i = 1; i + 1 < n; ++i) {
      const double whole = params[i + 1] - params[i - 1], share = (params[i] - params[i - 1]) / whole;
      for (size_t k = 0; k < 4; ++k) {
        along[i][k] = std::lerp(ways[i][k], ways[i + 1][k], share);
        bends[i][k] = 2 * (ways[i + 1][k] - ways[i][k]) / whole;
      }
    }
    bends[0] = bends[1], bends[n - 1] = bends[n - 2];
    for (size_t k = 0; k < 4; ++k) {
      along[0][k] = ways[1][k] - 0.5 * (params[1] - params[0]) * bends[0][k];
      along[n - 1][k] = ways[n - 1][k] + 0.5 * (params[n - 1] - params[n - 2]) * bends[n - 1][k];
    }
    for (int i = 0; i < 4; ++i) sets[i] = std::make_unique<VekMathSetOfPointsND>(i == 0 ? 1 : 4, static_cast<int>(n));
    for (size_t i = 0; i < n; ++i) {
      sets[0]->AddPoint(&params[i]), sets[1]->AddPoint(places[i].data());
      sets[2]->AddPoint(along[i].data()), sets[3]->AddPoint(bends[i].data());
    }
    return true;
  }

  // Whether the arc that ends at a node lies on both surfaces.
  bool KeepsClose(const Sets& sets, int end) const {
    const double length = (*sets[0])[end][0] - (*sets[0])[end - 1][0];
    for (int i = 1; i < kSamples; ++i) {
      double x[4];
      for (int k = 0; k < 4; ++k)
        x[k] = VekMathEvalHermiteQuintic((*sets[1])[end - 1][k], length * (*sets[2])[end - 1][k],
                                         length * length * (*sets[3])[end - 1][k], (*sets[1])[end][k],
                                         length * (*sets[2])[end][k], length * length * (*sets[3])[end][k],
                                         static_cast<double>(i) / kSamples);
      if (pair_.ComputeGap(x) > kRough * pair_.resolution) return false;
    }
    return true;
  }

  // The place of the curve between two others. Where the surfaces don't tell it, half way.
  Place FindBetween(const Place& from, const Place& to) const {
    Place middle, normal;
    double level = 0;
    for (size_t k = 0; k < 4; ++k) {
      middle[k] = 0.5 * (from[k] + to[k]), normal[k] = (to[k] - from[k]) * pair_.speed[k] * pair_.speed[k];
      level += normal[k] * middle[k];
    }
    Place found = middle;
    const VekMathIntervalND& part = part_;
    return system_.SolveOnHyperPlane(part, normal.data(), -level, found.data()) == VekMathOK ? found : middle;
  }

  // In the units by which arcs are measured.
  double Dot(const double* a, const double* b) const {
    double sum = 0;
    for (int k = 0; k < 4; ++k) sum += lengths_[k] * lengths_[k] * a[k] * b[k];
    return sum;
  }

  // With `isBent`, a straight way into the crossing leads past the true curve, as close as arcs must keep anywhere.
  std::vector<Crossing> FindCrossings(const VekMathSetOfPointsNDWithVectors& track, bool isBent) const {
    constexpr double kReach = 0.02;  // of the track
    const int last = track.GetNumberOfPoints() - 1;
    const auto getLength = [&] {
      double length = 0;
      for (int i = 1; i <= last; ++i) length += pair_.EvalPoint(track[i]).DistanceTo(pair_.EvalPoint(track[i - 1]));
      return length;
    };
    std::vector<Crossing> found;
    for (const int end : {0, last}) {
      const double gap = pair_.ComputeGap(track[end]), most = kArcTolerance * pair_.resolution;
      if (gap <= most && (isBent || gap > 0) && pair_.system->IsInSingularNeighbourhood(track[end]))
        found.push_back({pair_.EvalPoint(track[end]), kReach * getLength(), isBent ? most : gap});
    }
    return found;
  }

  // `nodes`: points of the track that stay.
  Outcome Try(const Manner& manner, const VekMathIntervalND& part, const VekMathSetOfPointsNDWithVectors& track,
              Sets& sets, const std::vector<int>& nodes = {}) const {
    const double r = pair_.resolution;
    Interpolation interpol(pair_, crossings_, system_, part, manner.tolerance * manner.tolerance * r * r);
    interpol.SetLengths(lengths_);
    interpol.SetInternalMinLength(manner.shortest * r);
    interpol.SetOwnGap(ownGap_);
    interpol.SetFlat(manner.isFlat);
    interpol.SetSkipAll(manner.isSparse);
    interpol.SetPointsRemoval(manner.isSparse);
    interpol.SetExactPoints(nodes.data(), static_cast<int>(nodes.size()), nullptr);
    if (takesFewArcs_) interpol.SetQualityMode(1);
    for (int i = 0; i < 4; ++i)
      sets[i] = std::make_unique<VekMathSetOfPointsND>(i == 0 ? 1 : 4, track.GetNumberOfPoints());
    if (!interpol.Run(track, *sets[0], *sets[1], *sets[2], *sets[3]) &&
        (!checksArcs_ || interpol.IsInterpolationOK(*sets[0], *sets[1], *sets[2], *sets[3])))
      return kGood;
    return interpol.GetDiagnostic() == VekMathInterpol::kTooManyArcs ? kTooManyArcs : kBad;
  }

  const VekSurSurPair& pair_;
  const bool isContact_;
  VekMathImplicitSystem& system_;
  const VekMathIntervalND* const smoothPart_;
  VekMathIntervalND part_;
  const bool takesFewArcs_, checksArcs_;
  double lengths_[4] = {1, 1, 1, 1};  // of the parameters' units
  double ownGap_ = 0;                 // between the surfaces, along a contact
  std::vector<Crossing> crossings_;
};

}  // namespace

bool VekFollowTrack(const VekSurSurPair& pair, const VekMathSetOfPointsNDWithVectors& track,
                    VekMathImplicitSystem* contact, const VekMathIntervalND* smoothPart, bool takesFewArcs,
                    bool checksArcs, VekArcSets& sets) {
  return ArcMaker(pair, contact, smoothPart, takesFewArcs, checksArcs).Follow(track, sets);
}
