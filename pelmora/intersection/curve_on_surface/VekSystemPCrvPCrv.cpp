/*
 * Finds the parameter pairs in a box at which two plane curves meet, each curve being given by one
 * function for x and one for y. The task is turned into a search for the minima of the squared
 * distance between the curves. Each minimum then goes either to the caller's roots or to the
 * undecided ones, depending on how much distance is left there.
 */
#include "pelmora/intersection/VekSystemPCrvPCrv.h"

#include <cmath>
#include <cstring>

#include "VekMathFunctionX.h"
#include "VekMathInterval2D.h"
#include "VekMathSquareDistXYs.h"
#include "VekMeetingAttributes.h"

// The base takes both x functions before both y functions, so the order differs from that of the
// parameters here.
VekSystemPCrvPCrv::VekSystemPCrvPCrv(VekSoftwareConfiguration* configuration, const VekMathFunctionX* x1,
                                     const VekMathFunctionX* y1, const VekMathFunctionX* x2, const VekMathFunctionX* y2,
                                     double resolution, const VekTolerance& tolerance)
    : VekMathSystemXYs(configuration, x1, x2, y1, y2, tolerance), resolution_(resolution), undecided_(2) {}

bool VekSystemPCrvPCrv::IsAKindOf(const char* name) const {
  return std::strcmp(name, IsA()) == 0 || VekMathSystemXYs::IsAKindOf(name);
}

VekMathDiagnostic VekSystemPCrvPCrv::Solve(const VekMathInterval2D& box, VekMathSetOfPointsND& roots,
                                           const VekMathAttrList*) {
  // Both sets are emptied before the first return, so a call that gives up leaves no points of an
  // earlier one.
  roots.Reset(), undecided_.Reset();
  if (!complete_) return VekMathNoConvergence;
  // The places where the curves come nearest to each other hold all roots; at a root they are nowhere apart.
  const VekMathSquareDistXYs distance(2, f_, g_, configuration_);
  const VekMeetingAttributes attributes(resolution_, *tolerance_);
  VekMathSetOfPointsND places(2);
  const VekMathDiagnostic diagnostic = distance.Minimize(box, places, &attributes.list, configuration_);
  if (!VekMathHasResults(diagnostic)) return diagnostic;
  for (int i = 0; i < places.GetNumberOfPoints(); ++i) {
    const double* place = places[i];
    // Rounding of the coordinates, and what a step of it in the parameters makes.
    double size = 0;
    for (int k = 0; k < 2; ++k) size += std::fabs(f_[k]->Eval(place[0])) + std::fabs(g_[k]->Eval(place[1]));
    // The bound grows with the coordinates at the place, and is squared below because the distance
    // is a squared one.
    const double noise = tolerance_->RelativeEpsilon() * (size + tolerance_->Scale());
    (distance.Eval(place[0], place[1]) <= noise * noise ? roots : undecided_).AddPoint(place);
  }
  return diagnostic;
}
