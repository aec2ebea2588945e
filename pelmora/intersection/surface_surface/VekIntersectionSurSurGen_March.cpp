// From starts to curves.

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>

#include "VekBisect.h"
#include "VekCommonNormal.h"
#include "VekCurvesByPlace.h"
#include "VekFoldTest.h"
#include "VekFunctionContactSurSur.h"
#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekPlacesInSpace.h"
#include "VekRequireWholeMarch.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTrackTrimmer.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Chord error of a track, in resolutions. Arcs are exact whatever the chords; this only keeps neighbours apart.
constexpr double kSag = 30, kSagBesideContacts = 5;

// Starts are exact enough for a direction down to this sine between the normals.
constexpr double kLeastSine = 1e-6;

struct MarchAttributes {
  // A march along a crossing ends or branches at contacts; a march along a contact passes them.
  MarchAttributes(const VekSurSurPair& pair, double sag, bool stopsAtContacts = true)
      : repartition_(sag * pair.resolution, 1e-3 * pair.resolution, GetLongestStep(pair)),
        distortion_("VekMathParamDistortion", 4, pair.speed, 1) {
    for (VekMathAttribute* attribute :
         {static_cast<VekMathAttribute*>(&vectors_), static_cast<VekMathAttribute*>(&decomposition_),
          static_cast<VekMathAttribute*>(&repartition_), static_cast<VekMathAttribute*>(&distortion_)})
      list.AddAttribute(attribute);
    list.AddAttribute(stopsAtContacts ? &singularity_ : &incomplete_);
  }
  void SetOneWay() { list.AddAttribute(&notInverse_); }
  void SetIncomplete() { list.AddAttribute(&incomplete_); }

  VekMathAttrList list;

 private:
  // Steps are lengths in space, so a tenth of the smaller surface is a long one.
  static double GetLongestStep(const VekSurSurPair& pair) {
    double widths[2];
    for (int i = 0; i < 2; ++i)
      widths[i] = std::hypot(pair.domain.GetInterval(2 * i).Length() * pair.speed[2 * i],
                             pair.domain.GetInterval(2 * i + 1).Length() * pair.speed[2 * i + 1]);
    return 0.1 * std::min(widths[0], widths[1]);
  }
  static constexpr int kGroups[2] = {2, 2};
  VekMathAttrString singularity_{"VekMathSingularity", 1}, vectors_{"WithVectors", 1};
  VekMathAttrString notInverse_{"VekMathNotInverse", 1}, incomplete_{"VekMathAcceptNonCompleteSet", 1};
  VekMathAttrDecomposition decomposition_{2, kGroups};
  VekMathAttrRepartition repartition_;
  VekMathAttrDoubleArray distortion_;
};

using Tracks = std::vector<std::unique_ptr<VekMathSetOfPointsND>>;

// All branches through a start; none when it leaves the domain at once.
Tracks March(VekMathImplicitSystem& system, const VekMathIntervalND& domain, const double* x, const double* tangent,
             const VekMathAttrList& attributes) {
  int n = 0, capacity = 0;
  VekMathSetOfPointsND** branches = nullptr;  // made behind the march, which may be interrupted
  const VekMathDiagnostic done = system.CleverSolve(domain, n, capacity, x, tangent, branches, &attributes);
  Tracks tracks;
  for (int i = 0; i < n; ++i)
    if (std::unique_ptr<VekMathSetOfPointsND> track(branches[i]);
        done == VekMathOK && track && track->GetNumberOfPoints() > 1)
      tracks.push_back(std::move(track));
  delete[] branches;
  VekRequireWholeMarch(system);
  return tracks;
}

// Whether a track ends on a border that it doesn't run along.
bool ReachesBorder(const VekSurSurPair& pair, const VekMathIntervalND& part, const double* end, const double* inner) {
  for (int k = 0; k < 4; ++k) {
    const double near = pair.tolerance.Epsg() / pair.speed[k];
    if (std::min(end[k] - part.GetMin(k), part.GetMax(k) - end[k]) <= near && std::fabs(inner[k] - end[k]) > near)
      return true;
  }
  return false;
}

// Canonical surfaces mostly touch along a line that is straight in both parameter planes. Gives it from border to
// border, or null where the surfaces part. A march can be lost on it, where the surfaces bend alike in all directions.
// The tangent may point either way: the line runs as the first parameter that changes grows.
std::unique_ptr<VekMathSetOfPointsND> MakeStraightContact(const VekSurSurPair& pair, const VekMathIntervalND& part,
                                                          const double* x, const double* given) {
  constexpr int kSteps = 16;
  constexpr double kExact = 0.01, kLevel = 1e-9;  // in resolutions; of the tangent
  const auto changes = [&](int k) { return std::fabs(given[k]) * pair.speed[k] > kLevel * pair.ComputeLength(given); };
  int leading = 0;
  while (leading < 3 && !changes(leading)) ++leading;
  double tangent[4];
  for (int k = 0; k < 4; ++k) tangent[k] = given[leading] < 0 ? -given[k] : given[k];
  double from = -1e300, to = 1e300;
  for (int k = 0; k < 4; ++k) {
    if (!changes(k)) continue;
    const double a = (part.GetMin(k) - x[k]) / tangent[k], b = (part.GetMax(k) - x[k]) / tangent[k];
    from = std::max(from, std::min(a, b)), to = std::min(to, std::max(a, b));
  }
  if (!(from < to) || from == -1e300) return nullptr;
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, kSteps + 1);
  for (int i = 0; i <= kSteps; ++i) {
    double y[4];
    for (int k = 0; k < 4; ++k) {
      const double low = part.GetMin(k), high = part.GetMax(k), near = pair.tolerance.Epsg() / pair.speed[k];
      y[k] = x[k] + std::lerp(from, to, static_cast<double>(i) / kSteps) * tangent[k];
      if (y[k] < low + near) y[k] = low;
      if (y[k] > high - near) y[k] = high;
    }
    if (pair.ComputeGap(y) > kExact * pair.resolution) return nullptr;
    track->AddPointWithVector(y, tangent);
  }
  const double *const first = (*track)[0], *const last = (*track)[kSteps];
  const auto eval = [&](int k, double s) { return std::lerp(first[k], last[k], s); };
  if (!pair.MeetsInPatches(eval, kExact * pair.resolution)) return nullptr;
  track->SetFirstTangent(tangent), track->SetLastTangent(tangent);
  return track;
}

// How far from a pole a march ends that leaves it out, in resolutions: what ends on both sides ends in one place.
constexpr double kBesidePole = 0.5;

// A march that misses a pole by less than the resolution goes half way round it. The curve shall end there instead, and
// so shall the one on the other side. Takes the pole off the part; returns false when the track does not come so near.
bool LeaveOutPoles(const VekSurSurPair& pair, const VekMathSetOfPointsND& track, VekMathIntervalND& part) {
  constexpr double kNoise = 100;  // rounding makes shorter curves where surfaces touch
  const int n = track.GetNumberOfPoints();
  const auto getLength = [&](int i, int j) { return pair.EvalPoint(track[i]).DistanceTo(pair.EvalPoint(track[j])); };
  if (n < 3 || std::max(getLength(0, n / 2), getLength(0, n - 1)) < kNoise * pair.resolution) return false;
  bool isBeside = false;
  for (int k = 0; k < 4; ++k) {
    const double near = kBesidePole * pair.resolution / pair.speed[k], low = part.GetMin(k), high = part.GetMax(k);
    const auto comesNear = [&](double pole) {
      for (int i = 1; i + 1 < n; ++i)
        if (std::fabs(track[i][k] - pole) < near) return pair.IsPole(k, pole);
      return false;
    };
    if (comesNear(low)) part.SetMin(k, low + near), isBeside = true;
    if (comesNear(high)) part.SetMax(k, high - near), isBeside = true;
  }
  return isBeside;
}

// Takes all poles off the part, if the place lies beside none of them. On a large surface a contact is lost farther
// from them, where the longitude says hardly anything about the place.
bool LeaveOutPoles(const VekSurSurPair& pair, const double* x, VekMathIntervalND& part) {
  constexpr double kLost = 2e-4;  // of the length up to the pole
  bool hasPole = false;
  for (int k = 0; k < 4; ++k) {
    const double least = kBesidePole * pair.resolution / pair.speed[k], low = part.GetMin(k), high = part.GetMax(k);
    const auto getNear = [&](double away) { return std::max(least, std::min(kLost * (high - low), 0.5 * away)); };
    if (pair.IsPole(k, low)) part.SetMin(k, low + getNear(x[k] - low)), hasPole = true;
    if (pair.IsPole(k, high)) part.SetMax(k, high - getNear(high - x[k])), hasPole = true;
    if (x[k] < part.GetMin(k) || x[k] > part.GetMax(k)) return false;
  }
  return hasPole;
}

