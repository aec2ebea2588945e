/*
 * Finds the points of a box where all added relations hold and every constraint accepts. Solve
 * first eliminates the linear relations that have no exterior unknowns, which expresses some
 * interior unknowns through the free ones. It hands the other relations to VekMathSystem as a
 * smaller square system, then rebuilds each full point and filters it. Points hold the interior
 * unknowns, then the exterior ones in the order in which relations were added, and the offsets
 * rely on that order.
 */
#include "VekMathRelationSolver.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathBooleanConstraint.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathMxNFullMatrix.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathRelation.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSystem.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

namespace {

// All relations as one square system. The linear ones are solved beforehand: some interior unknowns (the bound ones)
// follow from the others, and only the free ones and the exterior unknowns are searched.
class Relations : public VekMathSystem {
 public:
  // One interior unknown written as constant plus the sum of factors times the free unknowns.
  struct Bound {
    int unknown;
    double constant;
    std::vector<double> factors;  // of every interior unknown; 0 for bound ones
  };

  // Free, bound and relations are kept by reference, so the caller's vectors must outlive the
  // system and stay unchanged meanwhile.
  Relations(VekSoftwareConfiguration* config, const VekTolerance& tolerance, int unknowns, int interior,
            const std::vector<int>& free, const std::vector<Bound>& bound,
            const std::vector<VekMathRelation*>& relations)
      : VekMathSystem(config, tolerance, unknowns),
        interior_(interior),
        free_(free),
        bound_(bound),
        relations_(relations),
        x_(interior) {}

  using VekMathSystem::Eval;
  void Eval(const double* x, double* f) override {
    // x_ is scratch space shared with EvalJacobian, so one object can't run two evaluations at the
    // same time.
    Complete(x, x_.data());
    const double* exterior = x + free_.size();
    for (const VekMathRelation* relation : relations_) {
      relation->Eval(x_.data(), exterior, f);
      // Each relation takes as many residuals and exterior unknowns as it reports; EvalJacobian
      // steps in the same way, which keeps rows and residuals matched.
      f += relation->GetNumberOfEquations(), exterior += relation->GetExteriorDimension();
    }
  }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    const int unknowns = J->GetRows(), free = static_cast<int>(free_.size());
    Complete(x, x_.data());
    // A relation fills only the free columns and its own exterior ones, so the columns of the
    // other relations must be zeroed here.
    for (int i = 0; i < unknowns; ++i)
      for (int j = 0; j < unknowns; ++j) J->SetCoef(i, j, 0.0);
    const double* exterior = x + free;
    int row = 0, column = free;
    for (const VekMathRelation* relation : relations_) {
      const int equations = relation->GetNumberOfEquations(), own = relation->GetExteriorDimension();
      VekMathMxNFullMatrix part(equations, interior_ + own);
      relation->EvalJacobian(x_.data(), exterior, &part);
      for (int i = 0; i < equations; ++i) {
        for (int k = 0; k < free; ++k) {
          double sum = part.GetCoef(i, free_[k]);
          // Moving a free unknown also moves the bound ones, so their derivatives are added by the
          // chain rule. With y = 3 - 0.5x, derivatives of 4 by x and 2 by y give 4 + 2 * (-0.5) =
          // 3.
          for (const Bound& bound : bound_) sum += part.GetCoef(i, bound.unknown) * bound.factors[free_[k]];
          J->SetCoef(row + i, k, sum);
        }
        for (int k = 0; k < own; ++k) J->SetCoef(row + i, column + k, part.GetCoef(i, interior_ + k));
      }
      row += equations, column += own, exterior += own;
    }
  }

  // All interior unknowns from the free ones.
  void Complete(const double* free, double* interior) const {
    for (size_t k = 0; k < free_.size(); ++k) interior[free_[k]] = free[k];
    // Bound unknowns read only free ones, so their order doesn't matter, but the free ones must be
    // in place first.
    for (const Bound& bound : bound_) {
      double sum = bound.constant;
      for (const int k : free_) sum += bound.factors[k] * interior[k];
      interior[bound.unknown] = sum;
    }
  }

 private:
  const int interior_;
  const std::vector<int>& free_;
  const std::vector<Bound>& bound_;
  const std::vector<VekMathRelation*>& relations_;
  std::vector<double> x_;
};

