// Parallels that shrink to a point, and others that cross these.

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEuclidianParallelComputer.h"
#include "VekFormulaEquation.h"
#include "VekSphere.h"
#include "VekSpinePlaces.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"

bool VekEuclidianParallelComputer::IsResting(const double* uv) const {
  constexpr int kSamples = 16;
  for (int i = 0; i <= kSamples; ++i) {
    VekMathVector c[2];
    const double x[3] = {std::lerp(domain_.GetMin(0), domain_.GetMax(0), double(i) / kSamples), uv[0], uv[1]};
    sides_[0].EvalCurve(x[0], c, 1);
    if (!(MeasureGap(x) <= tolerance_.Resolution()) ||
        !(std::fabs((sides_[1].EvalPoint(uv) - c[0]) * c[1]) <= tolerance_.Resolution() * c[1].Norm()))
      return false;
  }
  return true;
}

// Where on the guide other parallels cross one that rests in the centre of a circle: only if the circle's plane holds
// the surface's normal there. The curvature across that plane decides.
std::vector<double> VekEuclidianParallelComputer::FindCrossings(const Rest& rest) const {
  constexpr int kSamples = 64, kHalvings = 50;
  VekBlendContact there;
  sides_[1].Eval(rest.uv, true, there);
  const auto evalBalance = [&](double t) {
    VekMathVector c[2];
    sides_[0].EvalCurve(t, c, 1);
    const VekMathVector arm = there.P - c[0], along = c[1] * (1 / c[1].Norm()), normal = arm ^ along,
                        across = normal * (1 / normal.Norm()), inPlane = there.N ^ across;
    const double uu = there.Pu * there.Pu, uv = there.Pu * there.Pv, vv = there.Pv * there.Pv, u = there.Pu * across,
                 v = there.Pv * across, square = uu * vv - uv * uv;
    const VekMathVector turn = there.Nu * ((u * vv - v * uv) / square) + there.Nv * ((v * uu - u * uv) / square);
    return along * inPlane -
           turn * across * ((arm * there.N) * (along * inPlane) - (arm * inPlane) * (along * there.N));
  };
  std::vector<double> crossings;
  for (int i = 0; i < kSamples; ++i) {
    double low = std::lerp(domain_.GetMin(0), domain_.GetMax(0), double(i) / kSamples),
           high = std::lerp(domain_.GetMin(0), domain_.GetMax(0), double(i + 1) / kSamples);
    const bool isPositive = evalBalance(low) > 0;
    if ((evalBalance(high) > 0) == isPositive) continue;
    for (int k = 0; k < kHalvings; ++k) {
      const double middle = 0.5 * (low + high);
      ((evalBalance(middle) > 0) == isPositive ? low : high) = middle;
    }
    crossings.push_back(high);
  }
  return crossings;
}

// In a pole of the surface no march leads there. Elsewhere other parallels may cross such a place, and marches would
// turn off there.
void VekEuclidianParallelComputer::FindRests() {
  const VekSurface& surface = *supports_[1].surface;
  const VekSurLimits limits = supports_[1].GetSurLimits();
  const VekSurfaceFeatures features(surface, limits);
  for (const int k : {0, 1})
    for (const bool isHigh : {false, true}) {
      if (!features.IsPole(k, isHigh)) continue;
      Rest pole{Rest::InPole, {domain_.GetInterval(1).Middle(), domain_.GetInterval(2).Middle()}};
      pole.uv[k] = isHigh ? domain_.GetMax(k + 1) : domain_.GetMin(k + 1);
      if (IsResting(pole.uv)) rests_.push_back(pole);
    }
  // Crossings are single. Where the distance just reaches, a whole line is singular.
  constexpr double kSingle = 5;  // moments
  const VekMathSetOfPointsND found = branchings_;
  branchings_.Reset();
  for (int k = 0; k < found.GetNumberOfPoints(); ++k) {
    const double* const x = found[k];
    const Rest crossing{Rest::AtCrossing, {x[1], x[2]}, true, x[0]};
    bool isSingle = IsSolution(x);
    for (int i = 0; i < found.GetNumberOfPoints() && isSingle; ++i) {
      const double way = MeasureWay(crossing, found[i]);
      isSingle = way <= tolerance_.Resolution() || way > kSingle * GetMoment();
    }
    if (!isSingle) continue;
    rests_.push_back(crossing);
    AddCrossings(features, x[0], crossing.uv);
  }
  FindCentre(features);
  FindBall(features);
}