// Where the surfaces touch, their equations may not lead from beside a pole to it. The place of the other surface below
// the pole does, unless it lies on the other side of a seam.
bool FindBelowPole(const VekSurSurPair& pair, int k, double* x) {
  const int other = 1 - k / 2;
  VekSurParam there;
  double uv[2], way[4] = {};
  if (!pair.surface[other]->InvertPoint(pair.EvalPoint(1 - other, x), pair.limits[other], there)) return false;
  there.GetParams(uv[0], uv[1]);
  for (int d = 0; d < 2; ++d) way[2 * other + d] = uv[d] - x[2 * other + d];
  constexpr double kNear = 1000;  // in resolutions
  if (pair.ComputeLength(way) > kNear * pair.resolution) return false;
  std::copy_n(uv, 2, x + 2 * other);
  return pair.ComputeGap(x) <= pair.resolution;
}

// Moves an end that stopped beside a pole there, when the curve really meets it.
void ReachPoles(const VekSurSurPair& pair, const VekMathIntervalND& part, const VekMathIntervalND& open,
                VekMathSetOfPointsND& track) {
  for (const int end : {0, track.GetNumberOfPoints() - 1})
    for (int k = 0; k < 4; ++k) {
      double x[4], normal[4] = {};
      track.GetPoint(end, x);
      const bool isLow = x[k] == open.GetMin(k);
      const double pole = isLow ? part.GetMin(k) : part.GetMax(k);
      if ((!isLow && x[k] != open.GetMax(k)) || x[k] == pole || !pair.IsPole(k, pole)) continue;
      normal[k] = 1, x[k] = pole;
      if (pair.system->SolveOnHyperPlane(pair.domain, normal, -pole, x) != VekMathOK && !FindBelowPole(pair, k, x))
        continue;
      // The longitude with which it arrives stays, on the other surface too, if that has a pole there.
      const auto isLongitude = [&](int j) {
        const double low = part.GetMin(j ^ 1), high = part.GetMax(j ^ 1), at = x[j ^ 1],
                     border = at - low < high - at ? low : high;
        return std::fabs(at - border) * pair.speed[j ^ 1] <= pair.resolution && pair.IsPole(j ^ 1, border);
      };
      for (int j = 0; j < 4; ++j)
        if (!isLongitude(j)) track.SetCoordAtPoint(end, j, x[j]);
    }
}

// At a pole any longitude is a solution. The right one is that with which the curve arrives, which two places beside
// the pole give.
void TurnPoleEnds(const VekSurSurPair& pair, const VekMathIntervalND& part, VekMathSetOfPointsND& ends) {
  auto* const track = dynamic_cast<VekMathSetOfPointsNDWithVectors*>(&ends);
  if (!track) return;
  const int n = track->GetNumberOfPoints();
  for (const int end : {0, n - 1})
    for (int k = 0; k < 4; ++k) {
      double x[4], vector[4], near[2][4];
      track->GetPointWithVector(end, x, vector);
      if ((x[k] != part.GetMin(k) && x[k] != part.GetMax(k)) || !pair.IsPole(k, x[k])) continue;
      const double* const next = (*track)[end == 0 ? 1 : n - 2];
      const double way = next[k] - x[k];
      constexpr double kBeside = 10;  // in resolutions
      const double step = std::copysign(std::min(0.1 * std::fabs(way), kBeside * pair.resolution / pair.speed[k]), way);
      bool isFound = way != 0;
      for (int i = 0; i < 2 && isFound; ++i) {
        double normal[4] = {};
        normal[k] = 1;
        const double level = x[k] + (i + 1) * step;
        for (int j = 0; j < 4; ++j) near[i][j] = std::lerp(x[j], next[j], (level - x[k]) / way);
        isFound = pair.system->SolveOnHyperPlane(pair.domain, normal, -level, near[i]) == VekMathOK;
      }
      const int along = k ^ 1;
      const double arrival = 2 * near[0][along] - near[1][along];
      // Larger corrections are errors of the solver.
      constexpr double kLargest = 0.05;
      const double width = pair.domain.GetInterval(along).Length();
      if (!isFound || std::fabs(arrival - x[along]) > kLargest * width) continue;
      x[along] = std::clamp(arrival, pair.domain.GetMin(along), pair.domain.GetMax(along));
      track->SetCoordAtPoint(end, along, x[along]);
    }
}

// Where branches cross, a march may turn back and forth and leave along another branch, all within the resolution. Cuts
// it where it arrived.
void CutTremblingEnds(const VekSurSurPair& pair, const VekMathIntervalND& part, VekMathSetOfPointsND& track) {
  constexpr int kFewest = 5;
  for (const bool isLast : {true, false}) {
    const int n = track.GetNumberOfPoints(), end = isLast ? n - 1 : 0, inwards = isLast ? -1 : 1;
    int trembling = 1;
    while (trembling < n && pair.IsSamePlace(track[end], track[end + trembling * inwards])) ++trembling;
    bool isOnBorder = false;
    for (int k = 0; k < 4; ++k) isOnBorder |= track[end][k] == part.GetMin(k) || track[end][k] == part.GetMax(k);
    if (trembling < kFewest || trembling == n || isOnBorder) continue;
    for (; trembling > 1; --trembling) track.RemovePoint(isLast ? track.GetNumberOfPoints() - 1 : 0);
  }
}

// Where a contact splits into two branches, a march goes on between them until they are farther apart than the
// resolution. Cuts it where the surfaces begin to cross.
void EndBeforeBranches(const VekSurSurPair& pair, VekFunctionContactSurSur& contact, VekMathSetOfPointsND& marched) {
  auto& track = dynamic_cast<VekMathSetOfPointsNDWithVectors&>(marched);
  const auto touchesAt = [&](double position) {
    double x[4];
    pair.EvalOnTrack(track, position, x);
    return pair.system->IsSingularPoint(x) != 0;
  };
  for (const bool isLast : {true, false}) {
    const int last = track.GetNumberOfPoints() - 1, end = isLast ? last : 0, inwards = isLast ? -1 : 1;
    int inside = end;
    if (!contact.IsBetweenBranches(track[end]) || VekIsThinCrossing(pair, track[end])) continue;
    while (inside >= 0 && inside <= last && !touchesAt(inside)) inside += inwards;
    if (inside == end || inside < 0 || inside > last) continue;
    double x[4], along[4];
    pair.EvalOnTrack(track, VekBisect(inside, inside - inwards, touchesAt).inside, x);
    track.GetVector(inside, along);
    for (int i = inside; i != end; i -= inwards) track.RemovePoint(isLast ? track.GetNumberOfPoints() - 1 : 0);
    track.InsertPointWithVector(x, along, isLast ? track.GetNumberOfPoints() : 0);
  }
}

// As March, but curves that pass through poles end there. Where surfaces touch, a pole is left out at once, because the
// system of the contact is undefined there.
Tracks MarchToPoles(const VekSurSurPair& pair, VekMathImplicitSystem& system, const VekMathIntervalND& part,
                    const double* x, const double* tangent, const VekMathAttrList& attributes) {
  VekMathIntervalND open = part;
  const bool isContact = &system != pair.system.get() && LeaveOutPoles(pair, x, open);
  Tracks tracks = March(system, open, x, tangent, attributes);
  // At a pole a march may also get lost altogether.
  if (!isContact && (tracks.empty() ? LeaveOutPoles(pair, x, open)
                                    : std::any_of(tracks.begin(), tracks.end(), [&](const auto& track) {
                                        return LeaveOutPoles(pair, *track, open);
                                      })))
    tracks = March(system, open, x, tangent, attributes);
  for (auto& track : tracks) ReachPoles(pair, part, open, *track), CutTremblingEnds(pair, part, *track);
  return tracks;
}

// A march may be lost on its way to a border at which the surfaces touch. Where it ran straight, the rest of the way is
// known: leads such ends to the border.
void GoStraightToContacts(const VekSurSurPair& pair, const VekMathIntervalND& part, VekMathSetOfPointsND& marched) {
  auto& track = dynamic_cast<VekMathSetOfPointsNDWithVectors&>(marched);
  constexpr int kSteps = 16;
  constexpr double kExact = 0.01, kLevel = 1e-9;  // in resolutions; of the vector
  for (const bool isEnd : {false, true}) {
    const int at = isEnd ? track.GetNumberOfPoints() - 1 : 0;
    double x[4], along[4], border[4], way = HUGE_VAL;
    track.GetPointWithVector(at, x, along);
    if (pair.system->IsInSingularNeighbourhood(x)) continue;
    const double sense = isEnd ? 1 : -1, length = pair.ComputeLength(along);
    for (int k = 0; k < 4; ++k)
      if (std::fabs(along[k]) * pair.speed[k] > kLevel * length)
        way = std::min(way, ((sense * along[k] > 0 ? part.GetMax(k) : part.GetMin(k)) - x[k]) / (sense * along[k]));
    const auto eval = [&](int k, double s) {
      return std::clamp(x[k] + s * way * sense * along[k], part.GetMin(k), part.GetMax(k));
    };
    bool isOnBoth = way * length > pair.resolution && way < HUGE_VAL;
    for (int i = 1; i <= kSteps && isOnBoth; ++i) {
      for (int k = 0; k < 4; ++k) border[k] = eval(k, static_cast<double>(i) / kSteps);
      isOnBoth = pair.ComputeGap(border) <= kExact * pair.resolution;
    }
    if (isOnBoth && pair.system->IsInSingularNeighbourhood(border) &&
        pair.MeetsInPatches(eval, kExact * pair.resolution))
      track.InsertPointWithVector(border, along, isEnd ? at + 1 : 0);
  }
}

