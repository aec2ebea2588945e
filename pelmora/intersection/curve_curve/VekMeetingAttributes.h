#pragma once

#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrTolObject.h"
#include "VekTolerance.h"

// What a search for the places is told where a squared distance has its minima: how near they must be, and the scale of
// the model.
struct VekMeetingAttributes {
  VekMeetingAttributes(double distance, const VekTolerance& tolerance)
      : limit("LimitValue", distance * distance), model(tolerance), list(&limit) {
    if (!tolerance.IsScaleNeeded()) return;
    list.AddAttribute(scale), list.AddAttribute(model);
  }
  VekMeetingAttributes(const VekMeetingAttributes&) = delete;
  VekMeetingAttributes& operator=(const VekMeetingAttributes&) = delete;

  VekMathAttrDoubleValue limit;
  VekMathAttrScaleOption scale{2, 1};
  VekMathAttrTolObject model;
  VekMathAttrList list;
};
