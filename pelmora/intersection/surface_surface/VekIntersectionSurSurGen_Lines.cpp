// Lines of one surface on the other one: borders and creases.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCommonNormal.h"
#include "VekCrvLimits.h"
#include "VekCurveNode.h"
#include "VekFindTips.h"
#include "VekGeoFactory.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekPLine.h"
#include "VekSurSurState.h"
#include "VekSurface.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// An object that removes itself from the factory.
struct WorkingLine {
  VekGeoFactory* const factory;
  VekPCurve* const line;
  ~WorkingLine() { factory->Remove(line); }
};

// Returns the line of a surface on which an unknown has a value, between two values of the other one.
VekPCurve* CreateLine(const VekSurSurPair& pair, int unknown, double value, const VekMathInterval& range) {
  double ends[2][4] = {};
  ends[0][unknown] = ends[1][unknown] = value;
  ends[0][unknown ^ 1] = range.GetMin(), ends[1][unknown ^ 1] = range.GetMax();
  const int side = unknown / 2;
  return pair.factory->GetImplicitFactory()->CreatePLine(pair.CreateParam(side, ends[0]),
                                                         pair.CreateParam(side, ends[1]), pair.surface[side]);
}

// Cuts the range of an unknown where the surface leaps.
std::vector<VekMathInterval> CutAtLeaps(const VekSurSurPair& pair, int unknown) {
  const VekMathInterval whole = pair.domain.GetInterval(unknown);
  const double beside = pair.GetWayFromLeap(unknown);
  std::vector<VekMathInterval> parts = {whole};
  for (const double leap : VekFindLeaps(*pair.surface[unknown / 2], unknown % 2))
    if (leap > parts.back().GetMin() + beside && leap < whole.GetMax() - beside) {
      parts.back().Set(parts.back().GetMin(), leap - beside);
      parts.emplace_back(leap + beside, whole.GetMax());
    }
  return parts;
}

// Intersects such a line with the other surface.
std::unique_ptr<VekIntersectionCrvSur> IntersectLine(const VekSurSurPair& pair, int unknown, VekPCurve* line) {
  const int other = 1 - unknown / 2;
  std::unique_ptr<VekIntersectionCrvSur> op(VekCreateIntersection(
      pair.factory->GetImplicitFactory(), pair.configuration.Get(), line, pair.surface[other], VekSkillUnrun));
  op->SetSurfaceLimits(pair.limits[other]);
  op->SetNoPointAtConfusionExtremity(1);
  op->SetMixedSolutionsTreatment();  // a closed line may lie on the other surface as a whole
  op->Run();
  return op;
}

// Which parts of a stretch of a crease that lies on the other surface are curves of their own. From one crossing crease
// to the next the surface bends in one way.
std::vector<VekMathInterval> FindPartsOfCrease(const VekSurSurPair& pair, const VekCrease& crease, double low,
                                               double high) {
  const int side = crease.k / 2, other = 1 - side, along = crease.k ^ 1;
  std::vector<double> corners{low};
  for (const VekCrease& crossing : pair.creases)
    if (crossing.k == along && crossing.value > low && crossing.value < high) corners.push_back(crossing.value);
  corners.push_back(high);
  constexpr double kInside = 0.47;  // in the middle, saddles are level
  std::vector<VekMathInterval> parts;
  for (size_t i = 1; i < corners.size(); ++i) {
    double x[4];
    VekSurParam there;
    x[crease.k] = crease.value, x[along] = std::lerp(corners[i - 1], corners[i], kInside);
    if (!pair.surface[other]->InvertPoint(pair.EvalPoint(side, x), pair.limits[other], there)) continue;
    there.GetParams(x[2 * other], x[2 * other + 1]);
    if (!VekMeetOnCrease(pair, crease, x)) continue;
    const bool goesOn = !parts.empty() && parts.back().GetMax() == corners[i - 1];
    const double from = goesOn ? parts.back().GetMin() : corners[i - 1];
    if (goesOn) parts.pop_back();
    parts.emplace_back(from, corners[i]);
  }
  return parts;
}

