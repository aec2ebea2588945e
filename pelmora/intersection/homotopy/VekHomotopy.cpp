/*
 * Follows the root of a system from ratio 0 to 1 and, if a switch allows it, makes room where the
 * root runs into the border of a surface. Follow alternates between VekFollowRoot and Extend until
 * the end is reached or nothing more is gained, then keeps the residual for CheckOutput. The
 * output methods store the diagnostic, the ratio and the place reached, and compare them on
 * replay.
 */
#include "pelmora/intersection/VekHomotopy.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekError.h"
#include "VekFollowRoot.h"
#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathSystem.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOpDebugOutput.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekSwitchInteger.h"

static constexpr int kTraceChannel = 82, kInformation = 3;

template <class Write>
static void Trace(Write write) {
  // The writer is not called unless the channel is active, so traces cost little otherwise.
  VekGeoOpDebug* const debug = VekGeoOpDebug::GetGeoOpDebug();
  if (!debug || !debug->DebugActive(VekGeoOpDebug::TYPE::TRACE, kTraceChannel, kInformation)) return;
  write(debug->GetOutput());
  debug->OutputTrace(kTraceChannel, kInformation);
}

// --- Supports that grow

bool VekHomotopy::ExtendsSupports() {
  static const bool extends = VekSwitchPresent("VekHomotopy_Extrapol");
  return extends;
}

// The box is the caller's and may come back wider. The supports are a copy, so their counts of
// extensions start afresh with each call.
double VekHomotopy::Follow(VekMathSystem& system, const std::function<void(double ratio)>& setRatio,
                           VekMathIntervalND& box, double smallestStep, std::vector<Support> supports, double* x) {
  double ratio = VekFollowRoot(system, setRatio, box, smallestStep, x);
  while (ExtendsSupports() && ratio >= 0 && ratio < 1) {
    // Extend needs the system at its end, to see where the root is heading.
    setRatio(1);
    if (!Extend(system, box, supports, x)) break;
    const double next = VekFollowRoot(system, setRatio, box, smallestStep, x, ratio);
    if (!(next > ratio)) break;
    ratio = next;
  }
  std::vector<double> apart(static_cast<size_t>(system.GetDimension()));
  // The system may stand at another ratio by now. The residual is that at the ratio reached, or at
  // 0 if there was no root to start from.
  setRatio(std::max(ratio, 0.));
  system.Eval(x, apart.data());
  residual_ = 0;
  for (const double way : apart) residual_ = std::hypot(residual_, way);
  Trace([&](auto& out) { out << "Ratio reached: " << ratio << ", residual: " << residual_; });
  return ratio;
}

