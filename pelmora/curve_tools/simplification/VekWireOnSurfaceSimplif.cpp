/*
 * Replaces runs of neighbouring edges of a wire on a surface by single lines in the surface's
 * parameter space, wherever each edge of a run lies on such a line within tolerance. A run first
 * turns the ends and middle of each input edge into parameter pairs and points in space. It then
 * goes greedily along the wire: from the current edge it tries the farthest reachable end first,
 * and continues behind the run it accepted. Edges that join no run pass through as they are. The
 * getters read the results at current_, while each input remembers which new edge curve replaced
 * it and in which direction.
 */
#include "pelmora/curve_tools/VekWireOnSurfaceSimplif.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekBoundTree.h"
#include "VekEdgeCurve.h"
#include "VekExtGeoOperator.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIdOf.h"
#include "VekMathBox.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSimCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekWorkGeometry.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

// The operator ignores the configuration that it is given.
VekWireOnSurfaceSimplif* VekCreateWireOnSurfaceSimplif(VekGeoFactory* factory, VekSoftwareConfiguration*, int n,
                                                       const VekEdgeCurve* const* edgeCurves,
                                                       const VekPCurve* const* pcurves,
                                                       const VekPointOnEdgeCurve* const* starts,
                                                       const VekPointOnEdgeCurve* const* ends,
                                                       const VekSurface* surface, const VekSurLimits& limits) {
  if (VekReportMissing(factory, surface) || VekReportMissingItems(n, edgeCurves, pcurves, starts, ends)) return nullptr;
  // The const_casts only fit the constructor's parameter types. The delegated constructor copies
  // the pointers one by one, so the four arrays need not outlive this call, but the geometry they
  // point to must.
  return new VekWireOnSurfaceSimplif(factory, n, const_cast<VekEdgeCurve**>(edgeCurves),
                                     const_cast<VekPCurve**>(pcurves), const_cast<VekPointOnEdgeCurve**>(starts),
                                     const_cast<VekPointOnEdgeCurve**>(ends), const_cast<VekSurface*>(surface), limits);
}

VekWireOnSurfaceSimplif::VekWireOnSurfaceSimplif(VekGeoFactory* factory, int n, VekEdgeCurve** edgeCurves,
                                                 VekPCurve** pcurves, VekPointOnEdgeCurve** starts,
                                                 VekPointOnEdgeCurve** ends, VekSurface* surface,
                                                 const VekSurLimits& limits)
    : VekWireOnSurfaceSimplif(factory, nullptr, n, edgeCurves, pcurves, starts, ends, surface, limits) {}

// Members are initialised in the order of their declaration, so tolerance_ has to be declared
// before resolution_, which copies it. Without a factory both are 0.
VekWireOnSurfaceSimplif::VekWireOnSurfaceSimplif(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                                                 VekEdgeCurve** edgeCurves, VekPCurve** pcurves,
                                                 VekPointOnEdgeCurve** starts, VekPointOnEdgeCurve** ends,
                                                 VekSurface* surface, const VekSurLimits&)
    : VekGeoOperator(factory),
      configuration_(configuration),
      surface_(surface),
      tolerance_(factory ? factory->GetResolution() : 0),
      resolution_(tolerance_) {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
  for (int i = 0; i < n; ++i) {
    Input edge;
    edge.edgeCurve = edgeCurves[i], edge.curve = pcurves[i];
    edge.start = starts[i], edge.end = ends[i];
    inputs_.push_back(edge);
  }
}

const VekString* VekWireOnSurfaceSimplif::GetOperatorId() { return VekIdOf<"VekWireOnSurfaceSimplif">(); }

VekWireOnSurfaceSimplif::Place VekWireOnSurfaceSimplif::EvalPlace(double u, double v) const {
  return {{u, v}, surface_->EvalPoint(surface_->CreateParam(u, v))};
}

