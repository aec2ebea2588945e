#pragma once

#include "VekBlendSide.h"
#include "VekMathSystem.h"

class VekMathFunctionX;
class VekVariableFilletTool;

// Where the ball of a variable fillet touches one surface at (u, v) and another at the place t of a line that is drawn
// on it: both contacts give one centre, and the place w of the spine, to which the radius belongs, lies in the section.
// Unknowns (u, v, t, w). Borrows everything.
class VekVariableFilletInitPCrvSystem : public VekMathSystem {
 public:
  VekVariableFilletInitPCrvSystem(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                  const VekBlendSide& second, const VekVariableFilletTool& tool,
                                  const VekTolerance& tolerance);
  void SetCurve(const VekMathFunctionX* u, const VekMathFunctionX* v) { line_[0] = u, line_[1] = v; }

  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void Eval(const double* x, double* f) override { Eval(x, f, nullptr); }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override { Eval(x, nullptr, J); }

 private:
  const VekBlendSide sides_[2];
  const VekVariableFilletTool& tool_;
  const VekMathFunctionX* line_[2] = {nullptr, nullptr};
};
