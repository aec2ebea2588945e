#pragma once

#include <cstddef>

// Memory for lists that grow to megabytes and last for one question only. Some of the pages that come back are kept for
// the next question: the system would clear each of them again. Any thread may give a page back.
constexpr size_t kVekPage = 8192;
void* VekTakePage();  // throws VekOzmNoMoreMemoryError; never returns null
void VekReturnPage(void* page) noexcept;
