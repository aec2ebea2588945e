// Judges sections of surfaces by planes. What is right follows from the signed distance between both alone, which is
// evaluated on a dense grid of lines on the surface:
//
//   sections FIRST END [KIND]   asks about the scenes with these numbers, prints each wrong section with the number of
//                               its faults and the first place of each, and counts them; of one scene it prints all
//
// A section has these faults:
//   lost     the distance changes its sign between two places of a line, and no curve goes through
//   doubled  more curves go through a line than the distance has changes of its sign and least values there
//   apart    a told place is farther than the resolution from one of the surfaces
//   scraps   curves are cut where nothing cuts them, or lie where nothing leaves the plane
//   area     ground in the plane has another area than the told regions
//   error, slow

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <map>
#include <memory>
#include <numbers>
#include <set>
#include <string>
#include <vector>

#include "SectionScenes.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"

// --- What is told

namespace {

struct Place {
  double at[2];  // on the surface
  VekMathPoint point;
};

struct Curve {
  std::vector<Place> places;
  bool isBorder = false;  // of a region
};

struct Section {
  std::vector<Place> points;
  std::vector<Curve> curves;
  std::vector<double> areas;  // inside the outer border of each region
  double gap = 0;             // the largest one between the surfaces along a curve
  double time = 0;            // seconds of the processor
  std::string error;
};

}  // namespace

static constexpr double kLongest = 60;  // seconds, after which a run is ended
static std::clock_t theStart;

static double GetTime() { return double(std::clock() - theStart) / CLOCKS_PER_SEC; }

// The places of an edge curve, given with its curves on both surfaces: so many that straight lines between them, in the
// parameters of the first one, are no farther from the second one.
static std::vector<Place> Follow(const VekEdgeCurve& edge, const VekPCurve* own, const VekPCurve* other, const Cut& cut,
                                 double& gap) {
  constexpr int kInArc = 8, kLeast = 128, kHalvings = 12;
  const VekSurface& surface = *own->GetSurface();
  const double near = 0.3 * surface.GetToleranceObject().Resolution();
  const auto get = [&](double ratio) {
    VekCrvParam at, onOwn, onOther;
    VekSurParam param;
    at.SetParam(ratio, edge.GetLimits());
    edge.GetEquivalentParam(at, &edge, own, onOwn), edge.GetEquivalentParam(at, &edge, other, onOther);
    own->GetSurParam(onOwn, param);
    Place place;
    param.GetParams(place.at[0], place.at[1]);
    place.point = own->EvalPoint(onOwn);
    gap = std::max(gap, place.point.DistanceTo(other->EvalPoint(onOther)));
    return place;
  };
  std::vector<Place> places = {get(0)};
  const std::function<void(double, double, const Place&, int)> goTo = [&](double from, double to, const Place& end,
                                                                          int halvings) {
    const Place& start = places.back();
    const VekMathPoint middle =
        surface.EvalPoint(surface.CreateParam((start.at[0] + end.at[0]) / 2, (start.at[1] + end.at[1]) / 2));
    const auto getGap = [&](const VekMathPoint& place) { return std::fabs(cut.getDistance(place)); };
    if (halvings > 0 && getGap(middle) > near + std::max(getGap(start.point), getGap(end.point))) {
      goTo(from, (from + to) / 2, get((from + to) / 2), halvings - 1);
      goTo((from + to) / 2, to, end, halvings - 1);
    } else {
      places.push_back(end);
    }
  };
  const int steps = std::max(kLeast, kInArc * edge.GetNumberOfArcs());
  for (int i = 0; i < steps; ++i) goTo(double(i) / steps, (i + 1.) / steps, get((i + 1.) / steps), kHalvings);
  return places;
}

// The area inside a closed outline in a plane.
static double GetArea(const std::vector<VekMathPoint>& outline) {
  VekMathVector sum;
  for (size_t i = 2; i < outline.size(); ++i) sum += (outline[i - 1] - outline[0]) ^ (outline[i] - outline[0]);
  return 0.5 * sum.Norm();
}

