#include "VekIOzmLocalAnalysis1DImpl.h"
#include "VekIOzmLocalAnalysis2DImpl.h"
#include "VekIPGMLocalAnalysis2DImpl.h"
#include "VekIPGMLocalComparison2DImpl.h"
#include "VekIPGMMaxCurveCurvatureImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmLocalAnalysis1DImpl::Record(), &VekIOzmLocalAnalysis2DImpl::Record(), &VekIPGMLocalAnalysis2DImpl::Record(),
    &VekIPGMLocalComparison2DImpl::Record(), &VekIPGMMaxCurveCurvatureImpl::Record()};