int VekWireOnSurfaceSimplif::RunOperator() {
  // Everything from an earlier run is dropped first, so an early return below leaves no results
  // and no replaced edges.
  results_.clear();
  current_ = -1;
  for (Input& edge : inputs_) edge.newEdgeCurve = nullptr, edge.orientation = 0;
  if (VekReportMissing(GetFactory(), surface_)) return 0;
  VekRequireFinite(*this, "double", tolerance_);
  for (const Input& edge : inputs_)
    if (VekReportMissing(edge.edgeCurve, edge.curve, edge.start, edge.end)) return 0;
  for (Input& edge : inputs_) {
    // The parameters are taken on the p-curve in the direction of the wire. So from is greater
    // than to where the edge runs against its curve, and later steps must not assume an order.
    if (VekReportIf(!edge.start->GetParam(edge.curve, edge.from) || !edge.end->GetParam(edge.curve, edge.to))) return 0;
    // The ratio counts from the edge's start in the wire, not from the low end of the curve: with
    // from = 5 and to = 2, at(0) is the place at 5 and at(1) the place at 2.
    const auto at = [&](double ratio) {
      VekCrvParam param;
      param.SetParam(ratio, edge.from, edge.to);
      const VekSurParam place = edge.curve->GetSurParam(param);
      double u, v;
      place.GetParams(u, v);
      return EvalPlace(u, v);
    };
    edge.first = at(0), edge.middle = at(0.5), edge.last = at(1);
  }
  try {
    SimplifyRuns();
  } catch (...) {  // an interrupted run has no results
    results_.clear();
    for (Input& edge : inputs_) edge.newEdgeCurve = nullptr, edge.orientation = 0;
    throw;
  }
  return 0;
}

// The ends of the edges, the last ones first. On a plane a line can only end near the direction in which its first edge
// runs, or against that.
class VekWireOnSurfaceSimplif::Ends {
 public:
  // The inputs are held by reference and must stay in place while this object lives. Their end
  // points are copied into the tree here, so later changes of newEdgeCurve or orientation do not
  // matter to it.
  explicit Ends(const std::vector<Input>& inputs) : inputs_(inputs), tree_(GetBoxes(inputs)) {}

  // Calls visit(last) for all edges behind the first one up to which a line may reach, until it returns true.
  template <class Visit>
  void VisitAhead(size_t first, double tolerance, const Visit& visit) const {
    const VekMathPoint& start = inputs_[first].first.point;
    const VekMathVector edge = inputs_[first].last.point - start;
    const double length = edge.Norm();
    constexpr double kBeside = 6;  // both ends of the line, and the end of the edge, may be moved
    // This is the largest sideways drift per unit of distance from the start. With a tolerance of
    // 0.001 and a first edge of length 10 it is 0.0006, so an end 1000 away may lie 0.6 off the
    // edge's direction.
    const double sine = kBeside * tolerance / length;
    bool isFound = false;
    const auto canBeOnLine = [&](const Box& one) {
      if (isFound) return false;
      // Written as a negation so that a first edge of length zero, which makes sine infinite or
      // not a number, also ends here and rules nothing out. A short edge says too little about the
      // direction of the line.
      if (!(sine < 0.5)) return true;
      VekMathPoint low, high;
      one.box.GetLow(low), one.box.GetHigh(high);
      // The box is treated as the ball around it, with this radius, so a box is only skipped when
      // no point in it can qualify.
      const double around = 0.5 * low.DistanceTo(high);
      const VekMathVector way = low + 0.5 * (high - low) - start;
      const double distance = way.Norm();
      // Near the start the direction is not tested at all. Farther off, the cross product divided
      // by length is the distance from the edge's straight line. It has no sign, so ends lying
      // backwards pass as well.
      return distance - around < 2 * length || (way ^ edge).Norm() / length - around <= sine * (distance + around);
    };
    tree_.VisitWhere(canBeOnLine, [&](size_t i) {
      // The tree counts from the back: among 5 edges its item 0 is edge 4. Edges up to and
      // including the first are passed over, and once a visit has succeeded the others are not
      // called.
      const size_t last = inputs_.size() - 1 - i;
      isFound = isFound || (last > first && visit(last));
    });
  }

 private:
  struct Box {
    VekMathBox box;
    void Join(const Box& other) { box.AddInside(other.box); }
  };
  static std::vector<Box> GetBoxes(const std::vector<Input>& inputs) {
    std::vector<Box> boxes;
    // Only the last point of each edge goes into its box, because it is the end of a possible line
    // that is looked up. The order here must match the index conversion in VisitAhead.
    for (size_t i = inputs.size(); i-- > 0;) boxes.emplace_back().box.AddInside(inputs[i].last.point);
    return boxes;
  }
  const std::vector<Input>& inputs_;
  const VekBoundTree<Box> tree_;
};