// Makes room beyond the border at which the root stopped, as far as it takes to get to the end.
bool VekHomotopy::Extend(VekMathSystem& system, VekMathIntervalND& box, std::vector<Support>& supports,
                         const double* x) {
  const size_t n = static_cast<size_t>(system.GetDimension());
  VekMathNxNFullMatrix slopes(system.GetDimension());
  std::vector<double> f(n), step(n), target(n);
  system.Eval(x, f.data(), &slopes);
  if (slopes.Solve(f.data(), step.data()) != VekMathOK) return false;
  // One step of Newton towards the root at ratio 1; it tells the direction and how much room is
  // needed.
  for (size_t i = 0; i < n; ++i) target[i] = x[i] - step[i];
  double share;
  int face;
  if (!box.Intersection(x, target.data(), share, face)) return false;
  // Faces are numbered by twice the coordinate, plus 1 for the upper border. Face 5 is the upper
  // border of coordinate 2; for a support at 2 it becomes side 1, the upper end of its first
  // parameter.
  const int along = face / 2;
  constexpr double kAtBorder = 1e-3;  // of the box: what stopped farther inside was not stopped by it
  const double border = face % 2 ? box.GetMax(along) : box.GetMin(along);
  if (std::fabs(x[along] - border) > kAtBorder * box.GetInterval(along).Length()) return false;
  const auto support =
      std::ranges::find_if(supports, [&](const Support& s) { return along == s.at || along == s.at + 1; });
  // Each support may be extended twice in one call of Follow; the third request ends the path.
  if (support == supports.end() || ++support->extensions > 2) return false;
  VekSurface* const surface = support->surface;
  const int at = support->at, side = face - 2 * at;
  const VekSurfaceFeatures features(*surface, surface->GetLimits());
  // There is no parameter space to gain beyond a seam or a pole.
  if (features.IsClosed(side / 2) || features.IsPole(side / 2, side % 2 != 0)) return false;

  double low[2], high[2];
  surface->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const auto getRoom = [&](int k) {
    // Joined with the present box, so that the interval cannot shrink.
    return VekMathInterval(std::min(low[k], box.GetMin(at + k)), std::max(high[k], box.GetMax(at + k)));
  };
  constexpr double kFarther = 1.3;
  const size_t k = static_cast<size_t>(along);
  // The surface itself grows just when the target lies beyond its largest limits; otherwise
  // widening the box is enough.
  if (target[k] < low[along - at] || target[k] > high[along - at]) {
    const VekSurParam from = surface->CreateParam(x[at], x[at + 1]);
    double way[2] = {0, 0};
    // Somewhat farther than the target, which is an estimate: from 0.9 towards 1.4 the way is
    // 0.65.
    way[along - at] = kFarther * (target[k] - x[along]);
    try {
      const std::unique_ptr<VekExtrapolSurface> extension(CreateExtrapolation(
          GetFactory(), surface, &from, static_cast<VekExtrapolSurface::VekSurfaceSide>(side + 1),
          VekMathVector2D(way[0], way[1]), 0, VekSkillRunNow, configuration_.Get(), VekExtrapolSurface::ParameterForm));
    } catch (VekError::ThrowSmartPtr& caught) {
      // Errors that end the run go on to the caller. Others are dropped, and the unchanged limits
      // may still leave some room for the box.
      if (VekEndsTheRun(caught.Get())) throw;
      Flush(caught);
    }
    surface->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  }
  const double before = box.GetInterval(along).Length();
  box.SetInterval(along, getRoom(along - at));
  // Without a real gain the answer is false, or Follow would try the same border again.
  const bool isWider = box.GetInterval(along).Length() - before > system.GetTolerance().Resolution();
  extended_ = extended_ || isWider;
  return isWider;
}

VekOzmOperator::VekCheckDiagnostic VekHomotopy::CheckOutput(VekOzmOutput& out) {
  static const bool checks = VekSwitchPresent("_CheckHomotopy");
  if (!checks) return VekCheckOK;
  out << "Residual: " << residual_ << "\n";
  Trace([&](auto& trace) { trace << "Residual: " << residual_; });
  // Without a factory, as on replay, the default resolution applies.
  const double most = GetFactory() ? GetFactory()->GetResolution() : VekGetDefaultTolerance().Resolution();
  return residual_ <= most ? VekCheckOK : VekCheckError;
}

// --- Record, replay and dumps

void VekHomotopy::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetDiagnostic());
  stream.WriteDouble(GetReachedRatio());
  for (const double param : GetPlace()) stream.WriteDouble(param);
}

static void Tell(VekOzmOutput& out, int diagnostic, double ratio, const std::vector<double>& place) {
  out << (diagnostic ? "Followed to the end" : "Followed to the ratio ");
  if (!diagnostic) out << ratio;
  out << "; parameters :";
  for (const double param : place) out << " " << param;
  out << "\n";
}

void VekHomotopy::DumpOutput(VekOzmOutput& out) { Tell(out, GetDiagnostic(), GetReachedRatio(), GetPlace()); }

void VekHomotopy::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int diagnostic;
  double ratio;
  // The record has no count of parameters: the place of this operator tells how many to read.
  std::vector<double> place = GetPlace();
  stream.ReadLong(diagnostic), stream.ReadDouble(ratio);
  for (double& param : place)
    VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 1, param);
  Tell(out, diagnostic, ratio, place);
}

uchar VekHomotopy::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int diagnostic;
  double ratio;
  stream.ReadLong(diagnostic), stream.ReadDouble(ratio);
  // A nonzero diagnostic means that the end was reached. Ratios may differ by 0.01, since where a
  // path stops depends on its strides.
  bool agrees = diagnostic == GetDiagnostic() && std::fabs(ratio - GetReachedRatio()) <= 0.01;
  const double resolution = GetFactory() ? GetFactory()->GetResolution() : VekGetDefaultTolerance().Resolution();
  for (const double own : GetPlace()) {
    const double param = VekGeoQBRScaleManager::ReadDouble(VekGeoQBRScaleManager::GetScaleManager(this), stream, 1);
    // Places are compared for complete paths alone, but the parameters are read in both cases.
    agrees = agrees && (!diagnostic || std::fabs(param - own) <= resolution);
  }
  if (!agrees) out << "The points reached are different.\n";
  return agrees;
}
