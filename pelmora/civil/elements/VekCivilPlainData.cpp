/*
 * Answers whether an object is of a named class: each method compares the name with its own class
 * and otherwise asks its parent, so a query climbs the hierarchy until one matches.
 */
#include "pelmora/civil/VekCivilPlainData.h"

#include <cstring>

// A null name matches nothing here.
static bool IsNamed(const char* name, const char* own) { return name && std::strcmp(name, own) == 0; }

int VekCivilCanonicCurveData::IsAKindOf(const char* name) const {
  return IsNamed(name, "VekCivilCanonicCurveData") || VekCivilCurveDataImp::IsAKindOf(name);
}

int VekCivilVertCurveData::IsAKindOf(const char* name) const {
  return IsNamed(name, "VekCivilVertCurveData") || VekCivilCurveDataImp::IsAKindOf(name);
}

int VekParabola2Data::IsAKindOf(const char* name) const {
  return IsNamed(name, "VekParabola2Data") || VekCivilVertCurveData::IsAKindOf(name);
}

int VekCatenaryData::IsAKindOf(const char* name) const {
  return IsNamed(name, "VekCatenaryData") || VekCivilVertCurveData::IsAKindOf(name);
}
