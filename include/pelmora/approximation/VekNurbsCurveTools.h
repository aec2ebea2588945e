#pragma once

#include "VekNurbsToolsInfo.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekKnotVector;

// Edits a copy of a NURBS curve or p-NURBS; the first run creates a new curve from it. The input never changes. After
// later edits, call CreateCurve: further runs return 1.
//
// Ranks count distinct knots from 1. Some edits move the curve: `left` and `right` are the orders up to which they keep
// its derivatives at both ends. The curve stays at least C2 at inner knots. Inserting knots, raising the degree,
// cutting and inverting keep every point; ComputeDeformation measures the other edits.
//
// Each edit is a run of its own, so that it can be recorded, and passes the whole curve on: thousands of knots are best
// put in by one MultipleKnotInsertion. Created by VekCreateNurbsCurveTools
// (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekNurbsCurveTools : public VekGeoOperator {
 public:
  explicit VekNurbsCurveTools(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual VekNurbsToolsInfo SetTolerance(double tolerance) = 0;  // knots closer than this along the curve count as one
  virtual VekNurbsToolsInfo SetMaxDegree(int degree) = 0;        // 11 by default
  virtual VekNurbsToolsInfo GetDegree(int& degree) = 0;
  virtual VekNurbsToolsInfo GetNumberOfKnots(int& count) = 0;
  virtual VekNurbsToolsInfo GetNumberOfControlPoints(int& count) = 0;
  virtual VekNurbsToolsInfo GetKnot(int rank, double& value) = 0;
  virtual VekNurbsToolsInfo LocateKnot(double value, int& rank) = 0;  // rank 0 when there is none

  virtual VekNurbsToolsInfo KnotInsertion(double value, int multiplicity = 0) = 0;  // 0: as many times as C2 allows
  virtual VekNurbsToolsInfo MultipleKnotInsertion(int count, const double* values, const int* multiplicities) = 0;
  virtual VekNurbsToolsInfo KnotRemoval(int rank) = 0;
  virtual VekNurbsToolsInfo KnotReplace(int rank, double value, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeParametrization(const VekCurve* other, int left, int right) = 0;
  virtual VekNurbsToolsInfo ChangeKnotVector(const VekKnotVector* knots, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeMultiplicity(int rank, int multiplicity) = 0;
  virtual VekNurbsToolsInfo ActiveSplit(double low, double high) = 0;  // keeps the part between both values
  virtual VekNurbsToolsInfo Invert() = 0;
  virtual VekNurbsToolsInfo ImposeDegree(int degree, int left, int right) = 0;

  virtual VekCurve* GetResultCurve() = 0;  // created by the run
  virtual VekNurbsToolsInfo GetStatus() = 0;
  // The largest distance between the edited curve and the input, and the edited curve's parameter there.
  virtual VekNurbsToolsInfo ComputeDeformation(double& distance, double& param) = 0;
  virtual VekNurbsToolsInfo CheckKnots() = 0;
  virtual VekCurve* CreateCurve() = 0;  // creates another one at each call
};
