/*
 * Answers questions about a cell of a surface grid and its sides: where a curve crosses a border,
 * which side is nearest, whether a point lies at a border or seam. Sides 0 to 3 are low U, low V,
 * high U and high V, so side % 2 is the parameter held fixed and side < 2 means the low end;
 * four-value bounds follow the same order. The functions keep no state and hand results back
 * through their arguments. A crossing is given in the parameters of the cell's own surface, while
 * the bounds read from the grid are global.
 */
#include "pelmora/projection/VekMultiSurfaceCells.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekMathBox.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMultiSurface.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/projection/VekSetOfLayDownPoint.h"
#include "pelmora/projection/VekSystemProjCrvIsopar.h"

// Solves for a place on the border and a curve parameter together, first on the cell and then on
// its neighbour. Returns 1 when the sides solved come below the distance; onCell may already be
// filled when the neighbour fails. residual is the larger squared value, not a distance.
int VekComputeBorderCrossing(const VekCurve* curve, const VekMultiSurface* grid,
                             VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, double distance,
                             const double estimate[3], const int cell[2], int side, int onCellOnly, double low,
                             double high, double onCell[3], double onNeighbour[3], double& residual) {
  residual = 0;
  if (VekReportIf(!curve || !grid)) return 0;
  const int fixed = side % 2, running = 1 - fixed;
  const VekMathFunctionX* c[3];
  curve->GetEquation(c[0], c[1], c[2]);
  double local[2];
  int unused[2];
  grid->ConvertGlobalToLocal(estimate[0], estimate[1], local[0], local[1], unused[0], unused[1]);
  for (const bool isNeighbour : {false, true}) {
    if (isNeighbour && onCellOnly) break;
    int at[2] = {cell[0], cell[1]};
    if (isNeighbour) at[fixed] += side < 2 ? -1 : 1;
    VekSurLimits limits;
    const VekSurface* const surface = grid->GetSurface(at[0], at[1], limits);
    if (VekReportIf(!surface)) return 0;
    double bounds[4];
    limits.GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
    // The neighbour has the shared border on its opposite side: for side 2, the cell one further
    // in U is cut at its side 0.
    const double border = bounds[isNeighbour ? (side + 2) % 4 : side];
    const VekMathFunctionXY* s[3];
    surface->GetEquation(s[0], s[1], s[2]);
    std::unique_ptr<VekSystemProjCrvIsopar> system;
    if (fixed)
      system = std::make_unique<VekSystemProjCrvIsoparV>(configuration, s, c, border, tolerance);
    else
      system = std::make_unique<VekSystemProjCrvIsoparU>(configuration, s, c, border, tolerance);
    const VekMathInterval2D box(VekMathInterval(bounds[running], bounds[2 + running]), VekMathInterval(low, high));
    double x = std::clamp(local[running], bounds[running], bounds[2 + running]), t = std::clamp(estimate[2], low, high);
    const auto measure = [&] { return std::pow(system->EvalF(x, t), 2) + std::pow(system->EvalG(x, t), 2); };
    system->SolveSafeNewton(x, t, box);
    double left = measure();
    // The full search runs when Newton from the estimate fails; the negated test sends a NaN
    // there, too. Among the roots, the one with the lowest curve parameter wins.
    if (!(left < distance * distance)) {
      VekMathSetOfPointsND roots(2);
      if (system->Solve(box, roots) == VekMathOK && roots.GetNumberOfPoints() > 0) {
        int first = 0;
        for (int i = 1; i < roots.GetNumberOfPoints(); ++i)
          if (roots[i][1] <= roots[first][1]) first = i;
        x = roots[first][0], t = roots[first][1];
        left = measure();
      }
    }
    residual = std::max(residual, left);
    if (!(left < distance * distance)) return 0;
    double* const out = isNeighbour ? onNeighbour : onCell;
    out[fixed] = border, out[running] = x, out[2] = t;
  }
  if (onCellOnly) std::copy_n(onCell, 3, onNeighbour);
  return 1;
}

