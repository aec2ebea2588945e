#include "VekDraftSectionSearch.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <optional>

#include "VekBisect.h"
#include "VekFindSignChange.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekPlane.h"
#include "VekSpinePlaces.h"

// Of the grid over a support: a curve, and each way of a surface. Where there are many steps, a part of them has lines.
constexpr int kMostLines[] = {24, 16}, kStepsPerLine = 4;
// Of the grid over the common surface, each way: between curves, and between surfaces, where a place costs more.
constexpr int kLinesOnSurface[] = {16, 8};
// How far a normal may turn between places, and in a cell of a grid.
constexpr double kMostTurn = 0.4, kMostTurnOfCell = 0.7;
constexpr double kBesideLargest = 0.05;  // the search compares sections on both sides of the largest angle

namespace {

using Place = std::array<double, 2>;

// Where a function of a curve changes its sign. It takes the point and the derivative there.
template <class Function>
void FindZerosOnCurve(const VekBlendSide& curve, const VekSideSamples& samples, const Function& function,
                      std::vector<Place>& zeros) {
  constexpr double kSame = 1e-9;  // of a step
  const auto eval = [&](double t, double& value) {
    VekMathVector c[2];
    curve.EvalCurve(t, c, 1);
    value = function(c[0], c[1]);
    return true;
  };
  std::vector<double> values;
  for (const VekSideSamples::Place& place : samples.places) values.push_back(function(place.P, place.N));
  // On a sample, as at the start of a ring, the sign is noise.
  const auto isNull = [&](size_t k) {
    return std::fabs(values[k]) <= kSame * std::fabs(values[k > 0 ? k - 1 : std::min(k + 1, values.size() - 1)]);
  };
  for (size_t k = 0; k < values.size(); ++k) {
    if (isNull(k)) {
      zeros.push_back({samples.places[k].param[0], 0});
    } else if (k > 0 && !isNull(k - 1) && (values[k] < 0) != (values[k - 1] < 0)) {
      const VekSignSample before = {samples.places[k - 1].param[0], values[k - 1]},
                          now = {samples.places[k].param[0], values[k]};
      zeros.push_back({VekFindSignChange(before, now, eval, kSame * (now.at - before.at)), 0});
    }
  }
}

// A function that has these values at places, and may bend between them by a quarter of their change.
bool MayVanish(double low, double high) {
  const double slack = 0.25 * (high - low);
  return low <= slack && high >= -slack;
}

// Where two functions of a surface are null together. They take its place with the normal, along the axes of its parts,
// and may bend in a cell between places by a quarter of their change there. `mayHold`: false for parts whose places are
// not wanted.
template <class Function, class Test>
void FindZerosOnSurface(const VekBlendSide& surface, const VekSurfaceParts& parts, const Function& function,
                        const Test& mayHold, std::vector<Place>& zeros) {
  // Of a cell. A last step of kLast leaves its square.
  static constexpr double kSame = 1e-9, kLast = 1e-5, kBeside = 1;
  constexpr int kSteps = 12;  // more lead to places where two become one: samples beside these tell as much
  const auto passes = [&](const VekSurfaceParts::Bound& bound) {
    if (!mayHold(bound)) return false;
    const VekPlace<VekRange> place{bound.P, bound.N, {}};
    VekRange f[2];
    function(place, f);
    return MayVanish(f[0].GetLow(), f[0].GetHigh()) && MayVanish(f[1].GetLow(), f[1].GetHigh());
  };
  const auto searchCell = [&](const double* from, const double* to) {
    const double size[] = {to[0] - from[0], to[1] - from[1]};
    Place uv = {0.5 * (from[0] + to[0]), 0.5 * (from[1] + to[1])};
    bool isFound = false;
    for (int step = 0; step < kSteps && !isFound; ++step) {
      using Real = VekGradient<2>;
      Real at[2] = {uv[0], uv[1]}, f[2];
      at[0].d[0] = at[1].d[1] = 1;
      function(parts.Turn(VekPlaceOnSurface(surface, at)), f);
      const double det = f[0].d[0] * f[1].d[1] - f[0].d[1] * f[1].d[0];
      const double move[] = {(f[1].value * f[0].d[1] - f[0].value * f[1].d[1]) / det,
                             (f[0].value * f[1].d[0] - f[1].value * f[0].d[0]) / det};
      bool isNear = true;
      isFound = true;
      for (size_t k = 0; k < 2; ++k) {
        uv[k] += move[k];
        isNear = isNear && uv[k] >= from[k] - kBeside * size[k] && uv[k] <= to[k] + kBeside * size[k];
        isFound = isFound && std::fabs(move[k]) <= kLast * size[k];
      }
      if (!isNear) break;
    }
    const auto isOutside = [&](int k) {
      const double same = kSame * size[k], x = uv[size_t(k)];
      return x < parts.GetLow(k) - same || x > parts.GetHigh(k) + same;
    };
    const auto isSame = [&](const Place& other) {
      return std::fabs(other[0] - uv[0]) <= 100 * kSame * size[0] &&
             std::fabs(other[1] - uv[1]) <= 100 * kSame * size[1];
    };
    if (isFound && !isOutside(0) && !isOutside(1) && std::none_of(zeros.begin(), zeros.end(), isSame))
      zeros.push_back(uv);
  };
  std::vector<Place> values;
  parts.VisitWhere(passes, [&](const VekSurfaceParts::Part& part) {
    const int columns = part.steps[1] + 1;
    values.clear();
    for (int i = 0; i <= part.steps[0]; ++i)
      for (int j = 0; j <= part.steps[1]; ++j) {
        const auto& [P, N] = parts.GetPlace(part, i, j);
        function(VekPlace<double>{VekMakeTriple<double>(P), VekMakeTriple<double>(N), {}},
                 values.emplace_back().data());
      }
    for (int i = 0; i < part.steps[0]; ++i)
      for (int j = 0; j < part.steps[1]; ++j) {
        const size_t corner = size_t(i * columns + j), next = corner + size_t(columns);
        const auto mayBeNull = [&](size_t f) {
          const auto [low, high] =
              std::minmax({values[corner][f], values[corner + 1][f], values[next][f], values[next + 1][f]});
          return MayVanish(low, high);
        };
        if (!mayBeNull(0) || !mayBeNull(1)) continue;
        const int cell[] = {i, j};
        double from[2], to[2];
        for (int k = 0; k < 2; ++k) {
          from[k] = std::lerp(part.low[k], part.high[k], double(cell[k]) / part.steps[k]);
          to[k] = std::lerp(part.low[k], part.high[k], double(cell[k] + 1) / part.steps[k]);
        }
        searchCell(from, to);
      }
  });
}

}  // namespace

