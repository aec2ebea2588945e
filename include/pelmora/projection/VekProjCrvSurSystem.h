#pragma once

#include <climits>
#include <memory>

#include "VekMathImplicitSystem.h"

class VekMathFunctionX;
class VekMathFunctionXY;
class VekMathInterval;
class VekMeantShape;
class VekSteadyTangents;
class VekSurLimits;

// The equations of a curve C(t) projected on a surface S(u, v), for a march in (u, v, t). S(u, v) is the foot of a
// perpendicular from C(t): (C - S) * Su = 0 and (C - S) * Sv = 0.
//
// Where the surface stands still, as in a corner of equal control points, Su or Sv vanishes, and any place there would
// be a solution. Their directions take their place in such patches.
//
// Borrows the coordinate functions. Created by VekCreateProjCrvSurSystem or VekCreateDirProjCrvSurSystem
// (pelmora/factories/ProjectionFactories.h).
class PELMORA_EXPORT VekProjCrvSurSystem : public VekMathImplicitSystem {
 public:
  VekProjCrvSurSystem(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                      const VekMathFunctionXY* z, const VekMathFunctionX* cx, const VekMathFunctionX* cy,
                      const VekMathFunctionX* cz, const VekTolerance& tolerance);

  using VekMathImplicitSystem::Eval;
  using VekMathImplicitSystem::IsNull;
  void Eval(const double* x, double* f) override;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override;
  bool IsNull(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) override;
  // Refuses a step where the curve runs ahead of its image, unless the tangents at x1 and x2 fit a single bend between
  // them. The march then tries half the length, and so steps over no bend.
  bool ValidateNextPoint(const double* x1, const double* x2, const double* T1, const double* T2) override;

  // The two directions across the direction of projection; null for a projection along the normal.
  virtual const double* GetFirstOrthogonal() const { return nullptr; }
  virtual const double* GetSecondOrthogonal() const { return nullptr; }
  // The directions of tangents that vanish; null where none do.
  virtual const VekSteadyTangents* GetSteadyTangents() const { return nullptr; }
  // Bounds of both equations over a box: low and high of the first, low and high of the second.
  virtual void EvalIntervals(const VekMathIntervalND& box, double out[4]) const;
  void SetNullTolerance(double epsilon) { squareNull_ = epsilon * epsilon; }
  // Scales the unknowns: an unknown of 1 is this much of the parameter. Choose units that are about equally long in
  // space; marches then turn as the curves do. Powers of two keep all digits.
  void SetUnits(const double units[3]);
  // Evaluates only the patches that these limits of the surface touch: beyond them the outermost ones go on, also over
  // a fold. For the systems that the factory functions make of geometry.
  void SetPatches(const VekSurLimits& limits);
  // Evaluates the exact shape in place of the imported surface, in these systems. Null: the surface.
  void SetShape(const std::shared_ptr<const VekMeantShape>& shape) { shape_ = shape; }

 protected:
  // The surface with its derivatives u, v, uu, uv, vv, and the curve with its first one.
  struct Places {
    double s[6][3] = {}, c[2][3] = {};
    // Of another surface, which has the direction of the tangent along u or v where that vanishes.
    double steady[2][6][3] = {};
    bool isSteady[2] = {false, false};
  };
  // At parameters, up to an order on the surface; the slope of the curve when asked for.
  virtual void EvalPlaces(double u, double v, double w, int order, bool slope, Places& at) const;
  bool IsComplete() const;  // reports missing functions
  VekMathInterval GetParams(const VekMathIntervalND& box, int k) const;

  const VekMathFunctionXY* s_[3];
  const VekMathFunctionX* c_[3];
  double squareNull_;
  double units_[3] = {1, 1, 1};
  int firstPatch_[2] = {INT_MIN, INT_MIN}, lastPatch_[2] = {INT_MAX, INT_MAX};
  std::shared_ptr<const VekMeantShape> shape_;

 private:
  bool RunsAhead(const double* x, const double* tangent) const;
  const bool reducesSteps_;
};

// The same for a projection along a direction D: (C - S) * A = 0 and (C - S) * B = 0, with A and B orthogonal to D.
class PELMORA_EXPORT VekDirProjCrvSurSystem : public VekProjCrvSurSystem {
 public:
  VekDirProjCrvSurSystem(VekSoftwareConfiguration* configuration, const double direction[3], const VekMathFunctionXY* x,
                         const VekMathFunctionXY* y, const VekMathFunctionXY* z, const VekMathFunctionX* cx,
                         const VekMathFunctionX* cy, const VekMathFunctionX* cz, const VekTolerance& tolerance);

  using VekProjCrvSurSystem::Eval;
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override;
  const double* GetFirstOrthogonal() const override { return orthogonal_[0]; }
  const double* GetSecondOrthogonal() const override { return orthogonal_[1]; }
  void EvalIntervals(const VekMathIntervalND& box, double out[4]) const override;

 private:
  double orthogonal_[2][3];
};
