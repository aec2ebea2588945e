#pragma once

#include "VekMathAttrDoubleValue.h"
#include "VekMathAttributeNames.h"
#include "VekSearchAttributes.h"

// The attributes of a search for the minima of a squared distance that are no larger than a distance given.
struct VekMeetingAttributes : VekSearchAttributes {
  VekMeetingAttributes(double distance, const VekTolerance& tolerance)
      : VekSearchAttributes(tolerance, 2), limit(AttrFunctionXLimitValue, distance * distance) {
    list.AddAttribute(limit);
  }
  VekMathAttrDoubleValue limit;
};
