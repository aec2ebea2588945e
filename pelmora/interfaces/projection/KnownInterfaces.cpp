#include "VekIOzmProjectionCrvSurImpl.h"
#include "VekIOzmProjectionPtCrvImpl.h"
#include "VekIPGMCanonicalProjectionCrvSurImpl.h"
#include "VekIPGMLayDownCrvSurImpl.h"
#include "VekIPGMListOfProjectionCrvSurImpl.h"
#include "VekIPGMProjectionCrvSurImpl.h"
#include "VekIPGMProjectionPtCrvImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {&VekIOzmProjectionCrvSurImpl::Record(),
                                                                   &VekIOzmProjectionPtCrvImpl::Record(),
                                                                   &VekIPGMCanonicalProjectionCrvSurImpl::Record(),
                                                                   &VekIPGMLayDownCrvSurImpl::Record(),
                                                                   &VekIPGMListOfProjectionCrvSurImpl::Record(),
                                                                   &VekIPGMProjectionCrvSurImpl::Record(),
                                                                   &VekIPGMProjectionPtCrvImpl::Record()};
