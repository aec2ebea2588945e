#pragma once

#include "PelmoraExport.h"
#include "VekMathDiagnostic.h"
#include "VekMathSmallArray.h"

class VekMathBooleanConstraint;
class VekMathIntervalND;
class VekMathRelation;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// Solves relations together. Borrows relations and constraints.
class PELMORA_EXPORT VekMathRelationSolver {
 public:
  VekMathRelationSolver(VekSoftwareConfiguration*, int interiorDimension);
  // Returns the relation's index. indexes[0]: the same (negative: refused), indexes[1]: its first exterior unknown.
  int AddRelation(VekMathRelation*, int* indexes = nullptr);
  // exteriorIndexes names the exterior unknowns that the constraint reads, in its order.
  int AddBooleanConstraint(VekMathBooleanConstraint*, const int* exteriorIndexes);
  VekMathRelation* GetRelation(int i) const;
  VekMathBooleanConstraint* GetBooleanConstraint(int i) const;
  bool IsSquare() const;  // as many equations as unknowns

  // All solutions of the box that satisfy every constraint, each once: the interior unknowns, then the exterior ones in
  // the order of the relations. The set is emptied first. VekMathIllConditionnedSystem when they form a continuum, or
  // the system is not square.
  VekMathDiagnostic Solve(const VekMathIntervalND& box, VekMathSetOfPointsND& solutions, const VekTolerance&);

 private:
  struct Constraint {
    VekMathBooleanConstraint* constraint;
    int firstIndex;  // in constraintIndexes_
  };
  VekSoftwareConfiguration* config_;
  int interiorDimension_;
  int exteriorDimension_ = 0;
  VekMathSmallArray<VekMathRelation*, 4> relations_;
  VekMathSmallArray<Constraint, 4> constraints_;
  VekMathSmallArray<int, 8> constraintIndexes_;
};
