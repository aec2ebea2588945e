// Regions over which the surfaces lie on each other: closed chains of curves with something in common inside.

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

struct Link {  // a curve of a chain, and whether the chain follows it
  size_t curve;
  bool isForward;
};

// The chains that lead back to where they began; each curve belongs to one at most.
class ChainFinder {
 public:
  ChainFinder(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves) : used_(curves.size()) {
    std::vector<std::vector<double>> places;
    const auto number = [&](const double* x) {
      for (size_t i = 0; i < places.size(); ++i)
        if (pair.IsSamePlace(places[i].data(), x)) return i;
      places.emplace_back(x, x + 4);
      return places.size() - 1;
    };
    for (const VekSurSurCurveRef& curve : curves) {
      double start[4], end[4];
      curve->GetExtremities(start, end);
      const size_t first = number(start);
      ends_.push_back({first, number(end)});
    }
  }

  bool Next(std::vector<Link>& chain) {
    for (; from_ < ends_.size(); ++from_) {
      if (used_[from_]) continue;
      chain = {{from_, true}};
      used_[from_] = true;
      if (GoOn(chain, ends_[from_][1], ends_[from_][0])) return true;
      used_[from_] = false;
    }
    return false;
  }

 private:
  bool GoOn(std::vector<Link>& chain, size_t at, size_t goal) {
    if (at == goal) return true;
    for (size_t i = 0; i < ends_.size(); ++i)
      for (const bool isForward : {true, false}) {
        if (used_[i] || ends_[i][isForward ? 0 : 1] != at) continue;
        used_[i] = true;
        chain.push_back({i, isForward});
        if (GoOn(chain, ends_[i][isForward ? 1 : 0], goal)) return true;
        chain.pop_back();
        used_[i] = false;
      }
    return false;
  }

  std::vector<std::vector<size_t>> ends_;
  std::vector<bool> used_;
  size_t from_ = 0;
};

struct Polygon {
  std::vector<double> u, v;

  double GetArea() const {
    double area = 0;
    for (size_t i = 0, j = u.size() - 1; i < u.size(); j = i++) area += 0.5 * (u[j] * v[i] - u[i] * v[j]);
    return area;
  }
  // Inside, or within the margins of an edge.
  bool Contains(double x, double y, const double margin[2]) const {
    bool isInside = false;
    for (size_t i = 0, j = u.size() - 1; i < u.size(); j = i++) {
      const double du = (u[i] - u[j]) / margin[0], dv = (v[i] - v[j]) / margin[1];
      const double px = (x - u[j]) / margin[0], py = (y - v[j]) / margin[1], square = du * du + dv * dv;
      const double t = square > 0 ? std::clamp((px * du + py * dv) / square, 0., 1.) : 0;
      if (std::hypot(px - t * du, py - t * dv) <= 1) return true;
      if ((v[i] > y) != (v[j] > y) && x < u[i] + (y - v[i]) / (v[j] - v[i]) * (u[j] - u[i])) isInside = !isInside;
    }
    return isInside;
  }
  // The middle of the widest stretch inside on the level half way up. False where all is narrower than the least width.
  bool FindInside(double leastWidth, double& x, double& y) const {
    const auto [low, high] = std::minmax_element(v.begin(), v.end());
    y = *low + 0.5123 * (*high - *low);  // hardly any corner lies there
    std::vector<double> crossings;
    for (size_t i = 0, j = u.size() - 1; i < u.size(); j = i++)
      if ((v[i] > y) != (v[j] > y)) crossings.push_back(u[i] + (y - v[i]) / (v[j] - v[i]) * (u[j] - u[i]));
    std::sort(crossings.begin(), crossings.end());
    double widest = leastWidth;
    for (size_t i = 0; i + 1 < crossings.size(); i += 2)
      if (crossings[i + 1] - crossings[i] > widest)
        widest = crossings[i + 1] - crossings[i], x = 0.5 * (crossings[i] + crossings[i + 1]);
    return widest > leastWidth;
  }
};

void AddTo(Polygon& polygon, VekSurSurResultCurve& curve, bool isForward, int side) {
  const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
  const int n = track.GetNumberOfPoints();
  for (int i = 0; i < n; ++i) {
    const double* x = track[isForward ? i : n - 1 - i];
    polygon.u.push_back(x[2 * side]), polygon.v.push_back(x[2 * side + 1]);
  }
}

Polygon MakePolygon(const std::vector<VekSurSurCurveRef>& curves, const std::vector<Link>& chain, int side) {
  Polygon polygon;
  for (const Link& link : chain) AddTo(polygon, *curves[link.curve].Get(), link.isForward, side);
  return polygon;
}

}  // namespace

void VekIntersectionSurSurGen::ComputeConfusedFaces() {
  while (FindConfusedFace()) CleanCurveInSurface();
}

