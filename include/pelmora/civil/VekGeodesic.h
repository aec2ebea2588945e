#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekMathSetOfLongs;
class VekMathVector;
class VekSurLimits;
class VekSurParam;

// A curve that runs straight on a surface: it has no curvature within the surface. Made by CreateGeodesicPointDir.
class PELMORA_EXPORT VekGeodesic : public VekOzmVirtual {
 public:
  virtual void Run() = 0;                                  // once; again after other limits were set
  virtual void SetLimits(const VekSurLimits* limits) = 0;  // copied; null: those of the surface
  virtual void SetSafeLastStep() {}                        // makes the last steps similar in length
  // Gives the end of the curve, its unit tangent there, and the length reached, which is shorter than asked for when
  // the curve meets the limits. Untouched without a curve.
  virtual void GetEndPoint(VekSurParam& end, VekMathVector& tangent, double& length) const = 0;
  // Returns the curve as new geometry of the container: a p-line where it is straight in the parameter plane, else a
  // curve by its length. An empty list without one.
  virtual VekListPtrVekPCurve GetGeodesic() = 0;
  // The same, with 0 for a curve, and 2 for one that is shorter than the resolution and so was not made.
  virtual VekListPtrVekPCurve GetGeodesicAndDiagnostic(VekMathSetOfLongs& diagnostics) = 0;
};
