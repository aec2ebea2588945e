/*
 * Writes two surface parts as heights over one common plane and subtracts them, which leaves the
 * gap as a cubic polynomial about the centre of the rectangle where both lie, with bounds for its
 * error. Set must come first: it builds the frame, intersects the extents and has Fill subtract
 * the first part and add the second into the same fields. A bent part passes through GetHeight,
 * AddHeight and AddErrors, a flat one through FillFlat; both need Invert to get from places back
 * to parameters. The queries only read what Set left, and those on slopes and bends need a
 * rectangle that isn't empty.
 */
#include "VekCellGap.h"

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"

namespace {

// A part's place in the plane is not quite a parallelogram: a way between two of its places may leave it a little.
constexpr double kSlack = 1.25;
constexpr double kRounding = 1e-10;  // of slopes

double Dot(const double* a, const double* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }
VekRange Dot(const double* a, const VekRange3& b) { return a[0] * b.c[0] + a[1] * b.c[1] + a[2] * b.c[2]; }

// The unit normal at the centre, or false.
bool GetNormal(const VekSurfaceCell& cell, double* n) {
  const VekRange *u = cell.first[0].c, *v = cell.first[1].c;
  n[0] = u[1].m * v[2].m - u[2].m * v[1].m, n[1] = u[2].m * v[0].m - u[0].m * v[2].m;
  n[2] = u[0].m * v[1].m - u[1].m * v[0].m;
  const double length = std::sqrt(Dot(n, n));
  // Written as a negation so that a NaN length fails too, not only a zero one where the tangents
  // are parallel.
  if (!(length > 0)) return false;
  for (int k = 0; k < 3; ++k) n[k] /= length;
  return true;
}

}  // namespace

bool VekCellGap::MayTell(const VekSurfaceCell& a, const VekSurfaceCell& b) {
  double normals[2][3];
  // The test rests on second derivatives, so parts without continuous ones are refused, as are
  // those without a normal.
  if (a.continuity < 2 || b.continuity < 2 || !GetNormal(a, normals[0]) || !GetNormal(b, normals[1])) return false;
  // A part that bends away from its tangent plane by half its length times an angle turns by about that angle.
  double turn = 0;
  for (const VekSurfaceCell* cell : {&a, &b})
    turn += 2 * std::sqrt(Dot(cell->bend, cell->bend)) / std::max({cell->size[0], cell->size[1], 1e-300});
  constexpr double kLeastCosine = 0.9, kSteep = 4;
  const double cosine = Dot(normals[0], normals[1]);
  // The sine of the angle between the normals may be up to four times the summed turns. With a
  // bend of 0.01 over a length of 1 on both parts, turn is 0.04 and the sine may reach 0.16, about
  // 9 degrees. The absolute cosine lets normals that point opposite ways pass.
  return std::fabs(cosine) >= kLeastCosine && 1 - cosine * cosine <= kSteep * kSteep * turn * turn;
}