// The guide is a circle whose centre lies on the surface.
void VekEuclidianParallelComputer::FindCentre(const VekSurfaceFeatures& features) {
  VekMathVector c[3];
  sides_[0].EvalCurve(domain_.GetInterval(0).Middle(), c, 2);
  const VekMathVector bend = c[2] - c[1] * (c[2] * c[1] / c[1].SquareNorm()), normal = c[1] ^ bend;
  Rest centre{Rest::InCentre, {}};
  if (!(bend.Norm() * GetReach() > tolerance_.Epsg() * c[1].SquareNorm()) ||
      !FindFoot(c[0] + bend * (c[1].SquareNorm() / bend.SquareNorm()), centre.uv) || !IsResting(centre.uv) ||
      std::any_of(rests_.begin(), rests_.end(),
                  [&](const Rest& pole) { return features.IsSamePoint(pole.uv, centre.uv); }))
    return;
  centre.isOnBothSides =
      GetReach() * std::fabs(sides_[1].EvalNormal(centre.uv) * normal) <= tolerance_.Resolution() * normal.Norm();
  if (centre.isOnBothSides)
    for (const double t : FindCrossings(centre)) AddCrossings(features, t, centre.uv);
  rests_.push_back(centre);
}

// The guide passes through the centre of a ball of that radius: there a whole circle lies at the distance, which is no
// parallel. Others cross it where they turn back.
void VekEuclidianParallelComputer::FindBall(const VekSurfaceFeatures& features) {
  const VekSurface& surface = *supports_[1].surface;
  const auto [low, high] = GetDistances();
  const double middle[2] = {domain_.GetInterval(1).Middle(), domain_.GetInterval(2).Middle()};
  if (!surface.GetBasicSurface()->IsATypeOf(VekSphere::kType) || high - low > tolerance_.Resolution()) return;
  for (const int side : {1, -1}) {
    const VekMathVector centre = sides_[1].EvalPoint(middle) + sides_[1].EvalNormal(middle) * (side * GetReach());
    Rest ball{Rest::OfBall, {}};
    ball.at = VekFindNearest(factory_, configuration_, sides_[0], sides_[0].GetCurve()->GetLimits(), centre);
    const double other[2] = {std::lerp(domain_.GetMin(1), domain_.GetMax(1), 0.3),
                             std::lerp(domain_.GetMin(2), domain_.GetMax(2), 0.2)};
    VekMathVector c[3];
    sides_[0].EvalCurve(ball.at, c, 2);
    if ((c[0] - centre).Norm() > tolerance_.Resolution() ||
        std::fabs((sides_[1].EvalPoint(other) - centre).Norm() - GetReach()) > tolerance_.Resolution())
      continue;
    // From there to the centre of curvature, and along the binormal.
    const double speed = c[1].SquareNorm();
    const VekMathVector bend = c[2] - c[1] * (c[2] * c[1] / speed), binormal = c[1] ^ c[2];
    const double height = GetReach() * GetReach() - speed * speed / bend.SquareNorm();
    for (const int end : {1, -1}) {
      double uv[2];
      if (height > 0 &&
          FindFoot(centre + bend * (speed / bend.SquareNorm()) + binormal * (end * std::sqrt(height) / binormal.Norm()),
                   uv))
        AddCrossings(features, ball.at, uv);
    }
    rests_.push_back(ball);
  }
}

