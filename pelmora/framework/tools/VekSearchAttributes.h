#pragma once

#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekTolerance.h"

// The list of attributes for a search for roots or minima, which contains the scale of the model where that matters.
// `valuePower`: the power of length of the function's value. Attributes that are added must live as long as the list.
struct VekSearchAttributes {
  VekSearchAttributes(const VekTolerance& tolerance, int valuePower) : scale(valuePower, 1), model(tolerance) {
    if (tolerance.IsScaleNeeded()) list.AddAttribute(scale), list.AddAttribute(model);
  }
  VekSearchAttributes(const VekSearchAttributes&) = delete;
  VekSearchAttributes& operator=(const VekSearchAttributes&) = delete;

  VekMathAttrScaleOption scale;
  VekMathAttrTolObject model;
  VekMathAttrList list;
};
