// Where a curve has no feet on the surfaces, it is laid down on their borders.

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekBisect.h"
#include "VekFindPeak.h"
#include "VekLayDownPath.h"
#include "VekMultiSurface.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"

std::vector<std::pair<double, double>> VekLayDownPath::FindGaps(bool besideFar) {
  std::vector<std::pair<double, double>> covered, gaps;
  for (const VekLaidStretch& stretch : stretches_)
    if (!besideFar || !stretch.projection || IsNearest(stretch)) covered.emplace_back(stretch.w[0], stretch.w[1]);
  std::sort(covered.begin(), covered.end());
  covered.emplace_back(limits_.GetHighParam(), limits_.GetHighParam());
  double reached = limits_.GetLowParam();
  for (const auto& [low, high] : covered) {
    if (low > reached && GetLength(reached, low) > kAbut * resolution_) gaps.emplace_back(reached, low);
    reached = std::max(reached, high);
  }
  return gaps;
}

void VekLayDownPath::FillGaps(bool besideFar) {
  struct Tried {
    int iu, iv;
    double part[2];
  };
  // A short branch is easily missed beside a long curve, and found when its part of the curve is projected alone.
  for (const auto& [low, high] : FindGaps(besideFar)) {
    std::vector<Tried> tried;
    for (const double share : {0.1, 0.5, 0.9}) {
      const Place place = Locate(std::lerp(low, high, share), nullptr);
      const auto isThere = [&](double w) {
        const Place other = Locate(w, &place);
        return other.iu == place.iu && other.iv == place.iv && other.IsInside() && other.distance <= reach_.onSurfaces;
      };
      if (place.distance > reach_.onSurfaces || !place.IsInside() ||
          std::any_of(tried.begin(), tried.end(), [&](const Tried& one) {
            return one.iu == place.iu && one.iv == place.iv && one.part[0] <= place.w && place.w <= one.part[1];
          }))
        continue;
      Tried now{place.iu, place.iv, {low, high}};
      const size_t known = stretches_.size();
      ProjectOnCell(place.iu, place.iv, VekCrvLimits(low, high, limits_.GetReference()), false);
      if (stretches_.size() == known) {
        // Beside an edge the branch may go on far below the surface behind it, and elsewhere the curve may rise.
        for (double& end : now.part)
          if (!isThere(end)) end = VekBisect(place.w, end, isThere).outside;
        ProjectOnCell(place.iu, place.iv, VekCrvLimits(now.part[0], now.part[1], limits_.GetReference()), false);
      }
      tried.push_back(now);
    }
  }
  for (const auto& [low, high] : FindGaps(besideFar)) FollowBorders(low, high);
}

// Extends a row of places up to that of a later parameter. Adds places between until any two neighbours lie on one line
// of a border, nearly coincide, or are joined by a straight line of the parameters that stays near the curve. Where the
// nearest place leaps, the row ends, and a new one begins behind the leap.
void VekLayDownPath::Connect(std::vector<Place>& places, const Place& to) {
  constexpr double kLeap = 1e-3;  // resolutions of the curve
  const Place from = places.back();
  if (GetRunning(from, to) >= 0 || from.point.DistanceTo(to.point) <= kTouch * resolution_) return places.push_back(to);
  if (from.iu == to.iu && from.iv == to.iv && (from.IsInside() || to.IsInside())) {
    // Where no perpendicular leads: along the sharp edge of a fold, and to it.
    VekLaidStretch stretch = MakeLine(from, to);
    if (IsCloseLine(stretch, from, to)) {
      AddAlongBorders(places);
      stretches_.push_back(std::move(stretch));
      places = {to};
      return;
    }
  }
  if (changesLeft_ > 0 && GetLength(from.w, to.w) > kLeap * resolution_)
    if (const Place between = Locate(0.5 * (from.w + to.w), &from); IsNear(between)) {
      Connect(places, between);
      return Connect(places, to);
    }
  --changesLeft_;
  AddAlongBorders(places);
  places = {to};
}

bool VekLayDownPath::IsCloseLine(const VekLaidStretch& line, const Place& from, const Place& to) const {
  return line.distance <= kHardlyFarther * std::max(from.distance, to.distance) + kTouch * resolution_;
}