static Section Ask(VekGeoFactory* factory, VekSurface* surface, const Cut& cut) {
  Section section;
  VekSoftwareConfiguration* const rules = VekCreateSoftwareConfiguration();
  theStart = std::clock();
  try {
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(factory, rules, surface, cut.tool, VekSkillUnrun));
    meeting->EnableInterrupt([](int, int) -> unsigned char { return GetTime() > kLongest; });
    meeting->Run();
    section.time = GetTime();
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      VekSurParam own, other;
      meeting->GetSurParam(own, other);
      Place& place = section.points.emplace_back();
      own.GetParams(place.at[0], place.at[1]);
      place.point = surface->EvalPoint(own);
      section.gap = std::max(section.gap, place.point.DistanceTo(cut.tool->EvalPoint(other)));
    }
    const auto add = [&](const VekEdgeCurve* edge, bool isBorder) {
      const VekPCurve* const own = edge ? edge->GetCurveOn(surface) : nullptr;
      const VekPCurve* const other = edge ? edge->GetCurveOn(cut.tool) : nullptr;
      if (!own || !other) section.error = "a curve without geometry";
      section.curves.push_back(
          {own && other ? Follow(*edge, own, other, cut, section.gap) : std::vector<Place>(), isBorder});
    };
    for (meeting->BeginningCurve(); meeting->NextCurve();) add(meeting->GetEdgeCurve(), false);
    for (meeting->BeginningSurface(); meeting->NextSurface();) {
      short *sides, onFirst, onSecond;
      const VekListPtrVekEdgeCurve edges = meeting->GetSurfaceBoundaries(&sides, &onFirst, &onSecond);
      std::vector<VekMathPoint> outline;
      for (int i = 1; i <= edges.Size(); ++i) {
        add(edges[i], true);
        const std::vector<Place>& border = section.curves.back().places;
        for (const Place& place : border) outline.push_back(place.point);
        if (sides[i - 1] < 0) std::reverse(outline.end() - static_cast<long>(border.size()), outline.end());
      }
      section.areas.push_back(GetArea(outline));
    }
  } catch (VekError::ThrowSmartPtr& error) {
    section.time = GetTime();
    section.error = section.time > kLongest ? "interrupted" : error->IsA();
  }
  VekSoftwareConfigurationRelease(rules, nullptr);
  return section;
}

// --- What is right

// Where ground is level within the resolution of the plane, its height counts as that of the plane, and most curves
// have it.
static double GetLevel(const Section& section, const Cut& cut) {
  std::vector<double> distances = {0};
  for (const Curve& curve : section.curves)
    for (const Place& place : curve.places) distances.push_back(cut.getDistance(place.point));
  const auto middle = distances.begin() + static_cast<long>(distances.size() / 2);
  std::nth_element(distances.begin(), middle, distances.end());
  return *middle;
}

namespace {

class Judge {
 public:
  Judge(const VekSurface& surface, const Cut& cut, double resolution, const Section& section);

  // What is wrong: how often, and where first.
  struct Fault {
    int times = 0;
    std::string first;
  };
  const std::map<std::string, Fault>& GetFaults() const { return faults_; }

 private:
  struct Passage {  // of a curve through a line
    double at;
    const Curve* curve;
    bool goesThrough, isEnd;
  };
  struct Stop {  // of the walk along a line
    double at, distance;
  };

  double GetDistance(int k, double line, double at) const;
  VekMathPoint Evaluate(double u, double v) const { return surface_.EvalPoint(surface_.CreateParam(u, v)); }
  int GetSide(double distance) const { return distance > clear_ ? 1 : distance < -clear_ ? -1 : 0; }
  bool IsFlat(int k, double line, double at) const;

  void MakeGrid();
  void FindFlatGround();
  void FindPassages();
  std::vector<Stop> WalkAlong(int k, size_t line) const;
  int CountMeetings(const std::vector<Stop>& stops, size_t first, size_t last) const;
  bool IsTold(const Place& place, double reach) const;
  bool IsBeside(const Place& place, const Place& other) const;
  void CheckLine(int k, size_t line);
  void CheckStretch(int k, size_t line, const std::vector<Stop>& stops, size_t first, size_t last);
  bool IsCut(const Place& end, const Curve& curve, const Curve& next) const;
  bool RunsAlongSide(const Curve& curve) const;
  void CheckEnds();
  int CountSides(const Place& place, double near, double& flat) const;
  void CheckAreas();
  void Report(const char* fault, const VekMathPoint& place);

