/*
 * Holds an error back until a function's scope ends, where the destructor raises or flushes it,
 * and also counts nested guards per thread and throws fatal texts as errors.
 */
#include "VekReturnManager.h"

#include <cstdio>
#include <exception>
#include <utility>

#include "OzmTkCompatCtx.h"
#include "VekFatalError.h"
#include "VekInternalError.h"

VekReturnManager::VekReturnManager() noexcept : exceptionsAtStart_(std::uncaught_exceptions()) {}

VekReturnManager::~VekReturnManager() noexcept(false) {
  if (!error_) return;
  // Comparing with the count at construction lets a manager made during unwinding still raise its
  // own error. A second exception that leaves a destructor while the first one unwinds would end
  // the program.
  if (std::uncaught_exceptions() > exceptionsAtStart_)
    Discard();  // another error is already on its way
  else
    std::exchange(error_, nullptr)->raise();
}

void VekReturnManager::SetError(VekError* error) {
  if (error_)
    Flush(error);
  else
    error_ = error;
}
void VekReturnManager::SetErrorForNullPointer() { SetError(new VekInternalError(1, "NullPointer", "")); }
void VekReturnManager::Discard() noexcept { Flush(error_); }

namespace {
constinit thread_local int guardDepth = 0;
}
OzmTkCompatCtx::OzmTkCompatCtx() noexcept { ++guardDepth; }
OzmTkCompatCtx::~OzmTkCompatCtx() { --guardDepth; }
// Needs an exception that is being handled: without one, a bare throw calls std::terminate.
void OzmTkCompatCtx::Rethrow() { throw; }
int OzmTkCompatCtx::Depth() noexcept { return guardDepth; }

void VekFatalError(const char* text, const char* file, int line) {
  text = text ? text : "";
  std::fprintf(stderr, "%s (%s, line %d)\n", text, file ? file : "", line);
  auto* error = new VekInternalError(2, "FatalError", "");
  error->SetParameters(1, text);
  error->Throw(file, line);
}
