#pragma once

#include <new>
#include <utility>

#include "PelmoraExport.h"
#include "VekError.h"

// The error for a failed allocation; made ahead of need, so that it never allocates.
PELMORA_EXPORT VekError* VekMakeNoMoreMemoryError() noexcept;

// Runs the body and returns null, or the error that it threw; the caller owns a reference. A failed allocation becomes
// a VekOzmNoMoreMemoryError; exceptions of other kinds pass through.
template <class F>
VekError* VekGuard(F&& body) {
  try {
    body();
    return nullptr;
  } catch (VekError::ThrowSmartPtr& caught) {
    return caught.Detach();
  } catch (VekError* error) {
    return error;
  } catch (const std::bad_alloc&) {
    return VekMakeNoMoreMemoryError();
  }
}

// The same for an attempt that may fail: returns whether it raised no error. One that ends the run is passed on.
template <class F>
bool VekTry(F&& body) {
  VekError* error = VekGuard(std::forward<F>(body));
  if (!error) return true;
  if (VekEndsTheRun(error)) error->raise();
  Flush(error);
  return false;
}