// Whether the intersection leaves a border there that keeps within the resolution of the other surface around it.
bool LeavesBorder(VekSurSurResultCurve& border, const VekSurSurResultPoint& start) {
  if (border.GetCreatorFlag() != VekIntersectionSurSurGen::CurveOnBorder || !start.HasTangent() ||
      start.IsSingular() != 0)
    return false;
  const VekSurSurPair& pair = border.GetPair();
  double ends[2][4], tangent[4];
  border.GetExtremities(ends[0], ends[1]), start.GetTangent(tangent);
  constexpr double kLeastSlope = 0.05;
  for (int k = 0; k < 4; ++k) {
    const bool isLow = ends[0][k] == pair.domain.GetMin(k);
    if (ends[0][k] != ends[1][k] || (!isLow && ends[0][k] != pair.domain.GetMax(k))) continue;
    if (std::fabs(tangent[k]) * pair.speed[k] > kLeastSlope * pair.ComputeLength(tangent)) return true;
    // Where the stretch ends, the intersection may go on inside, farther and farther from the border.
    const double* const x = start.GetUVRSPtr();
    const double inwards = isLow ? tangent[k] : -tangent[k], way = ends[1][k ^ 1] - ends[0][k ^ 1];
    return x[k] == ends[0][k] && ((pair.IsSamePlace(x, ends[1]) && inwards * tangent[k ^ 1] * way > 0) ||
                                  (pair.IsSamePlace(x, ends[0]) && inwards * tangent[k ^ 1] * way < 0));
  }
  return false;
}

// Whether a start lies beside a crease that is a curve of its own, and leads along it. Where a surface rests on a
// crease but dips in by less than the resolution, the crease stands for both crossings.
bool IsBesideCrease(VekSurSurResultCurve& crease, const VekSurSurResultPoint& start) {
  if (!crease.IsCrease() || !start.HasTangent()) return false;
  const VekSurSurPair& pair = crease.GetPair();
  constexpr double kLeastSlope = 0.05;
  const double* const x = start.GetUVRSPtr();
  double ends[2][4], tangent[4], foot[4];
  crease.GetExtremities(ends[0], ends[1]), start.GetTangent(tangent);
  for (int k = 0; k < 4; ++k) {
    const auto [low, high] = std::minmax(ends[0][k ^ 1], ends[1][k ^ 1]);
    const double near = pair.resolution / pair.speed[k ^ 1];
    if (ends[0][k] != ends[1][k] || x[k ^ 1] < low - near || x[k ^ 1] > high + near ||
        std::fabs(tangent[k]) * pair.speed[k] > kLeastSlope * pair.ComputeLength(tangent))
      continue;
    std::copy_n(x, 4, foot);
    foot[k] = ends[0][k];
    if (pair.Project(k / 2, foot) && pair.KeepsTouching(x, foot)) return true;
  }
  return false;
}

// Takes a place on the seam of unknown k to the other end of the turn. Returns false for any other place.
bool CrossSeam(const VekSurSurPair& pair, int k, double* x) {
  const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k);
  const bool isLow = x[k] - low < high - x[k];
  if (!pair.features[k / 2].IsClosed(k % 2) || std::fabs(x[k] - (isLow ? low : high)) * pair.speed[k] > pair.resolution)
    return false;
  x[k] = isLow ? high : low;
  return true;
}

// Whether a place lies inside a curve. On a seam the curve may run at either end of the turn.
bool PassesThrough(VekSurSurResultCurve& curve, const double* x, int firstSeam = 0) {
  if (curve.IsContaining(x) == 2) return true;
  for (int k = firstSeam; k < 4; ++k) {
    double other[4];
    std::copy_n(x, 4, other);
    if (CrossSeam(curve.GetPair(), k, other) && PassesThrough(curve, other, k + 1)) return true;
  }
  return false;
}

// Where a curve ends in a pole, finds a place beside it on the curve in which it goes on: of those that leave the pole
// the straightest one.
bool FindBeyondPole(const VekSurSurPair& pair, VekSurSurResultCurve& curve, bool isStart, double* x) {
  double end[4];
  curve.GetExtremity(isStart, end);
  for (int k = 0; k < 4; ++k) {
    const double low = pair.domain.GetMin(k), high = pair.domain.GetMax(k),
                 pole = end[k] - low < high - end[k] ? low : high;
    if (std::fabs(end[k] - pole) * pair.speed[k] > pair.resolution || !pair.IsPole(k, pole)) continue;
    VekSurSurSearch search(pair);
    if (VekFoldTest::AreOffsets(pair)) search.SetFoldTest(std::make_shared<VekFoldTest>(pair));
    const std::vector<VekSurSurSearch::Find> leaving = search.FindOnLine(k, pair.GetLineBesidePole(k, pole));
    const VekMathPoint tip = pair.EvalPoint(end);
    const auto arrival = std::ranges::find_if(leaving, [&](const auto& find) { return PassesThrough(curve, find.x); });
    if (arrival == leaving.end()) continue;
    const VekMathVector way = tip - arrival->place;
    double straightest = -HUGE_VAL;
    for (const VekSurSurSearch::Find& find : leaving) {
      if (&find == &*arrival) continue;
      const VekMathVector on = find.place - tip;
      const double cosine = way * on / (way.Norm() * on.Norm());
      if (cosine > straightest) straightest = cosine, std::copy_n(find.x, 4, x);
    }
    if (straightest > -HUGE_VAL) return true;
  }
  return false;
}

// The part of the first parameter plane that straight ways of contact from a place can reach: a strip along the
// tangent, as wide as the surfaces touch there. It widens, for they may bend apart more slowly farther on.
class ContactStrip {
 public:
  ContactStrip(const VekSurSurPair& pair, const double* x, const double* tangent) : pair_(pair) {
    // What lies behind a seam is near, too.
    for (const int turnsU : {0, 1, -1})
      for (const int turnsV : {0, 1, -1}) {
        if ((turnsU != 0 && !pair.features[0].IsClosed(0)) || (turnsV != 0 && !pair.features[0].IsClosed(1))) continue;
        places_.push_back(
            {x[0] + turnsU * pair.domain.GetInterval(0).Length(), x[1] + turnsV * pair.domain.GetInterval(1).Length()});
      }
    if (!tangent) return;
    const double way[2] = {tangent[0] * pair.speed[0], tangent[1] * pair.speed[1]}, length = std::hypot(way[0], way[1]);
    for (int k = 0; k < 2; ++k)  // at a pole a short way leads to any longitude
      if (length == 0 || pair.IsPole(k, pair.domain.GetMin(k)) || pair.IsPole(k, pair.domain.GetMax(k))) return;
    along_[0] = way[0] / length, along_[1] = way[1] / length;
    constexpr double kFirst = 30, kGrowth = 2;  // in resolutions
    for (double distance = kFirst * pair.resolution; distance < pair.reach; distance *= kGrowth)
      if (HavePartedAcross(x, distance) && HavePartedAcross(x, -distance)) {
        width_ = distance;
        return;
      }
  }

  bool MayReach(const VekCurvesByPlace::Reach& reach) const {
    constexpr double kWider = 8, kWidens = 0.1;
    if (width_ == HUGE_VAL) return true;
    return std::ranges::any_of(places_, [&](const auto& place) {
      double middle[2], half[2];
      for (size_t k = 0; k < 2; ++k) {
        middle[k] = (0.5 * (reach.low[k] + reach.high[k]) - place[k]) * pair_.speed[k];
        half[k] = 0.5 * (reach.high[k] - reach.low[k]) * pair_.speed[k];
      }
      const double across = std::fabs(middle[1] * along_[0] - middle[0] * along_[1]) -
                            (half[1] * std::fabs(along_[0]) + half[0] * std::fabs(along_[1])),
                   along = std::fabs(middle[0] * along_[0] + middle[1] * along_[1]) + half[0] * std::fabs(along_[0]) +
                           half[1] * std::fabs(along_[1]);
      return across <= kWider * width_ + kWidens * along;
    });
  }

 private:
  bool HavePartedAcross(const double* x, double distance) const {
    double beside[4] = {x[0] - distance * along_[1] / pair_.speed[0], x[1] + distance * along_[0] / pair_.speed[1],
                        x[2], x[3]};
    return !pair_.Project(0, beside);
  }

