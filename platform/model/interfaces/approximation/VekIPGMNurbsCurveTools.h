/*
 * Edits the knots, degree and parametrisation of a NURBS curve step by step. The editing calls and
 * most queries return a VekNurbsToolsInfo, while the values asked for come back through
 * references. ComputeDeformation reports a distance and a parameter, which lets a caller judge the
 * edits before taking the curve.
 */
#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekNurbsToolsInfo.h"

class VekCurve;
class VekKnotVector;

// The protected interface of VekNurbsCurveTools, whose header describes each operation.
class PELMORA_EXPORT VekIPGMNurbsCurveTools : public VekIPGMGeoOperator {
 public:
  virtual VekNurbsToolsInfo SetTolerance(double tolerance) = 0;
  virtual VekNurbsToolsInfo SetMaxDegree(int degree) = 0;
  virtual VekNurbsToolsInfo GetDegree(int& degree) = 0;
  virtual VekNurbsToolsInfo GetNumberOfKnots(int& count) = 0;
  virtual VekNurbsToolsInfo GetNumberOfControlPoints(int& count) = 0;
  virtual VekNurbsToolsInfo GetKnot(int rank, double& value) = 0;
  virtual VekNurbsToolsInfo LocateKnot(double value, int& rank) = 0;
  // The default multiplicity is bound to the static type of the pointer, so an override that
  // declares another default does not change calls made through this interface.
  virtual VekNurbsToolsInfo KnotInsertion(double value, int multiplicity = 0) = 0;
  virtual VekNurbsToolsInfo MultipleKnotInsertion(int count, const double* values, const int* multiplicities) = 0;
  // A rank is a position among the knots; after an insertion or removal, look it up again with
  // LocateKnot.
  virtual VekNurbsToolsInfo KnotRemoval(int rank) = 0;
  virtual VekNurbsToolsInfo KnotReplace(int rank, double value, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeParametrization(const VekCurve* other, int left, int right) = 0;
  virtual VekNurbsToolsInfo ChangeKnotVector(const VekKnotVector* knots, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeMultiplicity(int rank, int multiplicity) = 0;
  virtual VekNurbsToolsInfo ActiveSplit(double low, double high) = 0;
  virtual VekNurbsToolsInfo Invert() = 0;
  // Raising a degree, say from 3 to 5, can keep the shape exactly; lowering it in general cannot.
  virtual VekNurbsToolsInfo ImposeDegree(int degree, int left, int right) = 0;
  virtual VekCurve* GetResultCurve() = 0;
  virtual VekNurbsToolsInfo GetStatus() = 0;
  virtual VekNurbsToolsInfo ComputeDeformation(double& distance, double& param) = 0;
  virtual VekNurbsToolsInfo CheckKnots() = 0;
  virtual VekCurve* CreateCurve() = 0;
};

inline constexpr GUID IID_VekIPGMNurbsCurveTools = VekMakeInterfaceId("VekIPGMNurbsCurveTools");
