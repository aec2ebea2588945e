#pragma once

#include "VekGeometryUse.h"

class VekCurve;
class VekLaw;
class VekSurface;

// How a fillet was made, from which it can be marched further. Kinds: 0 variable radius, 1 constant radius, 2
// tritangent, 3 circle between a spine and a second curve with two laws, 4 circle sweep, 6 variable radius with tangent
// laws, 7 constant chord, 8 variable chord, 9 hold curve. What a kind does not use is null or 0.
class PELMORA_EXPORT VekFilletDescription {
 public:
  int GetKind() const { return kind; }
  double GetRadius() const { return radius; }  // 0 or -1: read it from the sections
  double GetChord() const { return chord; }
  VekCurve* GetSpine() const { return spine; }
  VekCurve* GetSecondCurve() const { return secondCurve; }
  VekLaw* GetFirstLaw() const { return firstLaw; }
  VekLaw* GetSecondLaw() const { return secondLaw; }
  VekSurface* GetBaseSurface() const { return baseSurface; }

  int kind = 1;
  int config = 1;  // 1 ordinary, 2 and 4 border on support 1 or 2 is a point, 32 sphere-like, 128 resampled
  double radius = 0, chord = 0;
  VekGeometryUse<VekCurve> spine = {}, secondCurve = {};
  VekGeometryUse<VekLaw> firstLaw = {}, secondLaw = {};  // radius or chord; mapping
  double lawUnit = 1;  // the length that is 1 in the laws: another one after the model was scaled
  VekGeometryUse<VekSurface> baseSurface = {};
};
