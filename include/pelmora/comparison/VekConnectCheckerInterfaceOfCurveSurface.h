#pragma once

#include "VekCrvLimits.h"
#include "VekOzmOperator.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Measures how well a curve joins a surface at one of its points: the gap to the nearest point of the surface, the
// angle between tangent and tangent plane there, and the difference of the curvatures along the tangent.
//
// Getters return 0, and report a null pointer, for measures that were not requested or could not be computed. Created
// by VekCreateConnectChecker (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekConnectCheckerInterfaceOfCurveSurface : public VekOzmOperator {
 public:
  VekConnectCheckerInterfaceOfCurveSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekEdgeCurve* edge, const VekPointOnEdgeCurve* start,
                                           const VekPointOnEdgeCurve* end, const VekPointOnEdgeCurve* at,
                                           const VekSurface* surface, const VekSurLimits& limits);
  ~VekConnectCheckerInterfaceOfCurveSurface() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetTypeOfEvaluation(int bits);  // the sum of 1 gap, 2 angle, 4 curvature; 8 and more is refused
  // Curvatures below `low` count as zero, those above `high` as undefined.
  void SetCurvatureTolerances(double low, double high);

  bool IsRunOK() const { return isRunOk_; }
  double GetDistance() const;
  double GetAngle() const;  // radians
  // The difference of the curvatures relative to their mean, in percent and as a fraction; 0: values not set.
  int GetCurvatureDeviation(double& deviation, uchar& sameConvexity) const;
  int GetCurvatureAndConvexity(double& fraction, uchar& sameConvexity) const;

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0: see IsRunOK

 private:
  struct Results {
    double gap = 0, angle = 0, curvature = 0;  // the last one as a fraction
    uchar isOpposite = 0, isLine = 0;
  };
  bool Can(int bit) const;
  bool Measure();
  Results ReadResults(VekOzmStream& stream) const;
  void Tell(VekOzmOutput& out, const Results& results) const;

  VekConfigurationRef configuration_;
  const VekEdgeCurve* edge_;
  const VekPointOnEdgeCurve *start_, *end_, *at_;
  const VekSurface* surface_;
  VekSurLimits limits_;
  int evaluation_ = 0;
  double curvatureTolerances_[2];
  Results results_;
  bool isRunOk_ = false;
};
