#pragma once

#include "VekCivilCurveDef.h"
#include "VekCivilCurveType.h"
#include "VekGeoOpDebug.h"
#include "VekOzmOutput.h"

// Where a trace line is composed before it is emitted. Values read as VekGeoOpDebug writes them.
class PELMORA_EXPORT VekGeoOpDebug::VekGeoOpDebugOutput {
 public:
  using Output = VekGeoOpDebugOutput;
  VekGeoOpDebugOutput() : out_(VekOzmOutput::Memory) {}
  virtual ~VekGeoOpDebugOutput() = default;

  void Get(std::string& text) const { out_.Get(text); }
  void Flush() { out_.Flush(); }  // starts a new line

  Output& operator<<(const char* text);
  Output& operator<<(const Str& text);
  Output& operator<<(VekBoolean value);  // "OK" or "KO"
  Output& operator<<(short value);
  Output& operator<<(int value);
  Output& operator<<(unsigned value);
  Output& operator<<(long value);
  Output& operator<<(unsigned long value);
  Output& operator<<(double value);
  Output& operator<<(const VekMathPoint& value);
  Output& operator<<(const VekMathPoint2D& value);
  Output& operator<<(const VekMathVector2D& value);
  Output& operator<<(const VekMathDirection& value);
  Output& operator<<(const VekMathDirection2D& value);
  Output& operator<<(const VekMathInterval& value);
  Output& operator<<(const VekCrvParam& value);
  Output& operator<<(const VekCrvLimits& value);
  Output& operator<<(const VekSurParam& value);
  Output& operator<<(const VekSurLimits& value);
  Output& operator<<(const VekGeometry* value);
  Output& operator<<(const VekMathSetOfLongs* value);
  Output& operator<<(VekCivilCurveType value);
  Output& operator<<(VekCivilInput_ClockOrientation value);
  Output& operator<<(VekCivilCurveDef::VekCivilRunStatus value);
  Output& operator<<(VekCivilCurveDef::ParamType value);

  // The same texts as strings.
  static Str Print(const VekCrvParam& value, int mode = 0, int precision = -1);
  static Str Print(const VekSurParam& value, int mode = 0, int precision = -1);
  static Str Print(VekBoolean value, int style = 1);
  static Str Print(double value, const XscaleLevel& = _ScaleLen, int precision = -1);
  static Str Print(const VekBoolean* values, int count, int style = 1);
  static Str Print(const int* values, int count);
  static Str Print(const VekMathVector2D& value, const XscaleLevel& = _ScaleLen);
  static Str Print(const VekGeometry* value, bool withSupport = false);

 private:
  VekOzmOutput out_;
};
