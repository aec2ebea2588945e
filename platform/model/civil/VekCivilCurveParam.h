/*
 * Carries the kind of a quantity together with its number, without checking either.
 */
#pragma once

#include "VekCivilCurveDef.h"

// One given quantity of a civil curve.
class VekCivilCurveParam {
 public:
  VekCivilCurveParam(VekCivilCurveDef::ParamType type, double value) : type_(type), value_(value) {}
  VekCivilCurveDef::ParamType GetType() const { return type_; }
  double GetValue() const { return value_; }
  // Only the type decides: RADIUS with the value 0 is set, NONE with the value 5 is not.
  int IsValueSet() const { return type_ != VekCivilCurveDef::NONE; }

 private:
  VekCivilCurveDef::ParamType type_;
  double value_;
};
