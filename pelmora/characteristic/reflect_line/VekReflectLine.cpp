#include "VekReflectLine.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <iterator>
#include <map>
#include <set>
#include <utility>

#include "VekBisect.h"
#include "VekBoundTree.h"
#include "VekFindPeak.h"
#include "VekFormulaBreaks.h"
#include "VekGeoFactory.h"
#include "VekGrowingBoxes.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathVector2D.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlacesInSpace.h"
#include "VekReflectCurveInterpol.h"
#include "VekReflectSideSign.h"
#include "VekRequireWholeMarch.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;

constexpr double kSameRidge = 1e-7;  // radians: ridges can't be solved for
constexpr double kSag = 30;          // resolutions between a chord and the line: arcs are exact whatever the chords
constexpr double kArcTolerance = 0.1;
constexpr double kStraightTolerance = 0.01;

const double* Last(const Track& track) { return track[track.GetNumberOfPoints() - 1]; }

bool IsSamePart(const VekMathIntervalND& a, const VekMathIntervalND& b) {
  return a.GetMin(0) == b.GetMin(0) && a.GetMin(1) == b.GetMin(1) && a.GetMax(0) == b.GetMax(0) &&
         a.GetMax(1) == b.GetMax(1);
}

// Returns the track with every point moved into the box.
VekReflectTrack KeepInside(const VekMathIntervalND& box, const Track& track) {
  auto inside = std::make_unique<Track>(2);
  for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
    double x[2], vector[2];
    for (int k = 0; k < 2; ++k) x[k] = std::clamp(track[i][k], box.GetMin(k), box.GetMax(k));
    track.GetVector(i, vector);
    inside->AddPointWithVector(x, vector);
  }
  return inside;
}

constexpr double kInside = 10;  // in resolutions

// Whether a line passes a place on a border, or misses it by no more than the resolution. `inwards`: a step of an
// unknown that leads inside, of `kInside` if there is room. Where another line leaves a border that is as good as a
// line, the angle is right inside, too: how fast it changes shows aside.
bool IsBesideLine(const VekReflectPlane& plane, const double* x, int unknown, double inwards) {
  constexpr double kSameAngle = 1e-7, kBeside = 0.1;  // the latter as a part of the step
  constexpr double kAside = 0.05;                     // of the border
  constexpr double kMade = 1e-4;                      // radians: by which a fillet leaves its support
  const double error = plane.GetAngleError(x), width = plane.domain.GetInterval(1 - unknown).Length();
  if (error <= kSameAngle) return true;
  for (const double aside : {0., kAside, -kAside}) {
    if (aside != 0 && error > kMade) return false;
    double inside[2];
    inside[unknown] = x[unknown] + inwards;
    inside[1 - unknown] =
        std::clamp(x[1 - unknown] + aside * width, plane.domain.GetMin(1 - unknown), plane.domain.GetMax(1 - unknown));
    if (error <= kBeside * plane.GetAngleError(inside)) return true;
  }
  return false;
}

// A smooth part of the surface. Where a whole border of it is a line, rounding leads a march along it over the border,
// and one that comes to it from inside finds its end anywhere on it: marches keep off such borders.
struct SmoothPart {
  SmoothPart(const VekReflectPlane& on, const VekMathIntervalND& where) : plane(on), box(where) {
    for (int k = 0; k < 2; ++k)
      for (const bool isHigh : {false, true}) lines[k][isHigh] = FindBorderLine(k, isHigh);
  }
  double GetBorder(int k, bool isHigh) const { return isHigh ? box.GetMax(k) : box.GetMin(k); }
  double GetGap(int k) const { return plane.resolution / plane.speed[k]; }

  // Returns the border that is a line and holds the place, or null. `k`: the unknown that is constant along it.
  VekReflectTrack* FindLineAt(const double* x, int k) {
    for (const bool isHigh : {false, true})
      if (lines[k][isHigh] && std::fabs(x[k] - GetBorder(k, isHigh)) <= GetGap(k)) return &lines[k][isHigh];
    return nullptr;
  }
  VekReflectTrack* FindLineAt(const double* x) {
    VekReflectTrack* const line = FindLineAt(x, 0);
    return line ? line : FindLineAt(x, 1);
  }

  // Extends lines that ended beside such a border up to it.
  void ReachBorders(Track& track) const {
    for (int k = 0; k < 2; ++k)
      for (const bool isHigh : {false, true})
        for (const int at : {0, track.GetNumberOfPoints() - 1}) {
          double x[2], tangent[2];
          track.GetPointWithVector(at, x, tangent);
          const double step = GetBorder(k, isHigh) - x[k];
          if (!lines[k][isHigh] || std::fabs(step) > 1.01 * GetGap(k)) continue;
          const double aside = tangent[k] != 0 ? step / tangent[k] * tangent[1 - k] : 0;
          x[k] = GetBorder(k, isHigh);
          if (std::fabs(aside) * plane.speed[1 - k] <= kSag * plane.resolution)
            x[1 - k] = std::clamp(x[1 - k] + aside, box.GetMin(1 - k), box.GetMax(1 - k));
          track.ReplacePoint(at, x);
        }
  }

  const VekReflectPlane& plane;
  const VekMathIntervalND box;
  VekReflectTrack lines[2][2];  // along the low and the high border of each unknown

 private:
  // A fillet leaves its support along the border only as exactly as it was made. A line beside the border by no
  // more than the resolution is the border.
  VekReflectTrack FindBorderLine(int k, bool isHigh) const {
    constexpr int kTests = 11;
    const double end = isHigh ? plane.domain.GetMax(k) : plane.domain.GetMin(k);
    if (plane.isPole[k][isHigh] && GetBorder(k, isHigh) == end) return nullptr;  // all of it is one point
    double x[2], tangent[2];
    x[k] = GetBorder(k, isHigh), tangent[k] = 0, tangent[1 - k] = 1;
    const double inwards = (isHigh ? -1 : 1) * std::min(kInside * GetGap(k), 0.1 * box.GetInterval(k).Length());
    auto track = std::make_unique<Track>(2);
    for (const double along :  // in a short patch it may leave the border
         VekSpreadOverArcs(plane.surface, 1 - k, box.GetMin(1 - k), box.GetMax(1 - k), kTests - 1)) {
      x[1 - k] = along;
      if (!IsBesideLine(plane, x, k, inwards)) return nullptr;
      track->AddPointWithVector(x, tangent);
    }
    return track;
  }
};

