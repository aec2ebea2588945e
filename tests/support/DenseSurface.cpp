/*
 * Finds the places of a surface where the distance to a point is least or stationary. The
 * constructor makes one area for each patch within the limits and stores a grid of evaluated
 * nodes, which the queries scan for starts. GetNearest and FindMinima descend from nodes that are
 * least among their neighbours, and FindMinima also checks its results from adjoining patches.
 * FindFeet runs Newton steps wherever both slopes may vanish, so it finds saddles and maxima too.
 * Add merges places by their points in space, since parameters differ across seams and poles.
 */
#include "DenseSurface.h"

#include <algorithm>
#include <cmath>

#include "VekSurface.h"

struct DenseSurface::Jet {
  // The square is that of the full distance, while g and h are the first and second derivatives of
  // half of it, which saves a factor of 2.
  double square, g[2], h[3], metric[3];  // of half the squared distance; (uu, uv, vv)
  VekMathPoint point;
};

DenseSurface::DenseSurface(const VekSurface* surface, const VekSurLimits& limits, int samplesPerPatch, int samples)
    : surface_(surface) {
  double u0, v0, u1, v1;
  int i0, j0, i1, j1;
  limits.GetLocalExtremities(u0, v0, u1, v1, i0, j0, i1, j1);
  // The call before is needed for the patch indices; this one replaces its local parameters by
  // global ones.
  limits.GetExtremities(u0, v0, u1, v1);
  VekMathPoint low, high;
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j) {
      VekSurLimits cell;
      surface->GetInternalPatchLimits(i, j, cell);
      double a[2], b[2];
      cell.GetExtremities(a[0], a[1], b[0], b[1]);
      // The outermost patches end at the limits and inner ones at their own borders. The node
      // count is taken before this area adds any, so it is the index of its first node. The
      // samples are shared among the patches of a direction: 60 over 4 patches give 15 each,
      // unless samplesPerPatch is more.
      Area area{
          i,
          j,
          {i == i0 ? u0 : std::max(u0, a[0]), j == j0 ? v0 : std::max(v0, a[1])},
          {i == i1 ? u1 : std::min(u1, b[0]), j == j1 ? v1 : std::min(v1, b[1])},
          nodes_.size(),
          {std::max(samplesPerPatch, samples / (i1 - i0 + 1)), std::max(samplesPerPatch, samples / (j1 - j0 + 1))}};
      if (!(area.low[0] < area.high[0]) || !(area.low[1] < area.high[1])) continue;
      for (int a1 = 0; a1 <= area.n[0]; ++a1)
        for (int b1 = 0; b1 <= area.n[1]; ++b1) {
          double uv[2];
          GetStart(area, a1, b1, uv);
          VekSurParam at = surface->CreateParam(uv[0], uv[1]);
          // Ties the parameter to this patch, so that nodes on a shared border are evaluated for
          // this side.
          at.AttachTo(i, j);
          Node node{surface->EvalPoint(at), {}, {}};
          surface->EvalFirstDeriv(at, node.su, node.sv);
          if (nodes_.empty()) low = high = node.p;
          for (int c = 0; c < 3; ++c) low[c] = std::min(low[c], node.p[c]), high[c] = std::max(high[c], node.p[c]);
          nodes_.push_back(node);
        }
      areas_.push_back(area);
    }
  // The diagonal of the box around all nodes serves as the length scale for the tolerances below.
  size_ = low.DistanceTo(high);
}

void DenseSurface::GetStart(const Area& area, int a, int b, double uv[2]) const {
  const int at[] = {a, b};
  // The last node takes the high end itself, not a rounded sum, so it lies exactly on the border.
  for (int k = 0; k < 2; ++k)
    uv[k] = at[k] == area.n[k] ? area.high[k] : area.low[k] + (area.high[k] - area.low[k]) * at[k] / area.n[k];
}

DenseSurface::Jet DenseSurface::EvalJet(const Area& area, const double uv[2], const VekMathPoint& point) const {
  VekSurParam at = surface_->CreateParam(uv[0], uv[1]);
  at.AttachTo(area.i, area.j);
  VekMathVector su, sv, suu, suv, svv;
  surface_->EvalFirstDeriv(at, su, sv);
  surface_->EvalSecondDeriv(at, suu, suv, svv);
  Jet jet;
  jet.point = surface_->EvalPoint(at);
  const VekMathVector w = jet.point - point;
  jet.square = w.SquareNorm();
  jet.g[0] = w * su, jet.g[1] = w * sv;
  jet.metric[0] = su * su, jet.metric[1] = su * sv, jet.metric[2] = sv * sv;
  // On a plane h equals the metric; the products with w add the bending. At a foot on a sphere of
  // radius 2, with the point 3 away through the centre, the factor is 1 - 3/2 = -0.5, so this is
  // no minimum.
  jet.h[0] = jet.metric[0] + w * suu, jet.h[1] = jet.metric[1] + w * suv, jet.h[2] = jet.metric[2] + w * svv;
  return jet;
}

