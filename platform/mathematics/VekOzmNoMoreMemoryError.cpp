#include "VekOzmNoMoreMemoryError.h"

#include <new>
#include <string>

#include "VekGuard.h"
#include "VekPooled.h"

VekOzmNoMoreMemoryError::VekOzmNoMoreMemoryError(size_t bytes) : VekErrorClass(0x20001u) {
  SetParameters(1, std::to_string(bytes).c_str());
}

namespace {

// Made when the library is loaded, for the moment when not even an error can be allocated. Its own reference is never
// released, so it is never deleted.
VekOzmNoMoreMemoryError spare(0);

VekError* MakeError(size_t bytes) noexcept {
  try {
    return new VekOzmNoMoreMemoryError(bytes);
  } catch (const std::bad_alloc&) {
    spare.AddRef();
    return &spare;
  }
}

}  // namespace

VekError* VekMakeNoMoreMemoryError() noexcept { return MakeError(0); }
void VekThrowNoMoreMemory(size_t bytes) { MakeError(bytes)->Throw(__FILE__, __LINE__); }
