#pragma once

#include <atomic>

#include "VekMathAnalyticFunctionX.h"
#include "VekMathParts.h"

class VekMathImageTree;

// Pieces joined at bounds; piece i is a function of the local variable t - bounds[i]. At an inner bound the right piece
// is evaluated; outside, the end pieces continue. Copies the arrays and borrows the pieces. Images of whole pieces are
// kept: so an image over a long stretch costs no more than one over a short stretch.
class PELMORA_EXPORT VekMathPiecewiseX : public VekMathAnalyticFunctionX {
 public:
  VekMathPiecewiseX(int nbPieces, const double* bounds, const VekMathFunctionX* const* pieces);
  VekMathPiecewiseX(const VekMathPiecewiseX& other);
  ~VekMathPiecewiseX() override;
  const char* IsA() const override { return "VekMathPiecewiseX"; }
  bool IsAKindOf(const char* name) const override;
  int IsATypeOf(int kind) const override { return kind == VekMathKindPiecewise; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  void Stream(VekMathStream&, const char* label = "") const override;

  int GetNumberOfPieces() const { return parts_.Size(); }
  const VekMathFunctionX* GetPiece(int i, VekMathInterval& interval) const;  // from 0; null outside
  const double* GetBounds() const { return bounds_.Data(); }

  void EvalJet(double t, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& t, int order, VekMathInterval* jet) const override;
  VekMathFunctionX* Duplicate() const override;
  VekMathFunctionX* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval&, VekMathBernstein& out) const override;  // inside one piece only
  const VekTolerance& GetTolerance() const override;

 protected:
  VekMathPiecewiseX(int nbPieces, const double* bounds, const VekMathFunctionX* const* pieces, bool owned);

 private:
  int FindPiece(double t) const;
  void AddPart(int piece, double low, double high, int order, VekMathInterval* jet) const;
  const VekMathImageTree& GetImages() const;
  VekMathParts<VekMathFunctionX> parts_;
  VekMathSmallArray<double, 5> bounds_;                           // increasing, one more than pieces
  mutable std::atomic<const VekMathImageTree*> images_{nullptr};  // made on first use
};