DensePlace DenseSurface::MakePlace(const double uv[2], const Jet& at) {
  // How much nearer than on a plane the distance stays along the two principal directions: 1 there, 0 in a flat valley.
  const double g = at.metric[0] * at.metric[2] - at.metric[1] * at.metric[1];
  const double mean = 0.5 * (at.h[0] * at.metric[2] - 2 * at.h[1] * at.metric[1] + at.h[2] * at.metric[0]) / g;
  const double product = (at.h[0] * at.h[2] - at.h[1] * at.h[1]) / g;
  // The mean and product belong to the two eigenvalues of h relative to the metric, and this is
  // the greater of their sizes. For 1 and 0.5 the mean is 0.75 and the product 0.5, which gives
  // 0.75 + 0.25 = 1.
  const double larger = std::fabs(mean) + std::sqrt(std::max(mean * mean - product, 0.));
  const bool isBent =
      std::fabs(at.h[0]) > 1e-3 * at.metric[0] && std::fabs(at.h[2]) > 1e-3 * at.metric[2];  // on borders
  // The product divided by the larger eigenvalue is the smaller one, so a sharp place needs both
  // above 1e-3 in size.
  return {uv[0], uv[1], std::sqrt(at.square), at.point, isBent && std::fabs(product) > 1e-3 * larger};
}

// Damped Newton steps that stay in the area and only go down.
DensePlace DenseSurface::Descend(const Area& area, double uv[2], const VekMathPoint& point) const {
  Jet at = EvalJet(area, uv, point);
  double damping = 1e-3;
  for (int step = 0; step < 200 && damping < 1e12; ++step) {
    // A parameter on a border is held while its slope would drive the step outward; the other one
    // may still slide along that border.
    bool isFree[2];
    for (int k = 0; k < 2; ++k)
      isFree[k] = !((uv[k] <= area.low[k] && at.g[k] >= 0) || (uv[k] >= area.high[k] && at.g[k] <= 0));
    // Keeps the damping at work where su or sv vanishes, as at a pole.
    const double floor = 1e-14 * (at.metric[0] + at.metric[2]) + 1e-300;
    const double a = at.h[0] + damping * (at.metric[0] + floor), b = at.h[1],
                 c = at.h[2] + damping * (at.metric[2] + floor);
    double d[2] = {0, 0};
    if (isFree[0] && isFree[1]) {
      const double determinant = a * c - b * b;
      // Here h does not curve upward in all directions, and a plain Newton step could lead to a
      // saddle or a maximum. More damping lets the metric prevail and turns the step downhill.
      if (a <= 0 || determinant <= 1e-14 * a * std::fabs(c)) {
        damping = std::max(4 * damping, 1e-3);
        continue;
      }
      d[0] = (b * at.g[1] - c * at.g[0]) / determinant, d[1] = (b * at.g[0] - a * at.g[1]) / determinant;
    } else if (isFree[0] || isFree[1]) {
      const int k = isFree[0] ? 0 : 1;
      if ((k ? c : a) <= 0) {
        damping = std::max(4 * damping, 1e-3);
        continue;
      }
      d[k] = -at.g[k] / (k ? c : a);
    } else {
      // Both parameters are held, so the corner itself is the least place.
      break;
    }
    double next[2], moved = 0;
    for (int k = 0; k < 2; ++k) {
      next[k] = std::clamp(uv[k] + d[k], area.low[k], area.high[k]);
      moved = std::max(moved, std::fabs(next[k] - uv[k]) / (area.high[k] - area.low[k]));
    }
    const Jet there = EvalJet(area, next, point);
    if (there.square <= at.square) {
      at = there;
      // The caller's uv moves along with each accepted step and ends at the place returned.
      uv[0] = next[0], uv[1] = next[1];
      damping *= 0.1;
      if (moved < 1e-13) break;
    } else {
      // Even a tiny step no longer helps, so only rounding is left.
      if (moved < 1e-13) break;
      damping = std::max(4 * damping, 1e-6);
    }
  }
  return MakePlace(uv, at);
}

