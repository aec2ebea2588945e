#include "VekMathFunctionGeneral.h"

#include <cstring>

#include "VekMathSmallArray.h"

bool VekMathFunctionGeneral::SameName(const char* a, const char* b) { return a && b && std::strcmp(a, b) == 0; }

bool VekMathFunctionGeneral::IsAKindOf(const char* name) const {
  return SameName(name, IsA()) || SameName(name, "VekMathFunctionGeneral");
}

bool VekMathFunctionGeneral::IsOption(int options) const { return (options & ~VekEvalValue) == 0; }

int VekMathFunctionGeneral::GetDirectComponents(int, const VekMathFunctionGeneral**) const { return 0; }

int VekMathFunctionGeneral::IsATypeOf(int) const { return 0; }

short VekMathFunctionGeneral::GetStreamDomainType(char* domain) const {
  if (domain) domain[0] = '\0';
  return 0;
}

void VekMathFunctionGeneral::Stream(VekMathStream& stream, const char*) const { StreamHead(stream, this, IsA()); }

bool VekMathFunctionGeneral::_IsStreamable(int, bool& answer) const { return answer = false; }

bool VekMathFunctionGeneral::IsStreamable(int version) const {
  bool answer = false;
  if (!_IsStreamable(version, answer) || !answer) return false;
  VekMathSmallArray<const VekMathFunctionGeneral*, 16> parts(GetDirectComponents(0, nullptr));
  GetDirectComponents(parts.Size(), parts.Data());
  for (const VekMathFunctionGeneral* part : parts)
    if (!part || !part->IsStreamable(version)) return false;
  return true;
}

int VekMathNativeOptions(const VekMathFunctionGeneral& f) {
  int native = 0;
  // Functions that accept a mask with the slope alone are queried for each order. The others are queried with all their
  // orders together.
  if (!f.IsOption(2) &&
      f.IsOption(0xFF))  // accepts everything, or every mask that contains its own orders: then a missing order shows
    for (int bit = 1; bit <= 128; bit <<= 1)
      if (!f.IsOption(0xFF & ~bit)) native |= bit;
  if (!native)
    for (int bit = 1; bit <= 128; bit <<= 1)
      if (f.IsOption(bit)) native |= bit;
  return native | 1;
}
