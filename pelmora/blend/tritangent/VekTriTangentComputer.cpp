#include "VekTriTangentComputer.h"

#include <algorithm>
#include <cmath>

#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekGeoFactory.h"
#include "VekMathInterruption.h"
#include "VekSectionSolver.h"
#include "VekSideSamples.h"
#include "VekStartTest.h"
#include "VekTolerance.h"
#include "VekTriTangentSearch.h"

double VekTriTangentComputer::GetReach() const {
  const VekMathSetOfPointsND* const known =
      tracks_.empty() || !tracks_.front().points ? &starts_ : tracks_.front().points.get();
  return known->GetNumberOfPoints() > 0 ? (*known)[0][kRadius] : tolerance_.Scale();
}

void VekTriTangentComputer::SetupDomain() {
  VekConnectComputer::SetupDomain();
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    domain->SetInterval(kRadius, {tolerance_.Resolution(), factory_->GetMaxRadius()});
}

// The plane of the section contains the second support's normal, and leans as much towards the first as towards the
// third.
double VekTriTangentComputer::MeasureFromSection(const double* x, const VekMathVector& place) const {
  const auto normal = [&](int i) { return sides_[i].EvalNormalToBlend(x + 2 * i); };
  const VekMathVector along = normal(1) ^ (normal(0) - normal(2));
  return (place - sides_.EvalPoint(1, x)) * along / along.Norm();
}

// The radius is that of the circle through the contacts.
void VekTriTangentComputer::CompleteUnknowns(double* x) const {
  const VekMathVector middle = sides_.EvalPoint(1, x);
  const VekMathVector a = sides_.EvalPoint(0, x) - middle, b = sides_.EvalPoint(2, x) - middle;
  x[kRadius] = a.Norm() * b.Norm() * (a - b).Norm() / (2 * (a ^ b).Norm());
}

// A ball that touches its supports at only two places stands still.
bool VekTriTangentComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  int moving = 0;
  for (int i = 0; i < 3; ++i) {
    const VekMathVector first = sides_.EvalPoint(i, track[0]);
    int k = 1;
    while (k < track.GetNumberOfPoints() && (sides_.EvalPoint(i, track[k]) - first).Norm() <= tolerance_.Resolution())
      ++k;
    moving += k < track.GetNumberOfPoints();
  }
  return moving > 1 && VekConnectComputer::CheckLength(track);
}

// Where the outer supports touch, a march may end in the very place, and no section is there. Nor is there a fillet
// where the ball cuts into a support all along.
void VekTriTangentComputer::FinishTracks() {
  const auto measure = [this](const double* x) {
    double allowed;
    system_->EvalConstraint(x, allowed);
    return allowed;
  };
  CutWhere(measure);
  std::vector<bool> areUnwanted;
  for (const VekBlendTrack& track : tracks_) {
    double least = 0;
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k) least = std::min(least, measure((*track.points)[k]));
    areUnwanted.push_back(least < -tolerance_.Resolution() || !IsClearSomewhere(*track.points));
  }
  RemoveTracks(areUnwanted);
}

// The least radius at which a ball on the place, tangent to its surface, touches the samples, and where it does.
static double GrowBall(const VekSideSamples::Place& place, const VekSideSamples& samples, const double*& at) {
  double least = INFINITY;
  for (const VekSideSamples::Place& other : samples.places) {
    const VekMathVector way = other.P - place.P;
    const double up = way * place.N, radius = up > 0 ? way.SquareNorm() / (2 * up) : INFINITY;
    if (radius < least) least = radius, at = other.param;
  }
  return least;
}

// Whether the section's circle, turned to a ball, stays clear of the samples of each support. Where a support leans
// across the section, the ball reaches below it by an amount that follows from the angle.
bool VekTriTangentComputer::IsClear(const double* x) const {
  constexpr double kHair = 1e-3;
  const double radius = x[kRadius];
  const VekMathVector centre = sides_.EvalPoint(1, x) + sides_[1].EvalNormal(x + 2) * (sides_[1].GetSide() * radius);
  for (int i = 0; i < 3; ++i) {
    const double height = (centre - sides_.EvalPoint(i, x)) * sides_[i].EvalNormalToBlend(x + 2 * i) - kHair * radius;
    for (const VekSideSamples::Place& place : samples_[size_t(i)].places)
      if (height > 0 && (place.P - centre).SquareNorm() < height * height) return false;
  }
  return true;
}

