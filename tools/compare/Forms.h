#pragma once

#include "VekMathVector.h"

class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekSurface;

// How the parameters of a shape run, compared with those with which it was drawn.
struct Parameters {
  bool areExchanged = false;  // of a surface: (u, v) is (v, u)
  bool runBack = false;       // the parameter of a curve, or u of a surface
  double pace = 1;            // a unit of the drawn parameters is so much of these
  // What follows has a value for u and one for v of a surface, as it was drawn. Of a curve, only the first one counts.
  double start[2] = {};                // where a closed shape begins, from 0 to 1 along the drawn one
  double low[2] = {}, high[2] = {};    // the drawn limits
  double own[2] = {};                  // the parameter with which it begins
  bool isOtherKind = false;            // a NURBS in place of another shape
  const VekCurve* original = nullptr;  // of a curve of uneven speed: the same one before it became a NURBS
  VekMathVector apart;                 // from the original to the curve
};

// These functions return the same shape in the form that the scene wants (Description.h), in `factory`, or the shape
// itself when it has no such form.
VekCurve* ChangeForm(VekGeoFactory* factory, VekCurve* curve, Parameters& parameters);
VekSurface* ChangeForm(VekGeoFactory* factory, VekSurface* surface, Parameters& parameters);

// Gives a shape that can be redefined another place, size or form, asks where `whole`, which is built on it or the
// same, is nearest to a point, and edits the shape into its form again: nothing may be left of the other one.
void EditThereAndBack(VekGeoFactory* factory, VekGeometry* shape, const VekGeometry* whole);
