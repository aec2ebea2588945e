#include "VekIPGMBendOperatorImpl.h"
#include "VekIPGMBoxUVFrom3DLoopImpl.h"
#include "VekIPGMCombiViewPCrvImpl.h"
#include "VekIPGMPLineOnMultiSurfaceImpl.h"
#include "VekIPGMRollLinesComputationImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIPGMBendOperatorImpl::Record(), &VekIPGMBoxUVFrom3DLoopImpl::Record(), &VekIPGMCombiViewPCrvImpl::Record(),
    &VekIPGMPLineOnMultiSurfaceImpl::Record(), &VekIPGMRollLinesComputationImpl::Record()};
