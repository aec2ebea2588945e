#pragma once

#include <memory>

#include "VekCrvParam.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekGeoOpTimer;
class VekGeometryPack;
class VekIntersectionCrvCrv;
class VekPointOnEdgeCurve;

// Intersects two edge curves. Finds isolated points, and stretches that they share.
//
// Solutions are points on the edge curves. A solution that lies at a given limit point, within the gaps of the edge
// curves, is returned as that point. Geometry is created on demand and belongs to the factory. Created by
// VekCreateIntersection (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekIntersectionEdgeCrvEdgeCrv : public VekOzmOperator {
 public:
  VekIntersectionEdgeCrvEdgeCrv(VekGeoFactory* factory, VekEdgeCurve* first, VekEdgeCurve* second);
  VekIntersectionEdgeCrvEdgeCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* first,
                                VekEdgeCurve* second);
  VekIntersectionEdgeCrvEdgeCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* first,
                                VekPointOnEdgeCurve* start1, VekPointOnEdgeCurve* end1, VekEdgeCurve* second,
                                VekPointOnEdgeCurve* start2, VekPointOnEdgeCurve* end2);
  ~VekIntersectionEdgeCrvEdgeCrv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetTangentialWarningAttribute() { marksCurves_ = true; }  // marks the edge curves that are returned
  void SetReconvergence(int on);                                 // searches the best place of every shared stretch

  // --- Points
  int GetNumberOfPoints() const;
  void BeginningPoint();
  uchar NextPoint();
  // If both operands are the same edge curve, use `which` 1 or 2 to choose one.
  VekPointOnEdgeCurve* GetPointOnEdgeCurve(const VekEdgeCurve* edgeCurve, int which = 0);

  // --- Shared stretches
  int GetNumberOfCurves() const;
  void BeginningCurve();
  uchar NextCurve();
  VekEdgeCurve* GetEdgeCurve(VekPointOnEdgeCurve*& start, VekPointOnEdgeCurve*& end);
  uchar GetTangentialWarningDiagnostic() const;  // whether the stretch is certainly not a mere tangency
  void GetFirstConfusionPoint(VekPointOnEdgeCurve*& onFirst, VekPointOnEdgeCurve*& onSecond);
  void GetSecondConfusionPoint(VekPointOnEdgeCurve*& onFirst, VekPointOnEdgeCurve*& onSecond);
  void GetBestConfusionPoint(VekPointOnEdgeCurve*& onFirst, VekPointOnEdgeCurve*& onSecond);

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() const;
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // as of the intersection of two curves

 private:
  bool HasLimits() const { return limits_[0][0] && limits_[0][1] && limits_[1][0] && limits_[1][1]; }
  double GetGapAtLimits() const;
  VekPointOnEdgeCurve* MakePoint(int side, const VekCrvParam& param);
  void Fill(VekGeometryPack& pack);

  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edges_[2];
  VekPointOnEdgeCurve* const limits_[2][2];  // start and end on each; all null unless given
  std::unique_ptr<VekIntersectionCrvCrv> meeting_;
  bool marksCurves_ = false, reconverges_ = false;
};
