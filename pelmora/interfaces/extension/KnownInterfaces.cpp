#include "VekIPGMDesextrapolatorImpl.h"
#include "VekIPGMExtrapolCurveImpl.h"
#include "VekIPGMExtrapolMultiSurfaceImpl.h"
#include "VekIPGMExtrapolSurfaceImpl.h"
#include "VekIPGMMaxOffsetImpl.h"
#include "VekIPGMOffsetOperatorImpl.h"
#include "VekIPGMTwistAnalysisImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIPGMDesextrapolatorImpl::Record(),
                                                                   &VekIPGMExtrapolCurveImpl::Record(),
                                                                   &VekIPGMExtrapolMultiSurfaceImpl::Record(),
                                                                   &VekIPGMExtrapolSurfaceImpl::Record(),
                                                                   &VekIPGMMaxOffsetImpl::Record(),
                                                                   &VekIPGMOffsetOperatorImpl::Record(),
                                                                   &VekIPGMTwistAnalysisImpl::Record()};
