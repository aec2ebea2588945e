#include "VekIOzmMathNurbsCurveToolsImpl.h"
#include "VekIOzmMathNurbsSurfaceToolsImpl.h"
#include "VekIPGMFrFApproxCurveImpl.h"
#include "VekIPGMFrFApproxSurfaceImpl.h"
#include "VekIPGMNurbsCurveToolsImpl.h"
#include "VekIPGMNurbsQualityImpl.h"
#include "VekIPGMNurbsSurfaceToolsImpl.h"
#include "VekIPGMSurfacesGridConcatenateImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmMathNurbsCurveToolsImpl::Record(), &VekIOzmMathNurbsSurfaceToolsImpl::Record(),
    &VekIOzmNurbsCurveToolsImpl::Record(),     &VekIOzmNurbsSurfaceToolsImpl::Record(),
    &VekIPGMFrFApproxCurveImpl::Record(),      &VekIPGMFrFApproxSurfaceImpl::Record(),
    &VekIPGMNurbsCurveToolsImpl::Record(),     &VekIPGMNurbsQualityImpl::Record(),
    &VekIPGMNurbsSurfaceToolsImpl::Record(),   &VekIPGMSurfacesGridConcatenateImpl::Record()};
