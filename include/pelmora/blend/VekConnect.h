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
// Create it by one of the CreateConnect functions (pelmora/factories/BlendFactories.h, which shows a whole call), make
// further settings, and run it. Then go through the pieces, and let each create its surface. Where the first
// derivatives of a support jump, as between the arcs of many imported profiles, another piece goes on. A blend that is
// too large for a support folds back over itself, such as that of a ball in a narrower hole: TwistedSurface of its
// pieces reports that, and names the support. Surfaces that nearly lie in each other may have countless blends as short
// as their sections are wide: there the search ends when it has long met no new one, and single ones may be missing.
// The operator owns the pieces, the factory the surfaces. Supports count from 0. A setting that does not suit the kinds
// of the supports raises an internal error.
//
// A blend between two surfaces runs once: a second run returns 0 and changes nothing, whatever was set in between, here
// or in the tool.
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
  virtual VekConnectPieceCx2* GetPiece() = 0;  // null when there is no current piece
  // For parallels: returns whether the piece runs against its curve or stays at one point, because it lies beyond the
  // centres of curvature. GetAdjacentResults then finds the neighbours that run forwards.
  virtual bool IsClosedResult() const = 0;
  virtual int GetAdjacentResults(int& previous, int& next) const = 0;  // returns their number; -1 for a missing one

  // --- Settings
  virtual void SetSurfaceLimits(const VekSurLimits* first, const VekSurLimits* second) = 0;  // null: unchanged
  virtual void SetSupportLimits(int support, const VekCrvLimits& limits) = 0;                // where the blend is made
  virtual void SetSupportLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetSupportOrientation(int support, int orientation) = 0;
  virtual void SetSupportCrvOrientation(int support, int orientation) = 0;
  virtual bool SetSpineLimits(const VekCrvParam& param, int side) = 0;  // side 1: the start
  virtual void SetSpineOrientation(short orientation) = 0;
  virtual void SetRelaxDomainForInits(bool on) = 0;  // without a start inside, takes the nearest one outside
  virtual void SetSupportMaxLimits(int support, const VekCrvLimits& limits) = 0;  // where the blend is needed
  virtual void SetSupportMaxLimits(int support, const VekSurLimits& limits) = 0;
  virtual void SetUseMaxLimits(bool on) = 0;
  // Lets the blend run beyond this support, and extends the support where it ends before the other one.
  virtual void MarkSupport(int support) = 0;
  virtual void AddSmoothLimitingPoint(int support, VekPointOnEdgeCurve* point, short side) = 0;
  virtual void AddSmoothBoundary(int support, VekPCurve* boundary, const VekCrvLimits* limits, short side,
                                 VekPCurve* neighbour = nullptr, const VekCrvLimits* neighbourLimits = nullptr) = 0;
  virtual void AddSmoothBoundary(VekConnectSmoothBoundaryData* owned) = 0;
  // Finds only the blends that pass through these points (values of the unknowns), which are copied; without points,
  // finds all. `sign`: the direction in which the blends run.
  virtual void SetStartingPoints(const VekMathSetOfPointsND* points, VekIntersectionSign sign, bool creationFlag) = 0;
  // Sets a point at which the blend must end; it is copied, and null removes it. A surface may be extended if the point
  // lies on its border.
  virtual void SetPointingPoint(const double* point) = 0;
  virtual bool HasPointingDeformation() const = 0;  // whether a piece was deformed to reach it
  // Computes only the blend along this common edge of both surfaces, which must be a VekEdgeCurve; p-curves on them
  // make it faster. It starts at `middle` and ends at the first gap. From the middle of the edge (null) all parts
  // between gaps are found; so are they beside a closed edge. An end of the edge names the blend that begins there,
  // though the surfaces may end a hair before its section. Without a blend there, all blends are computed that do not
  // begin at another edge of both surfaces.
  // `sides` are not those of the blend: they say, for each surface, on which side of its curve the blend does not lie
  // (1 right, -1 left, in the parameter plane). Null, which is usual, leaves that to the blend.
  virtual short SetCommonCurve(VekCurve* curve, const VekCrvParam* middle, const short* sides /*2*/) = 0;
  virtual void SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                               const VekCrvLimits* limits12, const VekCrvLimits* limits23) = 0;
  // Sets numbers of the caller's own: one for each support, then one for each spine of the tool. Null removes them.
  virtual void SetSupportIndexTable(const int* indices) = 0;
  virtual void SetPreviousSupportDimensionTable(const int* dimensions) = 0;
  virtual void GetSupportIndex(int position, int& index) const = 0;
  virtual void GetSupportPosition(int index, int& position) const = 0;
  // Moves the start `point` so that its contact on `support` lies on the curve `on`; the next run begins there. Without
  // a curve, the place on the support is kept, or is `param` for sweeps and circles on a held curve; for support -1,
  // the nearest start is taken. `unmoved`: 1 when it moved by less than the resolution. False when there is none.
  // With SetG1TrackDeformation, which `genericOnly` of CreateConnect switches on, a constant fillet leaves the place on
  // this support as given, and only `param` tells where it is.
  virtual bool ReportInit(VekGeometry* on, int support, double* point, double& param, uchar& unmoved,
                          const VekCrvLimits* limits) = 0;
  virtual void SetInitSignature(int signature) = 0;
  // Also searches for blends that reach no border when a common edge was set, and between curves. In all other cases
  // this is always done.
  virtual void DoResearchInitLoop(bool on) = 0;
  virtual bool AreSupportsCanonical() const = 0;  // true if all are planes or cylinders

  // --- The two halves of a run between two surfaces
  virtual VekConnectComputer* CreateComputer() = 0;
  virtual int BuildPieces() = 0;

  virtual void WriteSupports(VekListPtrVekGeometry& objects, VekOzmStream& stream) = 0;
  virtual bool GetRunFlag() const = 0;
  // Lets contacts continue smoothly in those of the next blends, across smooth boundaries that have a neighbour. The
  // callbacks, which are borrowed, round the corners; without them this has no effect.
  virtual void SetTopologyCallBacks(VekTopologyCallBacks* callBacks) = 0;
  virtual void SetG1TrackDeformation(bool on) = 0;

 protected:
  VekConfigurationRef configuration_;
};
