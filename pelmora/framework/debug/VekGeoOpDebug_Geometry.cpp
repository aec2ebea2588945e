/*
 * Formats geometry and mathematics values as text for debug output: points, boxes, planes, curve
 * and surface parameters, limits, and the names of objects. Overloads reduce their input to an
 * array of doubles or a single parameter and pass it to a few shared formatters, so a change in
 * one of those shows up in many texts. Bad input, such as a null pointer, an empty range or an
 * index out of range, is mostly answered with a short text, so that the calls can be put in trace
 * statements without checks around them.
 */
#include "VekCurve.h"
#include "VekFilletSurface.h"
#include "VekGeoFactory.h"
#include "VekMathBox.h"
#include "VekMathDirection.h"
#include "VekMathDirection2D.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathThreadMap.h"
#include "VekOffsetSurface.h"
#include "VekOzmOperator.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekSetOfCrvParams.h"
#include "VekSetOfSurParams.h"
#include "VekSoftwareConfiguration.h"
#include "VekString.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpDebug.h"

namespace {

using Str = VekGeoOpDebug::Str;

Str Arrow(const Str& from, const Str& to) { return "[" + from + " -> " + to + "]"; }

// The curve is dereferenced without a test, so callers have to rule out null first.
Str PointAt(const VekCurve* curve, const VekCrvParam& param) {
  return VekGeoOpDebug::StringFromVector(curve->EvalPoint(param));
}

}  // namespace

// --- Values of the mathematics

Str VekGeoOpDebug::StringFromMathPoint(const double xyz[3], int precision) {
  // Exactly three values are read and printed as lengths; the scale argument is what separates
  // them from pure numbers such as directions.
  return StringFromDoubleArray(xyz, 3, _ScaleLen, precision);
}
Str VekGeoOpDebug::StringFromMathPoint2D(const VekMathPoint2D& point, int precision) {
  const double uv[] = {point[0], point[1]};
  return StringFromMathPoint2D(uv, precision);
}
Str VekGeoOpDebug::StringFromMathPoint2D(const double uv[2], int precision) {
  return StringFromDoubleArray(uv, 2, _ScaleLen, precision);
}
Str VekGeoOpDebug::StringFromVector(const VekMathVector& vector, int precision) {
  return StringFromVector(vector, _ScaleLen, precision);
}
Str VekGeoOpDebug::StringFromVector(const VekMathPoint& point, int precision) {
  // Subtracting a default-constructed point turns the position into a vector, so points and
  // vectors share one formatter.
  return StringFromVector(point - VekMathPoint(), _ScaleLen, precision);
}
Str VekGeoOpDebug::StringFromVector(const VekMathVector& vector, const XscaleLevel& scale, int precision) {
  double xyz[3];
  vector.GetCoord(xyz);
  return StringFromDoubleArray(xyz, 3, scale, precision);
}
Str VekGeoOpDebug::StringFromVector2D(const VekMathVector2D& vector, const XscaleLevel& scale, int precision) {
  double uv[2];
  vector.GetCoord(uv);
  return StringFromDoubleArray(uv, 2, scale, precision);
}
Str VekGeoOpDebug::StringFromCartesianPoint(const VekPoint* point, int precision) {
  return point ? StringFromVector(point->GetMathPoint(), precision) : "NULL";
}
Str VekGeoOpDebug::StringFromDirection(const VekMathVector& direction, int precision) {
  // The vector is converted to a direction first, so the text shows the direction and not the
  // components passed in. Its components are not lengths, hence _ScaleZero.
  return StringFromVector(VekMathDirection(direction), _ScaleZero, precision);
}
Str VekGeoOpDebug::StringFromDirection2D(const VekMathVector2D& direction, int precision) {
  return StringFromVector2D(VekMathDirection2D(direction), _ScaleZero, precision);
}

Str VekGeoOpDebug::StringFromMathInterval(const VekMathInterval& interval, const XscaleLevel& scale, int precision) {
  return Arrow(StringFromDouble(interval.GetMin(), scale, precision),
               StringFromDouble(interval.GetMax(), scale, precision));
}

