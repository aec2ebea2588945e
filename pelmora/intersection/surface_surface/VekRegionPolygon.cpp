/*
 * Builds polygons in a surface's parameter plane from the border curves of shared regions, and
 * answers questions about places and rectangles with them. Curves are appended as rings, holes are
 * added as further rings, and inside is decided by the parity of crossings, so the sense of a ring
 * doesn't matter for it. Queries go through a tree of edges that is made when first needed and
 * extended when rings are added. VekIsInRegion combines the answers of both surfaces, and
 * VekRegionsByPlace first narrows down which regions to ask.
 */
#include "VekRegionPolygon.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>

#include "VekCommonNormal.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurSurPair.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// Calls visit(j, i) for the edge from place j to place i.
template <class Visit>
void ForEachEdge(const VekRegionPolygon& polygon, const Visit& visit) {
  // For ends {4, 7} the edges are 3-0, 0-1, 1-2, 2-3 and then 6-4, 4-5, 5-6: each ring starts with
  // the edge that closes it. An empty ring gives none.
  size_t start = 0;
  for (const size_t end : polygon.ends) {
    for (size_t i = start, j = end - 1; i < end; j = i++) visit(j, i);
    start = end;
  }
}

// Whether the edge from place j to place i meets a rectangle.
bool MeetsEdge(const VekRegionPolygon& polygon, size_t j, size_t i, const double* c, const double* h) {
  const double start[2] = {polygon.u[j], polygon.v[j]}, way[2] = {polygon.u[i] - start[0], polygon.v[i] - start[1]};
  // Each direction cuts the range of the edge that lies between its two sides. For the edge (0,0)
  // to (4,2) and a rectangle around (3,0) with half widths 0.5, u leaves 0.625 to 0.875 and v ends
  // at 0.25, so they don't meet. Mere touching counts as meeting.
  double first = 0, last = 1;  // of the edge, inside the rectangle
  for (int d = 0; d < 2; ++d) {
    const double from = c[d] - h[d], to = c[d] + h[d];
    if (way[d] == 0) {
      if (start[d] < from || start[d] > to) return false;
      continue;
    }
    const double a = (from - start[d]) / way[d], b = (to - start[d]) / way[d];
    first = std::max(first, std::min(a, b)), last = std::min(last, std::max(a, b));
  }
  return first <= last;
}

// Whether b lies on the straight way from a to c, but for rounding; by the speeds of the parameters.
bool IsOnWay(const double* a, const double* b, const double* c, const double* speed, double near) {
  const double ab[2] = {(b[0] - a[0]) * speed[0], (b[1] - a[1]) * speed[1]},
               bc[2] = {(c[0] - b[0]) * speed[0], (c[1] - b[1]) * speed[1]};
  // The cross product is the distance of b from the line times the length of the way. The scalar
  // product rejects a track that turns back on itself.
  return std::fabs(ab[0] * bc[1] - ab[1] * bc[0]) <= near * std::hypot(ab[0] + bc[0], ab[1] + bc[1]) &&
         ab[0] * bc[0] + ab[1] * bc[1] >= 0;
}

