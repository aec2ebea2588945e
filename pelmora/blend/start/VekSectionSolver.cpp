#include "VekSectionSolver.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekBisect.h"
#include "VekBlendSides.h"
#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekConstantFilletEquation.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekSectionSearch.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"

constexpr int kMostBorders = 3;  // over which one place is moved

VekSectionSolver::VekSectionSolver(VekSoftwareConfiguration* configuration, VekConnectEquation& equation,
                                   const VekBlendSides& sides, const VekSectionKind& kind,
                                   const VekTolerance& tolerance)
    : configuration_(configuration),
      equation_(equation),
      sides_(sides),
      kind_(kind),
      tolerance_(tolerance),
      dimension_(equation.GetNumberOfUnknowns()) {}

bool VekSectionSolver::Visit(const VekMathIntervalND& domain, const Use& use) const {
  constexpr size_t kMostParts = 64;
  constexpr int kSample = 8;  // of the places in vain, one of so many tells whether the supports touch there
  const std::vector<VekMathIntervalND> parts = CutAtCreases(domain);
  if (parts.size() > kMostParts) return false;
  VekSectionSearch search(&sides_[0], parts, 2 * kind_.reach, kind_.mayHold, kind_.patience);
  const bool hasSpine = sides_.GetNumber() > 2;
  VekMathSetOfPointsND others(dimension_);
  const auto findPart = [&](const double* x) {
    return std::find_if(parts.begin(), parts.end() - 1, [&](const VekMathIntervalND& some) {
      for (int k = 0; k < 4; ++k)
        if (x[k] < some.GetMin(k) || x[k] > some.GetMax(k)) return false;
      return true;
    });
  };
  int inVain = 0;
  for (double x[kVekUnknowns]; search.Next(x);) {
    auto part = findPart(x);
    double from[kVekUnknowns];
    std::copy_n(x, 4, from);
    kind_.complete(x);
    std::copy(x + 4, x + std::max(dimension_, 4), from + 4);  // the place on a spine, which the ball keeps
    const bool isElsewhere = hasSpine && KeepOnSpine(search, x);
    if (search.GetPartBesideTurn()) StandOnSpine(search, domain, x);
    const auto tellTouch = [&] {
      if (++inVain % kSample == 0 && LeadsToTouch(*part, from)) search.CountTouches(kSample);
    };
    if (!Converge(*part, x)) {
      tellTouch();
      search.CutFurther();
      continue;
    }
    const bool isAtTouch = IsAtTouch(x);
    if (isAtTouch) search.CountTouches(1);
    if (!search.IsBeside(x) || (isElsewhere && !IsBesideSpine(x))) continue;
    if (TurnBack(domain, x)) part = findPart(x);
    double found[kVekUnknowns];
    std::copy_n(x, dimension_, found);
    const bool isInside = MoveInside(*part, x);
    if (isInside) AddOtherEntry(*part, found, x, others);
    bool isSection = (isInside || IsBeside(domain, x)) && use(x, search);
    if (!isSection && kind_.turnRound(x)) isSection = Converge(*part, x) && MoveInside(*part, x) && use(x, search);
    if (!isSection && !isAtTouch) tellTouch();
    if (!isSection || search.MayHoldMore()) search.CutFurther();
  }
  for (int k = 0; k < others.GetNumberOfPoints(); ++k) use(others[k], search);
  return !search.IsExhausted();
}

// A solution that was reached over the seam of a closed surface lies inside, too. Returns whether it was.
bool VekSectionSolver::TurnBack(const VekMathIntervalND& domain, double* x) const {
  bool isTurned = false;
  for (int k = 0; k < 4; ++k) {
    const VekSurface& surface = *sides_[k / 2].GetSurface();
    const VekMathInterval range = domain.GetInterval(k);
    const double period = k % 2 == 0 ? surface.GetPeriodU() : surface.GetPeriodV();
    const double turned = x[k] < range.GetMin() ? x[k] + period : x[k] - period;
    if (range.Contains(x[k], tolerance_.Epsg()) || !range.Contains(turned)) continue;
    x[k] = turned, isTurned = true;
  }
  return isTurned;
}

// Least steps onto a solution near x.
bool VekSectionSolver::Converge(const VekMathIntervalND& domain, double* x, const VekMathInterval* surroundings,
                                int held) const {
  constexpr int kMostSteps = 15;
  constexpr double kLeastPart = 1e-7, kFarthest = 1;  // of the domain
  double lengths[kVekUnknowns], f[kVekUnknowns], columns[kVekUnknowns * kVekUnknowns], right[kVekUnknowns],
      move[kVekUnknowns];
  sides_.FindSpeeds(x, dimension_, lengths);
  VekMathNxNFullMatrix J(dimension_);
  for (int step = 0; step < kMostSteps; ++step) {
    equation_.Eval(x, f, &J);
    double square = 0;
    for (int i = 0; i + 1 < dimension_; ++i) {
      square += f[i] * f[i], right[i] = -f[i];
      for (int k = 0; k < dimension_; ++k) columns[i * dimension_ + k] = k == held ? 0 : J.GetCoef(i, k) / lengths[k];
    }
    if (!std::isfinite(square)) return false;
    if (square <= tolerance_.SquareEpsg()) return true;
    VekMathLeastNorm(dimension_ - 1, dimension_, columns, right, move, kLeastPart);
    for (int k = 0; k < dimension_; ++k) {
      const VekMathInterval range = domain.GetInterval(k);
      const double most = kFarthest * range.Length();
      if (k < sides_.GetNumberOfParams())
        x[k] = std::clamp(x[k] + move[k] / lengths[k], range.GetMin() - most, range.GetMax() + most);
      else
        x[k] += move[k];
    }
    for (int k = 0; surroundings && k < sides_.GetNumberOfParams(); ++k)
      if (!surroundings[k].Contains(x[k])) return false;
  }
  return false;
}

