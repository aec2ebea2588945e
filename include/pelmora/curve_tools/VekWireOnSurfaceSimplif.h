#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathPoint.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Simplifies a wire on a surface. Consecutive edges that together form one straight line in the parameter plane, within
// the tolerance, are replaced by a single new edge. All other edges are returned unchanged.
//
// Starting at the first edge, as many edges as possible are joined. Lines of constant u or v are preferred. The ends of
// the wire move by no more than half the resolution. New curves and points belong to the factory. Created by
// VekCreateWireOnSurfaceSimplif (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekWireOnSurfaceSimplif : public VekGeoOperator {
 public:
  // Edge i runs on edgeCurves[i] from starts[i] to ends[i], and pcurves[i] is its curve on the surface. The edges must
  // follow each other. The arrays are copied; the limits are ignored.
  VekWireOnSurfaceSimplif(VekGeoFactory* factory, int n, VekEdgeCurve** edgeCurves, VekPCurve** pcurves,
                          VekPointOnEdgeCurve** starts, VekPointOnEdgeCurve** ends, VekSurface* surface,
                          const VekSurLimits& limits);
  VekWireOnSurfaceSimplif(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                          VekEdgeCurve** edgeCurves, VekPCurve** pcurves, VekPointOnEdgeCurve** starts,
                          VekPointOnEdgeCurve** ends, VekSurface* surface, const VekSurLimits& limits);

  void SetTolerance(double tolerance) { tolerance_ = tolerance; }  // the resolution by default

  // The cursor walks along the new wire.
  int GetNumberOfCurves() const { return static_cast<int>(results_.size()); }
  void BeginningCurve() { current_ = -1; }
  bool NextCurve() { return ++current_ < GetNumberOfCurves(); }
  // Gives null for everything when there is no current edge.
  VekEdgeCurve* GetEdgeCurve(VekPCurve*& pcurve, VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const;
  int GetOrientationVsWire() const;  // 1 when the wire runs along the current edge curve, -1 against it, 0 without one

  // Returns the edge curve that has replaced edge i, counted from 0. `orientation`: 1 when the edge runs in the same
  // direction on it as on its former curve, else -1. Null before a run and for any other i.
  VekEdgeCurve* GetCorrespondingNewGeometries(int i, int& orientation) const;

  const VekString* GetOperatorId() override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Place {
    double uv[2];
    VekMathPoint point;
  };
  struct Edge {
    VekEdgeCurve* edgeCurve = nullptr;
    VekPCurve* curve = nullptr;
    VekPointOnEdgeCurve *start = nullptr, *end = nullptr;
  };
  struct Input : Edge {
    VekCrvParam from, to;  // on its curve
    Place first, middle, last;
    VekEdgeCurve* newEdgeCurve = nullptr;
    int orientation = 0;
  };
  class Ends;
  struct Stretch {
    VekCrvParam from, to;
  };

  Place EvalPlace(double u, double v) const;
  void SimplifyRuns();
  bool TrySimplifySubset(size_t first, size_t last);
  bool TrySimplifyWithPLine(const Place& start, const Place& end, size_t first, size_t last);
  bool IsNearLine(const Place& start, const Place& end, size_t first, size_t last) const;
  bool FindOnLine(const Input& edge, VekPCurve* line, Stretch& onLine);

  VekConfigurationRef configuration_;
  VekSurface* surface_;
  std::vector<Input> inputs_;  // in the order of the wire
  double tolerance_, resolution_;
  std::vector<Edge> results_;
  int current_ = -1;
};
