#pragma once

#include "VekIPGMGeoOperator.h"

class VekPGMGeoFace;

// The protected interface of VekGeoOctreeSolver, whose header says what each operation does.
class PELMORA_EXPORT VekIPGMGeoOctreeSolver : public VekIPGMGeoOperator {
 public:
  virtual int CreateGeoFaces(VekPGMGeoFace**& faces) = 0;
};

inline constexpr GUID IID_VekIPGMGeoOctreeSolver = VekMakeInterfaceId("VekIPGMGeoOctreeSolver");