void DenseSurface::Add(std::vector<DensePlace>& places, const DensePlace& place) const {
  // The nearer of two places that coincide stays, in the slot of the present one. FindMinima
  // relies on this to notice that a place was replaced.
  for (DensePlace& present : places)
    if (present.point.DistanceTo(place.point) < 1e-5 * size_) {
      if (place.distance < present.distance) present = place;
      return;
    }
  places.push_back(place);
}

// Where the distance is least in one patch.
std::vector<DensePlace> DenseSurface::DescendEverywhere(const VekMathPoint& point) const {
  std::vector<DensePlace> places;
  std::vector<double> d;
  for (const Area& area : areas_) {
    const auto at = [&](int a, int b) { return d[static_cast<size_t>(a * (area.n[1] + 1) + b)]; };
    d.clear();
    // The nodes of an area are stored row by row in a, in the same order as the constructor made
    // them.
    for (int k = 0; k < (area.n[0] + 1) * (area.n[1] + 1); ++k)
      d.push_back(nodes_[area.first + static_cast<size_t>(k)].p.SquareDistanceTo(point));
    for (int a = 0; a <= area.n[0]; ++a)
      for (int b = 0; b <= area.n[1]; ++b) {
        // Only a strictly nearer neighbour rules a node out, so equal nodes each start a descent
        // and Add merges what they reach. Neighbours in other areas are not asked, which is why
        // FindMinima checks across borders.
        bool isLeast = true;
        for (int i = std::max(0, a - 1); i <= std::min(area.n[0], a + 1) && isLeast; ++i)
          for (int j = std::max(0, b - 1); j <= std::min(area.n[1], b + 1); ++j)
            if (at(i, j) < at(a, b)) isLeast = false;
        if (!isLeast) continue;
        double uv[2];
        GetStart(area, a, b, uv);
        Add(places, Descend(area, uv, point));
      }
  }
  return places;
}

std::vector<DensePlace> DenseSurface::FindMinima(const VekMathPoint& point) const {
  std::vector<DensePlace> places = DescendEverywhere(point), real;
  for (size_t k = 0; k < places.size(); ++k) {
    // A copy, because Add may overwrite this entry or move the whole vector while it grows.
    const DensePlace place = places[k], end = DescendAround(place, point);
    // An end that is clearly nearer means the place was least only within its own patch. That end
    // joins the list and is tested in its turn.
    if (end.distance >= place.distance - 1e-9 * (size_ + place.distance)) {
      real.push_back(place);
      real.back().isSharp = place.isSharp && end.isSharp;
      continue;
    }
    Add(places, end);
    // The same slot is then tested again. At k = 0 the unsigned index wraps around, and the ++k of
    // the loop brings it back to 0.
    if (places[k].distance < place.distance) --k;  // it took this one's place
  }
  return real;
}

// Another patch may lead further down from the same point, be it across a crease, a seam or a pole.
DensePlace DenseSurface::DescendAround(const DensePlace& place, const VekMathPoint& point) const {
  DensePlace least = place;
  const auto check = [&](const Area& area, double u, double v) {
    double uv[] = {u, v};
    const DensePlace end = Descend(area, uv, point);
    // Computed before least may be replaced: a single descent that ends unsharp makes the whole
    // result unsharp, whichever end is nearest.
    const bool isSharp = least.isSharp && end.isSharp;
    if (end.distance < least.distance) least = end;
    least.isSharp = isSharp;
  };
  for (const Area& area : areas_) {
    const double at[] = {place.u, place.v};
    const bool isIn[] = {at[0] >= area.low[0] && at[0] <= area.high[0], at[1] >= area.low[1] && at[1] <= area.high[1]};
    if (isIn[0] && isIn[1]) check(area, at[0], at[1]);
    for (const int k : {0, 1})  // the other side of a seam
      for (const double end : {area.low[k], area.high[k]}) {
        double uv[] = {at[0], at[1]};
        uv[k] = end;
        // The other border counts only if it meets the same point within 1e-9 of the size; the
        // limit is squared here because square is.
        if (isIn[1 - k] && end != at[k] && EvalJet(area, uv, place.point).square <= 1e-18 * size_ * size_)
          check(area, uv[0], uv[1]);
      }
    // Only nodes on the border of the area are visited: whole rows for the first and last a,
    // otherwise just the two ends. With n = {2, 3} these are 4 + 2 + 4 = 10 of 12 nodes.
    for (int a = 0; a <= area.n[0]; ++a)  // all around a pole
      for (int b = 0; b <= area.n[1]; b += a == 0 || a == area.n[0] ? 1 : area.n[1]) {
        const Node& node = nodes_[area.first + static_cast<size_t>(a * (area.n[1] + 1) + b)];
        double uv[2];
        GetStart(area, a, b, uv);
        if (node.p.DistanceTo(place.point) <= 1e-9 * size_) check(area, uv[0], uv[1]);
      }
  }
  return least;
}

