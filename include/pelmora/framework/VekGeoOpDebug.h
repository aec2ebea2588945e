#pragma once

#include <cstdint>
#include <memory>

#include "VekBasicTypes.h"
#include "VekGeoOpAllTimers.h"
#include "VekIsoParameter.h"
#include "VekLists.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmDebugUI.h"
#include "VekOzmVirtual.h"
#include "VekUnicodeString.h"

class VekCartesianPoint;
class VekCircle;
class VekCrvParamReference;
class VekGenericFillet;
class VekGenericRuledSurface;
class VekGeoFactory;
class VekGeoOperator;
class VekKnotVector;
class VekLine;
class VekMathAdvancedBox;
class VekMathBox;
class VekMathCurve;
class VekMathDirection;
class VekMathDirection2D;
class VekMathFunctionX;
class VekMathImplicitSystem;
class VekMathInterval2D;
class VekMathIntervalND;
class VekMathNxNMatrix;
class VekMathOBB;
class VekMathOBB2D;
class VekMathPlane;
class VekMathSetOfLongs;
class VekMathTransformation2D;
class VekMathVector;
class VekMathVector2D;
class VekNurbsCurve;
class VekNurbsSurface;
class VekOzmActivateDebug;
class VekOzmDocument;
class VekOzmOperator;
class VekOzmStream;
class VekPCircle;
class VekPLine;
class VekPNurbs;
class VekPointOnCurve;
class VekPointOnSurface;
class VekPSpline;
class VekSetOfCrvParams;
class VekSetOfSurParams;
class VekSoftwareConfiguration;
class VekSplineCurve;
class VekSurParamReference;
class VekTolerance;

// Shows developers what operators do.
//
// Static operations turn values into text for dumps and draw geometry into a container; they need no switch, and
// callers decide when to use them. One object a process holds the switches: levels of 85 trace channels, flags of debug
// functions and of visual categories, timers, and the operator runs that are to be traced or recorded. It reads them
// from the environment once, when it is first asked for, and only while debugging is available; in a normal run
// everything is off.
//
//   VekGeoOpDebug* debug = VekGeoOpDebug::GetGeoOpDebug();
//   if (debug && debug->DebugActive(VekGeoOpDebug::TYPE::TRACE, channel, 3)) {
//     debug->GetOutput() << "Curve: " << curve;
//     debug->OutputTrace(channel, 3);
//   }
//
// The object is meant for runs in one thread; the static operations are safe in several.
class PELMORA_EXPORT VekGeoOpDebug : public VekOzmVirtual {
 public:
  using Str = VekUnicodeString;
  class VekGeoOpDebugOutput;  // VekGeoOpDebugOutput.h

  static constexpr int kChannels = 85, kFunctions = 29, kVisuals = 28, kTimers = 7, kTunings = 41;
  struct TYPE {
    enum DEBUG_TYPES { TRACE = 0, FUNCTION, VISUAL, VERSION, TIMER };
  };
  enum HeaderLevel { HeaderPlain = 0, HeaderMain, HeaderSub };
  enum VremDebugEnvSearchType { VremNotListed = -1, VremListed, VremListedWithValue };

  // --- The object
  static VekGeoOpDebug* GetGeoOpDebug();  // made by the first call; null while it is hidden
  static int CleanGeoOpDebug();           // deletes it; the process does so at its end
  static void HideObject();
  static void ExposeObject();
  ~VekGeoOpDebug() override;

  // Levels of a trace channel run from -1 (off) over 0 count, 1 error, 2 warning, 3 information and 4 verbose to 5 all;
  // those of the other types are 0 and 1. A level out of range is ignored; a switch out of range is off.
  bool DebugActive(int type, int index, int level) const;  // call it before every trace
  int GetCurrentDebugLevel(int type, int index) const;
  void SetCurrentDebugLevel(int type, int index, int level);
  short GetVersioningLevelFromFlag(int index) const;  // the level that operators are to be run at; 32000 for their own
  // When "VremReplayID" selects runs, only these are traced above level 0.
  void ActivateOperatorTrace(int channel);
  void DeactivateOperatorTrace(int channel);

  // Overwrites the value when the tuning parameter of that index is set and lies within the bounds (null: none).
  void SetValueFromEnvVar(int index, VekBoolean& value, const VekBoolean* unused) const;
  void SetValueFromEnvVar(int index, int& value, const VekMathInterval& bounds) const;
  void SetValueFromEnvVar(int index, int& value, const int* min, const int* max) const;
  void SetValueFromEnvVar(int index, double& value, const VekMathInterval& bounds) const;
  void SetValueFromEnvVar(int index, double& value, const double* min, const double* max) const;