  const VekSurface& surface_;
  const Cut& cut_;
  const double resolution_, clear_, level_;
  const Section& section_;
  std::vector<double> breaks_[2];  // the borders of patches
  std::vector<double> lines_[2];   // the values of the grid; the first and the last one are the limits
  std::vector<std::vector<double>> distances_;
  std::vector<std::vector<char>> isFlat_;  // for each patch
  bool hasClearAreas_ = true;              // none of them depends on a hair
  std::vector<std::vector<Passage>> passages_[2];
  std::map<std::string, Fault> faults_;
};

}  // namespace

Judge::Judge(const VekSurface& surface, const Cut& cut, double resolution, const Section& section)
    : surface_(surface),
      cut_(cut),
      resolution_(resolution),
      clear_(1.05 * resolution),
      level_(GetLevel(section, cut)),
      section_(section) {
  if (!section.error.empty()) faults_["error"] = {1, section.error};
  if (section.gap > clear_) faults_["apart"] = {1, std::to_string(section.gap)};
  if (!section.error.empty()) return;
  MakeGrid(), FindFlatGround(), FindPassages();
  for (int k = 0; k < 2; ++k)
    for (size_t line = 1; line + 1 < lines_[k].size(); ++line) CheckLine(k, line);
  // Beside a place where curves meet, they may be within the resolution of each other on a few lines.
  constexpr int kFewLines = 4;
  if (faults_["doubled"].times < kFewLines) faults_.erase("doubled");
  CheckEnds(), CheckAreas();
}

void Judge::Report(const char* name, const VekMathPoint& place) {
  Fault& fault = faults_[name];
  if (fault.times++ > 0) return;
  char text[120];
  std::snprintf(text, sizeof text, "(%.6f, %.6f, %.6f)", place.GetX(), place.GetY(), place.GetZ());
  fault.first = text;
}

static constexpr int kLines = 240;  // in each direction, at least

// Lines keep off the borders of patches, where curves are cut and often run.
void Judge::MakeGrid() {
  constexpr int kLeast = 6;
  constexpr double kOff = 0.31, kBesideBorder = 0.01;
  double low[2], high[2];
  surface_.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  int patches[2];
  surface_.GetNumberOfPatches(patches[0], patches[1]);
  for (int k = 0; k < 2; ++k) {
    std::vector<double>&breaks = breaks_[k], &lines = lines_[k];
    breaks.push_back(low[k]);
    for (int i = 1; i < patches[k]; ++i) {
      VekSurLimits patch;
      surface_.GetPatchLimits(k == 0 ? i : 1, k == 0 ? 1 : i, patch);
      double ends[4];
      patch.GetExtremities(ends[0], ends[1], ends[2], ends[3]);
      if (ends[2 + k] > breaks.back() && ends[2 + k] < high[k]) breaks.push_back(ends[2 + k]);
    }
    breaks.push_back(high[k]);
    const int inPatch = std::max(kLeast, kLines / static_cast<int>(breaks.size() - 1));
    lines = {low[k], std::lerp(breaks[0], breaks[1], kBesideBorder / inPatch)};
    for (size_t i = 1; i < breaks.size(); ++i)
      for (int j = 0; j < inPatch; ++j) lines.push_back(std::lerp(breaks[i - 1], breaks[i], (j + kOff) / inPatch));
    lines.push_back(std::lerp(high[k], breaks[breaks.size() - 2], kBesideBorder / inPatch));
    lines.push_back(high[k]);
    passages_[k].resize(lines.size());
  }
  distances_.assign(lines_[0].size(), std::vector<double>(lines_[1].size()));
  for (size_t i = 0; i < lines_[0].size(); ++i)
    for (size_t j = 0; j < lines_[1].size(); ++j) distances_[i][j] = GetDistance(0, lines_[0][i], lines_[1][j]);
}

// At a place of a line on which u (k = 0) or v has one value.
double Judge::GetDistance(int k, double line, double at) const {
  return cut_.getDistance(Evaluate(k == 0 ? line : at, k == 0 ? at : line));
}