bool VekCellGap::Set(const VekSurfaceCell& a, const VekSurfaceBend& bendA, const VekSurfaceCell& b,
                     const VekSurfaceBend& bendB, double margin) {
  double normals[2][3];
  if (!GetNormal(a, normals[0]) || !GetNormal(b, normals[1])) return false;
  // Flips the second normal if it points against the first. The sum of the two then has at least
  // length sqrt(2), so the division below can't meet zero.
  const double sign = Dot(normals[0], normals[1]) < 0 ? -1 : 1;
  double* const n = frame_[2];
  double length = 0;
  for (int k = 0; k < 3; ++k) n[k] = normals[0][k] + sign * normals[1][k], length += n[k] * n[k];
  for (int k = 0; k < 3; ++k) n[k] /= std::sqrt(length);
  double along[3], rise = 0, square = 0;
  for (int k = 0; k < 3; ++k) along[k] = a.first[0].c[k].m, rise += along[k] * n[k];
  // The first tangent of `a`, laid into the plane, gives the first direction. The plane's normal
  // is at most 45 degrees from that of `a`, so a good part of the tangent remains to be
  // normalised.
  for (int k = 0; k < 3; ++k) along[k] -= rise * n[k], square += along[k] * along[k];
  for (int k = 0; k < 3; ++k) frame_[0][k] = along[k] / std::sqrt(square);
  for (int k = 0; k < 3; ++k)
    frame_[1][k] = n[(k + 1) % 3] * frame_[0][(k + 2) % 3] - n[(k + 2) % 3] * frame_[0][(k + 1) % 3];

  // The cells are kept by address, and Locate reads them later, so they must outlive the use of
  // this object.
  sides_[0].cell = &a, sides_[1].cell = &b;
  const double away[3] = {b.P[0] - a.P[0], b.P[1] - a.P[1], b.P[2] - a.P[2]};
  double low[2] = {-1e300, -1e300}, high[2] = {1e300, 1e300};
  for (Side& side : sides_) {
    const VekSurfaceCell& cell = *side.cell;
    for (int p = 0; p < 2; ++p) {
      // Places in the plane count from the centre point of `a`, whose foot is thus 0.
      side.foot[p] = &side == sides_ ? 0 : Dot(frame_[p], away);
      double reach = 0;
      for (int k = 0; k < 3; ++k) reach += std::fabs(frame_[p][k]) * cell.bend[k];
      for (int i = 0; i < 2; ++i) {
        side.along[p][i] = Dot(frame_[p], cell.first[i]);
        reach += std::fabs(side.along[p][i].m) * cell.h[i];
      }
      // Intersects the extents of both parts. With -1 to 1 and 0.5 to 2.5, the common range is 0.5
      // to 1: centre 0.75, half width 0.25. Where they miss each other, the half width becomes
      // negative.
      low[p] = std::max(low[p], side.foot[p] - reach), high[p] = std::min(high[p], side.foot[p] + reach);
    }
  }
  for (int p = 0; p < 2; ++p) centre_[p] = 0.5 * (low[p] + high[p]), half_[p] = 0.5 * (high[p] - low[p]);
  // Starts with the height of the centre of `b` over that of `a`; Fill then adds what each part
  // rises from its centre to the centre of the rectangle.
  gap_ = Dot(n, away), gapError_ = 0;
  // The negative half width is what IsApart looks for. The slopes and bends are not set on this
  // way out.
  if (half_[0] < -margin || half_[1] < -margin) return true;
  for (int p = 0; p < 2; ++p) {
    // A miss within the margin shrinks to a rectangle of no width, so later a negative half width
    // means that the parts were found apart.
    half_[p] = std::max(half_[p], 0.);
    slope_[p] = slopeError_[p] = 0;
    for (int q = 0; q < 2; ++q) curve_[p][q] = curveError_[p][q] = third_[p][q][0] = third_[p][q][1] = 0;
  }
  if (!Fill(sides_[0], bendA, -1) || !Fill(sides_[1], bendB, 1)) return false;
  for (int p = 0; p < 2; ++p) {
    // From the values at the centre to ranges over the whole rectangle: the second derivative
    // changes by the third times the half width, and the slope by the second times the half width
    // plus half the third times its square.
    slopeRadius_[p] = slopeError_[p];
    for (int q = 0; q < 2; ++q) {
      bend_[p][q] = {curve_[p][q], curveError_[p][q]};
      slopeRadius_[p] += std::fabs(curve_[p][q]) * half_[q];
      for (int r = 0; r < 2; ++r) {
        const double change = std::fabs(third_[p][q][r]) * half_[r];
        bend_[p][q].r += change, slopeRadius_[p] += 0.5 * change * half_[q];
      }
    }
  }
  return true;
}

