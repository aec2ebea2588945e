/*
 * Follows the solutions of a blend of two square systems from a given start towards lambda = 1.
 * Blend makes lambda the last unknown, which gives n equations in n + 1 unknowns, and
 * SolveHomotopy hands it to the Solve inherited from VekMathImplicitSystem. The domain is the box
 * extended by the range from lambda0 to 1. The resulting path is then split into the unknowns and
 * their lambda.
 */
#include "VekMathHomotopyTwoSystems.h"

#include "VekMathAttrList.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathImplicitSystem.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathSystem.h"
#include "VekReportIf.h"

namespace {

constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;

// The unknowns of both systems, and lambda.
class Blend : public VekMathImplicitSystem {
 public:
  Blend(int n, VekMathSystem* const* systems)
      : VekMathImplicitSystem(nullptr, n + 1, systems[0]->GetTolerance()),
        n_(n),
        systems_(systems),
        J_{VekMathNxNFullMatrix(n), VekMathNxNFullMatrix(n)} {}
  using VekMathImplicitSystem::Eval;
  void Eval(const double* x, double* f) override {
    double a[kRoom], b[kRoom];
    systems_[0]->Eval(x, a);
    systems_[1]->Eval(x, b);
    for (int i = 0; i < n_; ++i) f[i] = (1 - x[n_]) * a[i] + x[n_] * b[i];
  }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    double f[kRoom];
    Eval(x, f, J);
  }
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    double a[kRoom], b[kRoom];
    systems_[0]->Eval(x, a, &J_[0]);
    systems_[1]->Eval(x, b, &J_[1]);
    for (int i = 0; i < n_; ++i) {
      if (f) f[i] = (1 - x[n_]) * a[i] + x[n_] * b[i];
      for (int k = 0; k < n_; ++k) J->SetCoef(i, k, (1 - x[n_]) * J_[0].GetCoef(i, k) + x[n_] * J_[1].GetCoef(i, k));
      // The derivative of (1 - lambda) a + lambda b by lambda is b - a: with a = 2, b = 5 and
      // lambda = 0.25 the value is 2.75 and this column holds 3.
      J->SetCoef(i, n_, b[i] - a[i]);
    }
  }

 private:
  const int n_;
  // The array belongs to the caller and must outlive the Blend.
  VekMathSystem* const* systems_;
  VekMathNxNFullMatrix J_[2];
};

}  // namespace

VekMathHomotopyTwoSystems::VekMathHomotopyTwoSystems(int n, VekMathSystem* A, VekMathSystem* B)
    : dimension_(n), systems_{A, B} {}

int VekMathHomotopyTwoSystems::SolveHomotopy(const double* x0, const VekMathIntervalND& box, double lambda0,
                                             VekMathSetOfPointsND& lambdas, VekMathSetOfPointsND& points) {
  lambdas.Reset();
  points.Reset();
  const int n = dimension_;
  if (VekReportIf(!x0 || !systems_[0] || !systems_[1])) return VekMathNullFunction;
  // n stays below kRoom because lambda takes one more slot in the arrays, and the negated test
  // also turns away a lambda0 that is NaN.
  if (n < 1 || n >= kRoom || systems_[0]->GetDimension() != n || systems_[1]->GetDimension() != n ||
      box.GetDimension() != n || points.GetDimension() != n || lambdas.GetDimension() != 1 || !(lambda0 < 1))
    return VekMathInvalidDomain;
  VekMathIntervalND domain(n + 1);
  double start[kRoom], ahead[kRoom] = {};
  for (int k = 0; k < n; ++k) {
    domain.SetInterval(k, box.GetInterval(k));
    start[k] = x0[k];
  }
  domain.SetMin(n, lambda0);
  domain.SetMax(n, 1);
  start[n] = lambda0;
  // The starting direction has a lambda component alone, so the path sets out towards larger
  // lambda.
  ahead[n] = 1;
  Blend blend(n, systems_);
  // The path is only a way to its end: long steps, as the turn allows.
  const double mean = domain.Width() / (n + 1);
  VekMathAttrRepartition steps(0.05 * mean, 1e-6 * mean, 0.25 * mean);
  VekMathAttrString keep("VekMathAcceptNonCompleteSet");
  VekMathAttrList list(&steps);
  list.AddAttribute(keep);
  VekMathSetOfPointsNDWithVectors path(n + 1);
  const VekMathDiagnostic diagnostic = blend.Solve(domain, start, ahead, path, &list);
  for (int i = 0; i < path.GetNumberOfPoints(); ++i) {
    points.AddPoint(path[i]);
    lambdas.AddPoint(path[i] + n);
  }
  if (diagnostic != VekMathOK) return diagnostic;
  // A path that ends at, say, lambda = 0.6 has not reached B, even if the solver reports
  // VekMathOK.
  return path[path.GetNumberOfPoints() - 1][n] == 1 ? VekMathOK : VekMathNoConvergence;
}