void March(const SmoothPart& part, const VekMathSetOfPointsND& starts, std::vector<VekReflectTrack>& tracks) {
  const VekReflectPlane& plane = part.plane;
  VekMathAttrString singularity("VekMathSingularity", 1), vectors("WithVectors", 1),
      incomplete("VekMathAcceptNonCompleteSetStrong", 1), all("VekMathTryAllDirections", 1);
  const double widths[2] = {plane.domain.GetInterval(0).Length() * plane.speed[0],
                            plane.domain.GetInterval(1).Length() * plane.speed[1]};
  VekMathAttrRepartition repartition(kSag * plane.resolution, 1e-3 * plane.resolution,
                                     0.1 * std::max(widths[0], widths[1]));
  VekMathAttrDoubleArray distortion("VekMathParamDistortion", 2, plane.speed, 1);
  VekMathAttrList list;
  list.AddAttribute(singularity), list.AddAttribute(vectors), list.AddAttribute(incomplete), list.AddAttribute(all);
  list.AddAttribute(repartition), list.AddAttribute(distortion);
  int count = starts.GetNumberOfPoints();
  const int room = count;
  auto** found = new Track*[static_cast<size_t>(room)]();
  const auto takeOver = [&] {
    for (int i = 0; i < std::max(room, count); ++i)
      if (const std::unique_ptr<Track> track(found[i]); track) {
        tracks.push_back(KeepInside(part.box, *track));
        part.ReachBorders(*tracks.back());
      }
    delete[] found;
  };
  // Rounding may move a line that runs along a border across it, but not across a crease.
  double bounds[4];
  for (int k = 0; k < 2; ++k)
    for (const bool isHigh : {false, true}) {
      const double border = part.GetBorder(k, isHigh), outwards = isHigh ? 1 : -1;
      const bool isCrease = isHigh ? border < plane.domain.GetMax(k) : border > plane.domain.GetMin(k);
      const double slack = part.lines[k][isHigh] ? -part.GetGap(k) : isCrease ? 0 : 1e-6 * part.GetGap(k);
      bounds[2 * k + isHigh] = border + outwards * slack;
    }
  try {
    plane.equation->SolveMultipleSolutions(VekMathIntervalND(2, bounds), count, room, starts, found, &list);
  } catch (...) {
    count = room;
    takeOver();
    throw;
  }
  takeOver();
  VekRequireWholeMarch(*plane.equation);
}

bool IsIsoLine(const VekReflectPlane& plane, const Track& track) {
  for (int k = 0; k < 2; ++k) {
    bool isIso = true;
    for (int i = 1; i < track.GetNumberOfPoints() && isIso; ++i)
      isIso = std::fabs(track[i][k] - track[0][k]) * plane.speed[k] <= plane.resolution;
    if (isIso) return true;
  }
  return false;
}

VekReflectTrack Reverse(const Track& track) {
  auto turned = std::make_unique<Track>(2);
  for (int i = track.GetNumberOfPoints() - 1; i >= 0; --i) {
    double vector[2];
    track.GetVector(i, vector);
    for (double& value : vector) value = -value;
    turned->AddPointWithVector(track[i], vector);
  }
  return turned;
}

// A track that is asked for many places: only the chords near these are looked at.
class KnownTrack {
 public:
  KnownTrack(const VekReflectPlane& plane, const Track& track)
      : plane_(plane), track_(track), chords_(GetBoxes(plane, track)) {}

  // `orOnArc`: where the surface folds back, the angle leaps, and only the arcs of the track tell where the line is.
  bool Holds(const double* x, bool orOnArc = false) const {
    bool isOnTrack = false;
    chords_.VisitWhere(
        [&](const Box& box) {
          return !isOnTrack && x[0] >= box.low[0] && x[0] <= box.high[0] && x[1] >= box.low[1] && x[1] <= box.high[1];
        },
        [&](size_t i) {
          const int at = static_cast<int>(i);
          isOnTrack = plane_.IsBetween(track_[at], track_[at + 1], x) || (orOnArc && plane_.IsOnArc(track_, at, x));
        });
    return isOnTrack;
  }
  // Around all that it holds.
  VekMathBox GetBox() const {
    VekMathBox box;
    for (size_t i = 0; i < chords_.GetSize(); ++i)
      for (const double* corner : {chords_[i].low, chords_[i].high}) box.AddInside({corner[0], corner[1], 0});
    return box;
  }
  // Whether it holds all of another track. Marches along a fold end early: one is left out only when all of it is
  // known.
  bool Covers(const Track& other) const {
    const int n = other.GetNumberOfPoints();
    for (int i = 0; i < n; ++i) {
      double x[2];
      if (!Holds(other[i], true)) return false;
      if (i > 0 && n < 5 && plane_.SolveBetween(other[i - 1], other[i], 0.5, x) && !Holds(x, true)) return false;
    }
    return true;
  }

 private:
  struct Box {  // around all places that can lie between the ends of a chord
    double low[2], high[2];
    void Join(const Box& other) {
      for (int k = 0; k < 2; ++k) low[k] = std::min(low[k], other.low[k]), high[k] = std::max(high[k], other.high[k]);
    }
  };
  static std::vector<Box> GetBoxes(const VekReflectPlane& plane, const Track& track) {
    constexpr double kForRounding = 1.1;
    std::vector<Box> boxes;
    for (int i = 0; i + 1 < track.GetNumberOfPoints(); ++i) {
      const double *const a = track[i], *const b = track[i + 1], reach = kForRounding * plane.GetReach(a, b);
      Box& box = boxes.emplace_back();
      for (int k = 0; k < 2; ++k) {
        box.low[k] = std::min(a[k], b[k]) - reach / plane.speed[k];
        box.high[k] = std::max(a[k], b[k]) + reach / plane.speed[k];
      }
    }
    return boxes;
  }

  const VekReflectPlane& plane_;
  const Track& track_;
  VekBoundTree<Box> chords_;
};

