#pragma once

#include <cstddef>
#include <cstdint>

// Computes the checksum of container files (Castagnoli polynomial), continued from a former value.
uint32_t VekCrc32c(const void* data, size_t length, uint32_t former = 0) noexcept;
