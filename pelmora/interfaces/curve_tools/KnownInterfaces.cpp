#include "VekIPGMBendOperatorImpl.h"
#include "VekIPGMBoxUVFrom3DLoopImpl.h"
#include "VekIPGMCombiViewPCrvImpl.h"
#include "VekIPGMPLineOnMultiSurfaceImpl.h"
#include "VekIPGMRollLinesComputationImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIPGMBendOperatorImpl::Record(), &VekIPGMBoxUVFrom3DLoopImpl::Record(), &VekIPGMCombiViewPCrvImpl::Record(),
    &VekIPGMPLineOnMultiSurfaceImpl::Record(), &VekIPGMRollLinesComputationImpl::Record()};
