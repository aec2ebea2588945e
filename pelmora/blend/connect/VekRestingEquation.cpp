#include "VekRestingEquation.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBlendSides.h"
#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"

constexpr int kTies = 3;      // conditions that tie the contacts
constexpr int kContacts = 4;  // unknowns of both contacts

// How a step of one unknown of a contact breaks the ties. The places on spines go with it, as the other conditions ask:
// a section across a spine turns with a contact that goes round.
static void FindBreach(const VekMathNxNFullMatrix& J, int dimension, int column, double* breach) {
  const int spines = dimension - kContacts;
  double matrix[kVekUnknowns * kVekUnknowns], steps[kVekUnknowns], follow[kVekUnknowns] = {};
  for (int i = 0; i < spines; ++i) {
    steps[i] = -J.GetCoef(kTies + i, column);
    for (int k = 0; k < spines; ++k) matrix[i * spines + k] = J.GetCoef(kTies + i, kContacts + k);
  }
  if (VekMathSmallLu lu; spines > 0 && lu.Factor(spines, matrix)) lu.Solve(steps, follow);
  for (int i = 0; i < kTies; ++i) {
    breach[i] = J.GetCoef(i, column);
    for (int k = 0; k < spines; ++k) breach[i] += J.GetCoef(i, kContacts + k) * follow[k];
  }
}

// The direction of the moving contact that leads aside: as an angle from u to v, both as long at x as they are in
// space. The step that violates the conditions most at x does so all along, unless the parameter lines turn against the
// way, as beside a notch in the border of a wall.
double VekRestingEquation::FindStepAside(const double* x, const double* speeds, const VekMathSetOfPointsND& way) {
  constexpr double kEnough = 0.3;  // of what any step violates
  constexpr int kDirections = 12;
  struct Breach {
    double steps[2][kTies];
  };
  const auto measure = [&](const double* place) {
    VekMathNxNFullMatrix J(dimension_);
    blend_->EvalJacobian(place, &J);
    Breach breach;
    for (int k = 0; k < 2; ++k) {
      FindBreach(J, dimension_, move_ + k, breach.steps[k]);
      for (double& part : breach.steps[k]) part = speeds[k] > 0 ? part / speeds[k] : 0;
    }
    return breach;
  };
  const auto [first, second] = measure(x).steps;
  double squares[2] = {0, 0}, product = 0;
  for (int i = 0; i < kTies; ++i)
    squares[0] += first[i] * first[i], squares[1] += second[i] * second[i], product += first[i] * second[i];
  const double most = 0.5 * std::atan2(2 * product, squares[0] - squares[1]);

  std::vector<Breach> all;
  for (int k = 0; k < way.GetNumberOfPoints(); ++k) all.push_back(measure(way[k]));
  const auto findLeast = [&](double angle) {
    double least = 1, last[kTies] = {};
    for (const Breach& at : all) {
      double square = 0, whole = 0, turn = 0;
      for (int i = 0; i < kTies; ++i) {
        const double part = std::cos(angle) * at.steps[0][i] + std::sin(angle) * at.steps[1][i];
        turn += part * last[i], square += part * part, last[i] = part;
        whole += at.steps[0][i] * at.steps[0][i] + at.steps[1][i] * at.steps[1][i];
      }
      if (whole > 0) least = std::min(least, turn < 0 ? 0 : std::sqrt(square / whole));
    }
    return least;
  };
  double best = most, widest = findLeast(most);
  for (int i = 0; i < kDirections && widest < kEnough; ++i) {
    const double angle = VekPI * i / kDirections;
    if (const double least = findLeast(angle); least > widest) widest = least, best = angle;
  }
  return best;
}

