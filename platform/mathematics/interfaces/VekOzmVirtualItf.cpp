#include "VekOzmVirtualItf.h"

#include <new>

VekOzmVirtualItf::~VekOzmVirtualItf() = default;

void* VekOzmVirtualItf::operator new(size_t size) noexcept { return ::operator new(size, std::nothrow); }

void VekOzmVirtualItf::operator delete(void* block) noexcept { ::operator delete(block); }