// Fillets from starts of the caller are always wanted.
bool VekTriTangentComputer::IsClearSomewhere(const VekMathSetOfPointsND& track) const {
  if (samples_.empty() || IsClear(track[0])) return true;
  double x[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns];
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) {
    if (IsClear(track[k])) return true;
    for (const double part : {0.25, 0.5, 0.75})
      if (EvalBetween(track[k - 1], track[k], part, x, tangent) && IsClear(x)) return true;
  }
  return false;
}

// Samples of endless planes and similar surfaces are too far apart. The search is limited to the surroundings of the
// smallest support.
VekMathIntervalND VekTriTangentComputer::FindSurroundings(const VekMathIntervalND& domain) const {
  constexpr int kSamples = 6;
  constexpr double kEndless = 30, kAround = 2;  // sizes of the smallest one
  VekMathVector middles[3];
  double sizes[3];
  for (int i = 0; i < 3; ++i) {
    const VekSideSamples samples(sides_, i, domain, std::vector<int>(size_t(dimension_), kSamples));
    for (const VekSideSamples::Place& place : samples.places) middles[i] += place.P / double(samples.places.size());
    sizes[i] = 0;
    for (const VekSideSamples::Place& place : samples.places)
      sizes[i] = std::max(sizes[i], (place.P - middles[i]).Norm());
  }
  const size_t least = size_t(std::min_element(sizes, sizes + 3) - sizes);
  VekMathIntervalND around = domain;
  for (int i = 0; i < 3; ++i)
    for (int k = 2 * i; k < 2 * i + 2 && sizes[i] > kEndless * sizes[least]; ++k) {
      double x[VekMathImplicitSystem::kMaxUnknowns] = {};
      for (int c = 2 * i; c < 2 * i + 2; ++c) x[c] = domain.GetInterval(c).Middle();
      const VekMathVector from = sides_.EvalPoint(i, x);
      const double middle = x[k], step = domain.GetInterval(k).Length() / 4;
      x[k] = middle + step;
      const VekMathVector way = (sides_.EvalPoint(i, x) - from) / step;
      x[k] = middle - step;
      const bool isStraight = (from - sides_.EvalPoint(i, x) - way * step).Norm() <= sizes[least];
      if (!isStraight || !(way.SquareNorm() > 0)) continue;
      const double at = middle + (middles[least] - from) * way / way.SquareNorm(),
                   reach = kAround * sizes[least] / way.Norm();
      if (at + reach <= domain.GetMin(k) || at - reach >= domain.GetMax(k)) continue;
      around.SetInterval(k, {std::max(domain.GetMin(k), at - reach), std::min(domain.GetMax(k), at + reach)});
    }
  return around;
}

void VekTriTangentComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr int kSamples = 23;  // lines inside then lie on no symmetry of a part, where supports often touch
  const VekMathIntervalND around = FindSurroundings(domain);
  samples_.clear();
  for (int i = 0; i < 3; ++i) samples_.emplace_back(sides_, i, around, std::vector<int>(size_t(dimension_), kSamples));
  const std::array<std::vector<VekMathVector>, 3> obstacles = FindObstacles();
  VekTriTangentSearch search(sides_, domain, TellArm(), obstacles.data());
  const VekSectionKind kind = {};
  const VekSectionSolver solver(configuration_, *system_, sides_, kind, tolerance_);
  for (double x[VekMathImplicitSystem::kMaxUnknowns]; search.Next(x);) {
    CompleteUnknowns(x);
    if (solver.Converge(domain, x) && solver.MoveInside(domain, x) && IsGoodStart(x) &&
        GetStartTest().HasDirection(x) && !starts.IsContaining(x, tolerance_.Epsg()))
      starts.AddPoint(x), KeepStart(kBySystems, x);
  }
  if (search.IsExhausted()) GuessStarts(domain, starts);
}

