#pragma once

#include "VekCrvSide.h"

class VekGenericFillet;

// Lengthens a surface of circular sections in place, without its supports: the tracks of its contacts and centres go on
// smoothly and end straight, as far as the sections stay circles of one radius. An end that cannot continue as far as
// requested is marked exhausted, and later requests do not change it.
class VekGenericFilletExtrapolator {
 public:
  explicit VekGenericFilletExtrapolator(VekGenericFillet& fillet) : fillet_(fillet) {}
  // Both go on to a value of the parameter beyond the surface. False when the surface did not grow.
  bool ExtrapolateU(VekCrvSide side, double target);
  bool ExtrapolateV(double target);

 private:
  VekGenericFillet& fillet_;
};
