#include "VekIPGMConvertCurveToCanonicImpl.h"
#include "VekIPGMCurveToCanonicImpl.h"
#include "VekIPGMProfileRecognizerImpl.h"
#include "VekIPGMSetOfPointsToCanonicImpl.h"
#include "VekIPGMSurfaceRecognizerImpl.h"
#include "VekIPGMSurfaceToCanonicImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmConvertCurveToCanonicImpl::Record(), &VekIPGMConvertCurveToCanonicImpl::Record(),
    &VekIPGMCurveToCanonicImpl::Record(),        &VekIPGMProfileRecognizerImpl::Record(),
    &VekIPGMSetOfPointsToCanonicImpl::Record(),  &VekIPGMSurfaceRecognizerImpl::Record(),
    &VekIPGMSurfaceToCanonicImpl::Record()};
