/*
 * Follows a point that lies on the offsets of three surfaces at once while these offsets go from
 * their start to their end values. RunOperator turns the initial point into two parameters on each
 * surface, sets up a system of six unknowns and lets Follow take a common ratio from 0 towards 1.
 * The ratio reached and the parameters stay in the members. WriteInput and the load function save
 * and restore the input in the same order.
 */
#include "pelmora/intersection/VekHomotopy3SurCx2.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekHomotopyStart.h"
#include "VekIdOf.h"
#include "VekMathIntervalND.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekPoint.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekSystem6x6s.h"

VekHomotopy3SurCx2::VekHomotopy3SurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekSurface* surface1, double start1, double end1, VekSurface* surface2,
                                       double start2, double end2, VekSurface* surface3, double start3, double end3,
                                       const VekPoint* initial)
    : VekHomotopy3Sur(factory, configuration),
      surfaces_{surface1, surface2, surface3},
      offsets_{start1, end1, start2, end2, start3, end3},
      initial_(initial) {}

// Returns 1 only when an input is missing. If no start is found on one of the surfaces it still
// returns 0, with ratio_ left at -1 and params_ not written, so callers must look at the ratio
// before they use the parameters.
int VekHomotopy3SurCx2::RunOperator() {
  ratio_ = -1, extended_ = false;
  if (VekReportMissing(initial_, surfaces_[0], surfaces_[1], surfaces_[2])) return 1;
  for (const double offset : offsets_) VekRequireFinite(*this, "VekSurface", offset);
  VekMathIntervalND box(6);
  // Surface i owns the unknowns 2 * i and 2 * i + 1, in x as well as in the box. The list passed
  // to Follow names the same places 0, 2 and 4.
  double x[6], way = 0;
  for (int i = 0; i < 3; ++i) {
    if (!VekStartOnSurface(*initial_, *surfaces_[i], 2 * i, x, box)) return 0;
    way = std::max(way, std::fabs(offsets_[2 * i + 1] - offsets_[2 * i]));
  }
  const VekTolerance& tolerance = surfaces_[0]->GetToleranceObject();
  const int level = GetOzmLevel(configuration_.Get(), "VekHomotopy3SurCx2::RunOperator");
  VekSystem6x6s system(configuration_.Get(), surfaces_[0], surfaces_[1], surfaces_[2], offsets_[0], offsets_[2],
                       offsets_[4], level >= VekOzmVersionLevel_Homotopy_PointedSurface_CorrectNormal, tolerance);
  const auto setRatio = [&](double ratio) {
    // One ratio drives all three offsets, so they reach their ends together. std::lerp gives both
    // ends exactly: at ratio 1 the radii are the end offsets without rounding.
    system.SetRadius(std::lerp(offsets_[0], offsets_[1], ratio), std::lerp(offsets_[2], offsets_[3], ratio),
                     std::lerp(offsets_[4], offsets_[5], ratio));
  };
  // A length of 100 * Epsg as a share of the longest way among the three offsets. With an Epsg of
  // 1e-6 and a longest way of 2 it is 5e-5. The maximum in the divisor keeps the share at 1 or
  // below and prevents a division by zero when no offset changes.
  const double smallest = 100 * tolerance.Epsg() / std::max(way, 100 * tolerance.Epsg());
  ratio_ = Follow(system, setRatio, box, smallest, {{surfaces_[0], 0}, {surfaces_[1], 2}, {surfaces_[2], 4}}, x);
  for (int i = 0; i < 3; ++i) params_[i] = surfaces_[i]->CreateParam(x[2 * i], x[2 * i + 1]);
  return 0;
}

VekHomotopy3Sur* VekCreateHomotopy3Sur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekSurface* surface1, double start1, double end1,
                                       const VekSurface* surface2, double start2, double end2,
                                       const VekSurface* surface3, double start3, double end3, const VekPoint* initial,
                                       VekSkillValue skill) {
  return VekFinishOperator(
      new VekHomotopy3SurCx2(factory, configuration, const_cast<VekSurface*>(VekGivenOrNull(surface1)), start1, end1,
                             const_cast<VekSurface*>(VekGivenOrNull(surface2)), start2, end2,
                             const_cast<VekSurface*>(VekGivenOrNull(surface3)), start3, end3, VekGivenOrNull(initial)),
      skill);
}

VekHomotopy3Sur* CreateHomotopy3Sur(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekSurface* surface1, double start1, double end1, const VekSurface* surface2,
                                    double start2, double end2, const VekSurface* surface3, double start3, double end3,
                                    const VekPoint* initial, VekSkillValue skill) {
  return VekCreateHomotopy3Sur(factory, configuration, surface1, start1, end1, surface2, start2, end2, surface3, start3,
                               end3, initial, skill);
}

const VekString* VekHomotopy3SurCx2::GetOperatorId() { return VekIdOf<"VekHomotopy3Sur">(); }
VekGeoOpTimer* VekHomotopy3SurCx2::GetTimer() { return VekTimerOf<"VekHomotopy3Sur">(); }

void VekHomotopy3SurCx2::WriteInput(VekOzmStream& stream) {
  VekGeometry* geometry[] = {surfaces_[0], surfaces_[1], surfaces_[2], const_cast<VekPoint*>(initial_)};
  // The load function reads in this order: four geometries with the point last, six offsets, then
  // the configuration. A change here needs the same change there.
  stream.WriteGeometryZ9(geometry, 4);
  for (const double offset : offsets_) stream.WriteDouble(offset);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekHomotopy3Sur(VekOzmStream& stream, short, short) {
  std::vector<VekGeometry*> geometry(4);
  stream.ReadGeometryZ9(geometry.data(), 4);
  VekScaledInput input(std::move(geometry), "VekHomotopy3Sur");
  if (!input.geometry) return nullptr;
  double o[6];
  // The scale comes from the input object, which therefore has to be built before the offsets are
  // read.
  for (double& offset : o) VekGeoQBRScaleManager::ReadDouble(input.scale.get(), stream, 1, offset);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  return input.HandOver(std::make_unique<VekHomotopy3SurCx2>(
      input.factory, configuration, VekReadAs<VekSurface>(input.all[0]), o[0], o[1],
      VekReadAs<VekSurface>(input.all[1]), o[2], o[3], VekReadAs<VekSurface>(input.all[2]), o[4], o[5],
      VekReadAs<VekPoint>(input.all[3])));
}
static const VekReplayLoader loader("VekHomotopy3Sur", &VekLoadVekHomotopy3Sur, 1);
