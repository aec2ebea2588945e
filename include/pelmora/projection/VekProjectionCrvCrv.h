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

// Projects a curve on another one: starts at a known pair of places and follows the projection both ways, as far as it
// goes.
//
// The result is a set of pairs (parameter on the projected curve, parameter on the target), in increasing order and
// without gaps. The point on the target is the foot of a perpendicular from the point on the curve. With a direction,
// both lie on a line along it, within the resolution. The result ends at the limits, and (unless DisableConstraint was
// called) where the curve meets a centre of curvature of the target.
class PELMORA_EXPORT VekProjectionCrvCrv : public VekOzmOperator {
 public:
  enum Diagnostic { StoppedInside = 0, LimitOfProjected = 1, LimitOfTarget = 2, NoPoint = 3 };

  VekProjectionCrvCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* toProject,
                      const VekCrvLimits& onProjected, VekCurve* target, const VekCrvLimits& onTarget,
                      const VekMathDirection* orNull);
  ~VekProjectionCrvCrv() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Setting limits deletes the result.
  void SetLimitsToProjects(const VekCrvLimits& limits);
  void SetLimitsOnTarget(const VekCrvLimits& limits);
  // Sets the known pair, by default (0, 0). It need not be exact: the operator moves it to a correct one.
  void SetInitParams(const VekCrvParam& onProjected, const VekCrvParam& onTarget);
  // Says whether the ends of the target are free ends of a wire; both are by default. A projection that starts at a
  // free end and leaves the target there goes on as long as the end itself is the foot of a perpendicular within the
  // resolution, or within half a degree, and the exact foot is at most a hundredth of the target beyond it.
  void SetAreWireLimits(bool start, bool end);
  void DisableConstraint() { isConstrained_ = false; }

  // Gives a copy, which the caller deletes; null without a result. With fewer than two pairs there is no projection.
  void GetResult(VekMathSetOfPointsND*& result) const;
  void GetDiagnostics(Diagnostic& start, Diagnostic& end) const { start = diagnostics_[0], end = diagnostics_[1]; }
  // After a run: computes the parameters on the target for parameters of the projected curve, which must be sorted.
  // Returns 1; -1, without images, when some have none; -2 for missing or unusable input.
  int ComputeImages(const VekMathSetOfPointsND& params, VekMathSetOfPointsND& images) const;
  // Compares the point of a curve at t with those at other parameters. Returns 1 when it coincides with one of them.
  // Otherwise, with an `index`, returns 2 for the nearest one within the distance; 0 for none, -1 without input.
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
  VekCrvLimits searched_;   // by the last run: of a closed curve to project, one turn of its limits
  double start_[2] = {0, 0};
  const std::optional<VekMathDirection> direction_;
  bool areWireLimits_[2] = {true, true};
  bool isConstrained_ = true;
  Diagnostic diagnostics_[2] = {NoPoint, NoPoint};  // at the start and at the end of the result
  std::optional<Pairs> result_;
  int startIndex_ = -1;  // of the known place in the result
};
