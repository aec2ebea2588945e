/*
 * Exposes the operator that concatenates a grid of surfaces through
 * VekIPGMSurfacesGridConcatenate. Settings, the check and the result queries all go through To to
 * the operator member of the same name, and no state is declared here. Queries marked const in the
 * interface stay const in the wrapper.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMSurfacesGridConcatenate.h"
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

class VekIPGMSurfacesGridConcatenateImpl
    : public VekForwarding<VekIPGMSurfacesGridConcatenateImpl, VekIPGMSurfacesGridConcatenate,
                           IID_VekIPGMSurfacesGridConcatenate, VekSurfacesGridConcatenate, VekIPGMGeoOperatorImpl> {
 public:
  using VekForwarding::VekForwarding;

  void SetObjectiveContinuity(int order) override { To(&Op::SetObjectiveContinuity, order); }
  void SetKindOfContinuity(int kind) override { To(&Op::SetKindOfContinuity, kind); }
  void MakeNoShapeOptimization() override { To(&Op::MakeNoShapeOptimization); }
  int RunConcatenationCheck() override { return To(&Op::RunConcatenationCheck); }
  double GetMinimumDeviationForC0Mode() const override { return To(&Op::GetMinimumDeviationForC0Mode); }
  double GetAngleThresholdForG1Concatenation() const override { return To(&Op::GetAngleThresholdForG1Concatenation); }
  double GetMinimumDeviationForCnMode() const override { return To(&Op::GetMinimumDeviationForCnMode); }
  void SetGlobalDeformationTolerance(double tolerance) override { To(&Op::SetGlobalDeformationTolerance, tolerance); }
  void SetGTolerance(double angle) override { To(&Op::SetGTolerance, angle); }
  void SetNoReparametrization() override { To(&Op::SetNoReparametrization); }
  double GetGlobalDeformation() const override { return To(&Op::GetGlobalDeformation); }
  /* The table pointer is itself passed by reference, so the operator can make the caller's pointer
     refer to its table. Nothing is copied or freed here, and nU and nV are set the same way. */
  void GetResultingSurfaces(VekNurbsSurface**& surfaces, int& nU, int& nV) override {
    To(&Op::GetResultingSurfaces, surfaces, nU, nV);
  }
  /* The indices i and j go in. The piece indices and the transformation come out through
     references, apart from the returned int. */
  int GetSurfaceMapping(int i, int j, int& pieceU, int& pieceV, VekMathTransformation2D& map) const override {
    return To(&Op::GetSurfaceMapping, i, j, pieceU, pieceV, map);
  }
};
