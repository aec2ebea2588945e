/*
 * Works on the five values of a transition as a whole: merging, counting, writing and reading
 * them. Slots are indexed by parameter type, and that order is also the stream format, since no
 * types are written. A sixth slot takes accesses with an unknown type and stays out of merging,
 * counts and streams.
 */
#include "VekCivilHorizParamSet.h"

#include <algorithm>

#include "VekCivilElementVersion.h"
#include "VekMathConstants.h"
#include "VekOzmStream.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Values that are unset in the other set keep their present content here, as the assignment skips
// them. Call Reset first to get an exact copy.
void VekCivilHorizParamSet::Fill(const VekCivilHorizParamSet& other) {
  for (int i = 0; i < kParams; ++i) params_[i] = other.params_[i];
}

void VekCivilHorizParamSet::Fill(const VekTolerance& tolerance, const double* a2, const double* length,
                                 const double* radius, const double* angle, const double* shifting) {
  // Must follow the order of ParamType, where the radius precedes the length, unlike in the
  // argument list.
  const double* const values[kParams] = {a2, radius, length, angle, shifting};
  for (int i = 0; i < kParams; ++i)
    if (values[i]) Fill(tolerance, static_cast<VekCivilCurveDef::ParamType>(i), *values[i]);
}

void VekCivilHorizParamSet::Fill(const VekTolerance& tolerance, VekCivilCurveDef::ParamType type, double value) {
  // The product of a radius and a length grows with the square of the unit.
  const double most = VekMathInfinite * (type == VekCivilCurveDef::A2 ? std::max(1., tolerance.SquareScale()) : 1);
  // For A2 the threshold may lie far above VekMathInfinite, so that exact number is tested
  // separately. With a SquareScale of 100, an A2 of 50 times VekMathInfinite is still finite.
  const bool isInfinite = value == VekMathInfinite || value >= most;
  isInfinite ? (*this)[type].SetInfinite() : (*this)[type].SetValue(value);
}

void VekCivilHorizParamSet::Reset() {
  for (VekCivilHorizParam& param : params_) param.Reset();
}

short VekCivilHorizParamSet::GetNumberOfDefinedParameters() const {
  return std::count_if(params_, params_ + kParams, [](const VekCivilHorizParam& p) { return p.IsValueSet(); });
}

// Infinite values also count as defined, because SetInfinite raises both flags.
short VekCivilHorizParamSet::GetNumberOfInfiniteParameters() const {
  return std::count_if(params_, params_ + kParams, [](const VekCivilHorizParam& p) { return p.IsInfinite(); });
}

void VekCivilHorizParamSet::Stream(VekOzmStream& stream) const {
  for (int i = 0; i < kParams; ++i) params_[i].Stream_ValueData(stream);
}

void VekCivilHorizParamSet::UnStream(const VekGeoQBRScaleManager* manager, int version, VekOzmStream& stream) {
  if (version < VekCivilElementVersion::kHasInfiniteValues) {  // a value and whether it is set
    for (int i = 0; i < kParams; ++i) {
      const double exponent = i == VekCivilCurveDef::A2 ? 2 : i == VekCivilCurveDef::ANGLE ? 0 : 1;
      const double value =
          VekGeoQBRScaleManager::ReadDouble(const_cast<VekGeoQBRScaleManager*>(manager), stream, exponent);
      // In this layout the number is present even for an unset value and comes before its flag, so
      // it must be read either way to keep the stream in step.
      const bool isSet = stream.Read<bool>();
      if (isSet) params_[i].SetValue(value);
    }
    return;
  }
  int count = 0;
  // The count is read only to move past it; the number of slots is fixed.
  if (version < VekCivilElementVersion::kLacksFormerCount) stream.ReadLong(count);
  for (int i = 0; i < kParams; ++i) params_[i].UnStream_ValueData(manager, version, stream);
}