// The parameters by the place, wherever on the part. False where some places have several.
bool VekCellGap::Invert(Side& side) {
  // Needs `linear` and the radii of `along`. m bounds how far the linear inverse times the true
  // derivatives may be from the identity; spread is (1 - m)^-1 m, which bounds the relative error
  // of the inverse.
  const double(&L)[2][2] = side.linear;
  double m[2][2], spread[2][2];
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j)
      m[i][j] = std::fabs(L[i][0]) * side.along[0][j].r + std::fabs(L[i][1]) * side.along[1][j].r;
  const double rest = (1 - m[0][0]) * (1 - m[1][1]) - m[0][1] * m[1][0];
  constexpr double kLeast = 0.2;
  // With both diagonal entries 0.5 and no others, rest is 0.25 and the part passes with a spread
  // of 1; with 0.6 it is 0.16 and the part is refused. A zero determinant in Fill gives infinities
  // or NaN in m, which fail here as well.
  if (!(m[0][0] < 1 && m[1][1] < 1 && rest > kLeast)) return false;
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) spread[i][j] = ((1 - m[1 - i][1 - i]) * m[i][j] + m[i][1 - i] * m[1 - i][j]) / rest;
  for (int i = 0; i < 2; ++i)
    for (int p = 0; p < 2; ++p)
      side.inverse[i][p] = {L[i][p], spread[i][0] * std::fabs(L[0][p]) + spread[i][1] * std::fabs(L[1][p])};
  return true;
}

// Adds the height of one part, or subtracts it.
bool VekCellGap::Fill(Side& side, const VekSurfaceBend& exact, double sign) {
  const VekRange(&T)[2][2] = side.along;
  double(&L)[2][2] = side.linear;
  // Inverts the derivatives at the centre of the part. This must come before Invert, which reads
  // `linear` to bound the inverse elsewhere.
  const double determinant = T[0][0].m * T[1][1].m - T[0][1].m * T[1][0].m;
  L[0][0] = T[1][1].m / determinant, L[1][1] = T[0][0].m / determinant;
  L[0][1] = -T[0][1].m / determinant, L[1][0] = -T[1][0].m / determinant;
  if (exact.isFlat) return FillFlat(side, sign);
  Height height;
  if (!GetHeight(side, exact, height)) return false;
  AddHeight(side, height, sign);
  AddErrors(side, height);
  return true;
}

// A part of a plane is its linear map.
bool VekCellGap::FillFlat(Side& side, double sign) {
  const VekSurfaceCell& cell = *side.cell;
  const VekRange(&V)[2][2] = side.inverse;
  for (int p = 0; p < 2; ++p) {
    // The derivatives of a plane's linear map don't vary, so their radii are dropped; Invert then
    // yields an exact inverse. The turns are cleared because GetSlopeAlong reads them.
    for (int n = 0; n < 2; ++n) side.along[p][n].r = 0;
    std::fill_n(side.turns[p], 3, VekRange());
  }
  if (!Invert(side)) return false;
  for (int p = 0; p < 2; ++p) {
    // The rise along u and v, turned into a slope by place. It changes only slope_ and gap_, as a
    // plane adds neither bends nor errors.
    const double slope = Dot(frame_[2], cell.first[0]).m * V[0][p].m + Dot(frame_[2], cell.first[1]).m * V[1][p].m;
    slope_[p] += sign * slope, gap_ += sign * slope * (centre_[p] - side.foot[p]);
  }
  return true;
}

