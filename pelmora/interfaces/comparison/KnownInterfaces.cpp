#include "VekIOzmConfusionPtOnCrvPtOnCrvImpl.h"
#include "VekIOzmConfusionPtOnSurPtOnSurImpl.h"
#include "VekIPGMConfusionCrvCrvImpl.h"
#include "VekIPGMConfusionPtOnCrvPtOnCrvImpl.h"
#include "VekIPGMConfusionPtOnSurPtOnSurImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfCurvesImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfSurfacesImpl.h"
#include "VekIPGMCurveAffineSupportImpl.h"
#include "VekIPGMDeviationLnCrvImpl.h"
#include "VekIPGMEdgeCurveComputationImpl.h"
#include "VekIPGMExtractSameTangentImpl.h"
#include "VekIPGMIdenticalSurSurImpl.h"
#include "VekIPGMSurfaceClosureImpl.h"
#include "VekIPGMTryConfusionCrvCrvImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmConfusionPtOnCrvPtOnCrvImpl::Record(),
    &VekIOzmConfusionPtOnSurPtOnSurImpl::Record(),
    &VekIOzmEdgeCurveComputationImpl::Record(),
    &VekIPGMConfusionCrvCrvImpl::Record(),
    &VekIPGMConfusionPtOnCrvPtOnCrvImpl::Record(),
    &VekIPGMConfusionPtOnSurPtOnSurImpl::Record(),
    &VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl::Record(),
    &VekIPGMConnectCheckerInterfaceOfCurvesImpl::Record(),
    &VekIPGMConnectCheckerInterfaceOfSurfacesImpl::Record(),
    &VekIPGMCurveAffineSupportImpl::Record(),
    &VekIPGMDeviationLnCrvImpl::Record(),
    &VekIPGMEdgeCurveComputationImpl::Record(),
    &VekIPGMExtractSameTangentImpl::Record(),
    &VekIPGMIdenticalSurSurImpl::Record(),
    &VekIPGMSurfaceClosureImpl::Record(),
    &VekIPGMTryConfusionCrvCrvImpl::Record()};