Str VekGeoOpDebug::StringFromMathBox(const VekMathBox& box, int mode, int precision) {
  // Emptiness is settled before the corners are read, so the modes below can rely on a real box.
  if (box.IsEmpty()) return "EMPTY";
  VekMathPoint low, high;
  box.GetLow(low);
  box.GetHigh(high);
  // Mode 0 prints the two corners and mode 1 the centre with the half extents. For a box from (1,
  // 1, 1) to (5, 3, 7), mode 1 shows (3, 2, 4) +/- (2, 1, 3).
  if (mode == 0) return StringFromVector(low, precision) + " -> " + StringFromVector(high, precision);
  if (mode == 1)
    return StringFromVector(box.GetBoxCenter(), precision) + " +/- " + StringFromVector(0.5 * (high - low), precision);
  return "ERROR";
}

// Selects one part of the plane by number, or all four with -1, which calls the function again for
// each part. Other numbers give an empty text and not an error message.
Str VekGeoOpDebug::StringFromMathPlane(const VekMathPlane& plane, int which) {
  switch (which) {
    case 0:
      return "O: " + StringFromVector(plane.GetOrigin());
    case 1:
      return "N: " + StringFromVector(plane.GetNormal());
    case 2:
      return "X: " + StringFromVector(plane.GetFirstDirection());
    case 3:
      return "Y: " + StringFromVector(plane.GetSecondDirection());
    case -1:
      return StringFromMathPlane(plane, 0) + ", " + StringFromMathPlane(plane, 1) + ", " +
             StringFromMathPlane(plane, 2) + ", " + StringFromMathPlane(plane, 3);
    default:
      return "";
  }
}

Str VekGeoOpDebug::StringFromSetOfPointsND(const VekMathSetOfPointsND& points, int index, const XscaleLevel& scale,
                                           int precision) {
  // Indices count from 0, and the last valid one is the number of points less one. The whole row
  // is printed, whatever its dimension.
  if (index < 0 || index >= points.GetNumberOfPoints()) return "ERROR - out of range";
  return StringFromDoubleArray(points[index], points.GetDimension(), scale, precision);
}
Str VekGeoOpDebug::StringFromSetOfPointsNDStart(const VekMathSetOfPointsND& points, const XscaleLevel& scale,
                                                int precision) {
  // An empty set needs no test here: index 0 is then out of range and gives that message.
  return StringFromSetOfPointsND(points, 0, scale, precision);
}
Str VekGeoOpDebug::StringFromSetOfPointsNDEnd(const VekMathSetOfPointsND& points, const XscaleLevel& scale,
                                              int precision) {
  // Without this test an empty set would ask for index -1 and be reported as out of range, which
  // hides the real cause.
  if (points.GetNumberOfPoints() == 0) return "ERROR - no data";
  return StringFromSetOfPointsND(points, points.GetNumberOfPoints() - 1, scale, precision);
}

// --- Parameters and limits of curves

Str VekGeoOpDebug::StringFromCurveParam(const VekCrvParam& param, int mode, int precision) {
  // A parameter means something only on its curve, so one without a reference is reported before
  // any value is read from it.
  if (!param.GetReference()) return "ERROR: NULL reference";
  // Mode 0 prints the single parameter along the whole curve; any other mode prints the arc number
  // and the parameter local to that arc, as in "(2, 0.5)".
  if (mode == 0) return StringFromDouble(param.GetParam(), _ScaleLen, precision);
  return "(" + StringFromInt(param.GetArc()) + ", " + StringFromDouble(param.GetLocalParam(), _ScaleLen, precision) +
         ")";
}

// Prints a place given as an arc and a local parameter when the curve is known only through an
// untyped view. The read callback must match the type behind view: it fills the limits, and from
// these only the reference is taken, which the parameter needs to be valid.
Str VekGeoOpDebug::StringFromPlace(int arc, double local, const void* view, LimitsReader read, int mode,
                                   int precision) {
  VekCrvLimits limits;
  read(view, limits);
  // Limits that still have no reference after the read mean there is no curve to place the
  // parameter on.
  if (!limits.GetReference()) return "NULL";
  return StringFromCurveParam(VekCrvParam(local, arc, limits.GetReference()), mode, precision);
}

Str VekGeoOpDebug::StringFromCurveLimits(const VekCrvLimits& limits, int precision) {
  // Empty limits are caught first, so the low and high ends are asked for only when there is a
  // range.
  if (limits.IsEmpty()) return "Empty";
  return Arrow(StringFromCurveParam(limits.GetLow(), 0, precision),
               StringFromCurveParam(limits.GetHigh(), 0, precision));
}
Str VekGeoOpDebug::StringFromCurveLimits(const VekCrvLimits* limits, int precision) {
  return limits ? StringFromCurveLimits(*limits, precision) : "NULL";
}
Str VekGeoOpDebug::StringFromCurveLimits(const VekCurve* curve, int precision) {
  return curve ? StringFromCurveLimits(curve->GetLimits(), precision) : "NULL";
}
// The same callback scheme as in StringFromPlace, but here the limits themselves are printed; if
// the reader leaves them empty, the text is "Empty".
Str VekGeoOpDebug::StringFromLimits(const void* view, LimitsReader read, int precision) {
  VekCrvLimits limits;
  read(view, limits);
  return StringFromCurveLimits(limits, precision);
}

