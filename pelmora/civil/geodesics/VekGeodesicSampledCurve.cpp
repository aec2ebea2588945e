#include "VekGeodesicSampledCurve.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekCrvContAnalysis.h"
#include "VekFactoryTools.h"
#include "VekGeodesicDifferentialSystem.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekSeamLeap.h"
#include "VekSmoothEdge.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/framework/VekFrFOpeInputError.h"

// The curve by its ratio, in the chart. The end of a geodesic moves across it, as fast as its neighbours part.
class VekGeodesicSampledCurve::Function : public VekMathVectorialFunctionX {
 public:
  Function(const VekGeodesicSampledCurve& curve, const VekSurLimits& limits, const VekGeodesicChart& chart,
           const VekTolerance& tolerance)
      : VekMathVectorialFunctionX(nullptr, 2, tolerance),
        curve_(curve),
        limits_(limits),
        features_(*curve.surface_, limits),
        chart_(chart),
        isCreased_(curve.surface_->GetContinuityAcrossPatches() == 0) {}

  // Returns false where the geodesic ends before, the place where it does and how much is left of it.
  bool TryEval(double ratio, double* f, double* df, VekMathVector* velocity = nullptr, double* rest = nullptr) const {
    constexpr int kMostIdle = 100;  // seams crossed one after the other without a way between them
    Shot shot = curve_.Aim(ratio);
    shot.start = VekBringInside(*curve_.surface_, limits_, shot.start);
    double left = curve_.distance_;
    const VekGeodesicPath::Options options{1e-5 * _TolObject->Resolution(), false};
    VekGeodesicPath::End end;
    VekMathSetOfPointsND nodes(1);
    for (int turn = 0, idle = 0; idle < kMostIdle; ++turn) {
      const std::unique_ptr<VekGeodesicPath> path = VekGeodesicPath::Shoot(
          chart_, shot.start, shot.direction, left, &shot.neighbour, options, *_TolObject, nullptr);
      if (!path && turn == 0 && CrossSeam(shot)) continue;
      if (!path) return false;
      path->GetNodes(nodes);
      steps_ += static_cast<size_t>(nodes.GetNumberOfPoints());
      end = path->GetEnd(), left -= end.length;
      idle = end.length > _TolObject->Resolution() ? 0 : idle + 1;
      shot = {end.param, end.tangent, end.neighbour};
      if (left <= _TolObject->Epsg() || !CrossSeam(shot)) break;
    }
    const VekMathVector away = end.left * end.neighbour.apart;
    if (f) f[0] = end.xy[0], f[1] = end.xy[1];
    if (velocity) *velocity = away;
    if (rest) *rest = left;
    VekGeodesicChart::Jet jet;
    if (df && chart_.Eval(end.xy, jet)) VekGeodesicChart::Resolve(jet, away, df);
    return left <= _TolObject->Epsg();
  }
  size_t GetSteps() const { return steps_; }  // of all geodesics shot until now
  void SetRange(double low, double high) { _Domain = VekMathInterval(low, high); }