  // Timers of regions of code. StartTimer returns whether it started the timer; pass that to StopTimer, so that a
  // nested region neither restarts nor stops it.
  bool StartTimer(int category);
  bool StopTimer(int category, bool started);
  void ResetTimer(int category);
  void ResetTimers();
  // GetOperatorCount returns -1 while counting is off, and -2 for an unknown channel.
  void IncrementOperatorCount(int channel);
  int GetOperatorCount(int channel) const;
  void ResetCounters();

  // The registry of operator timers: null until timing is switched on.
  static void SetAllTimers(bool on) { _AllTimersOn = on; }
  static VekGeoOpAllTimers* GetAllTimers() { return _AllTimersOn ? &_TheGeoOpTimers : nullptr; }
  static void AddTimer(VekGeoOpTimer* timer);

  // --- Records
  // Keeps the record of the run that is going on when "VremReplayTypes" lists the name (of a branch that an operator
  // takes), or "VremReplayTags" the tag of the geometry. In a normal run this costs a single test.
  static void CheckAndActivateOzmReplay(const VekGeometry* geometry) {
    if (VekOzmDebugAvailable()) [[unlikely]]
      ActivateOzmReplay(geometry);
  }
  static void CheckAndActivateOzmReplay(const char* name) {
    if (VekOzmDebugAvailable()) [[unlikely]]
      ActivateOzmReplay(name);
  }
  static void CheckAndActivateOzmReplay(const Str& name) { CheckAndActivateOzmReplay(name.ConvertToChar()); }
  static bool IsUnderOzmReplay(VekOzmOperator* op);
  // The banner of an operator's dump: its id, level and scale, and from which scale its record was taken.
  static void Dump_OzmReplay_OperatorInfo(VekOzmOperator* op, VekOzmOutput& out, VekSoftwareConfiguration* config);
  static void Dump_OzmReplay_OperatorInfo(VekGeoOperator* op, VekOzmOutput& out, VekSoftwareConfiguration* config);

  // Prints the text in a frame, and returns. Set a breakpoint here to stop in a debugger.
  static void MakeAssert(const Str& file, int line, const Str& text);
  static void MakeAssert();
  void MakeCheckPoint(const VekString& text);  // writes what is shown so far

  // --- Trace lines
  // Compose in the output, then emit. Lines go to the standard output, and to the trace file when there is one.
  VekGeoOpDebugOutput& GetOutput();
  void OutputTrace(int channel, int level);
  void OutputBlankLine(int channel, int level);
  void OutputHeaderStart(int channel, int level, HeaderLevel header);  // the text composed, framed
  void OutputHeaderEnd(int channel, int level, HeaderLevel header);
  void IncrementShift(int channel);  // one step of indentation
  void DecrementShift(int channel);
  void DumpCallStack(int channel, int level);
  static void OperatorHeader(VekOzmOperator* op, int channel, int& depth);
  static void OperatorFooter(VekOzmOperator* op, int channel, int& depth);

  void SetTraceOutputPath(const Str& path);                                // "" closes the trace file
  Str GetTraceOutputPath() const;                                          // "" without one
  static void SetTracePrecision(int decimals) { _TraceDecPt = decimals; }  // of all numbers; 0: 6, or 4 with exponents
  static int GetTracePrecision() { return _TraceDecPt; }
  void SetTraceNoAddr(bool off);
  void SetTraceNoTags(bool off);
  void SetTraceXScale(bool on);
  void SetToleranceObject(const VekTolerance* tolerance);
  void SetToleranceObject(VekGeoFactory* factory);
  const VekTolerance* GetToleranceObject() const;

  // --- Texts of values: never an error; what is missing reads "NULL"
  // The dimension of a number: the power to which a length enters. It only documents the call.
  class XscaleLevel {
   public:
    constexpr explicit XscaleLevel(int level = 0) : Level(level) {}
    int Level;
  };
  static const XscaleLevel _ScaleUnknown, _ScaleInvSqSqLen, _ScaleInvSqLen, _ScaleInvLen, _ScaleInvSqrtLen, _ScaleZero,
      _ScaleSqrtLen, _ScaleLen, _ScaleSqLen, _ScaleVol;

