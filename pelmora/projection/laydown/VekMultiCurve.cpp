/*
 * Strings curves end to end under one global parameter that starts at 0, and turns a global value
 * back into a curve and its own parameter. The constructor checks the list and fills curves_,
 * limits_ and starts_ in step. The other methods just read them, and EvalPoint relies on Locate.
 */
#include "pelmora/projection/VekMultiCurve.h"

#include <algorithm>
#include <source_location>
#include <string>

#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"

// The default argument is evaluated at the call, so the error carries the line that refused and
// not one in this helper.
static void Refuse(unsigned code, const char* what, const char* value = nullptr,
                   std::source_location where = std::source_location::current()) {
  auto* error = new VekGeometricObjectsInputError(code);
  error->SetParameters(value ? 2 : 1, what, value);
  error->Throw(where.file_name(), static_cast<int>(where.line()));
}

VekMultiCurve::VekMultiCurve(int count, const VekListPtrVekCurve* curves) {
  constexpr unsigned kCode = VekGeometricObjectsInputError::InvalidArgument;
  if (count == 0) Refuse(kCode, "iN");
  if (VekReportIf(!curves)) return;
  if (curves->Size() == 0) Refuse(kCode, "iCrvList->Size()");
  if (curves->Size() != count) Refuse(kCode, "invalidListCurve");
  for (VekCurve* curve : *curves) {
    if (!curve) Refuse(kCode, "invalidCurvePointer");
    curves_.push_back(curve);
    limits_.push_back(curve->GetLimits());
    // starts_ must hold its first value before the loop, and ends with one entry more than
    // curves_. Limits 2 to 5 and then 0 to 4 give starts 0, 3 and 7.
    starts_.push_back(starts_.back() + limits_.back().GetHighParam() - limits_.back().GetLowParam());
  }
}

VekCurve* VekMultiCurve::GetCurve(int index, VekCrvLimits& limits) const {
  if (index < 0 || index >= static_cast<int>(curves_.size()))
    Refuse(VekGeometricObjectsInputError::InvalidIndex, "iIndex in VekMultiCurve::GetCurve",
           std::to_string(index).c_str());
  limits = limits_[static_cast<size_t>(index)];
  return curves_[static_cast<size_t>(index)];
}

void VekMultiCurve::GetGlobalLimits(double& low, double& high) const { low = 0, high = starts_.back(); }

void VekMultiCurve::Locate(double global, double& local, int& index) const {
  // An index of -1 means that there are no curves; EvalPoint then leaves the point as it was.
  local = global, index = -1;
  if (curves_.empty()) return VekOzmnull();
  // The first curve that ends there or later.
  const auto end = std::lower_bound(starts_.begin() + 1, starts_.end() - 1, global);
  // A joint belongs to the curve before it: with starts 0, 3 and 7, global 3 gives index 0 and
  // global 4 gives index 1. Values beyond the ends fall to the first or last curve and are not
  // clamped.
  index = static_cast<int>(end - starts_.begin()) - 1;
  const auto i = static_cast<size_t>(index);
  local = global - starts_[i] + limits_[i].GetLowParam();
}

VekMathPoint& VekMultiCurve::EvalPoint(double global, VekMathPoint& point) const {
  double local;
  int index;
  Locate(global, local, index);
  if (index >= 0) {
    const VekCurve* const curve = curves_[static_cast<size_t>(index)];
    point = curve->EvalPoint(curve->CreateParam(local));
  }
  return point;
}
