/*
 * Evaluates the product of two surface normals, and its derivative, at places along their common
 * curve. Both evaluations begin with ComputeParams, which scales the variable to a parameter of
 * the first p-curve and inverts the point there on the second one, so that both normals belong to
 * one place in space. If that fails, it raises before a normal is computed.
 */
#include "VekMinAngleFunction.h"

#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/framework/VekRaiseIntern.h"

VekMinAngleFunction::VekMinAngleFunction(const VekPCurve* pcurve1, const VekCrvLimits& limits1,
                                         const VekPCurve* pcurve2, const VekCrvLimits& limits2)
    : pcurves_{pcurve1, pcurve2},
      surfaces_{pcurve1->GetSurface(), pcurve2->GetSurface()},
      limits_{limits1, limits2},
      scale_(pcurve1->GetToleranceObject().Scale()) {}

const VekTolerance& VekMinAngleFunction::GetTolerance() const { return pcurves_[0]->GetToleranceObject(); }

void VekMinAngleFunction::ComputeParams(double t, VekCrvParam& param1, VekCrvParam& param2) const {
  pcurves_[0]->CreateParam(t * scale_, param1);
  // Dividing by the scale and multiplying again may change an end of the limits by rounding.
  if (!limits_[0].IsContaining(param1, GetTolerance().Epsg()) ||
      !pcurves_[1]->InvertPoint(pcurves_[0]->EvalPoint(param1), limits_[1], param2))
    VekRaiseIntern(VekGeoOpeInternError::ImpossibleParameter, "MinAngleFunc::Eval ");
}

double VekMinAngleFunction::Eval(const double& t) const {
  VekCrvParam params[2];
  ComputeParams(t, params[0], params[1]);
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i) {
    const VekSurParam place = pcurves_[i]->GetSurParam(params[i]);
    pcurves_[i]->GetSurface()->EvalNormal(place, normals[i]);
  }
  return normals[0] * normals[1];
}

double VekMinAngleFunction::EvalFirstDeriv(const double& t) const {
  VekCrvParam params[2];
  ComputeParams(t, params[0], params[1]);
  VekMathVector normals[2], changes[2], tangents[2];
  for (int i = 0; i < 2; ++i) {
    VekSurParam place;
    VekMathVector2D direction;
    pcurves_[i]->EvalUV(params[i], VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &direction);
    tangents[i] = pcurves_[i]->EvalFirstDeriv(params[i]);
    if (i == 1) {  // the second curve's parameter runs along at its own speed, perhaps backwards
      const double along = tangents[0] * tangents[1], speed = tangents[1].Norm();
      // Turns the second direction into a change per unit of the first parameter. With the
      // tangents (1, 0, 0) and (-2, 0, 0) the factor is -0.5. If the product or the speed is 0, so
      // is the factor, and the second normal counts as constant.
      direction *= along == 0 || speed == 0 ? 0 : std::copysign(tangents[0].Norm() / speed, along);
    }
    double jet[9];  // the unit normal with its derivatives in u and v
    // A surface that yields no derivatives of its normal here makes the slope 0 and raises
    // nothing.
    if (!pcurves_[i]->GetSurface()->EvalNormalJet(place.GetPatchU(), place.GetPatchV(), place.GetParamU(),
                                                  place.GetParamV(), 1, jet))
      return 0;
    normals[i] = VekMathVector(jet);
    changes[i] = direction[0] * VekMathVector(jet + 3) + direction[1] * VekMathVector(jet + 6);
  }
  // The scale comes from the chain rule, as the parameter is t times it.
  return scale_ * (changes[0] * normals[1] + normals[0] * changes[1]);
}
