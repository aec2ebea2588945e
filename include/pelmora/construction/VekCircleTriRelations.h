#pragma once

#include <memory>
#include <vector>

#include "VekLocked.h"
#include "VekMathDiagnostic.h"
#include "VekMathInterval.h"
#include "VekMathPoint2D.h"
#include "VekMathRelationSolver.h"
#include "VekPlacesInSpace.h"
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

// Finds the circles in the parameter plane of a surface that fulfil three relations. Each asks for a point (with a
// direction there: two relations), a radius, or contact with a curve.
//
// A side says where the centre lies, seen along the tangent, with u right and v up: 1 left, -1 right, 0 either. Created
// by VekCreateCircleTriRelations (pelmora/factories/ConstructionFactories.h).
class PELMORA_EXPORT VekCircleTriRelations : public VekGeoOperator {
 public:
  // Contacts are found within the limits, and beyond them up to a distance of the largest radius.
  VekCircleTriRelations(VekSoftwareConfiguration* configuration, VekGeoFactory* factory, const VekSurface* surface,
                        const VekSurLimits& limits, const VekMathInterval& radiusRange);
  ~VekCircleTriRelations() override;

  // Each returns the index of the first relation that it added, from 0; -1 when there would be more than three, or the
  // direction is null.
  int AddRelationByPoint(const VekMathPoint2D& point);
  int AddRelationByTangent(const VekMathPoint2D& point, const VekMathVector2D& tangent, int side);
  int AddRelationByTangent(const VekPCurve* curve, const VekCrvParam* param, int side);
  int AddRelationRadius(const double& radius);
  int AddRelationTangentCurve(const VekPCurve* curve, const VekCrvLimits& limits, int side);
  // Adds a relation that the caller owns. `indexes`, unless null, receives the index of the relation and that of its
  // first exterior unknown.
  void AddRelation(VekRelationCircle* relation, int* indexes);

  // These change the relation to a curve, which is given by its index (`slot`) or by the curve. They change the side
  // only if the relation was added with one.
  bool SetPCrv(int slot, const VekPCurve* curve, const VekCrvLimits& limits, int side);
  bool SetSide(int slot, int side);
  bool SetSide(const VekPCurve* curve, int side);
  bool ReplacePCrv(const VekPCurve* oldCurve, const VekPCurve* newCurve, const VekCrvLimits& limits, int side);

  bool IsSquare() const { return solver_.IsSquare(); }  // whether the relations determine circles
  // Returns the result of the last run. VekMathMaxIteration: the search ended early, and circles may be missing.
  VekMathDiagnostic GetDiagnostic() const { return diagnostic_; }
  int GetNumberOfSolutions() const { return static_cast<int>(solutions_.size()); }
  void Beginning() { current_ = -1; }
  bool Next();

  // Creates the current circle in the factory at every call; null without a current solution. `oParams`, unless null,
  // receives the parameters of the three contacts on the circle.
  VekPCircle* CreatePCircleSolution(VekCrvParam* oParams) const;
  // Gives the parameter of the contact on a curve; false when there is none.
  bool GetCrvParam(int slot, VekCrvParam* oParam) const;
  bool GetCrvParam(const VekPCurve* curve, VekCrvParam* oParam) const;
  int GetSide(int slot) const;  // 0 for relations without a tangent
  int GetSide(const VekPCurve* curve) const;
  bool IsHalfCircle() const;  // valid after CreatePCircleSolution has returned the contacts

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
  VekPlacesInSpace places_;                  // the centre of each, or its first contact
  int current_ = 0;
};
