#pragma once

#include "VekMathNurbsBipar.h"

class VekError;
class VekFrFNurbsMultiForm;

// The editing operations. Only KnotRemoval, ReduceMultiplicities, DecreaseDegree, ChangeKnotVector and
// SetOneControlPoint change the shape; all others keep every point within 1e-13 of the size.
class PELMORA_EXPORT VekFrFNurbsBipar : public VekMathNurbsBipar {
 public:
  using VekMathNurbsBipar::VekMathNurbsBipar;
  // The forms are curves along `direction`; `other` is the knot vector across them.
  VekFrFNurbsBipar(const VekFrFNurbsMultiForm& forms, const VekKnotVector& other, int direction,
                   const VekTolerance& tolerance);

  // Inserts a knot. An existing one gets this multiplicity, unless its own is higher.
  void KnotInsertion(double value, int multiplicity, int direction);
  void KnotInsertionU(double value, int multiplicity) { KnotInsertion(value, multiplicity, 1); }
  void KnotInsertionV(double value, int multiplicity) { KnotInsertion(value, multiplicity, 2); }
  void MultipleKnotInsertion(const double* values, const int* multiplicities, int n, int direction, double tol = 0.);
  // Removes up to `times` copies while the surface stays within the tolerance; returns how many were removed.
  int KnotRemoval(double value, int times, int direction);
  int KnotRemovalU(double value, int times) { return KnotRemoval(value, times, 1); }
  int KnotRemovalV(double value, int times) { return KnotRemoval(value, times, 2); }
  void IncreaseDegree(int by, int direction);
  void IncreaseDegreeU(int by) { IncreaseDegree(by, 1); }
  void IncreaseDegreeV(int by) { IncreaseDegree(by, 2); }
  // Best approximation that keeps the borders and their derivatives up to the orders `left` and `right` (0 to 2).
  void DecreaseDegreeU(int by, int left, int right);
  void DecreaseDegreeV(int by, int left, int right);
  void ChangeKnotVector(const VekKnotVector& knots, int direction, int left, int right, VekError** error = nullptr);
  // Always removes the knots, by least squares; callers must measure the change. One count for each distinct knot.
  void ReduceMultiplicities(const int* removedPerKnot, int direction);

  // Cuts the surface at every inner knot of multiplicity above degree - 2, and nowhere else. In the array of pieces, u
  // runs fastest. The caller deletes the array (delete[]); the surfaces belong to the factory.
  VekNurbsSurface** ConvertToC2NurbsSurfaces(VekGeoFactory* factory, int& n) const;
  // Cuts where the continuity is too low: mode 0 parametric, mode 2 geometric with tolerances for gap and angle or
  // curvature at the borders (tol1, tol2). The arrays get the 1-based ranks of the cut knots. Returns 0.
  int ConvertToContinuousNurbsBipares(int orderU, int orderV, int mode, int smoothU, int smoothV, const double tol1[2],
                                      const double tol2[2], double internal, VekFrFNurbsBipar**& pieces, int& nU,
                                      int& nV, int*& cutsU, int*& cutsV) const;
  int ConvertToContinuousNurbsBipares(int order, VekFrFNurbsBipar**& pieces, int& nU, int& nV, int*& cutsU, int*& cutsV,
                                      int option) const;
  // Replaces the definition of a surface in place.
  void SetGlobalNurbsSurface(VekNurbsSurface* surface, int option) const;
  // Does the same for an extension: the old part keeps parameters, patch numbers, and curves and locks on it.
  void ExtrapolANurbsSurface(VekNurbsSurface* surface) const;

 private:
  void DecreaseDegree(int by, int left, int right, int direction);
};
