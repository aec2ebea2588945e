/*
 * Hands out the results of one evaluation from a flat array of consecutive triples, so the offsets
 * here must follow the order of that array.
 */
#include "VekSurEvalLocal.h"

#include "VekMathPoint.h"

void VekSurEvalLocal::GetPoint(VekMathPoint& point) const { point.SetCoord(values); }
// The array has no initial content, so derivatives may be read only if they were evaluated.
void VekSurEvalLocal::GetFirstDeriv(VekMathVector& Su, VekMathVector& Sv) const {
  Su.SetCoord(values + 3);
  Sv.SetCoord(values + 6);
}
void VekSurEvalLocal::GetSecondDeriv(VekMathVector& Suu, VekMathVector& Suv, VekMathVector& Svv) const {
  Suu.SetCoord(values + 9);
  Suv.SetCoord(values + 12);
  Svv.SetCoord(values + 15);
}
void VekSurEvalLocal::GetThirdDeriv(VekMathVector& Suuu, VekMathVector& Suuv, VekMathVector& Suvv,
                                    VekMathVector& Svvv) const {
  Suuu.SetCoord(values + 18);
  Suuv.SetCoord(values + 21);
  Suvv.SetCoord(values + 24);
  Svvv.SetCoord(values + 27);
}
int VekSurEvalLocal::GetNormal(VekMathVector& unitNormal) const {
  if (hasNormal) unitNormal.SetCoord(normal);
  return hasNormal;
}
