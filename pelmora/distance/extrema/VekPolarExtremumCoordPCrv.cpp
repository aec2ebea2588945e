/*
 * Finds where a curve in the parameter plane of a surface has its greatest or least distance from
 * a centre, or its greatest or least angle around it. RunOperator goes through the arcs within the
 * limits, sees each through an ArcView whose roots are the candidates inside it, adds the ends and
 * keeps the best one. GetSolution, the output and its comparison read that stored result, so the
 * operator has to run first. The remaining functions write the input to a stream and build the
 * operator from it again, which works only while both sides keep the same order.
 */
#include "pelmora/distance/VekPolarExtremumCoordPCrv.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "SolveFunctionX.h"
#include "VekArcParts.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLocked.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// An arc seen from a place. Its values are how fast it comes nearer or turns: 0 where radius or angle is extreme.
class ArcView : public VekMathBasisFunctionX {
 public:
  // Keeps the pointers to u and v without owning them, so both must outlive the view and its
  // duplicates.
  ArcView(const VekMathFunctionX* u, const VekMathFunctionX* v, const VekSurParam& centre, bool turns,
          const VekTolerance& tolerance)
      : VekMathBasisFunctionX(tolerance), c_{u, v}, centre_{centre.GetParamU(), centre.GetParamV()}, turns_(turns) {}
  const char* IsA() const override { return "VekPolarExtremumCoordPCrv::ArcView"; }
  bool IsOption(int options) const override { return (options & ~0x33) == 0; }
  VekMathFunctionX* Duplicate() const override { return new ArcView(*this); }

  using VekMathBasisFunctionX::Eval;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  // The way from the centre is (x, y). The first form is the squared radius times the speed of the
  // angle, the second the radius times its own speed. Neither needs a division, so both are simply
  // 0 at the centre itself.
  double Eval(const double& t) const override {
    const double x = GetWay(0, t), y = GetWay(1, t), dx = c_[0]->EvalFirstDeriv(t), dy = c_[1]->EvalFirstDeriv(t);
    return turns_ ? x * dy - y * dx : x * dx + y * dy;
  }
  double EvalFirstDeriv(const double& t) const override {
    const double x = GetWay(0, t), y = GetWay(1, t), ddx = c_[0]->EvalSecondDeriv(t), ddy = c_[1]->EvalSecondDeriv(t);
    // The products of the two first derivatives cancel here, which leaves the second derivatives
    // alone.
    if (turns_) return x * ddy - y * ddx;
    const double dx = c_[0]->EvalFirstDeriv(t), dy = c_[1]->EvalFirstDeriv(t);
    return x * ddx + y * ddy + dx * dx + dy * dy;
  }
  // Encloses the values over the whole of t. It may be wider than they are, as each factor is
  // bounded on its own.
  VekMathInterval Eval(const VekMathInterval& t) const override {
    const VekMathInterval x = GetWay(0, t), y = GetWay(1, t), dx = c_[0]->EvalFirstDeriv(t),
                          dy = c_[1]->EvalFirstDeriv(t);
    return turns_ ? x * dy - y * dx : x * dx + y * dy;
  }
  VekMathInterval EvalFirstDeriv(const VekMathInterval& t) const override {
    const VekMathInterval x = GetWay(0, t), y = GetWay(1, t), ddx = c_[0]->EvalSecondDeriv(t),
                          ddy = c_[1]->EvalSecondDeriv(t);
    if (turns_) return x * ddy - y * ddx;
    // A square is never negative, while the plain product of an interval with itself may be: [-1,
    // 2] times [-1, 2] reaches down to -2.
    return x * ddx + y * ddy + square(c_[0]->EvalFirstDeriv(t)) + square(c_[1]->EvalFirstDeriv(t));
  }

