/*
 * Measures how well a fillet surface joins its two supports, as gaps in distance and angle along
 * the borders where it should touch them. Measure samples one border against one support.
 * VekCheckFilletQuality gathers both borders of a pairing in one Gaps, keeps the pairing whose
 * largest distance is least and turns the sums into means. Results overwrite distance and angle,
 * whereas time is added to, so the caller must set time beforehand.
 */
#include "pelmora/analysis/VekCheckFilletQuality.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <memory>

#include "VekGeoFactory.h"
#include "VekGuard.h"
#include "VekMathConstants.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/DistanceFactories.h"

namespace {

struct Gaps {
  double distance[2] = {0, 0}, angle[2] = {0, 0};  // largest, sum
};

class Measure {
 public:
  Measure(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface& fillet)
      : factory_(factory), configuration_(configuration), fillet_(fillet) {}

  // Along the border where u (0) or v (1) is low or high, at the middle of every patch.
  void Add(const VekSurface* support, int constant, bool isHigh, Gaps& gaps, int& count) const {
    const VekSurLimits whole = fillet_.GetLimits();
    double u0, v0, u1, v1;
    int low[2], high[2];
    whole.GetLocalExtremities(u0, v0, u1, v1, low[0], low[1], high[0], high[1]);
    const int across = isHigh ? high[constant] : low[constant];
    const std::unique_ptr<VekDistanceMinPtSur> nearest(
        VekCreateDistanceMin(factory_, configuration_, VekMathPoint(), support, 1, VekSkillUnrun));
    nearest->SetLimits(support->GetLimits());
    for (int i = low[1 - constant]; i <= high[1 - constant]; ++i, ++count) {
      VekSurParam place;
      VekSurLimits patch = fillet_.GetPatchLimits(constant == 0 ? across : i, constant == 0 ? i : across);
      patch.SetToIntersection(whole);
      // As a ratio, isHigh becomes 0 or 1, which puts the place on the border itself, while 0.5 is
      // the middle along it.
      place.SetParam(constant == 0 ? isHigh : 0.5, constant == 0 ? 0.5 : isHigh, patch);
      const VekMathPoint point = fillet_.EvalPoint(place);
      nearest->SetPoint(point);
      nearest->Run();
      VekMathVector own, other;
      fillet_.EvalNormal(place, own);
      support->EvalNormal(nearest->GetSurParam(), other);
      // The two normals may point to opposite sides, so the angle is folded to at most a right
      // angle: a turn of 3.04 counts as about 0.10.
      const double distance = nearest->GetDistance(), turn = own.GetAngleTo(other),
                   angle = std::min(turn, VekPI - turn);
      gaps.distance[0] = std::max(gaps.distance[0], distance), gaps.distance[1] += distance;
      gaps.angle[0] = std::max(gaps.angle[0], angle), gaps.angle[1] += angle;
    }
  }

 private:
  VekGeoFactory* factory_;
  VekSoftwareConfiguration* configuration_;
  const VekSurface& fillet_;
};

}  // namespace

int VekCheckFilletQuality(VekGeoFactory* factory, VekSurface* support1, VekSurface* support2, VekSurface* fillet,
                          double distance[2], double angle[2], double time[2],
                          VekSoftwareConfiguration* configuration) {
  if (VekReportIf(!factory || !support1 || !support2 || !fillet)) return 0;
  const auto start = std::chrono::steady_clock::now();
  const std::clock_t processor = std::clock();
  // The contacts are the borders on which v is constant, that with the first support at the low one. A basic shape has
  // parameters of its own, so the borders that fit the supports best are taken.
  const VekSurface& basic = *fillet->GetBasicSurface();
  const bool isBasicShape = basic.IsATypeOf(VekCylinderType) || basic.IsATypeOf(VekConeType) ||
                            basic.IsATypeOf(VekSphereType) || basic.IsATypeOf(VekTorusType);
  const Measure measure(factory, configuration, *fillet);
  std::fill_n(distance, 2, 0.0), std::fill_n(angle, 2, 0.0);
  double least = VekMathInfinite;
  const bool isMeasured = VekTry([&] {
    for (const int constant : {1, 0})
      for (const bool isHigh : {false, true}) {
        // A basic shape gets up to four pairings, until one fits within the resolution; another
        // surface stops after the first that yields a finite distance.
        if (least <= factory->GetResolution() || (least < VekMathInfinite && !isBasicShape)) continue;
        Gaps gaps;
        int count = 0;
        measure.Add(support1, constant, isHigh, gaps, count);
        measure.Add(support2, constant, !isHigh, gaps, count);
        if (gaps.distance[0] >= least) continue;
        least = gaps.distance[0];
        // count runs over both borders, so this is the mean over the samples of the whole pairing.
        distance[0] = gaps.distance[0], distance[1] = gaps.distance[1] / count;
        angle[0] = gaps.angle[0], angle[1] = gaps.angle[1] / count;
      }
  });
  if (!isMeasured) return 0;  // a measure for reports must not end what is reported on
  // Elapsed seconds go to the first entry, processor seconds to the second; neither changes when
  // the measuring fails.
  time[0] += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  time[1] += static_cast<double>(std::clock() - processor) / CLOCKS_PER_SEC;
  return 0;
}
