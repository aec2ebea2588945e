/*
 * Turns numeric codes, such as diagnostics, signs, crossings and civil curve settings, into
 * readable text for debug output. Codes that run without gaps go through NameOf, which indexes a
 * static table from the code's lowest value; the marching diagnostic is a bit mask and is taken
 * apart bit by bit, and the status codes use a switch. Unknown codes give a fallback text instead
 * of failing. The order of the names in each table is therefore part of the meaning and must match
 * the numeric values.
 */
#include <iterator>
#include <string>

#include "VekBasicTypes.h"
#include "VekMathImplicitSystem.h"
#include "VekMathMarchingDiagnostic.h"
#include "VekSurface.h"
#include "pelmora/framework/VekGeoOpDebug.h"

namespace {

using Str = VekGeoOpDebug::Str;

// The name of a value whose numbers run from `first` on without gaps.
template <size_t N>
const char* NameOf(const char* const (&names)[N], int first, int value, const char* otherwise) {
  // N is deduced from the table, so a name added at the end widens the accepted range by itself,
  // while one inserted in the middle shifts all names after it. With first = -2 and eight names,
  // values -2 to 5 are accepted and value 0 picks names[2]. Anything else returns otherwise, which
  // may be null.
  return value >= first && value < first + static_cast<int>(N) ? names[value - first] : otherwise;
}

}  // namespace

// Several reasons can be set at once, one per bit, so they are listed after the number. For 5,
// bits 0 and 2 are set and the text is "5: VekMathStopByDomain, VekMathStopInsideDomain"; for 0 it
// is just "0:". Bits beyond the table show up only in the number.
Str VekGeoOpDebug::StringFromMarchingDiagnostic(int diagnostic) {
  static const char* const names[] = {
      "VekMathStopByDomain",         "VekMathStopByStartingPoint", "VekMathStopInsideDomain",
      "VekMathStopByUserConstraint", "VekMathStopByEndPoints",     "VekMathStopBySingularPoint",
      "VekMathStopByMaximumParam",   "VekMathStopOnFirstPoint",    "VekMathStopByStartingPointOnDomain",
      "VekMathStopByMaxDomain",      "VekMathTooMuchPoints"};
  std::string text = std::to_string(diagnostic) + ":";
  const char* separator = " ";
  for (size_t bit = 0; bit < std::size(names); ++bit)
    if (diagnostic & (1 << bit)) {
      text += separator;
      text += names[bit];
      // Only the first name follows a plain space; from here on a comma comes between names.
      separator = ", ";
    }
  return text;
}

Str VekGeoOpDebug::StringFromMarchingDiagnostic(const int* diagnostic) {
  // The pointer form tells a diagnostic that was not supplied from one whose value is 0.
  return diagnostic ? StringFromMarchingDiagnostic(*diagnostic) : "NULL";
}

Str VekGeoOpDebug::StringFromMarchingDiagnostic(const VekMathImplicitSystem* system) {
  if (!system) return "NULL";
  const int diagnostic = system->GetDiagnostic();
  const Str text = StringFromMarchingDiagnostic(diagnostic);
  // This compares the whole value instead of testing a bit, so the index is added only when the
  // end point is the sole reason for the stop.
  if (diagnostic != VekMathStopByEndPoints) return text;
  return text + " (end-point index #" + StringFromInt(system->GetIndexEndPoint()) + ")";
}

Str VekGeoOpDebug::StringFromMathDiagnostic(int diagnostic) {
  static const char* const names[] = {"VekMathOK",
                                      "VekMathNullFunction",
                                      "VekMathConstantFunction",
                                      "VekMathNullVector",
                                      "VekMathInvalidDomain",
                                      "VekMathSingularSystem",
                                      "VekMathSingularJacobian",
                                      "VekMathMaxIteration",
                                      "VekMathOutOfDomain",
                                      "VekMathNoConvergence",
                                      "VekMathIllConditionnedSystem",
                                      "VekMathOneVariableFunction"};
  // The number is printed in either case, so an unknown code can still be identified: 3 gives
  // "VekMathNullVector (3)" and 40 gives "ERROR: Unknown spec (40)".
  return Str(NameOf(names, 0, diagnostic, "ERROR: Unknown spec")) + " (" + StringFromInt(diagnostic) + ")";
}

// Only these four results are told apart; any other failure code comes out as "ERROR", without its
// number.
Str VekGeoOpDebug::StringFromStatus(int status) {
  switch (status) {
    case S_OK:
      return "S_OK";
    case 1:
      return "S_FALSE";
    case E_NOTIMPL:
      return "E_NOTIMPL";
    case E_FAIL:
      return "E_FAIL";
    default:
      return "ERROR";
  }
}

Str VekGeoOpDebug::StringFromIntersectionCrossing(int crossing) {
  static const char* const names[] = {"VekIntersectionCrossingTrue",          "VekIntersectionCrossingFalsePositive",
                                      "VekIntersectionCrossingFalseNegative", "VekIntersectionCrossingFalse",
                                      "VekIntersectionCrossingUnknown",       "VekIntersectionCrossingUnset"};
  // These values start at 1, so 1 to 6 have names and 0, a likely value for a zeroed variable,
  // gives the error text.
  return NameOf(names, 1, crossing, "VekGeoOpDebug::StringFromIntersectionCrossing ERROR");
}

