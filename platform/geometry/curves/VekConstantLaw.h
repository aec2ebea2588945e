/*
 * Declares a law that has the same value at all its parameters, with copying, scaling and storage
 * built on the base class.
 */
#pragma once

#include "VekLaw.h"

// One value over an interval.
class PELMORA_EXPORT VekConstantLaw : public VekLaw {
 public:
  static constexpr unsigned kType = 0x12000002;
  int IsATypeOf(unsigned type) const override { return type == kType || VekLaw::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekConstantLaw"; }
  static VekGeometry* Read(VekGeometryReader& in);
  VekConstantLaw(VekGeoFactory* holder, double start, double end, double value);
  double GetValue() const { return value_; }
  VekLaw* CopyInto(VekGeoFactory* factory) const override;
  void ScaleValues(double f) override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  std::vector<std::unique_ptr<VekMathFunctionX>> CreateArcs() const override;

 private:
  // Finite when set by the constructor or ScaleValues; Read assigns it directly, after
  // construction.
  double value_;
};