template <int Params>
VekDraftSectionSearch<Params>::VekDraftSectionSearch(const Formula& formula, const VekMathIntervalND& domain,
                                                     const std::vector<int>& steps)
    : formula_(formula), domain_(domain), steps_(steps) {
  for (const int i : {0, 1}) {
    VekMathVector* const axes = slopes_[i].axes;
    axes[2] = formula.directions[i];
    VekMathFrameOf(axes[2], axes[0], axes[1]);
    slopes_[i].leastSine = std::cos(std::min(GetLargest(i) + kBesideLargest, VekPIBY2));
  }
  for (int i = 0; i < 3; ++i)
    if (formula.sides[i].GetSurface())
      surfaces_.push_back(CutSurface(i));
    else
      curves_.push_back(SampleCurve(i));
}

template <int Params>
std::vector<double> VekDraftSectionSearch<Params>::GetLines(int support, int k, int steps) const {
  const VekMathInterval& range = domain_.GetInterval(formula_.sides.GetParam(support) + k);
  if constexpr (Params == 2) {
    std::vector<double> lines = VekSpreadOverSide(formula_.sides[support], k, range, steps);
    // Where nearly all patches are short, equal steps represent them as well. A few short ones between long ones, as
    // those of beads, may take more lines.
    int whole = 0;  // steps without lines between their ends
    for (size_t i = 1; i < lines.size(); ++i) whole += lines[i] - lines[i - 1] > 0.99 * range.Length() / steps;
    if (lines.size() <= size_t(steps) * (2 * whole > steps ? 4 : 2)) return lines;
  }
  return VekSpreadEvenly(range, steps);
}

template <int Params>
VekSideSamples VekDraftSectionSearch<Params>::SampleCurve(int support) const {
  return {formula_.sides[support], GetLines(support, 0, steps_[size_t(formula_.sides.GetParam(support))]), {}};
}

