/*
 * Holds the input of one geodesic and, once it is computed, its end and its curve. Limits,
 * tolerance and safe last step are read by Run, so they are set before it. A second Run does
 * nothing unless SetLimits was called in between.
 */
#pragma once

#include <memory>

#include "VekGeodesicPath.h"
#include "VekGeodesicResultCx8.h"
#include "pelmora/civil/VekGeodesic.h"
#include "pelmora/framework/VekConfigurationRef.h"

// One geodesic, with its result.
class VekGeodesicPointDirCx8 : public VekGeodesic {
 public:
  // Start and direction are copied. Factory and surface are kept as plain pointers and must
  // outlive this object.
  VekGeodesicPointDirCx8(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                         const VekSurParam& start, const VekMathVector& direction, double length)
      : factory_(factory),
        configuration_(configuration),
        surface_(surface),
        start_(start),
        direction_(direction),
        length_(length) {}
  void SetTolerance(double tolerance) { tolerance_ = tolerance; }  // a length; negative: that of the model

  void Run() override;
  void SetLimits(const VekSurLimits* limits) override;
  void SetSafeLastStep() override { safeLastStep_ = true; }
  void GetEndPoint(VekSurParam& end, VekMathVector& tangent, double& length) const override;
  VekListPtrVekPCurve GetGeodesic() override;
  VekListPtrVekPCurve GetGeodesicAndDiagnostic(VekMathSetOfLongs& diagnostics) override;

 private:
  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  VekSurParam start_;
  VekMathVector direction_;
  double length_, tolerance_ = -1;
  VekSurLimits limits_;  // empty: those of the surface
  bool safeLastStep_ = false;

  bool isComputed_ = false;
  // Has a meaning only while result_ is set.
  VekGeodesicPath::End end_;
  std::unique_ptr<VekGeodesicResultCx8> result_;
};