  // A place of the curve in the chart, and how it changes with the ratio.
  struct Look {
    double at;
    double xy[2], way[2];
  };
  // Where a polynomial through the outer places leads through the middle one, no geodesic is shot again. The stretches
  // are learned in their order.
  bool Learn(const Look& first, const Look& middle, const Look& last) {
    constexpr double kClose = 1;  // resolutions; through all three places it is much closer
    const double range = last.at - first.at;
    double off[2], apart = 0;
    for (int k = 0; k < 2; ++k) {
      off[k] = 0.5 * (first.xy[k] + last.xy[k]) + range * (first.way[k] - last.way[k]) / 8 - middle.xy[k];
      const double led = range * (first.way[k] + 4 * middle.way[k] + last.way[k]) / 6;
      apart = std::max({apart, std::fabs(off[k]), std::fabs(first.xy[k] + led - last.xy[k])});
    }
    if (!(std::hypot(off[0], off[1]) <= kClose * _TolObject->Resolution())) return false;
    // It may turn at the border of a patch, wherever between the places: one of both tests tells. Where it does,
    // shorter stretches fit no better; a large curve that does not is soon smooth enough.
    constexpr double kSmooth = 0.05, kShort = 1000;  // resolutions
    if (isCreased_ && apart > kSmooth * _TolObject->Resolution() &&
        !(IsOnSamePatch(first, middle) && IsOnSamePatch(middle, last)))
      return std::hypot(last.xy[0] - first.xy[0], last.xy[1] - first.xy[1]) <= kShort * _TolObject->Resolution();
    // Over a short way, the smallest error of a place would be a sharp bend: there the ways alone tell the shape.
    constexpr double kExact = 1e-4;  // resolutions
    double from[2], to[2];
    for (int k = 0; k < 2; ++k) {
      from[k] = middle.xy[k] - range * (5 * first.way[k] + 8 * middle.way[k] - last.way[k]) / 24;
      to[k] = middle.xy[k] + range * (5 * last.way[k] + 8 * middle.way[k] - first.way[k]) / 24;
    }
    const auto isThere = [this](const double* xy, const Look& look) {
      return std::hypot(xy[0] - look.xy[0], xy[1] - look.xy[1]) <= kExact * _TolObject->Resolution();
    };
    const bool byWays = isThere(from, first) && isThere(to, last);
    Stretch stretch{first.at, last.at, {}};
    for (int k = 0; k < 2; ++k) {
      double* const c = stretch.terms[k];
      const Look* const looks[] = {&first, &middle, &last};
      for (int i = 0; i < 6; ++i) c[i] = looks[i / 2]->xy[k];
      if (byWays) c[0] = c[1] = from[k], c[4] = c[5] = to[k];
      for (int order = 1; order < 6; ++order)
        for (int i = 5; i >= order; --i) {
          const double width = kNodes[i] - kNodes[i - order];
          c[i] = width > 0 ? (c[i] - c[i - 1]) / width : range * looks[i / 2]->way[k];
        }
    }
    stretches_.push_back(stretch);
    return true;
  }

  void Eval(const double& t, double* f) const override { Eval(t, f, nullptr, nullptr); }
  void Eval(const double& t, double* f, double* df) const override { Eval(t, f, df, nullptr); }
  void Eval(const double& t, double* f, double* df, double* d2f) const override {
    const auto known = std::upper_bound(stretches_.begin(), stretches_.end(), t,
                                        [](double at, const Stretch& stretch) { return at < stretch.start; });
    if (known != stretches_.begin() && t <= known[-1].end) return known[-1].Eval(t, f, df, d2f);
    VekMathVector way, last, next;
    TryEval(t, f, df, &way);
    if (!d2f) return;
    constexpr double kStep = 1e-6;
    double a = std::fmax(t - kStep, _Domain.GetMin()), b = std::fmin(t + kStep, _Domain.GetMax());
    double before[2] = {0, 0}, after[2] = {0, 0};
    TryEval(a, nullptr, before, &last);
    TryEval(b, nullptr, after, &next);
    // Where the derivatives of the surface leap, a curve that goes straight on in space turns in the chart.
    const auto hasTurned = [&](const double* there, const VekMathVector& wayThere) {
      constexpr double kTurn = 1e-3;
      return std::hypot(there[0] - df[0], there[1] - df[1]) > kTurn * std::hypot(df[0], df[1]) &&
             (wayThere - way).Norm() < kTurn * way.Norm();
    };
    if (hasTurned(before, last)) a = t, std::copy_n(df, 2, before);
    if (hasTurned(after, next)) b = t, std::copy_n(df, 2, after);
    for (int i = 0; i < 2; ++i) d2f[i] = b > a ? (after[i] - before[i]) / (b - a) : 0;
  }