// Gives the points in space at the two ends, not the parameters, which makes it possible to
// compare curves with different parameterisations.
Str VekGeoOpDebug::StringFromCurveLimitsEval(const VekCurve* curve) {
  if (!curve) return "ERROR: NULL curve";
  return "from " + PointAt(curve, curve->GetStartLimit()) + " to " + PointAt(curve, curve->GetEndLimit());
}
Str VekGeoOpDebug::StringFromCurveLimitsEval(const VekCurve* curve, bool start) {
  if (!curve) return "ERROR: NULL curve";
  return PointAt(curve, start ? curve->GetStartLimit() : curve->GetEndLimit());
}
Str VekGeoOpDebug::StringFromCurveLimitsEval(const VekListPtrVekCurve* curves) {
  if (!curves) return "ERROR: NULL curve list";
  if (curves->Size() == 0) return "Curve list has no curves";
  // This list counts from 1, so its last element is at Size() and not at Size() - 1; the test for
  // an empty list above keeps both accesses valid.
  const VekCurve *const first = (*curves)[1], *const last = (*curves)[curves->Size()];
  if (!first || !last) return "ERROR: NULL curve";
  // Only the outer ends are looked at: the start of the first curve and the end of the last. Gaps
  // or reversed curves in between do not show in the text.
  return "from " + PointAt(first, first->GetStartLimit()) + " to " + PointAt(last, last->GetEndLimit());
}

Str VekGeoOpDebug::StringFromSetOfCrvParams(const VekSetOfCrvParams* params) {
  if (!params) return "NULL";
  Str text;
  // Indices start at 0 here, unlike in the curve list. An empty set yields an empty text, while a
  // null pointer yields "NULL".
  for (int i = 0; i < params->GetNumberOfParams(); ++i) {
    if (i > 0) text += ", ";
    text += StringFromCurveParam(params->Get(i));
  }
  return text;
}

// --- Parameters and limits of surfaces

Str VekGeoOpDebug::StringFromSurParam(const VekSurParam& param, int mode, int precision) {
  // The brackets are kept around the error so that it still reads as one item inside longer texts,
  // such as a pair of limits.
  if (!param.GetReference()) return "[ ERROR: NULL reference ]";
  const auto number = [&](double value) { return StringFromDouble(value, _ScaleLen, precision); };
  // Mode 0 gives "[u, v]" over the whole surface. Any other mode gives a patch number and a local
  // value for each direction, as in "[(1, 0.2), (3, 0.7)]".
  if (mode == 0) return "[" + number(param.GetParamU()) + ", " + number(param.GetParamV()) + "]";
  return "[(" + StringFromInt(param.GetPatchU()) + ", " + number(param.GetLocalU()) + "), (" +
         StringFromInt(param.GetPatchV()) + ", " + number(param.GetLocalV()) + ")]";
}
Str VekGeoOpDebug::StringFromSurParam(const VekSurface* surface, double u, double v, int mode, int precision) {
  return surface ? StringFromSurParam(surface->CreateParam(u, v), mode, precision) : "NULL surface";
}
Str VekGeoOpDebug::StringFromSurParamSet(const VekSetOfSurParams& params, int index, int mode, int precision) {
  // The index counts from 0 and is checked before Get is called.
  if (index < 0 || index >= params.GetNumberOfParams()) return "ERROR StringFromSurParamSet";
  return StringFromSurParam(params.Get(index), mode, precision);
}

