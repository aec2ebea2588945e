/*
 * Joins a grid of surfaces into fewer, larger NURBS surfaces where continuity and tolerances
 * allow. The setters choose the continuity and the permitted deformation, RunConcatenationCheck
 * examines the grid, and the results come back as an array with its two dimensions.
 */
#pragma once

#include "VekIPGMGeoOperator.h"

class VekMathTransformation2D;
class VekNurbsSurface;

// The protected interface of VekSurfacesGridConcatenate, whose header describes each operation.
class PELMORA_EXPORT VekIPGMSurfacesGridConcatenate : public VekIPGMGeoOperator {
 public:
  virtual void SetObjectiveContinuity(int order) = 0;
  virtual void SetKindOfContinuity(int kind) = 0;
  virtual void MakeNoShapeOptimization() = 0;
  virtual int RunConcatenationCheck() = 0;
  virtual double GetMinimumDeviationForC0Mode() const = 0;
  virtual double GetAngleThresholdForG1Concatenation() const = 0;
  virtual double GetMinimumDeviationForCnMode() const = 0;
  virtual void SetGlobalDeformationTolerance(double tolerance) = 0;
  virtual void SetGTolerance(double angle) = 0;
  virtual void SetNoReparametrization() = 0;
  virtual double GetGlobalDeformation() const = 0;
  virtual void GetResultingSurfaces(VekNurbsSurface**& surfaces, int& nU, int& nV) = 0;
  // A joined piece can cover several input surfaces, so the map is needed to relate parameters of
  // an input to those of its piece.
  virtual int GetSurfaceMapping(int i, int j, int& pieceU, int& pieceV, VekMathTransformation2D& map) const = 0;
};

inline constexpr GUID IID_VekIPGMSurfacesGridConcatenate = VekMakeInterfaceId("VekIPGMSurfacesGridConcatenate");
