#pragma once

#include "VekMathVector.h"

class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekSurface;

// How the parameters of a shape run, compared with those with which it was drawn.
struct Parameters {
  bool areExchanged = false;  // of a surface: (u, v) is (v, u)
  bool runBack = false;       // the parameter of a curve, or u of a surface: t is `sum` - t
  double sum = 0;
  bool isOtherKind = false;            // a NURBS in place of another shape
  const VekCurve* original = nullptr;  // of a curve of another speed
  VekMathVector apart;                 // from the original to the curve
};

// These functions return the same shape in the form that the scene wants (Description.h), in `factory`, or the shape
// itself when it has no such form.
VekCurve* ChangeForm(VekGeoFactory* factory, VekCurve* curve, Parameters& parameters);
VekSurface* ChangeForm(VekGeoFactory* factory, VekSurface* surface, Parameters& parameters);

// Gives a line, circle, free-form curve, plane or cylinder another place or size, asks where it is nearest to a point,
// and edits it into its form again: nothing may be left of the other one.
void EditThereAndBack(VekGeoFactory* factory, VekGeometry* shape);
