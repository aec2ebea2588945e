/*
 * Passes evaluation, length, angle, comparison, dump and streaming on to the object in function_.
 * The evaluating methods first ask HasFunction and turn a missing object into E_FAIL, leaving
 * their results untouched. Points and derivatives come back as objects whose coordinates are
 * copied into xy.
 */
#include "VekBasis2DCurveDelegatedEvaluator.h"

#include <cstring>

#include "VekOzmOutput.h"
#include "VekOzmnull.h"

int VekBasis2DCurveDelegatedEvaluator::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "VekBasis2DCurveDelegatedEvaluator") == 0) ||
         VekBasis2DCurveEvaluator::IsAKindOf(name);
}

// Calls VekOzmnull when the function is missing, then still answers false, so callers must handle
// that answer. Comparison and dump test the pointer directly and do not make that call.
bool VekBasis2DCurveDelegatedEvaluator::HasFunction() const {
  if (!function_) VekOzmnull();
  return function_ != nullptr;
}

long VekBasis2DCurveDelegatedEvaluator::Eval(double t, double xy[2]) const {
  if (!HasFunction()) return E_FAIL;
  function_->EvalPoint(t).GetCoord(xy);
  return S_OK;
}
long VekBasis2DCurveDelegatedEvaluator::EvalFirstDerivInt(double t, double xy[2]) const {
  if (!HasFunction()) return E_FAIL;
  function_->EvalFirstDeriv(t).GetCoord(xy);
  return S_OK;
}
long VekBasis2DCurveDelegatedEvaluator::EvalSecondDerivInt(double t, double xy[2]) const {
  if (!HasFunction()) return E_FAIL;
  function_->EvalSecondDeriv(t).GetCoord(xy);
  return S_OK;
}
long VekBasis2DCurveDelegatedEvaluator::EvalThirdDerivInt(double t, double xy[2]) const {
  if (!HasFunction()) return E_FAIL;
  function_->EvalThirdDeriv(t).GetCoord(xy);
  return S_OK;
}

// Whether t is a length is up to the function, so the range is not simply subtracted as for a
// line.
long VekBasis2DCurveDelegatedEvaluator::ComputeLength(double from, double to, double& length) const {
  if (!HasFunction()) return E_FAIL;
  length = function_->GetLength(from, to);
  return S_OK;
}

long VekBasis2DCurveDelegatedEvaluator::ComputeAngle(double from, double to, double& angle) const {
  if (!HasFunction()) return E_FAIL;
  angle = function_->GetTangentAngle(from, to);
  return S_OK;
}

// The shift is taken at the end of the largest domain, not of the current one; start is fetched
// because GetMaxDomain gives both.
long VekBasis2DCurveDelegatedEvaluator::ComputeShiftingForRadius(double radius, double& shifting) const {
  if (!HasFunction()) return E_FAIL;
  double start = 0, end = 0;
  GetMaxDomain(start, end);
  shifting = function_->GetShifting(end, radius);
  return S_OK;
}

// Differs when either function is missing, even when both are. The cast is unchecked, so other
// must be a delegated evaluator too.
bool VekBasis2DCurveDelegatedEvaluator::CompareData(const VekBasis2DCurveEvaluator& other,
                                                    const VekMathTransformation2D*, const VekMathTransformation2D*,
                                                    VekOzmOutput* out) const {
  const auto& recorded = static_cast<const VekBasis2DCurveDelegatedEvaluator&>(other);
  return function_ && recorded.function_ && function_->Compare(*recorded.function_, out);
}

// A missing function is a normal case here and gets a line of its own.
void VekBasis2DCurveDelegatedEvaluator::DumpData(VekOzmOutput& out) const {
  if (function_)
    function_->Dump(out);
  else
    out << " with NULL evaluator\n";
}

// Writes nothing without a function, and the caller gets no status to tell.
void VekBasis2DCurveDelegatedEvaluator::StreamData(VekOzmStream& stream) const {
  if (HasFunction()) function_->Stream(stream);
}
