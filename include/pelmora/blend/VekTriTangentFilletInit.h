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

// Finds a first section of a fillet that touches three surfaces, at given places of two edges: the edge between
// supports 1 and 2, and the edge between 2 and 3.
//
// This is no operator, and is not recorded. Curves and tool are borrowed. Created by CreateConnectTriTangent
// (pelmora/factories/BlendFactories.h).
class PELMORA_EXPORT VekTriTangentFilletInit : public VekOzmVirtual {
 public:
  // `edges`: four p-curves, those of the first edge on supports 1 and 2, and those of the second edge on 2 and 3.
  // `places`: a parameter on each. `limits`, `sides`: of the three supports; a side is 1 when the fillet lies where the
  // normal points, else -1. Without a tool, each section is one arc.
  VekTriTangentFilletInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                          const VekPCurve* const* edges, const VekCrvParam* places, const VekSurLimits* limits,
                          const int* sides, const VekTritangentFilletTool* tool = nullptr);
  VekTriTangentFilletInit(VekGeoFactory* factory, const VekPCurve* const* edges, const VekCrvParam* places,
                          const VekSurLimits* limits, const int* sides)
      : VekTriTangentFilletInit(factory, nullptr, edges, places, limits, sides) {}
  void SetPCurveAndParam(const VekPCurve* const* edges, const VekCrvParam* places);  // on the same supports
  void Run();

  int GetDiagnostic() const { return isFound_; }  // 1 when a section was found
  void GetStartPoint(double* unknowns) const;     // (u1, v1, u2, v2, u3, v3, radius)
  double GetRadius() const { return start_[6]; }
  VekSurParam GetSurfaceParam(const VekSurface* support) const;
  // Creates a point on a support in the factory; null without a section.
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
