#pragma once

#include <optional>

#include "VekCrvLimits.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoOpTimer;
class VekProjectionCrvCrvEquation;

// Follows the projection of a curve on another one from a place where it is known, both ways, as far as it goes.
//
// The result is a set of pairs (parameter on the curve to project, parameter on the target), without gap and from its
// low to its high end: the target's point is the foot of a perpendicular from the curve's point or, when a direction is
// given, lies behind it along that direction within the resolution. All pairs but the start solve this to rounding.
// The track ends at the limits and, unless the constraint is disabled, where the curve passes a centre of curvature of
// the target: feet turn back there.
class PELMORA_EXPORT VekProjectionCrvCrv : public VekOzmOperator {
 public:
  enum Diagnostic { StoppedInside = 0, LimitOfProjected = 1, LimitOfTarget = 2, NoPoint = 3 };

  VekProjectionCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* toProject,
                      const VekCrvLimits& onProjected, VekCurve* target, const VekCrvLimits& onTarget,
                      const VekMathDirection* orNull);
  ~VekProjectionCrvCrv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // New limits make the operator forget its result.
  void SetLimitsToProjects(const VekCrvLimits& limits);
  void SetLimitsOnTarget(const VekCrvLimits& limits);
  // The known place; both 0 by default. A wrong pair is moved to one beside it, if possible along the curve to project.
  void SetInitParams(const VekCrvParam& onProjected, const VekCrvParam& onTarget);
  // Whether the ends of the target are free ends of a wire, as by default. A projection that starts at one goes on as
  // long as the end itself serves as foot: within the resolution, or half a degree.
  void SetAreWireLimits(bool start, bool end);
  void DisableConstraint() { isConstrained_ = false; }

  // A copy that the caller deletes; null without result. Fewer than two points mean that there is no projection.
  void GetResult(VekMathSetOfPointsND*& result) const;
  void GetDiagnostics(Diagnostic& start, Diagnostic& end) const { start = diagnostics_[0], end = diagnostics_[1]; }
  // After a run: the places on the target for parameters of the curve to project, given in increasing or decreasing
  // order. 1 when all have one, else -1 and no images; -2 for missing or unusable input.
  int ComputeImages(const VekMathSetOfPointsND& params, VekMathSetOfPointsND& images) const;
  // Whether the curve's point at t coincides with the one at some of the given parameters (1). Else, when an index is
  // asked for, that of the nearest point within the distance (2), or 0 for none. -1 for missing input.
  int GetConfusion(const VekCurve* curve, const VekCrvParam& t, const VekCrvParam* params, int count, double distance,
                   int* index) const;

  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() const;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  // 1 when the result has two pairs or more, 0 when it has fewer, -1 when no track leaves the start, -2 for missing
  // input and when there is no place to start from.
  int RunOperator() override;

 private:
  using Pairs = VekMathSetOfPointsND;
  bool IsComplete() const;
  bool ProjectPoint(Pairs parts[2], int codes[2]) const;
  Diagnostic Judge(VekProjectionCrvCrvEquation& equation, int code, int side, double* end) const;
  void InsertOnArc(VekProjectionCrvCrvEquation& equation, int index, double weight);
  void Forget();

  const VekConfigurationRef configuration_;
  VekCurve* const toProject_;
  VekCurve* const target_;
  VekCrvLimits limits_[2];  // on the curve to project and on the target
  double start_[2] = {0, 0};
  const std::optional<VekMathDirection> direction_;
  bool areWireLimits_[2] = {true, true};
  bool isConstrained_ = true;
  Diagnostic diagnostics_[2] = {NoPoint, NoPoint};  // at the start and at the end of the result
  std::optional<Pairs> result_;
  int startIndex_ = -1;  // of the known place in the result
};
