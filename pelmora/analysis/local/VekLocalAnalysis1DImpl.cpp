// The local analysis of a curve, its dumps, and its record.

#include "pelmora/analysis/VekLocalAnalysis1DImpl.h"

#include <memory>

#include "VekAnalysisRecord.h"
#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekMathCurvature.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

using Impl = VekLocalAnalysis1DImpl;
using ScaleManager = VekGeoQBRScaleManager;

Impl::VekLocalAnalysis1DImpl(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvParam& param)
    : VekOzmOperator(curve ? curve->GetFactory() : nullptr),
      curve_(curve),
      param_(param),
      configuration_(configuration) {}

// The results belong to one parameter, so the masks, the derivative order and the values are reset
// together. Were order_ kept, the next run would take the derivatives of the former place for
// those of the new one.
void Impl::SetParam(const VekCrvParam& param) {
  param_ = param;
  requested_ = computed_ = 0;
  order_ = 0;
  values_ = Values();
}

void Impl::ForgetFormerShape() {
  if (!VekIsGiven(curve_) || curve_->GetChangeCounter() == changes_) return;
  changes_ = curve_->GetChangeCounter();
  // A copy goes in, since SetParam assigns its argument to param_ and would otherwise assign the
  // member to itself.
  SetParam(VekCrvParam(param_));
}

// Works out what is requested and not yet computed. The derivatives stay in d1_, d2_ and d3_
// between runs, and order_ tells how far they reach.
int Impl::RunOperator() {
  if (VekReportIf(!VekIsGiven(curve_))) return 0;
  const unsigned needed = requested_ & ~computed_;
  // Torsion needs the third derivative, the rest make do with two. After a curvature order_ is 2,
  // so a later torsion evaluates again up to 3; the other way round nothing is evaluated anew.
  const int order = needed & kTorsion ? 3 : 2;
  if (needed && order_ < order) {
    if (order == 3)
      curve_->Eval(param_, VekCrvEvalCommand::EvalUpToThirdDerivative, nullptr, &d1_, &d2_, &d3_);
    else
      curve_->Eval(param_, VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &d1_, &d2_);
    order_ = order;
  }
  const double speed = d1_.Norm();
  const VekMathVector cross = d1_ ^ d2_;
  const double turn = cross.Norm();
  // A straight curve bends by rounding errors only: these give no normal. Its second derivative may be one itself; then
  // the curve would turn by next to nothing from end to end.
  constexpr double kLeastTurn = 1e-12;  // radians
  const double range = curve_->GetLimits().GetHighParam() - curve_->GetLimits().GetLowParam();
  // The first test bounds the sine of the angle between the two derivatives by the square of
  // kParallelSine. The second bounds the angle the tangent would turn over the whole range, turn *
  // range / (speed * speed). A turn of zero passes the first, which keeps the divisions by turn
  // below from meeting zero.
  const bool isStraight = turn <= VekMathVector::kParallelSine * VekMathVector::kParallelSine * speed * d2_.Norm() ||
                          turn * range <= kLeastTurn * speed * speed;
  // A circle of radius 2 run through by its angle has speed 2 and turn 4, hence 4 / 2 / 2 / 2 =
  // 0.5. Dividing step by step avoids forming the cube of the speed, which could overflow or
  // vanish.
  if (needed & kCurvature) values_.curvature = speed > 0 ? turn / speed / speed / speed : 0;
  // The helix (cos t, sin t, t) has cross * d3_ = 1 and a squared turn of 2, which gives 0.5.
  if (needed & kTorsion) values_.torsion = isStraight ? 0 : cross * d3_ / turn / turn;
  if (needed & kRegular) values_.isRegular = ::IsARegularParam(d1_, d2_);
  if (needed & (kMainNormal | kBiNormal)) {
    const VekMathVector binormal = isStraight ? VekMathVector() : cross / turn;
    binormal.GetCoord(values_.biNormal);
    (speed > 0 ? binormal ^ (d1_ / speed) : VekMathVector()).GetCoord(values_.mainNormal);
    // Either bit fills both normals, so both are marked and a later request for the other finds it
    // done.
    computed_ |= kMainNormal | kBiNormal;
  }
  computed_ |= requested_;
  return 0;
}