// The unknown that runs along the border or crease that leads from one place to the other, -1 when there is none, and
// when it leads all the way round a closed surface.
int VekLayDownPath::GetRunning(const Place& from, const Place& to) const {
  const int running = from.GetRunningOnLineTo(to);
  if (running < 0) return -1;
  double uv[2] = {from.uv[0], from.uv[1]};
  uv[running] = 0.5 * (from.uv[running] + to.uv[running]);
  VekSurLimits unused;
  const VekSurface* const surface = surfaces_->GetSurface(from.iu, from.iv, unused);
  const double half = surface->EvalPoint(surface->CreateParam(uv[0], uv[1])).DistanceTo(from.point);
  return half <= 2 * from.point.DistanceTo(to.point) + kTouch * resolution_ ? running : -1;
}

VekLaidStretch VekLayDownPath::MakeLine(const Place& from, const Place& to) const {
  VekLaidStretch line{.iu = from.iu, .iv = from.iv, .w = {from.w, to.w}, .ends = {from.point, to.point}};
  std::copy_n(from.uv, 2, line.uv[0]), std::copy_n(to.uv, 2, line.uv[1]);
  MeasureLine(line, from.w, to.w);
  return line;
}

// Edges inside the grid belong to the surfaces on both sides.
double VekLayDownPath::GetReach(const Place& place) const {
  // Along a direction, the nearest places are no projections. On borders they are next to them; inside they may be far.
  if (direction_) return place.IsInside() ? -HUGE_VAL : reach_.onBorders;
  const int cell[2] = {place.iu, place.iv};
  const int last[2] = {surfaces_->GetNumberOfSurfacesU() - 1, surfaces_->GetNumberOfSurfacesV() - 1};
  for (const int k : {0, 1})
    if (((place.lines[k] == 0 && cell[k] == 0) || (place.lines[k] == 1 && cell[k] == last[k])) && !isClosed_[k])
      return reach_.onBorders;
  return reach_.onSurfaces;
}

void VekLayDownPath::FollowBorders(double from, double to) {
  constexpr int kSteps = 16;
  Place former = Locate(from, nullptr);
  const Place end = Locate(to, &former);
  if (former.iu == end.iu && former.iv == end.iv && former.IsInside() && end.IsInside() && IsNear(former) &&
      IsNear(end) && former.point.DistanceTo(end.point) > kTouch * resolution_) {
    VekLaidStretch line = MakeLine(former, end);
    const Place middle = Locate(0.5 * (from + to), &former);
    if (IsCloseLine(line, middle, middle.distance > end.distance ? former : end))
      return stretches_.push_back(std::move(line));
  }
  std::vector<Place> places;  // near ones that follow each other
  if (IsNear(former)) places = {former};
  std::vector<Place> steps = {former};
  for (const double w : VekSpreadOverArcs(curve_, from, to, kSteps))
    if (w > from) steps.push_back(Locate(w, &steps.back()));
  AddMoments(steps);
  for (size_t i = 1; i < steps.size(); ++i) {
    const Place& next = steps[i];
    isFar_ = isFar_ || !IsNear(next);
    if (IsNear(former) != IsNear(next)) {  // where it comes near, or leaves
      Place near = IsNear(next) ? next : former;
      VekBisect<40>(near.w, IsNear(next) ? former.w : next.w, [&](double w) {
        const Place middle = Locate(w, &near);
        if (IsNear(middle)) near = middle;
        return IsNear(middle);
      });
      if (IsNear(next)) places = {near};
      if (IsNear(former)) Connect(places, near);
    }
    if (IsNear(next)) {
      for (const Place& between : FindStray(former, next)) Connect(places, between);
      Connect(places, next);
    } else {
      AddAlongBorders(places);
      places.clear();
    }
    former = next;
  }
  AddAlongBorders(places);
}

