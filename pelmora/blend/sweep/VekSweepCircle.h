/*
 * Declares computers that march circular sections and pieces that make surfaces of them, one of
 * each for a fixed radius and one for a radius that follows a law. The computers give their base
 * class an equation and a reach, and the pieces give theirs the surface.
 */
#pragma once

#include "VekSweepComputer.h"
#include "VekSweepPiece.h"

class VekMathFunctionX;

// Marches circles that touch a surface and pass through a curve.
class VekSweepCircleComputer : public VekSweepComputer {
 public:
  // Public because the variable computer, which does not derive from this class, uses the second
  // one.
  static const VekBlendLayout kLayout, kVariableLayout;
  explicit VekSweepCircleComputer(const VekBlendInput& input);
  double GetReach() const override { return radius_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;

 private:
  const double radius_;
};

// The same with a radius that varies along another curve.
class VekVariableSweepCircleComputer : public VekSweepComputer {
 public:
  explicit VekVariableSweepCircleComputer(const VekBlendInput& input);
  double GetReach() const override { return reach_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;

 private:
  const VekMathFunctionX* const law_;
  // The largest radius of the law. It is not const, as it can be found only after the law is
  // added.
  double reach_;
};

class VekSweepCirclePiece : public VekSweepPiece {
 public:
  using VekSweepPiece::VekSweepPiece;

 protected:
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
};

class VekVariableSweepCirclePiece : public VekSweepCirclePiece {
 public:
  using VekSweepCirclePiece::VekSweepCirclePiece;

 protected:
  VekCurve* GetSpine() const override;
  VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) override;
};
