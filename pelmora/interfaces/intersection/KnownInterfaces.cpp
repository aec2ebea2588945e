#include "VekIPGMAutoIntersectionPCrvImpl.h"
#include "VekIPGMGeoOctreeSolverImpl.h"
#include "VekIPGMIntersectionCrvCrvImpl.h"
#include "VekIPGMIntersectionCrvSurImpl.h"
#include "VekIPGMIntersectionMultiSurfaceImpl.h"
#include "VekIPGMIntersectionPCrvPCrvImpl.h"
#include "VekIPGMIntersectionSurSurImpl.h"
#include "VekIPGMIntersectionTriSurImpl.h"
#include "VekIPGMOrientationLoopImpl.h"
#include "VekIPGMPositionPtLoopImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmIntersectionCrvCrvImpl::Record(),   &VekIOzmIntersectionCrvSurImpl::Record(),
    &VekIOzmIntersectionSurSurImpl::Record(),   &VekIPGMAutoIntersectionPCrvImpl::Record(),
    &VekIPGMGeoOctreeSolverImpl::Record(),      &VekIPGMIntersectionCrvCrvImpl::Record(),
    &VekIPGMIntersectionCrvSurImpl::Record(),   &VekIPGMIntersectionMultiSurfaceImpl::Record(),
    &VekIPGMIntersectionPCrvPCrvImpl::Record(), &VekIPGMIntersectionSurSurImpl::Record(),
    &VekIPGMIntersectionTriSurImpl::Record(),   &VekIPGMOrientationLoopImpl::Record(),
    &VekIPGMPositionPtLoopImpl::Record()};
