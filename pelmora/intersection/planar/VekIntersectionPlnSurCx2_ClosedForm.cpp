// Stores the results that have a closed form.

#include "VekClosedSections.h"
#include "VekGeoFactory.h"
#include "VekIntersectionPlnSurCx2.h"
#include "VekPlane.h"
#include "VekPlnSurResultCurve.h"
#include "VekPlnSurResultLine.h"
#include "VekSurSurState.h"

bool VekIntersectionPlnSurCx2::FastPlnSur() {
  const bool reaches = state_->reaches[0] || state_->reaches[1];
  VekClosedSections sections(*GetSurface()->GetBasicSurface(),
                             *static_cast<const VekPlane*>(GetPlane()->GetBasicSurface()), planeSide_,
                             GetModelTolerance());
  // The search gets the wide limits as soon as one side reaches, while the held ones still go
  // along as second argument. A false return comes before the first store, so the solution lists
  // are untouched for whatever is tried next.
  if (!sections.Find(reaches ? RequireWidePair()->limits : state_->limits, state_->limits,
                     state_->reaches[0] && state_->reaches[1]))
    return false;
  for (VekClosedSections::Curve& curve : sections.curves) {
    if (curve.conic) {
      // The track is moved into the result, so a section can be stored once only; the conic and
      // the stretch are still read from it here.
      StoreCurveSolution(new VekPlnSurResultCurve(RequireWidePair(), std::move(curve.track), planeSide_, *curve.conic,
                                                  curve.stretch, sections.GetMap()));
      continue;
    }
    auto* const section = new VekSurSurResultCurve(RequireWidePair(), std::move(curve.track), CurveMarched);
    section->TakeCircles();
    StoreCurveSolution(section);
  }
  for (const VekClosedSections::Line& line : sections.lines)
    StoreCurveSolution(new VekPlnSurResultLine(RequireWidePair(), line.start.data(), line.end.data(), CurveMarched));
  for (const VekClosedSections::Place& place : sections.points) StorePointSolution(place.data(), PtPlain, InitDefault);
  TurnCurvesToCircles();
  if (!state_->points.empty()) CleanPointSolutions();
  if (!state_->curves.empty()) ComputeIndexes();
  // True does not mean that anything was found: a closed form without curves, lines or places is a
  // complete answer as well.
  return true;
}
