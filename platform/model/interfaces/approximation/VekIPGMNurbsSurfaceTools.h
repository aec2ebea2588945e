/*
 * Edits the knots, degrees and parametrisation of a NURBS surface, in one parameter direction or
 * in both. Functions ending in U or V act on one direction; those without a suffix take or return
 * values for both. The editing calls return a VekNurbsToolsInfo, and queries deliver their values
 * through references.
 */
#pragma once

#include "VekIPGMGeoOperator.h"
#include "VekNurbsToolsInfo.h"

class VekCurve;
class VekKnotVector;
class VekSurface;

// The protected interface of VekNurbsSurfaceTools, whose header describes each operation.
class PELMORA_EXPORT VekIPGMNurbsSurfaceTools : public VekIPGMGeoOperator {
 public:
  virtual VekNurbsToolsInfo SetTolerance(double tolerance) = 0;
  virtual VekNurbsToolsInfo SetMaxDegree(int degree) = 0;
  virtual VekNurbsToolsInfo GetDegree(int& u, int& v) = 0;
  virtual VekNurbsToolsInfo GetNumberOfKnots(int& u, int& v) = 0;
  // In each direction the number of knots, counted with multiplicity, is the number of control
  // points plus the degree plus one: 6 points of degree 3 need 10 knots.
  virtual VekNurbsToolsInfo GetNumberOfControlPoints(int& u, int& v) = 0;
  virtual VekNurbsToolsInfo GetKnotU(int rank, double& value) = 0;
  virtual VekNurbsToolsInfo GetKnotV(int rank, double& value) = 0;
  virtual VekNurbsToolsInfo LocateKnotU(double value, int& rank) = 0;
  virtual VekNurbsToolsInfo LocateKnotV(double value, int& rank) = 0;
  // A surface has a net of control points, so one more knot in U adds a whole row: a net of 6 by 4
  // becomes 7 by 4, from 24 points to 28.
  virtual VekNurbsToolsInfo KnotInsertionU(double value, int multiplicity = 0) = 0;
  virtual VekNurbsToolsInfo KnotInsertionV(double value, int multiplicity = 0) = 0;
  virtual VekNurbsToolsInfo MultipleKnotInsertionU(int count, const double* values, const int* multiplicities) = 0;
  virtual VekNurbsToolsInfo MultipleKnotInsertionV(int count, const double* values, const int* multiplicities) = 0;
  // Ranks in U and V are independent. A rank found with LocateKnotU means nothing in V and can be
  // out of date after an insertion or removal in U.
  virtual VekNurbsToolsInfo KnotRemovalU(int rank) = 0;
  virtual VekNurbsToolsInfo KnotRemovalV(int rank) = 0;
  virtual VekNurbsToolsInfo KnotReplaceU(int rank, double value, int left, int right) = 0;
  virtual VekNurbsToolsInfo KnotReplaceV(int rank, double value, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeParametrization(const VekSurface* other, int leftU, int rightU, int leftV,
                                                  int rightV) = 0;
  // One direction takes its model from a curve, whereas the call for both directions needs a
  // surface.
  virtual VekNurbsToolsInfo ImposeParametrizationU(const VekCurve* other, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeParametrizationV(const VekCurve* other, int left, int right) = 0;
  virtual VekNurbsToolsInfo ChangeKnotVectorU(const VekKnotVector* knots, int left, int right) = 0;
  virtual VekNurbsToolsInfo ChangeKnotVectorV(const VekKnotVector* knots, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeMultiplicityU(int rank, int multiplicity) = 0;
  virtual VekNurbsToolsInfo ImposeMultiplicityV(int rank, int multiplicity) = 0;
  // The limits are ordered by direction, both of U and then both of V, not as two corners. All are
  // doubles, so the compiler does not notice a swap.
  virtual VekNurbsToolsInfo ActiveSplit(double lowU, double highU, double lowV, double highV) = 0;
  virtual VekNurbsToolsInfo ActiveSplitU(double low, double high) = 0;
  virtual VekNurbsToolsInfo ActiveSplitV(double low, double high) = 0;
  virtual VekNurbsToolsInfo InvertU() = 0;
  virtual VekNurbsToolsInfo InvertV() = 0;
  // After the exchange, what was asked for in U has to be asked for in V, including degrees,
  // counts and ranks.
  virtual VekNurbsToolsInfo ExchangeUV() = 0;
  virtual VekNurbsToolsInfo ImposeDegree(int u, int v, int leftU, int rightU, int leftV, int rightV) = 0;
  virtual VekNurbsToolsInfo ImposeDegreeU(int degree, int left, int right) = 0;
  virtual VekNurbsToolsInfo ImposeDegreeV(int degree, int left, int right) = 0;
  virtual VekSurface* GetResultSurface() = 0;
  virtual VekNurbsToolsInfo GetStatus() = 0;
  virtual VekNurbsToolsInfo ComputeDeformation(double& distance, double& u, double& v) = 0;
  virtual VekNurbsToolsInfo CheckKnots() = 0;
  virtual VekSurface* CreateSurface() = 0;
};

inline constexpr GUID IID_VekIPGMNurbsSurfaceTools = VekMakeInterfaceId("VekIPGMNurbsSurfaceTools");