// With t the place and d the parameters, the derivatives of the height by t follow from those by d, for the height
// z(t(d)) is known: z'' (t_i, t_j) = z_ij - z' t_ij, and so on.
bool VekCellGap::GetHeight(Side& side, const VekSurfaceBend& exact, Height& height) const {
  const VekSurfaceCell& cell = *side.cell;
  const VekRange(&V)[2][2] = side.inverse;
  // All derivatives as they are at the centre, up to what the next ones change; those of second and third order by how
  // many are taken along v. In the plane, and above it.
  const auto widen = [&cell](VekRange* lower, const VekRange* higher, int n) {
    for (int i = 0; i < n; ++i) {
      double radius = 0;
      // One more derivative along u keeps the index, one along v raises it by one; hence i + k.
      for (int k = 0; k < 2; ++k) radius += (std::fabs(higher[i + k].m) + higher[i + k].r) * cell.h[k];
      // Keeps the narrower of the two bounds: a radius of 0.5 becomes 0.25 if the next derivatives
      // allow only that much over the cell.
      lower[i].r = std::min(lower[i].r, radius);
    }
  };
  VekRange firsts[3][2], seconds[3][3], thirds[3][4];
  for (int p = 0; p < 3; ++p) {
    for (int n = 0; n < 4; ++n) thirds[p][n] = Dot(frame_[p], exact.third[n]);
    // The huge radius stands for no bound yet, so that widen puts in the one from the third
    // derivatives. Seconds must be widened before firsts, which build on them.
    for (int n = 0; n < 3; ++n) seconds[p][n] = {Dot(frame_[p], exact.second[n]), 1e300};
    for (int n = 0; n < 2; ++n) firsts[p][n] = Dot(frame_[p], cell.first[n]);
    widen(seconds[p], thirds[p], 3), widen(firsts[p], seconds[p], 2);
  }
  // Hands on the narrowed ranges before Invert, whose result depends on their radii. The middles
  // stay the same, so `linear` still fits.
  for (int p = 0; p < 2; ++p) std::copy_n(firsts[p], 2, side.along[p]), std::copy_n(seconds[p], 3, side.turns[p]);
  if (!Invert(side)) return false;

  auto& [slopes, bends, steepers] = height;
  for (int p = 0; p < 2; ++p) slopes[p] = firsts[2][0] * V[0][p] + firsts[2][1] * V[1][p];
  // Takes off the part of the second derivative that comes from the place itself moving unevenly
  // with the parameters; what remains is the bending of the height over the plane.
  for (int n = 0; n < 3; ++n) bends[n] = seconds[2][n] - (slopes[0] * seconds[0][n] + slopes[1] * seconds[1][n]);
  VekRange changes[2][2];  // of the slopes by the parameters
  for (int p = 0; p < 2; ++p)
    for (int k = 0; k < 2; ++k) changes[p][k] = V[0][p] * bends[k] + V[1][p] * bends[k + 1];
  for (int n = 0; n < 4; ++n) {
    steepers[n] = thirds[2][n];
    for (int p = 0; p < 2; ++p) {
      steepers[n] = steepers[n] - slopes[p] * thirds[p][n];
      // A third derivative with n steps along v splits into a second and a single one in three
      // ways: 3 - n leave a step along u as the single one, n a step along v. For n = 1, that is
      // twice the mixed second with u and once the pure u one with v.
      if (n < 3) steepers[n] = steepers[n] - (3. - n) * (seconds[p][n] * changes[p][0]);
      if (n > 0) steepers[n] = steepers[n] - static_cast<double>(n) * (seconds[p][n - 1] * changes[p][1]);
    }
  }
  return true;
}

