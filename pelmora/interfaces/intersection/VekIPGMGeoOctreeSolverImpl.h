#pragma once

#include "VekForwarding.h"
#include "VekIPGMGeoOctreeSolver.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"

class VekIPGMGeoOctreeSolverImpl
    : public VekForwarding<VekIPGMGeoOctreeSolverImpl, VekIPGMGeoOctreeSolver, IID_VekIPGMGeoOctreeSolver,
                           VekGeoOctreeSolver, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  int CreateGeoFaces(VekPGMGeoFace**& faces) override { return To(&Op::CreateGeoFaces, faces); }
};