// Most borders are straight: their ends are enough, and a search asks for the polygon again and again.
void AddTo(VekRegionPolygon& polygon, VekSurSurResultCurve& curve, bool isForward, int side, bool isExact) {
  constexpr double kNear = 1e-6, kSag = 0.5;  // in resolutions
  const VekSurSurPair& pair = curve.GetPair();
  const VekMathSetOfPointsND& track = *curve.GetDefinitionPoints();
  const int n = track.GetNumberOfPoints();
  // A row of the track holds two parameters for each surface. Places are counted in the sense of
  // travel, so a backward curve is read from its end.
  const auto get = [&](int i) { return track[isForward ? i : n - 1 - i] + 2 * side; };
  const auto addBend = [&](int i) {  // to place i from the one before it
    const int first = isForward ? i - 1 : n - 1 - i;
    double x[4];
    pair.EvalOnTrack(track, first + 0.5, x);
    double sag = 0;
    for (int d = 0; d < 2; ++d)
      sag = std::hypot(sag, (x[2 * side + d] - std::midpoint(get(i - 1)[d], get(i)[d])) * pair.speed[2 * side + d]);
    // The sag of a chord falls with the square of the number of parts. A sag of 8 resolutions
    // gives sqrt(16) = 4 parts, so three places are added and about half a resolution of sag
    // remains.
    const double parts = std::ceil(std::sqrt(sag / (kSag * pair.resolution)));
    for (double part = 1; part < parts; ++part) {
      // `first` is the lower track index in either sense, so a backward curve runs through the
      // fractions from high to low.
      pair.EvalOnTrack(track, first + (isForward ? part : parts - part) / parts, x);
      polygon.Add(x + 2 * side);
    }
  };
  for (int i = 0, last = 0; i < n; ++i) {
    if (i > 0 && i + 1 < n && IsOnWay(get(last), get(i), get(i + 1), pair.speed + 2 * side, kNear * pair.resolution))
      continue;
    // Where places were left out the way is straight, so only neighbours on the track are tested
    // for a bend.
    if (isExact && i > 0 && last == i - 1) addBend(i);
    last = i;
    polygon.Add(get(i));
  }
}

}  // namespace

bool VekIsWideContact(const VekSurSurPair& pair, const double* x, const double* foot) {
  VekMathVector u, v;
  pair.surface[0]->EvalFirstDeriv(pair.CreateParam(0, x), u, v);
  // Turns the way from foot to x by a quarter and keeps its length on the surface, taking the
  // parameter lines as perpendicular. With a ratio of 2, a way of (0, 0.4) becomes (0.2, 0).
  const double ratio = u.Norm() / v.Norm(), across[2] = {(x[1] - foot[1]) / ratio, (foot[0] - x[0]) * ratio};
  constexpr double kSlant = 0.31;  // of the way to the border
  bool isInside = false;
  for (const int sense : {1, -1})
    for (const double slant : {0., kSlant}) {
      double y[4] = {x[0], x[1], x[2], x[3]};
      for (int k = 0; k < 2; ++k) y[k] += sense * across[k] + slant * (foot[k] - x[k]);
      // Probes outside the surface have no say, but at least one must lie inside for a positive
      // answer.
      if (!pair.IsInside(0, y, 0)) continue;
      isInside = true;
      if (!pair.Project(0, y) || !pair.KeepsTouching(x, y)) return false;
    }
  return isInside;
}

bool VekIsBesideBorder(const VekSurSurPair& pair, const double* x, double away, const double* foot) {
  // The foot lies on a chord. Where the border is bent on one surface only, the other one has the place.
  const auto touchesUpTo = [&](int side) {
    double there[4];
    std::copy_n(foot, 4, there);
    return pair.Project(side, there) && pair.KeepsTouching(x, there);
  };
  const bool isNear = away <= kBesideRegion * pair.resolution;
  return pair.KeepsTouching(x, foot) ? isNear || VekIsWideContact(pair, x, foot)
                                     : isNear && (touchesUpTo(0) || touchesUpTo(1));
}

// Places belong to no ring, and have no edges, until their end index is pushed to `ends`.
void VekRegionPolygon::Add(const double* uv) {
  u.push_back(uv[0]), v.push_back(uv[1]);
  for (const int d : {0, 1}) low[d] = std::min(low[d], uv[d]), high[d] = std::max(high[d], uv[d]);
}

// `next` must follow directly in edge order: the first two levels describe where this stretch
// begins, the last two where the joined one ends.
void VekRegionPolygon::Stretch::Join(const Stretch& next) {
  for (const int d : {0, 1}) low[d] = std::min(low[d], next.low[d]), high[d] = std::max(high[d], next.high[d]);
  levels[2] = next.levels[2], levels[3] = next.levels[3];
}

