/*
 * Pins the parameter on the edge, then each one on the surface, to a few values, narrows the other
 * two to where the supports come near, and adds the balls found at each value to one shared set.
 */
#include "VekFindAcross.h"

#include "VekBlendSides.h"
#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekFindNear.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"

void VekFindAcross(VekSoftwareConfiguration* configuration, VekConnectEquation& equation, const VekBlendSides& sides,
                   double distance, const VekMathIntervalND& domain, const std::vector<int>& samples,
                   const VekTolerance& tolerance, VekMathSetOfPointsND& places) {
  constexpr int kAlong = 16, kAcross = 4;  // short ones may be long on the surface
  VekKnownCells known;
  for (int unknown = 0; unknown < 3; ++unknown) {
    const VekMathInterval whole = domain.GetInterval(unknown);
    const int number = unknown == 0 ? kAlong : kAcross;
    for (int k = 0; k < number; ++k) {
      // Middles of equal parts, which leave out the ends: four values on [0, 1] are 0.125, 0.375,
      // 0.625 and 0.875.
      const double value = whole.GetMin() + (k + 0.5) / number * whole.Length();
      VekMathIntervalND there = domain;
      there.SetInterval(unknown, {value, value});
      // This also narrows `there`, so the samples below fall on what is left.
      if (!VekFindNear(sides[0], sides[1], distance, there, known)) continue;
      VekBlendStartSystem system(configuration, equation, unknown, value, tolerance);
      system.SetEasySolver(1);  // what is lost at one place is found at the next
      system.FindStarts(there, samples, places);
    }
  }
}