// The ends (w, u, v) of a straight confusion.
void ReadEnds(VekGeoFactory* factory, VekIntersectionCrvSur& op, double ends[2][3]) {
  if (op.IsTransferredSol()) {  // the line lies on an equal surface as it is
    const WorkingLine on{factory, op.GetPCurve()};
    const VekCrvLimits limits = on.line->GetLimits(), whole = op.GetCurveBoundaries();
    for (const bool isEnd : {false, true}) {
      VekSurParam place;
      on.line->GetSurParam(isEnd ? limits.GetHigh() : limits.GetLow(), place);
      place.GetParams(ends[isEnd][1], ends[isEnd][2]);
      ends[isEnd][0] = isEnd ? whole.GetHighParam() : whole.GetLowParam();
    }
  } else {
    const VekMathSetOfPointsND& points = *op.GetSetOfPoints();
    points.GetPoint(0, ends[0]), points.GetPoint(points.GetNumberOfPoints() - 1, ends[1]);
  }
}

// Whether the unknowns of a track come into a part of the domain.
bool ReachesInto(const VekMathIntervalND& part, const VekSurSurPair& pair, const VekMathSetOfPointsND& track) {
  for (int k = 0; k < 4; ++k) {
    const double near = pair.resolution / pair.speed[k];
    double low = HUGE_VAL, high = -HUGE_VAL;
    for (int i = 0; i < track.GetNumberOfPoints(); ++i)
      low = std::min(low, track[i][k]), high = std::max(high, track[i][k]);
    if (high < part.GetMin(k) - near || low > part.GetMax(k) + near) return false;
  }
  return true;
}

// Whether the surfaces touch along a line that crosses a border, instead of running along it.
bool LeadsAcross(const VekSurSurPair& pair, int unknown, const double* x) {
  constexpr double kAlong = 0.5;  // a sine
  double tangents[4 * 3];
  int n = 0;
  pair.system->EvalTangents(x, n, tangents);
  return pair.system->GetLastSingularPointClassification() == VekFunctionIntersectionSurSur::OneTangent &&
         !pair.RunsAlong(unknown, tangents, kAlong);
}

// Whether the surfaces lie on different sides of a border, as neighbours in a body do, but for a strip too narrow for a
// crossing of its own. `x`: a place on the border.
bool ArePartedByBorder(const std::shared_ptr<VekSurSurPair>& pair, int unknown, const double* x) {
  const int side = unknown / 2;
  const double low = pair->domain.GetMin(unknown), high = pair->domain.GetMax(unknown),
               step = kBesideContact * pair->resolution / pair->speed[unknown];
  double inside[4];
  std::copy_n(x, 4, inside);
  inside[unknown] += x[unknown] - low < high - x[unknown] ? step : -step;
  pair->Project(side, inside);
  // Past its seam the other surface goes on.
  for (int k = 2 - 2 * side; k < 4 - 2 * side; ++k) {
    const VekMathInterval range = pair->domain.GetInterval(k);
    if (!pair->features[1 - side].IsClosed(k % 2)) continue;
    if (inside[k] < range.GetMin()) inside[k] += range.Length();
    if (inside[k] > range.GetMax()) inside[k] -= range.Length();
  }
  return !pair->IsInside(1 - side, inside, pair->resolution);
}

}  // namespace

