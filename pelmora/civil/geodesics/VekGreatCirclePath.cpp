/*
 * Follows a geodesic on a sphere in closed form: the place after an angle is a cosine and sine mix
 * of two perpendicular unit vectors in the sphere's own frame. Make builds these vectors, decides
 * whether the path counts as a meridian, lets FindExit cut the angle at the chart's limits and
 * then stores the end. Eval and FindExit both go through At and ToChart, so they agree on where
 * the path runs. Both need the start data set first, and GetNodes needs the stored end.
 */
#include "VekGreatCirclePath.h"

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekSphere.h"

// Gives null if the direction is almost normal to the sphere or if the path ends at once. The path
// keeps a pointer to the sphere, which must outlive it.
std::unique_ptr<VekGeodesicPath> VekGreatCirclePath::Make(const VekGeodesicChart& chart, const VekSphere& sphere,
                                                          const VekSurParam& start, const VekMathVector& direction,
                                                          double length, const Neighbour* neighbour,
                                                          const VekTolerance& tolerance,
                                                          VekSoftwareConfiguration* configuration) {
  std::unique_ptr<VekGreatCirclePath> path(new VekGreatCirclePath(chart, tolerance, configuration));
  path->sphere_ = &sphere;
  path->radius_ = sphere.GetRadius();
  const VekMathAxis axis = sphere.GetAxis();
  VekMathVector X, Y, Z;
  axis.GetDirections(X, Y, Z);
  const auto turn = [&](const VekMathVector& v) { return VekMathVector(v * X, v * Y, v * Z); };
  const double longitude = sphere.GetMap(1).ToNatural(start.GetParamU()),
               latitude = sphere.GetMap(2).ToNatural(start.GetParamV());
  path->from_ = {std::cos(latitude) * std::cos(longitude), std::cos(latitude) * std::sin(longitude),
                 std::sin(latitude)};
  VekMathVector along = turn(direction);
  const double size = along.Norm();
  // Takes out the part along the normal, so that from_ and along_ are perpendicular, as the cosine
  // and sine formulas need.
  along = along - path->from_ * (along * path->from_);
  constexpr double kAlongNormal = 1e-4;
  // Written with a negated comparison so that a zero direction, or one that is not a number, fails
  // as well.
  if (!(along.Norm() > kAlongNormal * size)) return nullptr;
  along.Normalize();
  path->along_ = along;
  path->startLongitude_ = longitude;

  // A path that comes within half a resolution of a pole ends there.
  const VekMathVector normal = path->from_ ^ along;
  // The third component of the normal, times the radius, is how near the circle comes to the axis.
  // Eval divides by the square of the distance from the axis, so circles that come too near must
  // take the meridian branch.
  path->isMeridian_ = std::fabs(normal[2]) * path->radius_ <= 0.5 * tolerance.Resolution();
  const bool startsAtPole = std::hypot(path->from_[0], path->from_[1]) * path->radius_ <= tolerance.Resolution();
  if (startsAtPole) {
    const double towards = std::atan2(along[1], along[0]);
    // At a pole the given longitude says nothing about the way, so the direction supplies it, in
    // the turn nearest to the given one. With 350 degrees given, a direction towards 10 becomes
    // 370; if the sphere's range ends at 360, it is then brought back to 10.
    path->startLongitude_ = longitude + std::remainder(towards - longitude, Vek2PI);
    double u0, u1;
    sphere.GetAngles(u0, u1);
    if (path->startLongitude_ < u0 - 1e-12) path->startLongitude_ += Vek2PI;
    if (path->startLongitude_ > u1 + 1e-12) path->startLongitude_ -= Vek2PI;
    path->isMeridian_ = true;
  }
  // The seam or a pole ends it within a turn.
  const double angle = path->FindExit(std::fmin(length / path->radius_, 2 * Vek2PI)), reached = angle * path->radius_;
  if (!(reached > tolerance.Epsg())) return nullptr;
  double xy[2];
  path->Eval(reached, xy);
  const VekMathVector tangent = along * std::cos(angle) - path->from_ * std::sin(angle);
  Neighbour there{};
  // On a sphere neighbouring geodesics close in like a cosine and part like a sine: two that start
  // parallel meet after a quarter turn.
  if (neighbour)
    there = {neighbour->apart * std::cos(angle) + neighbour->parting * path->radius_ * std::sin(angle),
             neighbour->parting * std::cos(angle) - neighbour->apart / path->radius_ * std::sin(angle)};
  path->SetEnd(xy, X * tangent[0] + Y * tangent[1] + Z * tangent[2], reached, there);
  return path;
}