  const VekSurSurPair& pair_;
  std::vector<std::array<double, 2>> places_;
  double along_[2] = {}, width_ = HUGE_VAL;
};

// Whether a known contact runs beside a start in its direction, and the surfaces touch all the way to it. Where they
// bend apart slowly, each start would lead along a line of its own. Directions are unsure there, too: beside a corner
// of two contacts they turn from one to the other. Without a tangent, the start has several.
bool IsBesideContact(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves, VekCurvesByPlace& byPlace,
                     const double* x, const double* tangent) {
  constexpr double kLeastStep = 100;                 // in resolutions
  constexpr double kAlong = 0.1, kAlongFlat = 0.75;  // sines of angles
  if (curves.empty()) return false;
  const bool isFlat = VekIsFlatContact(pair, x);
  const ContactStrip strip(pair, x, tangent);
  return std::ranges::any_of(byPlace.Find([&](const auto& reach) { return strip.MayReach(reach); }), [&](size_t rank) {
    const VekSurSurCurveRef& curve = curves[rank];
    double foot[4], ahead[4], there[4];
    const bool isBorder = curve->GetCreatorFlag() == VekIntersectionSurSurGen::CurveOnBorder;
    if (!curve->IsContact() && !(isFlat && (isBorder || curve->IsCrease()))) return false;
    const double away = pair.FindFoot(*curve->GetDefinitionPoints(), x, foot),
                 step = std::max(away, kLeastStep * pair.resolution);
    if (!pair.KeepsTouching(x, foot)) return false;
    if (isFlat && (!tangent || away <= kBesideContact * pair.resolution)) return true;
    for (const double sense : {1., -1.}) {
      for (int k = 0; k < 4; ++k) ahead[k] = x[k] + sense * step / pair.ComputeLength(tangent) * tangent[k];
      if (std::fabs(pair.FindFoot(*curve->GetDefinitionPoints(), ahead, there) - away) <=
          (isFlat ? kAlongFlat : kAlong) * step)
        return true;
    }
    return false;
  });
}

// Whether a crossing is so thin that a known contact stands for both of its sides.
bool IsOfThinCrossing(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves, const double* x) {
  return std::ranges::any_of(curves, [&](const VekSurSurCurveRef& curve) {
    double foot[4];
    return curve->IsContact() &&
           pair.FindFoot(*curve->GetDefinitionPoints(), x, foot) <= kBesideContact * pair.resolution &&
           pair.KeepsTouching(x, foot) && VekIsThinCrossing(pair, x);
  });
}

// Whether the curves from a rank on end on borders, or are closed. What runs along a seam has that on a border all the
// way, and may end anywhere.
bool EndOnBorders(const std::vector<VekSurSurCurveRef>& curves, size_t from) {
  return std::all_of(curves.begin() + static_cast<std::ptrdiff_t>(from), curves.end(), [](const auto& curve) {
    const VekSurSurPair& pair = curve->GetPair();
    double ends[2][4], middle[4];
    curve->GetExtremities(ends[0], ends[1]), curve->GetMiddlePoint(middle);
    const auto isOnBorder = [&](const double* end) {
      bool isOn = false;
      for (int k = 0; k < 4; ++k) isOn |= pair.IsOnBorder(k, end[k]) && !pair.IsOnBorder(k, middle[k]);
      return isOn;
    };
    return pair.IsSamePlace(ends[0], ends[1]) || (isOnBorder(ends[0]) && isOnBorder(ends[1]));
  });
}

// Whether the surfaces dip farther into each other at or beyond an end of these contacts: they lie in the tips of a
// long slim loop then.
bool WidenToCrossing(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves, size_t from) {
  constexpr double kBeyond[] = {0, 1, 2, 4};  // in lengths of the contact
  return std::any_of(curves.begin() + static_cast<std::ptrdiff_t>(from), curves.end(), [&](const auto& curve) {
    return std::ranges::any_of(std::array{true, false}, [&](bool isStart) {
      double end[4], along[4], x[4];
      curve->GetExtremity(isStart, end), curve->GetTangentAtExtremity(isStart, along, true);
      const double step = (isStart ? -1 : 1) * curve->GetApproximateLength() / pair.ComputeLength(along);
      return std::ranges::any_of(kBeyond, [&](double lengths) {
        for (int k = 0; k < 4; ++k) x[k] = end[k] + lengths * step * along[k];
        return pair.IsInside(x, pair.resolution) &&
               VekJudgeMeeting(pair, x) == VekFunctionIntersectionSurSur::CrossingBeside && !VekIsThinCrossing(pair, x);
      });
    });
  });
}

// Whether the surfaces touch all along a line of contact. Where they dip in farther, the curves in which they cross are
// the answer.
bool IsOneContactAlong(const VekSurSurCurveRef& line) {
  const VekMathSetOfPointsND& track = *line->GetDefinitionPoints();
  for (int i = 0; i < track.GetNumberOfPoints(); ++i)
    if (!VekIsOneContactHere(line->GetPair(), track[i])) return false;
  return true;
}

// The lines at which surfaces take another formula. Where their curvature leaps, branches leave a contact on each side
// as the surface bends there.
class FormulaSides {
 public:
  explicit FormulaSides(const VekSurSurPair& pair) : pair_(pair) {}

  struct Side {
    double x[4];
    int senses[4] = {};  // of the unknowns on the way into the side, 0 where it has no line
    bool Holds(const double* tangent, bool isReversed) const {
      for (int k = 0; k < 4; ++k)
        if (senses[k] * (isReversed ? -tangent[k] : tangent[k]) < 0) return false;
      return true;
    }
  };
  // The place as it is seen from each side; only itself where all see the same tangents.
  std::vector<Side> Find(const double* x) {
    std::vector<Side> sides(1);
    std::copy_n(x, 4, sides[0].x);
    for (int k = 0; k < 4; ++k) {
      const double* const line = FindLine(k, x[k], pair_.exact);
      if (!line) continue;
      for (size_t i = 0, n = sides.size(); i < n; ++i) {
        Side below = sides[i];
        sides[i].x[k] = *line, sides[i].senses[k] = 1;
        below.x[k] = std::nextafter(*line, -HUGE_VAL), below.senses[k] = -1;
        sides.push_back(below);
      }
    }
    if (!std::ranges::all_of(sides, [&](const Side& side) { return HaveSameTangents(sides[0].x, side.x); }))
      return sides;
    sides.resize(1);
    std::copy_n(x, 4, sides[0].x), std::fill_n(sides[0].senses, 4, 0);
    return sides;
  }

 private:
  const double* FindLine(int k, double value, double distance) {
    if (lines_[k].empty()) lines_[k] = pair_.FindBreaks(k);
    const double near = distance / pair_.speed[k];
    const auto line = std::ranges::lower_bound(lines_[k], value - near);
    const bool isInside = line != lines_[k].begin() && line < lines_[k].end() - 1;
    return isInside && *line <= value + near ? &*line : nullptr;
  }
  bool HaveSameTangents(const double* x, const double* y) const {
    constexpr double kAlike = 1e-3;  // the sine of an angle
    double tangents[2][4 * 3];
    int counts[2] = {}, kinds[2];
    for (const int i : {0, 1}) {
      pair_.system->EvalTangents(i == 0 ? x : y, counts[i], tangents[i]);
      kinds[i] = pair_.system->GetLastSingularPointClassification();
    }
    if (kinds[0] != kinds[1] || counts[0] != counts[1]) return false;
    for (int a = 0; a < counts[0]; ++a) {
      bool isFound = false;
      for (int b = 0; b < counts[1] && !isFound; ++b) {
        double apart[2][4];
        for (int k = 0; k < 4; ++k) {
          const double one = tangents[0][4 * a + k], other = tangents[1][4 * b + k];
          apart[0][k] = one - other, apart[1][k] = one + other;
        }
        isFound = std::min(pair_.ComputeLength(apart[0]), pair_.ComputeLength(apart[1])) <=
                  kAlike * pair_.ComputeLength(tangents[0] + 4 * a);
      }
      if (!isFound) return false;
    }
    return true;
  }

  const VekSurSurPair& pair_;
  std::vector<double> lines_[4];
};

}  // namespace

int VekIntersectionSurSurGen::MaxNumTangents() const { return RequirePair().system->MaxNumTangents(); }

uchar VekIntersectionSurSurGen::IsSingularPoint(const double* uvrs) {
  return RequirePair().system->IsSingularPoint(uvrs) != 0;
}

void VekIntersectionSurSurGen::ComputeMarchingTangent(const double* uvrs, int& n, double* tangents) {
  ComputeMarchingTangent(uvrs, n, tangents, nullptr);
}

void VekIntersectionSurSurGen::ComputeMarchingTangent(const double* uvrs, int& n, double* tangents,
                                                      VekSurSurResultPointPoleTgtStatus* status) {
  if (status) *status = PoleNone;
  RequirePair().system->EvalTangents(uvrs, n, tangents);
}

