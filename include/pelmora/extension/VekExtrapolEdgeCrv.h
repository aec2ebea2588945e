#pragma once

#include "VekBasicTypes.h"
#include "VekCrvParam.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurve;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Lengthens an edge curve beyond an end until it reaches a point, or leaves a rectangle in the parameters of its first
// surface. The edge curve and its members grow in place. Created by CreateExtrapolation
// (pelmora/factories/ExtensionFactories.h).
class PELMORA_EXPORT VekExtrapolEdgeCrv : public VekGeoOperator {
 public:
  enum VekSolutionDiagnostic { NoSolution, SolutionOK, CaseNotTreated, HasExtrapolatedButNotOverpassedBox };

  // `direction`: 1 beyond the high end, -1 beyond the low end. Parameters are those of `curve`, the edge curve's member
  // on the first surface.
  VekExtrapolEdgeCrv(VekGeoFactory* factory, VekEdgeCurve* edge, VekPCurve* curve, const VekPointOnEdgeCurve* start,
                     short direction, VekSurface* surface1, VekSurface* surface2, const VekSurLimits& box,
                     VekSoftwareConfiguration* configuration);
  VekExtrapolEdgeCrv(VekGeoFactory* factory, VekEdgeCurve* edge, VekPCurve* curve, const VekPointOnEdgeCurve* start,
                     short direction, VekSurface* surface1, VekSurface* surface2, const VekSurParam& target1,
                     const VekSurParam& target2, const VekSurLimits& box, VekSoftwareConfiguration* configuration);
  void ForcePCircle() { growsCircles_ = true; }                  // otherwise, edge curves with a circle do not grow
  void SetForceExtrapolation(uchar on) { isForced_ = on != 0; }  // recorded only
  // Lengthens only intersection curves: two splines that a march has made on two surfaces.
  void SetForceIntCurveMode(uchar on) { needsIntersection_ = on != 0; }

  VekSolutionDiagnostic GetDiagnostic() const { return diagnostic_; }
  void GetCrvParam(VekCrvParam& param) const { param = result_; }  // where the target was reached, or the new end
  void ComputeEndParam(VekCrvParam& param) const;                  // the end that is lengthened

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekOzmOperator* Read(VekOzmStream& stream, short version);  // of a record, unrun

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  bool HasReachedTarget();
  bool HasLeftBox(double from, double to);
  double MeasureMissingLength() const;

  VekConfigurationRef configuration_;
  VekEdgeCurve* edge_;
  VekPCurve* curve_;
  VekSurface* surface_;
  VekCrvParam start_;
  short direction_;
  bool hasTarget_ = false, growsCircles_ = false, isForced_ = false, needsIntersection_ = false;
  VekSurParam target_;
  VekSurLimits box_;
  VekSolutionDiagnostic diagnostic_ = CaseNotTreated;
  VekCrvParam result_;
};
