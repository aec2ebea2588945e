#pragma once

#include <source_location>

#include "pelmora/framework/VekGeoOpeInternError.h"

#ifdef __cpp_lib_source_location  // not every compiler of a host has it
// Throws a VekGeoOpeInternError with the parameters of its text and the source position of the caller.
[[noreturn, gnu::cold]] PELMORA_EXPORT void VekRaiseIntern(
    unsigned code, const char* p1 = nullptr, const char* p2 = nullptr, const char* p3 = nullptr,
    std::source_location position = std::source_location::current());
#endif
