// The bodies that the civil interfaces have of their own.
#include <cstring>

#include "Vek2DCurveEvaluator.h"
#include "VekCivilCurveData.h"
#include "VekCivilCurveEvaluator.h"

Vek2DCurveEvaluator::~Vek2DCurveEvaluator() = default;
const char* Vek2DCurveEvaluator::IsA() const { return "Vek2DCurveEvaluator"; }
// IsA is virtual, so a derived object that overrides it answers to its own name through the first
// comparison and to this class's name through the second. The names of classes in between are not
// matched. Null gives 0.
int Vek2DCurveEvaluator::IsAKindOf(const char* name) const {
  return name && (std::strcmp(name, IsA()) == 0 || std::strcmp(name, "Vek2DCurveEvaluator") == 0);
}
// Both go through the virtual GetDomain, so a derived class with a single domain has to supply
// only that.
long Vek2DCurveEvaluator::GetCurDomain(double& low, double& high) const { return GetDomain(low, high); }
long Vek2DCurveEvaluator::GetMaxDomain(double& low, double& high) const { return GetDomain(low, high); }
int Vek2DCurveEvaluator::IsBuiltFromAccurate() const { return 0; }

VekCivilCurveEvaluator::~VekCivilCurveEvaluator() = default;

VekCivilCurveData::~VekCivilCurveData() = default;
int VekCivilCurveData::IsAKindOf(const char* name) const {
  return name && (std::strcmp(name, IsA()) == 0 || std::strcmp(name, "VekCivilCurveData") == 0);
}
const char* VekCivilCurveData::IsA() const { return "VekCivilCurveData"; }
