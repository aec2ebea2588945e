#pragma once

#include "VekIPGMGeoOperator.h"

class VekPGMGeoFace;

// The protected interface of VekGeoOctreeSolver, whose header describes each operation.
class PELMORA_EXPORT VekIPGMGeoOctreeSolver : public VekIPGMGeoOperator {
 public:
  virtual int CreateGeoFaces(VekPGMGeoFace**& faces) = 0;
};

inline constexpr GUID IID_VekIPGMGeoOctreeSolver = VekMakeInterfaceId("VekIPGMGeoOctreeSolver");