bool VekIntersectionSurSurGen::FindPartner(const VekSurSurResultCurve&, double* uvrs) const {
  const VekSurSurPair& pair = RequirePair();
  VekSurParam there;
  if (!pair.surface[1]->InvertPoint(pair.EvalPoint(0, uvrs), pair.limits[1], there)) return false;
  there.GetParams(uvrs[2], uvrs[3]);
  return true;
}

bool VekIntersectionSurSurGen::FindConfusedFace() {
  const VekSurSurPair& pair = RequirePair();
  ChainFinder finder(pair, state_->curves);
  for (std::vector<Link> chain; finder.Next(chain);) {
    const Polygon polygons[2] = {MakePolygon(state_->curves, chain, 0), MakePolygon(state_->curves, chain, 1)};
    double x[4];
    // Two curves of one contact are no region.
    constexpr double kLeastWidth = 50;  // in resolutions
    if (!polygons[0].FindInside(kLeastWidth * pair.resolution / pair.speed[0], x[0], x[1]) ||
        !FindPartner(*state_->curves[chain[0].curve].Get(), x))
      continue;
    if (!pair.system->IsInSingularNeighbourhood(x)) continue;  // they only cross there
    std::vector<VekSurSurResultCurve*> edges;
    for (const Link& link : chain) edges.push_back(state_->curves[link.curve].Get());
    auto region = std::make_unique<VekSurSurResultLoop>(pair.surface[0], pair.surface[1], edges.data(),
                                                        static_cast<int>(edges.size()));
    region->SetOrientations(polygons[0].GetArea() > 0 ? 1 : -1, polygons[1].GetArea() > 0 ? 1 : -1);
    for (size_t i = 0; i < chain.size(); ++i) {
      const short sense = chain[i].isForward ? 1 : -1;
      region->SetEdgeSides(static_cast<int>(i), sense, sense);
      edges[i]->_RemovalMark = 3;  // it belongs to the region now
    }
    StoreSurfaceSolution(region.release());
    RemoveRedundantCurves();
    for (VekSurSurResultCurve* edge : edges) edge->_RemovalMark = 0;
    return true;
  }
  return false;
}

// By the first parameter plane, where the two sides of the second surface's seam are one place.
bool VekIntersectionSurSurGen::IsPointInLoop(const double* uvrs, const VekSurSurResultLoop& region) const {
  const VekSurSurPair& pair = RequirePair();
  Polygon polygon;
  for (int i = 0; i < region.GetNumberOfEdges(); ++i) {
    short sense, other;
    region.GetEdgeSides(i, sense, other);
    AddTo(polygon, *region.GetEdge(i), sense > 0, 0);
  }
  const double margin[2] = {pair.resolution / pair.speed[0], pair.resolution / pair.speed[1]};
  return polygon.Contains(uvrs[0], uvrs[1], margin);
}

// Drops curves inside the last region or on its border, where a seam may give them twice.
void VekIntersectionSurSurGen::CleanCurveInSurface() {
  for (VekSurSurCurveRef& curve : state_->curves) {
    double x[3][4];
    curve->GetExtremities(x[0], x[2]), curve->GetMiddlePoint(x[1]);
    if (std::all_of(x, x + 3, [&](const double* place) { return IsPointInLoop(place, *state_->regions.back()); }))
      curve->_RemovalMark = 1;
  }
  RemoveRedundantCurves();
}

int VekIntersectionSurSurGen::GetTangentDiagnostic(int* gap) {
  *gap = 0;
  int isInaccurate = 0;
  const VekTolerance& tolerance = GetFactory()->GetToleranceObject();
  const VekSurface* const* const surfaces = state_->surfaces;
  if (surfaces[0]->IsATypeOf(VekPlane::kType) && surfaces[1]->IsATypeOf(VekPlane::kType)) return 0;
  for (const auto& region : state_->regions)
    for (int i = 0; i < region->GetNumberOfEdges(); ++i) {
      VekEdgeCurve* const edge = region->GetEdge(i)->GetEdgeCurve(0);
      if (!edge) continue;
      VekEdgeCurveQuality quality(GetFactory(), state_->configuration.Get(), edge, nullptr, nullptr,
                                  edge->GetCurveOn(surfaces[0]), edge->GetCurveOn(surfaces[1]));
      constexpr int kSamples = 50;
      quality.SetNumberOfPoints(kSamples);
      const VekMathInterval angles = quality.ComputeMinMaxAngle();
      const double angle = std::max(std::fabs(angles.GetMin()), std::fabs(angles.GetMax()));
      if (angle > tolerance.AngleEpsilon() && angle < tolerance.UpperAngle()) isInaccurate = 1;
      const double width = quality.ComputeMaxGap(nullptr, nullptr, 0);
      if (width > tolerance.Resolution())
        *gap = 1;
      else if (width > 0.1 * tolerance.Resolution() && *gap == 0)
        *gap = 2;
    }
  return isInaccurate;
}
