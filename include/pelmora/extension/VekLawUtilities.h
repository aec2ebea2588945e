#pragma once

#include "VekPGMLawUtilities.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;

// Makes laws from other laws and from tables. New laws belong to the factory and take over the scale option of the
// (first) law they come from; given laws stay as they are. Without a result, as for laws that don't fit, calls return
// null.
class PELMORA_EXPORT VekLawUtilities : public VekPGMLawUtilities {
 public:
  explicit VekLawUtilities(VekGeoFactory* factory) : factory_(factory) {}
  VekLawUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : factory_(factory), configuration_(configuration) {}

  // Returns the parts before and after t in a new array; at an end, within the tolerance, null and a copy of the law.
  VekLaw** SplitALaw(double t, const VekLaw* law, double tolerance) override;
  double SplitALawDefaultParameterTolerance(int exponent, const VekLaw* law) override;
  // `values`: n, or two for each piece when the law may jump between pieces.
  VekCompositeLaw* CreatePiecewiseLinearLaw(int n, const double* params, const double* values,
                                            int discontinuous) override;
  VekCompositeLaw* CreatePiecewiseConstantLaw(int n, const double* params, const double* values) override;
  // Returns a periodic spline through the points of a law, without its ends if asked; null when end values differ.
  VekSplineLaw* CreateClosedSplineLaw(VekSplineLaw* law, int dropEnds) override;
  VekSplineLaw* CreateClosedSplineLaw1(double* const limits, int n, double* params, double* values, double paramTol,
                                       double valueTol) override;
  // Makes two laws anew so that they join smoothly at the seam, where the first one starts and the second one ends.
  // `keepSeamPoint`: the seam keeps the value of the first; else a spline through all other points gives it.
  void CreateLawAcrossClosure(VekLaw* const laws[2], int keepSeamPoint, VekLaw** results) override;
  VekLaw* InvertALaw(const VekLaw* law) override;  // backwards over the same interval
  // The curve (u(t), v(t)) in the parameter plane of a surface; u = t without a law for it.
  VekPCurveEquation* VisualizeALaw(const VekLaw* v, const VekSurface* surface, const VekLaw* u) override;
  VekCompositeLaw* ConvertToCompositeLaw(int n, const VekLaw** laws) override;  // one after the other
  // The law itself when its functions can be written, else one with polynomials within the tolerance.
  VekLaw* Stream(const VekLaw* law, const VekOzmStream* stream, double tolerance,
                 unsigned char firstOnUnitInterval) override;
  VekCompositeLaw* CheapApproximate(VekLaw* law) override;    // by polynomials, quick to evaluate
  VekLaw* AddLaw(const VekLaw* a, const VekLaw* b) override;  // over the same interval
  VekLaw* SquareLaw(const VekLaw* law) override;
  void DumpLaw(const VekLaw* law) override;
  void SetScaleOption(VekLaw* law, int valueExponent, int paramExponent, int mark) override;
  int GetScaleOption(VekLaw* law, int& valueExponent, int& paramExponent, int& mark) override;  // 0: none

 private:
  double GetParamTolerance(const VekLaw& law) const;
  template <class Law>
  Law* WithOptionOf(const VekLaw& model, Law* law) const;

  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
};
