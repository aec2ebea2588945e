/*
 * Samples faces along their two parameters and finds the circle or ball that a row of such samples
 * follows. A direction is 0 for u and 1 for v, and the other one is reached as 1 - direction, so
 * no other value will do. The sections carry points with their normals. The constructors of
 * VekContactBall and VekNormalMeeting take them and do their whole work at once: the first fits
 * all the points, the second uses only the two at the ends.
 */
#include "VekRecognition.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekFitCircle.h"
#include "VekMathConstants.h"
#include "VekPCurve.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekTolerance.h"

double VekRecognizedFace::GetLow(int direction) const {
  return direction == 0 ? limits.GetLow().GetParamU() : limits.GetLow().GetParamV();
}

double VekRecognizedFace::GetHigh(int direction) const {
  return direction == 0 ? limits.GetHigh().GetParamU() : limits.GetHigh().GetParamV();
}

// Section 0 is the low end and section `marching` the high one. From 2 to 6 with a marching of 8,
// section 2 lies at 2 + 4 * 2 / 8 = 3.
double VekRecognizedFace::GetPosition(int direction, int section) const {
  const double low = GetLow(direction);
  return low + (GetHigh(direction) - low) * section / marching;
}

// `position` is a parameter of the surface, but `ratio` a share of the other range, from 0 at its
// low end to 1 at its high end.
VekSurParam VekRecognizedFace::GetPlace(int direction, double position, double ratio) const {
  const double across = GetLow(1 - direction) + ratio * (GetHigh(1 - direction) - GetLow(1 - direction));
  return direction == 0 ? surface->CreateParam(position, across) : surface->CreateParam(across, position);
}

std::vector<VekShapePoint> VekRecognizedFace::GetSection(int direction, double position) const {
  // One more than the steps, since both borders are included.
  std::vector<VekShapePoint> points(transverse + 1);
  for (int j = 0; j <= transverse; ++j) {
    const VekSurParam place = GetPlace(direction, position, static_cast<double>(j) / transverse);
    surface->EvalPoint(place, points[j].place);
    surface->EvalNormal(place, points[j].normal);
  }
  return points;
}

std::vector<double> VekRecognizedFace::GetAllPositions(int direction) const {
  return VekSpreadOverArcs(surface, direction, GetLow(direction), GetHigh(direction), marching);
}

// Finds the positions whose two neighbours are less than one mean step apart. Of 0, 4, 8, 9, 9.5,
// 10 the mean step is 2, so 9 (1.5 between its neighbours) and 9.5 (1) are taken, but 8 (5) is
// not. Even spacing gives none, as neighbours are then two steps apart.
std::vector<double> VekRecognizedFace::GetPositionsInShortPatches(int direction) const {
  const std::vector<double> all = GetAllPositions(direction);  // at least 4 in each patch
  const double usual = (all.back() - all.front()) / static_cast<double>(all.size() - 1);
  std::vector<double> crowded;
  for (size_t i = 1; i + 1 < all.size(); ++i)
    if (all[i + 1] - all[i - 1] < usual) crowded.push_back(all[i]);
  return crowded;
}

// Unlike GetSection, the places across come from VekSpreadOverArcs instead of equal steps, so the
// number of points is whatever it returns.
std::vector<VekShapePoint> VekRecognizedFace::GetWholeSection(int direction, double position) const {
  std::vector<VekShapePoint> points;
  for (const double across :
       VekSpreadOverArcs(surface, 1 - direction, GetLow(1 - direction), GetHigh(1 - direction), transverse)) {
    const VekSurParam place =
        direction == 0 ? surface->CreateParam(position, across) : surface->CreateParam(across, position);
    VekShapePoint& point = points.emplace_back();
    surface->EvalPoint(place, point.place);
    surface->EvalNormal(place, point.normal);
  }
  return points;
}

// Sides 1 and 2 are the low and high end of u, 3 and 4 those of v; 0 means the border runs along
// none of them.
int VekRecognizedFace::GetSide(const Border& border) const {
  constexpr double kBeside = 0.01, kWidest = 0.25;  // of the face: its parameters may be much shorter than it
  const VekSurLimits box = border.curve->GetBoxUV(border.limits);
  for (int side = 1; side <= 4; ++side) {
    const int direction = (side - 1) / 2;
    const double value = side % 2 ? GetLow(direction) : GetHigh(direction);
    const double low = direction == 0 ? box.GetLow().GetParamU() : box.GetLow().GetParamV();
    const double high = direction == 0 ? box.GetHigh().GetParamU() : box.GetHigh().GetParamV();
    const double range = GetHigh(direction) - GetLow(direction);
    // For a range of 1, a tolerance of 0.001 is raised to 0.01 and one of 5 cut to 0.25. At a
    // quarter of the range, a border cannot be near both ends.
    const double slack = std::clamp(tolerance, kBeside * range, kWidest * range);
    // The border must be narrow in this direction as well as near the end, or one that crosses the
    // face might pass by its middle alone.
    if (high - low <= 2 * slack && std::fabs(0.5 * (low + high) - value) <= slack) return side;
  }
  return 0;
}