bool VekEuclidianParallelComputer::FindFoot(const VekMathVector& place, double* uv) const {
  VekSurParam foot;
  if (!supports_[1].surface->InvertPoint(VekMathPoint() + place, supports_[1].GetSurLimits(), foot)) return false;
  foot.GetParams(uv[0], uv[1]);
  return true;
}

// On both sides of a seam, and at both ends of a closed guide.
void VekEuclidianParallelComputer::AddCrossings(const VekSurfaceFeatures& features, double t, const double* uv) {
  std::vector<std::array<double, 2>> images = {{uv[0], uv[1]}};
  for (const int k : {0, 1})
    for (size_t i = 0, count = images.size(); i < count && features.IsClosed(k); ++i) {
      std::array<double, 2> image = images[i];
      const double low = domain_.GetMin(k + 1), high = domain_.GetMax(k + 1);
      image[size_t(k)] = image[size_t(k)] - low < high - image[size_t(k)] ? high : low;
      if (features.IsSamePoint(image.data(), images[i].data())) images.push_back(image);
    }
  std::vector<double> places = {t};
  for (const double end : {domain_.GetMin(0), domain_.GetMax(0)})
    if (std::fabs(end - t) > GetMoment() &&
        (sides_[0].EvalPoint(&end) - sides_[0].EvalPoint(&t)).Norm() <= tolerance_.Resolution())
      places.push_back(end);
  for (const double place : places)
    for (const std::array<double, 2>& image : images)
      branchings_.AddPoint(std::array{place, image[0], image[1]}.data());
}

double VekEuclidianParallelComputer::MeasureToChord(const VekMathVector& place, const VekMathVector& from,
                                                    const VekMathVector& to) {
  const VekMathVector way = place - from, step = to - from;
  const double part = step.SquareNorm() > 0 ? std::clamp(way * step / step.SquareNorm(), 0., 1.) : 0;
  return (way - step * part).Norm();
}

// How far from it a parallel is there.
double VekEuclidianParallelComputer::MeasureWay(const Rest& rest, const double* x) const {
  const double onGuide = (sides_[0].EvalPoint(x) - sides_[0].EvalPoint(&rest.at)).Norm();
  if (rest.kind == Rest::OfBall) return onGuide;
  const double onSurface = (sides_[1].EvalPoint(x + 1) - sides_[1].EvalPoint(rest.uv)).Norm();
  return rest.kind == Rest::AtCrossing ? std::hypot(onGuide, onSurface) : onSurface;
}

namespace {

// (t, u, v): the place rests.
struct Still {
  static constexpr int kUnknowns = 3;
  double u, v;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    f[0] = x[1] - Real(u), f[1] = x[2] - Real(v);
  }
};

}  // namespace

// Beside a parallel at rest marches turn off, and all is noise.
void VekEuclidianParallelComputer::LeaveRests() {
  for (const Rest& rest : rests_) {
    if (rest.kind == Rest::InPole) continue;
    const auto evalRoom = [&, near = GetMoment()](const double* x) {
      const double way = MeasureWay(rest, x);
      return way * way / near - near;
    };
    CutWhere(evalRoom);
    std::erase_if(tracks_, [&](const VekBlendTrack& track) {
      const int k = track.points->GetNumberOfPoints() / 2;
      double middle[3];
      for (int c = 0; c < 3; ++c) middle[c] = 0.5 * ((*track.points)[k - 1][c] + (*track.points)[k][c]);
      return evalRoom(middle) < 0;
    });
  }
}