static size_t Find(const std::vector<double>& values, double value) {  // the gap between two of them
  const auto next = std::upper_bound(values.begin() + 1, values.end() - 1, value);
  return static_cast<size_t>(next - values.begin()) - 1;
}

bool Judge::IsFlat(int k, double line, double at) const {
  return isFlat_[Find(breaks_[0], k == 0 ? line : at)][Find(breaks_[1], k == 0 ? at : line)];
}

// Patches that keep within the resolution of the plane are one with it.
void Judge::FindFlatGround() {
  constexpr int kSteps = 8;
  isFlat_.assign(breaks_[0].size() - 1, std::vector<char>(breaks_[1].size() - 1));
  for (size_t i = 0; i < isFlat_.size(); ++i)
    for (size_t j = 0; j < isFlat_[i].size(); ++j) {
      double gap = 0;
      for (int place = 0; place < (kSteps + 1) * (kSteps + 1) && gap <= clear_; ++place) {
        const double u = std::lerp(breaks_[0][i], breaks_[0][i + 1], double(place / (kSteps + 1)) / kSteps),
                     v = std::lerp(breaks_[1][j], breaks_[1][j + 1], double(place % (kSteps + 1)) / kSteps);
        gap = std::max(gap, std::fabs(GetDistance(0, u, v)));
      }
      isFlat_[i][j] = gap <= clear_;
      hasClearAreas_ = hasClearAreas_ && (gap > clear_ || gap < 0.95 * resolution_);
    }
}

void Judge::FindPassages() {
  for (const Curve& curve : section_.curves)
    for (int k = 0; k < 2; ++k) {
      const std::vector<double>& lines = lines_[k];
      for (size_t i = 1; i < curve.places.size(); ++i) {
        const Place &start = curve.places[i - 1], &end = curve.places[i];
        for (size_t line = 0; line < lines.size(); ++line) {
          if ((start.at[k] < lines[line]) == (end.at[k] < lines[line])) continue;
          const double ratio = (lines[line] - start.at[k]) / (end.at[k] - start.at[k]);
          passages_[k][line].push_back({std::lerp(start.at[1 - k], end.at[1 - k], ratio), &curve, true, false});
        }
      }
    }
  // Where curves meet beside a line, some of them may go through, or come within the resolution of each other.
  for (const Curve& curve : section_.curves)
    for (const Place& end : {curve.places.front(), curve.places.back()}) {
      double flat;
      CountSides(end, clear_, flat);
      for (int k = 0; k < 2; ++k) {
        const size_t cell = Find(lines_[k], end.at[k]);
        for (size_t line = 0; line < lines_[k].size(); ++line) {
          const bool isBeside = std::fabs(lines_[k][line] - end.at[k]) <= flat;
          if (isBeside || (line + 1 >= cell && line <= cell + 2))
            passages_[k][line].push_back({end.at[1 - k], &curve, isBeside, true});
        }
      }
    }
}

static constexpr double kZero = 1e-5;  // in resolutions: what is on neither side of the plane

// The distances along a line. Between places on one side, the surface may reach the plane or pass it.
std::vector<Judge::Stop> Judge::WalkAlong(int k, size_t line) const {
  std::vector<Stop> stops;
  for (size_t i = 0; i < lines_[1 - k].size(); ++i)
    stops.push_back({lines_[1 - k][i], k == 0 ? distances_[line][i] : distances_[i][line]});
  for (size_t i = 1, count = stops.size(); i + 1 < count; ++i) {
    const double side = stops[i].distance > 0 ? 1 : -1, here = side * stops[i].distance;
    const double before = side * stops[i - 1].distance, after = side * stops[i + 1].distance;
    const double drop = std::max(before, after) - here;  // more than a smooth surface can come nearer between them
    if (before < here || after < here || here < kZero * resolution_ || here - drop > clear_) continue;
    const auto get = [&](double at) { return side * GetDistance(k, lines_[k][line], at); };
    double low = stops[i - 1].at, high = stops[i + 1].at;
    for (int step = 0; step < 40; ++step) {
      const double first = std::lerp(low, high, 0.4), second = std::lerp(low, high, 0.6);
      (get(first) < get(second) ? high : low) = get(first) < get(second) ? second : first;
    }
    stops.push_back({low, side * get(low)});
  }
  std::sort(stops.begin(), stops.end(), [](const Stop& a, const Stop& b) { return a.at < b.at; });
  return stops;
}

