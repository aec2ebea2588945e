/*
 * Adds to the distance tool interface an explicit function, computed for a given parallel connect
 * tool, and its removal. ComputeExplicitFunction hands numbers back through the caller's list and
 * returns nothing else.
 */
#pragma once

#include "VekIPGMDistanceTool.h"
#include "VekLists.h"

class VekGeoFactory;
class VekIPGMParallelConnectTool;
class VekSoftwareConfiguration;

// The protected interface of VekDistanceToolProtected, whose header describes each operation.
class PELMORA_EXPORT VekIPGMDistanceToolProtected : public VekIPGMDistanceTool {
 public:
  virtual void ComputeExplicitFunction(VekSoftwareConfiguration* configuration, VekGeoFactory* factory,
                                       VekIPGMParallelConnectTool* tool, VekRawColldouble& values) = 0;
  virtual void RemoveExpliFunction() = 0;
};

inline constexpr GUID IID_VekIPGMDistanceToolProtected = VekMakeInterfaceId("VekIPGMDistanceToolProtected");