// Samples the border and looks for changes of sign of the signed miss. The parameters are appended
// in ascending order to what the vector holds already.
void VekRecognizedFace::FindCrossings(const Border& border, int direction, double position,
                                      std::vector<double>& params) const {
  const auto miss = [&](double t) {
    const VekSurParam place = border.curve->GetSurParam(border.curve->CreateParam(t));
    return (direction == 0 ? place.GetParamU() : place.GetParamV()) - position;
  };
  const double low = border.limits.GetLowParam(), high = border.limits.GetHighParam();
  const double epsilon = surface->GetToleranceObject().Epsg();
  const int n = 8 * std::max(1, border.curve->GetNumberOfArcs());
  double before = low, missBefore = miss(low);
  if (std::fabs(missBefore) <= epsilon) params.push_back(low);
  for (int k = 1; k <= n; ++k) {
    const double t = low + (high - low) * k / n, missHere = miss(t);
    if (std::fabs(missHere) <= epsilon) {
      // A sample on the position counts by itself, so a border that runs along it yields every
      // sample.
      params.push_back(t);
    } else if (std::fabs(missBefore) > epsilon && missBefore * missHere < 0) {
      // Only when the sample before was no hit, or one crossing would be reported twice. The
      // bisection keeps the side where the miss has the sign it had before.
      params.push_back(VekBisect(before, t, [&](double at) { return miss(at) * missBefore > 0; }).inside);
    }
    before = t, missBefore = missHere;
  }
}

VekContactBall::VekContactBall(const std::vector<VekShapePoint>& section) {
  const double n = static_cast<double>(section.size());
  VekMathVector place, normal;
  // Places are taken relative to the first point, which keeps the sums small for parts far from
  // the origin. The section must not be empty.
  const VekMathPoint from = section[0].place;
  for (const VekShapePoint& point : section) place += (point.place - from) / n, normal += point.normal / n;
  double turned = 0, spread = 0, product = 0;
  for (const VekShapePoint& point : section) {
    const VekMathVector p = point.place - from - place, v = point.normal - normal;
    turned = std::max(turned, v.Norm()), spread += v.SquareNorm(), product += p * v;
  }
  constexpr double kStraight = 1e-4;  // normals that turn by less have their centre far off
  if (turned < kStraight) return;
  isBent = true;
  // Least squares of place + radius * normal about one centre. The sign tells the side: normals
  // pointing away from the centre of a circle of radius 2 give -2.
  radius = -product / spread;
  centre = from + place + radius * normal;
  for (const VekShapePoint& point : section)
    gap = std::max(gap, centre.DistanceTo(point.place + radius * point.normal));

  // The section is an arc when it lies in a plane, too: that of the points about their mean.
  std::vector<VekMathVector> offsets;
  for (const VekShapePoint& point : section) offsets.push_back(point.place - from - place);
  double flatness;
  const VekMathVector across = VekFindFlatDirection(offsets, flatness);
  const VekMathPoint mean = from + place;
  VekMathVector first, second;
  VekMathFrameOf(across, first, second);
  double at[2];
  const auto project = [&](size_t i, double* xy) { xy[0] = offsets[i] * first, xy[1] = offsets[i] * second; };
  // Points on one line have no arc, which takes back the verdict from the normals.
  isBent = VekFitCircle(offsets.size(), project, at, arcRadius);
  if (!isBent) return;
  arcCentre = mean + at[0] * first + at[1] * second;
  VekMathVector before;
  for (const VekMathVector& offset : offsets) {
    const VekMathVector ray = mean + offset - arcCentre;
    arcGap = std::max({arcGap, std::fabs(offset * across), std::fabs(ray.Norm() - arcRadius)});
    // Summed from ray to ray, so that an arc of more than half a turn gets its full angle. The
    // first point has no ray before it.
    if (&offset != offsets.data()) opening += before.GetAngleTo(ray);
    before = ray;
  }
  // The centre lies above that of the arc, by a height that follows from how much the normals lean out of its plane.
  // This holds for normals that are only roughly right, too.
  double lean = normal * across, least = 1, most = -1;
  const double side = radius > 0 ? 1 : -1;
  // Normals almost along the axis of the arc would make the root below nearly zero; the centre
  // from the normals stays then.
  if (std::fabs(lean) > 0.99) return;
  for (const VekShapePoint& point : section)
    least = std::min(least, point.normal * across), most = std::max(most, point.normal * across);
  if (most - least > std::fabs(lean)) lean = 0;  // not one cone of normals: the arc was made round the centre
  // With an arc radius of 3 and a lean of 0.8 the ball has the radius 3 / 0.6 = 5, and its centre
  // lies 5 * 0.8 = 4 above that of the arc.
  radius = side * arcRadius / std::sqrt(1 - lean * lean);
  centre = arcCentre + radius * lean * across;
}

// Finds where the two end normals, taken as lines, come closest to each other. With unit normals
// the determinant is the squared sine of their angle, and nearly parallel ones are given up.
VekNormalMeeting::VekNormalMeeting(const std::vector<VekShapePoint>& section, double angularTolerance) {
  const VekShapePoint &a = section.front(), &b = section.back();
  const VekMathVector chord = b.place - a.place;
  const double cosine = a.normal * b.normal, determinant = 1 - cosine * cosine;
  if (determinant < angularTolerance) return;
  isFound = true;
  const double da = chord * a.normal, db = chord * b.normal;
  // Signed distances along each normal. From (0, 0) with normal (1, 0) and (3, 3) with normal (0,
  // -1), da is 3, db is -3 and the cosine 0, so both radii are 3 and both ends (3, 0).
  radii[0] = (da - cosine * db) / determinant, radii[1] = (cosine * da - db) / determinant;
  const VekMathPoint ends[] = {a.place + radii[0] * a.normal, b.place + radii[1] * b.normal};
  // Zero when the lines really meet; otherwise the centre is halfway between their closest points.
  gap = ends[0].DistanceTo(ends[1]);
  centre = ends[0] + 0.5 * (ends[1] - ends[0]);
}