// Mode 0 prints the two corners, mode 1 a range for each direction. With corners (0, 1) and (2,
// 5), mode 0 shows [0, 1] -> [2, 5], and mode 1 shows U in [0, 2], V in [1, 5].
Str VekGeoOpDebug::StringFromSurLimits(const VekSurLimits& limits, int mode, int precision) {
  if (mode == 0)
    return StringFromSurParam(limits.GetLow(), 0, precision) + " -> " +
           StringFromSurParam(limits.GetHigh(), 0, precision);
  if (mode != 1) return "ERR StringFromSurLimits";
  double u0, v0, u1, v1;
  // The values arrive corner by corner, so a range pairs the first with the third and the second
  // with the fourth.
  limits.GetExtremities(u0, v0, u1, v1);
  const auto range = [&](double low, double high) {
    return "[" + StringFromDouble(low, _ScaleLen, precision) + ", " + StringFromDouble(high, _ScaleLen, precision) +
           "]";
  };
  return "U in " + range(u0, u1) + ", V in " + range(v0, v1);
}
Str VekGeoOpDebug::StringFromSurLimits(const VekSurLimits* limits, int mode, int precision) {
  return limits ? StringFromSurLimits(*limits, mode, precision) : "NULL";
}

Str VekGeoOpDebug::StringFromPCurveLimitsUV(const VekPCurve* pcurve) {
  if (!pcurve) return "NULL";
  const VekCrvLimits limits = pcurve->GetLimits();
  // The ends are those of the curve's own limits, carried over to the surface; the surface limits
  // play no part.
  return "UV from " + StringFromPCurveParamUV(pcurve, limits.GetLow()) + " -> " +
         StringFromPCurveParamUV(pcurve, limits.GetHigh());
}
Str VekGeoOpDebug::StringFromPCurveParamUV(const VekPCurve* pcurve, const VekCrvParam& param) {
  if (!pcurve) return "NULL";
  // The curve parameter is mapped to the place on the supporting surface, so the text shows u and
  // v instead of the position along the curve.
  const VekSurParam place = pcurve->GetSurParam(param);
  return StringFromSurParam(place);
}

// --- Names of objects

Str VekGeoOpDebug::StringForID(const VekGeometry* geometry, bool withSupport) {
  if (!geometry) return "NULL";
  // The type name and the persistent tag together tell objects of the same type apart.
  const Str id = Str(geometry->IsA()) + "_" + GetTag(geometry->GetPersistentTag());
  if (!withSupport) return id;
  // Objects that rest on others can name their support as well: the reference surface of an
  // offset, the surface under a parameter curve, or the representation of a fillet. Other types
  // keep the bare name even when the support is asked for.
  if (geometry->IsATypeOf(VekOffsetSurface::kType))
    return id + " of " + StringForID(static_cast<const VekOffsetSurface*>(geometry)->GetReferenceSurface());
  if (geometry->IsATypeOf(VekPCurve::kType))
    return id + " on " + StringForID(static_cast<const VekPCurve*>(geometry)->GetSurface());
  if (geometry->IsATypeOf(VekFilletSurface::kType))
    return id + " (rep: " + StringForID(static_cast<const VekFilletSurface*>(geometry)->GetRepresentation()) + ")";
  return id;
}

Str VekGeoOpDebug::GetTag(const VekGeometry* geometry) {
  return geometry ? GetTag(geometry->GetPersistentTag()) : " NULL ";
}

Str VekGeoOpDebug::StringFromOperatorID(VekOzmOperator* op) {
  if (!op) return "NULL";
  const VekString* const id = op->GetOperatorId();
  // An operator whose id is missing or empty counts as "Unknown", so "NULL" is left to mean that
  // there was no operator at all.
  return id && id->GetLength() > 0 ? Str(id->ConvertToChar()) : "Unknown";
}

Str VekGeoOpDebug::StringFromFactoryScale(const VekGeoFactory* factory) {
  // The scale is a plain factor and not a length, so it is printed with _ScaleZero.
  return factory ? StringFromDouble(factory->GetToleranceObject().Scale(), _ScaleZero) : "NULL";
}

Str VekGeoOpDebug::LevelStr(VekSoftwareConfiguration* config) {
  return "at level " + StringFromInt(GetOzmLevel(config, "VekGeoOpDebug::LevelStr"));
}

Str VekGeoOpDebug::ThreadID() { return "thread #" + StringFromInt(VekMathThreadMap::GetCurrentThreadID()); }

// The counter belongs to the caller and goes up by one with each call, which numbers successive
// peeks. With counter 4 and 16 bytes remaining the text ends in "#4: 16 bytes left to read", and
// the counter is then 5. The stream is only asked how much remains; nothing is read from it.
Str VekGeoOpDebug::PeekStr(const VekOzmStream& stream, const Str& label, short& counter) {
  return label + ", #" + StringFromShort(counter++) + ": " + StringFromULong(stream.GetRemaining()) +
         " bytes left to read";
}
