/*
 * Describes a nearly flat piece of a surface by its four corners, as a bilinear map from
 * parameters to space, and finds where two such cells meet. VekFlatCell::Find tests a smooth cell
 * by samples and FindWhole a NURBS surface by its control points; both need SetCorners to succeed
 * before the cell can be evaluated. VekFlatMeeting::Find leads cells that cross to a line or a
 * point, and nearly parallel ones to a common area or to sides and corners that touch. It returns
 * nullopt where nearly parallel cells part too slowly to decide.
 */
#include "VekFlatCell.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekMathVector2D.h"
#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"

// Planes and sides at a smaller angle are taken for parallel: they keep within the resolution for a hundred of them.
static constexpr double kLeastSine = 0.01;
// In resolutions: four corners that were typed leave their plane by up to one each.
static constexpr double kTyped = 4;

static constexpr double kFlat = 0.5, kRounding = 1e-3;  // in resolutions; poles inside may be typed, too

bool VekFlatCell::SetCorners(const VekMathPoint (&corners)[4], double resolution) {
  origin_ = corners[0], across_[0] = corners[1] - corners[0], across_[1] = corners[3] - corners[0];
  // The corners go round: low-low, high-low, high-high, low-high. The twist is how far the third
  // one lies off a parallelogram: (0, 0), (2, 0), (3, 1), (0, 1) have the sides (2, 0) and (0, 1)
  // and the twist (1, 0), and their sum leads back to (3, 1).
  twist_ = (corners[2] - corners[1]) - across_[1];
  normal_ = (corners[2] - corners[0]) ^ (corners[3] - corners[1]);
  const double area = normal_.Norm();
  if (!(area > 0)) return false;
  normal_ /= area;
  // The normal is square to both diagonals, so opposite corners are equally high over the middle
  // plane. With one pair a resolution above it and the other a resolution below, the twist has 1 +
  // 1 + 1 + 1 = 4 resolutions along the normal.
  if (std::fabs(twist_ * normal_) > kTyped * resolution) return false;
  for (int i = 0; i < 4; ++i) {  // convex, and no side is a point
    const VekMathVector side = corners[(i + 1) % 4] - corners[i], next = corners[(i + 2) % 4] - corners[(i + 1) % 4];
    // Convex corners keep (u ^ v) * normal_ positive all over the cell; Invert divides by it.
    if (!((side ^ next) * normal_ > 0) || side.Norm() <= resolution) return false;
  }
  return true;
}

std::optional<VekFlatCell> VekFlatCell::Find(const VekSurface& surface, const VekSmoothCell& cell, double resolution) {
  const auto eval = [&](double s, double t) {
    double jet[3];
    surface.EvalJet(cell.i, cell.j, std::lerp(cell.low[0], cell.high[0], s), std::lerp(cell.low[1], cell.high[1], t), 0,
                    jet);
    return VekMathPoint(jet);
  };
  VekFlatCell flat;
  std::copy_n(cell.low, 2, flat.low_), std::copy_n(cell.high, 2, flat.high_);
  if (!flat.SetCorners({eval(0, 0), eval(1, 0), eval(1, 1), eval(0, 1)}, resolution)) return std::nullopt;
  constexpr double kPlaces[][2] = {{0.2913, 0.3719}, {0.5, 0}, {0, 0.5}, {0.7719, 0.5127}, {0.1283, 0.9137}};
  for (const auto& [s, t] : kPlaces) {
    const VekMathPoint even = flat.origin_ + s * flat.across_[0] + t * flat.across_[1] + s * t * flat.twist_;
    const double bend = even.DistanceTo(eval(s, t));
    if (bend > kFlat * resolution) return std::nullopt;
    if (bend > kRounding * resolution) flat.bend_ = std::max(flat.bend_, bend);
  }
  return flat;
}