VekRestingEquation::VekRestingEquation(std::unique_ptr<VekConnectEquation> blend, const VekBlendSides& sides,
                                       int resting, const double* x, const VekMathSetOfPointsND& way)
    : VekConnectEquation(blend->GetSoftwareConfiguration(), blend->GetTolerance(), blend->GetNumberOfUnknowns()),
      blend_(std::move(blend)),
      rest_(2 * resting),
      move_(2 - rest_),
      place_{x[rest_], x[rest_ + 1]} {
  VekBlendContact rest, moving;
  sides[resting].Eval(x + rest_, false, rest), sides[1 - resting].Eval(x + move_, false, moving);
  const double speeds[2] = {rest.Pu.Norm(), rest.Pv.Norm()}, own[2] = {moving.Pu.Norm(), moving.Pv.Norm()};
  for (int k = 0; k < 2; ++k)
    lengths_[k] = speeds[k] > nullLength_ ? speeds[k] : 1;  // at a pole one counts for nothing
  blend_->KeepSides(x);
  const double angle = FindStepAside(x, own, way);
  const double parts[2] = {std::cos(angle), std::sin(angle)};
  along_ = std::fabs(parts[1]) > std::fabs(parts[0]) ? move_ : move_ + 1;
  for (int k = 0; k < 2; ++k) step_[k] = own[k] > 0 ? parts[k] / own[k] : 0;
}

VekRestingEquation::~VekRestingEquation() = default;

// The condition that a step aside violates turns with the moving contact, which may go round a whole circle.
void VekRestingEquation::FindAside(const VekMathNxNFullMatrix& J, double* aside) const {
  double square = 0;
  for (int i = 0; i < 3; ++i) {
    aside[i] = step_[0] * J.GetCoef(i, move_) + step_[1] * J.GetCoef(i, move_ + 1);
    square += aside[i] * aside[i];
  }
  for (int i = 0; i < 3 && square > 0; ++i) aside[i] /= std::sqrt(square);
}

void VekRestingEquation::Eval(const double* x, double* f) {
  double own[kMaxUnknowns], aside[3];
  VekMathNxNFullMatrix J(dimension_);
  blend_->Eval(x, own, &J);
  FindAside(J, aside);
  std::copy(own + kTies, own + dimension_ - 1, f + kTies);
  for (int k = 0; k < 2; ++k) f[k] = (x[rest_ + k] - place_[k]) * lengths_[k];
  f[2] = own[0] * aside[0] + own[1] * aside[1] + own[2] * aside[2];
}

void VekRestingEquation::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  VekMathNxNFullMatrix own(dimension_);
  double aside[3];
  blend_->EvalJacobian(x, &own);
  FindAside(own, aside);
  for (int k = 0; k < dimension_; ++k) {
    for (int i = kTies; i + 1 < dimension_; ++i) J->SetCoef(i, k, own.GetCoef(i, k));
    for (int i = 0; i < 2; ++i) J->SetCoef(i, k, k == rest_ + i ? lengths_[i] : 0);
    J->SetCoef(2, k, own.GetCoef(0, k) * aside[0] + own.GetCoef(1, k) * aside[1] + own.GetCoef(2, k) * aside[2]);
  }
}

void VekRestingEquation::EvalConstraint(const double* x, double& g) { blend_->EvalConstraint(x, g); }

void VekRestingEquation::EvalCentre(const double* x, const double* d1, const double* d2, VekBlendMotion& centre) const {
  blend_->EvalCentre(x, d1, d2, centre);
}

bool VekRestingEquation::Correct(const VekMathIntervalND& domain, double* x, double* tangent) {
  double plane[kMaxUnknowns] = {}, way[kMaxUnknowns];
  plane[along_] = 1;
  std::copy_n(place_, 2, x + rest_);
  if (SolveOnHyperPlane(domain, plane, -x[along_], x) != VekMathOK || EvalTangent(x, way) != VekMathOK) return false;
  const double sense = way[along_] * tangent[along_] < 0 ? -1 : 1;
  for (int k = 0; k < dimension_; ++k) tangent[k] = sense * way[k];
  return true;
}

double VekRestingEquation::MeasureMove(const double* x) {
  double own[kMaxUnknowns], place[kMaxUnknowns];
  std::copy_n(x, dimension_, place);
  std::copy_n(place_, 2, place + rest_);
  blend_->Eval(place, own);
  return std::hypot(own[0], own[1], own[2]);
}