// Finds a place from which a line goes on behind the crease at which its track ends. False when it ends elsewhere, or
// goes no further.
bool FindPlaceBehindCrease(const VekReflectPlane& plane, const Track& track, bool atEnd, double* x) {
  constexpr double kLeast = 3, kMost = 100;  // resolutions: lines may cross a crease at a small angle
  double end[2], outwards[2];
  track.GetPointWithVector(atEnd ? track.GetNumberOfPoints() - 1 : 0, end, outwards);
  if (!plane.IsOnCrease(end)) return false;
  const double size = (atEnd ? 1 : -1) * std::hypot(outwards[0] * plane.speed[0], outwards[1] * plane.speed[1]);
  const double inside[2] = {0.5 * (track[0][0] + track[1][0]), 0.5 * (track[0][1] + track[1][1])};
  const VekMathIntervalND part = plane.GetSmoothPart(inside);
  for (double step = kLeast * plane.resolution; step <= kMost * plane.resolution; step *= 2) {
    double tangent[2], offset = 0;
    for (int k = 0; k < 2; ++k)
      x[k] = std::clamp(end[k] + step / size * outwards[k], plane.domain.GetMin(k), plane.domain.GetMax(k));
    if (plane.equation->EvalTangent(x, tangent) != VekMathOK) continue;
    for (int k = 0; k < 2; ++k) offset -= tangent[k] * x[k];
    if (plane.equation->SolveOnHyperPlane(plane.domain, tangent, offset, x) == VekMathOK &&
        plane.GetLength(end, x) <= 2 * step && !IsSamePart(plane.GetSmoothPart(x), part))
      return true;
  }
  return false;
}

}  // namespace

bool VekComesToBorderLine(const VekReflectPlane& plane, const VekMathSetOfPointsNDWithVectors& track, bool atEnd) {
  const double *const end = atEnd ? Last(track) : track[0], *const other = atEnd ? track[0] : Last(track);
  double ways[2];
  for (int k = 0; k < 2; ++k) ways[k] = std::fabs(other[k] - end[k]) * plane.speed[k];
  SmoothPart part(plane, plane.GetSmoothPart(end));
  return part.FindLineAt(end, ways[0] > ways[1] ? 0 : 1);
}

std::vector<VekReflectTrack> VekMarchReflectLines(const VekReflectPlane& plane,
                                                  const std::vector<std::array<double, 2>>& places,
                                                  const std::vector<std::array<double, 2>>& besides) {
  struct Group {
    VekMathIntervalND part;
    std::vector<const double*> starts;
  };
  std::vector<Group> groups;
  for (const auto& place : places) {
    const VekMathIntervalND part = plane.GetSmoothPart(place.data());
    if (!plane.innerPoles.empty() && !part.ContainsPoint(place.data())) continue;  // as good as in one
    auto group = std::find_if(groups.begin(), groups.end(), [&](const Group& g) { return IsSamePart(g.part, part); });
    if (group == groups.end()) group = groups.insert(group, Group{part, {}});
    group->starts.push_back(place.data());
  }
  std::vector<VekReflectTrack> tracks;
  std::vector<KnownTrack> known;
  for (const Group& group : groups) {
    SmoothPart part(plane, group.part);
    const size_t before = tracks.size();
    while (known.size() < before) known.emplace_back(plane, *tracks[known.size()]);
    VekGrowingBoxes boxes;  // of its tracks
    for (const double* start : group.starts) {
      for (; known.size() < tracks.size(); boxes.Add(known.back().GetBox()))
        known.emplace_back(plane, *tracks[known.size()]);
      if (boxes.FindNear({start[0], start[1], 0}, 0,
                         [&](int i) { return known[before + static_cast<size_t>(i)].Holds(start); }))
        continue;
      VekMathInterruption::Check();
      if (VekReflectTrack* const line = part.FindLineAt(start)) {
        tracks.push_back(std::make_unique<Track>(**line));
        continue;
      }
      VekMathSetOfPointsND one(2);
      one.AddPoint(start);
      March(part, one, tracks);
    }
  }
  // Where the angle was rounded, the line may lie a little outside. The border is the line then, for all such places.
  std::map<std::array<double, 4>, SmoothPart> parts;
  std::set<const VekReflectTrack*> told;
  for (const auto& place : besides) {
    const VekMathIntervalND box = plane.GetSmoothPart(place.data());
    const std::array<double, 4> bounds = {box.GetMin(0), box.GetMax(0), box.GetMin(1), box.GetMax(1)};
    const VekReflectTrack* const line = parts.try_emplace(bounds, plane, box).first->second.FindLineAt(place.data());
    if (line && told.insert(line).second) tracks.push_back(std::make_unique<Track>(**line));
  }
  std::erase_if(tracks, [](const VekReflectTrack& track) { return track->GetNumberOfPoints() < 2; });
  known.clear();
  for (const VekReflectTrack& track : tracks) known.emplace_back(plane, *track);
  VekGrowingBoxes boxes;
  for (const KnownTrack& track : known) boxes.Add(track.GetBox());
  std::vector<std::pair<size_t, size_t>> pairs;  // of tracks: the first one may cover the second one
  for (size_t j = 0; j < tracks.size(); ++j)
    boxes.FindNear({(*tracks[j])[0][0], (*tracks[j])[0][1], 0}, 0, [&](int i) {
      if (static_cast<size_t>(i) != j) pairs.emplace_back(i, j);
      return false;
    });
  std::sort(pairs.begin(), pairs.end());
  for (const auto& [i, j] : pairs)
    if (tracks[i] && tracks[j] && known[i].Covers(*tracks[j])) tracks[j].reset();
  std::erase(tracks, nullptr);
  for (VekReflectTrack& track : tracks) {
    if (!plane.circle) break;
    double vector[2];
    track->GetVector(0, vector);
    const VekMathVector2D out = VekMathPoint2D((*track)[0]) - plane.circle->centre;
    if ((out ^ VekMathVector2D(vector[0], vector[1])) < 0) track = Reverse(*track);  // as circles run
  }
  return tracks;
}

std::vector<VekReflectTrack> VekMarchWholeReflectLines(const VekReflectPlane& plane,
                                                       std::vector<std::array<double, 2>> places) {
  std::vector<VekReflectTrack> tracks;
  std::vector<KnownTrack> known;
  for (size_t next = 0; !places.empty();) {
    for (VekReflectTrack& track : VekMarchReflectLines(plane, places)) {
      if (std::any_of(known.begin(), known.end(), [&](const KnownTrack& other) { return other.Covers(*track); }))
        continue;
      known.emplace_back(plane, *track);
      tracks.push_back(std::move(track));
    }
    places.clear();
    for (; next < tracks.size(); ++next)
      for (const bool atEnd : {false, true}) {
        std::array<double, 2> behind;
        if (FindPlaceBehindCrease(plane, *tracks[next], atEnd, behind.data()) &&
            std::none_of(known.begin(), known.end(),
                         [&](const KnownTrack& track) { return track.Holds(behind.data()); }))
          places.push_back(behind);
      }
  }
  return tracks;
}

// Along the iso line at a value of unknown k.
static VekReflectTrack MakeIsoTrack(int k, double at, double from, double to) {
  constexpr int kPlaces = 11;
  auto track = std::make_unique<Track>(2);
  for (int i = 0; i < kPlaces; ++i) {
    double x[2], tangent[2];
    x[k] = at, tangent[k] = 0, tangent[1 - k] = 1;
    x[1 - k] = std::lerp(from, to, i / (kPlaces - 1.));
    track->AddPointWithVector(x, tangent);
  }
  return track;
}

