/*
 * Writes values of many types to the trace as text. A typed operator turns its value into a string
 * with the matching conversion function and passes that to the Str operator, so out_ is touched in
 * just two places, the operators for plain text and for Str. Each operator returns the output
 * itself, which lets calls be chained. The Print functions write nothing: they return the string,
 * for callers who need a mode, scale or precision that the operators do not offer.
 */
#include "pelmora/framework/VekGeoOpDebugOutput.h"

#include "VekCrvParam.h"
#include "VekMathDirection.h"
#include "VekMathDirection2D.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekMathPoint2D.h"
#include "VekSurParam.h"

using Output = VekGeoOpDebug::VekGeoOpDebugOutput;
using Str = VekGeoOpDebug::Str;

// Plain text goes straight to out_, without a Str in between.
Output& Output::operator<<(const char* text) {
  out_ << text;
  return *this;
}
Output& Output::operator<<(const Str& text) {
  out_ << text;
  return *this;
}
// The style is fixed at 1 here; Print takes it from the caller.
Output& Output::operator<<(VekBoolean value) { return *this << StringFromVekBoolean(value, 1); }
// Each integer type has its own overload because a long, for example, converts equally well to int
// and to double, and a call with only those two would be ambiguous.
Output& Output::operator<<(short value) { return *this << StringFromShort(value); }
Output& Output::operator<<(int value) { return *this << StringFromInt(value); }
Output& Output::operator<<(unsigned value) { return *this << StringFromUInt(value); }
Output& Output::operator<<(long value) { return *this << StringFromLong(value); }
Output& Output::operator<<(unsigned long value) { return *this << StringFromULong(value); }
Output& Output::operator<<(double value) { return *this << StringFromDouble(value); }
// Points share the text form of vectors.
Output& Output::operator<<(const VekMathPoint& value) { return *this << StringFromVector(value); }
Output& Output::operator<<(const VekMathPoint2D& value) { return *this << StringFromMathPoint2D(value); }
Output& Output::operator<<(const VekMathVector2D& value) { return *this << StringFromVector2D(value); }
Output& Output::operator<<(const VekMathDirection& value) { return *this << StringFromDirection(value); }
Output& Output::operator<<(const VekMathDirection2D& value) { return *this << StringFromDirection2D(value); }
Output& Output::operator<<(const VekMathInterval& value) { return *this << StringFromMathInterval(value); }
Output& Output::operator<<(const VekCrvParam& value) { return *this << StringFromCurveParam(value); }
Output& Output::operator<<(const VekCrvLimits& value) { return *this << StringFromCurveLimits(value); }
Output& Output::operator<<(const VekSurParam& value) { return *this << StringFromSurParam(value); }
Output& Output::operator<<(const VekSurLimits& value) { return *this << StringFromSurLimits(value); }
Output& Output::operator<<(const VekGeometry* value) { return *this << StringForID(value); }
Output& Output::operator<<(const VekMathSetOfLongs* value) { return *this << StringFromSetOfLongs(value); }
// The enumerations need overloads of their own: an unscoped one would otherwise be promoted to an
// integer and come out as a bare number.
Output& Output::operator<<(VekCivilCurveType value) { return *this << StringFromCivilCurveType(value); }
Output& Output::operator<<(VekCivilInput_ClockOrientation value) {
  return *this << StringFromCivilCurveOrientation(value);
}
Output& Output::operator<<(VekCivilCurveDef::VekCivilRunStatus value) {
  return *this << StringFromCivilCurveStatus(value);
}
Output& Output::operator<<(VekCivilCurveDef::ParamType value) { return *this << StringFromCivilCurveParamType(value); }

// The result can be passed on to operator<< for Str, which writes it unchanged.
Str Output::Print(const VekCrvParam& value, int mode, int precision) {
  return StringFromCurveParam(value, mode, precision);
}
Str Output::Print(const VekSurParam& value, int mode, int precision) {
  return StringFromSurParam(value, mode, precision);
}
Str Output::Print(VekBoolean value, int style) { return StringFromVekBoolean(value, style); }
Str Output::Print(double value, const XscaleLevel& scale, int precision) {
  return StringFromDouble(value, scale, precision);
}
// The pointer carries no length, so count must not exceed the number of values behind it.
Str Output::Print(const VekBoolean* values, int count, int style) {
  return StringFromVekBooleanArray(values, count, style);
}
Str Output::Print(const int* values, int count) { return StringFromIntArray(values, count); }
Str Output::Print(const VekMathVector2D& value, const XscaleLevel& scale) { return StringFromVector2D(value, scale); }
Str Output::Print(const VekGeometry* value, bool withSupport) { return StringForID(value, withSupport); }
