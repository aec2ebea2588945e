#include "VekConstantFilletPtSurComputer.h"

#include "SolveFunctionX.h"
#include "VekConnectSupport.h"
#include "VekConstantFilletInterpol.h"
#include "VekConstantFilletPtSurEquation.h"
#include "VekGeoFactory.h"
#include "VekGeoOpInError.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

// The equation along a straight line of the parameter plane, from 0 to 1.
class EquationOnLine : public VekMathFunctionX {
 public:
  EquationOnLine(VekConnectEquation& equation, const VekSurParam& from, const VekSurParam& to)
      : equation_(equation), from_(from), to_(to) {}
  using VekMathFunctionX::Eval;
  const char* IsA() const override { return "EquationOnLine"; }
  double Eval(const double& w) const override {
    double x[2], f;
    Locate(w, x);
    equation_.Eval(x, &f);
    return f;
  }
  VekMathFunctionX* Duplicate() const override { return new EquationOnLine(*this); }
  void Locate(double w, double* x) const {
    x[0] = from_.GetParamU() + w * (to_.GetParamU() - from_.GetParamU());
    x[1] = from_.GetParamV() + w * (to_.GetParamV() - from_.GetParamV());
  }

 private:
  VekConnectEquation& equation_;
  const VekSurParam from_, to_;
};

}  // namespace

VekConstantFilletPtSurComputer::VekConstantFilletPtSurComputer(const VekBlendInput& input)
    : VekConnectComputer(VekConstantFilletInterpol::kPtSur, input),
      radius_(static_cast<const VekConstantFilletTool*>(input.tool)->GetRadius()) {
  if (!(radius_ >= tolerance_.Resolution()))
    (new VekGeoOpInError("GeoOpInSweepInvalidRadius_ERR_3007", "VekPelmora"))->Throw(__FILE__, __LINE__);
  if (tool_->GetSectionType() == 2)
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation,
                   "Sections that continue the curvature between these supports");
}

int VekConstantFilletPtSurComputer::Run() {
  const VekSurLimits limits = supports_[1].GetSurLimits();
  double bounds[4];
  limits.GetExtremities(bounds[0], bounds[2], bounds[1], bounds[3]);
  domain_ = extendedDomain_ = VekMathIntervalND(2, bounds);
  system_ = std::make_unique<VekConstantFilletPtSurEquation>(configuration_, sides_[0], sides_[1], radius_, tolerance_);
  VekMathSetOfPointsND starts(dimension_);
  if (!inputInits_) FindStarts(limits, starts);
  for (int k = 0; inputInits_ && k < inputInits_->GetNumberOfPoints(); ++k)
    if (IsSolution((*inputInits_)[k])) starts.AddPoint((*inputInits_)[k]);
  if (starts.GetNumberOfPoints() > 0) March(starts);
  return 0;
}

void VekConstantFilletPtSurComputer::FindStarts(const VekSurLimits& limits, VekMathSetOfPointsND& starts) {
  constexpr double kCorners[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  VekSurParam ends[2];
  for (int side = 0; side < 4; ++side) {
    for (int k = 0; k < 2; ++k) ends[k].SetParam(kCorners[side + k][0], kCorners[side + k][1], limits);
    FindStartsOnLine(ends[0], ends[1], kBySystems, starts);
  }
  if (starts.GetNumberOfPoints() > 0) return;
  // The contacts run around the foot.
  const VekMathPoint point = supports_[0].point->GetMathPoint();
  const std::unique_ptr<VekDistanceMinPtSur> search(
      VekCreateDistanceMin(factory_, configuration_, point, supports_[1].surface, 0, VekSkillUnrun));
  search->SetLimits(limits);
  search->Run();
  search->BeginningPoint();
  if (!search->NextPoint()) return;
  const VekSurParam foot = search->GetSurParam();
  for (const bool alongU : {true, false}) {
    for (int k = 0; k < 2; ++k) {
      ends[k].SetParam(k, k, limits);
      ends[k] = supports_[1].surface->CreateParam(alongU ? ends[k].GetParamU() : foot.GetParamU(),
                                                  alongU ? foot.GetParamV() : ends[k].GetParamV());
    }
    FindStartsOnLine(ends[0], ends[1], kByResearch, starts);
  }
}

void VekConstantFilletPtSurComputer::FindStartsOnLine(const VekSurParam& from, const VekSurParam& to, InitKind kind,
                                                      VekMathSetOfPointsND& starts) {
  const EquationOnLine function(*system_, from, to);
  VekMathSetOfPointsND roots(1);
  SolveFunctionX(function, VekMathInterval(0, 1), roots, nullptr, 1, configuration_);
  for (int k = 0; k < roots.GetNumberOfPoints(); ++k) {
    double x[2];
    function.Locate(roots[k][0], x);
    if (system_->IsSingularPoint(x)) continue;
    computedInits_[kind - kByContinuation].AddPoint(x);
    starts.AddPoint(x);
  }
}

int VekConstantFilletPtSurComputer::GetInitIndex() const { return GetResult().points->GetNumberOfPoints() / 2; }
