#include "VekReflectMarch.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "VekGrowingBoxes.h"
#include "VekKnownTrack.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathInterruption.h"
#include "VekMathVector2D.h"
#include "VekRequireWholeMarch.h"
#include "VekSpreadOverArcs.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;

constexpr double kSag = 30;  // resolutions between a chord and the line: arcs are exact whatever the chords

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

// A smooth part of the surface. Where a whole border of it is a line, rounding leads a march along it over the border,
// and one that comes to it from inside finds its end anywhere on it: marches keep off such borders.
struct SmoothPart {
  SmoothPart(const VekReflectPlane& on, const VekMathIntervalND& where) : plane(on), box(where) {
    for (int k = 0; k < 2; ++k)
      for (const bool isHigh : {false, true}) lines[k][isHigh] = FindBorderLine(k, isHigh);
  }
  double GetBorder(int k, bool isHigh) const { return isHigh ? box.GetMax(k) : box.GetMin(k); }
  double GetGap(int k) const { return plane.resolution / plane.speed[k]; }
  double GetGap(int k, bool isHigh) const { return std::max(GetGap(k), gaps[k][isHigh]); }

  // Returns the border that is a line and holds the place, or null. `k`: the unknown that is constant along it.
  VekReflectTrack* FindLineAt(const double* x, int k) {
    for (const bool isHigh : {false, true})
      if (lines[k][isHigh] && std::fabs(x[k] - GetBorder(k, isHigh)) <= GetGap(k, isHigh)) return &lines[k][isHigh];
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
          if (!lines[k][isHigh] || std::fabs(step) > 1.01 * GetGap(k, isHigh)) continue;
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
  double gaps[2][2] = {};       // how far lines may stray that were meant to be these borders

 private:
  // A fillet leaves its support along the border only as exactly as it was made. A line beside the border by no
  // more than the resolution is the border.
  VekReflectTrack FindBorderLine(int k, bool isHigh) {
    constexpr int kTests = 11;
    constexpr double kMostStray = 0.02;  // of the width
    const double end = isHigh ? plane.domain.GetMax(k) : plane.domain.GetMin(k);
    if (plane.isPole[k][isHigh] && GetBorder(k, isHigh) == end) return nullptr;  // all of it is one point
    double x[2], tangent[2];
    x[k] = GetBorder(k, isHigh), tangent[k] = 0, tangent[1 - k] = 1;
    const double inwards =
        (isHigh ? -1 : 1) * std::min(kBesideReflectLine * GetGap(k), 0.1 * box.GetInterval(k).Length());
    auto track = std::make_unique<Track>(2);
    for (const double along :  // in a short patch it may leave the border
         VekSpreadOverArcs(plane.surface, 1 - k, box.GetMin(1 - k), box.GetMax(1 - k), kTests - 1)) {
      x[1 - k] = along;
      if (!VekIsBesideReflectLine(plane, x, k, inwards)) {
        const double stray = plane.GetStray(k, isHigh, x);
        if (!(stray <= kMostStray * box.GetInterval(k).Length())) return nullptr;
        gaps[k][isHigh] = std::max(gaps[k][isHigh], 2 * stray);
      }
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
      const double slack = part.lines[k][isHigh] ? -part.GetGap(k, isHigh) : isCrease ? 0 : 1e-6 * part.GetGap(k);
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

VekReflectTrack VekReverseTrack(const Track& track) {
  auto turned = std::make_unique<Track>(2);
  for (int i = track.GetNumberOfPoints() - 1; i >= 0; --i) {
    double vector[2];
    track.GetVector(i, vector);
    for (double& value : vector) value = -value;
    turned->AddPointWithVector(track[i], vector);
  }
  return turned;
}

// Whether a line passes a place on a border, or misses it by no more than the resolution. `inwards`: a step of an
// unknown that leads inside, of `kInside` if there is room. Where another line leaves a border that is as good as a
// line, the angle is right inside, too: how fast it changes shows aside.
bool VekIsBesideReflectLine(const VekReflectPlane& plane, const double* x, int unknown, double inwards) {
  constexpr double kBeside = 0.1;  // of the step
  constexpr double kAside = 0.05;  // of the border
  constexpr double kMade = 1e-4;   // radians: by which a fillet leaves its support
  const double error = plane.GetAngleError(x), width = plane.domain.GetInterval(1 - unknown).Length();
  if (error <= VekReflectPlane::kSameAngle) return true;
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
  std::vector<VekKnownTrack> known;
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
  for (const VekKnownTrack& track : known) boxes.Add(track.GetBox());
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
    if ((out ^ VekMathVector2D(vector[0], vector[1])) < 0) track = VekReverseTrack(*track);  // as circles run
  }
  return tracks;
}

std::vector<VekReflectTrack> VekMarchWholeReflectLines(const VekReflectPlane& plane,
                                                       std::vector<std::array<double, 2>> places) {
  std::vector<VekReflectTrack> tracks;
  std::vector<VekKnownTrack> known;
  for (size_t next = 0; !places.empty();) {
    for (VekReflectTrack& track : VekMarchReflectLines(plane, places)) {
      if (std::any_of(known.begin(), known.end(), [&](const VekKnownTrack& other) { return other.Covers(*track); }))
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
                         [&](const VekKnownTrack& track) { return track.Holds(behind.data()); }))
          places.push_back(behind);
      }
  }
  return tracks;
}
