#pragma once

#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathLine;
class VekMathSquareDistXYs;
class VekTolerance;
struct VekStretchPair;
struct VekWindingPair;

// Solves two lines in closed form, and a line and a curve by a function of one variable. For other curves, samples and
// the four ends give a first distance. Then only arcs whose boxes are nearer than that are searched, the nearest first.
class PELMORA_EXPORT VekDistanceMinCrvCrvCx2 : public VekDistanceMinCrvCrv {
 public:
  // The curves are searched within their current limits, or between points on them.
  VekDistanceMinCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                          VekCurve* curve2);
  VekDistanceMinCrvCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                          VekCurve* curve2, const VekPointOnCurve* start1, const VekPointOnCurve* end1,
                          const VekPointOnCurve* start2, const VekPointOnCurve* end2);
  ~VekDistanceMinCrvCrvCx2() override;

  void SetLimits(const VekCrvLimits& first, const VekCrvLimits& second) override;
  double GetDistance() const override;
  VekPointOnCurve* GetPointOnCurve(const VekCurve* curve) const override;
  void GetCurveParam(const VekCurve* curve, VekCrvParam& param) const override;
  void GetCurve1Param(VekCrvParam& param) const { param = param_[0]; }
  void GetCurve2Param(VekCrvParam& param) const { param = param_[1]; }
  void SetMaxDistance(double distance) override;
  VekBoolean MinDistanceFound() const override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckInput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

  // Prints and draws the curves within their limits, whose ends get these colours, and the largest distance wanted.
  void DumpCurves(VekOzmOutput& out, const int* startColour, const int* endColour) const;
  VekCurve* curve_[2];
  VekCrvLimits limits_[2];
  VekCrvParam param_[2];
  double square_ = -1, maxSquare_ = -1;  // of the distance found and of the largest wanted; -1: none
  VekConfigurationRef configuration_;

 private:
  bool IsNearer(double square, double thanSquare) const;
  bool Take(const VekCrvParam& first, const VekCrvParam& second);  // a pair that is nearer than the best one
  void RunLineLine();
  void RunLineCurve(int side, const VekMathLine& line);
  void RunCurveCurve();
  bool TakeFromStill(const VekStretchPair& pair);  // false: both arcs have a length
  void RunWindings(const VekWindingPair& pair);
  void LeaveOutTurns();  // of long windings those that are farther away than the best so far
  void LookAtSamples();
  void LookAtEnds();
  void SearchArcs(const VekMathSquareDistXYs& distance, const VekStretchPair& pair, int depth);
  bool AreApartByOffset() const;
  bool TakeContact();  // false where they don't touch
  void SnapToLimits();
};
