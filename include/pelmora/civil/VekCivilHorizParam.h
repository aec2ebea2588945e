#pragma once

#include "PelmoraExport.h"
#include "VekCivilCurveParam.h"

class VekCivilHorizParamSet;
class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekTolerance;
class VekUnicodeString;

// One of the values that define an element of an alignment. It may be missing, or infinite: the radius of a straight
// end.
class PELMORA_EXPORT VekCivilHorizParam {
 public:
  using ParamType = VekCivilCurveDef::ParamType;

  explicit VekCivilHorizParam(ParamType type) : type_(type) {}  // not set
  VekCivilHorizParam(double value, ParamType type) : type_(type), isSet_(true), value_(value) {}
  VekCivilHorizParam(const VekCivilCurveParam& param)
      : type_(param.GetType()), isSet_(param.IsValueSet() != 0), value_(param.GetValue()) {}
  VekCivilHorizParam(const VekCivilHorizParam&) = default;
  // Does nothing unless the other value is set and of the same type.
  VekCivilHorizParam& operator=(const VekCivilHorizParam& other);
  void Set(const VekCivilHorizParam& other) { *this = other; }

  void SetValue(double value) { value_ = value, isSet_ = true, isInfinite_ = false; }
  void SetInfinite();
  void Reset() { value_ = 0, isSet_ = isInfinite_ = false; }
  ParamType GetType() const { return type_; }
  double GetValue() const { return value_; }  // VekMathInfinite when infinite, 0 when not set
  bool IsValueSet() const { return isSet_; }
  bool IsInfinite() const { return isInfinite_; }
  void Fill(VekCivilHorizParamSet& set) const;  // sets the value of this type there

  VekUnicodeString String(int precision) const;  // -1: the usual one
  // Returns whether this computed value equals a reference. Writes differences to `out` unless that is null.
  bool ValidateParam(const VekCivilHorizParam& reference, const VekTolerance& tolerance, bool loose,
                     VekOzmOutput* out) const;

  void Stream(VekOzmStream& stream) const;
  void Stream_ValueData(VekOzmStream& stream) const;  // without the type
  static VekCivilHorizParam UnStream(const VekGeoQBRScaleManager* manager, int version, VekOzmStream& stream);
  void UnStream_ValueData(const VekGeoQBRScaleManager* manager, int version, VekOzmStream& stream);

 private:
  ParamType type_;
  bool isSet_ = false, isInfinite_ = false;
  double value_ = 0;
};
