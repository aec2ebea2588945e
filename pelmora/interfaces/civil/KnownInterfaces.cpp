#include "VekIPGMApproxCivilCurveImpl.h"
#include "VekIPGMApproxClothoideImpl.h"
#include "VekIPGMCivilCurveRecognizerImpl.h"
#include "VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIPGMApproxCivilCurveImpl::Record(), &VekIPGMApproxClothoideImpl::Record(),
    &VekIPGMCivilCurveRecognizerImpl::Record(), &VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl::Record()};
