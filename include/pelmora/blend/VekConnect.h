#pragma once

#include "VekIntersectionSign.h"
#include "VekLists.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekConnectComputer;
class VekConnectPieceCx2;
class VekConnectSmoothBoundaryData;
class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekGeometry;
class VekMathSetOfPointsND;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurLimits;
class VekTopologyCallBacks;

// Computes the blend that a tool describes, such as a fillet, between surfaces, curves or points.
//
// The CreateConnect functions make it. Set what the blend needs beyond its supports, Run, then walk the pieces and ask
// each for its surface. The operator owns the pieces; the surfaces belong to the factory. Supports count from 0. A
// setting that does not apply to the given supports raises an internal error.
class PELMORA_EXPORT VekConnect : public VekOzmOperator {
 public:
  VekConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  ~VekConnect() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration);

  // --- Results
  virtual int GetNumberOfResults() const = 0;
  virtual int GetNumberOfInits(short kind = 0) const = 0;  // 0 all, 1 by continuation, 2 on borders, 3 inside supports
  virtual void Beginning() = 0;
  virtual bool Next() = 0;
  virtual VekConnectPieceCx2* GetPiece() = 0;  // null outside Beginning and Next
  // Whether the piece, of a parallel, runs against its curve or stays at one point, beyond the centres of curvature.
  // For such pieces GetAdjacentResults finds the neighbours that run forwards.
  virtual bool IsClosedResult() const = 0;
  virtual int GetAdjacentResults(int& previous, int& next) const = 0;  // how many; -1 where there is none

  // --- Settings
  virtual void SetSurfaceLimits(const VekSurLimits* first, const VekSurLimits* second) = 0;  // null: unchanged
  virtual void SetSupportLimits(int support, const VekCrvLimits& limits) = 0;                // where the blend is made
  virtual void SetSupportLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetSupportOrientation(int support, int orientation) = 0;
  virtual void SetSupportCrvOrientation(int support, int orientation) = 0;
  virtual bool SetSpineLimits(const VekCrvParam& param, int side) = 0;  // side 1: the start
  virtual void SetSpineOrientation(short orientation) = 0;
  virtual void SetRelaxDomainForInits(bool on) = 0;  // without a start within the limits, takes the nearest outside
  virtual void SetSupportMaxLimits(int support, const VekCrvLimits& limits) = 0;  // what is needed of the blend
  virtual void SetSupportMaxLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetUseMaxLimits(bool on) = 0;
  // The blend may run beyond this support's limits. The support is extended where it ends before the other one.
  virtual void MarkSupport(int support) = 0;
  virtual void AddSmoothLimitingPoint(int support, VekPointOnEdgeCurve* point, short side) = 0;
  virtual void AddSmoothBoundary(int support, VekPCurve* boundary, const VekCrvLimits* limits, short side,
                                 VekPCurve* neighbour = nullptr, const VekCrvLimits* neighbourLimits = nullptr) = 0;
  virtual void AddSmoothBoundary(VekConnectSmoothBoundaryData* owned) = 0;
  // Finds only the blends through these points of the unknowns, which are copied; without points, all. `sign`: the
  // sense in which they run.
  virtual void SetStartingPoints(const VekMathSetOfPointsND* points, VekIntersectionSign sign, bool creationFlag) = 0;
  // The blend is to reach this point, which is copied; null: none. A surface may be extended if the point lies on its
  // border.
  virtual void SetPointingPoint(const double* point) = 0;
  virtual bool HasPointingDeformation() const = 0;  // whether a piece was bent towards it
  // Makes the blend beside this edge of both surfaces, from the place `middle` on; null: the edge's own middle. What
  // lies beyond a gap is not made; where there is no blend at that place, all between the surfaces are.
  virtual short SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides /*2*/) = 0;
  virtual void SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                               const VekCrvLimits* limits12, const VekCrvLimits* limits23) = 0;
  // The caller's own numbers: one for each support, then one for each spine of the tool; null: none.
  virtual void SetSupportIndexTable(const int* indices) = 0;
  virtual void SetPreviousSupportDimensionTable(const int* dimensions) = 0;
  virtual void GetSupportIndex(int position, int& index) const = 0;
  virtual void GetSupportPosition(int index, int& position) const = 0;
  // Moves the start `point` so that its contact on `support` lies on the curve `on`. The next run begins there. Without
  // a curve, the place on the support (a curve or the spine) stays; for support -1, the nearest start is taken. Results
  // stay. `unmoved`: 1 when it moved by less than the resolution. False: there is no such start.
  virtual bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                          const VekCrvLimits* limits) = 0;
  virtual void SetInitSignature(int signature) = 0;
  // Also searches for blends that touch no border where a common edge was set, and between curves. Elsewhere this is
  // always done.
  virtual void DoResearchInitLoop(bool on) = 0;
  virtual bool AreSupportsCanonical() const = 0;  // planes and cylinders only

  // --- The two halves of a run between two surfaces
  virtual VekConnectComputer* CreateComputer() = 0;
  virtual int BuildPieces() = 0;

  virtual void WriteSupports(VekListPtrVekGeometry& objects, VekOzmStream& stream) = 0;
  virtual bool GetRunFlag() const = 0;
  // Lets contacts continue into those of the next blends, across smooth boundaries that have a neighbour. The
  // callbacks, which are borrowed, round the corners; without them nothing changes.
  virtual void SetTopologyCallBacks(VekTopologyCallBacks* callBacks) = 0;
  virtual void SetG1TrackDeformation(bool on) = 0;

 protected:
  VekConfigurationRef configuration_;
};