 private:
  // Continues a shot on the other side of the seam on which it starts, as over a crease. Returns false on other
  // borders.
  bool CrossSeam(Shot& shot) const {
    using System = VekGeodesicDifferentialSystem;
    double low[2], high[2], here[2];
    chart_.GetDomain(low, high), chart_.FromParam(shot.start, here);
    for (int k = 0; k < 2; ++k) {
      const bool isHigh = high[k] - here[k] < here[k] - low[k];
      const double gap = std::fabs(here[k] - (isHigh ? high : low)[k]);
      if (gap > _TolObject->Resolution() || chart_.IsPole(k, isHigh)) continue;
      double border[2] = {here[0], here[1]}, there[2] = {here[0], here[1]}, leap[2];
      border[k] = (isHigh ? high : low)[k], there[k] = (isHigh ? low : high)[k];
      if (!features_.IsClosed(k) &&
          !VekFindSeamLeap(*curve_.surface_, chart_.ToParam(border), chart_.ToParam(there), leap))
        continue;
      VekGeodesicChart::Jet from, to;
      if (!chart_.Eval(here, from) || !chart_.Eval(there, to)) continue;
      const System system(chart_, System::kWithNeighbours, *_TolObject, nullptr);
      double Y[System::kWithNeighbours] = {there[0],
                                           there[1],
                                           from.Sx * shot.direction,
                                           from.Sy * shot.direction,
                                           shot.neighbour.apart,
                                           shot.neighbour.parting};
      system.Cross(from, to, k == 0, Y);
      shot = {chart_.ToParam(there), System::GetTangent(to, Y), {Y[4], Y[5]}};
      return true;
    }
    return false;
  }

  bool IsOnSamePatch(const Look& a, const Look& b) const {
    const VekSurParam from = chart_.ToParam(a.xy), to = chart_.ToParam(b.xy);
    return from.GetPatchU() == to.GetPatchU() && from.GetPatchV() == to.GetPatchV();
  }

  static constexpr double kNodes[] = {0, 0, 0.5, 0.5, 1, 1};
  struct Stretch {
    double start, end;
    double terms[2][6];  // of Newton's form over the nodes

    void Eval(double t, double* f, double* df, double* d2f) const {
      const double range = end - start, s = (t - start) / range;
      for (int k = 0; k < 2; ++k) {
        double value = terms[k][5], slope = 0, bend = 0;
        for (int i = 4; i >= 0; --i) {
          bend = bend * (s - kNodes[i]) + 2 * slope;
          slope = slope * (s - kNodes[i]) + value;
          value = value * (s - kNodes[i]) + terms[k][i];
        }
        if (f) f[k] = value;
        if (df) df[k] = slope / range;
        if (d2f) d2f[k] = bend / (range * range);
      }
    }
  };

  const VekGeodesicSampledCurve& curve_;
  const VekSurLimits limits_;
  const VekSurfaceFeatures features_;
  const VekGeodesicChart& chart_;
  const bool isCreased_;
  mutable size_t steps_ = 0;
  std::vector<Stretch> stretches_;
};

// Looks along the curve, more closely where it bends or ends, and follows the stretches that it finds.
class VekGeodesicSampledCurve::Tracer {
 public:
  Tracer(const VekGeodesicSampledCurve& curve, const VekSurLimits& limits, const VekGeodesicChart& chart,
         const VekTolerance& tolerance)
      : curve_(curve),
        chart_(chart),
        tolerance_(tolerance),
        function_(curve, limits, chart, tolerance),
        places_(curve.ChoosePlaces()) {
    double low[2], high[2];
    chart.GetDomain(low, high);
    for (int k = 0; k < 2; ++k) widths_[k] = high[k] - low[k];
  }

  void Run(Results& results) {
    LookAlong();
    // The stretches on which there are places. Where geodesics part at a crease, slivers are left between the leaps.
    size_t start = 0;
    double length = 0;
    for (size_t i = 0; i <= samples_.size(); ++i) {
      const bool isThere = i < samples_.size() && samples_[i].isThere, wasThere = i > 0 && samples_[i - 1].isThere;
      if (isThere && !wasThere) start = i, length = 0;
      if (isThere && wasThere) length += samples_[i].point.DistanceTo(samples_[i - 1].point);
      if (!isThere && wasThere && length > tolerance_.Resolution()) FollowStretch(start, i - 1, results);
      if (i < samples_.size() && samples_[i].isLost) AddMissing(results);
    }
  }