// Counts the places between two stops at which the surface passes the plane or is nearest to it.
int Judge::CountMeetings(const std::vector<Stop>& stops, size_t first, size_t last) const {
  const double zero = kZero * resolution_;
  int meetings = 0;
  for (size_t i = first; i <= last; ++i) {
    const double here = stops[i].distance - level_, far = here < 0 ? -1e9 : 1e9;  // beyond a border there is nothing
    const double before = i > 0 ? stops[i - 1].distance - level_ : far,
                 after = i + 1 < stops.size() ? stops[i + 1].distance - level_ : far;
    if (std::fabs(here) <= zero)
      meetings += std::fabs(before) > zero;
    else if (i > first && std::fabs(before) > zero && before * here < 0)
      ++meetings;
    else if (here * before > 0 && here * after > 0)
      meetings += std::fabs(here) <= std::min(std::fabs(before), std::fabs(after));
  }
  return meetings;
}

// The place on a curve that is nearest to another one.
static Place GetNearest(const Curve& curve, const Place& from) {
  Place nearest = curve.places.front();
  for (size_t i = 1; i < curve.places.size(); ++i) {
    const Place &a = curve.places[i - 1], &b = curve.places[i];
    const VekMathVector way = b.point - a.point;
    const double square = way * way;
    const double ratio = square > 0 ? std::clamp(((from.point - a.point) * way) / square, 0., 1.) : 0;
    const Place place = {{std::lerp(a.at[0], b.at[0], ratio), std::lerp(a.at[1], b.at[1], ratio)},
                         a.point + way * ratio};
    if (from.point.DistanceTo(place.point) < from.point.DistanceTo(nearest.point)) nearest = place;
  }
  return nearest;
}

static bool IsNear(const Curve& curve, const Place& place, double reach) {
  return GetNearest(curve, place).point.DistanceTo(place.point) <= reach;
}

// Returns whether a place near the plane belongs to one that is told: the way between them does not leave the plane.
// Where the surface goes on as near to it beyond the end of a curve, that one must come within `reach`.
bool Judge::IsTold(const Place& place, double reach) const {
  constexpr double kBesidePlane = 0.1;
  const auto getGap = [&](const Place& at) { return std::fabs(cut_.getDistance(at.point) - level_); };
  for (const Curve& curve : section_.curves) {
    const Place nearest = GetNearest(curve, place);
    // Ground beside the plane is told as a whole, and so is all around it.
    const bool isLevel = getGap(nearest) > kBesidePlane * resolution_;
    const bool goesOn = !isLevel && getGap(place) < getGap(nearest) + 10 * kZero * resolution_;
    if ((!goesOn || place.point.DistanceTo(nearest.point) <= reach) && IsBeside(place, nearest)) return true;
  }
  return std::any_of(section_.points.begin(), section_.points.end(),
                     [&](const Place& point) { return IsBeside(place, point); });
}

// Returns whether the shortest way between two places in the parameters keeps within the resolution of the plane.
bool Judge::IsBeside(const Place& place, const Place& other) const {
  constexpr int kSteps = 200;
  for (int step = 1; step < kSteps; ++step) {
    double at[2];
    for (int k = 0; k < 2; ++k) {
      const double low = lines_[k].front(), turn = lines_[k].back() - low, way = other.at[k] - place.at[k];
      const bool isClosed = k == 0 ? surface_.IsClosedU() : surface_.IsClosedV();
      at[k] = place.at[k] + (isClosed ? std::remainder(way, turn) : way) * step / kSteps;
      if (isClosed) at[k] -= turn * std::floor((at[k] - low) / turn);
    }
    if (GetSide(GetDistance(0, at[0], at[1])) != 0) return false;
  }
  return true;
}

