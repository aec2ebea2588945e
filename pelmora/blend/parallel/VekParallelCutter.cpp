#include "VekParallelCutter.h"

#include <algorithm>

#include "VekGeoFactory.h"
#include "VekMathPiecewiseX.h"
#include "VekMathQuinticX.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekAutoIntersection2D.h"

std::vector<double> VekParallelCutter::FindLoops(const VekBlendArc& arc) const {
  const int column = computer_.GetLayout().contacts[1].param, pieces = arc.GetNumberOfRows() - 1;
  std::vector<double> bounds = {0}, middles;
  std::vector<VekMathQuinticX> quintics[2];
  std::vector<const VekMathFunctionX*> parts[2];
  for (int i = 0; i < pieces; ++i) bounds.push_back(arc.GetParam(i + 1));
  for (int k = 0; k < 2; ++k) {
    const int c = column + k;
    for (int i = 0; i < pieces; ++i)
      quintics[k].emplace_back(arc.points[i][c], arc.d1[i][c], arc.d2[i][c], arc.points[i + 1][c], arc.d1[i + 1][c],
                               arc.d2[i + 1][c], arc.GetParam(i + 1) - arc.GetParam(i));
    for (const VekMathQuinticX& quintic : quintics[k]) parts[k].push_back(&quintic);
  }
  const VekMathPiecewiseX u(pieces, bounds.data(), parts[0].data()), v(pieces, bounds.data(), parts[1].data());
  const double whole[2] = {0, arc.GetLength()};
  VekAutoIntersection2D crossings(configuration_, &u, &v, whole, computer_.GetSides()[1].GetSurface());
  VekMathSetOfPointsND loops(2);
  crossings.Run();
  crossings.FilterNestedLoops(loops);
  for (int k = 0; k < loops.GetNumberOfPoints(); ++k) middles.push_back(0.5 * (loops[k][0] + loops[k][1]));
  std::sort(middles.begin(), middles.end());
  return middles;
}

void VekParallelCutter::FinishArcs() {
  if (computer_.GetConfiguration() != VekBlendRegular) return;
  std::vector<VekBlendArc> cut;
  for (VekBlendArc& arc : arcs_) {
    const std::vector<double> middles = FindLoops(arc);
    double start = 0;
    for (const double middle : middles) {
      cut.push_back(arc.GetRange(start, middle, factory_->GetToleranceObject().Epsg()));
      cut.back().ShiftToZero();
      start = middle;
    }
    cut.push_back(middles.empty() ? std::move(arc)
                                  : arc.GetRange(start, arc.GetLength(), factory_->GetToleranceObject().Epsg()));
    cut.back().ShiftToZero();
  }
  arcs_ = std::move(cut);
}
