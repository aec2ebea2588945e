// The record of the search for a place between two curves, its checks and its dumps.

#include <cmath>

#include "VekCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekEuclidianCornerReconvergence.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

using Op = VekEuclidianCornerReconvergence;
using ScaleManager = VekGeoQBRScaleManager;

const VekString* Op::GetOperatorId() { return VekIdOf<"VekEuclidianCornerReconvergence">(); }

// The record holds the configuration, the packed curves and surface, both radii, the start on each
// curve and last the start on the surface. The loader below reads in just this order, so a change
// here needs the same change there and makes existing records unreadable.
void Op::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  for (int i = 0; i < 2; ++i) pack.AddCurve(curves_[i], limits_[i]);
  pack.AddSurface(surface_, surfaceLimits_);
  pack.Stream(stream);
  stream.WriteDouble(radii_, 2);
  for (int i = 0; i < 2; ++i) stream.WriteCrvParam(start_.onCurves[i], curves_[i]);
  stream.WriteSurParam(start_.place, surface_);
}

// Gives null when the factory, a curve or the surface cannot be restored.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekEuclidianCornerReconvergence(VekOzmStream& stream, short, short) {
  VekPackedInput input(stream, VekExtOzmReplay::UnStreamConfig(stream));
  if (!input.factory) return nullptr;
  ScaleManager* const scale = input.scale.get();
  VekCrvLimits limits[2];
  VekSurLimits surfaceLimits;
  // The order matters, as the pack was filled with the first curve, then the second, then the
  // surface. A braced list is evaluated from left to right, which arguments of a function call
  // would not guarantee.
  VekCurve* const curves[2] = {input.pack.GetCurve(limits[0]), input.pack.GetCurve(limits[1])};
  VekSurface* const surface = input.pack.GetSurface(surfaceLimits);
  double radii[2];
  stream.ReadDouble(radii, 2);
  VekCrvParam onCurves[2];
  // Has to precede the loop, because the parameters are read with the help of their curve and
  // surface.
  if (!curves[0] || !curves[1] || !surface) return nullptr;
  for (int i = 0; i < 2; ++i) {
    // Radii are lengths and must follow when the geometry is read at another scale; without a
    // scale manager they stay as recorded.
    if (scale) scale->ScaleDouble(radii[i]);
    ScaleManager::ReadCrvParam(scale, stream, curves[i], onCurves[i]);
  }
  VekSurParam place = ScaleManager::ReadSurParam(scale, stream, surface);
  return input.HandOver(std::make_unique<Op>(input.factory, input.configuration, surface, curves[0], curves[1],
                                             radii[0], radii[1], surfaceLimits, limits[0], limits[1], place,
                                             onCurves[0], onCurves[1]));
}
// Registers the loader when the program or library is loaded. The name has to stay equal to the
// one in GetOperatorId.
static const VekReplayLoader loader("VekEuclidianCornerReconvergence", &VekLoadVekEuclidianCornerReconvergence, 1);

// The count goes first and nothing follows it when there is no solution, which is what Read relies
// on.
void Op::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNbOfSolutions());
  if (!solution_) return;
  stream.WriteSurParam(solution_->place, surface_);
  for (int i = 0; i < 2; ++i) stream.WriteCrvParam(solution_->onCurves[i], curves_[i]);
}

// Takes the place on the surface before those on the curves, the other way round than in the input
// record. A count of 0 gives an empty result, and any other count reads one solution.
std::optional<Op::Places> Op::Read(VekOzmStream& stream) const {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  const int count = stream.Read<int>();
  if (count == 0) return std::nullopt;
  Places recorded;
  ScaleManager::ReadSurParam(scale, stream, surface_, recorded.place);
  for (int i = 0; i < 2; ++i) ScaleManager::ReadCrvParam(scale, stream, curves_[i], recorded.onCurves[i]);
  return recorded;
}

uchar Op::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  const std::optional<Places> recorded = Read(stream);
  // Two runs without a solution agree (1); a solution on one side alone does not (0). Past this
  // line both exist and may be dereferenced.
  if (!recorded || !solution_) return recorded.has_value() == solution_.has_value();
  // One tolerance bounds the place and both curve parameters, with the bound itself allowed. At
  // 0.001, a recorded 2.0 agrees with 2.0005 but not with 2.002.
  const double allowed = surface_->GetToleranceObject().Epsg();
  bool agrees = recorded->place.DistanceTo(solution_->place) <= allowed;
  for (int i = 0; i < 2; ++i)
    agrees = agrees && std::fabs(recorded->onCurves[i].GetParam() - solution_->onCurves[i].GetParam()) <= allowed;
  return agrees;
}

// --- Dumps

void Op::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "VekEuclidianCornerReconvergence::Dump") << "\n";
  // An operator with incomplete input can still be dumped: the header is written, and the lines
  // that need the geometry are left out.
  if (!surface_ || !curves_[0] || !curves_[1]) return;
  out << "Support surface = " << surface_->IsA() << "_" << surface_->GetPersistentTag() << "\n";
  for (int i = 0; i < 2; ++i)
    out << "Curve " << i + 1 << " = " << curves_[i]->IsA() << "_" << curves_[i]->GetPersistentTag()
        << "\nLimites Curve " << i + 1 << ": wmin = " << limits_[i].GetLowParam()
        << " , wmax = " << limits_[i].GetHighParam() << ".\nRadius" << i + 1 << " = " << radii_[i] << ".\n";
  out << "Init:\n";
  // The start converts to a filled optional, so the same printing serves the start, the solution
  // and the recorded solution.
  Tell(start_, out);
}

void Op::Tell(const std::optional<Places>& solution, VekOzmOutput& out) const {
  if (!solution) return;
  out << " U = " << solution->place.GetParamU() << " , V = " << solution->place.GetParamV()
      << ".\n TCrv1 = " << solution->onCurves[0].GetParam() << ".\n TCrv2 = " << solution->onCurves[1].GetParam()
      << ".\n";
}

// Prints the result that this operator holds in memory, whereas the overload below prints the one
// from a record.
void Op::DumpOutput(VekOzmOutput& out) {
  out << "\nNumber of solutions = " << GetNbOfSolutions() << ".\n";
  Tell(solution_, out);
}

void Op::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Reading moves the stream past the recorded solution, and the operator's own one is neither
  // used nor changed.
  const std::optional<Places> recorded = Read(stream);
  out << "\nNumber of solutions = " << int(recorded.has_value()) << ".\n";
  Tell(recorded, out);
}