// Returns a few places that the ball that touches a support must not cut into: those of the outer supports, and of the
// middle one where the ball touches that, too. They lie as symmetrically as the samples.
std::array<std::vector<VekMathVector>, 3> VekTriTangentComputer::FindObstacles() const {
  constexpr int kSteps = 7;
  const bool isBall = !TellArm();
  std::array<std::vector<VekMathVector>, 3> obstacles;
  for (size_t i = 0; i < 3; ++i)
    for (size_t other = 0; other < 3; ++other) {
      const auto& [places, columns] = samples_[other];
      const int rows = static_cast<int>(places.size()) / columns;
      if (!isBall && i != other && (i == 1 || other == 1)) continue;
      for (int k = 0; k <= kSteps; ++k)
        for (int n = 0; n <= kSteps; ++n) {
          const long row = std::lround(1. * k * (rows - 1) / kSteps),
                     column = std::lround(1. * n * (columns - 1) / kSteps);
          obstacles[i].push_back(places[size_t(row * columns + column)].P);
        }
    }
  return obstacles;
}

// Moves places on seams to the other side of them, but for the unknown `given`. Returns false when there are none.
bool VekTriTangentComputer::CrossSeams(const VekMathIntervalND& domain, int given, double* x) const {
  bool isMoved = false;
  for (int k = 0; k < kRadius; ++k) {
    const double former = x[k], low = domain.GetMin(k), high = domain.GetMax(k);
    if (k == given || std::min(former - low, high - former) > tolerance_.Epsg()) continue;
    const VekMathVector place = sides_.EvalPoint(k / 2, x);
    x[k] = former - low < high - former ? high : low;
    const bool isSeam = (sides_.EvalPoint(k / 2, x) - place).Norm() <= tolerance_.Resolution();
    if (!isSeam) x[k] = former;
    isMoved = isMoved || isSeam;
  }
  return isMoved;
}

// From each support a ball grows until it touches both others. Between neighbouring places with different first
// contacts there is one where the ball touches both at once.
void VekTriTangentComputer::GuessStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  struct Ball {
    double x[VekMathImplicitSystem::kMaxUnknowns];
    double gap;  // between both radii; not a number where it misses a support
  };
  for (int own = 0; own < 3; ++own) {
    VekMathInterruption::Check();
    std::vector<Ball> balls;
    for (const VekSideSamples::Place& place : samples_[size_t(own)].places) {
      Ball ball = {};
      double radii[2];
      std::copy_n(place.param, 2, ball.x + 2 * own);
      for (int i = 0; i < 2; ++i) {
        const int other = (own + 1 + i) % 3;
        const double* at = nullptr;
        radii[i] = GrowBall(place, samples_[size_t(other)], at);
        if (at) std::copy_n(at, 2, ball.x + 2 * other);
      }
      ball.x[kRadius] = 0.5 * (radii[0] + radii[1]);
      ball.gap = std::isfinite(ball.x[kRadius]) ? radii[0] - radii[1] : NAN;
      balls.push_back(ball);
    }
    const auto search = [&](const Ball& a, const Ball& b, int given) {
      if (!(a.gap * b.gap <= 0)) return;
      double x[VekMathImplicitSystem::kMaxUnknowns];
      std::copy_n(std::fabs(a.gap) < std::fabs(b.gap) ? a.x : b.x, dimension_, x);
      const auto converge = [&] {
        return VekBlendStartSystem(configuration_, *system_, given, x[given], tolerance_).Reconverge(domain, x);
      };
      if ((!converge() && !(CrossSeams(domain, given, x) && converge())) || !IsGoodStart(x) || !IsClear(x) ||
          starts.IsContaining(x, tolerance_.Epsg()))
        return;
      starts.AddPoint(x), KeepStart(kBySystems, x);
    };
    const size_t columns = size_t(samples_[size_t(own)].columns);
    for (size_t k = 0; k < balls.size(); ++k) {
      if ((k + 1) % columns != 0) search(balls[k], balls[k + 1], 2 * own);
      if (k + columns < balls.size()) search(balls[k], balls[k + columns], 2 * own + 1);
    }
  }
}
