/*
 * Lets the general marching solver follow balls that touch a face at a held curve, and a surface
 * as well. The equations come from balls_; added here are the constraints: the height of the
 * curve, the balls' own one and, in one mode, the side of a turn. SetConstraint resets the sign of
 * the turn, which SolveOnConstraint and Run then choose for their start. After a null input there
 * is no balls_, and evaluations give values that pass for no solution.
 */
#include "pelmora/blend/VekHoldCurveFilletEquation.h"

#include <algorithm>
#include <limits>

#include "VekHeldBall.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"

static constexpr int kTurn = 2;  // the mode, and its constraint

class VekHoldCurveFilletEquation::Balls : public VekHeldEquation<VekHeldBall> {
 public:
  using VekHeldEquation<VekHeldBall>::VekHeldEquation;
  // The height of the curve above the surface, on the blend's side.
  double EvalHeight(const double* x) const {
    const VekBlendSide& surface = formula_.sides[1];
    const VekMathVector way = formula_.sides[0].EvalPoint(x) - surface.EvalPoint(x + 1);
    // The normal gives only the sign, the size is the whole distance: a way of length 2 that leans
    // against the normal counts as -2, however slightly it leans.
    return way * surface.EvalNormalToBlend(x + 1) < 0 ? -way.Norm() : way.Norm();
  }
};

VekHoldCurveFilletEquation::VekHoldCurveFilletEquation(VekSoftwareConfiguration* configuration, const VekPCurve* held,
                                                       int heldSide, VekSurface* surface, int side,
                                                       const VekMathAttrList* attributes)
    : VekMathMarchingMultipleConstraints(configuration, VekHeldBall::kUnknowns, 3,
                                         surface ? surface->GetToleranceObject() : VekGetDefaultTolerance(),
                                         attributes),
      balls_(held && surface ? std::make_unique<Balls>(
                                   configuration, *tolerance_,
                                   VekHeldBall{{VekBlendSide(held).OnFace(held, heldSide), VekBlendSide(surface, side)},
                                               {std::numeric_limits<double>::infinity()}})
                             : nullptr) {
  if (!balls_) VekOzmnull();
}

VekHoldCurveFilletEquation::~VekHoldCurveFilletEquation() = default;

void VekHoldCurveFilletEquation::Eval(const double* x, double* f) { Eval(x, f, nullptr); }

void VekHoldCurveFilletEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (balls_) return balls_->Eval(x, f, J);
  VekOzmnull();
  // There is one equation fewer than unknowns, so solutions form curves. Huge values keep a solver
  // from taking this place for one; J stays as it was.
  if (f) std::fill_n(f, VekHeldBall::kUnknowns - 1, std::numeric_limits<double>::max());
}

void VekHoldCurveFilletEquation::EvalOneConstraint(int i, const double* x, double& g) {
  // A constraint that is not in use, as the turn in other modes, stays fulfilled with 1. Without
  // balls each is broken.
  g = balls_ ? 1 : -1;
  if (!balls_) return VekOzmnull();
  if (i == 0) g = balls_->EvalHeight(x);
  if (i == 1) balls_->EvalConstraint(x, g);
  if (i == kTurn && mode_ == kTurn) g = turnSide_ * EvalTurn(x);
}

// The component of the tangent in the turning unknown, up to its length: the determinant of the other unknowns'
// columns.
double VekHoldCurveFilletEquation::EvalTurn(const double* x) {
  VekMathNxNFullMatrix J(dimension_);
  Eval(x, nullptr, &J);
  VekMathVector columns[3];
  // Column 0 is left out, so the turning unknown is x[0], the place on the held curve. The
  // determinant passes through 0 where a track turns back in it.
  for (int k = 0; k < 3; ++k) columns[k] = VekMathVector(J.GetCoef(0, k + 1), J.GetCoef(1, k + 1), J.GetCoef(2, k + 1));
  return (columns[0] ^ columns[1]) * columns[2];
}

void VekHoldCurveFilletEquation::SetConstraint(int mode) {
  mode_ = mode, turnSide_ = 1;
  ActivateConstraint(mode == kTurn ? kTurn : -1);
}

void VekHoldCurveFilletEquation::InitializeSignConstraint(const double* x, const double* direction) {
  if (mode_ != kTurn || !balls_) return;
  double ahead[VekHeldBall::kUnknowns], g;
  for (int k = 0; k < dimension_; ++k) ahead[k] = x[k] + tolerance_->Resolution() * direction[k];
  EvalOneConstraint(kTurn, ahead, g);
  // g already contains turnSide_, so this flips only a wrong sign: with 1 and a determinant of
  // -0.3 it becomes -1, and g is 0.3 from then on. The step ahead is needed where a march starts
  // at a turn, as g is 0 there.
  if (g < 0) turnSide_ = -turnSide_;
}

VekMathDiagnostic VekHoldCurveFilletEquation::SolveOnConstraint(const VekMathIntervalND& domain, double* x,
                                                                unsigned char flag) {
  // No direction is known yet, so the sign is that of the place itself.
  constexpr double kHere[VekHeldBall::kUnknowns] = {};
  InitializeSignConstraint(x, kHere);
  return VekMathMarchingMultipleConstraints::SolveOnConstraint(domain, x, flag);
}

VekMathDiagnostic VekHoldCurveFilletEquation::Run(const VekMathIntervalND& domain, const double* start,
                                                  const double* direction, VekMathSetOfPointsND& track) {
  if (balls_) balls_->KeepSides(start);
  InitializeSignConstraint(start, direction);
  return VekMathMarchingMultipleConstraints::Run(domain, start, direction, track);
}