static bool HasAngle(const VekReflectPlane& plane, int k, double across, double along) {
  double x[2];
  x[k] = across, x[1 - k] = along;
  return plane.GetAngleError(x) <= kSameRidge;
}

// Whether the iso line at a value of unknown k has the wanted angle all the way between two values of the other one.
static bool IsRidgeBetween(const VekReflectPlane& plane, int k, double at, double from, double to) {
  constexpr double kBetween = 0.4871;  // lines may cross it at both ends, and half way
  return HasAngle(plane, k, at, std::lerp(from, to, kBetween)) && HasAngle(plane, k, at, from) &&
         HasAngle(plane, k, at, to);
}

// Adds the parts of the iso line at a value of unknown k that have the wanted angle, while the surface beside them has
// others. `places`: where to look along it. `aside`: how far beside it, as a step of unknown k.
static void AddRidge(const VekReflectPlane& plane, int k, double at, double aside, const std::vector<double>& places,
                     std::vector<VekReflectTrack>& tracks) {
  const auto isOn = [&](double along) { return HasAngle(plane, k, at, along); };
  const size_t last = places.size() - 1;
  for (size_t from = 0, to; from < last; from = to + 1) {
    for (to = from; to < last && IsRidgeBetween(plane, k, at, places[to], places[to + 1]); ++to) continue;
    if (to == from) continue;
    const auto isInRegion = [&](double beside) {
      return beside >= plane.domain.GetMin(k) && beside <= plane.domain.GetMax(k) &&
             std::all_of(&places[from], &places[to] + 1,
                         [&](double along) { return HasAngle(plane, k, beside, along); });
    };
    if (isInRegion(at - aside) || isInRegion(at + aside)) continue;
    const double start = from > 0 ? VekBisect(places[from], places[from - 1], isOn).inside : places[from],
                 end = to < last ? VekBisect(places[to], places[to + 1], isOn).inside : places[to];
    tracks.push_back(MakeIsoTrack(k, at, start, end));
  }
}

void VekKeepPartsOfRidges(const VekReflectPlane& plane, std::vector<VekReflectTrack>& ridges,
                          const std::function<VekPartOfRidge(const Track&)>& judge) {
  std::vector<VekReflectTrack> kept;
  for (const VekReflectTrack& ridge : ridges) {
    const double *const start = (*ridge)[0], *const end = Last(*ridge);
    const int k = start[0] == end[0] ? 0 : 1;
    std::vector<double> borders = VekFindFormulaBreaks(*plane.surface, 1 - k, start[1 - k], end[1 - k]);
    borders.push_back(end[1 - k]);
    double from = start[1 - k], to = from;  // of the part
    bool isWanted = false;
    const auto close = [&] {
      if (isWanted) kept.push_back(MakeIsoTrack(k, start[k], from, to));
      isWanted = false;
    };
    for (const double border : borders) {
      if ((border - to) * plane.speed[1 - k] <= plane.resolution) continue;
      const VekPartOfRidge part = judge(*MakeIsoTrack(k, start[k], to, border));
      if (part == VekPartOfRidge::kNone) close(), from = border;
      isWanted = isWanted || part == VekPartOfRidge::kWanted;
      to = border;
    }
    close();
  }
  ridges = std::move(kept);
}

std::vector<VekReflectTrack> VekFindReflectRidges(const VekReflectPlane& plane,
                                                  const std::vector<VekSmoothCell>& patches) {
  constexpr int kSamples = 32, kLeastPlaces = 10;
  constexpr double kSteepest = 2;  // of the largest leap from one sample to the next: between them it changes by less
  constexpr double kMet = 1e-14;   // a search would end a little beside such a sample, where the floor is flat
  constexpr double kAcross = 0.4871;  // of a patch: a ridge may turn aside in all others
  constexpr double kAside = 0.4;      // of a patch: nearer to a flat floor the angle hardly changes, as in a region
  std::vector<VekReflectTrack> tracks;
  for (int k = 0; k < 2; ++k) {
    const double low = plane.domain.GetMin(k), high = plane.domain.GetMax(k);
    const std::vector<double> along =
        VekSpreadOverArcs(plane.surface, 1 - k, plane.domain.GetMin(1 - k), plane.domain.GetMax(1 - k), kLeastPlaces);
    std::set<double> known;
    const auto findKnown = [&](double from, double to) {
      const auto next = known.lower_bound(from);
      return next != known.end() && *next <= to ? &*next : nullptr;
    };
    for (const VekSmoothCell& patch : patches) {
      const auto error = [&](double at) {
        double x[2];
        x[k] = at, x[1 - k] = std::lerp(patch.low[1 - k], patch.high[1 - k], kAcross);
        return plane.GetAngleError(x);
      };
      // Most places with the angle lie on lines that cross the patch. Only ridges are looked for all along the surface.
      const auto isRidge = [&](double at) {
        for (auto to = std::upper_bound(along.begin(), along.end(), patch.low[1 - k]);
             to != along.end() && *(to - 1) < patch.high[1 - k]; ++to)
          if (IsRidgeBetween(plane, k, at, *(to - 1), *to)) return true;
        return false;
      };
      double places[kSamples + 1], errors[kSamples + 1];
      for (int i = 0; i <= kSamples; ++i)
        errors[i] = error(places[i] = std::lerp(patch.low[k], patch.high[k], i / double{kSamples}));
      double leap = 0;
      for (int i = 0; i < kSamples; ++i) leap = std::max(leap, std::fabs(errors[i + 1] - errors[i]));
      for (int i = 0; i <= kSamples; ++i) {
        if (errors[i] > kSameRidge + kSteepest * leap) continue;
        const double before = i > 0 ? errors[i - 1] : HUGE_VAL, after = i < kSamples ? errors[i + 1] : HUGE_VAL;
        if (before < errors[i] || after <= errors[i]) continue;
        // On a flat floor rounding decides where the lowest place is. It may lie in the next patch.
        const double step = places[1] - places[0];
        const double* const other = findKnown(places[i] - step, places[i] + step);
        if (other && error(*other) <= kSameRidge) continue;
        const double from = places[std::max(i - 1, 0)], to = places[std::min(i + 1, kSamples)];
        double at = errors[i] <= kMet ? places[i] : VekFindPeak([&](double t) { return -error(t); }, from, to, 80);
        for (const double border : {low, high})
          if (std::fabs(at - border) * plane.speed[k] <= 1e-3 * plane.resolution) at = border;
        const double near = plane.resolution / plane.speed[k];
        if (error(at) > kSameRidge || findKnown(at - near, at + near) || !isRidge(at)) continue;
        known.insert(at);
        AddRidge(plane, k, at, kAside * (patch.high[k] - patch.low[k]), along, tracks);
      }
    }
  }
  return tracks;
}

