#include "VekIPGMCanonicalProjectionCrvSurImpl.h"
#include "VekIPGMLayDownCrvSurImpl.h"
#include "VekIPGMListOfProjectionCrvSurImpl.h"
#include "VekIPGMProjectionCrvSurImpl.h"
#include "VekIPGMProjectionPtCrvImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIOzmProjectionCrvSurImpl::Record(),
                                                                   &VekIOzmProjectionPtCrvImpl::Record(),
                                                                   &VekIPGMCanonicalProjectionCrvSurImpl::Record(),
                                                                   &VekIPGMLayDownCrvSurImpl::Record(),
                                                                   &VekIPGMListOfProjectionCrvSurImpl::Record(),
                                                                   &VekIPGMProjectionCrvSurImpl::Record(),
                                                                   &VekIPGMProjectionPtCrvImpl::Record()};