// Solves the linear relations for as many unknowns as they determine, by elimination with the largest pivot. False when
// they contradict each other.
bool Eliminate(int n, const std::vector<VekMathRelation*>& linear, const VekMathIntervalND& box, double tolerance,
               std::vector<Relations::Bound>& bound, bool& isDependent) {
  const int m = static_cast<int>(linear.size());
  std::vector<std::vector<double>> rows(m, std::vector<double>(n + 1));
  const std::vector<double> origin(n, 0.0);
  for (int i = 0; i < m; ++i) {
    VekMathMxNFullMatrix J(1, n);
    double residual = 0.0;
    // At the origin the residual of a linear relation is its constant term. Solve passes only
    // relations with one equation and no exterior unknowns, so a single double and a null pointer
    // are enough.
    linear[i]->Eval(origin.data(), nullptr, &residual);
    linear[i]->EvalJacobian(origin.data(), nullptr, &J);
    for (int k = 0; k < n; ++k) rows[i][k] = J.GetCoef(0, k);
    rows[i][n] = residual;  // sum + residual = 0
  }
  std::vector<int> pivots;
  for (int i = 0; i < m; ++i) {
    int row = i, column = -1;
    double largest = 0.0;
    for (int r = i; r < m; ++r)
      for (int k = 0; k < n; ++k)
        if (std::fabs(rows[r][k]) > largest) largest = std::fabs(rows[r][k]), row = r, column = k;
    if (largest <= 1e-12) {  // what is left says nothing about the unknowns: repeated, or contradictory
      double reach = 0.0;
      for (int k = 0; k < n; ++k) reach = std::max({reach, std::fabs(box.GetMin(k)), std::fabs(box.GetMax(k))});
      // Such a row demands that its constant be 0. Rounding in it grows with the coordinates, and
      // so does the allowance: a box that reaches 1000 adds 1e-9. A contradiction in any row takes
      // precedence over a repetition.
      for (int r = i; r < m; ++r)
        if (std::fabs(rows[r][n]) > tolerance + 1e-12 * reach) return false;
      isDependent = true;
      break;
    }
    std::swap(rows[i], rows[row]);
    const double scale = 1.0 / rows[i][column];
    for (double& value : rows[i]) value *= scale;
    // The column is cleared in the rows above as well as below, so each pivot unknown ends up in a
    // single row and no bound unknown depends on another.
    for (int r = 0; r < m; ++r)
      if (r != i && rows[r][column] != 0.0) {
        const double factor = rows[r][column];
        for (int k = 0; k <= n; ++k) rows[r][k] -= factor * rows[i][k];
        // An exact zero keeps a rounding remainder from being chosen later as a pivot in a column
        // already used.
        rows[r][column] = 0.0;
      }
    pivots.push_back(column);
  }
  // Each pivot row is solved for its unknown. For x + 2y - 6 = 0 the pivot is 2, the scaled row is
  // 0.5, 1, -3, and y gets the constant 3 and the factor -0.5 for x.
  for (size_t i = 0; i < pivots.size(); ++i) {
    Relations::Bound entry{pivots[i], -rows[i][n], std::vector<double>(n)};
    for (int k = 0; k < n; ++k) entry.factors[k] = k == pivots[i] ? 0.0 : -rows[i][k];
    bound.push_back(entry);
  }
  return true;
}

}  // namespace

VekMathRelationSolver::VekMathRelationSolver(VekSoftwareConfiguration* config, int interiorDimension)
    : config_(config), interiorDimension_(std::max(interiorDimension, 0)) {}

// Refuses null and a relation of another interior dimension with -1. The first exterior index
// counts from 0 without the interior unknowns, which is the numbering AddBooleanConstraint takes,
// and is written even on refusal.
int VekMathRelationSolver::AddRelation(VekMathRelation* relation, int* indexes) {
  int index = -1;
  const int first = exteriorDimension_;
  if (!relation) {
    VekOzmnull();
  } else if (relation->GetInteriorDimension() == interiorDimension_) {
    index = relations_.Size();
    relations_.Add(relation);
    exteriorDimension_ += relation->GetExteriorDimension();
  }
  if (indexes) indexes[0] = index, indexes[1] = first;
  return index;
}

// The indexes are copied to the end of one array shared by all constraints. Solve asks for the
// constraint's exterior dimension again, so it must not change after this call. Without indexes
// the constraint reads the first exterior unknowns.
int VekMathRelationSolver::AddBooleanConstraint(VekMathBooleanConstraint* constraint, const int* exteriorIndexes) {
  if (VekReportIf(!constraint)) return -1;
  constraints_.Add({constraint, constraintIndexes_.Size()});
  for (int i = 0; i < constraint->GetExteriorDimension(); ++i)
    constraintIndexes_.Add(exteriorIndexes ? exteriorIndexes[i] : i);
  return constraints_.Size() - 1;
}

