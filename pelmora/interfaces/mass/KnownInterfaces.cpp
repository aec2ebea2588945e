#include "VekCurveParameterizationImpls.h"
#include "VekIOzmDynMassProperties1DImpl.h"
#include "VekIPGMCrvLengthsImpl.h"
#include "VekIPGMDynMassProperties1DImpl.h"
#include "VekIPGMMassProperties1DImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmCurveCurvilinearParameterizationImpl::Record(),
    &VekIOzmCurveUserParameterizationImpl::Record(),
    &VekIOzmDynMassProperties1DImpl::Record(),
    &VekIPGMCrvLengthsImpl::Record(),
    &VekIPGMCurveCurvilinearParameterizationImpl::Record(),
    &VekIPGMCurveUserParameterizationImpl::Record(),
    &VekIPGMDynMassProperties1DImpl::Record(),
    &VekIPGMMassProperties1DImpl::Record()};