// Half a turn along a great circle is half a turn of longitude, whichever way it runs.
VekGreatCirclePath::Angles VekGreatCirclePath::At(double angle) const {
  const VekMathVector place = from_ * std::cos(angle) + along_ * std::sin(angle);
  const double latitude = std::atan2(place[2], std::hypot(place[0], place[1]));
  if (isMeridian_) return {startLongitude_, latitude};
  const double sense = from_[0] * along_[1] - from_[1] * along_[0] > 0 ? 1 : -1;
  const double halves = std::floor(angle / VekPI) * VekPI;
  // The arctangent knows the longitude only up to whole turns, so the finished half turns are
  // counted from the angle and only the rest is taken from it. On the equator from longitude 0, an
  // angle of 270 degrees gives an arctangent of -90; less 180 and plus a turn that is 90, so the
  // result is 270.
  double turned = sense * (std::atan2(place[1], place[0]) - startLongitude_) - halves;
  turned -= Vek2PI * std::floor(turned / Vek2PI);
  if (turned > 1.5 * VekPI) turned -= Vek2PI;  // rounding at the start of a half
  return {startLongitude_ + sense * (halves + turned), latitude};
}

void VekGreatCirclePath::ToChart(const Angles& angles, double xy[2]) const {
  chart_.FromParam(chart_.GetSurface().CreateParam(sphere_->GetMap(1).ToParameter(angles.longitude),
                                                   sphere_->GetMap(2).ToParameter(angles.latitude)),
                   xy);
}

// The circle leaves where its height, or its distance from the plane of a bounding meridian, reaches that of the limit:
// each is a cos + b sin = c.
double VekGreatCirclePath::FindExit(double angle) const {
  double low[2], high[2];
  chart_.GetDomain(low, high);
  const auto isInside = [&](double at) {
    double xy[2];
    ToChart(At(at), xy);
    const double margin = 1e-9 * radius_;
    return xy[0] >= low[0] - margin && xy[0] <= high[0] + margin && xy[1] >= low[1] - margin &&
           xy[1] <= high[1] + margin;
  };
  std::vector<double> crossings;
  const auto solve = [&](double a, double b, double c) {
    const double size = std::hypot(a, b);
    if (!(size > 0) || std::fabs(c) > size) return;
    // The sum peaks at the summit and falls to c equally far on both sides. For a = 0, b = 1, c =
    // 0.5 the summit is 90 degrees and the way 60, so the crossings are 30 and 150.
    const double summit = std::atan2(b, a), way = std::acos(c / size);
    for (double at : {summit - way, summit + way})
      for (at -= Vek2PI * std::floor(at / Vek2PI); at < angle; at += Vek2PI) crossings.push_back(at);
  };
  const VekSurParam corners[2] = {chart_.ToParam(low), chart_.ToParam(high)};
  for (const VekSurParam& corner : corners) {
    const double longitude = sphere_->GetMap(1).ToNatural(corner.GetParamU()),
                 latitude = sphere_->GetMap(2).ToNatural(corner.GetParamV());
    solve(from_[2], along_[2], std::sin(latitude));
    const VekMathVector side(-std::sin(longitude), std::cos(longitude), 0);
    // This plane also holds the opposite meridian, so some crossings are no exits; the test of
    // midpoints below sorts them out.
    if (!isMeridian_) solve(from_ * side, along_ * side, 0);
  }
  if (isMeridian_) {  // the pole: a limit of the parameters at the latest
    const double up = std::atan2(along_[2], from_[2]), down = up + VekPI;
    for (double at : {up, down})
      for (at -= Vek2PI * std::floor(at / Vek2PI + 1e-9); at < angle; at += Vek2PI)
        if (at > 1e-9) crossings.push_back(at);
    std::sort(crossings.begin(), crossings.end());
  }
  std::sort(crossings.begin(), crossings.end());
  const double near = _TolObject->Resolution() / radius_;  // as near to a pole as a meridian may pass
  double from = 0;
  for (const double at : crossings) {
    // Between crossings the path is wholly inside or outside, so one midpoint decides. With
    // crossings at 30 and 150 degrees, 15 is inside and 90 outside, so the path ends at 30. A path
    // that leaves at once gives 0, which Make turns into null.
    if (!isInside(0.5 * (from + at))) return from;
    from = at;
    const bool isPole = isMeridian_ && std::hypot(from_[0] * std::cos(at) + along_[0] * std::sin(at),
                                                  from_[1] * std::cos(at) + along_[1] * std::sin(at)) <= near;
    if (isPole && at > near) return at;
  }
  return isInside(0.5 * (from + angle)) ? angle : from;
}

