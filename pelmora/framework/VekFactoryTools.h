#pragma once

#include <memory>

#include "VekBasicTypes.h"
#include "VekGeoFactory.h"
#include "VekOzmnull.h"
#include "pelmora/framework/VekIsGiven.h"

// The common parts of factory functions.

inline bool VekIsGiven(const VekGeoFactory* factory) { return factory != nullptr; }

// Whether something that the caller must give is not there: a null pointer, or an object that was removed.
template <class... Inputs>
bool VekIsMissing(const Inputs*... inputs) {
  return !(VekIsGiven(inputs) && ...);
}

// The same, with a null fault when something is missing.
template <class... Inputs>
bool VekReportMissing(const Inputs*... inputs) {
  const bool isMissing = VekIsMissing(inputs...);
  if (isMissing) VekOzmnull();
  return isMissing;
}

// The same for arrays of a caller that shall have n items each.
template <class... Items>
bool VekReportMissingItems(int n, const Items*... arrays) {
  const bool isMissing = n < 0 || (n > 0 && !(arrays && ...));
  if (isMissing) VekOzmnull();
  return isMissing;
}

// For operators that take a null pointer: a removed object counts as null, too.
template <class Geometry>
Geometry* VekGivenOrNull(Geometry* object) {
  return VekIsGiven(object) ? object : nullptr;
}

// Hands a new operator out, run when the skill value asks for it. An error of the run deletes the operator and passes
// on.
template <class T>
T* VekFinishOperator(T* made, VekSkillValue skill) {
  std::unique_ptr<T> op(made);
  if (skill == VekSkillRunNow) op->Run();
  return op.release();
}