template <int Params>
VekSurfaceParts VekDraftSectionSearch<Params>::CutSurface(int side) const {
  VekSurfaceParts::Lines lines;
  const bool isPlane = formula_.sides[side].GetSurface()->GetBasicSurface()->IsATypeOf(VekPlane::kType);
  for (const int k : {0, 1}) {
    const int unknown = formula_.sides.GetParam(side) + k, steps = isPlane ? 1 : steps_[size_t(unknown)];
    lines[size_t(k)] = side == 2 ? VekSpreadEvenly(domain_.GetInterval(unknown), steps) : GetLines(side, k, steps);
  }
  return {formula_.sides[side], lines, kMostTurn, GetSlopes(side)};
}

template <int Params>
void VekDraftSectionSearch<Params>::Run(const Report& report) const {
  for (const int support : {0, 1}) SearchSupport(support, report);
  SearchSurface(report);
  SearchBorders(report);
}

// --- Sections through a place

// The places where drafts from a point of the surface reach the support.
template <int Params>
std::vector<Place> VekDraftSectionSearch<Params>::FindPartners(int support, const VekMathVector& point) const {
  std::vector<Place> places;
  const VekMathVector& direction = formula_.directions[support];
  if constexpr (Params == 1) {
    FindZerosOnCurve(
        formula_.sides[support], curves_[size_t(support)],
        // The line to the curve touches a cone about the direction.
        [&](const VekMathVector& P, const VekMathVector& D) {
          const VekMathVector way = point - P;
          return (way * direction) * (way * D) - way.SquareNorm() * (direction * D);
        },
        places);
  } else {
    // Along axes of which the last one is the direction.
    const VekSurfaceCutter::Slopes& slopes = slopes_[support];
    const VekMathVector from = slopes.Turn(point);
    FindZerosOnSurface(
        formula_.sides[support], GetParts(support),
        // The line touches the surface in the direction of steepest descent.
        [&]<class Real>(const VekPlace<Real>& place, Real* f) {
          const VekTriple<Real> way = place.P - VekMakeTriple<Real>(from);
          f[0] = way * place.N, f[1] = way.x[0] * place.N.x[1] - way.x[1] * place.N.x[0];
        },
        // It is not too flat.
        [&](const VekSurfaceParts::Bound& bound) {
          VekRange f = bound.height;
          for (int k = 0; k < 3; ++k) f = f + bound.N.x[k] * VekRange(bound.P.x[k].m - from[k]);
          if (!MayVanish(f.GetLow(), f.GetHigh())) return false;
          const VekTriple<VekRange> way = bound.P - VekMakeTriple<VekRange>(from);
          double aside = 0;  // square
          for (const int k : {0, 1}) {
            const double away = std::max(0., std::fabs(way.x[k].m) - way.x[k].r);
            aside += away * away;
          }
          const double most = std::fabs(way.x[2].m) + way.x[2].r;
          return most * most >= slopes.leastSine * slopes.leastSine * (aside + most * most);
        },
        places);
  }
  return places;
}

template <int Params>
void VekDraftSectionSearch<Params>::Complete(Section& section) const {
  double angles[2], lengths[2];
  for (int i = 0; i < 3; ++i) section.points[i] = formula_.sides.EvalPoint(i, section.x);
  for (int i = 0; i < 2; ++i) {
    const VekBlendSide& side = formula_.sides[i];
    const VekMathVector way = section.points[i] - section.points[2], &direction = formula_.directions[i];
    lengths[i] = std::sqrt(way.SquareNorm() + formula_.softness);
    if constexpr (Params == 1) {
      VekMathVector c[2];
      side.EvalCurve(section.x[i], c, 1);
      angles[i] = std::acos(std::min(1., std::fabs(way * direction) / way.Norm()));
      if ((c[1] ^ way) * direction < 0) angles[i] = -angles[i];
    } else {
      const double sine = side.EvalNormal(section.x + 2 * i) * direction * side.GetSide();
      angles[i] = std::asin(std::clamp(sine, -1., 1.));
    }
    section.x[kAngles + i] = angles[i] * formula_.radian;
  }
  for (int lean = 0; lean < 4; ++lean) {
    double own[2];
    for (int i = 0; i < 2; ++i) own[i] = angles[i] * GetSide(lean, i) * (Params == 1 && formula_.least[i] < 0 ? -1 : 1);
    formula_.EvalExcess(own, lengths, section.excess);
    section.rests[lean] = formula_.Mix(section.excess);
  }
}

