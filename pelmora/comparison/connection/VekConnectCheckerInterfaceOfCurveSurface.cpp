/*
 * Measures how well an edge curve joins a surface at one point of the edge: the gap, the angle and
 * the difference in curvature, as chosen by the bits of evaluation_. RunOperator clears the
 * results, checks the inputs and lets Measure fill results_; the getters give them out only while
 * isRunOk_ is set. For a replay the loader rebuilds the operator from what WriteInput wrote, and
 * ValidateOutput compares the results of the new run with the recorded ones.
 */
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurveSurface.h"

#include <cmath>
#include <memory>

#include "VekConnectCheckerBounds.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathCurveGData.h"
#include "VekMathLocalConnectChecker.h"
#include "VekMathSurfaceGData.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/comparison/VekConnectCheckerCrvUtilities.h"
#include "pelmora/comparison/VekConnectCheckerSurUtilities.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasCurvatureTolerances = 2, kNewest = 2 };

}  // namespace

using Checker = VekConnectCheckerInterfaceOfCurveSurface;
using ScaleManager = VekGeoQBRScaleManager;

// A curvature is one over a length, so the default bounds shrink as the scale grows: at scale 1000
// they are 1e-10 and 1e4.
Checker::VekConnectCheckerInterfaceOfCurveSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                  const VekEdgeCurve* edge, const VekPointOnEdgeCurve* start,
                                                  const VekPointOnEdgeCurve* end, const VekPointOnEdgeCurve* at,
                                                  const VekSurface* surface, const VekSurLimits& limits)
    : VekOzmOperator(factory),
      configuration_(configuration),
      edge_(edge),
      start_(start),
      end_(end),
      at_(at),
      surface_(surface),
      limits_(limits),
      curvatureTolerances_{kLeastCurvature / VekToleranceOf(factory).Scale(),
                           kMostCurvature / VekToleranceOf(factory).Scale()} {}

// Also deletes the container of a scaled replay.
Checker::~VekConnectCheckerInterfaceOfCurveSurface() { ScaleManager::DeleteScaleManager(this); }

VEK_CLASS_RECORD(VekConnectCheckerInterfaceOfCurveSurface, VekOzmOperator)

void Checker::SetTypeOfEvaluation(int bits) {
  if (bits >= 8) VekOzmnull();
  evaluation_ = bits;
  // The results at hand may lack the measures now asked for, so another run is needed before the
  // getters answer.
  isRunOk_ = false;
}

void Checker::SetCurvatureTolerances(double low, double high) {
  curvatureTolerances_[0] = low, curvatureTolerances_[1] = high;
}

// A result is given out only if its measure was asked for and the last run succeeded.
bool Checker::Can(int bit) const {
  const bool can = (evaluation_ & bit) && isRunOk_;
  if (!can) VekOzmnull();
  return can;
}

// Zero also comes back when there is no result, so it does not by itself prove contact.
double Checker::GetDistance() const { return Can(1) ? results_.gap : 0; }
double Checker::GetAngle() const { return Can(2) ? results_.angle : 0; }

// On a return of 0 both outputs are left as they were.
int Checker::GetCurvatureAndConvexity(double& fraction, uchar& sameConvexity) const {
  if (!Can(4)) return 0;
  fraction = results_.curvature, sameConvexity = !results_.isOpposite;
  return 1;
}

// The same result in percent: a stored 0.4 becomes 40.
int Checker::GetCurvatureDeviation(double& deviation, uchar& sameConvexity) const {
  if (!GetCurvatureAndConvexity(deviation, sameConvexity)) return 0;
  deviation *= 100;
  return 1;
}

// --- The run

int Checker::RunOperator() {
  // Cleared first, so that a failed run leaves nothing of an earlier one.
  results_ = Results();
  isRunOk_ = false;
  if (VekReportIf(!GetFactory() || !(evaluation_ & 7) || !VekIsGiven(edge_) || !VekIsGiven(start_) ||
                  !VekIsGiven(end_) || !VekIsGiven(at_) || !VekIsGiven(surface_) || limits_.IsEmpty()))
    return 0;
  // Success is kept in isRunOk_ alone; the return value is 0 either way.
  isRunOk_ = Measure();
  return 0;
}

