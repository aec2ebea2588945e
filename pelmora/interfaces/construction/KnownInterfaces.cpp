#include "VekIPGMCornerPCrvPCrvImpl.h"
#include "VekIPGMPConicsComputationImpl.h"
#include "VekIPGMTangentLinePtPCrvImpl.h"
#include "VekIPGMTriTangentPCrvImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIPGMCornerPCrvPCrvImpl::Record(), &VekIPGMPConicsComputationImpl::Record(),
    &VekIPGMTangentLinePtPCrvImpl::Record(), &VekIPGMTriTangentPCrvImpl::Record()};
