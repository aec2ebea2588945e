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

// Blends surfaces, curves and points: a fillet, a chamfer or what else its tool stands for.
//
// The CreateConnect functions make it. Set what the blend needs beyond its supports, Run, then walk the pieces and ask
// each for its surface. The operator owns the pieces; what they made stays in the factory. Supports count from 0. A
// setting that a combination of supports does not know raises an internal error.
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
  // Of a parallel: whether the piece lies beyond the centres of curvature of its curve and runs back, or rests there.
  // Such pieces tell the neighbours that run forwards.
  virtual bool IsClosedResult() const = 0;
  virtual int GetAdjacentResults(int& previous, int& next) const = 0;  // how many; -1 where there is none

  // --- Settings
  virtual void SetSurfaceLimits(const VekSurLimits* first, const VekSurLimits* second) = 0;  // null: as it is
  virtual void SetSupportLimits(int support, const VekCrvLimits& limits) = 0;                // where the blend is made
  virtual void SetSupportLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetSupportOrientation(int support, int orientation) = 0;
  virtual void SetSupportCrvOrientation(int support, int orientation) = 0;
  virtual bool SetSpineLimits(const VekCrvParam& param, int side) = 0;  // side 1: the start
  virtual void SetSpineOrientation(short orientation) = 0;
  virtual void SetRelaxDomainForInits(bool on) = 0;  // a blend near the limits is better than none
  virtual void SetSupportMaxLimits(int support, const VekCrvLimits& limits) = 0;  // what is needed of the blend
  virtual void SetSupportMaxLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetUseMaxLimits(bool on) = 0;
  // The blend may run on beyond this support's limits. Where its surface ends before the other support, it grows.
  virtual void MarkSupport(int support) = 0;
  virtual void AddSmoothLimitingPoint(int support, VekPointOnEdgeCurve* point, short side) = 0;
  virtual void AddSmoothBoundary(int support, VekPCurve* boundary, const VekCrvLimits* limits, short side,
                                 VekPCurve* neighbour = nullptr, const VekCrvLimits* neighbourLimits = nullptr) = 0;
  virtual void AddSmoothBoundary(VekConnectSmoothBoundaryData* owned) = 0;
  // The blends through these points of the unknowns, which are copied; all blends when there are none. `sign`: the
  // sense in which they run.
  virtual void SetStartingPoints(const VekMathSetOfPointsND* points, VekIntersectionSign sign, bool creationFlag) = 0;
  // The blend shall reach it; copied, null for none. A surface on whose border it lies may grow.
  virtual void SetPointingPoint(const double* point) = 0;
  virtual bool HasPointingDeformation() const = 0;  // a piece was bent towards it
  virtual short SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides /*2*/) = 0;
  virtual void SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                               const VekCrvLimits* limits12, const VekCrvLimits* limits23) = 0;
  // The caller's own numbers, one for each support and behind them for each spine of the tool; null: none.
  virtual void SetSupportIndexTable(const int* indices) = 0;
  virtual void SetPreviousSupportDimensionTable(const int* dimensions) = 0;
  virtual void GetSupportIndex(int position, int& index) const = 0;
  virtual void GetSupportPosition(int index, int& position) const = 0;
  // Moves a start onto a curve on one support, where the next run begins. Without a curve, the place on that support
  // stays, which is a curve or behind them the spine; for -1 none does, and the nearest start counts. What was made
  // stays. `unmoved` 1: by less than the resolution. False: there is no such start.
  virtual bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                          const VekCrvLimits* limits) = 0;
  virtual void SetInitSignature(int signature) = 0;
  // Looks for blends that touch no border also where a common edge was named, and between curves. Elsewhere they are
  // found anyway.
  virtual void DoResearchInitLoop(bool on) = 0;
  virtual bool AreSupportsCanonical() const = 0;  // planes and cylinders only

  // --- The two halves of a run between two surfaces
  virtual VekConnectComputer* CreateComputer() = 0;
  virtual int BuildPieces() = 0;

  virtual void WriteSupports(VekListPtrVekGeometry& objects, VekOzmStream& stream) = 0;
  virtual bool GetRunFlag() const = 0;
  // Contacts run on in those of the next blends, across smooth boundaries that have a neighbour. The callbacks, which
  // are borrowed, round the corners; without them nothing changes.
  virtual void SetTopologyCallBacks(VekTopologyCallBacks* callBacks) = 0;
  virtual void SetG1TrackDeformation(bool on) = 0;

 protected:
  VekConfigurationRef configuration_;
};
