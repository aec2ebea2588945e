#pragma once

#include "PelmoraExport.h"
#include "pelmora/civil/VekCivilHorizParam.h"

// The five values of an element: A2 (R L), RADIUS, LENGTH, ANGLE and SHIFTING, by their types.
class PELMORA_EXPORT VekCivilHorizParamSet {
 public:
  static constexpr int kParams = 5;

  VekCivilHorizParamSet() = default;
  VekCivilHorizParamSet(const VekTolerance& tolerance, const double* a2, const double* length, const double* radius,
                        const double* angle, const double* shifting) {
    Fill(tolerance, a2, length, radius, angle, shifting);
  }
  // Anything that is no type of these returns a value that belongs to none.
  VekCivilHorizParam& operator[](int type) { return params_[type >= 0 && type < kParams ? type : kParams]; }
  const VekCivilHorizParam& operator[](int type) const { return const_cast<VekCivilHorizParamSet&>(*this)[type]; }

  // Copy the values that are set; null means a value that is not given.
  void Fill(const VekCivilHorizParamSet& other);
  void Fill(const VekCivilHorizParam& param) { (*this)[param.GetType()] = param; }
  void Fill(const VekTolerance& tolerance, const double* a2, const double* length, const double* radius,
            const double* angle, const double* shifting);
  // Copies a number, which may stand for an infinite value.
  void Fill(const VekTolerance& tolerance, VekCivilCurveDef::ParamType type, double value);
  void Reset();
  short GetNumberOfDefinedParameters() const;
  short GetNumberOfInfiniteParameters() const;

  void Stream(VekOzmStream& stream) const;
  void UnStream(const VekGeoQBRScaleManager* manager, int version, VekOzmStream& stream);

 private:
  VekCivilHorizParam params_[kParams + 1] = {
      VekCivilHorizParam(VekCivilCurveDef::A2),       VekCivilHorizParam(VekCivilCurveDef::RADIUS),
      VekCivilHorizParam(VekCivilCurveDef::LENGTH),   VekCivilHorizParam(VekCivilCurveDef::ANGLE),
      VekCivilHorizParam(VekCivilCurveDef::SHIFTING), VekCivilHorizParam(VekCivilCurveDef::NONE)};
};
