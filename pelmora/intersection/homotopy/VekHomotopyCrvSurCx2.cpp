/*
 * Follows the point where the offset of a surface meets the offset of a support taken along an
 * edge, while both offsets run from their start to their end values. RunOperator tries the edge's
 * curve on up to two supports; FollowAlong finds a start for that curve, follows it and keeps the
 * result only if it gets further than before. The members ratio_, surParam_ and curveParam_ thus
 * carry the best result from one try to the next. The remaining functions create the operator and
 * write or read its input for replay.
 */
#include "pelmora/intersection/VekHomotopyCrvSurCx2.h"

#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekHomotopyStart.h"
#include "VekIdOf.h"
#include "VekLocked.h"
#include "VekMathIntervalND.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekSystem3x3s.h"

VekHomotopyCrvSurCx2::VekHomotopyCrvSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* surface, double startOffset, double endOffset,
                                           VekEdgeCurve* edge, VekSurface* support1, VekSurface* support2,
                                           int orientation1, int orientation2, double edgeStartOffset,
                                           double edgeEndOffset, const VekPoint* initial, int option)
    : VekHomotopyCrvSur(factory, configuration),
      surface_(surface),
      edge_(edge),
      supports_{support1, support2},
      orientations_{orientation1, orientation2},
      offsets_{startOffset, endOffset},
      edgeOffsets_{edgeStartOffset, edgeEndOffset},
      initial_(initial),
      option_(option) {}

// Returns 1 for a missing surface, edge or point and 0 otherwise, even if neither support gives a
// start. In that case ratio_ is still -1 and the parameters are not written.
int VekHomotopyCrvSurCx2::RunOperator() {
  ratio_ = -1, extended_ = false;
  if (VekReportIf(!VekIsGiven(surface_) || !VekIsGiven(edge_) || !VekIsGiven(initial_))) return 1;
  VekRequireFinite(*this, "VekSurface", offsets_[0], offsets_[1], edgeOffsets_[0], edgeOffsets_[1]);
  // When no root is found on one support, the search continues along the other one.
  for (int i = 0; i < 2 && ratio_ < 1; ++i)
    if (const VekPCurve* const curve = supports_[i] ? edge_->GetCurveOn(supports_[i]) : nullptr)
      FollowAlong(curve, orientations_[i] < 0 ? -1 : 1);
  return 0;
}

// Tries one support. An early return leaves the members as they are, so a failed second try cannot
// spoil the result of the first. The orientation is -1 or 1 here, since the caller maps zero and
// positive values to 1.
void VekHomotopyCrvSurCx2::FollowAlong(const VekPCurve* curve, int orientation) {
  VekMathIntervalND box(3);
  // x[0] is the parameter on the curve, x[1] and x[2] are those on the surface, in the order of
  // the columns that VekSystem3x3s::Eval fills.
  double x[3];
  VekCrvParam start;
  if (!VekStartOnSurface(*initial_, *surface_, 1, x, box)) return;
  if (!curve->InvertPoint(initial_->GetMathPoint(), start)) return;
  x[0] = start.GetParam();
  // Only the curve's range grows with ExtendsSupports; the surface keeps the range that
  // VekStartOnSurface has set.
  const VekCrvLimits limits = ExtendsSupports() ? curve->GetMaxLimits() : curve->GetLimits();
  box.SetInterval(0, {limits.GetLowParam(), limits.GetHighParam()});

  const VekLocked<const VekCurve> lock(curve);
  const VekTolerance& tolerance = curve->GetToleranceObject();
  const int level = GetOzmLevel(configuration_.Get(), "VekHomotopyCrvSurCx2::RunOperator");
  // The orientation flips the edge offset alone. Its sign must be the same here and in setRatio,
  // or the system would begin with other offsets than those of ratio 0.
  VekSystem3x3s system(configuration_.Get(), surface_, curve, curve->GetSurface(), orientation * edgeOffsets_[0],
                       offsets_[0], level >= VekOzmVersionLevel_Homotopy_PointedSurface_CorrectNormal, tolerance);
  const auto setRatio = [&](double ratio) {
    system.SetRadius(orientation * std::lerp(edgeOffsets_[0], edgeOffsets_[1], ratio),
                     std::lerp(offsets_[0], offsets_[1], ratio));
  };
  const double way = std::max(std::fabs(edgeOffsets_[1] - edgeOffsets_[0]), std::fabs(offsets_[1] - offsets_[0]));
  // If the offsets change by 0.5 and 0.2, way is 0.5 and an Epsg of 1e-6 gives 2e-4. A way shorter
  // than 100 * Epsg gives 1.
  const double smallest = 100 * tolerance.Epsg() / std::max(way, 100 * tolerance.Epsg());
  const double ratio = Follow(system, setRatio, box, smallest, {{surface_, 1}}, x);
  // Only a larger ratio replaces the kept one. If the first support gets to 0.4 and the second to
  // 0.7, the second wins; with equal ratios the first stays. As ratio_ begins at -1, a first try
  // that ends at 0 is still recorded.
  if (ratio <= ratio_) return;
  ratio_ = ratio;
  surParam_ = surface_->CreateParam(x[1], x[2]);
  // x[0] belongs to the curve on the support, so it is turned into a parameter of the edge before
  // it is kept.
  edge_->GetEquivalentParam(curve->CreateParam(x[0]), curve, edge_, curveParam_);
}