// A blend that just leaves over a border comes back on the other side of the place beyond it. `inside`: where it does
// on one side.
void VekSectionSolver::AddOtherEntry(const VekMathIntervalND& domain, const double* beyond, const double* inside,
                                     VekMathSetOfPointsND& entries) const {
  for (int k = 0; k < dimension_; ++k) {
    if (domain.GetInterval(k).Contains(beyond[k], tolerance_.Epsg())) continue;
    int nearest;
    double y[kVekUnknowns];
    for (int c = 0; c < dimension_; ++c) y[c] = 2 * beyond[c] - inside[c];
    if (MoveOntoBorder(domain, k, y) && domain.ContainsPoint(y, tolerance_.Epsg()) &&
        entries.DistanceMin(y, nearest) > tolerance_.Epsg())
      entries.AddPoint(y);
  }
}

// A solution beyond a border may belong to a blend that enters there. False: it stays as it is.
bool VekSectionSolver::MoveInside(const VekMathIntervalND& domain, double* x) const {
  double y[kVekUnknowns];
  std::copy_n(x, dimension_, y);
  for (int tries = 0; !domain.ContainsPoint(y, tolerance_.Epsg()); ++tries) {
    if (tries == kMostBorders) return false;
    if (!MoveOntoBorder(domain, FindFarthest(domain, y), y)) return false;
  }
  std::copy_n(y, dimension_, x);
  return true;
}

// The unknown that is beyond its borders most.
int VekSectionSolver::FindFarthest(const VekMathIntervalND& domain, const double* x) const {
  int farthest = 0;
  double most = 0;
  for (int k = 0; k < dimension_; ++k) {
    const VekMathInterval range = domain.GetInterval(k);
    const double beyond = std::max(range.GetMin() - x[k], x[k] - range.GetMax()) / range.Length();
    if (beyond > most) most = beyond, farthest = k;
  }
  return farthest;
}

// Three times as long in each unknown.
VekMathIntervalND VekSectionSolver::GetSurroundings(const VekMathIntervalND& domain) const {
  VekMathIntervalND around = domain;
  for (int k = 0; k < dimension_; ++k) {
    const VekMathInterval own = domain.GetInterval(k);
    around.SetMin(k, own.GetMin() - own.Length()), around.SetMax(k, own.GetMax() + own.Length());
  }
  return around;
}

// Onto the one that an unknown is beyond, or nearer to.
bool VekSectionSolver::MoveOntoBorder(const VekMathIntervalND& domain, int unknown, double* x) const {
  const VekMathInterval range = domain.GetInterval(unknown);
  x[unknown] = x[unknown] < std::midpoint(range.GetMin(), range.GetMax()) ? range.GetMin() : range.GetMax();
  return VekBlendStartSystem(configuration_, equation_, unknown, x[unknown], tolerance_)
      .Reconverge(GetSurroundings(domain), x);
}

// Whether x lies outside by less than the resolution.
bool VekSectionSolver::IsBeside(const VekMathIntervalND& domain, const double* x) const {
  double speeds[kVekUnknowns];
  sides_.FindSpeeds(x, dimension_, speeds);
  for (int k = 0; k < dimension_; ++k)
    if (std::max(domain.GetMin(k) - x[k], x[k] - domain.GetMax(k)) * speeds[k] > tolerance_.Resolution()) return false;
  return !domain.ContainsPoint(x, tolerance_.Epsg());
}

// The parts of a domain between the creases of both surfaces; the domain itself without any. They stand a hair beside
// these.
std::vector<VekMathIntervalND> VekSectionSolver::CutAtCreases(const VekMathIntervalND& domain) const {
  const double aside = 10 * tolerance_.Epsg();
  std::vector<VekMathIntervalND> parts = {domain};
  for (int i = 0; i < 2; ++i) {
    const int param = 2 * i;
    const VekSurface& surface = *sides_[i].GetSurface();
    const VekSurLimits limits(domain.GetMin(param), domain.GetMin(param + 1), domain.GetMax(param),
                              domain.GetMax(param + 1), surface.GetParamReference());
    for (const VekCrease& crease : VekSurfaceFeatures(surface, limits).FindCreasesOfNormal(kind_.reach))
      for (size_t k = 0, count = parts.size(); k < count; ++k) {
        const int unknown = param + crease.k;
        if (parts[k].GetMin(unknown) > crease.value - aside || parts[k].GetMax(unknown) < crease.value + aside)
          continue;
        parts.push_back(parts[k]);
        parts[k].SetMax(unknown, crease.value - aside), parts.back().SetMin(unknown, crease.value + aside);
      }
  }
  return parts;
}

