#pragma once

#include <memory>

#include "VekBasicTypes.h"
#include "pelmora/framework/VekRaiseIntern.h"

// What the factory functions share.

// Hands a new operator out, run when the skill value asks for it. An error of the run deletes the operator and passes
// on.
template <class T>
T* VekFinishOperator(T* made, VekSkillValue skill) {
  std::unique_ptr<T> op(made);
  if (skill == VekSkillRunNow) op->Run();
  return op.release();
}

// For the factory of an operator that does not exist yet.
[[noreturn, gnu::cold]] inline void VekNotBuiltYet(const char* className,
                                                   std::source_location position = std::source_location::current()) {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, className, nullptr, nullptr, position);
}