 private:
  struct Sample : Function::Look {
    bool isThere;
    bool isLost;  // perhaps there, but not looked for
    double rest;  // of the geodesic, where it ends at the limits; else 0
    VekMathPoint point;
    VekMathVector velocity;  // of the point
  };

  // Where an offset surface turns back, a curve has any speed in the parameters. So it has beside a pole, but goes on.
  bool IsOnTurn(const double* xy) const {
    constexpr double kStill = 1e-3, kBesidePole = 0.01;  // of the surface's speeds; of the domain
    VekGeodesicChart::Jet jet;
    return !chart_.Eval(xy, jet) || (jet.determinant < std::pow(kStill * std::fmax(jet.E, jet.G), 2) &&
                                     !chart_.IsBesidePole(xy, kBesidePole * std::hypot(widths_[0], widths_[1])));
  }

  // Through a pole the curve leaps in the parameters: it ends there, and another one starts.
  bool TryPlace(double at, double* xy, double* way = nullptr, VekMathVector* velocity = nullptr,
                double* rest = nullptr) const {
    return function_.TryEval(at, xy, way, velocity, rest) && !chart_.IsBesidePole(xy, tolerance_.Resolution()) &&
           !IsOnTurn(xy);
  }
  Sample Look(double at) const {
    Sample sample{{at, {0, 0}, {0, 0}}, false, false, 0, {}, {}};
    sample.isThere = TryPlace(at, sample.xy, sample.way, &sample.velocity, &sample.rest);
    if (sample.isThere) sample.point = curve_.surface_->EvalPoint(chart_.ToParam(sample.xy));
    return sample;
  }

  // On closed surfaces neighbours may end on both sides of the seam, as those do that pass a pole on different sides.
  // Those that pass a peak on different sides end where their velocities do not lead.
  bool IsLeap(const Sample& a, const Sample& b) const {
    constexpr double kPart = 0.25;  // of the domain
    const VekMathVector way = (a.velocity + b.velocity) * (0.5 * (b.at - a.at));
    return std::fabs(a.xy[0] - b.xy[0]) > kPart * widths_[0] || std::fabs(a.xy[1] - b.xy[1]) > kPart * widths_[1] ||
           (b.point - a.point - way).Norm() > tolerance_.Resolution();
  }
  bool IsShort(const Sample& a, const Sample& b) const {
    constexpr double kShort = 0.1;  // resolutions
    return (a.velocity.Norm() + b.velocity.Norm()) * 0.5 * (b.at - a.at) <= kShort * tolerance_.Resolution();
  }
  VekBisection FindEdge(const Sample& there, const Sample& gap) const {
    double xy[2];
    return VekBisect(there.at, gap.at, [&](double t) { return TryPlace(t, xy); });
  }
  // Whether all geodesics between two leave the surface before, as their places of exit lie in a row.
  bool IsGap(const Sample& a, const Sample& middle, const Sample& b) const {
    constexpr double kBend = 0.1;                                     // of the way
    if (!(a.rest > 0 && middle.rest > 0 && b.rest > 0)) return true;  // beside a fold
    const double bend = std::hypot(0.5 * (a.xy[0] + b.xy[0]) - middle.xy[0], 0.5 * (a.xy[1] + b.xy[1]) - middle.xy[1]);
    const double least = std::min({a.rest, middle.rest, b.rest}) - std::fabs(0.5 * (a.rest + b.rest) - middle.rest);
    return least > 0 && bend <= kBend * std::hypot(b.xy[0] - a.xy[0], b.xy[1] - a.xy[1]) + tolerance_.Resolution();
  }

  // Behind many hills the length of the curve grows exponentially with the distance. What would take much longer than a
  // minute, or fill the memory, is told as missing.
  bool MayLook() const {
    constexpr size_t kMostSteps = 1 << 26, kMostLooks = 1 << 18, kLooksOfPlace = 400;
    return looks_ < kLooksOfPlace * places_.size() || (looks_ < kMostLooks && function_.GetSteps() < kMostSteps);
  }