VekMathRelation* VekMathRelationSolver::GetRelation(int i) const {
  return i >= 0 && i < relations_.Size() ? relations_[i] : nullptr;
}

VekMathBooleanConstraint* VekMathRelationSolver::GetBooleanConstraint(int i) const {
  return i >= 0 && i < constraints_.Size() ? constraints_[i].constraint : nullptr;
}

bool VekMathRelationSolver::IsSquare() const {
  int equations = 0;
  // With the default equation count a relation brings one equation more than unknowns of its own,
  // so as many relations as interior unknowns make a square system.
  for (const VekMathRelation* relation : relations_) equations += relation->GetNumberOfEquations();
  return equations == interiorDimension_ + exteriorDimension_;
}

VekMathDiagnostic VekMathRelationSolver::Solve(const VekMathIntervalND& box, VekMathSetOfPointsND& solutions,
                                               const VekTolerance& tolerance) {
  solutions.Reset();
  const int n = interiorDimension_, total = n + exteriorDimension_;
  if (box.GetDimension() != n || solutions.GetDimension() != total) return VekMathInvalidDomain;
  if (!IsSquare() || total == 0) return VekMathIllConditionnedSystem;

  std::vector<VekMathRelation*> linear, others;
  for (VekMathRelation* relation : relations_)
    (relation->IsLinear() && relation->GetExteriorDimension() == 0 && relation->GetNumberOfEquations() == 1 ? linear
                                                                                                            : others)
        .push_back(relation);
  std::vector<Relations::Bound> bound;
  bool isDependent = false;
  if (!Eliminate(n, linear, box, tolerance.Epsg(), bound, isDependent)) return VekMathOK;  // they contradict each other
  // A repeated relation leaves fewer independent equations than unknowns.
  if (isDependent) return VekMathIllConditionnedSystem;
  std::vector<int> free;
  for (int k = 0; k < n; ++k)
    if (std::none_of(bound.begin(), bound.end(), [k](const Relations::Bound& b) { return b.unknown == k; }))
      free.push_back(k);

  // Each eliminated relation takes away one equation and one unknown, so the rest is still square.
  const int unknowns = static_cast<int>(free.size()) + exteriorDimension_;
  VekMathSetOfPointsND roots(std::max(unknowns, 1));
  Relations system(config_, tolerance, std::max(unknowns, 1), n, free, bound, others);
  VekMathDiagnostic diagnostic = VekMathOK;
  if (unknowns == 0) {
    // The linear relations fix everything: one dummy root makes the loop below run once, and its
    // coordinate is not read.
    const double nothing = 0.0;
    roots.AddPoint(&nothing);
  } else {
    // The order of the intervals, free unknowns and then the exterior ones by relation, must be
    // the one in which Relations reads x.
    VekMathIntervalND search(unknowns);
    int at = 0;
    for (const int k : free) search.SetInterval(at++, box.GetInterval(k));
    for (const VekMathRelation* relation : others)
      for (int i = 0; i < relation->GetExteriorDimension(); ++i)
        search.SetInterval(at++, relation->GetExteriorDomain(i));
    diagnostic = system.Solve(search, roots);
    // Other diagnostics go on, so roots found before a failure are still filtered and given along
    // with it.
    if (diagnostic == VekMathIllConditionnedSystem) return diagnostic;
  }

  std::vector<double> solution(total), exterior;
  for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
    system.Complete(roots[k], solution.data());
    std::copy_n(roots[k] + free.size(), exteriorDimension_, solution.begin() + n);
    // The search confined only the free unknowns, so bound ones can lie outside. With y = 3 -
    // 0.5x, x = 8 gives y = -1, which a box from 0 to 10 rejects.
    bool isGood = box.ContainsPoint(solution.data(), tolerance.Epsg()) != 0;
    for (const Constraint& constraint : constraints_) {
      exterior.clear();
      for (int i = 0; i < constraint.constraint->GetExteriorDimension(); ++i) {
        const int index = constraintIndexes_[constraint.firstIndex + i];
        // An index that names no exterior unknown reads as 0.
        exterior.push_back(index >= 0 && index < exteriorDimension_ ? solution[n + index] : 0.0);
      }
      isGood = isGood && constraint.constraint->IsSatisfied(solution.data(), exterior.data());
    }
    if (isGood) solutions.AddPoint(solution.data());
  }
  return diagnostic;
}