// The tracks that were cut there end where they cross it.
void VekEuclidianParallelComputer::ReachRests() {
  constexpr double kBesideCut = 1.1;
  for (const Rest& rest : rests_)
    for (const VekBlendTrack& track : tracks_)
      for (const bool isEnd : {false, true}) {
        VekMathSetOfPointsNDWithVectors& points = *track.points;
        const int last = isEnd ? points.GetNumberOfPoints() - 1 : 0;
        if (rest.kind == Rest::InPole || MeasureWay(rest, points[last]) > kBesideCut * GetMoment()) continue;
        double crossing[3], known[3], way[3], product = 0, least = std::numeric_limits<double>::infinity();
        for (int k = 0; k < branchings_.GetNumberOfPoints(); ++k) {
          double square = 0;
          for (int c = 0; c < 3; ++c) square += std::pow(branchings_[k][c] - points[last][c], 2);
          if (square < least && MeasureWay(rest, branchings_[k]) <= tolerance_.Resolution())
            least = square, branchings_.GetPoint(k, crossing);
        }
        if (least == 0 || std::isinf(least)) continue;
        // As on a circle: the tangents at both ends make the same angle with the chord.
        points.GetVector(last, known);
        for (int c = 0; c < 3; ++c) product += known[c] * (crossing[c] - points[last][c]);
        for (int c = 0; c < 3; ++c) way[c] = 2 * product / least * (crossing[c] - points[last][c]) - known[c];
        points.InsertPointWithVector(crossing, way, isEnd ? last + 1 : 0);
      }
  if (!rests_.empty()) RemoveTwins();
}

// A march that passed by one may have run through what another one ended at.
void VekEuclidianParallelComputer::RemoveTwins() {
  const auto getMiddle = [this](const VekBlendTrack& track, bool isNext) {
    return sides_[1].EvalPoint((*track.points)[track.points->GetNumberOfPoints() / 2 - !isNext] + 1);
  };
  const auto isTwin = [&](const VekBlendTrack& track, const VekBlendTrack& other) {
    const VekMathSetOfPointsND &a = *track.points, &b = *other.points;
    const int last[2] = {a.GetNumberOfPoints() - 1, b.GetNumberOfPoints() - 1};
    const auto areSame = [&](const double* x, const double* y) {
      return (sides_[0].EvalPoint(x) - sides_[0].EvalPoint(y)).Norm() <= GetMoment() &&
             (sides_[1].EvalPoint(x + 1) - sides_[1].EvalPoint(y + 1)).Norm() <= GetMoment();
    };
    if (!areSame(a[0], b[0]) || !areSame(a[last[0]], b[last[1]])) return false;
    const VekMathVector place = (getMiddle(track, false) + getMiddle(track, true)) * 0.5;
    for (int k = 1; k <= last[1]; ++k)
      if (MeasureToChord(place, sides_[1].EvalPoint(b[k - 1] + 1), sides_[1].EvalPoint(b[k] + 1)) <= GetMoment())
        return true;
    return false;
  };
  for (size_t i = tracks_.size(); i-- > 1;)
    if (std::any_of(tracks_.begin(), tracks_.begin() + static_cast<std::ptrdiff_t>(i),
                    [&](const VekBlendTrack& other) { return isTwin(tracks_[i], other); }))
      tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
}

void VekEuclidianParallelComputer::AddRests() {
  for (const Rest& rest : rests_) {
    if (rest.kind == Rest::OfBall || rest.kind == Rest::AtCrossing) continue;
    constexpr double kWay[3] = {1, 0, 0};
    double x[3] = {domain_.GetInterval(0).Middle(), rest.uv[0], rest.uv[1]};
    if (!rest.isOnBothSides && !IsOnWantedSide(x)) continue;
    VekBlendTrack& track = tracks_.emplace_back();
    track.configuration = VekBlendSecondRests;
    track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
    for (const double t : {domain_.GetMin(0), domain_.GetMax(0)}) x[0] = t, track.points->AddPointWithVector(x, kWay);
    track.equation =
        std::make_shared<VekFormulaEquation<Still>>(configuration_, tolerance_, Still{rest.uv[0], rest.uv[1]});
  }
}
