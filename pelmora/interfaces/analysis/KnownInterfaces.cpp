#include "VekIOzmLocalAnalysis1DImpl.h"
#include "VekIPGMLocalAnalysis2DImpl.h"
#include "VekIPGMLocalComparison2DImpl.h"
#include "VekIPGMMaxCurveCurvatureImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmLocalAnalysis1DImpl::Record(), &VekIOzmLocalAnalysis2DImpl::Record(), &VekIPGMLocalAnalysis2DImpl::Record(),
    &VekIPGMLocalComparison2DImpl::Record(), &VekIPGMMaxCurveCurvatureImpl::Record()};