// `known`: a support whose place is given, or none, -1.
template <int Params>
void VekDraftSectionSearch<Params>::AddThrough(const double* onSurface, int known, const double* place,
                                               Sections& sections) const {
  Section section{};
  std::copy_n(onSurface, 2, section.x + kPlace);
  const VekMathVector point = formula_.sides.EvalPoint(2, section.x);
  std::vector<Place> places[2];
  for (const int i : {0, 1}) {
    if (i == known)
      places[i] = {{place[0], place[Params - 1]}};
    else
      places[i] = FindPartners(i, point);
  }
  for (const Place& first : places[0])
    for (const Place& second : places[1]) {
      std::copy_n(first.begin(), Params, section.x), std::copy_n(second.begin(), Params, section.x + Params);
      Complete(section);
      bool isAllowed = true;  // lines to far parts of a support are too flat
      for (int i = 0; i < 2; ++i)
        isAllowed = isAllowed && std::fabs(section.x[kAngles + i]) < (GetLargest(i) + kBesideLargest) * formula_.radian;
      if (isAllowed) sections.push_back(section);
    }
}

template <int Params>
typename VekDraftSectionSearch<Params>::Sections VekDraftSectionSearch<Params>::FindFromSupport(
    int support, const double* place, const VekMathVector& way) const {
  Sections sections;
  if (way.Norm() == 0) return sections;
  const VekMathVector from = formula_.sides[support].EvalPoint(place);
  int least = 0;
  for (int k = 1; k < 3; ++k)
    if (std::fabs(way[k]) < std::fabs(way[least])) least = k;
  const VekMathVector across = way ^ VekMathVector(least == 0, least == 1, least == 2), beside = way ^ across;
  std::vector<Place> places;
  FindZerosOnSurface(
      formula_.sides[2], GetParts(2),
      [&]<class Real>(const VekPlace<Real>& there, Real* f) {
        const VekTriple<Real> arm = there.P - VekMakeTriple<Real>(from);
        f[0] = arm * VekMakeTriple<Real>(across), f[1] = arm * VekMakeTriple<Real>(beside);
      },
      [](const VekSurfaceParts::Bound&) { return true; }, places);
  for (const Place& onSurface : places) AddThrough(onSurface.data(), support, place, sections);
  return sections;
}

template <int Params>
typename VekDraftSectionSearch<Params>::Sections VekDraftSectionSearch<Params>::FindFromSurface(
    const double* place) const {
  Sections sections;
  AddThrough(place, -1, nullptr, sections);
  return sections;
}

// --- Neighbours

// Reports where the open condition changes its sign between two places. Sections belong together when they are nearest
// to each other.
template <int Params>
std::vector<double> VekDraftSectionSearch<Params>::Compare(const Sections& before, const Sections& now, int held,
                                                           const Report& report) const {
  std::vector<double> peaks;
  if (before.empty()) return peaks;
  const bool isOnSurface = held >= kPlace && held < kAngles;
  constexpr int kLeans = Params == 1 ? 4 : 1;
  const Neighbours neighbours(before);
  Sections middle;
  std::optional<Neighbours> middles;
  for (const Section& section : now) {
    int changes = 0;
    for (int lean = 0; lean < kLeans; ++lean) changes += neighbours.HasOtherSign(section, lean);
    const bool mayRise =
        Params == 2 && !formula_.isMaster && section.rests[0] < 0 && std::max(section.excess[0], section.excess[1]) > 0;
    if (changes == 0 && !mayRise) continue;
    const Section* ends[] = {&neighbours.Find(section), &section};
    if (const std::optional<double> peak = mayRise ? FindPeak(*ends[0], *ends[1]) : std::nullopt)
      peaks.push_back(*peak);
    for (int lean = 0; lean < kLeans; ++lean) {
      const Section* pair[] = {ends[0], ends[1]};
      if ((pair[0]->rests[lean] < 0) == (pair[1]->rests[lean] < 0) || (formula_.isMaster && lean > 1)) continue;
      if (isOnSurface) {
        if (!middles) middle = FindHalfway(*pair[0], *pair[1]), middles.emplace(middle);
        if (!middle.empty() && !Halve(*middles, lean, pair)) continue;
      }
      const double rests[] = {pair[0]->rests[lean], pair[1]->rests[lean]}, part = rests[0] / (rests[0] - rests[1]);
      // Between them may lie the start of a ring: the place is on either side of it.
      bool isAcrossStart = false;
      for (const Section* const side : pair) {
        double x[kUnknowns];
        for (int k = 0; k < kUnknowns; ++k) {
          const double from = pair[0]->x[k], to = pair[1]->x[k];
          const bool jumps = k < kAngles && std::fabs(to - from) > 0.5 * (domain_.GetMax(k) - domain_.GetMin(k));
          x[k] = jumps ? side->x[k] : std::lerp(from, to, part);
          isAcrossStart = isAcrossStart || jumps;
        }
        for (int i = 0; i < 2 && Params == 1; ++i)
          x[kAngles + i] = formula_.least[i] < 0 ? -std::fabs(x[kAngles + i]) : std::fabs(x[kAngles + i]);
        report(held, x);
        if (!isAcrossStart) break;
      }
    }
  }
  return peaks;
}

