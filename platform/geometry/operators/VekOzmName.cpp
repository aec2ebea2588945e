/*
 * Tests two bits of the mode separately, with a space only between two parts; with neither bit set
 * the name is empty.
 */
#include "VekOzmName.h"

#include <string>

#include "VekGeometry.h"
#include "VekOzmOutput.h"

void VekOzmName(const VekGeometry* geometry, VekOzmOutput& out, int mode) {
  if (!geometry) {
    out << "NULL";
    return;
  }
  std::string name = (mode & 1) != 0 ? geometry->IsA() : "";
  if ((mode & 2) != 0) name.append(name.empty() ? "" : " ").append(std::to_string(geometry->GetPersistentTag()));
  out << name;
}
