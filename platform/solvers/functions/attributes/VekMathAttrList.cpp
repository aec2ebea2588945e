/*
 * Reads settings by name, with a fallback. A name and the exact class must both match, so a double
 * stored under the name of an integer counts as absent.
 */
#include "VekMathAttrList.h"

#include <cstring>

#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrString.h"

bool VekMathAttrList::IsNamedByConstant(const char* own, const char* name) {
  // The prefix is cut and the rest compared: AttrSystemSamplingPoints matches SamplingPoints.
  // AttrStopParam has neither prefix and matches only itself.
  for (const char* prefix : {"AttrFunctionX", "AttrSystem"})
    if (const size_t n = std::strlen(prefix); std::strncmp(own, prefix, n) == 0) return std::strcmp(own + n, name) == 0;
  return false;
}

bool VekMathAttrList::IsOn(const char* name) const {
  const VekMathAttrString* found = GetAttribute<VekMathAttrString>(name);
  return found && found->GetValue() != 0;
}

int VekMathAttrList::GetInteger(const char* name, int otherwise) const {
  const VekMathAttrIntegerValue* found = GetAttribute<VekMathAttrIntegerValue>(name);
  return found ? found->GetValue() : otherwise;
}

double VekMathAttrList::GetDouble(const char* name, double otherwise) const {
  const VekMathAttrDoubleValue* found = GetAttribute<VekMathAttrDoubleValue>(name);
  return found ? found->GetValue() : otherwise;
}