std::optional<VekFlatCell> VekFlatCell::FindWhole(const VekSurface& surface, const VekSurLimits& limits,
                                                  double resolution) {
  if (!surface.IsATypeOf(VekNurbsSurface::kType)) return std::nullopt;
  const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  // Without weights a place on the surface is a mean of control points, with shares that are not
  // negative and add up to 1. Its offset from the even cell is the same mean of their offsets,
  // hence the bound by the farthest one.
  if (data.IsRational()) return std::nullopt;
  const VekNurbsNet net(data, 0);
  const size_t n = net.GetLength() - 1, m = net.GetLines() - 1;
  VekFlatCell whole;
  surface.GetMaxLimits().GetExtremities(whole.low_[0], whole.low_[1], whole.high_[0], whole.high_[1]);
  if (!whole.SetCorners({net.GetPoint(0, 0), net.GetPoint(n, 0), net.GetPoint(n, m), net.GetPoint(0, m)}, resolution))
    return std::nullopt;
  // An even surface has control points at the means of the knots that they depend on. No place lies farther beside it
  // than one of these does.
  std::vector<double> means[2];
  for (const int d : {0, 1}) {
    const VekKnotVector& knots = data.GetKnots(d + 1);
    const std::vector<double> flat = knots.GetFlatKnots();
    // The first and the last flat knot belong to no mean. Degree 2 with knots 0, 0, 0, 1, 1, 1
    // gives 0, 0.5 and 1, one for each of the three control points.
    for (auto next = flat.begin() + 1; next + knots.GetDegree() != flat.end(); ++next)
      means[d].push_back(std::accumulate(next, next + knots.GetDegree(), 0.) / knots.GetDegree());
  }
  double bend = 0;
  for (size_t i = 0; i <= n; ++i)
    for (size_t j = 0; j <= m; ++j) {
      const double uv[2] = {means[0][i], means[1][j]};
      bend = std::max(bend, net.GetPoint(i, j).DistanceTo(whole.EvalPoint(uv)));
      if (!(bend <= kFlat * resolution)) return std::nullopt;
    }
  VekFlatCell part;
  limits.GetExtremities(part.low_[0], part.low_[1], part.high_[0], part.high_[1]);
  const auto eval = [&](double u, double v) {
    const double uv[2] = {u, v};
    return whole.EvalPoint(uv);
  };
  const auto& [u0, v0] = part.low_;
  const auto& [u1, v1] = part.high_;
  // The part follows the same bilinear map within narrower limits, so the bend of the whole bounds
  // its own. The corners are tested again, since a side of a narrow part may be within the
  // resolution.
  if (!part.SetCorners({eval(u0, v0), eval(u1, v0), eval(u1, v1), eval(u0, v1)}, resolution)) return std::nullopt;
  if (bend > kRounding * resolution) part.bend_ = bend;
  return part;
}

VekMathPoint VekFlatCell::GetCorner(int i) const {
  const double uv[2] = {i == 1 || i == 2 ? high_[0] : low_[0], i > 1 ? high_[1] : low_[1]};
  return EvalPoint(uv);
}

VekMathPoint VekFlatCell::EvalPoint(const double* uv) const {
  const double s = (uv[0] - low_[0]) / (high_[0] - low_[0]), t = (uv[1] - low_[1]) / (high_[1] - low_[1]);
  return origin_ + s * across_[0] + t * across_[1] + s * t * twist_;
}

void VekFlatCell::EvalDerivatives(const double* uv, VekMathVector& u, VekMathVector& v, VekMathVector& mixed) const {
  const double widths[2] = {high_[0] - low_[0], high_[1] - low_[1]}, s = (uv[0] - low_[0]) / widths[0],
               t = (uv[1] - low_[1]) / widths[1];
  u = (across_[0] + t * twist_) / widths[0], v = (across_[1] + s * twist_) / widths[1];
  mixed = twist_ / (widths[0] * widths[1]);
}

void VekFlatCell::Invert(const VekMathPoint& place, double* uv) const {
  double x[2] = {0.5, 0.5};
  constexpr int kSteps = 8;  // by which slim trapezia, too, are solved but for rounding
  for (int n = 0; n < kSteps; ++n) {
    const VekMathVector u = across_[0] + x[1] * twist_, v = across_[1] + x[0] * twist_,
                        left = place - (origin_ + x[0] * across_[0] + x[1] * across_[1] + x[0] * x[1] * twist_);
    // A Newton step for both shares. The products with the normal drop the height of the place, so
    // it is projected straight onto the plane. A parallelogram is solved by the first step. The
    // result isn't clamped: a place beside the cell gives parameters outside its limits.
    const double area = (u ^ v) * normal_, du = (left ^ v) * normal_ / area, dv = (u ^ left) * normal_ / area;
    x[0] += du, x[1] += dv;
  }
  for (int d = 0; d < 2; ++d) uv[d] = std::lerp(low_[d], high_[d], x[d]);
}

void VekFlatCell::Clamp(double* uv) const {
  for (int d = 0; d < 2; ++d) uv[d] = std::clamp(uv[d], low_[d], high_[d]);
}

