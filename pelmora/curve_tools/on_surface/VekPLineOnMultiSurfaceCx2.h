/*
 * Declares the operator for a straight line on a grid of surfaces. The constructor and setters
 * take the input, RunOperator fills results_, and GetPCurves and the output methods read that
 * list, so they come after a run.
 */
#pragma once

#include "VekMathPoint.h"
#include "VekMathPoint2D.h"
#include "pelmora/curve_tools/VekPLineOnMultiSurface.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekMultiSurface;

class VekPLineOnMultiSurfaceCx2 : public VekPLineOnMultiSurface {
 public:
  VekPLineOnMultiSurfaceCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                            VekMultiSurface* multiSurface, const VekMathPoint2D& start, const VekMathPoint2D& end);

  void GetPCurves(VekListPtrVekPCurve* pcurves) override;
  void SetCreationFlag(unsigned char flag) override { creationFlag_ = flag; }
  void SetEndPoints3D(const VekMathPoint& start, const VekMathPoint& end) override;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  VekConfigurationRef configuration_;
  // Not deleted by this class, which declares no destructor; the grid must outlive the operator,
  // since running, recording and dumping all use it.
  VekMultiSurface* multiSurface_;
  VekMathPoint2D ends_[2];  // in the common parameter plane
  // Meaningful only while hasEnds3D_ is set.
  VekMathPoint ends3D_[2];
  uchar hasEnds3D_ = 0, creationFlag_ = 0;
  // Curves of the latest run only.
  VekListPtrVekPCurve results_;
};