VekHomotopyCrvSur* VekCreateHomotopyCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekSurface* surface, double startOffset, double endOffset,
                                           const VekEdgeCurve* edge, const VekSurface* support1,
                                           const VekSurface* support2, int orientation1, int orientation2,
                                           double edgeStartOffset, double edgeEndOffset, const VekPoint* initial,
                                           VekSkillValue skill) {
  return VekFinishOperator(
      new VekHomotopyCrvSurCx2(factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(surface)), startOffset,
                               endOffset, const_cast<VekEdgeCurve*>(VekGivenOrNull(edge)),
                               const_cast<VekSurface*>(VekGivenOrNull(support1)),
                               const_cast<VekSurface*>(VekGivenOrNull(support2)), orientation1, orientation2,
                               edgeStartOffset, edgeEndOffset, VekGivenOrNull(initial)),
      skill);
}

VekHomotopyCrvSur* CreateHomotopyCrvSur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekSurface* surface, double startOffset, double endOffset,
                                        const VekEdgeCurve* edge, const VekSurface* support1,
                                        const VekSurface* support2, int orientation1, int orientation2,
                                        double edgeStartOffset, double edgeEndOffset, const VekPoint* initial,
                                        VekSkillValue skill) {
  return VekCreateHomotopyCrvSur(factory, configuration, surface, startOffset, endOffset, edge, support1, support2,
                                 orientation1, orientation2, edgeStartOffset, edgeEndOffset, initial, skill);
}

const VekString* VekHomotopyCrvSurCx2::GetOperatorId() { return VekIdOf<"VekHomotopyCrvSur">(); }
VekGeoOpTimer* VekHomotopyCrvSurCx2::GetTimer() { return VekTimerOf<"VekHomotopyCrvSur">(); }

void VekHomotopyCrvSurCx2::WriteInput(VekOzmStream& stream) {
  VekGeometry* geometry[] = {surface_, edge_, supports_[0], supports_[1], const_cast<VekPoint*>(initial_)};
  stream.WriteGeometryZ9(geometry, 5);
  // After the five geometries come four offsets, those of the surface first, then both
  // orientations and the option, and last the configuration. The load function depends on this
  // order.
  for (const double value : {offsets_[0], offsets_[1], edgeOffsets_[0], edgeOffsets_[1]}) stream.WriteDouble(value);
  for (const int value : {orientations_[0], orientations_[1], option_}) stream.WriteLong(value);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekHomotopyCrvSur(VekOzmStream& stream, short, short) {
  std::vector<VekGeometry*> geometry(5);
  stream.ReadGeometryZ9(geometry.data(), 5);
  VekScaledInput input(std::move(geometry), "VekHomotopyCrvSur");
  if (!input.geometry) return nullptr;
  double offsets[4];
  int values[3];
  for (double& value : offsets) VekGeoQBRScaleManager::ReadDouble(input.scale.get(), stream, 1, value);
  for (int& value : values) stream.ReadLong(value);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // The constructor takes the edge offsets after the orientations, unlike the stream, hence
  // offsets[2] and offsets[3] follow values[0] and values[1].
  return input.HandOver(std::make_unique<VekHomotopyCrvSurCx2>(
      input.factory, configuration, VekReadAs<VekSurface>(input.all[0]), offsets[0], offsets[1],
      VekReadAs<VekEdgeCurve>(input.all[1]), VekReadAs<VekSurface>(input.all[2]), VekReadAs<VekSurface>(input.all[3]),
      values[0], values[1], offsets[2], offsets[3], VekReadAs<VekPoint>(input.all[4]), values[2]));
}
static const VekReplayLoader loader("VekHomotopyCrvSur", &VekLoadVekHomotopyCrvSur, 1);