DensePlace DenseSurface::GetNearest(const VekMathPoint& point) const {
  const std::vector<DensePlace> minima = DescendEverywhere(point);
  // There must be at least one area, as the result is dereferenced.
  return *std::min_element(minima.begin(), minima.end(),
                           [](const DensePlace& a, const DensePlace& b) { return a.distance < b.distance; });
}

std::vector<DensePlace> DenseSurface::FindFeet(const VekMathPoint& point) const {
  std::vector<DensePlace> feet;
  std::vector<double> g[2];
  for (const Area& area : areas_) {
    for (std::vector<double>& values : g) values.clear();
    for (int k = 0; k < (area.n[0] + 1) * (area.n[1] + 1); ++k) {
      const Node& node = nodes_[area.first + static_cast<size_t>(k)];
      g[0].push_back((node.p - point) * node.su), g[1].push_back((node.p - point) * node.sv);
    }
    for (int a = 0; a < area.n[0]; ++a)
      for (int b = 0; b < area.n[1]; ++b) {
        // Both products change their sign in the cell or right beside it.
        bool changes = true;
        for (const std::vector<double>& values : g) {
          // The window reaches one node beyond the cell on each side, up to 4 by 4. Slopes from -2
          // to 5 keep the cell, while 1 to 5 rule it out.
          double least = 1e300, most = -1e300;
          for (int i = std::max(0, a - 1); i <= std::min(area.n[0], a + 2); ++i)
            for (int j = std::max(0, b - 1); j <= std::min(area.n[1], b + 2); ++j) {
              const double value = values[static_cast<size_t>(i * (area.n[1] + 1) + j)];
              least = std::min(least, value), most = std::max(most, value);
            }
          changes = changes && least <= 0 && most >= 0;
        }
        if (!changes) continue;
        double uv[2], end[2], step[2];
        GetStart(area, a, b, uv), GetStart(area, a + 1, b + 1, end);
        // Starts in the middle of the cell; the cell's size then limits each Newton step.
        for (int k = 0; k < 2; ++k) step[k] = end[k] - uv[k], uv[k] = 0.5 * (uv[k] + end[k]);
        double moved = 1;
        for (int k = 0; k < 40 && moved > 1e-13; ++k) {
          const Jet at = EvalJet(area, uv, point);
          const double determinant = at.h[0] * at.h[2] - at.h[1] * at.h[1];
          if (determinant == 0) break;
          const double d[] = {(at.h[1] * at.g[1] - at.h[2] * at.g[0]) / determinant,
                              (at.h[1] * at.g[0] - at.h[0] * at.g[1]) / determinant};
          moved = 0;
          for (int c = 0; c < 2; ++c) {
            uv[c] += std::clamp(d[c], -step[c], step[c]);
            // Measured from the unclamped step, so that a step cut short is not taken for
            // convergence.
            moved = std::max(moved, std::fabs(d[c]) / (area.high[c] - area.low[c]));
          }
          // The iteration may stray up to three cells beyond the area and come back; further out
          // it is given up.
          if (uv[0] < area.low[0] - 3 * step[0] || uv[0] > area.high[0] + 3 * step[0] ||
              uv[1] < area.low[1] - 3 * step[1] || uv[1] > area.high[1] + 3 * step[1])
            break;
        }
        // A determinant of zero in the first pass leaves moved at 1, which rejects the cell here.
        bool isInside = moved < 1e-9;
        for (int c = 0; c < 2; ++c) {
          // Lets a foot on the border pass despite rounding. If the neighbouring area finds it as
          // well, Add merges the two.
          const double margin = 1e-12 * (area.high[c] - area.low[c]);
          isInside = isInside && uv[c] >= area.low[c] - margin && uv[c] <= area.high[c] + margin;
        }
        if (!isInside) continue;
        // Where the surface runs into a point or folds flat, nothing is perpendicular. Rounding leaves 1e-8.
        const Jet at = EvalJet(area, uv, point);
        const double sine = at.metric[0] * at.metric[2] - at.metric[1] * at.metric[1];
        // The root of sine is the area for each unit of u and v. Multiplied by the spans it no
        // longer depends on how the parameters are scaled; with size_ = 10 the product has to
        // exceed 1e-5.
        const double spans = (area.high[0] - area.low[0]) * (area.high[1] - area.low[1]);
        if (std::sqrt(std::max(sine, 0.)) * spans > 1e-7 * size_ * size_) Add(feet, MakePlace(uv, at));
      }
  }
  return feet;
}
