#pragma once

#include "pelmora/analysis/VekLocalAnalysis2DImpl.h"

// How a surface bends at one place: fundamental forms, curvatures and their directions.
//
// Each quantity is computed when it is first asked for, and kept until the place changes; all share one evaluation of
// the derivatives. Cheap enough to be made on the stack wherever it is needed. The surface must outlive it. An object
// belongs to one thread at a time, since the queries fill it.
class PELMORA_EXPORT VekLocalAnalysis2D : public VekOzmVirtual {
 public:
  VekLocalAnalysis2D(const VekSurface* surface, const VekSurParam& param)
      : VekLocalAnalysis2D(nullptr, surface, param) {}
  VekLocalAnalysis2D(VekSoftwareConfiguration* configuration, const VekSurface* surface, const VekSurParam& param);
  VekLocalAnalysis2D(const VekLocalAnalysis2D& other);  // at the same place, with nothing computed
  VekLocalAnalysis2D& operator=(const VekLocalAnalysis2D&) = delete;
  ~VekLocalAnalysis2D() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void GetFirstFundamentalForm(double& E, double& F, double& G);
  // Raises VekMathInputError where the surface has no normal.
  virtual void GetSecondFundamentalForm(double& L, double& M, double& N);
  // Both curvatures are 0 where the surface has no normal.
  virtual double GetGaussianCurvature();
  virtual double GetMeanCurvature();
  // Positive where the surface bends towards Su x Sv. Where a border has shrunk to a point: the values right beside it.
  virtual void GetMinMaxCurvature(double& kmin, double& kmax);
  // The directions are unit vectors, of the parameter plane and of space. At an umbilic the first one runs along u.
  virtual void GetMinMaxCurvaturesAndDirections(double& kmin, double& kmax, VekMathVector2D& min2D,
                                                VekMathVector2D& max2D, VekMathVector& min3D, VekMathVector& max3D);
  // Returns the curvature of the normal section along du Su + dv Sv; a huge value when that vector vanishes.
  virtual double GetCurvatureAlongDirection(const double& du, const double& dv);
  // Finds a vector's part in the tangent plane, as a Su + b Sv. Returns 1, or 0 with a = b = 0 without such a plane.
  virtual int ProjectVector(const VekMathVector& vector, double& a, double& b);
  virtual void ReservedSlot9() {}
  virtual int IsARegularParam();  // 1 where the surface has a normal
  virtual void SetParam(const VekSurParam& param);

 private:
  VekLocalAnalysis2DImpl work_;
};