// The polynomial about the centre of the rectangle.
void VekCellGap::AddHeight(const Side& side, const Height& height, double sign) {
  const double(&L)[2][2] = side.linear;
  const auto& [slopes, bends, steepers] = height;
  // The derivatives are known at the part's own centre, so the polynomial is moved by `way` to the
  // centre of the rectangle. With a second derivative of 2, no others and a way of 0.5 in one
  // direction, the slope there gains 1 and the gap 0.25.
  const double way[2] = {centre_[0] - side.foot[0], centre_[1] - side.foot[1]};
  for (int p = 0; p < 2; ++p)
    for (int q = 0; q < 2; ++q) {
      double curve = 0;
      for (int i = 0; i < 2; ++i)
        for (int j = 0; j < 2; ++j) curve += bends[i + j].m * L[i][p] * L[j][q];
      double atCentre = curve;
      for (int r = 0; r < 2; ++r) {
        double third = 0;
        for (int i = 0; i < 2; ++i)
          for (int j = 0; j < 2; ++j)
            third += L[i][p] * L[j][q] * (steepers[i + j].m * L[0][r] + steepers[i + j + 1].m * L[1][r]);
        third_[p][q][r] += sign * third, atCentre += third * way[r];
        slope_[p] += sign * 0.5 * third * way[q] * way[r], gap_ += sign * third * way[p] * way[q] * way[r] / 6;
      }
      curve_[p][q] += sign * atCentre;
      slope_[p] += sign * curve * way[q], gap_ += sign * 0.5 * curve * way[p] * way[q];
    }
  for (int p = 0; p < 2; ++p) slope_[p] += sign * slopes[p].m, gap_ += sign * slopes[p].m * way[p];
}

// Adds the errors that the bounds of the third derivatives allow.
void VekCellGap::AddErrors(const Side& side, const Height& height) {
  const VekRange(&V)[2][2] = side.inverse;
  const double(&L)[2][2] = side.linear;
  // How far the parameters are from the centre: by the linear map, and at most.
  double least[2], most[2];
  // `reach` covers the farthest place of the rectangle, capped by the cell's half width, as no
  // parameter of the part lies beyond it.
  for (int i = 0; i < 2; ++i) {
    double reach = 0, error = 0;
    for (int p = 0; p < 2; ++p) {
      const double length = std::fabs(centre_[p] - side.foot[p]) + half_[p];
      reach += std::fabs(L[i][p]) * length, error += V[i][p].r * length;
    }
    least[i] = std::min(side.cell->h[i], reach), most[i] = least[i] + 2 * error;
  }
  double widest[2][2], narrow[2][2];
  for (int i = 0; i < 2; ++i)
    for (int p = 0; p < 2; ++p) narrow[i][p] = std::fabs(L[i][p]), widest[i][p] = narrow[i][p] + V[i][p].r;
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) {
      // `small` and `least` go with the polynomial's own cubic term, `large` and `most` with the
      // greatest one possible. Only the difference counts as error, so it vanishes when the third
      // derivatives and the inverse have no radius.
      double small = 0, large = 0;
      for (int k = 0; k < 2; ++k) {
        const VekRange& third = height.steepers[i + j + k];
        small += std::fabs(third.m) * least[k], large += (std::fabs(third.m) + third.r) * most[k];
      }
      // In one direction, a third derivative of 6 with radius 0.6 over a reach of 0.1 gives
      // (0.0066 - 0.006) / 6 = 0.0001. The errors of both parts add up, whatever the sign of their
      // heights.
      gapError_ += (large * most[i] * most[j] - small * least[i] * least[j]) / 6;
      for (int p = 0; p < 2; ++p) {
        slopeError_[p] += 0.5 * (large * widest[i][p] * most[j] - small * narrow[i][p] * least[j]);
        for (int q = 0; q < 2; ++q)
          curveError_[p][q] += large * widest[i][p] * widest[j][q] - small * narrow[i][p] * narrow[j][q];
      }
    }
}

// How much the gap differs from that at the centre of the rectangle, up to a margin beside it.
double VekCellGap::GetChange(double margin) const {
  // Sums the greatest size of each term over the rectangle. A slope of 0.1 and a second derivative
  // of 0.4 over a half width of 0.5 in one direction give 0.05 + 0.05. The margin widens only the
  // linear term.
  double change = gapError_;
  for (int p = 0; p < 2; ++p) {
    change += std::fabs(slope_[p]) * (half_[p] + margin);
    for (int q = 0; q < 2; ++q) {
      change += 0.5 * std::fabs(curve_[p][q]) * half_[p] * half_[q];
      for (int r = 0; r < 2; ++r) change += std::fabs(third_[p][q][r]) * half_[p] * half_[q] * half_[r] / 6;
    }
  }
  return change;
}

