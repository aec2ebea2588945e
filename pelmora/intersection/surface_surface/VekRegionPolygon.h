#pragma once

#include <array>
#include <cmath>
#include <cstddef>
#include <set>
#include <vector>

#include "VekBoundTree.h"
#include "VekClosedChainFinder.h"

class VekSurSurPair;
class VekSurSurResultCurve;
class VekSurSurResultLoop;
struct VekSurSurState;

// A region over which two surfaces lie on each other, in the parameter plane of one of them: rings of places with
// straight edges. Holes are rings like the others.
struct VekRegionPolygon {
  std::vector<double> u, v;
  std::vector<size_t> ends = {};  // of the rings: the index after their last place
  double low[2] = {HUGE_VAL, HUGE_VAL}, high[2] = {-HUGE_VAL, -HUGE_VAL};  // of the places

  void Add(const double* uv);  // another place
  double GetArea() const;      // of polygons without holes; negative for clockwise ones
  // Inside, or within the margins of an edge.
  bool Contains(double x, double y, const double margin[2]) const;
  // Whether a rectangle lies inside (1), outside (-1), or meets an edge (0). It is given by its centre and half widths.
  int Compare(const double* centre, const double* half) const;
  // Whether a rectangle lies inside, up to `near`. Edges along parameter lines may run on its sides; from all others,
  // which stand for curves, it keeps the margins.
  bool Holds(const double* centre, const double* half, const double near[2], const double margin[2]) const;
  // Gives a place in the widest stretch inside on a level half way up. False where all is lower or narrower than the
  // least sizes. Not in the very middle: surfaces that are no more than tangent to each other often are so there.
  bool FindInside(double leastWidth, double leastHeight, double& x, double& y) const;

 private:
  struct Stretch {  // edges that follow each other
    double low[2], high[2];
    size_t start;  // the place from which the first one leads
    // A level line crosses them an odd number of times when an odd number of these lies above it: where the first edge
    // begins and its ring ends, where the ring of the last one ends, and where that one itself does.
    double levels[4];
    void Join(const Stretch& next);
  };
  const VekBoundTree<Stretch>& RequireEdges() const;
  bool IsAround(double x, double y) const;
  // Calls visit(j, i) for the edges from place j to place i that may reach into a rectangle, as long as it returns
  // true.
  template <class Visit>
  void VisitNear(const double* centre, const double* half, const Visit& visit) const;

  mutable VekBoundTree<Stretch>
      edges_;  // by the places that they lead to; of the rings that were there when last asked
};

// The outer border alone. `side` is the rank of the surface. Where a border bends, its edges are chords between marched
// points. Exact ones keep within the resolution of it: beyond it the surfaces may end.
VekRegionPolygon VekMakePolygon(const std::vector<VekSurSurCurveRef>& curves, const std::vector<VekChainLink>& chain,
                                int side, bool isExact = false);
VekRegionPolygon VekMakePolygon(const VekSurSurResultLoop& region, int side, bool isExact = false);
// All regions that are known, on both surfaces and with their holes.
std::vector<std::array<VekRegionPolygon, 2>> VekMakePolygons(const VekSurSurState& state);

// Whether a place lies in a region or on its border. It is given on both surfaces, with its holes.
bool VekIsInRegion(const VekSurSurPair& pair, const double* uvrs, const std::array<VekRegionPolygon, 2>& region);

// Whether the surfaces touch as far to both sides of a place as a border of a region is away from it, as they do where
// they have hardly parted. Beside a line of contact that leaves the region they have parted on both sides, and beside
// one that follows it at a distance on the other side. Splines that part cross on the lines of a lattice: so a second
// way leads across it.
bool VekIsWideContact(const VekSurSurPair& pair, const double* x, const double* foot);
// Whether a place lies beside a border of a region, which comes nearest to it in `foot`, and the surfaces touch all the
// way.
bool VekIsBesideBorder(const VekSurSurPair& pair, const double* x, double away, const double* foot);

// Whether a curve belongs to the border of a shared area and lies inside both surfaces.
bool VekIsInnerBorder(VekSurSurResultCurve& curve);
// The holes of regions on one surface. Regions keep their borders apart, so the inner borders among the other curves go
// around holes.
class VekRegionHoles {
 public:
  VekRegionHoles(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves, int side);
  // Those inside, but for holes whose border a region has taken since, and for what the curves around the polygon
  // close.
  void AddTo(VekRegionPolygon& polygon, const std::set<const VekSurSurResultCurve*>& around = {}) const;

 private:
  struct Hole {
    VekRegionPolygon polygon;
    double x, y;  // inside
    std::vector<VekSurSurResultCurve*> border;
  };
  std::vector<Hole> holes_;  // the largest first: areas that lie in a hole don't belong to the region around it
  double margin_[2];
};

// Regions by where they lie on both surfaces: places and rectangles are compared with those near them.
class VekRegionsByPlace {
 public:
  explicit VekRegionsByPlace(const std::vector<std::array<VekRegionPolygon, 2>>& regions);
  // Calls visit(i) for the regions that may reach into a rectangle on a surface, in their order, as long as it returns
  // true.
  template <class Visit>
  void VisitNear(int side, const double* centre, const double* half, const Visit& visit) const {
    bool goesOn = true;
    const auto isNear = [&](const Reach& reach) {
      for (const int d : {0, 1})
        if (centre[d] + half[d] < reach.low[d] || centre[d] - half[d] > reach.high[d]) return false;
      return goesOn;
    };
    reaches_[side].VisitWhere(isNear, [&](size_t i) { goesOn = goesOn && visit(i); });
  }
  // The ranks of those that may hold a place or have it on their border, on either surface; rising.
  std::vector<size_t> FindAround(const VekSurSurPair& pair, const double* uvrs) const;
  // Whether a place lies in one of the regions or on its border. They are those of which this was made.
  bool Hold(const VekSurSurPair& pair, const double* uvrs,
            const std::vector<std::array<VekRegionPolygon, 2>>& regions) const;

 private:
  struct Reach {
    double low[2], high[2];
    void Join(const Reach& other);
  };
  VekBoundTree<Reach> reaches_[2];
};