uchar VekIntersectionSurSurGen::IsAPole(const double* uvrs, int flags[2]) const {
  const VekSurSurPair& pair = RequirePair();
  bool isPole = false;
  for (int k = 0; k < 4; ++k) {
    if (!pair.IsPole(k ^ 1, uvrs[k ^ 1])) continue;
    flags[k / 2] += k % 2 ? 2 : 1;
    isPole = true;
  }
  return isPole;
}

void VekIntersectionSurSurGen::ReverseTangent(VekSurSurResultPoint* start, const double*, double* tangent) {
  start->SetTangent(tangent);
}

// What is known while all starts are followed.
struct VekIntersectionSurSurGen::Marches {
  explicit Marches(VekIntersectionSurSurGen& own)
      : op(own), byPlace(own.state_->curves), formulaSides(own.RequirePair()) {}

  // Each branch through a contact starts there by itself, in both senses.
  std::vector<VekSurSurResultPoint*> AddBranches(const VekSurSurResultPoint& contact, const FormulaSides::Side& side) {
    std::vector<VekSurSurResultPoint*> branches;
    double tangents[4 * 3];
    int n = 0;
    op.ComputeMarchingTangent(side.x, n, tangents);
    for (int k = 0; k < 2 * n; ++k) {
      if (!side.Holds(tangents + 4 * (k / 2), k % 2)) continue;
      VekSurSurResultPoint* const copy = op.DuplicatePointSolution(&contact);
      copy->_Type = PtBranchCopy;
      copy->SetSingularPointType(op.RequirePair().system->GetLastSingularPointClassification());
      copy->SetTangent(tangents + 4 * (k / 2));
      if (k % 2) copy->SetReverseFlag();
      branches.push_back(copy);
    }
    return branches;
  }

  VekIntersectionSurSurGen& op;
  VekCurvesByPlace byPlace;
  FormulaSides formulaSides;
  std::vector<VekSurSurResultPoint*> beside;  // starts where the surfaces cross to both sides
  std::vector<VekSurSurResultPoint*> torn;    // branches that begin in a torn crossing
};

// Every start that lies on no curve yet gives one. Borders come first: their curves are found whole, and most turns lie
// on them.
void VekIntersectionSurSurGen::MultiMarching() {
  const struct Regions {
    VekSurSurState& state;
    explicit Regions(VekSurSurState& known) : state(known) {
      using Polygons = std::vector<std::array<VekRegionPolygon, 2>>;
      state.regionsOfMarches = std::make_shared<const Polygons>(VekMakePolygons(state));
    }
    ~Regions() { state.regionsOfMarches = nullptr; }
  } regions(*state_);
  const size_t given = state_->points.size();
  Marches marches(*this);
  const auto isTouch = [](const VekSurSurResultPoint& start) {
    return start._Type == PtPlain && start._InitType == InitBorderSurface;
  };
  FollowFlatContacts();
  for (size_t i = 0; i < given; ++i)
    if (const VekSurSurResultPoint& start = *state_->points[i]; !isTouch(start) && !start.HasAnyStatus())
      PrepareStart(i, marches);
  std::vector<size_t> order(state_->points.size());
  for (size_t i = 0; i < order.size(); ++i) order[i] = i;
  const auto rank = [&](size_t i) {
    const VekSurSurResultPoint& start = *state_->points[i];
    if (std::ranges::find(marches.torn, &start) != marches.torn.end()) return -1;
    return start._InitType == InitLoop ? 2 : start._Type == PtBranchCopy ? 1 : 0;
  };
  std::stable_sort(order.begin(), order.end(), [&](size_t a, size_t b) { return rank(a) < rank(b); });
  for (const size_t i : order) {
    VekSurSurResultPoint* const start = state_->points[i].get();
    if (start->HasAnyStatus()) continue;
    if (start->IsSingular() != 1 && IsOfThinCrossing(RequirePair(), state_->curves, start->GetUVRSPtr())) {
      start->SetStatus(VekSurSurResultPoint::Rejected);
      continue;
    }
    const bool isCopy = start->_Type == PtBranchCopy;
    if (!IsCovered(start, isCopy, &marches.byPlace)) SingleComponentMarching(start, isCopy, start->IsSingular() == 1);
  }
  for (VekSurSurResultPoint* const start : marches.beside) MarchCrossingBeside(start, marches.byPlace);
  for (const VekSurSurResultPoint* const start : marches.beside)
    MarchBranchesBeside(start->GetUVRSPtr(), marches.byPlace);
  // Rounding may tear a crossing by more than the first step of a march, which is lost then.
  for (size_t i = 0, n = state_->points.size(); i < n; ++i) {
    const VekSurSurResultPoint& start = *state_->points[i];
    if (start._Type == PtBranchCopy && !start.HasAnyStatus() &&
        start.GetSingularPointType() == VekFunctionIntersectionSurSur::TwoTangents)
      MarchBranchesBeside(start.GetUVRSPtr(), marches.byPlace);
  }
  // New curves may go on, too.
  VekPlacesInSpace passed;
  for (size_t i = 0; i < state_->curves.size(); ++i)
    for (const bool isStart : {true, false}) {
      GoOnBeyondTouch(*state_->curves[i].Get(), isStart, marches.byPlace);
      GoOnBeyondSeam(*state_->curves[i].Get(), isStart, passed);
    }
  VekPlacesInSpace ends;
  for (size_t i = 0; i < state_->curves.size() && !RequireWidePair()->creases.empty(); ++i)
    for (const bool isStart : {true, false}) {
      if (state_->curves[i]->IsCrease()) continue;
      double end[4];
      state_->curves[i]->GetExtremity(isStart, end);
      GoOnBeyondCrease(end, ends);
    }
}

// A start at which the surfaces cross gets its tangent, and one at which they touch is followed here, or replaced by
// the branches that begin there.
void VekIntersectionSurSurGen::PrepareStart(size_t i, Marches& marches) {
  VekSurSurResultPoint* const start = state_->points[i].get();
  double x[4], tangents[4 * 3];
  int n = 0;
  start->GetUVRS(x);
  ComputeMarchingTangent(x, n, tangents);
  start->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
  if (start->IsSingular() != 1) {
    if (n > 0) ReverseTangent(start, x, tangents);
    return;
  }
  double crossing[4];
  const bool isTorn = VekFindTornCrossing(RequirePair(), x, crossing);
  if ((isTorn || start->GetSingularPointType() != VekFunctionIntersectionSurSur::OneTangent) &&
      FollowRidge(start, marches.byPlace))
    return;
  // Rounding tears branches that cross. All four begin in the middle, and come before other starts, whose marches
  // would pass by.
  if (isTorn) {
    auto moved = std::make_unique<VekSurSurResultPoint>(GetFactory(), state_->configuration.Get(), state_->surfaces[0],
                                                        state_->surfaces[1], crossing, start->_Type);
    moved->SetInitType(start->_InitType), moved->_Index = start->_Index;
    ComputeMarchingTangent(crossing, n, tangents);
    moved->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    state_->points[i] = std::move(moved);
    FormulaSides::Side whole;  // all branches
    std::copy_n(crossing, 4, whole.x);
    std::ranges::copy(marches.AddBranches(*state_->points[i], whole), std::back_inserter(marches.torn));
    state_->points[i]->SetStatus(VekSurSurResultPoint::Done);
    return;
  }
  // Curves that pass beside the place mostly have starts of their own. But they are no curves where rounded poles let
  // a line between patches dip in by a hair.
  if (VekJudgeMeeting(RequirePair(), x) == VekFunctionIntersectionSurSur::CrossingBeside) {
    if (start->GetSingularPointType() == VekFunctionIntersectionSurSur::OneTangent &&
        VekIsThinCrossing(RequirePair(), x)) {
      start->SetTangent(tangents);
      if (IsCovered(start, false, &marches.byPlace) || FollowPatchLine(start)) return;
    }
    start->SetStatus(VekSurSurResultPoint::Rejected), marches.beside.push_back(start);
    return;
  }
  bool hasBranches = false;
  for (const FormulaSides::Side& side : marches.formulaSides.Find(x)) {
    ComputeMarchingTangent(side.x, n, tangents);
    start->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    if (start->GetSingularPointType() == VekFunctionIntersectionSurSur::OneTangent) {
      start->SetTangent(tangents);
      if (IsCovered(start, false, &marches.byPlace)) continue;
      if (IsBesideContact(RequirePair(), state_->curves, marches.byPlace, x, tangents)) {
        start->SetStatus(VekSurSurResultPoint::Rejected);
        continue;
      }
      const size_t known = state_->curves.size();
      const bool isFollowed = MarchContact(start);
      if (isFollowed && EndOnBorders(state_->curves, known)) continue;
      if (isFollowed && WidenToCrossing(RequirePair(), state_->curves, known) && SeeFlatCrossing(x)) {
        state_->curves.erase(state_->curves.begin() + static_cast<std::ptrdiff_t>(known), state_->curves.end());
        start->SetStatus(VekSurSurResultPoint::Fresh);
        MarchFlatCrossing(start, marches.byPlace);
        if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);
        continue;
      }
      const size_t marched = state_->curves.size();
      const bool isLine = FollowPatchLine(start) && EndOnBorders(state_->curves, marched);
      const auto first = state_->curves.begin();
      if (isLine) {
        state_->curves.erase(first + static_cast<std::ptrdiff_t>(known), first + static_cast<std::ptrdiff_t>(marched));
        start->SetStatus(VekSurSurResultPoint::Done);
      } else {
        state_->curves.erase(first + static_cast<std::ptrdiff_t>(marched), state_->curves.end());
      }
      if (isFollowed || isLine) continue;
    }
    hasBranches |= !marches.AddBranches(*start, side).empty();
  }
  if (hasBranches) start->SetStatus(VekSurSurResultPoint::Done);
}

