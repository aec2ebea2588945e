#include "VekIPGMCornerPCrvPCrvImpl.h"
#include "VekIPGMPConicsComputationImpl.h"
#include "VekIPGMTangentLinePtPCrvImpl.h"
#include "VekIPGMTriTangentPCrvImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIPGMCornerPCrvPCrvImpl::Record(), &VekIPGMPConicsComputationImpl::Record(),
    &VekIPGMTangentLinePtPCrvImpl::Record(), &VekIPGMTriTangentPCrvImpl::Record()};