// One edge leads to each place of a finished ring, so the size of the tree is also the index of
// the first place not yet in it. Rings may be appended between queries, but places already in the
// tree must not change, as that goes unnoticed. Although const, this writes edges_.
const VekBoundTree<VekRegionPolygon::Stretch>& VekRegionPolygon::RequireEdges() const {
  size_t start = edges_.GetSize();
  if (start == u.size()) return edges_;
  constexpr double kForRounding = 1e-12;
  double near[2];
  // The boxes are widened slightly, so that rounding doesn't exclude an edge that runs just along
  // a queried place.
  for (const int d : {0, 1}) near[d] = kForRounding * std::max(std::fabs(low[d]), std::fabs(high[d]));
  std::vector<Stretch> added;
  for (auto end = std::ranges::upper_bound(ends, start); end != ends.end(); start = *end++)
    for (size_t i = start, j = *end - 1; i < *end; j = i++)
      added.push_back({{std::min(u[j], u[i]) - near[0], std::min(v[j], v[i]) - near[1]},
                       {std::max(u[j], u[i]) + near[0], std::max(v[j], v[i]) + near[1]},
                       j,
                       {v[j], v[*end - 1], v[*end - 1], v[i]}});
  if (edges_.GetSize() == 0)
    edges_ = VekBoundTree<Stretch>(added);
  else
    for (const Stretch& edge : added) edges_.Set(edges_.GetSize(), edge);
  return edges_;
}

template <class Visit>
void VekRegionPolygon::VisitNear(const double* c, const double* h, const Visit& visit) const {
  const VekBoundTree<Stretch>& edges = RequireEdges();
  bool goesOn = true;
  const auto isNear = [&](const Stretch& stretch) {
    for (const int d : {0, 1})
      if (c[d] + h[d] < stretch.low[d] || c[d] - h[d] > stretch.high[d]) return false;
    return goesOn;
  };
  // Once visit has returned false, isNear refuses all further stretches too, which ends the search
  // early.
  edges.VisitWhere(isNear, [&](size_t i) { goesOn = goesOn && visit(edges[i].start, i); });
}

// Counts the edges crossed on the way from the place towards larger x; an odd number means inside.
bool VekRegionPolygon::IsAround(double x, double y) const {
  bool isInside = false;
  const auto isOpen = [&](const Stretch& stretch) {
    if (y < stretch.low[1] || y > stretch.high[1] || x > stretch.high[0]) return false;
    if (x >= stretch.low[0]) return true;
    // Such a stretch is counted without being opened. With levels 1, 5, 5, 3 and y = 2, three lie
    // above, so the crossings are odd. As this changes isInside, it relies on being asked once for
    // each stretch.
    for (const double level : stretch.levels) isInside ^= level > y;  // all that cross the line do so beyond the place
    return false;
  };
  const VekBoundTree<Stretch>& edges = RequireEdges();
  edges.VisitWhere(isOpen, [&](size_t i) {
    const size_t j = edges[i].start;
    // The half-open comparison counts a corner on the line once and leaves out level edges, which
    // would divide by zero.
    if ((v[i] > y) != (v[j] > y) && x < u[i] + (y - v[i]) / (v[j] - v[i]) * (u[j] - u[i])) isInside = !isInside;
  });
  return isInside;
}

double VekRegionPolygon::GetArea() const {
  double area = 0;
  ForEachEdge(*this, [&](size_t j, size_t i) { area += 0.5 * (u[j] * v[i] - u[i] * v[j]); });
  return area;
}

