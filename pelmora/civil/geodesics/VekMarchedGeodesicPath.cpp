/*
 * Integrates a geodesic over a surface patch by patch and keeps a sampler for each patch walked,
 * so that it can be evaluated later at a given length. The state holds the place in Y[0] and Y[1],
 * the way multiplied by the metric in Y[2] and Y[3] and, with a neighbour, its distance and the
 * rate of that in Y[4] and Y[5]. Make fills the state, stepping out of a pole first where the
 * start lies beside one, and March carries it on. Eval and GetNodes need a march that succeeded,
 * since they rely on a last stretch.
 */
#include "VekMarchedGeodesicPath.h"

#include <algorithm>
#include <cmath>

#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurface.h"

// The dimension stays for the life of the path: other methods ask system_ for it to learn whether
// a neighbour is carried.
VekMarchedGeodesicPath::VekMarchedGeodesicPath(const VekGeodesicChart& chart, int dimension, const Options& options,
                                               const VekTolerance& tolerance, VekSoftwareConfiguration* configuration)
    : VekGeodesicPath(chart, tolerance, configuration), system_(chart, dimension, tolerance, configuration) {
  system_.SetMarchTolerance(options.stepError);
  if (options.safeLastStep) system_.SetSafeLastStep();
}

std::unique_ptr<VekGeodesicPath> VekMarchedGeodesicPath::Make(const VekGeodesicChart& chart, const VekSurParam& start,
                                                              const VekMathVector& direction, double length,
                                                              const Neighbour* neighbour, const Options& options,
                                                              const VekTolerance& tolerance,
                                                              VekSoftwareConfiguration* configuration) {
  double xy[2], Y[System::kWithNeighbours];
  chart.FromParam(start, xy);
  std::unique_ptr<VekMarchedGeodesicPath> path(new VekMarchedGeodesicPath(
      chart, neighbour ? System::kWithNeighbours : System::kAlone, options, tolerance, configuration));
  // Must come before LeavePole, which reads the distance and scales the parting.
  if (neighbour) Y[4] = neighbour->apart, Y[5] = neighbour->parting;
  // No other way leaves a pole, though one that is not quite a point has a tangent plane.
  VekMathVector ahead = direction;
  if (chart.IsBesidePole(xy, tolerance.Epsg())) {
    VekGeodesicChart::Jet jet;
    if (!path->LeavePole(direction, xy, Y) || !chart.Eval(Y, jet)) return nullptr;
    ahead = System::GetTangent(jet, Y);
  } else if (neighbour) {
    if (!System::Start(chart, xy, direction, Y)) return nullptr;
  } else {
    // Y[2] and Y[3] are still unset here; March turns the state to the direction once it knows the
    // patch.
    Y[0] = xy[0], Y[1] = xy[1];
  }
  return path->March(Y, ahead, length) ? std::move(path) : nullptr;
}

// Solves the metric for the derivatives of the parameters by length. With E = 4, F = 0, G = 1 and
// Y[2] = 2, Y[3] = 0, the determinant is 4 and the way (0.5, 0).
static void GetWay(const VekGeodesicChart::Jet& jet, const double* Y, double way[2]) {
  way[0] = (jet.G * Y[2] - jet.F * Y[3]) / jet.determinant;
  way[1] = (jet.E * Y[3] - jet.F * Y[2]) / jet.determinant;
}

VekGeodesicPath::Neighbour VekMarchedGeodesicPath::GetNeighbour(const double* Y) const {
  return system_.GetDimension() == System::kWithNeighbours ? Neighbour{Y[4], Y[5]} : Neighbour{};
}

bool VekMarchedGeodesicPath::IsLeaving(const double* Y, const VekGeodesicChart::Jet& jet) const {
  double low[2], high[2], way[2];
  chart_.GetDomain(low, high);
  GetWay(jet, Y, way);
  // March lets a path overshoot the limits by this much. Half of it tells a path that was stopped
  // there from one that merely starts on the limit.
  const double border = 1e-3 * _TolObject->Epsg();
  for (int i = 0; i < 2; ++i)
    if ((Y[i] <= low[i] - 0.5 * border && way[i] < 0) || (Y[i] >= high[i] + 0.5 * border && way[i] > 0)) return true;
  return false;
}

bool VekMarchedGeodesicPath::ReachPole(const double* Y, const VekGeodesicChart::Jet& jet, double s, double length) {
  constexpr double kStraight = 0.01;  // sine of the angle to the way into the pole
  double low[2], high[2], way[2];
  chart_.GetDomain(low, high);
  GetWay(jet, Y, way);
  for (int k = 0; k < 2; ++k) {
    // The length left to the border the way leads to: 0.001 before it at a rate of 0.5, that is
    // 0.002. Should way[k] be zero, the sideways test below rejects the quotient.
    const double border = way[k] < 0 ? low[k] : high[k], left = (border - Y[k]) / way[k];
    if (!(std::fabs(border - Y[k]) <= 1.5 * _TolObject->Resolution()) ||
        std::fabs(way[1 - k]) * std::sqrt(k == 0 ? jet.G : jet.E) > kStraight)
      continue;
    const double end = std::fmin(s + left, length);
    // The last stretch now ends later than its sampler; from straightFrom_ on, Eval goes straight
    // instead of asking the sampler.
    straightFrom_ = s, stretches_.back()->end = end;
    const double xy[2] = {Y[0] + (end - s) * way[0], Y[1] + (end - s) * way[1]};
    SetEnd(xy, System::GetTangent(jet, Y), end, GetNeighbour(Y));
    return true;
  }
  return false;
}

