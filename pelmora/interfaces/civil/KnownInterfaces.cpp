#include "VekIPGMApproxCivilCurveImpl.h"
#include "VekIPGMApproxClothoideImpl.h"
#include "VekIPGMCivilCurveRecognizerImpl.h"
#include "VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIPGMApproxCivilCurveImpl::Record(), &VekIPGMApproxClothoideImpl::Record(),
    &VekIPGMCivilCurveRecognizerImpl::Record(), &VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl::Record()};
