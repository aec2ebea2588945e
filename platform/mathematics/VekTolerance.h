#pragma once

#include "PelmoraExport.h"
#include "VekPooled.h"

using VekOzmScaleCategory = int;  // 0 none (counts as 3), 3 nominal; 1, 2, 4, 5 = 1e-4, 1e-2, 1e2, 1e4

class VekTolerance;
// Raises the error of an invalid tolerance.
[[noreturn]] PELMORA_EXPORT void VekToleranceError(const VekTolerance&);

// The thresholds of a model, by role, all derived once from the model scale s. Lengths already hold the scale: never
// multiply one by s again. Immutable; copies are equal in use. A scale that is not finite and positive leaves the
// object in the error state, in which every reading raises VekToleranceError.
class PELMORA_EXPORT VekTolerance : public VekPooled {
 public:
  explicit VekTolerance(double scale = 1.0);

  double Scale() const { return Read(scale_); }
  double SquareScale() const { return Read(scale_ * scale_); }
  double Resolution() const { return Read(resolution_); }  // two model points closer than this are one: 1e-3 s
  double SquareResolution() const { return Read(resolution_ * resolution_); }
  double Epsg() const { return Read(epsg_); }  // any other small length or parameter difference: 1e-6 s
  double SquareEpsg() const { return Read(epsg_ * epsg_); }
  double MinLength() const { return Read(minLength_); }  // a floor that only avoids a division by zero: 1e-10 s
  double SquareMinLength() const { return Read(minLength_ * minLength_); }
  double ModelSize() const { return Read(modelSize_); }   // the largest length of a model: 1e6 s
  double RelativeEpsilon() const { return Read(1e-12); }  // factor of relative tests; the square of Epsg/s
  double SquareRelativeEpsilon() const { return Read(1e-24); }
  double NoiseEpsilon() const { return Read(1e-15); }  // turns a magnitude into the numerical noise on it
  double LengthFactor() const { return Read(1e-6); }   // for what the caller multiplies by the scale itself
  double AngleEpsilon() const { return Read(1e-6); }   // a sine, cosine or angle that counts as zero
  double SquareAngleEpsilon() const { return Read(1e-12); }
  double AngularTolerance() const { return Read(1e-3); }  // radians: exactly tangent, see VekSmoothEdge.h
  double UpperAngle() const { return Read(3.14159265358979323846 / 360); }  // from there on an edge is a corner
  int IsScaleNeeded() const { return Read(scale_) != 1.0; }
  int GetErrorCount() const { return errorCount_; }

  // Any scale outside the five fixed ones gets the next free number from 6 on, for the life of the process.
  static VekOzmScaleCategory ConvertScaleToScaleCategory(double scale);

 private:
  double Read(double value) const {
    if (errorCount_ > 0) [[unlikely]]
      VekToleranceError(*this);
    return value;
  }
  double scale_, resolution_, epsg_, minLength_, modelSize_;
  int errorCount_;
};

PELMORA_EXPORT const VekTolerance& VekGetDefaultTolerance();  // scale 1, never deleted
// The tolerance with exactly the scale of the category; never deleted.
PELMORA_EXPORT const VekTolerance* GetIsolatedScaledVekTolerance(VekOzmScaleCategory category);
// 1 when the scale is not exactly 1: solvers then get the scale option and the tolerance.
inline int VekTolerance_IsScaleNeeded(const VekTolerance& tolerance) { return tolerance.IsScaleNeeded(); }
