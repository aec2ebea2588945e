/*
 * Finishes the arcs of a parallel in place: they are first split where the track on the surface
 * crosses itself, then one of them is bent to end in a requested point. The split comes first
 * because the bend picks its arc by index among the pieces and drops those beyond the point. Each
 * piece starts again at parameter 0, which the bend relies on when it takes 0 and the length as
 * the ends of an arc.
 */
#include "VekParallelCutter.h"

#include <algorithm>
#include <cmath>

#include "VekArcBend.h"
#include "VekGeoFactory.h"
#include "VekMathPiecewiseX.h"
#include "VekMathQuinticX.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekAutoIntersection2D.h"

// Rebuilds u and v of the second contact as quintics that match value, first and second derivative
// at the rows, so that crossings between two rows are found too.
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
    // Pointers are taken only once the vector is full, since a growing vector would move its
    // quintics.
    for (const VekMathQuinticX& quintic : quintics[k]) parts[k].push_back(&quintic);
  }
  const VekMathPiecewiseX u(pieces, bounds.data(), parts[0].data()), v(pieces, bounds.data(), parts[1].data());
  const double whole[2] = {0, arc.GetLength()};
  VekAutoIntersection2D crossings(configuration_, &u, &v, whole, computer_.GetSides()[1].GetSurface());
  VekMathSetOfPointsND loops(2);
  crossings.Run();
  crossings.FilterNestedLoops(loops);
  for (int k = 0; k < loops.GetNumberOfPoints(); ++k) {  // one that overlaps the last is cut in what is left of it
    // Loops from 2 to 6 and from 3 to 10 give 4, then 7, the middle of 4 to 10. Starting no
    // earlier than the last cut keeps the pieces in CutLoops from overlapping.
    const double start = middles.empty() ? loops[k][0] : std::max(loops[k][0], middles.back());
    middles.push_back(0.5 * (start + loops[k][1]));
  }
  return middles;
}

void VekParallelCutter::FinishArcs() {
  if (computer_.GetRest() == VekBlendRegular) CutLoops();
  if (!arcs_.empty() && !pointing_.objective.empty()) BendToPoint();
}

// Cuts at 4 and 7 in an arc of length 10 make the pieces 0 to 4, 4 to 7 and 7 to 10, in this order
// among the other arcs. An arc without loops is moved over whole.
void VekParallelCutter::CutLoops() {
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

// Like a blend, a parallel ends in the given point, if that lies no farther beside it than the gap allowed between two
// models.
void VekParallelCutter::BendToPoint() {
  const VekBlendLayout::Contact& contact = computer_.GetLayout().contacts[1];
  const VekBlendSide surface = computer_.GetSides()[1];
  const double slack = factory_->GetToleranceObject().Epsg();
  size_t from = 0, bent = 0;
  double start = FindNearest(pointing_.start.data(), from);
  const double end = FindNearest(pointing_.objective.data(), bent);
  VekBlendArc& arc = arcs_[bent];
  // If the start lies on another arc, the end of the bent arc that faces it stands in: 0 for an
  // earlier arc, the full length for a later one.
  if (from != bent) start = from < bent ? 0 : arc.GetLength();
  // Bends from a row on, so that the part behind the start stays.
  const int interval = arc.GetInterval(start);
  // With rows at 0, 2 and 5 and a start at 3, an end at 4.5 moves the start to 2, and an end at 1
  // moves it to 5: away from the end in both cases.
  start = arc.GetParam(end > start ? interval : interval + 1);

  std::vector<double> row(static_cast<size_t>(arc.points.GetDimension()));
  arc.Eval(start, row.data());
  // The first target is where the arc already runs, so that it keeps its place there. It is copied
  // because row is filled again for the end.
  const double still[2] = {row[size_t(contact.param)], row[size_t(contact.param) + 1]};
  VekBendTarget targets[2] = {{start, still}, {end, &pointing_.objective[size_t(contact.param)]}};
  arc.Eval(end, row.data());
  const VekMathVector gap = surface.EvalPoint(targets[1].uv) - VekMathVector(&row[size_t(contact.point)]);
  arc.pointing.isRequested = true;
  // An arc that already meets the point is neither bent nor shortened, and its neighbours stay.
  if (gap.Norm() <= factory_->GetResolution()) {
    arc.pointing.diagnostic = VekPointingNotPertinent, arc.pointing.status = VekPointingUndeformed;
    return;
  }
  if (!VekBendArc(arc, contact, surface, kFarthestBend * factory_->GetResolution(), slack, targets)) {
    arc.pointing.diagnostic = VekPointingFailedQuality, arc.pointing.status = VekPointingUndeformed;
    return;
  }
  // The point may lie on either side of the start. The arc keeps the side that holds the start.
  const bool atEnd = targets[1].at > targets[0].at;
  VekBlendArc part =
      atEnd ? arc.GetRange(0, targets[1].at, slack) : arc.GetRange(targets[1].at, arc.GetLength(), slack);
  part.ShiftToZero();
  part.isReversed = arc.isReversed;
  VekPointingRecord& record = part.pointing;
  record.isRequested = record.isBent[atEnd] = true;
  record.diagnostic = VekPointingSucceeded, record.status = VekPointingByRows;
  record.reach[atEnd] = std::fabs(targets[1].at - targets[0].at);
  arc = std::move(part);
  const std::ptrdiff_t at = static_cast<std::ptrdiff_t>(bent);
  // With bent at 1 among four arcs, 0 and 1 stay if the point is the new end, and 1 to 3 if it is
  // the new start.
  atEnd ? arcs_.erase(arcs_.begin() + at + 1, arcs_.end()) : arcs_.erase(arcs_.begin(), arcs_.begin() + at);
}