// Goes up by order: first the point and its foot on the surface, then tangent and normal, then
// second derivatives, leaving as soon as no higher measure is wanted. One failing step fails the
// whole run, even when the gap was already found.
bool Checker::Measure() {
  VekCrvParam start, end, at;
  if (!start_->GetParam(edge_, start) || !end_->GetParam(edge_, end) || !at_->GetParam(edge_, at)) return false;
  const VekCrvLimits range(start, end, 1);
  // At a knot the arc inside the limits is evaluated.
  double low, high;
  int lowArc, highArc;
  // At a knot two arcs share one parameter but may differ in their derivatives. The extremities
  // name the arc on the inner side of each end.
  range.GetLocalExtremities(low, high, lowArc, highArc);
  if (at == range.GetHigh())
    at = edge_->CreateParam(high, highArc);
  else if (at == range.GetLow())
    at = edge_->CreateParam(low, lowArc);

  const VekMathPoint point = edge_->EvalPoint(at);
  // Created without running, because the border mode has to be set first.
  const std::unique_ptr<VekDistanceMinPtSur> nearest(
      VekCreateDistanceMinLim(GetFactory(), configuration_.Get(), point, surface_, &limits_, 1, VekSkillUnrun));
  if (!nearest) return false;
  nearest->SetBorderSolutionMode(true);
  nearest->Run();
  nearest->BeginningPoint();
  // The first solution serves as the foot; without one there is nothing to compare.
  if (!nearest->NextPoint()) return false;
  VekSurParam foot = nearest->GetSurParam();
  const VekConnectCheckerSurUtilities inside(GetFactory(), configuration_.Get(), surface_, limits_);
  // Done before the first evaluation, since the point, the normal and the derivatives below all
  // start from this foot.
  inside.AttachInside(foot);

  VekMathCurveGData curve;
  VekMathSurfaceGData surface;
  // Each order has the bits of the lower ones: 7 for point, first and second derivatives, 3
  // without the second, 1 for the point alone.
  const int order = evaluation_ & 4 ? 7 : evaluation_ & 2 ? 3 : 1;
  curve.SetDataOrder(order), surface.SetDataOrder(order);
  curve.SetPoint(point), surface.SetPoint(surface_->EvalPoint(foot));
  VekMathLocalConnectChecker checker(
      GetModelTolerance(), GetOzmLevel(configuration_.Get(), "VekConnectCheckerInterfaceOfCurveSurface::Run") >=
                               VekOzmVersionLevel_Sweep_XScaleR32SP2);
  checker.SetCurvatureTolerances(curvatureTolerances_[0], curvatureTolerances_[1]);
  // A lower measure may be left out while a higher one is wanted: with evaluation_ 4 only
  // G2Continuity runs, but the data are still gathered up to order 7.
  if ((evaluation_ & 1) && !checker.G0Continuity(curve, surface, results_.gap)) return false;
  if (order == 1) return true;

  VekConnectCheckerCrvUtilities utilities(GetFactory(), configuration_.Get(), edge_, &range, &at);
  VekMathVector normal;
  if (!utilities.Run() || !surface_->EvalNormal(foot, normal)) return false;
  int p, q;
  // At a regular place p is 1 and the first derivative is enough; the orders and their derivatives
  // are passed on only for singular places.
  const VekMathVector dp = utilities.GetPOrderDerivative(&p), dq = utilities.GetQOrderDerivative(&q);
  results_.isLine = utilities.IsALine();
  curve.SetFirstDeriv(utilities.GetFirstDerivative());
  curve.SetSecondDeriv(utilities.GetSecDerivative());
  curve.SetLine(results_.isLine);
  // A line has no normal of any order: one beyond twice that of the tangent means no curvature.
  if (p > 1) curve.SetSingularOrders(p, results_.isLine ? 2 * p + 1 : q, dp, dq);
  surface.SetNormal(normal);
  if ((evaluation_ & 2) && !checker.G1Continuity(curve, surface, results_.angle)) return false;
  if (!(evaluation_ & 4)) return true;

  VekMathVector Su, Sv, Suu, Suv, Svv;
  VekSurParam used;
  // The second derivatives are taken at the parameter that the first ones report as used, so that
  // both belong to the same place.
  if (!inside.ComputeFirstDeriv(foot, Su, Sv, used)) return false;
  surface_->EvalSecondDeriv(used, Suu, Suv, Svv);
  surface.SetFirstDerivs(Su, Sv);
  surface.SetSecondDerivs(Suu, Suv, Svv);
  int isSame = 0;
  if (!checker.G2Continuity(curve, surface, results_.curvature, isSame)) return false;
  // Percent becomes a fraction, 40 is kept as 0.4. The record and ValidateOutput work with the
  // fraction; GetCurvatureDeviation and Tell turn it back into percent.
  results_.curvature /= 100;
  results_.isOpposite = !isSame;
  return true;
}