// Goes by index alone, without a wrap for closed grids: with nU = 3, side 2 of a cell at U index 2
// gives 0.
int VekIsInternalCellSide(int side, const int cell[2], int nU, int nV) {
  const int last[2] = {nU - 1, nV - 1};
  return cell[side % 2] != (side < 2 ? 0 : last[side % 2]);
}

void VekGetMultiSurfaceBound(const VekMultiSurface* grid, int side, const int cell[2], double& bound) {
  if (!grid) return VekOzmnull();
  double bounds[4];
  grid->GetInternalGlobalLimits(cell[0], cell[1], bounds[0], bounds[1], bounds[2], bounds[3]);
  // Another side number leaves bound as it was.
  if (side >= 0 && side < 4) bound = bounds[side];
}

void VekNearestCellSide(const double uv[2], const double bounds[4], int& side) {
  double unused;
  VekNearestCellSideValue(uv, bounds, side, unused);
}

// Measures to the border lines, not to their segments. On a tie the lower side number stays, as
// the test is strict.
void VekNearestCellSideValue(const double uv[2], const double bounds[4], int& side, double& bound) {
  side = 0;
  for (int i = 1; i < 4; ++i)
    if (std::fabs(bounds[i] - uv[i % 2]) < std::fabs(bounds[side] - uv[side % 2])) side = i;
  bound = bounds[side];
}

// Within slack of a tie the direction decides: a steep segment takes a U border, a flat one a V
// border. In a unit cell with slack 0.02, the point (0.95, 0.04) is 0.04 off side 1 and 0.05 off
// side 2; a steep segment gets side 2, a flat one side 1.
void VekNearestCellSideOnSegment(double slack, const double from[2], const double to[2], const double bounds[4],
                                 int& side, double& bound) {
  const bool isSteep = std::fabs(to[1] - from[1]) > std::fabs(to[0] - from[0]);
  side = 0;
  for (int i = 1; i < 4; ++i) {
    const double more = std::fabs(bounds[i] - from[i % 2]) - std::fabs(bounds[side] - from[side % 2]);
    if (more < 0 || (more < slack && isSteep == (i == 2))) side = i;
  }
  bound = bounds[side];
}

// The flags run low U, high U, low V, high V, unlike the side numbers. At most one is set per
// direction, and the low end goes first.
bool VekGetPointBorderFlags(const double uv[2], const double u[2], const double v[2], double tolerance, int flags[4]) {
  const double* const bounds[2] = {u, v};
  bool isNear = false;
  for (const int k : {0, 1}) {
    flags[2 * k] = std::fabs(bounds[k][0] - uv[k]) < tolerance;
    flags[2 * k + 1] = !flags[2 * k] && std::fabs(bounds[k][1] - uv[k]) < tolerance;
    isNear = isNear || flags[2 * k] || flags[2 * k + 1];
  }
  return isNear;
}

void VekIsOnClosureSeam(const double uv[2], const VekMultiSurface* grid, double tolerance, int& inU, int& inV) {
  inU = inV = 0;
  if (!grid) return VekOzmnull();
  double bounds[4];
  grid->GetGlobalLimits(bounds[0], bounds[1], bounds[2], bounds[3]);
  const auto isNear = [&](int k) {
    return std::min(std::fabs(uv[k] - bounds[k]), std::fabs(uv[k] - bounds[2 + k])) <= tolerance;
  };
  inU = grid->IsC0ClosedU() && isNear(0), inV = grid->IsC0ClosedV() && isNear(1);
}