// Dividing by the margins turns the ellipse around the place into a unit circle, so both margins
// must be positive. An edge without length is measured as a point.
bool VekRegionPolygon::Contains(double x, double y, const double margin[2]) const {
  bool isOn = false;
  const double centre[2] = {x, y};
  VisitNear(centre, margin, [&](size_t j, size_t i) {
    const double du = (u[i] - u[j]) / margin[0], dv = (v[i] - v[j]) / margin[1];
    const double px = (x - u[j]) / margin[0], py = (y - v[j]) / margin[1], square = du * du + dv * dv;
    const double t = square > 0 ? std::clamp((px * du + py * dv) / square, 0., 1.) : 0;
    const double awayX = px - t * du, awayY = py - t * dv;
    isOn = awayX * awayX + awayY * awayY <= 1;
    return !isOn;
  });
  return isOn || IsAround(x, y);
}

int VekRegionPolygon::Compare(const double* c, const double* h) const {
  for (const int d : {0, 1})
    if (c[d] + h[d] < low[d] || c[d] - h[d] > high[d]) return -1;
  bool isMet = false;
  VisitNear(c, h, [&](size_t j, size_t i) { return !(isMet = MeetsEdge(*this, j, i, c, h)); });
  // If no edge meets the rectangle, it lies wholly on one side, and its centre can speak for all
  // of it.
  return isMet ? 0 : IsAround(c[0], c[1]) ? 1 : -1;
}

bool VekRegionPolygon::Holds(const double* c, const double* h, const double near[2], const double margin[2]) const {
  // With half width 0.5, near 0.01 and margin 0.1, the rectangle shrunk to 0.49 must be free of
  // edges and inside, and slanted edges must also stay out of the one grown to 0.6.
  const double narrow[2] = {std::max(h[0] - near[0], 0.), std::max(h[1] - near[1], 0.)},
               wide[2] = {h[0] + margin[0], h[1] + margin[1]};
  bool holds = Compare(c, narrow) == 1;
  if (!holds) return false;
  VisitNear(c, wide, [&](size_t j, size_t i) {
    // Such an edge is already known to stay out of the narrow rectangle, which is all that is
    // asked of it.
    const bool isAlongLine = std::fabs(u[i] - u[j]) <= near[0] || std::fabs(v[i] - v[j]) <= near[1];
    return holds = isAlongLine || !MeetsEdge(*this, j, i, c, wide);
  });
  return holds;
}

// Needs at least one place in the polygon. When it returns false, x is unchanged, though y may
// have been set.
bool VekRegionPolygon::FindInside(double leastWidth, double leastHeight, double& x, double& y) const {
  const auto [low, high] = std::minmax_element(v.begin(), v.end());
  if (*high - *low <= leastHeight) return false;
  y = *low + 0.5123 * (*high - *low);  // hardly any corner lies there
  std::vector<double> crossings;
  ForEachEdge(*this, [&](size_t j, size_t i) {
    if ((v[i] > y) != (v[j] > y)) crossings.push_back(u[i] + (y - v[i]) / (v[j] - v[i]) * (u[j] - u[i]));
  });
  std::sort(crossings.begin(), crossings.end());
  double widest = leastWidth;
  // Sorted crossings bound the inside in pairs. For 0, 1, 4, 10 the stretches are 0 to 1 and 4 to
  // 10, and x becomes 4 + 0.4721 * 6 = 6.8326.
  for (size_t i = 0; i + 1 < crossings.size(); i += 2)
    if (crossings[i + 1] - crossings[i] > widest)
      widest = crossings[i + 1] - crossings[i], x = std::lerp(crossings[i], crossings[i + 1], 0.4721);
  return widest > leastWidth;
}

VekRegionPolygon VekMakePolygon(const std::vector<VekSurSurCurveRef>& curves, const std::vector<VekChainLink>& chain,
                                int side, bool isExact) {
  VekRegionPolygon polygon;
  for (const VekChainLink& link : chain) AddTo(polygon, *curves[link.curve].Get(), link.isForward, side, isExact);
  polygon.ends.push_back(polygon.u.size());
  return polygon;
}

VekRegionPolygon VekMakePolygon(const VekSurSurResultLoop& region, int side, bool isExact) {
  VekRegionPolygon polygon;
  for (int i = 0; i < region.GetNumberOfEdges(); ++i) {
    short sense, other;
    region.GetEdgeSides(i, sense, other);
    AddTo(polygon, *region.GetEdge(i), sense > 0, side, isExact);
  }
  polygon.ends.push_back(polygon.u.size());
  return polygon;
}