// --- Record and replay

const VekString* Checker::GetOperatorId() { return VekIdOf<"VekConnectCheckerInterfaceOfCurveSurface">(); }

// The order is the format: the loader reads count, geometry, configuration, limits, evaluation and
// tolerances in the same sequence. The surface comes before the limits because reading them needs
// it.
void Checker::WriteInput(VekOzmStream& stream) {
  const VekGeometry* const inputs[5] = {edge_, start_, end_, at_, surface_};
  VekGeometry* geometry[5];
  for (int i = 0; i < 5; ++i) geometry[i] = const_cast<VekGeometry*>(inputs[i]);
  stream.WriteLong(5);
  stream.WriteGeometryZ9(geometry, 5, "InputGeometry");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteSurLimits(limits_, surface_);
  stream.WriteLong(evaluation_);
  for (const double curvature : curvatureTolerances_) stream.WriteDouble(curvature);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCheckerInterfaceOfCurveSurface(VekOzmStream& stream, short,
                                                                                          short version) {
  static constexpr unsigned kKinds[5] = {VekEdgeCurve::kType, VekPointOnEdgeCurve::kType, VekPointOnEdgeCurve::kType,
                                         VekPointOnEdgeCurve::kType, VekSurface::kType};
  if (VekReportIf(stream.Read<int>() != 5)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekConnectCheckerInterfaceOfCurveSurface", 5);
  if (!input.geometry) return nullptr;
  const std::vector<VekGeometry*>& geometry = input.all;
  // The kinds are checked before the casts below, which rely on the fixed places 0 to 4.
  for (size_t i = 0; i < 5; ++i)
    if (VekReportIf(!geometry[i]->IsATypeOf(kKinds[i]))) return nullptr;
  ScaleManager* const scale = input.scale.get();
  const auto* const surface = VekReadAs<VekSurface>(geometry[4]);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekSurLimits limits;
  if (!ScaleManager::ReadSurLimits(scale, stream, surface, limits)) return nullptr;
  const int evaluation = stream.Read<int>();
  auto op = std::make_unique<Checker>(
      input.factory, configuration, VekReadAs<VekEdgeCurve>(geometry[0]), VekReadAs<VekPointOnEdgeCurve>(geometry[1]),
      VekReadAs<VekPointOnEdgeCurve>(geometry[2]), VekReadAs<VekPointOnEdgeCurve>(geometry[3]), surface, limits);
  // Also needed for reading the output later: the recorded results carry no sign of which measures
  // they hold.
  op->SetTypeOfEvaluation(evaluation);
  // For a record of version 1 no tolerances are read, and the operator keeps the defaults of its
  // constructor.
  if (version >= kHasCurvatureTolerances) {
    double curvatures[2];
    // The -1 is the power of length in a curvature; the gap in ReadResults is read with 1.
    for (double& curvature : curvatures) ScaleManager::ReadDouble(scale, stream, -1, curvature);
    op->SetCurvatureTolerances(curvatures[0], curvatures[1]);
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekConnectCheckerInterfaceOfCurveSurface",
                                    &VekLoadVekConnectCheckerInterfaceOfCurveSurface, kNewest);

// What is written depends on evaluation_ alone and comes in the order in which ReadResults takes
// it.
void Checker::WriteOutput(VekOzmStream& stream) {
  if (evaluation_ & 1) stream.WriteDouble(results_.gap);
  if (evaluation_ & 2) stream.WriteDouble(results_.angle);
  if (!(evaluation_ & 4)) return;
  stream.WriteDouble(results_.curvature);
  stream.WriteBoolean(results_.isOpposite);
  stream.WriteBoolean(results_.isLine);
}

// Only the gap is a length and goes through the scale manager. The angle and the curvature
// fraction do not change with the scale.
Checker::Results Checker::ReadResults(VekOzmStream& stream) const {
  Results r;
  if (evaluation_ & 1) ScaleManager::ReadDouble(ScaleManager::GetScaleManager(this), stream, 1, r.gap);
  if (evaluation_ & 2) stream.ReadDouble(r.angle);
  if (!(evaluation_ & 4)) return r;
  stream.ReadDouble(r.curvature);
  stream.ReadBoolean(r.isOpposite);
  stream.ReadBoolean(r.isLine);
  return r;
}

uchar Checker::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportIf(!GetFactory())) return 0;
  const Results old = ReadResults(stream), &now = results_;
  if ((evaluation_ & 4) && !old.isLine != !now.isLine)
    out << (old.isLine ? " *** Warning ! : Curve is now considered as a LINE."
                       : " *** Warning ! : Curve1 is not considered yet as a LINE.");
  // An undefined number on either side makes this false and so counts as a difference.
  const auto agree = [](double a, double b, double tolerance) { return std::fabs(a - b) <= tolerance; };
  return (!(evaluation_ & 1) || agree(old.gap, now.gap, GetFactory()->GetResolution())) &&
         (!(evaluation_ & 2) || agree(old.angle, now.angle, kSameAngle)) &&
         (!(evaluation_ & 4) ||
          (agree(old.curvature, now.curvature, kSameCurvature) && !old.isOpposite == !now.isOpposite));
}

VekOzmOperator::VekCheckDiagnostic Checker::CheckOutput(VekOzmOutput&) { return VekCheckOK; }

// --- Dumps

void Checker::Dump(VekOzmOutput& out) {
  out << "\n Edge Curve :" << VekGeoOpDebug::StringForID(edge_)
      << "\n Surfaces :" << VekGeoOpDebug::StringForID(surface_)
      << "\n Point on ECrv :" << VekGeoOpDebug::StringForID(start_) << " " << VekGeoOpDebug::StringForID(end_) << "\n ";
}

// Shared by both dumps, for the results of the last run and for those read from a stream.
void Checker::Tell(VekOzmOutput& out, const Results& r) const {
  out << "Connections results : \n";
  if (evaluation_ & 1) out << " Gap G0 = " << r.gap << "\n";
  if (evaluation_ & 2) out << " Gap G1 = " << r.angle << " radians ( " << r.angle * VekRadianToDegree << " degrees )\n";
  if (!(evaluation_ & 4)) return;
  out << " Gap G2 = " << 100 * r.curvature << " %"
      << (r.isOpposite ? " *** Opposite normals : lack of same convexity ***" : " Same convexity on curve and surface ")
      << "\n";
  if (r.isLine) out << " Input curve is considered to be a line close to analysis point.\n";
}

void Checker::DumpOutput(VekOzmOutput& out) { Tell(out, results_); }

// The stream is read by the bits set on this operator, so evaluation_ has to be that of the
// record.
void Checker::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  out << "Version of stream : " << version << "\n";
  Tell(out, ReadResults(stream));
}