  void LookAlong() {
    samples_.push_back(Look(0));
    const std::vector<double> breaks = curve_.FindBreaks();
    auto next = breaks.begin();
    for (const double at : places_) {
      constexpr double kBeside = 1e-9;
      for (; next != breaks.end() && *next < at + kBeside; ++next) {
        const Sample before = Look(*next - kBeside), after = Look(*next + kBeside);
        Add(before);
        if (before.isThere && after.isThere &&
            before.point.DistanceTo(after.point) > std::fmax(tolerance_.Resolution(), VekCornerSine * curve_.distance_))
          AddGap(*next, false);
        samples_.push_back(after);
      }
      if (at > samples_.back().at) Add(Look(at));
    }
  }

  void AddGap(double at, bool isLost) { samples_.push_back({{at, {0, 0}, {0, 0}}, false, isLost, 0, {}, {}}); }

  // Adds what lies between the last sample and the next one, too.
  void Add(const Sample& next) {
    const Sample last = samples_.back();
    if (last.isThere && !next.isThere) {
      const VekBisection edge = FindEdge(last, next);
      if (const Sample end = Look(edge.inside); !IsShort(last, end)) Add(end);
      if (edge.outside < next.at) {
        samples_.push_back(Look(edge.outside));
        return Add(next);
      }
    } else if (!last.isThere && next.isThere) {
      const VekBisection edge = FindEdge(next, last);
      if (edge.outside > last.at) Add(Look(edge.outside));
      if (const Sample start = Look(edge.inside); !IsShort(start, next)) {
        samples_.push_back(start);
        return Add(next);
      }
    } else if (last.isThere && next.isThere) {
      const Sample middle = Look(0.5 * (last.at + next.at));
      const bool isAsFineAsCan = IsShort(last, next) || !(middle.at > last.at && middle.at < next.at);
      if (middle.isThere && function_.Learn(last, middle, next)) {
        samples_.push_back(middle);
      } else if (!isAsFineAsCan && MayLook()) {
        ++looks_;
        Add(middle);
        return Add(next);
      } else if (!isAsFineAsCan || IsLeap(last, next)) {
        AddGap(middle.at, !isAsFineAsCan);
      }
    } else if (last.rest > 0 && next.rest > 0 && !IsShort(last, next)) {
      const Sample middle = Look(0.5 * (last.at + next.at));
      if (middle.isThere || !IsGap(last, middle, next)) {
        if (MayLook() && middle.at > last.at && middle.at < next.at) {
          ++looks_;
          Add(middle);
          return Add(next);
        }
        AddGap(middle.at, true);
      }
    }
    samples_.push_back(next);
  }

  std::unique_ptr<VekGeodesicResultCx8> Interpolate(size_t first, size_t last) {
    VekMathSetOfPointsND nodes(1);
    for (size_t i = first; i <= last; ++i) nodes.AddPoint(&samples_[i].at);
    function_.SetRange(samples_[first].at, samples_[last].at);
    return std::make_unique<VekGeodesicResultCx8>(chart_, function_, nodes, 0.1 * tolerance_.Resolution(), true,
                                                  tolerance_, nullptr);
  }
  static void AddMissing(Results& results) {
    if (results.empty() || results.back()) results.push_back(nullptr);
  }
  void FollowStretch(size_t first, size_t last, Results& results) {
    if (auto result = Interpolate(first, last); result->IsFollowed()) return results.push_back(std::move(result));
    // Right beside a fold of the surface, rounding decides where a geodesic leads: the last resolution is left out.
    const size_t start = first, end = last;
    const auto isBeside = [&](size_t a, size_t b) {
      return samples_[a].point.DistanceTo(samples_[b].point) <= tolerance_.Resolution();
    };
    while (first < last && isBeside(start, first + 1)) ++first;
    while (first < last && isBeside(last - 1, end)) --last;
    if (first < last) FollowInParts(first, last, results);
  }
  // A stretch that can't be followed as one is cut, down to the places that are to blame.
  void FollowInParts(size_t first, size_t last, Results& results) {
    auto result = Interpolate(first, last);
    if (result->IsFollowed())
      results.push_back(std::move(result));
    else if (last - first > 1)
      FollowInParts(first, (first + last) / 2, results), FollowInParts((first + last) / 2, last, results);
    else if (!IsShort(samples_[first], samples_[last]))
      AddMissing(results);
  }

