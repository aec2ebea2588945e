/*
 * Presents the equation of a held chamfer as an implicit system that the base class can march
 * along. The constructor builds the inner equation once, and evaluation, constraint and
 * singularity test are passed on to it. With a null curve or surface there is no inner equation,
 * and each of them gives a fixed answer instead.
 */
#include "pelmora/blend/VekHoldCurveChamferEquation.h"

#include <algorithm>
#include <limits>

#include "VekHeldChamfer.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"

static std::unique_ptr<VekConnectEquation> MakeEquation(VekSoftwareConfiguration* configuration, const VekPCurve* held,
                                                        int heldSide, const VekSurface* surface, int side,
                                                        VekHeldChamfer::Size kind, double value) {
  if (VekReportIf(!held || !surface)) return nullptr;
  return std::make_unique<VekHeldEquation<VekHeldChamfer>>(
      configuration, surface->GetToleranceObject(),
      VekHeldChamfer{{VekBlendSide(held).OnFace(held, heldSide), VekBlendSide(surface, side)}, kind, value});
}

// The base class is built before equation_, so a null surface has to be caught here already, ahead
// of the check in MakeEquation. Kind is cast by value: its enumerators must agree with those of
// VekHeldChamfer::Size.
VekHoldCurveChamferEquation::VekHoldCurveChamferEquation(VekSoftwareConfiguration* configuration, const VekPCurve* held,
                                                         int heldSide, VekSurface* surface, int side, Kind kind,
                                                         double value, const VekMathAttrList* attributes)
    : VekMathImplicitSystem(configuration, VekHeldChamfer::kUnknowns,
                            surface ? surface->GetToleranceObject() : VekGetDefaultTolerance(), attributes),
      equation_(
          MakeEquation(configuration, held, heldSide, surface, side, static_cast<VekHeldChamfer::Size>(kind), value)) {}

VekHoldCurveChamferEquation::~VekHoldCurveChamferEquation() = default;

void VekHoldCurveChamferEquation::Eval(const double* x, double* f) { Eval(x, f, nullptr); }

void VekHoldCurveChamferEquation::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  if (equation_) return equation_->Eval(x, f, J);
  VekOzmnull();
  // There is one condition fewer than unknowns, as solutions form a curve. Huge values keep x from
  // passing for a root.
  if (f) std::fill_n(f, VekHeldChamfer::kUnknowns - 1, std::numeric_limits<double>::max());
}

void VekHoldCurveChamferEquation::EvalConstraint(const double* x, double& g) {
  // Set first, so that g is defined even without an equation.
  g = -1;
  if (!equation_) return VekOzmnull();
  equation_->EvalConstraint(x, g);
}

int VekHoldCurveChamferEquation::IsSingularPoint(const double* x) {
  return !equation_ || equation_->IsSingularPoint(x);
}

VekMathDiagnostic VekHoldCurveChamferEquation::Run(const VekMathIntervalND& domain, const double* start,
                                                   const double* direction, VekMathSetOfPointsND& track) {
  // Comes before the march, which evaluates this same equation_ from start onwards.
  if (equation_) equation_->KeepSides(start);
  return VekMathImplicitSystem::Run(domain, start, direction, track);
}
