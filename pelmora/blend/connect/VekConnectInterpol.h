#pragma once

#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekMathCleverInterpol.h"

class VekConnectEquation;

// Turns a marched track into section rows: from the unknowns and their tangent it completes each node to all columns of
// the kind's layout, with two derivatives, and lets the platform choose as few nodes as the accuracy allows.
//
// A kind whose sections are more than their contacts supplies the columns behind these, and what an interpolated row
// gets wrong of them.
class VekConnectInterpol : public VekMathCleverInterpol {
 public:
  // An arc is good when its contacts and what else is a length are right within `length`, and its tangents across the
  // blend within `angle` (radians).
  VekConnectInterpol(VekSoftwareConfiguration* configuration, const VekBlendLayout& layout, const VekBlendSides& sides,
                     VekConnectEquation* equation, const VekMathIntervalND& domain, double length, double angle,
                     const VekTolerance& tolerance);

  // Fails with kTooManyArcs only where arcs don't follow the track, or more would fill the memory.
  int Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params, VekMathSetOfPointsND& values,
          VekMathSetOfPointsND& firstDerivs, VekMathSetOfPointsND& secondDerivs) override;
  // Completes a row for others than the interpolation: X holds the unknowns, dX their tangent.
  void CompleteRow(double* X, double* dX, double* d2X) { ComputeDataAtPoint(X, dX, d2X); }
  // The same for contacts with a given motion, on the blend or beside it: the unknowns have both derivatives.
  void CompleteSection(double* X, double* dX, double* d2X);
  // The squared distance of the contacts, and of all other lengths in a row, from their values by its unknowns.
  double MeasureLengths(const double* X) const;
  const VekBlendLayout& GetLayout() const { return layout_; }
  const VekBlendSides& GetSides() const { return sides_; }

 protected:
  using VekMathCleverInterpol::Quality;
  // The kind's columns from the motion of the contacts and of the normals there.
  virtual void ComputeSection(const VekBlendMotion*, const VekBlendMotion*, double*, double*, double*) {}
  // Adds the squares of all other errors that are lengths: by default the residual of the equation, unless the kind's
  // columns give a better measure. `directions`, null at first, get those in which the section leaves its contacts
  // where it shall be tangent. `contacts`: the supports at the row's parameters.
  virtual void MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                              VekMathVector* directions) const;

  void ComputeDataAtPoint(double* X, double* dX, double* d2X) override;
  double Quality(const double* X) override;
  double GetSquareSpaceError(const double* X) override;
  double GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2, unsigned char keep1,
                             unsigned char keep2) override;
  void UpdateSamplingForQualityCheck(int n, const double* X0, const double* dX0, const double* d2X0, const double* X1,
                                     const double* dX1, const double* d2X1, double length,
                                     VekMathSetOfPointsND& samples) override;
  double GetSquareTransverseLength(const double* X) override;

  // 1 at the first point of the track, -1 at the last, 0 elsewhere.
  int GetEndSense(const double* X) const;

  const VekBlendLayout& layout_;
  const int contacts_;  // their number
  const VekBlendSides sides_;
  VekConnectEquation* const equation_;

 private:
  double MeasureLengths(const double* X, VekBlendContact* contacts, VekMathVector* directions) const;
  const double lengthPerAngle_;  // what an angle counts for beside a length
};