bool VekCellGap::IsApart(double margin) const {
  // Only parts that Set found apart have a negative half width. Asked with a larger margin than
  // Set was given, this may still say false.
  if (half_[0] < 0 || half_[1] < 0) return half_[0] < -margin || half_[1] < -margin;
  return std::fabs(gap_) > GetChange(margin) + margin;
}

bool VekCellGap::KeepsWithin(double distance) const {
  // Parts that don't lie over a common place get false here, not true.
  return half_[0] >= 0 && half_[1] >= 0 && std::fabs(gap_) + GetChange(0) <= distance;
}

VekRange VekCellGap::GetGreatestBend(double direction[2]) const {
  double angle = 0.5 * std::atan2(2 * bend_[0][1].m, bend_[0][0].m - bend_[1][1].m);
  // The angle so far is that of the greatest signed bend. When the sum of both main bends is
  // negative, the other one is larger in size, at a right angle. With bends of 1 and -3, the
  // direction becomes (0, 1) and the result -3.
  if (bend_[0][0].m + bend_[1][1].m < 0) angle += VekPIBY2;
  direction[0] = std::cos(angle), direction[1] = std::sin(angle);
  VekRange most;
  for (int p = 0; p < 2; ++p)
    for (int q = 0; q < 2; ++q) most = most + direction[p] * direction[q] * bend_[p][q];
  return most;
}

VekCellGap::Slope VekCellGap::GetSlopeAlong(int number, const double weights[2]) const {
  const Side& side = sides_[number];
  Slope slope{};
  for (int p = 0; p < 2; ++p) {
    // The tangent in the plane, at the centre up to how it turns on the way there.
    const VekRange along = weights[0] * side.along[p][0] + weights[1] * side.along[p][1];
    const VekRange* const turns = side.turns[p];
    const VekRange turn[2] = {weights[0] * turns[0] + weights[1] * turns[1],
                              weights[0] * turns[1] + weights[1] * turns[2]};
    double atCentre = along.m, error = 0;
    VekRange change[2];
    for (int q = 0; q < 2; ++q) {
      // How the tangent changes by place: its change by each parameter times how that parameter
      // changes with the place.
      change[q] = turn[0] * side.inverse[0][q] + turn[1] * side.inverse[1][q];
      const double way = centre_[q] - side.foot[q];
      atCentre += change[q].m * way, error += change[q].r * kSlack * (std::fabs(way) + half_[q]);
    }
    const VekRange here = GetSlope(p);
    slope.value = slope.value + here * along;
    // Keeps a small radius even where the ranges cancel to nothing, in proportion to the tangent's
    // length.
    slope.value.r += kRounding * std::fabs(along.m);
    slope.atCentre += slope_[p] * atCentre;
    slope.centreError += slopeError_[p] * (std::fabs(atCentre) + error) + std::fabs(slope_[p]) * error;
    // The product rule: the gap's slope changes along the tangent, and the tangent itself turns.
    for (int q = 0; q < 2; ++q) slope.change[q] = slope.change[q] + bend_[p][q] * along + here * change[q];
  }
  return slope;
}

void VekCellGap::Locate(int number, const double* t, double* uv) const {
  const Side& side = sides_[number];
  for (int i = 0; i < 2; ++i) {
    uv[i] = side.cell->c[i];
    for (int p = 0; p < 2; ++p) uv[i] += side.linear[i][p] * (centre_[p] + t[p] - side.foot[p]);
    // The linear map may lead out of the part. With centre 0.5, half width 0.1 and a result of
    // 0.7, the parameter becomes 0.6.
    uv[i] = std::clamp(uv[i], side.cell->c[i] - side.cell->h[i], side.cell->c[i] + side.cell->h[i]);
  }
}