std::vector<std::array<VekRegionPolygon, 2>> VekMakePolygons(const VekSurSurState& state) {
  std::vector<std::array<VekRegionPolygon, 2>> regions;
  for (const auto& region : state.regions)
    regions.push_back({VekMakePolygon(*region, 0, true), VekMakePolygon(*region, 1, true)});
  for (size_t side = 0; side < 2 && !regions.empty(); ++side) {
    // The holes of a surface are found once and offered to each region, after all outer rings are
    // there.
    const VekRegionHoles holes(*state.pair, state.curves, static_cast<int>(side));
    for (auto& region : regions) holes.AddTo(region[side]);
  }
  return regions;
}

// On a seam a place may lie beside the region on one surface only. So may one where another sheet of a surface crosses
// the shared area of the other surface: it does not belong to the region.
bool VekIsInRegion(const VekSurSurPair& pair, const double* uvrs, const std::array<VekRegionPolygon, 2>& region) {
  const auto holds = [&](int side) {
    const VekRegionPolygon& polygon = region[static_cast<size_t>(side)];
    const double* const speed = pair.speed + 2 * side;
    // The resolution is a length; divided by the speed of a parameter it becomes a step in that
    // parameter.
    const double margin[2] = {pair.resolution / speed[0], pair.resolution / speed[1]};
    const double at[2] = {uvrs[2 * side], uvrs[2 * side + 1]};
    if (polygon.Contains(at[0], at[1], margin)) return true;
    for (const int k : {0, 1}) {  // both sides of a seam are one place
      const double low = pair.domain.GetMin(2 * side + k), high = pair.domain.GetMax(2 * side + k);
      if (!pair.features[side].IsClosed(k) || (at[k] - low > margin[k] && high - at[k] > margin[k])) continue;
      // Takes the opposite side: on a closed range from 0 to 1 with margin 0.01, a place at 0.995
      // is tried again at 0.
      const double across = at[k] - low < high - at[k] ? high : low;
      if (k ? polygon.Contains(at[0], across, margin) : polygon.Contains(across, at[1], margin)) return true;
    }
    return false;
  };
  const bool isInFirst = holds(0);
  // If the surfaces disagree, the place counts only near a singularity, where parameters of one
  // surface may say little about the position.
  return isInFirst == holds(1) ? isInFirst : pair.system->IsInSingularNeighbourhood(uvrs);
}

// The middle point stands for the whole curve: it must lie on none of the borders of the four
// parameters.
bool VekIsInnerBorder(VekSurSurResultCurve& curve) {
  if (curve.GetCreatorFlag() != VekIntersectionSurSurGen::CurveOnBorder) return false;
  const VekSurSurPair& pair = curve.GetPair();
  double x[4];
  curve.GetMiddlePoint(x);
  return std::ranges::none_of(std::array{0, 1, 2, 3}, [&](int k) { return pair.IsOnBorder(k, x[k]); });
}

// Collects the inner borders, joins them into closed chains and keeps those that enclose an area.
// The holes store plain pointers to the curves, which therefore have to outlive this object.
VekRegionHoles::VekRegionHoles(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves, int side)
    : margin_{pair.resolution / pair.speed[2 * side], pair.resolution / pair.speed[2 * side + 1]} {
  std::vector<VekSurSurCurveRef> inner;
  for (const VekSurSurCurveRef& curve : curves)
    if (VekIsInnerBorder(*curve.Get())) inner.push_back(VekSurSurCurveRef::Share(curve.Get()));
  if (inner.empty()) return;
  VekClosedChainFinder finder(pair, inner);
  for (std::vector<VekChainLink> chain; finder.Next(chain);) {
    Hole hole{VekMakePolygon(inner, chain, side), 0, 0, {}};
    // Also provides the inner place by which AddTo tells whether the hole lies in a polygon.
    if (!hole.polygon.FindInside(0, 0, hole.x, hole.y)) continue;
    for (const VekChainLink& link : chain) hole.border.push_back(inner[link.curve].Get());
    holes_.push_back(std::move(hole));
  }
  std::ranges::stable_sort(holes_, std::greater(), [](const Hole& hole) { return std::fabs(hole.polygon.GetArea()); });
}

