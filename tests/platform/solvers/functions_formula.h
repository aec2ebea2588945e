#pragma once

#include <functional>

#include "VekMathFunctionX.h"
#include "VekMathInterval.h"

// A function given by its formula, that offers as much as it is told to and counts how often it is asked.
class Formula : public VekMathFunctionX {
 public:
  enum Offer { ValueOnly, Slopes, SupersetRule };
  using Jet = std::function<void(double, double*)>;  // value, slope, second derivative
  Formula(Jet jet, Offer offer) : jet_(std::move(jet)), offer_(offer) {}
  const char* IsA() const override { return "Formula"; }
  bool IsOption(int o) const override {
    return offer_ == ValueOnly ? (o & ~1) == 0 : offer_ == Slopes ? (o & ~7) == 0 : (o & 7) == 7;
  }
  using VekMathFunctionX::Eval;
  double Eval(const double& t) const override {
    double jet[3];
    return ++count, jet_(t, jet), jet[0];
  }
  void Eval(const double& t, int options, double* f, double* df, double* d2f) const override {
    if (offer_ == ValueOnly) return VekMathFunctionX::Eval(t, options, f, df, d2f);
    double jet[3];
    ++count, jet_(t, jet);
    if (options & 1 && f) *f = jet[0];
    if (options & 2 && df) *df = jet[1];
    if (options & 4 && d2f) *d2f = jet[2];
  }
  VekMathFunctionX* Duplicate() const override { return new Formula(jet_, offer_); }
  mutable int count = 0;

 private:
  Jet jet_;
  Offer offer_;
};