void VekHasEqualHalves(const VekMultiSurface* grid, int& inU, int& inV) {
  inU = inV = 0;
  if (!grid) return;
  const auto areEqual = [&](int k) {
    double width[2];
    for (const int i : {0, 1}) {
      double bounds[4];
      grid->GetInternalGlobalLimits(k ? 0 : i, k ? i : 0, bounds[0], bounds[1], bounds[2], bounds[3]);
      width[i] = std::fabs(bounds[2 + k] - bounds[k]);
    }
    // The added 1 keeps the allowance from vanishing with small widths: at 0.001 it is still about
    // one RelativeEpsilon.
    return std::fabs(width[0] - width[1]) <=
           (std::max(width[0], width[1]) + 1) * VekGetDefaultTolerance().RelativeEpsilon();
  };
  // The count is tested before areEqual, which asks for the cells 0 and 1.
  inU = grid->IsC0ClosedU() && grid->GetNumberOfSurfacesU() == 2 && areEqual(0);
  inV = grid->IsC0ClosedV() && grid->GetNumberOfSurfacesV() == 2 && areEqual(1);
}

// Returns 0 when the point sits near a side and the tangent leads out through it. Running along a
// border still counts as entering, as the cosine has to exceed 0.1.
int VekIsTangentEnteringDomain(const VekSurface* surface, const VekSurLimits& limits, const VekSurParam& at,
                               const VekCrvParam& onCurve, const VekCurve* curve, double step) {
  if (VekReportIf(!curve || !surface)) return 0;
  constexpr double kAlong = 0.1;  // cosine
  const VekMathVector tangent = curve->EvalFirstDeriv(onCurve);
  VekMathVector along[2];
  surface->EvalFirstDeriv(at, along[0], along[1]);
  double bounds[4], uv[2];
  limits.GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
  at.GetParams(uv[0], uv[1]);
  for (int side = 0; side < 4; ++side) {
    const VekMathVector& across = along[side % 2];
    // The derivative's size turns the parameter gap into a length. It is compared squared, so a
    // step of 4 means closer than 0.2.
    const double away = (uv[side % 2] - bounds[side]) * across.Norm(), outwards = side < 2 ? -1 : 1;
    if (away * away < 0.01 * step && outwards * (tangent * across) > kAlong * tangent.Norm() * across.Norm()) return 0;
  }
  return 1;
}

// The result is one parameter rectangle around the patches whose boxes come within the distance,
// so it can take in patches between them that do not. It stays empty when none comes near.
void VekGetPatchLimitsAroundPoint(const VekSurface* surface, double distance, const VekMathPoint& point,
                                  const VekSurLimits& limits, VekSurLimits& near) {
  near = VekSurLimits();
  if (!surface) return VekOzmnull();
  double unused[4];
  int first[2], last[2];
  limits.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first[0], first[1], last[0], last[1]);
  for (int i = first[0]; i <= last[0]; ++i)
    for (int j = first[1]; j <= last[1]; ++j) {
      VekSurLimits patch = surface->GetPatchLimits(i, j);
      patch.SetToIntersection(limits);
      if (patch.IsEmpty()) continue;
      const VekMathBox box = surface->GetBoundingBox(patch);
      if (box.SquareDistanceTo(VekMathBox(point, point)) > distance * distance) continue;
      if (near.IsEmpty())
        near = patch;
      else
        near.AddInside(patch);
    }
}

void VekInterpolateOnSegment(const double from[3], const double to[3], int side, double value, double out[3],
                             const VekTolerance& tolerance) {
  const int k = side % 2;
  const double step = to[k] - from[k];
  // A segment that hardly moves in this parameter gives no usable ratio, so its middle is taken.
  // From 2 to 4, the value 2.5 gives 0.25; a value outside the segment extrapolates.
  const double ratio = std::fabs(step) > tolerance.Resolution() ? (value - from[k]) / step : 0.5;
  for (int i = 0; i < 3; ++i) out[i] = from[i] + ratio * (to[i] - from[i]);
  // Set once more to be exact, free of the rounding above.
  out[k] = value;
}

int VekGetLayDownPointFlag(int index, const VekSetOfLayDownPoint& points) {
  if (VekReportIf(index < 0 || index >= points.GetNumberOfPoints())) return 0;
  VekLayDownPoint point;
  points.GetPoint(index, point);
  // The first point counts even without a local parameter.
  return index == 0 || point.HasLocalParam();
}
