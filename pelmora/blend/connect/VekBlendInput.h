#pragma once

#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekIntersectionSign.h"

class VekConnectSmoothBoundaryData;
struct VekConnectEdge;
class VekConnectSupport;
class VekConnectTool;
class VekEdgeCurve;
class VekGeoFactory;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;

using VekSmoothBoundaries = std::vector<std::unique_ptr<VekConnectSmoothBoundaryData>>;

// The input of a computer, given by its driver. All borrowed.
struct VekBlendInput {
  VekGeoFactory* factory;
  VekSoftwareConfiguration* configuration;
  const VekConnectSupport* supports;  // as many as the kind has
  const VekConnectTool* tool;
  // The caller's starts: all unknowns, or the parameters of the supports alone.
  const VekMathSetOfPointsND* inits = nullptr;
  VekIntersectionSign sign = VekIntersectionSignUnset;  // the sense in which tracks run
  const VekEdgeCurve* commonEdge = nullptr;             // where two surfaces meet: the blend beside it is wanted
  VekCrvParam onCommonEdge = {};
  bool onlyCommonEdge = false;            // no other start counts
  const VekConnectEdge* edges = nullptr;  // one for each support that is a curve
  const VekSmoothBoundaries* boundaries = nullptr;
  VekCrvLimits spineLimits = {};        // of the curve along which a size varies; empty: its own
  VekCrvLimits secondSpineLimits = {};  // of the other one, when there are two
  bool relaxDomain = false;             // starts may lie outside the limits, when there are none inside
};
