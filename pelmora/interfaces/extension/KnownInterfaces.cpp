#include "VekIPGMDesextrapolatorImpl.h"
#include "VekIPGMExtrapolCurveImpl.h"
#include "VekIPGMExtrapolMultiSurfaceImpl.h"
#include "VekIPGMExtrapolSurfaceImpl.h"
#include "VekIPGMMaxOffsetImpl.h"
#include "VekIPGMOffsetOperatorImpl.h"
#include "VekIPGMTwistAnalysisImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIPGMDesextrapolatorImpl::Record(),
                                                                   &VekIPGMExtrapolCurveImpl::Record(),
                                                                   &VekIPGMExtrapolMultiSurfaceImpl::Record(),
                                                                   &VekIPGMExtrapolSurfaceImpl::Record(),
                                                                   &VekIPGMMaxOffsetImpl::Record(),
                                                                   &VekIPGMOffsetOperatorImpl::Record(),
                                                                   &VekIPGMTwistAnalysisImpl::Record()};