void Judge::CheckLine(int k, size_t line) {
  const std::vector<Stop> stops = WalkAlong(k, line);
  for (size_t first = 0, last = 1; last < stops.size(); ++last)
    if (last + 1 == stops.size() || GetSide(stops[last].distance) != 0) {
      CheckStretch(k, line, stops, first, last);
      first = last;
    }
}

// Between two stops that are clearly on a side, or are the ends of the line.
void Judge::CheckStretch(int k, size_t line, const std::vector<Stop>& stops, size_t first, size_t last) {
  const Stop *const start = &stops[first], *const end = &stops[last];
  const Stop* const nearest = std::min_element(
      start, end + 1, [](const Stop& a, const Stop& b) { return std::fabs(a.distance) < std::fabs(b.distance); });
  const bool isFlat = std::any_of(start, end + 1, [&](const Stop& s) { return IsFlat(k, lines_[k][line], s.at); });
  bool isOpen = isFlat;  // whether the number of curves tells nothing
  std::set<const Curve*> curves;
  for (const Passage& passage : passages_[k][line]) {
    const double at = std::clamp(passage.at, stops.front().at, stops.back().at);
    if (at < start->at || at > end->at) continue;
    if (passage.goesThrough) curves.insert(passage.curve);
    isOpen = isOpen || passage.curve->isBorder || passage.isEnd;
  }
  const bool isCrossing = GetSide(start->distance) * GetSide(end->distance) < 0;
  const double at = isCrossing ? (start->at + end->at) / 2 : nearest->at;
  Place place = {{k == 0 ? lines_[k][line] : at, k == 0 ? at : lines_[k][line]}, VekMathPoint()};
  place.point = Evaluate(place.at[0], place.at[1]);
  const double step = (lines_[k].back() - lines_[k].front()) / kLines;  // nothing shorter is looked for
  const bool isContact = !isCrossing && !isFlat && std::fabs(nearest->distance) < resolution_ / 2;
  if (curves.empty() && (isCrossing || (isContact && !IsTold(place, std::max(end->at - start->at, step)))))
    Report("lost", place.point);
  if (!isOpen && static_cast<int>(curves.size()) > CountMeetings(stops, first, last)) Report("doubled", place.point);
}

// Returns how often the distance changes its sign around a place: other than twice where curves cross or touch. `flat`:
// within this radius, nothing is farther from the plane than `near`.
int Judge::CountSides(const Place& place, double near, double& flat) const {
  constexpr int kPlaces = 64;
  const double most = std::min(breaks_[0][1] - breaks_[0][0], breaks_[1][1] - breaks_[1][0]) / 4;
  flat = 3 * resolution_;
  for (double radius = 2 * flat; radius < most; radius *= 2) {
    int changes = 0, first = 0, last = 0;
    double low = 0, high = 0;
    for (int i = 0; i < kPlaces; ++i) {
      const double turn = 2 * std::numbers::pi * i / kPlaces;
      const double distance =
          GetDistance(0, place.at[0] + radius * std::cos(turn), place.at[1] + radius * std::sin(turn));
      const int side = GetSide(distance);
      changes += side != 0 && side == -last;
      if (side != 0) last = side;
      if (first == 0) first = side;
      low = std::min(low, distance), high = std::max(high, distance);
    }
    if (std::max(-low, high) <= near) flat = radius;
    if (std::min(-low, high) > 4 * resolution_) return changes + (first != last);
  }
  return 0;
}

// Returns whether a border or crease separates two curves that meet there: it does unless both run along it.
bool Judge::IsCut(const Place& end, const Curve& curve, const Curve& next) const {
  constexpr int kOnSeamOrPole = 2;
  VekSurParam there;
  if (cut_.tool->InvertPoint(end.point, there) == kOnSeamOrPole) return true;
  const bool hasCreases = surface_.GetContinuityAcrossPatches() < 1;
  for (int k = 0; k < 2; ++k)
    for (const double line : breaks_[k]) {
      if (!hasCreases && line != breaks_[k].front() && line != breaks_[k].back()) continue;
      const auto isOn = [&](const Place& place) { return std::fabs(place.at[k] - line) < resolution_; };
      const auto runsOn = [&](const Curve& one) { return isOn(one.places[one.places.size() / 2]); };
      if (isOn(end) && !(runsOn(curve) && runsOn(next))) return true;
    }
  return false;
}

