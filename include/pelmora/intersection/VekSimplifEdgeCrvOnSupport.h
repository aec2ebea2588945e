#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekGeoFactory;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Replaces a chain of curves on a surface by a single line or circle of the parameter plane, if all of them lie on it
// within the resolution. Each curve runs from its start to its end.
class PELMORA_EXPORT VekSimplifEdgeCrvOnSupport {
 public:
  VekSimplifEdgeCrvOnSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                             VekEdgeCurve** edges, VekPCurve** curves, VekPointOnEdgeCurve** starts,
                             VekPointOnEdgeCurve** ends, VekSurface* surface);
  VekSimplifEdgeCrvOnSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n, VekPCurve** curves,
                             VekCrvParam* starts, VekCrvParam* ends, VekSurface* surface);
  VekSimplifEdgeCrvOnSupport(VekGeoFactory* factory, int n, VekEdgeCurve** edges, VekPCurve** curves,
                             VekPointOnEdgeCurve** starts, VekPointOnEdgeCurve** ends, VekSurface* surface)
      : VekSimplifEdgeCrvOnSupport(factory, nullptr, n, edges, curves, starts, ends, surface) {}
  VekSimplifEdgeCrvOnSupport(VekGeoFactory* factory, int n, VekPCurve** curves, VekCrvParam* starts, VekCrvParam* ends,
                             VekSurface* surface)
      : VekSimplifEdgeCrvOnSupport(factory, nullptr, n, curves, starts, ends, surface) {}

  int Run();  // 0 when the chain was simplified, else 1
  // Both belong to the factory; null unless the run returned 0.
  VekPCurve* GetPCurve() const { return result_; }
  VekEdgeCurve* GetEdgeCurve();  // created by the first call

 private:
  struct Piece {
    const VekPCurve* curve;
    VekCrvParam start, end;
  };
  struct Place {
    double u, v;
  };
  bool Sample(std::vector<Place>& places) const;
  double GetGap(const Place& a, const Place& b) const;  // in space
  bool FitLine(const std::vector<Place>& places);
  bool FitCircle(const std::vector<Place>& places);

  VekGeoFactory* const factory_;
  const VekConfigurationRef configuration_;
  VekSurface* const surface_;
  std::vector<Piece> pieces_;
  bool isComplete_ = true;
  VekPCurve* result_ = nullptr;
  VekEdgeCurve* edge_ = nullptr;
};