  // Fixed notation with 6 decimals, at least 10 wide; 4 decimals and an exponent above 10000 and below 0.0001.
  // `precision` can add decimals, but not remove any.
  static Str StringFromDouble(double value, const XscaleLevel& = _ScaleLen, int precision = -1);
  static Str StringFromDouble(const double* value, const XscaleLevel& = _ScaleLen, int precision = -1);
  static Str StringFromAngle(double value) { return StringFromDouble(value, _ScaleZero); }
  static Str StringFromDoubleArraySpaced(const double* values, int count, int stride, const XscaleLevel& = _ScaleLen,
                                         int precision = -1);  // every stride-th number: "(a, b, c)"
  static Str StringFromDoubleArray(const double* values, int count, const XscaleLevel& scale = _ScaleLen,
                                   int precision = -1) {
    return StringFromDoubleArraySpaced(values, count, 1, scale, precision);
  }
  static Str StringFromAngleArray(const double* values, int count) {
    return StringFromDoubleArray(values, count, _ScaleZero);
  }

  // A format is that of printf, for one value of the type.
  static Str StringFromInt(int value);
  static Str StringFromVekULONG32(uint32_t value);
  static Str StringFromLong(long value);
  static Str StringFromIntPtr(intptr_t value);
  static Str StringFromShort(short value, const char* format = nullptr);
  static Str StringFromUInt(unsigned value, const char* format = nullptr);
  static Str StringFromULong(unsigned long value, const char* format = nullptr);
  static Str StringFromString(const Str& text, int width);           // cut or filled up
  static Str StringFromVekBoolean(VekBoolean value, int style = 0);  // "1"/"0"; 1: "OK"/"KO"; 2: "TRUE"/"FALSE"
  static Str StringFromIntArray(const int* values, int count);
  static Str StringFromVekULONG32Array(const uint32_t* values, int count);
  static Str StringFromLongArray(const long* values, int count);
  static Str StringFromIntPtrArray(const intptr_t* values, int count);
  static Str StringFromShortArray(const short* values, int count, const char* format = nullptr);
  static Str StringFromUIntArray(const unsigned* values, int count, const char* format = nullptr);
  static Str StringFromULongArray(const unsigned long* values, int count, const char* format = nullptr);
  static Str StringFromVekBooleanArray(const VekBoolean* values, int count, int style = 0);
  static Str StringFromIntList(const VekRawCollint& values);
  static Str StringFromSetOfLongs(const VekMathSetOfLongs* values);  // without brackets

  static Str StringFromMathPoint(const double xyz[3], int precision = -1);
  static Str StringFromMathPoint2D(const VekMathPoint2D& point, int precision = -1);
  static Str StringFromMathPoint2D(const double uv[2], int precision = -1);
  static Str StringFromVector(const VekMathVector& vector, int precision = -1);
  static Str StringFromVector(const VekMathPoint& point, int precision = -1);
  static Str StringFromVector(const VekMathVector& vector, const XscaleLevel&, int precision = -1);
  static Str StringFromVector2D(const VekMathVector2D& vector, const XscaleLevel& = _ScaleLen, int precision = -1);
  static Str StringFromCartesianPoint(const VekPoint* point, int precision = -1);
  static Str StringFromDirection(const VekMathVector& direction, int precision = -1);  // normalised
  static Str StringFromDirection2D(const VekMathVector2D& direction, int precision = -1);

