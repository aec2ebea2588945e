#include "VekIPGMChamferToolImpl.h"
#include "VekIPGMConnectImpl.h"
#include "VekIPGMConstantFilletToolImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIPGMChamferToolImpl::Record(), &VekIPGMConnectImpl::Record(), &VekIPGMConstantFilletToolImpl::Record()};
