#pragma once

#include "VekCrvLimits.h"
#include "VekMathCurveGData.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekEdgeCurve;
class VekMathLocalConnectChecker;
class VekPointOnEdgeCurve;

// Measures how well two curves join at a place of each: the gap, the angle, the changes of curvature and of the
// curvature comb, and whether the curves overlap.
//
// With orientation -1 a curve runs against its parameter; at a smooth joint, both oriented tangents are the same.
// Angles are in radians. Curves that are given with limits and parameters need SetNewSpecs. Edge curves do not, but
// without it there is no comb angle, and no result where the derivative of a curve vanishes. Getters return 0, and
// report a null pointer, for measures that were not requested or could not be computed. Created by
// VekCreateConnectChecker (pelmora/factories/ComparisonFactories.h).
class PELMORA_EXPORT VekConnectCheckerInterfaceOfCurves : public VekOzmOperator {
 public:
  VekConnectCheckerInterfaceOfCurves(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekCurve* curve1, const VekCrvLimits& limits1, int orientation1,
                                     const VekCurve* curve2, const VekCrvLimits& limits2, int orientation2,
                                     const VekCrvParam& param1, const VekCrvParam& param2);
  VekConnectCheckerInterfaceOfCurves(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     const VekEdgeCurve* edge1, const VekPointOnEdgeCurve* start1,
                                     const VekPointOnEdgeCurve* end1, int orientation1, const VekEdgeCurve* edge2,
                                     const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2,
                                     int orientation2, const VekPointOnEdgeCurve* at1, const VekPointOnEdgeCurve* at2);
  ~VekConnectCheckerInterfaceOfCurves() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Chooses the measures: the sum of 1 gap, 2 angle, 4 curvature, 8 overlap, 32 comb angle. 48 and more is refused.
  void SetTypeOfEvaluation(int bits);
  // Curvatures below `low` count as zero, those above `high` as undefined.
  void SetCurvatureTolerances(double low, double high);
  void SetNewSpecs(short isOn);

  bool IsRunOK() const { return isRunOk_; }
  double GetDistance() const;
  double GetAngle() const;
  double GetCurvature() const;  // the difference in percent of the mean
  int GetOverlap() const;
  // These need SetNewSpecs. They return whether the values were set.
  int GetCurvatureAndAngle(double& curvature, double& alpha) const;  // alpha: the angle between the curvature vectors
  // `error`: the length of the difference between both curvature vectors. `delta`: its ratio to the longer one.
  int GetCurvatureErrorAndDelta(double& delta, double* error = nullptr) const;
  int GetCurvatureCombAngle(double& angle) const;
  void GetNormal(VekMathVector& normal) const { normal = sides_[0].normal; }  // of curve 1
  bool IsSingular(int side) const;  // whether the derivative of curve 0 or 1 vanishes at the joint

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
  struct Side {
    const VekCurve* curve = nullptr;
    const VekPointOnEdgeCurve *start = nullptr, *end = nullptr, *at = nullptr;  // of edge curves
    int orientation = 1;
    VekCrvLimits limits;
    VekCrvParam param;
    VekMathPoint point;
    VekMathVector tangent, normal;
    VekMathCurveGData data;
  };
  struct Results {
    double gap = -1, angle = -1, deviation = -1, alpha = 0, delta = -1, error = -1, comb = 0;
    uchar overlaps = 0;
    int p[2] = {-1, -1}, q[2] = {-1, -1};
    uchar isLine[2] = {0, 0};
  };
  bool Can(int bit, bool needsNewSpecs = false) const;
  bool ReadInputs();
  bool RunOld();
  bool RunNew();
  bool Prepare(int side);
  bool OverlapsByProjection() const;
  bool OverlapsBySection() const;
  bool FindInteriorProjection(const VekMathPoint& point, const Side& on, VekCrvParam& found) const;
  Results ReadResults(VekOzmStream& stream, int version) const;
  void Tell(VekOzmOutput& out, const Results& results, bool isNew) const;

  VekConfigurationRef configuration_;
  Side sides_[2];
  const bool isGeometric_;
  short newSpecs_;
  int evaluation_ = 0;
  double curvatureTolerances_[2];
  Results results_;
  bool isRunOk_ = false;
};
