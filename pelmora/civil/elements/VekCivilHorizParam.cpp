/*
 * Implements one value of a transition together with its type and two flags, set and infinite. The
 * type decides how the value is assigned, printed and scaled when read. Writing and reading mirror
 * each other: flags come first, and a number follows only for a value that is set and finite.
 */
#include "pelmora/civil/VekCivilHorizParam.h"

#include <algorithm>
#include <cmath>

#include "VekCivilHorizParamSet.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

using Str = VekGeoOpDebug;

// Assignment only merges: a source of another type or without a value changes nothing. It
// therefore cannot clear a value; that takes Reset.
VekCivilHorizParam& VekCivilHorizParam::operator=(const VekCivilHorizParam& other) {
  if (other.type_ == type_ && other.isSet_) value_ = other.value_, isSet_ = true, isInfinite_ = other.isInfinite_;
  return *this;
}

// The number is stored as well as the flag, so code that compares GetValue, such as the radius
// check, sees a very large value.
void VekCivilHorizParam::SetInfinite() { value_ = VekMathInfinite, isSet_ = isInfinite_ = true; }

// A type outside the set selects its spare slot, whose type is NONE, so the assignment above drops
// the value.
void VekCivilHorizParam::Fill(VekCivilHorizParamSet& set) const { set[type_] = *this; }

VekUnicodeString VekCivilHorizParam::String(int precision) const {
  // A2 is a product of two lengths and an angle has no length in it, so each needs its own scale
  // for printing.
  const auto& scale = type_ == VekCivilCurveDef::A2      ? Str::_ScaleSqLen
                      : type_ == VekCivilCurveDef::ANGLE ? Str::_ScaleZero
                                                         : Str::_ScaleLen;
  const VekUnicodeString name = Str::StringFromCivilCurveParamType(type_, true) + VekUnicodeString(" = ");
  if (!isSet_) return name + VekUnicodeString("Not set");
  return name + (isInfinite_ ? VekUnicodeString(" Infinite") : Str::StringFromDouble(value_, scale, precision));
}

// Equal means the same flags and, for finite values, a difference within a share of the larger
// magnitude, which makes the test symmetric. For 200 and 199 the allowed error is 2000 times
// RelativeEpsilon, or 20000 times when loose. Two unset or two infinite values agree without a
// look at the number.
bool VekCivilHorizParam::ValidateParam(const VekCivilHorizParam& reference, const VekTolerance& tolerance, bool loose,
                                       VekOzmOutput* out) const {
  const char* fault = nullptr;
  if (isSet_ != reference.isSet_) {
    fault = isSet_ ? " is unexpectedly computed" : " is unexpectedly not computed";
  } else if (isSet_ && isInfinite_ != reference.isInfinite_) {
    fault = isInfinite_ ? " is INFINITE but reference is not" : " is not INFINITE but reference is";
  } else if (isSet_ && !isInfinite_) {
    // The allowed error of a value that was solved for again from rounded ones.
    const double relative = tolerance.RelativeEpsilon() * (loose ? 100 : 10);
    if (std::fabs(value_ - reference.value_) <= std::max(std::fabs(value_), std::fabs(reference.value_)) * relative)
      return true;
    // The output is optional; without it only the result tells of a mismatch.
    if (out)
      *out << "Validation of " << Str::StringFromCivilCurveParamType(type_, true)
           << " is KO\n  Out parameter: " << Str::StringFromDouble(value_, Str::_ScaleLen, 12)
           << "\n  Ref parameter: " << Str::StringFromDouble(reference.value_, Str::_ScaleLen, 12) << "\n";
    return false;
  }
  if (fault && out) *out << String(-1) << fault << "\n";
  return !fault;
}

void VekCivilHorizParam::Stream(VekOzmStream& stream) const {
  stream.WriteLong(type_);
  Stream_ValueData(stream);
}

// Writes no type. A set relies on the order of its slots instead, while Stream puts the type in
// front.
void VekCivilHorizParam::Stream_ValueData(VekOzmStream& stream) const {
  stream.WriteBoolean(isSet_);
  if (!isSet_) return;
  stream.WriteBoolean(isInfinite_);
  if (!isInfinite_) stream.WriteDouble(value_);
}

VekCivilHorizParam VekCivilHorizParam::UnStream(const VekGeoQBRScaleManager* manager, int version,
                                                VekOzmStream& stream) {
  int type = VekCivilCurveDef::NONE;
  stream.ReadLong(type);
  // The type has to be known before the value is read, because it selects the scale exponent.
  VekCivilHorizParam param(static_cast<ParamType>(type));
  param.UnStream_ValueData(manager, version, stream);
  return param;
}

void VekCivilHorizParam::UnStream_ValueData(const VekGeoQBRScaleManager* manager, int, VekOzmStream& stream) {
  const bool isSet = stream.Read<bool>();
  // Leaves the parameter as it was, so only a fresh or reset one ends up unset.
  if (!isSet) return;
  const bool isInfinite = stream.Read<bool>();
  if (isInfinite) return SetInfinite();
  // The power of the length unit in the value: 2 for A2, 0 for an angle, 1 for a length, radius or
  // shifting.
  const double exponent = type_ == VekCivilCurveDef::A2 ? 2 : type_ == VekCivilCurveDef::ANGLE ? 0 : 1;
  SetValue(VekGeoQBRScaleManager::ReadDouble(const_cast<VekGeoQBRScaleManager*>(manager), stream, exponent));
}