  static Str StringFromMathInterval(const VekMathInterval& interval, const XscaleLevel& = _ScaleLen,
                                    int precision = -1);                                  // "[a -> b]"
  static Str StringFromMathBox(const VekMathBox& box, int mode = 0, int precision = -1);  // 1: centre +/- half size
  static Str StringFromMathPlane(const VekMathPlane& plane, int which = -1);  // 0 origin, 1 normal, 2 and 3 directions
  // Mode 0: the global value; else "(arc, local value)".
  static Str StringFromCurveParam(const VekCrvParam& param, int mode = 0, int precision = -1);
  static Str StringFromCurveLimits(const VekCrvLimits& limits, int precision = -1);
  static Str StringFromCurveLimits(const VekCrvLimits* limits, int precision = -1);
  static Str StringFromCurveLimits(const VekCurve* curve, int precision = -1);
  // A place (Arc, Local) on a view of a curve, and the limits of such a view: those of the curve below it.
  template <class Place, class View>
  requires requires(const View& view, VekCrvLimits& limits) { view.GetLimits(limits); }
  static Str StringFromCurveParam(const Place& place, const View& view, int mode = 0, int precision = -1) {
    return StringFromPlace(place.Arc, place.Local, &view, &ReadLimits<View>, mode, precision);
  }
  template <class View>
  requires requires(const View& view, VekCrvLimits& limits) { view.GetLimits(limits); }
  static Str StringFromCurveLimits(const View& view, int precision = -1) {
    return StringFromLimits(&view, &ReadLimits<View>, precision);
  }
  // The points at both ends, or only at the start or the end.
  static Str StringFromCurveLimitsEval(const VekCurve* curve);
  static Str StringFromCurveLimitsEval(const VekCurve* curve, bool start);
  static Str StringFromCurveLimitsEval(const VekListPtrVekCurve* curves);  // first start, last end
  // Mode 0: "[u, v]", global; else patches with local values.
  static Str StringFromSurParam(const VekSurParam& param, int mode = 0, int precision = -1);
  static Str StringFromSurParam(const VekSurface* surface, double u, double v, int mode = 0, int precision = -1);
  static Str StringFromSurParamSet(const VekSetOfSurParams& params, int index, int mode = 0, int precision = -1);
  static Str StringFromSurLimits(const VekSurLimits& limits, int mode = 0, int precision = -1);  // 1: range of u, of v
  static Str StringFromSurLimits(const VekSurLimits* limits, int mode = 0, int precision = -1);
  static Str StringFromPCurveLimitsUV(const VekPCurve* pcurve);
  static Str StringFromPCurveParamUV(const VekPCurve* pcurve, const VekCrvParam& param);
  static Str StringFromSetOfCrvParams(const VekSetOfCrvParams* params);
  static Str StringFromSetOfPointsND(const VekMathSetOfPointsND& points, int index, const XscaleLevel& = _ScaleLen,
                                     int precision = -1);
  static Str StringFromSetOfPointsNDStart(const VekMathSetOfPointsND& points, const XscaleLevel& = _ScaleLen,
                                          int precision = -1);
  static Str StringFromSetOfPointsNDEnd(const VekMathSetOfPointsND& points, const XscaleLevel& = _ScaleLen,
                                        int precision = -1);

  static Str StringForID(const VekGeometry* geometry, bool withSupport = false);  // "VekLine_12"
  static Str StringFromOperatorID(VekOzmOperator* op);
  static Str StringFromFactoryScale(const VekGeoFactory* factory);
  static Str GetTag(unsigned tag);
  static Str GetTag(const VekGeometry* geometry);
  static Str GetAddr(const void* pointer);
  static Str GetIndent(int steps);
  static Str ConcatStrings(const Str& a, const Str& b);
  static Str ConcatStrings(const Str& a, const Str& b, int number);
  static Str ConcatStrings(const Str& a, int number);
  static Str LevelStr(VekSoftwareConfiguration* config);
  static Str ThreadID();
  static Str PeekStr(const VekOzmStream& stream, const Str& label, short& counter);  // what is left to read

  // Names of values. The arguments are the enumerations of the same name.
  static Str StringFromMarchingDiagnostic(int diagnostic);  // the number and the names of its bits
  static Str StringFromMarchingDiagnostic(const int* diagnostic);
  static Str StringFromMarchingDiagnostic(const VekMathImplicitSystem* system);  // of its last march
  static Str StringFromMathDiagnostic(int diagnostic);
  static Str StringFromStatus(int status);
  static Str StringFromIntersectionCrossing(int crossing);
  static Str StringFromIntersectionCrossing(const VekSurface* surface, int crossing);
  static Str StringFromIntersectionSign(int sign);
  static Str StringFromIntersectionSign(const VekSurface* surface, int sign);
  static Str StringFromIsoPar(int kind);
  static Str StringFromCivilCurveOrientation(int orientation);
  static Str StringFromCivilCurveParamType(int type, bool padded = false);
  static Str StringFromCivilCurveStatus(int status);
  static Str StringFromCivilCurveType(int type);
  static Str StringFromClashClassification(int classification);