// Each pass handles one run and starts the next one behind it. If edges 0 to 2 of 5 become one
// line, the ends 4 and 3 failed before 2 succeeded, and the next pass starts at edge 3.
void VekWireOnSurfaceSimplif::SimplifyRuns() {
  VekWorkGeometry made(GetFactory());
  const size_t count = inputs_.size();
  // The filter by direction holds only on a plane, where a line in the parameters is also straight
  // in space. On other surfaces each end is tried in turn.
  const std::unique_ptr<Ends> ends(surface_->IsATypeOf(VekPlane::kType) ? new Ends(inputs_) : nullptr);
  for (size_t i = 0; i < count;) {
    size_t last = i;
    const auto isOneLine = [&](size_t end) {
      CheckInterrupt(static_cast<int>(i), static_cast<int>(count));
      if (!TrySimplifySubset(i, end)) return false;
      last = end;
      return true;
    };
    // The larger of the two values is used because the ends of the wire may be moved by a part of
    // resolution_, even when tolerance_ is smaller.
    if (ends)
      ends->VisitAhead(i, std::max(tolerance_, resolution_), isOneLine);
    else
      for (size_t end = count - 1; end > i && !isOneLine(end);) --end;
    // A run needs at least two edges, so a single edge is not tested and keeps its own edge curve,
    // in the same direction.
    if (last == i) {
      Input& edge = inputs_[i];
      edge.newEdgeCurve = edge.edgeCurve, edge.orientation = 1;
      results_.push_back(edge);
    } else {
      // The successful try has just appended its result, so back() is the new line. Only new
      // geometry goes into made, not the input edges, and Release is reached only when the whole
      // wire is done.
      const Edge& edge = results_.back();
      made.Keep(edge.curve), made.Keep(edge.edgeCurve), made.Keep(edge.start), made.Keep(edge.end);
    }
    i = last + 1;
  }
  made.Release();
}

// Tries a line of constant u or v first, and the line between the exact ends only if that fails.
// For ends (0, 0) and (10, 0.002), v changes less, so both are moved to v = 0.001. On a tie v is
// the constant one.
bool VekWireOnSurfaceSimplif::TrySimplifySubset(size_t first, size_t last) {
  const Place &a = inputs_[first].first, &b = inputs_[last].last;
  // Between the exact ends the coordinate that changes less is made constant.
  const int fixed = std::fabs(a.uv[1] - b.uv[1]) <= std::fabs(a.uv[0] - b.uv[0]) ? 1 : 0;
  const double value = (a.uv[fixed] + b.uv[fixed]) / 2;
  const auto move = [&](const Place& place) {
    return fixed == 1 ? EvalPlace(place.uv[0], value) : EvalPlace(value, place.uv[1]);
  };
  // Ends inside the wire may move by up to the tolerance, but the first and last end of the whole
  // wire by less than half the resolution, so that the wire still meets what lies there.
  const double atStart = first == 0 ? resolution_ / 2 : tolerance_,
               atEnd = last + 1 == inputs_.size() ? resolution_ / 2 : tolerance_;
  const Place start = move(a), end = move(b);
  // The shifts are measured in space, not in parameters. The comparison is strict, so with a
  // tolerance of 0 only the exact ends are left to try.
  if (start.point.DistanceTo(a.point) < atStart && end.point.DistanceTo(b.point) < atEnd &&
      TrySimplifyWithPLine(start, end, first, last))
    return true;
  return TrySimplifyWithPLine(a, b, first, last);
}

// A quick check of the ends and middles of the edges.
bool VekWireOnSurfaceSimplif::IsNearLine(const Place& start, const Place& end, size_t first, size_t last) const {
  const double du = end.uv[0] - start.uv[0], dv = end.uv[1] - start.uv[1], square = du * du + dv * dv;
  // The place is projected onto the line in parameters, and the distance is then measured in
  // space. For a line from (0, 0) to (10, 0) and a place (4, 1) the ratio is 40 / 100, which gives
  // (4, 0). If both ends coincide, the start is used.
  const auto isNear = [&](const Place& place) {
    const double ratio =
        square > 0 ? ((place.uv[0] - start.uv[0]) * du + (place.uv[1] - start.uv[1]) * dv) / square : 0;
    return EvalPlace(start.uv[0] + ratio * du, start.uv[1] + ratio * dv).point.DistanceTo(place.point) <=
           2 * tolerance_;
  };
  for (size_t k = first; k <= last; ++k) {
    const Input& edge = inputs_[k];
    // The outer ends of the run are left out because the line was built from them.
    if (!isNear(edge.middle) || (k > first && !isNear(edge.first)) || (k < last && !isNear(edge.last))) return false;
  }
  return true;
}