// Moves the section to the part of the spine that the search treats, when that is not the nearest one. Returns whether
// the contacts could follow.
bool VekSectionSolver::KeepOnSpine(const VekSectionSearch& search, double* x) const {
  double place = x[4], y[kVekUnknowns];
  search.KeepOnSpine(place);
  if (place == x[4]) return false;
  std::copy_n(x, dimension_, y);
  search.MoveContacts(sides_[2].EvalPoint(&place) - sides_[2].EvalPoint(x + 4), y);
  kind_.complete(y);
  const bool isNearer = std::fabs(y[4] - place) < std::fabs(x[4] - place);
  if (isNearer) std::copy_n(y, dimension_, x);
  x[4] = place;
  return isNearer;
}

// Moves the contacts to where they belong to their place of the spine: where a size varies quickly along it, steps in
// all unknowns would lead to another place. Beyond a border, it moves on to where they come inside. In a part of the
// spine on which no size turns back, that lies between the place and an end.
void VekSectionSolver::StandOnSpine(const VekSectionSearch& search, const VekMathIntervalND& domain, double* x) const {
  constexpr int kHalvings = 20;
  constexpr double kInside = 1e-3;  // of the part: at its very end the size may jump, and no blend begins there
  const VekMathIntervalND around = GetSurroundings(domain);
  const auto stand = [&](double place, double* y) {
    y[4] = place;
    return Converge(around, y, nullptr, 4) && around.ContainsPoint(y);
  };
  const VekMathInterval part = *search.GetPartBesideTurn();
  const double ends[2] = {part.GetMin() + kInside * part.Length(), part.GetMax() - kInside * part.Length()};
  double y[kVekUnknowns], inside[kVekUnknowns];
  const auto standFromHere = [&](double place) {
    std::copy_n(x, dimension_, y);
    return stand(place, y);
  };
  if (!standFromHere(x[4])) {
    // The size may be too large for the surroundings there, but not at an end of the part.
    std::copy_n(x, dimension_, y);
    if (Converge(domain, y) || (!standFromHere(ends[0]) && !standFromHere(ends[1]))) return;
  }
  std::copy_n(y, dimension_, x);
  for (int tries = 0; !domain.ContainsPoint(y, tolerance_.Epsg()); ++tries) {
    if (tries == kMostBorders) return;
    const int k = FindFarthest(domain, y);
    const bool isHigh = y[k] > domain.GetMax(k);
    const auto standInside = [&](double place) {
      double z[kVekUnknowns];
      std::copy_n(y, dimension_, z);
      if (!stand(place, z) || (isHigh ? z[k] > domain.GetMax(k) : z[k] < domain.GetMin(k))) return false;
      std::copy_n(z, dimension_, inside);
      return true;
    };
    const double* const end = std::find_if(ends, ends + 2, standInside);
    if (end == ends + 2) return;
    // One step onto the border mostly leads there, too.
    const double part = ((isHigh ? domain.GetMax(k) : domain.GetMin(k)) - y[k]) / (inside[k] - y[k]);
    double crossing[kVekUnknowns];
    for (int c = 0; c < dimension_; ++c) crossing[c] = std::lerp(y[c], inside[c], part);
    if (MoveOntoBorder(domain, k, crossing) && (crossing[4] - *end) * (crossing[4] - y[4]) <= 0)
      std::copy_n(crossing, dimension_, inside);
    else
      VekBisect<kHalvings>(*end, y[4], standInside);
    std::copy_n(inside, dimension_, y);
  }
  if (search.IsBeside(y)) std::copy_n(y, dimension_, x);
}

// Whether both contacts are one, but for what rounding makes of a double root.
bool VekSectionSolver::IsAtTouch(const double* x) const {
  constexpr double kNear = 1e-2;  // of the reach
  return (sides_.EvalPoint(0, x) - sides_.EvalPoint(1, x)).Norm() <= kNear * kind_.reach;
}

// Whether least steps lead a ball to such a place. Sections that keep their contacts apart don't get there themselves.
bool VekSectionSolver::LeadsToTouch(const VekMathIntervalND& domain, double* x) const {
  VekConstantFilletEquation ball(configuration_, &sides_[0], kind_.reach, tolerance_);
  return VekSectionSolver(configuration_, ball, sides_, kind_, tolerance_).Converge(domain, x) && IsAtTouch(x);
}

// Whether no other place of the spine is much nearer to the section. A pass of a spine that comes back again and again
// has no blend where it has moved so far away.
bool VekSectionSolver::IsBesideSpine(const double* x) const {
  const VekMathVector middle = (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5;
  double nearest[kVekUnknowns];
  std::copy_n(x, dimension_, nearest);
  kind_.complete(nearest);
  return (sides_.EvalPoint(2, x) - middle).Norm() <= (sides_.EvalPoint(2, nearest) - middle).Norm() + kind_.reach;
}