bool VekMarchedGeodesicPath::LeavePole(const VekMathVector& direction, double xy[2], double* Y) {
  VekGeodesicChart::WayOut out;
  if (!chart_.FindWayOut(direction, _TolObject->Epsg(), xy, out)) return false;
  const bool hasNeighbour = system_.GetDimension() == System::kWithNeighbours;
  // Around a tip, directions are no angles on the surface: what starts square to a curve there is unknown.
  constexpr double kFlat = 1e-6;
  // A deviation of 1e-6 in the cosine is an angle of about 0.0014 radians.
  if (hasNeighbour && Y[4] != 0 && out.tangent * direction < (1 - kFlat) * direction.Norm()) return false;
  double low[2], high[2], way[2];
  chart_.GetDomain(low, high);
  // One resolution inside the border, where the metric can be used; the piece skipped becomes the
  // straight one.
  xy[out.k] = out.border + (out.border > low[out.k] ? -_TolObject->Resolution() : _TolObject->Resolution());
  VekGeodesicChart::Jet jet;
  if (!System::Start(chart_, xy, out.tangent, Y) || !chart_.Eval(xy, jet)) return false;
  GetWay(jet, Y, way);
  // Along a seam, rounding would lead it out of the limits: beside a pole, small steps aside are large parameters.
  constexpr double kRounding = 1e-9;  // radians
  if (std::fabs(way[1 - out.k]) * std::sqrt(out.k == 0 ? jet.G : jet.E) < kRounding) {
    way[1 - out.k] = 0;
    // The state holds the way times the metric, so it has to follow the changed way.
    Y[2] = jet.E * way[0] + jet.F * way[1], Y[3] = jet.F * way[0] + jet.G * way[1];
  }
  // Positive only if the way leads inwards, at either border: 0.001 inside at a rate of 0.5 gives
  // 0.002. The negated test also turns away a NaN.
  straightUntil_ = (xy[out.k] - out.border) / way[out.k];
  if (!(straightUntil_ > 0)) return false;
  // The parting is scaled first, as the distance then grows by it along the straight piece.
  if (hasNeighbour) Y[5] *= out.parting, Y[4] += straightUntil_ * Y[5];
  return true;
}

