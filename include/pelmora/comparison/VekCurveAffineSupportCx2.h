/*
 * Holds a list of limited curves and, after a run, the point, line or plane found to contain them.
 * The setters fill the list, the tolerance and the orientations, the run works on them, and the
 * inline getters just hand back the stored members without computing anything. Results are
 * therefore meaningful only after a run, and GetDimension tells which of the other getters
 * applies.
 */
#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathPoint.h"
#include "pelmora/comparison/VekCurveAffineSupport.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMathSetOfPoints;

class PELMORA_EXPORT VekCurveAffineSupportCx2 : public VekCurveAffineSupport {
 public:
  // A curve may occur several times, each time with other limits. `limits`: null stands for the curves' own.
  VekCurveAffineSupportCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve** curves,
                           int count, const VekCrvLimits* limits = nullptr);
  VekCurveAffineSupportCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve);

  // The address is that of the parameter, which ends with this call, so SetCurves must copy the
  // pointer out of the array and not keep the array.
  void SetCurve(VekCurve* curve) override { SetCurves(&curve, 1); }
  void SetCurves(VekCurve** curves, int count) override;
  void SetLimits(VekCurve* curve, const VekCrvLimits& limits) override;
  void SetLimits(const VekCrvLimits& limits) override;
  // Stores the value without touching dimension_ or distance_, so results from an earlier run
  // still belong to the old tolerance.
  void SetTolerance(double tolerance) override { tolerance_ = tolerance; }
  void SetStabilizePlaneOrientation(const short* orientations) override;

  int GetDimension() const override { return dimension_; }
  void GetPoint(VekMathPoint& point) const override { point = origin_; }
  void GetLine(VekMathLine& line) const override;
  void GetPlane(VekMathPlane& plane) const override;
  double GetDistance() const override { return distance_; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream&, VekOzmOutput&, int) override {}
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput&) override { return VekCheckOK; }
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  struct Part {
    VekCurve* curve;
    VekCrvLimits limits;
    short orientation = 1;
  };
  // The initial -1 lies below every real distance, so even a point at distance 0 compares as
  // farther than no point.
  struct Farthest {
    double distance = -1;
    VekMathPoint point;
  };
  VekCrvLimits GetRange(const Part& part) const;  // in order, and within the model
  bool TakeKnownForm(bool isPlaneKnown);          // a single curve whose support needs no search
  bool TakePlaneOfPCurve();
  void Fit(const VekMathSetOfPoints& points, const double* weights, double tolerance);
  void FitSamples();
  void FitOneCurve();
  void FitSeveralCurves();
  Farthest FindFarthest(const Part& part) const;  // from the support found
  void OrientPlane(bool byAllCurves);

  std::vector<Part> parts_;
  double tolerance_;
  bool stabilizes_ = false;
  VekMathPoint origin_;
  VekMathVector first_, second_, third_;
  // Starts as "no support", so until a run sets it, the 0 in distance_ must not be read as a
  // perfect fit.
  int dimension_ = 3;
  double distance_ = 0;
  VekConfigurationRef configuration_;
};
