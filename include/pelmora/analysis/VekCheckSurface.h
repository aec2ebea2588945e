#pragma once

#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekError;
class VekSurface;

// Checks whether a surface is sound: its functions and its evaluation agree, its patches join continuously up to the
// second derivative, its numbers are precise enough, and its borders do not cross each other. In advanced mode it also
// checks whether the borders are sound curves, and whether the surface lies inside its own boxes.
//
// Findings are counted, and written to an output, together with places of strong distortion and, in advanced mode,
// twists. Every run replaces the former findings. Created by VekCreateCheckSurface
// (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekCheckSurface : public VekGeoOperator {
 public:
  VekCheckSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);
  ~VekCheckSurface() override;

  void SetLimits(const VekSurLimits& limits) { limits_ = limits; }  // the surface's own by default
  void SetAdvancedMode() { isAdvanced_ = true; }
  void SetOutput(VekOzmOutput& out) { out_ = &out; }
  void SetConsoleOutput();
  int Run() override;  // 0
  // One object for each finding, or null. The caller releases the objects (Flush) and deletes the array.
  VekError** GetCheckResult(int& count) const;

 protected:
  void Initialize();
  void RunAdvanced();

 private:
  template <class... Texts>
  void Report(const Texts&... texts);  // counts a finding
  template <class Visit>
  void VisitPatches(const Visit& visit) const;  // calls visit(i, j) for the patches that the checked limits touch
  void CheckEquations();
  void CheckContinuity();
  void CheckPrecision();
  void CheckBorders();
  void CheckBorderCurves();
  void CheckBoxes();
  void TellTwists() const;
  void TellDistortion() const;
  // The part of an iso line inside the checked limits, as a curve that is no part of the model; null when it has shrunk
  // to a point. The caller removes it.
  VekCurve* CreateBorder(int kind, const VekSurParam& through) const;

  VekSurLimits limits_;
  VekSurface* surface_;
  int count_ = 0;
  VekOzmOutput* out_ = nullptr;
  bool isAdvanced_ = false;
  VekConfigurationRef configuration_;
};
