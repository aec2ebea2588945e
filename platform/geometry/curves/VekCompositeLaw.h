#pragma once

#include "VekLaw.h"

// Pieces that follow one another, each a function of its local value. It owns copies of them.
class PELMORA_EXPORT VekCompositeLaw : public VekLaw {
 public:
  static constexpr unsigned kType = 0x11000002;
  int IsATypeOf(unsigned type) const override { return type == kType || VekLaw::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekCompositeLaw"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekCompositeLaw(VekGeoFactory* holder, int pieces, const double* params, const VekMathFunctionX* const* functions);
  ~VekCompositeLaw() override;
  VekLaw* CopyInto(VekGeoFactory* factory) const override;
  void ScaleParams(double f) override;
  void ScaleValues(double f) override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  std::vector<std::unique_ptr<VekMathFunctionX>> CreateArcs() const override;

 private:
  std::vector<std::unique_ptr<VekMathFunctionX>> pieces_;  // as given; scalings come on top
  double valueScale_ = 1, paramScale_ = 1;
};
