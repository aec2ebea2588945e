/*
 * Finds where the projection of a curve on a surface meets a border lying on that surface.
 * VekGetLimitsBetween supplies the ranges to search, and VekSolveCoupling sets up a system in two
 * unknowns, the parameter on the curve and the one on the border. Newton's method runs from the
 * given start, and a search of the whole box may follow if it fails.
 */
#include "VekCouplingSolver.h"

#include <memory>

#include "VekLocked.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrString.h"
#include "VekMathInterval.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekSystemProjCrvPCrv.h"
#include "VekToleranceOf.h"

VekCrvLimits VekGetLimitsBetween(const VekCurve* curve, VekPointOnEdgeCurve* const ends[2]) {
  VekCrvParam low, high;
  if (!ends[0] || !ends[1] || !ends[0]->GetParam(curve, low) || !ends[1]->GetParam(curve, high))
    return curve->GetLimits();
  return VekCrvLimits(low, high, 1);
}

VekCouplingPlace VekSolveCoupling(VekSoftwareConfiguration* configuration, const VekCouplingQuestion& question,
                                  const VekCrvParam& onCurve, const VekCrvParam& onBorder) {
  VekCouplingPlace place{onCurve, onBorder};
  if (VekReportIf(!question.curve || !question.border)) return place;
  const VekSurface* const surface = question.border->GetSurface();
  const VekMathFunctionXY* s[3];
  const VekMathFunctionX *c[3], *p[2];
  const VekLocked<const VekGeometry> locks[] = {surface, question.curve, question.border};
  surface->GetEquation(s[0], s[1], s[2]);
  question.curve->GetEquation(c[0], c[1], c[2]);
  question.border->GetEquationUV(p[0], p[1]);
  const VekTolerance& tolerance = VekToleranceOf(surface->GetFactory());
  std::unique_ptr<VekSystemProjCrvPCrv> system;
  if (question.direction)
    system = std::make_unique<VekSystemProjDirCrvPCrv>(configuration, s, c, p, *question.direction, tolerance);
  else
    system = std::make_unique<VekSystemProjCrvPCrv>(configuration, s, c, p, tolerance);
  // The curve comes first and the border second, in the same order as t and w.
  const VekMathInterval2D box(VekMathInterval(question.onCurve.GetLowParam(), question.onCurve.GetHighParam()),
                              VekMathInterval(question.onBorder.GetLowParam(), question.onBorder.GetHighParam()));
  double t = onCurve.GetParam(), w = onBorder.GetParam();
  place.isFound = system->SolveSafeNewton(t, w, box);
  if (!place.isFound && !question.keepsLast) {
    // Newton's method has moved both values, so the start is restored in case the wider search
    // finds nothing either.
    t = onCurve.GetParam(), w = onBorder.GetParam();
    if (question.searchesAll && !question.direction) {
      VekMathAttrString grid("DiscretizationMethod", 1), regular("NoSingularityTreatment", 1);
      VekMathAttrIntegerValue samplesX("SamplingPointsX", 6), samplesY("SamplingPointsY", 6);
      VekMathAttrList list;
      list.AddAttribute(grid), list.AddAttribute(regular), list.AddAttribute(samplesX), list.AddAttribute(samplesY);
      VekMathSetOfPointsND roots(2);
      // With two or more roots nothing tells which one is meant, so the start is kept.
      if (system->Solve(box, roots, &list) == VekMathOK && roots.GetNumberOfPoints() == 1)
        t = roots[0][0], w = roots[0][1], place.isFound = true;
    }
  }
  // Filled in even without a solution, so isFound alone tells whether the curves meet here.
  place.onCurve = question.curve->CreateParam(t), place.onBorder = question.border->CreateParam(w);
  return place;
}