Str VekGeoOpDebug::StringFromIntersectionCrossing(const VekSurface* surface, int crossing) {
  // The surface is only named here, to say which side of the intersection the crossing belongs to;
  // it has no effect on the crossing text.
  return "Crossing info on " + StringForID(surface) + " is: " + StringFromIntersectionCrossing(crossing);
}

Str VekGeoOpDebug::StringFromIntersectionSign(int sign) {
  static const char* const names[] = {"VekIntersectionSignNegativeSingular",
                                      "VekIntersectionSignNegative",
                                      "VekIntersectionSignUnset",
                                      "VekIntersectionSignPositive",
                                      "VekIntersectionSignPositiveSingular",
                                      "VekIntersectionSignSameDirection",
                                      "VekIntersectionSignOppositeDirection",
                                      "VekIntersectionSignUnknown",
                                      "VekIntersectionSignNegativeDeformation",
                                      "VekIntersectionSignNegativeDeformationSingular",
                                      "VekIntersectionSignPositiveDeformation",
                                      "VekIntersectionSignPositiveDeformationSingular",
                                      "VekIntersectionSignUnknownDeformation",
                                      "VekIntersectionSignUnknownDeformationSingular",
                                      "VekIntersectionSignBoth",
                                      "VekIntersectionSignExit",
                                      "VekIntersectionSignTangent",
                                      "VekIntersectionSignTangentBoth"};
  // The table starts at -2, so the unset sign at index 2 belongs to 0, with the negative signs
  // below it and the positive ones at 1 and 2. Value 3 is the same direction, and 15 is the last
  // one named.
  return NameOf(names, -2, sign, "VekGeoOpDebug::StringFromIntersectionSign ERROR");
}

Str VekGeoOpDebug::StringFromIntersectionSign(const VekSurface* surface, int sign) {
  return "Signature on " + StringForID(surface) + " is: " + StringFromIntersectionSign(sign);
}

Str VekGeoOpDebug::StringFromIsoPar(int kind) {
  static const char* const names[] = {"Not IsoParametric", "IsoPar-U", "IsoPar-V", "IsoPar-BothDir"};
  // Values 0 to 3 have names; 3 stands for both directions together.
  return NameOf(names, 0, kind, "ERROR: Unknown iso-par");
}

Str VekGeoOpDebug::StringFromCivilCurveOrientation(int orientation) {
  static const char* const names[] = {"CLOCKWISE", "ANTI_CLOCKWISE"};
  // Only 0 and 1 are orientations here; a signed orientation such as -1 gives the error text.
  return NameOf(names, 0, orientation, "VekCivilCurve :: ERROR");
}

Str VekGeoOpDebug::StringFromCivilCurveParamType(int type, bool padded) {
  static const char* const names[] = {"A2", "RADIUS", "LENGTH", "ANGLE", "SHIFTING", "DOMAIN"};
  // Null as the fallback lets the next line tell an unknown type apart before any padding is
  // applied.
  const char* const name = NameOf(names, 0, type, nullptr);
  if (!name) return "VekCivilCurve :: ERROR";
  // The longest name, SHIFTING, has eight letters, so the 8 covers every name in the table; a
  // longer name added later would call for a larger number.
  return padded ? StringFromString(name, 8) : name;
}

Str VekGeoOpDebug::StringFromCivilCurveStatus(int status) {
  static const char* const names[] = {
      "OK", "ComputationIssue", "BadInput", "InputConsistence", "OptionNotRespected", "ReducedToAPoint"};
  // Codes outside 0 to 5 share one general text, so the number itself is lost here.
  return NameOf(names, 0, status, "Status Issue");
}

Str VekGeoOpDebug::StringFromCivilCurveType(int type) {
  static const char* const names[] = {"VekCivilCurve_Unknown",
                                      "Parabola_2",
                                      "Parabola_3",
                                      "Clothoide",
                                      "Bloss",
                                      "Cosinusoidal",
                                      "Sinusoidal",
                                      "Catenary",
                                      "SineHalfWavelengthDiminishingTangent",
                                      "ParabolaJP_3",
                                      "ParabolsNSW_3",
                                      "Quadratic",
                                      "BiQuadratic",
                                      "Lemniscate",
                                      "Viennesebend",
                                      "Helmert"};
  // The unknown type is -1, so the real types count from 0: Parabola_2 is 0, Clothoide is 2 and
  // Helmert is 14.
  return NameOf(names, -1, type, "VekCivilCurve :: ERROR");
}

Str VekGeoOpDebug::StringFromClashClassification(int classification) {
  static const char* const names[] = {"Unknown",
                                      "Error",
                                      "NoClash",
                                      "Clash, not abutting",
                                      "Clash, abutting",
                                      "Contained, not abutting",
                                      "Contained, abutting",
                                      "Clash, maximum penetration depth exceeded"};
  // Negative values are the cases without a result, 0 is no clash, and 1 to 5 are the kinds of
  // contact. Inserting a name must keep "NoClash" at index 2.
  return NameOf(names, -2, classification, "Unrecognised");
}