// Without a corner. The speeds of the parameters may leap where both tracks meet: a corner that is blunt by those of
// one side can be sharp by those of the other.
static bool ContinuesIn(const VekReflectPlane& plane, const Track& a, const Track& b) {
  const double corner = plane.tolerance.UpperAngle();  // smaller ones are smoothed out by the arcs
  double before[2], after[2];
  if (!plane.IsSamePlace(Last(a), b[0])) return false;
  const int last = a.GetNumberOfPoints() - 1;
  a.GetVector(last, before), b.GetVector(0, after);
  const auto isSmooth = [&](double speedU, double speedV) {
    const VekMathVector2D from(before[0] * speedU, before[1] * speedV), to(after[0] * speedU, after[1] * speedV);
    return from * to > 0 && std::fabs(from[0] * to[1] - from[1] * to[0]) <= corner * from.Norm() * to.Norm();
  };
  const auto isSmoothBeside = [&](const double* end, const double* next) {
    constexpr double kBeside = 1e-3;  // of the step to the next place
    VekMathVector Su, Sv;
    plane.surface->EvalFirstDeriv(
        plane.surface->CreateParam(std::lerp(end[0], next[0], kBeside), std::lerp(end[1], next[1], kBeside)), Su, Sv);
    return isSmooth(Su.Norm(), Sv.Norm());
  };
  return isSmooth(plane.speed[0], plane.speed[1]) && isSmoothBeside(a[last], a[last - 1]) && isSmoothBeside(b[0], b[1]);
}

void VekJoinReflectTracks(const VekReflectPlane& plane, std::vector<VekReflectTrack>& tracks, bool keepIsoLines) {
  const auto goesOn = [&](const Track& a, const Track& b) {
    return ContinuesIn(plane, a, b) && !(keepIsoLines && IsIsoLine(plane, a) != IsIsoLine(plane, b));
  };
  if (plane.creases.empty() && !plane.isOfRidges) return;
  VekPlacesInSpace ends;
  std::vector<size_t> owners;  // of the ends
  const auto visitEnds = [&](size_t i, const auto& visit) {
    for (const double* const end : {(*tracks[i])[0], Last(*tracks[i])}) visit(plane.EvalPoint(end));
  };
  const auto addEnds = [&](size_t i) {
    visitEnds(i, [&](const VekMathPoint& end) { ends.Add(end), owners.push_back(i); });
  };
  const auto joinNext = [&](size_t i) {
    std::set<size_t> near;
    visitEnds(i, [&](const VekMathPoint& end) {
      ends.VisitNear(end, plane.resolution, [&](size_t k) { near.insert(owners[k]); });
    });
    for (const size_t j : near) {
      if (i == j || !tracks[j]) continue;
      VekReflectTrack turned[2] = {Reverse(*tracks[i]), Reverse(*tracks[j])};
      if (goesOn(*tracks[i], *turned[1]))
        tracks[j] = std::move(turned[1]);
      else if (goesOn(*turned[0], *tracks[j]))
        tracks[i] = std::move(turned[0]);
      else if (!goesOn(*tracks[i], *tracks[j]))
        continue;
      tracks[i]->AddSet(*tracks[j], 1);
      tracks[j].reset();
      addEnds(i);
      return true;
    }
    return false;
  };
  for (size_t i = 0; i < tracks.size(); ++i) addEnds(i);
  for (size_t i = 0; i < tracks.size(); ++i)
    while (tracks[i] && joinNext(i)) continue;  // what follows may stand before
  std::erase(tracks, nullptr);

  std::vector<VekReflectTrack> rest = std::move(tracks);
  tracks.clear();
  // The only line that goes on from a place on a crease, turned to begin there.
  const auto takeNext = [&](const double* end) -> VekReflectTrack {
    if (!plane.IsOnCrease(end)) return nullptr;
    size_t found = rest.size();
    bool isTurned = false;
    for (size_t i = 0; i < rest.size(); ++i)
      for (const bool atEnd : {false, true}) {
        if (!plane.IsSamePlace(end, atEnd ? Last(*rest[i]) : (*rest[i])[0])) continue;
        if (found < rest.size()) return nullptr;
        found = i, isTurned = atEnd;
      }
    if (found == rest.size()) return nullptr;
    VekReflectTrack next = isTurned ? Reverse(*rest[found]) : std::move(rest[found]);
    rest.erase(rest.begin() + static_cast<long>(found));
    return next;
  };
  while (!rest.empty()) {
    std::deque<VekReflectTrack> line;
    line.push_back(std::move(rest.front()));
    rest.erase(rest.begin());
    while (VekReflectTrack next = takeNext(Last(*line.back()))) line.push_back(std::move(next));
    while (const VekReflectTrack former = takeNext((*line.front())[0])) line.push_front(Reverse(*former));
    std::move(line.begin(), line.end(), std::back_inserter(tracks));
  }
}

constexpr double kLeastSine = 1e-6;  // smaller ones are rounding