// Where surfaces part slowly, lines between patches and straight ones come first: a march would stray from them.
void VekIntersectionSurSurGen::FollowFlatContacts() {
  const VekSurSurPair& pair = RequirePair();
  std::vector<VekSurSurResultPoint*> flat;
  for (const auto& start : state_->points) {
    const double* const x = start->GetUVRSPtr();
    if ((start->_Type != PtPlain || start->_InitType != InitBorderSurface) && IsSingularPoint(x) &&
        VekIsFlatContact(pair, x) && VekJudgeMeeting(pair, x) == VekFunctionIntersectionSurSur::Touching)
      flat.push_back(start.get());
  }
  VekCurvesByPlace byPlace(state_->curves);
  double tangents[4 * 3];
  int n = 0;
  for (VekSurSurResultPoint* const start : flat) {
    const double* const x = start->GetUVRSPtr();
    ComputeMarchingTangent(x, n, tangents);
    if (pair.system->GetLastSingularPointClassification() != VekFunctionIntersectionSurSur::OneTangent) continue;
    start->SetTangent(tangents);
    if (IsBesideContact(pair, state_->curves, byPlace, x, tangents))
      start->SetStatus(VekSurSurResultPoint::Rejected);
    else if (!FollowPatchLine(start) && MakeStraightContact(pair, pair.GetSmoothPart(x), x, tangents))
      MarchContact(start);
  }
  for (VekSurSurResultPoint* const start : flat)
    if (!start->HasAnyStatus() && IsBesideContact(pair, state_->curves, byPlace, start->GetUVRSPtr(), nullptr))
      start->SetStatus(VekSurSurResultPoint::Rejected);
}

// Surfaces that dip into each other by very little cross on both sides of a contact. Mostly no march is needed: the
// curves there have other starts, too.
void VekIntersectionSurSurGen::MarchCrossingBeside(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  double x[4], tangents[4 * 3], foot[4];
  int n = 0;
  start->GetUVRS(x);
  if (std::any_of(state_->curves.begin(), state_->curves.end(), [&](const VekSurSurCurveRef& curve) {
        return curve->GetCreatorFlag() != CurveOnBorder &&
               pair.FindFoot(*curve->GetDefinitionPoints(), x, foot) <= 2 * kBesideContact * pair.resolution;
      }))
    return;
  if (!VekIsThinCrossing(pair, x)) {
    // A long slim loop turns back only at its tips, where the surfaces are nearly parallel.
    if (!SeeFlatCrossing(x)) return;
    start->SetStatus(VekSurSurResultPoint::Fresh);
    MarchFlatCrossing(start, byPlace);
    if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);
    return;
  }
  // They cross so near the contact that the search takes all for one place, and the contact stands for the curves.
  start->SetStatus(VekSurSurResultPoint::Fresh);
  ComputeMarchingTangent(x, n, tangents);
  if (start->GetSingularPointType() != VekFunctionIntersectionSurSur::OneTangent) return;
  start->SetTangent(tangents);
  MarchContact(start);
}

// Where two branches pass each other closely, four arcs lead away. On a border that place may be the only start of one.
void VekIntersectionSurSurGen::MarchBranchesBeside(const double* x, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  double tangents[4 * 3];
  int n = 0;
  ComputeMarchingTangent(x, n, tangents);
  if (pair.system->GetLastSingularPointClassification() != VekFunctionIntersectionSurSur::TwoTangents) return;
  constexpr double kAway = 10;  // times as far as the branches are from the place: there they have parted
  const double away = kAway * std::max(kBesideContact * pair.resolution, pair.system->MeasureToCrossing(x));
  for (int i = 0; i < 2 * n; ++i) {
    const double* const tangent = tangents + 4 * (i / 2);
    const double step = (i % 2 ? -away : away) / pair.ComputeLength(tangent);
    double y[4], offset = 0;
    bool isInside = true;
    for (int k = 0; k < 4; ++k) {
      y[k] = x[k] + step * tangent[k], offset -= tangent[k] * y[k];
      isInside &= y[k] >= pair.domain.GetMin(k) && y[k] <= pair.domain.GetMax(k);
    }
    if (!isInside || pair.system->SolveOnHyperPlane(pair.domain, tangent, offset, y) != VekMathOK ||
        pair.system->IsSingularPoint(y))
      continue;
    if (VekSurSurResultPoint* const start = StorePointSolution(y, PtBothWays, InitLoop)) {
      MarchFlatCrossing(start, byPlace);
      if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);
    }
  }
}

// Takes smaller angles than before for crossings, when that makes the place one.
bool VekIntersectionSurSurGen::SeeFlatCrossing(const double* x) {
  VekFunctionIntersectionSurSur& system = *RequirePair().system;
  const double usual = system.GetAngularTolForIsSingular();
  system.SetAngularTolForIsSingular(kLeastSine);
  if (system.IsSingularPoint(x)) {
    system.SetAngularTolForIsSingular(usual);
    return false;
  }
  RequireWidePair()->system->SetAngularTolForIsSingular(kLeastSine);
  return true;
}

void VekIntersectionSurSurGen::MarchFlatCrossing(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace) {
  double x[4], tangents[4 * 3];
  int n = 0;
  start->GetUVRS(x);
  ComputeMarchingTangent(x, n, tangents);
  start->SetSingularPointType(VekFunctionIntersectionSurSur::Regular);
  if (n > 0) ReverseTangent(start, x, tangents);
  if (!IsCovered(start, false, &byPlace)) SingleComponentMarching(start, false, false);
}

// A march may end where its curve only touches a border from inside. What follows need not have a start of its own.
void VekIntersectionSurSurGen::GoOnBeyondTouch(VekSurSurResultCurve& curve, bool isStart, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  constexpr double kAlong = 0.01;  // the sine of an angle with the border
  constexpr double kAway = 100;    // in resolutions: from there the curve has left the border
  double x[4], tangent[4], y[4], offset = 0;
  curve.GetExtremity(isStart, x), curve.GetTangentAtExtremity(isStart, tangent, true);
  const double length = pair.ComputeLength(tangent);
  int border = 0;
  while (border < 4 &&
         !(pair.IsOnBorder(border, x[border]) && std::fabs(tangent[border]) * pair.speed[border] <= kAlong * length))
    ++border;
  if (border == 4 || !(length > 0) || curve.GetCreatorFlag() != CurveMarched || curve.IsContact() || IsSingularPoint(x))
    return;
  const double step = (isStart ? -kAway : kAway) * pair.resolution / length;
  for (int k = 0; k < 4; ++k) y[k] = x[k] + step * tangent[k], offset -= tangent[k] * y[k];
  if (pair.system->SolveOnHyperPlane(pair.domain, tangent, offset, y) != VekMathOK || IsSingularPoint(y)) return;
  for (int k = 0; k < 4; ++k) {
    const double near = pair.tolerance.Epsg() / pair.speed[k];
    if (!(y[k] > pair.domain.GetMin(k) + near && y[k] < pair.domain.GetMax(k) - near)) return;
  }
  if (VekSurSurResultPoint* const start = StorePointSolution(y, PtBothWays, InitLoop)) {
    MarchFlatCrossing(start, byPlace);
    if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);
  }
}