  const VekGeodesicSampledCurve& curve_;
  const VekGeodesicChart& chart_;
  const VekTolerance& tolerance_;
  Function function_;
  const std::vector<double> places_;
  double widths_[2];  // of the domain
  std::vector<Sample> samples_;
  size_t looks_ = 0;
};

void VekGeodesicSampledCurve::Run() {
  VekSurLimits limits;
  surface_->GetLimits(limits);
  const VekGeodesicChart chart(*surface_, limits, Aim(0.5).start);
  Tracer(*this, limits, chart, VekToleranceOf(factory_)).Run(results_);
}

std::vector<double> VekGeodesicSampledCurve::SpreadEvenly(int steps) {
  std::vector<double> places;
  for (int i = 0; i <= steps; ++i) places.push_back(static_cast<double>(i) / steps);
  return places;
}

std::vector<double> VekGeodesicSampledCurve::ChoosePlaces() const { return SpreadEvenly(kLeastPlaces); }

VekListPtrVekPCurve VekGeodesicSampledCurve::GetResult() {
  VekListPtrVekPCurve curves;
  VekGeodesicResultCx8::Diagnostic diagnostic;
  for (const auto& result : results_) {
    VekPCurve* const curve = result ? result->CreatePCurve(factory_, diagnostic) : nullptr;
    if (curve || !result) curves.Append(curve);
  }
  return curves;
}

VekGeodesicCircle::VekGeodesicCircle(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam& centre,
                                     double radius, const VekMathVector* direction, double angle0, double angle1)
    : VekGeodesicSampledCurve(factory, surface, radius), centre_(centre), angle0_(angle0), angle1_(angle1) {
  VekMathVector Su, Sv;
  surface->EvalFirstDeriv(centre, Su, Sv);
  VekSurLimits limits;
  surface->GetLimits(limits);
  const VekGeodesicChart chart(*surface, limits, centre);
  constexpr double kCentre[] = {0, 0};
  const double beside = VekToleranceOf(factory).Epsg();
  const VekMathVector normal = chart.GetNormal(kCentre, beside);
  // In a pole, one of the derivatives has no direction.
  const auto pole = chart.FindPole(kCentre, beside);
  const VekMathVector way = direction ? *direction : pole && pole->k == 1 ? Sv : Su;
  // The part of the direction in the tangent plane, so that equal angles are equal turns.
  first_ = way - normal * (way * normal);
  first_.Normalize();
  second_ = normal ^ first_;
}

VekGeodesicSampledCurve::Shot VekGeodesicCircle::Aim(double ratio) const {
  const double angle = angle0_ + ratio * (angle1_ - angle0_);
  return {centre_, first_ * std::cos(angle) + second_ * std::sin(angle), {0, angle1_ - angle0_}};
}

// On each turn: a circle may leave the surface as often as it goes round.
std::vector<double> VekGeodesicCircle::ChoosePlaces() const {
  constexpr double kHair = 1e-6, kMostTurns = 1e6;  // one turn but for rounding is one; no caller wants more than that
  const double turns = std::ceil(std::fabs(angle1_ - angle0_) / Vek2PI - kHair);
  return SpreadEvenly(kLeastPlaces * static_cast<int>(std::clamp(turns, 1., kMostTurns)));
}

VekGeodesicParallel::VekGeodesicParallel(VekGeoFactory* factory, const VekPCurve* curve, double distance)
    : VekGeodesicSampledCurve(factory, curve->GetSurface(), std::fabs(distance)),
      curve_(curve),
      side_(distance < 0 ? -1 : 1) {}

