#pragma once

#include "VekOzmVirtual.h"

class VekCompositeLaw;
class VekLaw;
class VekOzmStream;
class VekPCurveEquation;
class VekSplineLaw;
class VekSurface;

// Operations on laws, implemented by the operator library. New laws belong to the factory of their models, new arrays
// to the caller.
class PELMORA_EXPORT VekPGMLawUtilities : public VekOzmVirtual {
 public:
  virtual VekLaw** SplitALaw(double t, const VekLaw* law, double tolerance) = 0;
  virtual double SplitALawDefaultParameterTolerance(int exponent, const VekLaw* law) = 0;
  virtual VekCompositeLaw* CreatePiecewiseLinearLaw(int n, const double* params, const double* values,
                                                    int discontinuous) = 0;
  virtual VekCompositeLaw* CreatePiecewiseConstantLaw(int n, const double* params, const double* values) = 0;
  virtual VekSplineLaw* CreateClosedSplineLaw(VekSplineLaw* law, int dropEnds) = 0;
  virtual VekSplineLaw* CreateClosedSplineLaw1(double* const limits, int n, double* params, double* values,
                                               double paramTol, double valueTol) = 0;
  virtual void CreateLawAcrossClosure(VekLaw* const laws[2], int keepSeamPoint, VekLaw** results) = 0;
  virtual VekLaw* InvertALaw(const VekLaw* law) = 0;
  virtual VekPCurveEquation* VisualizeALaw(const VekLaw* v, const VekSurface* surface, const VekLaw* u) = 0;
  virtual VekCompositeLaw* ConvertToCompositeLaw(int n, const VekLaw** laws) = 0;
  virtual VekLaw* Stream(const VekLaw* law, const VekOzmStream* stream, double tolerance,
                         unsigned char firstOnUnitInterval) = 0;
  virtual VekCompositeLaw* CheapApproximate(VekLaw* law) = 0;
  virtual VekLaw* AddLaw(const VekLaw* a, const VekLaw* b) = 0;
  virtual VekLaw* SquareLaw(const VekLaw* law) = 0;
  virtual void DumpLaw(const VekLaw* law) = 0;
  // Note the order: the exponent of the values comes first here, on the law itself it comes second.
  virtual void SetScaleOption(VekLaw* law, int valueExponent, int paramExponent, int mark) = 0;
  virtual int GetScaleOption(VekLaw* law, int& valueExponent, int& paramExponent, int& mark) = 0;
};