  // Blocks of trace lines, on the channel and level of the line before.
  void PrintArrayOfMarchingDiagnostics(int count, const int* diagnostics);
  void PrintArrayOfMarchingDiagnostics(int count, const int* const* diagnostics);
  void PrintMathInterval(const VekMathInterval2D& interval, const XscaleLevel& = _ScaleLen, int precision = -1);
  void PrintMathIntervalND(const VekMathIntervalND& interval, const XscaleLevel& = _ScaleLen, int precision = -1);
  void PrintMatrix(const double* values, int columns, int rows, const XscaleLevel& = _ScaleLen);  // row by row
  void PrintMatrix(const VekMathNxNMatrix& matrix, const XscaleLevel& = _ScaleLen);
  // Prints each point on a line, with its first `dims` coordinates (0: all). Also prints the vectors or the end
  // tangents of sets that have them.
  void PrintSetOfPointsND(const VekMathSetOfPointsND* points, const XscaleLevel& = _ScaleLen, int dims = 0);
  void PrintSetsOfPointsND(const VekMathSetOfPointsND* const* sets, int count, const XscaleLevel& = _ScaleLen,
                           int dims = 0);
  void PrintTransformation(const VekMathTransformation2D& transformation);

  // --- Drawing
  // Objects are made in the container of the geometry given, explicit, shown and coloured, and stay there. A colour is
  // three numbers from 0 to 15; null takes that of the kind: points green, what lies on geometry blue, lines magenta,
  // labels yellow. Objects shorter than the resolution are not drawn; vectors are drawn 100 resolutions long. Without a
  // geometry, nothing is drawn, and the functions return null.
  static constexpr int _Colour_Red[3] = {15, 0, 0}, _Colour_RedMuted[3] = {9, 0, 0};
  static constexpr int _Colour_Green[3] = {0, 15, 0}, _Colour_GreenMuted[3] = {0, 9, 0};
  static constexpr int _Colour_Blue[3] = {0, 0, 15}, _Colour_BlueMuted[3] = {0, 0, 9};
  static constexpr int _Colour_Yellow[3] = {15, 15, 0}, _Colour_YellowMuted[3] = {7, 7, 0};
  static constexpr int _Colour_Turqoise[3] = {0, 15, 15}, _Colour_TurqoiseMuted[3] = {0, 9, 9};
  static constexpr int _Colour_Magenta[3] = {15, 0, 15}, _Colour_MagentaMuted[3] = {10, 0, 10};
  static constexpr int _Colour_Black[3] = {0, 0, 0};

  static void ShowAndExplicit(VekGeometry* geometry, const int* colour = nullptr);  // null keeps the colour
  static void Hide(VekGeometry* geometry);
  static void PutColour(VekGeometry* geometry, const int* colour);
  static void GetColour(const VekGeometry* geometry, int colour[3]);
  static void UpdateView(VekGeometry* geometry);
  static VekOzmDocument* GetDocumentOzm(const VekGeometry* geometry);
  static bool CheckDocumentIsActive(const VekGeometry* geometry);

  // Write a text beside an object, only if the container has a document. A curve is labelled in the middle of its
  // limits or at the ratio or parameter given, a surface in the middle.
  static void CreateLabel(const Str& name, const Str& text, const VekPoint* point, const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, const VekCurve* curve, const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, const VekCurve* curve, double ratio,
                          const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, const VekCurve* curve, const VekCrvParam& param,
                          const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, const VekSurface* surface, const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, const VekGeometry* pointOrCurve,
                          const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, int number, const VekGeometry* pointOrCurve,
                          const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, VekGeoFactory* factory, const int& tag,
                          const int* colour = nullptr);
  static void CreateLabel(const Str& name, const Str& text, VekGeoFactory* factory, const VekMathOBB& box,
                          const int* colour = nullptr);
  static VekPointOnCurve* CreateSymbol(VekCurve* curve, const VekCrvParam& param, VekOzmDebugUI::SymbolType symbol,
                                       int red, int green, int blue);
  static void CreateSymbol(VekGeoFactory* factory, const VekPoint* point, VekOzmDebugUI::SymbolType symbol, int red,
                           int green, int blue);