// Adds a place wherever the curve comes near a border only between two steps: beside a step that is nearer than its
// neighbours. The search ends when the curve is too short there to get near, or next to nothing of it is left. Inside
// the surfaces its projections are known already.
void VekLayDownPath::AddMoments(std::vector<Place>& steps) {
  const auto getMissing = [&](const Place& place) { return place.distance - GetReach(place); };
  std::vector<Place> all;
  for (size_t i = 0; i < steps.size(); ++i) {
    const Place &before = steps[i > 0 ? i - 1 : 0], &after = steps[std::min(i + 1, steps.size() - 1)];
    Place nearest = steps[i];
    double missing = getMissing(nearest), low = before.w, high = after.w;
    const double others[] = {getMissing(before), getMissing(after)};
    const bool isSearched = missing <= std::min(others[0], others[1]) &&
                            missing + kAbut * resolution_ < std::max(others[0], others[1]);  // not beside a parallel
    while (isSearched && missing > 0 &&
           std::max(GetLength(low, nearest.w), GetLength(nearest.w, high)) > std::max(missing, kAbut * resolution_)) {
      const Place sides[] = {Locate(0.5 * (low + nearest.w), &nearest), Locate(0.5 * (nearest.w + high), &nearest)};
      const int side = getMissing(sides[0]) < getMissing(sides[1]) ? 0 : 1;
      if (getMissing(sides[side]) < missing) {
        (side == 0 ? high : low) = nearest.w;
        nearest = sides[side], missing = getMissing(nearest);
      } else {
        low = sides[0].w, high = sides[1].w;
      }
    }
    const bool isNew = missing <= 0 && !nearest.IsInside() && (all.empty() || nearest.w > all.back().w);
    if (isNew && nearest.w < steps[i].w) all.push_back(nearest);
    all.push_back(steps[i]);
    if (isNew && nearest.w > steps[i].w) all.push_back(nearest);
  }
  steps = std::move(all);
}

// Returns the places between two steps that both rest on one corner, when the nearest place leaves that corner in
// between.
std::vector<VekLayDownPath::Place> VekLayDownPath::FindStray(const Place& from, const Place& to) {
  constexpr int kLooks = 12;
  const auto rests = [&](const Place& place) { return place.point.DistanceTo(from.point) <= kTouch * resolution_; };
  std::vector<Place> places;
  if (!IsNear(from) || from.lines[0] < 0 || from.lines[1] < 0 || !rests(to)) return places;
  for (int i = 1; i < kLooks; ++i) {
    const Place between = Locate(std::lerp(from.w, to.w, i / double{kLooks}), &from);
    if (IsNear(between)) places.push_back(between);
  }
  if (std::all_of(places.begin(), places.end(), rests)) places.clear();
  return places;
}

void VekLayDownPath::AddAlongBorders(const std::vector<Place>& places) {
  for (size_t at = 0; at + 1 < places.size();) {
    const int running = GetRunning(places[at], places[at + 1]);
    size_t end = at + 1;
    if (running >= 0) {
      while (end + 1 < places.size() && places[at].GetRunningOnLineTo(places[end + 1]) == running &&
             GetRunning(places[end], places[end + 1]) == running)
        ++end;
      AddAlongBorder(places, at, end, running);
    } else {  // over a corner, a pole, or to another surface
      while (end + 1 < places.size() && GetRunning(places[end], places[end + 1]) < 0) ++end;
      AddBorderPiece(places, at, end);
    }
    at = end;
  }
}

// One stretch for each part of a border along which the places don't turn back.
void VekLayDownPath::AddAlongBorder(const std::vector<Place>& places, size_t first, size_t last, int running) {
  const double least = VekToleranceOf(factory_).Epsg();
  std::vector<Place> part = {places[first]};
  double sense = 0;
  for (size_t i = first + 1; i <= last; ++i) {
    const double step = places[i].uv[running] - places[i - 1].uv[running];
    if (std::fabs(step) > least && step * sense < 0) {
      const Place& known = places[i - 1];
      const auto reach = [&](double w) { return sense * Locate(w, &known).uv[running]; };
      Place turn = Locate(VekFindPeak(reach, places[i >= 2 ? i - 2 : 0].w, places[i].w), &known);
      if (known.GetRunningOnLineTo(turn) != running || sense * turn.uv[running] < sense * known.uv[running])
        turn = known;  // it leaps there, or rests
      while (part.size() > 1 && part.back().w >= turn.w) part.pop_back();
      part.push_back(turn);
      AddBorderPiece(part, 0, part.size() - 1);
      part = {turn};
      if (known.w > turn.w) part.push_back(known);
    }
    if (std::fabs(step) > least) sense = step > 0 ? 1 : -1;
    part.push_back(places[i]);
  }
  AddBorderPiece(part, 0, part.size() - 1);
}