void VekFlatCell::FindNearest(const VekMathPoint& place, double* uv) const {
  Invert(place, uv);
  const double free[2] = {uv[0], uv[1]};
  Clamp(uv);
  for (int d = 0; d < 2; ++d) {
    if (free[d] == uv[d]) continue;
    // On a side that leans, the nearest place is not where the other parameter leads.
    VekMathVector along[2], mixed;
    EvalDerivatives(uv, along[0], along[1], mixed);
    // A side is straight and evenly run through, so one step reaches the foot of the place. With
    // limits 0 to 1, corners (0, 0), (2, 0), (3, 1), (0, 1) and the place (3, 0.5), clamping alone
    // ends at (2.5, 0.5); the step raises v from 0.5 to 0.75 and leads to (2.75, 0.75), which is
    // nearer.
    uv[1 - d] += (place - EvalPoint(uv)) * along[1 - d] / along[1 - d].SquareNorm();
    Clamp(uv);
  }
}

VekMathBox VekFlatCell::GetBox() const {
  VekMathBox box(GetCorner(0), GetCorner(2));
  box.AddInside(GetCorner(1)), box.AddInside(GetCorner(3));
  return box;
}

bool VekFlatCell::IsParallelTo(const VekFlatCell& other) const {
  // The length of the product is the sine of the angle, so opposite normals count as parallel,
  // too.
  return (normal_ ^ other.normal_).Norm() <= kLeastSine;
}

namespace {

using Place = VekFlatMeeting::Place;

// Meets one pair of cells, to which it keeps only pointers, so they must outlive it. MeetAcross
// cuts the common line of both planes down to both cells; MeetAlong compares heights over the
// first plane where the cells overlap.
class Meeting {
 public:
  Meeting(const VekFlatCell& a, const VekFlatCell& b, double resolution) : cells_{&a, &b}, resolution_(resolution) {}

  void MeetAcross(VekFlatMeeting& found) const;  // planes that cross
  bool MeetAlong(VekFlatMeeting& found) const;   // nearly parallel ones; false when they part too slowly

 private:
  struct Corner {
    VekMathVector2D place;
    int constant;  // the unknown that is so on the way to the next one
  };
  struct Stretch {  // of a line
    double start, end;
  };
  Stretch Clip(int side, const VekMathPoint& from, const VekMathVector& way, double near) const;
  Place Locate(const VekMathPoint& place) const;
  double GetHeight(const Place& x) const;  // of the second cell above the first one
  std::vector<VekFlatMeeting::Corner> FindOverlap() const;
  void AddSides(VekFlatMeeting& found) const;
  void AddStretch(const VekMathPoint& from, const VekMathVector& way, const Stretch& stretch,
                  VekFlatMeeting& found) const;