// Ties each bit to its message, its names and the places of its values. The entries point into v,
// which must outlive the list. As v may be values_ or a fresh record, one table serves writing,
// reading, telling and comparing.
static std::vector<VekAnalysisQuantity> List(Impl::Values& v) {
  return {{Impl::kCurvature, " Curvature is wrong.", {{"Curvature", &v.curvature, 1}}, -1},
          {Impl::kTorsion, " Torsion is wrong.", {{"Torsion", &v.torsion, 1}}, -1},
          {Impl::kRegular, " Regularity is wrong.", {{"Regularity", &v.isRegular, 1}}},
          {Impl::kMainNormal, " Main Normal is wrong.", {{"MainNormal", v.mainNormal, 3}}},
          {Impl::kBiNormal, " BiNormal is wrong.", {{"BiNormal", v.biNormal, 3}}}};
}

Impl::~VekLocalAnalysis1DImpl() { ScaleManager::DeleteScaleManager(this); }

const VekString* Impl::GetOperatorId() { return VekIdOf<"VekLocalAnalysis1DImpl">(); }

void Impl::Dump(VekOzmOutput& out) {
  out << " _CrvSupport  = " << (curve_ ? curve_->IsA() : "") << "_" << (curve_ ? curve_->GetPersistentTag() : 0)
      << "\n _CrvPar  = " << param_.GetParam() << "\n";
  static constexpr struct {
    unsigned quantity;
    const char* title;
  } kFlags[] = {{kCurvature, " _SetCurvature  = "},
                {kTorsion, " _SetTorsion  = "},
                {kRegular, " _SetRegular  = "},
                {kMainNormal, " _SetMainNormal  = "},
                {kBiNormal, " _SetBiNormal  = "}};
  for (const auto& flag : kFlags) out << flag.title << (requested_ & flag.quantity ? "TRUE\n" : "FALSE\n");
}

void Impl::DumpOutput(VekOzmOutput& out) { VekAnalysisRecord::Tell(out, List(values_), requested_, " _"); }

void Impl::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  Values recorded;
  VekAnalysisRecord::Read(stream, List(recorded), requested_, ScaleManager::GetScaleManager(this));
  VekAnalysisRecord::Tell(out, List(recorded), requested_, " ");
}

VekOzmOperator::VekCheckDiagnostic Impl::CheckOutput(VekOzmOutput& out) {
  // Squared lengths are compared below, hence SquareEpsg; without a factory or a curve the default
  // tolerance stands in.
  const double least =
      GetFactory() && curve_ ? curve_->GetToleranceObject().SquareEpsg() : VekGetDefaultTolerance().SquareEpsg();
  VekCheckDiagnostic answer = VekCheckOK;
  const auto check = [&](unsigned quantity, const double* normal, const char* text) {
    if (!(requested_ & quantity) || VekMathVector(normal).SquareNorm() >= least) return;
    out << text << "\n";
    answer = VekCheckError;
  };
  check(kMainNormal, values_.mainNormal, " _MainNormal is too small");
  check(kBiNormal, values_.biNormal, " _BiNormal is too small");
  return answer;
}

// Read takes these items back in the same order: curve, parameter, configuration, requested bits.
// A change here needs the same change there.
void Impl::WriteInput(VekOzmStream& stream) {
  VekGeometry* curve = const_cast<VekCurve*>(curve_);
  stream.WriteGeometryZ9(&curve, 1);
  stream.WriteCrvParam(param_, curve_);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(static_cast<int>(requested_));
}

void Impl::WriteOutput(VekOzmStream& stream) { VekAnalysisRecord::Write(stream, List(values_), requested_); }

uchar Impl::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  Values recorded;
  VekAnalysisRecord::Read(stream, List(recorded), requested_, ScaleManager::GetScaleManager(this));
  return VekAnalysisRecord::Compare(out, List(recorded), List(values_), requested_);
}

Impl* Impl::Read(VekOzmStream& stream) {
  VekScaledInput input(stream, "", "VekLocalAnalysis1DImpl");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekCurve::kType))) return nullptr;
  const auto* curve = VekReadAs<VekCurve>(input.geometry);
  const VekCrvParam param = ScaleManager::ReadCrvParam(input.scale.get(), stream, curve);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  auto analysis = std::make_unique<Impl>(configuration, curve, param);
  const int requested = stream.Read<int>();
  analysis->requested_ = static_cast<unsigned>(requested);
  return input.HandOver(std::move(analysis));
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekLocalAnalysis1DImpl(VekOzmStream& stream, short, short) {
  return Impl::Read(stream);
}
static const VekReplayLoader loader("VekLocalAnalysis1DImpl", &VekLoadVekLocalAnalysis1DImpl, 1);