bool Judge::RunsAlongSide(const Curve& curve) const {
  return std::ranges::any_of(std::array{0, 1}, [&](int k) {
    return std::ranges::any_of(breaks_[k], [&](double line) {
      return std::ranges::all_of(curve.places,
                                 [&](const Place& place) { return std::fabs(place.at[k] - line) < resolution_; });
    });
  });
}

// Returns whether two curves that end at a place are one smooth curve there.
static bool IsSmooth(const Place& end, const Curve& curve, const Curve& next) {
  constexpr double kSharpest = 0.1;
  const auto leave = [&](const Curve& one) {
    const std::vector<Place>& places = one.places;
    const bool isStart = places.front().point.DistanceTo(end.point) < places.back().point.DistanceTo(end.point);
    return (isStart ? places[1] : places[places.size() - 2]).point - end.point;
  };
  const VekMathVector way = leave(curve), onward = leave(next);
  return way * onward < 0 && (way ^ onward).Norm() < kSharpest * way.Norm() * onward.Norm();
}

// Finds curves around which nothing leaves the plane, and ends at which just one other curve goes on, although nothing
// cuts them.
void Judge::CheckEnds() {
  const std::vector<Curve>& curves = section_.curves;
  const auto countEnds = [&](const Place& end, const Curve& own) {  // of other curves, as a closed one begins anywhere
    int ends = 0;
    for (const Curve& other : curves)
      for (const Place& place : {other.places.front(), other.places.back()})
        ends += &other != &own && place.point.DistanceTo(end.point) <= 3 * resolution_;
    return ends;
  };
  for (const Curve& curve : curves)
    for (const Place& end : {curve.places.front(), curve.places.back()}) {
      if (curve.isBorder) continue;
      double flat;
      const int sides = CountSides(end, 0.95 * resolution_, flat);
      const bool isCrossed = IsCut(curve.places.front(), curve, curve) || IsCut(curve.places.back(), curve, curve);
      // A side of a patch that lies in the plane is cut where a line ends on it, however near its own end that is.
      const bool isRest = RunsAlongSide(curve) &&
                          std::max(countEnds(curve.places.front(), curve), countEnds(curve.places.back(), curve)) > 1;
      if (!isCrossed && !isRest && std::all_of(curve.places.begin(), curve.places.end(), [&](const Place& place) {
            return place.point.DistanceTo(end.point) < flat;
          })) {
        Report("scraps", end.point);
        break;
      }
      std::vector<const Curve*> others;
      for (const Curve& other : curves) {
        if (&other == &curve) continue;
        if (IsNear(other, end, 2 * flat)) others.push_back(&other);
      }
      if (sides == 2 && countEnds(end, curve) == 1 && others.size() == 1 && !others[0]->isBorder &&
          !IsCut(end, curve, *others[0]) && IsSmooth(end, curve, *others[0]))
        Report("scraps", end.point);
    }
  for (const Place& point : section_.points)
    if (std::any_of(curves.begin(), curves.end(), [&](const Curve& c) { return IsNear(c, point, 3 * resolution_); }))
      Report("doubled", point.point);
}

