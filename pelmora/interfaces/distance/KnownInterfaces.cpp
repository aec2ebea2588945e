#include "VekIOzmDistanceMinCrvCrvImpl.h"
#include "VekIPGMDistanceCrvSurImpl.h"
#include "VekIPGMDistanceMinCrvCrvImpl.h"
#include "VekIPGMDistanceMinPtCrvImpl.h"
#include "VekIPGMDistanceMinPtSurImpl.h"
#include "VekIPGMDistanceSurSurImpl.h"
#include "VekIPGMInclusionPtCrvImpl.h"
#include "VekIPGMInclusionPtPCrvImpl.h"
#include "VekIPGMInclusionPtSurImpl.h"
#include "VekIPGMProjectionInDirectionPtSurImpl.h"
#include "VekIPGMProjectionPtSurImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIOzmDistanceMinCrvCrvImpl::Record(),
                                                                   &VekIOzmDistanceMinPtCrvImpl::Record(),
                                                                   &VekIOzmDistanceMinPtSurImpl::Record(),
                                                                   &VekIOzmInclusionPtCrvImpl::Record(),
                                                                   &VekIOzmInclusionPtSurImpl::Record(),
                                                                   &VekIOzmProjectionPtSurImpl::Record(),
                                                                   &VekIPGMDistanceCrvSurImpl::Record(),
                                                                   &VekIPGMDistanceMinCrvCrvImpl::Record(),
                                                                   &VekIPGMDistanceMinPtCrvImpl::Record(),
                                                                   &VekIPGMDistanceMinPtSurImpl::Record(),
                                                                   &VekIPGMDistanceSurSurImpl::Record(),
                                                                   &VekIPGMInclusionPtCrvImpl::Record(),
                                                                   &VekIPGMInclusionPtPCrvImpl::Record(),
                                                                   &VekIPGMInclusionPtSurImpl::Record(),
                                                                   &VekIPGMProjectionInDirectionPtSurImpl::Record(),
                                                                   &VekIPGMProjectionPtSurImpl::Record()};