  double GetRadius(double t) const { return std::hypot(GetWay(0, t), GetWay(1, t)); }
  double GetAngle(double t) const { return std::atan2(GetWay(1, t), GetWay(0, t)); }
  // Returns the angle through which it turns. Halves the way until all of a piece lies on one side of the centre.
  double GetTurn(double a, double b, int depth = 0) const {
    // Ends the halving where the arc runs through the centre: a piece that holds the centre never
    // lies ahead of it.
    constexpr int kMostHalvings = 40;
    const double middle = 0.5 * (a + b), x = GetWay(0, middle), y = GetWay(1, middle);
    const VekMathInterval over(a, b), ahead = x * GetWay(0, over) + y * GetWay(1, over);
    // When the whole piece lies ahead of the centre, as seen towards its middle, both ends are
    // less than a quarter turn from that middle. The piece then turns by less than half a circle,
    // and its ends alone tell the angle.
    if (ahead.GetMin() > 0 || depth >= kMostHalvings) {
      const double x0 = GetWay(0, a), y0 = GetWay(1, a), x1 = GetWay(0, b), y1 = GetWay(1, b);
      // The signed angle from the first end to the second, positive from u towards v. It is 0 when
      // both places are the same, so a root at an end of the arc does no harm.
      return std::atan2(x0 * y1 - y0 * x1, x0 * x1 + y0 * y1);
    }
    // The ends of a three-quarter circle alone would give -90 degrees; its pieces add up to 270.
    return GetTurn(a, middle, depth + 1) + GetTurn(middle, b, depth + 1);
  }

 private:
  double GetWay(int k, double t) const { return c_[k]->Eval(t) - centre_[k]; }
  VekMathInterval GetWay(int k, const VekMathInterval& t) const { return c_[k]->Eval(t) - centre_[k]; }
  const VekMathFunctionX* const c_[2];
  const double centre_[2];
  const bool turns_;
};

}  // namespace

VekPolarExtremumCoordPCrv::VekPolarExtremumCoordPCrv(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     const VekPCurve* curve, const VekCrvLimits& limits,
                                                     const VekSurParam& centre, int coordinate, int kind)
    : VekGeoOperator(factory),
      configuration_(configuration),
      curve_(curve),
      limits_(limits),
      centre_(centre),
      coordinate_(coordinate),
      kind_(kind) {}

// Leaves param and value as they were when nothing was found, so the caller has to look at the
// returned flag.
int VekPolarExtremumCoordPCrv::GetSolution(VekCrvParam& param, double& value) const {
  if (isFound_) param = param_, value = value_;
  return isFound_;
}

// Returns 1 only for a missing curve. Limits that yield no part of an arc still return 0, with
// nothing found.
int VekPolarExtremumCoordPCrv::RunOperator() {
  isFound_ = false;
  if (VekReportIf(!VekIsGiven(curve_))) return 1;
  const VekLocked<const VekCurve> lock(curve_);
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  const std::vector<VekArcPart> parts = VekGetArcParts(*curve_, limits_);
  // Stands outside the loop to carry the angle from one arc to the next.
  double angle = 0;
  for (const auto& [arc, low, high] : parts) {
    CheckInterrupt();
    const VekMathFunctionX *u, *v;
    curve_->GetArcEquationUV(arc, u, v);
    const ArcView view(u, v, centre_, coordinate_ == Angle, tolerance);
    VekMathSetOfPointsND roots(1);
    SolveFunctionX(view, VekMathInterval(low, high), roots);
    // The extremum may lie at an end, where the slope need not vanish. The ends also give a value
    // when there are no roots.
    std::vector<double> places = {low, high};
    for (int i = 0; i < roots.GetNumberOfPoints(); ++i) places.push_back(roots[i][0]);
    // The turns are added from each place to the next, so the places must follow the arc.
    std::sort(places.begin(), places.end());
    if (arc == parts.front().arc) angle = view.GetAngle(low);
    for (size_t i = 0; i < places.size(); ++i) {
      // Adding up turns keeps the angle continuous where atan2 would jump: from 170 degrees a turn
      // by 20 leads to 190, not to -170. The result may therefore exceed half a circle.
      if (coordinate_ == Angle && i > 0) angle += view.GetTurn(places[i - 1], places[i]);
      const double value = coordinate_ == Angle ? angle : view.GetRadius(places[i]);
      // Of equal values the first along the curve stays.
      if (isFound_ && (kind_ == Maximum ? value <= value_ : value >= value_)) continue;
      isFound_ = true, value_ = value;
      param_.SetParam(places[i], arc, curve_->GetParamReference());
    }
  }
  return 0;
}