// Where angles share what is needed, the condition may hold only for a short stretch: one angle has not yet fallen to
// its least one, and the other one is over it already. Both change nearly evenly, which shows the peak between.
template <int Params>
std::optional<double> VekDraftSectionSearch<Params>::FindPeak(const Section& a, const Section& b) const {
  const double changes[] = {b.excess[0] - a.excess[0], b.excess[1] - a.excess[1]};
  if (b.rests[0] >= 0 || a.rests[0] >= 0 || changes[0] * changes[1] >= 0) return std::nullopt;
  const double part = -0.5 * (a.excess[0] / changes[0] + a.excess[1] / changes[1]);
  const double atPeak[] = {std::lerp(a.excess[0], b.excess[0], part), std::lerp(a.excess[1], b.excess[1], part)};
  if (part <= 0 || part >= 1 || formula_.Mix(atPeak) <= 0) return std::nullopt;
  return part;
}

template <int Params>
template <class FindSections>
void VekDraftSectionSearch<Params>::CompareOnLine(const Sample& before, const Sample& now, int held,
                                                  const FindSections& findSections, const Report& report) const {
  for (const double part : Compare(before.sections, now.sections, held, report)) {
    const Place peak = {std::lerp(before.place[0], now.place[0], part), std::lerp(before.place[1], now.place[1], part)};
    const Sections sections = findSections(peak.data());
    Compare(before.sections, sections, held, report), Compare(sections, now.sections, held, report);
  }
  // Where drafts from the border of a support begin to pass by, all places that have sections make a corner. A solution
  // may cut it off without meeting a line. The borders of the common surface have lines enough.
  if (Params == 1 || held >= kPlace || before.sections.size() == now.sections.size()) return;
  const double value = before.place[size_t(held % Params)];
  if (value != domain_.GetMin(held) && value != domain_.GetMax(held)) return;
  const bool isMoreBefore = before.sections.size() > now.sections.size();
  const Sample &more = isMoreBefore ? before : now, &less = isMoreBefore ? now : before;
  Compare(FindLast(more, less.place, findSections), more.sections, held, report);
}

// The last sections on the way to a place that has fewer. None where they end at once.
template <int Params>
template <class FindSections>
typename VekDraftSectionSearch<Params>::Sections VekDraftSectionSearch<Params>::FindLast(
    const Sample& from, const Place& to, const FindSections& findSections) const {
  constexpr int kHalvings = 5;  // of a step: solutions in what is left of it are crumbs
  Sections last;
  Place inside = from.place, outside = to;
  for (int step = 0; step < kHalvings; ++step) {
    const Place middle = {std::midpoint(inside[0], outside[0]), std::midpoint(inside[1], outside[1])};
    Sections sections = findSections(middle.data());
    const bool isInside = sections.size() >= from.sections.size();
    (isInside ? inside : outside) = middle;
    if (isInside) last = std::move(sections);
  }
  return last;
}

template <int Params>
VekDraftSectionSearch<Params>::Neighbours::Neighbours(const Sections& sections) : sections_(sections) {
  constexpr size_t kMany = 20;
  for (const Section& section : sections)
    for (int lean = 0; lean < 4; ++lean) hasSign_[lean][section.rests[lean] < 0] = true;
  if (sections.size() < kMany) return;
  double widest = -1;
  for (int i = 0; i < 3; ++i) {
    for (const Section& section : sections) boxes_[i].AddInside(VekMathPoint() + section.points[i]);
    VekMathPoint low, high;
    boxes_[i].GetLow(low), boxes_[i].GetHigh(high);
    if (const double width = low.DistanceTo(high); width > widest) widest = width, sorted_ = i;
  }
  std::vector<VekMathBox> places;
  for (const Section& section : sections) {
    const VekMathPoint place = VekMathPoint() + section.points[sorted_];
    places.emplace_back(place, place);
  }
  tree_.emplace(places);
}