  static VekCartesianPoint* DrawPoint(VekCartesianPoint* point, const int* colour = nullptr);
  static VekCartesianPoint* DrawPoint(VekGeoFactory* factory, const VekMathPoint& point, const int* colour = nullptr);
  static VekPointOnCurve* DrawPointOnCurve(const VekCurve* curve, const VekCrvParam& param,
                                           const int* colour = nullptr);
  static VekPointOnCurve* DrawPointOnCurve(const VekCurve* curve, double param, const int* colour = nullptr);
  static VekPointOnCurve* DrawPointOnPCurve(const VekPCurve* pcurve, const VekCrvParam& param,
                                            const int* colour = nullptr);
  static VekPointOnCurve* DrawPointOnPCurve(const VekPCurve* pcurve, const VekMathPoint2D& uv,
                                            const int* colour = nullptr);  // null when (u, v) is not on it
  static VekPointOnSurface* DrawPointOnSurface(const VekSurface* surface, const VekSurParam& param,
                                               const int* colour = nullptr);
  static VekPointOnSurface* DrawPointOnSurface(const VekSurface* surface, const VekMathPoint2D& uv,
                                               const int* colour = nullptr);
  static VekPointOnSurface* DrawPointOnSurface(const VekSurface* surface, double u, double v,
                                               const int* colour = nullptr);
  // Draws points on a curve or surface. `coordinate`: the first coordinate of their parameters in the set.
  static void DrawSetOfPoints(const VekMathSetOfPointsND* points, const VekGeometry* geometry, int coordinate);
  static void DrawSetOfPoints(const VekMathSetOfPointsND* points, const VekGeometry* geometry1,
                              const VekGeometry* geometry2, int coordinate1, int coordinate2);
  static void Plot3DPoint(VekGeoFactory* factory, double x, double y, double z, short red, short green, short blue);
  static void Plot3DPoint(VekGeoFactory* factory, const VekMathSetOfPointsND* points, int index, int coordinate,
                          short red, short green, short blue);
  static void Plot3DPoints(VekGeoFactory* factory, const VekMathSetOfPointsND* points, int coordinate, short red,
                           short green, short blue);
  // Draws 3 * `count` samples: one third each in the first and the last hundredth of the domain.
  static void PlotFunction3D(VekGeoFactory* factory, const VekMathFunctionX* x, const VekMathFunctionX* y,
                             const VekMathFunctionX* z, const VekMathInterval& domain, int count,
                             const int* colour = nullptr);

  static VekCurve* DrawCurve(VekCurve* curve, const int* colour = nullptr);
  static VekLine* DrawLine(VekGeoFactory* factory, const VekMathPoint& p1, const VekMathPoint& p2,
                           const int* colour = nullptr);
  static VekLine* DrawLine(VekGeoFactory* factory, const VekMathPoint& point, const VekMathDirection& direction,
                           const int* colour = nullptr);
  // Mode 0: 100 resolutions long; 1: as long as the vector; else the vector to both sides.
  static VekLine* DrawLine(VekGeoFactory* factory, const VekMathPoint& point, const VekMathVector& vector, short mode,
                           const int* colour = nullptr);
  static VekPLine* DrawPLine(const VekSurface* surface, const VekSurParam& a, const VekSurParam& b,
                             const int* colour = nullptr);
  static VekPLine* DrawPLine(const VekSurface* surface, const VekMathPoint2D& a, const VekMathPoint2D& b,
                             const int* colour = nullptr);
  static void SetCurveLimits(VekCurve* curve, double low, double high);  // clipped by the maximal limits
  static void SetCurveLimits(VekCurve* curve, double high) { SetCurveLimits(curve, 0, high); }
  static void SetToMaxLimits(VekGeometry* geometry, short depth);  // with the curves and surfaces that it depends on