  const VekFlatCell* const cells_[2];
  const double resolution_;
};

// Where a line in the plane of a cell lies in that cell. A side that runs along the line may lie a little beside it.
Meeting::Stretch Meeting::Clip(int side, const VekMathPoint& from, const VekMathVector& way, double near) const {
  const VekFlatCell& cell = *cells_[side];
  Stretch stretch{-HUGE_VAL, HUGE_VAL};
  for (int i = 0; i < 4; ++i) {
    const VekMathPoint corner = cell.GetCorner(i);
    const VekMathVector along = cell.GetCorner((i + 1) % 4) - corner;
    // The distance from the side, positive inside, and its change along the way. The line is
    // inside while left + x * slope >= 0: with left = -3 and slope = 0.5 it starts at x = 6. An
    // empty stretch has its start behind its end.
    const double length = along.Norm(), inside = (cell.GetNormal() ^ along) * (from - corner) / length,
                 slope = (cell.GetNormal() ^ along) * way / length;
    const double left = inside + (std::fabs(slope) <= kLeastSine ? near : 0);
    if (slope > 0)
      stretch.start = std::max(stretch.start, -left / slope);
    else if (slope < 0)
      stretch.end = std::min(stretch.end, -left / slope);
    else if (left < 0)
      return {HUGE_VAL, -HUGE_VAL};
  }
  return stretch;
}

// The places on both cells that are nearest to one beside them.
Place Meeting::Locate(const VekMathPoint& place) const {
  Place x;
  VekMathPoint at = place;
  // Nearest on the second cell, from there on the first, and once more on the second, so that the
  // two places fit each other and not just the given one.
  for (const size_t side : {1, 0, 1}) {
    double* const uv = x.data() + 2 * side;
    cells_[side]->FindNearest(at, uv);
    at = cells_[side]->EvalPoint(uv);
  }
  return x;
}

double Meeting::GetHeight(const Place& x) const {
  return (cells_[1]->EvalPoint(x.data() + 2) - cells_[0]->EvalPoint(x.data())) * cells_[0]->GetNormal();
}

void Meeting::AddStretch(const VekMathPoint& from, const VekMathVector& way, const Stretch& stretch,
                         VekFlatMeeting& found) const {
  // Ends that have passed each other by up to the resolution still make a point. With a resolution
  // of 0.001, a stretch from 5 to 5.0005 becomes the point at 5.00025, and one from 5 to 5.01 a
  // line.
  if (!(stretch.end >= stretch.start - resolution_)) return;
  if (stretch.end > stretch.start + resolution_)
    found.lines.push_back({Locate(from + stretch.start * way), Locate(from + stretch.end * way)});
  else
    found.points.push_back(Locate(from + 0.5 * (stretch.start + stretch.end) * way));
}

void Meeting::MeetAcross(VekFlatMeeting& found) const {
  const VekMathVector &n = cells_[0]->GetNormal(), &m = cells_[1]->GetNormal(), way = n ^ m;
  const double sine = way.Norm();
  // The centre is moved within the second plane, square to the common line. One whole step of that
  // vector changes the height over the first plane by sine * sine, hence the divisor.
  const VekMathPoint centre = cells_[1]->GetCorner(0) + 0.5 * (cells_[1]->GetCorner(2) - cells_[1]->GetCorner(0)),
                     from = centre - (n - (n * m) * m) * (cells_[0]->GetHeight(centre) / (sine * sine));
  // A side that lies on the other plane may be off it by the resolution: then the planes cross so far beside it. Where
  // the surfaces bend, they are no farther apart either.
  constexpr double kRounding = 1e-6;
  const double bend = cells_[0]->GetBend() + cells_[1]->GetBend(),
               near = std::max(0., (1 - kRounding) * resolution_ - bend) / sine;
  const Stretch a = Clip(0, from, way / sine, near), b = Clip(1, from, way / sine, near);
  AddStretch(from, way / sine, {std::max(a.start, b.start), std::min(a.end, b.end)}, found);
}

// The part of the first plane over which both cells lie.
std::vector<VekFlatMeeting::Corner> Meeting::FindOverlap() const {
  const VekFlatCell &a = *cells_[0], &b = *cells_[1];
  const VekMathPoint origin = a.GetCorner(0);
  VekMathVector x = a.GetCorner(1) - origin;
  x -= (x * a.GetNormal()) * a.GetNormal(), x.Normalize();
  const VekMathVector y = a.GetNormal() ^ x;
  const auto flatten = [&](const VekMathPoint& place) {
    return VekMathVector2D((place - origin) * x, (place - origin) * y);
  };
  std::vector<Corner> part, rest;
  const bool isTurned = a.GetNormal() * b.GetNormal() < 0;
  // Taken backwards if the normals are opposed, so that the part runs counterclockwise over the
  // first plane. On the way from an even i, v2 (3) is constant, from an odd one u2 (2), and this
  // holds in both directions.
  for (int i = 0; i < 4; ++i) part.push_back({flatten(b.GetCorner(isTurned ? 3 - i : i)), i % 2 ? 2 : 3});
  for (int i = 0; i < 4; ++i) {
    const VekMathVector2D from = flatten(a.GetCorner(i)), way = flatten(a.GetCorner((i + 1) % 4)) - from;
    rest.clear();
    for (size_t j = 0; j < part.size(); ++j) {
      const Corner &here = part[j], &next = part[(j + 1) % part.size()];
      const double before = way ^ (here.place - from), after = way ^ (next.place - from);
      if (before >= 0) rest.push_back(here);
      if ((before >= 0) == (after >= 0)) continue;
      const VekMathVector2D at = here.place + (next.place - here.place) * (before / (before - after));
      // The way on from a crossing follows the old side where it comes in, and the side of the
      // first cell where it goes out: v1 (1) on sides 0 and 2, u1 (0) on sides 1 and 3.
      rest.push_back({at, before < 0 ? here.constant : i % 2 ? 0 : 1});
    }
    part.swap(rest);
  }
  double area = 0, length = 0;
  for (size_t i = 0; i < part.size(); ++i) {
    const VekMathVector2D here = part[i].place - part[0].place,
                          next = part[(i + 1) % part.size()].place - part[0].place;
    area += 0.5 * (here ^ next), length += (next - here).Norm();
  }
  std::vector<VekFlatMeeting::Corner> corners;
  // For a narrow strip of width w and length L, 2 * area / length is about 2wL / 2L = w, so this
  // asks for a width of more than kOneCorner resolutions. If no part is left, both sums are 0 and
  // the test fails, too.
  if (!(2 * area > kOneCorner * resolution_ * length)) return corners;
  for (const Corner& corner : part) {
    VekFlatMeeting::Corner found{{}, corner.constant};
    for (const size_t side : {0, 1}) {
      double* const uv = found.x.data() + 2 * side;
      cells_[side]->Invert(origin + corner.place[0] * x + corner.place[1] * y, uv), cells_[side]->Clamp(uv);
    }
    corners.push_back(found);
  }
  for (size_t i = 0; i < corners.size(); ++i) {  // both ends of a side lie on it, without rounding
    // The constant names the cell by k / 2 and the direction by d: 2 is u of the second cell. Both
    // ends get the nearer limit, so 0.9999999 within 0 to 1 becomes 1.
    const size_t k = static_cast<size_t>(corners[i].constant);
    const int d = corners[i].constant % 2;
    const VekFlatCell& cell = *cells_[k / 2];
    const double value = corners[i].x[k];
    corners[i].x[k] = corners[(i + 1) % corners.size()].x[k] =
        value - cell.GetLow(d) < cell.GetHigh(d) - value ? cell.GetLow(d) : cell.GetHigh(d);
  }
  return corners;
}

// Sides that lie on the other cell as a whole, as far as that reaches, and else corners that do.
void Meeting::AddSides(VekFlatMeeting& found) const {
  for (const int side : {0, 1}) {
    const VekFlatCell &own = *cells_[side], &other = *cells_[1 - side];
    for (int i = 0; i < 4; ++i) {
      const VekMathPoint from = own.GetCorner(i);
      VekMathVector way = own.GetCorner((i + 1) % 4) - from;
      const double length = way.Norm();
      way /= length;
      Stretch stretch = Clip(1 - side, from, way, resolution_);
      stretch.start = std::max(stretch.start, 0.), stretch.end = std::min(stretch.end, length);
      // The height over a plane changes evenly along a side, so its values at both ends bound what
      // lies between.
      if (std::max(std::fabs(other.GetHeight(from + stretch.start * way)),
                   std::fabs(other.GetHeight(from + stretch.end * way))) <= resolution_)
        AddStretch(from, way, stretch, found);
    }
  }
}

bool Meeting::MeetAlong(VekFlatMeeting& found) const {
  found.area = FindOverlap();
  if (found.area.empty()) {
    AddSides(found);
    return true;
  }
  double low = HUGE_VAL, high = -HUGE_VAL;
  const auto add = [&](const Place& x) {
    const double height = GetHeight(x);
    low = std::min(low, height), high = std::max(high, height);
  };
  for (size_t i = 0; i < found.area.size(); ++i) {
    const Place &here = found.area[i].x, &next = found.area[(i + 1) % found.area.size()].x;
    const double middle[2] = {0.5 * (here[0] + next[0]), 0.5 * (here[1] + next[1])};
    add(here), add(Locate(cells_[0]->EvalPoint(middle)));
  }
  // With a resolution of 0.001, heights from 0.0002 to 0.0008 make a common area, 0.002 to 0.005
  // mean that the cells are apart and nothing is found, and 0.0005 to 0.003 can't be decided.
  if (low >= -resolution_ && high <= resolution_) return true;
  found.area.clear();
  return low > resolution_ || high < -resolution_;
}

}  // namespace

std::optional<VekFlatMeeting> VekFlatMeeting::Find(const VekFlatCell& a, const VekFlatCell& b, double resolution) {
  const Meeting meeting(a, b, resolution);
  VekFlatMeeting found;
  if (!a.IsParallelTo(b))
    meeting.MeetAcross(found);
  else if (!meeting.MeetAlong(found))
    return std::nullopt;
  // Where sides touch along a line, their neighbours may touch at its ends and give points as
  // well; the line covers these.
  if (!found.lines.empty()) found.points.clear();
  return found;
}
