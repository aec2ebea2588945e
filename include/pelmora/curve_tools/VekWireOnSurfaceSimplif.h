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

// Simplifies a wire on a surface: runs of edges that are one straight line of the surface's parameters, within the
// tolerance, are replaced by one new edge; others are returned as they were given.
//
// From the start of the wire on, the longest run counts. A line of constant u or v is preferred. The ends of the wire
// move by no more than half the resolution. New curves and points belong to the factory.
class PELMORA_EXPORT VekWireOnSurfaceSimplif : public VekGeoOperator {
 public:
  // Edge i runs on edgeCurves[i], from starts[i] to ends[i]; pcurves[i] is its curve on the surface. The edges follow
  // each other. The arrays are copied; the limits play no part.
  VekWireOnSurfaceSimplif(VekGeoFactory* factory, int n, VekEdgeCurve** edgeCurves, VekPCurve** pcurves,
                          VekPointOnEdgeCurve** starts, VekPointOnEdgeCurve** ends, VekSurface* surface,
                          const VekSurLimits& limits);
  VekWireOnSurfaceSimplif(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int n,
                          VekEdgeCurve** edgeCurves, VekPCurve** pcurves, VekPointOnEdgeCurve** starts,
                          VekPointOnEdgeCurve** ends, VekSurface* surface, const VekSurLimits& limits);

  void SetTolerance(double tolerance) { tolerance_ = tolerance; }  // the resolution, when not set

  // The new wire, by a cursor.
  int GetNumberOfCurves() const { return static_cast<int>(results_.size()); }
  void BeginningCurve() { current_ = -1; }
  bool NextCurve() { return ++current_ < GetNumberOfCurves(); }
  // All null while the cursor is on no edge.
  VekEdgeCurve* GetEdgeCurve(VekPCurve*& pcurve, VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end) const;
  int GetOrientationVsWire() const;  // whether the wire runs along the edge curve (1) or against it (-1); 0: no edge

  // The edge curve of a given edge in the new wire, and whether the edge runs the same way on the new curve as on its
  // former one. Edges count from 0; null before the run and for others.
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
