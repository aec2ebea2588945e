/*
 * Reads one value of an element's data, starting from NaN in case none comes.
 */
#include "CivilReference.h"

#include "VekCivilHorizCurveDataImp.h"

double CivilElement::Get(VekCivilCurveDef::ParamType type) const {
  double value = NAN;
  static_cast<const VekCivilHorizCurveDataImp*>(imp->GetCivilDataImp())->GetParam(type, value);
  return value;
}