// Between two places of a track the light may change sides and come back. Returns the track with a place in each such
// stretch.
static VekReflectTrack VisitOtherSides(const VekReflectPlane& plane, const Track& track) {
  constexpr double kNear = 0.2;  // a sine: from farther the light does not change sides within a step
  constexpr int kSteps = 16;
  struct Visit {
    double at;  // counted from place to place
    double side = 0;
    double way = 0;  // the same, but without a leap on folds, which turn the normal
    double x[2] = {0, 0}, tangent[2] = {0, 0};
  };
  const auto look = [&](Visit& visit) {
    visit.side = plane.GetSide(visit.x, visit.tangent);
    visit.way = visit.side * plane.GetKeptArea(visit.x);
  };
  const int last = track.GetNumberOfPoints() - 1;
  const auto go = [&](double at) {
    const int k = std::min(static_cast<int>(at), last - 1);
    Visit visit{.at = at};
    if (!plane.SolveBetween(track[k], track[k + 1], at - k, visit.x) ||
        !plane.GetTangent(visit.x, track[k], track[k + 1], visit.tangent))
      return Visit{.at = -1};
    look(visit);
    return visit;
  };
  const auto isRounding = [](const Visit& a, const Visit& b) {  // along ridges there are no tangents
    return std::max(std::fabs(a.side), std::fabs(b.side)) <= kLeastSine;
  };
  std::vector<Visit> places;  // all of the track, and some between them
  for (int i = 0; i <= last; ++i) {
    Visit place{.at = static_cast<double>(i)};
    track.GetPointWithVector(i, place.x, place.tangent);
    look(place);
    if (i > 0 && std::max(std::fabs(place.way), std::fabs(places.back().way)) < kNear &&
        !isRounding(places.back(), place))
      if (const Visit middle = go(i - 0.5); middle.at > 0) places.push_back(middle);
    places.push_back(place);
  }
  std::vector<Visit> visits;
  for (size_t i = 0; i < places.size(); ++i)
    for (const int sense : {-1, 1}) {
      const Visit &from = places[i > 0 ? i - 1 : 0], &to = places[std::min(i + 1, places.size() - 1)];
      const double way = sense * places[i].way, before = sense * from.way, after = sense * to.way;
      if (way < -kNear || before > way || after > way) continue;
      if (isRounding(from, places[i]) && isRounding(places[i], to)) continue;
      Visit best = places[i];
      if (sense * best.side <= plane.leastSide)
        best = go(VekFindPeak([&](double at) { return sense * go(at).way; }, from.at, to.at, kSteps));
      if (sense * best.side > kLeastSine && best.at != std::floor(best.at)) visits.push_back(best);
    }
  std::sort(visits.begin(), visits.end(), [](const Visit& a, const Visit& b) { return a.at > b.at; });
  auto visiting = std::make_unique<Track>(track);
  for (const Visit& visit : visits)
    visiting->InsertPointWithVector(visit.x, visit.tangent, static_cast<int>(visit.at) + 1);
  return visiting;
}

// A closed line may start where the light hardly has a side: nobody would notice that it changes there. Returns the
// line from the place on where the side is clearest.
static VekReflectTrack StartOnASide(const VekReflectPlane& plane, VekReflectTrack track) {
  const auto getSide = [&](int i) {
    double vector[2];
    track->GetVector(i, vector);
    return std::fabs(plane.GetSide((*track)[i], vector));
  };
  if (getSide(0) > plane.leastSide || !ContinuesIn(plane, *track, *track)) return track;
  const int last = track->GetNumberOfPoints() - 1;
  int start = 0;
  for (int i = 1; i < last; ++i)
    if (getSide(i) > getSide(start)) start = i;
  if (getSide(start) <= plane.leastSide) return track;
  auto turned = std::make_unique<Track>(2);
  for (int i = 0; i <= last; ++i) {
    double x[2], vector[2];
    track->GetPointWithVector((start + i) % last, x, vector);
    turned->AddPointWithVector(x, vector);
  }
  return turned;
}

// Between two places with clear sides the light may change sides several times. Returns the first place behind the
// change that leaves least on the wrong side.
static size_t FindChange(const std::vector<double>& sides, size_t from, size_t to) {
  const double sense = sides[to] > 0 ? 1 : -1;
  size_t best = to;
  double least = HUGE_VAL;
  for (size_t change = from + 1; change <= to; ++change) {
    if (sense * sides[change - 1] >= 0 || sense * sides[change] < 0) continue;
    double wrong = 0;
    for (size_t i = from + 1; i < to; ++i) wrong = std::max(wrong, (i < change ? sense : -sense) * sides[i]);
    if (wrong < least) least = wrong, best = change;
  }
  return best;
}

std::vector<VekReflectTrack> VekCutAtLight(const VekReflectPlane& plane, const VekReflectTrack& whole) {
  constexpr int kHalvings = 50;
  const VekReflectTrack track = StartOnASide(plane, VisitOtherSides(plane, *whole));
  std::vector<double> sides;
  std::vector<size_t> cuts;  // the first place beyond each
  size_t next = 0;           // after the last place with a sign
  for (int i = 0; i < track->GetNumberOfPoints(); ++i) {
    double vector[2];
    track->GetVector(i, vector);
    sides.push_back(plane.GetSide((*track)[i], vector));
    if (std::fabs(sides.back()) <= plane.leastSide) continue;
    if (next > 0 && sides.back() * sides[next - 1] < 0) cuts.push_back(FindChange(sides, next - 1, sides.size() - 1));
    next = sides.size();
  }

  std::vector<VekReflectTrack> pieces;
  auto piece = std::make_unique<Track>(2);
  const auto cut = [&](const double* x, const double* tangent) {
    piece->AddPointWithVector(x, tangent);
    pieces.push_back(std::move(piece));
    piece = std::make_unique<Track>(2);
    piece->AddPointWithVector(x, tangent);
  };
  for (size_t i = 0; i < sides.size(); ++i) {
    const int at = static_cast<int>(i);
    double vector[2];
    track->GetVector(at, vector);
    const bool isCut = std::find(cuts.begin(), cuts.end(), i) != cuts.end();
    if (isCut && std::fabs(sides[i]) <= kLeastSine) {
      cut((*track)[at], vector);
      continue;
    }
    if (isCut) {
      const double *a = (*track)[at - 1], *b = (*track)[at];
      double low = 0, high = 1, x[2], tangent[2];
      bool isFound = false;
      for (int step = 0; step < kHalvings; ++step) {
        const double middle = 0.5 * (low + high);
        double y[2], t[2];
        if (!plane.SolveBetween(a, b, middle, y)) break;
        const bool isCrossing = !plane.GetTangent(y, a, b, t);  // of lines: there the light changes sides
        for (int k = 0; k < 2 && isCrossing; ++k) t[k] = b[k] - a[k];
        std::copy_n(y, 2, x), std::copy_n(t, 2, tangent);
        isFound = true;
        if (isCrossing) break;
        (plane.GetSide(y, t) * sides[i] < 0 ? low : high) = middle;
      }
      if (isFound)
        cut(x, tangent);
      else if (plane.isOfRidges)  // another line crosses it between these two places
        cut(b, vector);
    }
    piece->AddPointWithVector((*track)[at], vector);
  }
  pieces.push_back(std::move(piece));
  // A closed line starts somewhere between two cuts.
  if (pieces.size() > 2 && ContinuesIn(plane, *track, *track)) {
    pieces.back()->AddSet(*pieces.front(), 1);
    pieces.front() = std::move(pieces.back());
    pieces.pop_back();
  }
  return pieces;
}

