#include "VekIOzmReflectCurveImpl.h"
#include "VekIPGMExtractTangentAlongDirImpl.h"
#include "VekIPGMReflectCurveImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIOzmReflectCurveImpl::Record(),
                                                                   &VekIPGMExtractTangentAlongDirImpl::Record(),
                                                                   &VekIPGMReflectCurveImpl::Record()};
