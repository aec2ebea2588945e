#pragma once

#include <memory>
#include <vector>

#include "VekLocked.h"
#include "VekMathDiagnostic.h"
#include "VekMathInterval.h"
#include "VekMathPoint2D.h"
#include "VekMathRelationSolver.h"
#include "VekSurLimits.h"
#include "pelmora/construction/VekCircleTriRelationsSolution.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekBooleanConstraintCircle;
class VekCrvLimits;
class VekCrvParam;
class VekPCircle;
class VekPCurve;
class VekRelationCircle;
class VekRelationCircleTangentCurve;
class VekSurface;

// Finds the circles of a surface's parameter plane that fulfil three relations: pass through a point, have a direction
// at a point (which counts as two), have a given radius, touch a curve.
//
// A side is that of the centre, seen along the tangent with u to the right and v up: 1 left, -1 right, 0 either.
class PELMORA_EXPORT VekCircleTriRelations : public VekGeoOperator {
 public:
  // Only contacts within the limits, or no farther from them than the largest radius, are found.
  VekCircleTriRelations(VekSoftwareConfiguration* configuration, VekGeoFactory* factory, const VekSurface* surface,
                        const VekSurLimits& limits, const VekMathInterval& radiusRange);
  ~VekCircleTriRelations() override;

  // Each returns the index of the first relation that it added; -1 when there is no room for it, or the direction is
  // null.
  int AddRelationByPoint(const VekMathPoint2D& point);
  int AddRelationByTangent(const VekMathPoint2D& point, const VekMathVector2D& tangent, int side);
  int AddRelationByTangent(const VekPCurve* curve, const VekCrvParam* param, int side);
  int AddRelationRadius(const double& radius);
  int AddRelationTangentCurve(const VekPCurve* curve, const VekCrvLimits& limits, int side);
  // Adds a relation that the caller keeps. `indexes`, unless null, receives its index and that of its first exterior
  // unknown.
  void AddRelation(VekRelationCircle* relation, int* indexes);

  // These change the curve relation in a slot, or the one with the given curve. A side only changes where the relation
  // was added with one.
  bool SetPCrv(int slot, const VekPCurve* curve, const VekCrvLimits& limits, int side);
  bool SetSide(int slot, int side);
  bool SetSide(const VekPCurve* curve, int side);
  bool ReplacePCrv(const VekPCurve* oldCurve, const VekPCurve* newCurve, const VekCrvLimits& limits, int side);

  bool IsSquare() const { return solver_.IsSquare(); }  // whether the relations determine circles
  // The result of the last run. VekMathMaxIteration: the search was cut short, and circles may be missing.
  VekMathDiagnostic GetDiagnostic() const { return diagnostic_; }
  int GetNumberOfSolutions() const { return static_cast<int>(solutions_.size()); }
  void Beginning() { current_ = -1; }
  bool Next();

  // Returns the current circle, new at every call, which stays in the factory; null without a current solution.
  // `oParams`, unless null, receives the parameters of the three contacts on it.
  VekPCircle* CreatePCircleSolution(VekCrvParam* oParams) const;
  // The contact on a curve. False when there is none.
  bool GetCrvParam(int slot, VekCrvParam* oParam) const;
  bool GetCrvParam(const VekPCurve* curve, VekCrvParam* oParam) const;
  int GetSide(int slot) const;  // 0 for relations without a tangent
  int GetSide(const VekPCurve* curve) const;
  bool IsHalfCircle() const;  // known after CreatePCircleSolution returned the contacts

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0, or 1 when the diagnostic is a failure

 private:
  using Solution = VekCircleTriRelationsSolution;
  enum class Case {
    None,
    ByThreePoints,
    OneCurveTwoPoints,
    TwoCurvesOnePoint,
    ThreeCurves,
    TanByTan,
    ByTanByPoint,
    ByTanRadius,
    BiTanRadius,
    TanPointRadius,
    BiPointRadius,
    Generic
  };
  struct Slot {
    std::unique_ptr<VekRelationCircle> relation;  // null when the caller keeps it
    std::unique_ptr<VekBooleanConstraintCircle> constraint;
    int side = 0;
  };
  struct Given;  // the relations, sorted

  int Add(std::unique_ptr<VekRelationCircle> relation, int side, int* indexes = nullptr);
  VekRelationCircleTangentCurve* GetTangentCurve(int slot) const;  // null, after a null fault for an empty slot
  int FindSlot(const VekPCurve* curve) const;                      // -1: none
  int CountKind(const char* kind) const;
  Case GetCase() const;
  Given GetGiven() const;
  const Solution* GetCurrent() const;

  VekMathDiagnostic RunByThreePoints();
  VekMathDiagnostic RunBiPointRadius();
  VekMathDiagnostic RunByTanByPoint();
  VekMathDiagnostic RunByTanRadius();
  VekMathDiagnostic RunTouchingCurves(Case kind);
  VekMathDiagnostic RunGeneric();
  void AddCenterRadius(const VekMathPoint2D& centre, double radius, const double* crvParams, const int* sides,
                       const double* circleParams);
  void AddSurParam(const VekMathPoint2D* points, const double* crvParams, const int* sides);
  void ResetSol();
  void ReadSolutions(VekOzmStream& stream, std::vector<Solution>& solutions) const;
  void Tell(VekOzmOutput& out, const std::vector<Solution>& solutions) const;

  VekLocked<const VekSurface> surface_;
  VekSurLimits limits_, wideLimits_;
  VekMathInterval radiusRange_;
  VekConfigurationRef configuration_;
  VekMathRelationSolver solver_;
  Slot slots_[3];
  int numberOfRelations_ = 0;
  VekMathDiagnostic diagnostic_ = VekMathOK;
  mutable std::vector<Solution> solutions_;  // a solution is marked when its circle is made
  int current_ = 0;
};
