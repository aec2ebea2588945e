#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "VekClash2DCrossing.h"

class VekCrvLimits;
class VekIntersectionPCrvPCrv;
struct VekClash2DContext;

// Finds where two edges meet: every crossing, every end of one that touches the other, contacts, and stretches along
// which they stay within the resolution of each other.
//
// Lines and circles in closed form, other curves by the intersection of p-curves. A crossing is where the curves cross
// in truth, not the nearest place within a tolerance: which side an outline lies on changes there and nowhere else.
class VekClash2DIntersector {
 public:
  explicit VekClash2DIntersector(const VekClash2DContext& context);
  ~VekClash2DIntersector();

  void IntersectEdges(const VekClashEdge& a, const VekClashEdge& b, std::vector<VekClash2DCrossing>& found);

 private:
  struct Meeting {
    double a, b;
  };
  void FindStretches(const VekClashEdge& a, const VekClashEdge& b, std::vector<VekClash2DCrossing>& found) const;
  void IntersectGeneric(const VekClashEdge& a, const VekClashEdge& b, std::vector<VekClash2DCrossing>& found);

  // Leaves of a free curve what may meet the other edge. False: nothing does.
  bool Narrow(const VekClashEdge& edge, const VekClashEdge& other, VekCrvLimits& limits);

  const VekClash2DContext& context_;
  struct Arcs;  // thousands of short edges may lie beside one long curve
  std::unordered_map<const VekClashEdge*, std::unique_ptr<Arcs>> arcs_;
  std::unique_ptr<VekIntersectionPCrvPCrv> generic_;
};