// A line of contact only touches the seam that it crosses, so that what follows may have no start. `passed`: places at
// which such lines went on.
void VekIntersectionSurSurGen::GoOnBeyondSeam(VekSurSurResultCurve& contact, bool isStart, VekPlacesInSpace& passed) {
  if (!contact.IsContact()) return;
  const VekSurSurPair& pair = RequirePair();
  constexpr double kAlong = 0.01;  // the sine of an angle with the seam
  const double near = kBesideContact * pair.resolution;
  double end[4], tangent[4], x[4], beyond[4];
  contact.GetExtremity(isStart, end), contact.GetTangentAtExtremity(isStart, tangent, true);
  std::copy_n(end, 4, x);
  int crossed = -1;  // the unknown of a seam; both surfaces may have one there
  for (int k = 0; k < 4; ++k)
    if (std::fabs(tangent[k]) * pair.speed[k] > kAlong * pair.ComputeLength(tangent) && CrossSeam(pair, k, x))
      crossed = k;
  if (crossed < 0) return;
  const VekMathPoint place = pair.EvalPoint(end);
  bool isPassed = false;
  passed.VisitNear(place, near, [&](size_t) { isPassed = true; });
  if (isPassed) return;
  passed.Add(place);
  const auto beginsThere = [&](const VekSurSurCurveRef& curve) {
    double ends[2][4];
    curve->GetExtremities(ends[0], ends[1]);
    return curve->IsContact() && std::ranges::any_of(ends, [&](const double* other) {
             return std::fabs(other[crossed] - x[crossed]) * pair.speed[crossed] <= near &&
                    pair.EvalPoint(other).DistanceTo(place) <= near;
           });
  };
  VekMathVector along;
  if (std::ranges::any_of(state_->curves, beginsThere) ||
      !pair.system->Compute3DTangentFrom4DTangent(end, tangent, along) ||
      !pair.system->Compute4DTangentFrom3DTangent(along, x, beyond))
    return;
  VekSurSurResultPoint start(GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], x,
                             PtBothWays);
  start.SetTangent(beyond);
  const auto known = static_cast<std::ptrdiff_t>(state_->curves.size());
  MarchContact(&start, false);
  if (!std::all_of(state_->curves.begin() + known, state_->curves.end(), IsOneContactAlong))
    state_->curves.erase(state_->curves.begin() + known, state_->curves.end());
}

// A curve that ends on a crease goes on from there in another direction. Mostly that part has a start of its own, but
// not where it stays close to the crease.
void VekIntersectionSurSurGen::GoOnBeyondCrease(const double* end, VekPlacesInSpace& ends) {
  const VekSurSurPair& pair = RequirePair();
  for (const VekCrease& crease : RequireWidePair()->creases) {
    const double below = std::nextafter(crease.value, -1e300), at = end[crease.k];
    if (at != crease.value && at != below) continue;
    double x[4], tangents[4 * 3];
    std::copy_n(end, 4, x);
    x[crease.k] = at == below ? crease.value : below;
    if (pair.ComputeGap(x) > pair.resolution) continue;  // the surface is torn there
    double other[4];
    while (ends.GetSize() < 2 * state_->curves.size()) {
      state_->curves[ends.GetSize() / 2]->GetExtremity(ends.GetSize() % 2 == 0, other);
      ends.Add(pair.EvalPoint(other));
    }
    constexpr double kFar = 10;  // in resolutions: surely another place
    bool isKnown = false;
    ends.VisitNear(pair.EvalPoint(x), kFar * pair.resolution, [&](size_t i) {
      if (isKnown) return;
      for (const bool isStart : {true, false}) {  // the curve may have been turned round
        state_->curves[i / 2]->GetExtremity(isStart, other);
        isKnown = isKnown || (other[crease.k] == x[crease.k] && pair.IsSamePlace(other, x));
      }
    });
    VekSurSurResultPoint* const start = isKnown ? nullptr : StorePointSolution(x, PtBothWays, InitLoop);
    if (!start) continue;
    int n = 0;
    ComputeMarchingTangent(x, n, tangents);
    start->SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    if (n > 0 && start->IsSingular() != 1) {
      ReverseTangent(start, x, tangents);
      SingleComponentMarching(start, false, false);
    }
    if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);  // it ends there indeed
  }
}

// A curve that lies on a border was found within the limits only. The longer one that is marched from it replaces it.
void VekIntersectionSurSurGen::GoOnBeyondBorders() {
  if (!state_->reaches[0] && !state_->reaches[1]) return;
  // `seam`: the parameter that the curve must cross there, if any. It then leaves inwards.
  const auto march = [&](const double* x, int seam, bool isHigh) {
    const VekSurSurPair& pair = *RequireWidePair();
    double tangents[4 * 3];
    int count = 0;
    VekSurSurResultPoint start(GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], x,
                               PtBothWays);
    ComputeMarchingTangent(x, count, tangents);
    start.SetSingularPointType(RequirePair().system->GetLastSingularPointClassification());
    if (count != 1) return;
    constexpr double kAlong = 1e-3;  // the sine of an angle with the seam
    if (seam >= 0 && std::fabs(tangents[seam]) * pair.speed[seam] <= kAlong * pair.ComputeLength(tangents)) return;
    if (seam >= 0 && (tangents[seam] > 0) == isHigh)
      for (int k = 0; k < 4; ++k) tangents[k] = -tangents[k];
    start.SetTangent(tangents);
    if (start.IsSingular() == 1)
      MarchContact(&start);
    else
      SingleComponentMarching(&start, seam >= 0, false);
  };
  for (size_t i = 0, n = state_->curves.size(); i < n; ++i) {
    if (state_->curves[i]->GetCreatorFlag() != CurveOnBorder) continue;
    double x[4];
    state_->curves[i]->GetMiddlePoint(x);
    march(x, -1, false);
  }
  // Seams and poles are no borders to reach: what ends there goes on behind them.
  const VekSurSurPair& pair = *RequireWidePair();
  const auto isKnown = [&](const auto& test) {
    return std::any_of(state_->curves.begin(), state_->curves.end(), test);
  };
  for (size_t i = 0; i < state_->curves.size(); ++i) {
    for (int end = 0; end < 8; ++end) {
      const int k = end / 2;
      double x[4];
      state_->curves[i]->GetExtremity(end % 2 == 0, x);
      if (!CrossSeam(pair, k, x)) continue;
      const auto beginsThere = [&](const VekSurSurCurveRef& curve) {
        double ends[2][4];
        curve->GetExtremities(ends[0], ends[1]);
        return pair.IsSamePlace(ends[0], x) || pair.IsSamePlace(ends[1], x);
      };
      if (!isKnown(beginsThere)) march(x, k, x[k] == pair.domain.GetMax(k));
    }
    for (const bool isStart : {true, false}) {
      double x[4];
      if (FindBeyondPole(pair, *state_->curves[i].Get(), isStart, x) &&
          !isKnown([&](VekSurSurCurveRef& curve) { return PassesThrough(*curve.Get(), x); }))
        march(x, -1, false);
    }
  }
}

bool VekIntersectionSurSurGen::IsCovered(VekSurSurResultPoint* start, bool checkTangent, VekCurvesByPlace* byPlace) {
  const auto isOn = [&](VekSurSurResultCurve& curve) {
    if (LeavesBorder(curve, *start)) return false;
    if (IsBesideCrease(curve, *start)) start->SetStatus(VekSurSurResultPoint::Covered);
    return start->HasAnyStatus() || curve.EliminateInit(start, checkTangent, checkTangent) == 2;
  };
  if (byPlace) {
    for (const size_t i : byPlace->Find([&](const auto& reach) { return reach.Holds(start->GetUVRSPtr()); }))
      if (isOn(*state_->curves[i].Get())) return true;
  } else {
    for (VekSurSurCurveRef& curve : state_->curves)
      if (isOn(*curve.Get())) return true;
  }
  for (const auto& region : state_->regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i)
      if (region->GetEdge(i)->EliminateInit(start, checkTangent, checkTangent) == 2) return true;
  return false;
}

// Where a curve touches a border from outside, rounding takes some of it for the border. It ends there for no reason:
// neither in a corner, nor at a crease, nor where it leaves the border into the domain.
static bool OnlyTouchesBorder(const VekSurSurPair& pair, const VekMathIntervalND& part,
                              const VekMathSetOfPointsND& track) {
  constexpr double kLongest = 1000;  // in resolutions
  const int last = track.GetNumberOfPoints() - 1;
  if (last < 1 || pair.EvalPoint(track[0]).DistanceTo(pair.EvalPoint(track[last])) > kLongest * pair.resolution)
    return false;
  for (int border = 0; border < 4; ++border)
    for (const double value : {pair.domain.GetMin(border), pair.domain.GetMax(border)}) {
      const auto isOn = [&](int k, double bound, const double* x) {
        return std::fabs(x[k] - bound) * pair.speed[k] <= pair.exact;
      };
      bool runsAlong = true;
      for (int i = 0; i <= 2 * last && runsAlong; ++i) {
        double x[4];  // also between the points: a short arc that a border cuts off has both of its ends there
        pair.EvalOnTrack(track, 0.5 * i, x);
        runsAlong = isOn(border, value, x);
      }
      if (!runsAlong) continue;
      for (const double* const end : {track[0], track[last]}) {
        bool hasReason = false;
        for (int k = 0; k < 4; ++k)
          hasReason |= k != border && (isOn(k, part.GetMin(k), end) || isOn(k, part.GetMax(k), end));
        if (!hasReason && !pair.system->IsInSingularNeighbourhood(end)) return true;
      }
    }
  return false;
}

