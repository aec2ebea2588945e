#pragma once

#include "VekCrvParam.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekPCurve;
class VekPointOnSurface;
class VekSurface;
class VekTritangentFilletTool;

// Finds where a fillet that touches three surfaces begins beside both edges of the second one: the first lies on
// supports 1 and 2, the other on 2 and 3.
//
// No operator: nothing of it is recorded. It borrows curves and tool.
class PELMORA_EXPORT VekTriTangentFilletInit : public VekOzmVirtual {
 public:
  // Four p-curves, of the first edge on supports 1 and 2, of the second on 2 and 3, with a place on each; limits and
  // sides of the three supports: +1 where the fillet lies on the side that the normal points to. Without a tool each
  // section is one arc.
  VekTriTangentFilletInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          const VekPCurve* const* edges, const VekCrvParam* places, const VekSurLimits* limits,
                          const int* sides, const VekTritangentFilletTool* tool = nullptr);
  VekTriTangentFilletInit(VekGeoFactory* factory, const VekPCurve* const* edges, const VekCrvParam* places,
                          const VekSurLimits* limits, const int* sides)
      : VekTriTangentFilletInit(factory, nullptr, edges, places, limits, sides) {}
  void SetPCurveAndParam(const VekPCurve* const* edges, const VekCrvParam* places);  // on the same supports
  void Run();

  int GetDiagnostic() const { return isFound_; }  // 1: there is a start
  void GetStartPoint(double* unknowns) const;     // (u1, v1, u2, v2, u3, v3, radius)
  double GetRadius() const { return start_[6]; }
  VekSurParam GetSurfaceParam(const VekSurface* support) const;
  // A new point of the factory on a support; null without a start.
  VekPointOnSurface* GetPointOnSurface(const VekSurface* support) const;

 private:
  int FindSupport(const VekSurface* surface) const;

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  const VekTritangentFilletTool* const tool_;
  const VekPCurve* edges_[4];
  VekCrvParam places_[4];
  VekSurface* surfaces_[3];
  VekSurLimits limits_[3];
  int sides_[3];
  double start_[7] = {};
  bool isFound_ = false;
};