void VekIntersectionSurSurGen::IntersectCrease(const VekCrease& crease, const VekMathInterval& range) {
  const VekSurSurPair& pair = *RequireWidePair();
  const int along = crease.k ^ 1;
  const WorkingLine line{pair.factory->GetImplicitFactory(), CreateLine(pair, crease.k, crease.value, range)};
  if (!line.line) return;
  const std::unique_ptr<VekIntersectionCrvSur> op = IntersectLine(pair, crease.k, line.line);
  while (op->NextCurve()) {
    StoreConfusion(*op, *line.line, crease.k / 2, CurveMarched);
    VekSurSurResultCurve& curve = *state_->curves.back().Get();
    curve.SetCrease();
    double ends[2][4];
    curve.GetExtremities(ends[0], ends[1]);
    const auto [low, high] = std::minmax(ends[0][along], ends[1][along]);
    const std::vector<VekMathInterval> parts = FindPartsOfCrease(pair, crease, low, high);
    const bool isWhole = parts.size() == 1 && parts[0].GetMin() == low && parts[0].GetMax() == high;
    if (isWhole && ReachesInto(RequireSearchPair().domain, pair, *curve.GetDefinitionPoints())) continue;
    state_->curves.pop_back();
    for (size_t i = 0; i < parts.size() && !isWhole; ++i) IntersectCrease(crease, parts[i]);
  }
}

void VekIntersectionSurSurGen::IntersectFrontierSurface(int unknown, double value) {
  // What lies on a border is found as a whole, however little of it the search box holds.
  const VekMathInterval own = RequirePair().domain.GetInterval(unknown);
  const VekMathIntervalND& searched = RequireSearchPair().domain;
  const bool isBorder = value == own.GetMin() || value == own.GetMax();
  const std::shared_ptr<VekSurSurPair>& shared = isBorder ? state_->pair : state_->searchPair;
  const VekSurSurPair& pair = *shared;
  const int side = unknown / 2, across = unknown % 2;
  for (const VekMathInterval& part : CutAtLeaps(pair, unknown ^ 1)) {
    const WorkingLine border{pair.factory->GetImplicitFactory(), CreateLine(pair, unknown, value, part)};
    if (!border.line) continue;
    const std::unique_ptr<VekIntersectionCrvSur> op = IntersectLine(pair, unknown, border.line);
    while (op->NextPoint()) {
      double x[4];
      VekSurParam place;
      border.line->GetSurParam(op->GetCurveParam(), place);
      place.GetParams(x[2 * side], x[2 * side + 1]);
      op->GetSurfaceParam().GetParams(x[2 - 2 * side], x[3 - 2 * side]);
      x[unknown] = value;
      VekMathSetOfPointsND point(4);
      point.AddPoint(x);
      if (ReachesInto(searched, pair, point)) StorePointSolution(x, PtBothWays, InitBorderSurface);
    }
    while (op->NextCurve()) {
      StoreConfusion(*op, *border.line, side, CurveOnBorder);
      if (!ReachesInto(searched, pair, *state_->curves.back()->GetDefinitionPoints())) {
        state_->curves.pop_back();
        continue;
      }
      // Where the surfaces cross on both sides of the border, as they do beside a seam, nothing else has to be checked.
      // Neighbours that were approximated apart only would cross if they went on.
      double middle[4];
      VekSurSurResultCurve& curve = *state_->curves.back().Get();
      curve.GetMiddlePoint(middle);
      if (pair.system->IsInSingularNeighbourhood(middle) &&
          VekJudgeMeeting(pair, middle) == VekFunctionIntersectionSurSur::CrossingBeside &&
          (!VekIsOneContact(pair, middle) || LeadsAcross(pair, unknown, middle)) &&
          (pair.features[side].IsClosed(across) || !ArePartedByBorder(shared, unknown, middle))) {
        state_->curves.pop_back();
        continue;
      }
      // Behind its ends, a swelling of the other surface may rise over the border: then the intersection goes on
      // inside.
      double ends[2][4];
      curve.GetExtremities(ends[0], ends[1]);
      for (const double* const end : ends)
        if (end[unknown ^ 1] != part.GetMin() && end[unknown ^ 1] != part.GetMax() &&
            !pair.system->IsInSingularNeighbourhood(end))
          StorePointSolution(end, PtBothWays, InitBorderSurface);
    }
  }
}

