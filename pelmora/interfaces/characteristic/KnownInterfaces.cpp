#include "VekIOzmReflectCurveImpl.h"
#include "VekIPGMExtractTangentAlongDirImpl.h"
#include "VekIPGMReflectCurveImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIOzmReflectCurveImpl::Record(),
                                                                   &VekIPGMExtractTangentAlongDirImpl::Record(),
                                                                   &VekIPGMReflectCurveImpl::Record()};