// Of equal ones the first. On a grid many have one contact in common: all three count.
template <int Params>
const typename VekDraftSectionSearch<Params>::Section& VekDraftSectionSearch<Params>::Neighbours::Find(
    const Section& to) const {
  constexpr double kRounding = 1e-12;
  double others = 0;  // at least as far away are the other contacts
  for (int i = 0; tree_ && i < 3; ++i)
    if (i != sorted_) others += boxes_[i].SquareDistanceTo(VekMathPoint() + to.points[i]);
  double least = HUGE_VAL, reach = HUGE_VAL;
  size_t nearest = 0;
  const auto compare = [&](size_t i) {
    double square = 0;
    for (int k = 0; k < 3; ++k) square += (sections_[i].points[k] - to.points[k]).SquareNorm();
    if (square < least || (square == least && i < nearest)) least = square, nearest = i;
    reach = least - others + kRounding * least;
    return true;
  };
  if (tree_)
    tree_->VisitNear(VekMathPoint() + to.points[sorted_], 0, tree_->GetSize() - 1, reach,
                     [&](int i) { return compare(size_t(i)); });
  else
    for (size_t i = 0; i < sections_.size(); ++i) compare(i);
  return sections_[nearest];
}

template <int Params>
typename VekDraftSectionSearch<Params>::Sections VekDraftSectionSearch<Params>::FindHalfway(const Section& a,
                                                                                            const Section& b) const {
  const double place[] = {(a.x[kPlace] + b.x[kPlace]) / 2, (a.x[kPlace + 1] + b.x[kPlace + 1]) / 2};
  return FindFromSurface(place);
}

// Replaces one of two sections by one halfway between them, so that the condition still changes its sign. False where
// it leaps: then the two do not belong together, and no solution is there.
template <int Params>
bool VekDraftSectionSearch<Params>::Halve(const Neighbours& middle, int lean, const Section** pair) {
  constexpr double kMostLeft = 0.8;  // of the change between both: a half where the condition is even
  const double rests[] = {pair[0]->rests[lean], pair[1]->rests[lean]};
  const Section& half = middle.Find(*pair[std::fabs(rests[0]) < std::fabs(rests[1]) ? 0 : 1]);
  const int replaced = (half.rests[lean] < 0) == (rests[0] < 0) ? 0 : 1;
  pair[replaced] = &half;
  return std::fabs(half.rests[lean] - rests[1 - replaced]) <= kMostLeft * std::fabs(rests[0] - rests[1]);
}

template <int Params>
double VekDraftSectionSearch<Params>::GetLargest(int draft) const {
  return std::max(std::fabs(domain_.GetMin(kAngles + draft)), std::fabs(domain_.GetMax(kAngles + draft))) /
         formula_.radian;
}

// Where an angle is near its minimum the places are closer together.
template <int Params>
std::vector<double> VekDraftSectionSearch<Params>::GetAngles(int draft) const {
  constexpr double kBeside = 1e-4, kLeastOver = 1e-3, kMostOver = 0.25;
  constexpr int kAnglesAtLeast = 10;
  const double least = std::fabs(formula_.least[draft]);
  if (formula_.isMaster && draft == 0) return {least - kBeside, least + kBeside};  // the sign changes there
  std::vector<double> angles;
  for (int k = 0; k <= kAnglesAtLeast; ++k) {
    const double part = double(k) / kAnglesAtLeast;
    angles.push_back(GetLargest(draft) * part * part);
  }
  // Two sections share what is needed: in one of them this draft has nearly the least angle, in the other one nearly
  // all that is over.
  for (double over = kMostOver * GetLargest(draft); over > kLeastOver; over *= 0.5) angles.push_back(least + over);
  angles.push_back(least);
  std::sort(angles.begin(), angles.end());
  return angles;
}