bool VekIntersectionSurSurGen::ComputePlineSurface(int side, const double* from, const double* to) {
  const VekSurSurPair& pair = *RequireWidePair();
  const int other = 1 - side;
  VekGeoFactory* const factory = GetFactory()->GetImplicitFactory();
  const WorkingLine whole{
      factory, factory->CreatePLine(pair.CreateParam(side, from), pair.CreateParam(side, to), pair.surface[side])};
  if (!whole.line) return false;
  const VekCrvLimits limits = whole.line->GetLimits();
  const std::unique_ptr<VekIntersectionCrvSur> op(
      VekCreateIntersection(factory, state_->configuration.Get(), whole.line, pair.surface[other], VekSkillUnrun));
  op->SetSurfaceLimits(pair.limits[other]);
  op->SetTryOnlyConfusion(limits.GetLow(), pair.CreateParam(other, from), limits.GetHigh(), pair.CreateParam(other, to),
                          1);
  op->Run();
  if (op->GetNumberOfCurves() != 1 || !op->NextCurve()) return false;
  const VekCrvLimits found = op->GetCurveBoundaries();
  const double near = pair.resolution * (limits.GetHighParam() - limits.GetLowParam()) /
                      std::max(pair.EvalPoint(side, from).DistanceTo(pair.EvalPoint(side, to)), pair.resolution);
  const double start = std::min(found.GetLowParam(), found.GetHighParam()),
               end = std::max(found.GetLowParam(), found.GetHighParam());
  if (start > limits.GetLowParam() + near || end < limits.GetHighParam() - near) return false;
  StoreConfusion(*op, *whole.line, side, CurveOnBorder);
  return true;
}

// The current confusion of a straight line with the other surface as a curve, in the sense of the line.
void VekIntersectionSurSurGen::StoreConfusion(VekIntersectionCrvSur& op, const VekPCurve& line, int side,
                                              VekSurSurResultCurveType type) {
  RequirePair();
  const int other = 1 - side;
  const VekCrvLimits limits = line.GetLimits();
  VekSurParam ends[2];
  line.GetSurParam(limits.GetLow(), ends[0]), line.GetSurParam(limits.GetHigh(), ends[1]);
  double from[2], to[2], speed[2];
  ends[0].GetParams(from[0], from[1]), ends[1].GetParams(to[0], to[1]);
  const double start = limits.GetLowParam(), width = limits.GetHighParam() - start;
  for (int k = 0; k < 2; ++k) speed[k] = (to[k] - from[k]) / width;
  // Places (w, u, v) of the line and the other surface, and their derivatives, in the unknowns.
  const auto set = [&](const double* wuv, bool isPlace, double* x) {
    for (int k = 0; k < 2; ++k) x[2 * side + k] = isPlace ? from[k] + (wuv[0] - start) * speed[k] : wuv[0] * speed[k];
    x[2 * other] = wuv[1], x[2 * other + 1] = wuv[2];
  };
  const std::shared_ptr<VekSurSurPair>& pair = type == CurveOnBorder ? state_->pair : RequireWidePair();
  VekMathSetOfPointsND params(1), rows[3] = {VekMathSetOfPointsND(3), VekMathSetOfPointsND(3), VekMathSetOfPointsND(3)};
  if (!op.GetDataForQuintic(params, rows[0], rows[1], rows[2])) {
    double straight[2][3], x[2][4];
    ReadEnds(GetFactory()->GetImplicitFactory(), op, straight);
    for (const int i : {0, 1}) set(straight[i], true, x[i]);
    return StoreCurveSolution(VekMakeLine(pair, x[0], x[1], type).release());
  }
  std::vector<VekCurveNode> nodes(static_cast<size_t>(params.GetNumberOfPoints()));
  for (int i = 0; i < params.GetNumberOfPoints(); ++i) {
    VekCurveNode& node = nodes[static_cast<size_t>(i)];
    node.param = params[i][0];
    set(rows[0][i], true, node.x), set(rows[1][i], false, node.first), set(rows[2][i], false, node.second);
  }
  StoreCurveSolution(VekMakeCurve(pair, nodes, type).release());
}
