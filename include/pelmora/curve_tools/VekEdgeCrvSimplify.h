#pragma once

#include <memory>
#include <vector>

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekEdgeCurve;
class VekGeometryPack;
class VekGeoOpTimer;
class VekMapX;
class VekPCurve;
class VekPoint;
class VekPointOnEdgeCurve;
class VekSurface;

// Finds or creates an edge curve of given curves only, the entries, where existing edge curves contain more.
//
// The run searches for an edge curve of exactly the entries, among the given edge curves and inside them; it prefers
// intersection curves. When there is none, the first call of GetResult creates one from the mappings between the
// curves, and copies the sharpness of the given edge curves to it. The result belongs to the factory.
class PELMORA_EXPORT VekEdgeCrvSimplify : public VekOzmOperator {
 public:
  VekEdgeCrvSimplify(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  ~VekEdgeCrvSimplify() override;

  // Adds an edge curve between two of its points. A point may be null when it follows from another edge curve.
  void AddMergedCurve(VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end);
  void AddEntry(VekCurve* curve, VekSurface* surface);  // the surface is ignored
  void SetEntries(VekCurve* curve1, VekSurface* surface1, VekCurve* curve2, VekSurface* surface2);
  void SetForceFirstCurveToRefCurve() { forcesReference_ = true; }  // the result must run like the first entry
  // Refuses mappings that turn back, and reports no error when there is no result.
  void SetSimulationMode() { isSimulation_ = true; }

  // Call it after a run. The first call may create the result; later ones return the same. `orientation`: how the first
  // entry runs in the result, from start to end. `isNew`: whether this call has created the result. Both may be null.
  VekEdgeCurve* GetResult(short* orientation, short* isNew);
  // Returns whether a result can be created from the mappings. Creates nothing.
  bool IsEdgeCurveSimplifiable();
  // Creates the points on the result where the stretch starts and ends. Returns 1 when they were created.
  short GetPoecs(VekPointOnEdgeCurve** start, VekPointOnEdgeCurve** end);
  // Returns whether an edge curve consists of the given curves and no others.
  static bool IsEdgeCurveAlreadySimplified(VekEdgeCurve* edgeCurve, int count, VekPCurve** pcurves);

  const VekString* GetOperatorId() override;
  virtual VekGeoOpTimer* GetTimer();
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 1; 0 without input, or when an entry stands in none of the edge curves

 private:
  struct Merged {
    VekEdgeCurve* curve;
    VekPointOnEdgeCurve *start, *end;
  };
  struct Entry {
    VekCurve* curve;
    int position;  // the merged edge curve that holds it, from 1; 0 while not found
  };
  using Report = std::unique_ptr<VekMapX>;

  int SearchPCrvs(VekEdgeCurve* edgeCurve, int position, std::vector<bool>* parentFound);
  bool SetResult(VekEdgeCurve* edgeCurve);  // takes it when it ranks above the best one so far
  bool ComputeResult(short* orientation, short* isNew, bool testOnly);
  bool Build(bool testOnly);
  bool BuildFromOne(const VekCrvLimits& limits);
  bool CutToCommonPart(std::vector<Report>& reports) const;
  bool AreReportsOnCurves(const std::vector<Report>& reports) const;
  Report GetReportForNewEdgeCurve(const Entry& a, const Entry& b, const VekCrvLimits& onA, const VekCrvLimits& onB,
                                  bool& isTrivial) const;
  bool GetMCrvLimitsOnCrv(int position, const VekCurve* curve, VekCrvParam& start, VekCrvParam& end) const;
  bool GetMCrvLimitsOnCrv(const Entry& entry, VekCrvLimits& limits) const;  // in increasing order
  bool IsLimitsIncluded(const VekCrvLimits& inner, const VekCrvLimits& outer, VekCurve* curve) const;
  void TransferSharpness();
  void ObsoleteAlgorithmForSharpnessTransfer();

  VekConfigurationRef configuration_;
  std::vector<Merged> merged_;
  std::vector<Entry> entries_;
  bool forcesReference_ = false, isSimulation_ = false;
  int bestRank_ = -1;               // of the result that the search found
  VekEdgeCurve* common_ = nullptr;  // the innermost edge curve that holds all entries, at whatever depth
  VekEdgeCurve* result_ = nullptr;  // found by the run, or built since
};
