/*
 * Finds starts in four unknowns by giving a box of parameters to a nonlinear system. The
 * constructor bounds u, v and, if there is a spine, w. SetLine then supplies the line and the
 * bounds of t. It must come before Run or Reconverge, because the system evaluates its second
 * contact through that line.
 */
#include "VekVariableFilletInitPCrv.h"

#include "VekCurve.h"
#include "VekMathAttrList.h"
#include "VekMathAttrPointerValue.h"
#include "VekMathAttrString.h"
#include "VekSurface.h"
#include "pelmora/blend/VekVariableFilletTool.h"

VekVariableFilletInitPCrv::VekVariableFilletInitPCrv(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                                     const VekSurLimits& limits, const VekBlendSide& second,
                                                     const VekVariableFilletTool& tool)
    : VekConnectInit(4, configuration),
      system_(configuration, first, second, tool, first.GetSurface()->GetToleranceObject()),
      domain_(4) {
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) domain_.SetInterval(k, VekMathInterval(low[k], high[k]));
  // The system is constructed before this body runs and has already marked itself incomplete if
  // there is no spine, so the interval of w is left as it was constructed.
  if (!tool.GetSpine()) return;
  const VekCrvLimits spine = tool.GetSpine()->GetLimits();
  domain_.SetInterval(3, VekMathInterval(spine.GetLow().GetParam(), spine.GetHigh().GetParam()));
}

void VekVariableFilletInitPCrv::SetLine(const VekSupportLine& onSecond) {
  system_.SetCurve(onSecond.u, onSecond.v);
  domain_.SetInterval(2, VekMathInterval(onSecond.low, onSecond.high));
}

void VekVariableFilletInitPCrv::Run() {
  int samples[4] = {6, 6, 6, 6};
  VekMathAttrString easySolver("EasySolver", 1);
  VekMathAttrPointerValue sampling("SamplingPoints", samples);
  VekMathAttrList attributes;
  attributes.AddAttribute(easySolver);
  attributes.AddAttribute(sampling);
  system_.Solve(domain_, points_, &attributes);
}

bool VekVariableFilletInitPCrv::Reconverge(double* x) {
  // Newton iterates on a copy, so a failed attempt leaves the caller's x unchanged.
  double trial[4] = {x[0], x[1], x[2], x[3]};
  if (!system_.SolveSafeNewton(domain_, trial)) return false;
  for (int k = 0; k < 4; ++k) x[k] = trial[k];
  return true;
}
