#include "VekIOzmConvertCurveToCanonicImpl.h"
#include "VekIPGMConvertCurveToCanonicImpl.h"
#include "VekIPGMCurveToCanonicImpl.h"
#include "VekIPGMProfileRecognizerImpl.h"
#include "VekIPGMSetOfPointsToCanonicImpl.h"
#include "VekIPGMSurfaceRecognizerImpl.h"
#include "VekIPGMSurfaceToCanonicImpl.h"

// Known from the start, so that an identifier is found before anybody wrapped an object.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmConvertCurveToCanonicImpl::Record(), &VekIPGMConvertCurveToCanonicImpl::Record(),
    &VekIPGMCurveToCanonicImpl::Record(),        &VekIPGMProfileRecognizerImpl::Record(),
    &VekIPGMSetOfPointsToCanonicImpl::Record(),  &VekIPGMSurfaceRecognizerImpl::Record(),
    &VekIPGMSurfaceToCanonicImpl::Record()};
