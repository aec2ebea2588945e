#pragma once

#include "PelmoraExport.h"

class VekError;

// Reports a null pointer where an object was needed, and returns. The caller then returns its neutral result.
[[gnu::cold]] PELMORA_EXPORT void VekOzmnull() noexcept;
// Marks an anomaly that the code after it handles: counts it, traces it and returns.
[[gnu::cold]] PELMORA_EXPORT void vekozmerror() noexcept;
[[gnu::cold]] PELMORA_EXPORT void vekozmerrordebugoneshotormore(int& marker) noexcept;  // traces once a marker
// Returns the number of null pointers and anomalies reported in this process.
PELMORA_EXPORT int VekOzmGetFaultCount() noexcept;
// Throws the error with this source position.
[[noreturn]] PELMORA_EXPORT void VekOzmThrowFunction(VekError* error, const char* file, int line);
