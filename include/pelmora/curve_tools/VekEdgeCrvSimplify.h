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

// Gives an edge curve of just the wanted curves, the entries, where these stand in edge curves that hold more.
//
// The run looks for an edge curve of exactly the entries among the given ones and those inside them; an intersection
// curve comes before others. When there is none, the first query for the result builds one from the mappings that the
// given edge curves know, and passes their sharpness on to it. Everything found or built belongs to the factory.
class PELMORA_EXPORT VekEdgeCrvSimplify : public VekOzmOperator {
 public:
  VekEdgeCrvSimplify(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  ~VekEdgeCrvSimplify() override;

  // The stretch between the two points counts. A point may be missing when it follows from another edge curve.
  void AddMergedCurve(VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end);
  void AddEntry(VekCurve* curve, VekSurface* surface);  // the surface is not kept
  void SetEntries(VekCurve* curve1, VekSurface* surface1, VekCurve* curve2, VekSurface* surface2);
  void SetForceFirstCurveToRefCurve() { forcesReference_ = true; }  // the result must run as the first entry
  // Mappings that turn back are refused, and having no result is no error.
  void SetSimulationMode() { isSimulation_ = true; }

  // After the run. The first call may build the result, later ones return the same. The orientation is that of the
  // first entry in the result, from start to end; `isNew` reports whether this call had to build. Both may be null.
  VekEdgeCurve* GetResult(short* orientation, short* isNew);
  // Whether the given mappings lead to a result. Leaves nothing in the factory.
  bool IsEdgeCurveSimplifiable();
  // New points on the result where the stretch starts and ends. 1 when they were made.
  short GetPoecs(VekPointOnEdgeCurve** start, VekPointOnEdgeCurve** end);
  // Whether an edge curve consists of the given curves and no others.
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
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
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