VekReflectLine::VekReflectLine(std::shared_ptr<const VekReflectPlane> plane, VekReflectTrack track, bool isStraight)
    : plane_(std::move(plane)), track_(std::move(track)), isStraight_(isStraight) {
  double most = 0, x[2], tangent[2];
  const auto look = [&] {
    const double side = plane_->GetSide(x, tangent);
    if (std::fabs(side) > std::fabs(most)) most = side;
    if (orientation_ == 0 && !plane_->isOfRidges)
      orientation_ = VekReflectSideSign(*plane_->equation, x, tangent) * plane_->GetSenseOfNormal(x);
  };
  const int last = track_->GetNumberOfPoints() - 1;
  for (int i = 1; i < last; ++i) track_->GetPointWithVector(i, x, tangent), look();
  if (last == 1 && plane_->SolveBetween((*track_)[0], (*track_)[1], 0.5, x) &&
      plane_->GetTangent(x, (*track_)[0], (*track_)[1], tangent))
    look();
  // The ends decide only when nothing else does: on a crease or fold they belong to the next line, too.
  for (const int end : {0, last})
    if (std::fabs(most) <= plane_->leastSide || orientation_ == 0) track_->GetPointWithVector(end, x, tangent), look();
  if (std::fabs(most) > plane_->leastSide) sign_ = most > 0 ? VekReflectCurveSignPositive : VekReflectCurveSignNegative;
}

bool VekReflectLine::IsAlong(const std::vector<VekReflectBoundary>& boundary) const {
  const auto isOnBoundary = [&](const double* x) {
    const VekMathPoint point = plane_->EvalPoint(x);
    return std::any_of(boundary.begin(), boundary.end(), [&](const VekReflectBoundary& part) {
      VekCrvParam at;
      return part.curve->InvertPoint(point, part.limits, at) != 0;
    });
  };
  for (int i = 0; i < track_->GetNumberOfPoints(); ++i) {
    const double* x = (*track_)[i];
    if (!isOnBoundary(x)) return false;
    if (i == 0) continue;
    const double* before = (*track_)[i - 1];
    double middle[2];
    if (!plane_->SolveBetween(before, x, 0.5, middle))
      for (int k = 0; k < 2; ++k) middle[k] = 0.5 * (before[k] + x[k]);
    if (!isOnBoundary(middle)) return false;
  }
  return true;
}

bool VekReflectLine::IsMeeting(const VekReflectLine& other) const {
  for (const double* end : {(*track_)[0], Last(*track_)})
    for (const double* there : {(*other.track_)[0], Last(*other.track_)})
      if (plane_->EvalPoint(end).DistanceTo(plane_->EvalPoint(there)) <= plane_->resolution) return true;
  return false;
}

bool VekReflectLine::GoesOnFrom(const VekReflectLine& former) const {
  const double* const start = (*track_)[0];
  return plane_->IsOnCrease(start) && plane_->IsSamePlace(Last(*former.track_), start);
}

// A step of a march may pass over whole patches, and over what the line does there. Returns the track with a place in
// each.
static VekReflectTrack VisitPatches(const VekReflectPlane& plane, const Track& track) {
  auto visiting = std::make_unique<Track>(track);
  for (int i = 1, added = 0; i < track.GetNumberOfPoints(); ++i) {
    const double *const from = track[i - 1], *const to = track[i];
    for (const auto& patch : plane.patches.Find(1, [&](int k, double s) { return std::lerp(from[k], to[k], s); }))
      if (double x[2], tangent[2];
          plane.SolveBetween(from, to, patch.middle, x) && plane.GetTangent(x, from, to, tangent))
        visiting->InsertPointWithVector(x, tangent, i + added++);
  }
  return visiting;
}

// Whether the line is one of the parameter plane.
bool VekReflectLine::IsStraight() const {
  const VekReflectTrack track = VisitPatches(*plane_, *track_);
  const int n = track->GetNumberOfPoints();
  const double *a = (*track)[0], *b = Last(*track), length = plane_->GetLength(a, b);
  if (length <= plane_->resolution) return false;
  const auto isOnLine = [&](const double* x) {
    double d[2], chord[2];
    for (int k = 0; k < 2; ++k) d[k] = (x[k] - a[k]) * plane_->speed[k], chord[k] = (b[k] - a[k]) * plane_->speed[k];
    return std::fabs(d[0] * chord[1] - d[1] * chord[0]) / length <= kStraightTolerance * plane_->resolution;
  };
  const auto isOnBorder = [&](const double* x) {
    for (int k = 0; k < 2; ++k)
      for (const bool isHigh : {false, true})
        if (x[k] == (isHigh ? plane_->domain.GetMax(k) : plane_->domain.GetMin(k)) &&
            IsBesideLine(*plane_, x, k, (isHigh ? -kInside : kInside) * plane_->resolution / plane_->speed[k]))
          return true;
    return false;
  };
  constexpr int kLeastSamples = 16;
  const int parts = 1 + kLeastSamples / n;
  for (int i = 0; i + 1 < n; ++i) {
    if (!isOnLine((*track)[i + 1])) return false;
    for (int k = 1; k < parts; ++k) {
      double x[2];
      const double share = k / static_cast<double>(parts);
      for (int c = 0; c < 2; ++c) x[c] = std::lerp((*track)[i][c], (*track)[i + 1][c], share);
      constexpr double kSameAngle = 1e-7;  // ridges can't be solved for
      if (plane_->GetAngleError(x) <= kSameAngle || isOnBorder(x)) continue;
      if (!plane_->SolveBetween((*track)[i], (*track)[i + 1], share, x) || !isOnLine(x)) return false;
    }
  }
  return true;
}

bool VekReflectLine::Interpolate() {
  if (plane_->isOfRidges) return FollowRidge(), true;
  const VekReflectTrack track = VisitPatches(*plane_, *track_);
  VekMathIntervalND part = plane_->GetSmoothPart((*track_)[track_->GetNumberOfPoints() / 2]);
  for (int i = 0; i < track_->GetNumberOfPoints(); ++i)
    if (!part.ContainsPoint((*track_)[i])) part = plane_->domain;  // it was joined
  // First as few arcs as possible; where that is not good enough, one between any two places of the track.
  for (const bool isSparse : {true, false}) {
    VekReflectCurveInterpol interpol(*plane_, part, kArcTolerance * plane_->resolution);
    interpol.SetLengths(plane_->speed);
    interpol.SetInternalMinLength(plane_->resolution);
    constexpr int kInsertions = 16, kRemovals = 3;
    interpol.SetMaxDepth(kInsertions, kRemovals, 0, 0, -1);
    interpol.SetSkipAll(isSparse), interpol.SetPointsRemoval(isSparse);
    if (interpol.Run(*track, params_, points_, first_, second_) != 0) continue;
    if (std::sqrt(interpol.GetMaxError()) <= plane_->resolution) return params_.GetNumberOfPoints() >= 2;
  }
  FollowChords();
  return true;
}