void VekIntersectionSurSurGen::SingleComponentMarching(VekSurSurResultPoint* start, uchar oneWay, uchar singular) {
  CheckInterrupt();
  const VekSurSurPair& pair = *RequireWidePair();
  double x[4], tangent[4];
  start->GetPointAndTangent(x, tangent);
  if (!start->HasTangent()) return;  // a point by itself

  MarchAttributes attributes(pair, singular ? kSagBesideContacts : kSag);
  if (oneWay) attributes.SetOneWay();
  // A march is lost where the surfaces lie on each other, or touch along a border: the curve ends there. From given
  // starts, only whole curves count. A surface that lies on itself has two images of each border.
  const bool mayStray = !state_->regions.empty() && state_->surfaces[0] != state_->surfaces[1],
             mayEndThere = start->_InitType != InitDefault,
             keepsIncomplete = state_->keepsIncomplete || (mayStray && mayEndThere);
  if (keepsIncomplete) attributes.SetIncomplete();
  // Not across creases: what lies beyond one has its own start beside it.
  const VekMathIntervalND part = pair.GetSmoothPart(x);
  Tracks tracks = MarchToPoles(pair, *pair.system, part, x, tangent, attributes.list);
  const bool isLost = tracks.empty() && mayEndThere;
  if (isLost && !keepsIncomplete) {
    attributes.SetIncomplete();
    tracks = MarchToPoles(pair, *pair.system, part, x, tangent, attributes.list);
  }
  if (!oneWay && start->_InitType != InitDefault)
    for (auto& track : tracks) GoStraightToContacts(pair, part, *track);
  if (isLost || mayStray) tracks = VekTrackTrimmer(*state_, part, kBesideContact).Trim(tracks);
  for (auto& track : tracks) {
    if (OnlyTouchesBorder(pair, part, *track)) continue;
    start->SetStatus(VekSurSurResultPoint::Done);
    TurnPoleEnds(pair, part, *track);
    auto curve = std::make_unique<VekSurSurResultCurve>(RequireWidePair(), std::move(track), CurveMarched);
    curve->SetSmoothPart(part);
    // A march that is lost beside a region may have followed a part of a known curve, on the other side of a crease.
    // Beside a crossing of branches, where the middle may lie, one of them looks like the other.
    const VekMathSetOfPointsND& points = *curve->GetDefinitionPoints();
    const int last = points.GetNumberOfPoints() - 1;
    std::vector<double> ways = {0};  // up to each point: there may be many at an end
    for (int i = 1; i <= last; ++i)
      ways.push_back(ways.back() + pair.EvalPoint(0, points[i - 1]).DistanceTo(pair.EvalPoint(0, points[i])));
    double places[3][4];
    curve->GetMiddlePoint(places[0]);
    for (const int i : {1, 2}) {
      const auto next = std::ranges::lower_bound(ways, (i == 1 ? 0.25 : 0.75) * ways.back());
      const int at = static_cast<int>(next - ways.begin()) - (i == 2);
      std::copy_n(at > 0 && at < last ? points[at] : places[0], 4, places[i]);
    }
    const auto isKnown = [&](const double* place) {
      return std::ranges::any_of(state_->curves,
                                 [&](VekSurSurCurveRef& known) { return PassesThrough(*known.Get(), place); });
    };
    if (mayStray && start->_InitType == InitLoop && std::ranges::all_of(places, isKnown)) continue;
    StoreCurveSolution(curve.release());
  }
}

// Surfaces that were approximated touch along a line only as exactly as they were made: the gap between them ripples
// along it. Each place with a common normal looks like a contact by itself then, or like a crossing of two branches.
bool VekIntersectionSurSurGen::FollowRidge(VekSurSurResultPoint* start, VekCurvesByPlace& byPlace) {
  const VekSurSurPair& pair = RequirePair();
  const double* const x = start->GetUVRSPtr();
  const double gap = pair.ComputeGap(x);
  double tangent[4];
  // Near copies of a surface part nowhere clearly.
  const double bend = gap <= pair.resolution && !VekIsFlatContact(pair, x) ? pair.system->EvalRidge(x, tangent) : 0;
  if (bend == 0) return false;
  if (IsCovered(start, false, &byPlace)) return true;
  if (IsBesideContact(pair, state_->curves, byPlace, x, tangent)) {
    start->SetStatus(VekSurSurResultPoint::Rejected);
    return true;
  }
  VekSurSurResultPoint onLine(GetFactory(), state_->configuration.Get(), state_->surfaces[0], state_->surfaces[1], x,
                              PtBothWays);
  onLine.SetTangent(tangent);
  const size_t known = state_->curves.size();
  // Barrels part along the line as they do at the place, and touch there alone. A ripple comes back.
  constexpr double kParted = 0.5;
  const VekMathIntervalND part = pair.GetSmoothPart(x);
  const auto goesOn = [&](const VekSurSurCurveRef& line) {
    const VekMathSetOfPointsND& track = *line->GetDefinitionPoints();
    const int n = track.GetNumberOfPoints();
    const double *const first = track[0], *const last = track[n - 1];
    const double length = line->GetApproximateLength();
    const auto comesBack = [&](const double* end) {  // along the line: both ends of a ring may lie beside the place
      const double way = length - pair.EvalPoint(end == first ? last : first).DistanceTo(pair.EvalPoint(x));
      return gap + pair.ComputeGap(end) < kParted * 0.5 * bend * way * way;
    };
    return IsOneContactAlong(line) && (comesBack(first) || comesBack(last)) &&
           (pair.IsSamePlace(first, last) ||
            (ReachesBorder(pair, part, first, track[n / 2]) && ReachesBorder(pair, part, last, track[(n - 1) / 2])));
  };
  const bool isLine =
      MarchContact(&onLine, false) &&
      std::all_of(state_->curves.begin() + static_cast<std::ptrdiff_t>(known), state_->curves.end(), goesOn);
  if (isLine)
    start->SetStatus(VekSurSurResultPoint::Done);
  else
    state_->curves.erase(state_->curves.begin() + static_cast<std::ptrdiff_t>(known), state_->curves.end());
  return isLine;
}

bool VekIntersectionSurSurGen::MarchContact(VekSurSurResultPoint* start) {
  return MarchContact(start, false) || MarchContact(start, true);
}

bool VekIntersectionSurSurGen::MarchContact(VekSurSurResultPoint* start, bool isCrossing) {
  const VekSurSurPair& pair = *RequireWidePair();
  double x[4], tangent[4];
  start->GetPointAndTangent(x, tangent);
  auto system = std::make_shared<VekFunctionContactSurSur>(pair, isCrossing);
  if (isCrossing) {
    double offset = 0;
    for (int k = 0; k < 4; ++k) offset -= tangent[k] * x[k];
    // The search finds such a place inexactly, because the surfaces part slowly beside it.
    if (system->SolveOnHyperPlane(pair.domain, tangent, offset, x) != VekMathOK || pair.ComputeGap(x) > pair.resolution)
      return false;
  }
  MarchAttributes attributes(pair, kSag, false);
  bool isCurve = false;
  const VekMathIntervalND part = pair.GetSmoothPart(x);
  Tracks tracks;
  if (!isCrossing)
    if (auto line = MakeStraightContact(pair, part, x, tangent)) tracks.push_back(std::move(line));
  if (tracks.empty()) tracks = MarchToPoles(pair, *system, part, x, tangent, attributes.list);
  if (!isCrossing)
    for (auto& track : tracks) EndBeforeBranches(pair, *system, *track);
  // Beside a region surfaces touch, too.
  if (!tracks.empty() && !state_->regions.empty() && state_->surfaces[0] != state_->surfaces[1]) {
    tracks = VekTrackTrimmer(*state_, part, kBesideRegion).Trim(tracks);
    if (tracks.empty()) {
      start->SetStatus(VekSurSurResultPoint::Rejected);
      return true;
    }
  }
  for (auto& track : tracks) {
    // Where the march was lost there is no curve. Nor does a crossing end inside a surface, unless others pass beside
    // it.
    const int n = track->GetNumberOfPoints();
    const double *const first = (*track)[0], *const last = (*track)[n - 1];
    if (std::max(pair.ComputeGap(first), pair.ComputeGap(last)) > pair.resolution) continue;
    if (isCrossing && !pair.IsSamePlace(first, last) &&
        !(ReachesBorder(pair, part, first, (*track)[n / 2]) && ReachesBorder(pair, part, last, (*track)[(n - 1) / 2])))
      continue;
    auto curve = std::make_unique<VekSurSurResultCurve>(RequireWidePair(), std::move(track), CurveMarched);
    curve->SetSmoothPart(part);
    double middle[4];
    curve->GetMiddlePoint(middle);
    // Where two surfaces part slowly they still lie within the resolution a little way from the point of contact.
    constexpr double kLeastLength = 100;
    if (curve->GetApproximateLength() < kLeastLength * pair.resolution ||
        !pair.system->IsInSingularNeighbourhood(middle))
      continue;
    curve->SetContactSystem(system);
    StoreCurveSolution(curve.release());
    start->SetStatus(VekSurSurResultPoint::Done);
    isCurve = true;
  }
  return isCurve;
}
