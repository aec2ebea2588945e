// When no closed curve can have been missed.

#include <algorithm>
#include <climits>
#include <cmath>

#include "VekMathJets.h"
#include "VekSphere.h"
#include "VekSurSurPair.h"
#include "VekSurSurSearch.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

// The greatest absolute value of what is known up to a radius.
double GetMost(VekRange a) { return std::fabs(a.m) + a.r; }

// The way from the centre of a ball to a part, and whether the part is farther from there than `reach`.
VekRange3 GetWay(const VekSurfaceCell& cell, const VekMathPoint& centre) {
  VekRange3 way;
  for (int k = 0; k < 3; ++k)
    way.c[k] = {0.5 * (cell.low[k] + cell.high[k]) - centre[k], 0.5 * (cell.high[k] - cell.low[k])};
  return way;
}
bool IsBeyond(const VekRange3& way, double reach) {
  double square = 0;
  for (const VekRange& c : way.c) {
    const double least = std::max(std::fabs(c.m) - c.r, 0.);
    square += least * least;
  }
  return square > reach * reach;
}

// Whether the squared distance from the centre is a convex function of the parameters there.
bool IsConvex(const VekSurfaceCell& cell, const VekRange3& way) {
  const VekRange3 &u = cell.first[0], &v = cell.first[1];
  const VekRange uu = Dot(u, u) + Dot(way, cell.second[0]), uv = Dot(u, v) + Dot(way, cell.second[1]),
                 vv = Dot(v, v) + Dot(way, cell.second[2]);
  constexpr double kMargin = 0.99;
  return uu.GetLow() > 0 && vv.GetLow() > 0 && GetMost(uv) * GetMost(uv) < kMargin * uu.GetLow() * vv.GetLow();
}
bool IsConvexAtCentre(VekSurfaceCell cell, const VekMathPoint& centre) {
  for (VekRange3* const vector : {cell.first, cell.first + 1, cell.second, cell.second + 1, cell.second + 2})
    for (VekRange& c : vector->c) c.r = 0;
  VekRange3 way;
  for (int k = 0; k < 3; ++k) way.c[k] = {cell.P[k] - centre[k], 0};
  return IsConvex(cell, way);
}

}  // namespace

// Whether the intersection crosses a border there, and the ball reaches far behind the other surface.
bool VekSurSurSearch::CrossesBorder(const double* x, double radius) const {
  constexpr double kLeastDepth = 100, kLeastSlope = 0.05;  // in resolutions; of the tangent
  VekMathVector normals[2];
  for (int side = 0; side < 2; ++side) {
    double jet[9];
    VekMathJet::Of(pair_.equations[side], x[2 * side], x[2 * side + 1], 1, jet);
    normals[side] = VekMathVector(jet + 3) ^ VekMathVector(jet + 6);
    normals[side].Normalize();
  }
  const double sine = (normals[0] ^ normals[1]).Norm();
  double tangent[4];
  if (0.5 * radius * sine * sine < kLeastDepth * pair_.resolution || pair_.system->EvalTangent(x, tangent) != VekMathOK)
    return false;
  const double least = kLeastSlope * pair_.ComputeLength(tangent);
  for (int k = 0; k < 4; ++k)
    if ((x[k] == pair_.domain.GetMin(k) || x[k] == pair_.domain.GetMax(k)) &&
        std::fabs(tangent[k]) * pair_.speed[k] >= least)
      return true;
  return false;
}

// Where the squared distance from the centre is convex, what lies in the ball is one convex part of the parameter
// plane, and its border one loop. Once something cuts that, no part of it is closed.
bool VekSurSurSearch::IsLoopCut(const std::vector<const double*>& starts) {
  if (foldTest_ || isKnown_ || !pair_.creases.empty()) return false;
  for (int side = 0; side < 2; ++side) {
    const VekSurface* const basic = pair_.surface[side]->GetBasicSurface();
    if (!basic->IsATypeOf(VekSphere::kType)) continue;
    const auto& ball = static_cast<const VekSphere&>(*basic);
    VekMathAxis frame;
    ball.GetAxis(frame);
    const auto crosses = [&](const double* x) { return CrossesBorder(x, ball.GetRadius()); };
    if (std::none_of(starts.begin(), starts.end(), crosses) ||
        !IsConvexAround(1 - side, frame.GetOrigin(), ball.GetRadius() + 2 * pair_.resolution))
      return false;
    touches_.clear(), approaches_.clear();
    hasContinuum_ = hasArea_ = false;
    return true;
  }
  return false;
}

bool VekSurSurSearch::IsConvexAround(int side, const VekMathPoint& centre, double reach) {
  constexpr size_t kMostCells = 40;
  Sheet& sheet = *sheets_[side];
  std::vector<int> patches;
  for (const VekBoxTree::Pair& near : FindNearPatches()) patches.push_back(side == 0 ? near.first : near.second);
  std::sort(patches.begin(), patches.end());
  patches.erase(std::unique(patches.begin(), patches.end()), patches.end());
  std::vector<int> cells = patches, away;
  double low[2] = {1e300, 1e300}, high[2] = {-1e300, -1e300};  // of all parts that reach the ball
  int first[2] = {INT_MAX, INT_MAX}, last[2] = {INT_MIN, INT_MIN};
  for (size_t i = 0; i < cells.size(); ++i) {
    if (cells.size() > kMostCells) return false;
    const Cell& cell = sheet[cells[i]];
    const VekRange3 way = GetWay(cell, centre);
    if (IsBeyond(way, reach)) {
      away.push_back(cells[i]);
    } else if (IsConvex(cell, way)) {
      for (int d = 0; d < 2; ++d) {
        const int patch = d ? cell.j : cell.i;
        low[d] = std::min(low[d], cell.c[d] - cell.h[d]), high[d] = std::max(high[d], cell.c[d] + cell.h[d]);
        first[d] = std::min(first[d], patch), last[d] = std::max(last[d], patch);
      }
    } else if (VekMathPoint(cell.P).DistanceTo(centre) <= reach && !IsConvexAtCentre(cell, centre)) {
      return false;
    } else {
      const int child = sheet.GetChildren(cells[i]);
      cells.push_back(child), cells.push_back(child + 1);
    }
  }
  // Between these parts it must be convex, too.
  const auto isBetween = [&](int i) {
    const int patch[2] = {sheet[i].i, sheet[i].j};
    return patch[0] >= first[0] && patch[0] <= last[0] && patch[1] >= first[1] && patch[1] <= last[1];
  };
  if (std::count_if(patches.begin(), patches.end(), isBetween) < (last[0] - first[0] + 1) * (last[1] - first[1] + 1))
    return false;
  return std::all_of(away.begin(), away.end(), [&](int i) {
    const Cell& cell = sheet[i];
    constexpr double kInside = 1 - 1e-9;  // of its width: neighbours share a border up to rounding
    for (int d = 0; d < 2; ++d)
      if (cell.c[d] + kInside * cell.h[d] <= low[d] || cell.c[d] - kInside * cell.h[d] >= high[d]) return true;
    return IsConvex(cell, GetWay(cell, centre));
  });
}
