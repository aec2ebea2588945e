#pragma once

#include "PelmoraExport.h"

// Marks a guarded stretch for traces: a run whose failure deletes the operator and passes the same error on.
//
//   OzmTkCompatCtx context;
//   try { op->Run(); } catch (...) { delete op; context.Rethrow(); }
class PELMORA_EXPORT OzmTkCompatCtx {
 public:
  OzmTkCompatCtx() noexcept;
  ~OzmTkCompatCtx();
  OzmTkCompatCtx(const OzmTkCompatCtx&) = delete;
  OzmTkCompatCtx& operator=(const OzmTkCompatCtx&) = delete;
  [[noreturn]] void Rethrow();  // inside a handler: the same exception object goes on
  static int Depth() noexcept;  // guarded stretches open in this thread
};
