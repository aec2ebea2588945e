/*
 * Holds a curve along which two surfaces touch, built from contact nodes, with the numbered
 * starting points that it passes in order. Questions about places are answered in space: first by
 * the ends, then by the nearest point on the edge curve. The first and last entries of inits_
 * stand for the ends of the curve, so that list must not be empty when numbers are changed. Points
 * on the edge curve are made on demand and belong to this object until a caller keeps them; they
 * are removed before the curve is reversed or redefined.
 */
#include "pelmora/intersection/VekSurSurTgResultCurve.h"

#include <algorithm>

#include "VekContactLine.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSurSurPair.h"
#include "VekSurSurResultCurveDeformation.h"
#include "VekSurSurResultPoint.h"
#include "VekSurface.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekRaiseInput.h"

VekSurSurTgResultCurve::VekSurSurTgResultCurve(std::shared_ptr<VekSurSurPair> pair,
                                               const std::vector<VekContactNode>& nodes, std::vector<Init> inits,
                                               Kind kind, bool isAlwaysArcs)
    : VekSurSurResultCurve(std::move(pair), nullptr, VekIntersectionSurSurGen::CurveMarched),
      inits_(std::move(inits)),
      kind_(kind),
      tolerance_(GetPair().resolution) {
  auto track = std::make_unique<VekMathSetOfPointsNDWithVectors>(4, static_cast<int>(nodes.size()));
  for (const VekContactNode& node : nodes) track->AddPointWithVector(node.x, node.first);
  // The base was constructed without a track, so it is set before the curve is asked whether it is
  // a line or a circle.
  track_ = std::move(track);
  // Lines and circles need no arcs.
  if (isAlwaysArcs) SetFree();
  if (IsPLinePLine() || IsPLinePCircle()) return;
  VekContactArcs arcs(nodes);
  // The curve takes over the four sets from arcs.
  SetConstructionData(arcs.params.release(), arcs.points.release(), arcs.first.release(), arcs.second.release());
}
// Edge points that a caller kept are no longer listed here and survive.
VekSurSurTgResultCurve::~VekSurSurTgResultCurve() { RemoveEdgePoints(); }

void VekSurSurTgResultCurve::RemoveEdgePoints() {
  // The null makes GetEdgePoints create new points the next time.
  for (VekPointOnEdgeCurve*& point : edgePoints_) GetPair().factory->Remove(point), point = nullptr;
}

// Surfaces that touch leave gaps up to the tolerance of the intersection.
VekEdgeCurve* VekSurSurTgResultCurve::CreateIntCurve() {
  return VekCreateWideIntCurve(GetPair().factory, GetPCurve(0, 0), GetPCurve(1, 0));
}

// The edge points belong to the old start and end, so they go first. The inits are turned too, to
// stay in the order of the curve: 4, 7, 9 becomes 9, 7, 4.
void VekSurSurTgResultCurve::Reverse() {
  RemoveEdgePoints();
  VekSurSurResultCurve::Reverse();
  std::ranges::reverse(inits_);
}

void VekSurSurTgResultCurve::SetDefinitionPoints(VekMathSetOfPointsND* owned) {
  RemoveEdgePoints();
  VekSurSurResultCurve::SetDefinitionPoints(owned);
}

// Returns 1 at an end, 2 elsewhere on the curve and 0 beside it. The ends come first, so a place
// near one counts as an end although the search would find it too.
int VekSurSurTgResultCurve::IsContaining(const double* uvrs, double tolerance) {
  const VekSurSurPair& pair = GetPair();
  const VekMathPoint point = pair.EvalPoint(uvrs);
  // A caller can widen the tolerance of the curve but not narrow it.
  const double near = std::max(tolerance, tolerance_);
  for (const bool isStart : {true, false}) {
    double end[4];
    GetExtremity(isStart, end);
    if (pair.EvalPoint(end).DistanceTo(point) <= near) return 1;
  }
  VekCrvParam param;
  return FindParam(point, near, param) ? 2 : 0;
}