// Cubic arcs between as many places as it takes.
void VekReflectLine::FollowRidge() {
  struct Node {
    VekMathVector2D at, tangent;
  };
  const auto get = [&](const double* x, const double* vector) {
    const double size = std::hypot(vector[0] * plane_->speed[0], vector[1] * plane_->speed[1]);
    return Node{{x[0], x[1]}, VekMathVector2D(vector[0], vector[1]) / size};
  };
  const auto getLength = [&](const Node& a, const Node& b) {
    const double from[2] = {a.at[0], a.at[1]}, to[2] = {b.at[0], b.at[1]};
    return plane_->GetLength(from, to);
  };
  std::vector<Node> nodes;
  const std::function<void(const Node&, const Node&, int)> follow = [&](const Node& a, const Node& b, int depth) {
    const double from[2] = {a.at[0], a.at[1]}, to[2] = {b.at[0], b.at[1]}, length = getLength(a, b);
    if (!(length > 0)) return;
    const VekMathVector2D arc = (a.at + b.at) * 0.5 + (a.tangent - b.tangent) * (length / 8);
    double x[2], tangent[2];
    if (depth > 0 && plane_->SolveBetween(from, to, 0.5, x) &&
        getLength({{x[0], x[1]}, {}}, {arc, {}}) > kArcTolerance * plane_->resolution &&
        plane_->GetTangent(x, from, to, tangent)) {
      const Node middle = get(x, tangent);
      follow(a, middle, depth - 1), follow(middle, b, depth - 1);
    } else {
      nodes.push_back(b);
    }
  };
  constexpr int kHalvings = 6;
  double x[2], vector[2];
  track_->GetPointWithVector(0, x, vector);
  nodes.push_back(get(x, vector));
  for (int i = 1; i < track_->GetNumberOfPoints(); ++i) {
    track_->GetPointWithVector(i, x, vector);
    const Node last = nodes.back(), next = get(x, vector);
    if (getLength(last, next) > plane_->resolution)
      follow(last, next, kHalvings);
    else if (i + 1 == track_->GetNumberOfPoints())
      nodes.back() = next;
  }
  for (VekMathSetOfPointsND* set : {&params_, &points_, &first_, &second_}) set->Reset();
  double param = 0;
  for (size_t i = 0; i < nodes.size(); ++i) {
    VekMathVector2D bend;  // the mean of both arcs: of the longer one, it is less wrong
    double weight = 0;
    for (const bool isNext : {false, true}) {
      if (isNext ? i + 1 == nodes.size() : i == 0) continue;
      const Node &here = nodes[i], &other = nodes[isNext ? i + 1 : i - 1];
      const double way = (isNext ? 1 : -1) * getLength(here, other);
      bend += (6 / way * (other.at - here.at) - 4 * here.tangent - 2 * other.tangent) * (isNext ? 1 : -1);
      weight += std::fabs(way);
    }
    if (i > 0) param += getLength(nodes[i - 1], nodes[i]);
    if (weight > 0) bend /= weight;
    const double at[2] = {nodes[i].at[0], nodes[i].at[1]}, first[2] = {nodes[i].tangent[0], nodes[i].tangent[1]},
                 second[2] = {bend[0], bend[1]};
    params_.AddPoint(&param), points_.AddPoint(at), first_.AddPoint(first), second_.AddPoint(second);
  }
}

// Arcs as flat as the chords between enough places of the line: these follow corners and bends that smooth arcs miss.
void VekReflectLine::FollowChords() {
  std::vector<std::array<double, 2>> places{{(*track_)[0][0], (*track_)[0][1]}};
  const std::function<void(const double*, const double*, int)> follow = [&](const double* a, const double* b,
                                                                            int depth) {
    const double straight[2] = {0.5 * (a[0] + b[0]), 0.5 * (a[1] + b[1])};
    double middle[2];
    if (depth > 0 && plane_->SolveBetween(a, b, 0.5, middle) &&
        plane_->GetLength(straight, middle) > kArcTolerance * plane_->resolution) {
      follow(a, middle, depth - 1);
      follow(middle, b, depth - 1);
    } else if (plane_->GetLength(a, b) > 0) {
      places.push_back({b[0], b[1]});
    }
  };
  constexpr int kHalvings = 10;
  for (int i = 1; i < track_->GetNumberOfPoints(); ++i) follow((*track_)[i - 1], (*track_)[i], kHalvings);
  for (VekMathSetOfPointsND* set : {&params_, &points_, &first_, &second_}) set->Reset();
  std::vector<double> params{0};
  for (size_t i = 1; i < places.size(); ++i)
    params.push_back(params.back() + plane_->GetLength(places[i - 1].data(), places[i].data()));
  for (size_t i = 0; i < places.size(); ++i) {
    const size_t before = i > 0 ? i - 1 : i, after = std::min(i + 1, places.size() - 1);
    double slope[2];
    for (int k = 0; k < 2; ++k) slope[k] = (places[after][k] - places[before][k]) / (params[after] - params[before]);
    constexpr double kFlat[2] = {0, 0};
    params_.AddPoint(&params[i]), points_.AddPoint(places[i].data()), first_.AddPoint(slope), second_.AddPoint(kFlat);
  }
}

VekPCurve* VekReflectLine::CreatePCurve() {
  VekSurface* const surface = plane_->surface;
  if (plane_->circle) {
    const auto& [centre, radius] = *plane_->circle;
    const VekSurParam at = surface->CreateParam(centre[0], centre[1]);
    const VekMathVector2D from = VekMathPoint2D((*track_)[0]) - centre, to = VekMathPoint2D(Last(*track_)) - centre;
    if ((to - from).Norm() <= 1e-6 * radius) return plane_->factory->CreatePCircle(radius, at, surface);
    const double start = std::atan2(from[1], from[0]), end = std::atan2(to[1], to[0]);
    return plane_->factory->CreatePCircle(radius, at, start, end > start ? end : end + Vek2PI, surface);
  }
  isStraight_ = isStraight_ || (params_.GetNumberOfPoints() == 0 && IsStraight());
  if (isStraight_) {
    const double *a = (*track_)[0], *b = Last(*track_);
    return plane_->factory->CreatePLine(surface->CreateParam(a[0], a[1]), surface->CreateParam(b[0], b[1]), surface);
  }
  if (params_.GetNumberOfPoints() == 0 && !Interpolate()) return nullptr;
  return plane_->factory->CreatePSpline(params_, points_, first_, second_, 0, 1, surface);
}
