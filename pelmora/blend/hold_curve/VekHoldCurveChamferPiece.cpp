/*
 * Gives half the distance between both contacts of a section as its radius: contacts 6 apart yield
 * 3.
 */
#include "VekHoldCurveChamferPiece.h"

#include "VekBlendLayout.h"
#include "VekMathVector.h"

void VekHoldCurveChamferPiece::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  const std::vector<double> row = EvalRow(support, param);
  radius = 0.5 * (VekMathVector(&row[size_t(layout_.contacts[0].point)]) -
                  VekMathVector(&row[size_t(layout_.contacts[1].point)]))
                     .Norm();
}
