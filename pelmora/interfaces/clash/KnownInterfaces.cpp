#include "VekIPGMClash2DImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIPGMClash2DImpl::Record()};
