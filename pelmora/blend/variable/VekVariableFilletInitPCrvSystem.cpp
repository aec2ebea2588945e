/*
 * Evaluates four equations for a ball whose second contact is bound to a line. Three demand that
 * both contacts give the same centre, the fourth that the spine point at w lies in the section
 * plane. Derivatives are first taken by the four contact parameters and then carried over to t and
 * w by the chain rule. SetCurve must come before any evaluation.
 */
#include "VekVariableFilletInitPCrvSystem.h"

#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathNxNFullMatrix.h"
#include "VekOzmnull.h"
#include "VekSectionPlane.h"
#include "pelmora/blend/VekVariableFilletTool.h"

constexpr int kValueAndSlope = 1 | 2;

VekVariableFilletInitPCrvSystem::VekVariableFilletInitPCrvSystem(VekSoftwareConfiguration* configuration,
                                                                 const VekBlendSide& first, const VekBlendSide& second,
                                                                 const VekVariableFilletTool& tool,
                                                                 const VekTolerance& tolerance)
    : VekMathSystem(configuration, tolerance, 4), sides_{first, second}, tool_(tool) {
  // A missing spine or law only clears complete_; Eval itself uses both without a test.
  if (tool.GetSpine() && tool.GetRadiusFunction()) return;
  VekOzmnull();
  complete_ = false;
}

void VekVariableFilletInitPCrvSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  double uv[2], along[2], radius, growth, spine[6];
  for (int k = 0; k < 2; ++k) line_[k]->Eval(x[2], kValueAndSlope, &uv[k], &along[k], nullptr);
  tool_.GetRadiusFunction()->Eval(x[3], kValueAndSlope, &radius, &growth, nullptr);
  int arc;
  double local;
  tool_.GetSpine()->GetParamReference()->Locate(x[3], arc, local);
  tool_.GetSpine()->EvalLocal(arc, local, kValueAndSlope, spine);

  VekBlendContact c[2];
  sides_[0].Eval(x, J != nullptr, c[0]);
  sides_[1].Eval(uv, J != nullptr, c[1]);
  const int side[2] = {sides_[0].GetSide(), sides_[1].GetSide()};
  VekMathNxNFullMatrix byContacts(4);
  VekEvalCentres(c[0], side[0] * radius, c[1], side[1] * radius, f, J ? &byContacts : nullptr);
  const VekSectionPlane plane(c[0], c[1]);
  const VekMathVector place(spine), tangent(spine + 3);
  if (f) f[3] = plane.Measure(place);
  if (!J) return;
  double d[4];
  plane.Derive(place, d);
  for (int k = 0; k < 4; ++k) byContacts.SetCoef(3, k, d[k]);
  for (int i = 0; i < 4; ++i) {
    for (int k = 0; k < 2; ++k) J->SetCoef(i, k, byContacts.GetCoef(i, k));
    // Moving t shifts both parameters of the second contact: with along = (2, 3) the entry is
    // twice column 2 plus three times column 3.
    J->SetCoef(i, 2, byContacts.GetCoef(i, 2) * along[0] + byContacts.GetCoef(i, 3) * along[1]);
    // The centres depend on w only through the radius, hence the factor growth; the plane equation
    // depends on it only through the spine point, which moves along the tangent.
    J->SetCoef(i, 3, i < 3 ? (side[0] * c[0].N[i] - side[1] * c[1].N[i]) * growth : plane.normal * tangent);
  }
}
