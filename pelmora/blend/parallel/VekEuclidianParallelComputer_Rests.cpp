// Parallels that shrink to a point, and others that cross these.

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEuclidianParallelComputer.h"
#include "VekFormulaEquation.h"
#include "VekMathMarch.h"
#include "VekPlane.h"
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
  double last = domain_.GetMin(0);
  bool wasPositive = evalBalance(last) > 0;
  for (int i = 1; i <= kSamples; ++i) {
    const double next = std::lerp(domain_.GetMin(0), domain_.GetMax(0), double(i) / kSamples);
    const bool isPositive = evalBalance(next) > 0;
    if (isPositive != wasPositive) {
      double before = last, behind = next;
      for (int k = 0; k < kHalvings; ++k) {
        const double middle = std::midpoint(before, behind);
        ((evalBalance(middle) > 0) == isPositive ? behind : before) = middle;
      }
      crossings.push_back(behind);
    }
    last = next, wasPositive = isPositive;
  }
  return crossings;
}

// In a pole of the surface no march leads there. Elsewhere other parallels may cross such a place, and marches would
// turn off there.
void VekEuclidianParallelComputer::FindRests() {
  if (PassesZero()) return;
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
  FindCircles(features);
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

// Where a whole circle lies at the distance, straight across one place of the guide: this pierces a plane at a right
// angle, or passes through the centre of a ball of that radius.
void VekEuclidianParallelComputer::FindCircles(const VekSurfaceFeatures& features) {
  const VekSurface& surface = *supports_[1].surface->GetBasicSurface();
  const auto [low, high] = GetDistances();
  if (high - low > tolerance_.Resolution()) return;
  if (surface.IsATypeOf(VekPlane::kType)) return FindCirclesInPlane(features);
  const auto* const ball = dynamic_cast<const VekSphere*>(&surface);
  if (ball && std::fabs(ball->GetRadius() - GetReach()) <= tolerance_.Resolution()) FindCirclesOfBall(features);
}

void VekEuclidianParallelComputer::FindCirclesInPlane(const VekSurfaceFeatures& features) {
  constexpr int kSamples = 64, kHalvings = 50;
  const double middle[2] = {domain_.GetInterval(1).Middle(), domain_.GetInterval(2).Middle()};
  const VekMathVector place = sides_[1].EvalPoint(middle), normal = sides_[1].EvalNormal(middle);
  const auto evalHeight = [&](double t) { return (sides_[0].EvalPoint(&t) - place) * normal; };
  const auto addIfUpright = [&](double t) {
    VekMathVector c[2];
    sides_[0].EvalCurve(t, c, 1);
    if ((c[1] ^ normal).Norm() * GetReach() <= tolerance_.Resolution() * c[1].Norm()) AddCircle(features, t);
  };
  double last = domain_.GetMin(0), lastHeight = 0;  // 0: in the plane, which was looked at
  for (int i = 0; i <= kSamples; ++i) {
    const double t = std::lerp(domain_.GetMin(0), domain_.GetMax(0), double(i) / kSamples), height = evalHeight(t);
    const bool isInPlane = std::fabs(height) <= tolerance_.Resolution();
    if (isInPlane) {
      addIfUpright(t);
    } else if (lastHeight * height < 0) {
      double before = last, behind = t;
      for (int k = 0; k < kHalvings; ++k) {
        const double between = std::midpoint(before, behind);
        (evalHeight(between) * height > 0 ? behind : before) = between;
      }
      addIfUpright(behind);
    }
    last = t, lastHeight = isInPlane ? 0 : height;
  }
}

// The normal leads to the centre, on one side or the other: another place of the ball tells on which.
void VekEuclidianParallelComputer::FindCirclesOfBall(const VekSurfaceFeatures& features) {
  const double middle[2] = {domain_.GetInterval(1).Middle(), domain_.GetInterval(2).Middle()};
  const double other[2] = {std::lerp(domain_.GetMin(1), domain_.GetMax(1), 0.3),
                           std::lerp(domain_.GetMin(2), domain_.GetMax(2), 0.2)};
  for (const int side : {1, -1}) {
    const VekMathVector centre = sides_[1].EvalPoint(middle) + sides_[1].EvalNormal(middle) * (side * GetReach());
    if (std::fabs((sides_[1].EvalPoint(other) - centre).Norm() - GetReach()) > tolerance_.Resolution()) continue;
    const double at = VekFindNearest(factory_, configuration_, sides_[0], sides_[0].GetCurve()->GetLimits(), centre);
    if ((sides_[0].EvalPoint(&at) - centre).Norm() <= tolerance_.Resolution()) AddCircle(features, at);
  }
}

// The circle is no parallel. Others cross it where they turn back: beside the centre of curvature, along the binormal.
void VekEuclidianParallelComputer::AddCircle(const VekSurfaceFeatures& features, double at) {
  VekMathVector c[3];
  sides_[0].EvalCurve(at, c, 2);
  const double speed = c[1].SquareNorm();
  const VekMathVector bend = c[2] - c[1] * (c[2] * c[1] / speed), binormal = c[1] ^ c[2];
  const double height = GetReach() * GetReach() - speed * speed / bend.SquareNorm();
  for (const int end : {1, -1}) {
    double uv[2];
    if (height > 0 &&
        FindFoot(c[0] + bend * (speed / bend.SquareNorm()) + binormal * (end * std::sqrt(height) / binormal.Norm()),
                 uv))
      AddCrossings(features, at, uv);
  }
  rests_.push_back({Rest::OfCircle, {}, false, at});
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

// How far from it a parallel is there.
double VekEuclidianParallelComputer::MeasureWay(const Rest& rest, const double* x) const {
  const double onGuide = (sides_[0].EvalPoint(x) - sides_[0].EvalPoint(&rest.at)).Norm();
  if (rest.kind == Rest::OfCircle) return onGuide;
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
}

bool VekEuclidianParallelComputer::IsOn(const VekBlendTrack& track, const double* x) const {
  constexpr double kBeside = 3, kAside = 0.01;  // resolutions; of a step
  const VekMathSetOfPointsND& points = *track.points;
  for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
    if (MeasureMove(x, points[k]) <= tolerance_.Resolution()) return true;
    if (k == 0) continue;
    double along = 0, chord = 0, square = 0, there[3], tangents[2][3];
    for (int c = 0; c < 3; ++c) {
      const double step = points[k][c] - points[k - 1][c];
      along += (x[c] - points[k - 1][c]) * step, chord += step * step;
    }
    if (along <= 0 || along >= chord) continue;
    // Other parallels may run beside.
    VekMathArc arc;
    for (const int i : {0, 1}) track.points->GetVector(k - 1 + i, tangents[i]);
    arc.SetHermite(3, points[k - 1], tangents[0], points[k], tangents[1], std::sqrt(chord));
    arc.Point(arc.Nearest(x), there);
    for (int c = 0; c < 3; ++c) square += std::pow(x[c] - there[c], 2);
    if (square > kAside * kAside * chord) continue;
    if (EvalBetween(points[k - 1], points[k], along / chord, there, tangents[0]) &&
        MeasureMove(x, there) <= kBeside * tolerance_.Resolution())
      return true;
  }
  return false;
}

// How a track that runs along a seam of the surface is seen from there: as it is, and moved in u, in v or in both to
// the other side.
std::vector<std::array<double, 2>> VekEuclidianParallelComputer::FindImages(const VekMathSetOfPointsND& track) const {
  std::vector<std::array<double, 2>> images = {{0, 0}};
  for (const size_t k : {size_t(0), size_t(1)}) {
    const int unknown = int(k) + 1;
    const double low = domain_.GetMin(unknown), high = domain_.GetMax(unknown),
                 step = track[0][unknown] < std::midpoint(low, high) ? high - low : low - high,
                 border = step > 0 ? low : high;
    bool isOnSeam = true;
    for (int i = 0; i < track.GetNumberOfPoints() && isOnSeam; ++i) {
      double x[3];
      track.GetPoint(i, x), x[unknown] += step;
      isOnSeam = std::fabs(track[i][unknown] - border) <= tolerance_.Epsg() &&
                 MeasureMove(x, track[i]) <= tolerance_.Resolution();
    }
    for (size_t i = 0, count = images.size(); i < count && isOnSeam; ++i)
      images.push_back(images[i]), images.back()[k] = step;
  }
  return images;
}

// A march may run through what another one has found up to a crossing, or to a border that it just touches. What runs
// along a seam is found on both sides of it.
void VekEuclidianParallelComputer::RemoveTwins() {
  const auto isPart = [this](const VekBlendTrack& track, const VekBlendTrack& other) {
    const VekMathSetOfPointsND& points = *track.points;
    const int last = points.GetNumberOfPoints() - 1;
    const std::vector<std::array<double, 2>> images = FindImages(points);
    return last > 1 && std::any_of(images.begin(), images.end(), [&](const std::array<double, 2>& image) {
             for (const int k : {0, last, last / 2, last / 3, 2 * last / 3}) {
               const double x[3] = {points[k][0], points[k][1] + image[0], points[k][2] + image[1]};
               if (!IsOn(other, x)) return false;
             }
             return true;
           });
  };
  for (size_t i = tracks_.size(); i-- > 0;)
    for (size_t j = 0; j < tracks_.size(); ++j)
      if (j != i && isPart(tracks_[i], tracks_[j])) {
        tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
        break;
      }
}

void VekEuclidianParallelComputer::AddRests() {
  for (const Rest& rest : rests_) {
    if (rest.kind == Rest::OfCircle || rest.kind == Rest::AtCrossing) continue;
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
