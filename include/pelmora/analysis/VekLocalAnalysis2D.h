#pragma once

#include "pelmora/analysis/VekLocalAnalysis2DImpl.h"

// Computes how a surface bends at one place: fundamental forms, curvatures and their directions.
//
// Each quantity is computed at its first query, and kept until the place or the surface changes. The object is small
// and may be a local variable. The surface must outlive it. Use it in one thread at a time, since queries store their
// results. Created by VekCreateLocalAnalysis (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekLocalAnalysis2D : public VekOzmVirtual {
 public:
  VekLocalAnalysis2D(const VekSurface* surface, const VekSurParam& param)
      : VekLocalAnalysis2D(nullptr, surface, param) {}
  VekLocalAnalysis2D(VekSoftwareConfiguration* configuration, const VekSurface* surface, const VekSurParam& param);
  VekLocalAnalysis2D(const VekLocalAnalysis2D& other);  // copies the place, but no results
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
  // Curvatures are positive where the surface bends towards Su x Sv. At poles, the values right beside count.
  virtual void GetMinMaxCurvature(double& kmin, double& kmax);
  // The directions are unit vectors in (u, v) and in space. With equal curvatures, the first one runs along u.
  virtual void GetMinMaxCurvaturesAndDirections(double& kmin, double& kmax, VekMathVector2D& min2D,
                                                VekMathVector2D& max2D, VekMathVector& min3D, VekMathVector& max3D);
  // Returns the curvature of the normal section along du Su + dv Sv; a huge value when that vector vanishes.
  virtual double GetCurvatureAlongDirection(const double& du, const double& dv);
  // Projects a vector on the tangent plane: a Su + b Sv. Returns 1, or 0 and a = b = 0 when there is no tangent plane.
  virtual int ProjectVector(const VekMathVector& vector, double& a, double& b);
  virtual void ReservedSlot9() {}
  virtual int IsARegularParam();  // 1 where the surface has a normal
  virtual void SetParam(const VekSurParam& param);

 private:
  VekLocalAnalysis2DImpl work_;
};
