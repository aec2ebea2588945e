#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekMathSetOfLongs;
class VekMathVector;
class VekSurLimits;
class VekSurParam;

// Computes a geodesic: a curve that runs straight on within a surface. Created by CreateGeodesicPointDir
// (pelmora/factories/CivilFactories.h).
class PELMORA_EXPORT VekGeodesic : public VekOzmVirtual {
 public:
  virtual void Run() = 0;                                  // call it once, and again after SetLimits
  virtual void SetLimits(const VekSurLimits* limits) = 0;  // copied; null: those of the surface
  virtual void SetSafeLastStep() {}                        // makes the last steps equally long, as far as possible
  // Gives the end of the curve, the unit tangent there, and the length of the curve. It is shorter than requested when
  // the curve meets the limits. Without a curve, nothing changes.
  virtual void GetEndPoint(VekSurParam& end, VekMathVector& tangent, double& length) const = 0;
  // Returns the curve as new geometry of the container: a p-line when it is straight in the parameter plane, else a
  // curve whose parameter is its length. The list is empty when there is no curve.
  virtual VekListPtrVekPCurve GetGeodesic() = 0;
  // The same with a diagnostic: 0 for a curve, 2 when it would be shorter than the resolution and was not created.
  virtual VekListPtrVekPCurve GetGeodesicAndDiagnostic(VekMathSetOfLongs& diagnostics) = 0;
};
