#pragma once

#include "VekPGMLawUtilities.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;

// Creates laws from other laws and from tables. New laws belong to the factory, and copy the scale option of the
// (first) given law; given laws never change. Calls return null when there is no result, for example because laws do
// not fit together.
class PELMORA_EXPORT VekLawUtilities : public VekPGMLawUtilities {
 public:
  explicit VekLawUtilities(VekGeoFactory* factory) : factory_(factory) {}
  VekLawUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : factory_(factory), configuration_(configuration) {}

  // Returns the parts before and after t in a new array of the caller's; null and a copy for t at an end.
  VekLaw** SplitALaw(double t, const VekLaw* law, double tolerance) override;
  double SplitALawDefaultParameterTolerance(int exponent, const VekLaw* law) override;
  // `values`: n values, or two for each piece when the law may jump between pieces.
  VekCompositeLaw* CreatePiecewiseLinearLaw(int n, const double* params, const double* values,
                                            int discontinuous) override;
  VekCompositeLaw* CreatePiecewiseConstantLaw(int n, const double* params, const double* values) override;
  // A periodic spline through the points of a law, without its ends on request. Null when the end values differ.
  VekSplineLaw* CreateClosedSplineLaw(VekSplineLaw* law, int dropEnds) override;
  VekSplineLaw* CreateClosedSplineLaw1(double* const limits, int n, double* params, double* values, double paramTol,
                                       double valueTol) override;
  // Creates two new laws that join smoothly at the seam, where the first law starts and the second one ends.
  // `keepSeamPoint`: the seam keeps the value of the first law; else a spline through the others gives it.
  void CreateLawAcrossClosure(VekLaw* const laws[2], int keepSeamPoint, VekLaw** results) override;
  VekLaw* InvertALaw(const VekLaw* law) override;  // the same law run backwards over its interval
  // Creates the curve (u(t), v(t)) in the parameter plane of a surface. Without a law for u, u = t.
  VekPCurveEquation* VisualizeALaw(const VekLaw* v, const VekSurface* surface, const VekLaw* u) override;
  VekCompositeLaw* ConvertToCompositeLaw(int n, const VekLaw** laws) override;  // joins the laws one after the other
  // Returns the law itself if its functions can be written, else an approximation within the tolerance.
  VekLaw* Stream(const VekLaw* law, const VekOzmStream* stream, double tolerance,
                 unsigned char firstOnUnitInterval) override;
  VekCompositeLaw* CheapApproximate(VekLaw* law) override;    // by polynomials, which are quick to evaluate
  VekLaw* AddLaw(const VekLaw* a, const VekLaw* b) override;  // the sum of two laws over the same interval
  VekLaw* SquareLaw(const VekLaw* law) override;
  void DumpLaw(const VekLaw* law) override;
  void SetScaleOption(VekLaw* law, int valueExponent, int paramExponent, int mark) override;
  int GetScaleOption(VekLaw* law, int& valueExponent, int& paramExponent, int& mark) override;  // 0: none

 private:
  template <class Law>
  Law* WithOptionOf(const VekLaw& model, Law* law) const;

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
};