// Null where there is no draft.
template <int Params>
VekMathVector VekDraftSectionSearch<Params>::GetWay(int support, const double* place, double angle) const {
  const VekMathVector& direction = formula_.directions[support];
  if constexpr (Params == 2) {
    const VekMathVector normal = formula_.sides[support].EvalNormal(place),
                        way = normal * (normal * direction) - direction;
    const double length = way.Norm();
    return length > 1e-6 ? way / length : VekMathVector(0, 0, 0);
  } else {
    // A plane that holds the tangent and makes the angle with the direction; the way is its steepest one.
    VekMathVector c[2];
    formula_.sides[support].EvalCurve(*place, c, 1);
    const VekMathVector tangent = c[1] / c[1].Norm(), level = tangent ^ direction;
    const double square = level.SquareNorm(), sine = std::sin(angle), room = square - sine * sine;
    if (!(room > 0)) return {0, 0, 0};
    const VekMathVector normal = level * (std::sqrt(room) / square) + (level ^ tangent) * (sine / square);
    return (normal * sine - direction) / std::cos(angle);
  }
}

template <int Params>
bool VekDraftSectionSearch<Params>::MayLeaveFrom(int support, const double* place) const {
  const double cosine = formula_.sides[support].EvalNormal(place) * formula_.directions[support];
  return std::asin(std::min(1., std::fabs(cosine))) < GetLargest(support) + kBesideLargest;
}

// Where a support has less than its least angle, the condition is negative on all sections.
template <int Params>
bool VekDraftSectionSearch<Params>::MayHold(int unknown, const double* place) const {
  const int support = unknown / Params;
  if (Params == 1 || support > 1 || (formula_.isMaster && support == 1)) return true;
  const double over = formula_.sides[support].EvalNormalToBlend(place) * formula_.directions[support] -
                      std::sin(formula_.least[support]);
  return formula_.least[support] < 0 ? over <= 0 : over >= 0;
}

template <int Params>
template <class FindSections>
void VekDraftSectionSearch<Params>::SearchGrid(const Line& first, const Line& second, const FindSections& findSections,
                                               const Report& report) const {
  const size_t rows = first.values.size(), columns = second.values.size();
  const auto locate = [&](size_t i, size_t j) { return Place{first.values[i], second.values[j]}; };
  std::vector<bool> mayHold;
  for (size_t i = 0; i < rows; ++i)
    for (size_t j = 0; j < columns; ++j) mayHold.push_back(MayHold(first.unknown, locate(i, j).data()));
  // Places with nothing to compare need no sections, which take nearly all the time.
  const auto mayChange = [&](size_t a, size_t b) { return mayHold[a] || mayHold[b]; };
  std::vector<Sample> line(columns), next(columns);
  for (size_t i = 0; i < rows; ++i) {
    VekMathInterruption::Check();
    for (size_t j = 0; j < columns; ++j) {
      const size_t k = i * columns + j;
      const bool isRowCompared = j > 0 && mayChange(k - 1, k), isColumnCompared = i > 0 && mayChange(k - columns, k);
      next[j] = {locate(i, j), {}};
      if (isRowCompared || isColumnCompared || (j + 1 < columns && mayChange(k, k + 1)) ||
          (i + 1 < rows && mayChange(k, k + columns)))
        next[j].sections = findSections(next[j].place.data());
      if (isRowCompared) CompareOnLine(next[j - 1], next[j], first.unknown, findSections, report);
      if (isColumnCompared) CompareOnLine(line[j], next[j], second.unknown, findSections, report);
    }
    std::swap(line, next);
  }
}

template <int Params>
template <class FindSections>
void VekDraftSectionSearch<Params>::SearchWithBends(int side, const Line& first, const Line& second,
                                                    const FindSections& findSections, const Report& report) const {
  std::map<Place, Sections> known;  // cells share their borders
  const auto findOnce = [&](const double* place) -> const Sections& {
    const auto [found, isNew] = known.try_emplace({place[0], place[1]});
    if (isNew) found->second = findSections(place);
    return found->second;
  };
  SearchGrid(first, second, findOnce, report);
  const size_t spacing = side == 2 ? 3 : 1;  // a place of the common surface costs more
  for (const VekSurfaceParts::Lines& lines :
       GetParts(side).FindBends({first.values, second.values}, kMostTurnOfCell, spacing)) {
    known.erase(known.begin(), known.lower_bound({lines[0].front(), -HUGE_VAL}));  // no cell to come has them
    SearchGrid({first.unknown, lines[0]}, {second.unknown, lines[1]}, findOnce, report);
  }
}

