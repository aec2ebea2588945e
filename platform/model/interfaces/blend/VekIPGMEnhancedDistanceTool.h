/*
 * Adds to the distance tool interface the operations tied to a guide curve: checking a side at a
 * place, projecting on the original surface, finding a 2D curve and reading the smoothing.
 */
#pragma once

#include "VekIPGMDistanceTool.h"

class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekPCurve;
class VekSurParam;
class VekSurface;

// The protected interface of VekEnhancedDistanceTool, whose header describes each operation.
class PELMORA_EXPORT VekIPGMEnhancedDistanceTool : public VekIPGMDistanceTool {
 public:
  virtual int ValidateInitSide(VekCurve* guide, VekCrvParam& onGuide, VekSurface* surface, VekSurParam& place,
                               double distance, double* shift, double* value) = 0;
  // The face and the curve come back through references to pointers, so pass variables and not
  // temporaries.
  virtual int ProjectOnOriginalSurface(VekCurve* guide, VekCrvParam& onGuide, VekSurface*& face, VekPCurve*& curve,
                                       VekCrvParam& onCurve, VekSurParam& place) = 0;
  virtual VekEdgeCurve* GetMaps2DCurve(VekCurve* guide, VekCrvParam& onGuide) = 0;
  virtual void GetNewSmoothing(int& smoothing) = 0;
};

inline constexpr GUID IID_VekIPGMEnhancedDistanceTool = VekMakeInterfaceId("VekIPGMEnhancedDistanceTool");
