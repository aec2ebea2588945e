#pragma once

#include <vector>

#include "VekCurve.h"
#include "VekGeometryUse.h"

class VekMathTransformation1D;
class VekMathTransformation2D;
class VekMathVector2D;
class VekSurLimits;
class VekSurParam;

// A curve on a surface: (u, v) functions of the parameter on a support. As a curve it is the image in space, so that
// every curve operator works on it; the functions whose names end in UV work with (u, v).
class PELMORA_EXPORT VekPCurve : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3700003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }

  ~VekPCurve() override;

  VekSurface* GetSurface() const { return surface_; }  // the support
  // Surface parameters come with their patches and the support's reference. Pass null for values that are not wanted.
  virtual void EvalUV(const VekCrvParam& param, VekCrvEvalCommand command, VekSurParam* p,
                      VekMathVector2D* d1 = nullptr, VekMathVector2D* d2 = nullptr,
                      VekMathVector2D* d3 = nullptr) const;
  void GetSurParam(const VekCrvParam& param, VekSurParam& p) const;
  VekSurParam GetSurParam(const VekCrvParam& param) const;
  // The u and v functions, of the global parameter or of an arc's local value; lifetimes as for the functions in space.
  virtual void GetEquationUV(const VekMathFunctionX*& u, const VekMathFunctionX*& v) const;
  virtual void GetArcEquationUV(int arc, const VekMathFunctionX*& u, const VekMathFunctionX*& v) const;
  // The range of surface parameters that the curve covers.
  virtual void GetBoxUV(const VekCrvLimits& limits, VekSurLimits& box) const;
  VekSurLimits GetBoxUV(const VekCrvLimits& limits) const;
  virtual void GetArcBoxUV(int arc, VekSurLimits& box) const;
  // Finds the curve parameter of a surface parameter. Returns 0 when it is not on the curve, 1 found, 2 found at the
  // closing point of a closed curve, with the parameter of the low end.
  virtual int InvertSurParam(const VekSurParam& p, VekCrvParam& param) const;
  // The same curve without a support, when its kind is exact (lines and circles, iso curves); else null.
  virtual VekCurve* Create3DCurve(VekGeoFactory* factory) const;
  // The p-curve of the same kind on another surface whose parameters are the transform of the support's; `paramMap` is
  // the change of the curve parameters. Null when the kind cannot follow.
  virtual VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                                       const VekMathTransformation2D& transformation,
                                       VekMathTransformation1D& paramMap) const;

  int HasMathCurve() const override;
  unsigned GetChangeCounter() const override;  // counts the support's changes, too
  VekPCurve* GetPCurve(const VekSurface* support = nullptr) const override;
  void VisitReferences(VekReferenceVisitor& visitor) const override;
  void FindKinks(int arc, int order, double low, double high, std::vector<double>& kinks) const override;
  int GetContinuityInArcs() const override;
  int GetContinuityAcrossArcs() const override;
  // The places in [low, high] (global) where the curve crosses a line of its support at which derivatives may jump, in
  // increasing order: borders of patches, mostly.
  virtual int FindPatchCrossings(double low, double high, std::vector<double>& params) const;

 protected:
  VekPCurve(VekGeoFactory* holder, VekSurface* surface);  // a null support raises VekGeometricObjectsInputError
  explicit VekPCurve(VekSurface* former);                 // of a removed curve, which holds its support no more

  // As EvalLocal, EvalInterval and CreateEquations, with rows of u and v.
  virtual void EvalLocalUV(int arc, double local, int orders, double* rows) const = 0;
  virtual void EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const = 0;
  virtual void ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const;
  // Not called for kinds that override GetEquationUV and GetArcEquationUV.
  virtual std::unique_ptr<VekCurveEquations> CreateEquationsUV() const;
  // The functions of origin + u * a + v * b in closed form, for supports that are planes; null when the kind has none.
  virtual std::unique_ptr<VekCurveEquations> CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                               const VekMathVector& b) const;

  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  std::unique_ptr<VekCurveEquations> CreateEquations() const override;
  void DefinitionChanged();  // hides the base's, which it calls
  // When the image is a line or circle run through at constant speed, its math form, from one evaluation.
  VekMathCurve* CreateMathLineOrCircle(bool isLine) const;
  // The support's plane with the vectors that one parameter unit counts for; 0 when it is no plane.
  int GetPlaneFrame(VekMathPoint& origin, VekMathVector& a, VekMathVector& b) const;

  VekGeometryUse<VekSurface> surface_;

 private:
  // Moves a parameter on a patch border to the side that the curve comes from, at the end of an arc.
  void StayInPatch(int arc, double local, double du, double dv, VekSurParam& place) const;
  VekPublished<VekCurveEquations> equationsUV_;
};