void VekGreatCirclePath::GetNodes(VekMathSetOfPointsND& lengths) const {
  constexpr double kStep = VekPI / 16;
  const double whole = GetEnd().length;
  // Steps of at most a sixteenth of a half turn, and at least two: an arc of one radian gives six
  // steps and seven nodes, both ends included.
  const int count = std::max(2, static_cast<int>(std::ceil(whole / (radius_ * kStep))));
  lengths.Reset();
  for (int i = 0; i <= count; ++i) {
    const double s = whole * i / count;
    lengths.AddPoint(&s);
  }
}

// Longitude and latitude from the place and its derivatives.
void VekGreatCirclePath::Eval(const double& s, double* f, double* df, double* d2f) const {
  const double angle = s / radius_;
  const Angles angles = At(angle);
  if (f) ToChart(angles, f);
  if (!df && !d2f) return;
  const VekMathVector place = from_ * std::cos(angle) + along_ * std::sin(angle),
                      way = along_ * std::cos(angle) - from_ * std::sin(angle);
  double d1[2], d2[2];
  if (isMeridian_) {
    const double c = std::cos(startLongitude_), si = std::sin(startLongitude_);
    const double out = place[0] * c + place[1] * si, outward = way[0] * c + way[1] * si;
    // Along a meridian the latitude changes as fast as the angle, so only the sign has to be
    // found.
    d1[0] = 0, d1[1] = way[2] * out - place[2] * outward > 0 ? 1 : -1;
    d2[0] = d2[1] = 0;
  } else {
    const double square = place[0] * place[0] + place[1] * place[1], root = std::sqrt(square);
    const double turn = place[0] * way[1] - place[1] * way[0];  // constant all along
    const double grows = place[0] * way[0] + place[1] * way[1];
    d1[0] = turn / square, d2[0] = -2 * turn * grows / (square * square);
    // The root is the cosine of the latitude, and the second derivative of the place is the place
    // negated.
    d1[1] = way[2] / root, d2[1] = (-place[2] - way[2] * grows / square) / root;
  }
  for (int i = 0; i < 2; ++i) {
    const double unit = sphere_->GetMap(i + 1).unit * chart_.GetUnit(i);  // from an angle to the chart
    if (df) df[i] = d1[i] * unit / radius_;
    if (d2f) d2f[i] = d2[i] * unit / (radius_ * radius_);
  }
}
