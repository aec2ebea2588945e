/*
 * Presents one coordinate of a profile piece as a function of one variable, so that equations can
 * be built on it. The calls all go to the profile's own evaluation, from which a single coordinate
 * is picked.
 */
#pragma once

#include "VekMathFunctionX.h"
#include "VekProfilePieces.h"

// One coordinate of a piece of a profile, as a function of the arc's local value.
class VekProfileCoordinateX : public VekMathFunctionX {
 public:
  VekProfileCoordinateX(const VekProfilePieces& profile, const VekProfilePieces::Piece& piece,
                        VekProfilePieces::Coordinate coordinate)
      : profile_(profile), piece_(piece), coordinate_(coordinate) {}
  const char* IsA() const override { return "VekProfileCoordinateX"; }
  // Combined evaluation stops at the second derivative; the third is had only through
  // EvalThirdDeriv.
  bool IsOption(int options) const override { return (options & ~VekEvalUpToSecond) == 0; }
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  using VekMathFunctionX::EvalSecondDeriv;
  using VekMathFunctionX::EvalThirdDeriv;
  double Eval(const double& t) const override { return Get(t, 0); }
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override;
  double EvalFirstDeriv(const double& t) const override { return Get(t, 1); }
  double EvalSecondDeriv(const double& t) const override { return Get(t, 2); }
  double EvalThirdDeriv(const double& t) const override { return Get(t, 3); }
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;
  VekMathFunctionX* Duplicate() const override { return new VekProfileCoordinateX(*this); }

 private:
  // The first index picks the coordinate and the second the derivative.
  double Get(double t, int order) const { return profile_.Eval(piece_, t, order)[coordinate_][order]; }

  // Profile and piece are held by reference, so both must outlive this object and its duplicates,
  // which refer to the same piece.
  const VekProfilePieces& profile_;
  const VekProfilePieces::Piece& piece_;
  VekProfilePieces::Coordinate coordinate_;
};
