#pragma once

#include "VekMathCleverInterpol.h"

class VekFunctionIntersectionSurSur;
class VekMathFunctionXY;
class VekPassedPatches;
class VekSurface;

// Interpolates the marched points of an intersection by arcs. An arc is accepted when its images on both surfaces
// coincide, and lie on the true curve.
class PELMORA_EXPORT VekSurSurInterpol : public VekMathCleverInterpol {
 public:
  VekSurSurInterpol(int dimension, VekSoftwareConfiguration* configuration, VekFunctionIntersectionSurSur* system,
                    const VekMathIntervalND& domain, double squareTol, double squareMaxDeviation,
                    const VekTolerance& tolerance);
  // For a curve that is the solution of another system on the same surfaces.
  VekSurSurInterpol(VekSoftwareConfiguration* configuration, VekMathImplicitSystem* system,
                    const VekMathFunctionXY* const equations[6], const VekMathIntervalND& domain, double squareTol,
                    double squareMaxDeviation, const VekTolerance& tolerance);

  // Makes fewer arcs: they may deviate from the surfaces by half the resolution instead of a hundredth.
  void SetQualityMode(unsigned char on);
  // Sets how far apart the surfaces themselves may be along a contact.
  void SetOwnGap(double gap) { ownGap_ = gap; }
  // Accepts any arc whose images coincide. Beside a contact the surfaces do so over a strip, in which the true curve is
  // uncertain.
  void SetFlat(bool isFlat) { isFlat_ = isFlat; }
  void SetSupports(VekSurface*, VekSurface*) {}  // their equations are known already

  int Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params, VekMathSetOfPointsND& values,
          VekMathSetOfPointsND& firstDerivs, VekMathSetOfPointsND& secondDerivs) override;
  bool GetInterpolationStatus() const { return isGood_; }  // of the last run
  // Returns whether the images of the arcs on both surfaces coincide within the larger threshold. Deviations along the
  // curve are ignored, since they look large at contacts.
  bool IsInterpolationOK(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                         const VekMathSetOfPointsND& firstDerivs, const VekMathSetOfPointsND& secondDerivs);

 protected:
  using VekMathCleverInterpol::GetSquare3DDistance;
  using VekMathCleverInterpol::Quality;
  double Quality(const double* X) override;
  void ComputeDataAtPoint(double* X, double* dX, double* d2X) override;
  void Get3DPosition(const double* X, VekMathPoint& point) override;
  void UpdateSamplingForQualityCheck(int n, const double* X0, const double* dX0, const double* d2X0, const double* X1,
                                     const double* dX1, const double* d2X1, double length,
                                     VekMathSetOfPointsND& samples) override;
  double GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2, unsigned char keep1,
                             unsigned char keep2) override;

 private:
  double GetSquareGap(const double* X) const;
  bool GetStep(const double jets[2][9], double* step) const;

  const VekMathFunctionXY* equations_[6];
  const bool isPlain_;  // the system is that of the two surfaces and no other
  const VekPassedPatches* const patches_;
  double ownGap_ = 0;
  bool isGood_ = true, isFlat_ = false;
};