  // These return the vector or direction that was drawn, or (1, 0, 0) if there is none.
  static VekLine* DrawTangent(const VekSurface* surface, const VekSurParam& param, const VekMathVector2D& direction,
                              const int* colour = nullptr);
  static VekLine* DrawTangent(const VekSurface* surface, double u, double v, double du, double dv,
                              const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnCurve(const VekCurve* curve, const VekCrvParam& param,
                                                     VekBoolean forward, const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnCurve(const VekCurve* curve, const VekCrvParam& param,
                                                     const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnCurve(const VekCurve* curve, double param, VekBoolean forward,
                                                     const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnCurve(const VekCurve* curve, double param, const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, const VekCrvParam& param,
                                                      VekBoolean forward, const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, const VekCrvParam& param,
                                                      const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, double param, VekBoolean forward,
                                                      const int* colour = nullptr);
  static VekPointOnCurve* DrawPointAndTangentOnPCurve(const VekPCurve* pcurve, double param,
                                                      const int* colour = nullptr);
  // `colours` has six numbers: the colour of the point, then that of the tangent.
  static VekMathDirection DrawPointAndTangentOnSurface(const VekSurface* surface, double u, double v, double du,
                                                       double dv, const int* colours = nullptr);
  static void DrawPointAndTangentOnSurfaces(const VekSurface* surface1, const VekSurface* surface2, const double uv[4],
                                            const double duv[4], const int* colours = nullptr);
  static VekMathVector DrawPointAndNormalOnSurface(const VekSurface* surface, double u, double v,
                                                   const int* colour = nullptr);
  static VekMathVector DrawPointAndDerivOnSurface(const VekSurface* surface, double u, double v, VekIsoParameter along,
                                                  const int* colour = nullptr);  // 1: along u, 2: along v
  static void DrawCurveData(const VekCurve* curve, const VekCrvParam& param, const int* colour = nullptr);
  static void DrawArrowOnPCurve(const VekPCurve* pcurve, VekBoolean atStart, const int* colour = nullptr);
  static void DrawCurveLimits(const VekCurve* curve, const VekCrvLimits& limits, const int* colour = nullptr);
  static void DrawSurfaceLimits(const VekSurface* surface, const VekSurLimits& limits, const int* colour = nullptr);
  // Appends twelve handles to the list, one for each edge, null for an edge without a length.
  static void DrawBox(VekGeoFactory* factory, const VekMathBox& box, VekListPtrVekIOzmObject& lines,
                      const int* colour = nullptr);
  static void DrawBox(VekGeoFactory* factory, const VekMathBox& box, const int* colour = nullptr);
  // Draws all edges of the box, and appends the lines to the list.
  static void DrawBox(VekGeoFactory* factory, const VekMathOBB& box, VekListPtrVekIOzmObject& lines,
                      const int* colour = nullptr);
  static void DrawBox(VekGeoFactory* factory, const VekMathOBB2D& box, VekListPtrVekIOzmObject& lines,
                      const int* colour = nullptr);

  // Draw control points, knots, axes or sections. Return 1 for the kinds that have such data.
  static VekBoolean DrawCurveConstructionData(const VekCurve* curve);
  static VekBoolean DrawCurveConstructionData_PCurve(const VekPCurve* pcurve);
  static VekBoolean DrawCurveConstructionData_KnotVec(const VekCurve* curve, const VekKnotVector* knots);
  static VekBoolean DrawCurveConstructionData_Nurbs(const VekNurbsCurve* curve);
  static VekBoolean DrawCurveConstructionData_PNurbs(const VekPNurbs* pcurve);
  static VekBoolean DrawCurveConstructionData_Spline(const VekSplineCurve* curve);
  static VekBoolean DrawCurveConstructionData_PSpline(const VekPSpline* pcurve);
  static VekBoolean DrawCurveConstructionData_PCircle(const VekPCircle* pcurve);
  static VekBoolean DrawCurveConstructionData_Circle(const VekCircle* curve);
  static VekBoolean DrawSurfaceConstructionData(const VekSurface* surface);
  static VekBoolean DrawSurfaceConstructionData_Nurbs(const VekNurbsSurface* surface);
  static VekBoolean DrawSurfaceConstructionData_Ruled(const VekGenericRuledSurface* surface);
  static VekBoolean DrawSurfaceConstructionData_Fillet(const VekGenericFillet* surface);

  // Check points: the debug display writes its files with everything that is shown at that moment.
  VekOzmActivateDebug* GetVisual();
  void RemoveVisual();
  // Shows the segment, or the point when both ends are one, at a check point of that name, and removes it again.
  void Visual_DrawLine(VekGeoFactory* factory, const VekMathPoint& p1, const VekMathPoint& p2, const char* name,
                       const int* colour = nullptr);
  void Visual_DrawLine(VekGeoFactory* factory, const VekMathPoint2D& p1, const VekMathPoint2D& p2, const char* name,
                       const int* colour = nullptr);

  // --- Listings and files
  void DumpFactory(VekGeoFactory* factory, const Str& title);  // every object with its lock count
  // Selects the channel and level for the lines that follow, and prints the sections of generic ruled surfaces below
  // the geometry.
  void DumpGeometry(int channel, int level, const VekGeometry* geometry);
  void DumpGeometry(int channel, int level, const VekKnotVector* knots);
  void DumpGeometry(int channel, int level, const VekMathCurve* curve);
  void DumpGeometry(int channel, int level, const VekMathAdvancedBox* box);
  static void PrintKnotVectorCache(const VekCurve*) {}  // there is none to be shown
  static void PrintKnotVectorCache(const VekSurface*) {}
  // Prints the sets of points, of parameters on the second surface (omitted when two surfaces are given), and of first
  // and second derivatives.
  void PrintInterpolationData(const Str& title, const VekSurface* const surfaces[2], const VekMathSetOfPointsND* points,
                              const VekMathSetOfPointsND* params, const VekMathSetOfPointsND* d1,
                              const VekMathSetOfPointsND* d2);
  static Str IsLocked(const VekGeometry* geometry, VekBoolean withID);

  static bool SaveFactory(const Str& fileName, VekGeoFactory* factory);  // false only without a factory
  // Draws axes and points into a file of their own. Returns false when that fails, or n or the margin is not positive.
  bool Plot2DPointsInNOzmFile(const VekString& fileName, int n, const double* x, const double* y, double margin,
                              double scale) const;

  // --- Lookups for the debugger: they create and change nothing
  static VekCurve* FindCurveFromParamReference(const VekCrvParamReference* reference, VekGeoFactory* factory);
  static VekCurve* FindCurveFromParamReference(const VekCrvLimits& limits, VekGeoFactory* factory);
  static VekCurve* FindCurveFromParamReference(const VekCrvParam& param, VekGeoFactory* factory);
  static VekSurface* FindSupportSurface(VekGeoFactory* factory, const VekSurParamReference* reference);
  static VekSurface* FindSupportSurface(VekGeoFactory* factory, const VekSurLimits& limits);
  static VekSurface* FindSupportSurface(VekGeoFactory* factory, const VekSurParam& param);
  static void GetAllSurfaces(VekGeoFactory* factory, VekListPtrVekSurface& surfaces);  // appends
  static VekEdgeCurve* HasParent(VekGeometry* geometry);  // the first edge curve that holds the p-curve
  static VekEdgeCurve* HasParent_PCurve(VekPCurve* pcurve);
  // Returns false, and leaves `param` unchanged, when the point does not lie on the given surface (null: any).
  static bool SurParamFromPointOnPCurve(const VekPointOnCurve* point, VekSurParam& param, const VekSurface* surface);
  static bool SurParamFromPointOnSurface(const VekPointOnSurface* point, VekSurParam& param, const VekSurface* surface);
  static void SwapBooleans(VekBoolean& a, VekBoolean& b);
  static void SwapSurfacePointers(VekSurface*& a, VekSurface*& b);
  static void SwapMathBoxes(VekMathBox& a, VekMathBox& b);
  static void SwapSurfaceLimits(VekSurLimits& a, VekSurLimits& b);
  static void SwapSetOfSurParams(VekSetOfSurParams& a, VekSetOfSurParams& b);

 protected:
  VekGeoOpDebug();

 private:
  struct State;

  static VekGeoOpDebug* Require();  // also while hidden
  static void ActivateOzmReplay(const VekGeometry* geometry);
  static void ActivateOzmReplay(const char* name);
  template <class View>
  static void ReadLimits(const void* view, VekCrvLimits& limits) {
    static_cast<const View*>(view)->GetLimits(limits);
  }
  using LimitsReader = void (*)(const void* view, VekCrvLimits& limits);
  static Str StringFromLimits(const void* view, LimitsReader read, int precision);
  static Str StringFromPlace(int arc, double local, const void* view, LimitsReader read, int mode, int precision);
  static void CreateLabelAt(const Str& name, const Str& text, const VekGeometry* geometry, const VekMathPoint& position,
                            const int* colour);
  void SelectTrace(int channel, int level);
  int OutputText(const char* text);  // null: what was composed
  void DumpGeometryData(const VekGeometry* geometry);

  static bool _AllTimersOn;
  static VekGeoOpAllTimers _TheGeoOpTimers;
  static int _TraceDecPt;

  std::unique_ptr<State> state_;
};

inline constexpr VekGeoOpDebug::XscaleLevel VekGeoOpDebug::_ScaleUnknown{0}, VekGeoOpDebug::_ScaleInvSqSqLen{1},
    VekGeoOpDebug::_ScaleInvSqLen{2}, VekGeoOpDebug::_ScaleInvLen{3}, VekGeoOpDebug::_ScaleInvSqrtLen{4},
    VekGeoOpDebug::_ScaleZero{5}, VekGeoOpDebug::_ScaleSqrtLen{6}, VekGeoOpDebug::_ScaleLen{7},
    VekGeoOpDebug::_ScaleSqLen{8}, VekGeoOpDebug::_ScaleVol{9};