// Where an edge lies on the line. False when it leaves it anywhere.
bool VekWireOnSurfaceSimplif::FindOnLine(const Input& edge, VekPCurve* line, Stretch& onLine) {
  const std::unique_ptr<VekTryConfusionCrvCrv> op(
      VekCreateTryConfusionCrvCrv(GetFactory(), configuration_.Get(), edge.curve, VekCrvLimits(edge.from, edge.to, 1),
                                  line, line->GetLimits(), tolerance_));
  op->Run();
  op->BeginningConfusion();
  if (!op->NextConfusion()) return false;
  VekCrvParam a, b, c, d;
  op->GetConfusionLimits(edge.curve, a, b);
  op->GetConfusionLimits(line, c, d);
  // The overlap is reported in its own order, so it is matched to the edge's direction. For an
  // edge from 5 to 2 with an overlap from 2 to 5, the limits on the line are swapped, and onLine
  // runs the way the wire does.
  const bool isSame = std::fabs(a - edge.from) <= std::fabs(a - edge.to);
  const double epsilon = GetModelTolerance().Epsg();
  // Only the first overlap is looked at, and it must cover the edge from end to end. A partial
  // overlap means that the edge leaves the line.
  if (std::fabs(a - (isSame ? edge.from : edge.to)) > epsilon ||
      std::fabs(b - (isSame ? edge.to : edge.from)) > epsilon)
    return false;
  onLine = isSame ? Stretch{c, d} : Stretch{d, c};
  return true;
}

bool VekWireOnSurfaceSimplif::TrySimplifyWithPLine(const Place& start, const Place& end, size_t first, size_t last) {
  const VekSurParam from = surface_->CreateParam(start.uv[0], start.uv[1]),
                    to = surface_->CreateParam(end.uv[0], end.uv[1]);
  if (!IsNearLine(start, end, first, last)) return false;
  // A run of edges that closes is never one edge.
  const std::unique_ptr<VekConfusionPtOnSurPtOnSur> closing(
      VekCreateConfusion(GetFactory(), configuration_.Get(), from, to, surface_, tolerance_, VekSkillRunNow));
  if (closing->GetConfusion()) return false;

  VekWorkGeometry made(GetFactory());
  VekPLine* const line = made.Keep(GetFactory()->CreatePLine(from, to, surface_));
  // One entry per edge of the run, at index k - first. If any edge fails, the method returns
  // before results_ or inputs_ are touched, so the caller can go on with another end.
  std::vector<Stretch> onLine(last - first + 1);
  for (size_t k = first; k <= last; ++k)
    if (!FindOnLine(inputs_[k], line, onLine[k - first])) return false;

  VekEdgeCurve* const edgeCurve =
      made.Keep(VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory())->CreateSimCurve(line));
  Edge result;
  result.edgeCurve = edgeCurve, result.curve = line;
  // The ends come from where the outer edges were found on the line, not from the limits of the
  // line itself, as the two need not be equal.
  result.start = made.Keep(GetFactory()->CreatePointOnEdgeCurve(line, onLine.front().from, edgeCurve));
  result.end = made.Keep(GetFactory()->CreatePointOnEdgeCurve(line, onLine.back().to, edgeCurve));
  results_.push_back(result);
  for (size_t k = first; k <= last; ++k) {
    const Stretch& stretch = onLine[k - first];
    inputs_[k].newEdgeCurve = edgeCurve;
    // The signs compare the old curve with the new line, not with the wire. An edge from 5 to 2
    // whose stretch runs from 0 to 3 gets -1, because its curve runs against the line.
    inputs_[k].orientation = (inputs_[k].from < inputs_[k].to) == (stretch.from < stretch.to) ? 1 : -1;
  }
  made.Release();
  return true;
}

VekEdgeCurve* VekWireOnSurfaceSimplif::GetEdgeCurve(VekPCurve*& pcurve, VekPointOnEdgeCurve*& start,
                                                    VekPointOnEdgeCurve*& end) const {
  // Before the first result or behind the last one an empty Edge stands in, so the output
  // arguments are overwritten in any case.
  const Edge edge = current_ >= 0 && current_ < GetNumberOfCurves() ? results_[static_cast<size_t>(current_)] : Edge();
  pcurve = edge.curve, start = edge.start, end = edge.end;
  return edge.edgeCurve;
}

// Gives 1 where the edge curve's parameter grows from the start point to the end point, -1 where
// it falls, and 0 when there is no current result.
int VekWireOnSurfaceSimplif::GetOrientationVsWire() const {
  if (current_ < 0 || current_ >= GetNumberOfCurves()) return 0;
  const Edge& edge = results_[static_cast<size_t>(current_)];
  VekCrvParam from, to;
  edge.start->GetParam(from);
  edge.end->GetParam(to);
  return from < to ? 1 : -1;
}

// All inputs of one run give the same edge curve, each with its own orientation. An index out of
// range, or an operator without a finished run, gives null and 0.
VekEdgeCurve* VekWireOnSurfaceSimplif::GetCorrespondingNewGeometries(int i, int& orientation) const {
  const bool isThere = i >= 0 && i < static_cast<int>(inputs_.size());
  orientation = isThere ? inputs_[static_cast<size_t>(i)].orientation : 0;
  return isThere ? inputs_[static_cast<size_t>(i)].newEdgeCurve : nullptr;
}
