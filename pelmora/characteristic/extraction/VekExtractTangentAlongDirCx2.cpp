#include "VekExtractTangentAlongDirCx2.h"

#include <algorithm>
#include <cmath>

#include "VekExtractDirSearch.h"
#include "VekLocked.h"
#include "VekOzmVersionLevels.h"
#include "VekTakeKinksOut.h"
#include "pelmora/distance/VekEquationExtractSameTangent3D.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

class TangentAlongDir : public VekDirRelation {
 public:
  TangentAlongDir(VekSoftwareConfiguration* configuration, const VekCurve& curve, const VekMathDirection& direction)
      : configuration_(configuration), curve_(curve), direction_(direction) {}
  std::unique_ptr<VekMathFunctionX> CreateEquation(int arc) const override {
    return std::unique_ptr<VekMathFunctionX>(
        VekEquationExtractSameTangent3D::Create(configuration_, direction_, &curve_, arc));
  }
  double GetDeviation(const VekCrvParam& param) const override {
    const VekMathVector tangent = curve_.EvalFirstDeriv(param);
    const double speed = tangent.Norm();
    if (speed <= VekGetDefaultTolerance().AngleEpsilon()) return HUGE_VAL;
    return (direction_ ^ tangent).Norm() / speed;
  }
  double GetValue(const VekCrvParam& param, double deviation) const override {
    return curve_.EvalFirstDeriv(param).SquareNorm() * deviation * deviation;
  }

 private:
  VekSoftwareConfiguration* const configuration_;
  const VekCurve& curve_;
  const VekMathDirection direction_;
};

}  // namespace

VekExtractTangentAlongDirCx2::VekExtractTangentAlongDirCx2(VekGeoFactory* factory,
                                                           VekSoftwareConfiguration* configuration, VekCurve* curve,
                                                           const VekMathDirection& direction, VekPointOnCurve* start,
                                                           VekPointOnCurve* end)
    : VekExtractDirTangents(factory, configuration, curve, start, end), direction_(direction) {
  angle_ = GetModelTolerance().UpperAngle();
}

int VekExtractTangentAlongDirCx2::Run() {
  Clear();
  VekCrvParam start, end;
  GetCheckedLimits(start, end);
  VekRequireFinite(*this, "VekPointOnCurve", start, end);
  const VekLocked<const VekCurve> lock(curve_.Get());
  const VekTolerance& tolerance = GetModelTolerance();
  const double sine = std::sin(angle_);
  const bool skipsShort =
      GetOzmLevel(configuration_.Get(), "VekExtractTangentAlongDirCx2::Run") >= VekOzmVersionLevel_CornerFace_Perfo;
  const VekTemporary<VekNurbsCurve> smooth = VekTakeKinksOut(*curve_.Get());
  const VekCurve& searched = smooth ? *smooth : *curve_.Get();
  const TangentAlongDir relation(configuration_.Get(), searched, direction_);
  std::vector<VekCrvParam> points;
  std::vector<VekCrvLimits> curves;
  VekExtractDirSearch(configuration_.Get(), searched, tolerance, relation,
                      {.minLength = skipsShort ? tolerance.Epsg() : 0,
                       .deviation = std::max(sine, tolerance.AngleEpsilon()),
                       .valuePower = 0})
      .Run(start, end, points, curves);
  if (smooth) MoveToCurve(points, curves);
  Take(std::move(points), std::move(curves));
  return 0;
}