// Of several solutions the nearest one counts. The parameter is meaningful only when the result is
// true: it stays as it was if nothing is found, but may be set by a solution that is too far away.
bool VekSurSurTgResultCurve::FindParam(const VekMathPoint& point, double tolerance, VekCrvParam& param) {
  const VekEdgeCurve* const edge = GetEdgeCurve(0);
  if (!edge) return false;
  const std::unique_ptr<VekInclusionPtCrv> inclusion(VekCreateInclusion(
      GetPair().factory, GetPair().configuration.Get(), point, edge, tolerance, edge->GetLimits(), VekSkillRunNow));
  double least = 1e300;
  for (inclusion->BeginningPoint(); inclusion->NextPoint();)
    if (inclusion->GetDistance() < least) least = inclusion->GetDistance(), param = inclusion->GetParam();
  return least <= tolerance;
}

// Both flags are ignored, and a start at an end of the curve gives 2 like one inside.
int VekSurSurTgResultCurve::EliminateInit(VekSurSurResultPoint* start, bool, bool) {
  double x[4];
  start->GetUVRS(x);
  if (IsContaining(x, tolerance_) == 0) return 0;
  start->SetStatus(VekSurSurResultPoint::Covered);
  return 2;
}

// Numbers come in the order of the curve, including the -1 of a forgotten end.
void VekSurSurTgResultCurve::GetInitNumbers(VekMathSetOfLongs& numbers) const {
  numbers.Reset();
  for (const Init& init : inits_) numbers.AddElement(init.number);
}

// The ends take the limits directly, since on a closed curve a search by place could not tell them
// apart. If a number occurs twice, its first entry decides.
void VekSurSurTgResultCurve::GetExitPoint(int number, VekCrvParam& param) {
  const auto found = std::ranges::find_if(inits_, [&](const Init& init) { return init.number == number; });
  const VekEdgeCurve* const edge = GetEdgeCurve(1);
  if (found == inits_.end() || !edge)
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Numero errone", "GetExitPoint");
  const VekCrvLimits limits = edge->GetLimits();
  if (found == inits_.begin())
    param = limits.GetLow();
  else if (found + 1 == inits_.end())
    param = limits.GetHigh();
  else
    FindParam(GetPair().EvalPoint(found->x.data()), tolerance_, param);
}

bool VekSurSurTgResultCurve::RenumberInits(const VekMathSetOfLongs& map, int& next) {
  // All numbers are checked before any is changed, so a failure leaves both the inits and next
  // untouched.
  if (std::ranges::any_of(inits_, [&](const Init& init) { return init.number >= map.GetNumberOfElements(); }))
    return false;
  // Negative numbers get new ones from next. With the map {5, 3} and next = 8, the inits 0, -1, 1
  // become 5, 8, 3, and next becomes 9.
  for (Init& init : inits_) init.number = init.number < 0 ? next++ : map.GetElement(init.number);
  SetIndexes(inits_.front().number, inits_.back().number);
  return true;
}

void VekSurSurTgResultCurve::ForgetInit(int number) {
  // Runs backwards, because erasing shifts the entries behind. An end is only marked with -1, as
  // the curve still needs an entry there: forgetting 4 in 4, 7, 4 leaves -1, 7, -1.
  for (size_t i = inits_.size(); i-- > 0;) {
    if (inits_[i].number != number) continue;
    if (i == 0 || i + 1 == inits_.size())
      inits_[i].number = -1;
    else
      inits_.erase(inits_.begin() + static_cast<long>(i));
  }
  // The indexes of the curve must follow its end entries, which may just have changed.
  SetIndexes(inits_.front().number, inits_.back().number);
}

void VekSurSurTgResultCurve::GetEdgePoints(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end, bool keep) {
  start = end = nullptr;
  VekEdgeCurve* const edge = GetEdgeCurve(1);
  if (!edge) return;
  // Both points are made and cleared together, so testing the first is enough.
  if (!edgePoints_[0]) {
    VekPCurve* const pCurves[2] = {GetPCurve(0, 1), GetPCurve(1, 1)};
    VekGeoFactory* const factory = GetPair().factory;
    edgePoints_[0] = factory->CreatePointOnEdgeCurve(pCurves[0], pCurves[0]->GetStartLimit(), pCurves[1],
                                                     pCurves[1]->GetStartLimit(), edge);
    edgePoints_[1] = factory->CreatePointOnEdgeCurve(pCurves[0], pCurves[0]->GetEndLimit(), pCurves[1],
                                                     pCurves[1]->GetEndLimit(), edge);
  }
  start = edgePoints_[0], end = edgePoints_[1];
  // The caller now owns the points. Clearing them here keeps RemoveEdgePoints from removing them,
  // and a later call makes another pair.
  if (keep) edgePoints_[0] = edgePoints_[1] = nullptr;
}
