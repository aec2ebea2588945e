/*
 * Declares the interface for editing the knots, degree and parametrization of a surface, in one
 * direction or in both. The editing and query calls are pure virtual, so a derived class holds the
 * edited state. They report their outcome as an Info, while queried values come back through
 * reference arguments. Existing knots are edited by rank, which LocateKnotU and LocateKnotV find
 * from a value.
 */
#pragma once

#include "VekNurbsToolsInfo.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekCurve;
class VekKnotVector;
class VekSurface;

// Edits a copy of a NURBS surface, and makes a new surface from it when run: see VekNurbsCurveTools. Calls that end in
// U or V work along that direction. Created by VekCreateNurbsSurfaceTools (pelmora/factories/ApproximationFactories.h).
class PELMORA_EXPORT VekNurbsSurfaceTools : public VekGeoOperator {
 public:
  using Info = VekNurbsToolsInfo;
  explicit VekNurbsSurfaceTools(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual Info SetTolerance(double tolerance) = 0;
  virtual Info SetMaxDegree(int degree) = 0;
  virtual Info GetDegree(int& u, int& v) = 0;
  virtual Info GetNumberOfKnots(int& u, int& v) = 0;
  // Along each direction this is the sum of the knot multiplicities minus the degree minus 1, with
  // end knots counted degree + 1 times: degree 3 with multiplicities 4, 1, 4 gives 9 - 3 - 1 = 5.
  virtual Info GetNumberOfControlPoints(int& u, int& v) = 0;
  virtual Info GetKnotU(int rank, double& value) = 0;
  virtual Info GetKnotV(int rank, double& value) = 0;
  // Look a rank up again after an edit that adds or removes knots, since the knots behind it may
  // have shifted.
  virtual Info LocateKnotU(double value, int& rank) = 0;
  virtual Info LocateKnotV(double value, int& rank) = 0;

  virtual Info KnotInsertionU(double value, int multiplicity = 0) = 0;
  virtual Info KnotInsertionV(double value, int multiplicity = 0) = 0;
  virtual Info MultipleKnotInsertionU(int count, const double* values, const int* multiplicities) = 0;
  virtual Info MultipleKnotInsertionV(int count, const double* values, const int* multiplicities) = 0;
  // Inserting a knot can leave the shape exactly as it is; removing one in general cannot, as
  // fewer control points must describe it.
  virtual Info KnotRemovalU(int rank) = 0;
  virtual Info KnotRemovalV(int rank) = 0;
  virtual Info KnotReplaceU(int rank, double value, int left, int right) = 0;
  virtual Info KnotReplaceV(int rank, double value, int left, int right) = 0;
  // Edits both directions, or neither.
  virtual Info ImposeParametrization(const VekSurface* other, int leftU, int rightU, int leftV, int rightV) = 0;
  // Separate calls for U and V do not carry the both-or-neither promise of the joint call, so
  // check the Info of each.
  virtual Info ImposeParametrizationU(const VekCurve* other, int left, int right) = 0;
  virtual Info ImposeParametrizationV(const VekCurve* other, int left, int right) = 0;
  virtual Info ChangeKnotVectorU(const VekKnotVector* knots, int left, int right) = 0;
  virtual Info ChangeKnotVectorV(const VekKnotVector* knots, int left, int right) = 0;
  // At a knot of multiplicity m, degree d guarantees d - m continuous derivatives: degree 3 with
  // multiplicity 2 leaves one.
  virtual Info ImposeMultiplicityU(int rank, int multiplicity) = 0;
  virtual Info ImposeMultiplicityV(int rank, int multiplicity) = 0;
  virtual Info ActiveSplit(double lowU, double highU, double lowV, double highV) = 0;
  virtual Info ActiveSplitU(double low, double high) = 0;
  virtual Info ActiveSplitV(double low, double high) = 0;
  virtual Info InvertU() = 0;
  virtual Info InvertV() = 0;
  virtual Info ExchangeUV() = 0;
  virtual Info ImposeDegree(int u, int v, int leftU, int rightU, int leftV, int rightV) = 0;
  virtual Info ImposeDegreeU(int degree, int left, int right) = 0;
  virtual Info ImposeDegreeV(int degree, int left, int right) = 0;

  virtual VekSurface* GetResultSurface() = 0;
  virtual Info GetStatus() = 0;
  virtual Info ComputeDeformation(double& distance, double& u, double& v) = 0;
  virtual Info CheckKnots() = 0;
  virtual VekSurface* CreateSurface() = 0;
};