void Judge::CheckAreas() {
  constexpr int kSteps = 128;  // along each side of a patch
  constexpr double kShare = 1e-3;
  // Holes are told as curves: what cannot be reached from the border of the surface without flat ground is inside.
  const size_t columns = isFlat_.size(), rows = isFlat_[0].size();
  std::vector<std::vector<char>> isOutside(columns + 2, std::vector<char>(rows + 2, 0));
  std::vector<std::pair<size_t, size_t>> open = {{0, 0}};
  isOutside[0][0] = 1;
  while (!open.empty()) {
    const auto [i, j] = open.back();
    open.pop_back();
    for (size_t a = i - (i > 0); a <= std::min(i + 1, columns + 1); ++a)
      for (size_t b = j - (j > 0); b <= std::min(j + 1, rows + 1); ++b) {
        const bool isInside = a > 0 && b > 0 && a <= columns && b <= rows;
        if (isOutside[a][b] || (isInside && isFlat_[a - 1][b - 1])) continue;
        isOutside[a][b] = 1, open.emplace_back(a, b);
      }
  }
  double expected = 0, border = 0;
  for (size_t i = 0; i < columns; ++i)
    for (size_t j = 0; j < rows; ++j) {
      if (isOutside[i + 1][j + 1]) continue;
      std::vector<VekMathPoint> outline;
      const double *u = &breaks_[0][i], *v = &breaks_[1][j];
      for (int side = 0; side < 4; ++side)
        for (int step = 0; step < kSteps; ++step) {
          const double way = double(step) / kSteps, ratios[] = {way, 1, 1 - way, 0};
          outline.push_back(
              Evaluate(std::lerp(u[0], u[1], ratios[side]), std::lerp(v[0], v[1], ratios[(side + 3) % 4])));
        }
      expected += GetArea(outline);
      for (size_t place = 1; place < outline.size(); ++place) border += outline[place].DistanceTo(outline[place - 1]);
    }
  const double told = std::accumulate(section_.areas.begin(), section_.areas.end(), 0.);
  if (!hasClearAreas_ || std::fabs(told - expected) <= kShare * expected + resolution_ * border) return;
  char text[80];
  std::snprintf(text, sizeof text, "%.6g instead of %.6g", told, expected);
  faults_["area"] = {1, text};
}

// --- Counts

namespace {

struct Count {
  int asked = 0, wrong = 0;
  double time = 0;
  std::map<std::string, int> faults;
};

}  // namespace

static void JudgeScene(const SectionKind& kind, int number, bool printsAll, std::map<std::string, Count>& counts) {
  // Seconds that are always quick and always slow. Between them, it depends on the time in general position.
  constexpr double kQuick = 0.5, kSlow = 20, kFactor = 10;
  SceneNumbers numbers(static_cast<unsigned>(number));
  VekGeoFactory* const factory = VekCreateOzmContainer(numbers.Integer(0, 3) == 0 ? 1e-5 : 1e-3);
  const SectionScene scene = kind.make(factory, numbers);
  double usual = 0;
  for (const Cut& cut : scene.cuts) {
    const Section section = Ask(factory, scene.surface, cut);
    const Judge judge(*scene.surface, cut, factory->GetResolution(), section);
    auto faults = judge.GetFaults();
    if (&cut == &scene.cuts.front()) usual = section.time;
    if (section.time > std::clamp(kFactor * usual, kQuick, kSlow))
      faults["slow"] = {1, std::to_string(section.time) + " s"};
    Count& count = counts[std::string(kind.name) + ", " + cut.name.substr(0, cut.name.find(' '))];
    ++count.asked, count.wrong += !faults.empty(), count.time += section.time;
    for (const auto& [name, fault] : faults) ++count.faults[name];
    if (!printsAll && faults.empty()) continue;
    std::printf("%d %s, %s, resolution %g, %s: %zu curves, %zu regions, %.2f s", number, kind.name, scene.name.c_str(),
                factory->GetResolution(), cut.name.c_str(), section.curves.size(), section.areas.size(), section.time);
    for (const auto& [name, fault] : faults) std::printf("; %s %d: %s", name.c_str(), fault.times, fault.first.c_str());
    std::printf("\n");
    std::fflush(stdout);
  }
  VekCloseOzmContainer(factory);
}

int main(int count, char** arguments) {
  if (count < 3 || count > 4) {
    std::fprintf(stderr, "usage: %s FIRST END [KIND]\n", arguments[0]);
    return 2;
  }
  const int first = std::atoi(arguments[1]), end = std::atoi(arguments[2]);
  std::map<std::string, Count> counts;
  for (const SectionKind& kind : GetSectionKinds())
    for (int number = first; number < end && (count == 3 || arguments[3] == std::string(kind.name)); ++number)
      JudgeScene(kind, number, end - first == 1, counts);
  for (const auto& [name, one] : counts) {
    std::printf("%-20s wrong %5d of %5d in %7.1f s", name.c_str(), one.wrong, one.asked, one.time);
    for (const auto& [fault, times] : one.faults) std::printf(", %s %d", fault.c_str(), times);
    std::printf("\n");
  }
  return 0;
}
