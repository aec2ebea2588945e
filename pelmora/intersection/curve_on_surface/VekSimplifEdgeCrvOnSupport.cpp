#include "pelmora/intersection/VekSimplifEdgeCrvOnSupport.h"

#include <cmath>

#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathConstants.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSimCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"

static constexpr int kSamples = 8;  // on an arc

VekSimplifEdgeCrvOnSupport::VekSimplifEdgeCrvOnSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       int n, VekEdgeCurve**, VekPCurve** curves,
                                                       VekPointOnEdgeCurve** starts, VekPointOnEdgeCurve** ends,
                                                       VekSurface* surface)
    : factory_(factory), configuration_(configuration), surface_(surface) {
  for (int i = 0; i < n; ++i) {
    Piece piece{curves[i], {}, {}};
    isComplete_ = isComplete_ && !VekIsMissing(piece.curve, starts[i], ends[i]) &&
                  starts[i]->GetParam(piece.curve, piece.start) && ends[i]->GetParam(piece.curve, piece.end);
    pieces_.push_back(piece);
  }
}

VekSimplifEdgeCrvOnSupport::VekSimplifEdgeCrvOnSupport(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       int n, VekPCurve** curves, VekCrvParam* starts,
                                                       VekCrvParam* ends, VekSurface* surface)
    : factory_(factory), configuration_(configuration), surface_(surface) {
  for (int i = 0; i < n; ++i) {
    isComplete_ = isComplete_ && curves[i];
    pieces_.push_back({curves[i], starts[i], ends[i]});
  }
}

double VekSimplifEdgeCrvOnSupport::GetGap(const Place& a, const Place& b) const {
  return surface_->EvalPoint(surface_->CreateParam(a.u, a.v))
      .DistanceTo(surface_->EvalPoint(surface_->CreateParam(b.u, b.v)));
}

// False where the chain is open between two pieces.
bool VekSimplifEdgeCrvOnSupport::Sample(std::vector<Place>& places) const {
  for (const Piece& piece : pieces_) {
    const int n = kSamples * (std::abs(piece.end.GetArc() - piece.start.GetArc()) + 1);
    for (int i = 0; i <= n; ++i) {
      VekCrvParam param;
      param.SetParam(static_cast<double>(i) / n, piece.start, piece.end);
      const VekSurParam at = piece.curve->GetSurParam(i == 0 ? piece.start : i == n ? piece.end : param);
      const Place place{at.GetParamU(), at.GetParamV()};
      if (i == 0 && !places.empty()) {
        if (GetGap(places.back(), place) > surface_->GetToleranceObject().Resolution()) return false;
        continue;
      }
      places.push_back(place);
    }
  }
  return places.size() > 2;
}

bool VekSimplifEdgeCrvOnSupport::FitLine(const std::vector<Place>& places) {
  const Place &a = places.front(), &b = places.back();
  const double resolution = surface_->GetToleranceObject().Resolution(), du = b.u - a.u, dv = b.v - a.v,
               square = du * du + dv * dv;
  if (GetGap(a, b) <= resolution || square == 0) return false;
  double last = 0;
  for (const Place& place : places) {
    const double t = ((place.u - a.u) * du + (place.v - a.v) * dv) / square;
    const Place foot{a.u + t * du, a.v + t * dv};
    if (GetGap(place, foot) > resolution || t < last - 1e-9) return false;  // beside it, or going back
    last = t;
  }
  result_ = factory_->CreatePLine(surface_->CreateParam(a.u, a.v), surface_->CreateParam(b.u, b.v), surface_);
  return true;
}

bool VekSimplifEdgeCrvOnSupport::FitCircle(const std::vector<Place>& places) {
  const double resolution = surface_->GetToleranceObject().Resolution();
  const bool isClosed = GetGap(places.front(), places.back()) <= resolution;
  // The centre is equally far from three places well apart.
  const Place &a = places.front(), &b = places[places.size() / (isClosed ? 3 : 2)],
              &c = isClosed ? places[2 * places.size() / 3] : places.back();
  const double bu = b.u - a.u, bv = b.v - a.v, cu = c.u - a.u, cv = c.v - a.v, area = 2 * (bu * cv - bv * cu);
  const double bb = bu * bu + bv * bv, cc = cu * cu + cv * cv;
  if (std::fabs(area) <= 1e-9 * (bb + cc)) return false;
  const Place centre{a.u + (cv * bb - bv * cc) / area, a.v + (bu * cc - cu * bb) / area};
  const double radius = std::hypot(a.u - centre.u, a.v - centre.v), sense = area > 0 ? 1 : -1;
  double turn = 0;
  for (size_t i = 0; i < places.size(); ++i) {
    const double u = places[i].u - centre.u, v = places[i].v - centre.v, size = std::hypot(u, v);
    if (size == 0 || GetGap(places[i], {centre.u + u * radius / size, centre.v + v * radius / size}) > resolution)
      return false;
    if (i == 0) continue;
    const double lastU = places[i - 1].u - centre.u, lastV = places[i - 1].v - centre.v;
    const double step = sense * std::atan2(lastU * v - lastV * u, lastU * u + lastV * v);
    if (step < -1e-9) return false;
    turn += step;
  }
  if (turn > Vek2PI + 1e-9) return false;
  const double start = std::atan2(a.v - centre.v, a.u - centre.u);
  const VekSurParam middle = surface_->CreateParam(centre.u, centre.v);
  result_ = isClosed ? factory_->CreatePCircle(radius, middle, start, start + Vek2PI, surface_)
                     : factory_->CreatePCircle(surface_->CreateParam(a.u, a.v), surface_->CreateParam(b.u, b.v),
                                               surface_->CreateParam(c.u, c.v), surface_);
  return true;
}

int VekSimplifEdgeCrvOnSupport::Run() {
  result_ = nullptr, edge_ = nullptr;
  if (VekReportIf(!factory_ || !VekIsGiven(surface_) || !isComplete_)) return 1;
  std::vector<Place> places;
  return Sample(places) && (FitLine(places) || FitCircle(places)) ? 0 : 1;
}

VekEdgeCurve* VekSimplifEdgeCrvOnSupport::GetEdgeCurve() {
  if (result_ && !edge_)
    edge_ = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateSimCurve(result_);
  return edge_;
}