template <int Params>
template <class FindSections>
void VekDraftSectionSearch<Params>::SearchLeastAngle(int support, const Line& first, const Line& second,
                                                     const FindSections& findSections, const Report& report) const {
  constexpr int kHalvings = 12;
  // Parts of a step towards steeper slopes. Where angles share what is needed, each is a little above its least one.
  const std::vector<double> beside = formula_.isMaster ? std::vector{-0.01, 0.01} : std::vector{-0.01, 0.01, 0.1, 0.4};
  const double least = std::sin(formula_.least[support]);
  const Line* const lines[] = {&first, &second};
  for (const int k : {0, 1}) {
    // They are few, so that there may be more lines.
    const int unknown = lines[1 - k]->unknown;
    for (const double across : GetLines(support, 1 - k, steps_[size_t(unknown)])) {
      const auto locate = [&](double t, double* uv) { uv[k] = t, uv[1 - k] = across; };
      const auto isBelow = [&](double t) {
        double uv[2];
        locate(t, uv);
        return formula_.sides[support].EvalNormalToBlend(uv) * formula_.directions[support] < least;
      };
      const std::vector<double>& values = lines[k]->values;
      bool wasBelow = isBelow(values[0]);
      for (size_t i = 1; i < values.size(); ++i) {
        const bool isNowBelow = isBelow(values[i]);
        if (isNowBelow == wasBelow) continue;
        const double low =
            VekBisect<kHalvings>(values[i - 1], values[i], [&](double t) { return isBelow(t) == wasBelow; }).inside;
        wasBelow = isNowBelow;
        Sample before;
        for (const double part : beside) {
          Place uv;
          locate(std::clamp(low + (isNowBelow ? -part : part) * (values[i] - values[i - 1]), values[i - 1], values[i]),
                 uv.data());
          Sample now = {uv, findSections(uv.data())};
          CompareOnLine(before, now, unknown, findSections, report);
          before = std::move(now);
        }
      }
    }
  }
}

template <int Params>
typename VekDraftSectionSearch<Params>::Line VekDraftSectionSearch<Params>::GetGridLine(int support, int k) const {
  const int unknown = formula_.sides.GetParam(support) + k;
  const int steps = steps_[size_t(unknown)], most = kMostLines[Params - 1];
  return {unknown, GetLines(support, k, std::min(steps, std::max(most, steps / kStepsPerLine)))};
}

template <int Params>
void VekDraftSectionSearch<Params>::SearchSupport(int support, const Report& report) const {
  if constexpr (Params == 1) {
    for (const double side : {1., -1.}) {
      const auto findSections = [&](const double* place) {
        return FindFromSupport(support, place, GetWay(support, place, side * place[1]));
      };
      SearchGrid(GetGridLine(support, 0), {kAngles + support, GetAngles(support)}, findSections, report);
    }
  } else {
    const Line lines[] = {GetGridLine(support, 0), GetGridLine(support, 1)};
    const auto findSections = [&](const double* place) {
      return MayLeaveFrom(support, place) ? FindFromSupport(support, place, GetWay(support, place, 0)) : Sections();
    };
    SearchWithBends(support, lines[0], lines[1], findSections, report);
    if (!formula_.isMaster || support == 0) SearchLeastAngle(support, lines[0], lines[1], findSections, report);
  }
}

template <int Params>
void VekDraftSectionSearch<Params>::SearchSurface(const Report& report) const {
  const auto findSections = [this](const double* place) { return FindFromSurface(place); };
  const auto getLine = [&](int unknown) {
    return Line{unknown, VekSpreadEvenly(domain_.GetInterval(unknown), kLinesOnSurface[Params - 1])};
  };
  SearchWithBends(2, getLine(kPlace), getLine(kPlace + 1), findSections, report);
}

template <int Params>
void VekDraftSectionSearch<Params>::SearchBorders(const Report& report) const {
  const auto findSections = [this](const double* place) { return FindFromSurface(place); };
  for (const int held : {kPlace, kPlace + 1})
    for (const double value : {domain_.GetMin(held), domain_.GetMax(held)}) {
      const int along = 2 * kPlace + 1 - held;
      Sample before;
      // A short patch may hold a tab of its own.
      for (const double at :
           VekSpreadOverSide(formula_.sides[2], along - kPlace, domain_.GetInterval(along), steps_[size_t(along)])) {
        Place onSurface;
        onSurface[size_t(held - kPlace)] = value, onSurface[size_t(along - kPlace)] = at;
        Sample now = {onSurface, findSections(onSurface.data())};
        CompareOnLine(before, now, held, findSections, report);
        before = std::move(now);
      }
    }
}

template class VekDraftSectionSearch<1>;
template class VekDraftSectionSearch<2>;