void VekLayDownPath::AddBorderPiece(const std::vector<Place>& places, size_t first, size_t last) {
  const Place &a = places[first], &b = places[last];
  VekLaidStretch stretch{.iu = a.iu, .iv = a.iv, .isPlace = true};
  std::vector<VekKnownValue> known;
  for (size_t i = first; i <= last; ++i) {
    known.push_back({places[i].w, places[i].distance});
    stretch.isPlace = stretch.isPlace && places[i].point.DistanceTo(a.point) <= resolution_;
  }
  constexpr double kShort = 4;  // resolutions: beside a pole any way is as good as a straight one
  const bool isShort = a.iu == b.iu && a.iv == b.iv && a.point.DistanceTo(b.point) <= kShort * resolution_;
  const int running = a.GetRunningOnLineTo(b);
  const double least = kAbut * resolution_;
  const bool isBack = a.point.DistanceTo(b.point) <= least;
  if (!stretch.isPlace && isBack) {
    size_t turn = first;
    for (size_t i = first; i <= last; ++i)
      if (places[i].point.DistanceTo(a.point) > places[turn].point.DistanceTo(a.point)) turn = i;
    if (places[turn].point.DistanceTo(a.point) > kShort * resolution_) {
      AddBorderPiece(places, first, turn), AddBorderPiece(places, turn, last);
      return;
    }
  }
  if (!stretch.isPlace && !isShort && running < 0) return AddLines(places, first, last);
  if (stretch.isPlace || isBack) {  // far from that place, not from the nearest one, which may stray a little between
    stretch.isPlace = true;
    for (VekKnownValue& value : known) value.value = a.point.DistanceTo(EvalCurve(value.at));
    const auto measure = [&](double at) { return a.point.DistanceTo(EvalCurve(at)); };
    stretch.distance = VekFindGreatest(measure, known, least).value;
  } else {
    stretch.distance = VekFindGreatest([&](double at) { return Locate(at, &a).distance; }, known, least).value;
  }
  if (!stretch.isPlace && running >= 0)
    for (size_t i = first; i < last && stretch.distance <= GetReach(a); ++i)
      stretch.distance = MeasureBorder(places, i, running, stretch.distance);
  if (stretch.distance > GetReach(a)) return;
  int i = 0;
  for (const Place* end : {&a, &b}) {
    std::copy_n(end->uv, 2, stretch.uv[i]);
    stretch.ends[i] = end->point, stretch.w[i] = end->w;
    ++i;
  }
  if (a.iu != b.iu || a.iv != b.iv) std::copy_n(a.uv, 2, stretch.uv[1]);  // a place on both cells
  stretches_.push_back(std::move(stretch));
}

// Where no border leads from place to place: as few straight lines as keep to the curve.
void VekLayDownPath::AddLines(const std::vector<Place>& places, size_t first, size_t last) {
  const Place &a = places[first], &b = places[last];
  if (a.iu == b.iu && a.iv == b.iv)
    if (VekLaidStretch line = MakeLine(a, b); IsCloseLine(line, a, b)) return stretches_.push_back(std::move(line));
  if (last - first < 2) return;
  const size_t middle = (first + last) / 2;
  AddBorderPiece(places, first, middle), AddBorderPiece(places, middle, last);
}

// The distance so far, or more where the border between two neighbours is farther from the curve than that: the nearest
// place may have run fast there, or leapt.
double VekLayDownPath::MeasureBorder(const std::vector<Place>& places, size_t first, int running, double known) const {
  const Place &a = places[first], &b = places[first + 1];
  VekSurLimits unused;
  const VekSurface* const surface = surfaces_->GetSurface(a.iu, a.iv, unused);
  const auto eval = [&](double share) {
    double uv[2] = {a.uv[0], a.uv[1]};
    uv[running] = std::lerp(a.uv[running], b.uv[running], share);
    return surface->EvalPoint(surface->CreateParam(uv[0], uv[1]));
  };
  const double low = places[first > 0 ? first - 1 : 0].w, high = places[std::min(first + 2, places.size() - 1)].w;
  const double least = kAbut * resolution_;
  const auto measure = [&](double share) {
    const VekMathPoint point = eval(share);
    const double simple = point.DistanceTo(EvalCurve(std::lerp(a.w, b.w, share)));  // as if both ran alike
    if (simple <= known + least) return simple;
    const double w = VekFindPeak([&](double at) { return -point.DistanceTo(EvalCurve(at)); }, low, high, 30);
    return std::min(simple, point.DistanceTo(EvalCurve(w)));
  };
  std::vector<VekKnownValue> values = {{0, a.distance}};
  for (const double share : {0.25, 0.5, 0.75}) values.push_back({share, measure(share)});
  values.push_back({1, b.distance});
  return std::max(known, VekFindGreatest(measure, values, least, known).value);
}