bool VekMarchedGeodesicPath::March(double* Y, const VekMathVector& direction, double length) {
  constexpr long kMostPatches = 100000, kMostVisits = 10;  // the latter of each patch
  int patches[2];
  chart_.GetSurface().GetNumberOfPatches(patches[0], patches[1]);
  // Bounds the loop, growing with the surface: 20 by 30 patches allow 106000 turns.
  const long most = kMostPatches + kMostVisits * patches[0] * patches[1];
  const int dimension = system_.GetDimension();
  VekMathSetOfPointsND states(dimension), lengths(1), derivatives(dimension);
  VekGeodesicChart::Jet jet;
  // Lengths count from the pole itself, so the march begins where the straight piece ends.
  double s = straightUntil_, way[2];
  system_.SetSide(chart_.GetSide(Y));
  VekGeodesicChart::Patch patch;
  if (dimension == System::kWithNeighbours) {
    // On a crease, neighbours start in the plane of its own patch, and keep their angles in the other one.
    const VekSurParam start = chart_.ToParam(Y);
    const VekGeodesicChart::Patch own{start.GetPatchU(), start.GetPatchV()};
    VekGeodesicChart::Jet there;
    if (!chart_.Eval(Y, there)) return false;
    GetWay(there, Y, way);
    patch = chart_.FindPatch(Y, way);
    if (!chart_.Eval(Y, patch, jet)) return false;
    if (patch != own)
      system_.Cross(there, jet, patch.i != own.i, Y);
    else if (!System::Turn(jet, System::GetTangent(there, Y), Y))
      return false;
  } else {
    patch = chart_.FindPatch(Y, direction);
    if (!chart_.Eval(Y, patch, jet) || !System::Turn(jet, direction, Y)) return false;
  }
  for (long i = 0; i < most && s < length && !IsLeaving(Y, jet); ++i) {
    VekMathInterruption::Check();
    double low[2], high[2];
    chart_.GetDomain(patch, low, high);
    // Rounding may move a path that runs along a border across it.
    const double slack = 1e-3 * _TolObject->Epsg();
    // Ordered low, high for each parameter, hence the index 2 * k + side below.
    double bounds[4] = {low[0] - slack, high[0] + slack, low[1] - slack, high[1] + slack}, all[2][2];
    // A geodesic has no direction in a pole: the march ends beside it.
    chart_.GetDomain(all[0], all[1]);
    system_.SetPatch(patch);
    bool isBesidePole = false;
    for (int k = 0; k < 2; ++k)
      for (const int side : {0, 1}) {
        const double border = all[side][k];
        // Skips borders inside the surface, those without a pole, and a pole the path has just
        // left: it starts one resolution away, right on the bound that would be set.
        if (std::fabs((side ? high : low)[k] - border) > slack ||
            std::fabs(Y[k] - border) <= 2 * _TolObject->Resolution() || !chart_.IsPole(k, side))
          continue;
        bounds[2 * k + side] = border + (side ? -1 : 1) * _TolObject->Resolution();
        system_.SetPole(k, side, border);
        isBesidePole = true;
      }
    const VekMathIntervalND domain(2, bounds);
    const double from = s;
    if (system_.Solve(Y, &s, length, &domain, states, lengths, derivatives) != 0) return false;
    const int count = states.GetNumberOfPoints();
    s = lengths[count - 1][0];
    // Stretches made before are kept, and the path ends with them.
    if (count < 2 || !(s > from)) break;  // it stands on the limits
    stretches_.push_back(std::unique_ptr<Stretch>(
        new Stretch{patch, VekMathDifferentialSampler(_Config, 2, dimension, &system_, *_TolObject), s}));
    for (int k = 0; k < count; ++k)
      stretches_.back()->sampler.AddPoint(lengths[k][0], states[k], derivatives[k], nullptr);
    // The end of this stretch is the start of the next, so neighbouring samplers share that point.
    std::copy_n(states[count - 1], dimension, Y);
    if (!chart_.Eval(Y, patch, jet)) return false;
    if (isBesidePole && s < length && ReachPole(Y, jet, s, length)) return true;
    if (!(s < length) || IsLeaving(Y, jet)) break;

    // Continues into the next patch.
    GetWay(jet, Y, way);
    const VekGeodesicChart::Patch next = chart_.FindPatch(Y, way);
    const VekGeodesicChart::Jet last = jet;
    if (!chart_.Eval(Y, next, jet)) return false;
    system_.Cross(last, jet, next.i != patch.i, Y);
    patch = next;
  }
  // Also fails for a start on the limits that leads outwards, as no stretch is made. A path
  // stopped before the full length is kept and ends at the length reached.
  if (stretches_.empty() || !(s > _TolObject->Epsg())) return false;
  SetEnd(Y, System::GetTangent(jet, Y), s, GetNeighbour(Y));
  return true;
}

void VekMarchedGeodesicPath::GetNodes(VekMathSetOfPointsND& lengths) const {
  lengths.Reset();
  constexpr double kStart = 0;
  if (straightUntil_ > 0) lengths.AddPoint(&kStart);
  // Later stretches skip their first point, which repeats the last one before: 5 and 4 points give
  // 8 nodes.
  for (const auto& stretch : stretches_)
    for (int i = stretch != stretches_.front(); i < stretch->sampler.GetNumberOfPoints(); ++i) {
      const double s = stretch->sampler.GetParameter(i);
      lengths.AddPoint(&s);
    }
  if (straightFrom_ < stretches_.back()->end) lengths.AddPoint(&stretches_.back()->end);
}

void VekMarchedGeodesicPath::Eval(const double& s, double* f, double* df, double* d2f) const {
  // The inner call asks for a length on the marched part, so it doesn't come here again.
  if (s < straightUntil_ || s > straightFrom_) {
    const double from = s < straightUntil_ ? straightUntil_ : straightFrom_;
    double place[2], way[2];
    Eval(from, place, way, nullptr);
    for (int k = 0; k < 2; ++k) {
      if (f) f[k] = place[k] + (s - from) * way[k];
      if (df) df[k] = way[k];
      if (d2f) d2f[k] = 0;
    }
    return;
  }
  // Finds the first stretch that ends at or after s. The last one is left out of the search, so it
  // also takes what lies beyond: with ends 2, 5 and 9, s = 2 gives the first and s = 12 the last.
  const auto stretch =
      std::lower_bound(stretches_.begin(), stretches_.end() - 1, s,
                       [](const std::unique_ptr<Stretch>& tried, double at) { return tried->end < at; });
  double Y[System::kWithNeighbours], dY[System::kWithNeighbours];
  system_.SetPatch((*stretch)->patch);
  (*stretch)->sampler.MakeDOPRI(s, Y, dY);
  if (d2f) {
    // The second derivative is a by-product of the system's latest evaluation, so this call has to
    // come first.
    system_.Eval(Y, s, dY);
    std::copy_n(system_.GetSecondDerivative(), 2, d2f);
  }
  if (f) std::copy_n(Y, 2, f);
  if (df) std::copy_n(dY, 2, df);
}
