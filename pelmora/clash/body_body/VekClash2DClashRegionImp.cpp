/*
 * Collects the outline pieces and crossings of one clash and gives its results out by cursor.
 * AddBorder and AddCrossing copy tags, letters, periods and input edges out of the operator's
 * edges as they come in, so the getters don't have to look at those edges later. A getter for a
 * single item fills its arguments from the current one; when the cursor is on no item it returns
 * false and leaves them untouched.
 */
#include "VekClash2DClashRegionImp.h"

#include <algorithm>

#include "VekClash2DContext.h"
#include "VekClash2DCrossing.h"
#include "VekClashBody.h"

VekClash2DClashRegion::~VekClash2DClashRegion() = default;

VekClash2DClashRegionImp::VekClash2DClashRegionImp(Kind kind, const VekClashBody& first, const VekClashBody& second)
    : kind_(kind),
      bodies_{&first, &second},
      inputs_{first.GetInputBody(), second.GetInputBody()},
      tags_{first.GetTag(), second.GetTag()} {}

static double GetPeriodOf(const VekClashEdge& edge) {
  // Parameters wrap round on circles only, so for other edges 0 says that there is no period.
  return edge.GetType() == VekClashEdge::Circle ? edge.GetPeriod() : 0;
}

bool VekClash2DClashRegionImp::AddBorder(const VekClashEdge& edge, double t1, double t2, int code, bool isOfBoth) {
  const double low = std::min(t1, t2), high = std::max(t1, t2);
  // The tolerance is a length, and the speed turns it into a step of the parameter: 0.001 at speed
  // 5 is 0.0002.
  const double near = bodies_[0]->GetContext().tolerance->Epsg() / edge.GetSpeed();
  if (high - low <= near) return false;
  // Only pieces of the same edge can cover the new one. With 2 to 5 stored, 3 to 4 is refused,
  // while 4 to 6 reaches beyond it and is added whole, overlap included.
  const auto [first, last] = byEdge_.equal_range(&edge);
  for (auto i = first; i != last; ++i)
    if (const BorderPiece& one = borders_[i->second]; one.low - near < low && high < one.high + near) return false;
  // The size before the push is the number that the new piece is about to get.
  byEdge_.emplace(&edge, borders_.size());
  borders_.push_back({&edge, edge.GetTag(), edge.GetTypeLetter(), GetPeriodOf(edge), low, high, code, isOfBoth});
  return true;
}

void VekClash2DClashRegionImp::AddCrossing(const VekClash2DCrossing& crossing) {
  Crossing& one = crossings_.emplace_back();
  for (int k = 0; k < 2; ++k) {
    const VekClashEdge& edge = *crossing.edge[k];
    one.clashEdges[k] = &edge;
    one.tags[k] = edge.GetTag(), one.letters[k] = edge.GetTypeLetter();
    one.t[k] = crossing.t[k], one.periods[k] = GetPeriodOf(edge);
    // The parameter is converted to the one of the input edge, since callers see that edge and not
    // the operator's.
    one.edges[k] = edge.GetInputEdge(), one.params[k] = edge.GetCrvParam(crossing.t[k]);
  }
  one.point = crossing.point, one.direction = crossing.direction;
}

void VekClash2DClashRegionImp::GetBodies(VekBody*& body1, int& tag1, VekBody*& body2, int& tag2) const {
  body1 = inputs_[0], tag1 = tags_[0], body2 = inputs_[1], tag2 = tags_[1];
}

// A cursor counts from 1; 0 stands before the first.
template <class T>
static const T* GetCurrent(const std::vector<T>& items, size_t cursor) {
  // A cursor that has run past the end gives null, just as one before the first item.
  return cursor >= 1 && cursor <= items.size() ? &items[cursor - 1] : nullptr;
}

bool VekClash2DClashRegionImp::GetCurrentPenetration(VekEdge*& edge, VekCrvParam& param, VekMathPoint2D& point,
                                                     VekMathDirection2D& direction, double& depth) const {
  const VekClash2DPenetration* const one = GetCurrent(penetrations_, penetration_);
  if (!one) return false;
  edge = one->edge, param = one->param, point = one->point, direction = one->direction, depth = one->depth;
  return true;
}

double VekClash2DClashRegionImp::GetMasterLengths(double& segments, double& border) const {
  segments = segmentation_.masterSegments;
  // The same length goes out both ways, through the argument and as the result.
  return border = segmentation_.masterBorder;
}

bool VekClash2DClashRegionImp::GetSegment(VekMathPoint2D& point, VekMathDirection2D& normal, double& chord,
                                          double& border, double& slaveDistance) const {
  const VekClash2DSegment* const one = GetCurrent(segmentation_.segments, segment_);
  if (!one) return false;
  point = one->point, normal = one->direction, chord = one->chord, border = one->border;
  slaveDistance = one->slaveDistance;
  return true;
}

bool VekClash2DClashRegionImp::GetCrossing(VekEdge*& edge1, VekCrvParam& param1, VekEdge*& edge2, VekCrvParam& param2,
                                           VekMathPoint2D& point, VekMathDirection2D& direction) const {
  const Crossing* const one = GetCurrent(crossings_, crossing_);
  if (!one) return false;
  edge1 = one->edges[0], param1 = one->params[0], edge2 = one->edges[1], param2 = one->params[1];
  point = one->point, direction = one->direction;
  return true;
}