void VekRegionHoles::AddTo(VekRegionPolygon& polygon, const std::set<const VekSurSurResultCurve*>& around) const {
  const auto isTaken = [&](const VekSurSurResultCurve* curve) {
    return curve->_RemovalMark == 3 || around.contains(curve);
  };
  // The order matters: once a large hole is a ring of the polygon, the inner place of a smaller
  // one within it is no longer inside, and that one is left out.
  for (const Hole& hole : holes_) {
    const auto reachesBeyond = [&](size_t d) {  // as one does that lies around the polygon
      return hole.polygon.low[d] < polygon.low[d] - margin_[d] || hole.polygon.high[d] > polygon.high[d] + margin_[d];
    };
    if (reachesBeyond(0) || reachesBeyond(1) || std::ranges::any_of(hole.border, isTaken) ||
        !polygon.Contains(hole.x, hole.y, margin_))
      continue;
    polygon.u.insert(polygon.u.end(), hole.polygon.u.begin(), hole.polygon.u.end());
    polygon.v.insert(polygon.v.end(), hole.polygon.v.begin(), hole.polygon.v.end());
    // The end counts from the start of the whole polygon, and the next Contains adds the new ring
    // to the tree.
    polygon.ends.push_back(polygon.u.size());
  }
}

void VekRegionsByPlace::Reach::Join(const Reach& other) {
  for (const int d : {0, 1}) low[d] = std::min(low[d], other.low[d]), high[d] = std::max(high[d], other.high[d]);
}

// The index in each tree is the rank in `regions`, so Hold must be given the same regions in the
// same order.
VekRegionsByPlace::VekRegionsByPlace(const std::vector<std::array<VekRegionPolygon, 2>>& regions) {
  for (const size_t side : {0, 1}) {
    std::vector<Reach> reaches;
    for (const auto& region : regions)
      reaches.push_back({{region[side].low[0], region[side].low[1]}, {region[side].high[0], region[side].high[1]}});
    reaches_[side] = VekBoundTree<Reach>(reaches);
  }
}

std::vector<size_t> VekRegionsByPlace::FindAround(const VekSurSurPair& pair, const double* uvrs) const {
  std::vector<size_t> found;
  for (const int side : {0, 1}) {
    double half[2];
    for (const int d : {0, 1}) {
      const int k = 2 * side + d;
      half[d] = pair.resolution / pair.speed[k];
      const VekMathInterval all = pair.domain.GetInterval(k);
      const bool isOnSeam =
          pair.features[side].IsClosed(d) && std::min(uvrs[k] - all.GetMin(), all.GetMax() - uvrs[k]) <= half[d];
      // Half a width plus the whole range reaches over to the far side of the seam; this may find
      // too many regions, which the exact test then sorts out.
      if (isOnSeam) half[d] += all.Length();  // both sides of it are one place
    }
    VisitNear(side, uvrs + 2 * side, half, [&](size_t i) { return found.push_back(i), true; });
  }
  std::ranges::sort(found);
  // A region near the place on both surfaces was found twice.
  found.erase(std::unique(found.begin(), found.end()), found.end());
  return found;
}

bool VekRegionsByPlace::Hold(const VekSurSurPair& pair, const double* uvrs,
                             const std::vector<std::array<VekRegionPolygon, 2>>& regions) const {
  return std::ranges::any_of(FindAround(pair, uvrs),
                             [&](size_t region) { return VekIsInRegion(pair, uvrs, regions[region]); });
}