VekGeodesicSampledCurve::Shot VekGeodesicParallel::Aim(double ratio) const {
  const VekCrvLimits limits = curve_->GetLimits();
  const double low = limits.GetLowParam(), range = limits.GetHighParam() - low;
  const VekCrvParam place = curve_->CreateParam(low + range * ratio);
  Shot shot;
  VekMathVector d1, d2, normal;
  curve_->GetSurParam(place, shot.start);
  curve_->Eval(place, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1, &d2);
  GetSurface().EvalNormal(shot.start, normal);
  const double speed = d1.Norm();
  const VekMathVector left = (normal ^ d1) / speed;
  shot.direction = left * side_;
  // The next geodesic starts ahead, on the right of one that goes to the left, and turns as the curve does.
  shot.neighbour = {-side_ * speed * range, d2 * left / speed * range};
  return shot;
}

// A geodesic turns in its parameters, and not in space, within an arc that is hardly there.
bool VekGeodesicParallel::GoesStraightOn(const VekCrvParam& at) const {
  const VekCrvLimits arc = curve_->GetArcLimits(at.GetArc());
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  if (arc.IsEmpty() ||
      curve_->EvalPoint(arc.GetLow()).DistanceTo(curve_->EvalPoint(arc.GetHigh())) > tolerance.Resolution())
    return false;
  VekMathVector from = curve_->EvalFirstDeriv(arc.GetLow()), to = curve_->EvalFirstDeriv(arc.GetHigh());
  from.Normalize(), to.Normalize();
  return (to - from).Norm() < tolerance.AngularTolerance();
}

// Each arc of a long curve may lead off the surface and back. With fewer arcs than places, all arcs are seen anyway.
std::vector<double> VekGeodesicParallel::ChoosePlaces() const {
  constexpr size_t kOfArc = 4;
  const VekCrvLimits limits = curve_->GetLimits();
  const double low = limits.GetLowParam(), high = limits.GetHighParam();
  std::vector<double> places = VekSpreadOverArcs(curve_, low, high, kLeastPlaces);
  if (places.size() <= kOfArc * kLeastPlaces + 1) return VekGeodesicSampledCurve::ChoosePlaces();
  for (double& place : places) place = (place - low) / (high - low);
  return places;
}

std::vector<double> VekGeodesicParallel::FindBreaks() const {
  const VekCrvLimits limits = curve_->GetLimits();
  VekCrvContAnalysis analysis(curve_, limits);
  analysis.SetOrder(2);  // leaps of the tangent
  analysis.Run();
  std::vector<double> breaks;
  for (int i = 0; i < analysis.GetNumberOfDiscontinuities(); ++i) {
    VekCrvParam at;
    analysis.GetDiscontinuity(i, at);
    if (GoesStraightOn(at)) continue;
    breaks.push_back((at.GetParam() - limits.GetLowParam()) / (limits.GetHighParam() - limits.GetLowParam()));
  }
  return breaks;
}

// --- Factories

template <class Operator>
static VekGeodesicOperator* Finish(std::unique_ptr<Operator> op, VekSkillValue skill) {
  if (skill == VekSkillRunNow) op->Run();
  return op.release();
}

VekGeodesicOperator* CreateGeodesicCircle(VekGeoFactory* factory, const VekSurface* surface, const VekSurParam* centre,
                                          double radius, const VekMathVector* direction, double angle0, double angle1,
                                          VekSkillValue skill) {
  const char* const missing = VekIsMissing(surface)   ? "VekSurface"
                              : !centre               ? "VekSurParam"
                              : VekIsMissing(factory) ? "VekGeoFactory"
                                                      : nullptr;
  if (missing) VekRaiseFrF(VekFrFOpeInputError::NULLPointer, "VekGeodesic", missing);
  return Finish(std::make_unique<VekGeodesicCircle>(factory, surface, *centre, radius, direction, angle0, angle1),
                skill);
}

VekGeodesicOperator* CreateGeodesicParallel(VekGeoFactory* factory, const VekPCurve* curve, double distance,
                                            VekSkillValue skill) {
  const char* const missing = VekIsMissing(curve) ? "VekPCurve" : VekIsMissing(factory) ? "VekGeoFactory" : nullptr;
  if (missing) VekRaiseFrF(VekFrFOpeInputError::NULLPointer, "VekGeodesic", missing);
  return Finish(std::make_unique<VekGeodesicParallel>(factory, curve, distance), skill);
}