// --- Record, replay and dumps

const VekString* VekPolarExtremumCoordPCrv::GetOperatorId() { return VekIdOf<"VekPolarExtremumCoordPCrv">(); }
VekGeoOpTimer* VekPolarExtremumCoordPCrv::GetTimer() { return VekTimerOf<"VekPolarExtremumCoordPCrv">(); }

void VekPolarExtremumCoordPCrv::WriteInput(VekOzmStream& stream) {
  VekGeometry* curve = const_cast<VekPCurve*>(curve_);
  stream.WriteGeometryZ9(&curve, 1);
  // Nothing follows a missing curve, and the loader below gives up at the same point.
  if (!curve) return;
  stream.WriteCrvLimits(limits_, curve_);
  stream.WriteSurParam(centre_, curve_->GetSurface());
  stream.WriteLong(coordinate_);
  stream.WriteLong(kind_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Reads in the order in which WriteInput writes: curve, limits, centre, coordinate, kind,
// configuration. A change to one needs the same change to the other.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekPolarExtremumCoordPCrv(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "", "VekPolarExtremumCoordPCrv");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekPCurve::kType))) return nullptr;
  const auto* const curve = VekReadAs<VekPCurve>(input.geometry);
  const VekCrvLimits limits = VekGeoQBRScaleManager::ReadCrvLimits(input.scale.get(), stream, curve);
  const VekSurParam centre = VekGeoQBRScaleManager::ReadSurParam(input.scale.get(), stream, curve->GetSurface());
  const int coordinate = stream.Read<int>();
  const int kind = stream.Read<int>();
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  return input.HandOver(std::make_unique<VekPolarExtremumCoordPCrv>(input.factory, configuration, curve, limits, centre,
                                                                    coordinate, kind));
}
static const VekReplayLoader loader("VekPolarExtremumCoordPCrv", &VekLoadVekPolarExtremumCoordPCrv, 1);

// Writes the value even when nothing was found, so that readers can fetch both without looking at
// the flag.
void VekPolarExtremumCoordPCrv::WriteOutput(VekOzmStream& stream) {
  stream.WriteBoolean(isFound_);
  stream.WriteDouble(value_);
}

static void Tell(VekOzmOutput& out, bool isFound, double value) {
  if (isFound)
    out << "Extremum : " << value << "\n";
  else
    out << "No extremum\n";
}

void VekPolarExtremumCoordPCrv::DumpOutput(VekOzmOutput& out) { Tell(out, isFound_, value_); }

void VekPolarExtremumCoordPCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  double value;
  const bool isFound = stream.Read<bool>();
  // An angle does not change with the scale of a model, so it is read with 0 where a radius has 1.
  VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, coordinate_ == Angle ? 0 : 1,
                                    value);
  Tell(out, isFound, value);
}

uchar VekPolarExtremumCoordPCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  double value;
  const bool isFound = stream.Read<bool>();
  VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, coordinate_ == Angle ? 0 : 1,
                                    value);
  const double slack =
      coordinate_ == Angle ? VekGetDefaultTolerance().AngleEpsilon() : curve_->GetToleranceObject().Resolution();
  // Two runs without an extremum agree whatever their values are. The place on the curve is not
  // compared, as it is not in the output.
  const bool agrees = (isFound != 0) == isFound_ && (!isFound_ || std::fabs(value - value_) <= slack);
  if (!agrees) out << "The extrema are different.\n";
  return agrees;
}
