#include "VekIPGMClash2DImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIPGMClash2DImpl::Record()};
