#include "VekExplicitComputer.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

#include "VekConnectEquation.h"
#include "VekContactPiece.h"
#include "VekMathNxNFullMatrix.h"
#include "VekSpinePlaces.h"
#include "VekTolerance.h"

namespace {

// (t, u, v): the contact is at the place that belongs to t. The conditions are lengths on the surface.
class ExplicitEquation : public VekConnectEquation {
 public:
  ExplicitEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                   const VekExplicitComputer::Places& places, const VekBlendSide& surface)
      : VekConnectEquation(configuration, tolerance, 3), places_(places), surface_(surface) {}

  void Eval(const double* x, double* f) override {
    constexpr double kNowhere = 1e3;  // at scale 1
    const bool isThere = Look(x[0]);
    for (int k = 0; k < 2; ++k) f[k] = isThere ? (x[1 + k] - uv_[k]) * speeds_[k] : kNowhere * tolerance_->Scale();
  }
  void EvalJacobian(const double* x, VekMathNxNFullMatrix* J) override {
    const bool isThere = Look(x[0]);
    for (int k = 0; k < 2; ++k) {
      J->SetCoef(k, 0, isThere ? -duv_[k] * speeds_[k] : 0);
      J->SetCoef(k, 1 + k, isThere ? speeds_[k] : 1), J->SetCoef(k, 2 - k, 0);
    }
  }

 private:
  // Places are expensive, and solvers evaluate the same one several times.
  bool Look(double t) {
    if (t == t_) return isThere_;
    t_ = t, isThere_ = places_(t, uv_, duv_);
    if (!isThere_) return false;
    const VekBlendContact contact = surface_.Eval(uv_, false);
    speeds_[0] = std::max(contact.Pu.Norm(), tolerance_->MinLength());
    speeds_[1] = std::max(contact.Pv.Norm(), tolerance_->MinLength());
    return true;
  }

  const VekExplicitComputer::Places places_;
  const VekBlendSide surface_;
  double t_ = std::numeric_limits<double>::quiet_NaN(), uv_[2], duv_[2], speeds_[2];
  bool isThere_ = false;
};

}  // namespace

VekExplicitComputer::VekExplicitComputer(const VekBlendInput& input, Places places)
    : VekConnectComputer(VekContactPiece::kCrvSur, input),
      places_([places = std::move(places), scale = sides_[0].GetParamScale()](double t, double* uv, double* duv) {
        if (!places(t / scale, uv, duv)) return false;
        duv[0] /= scale, duv[1] /= scale;
        return true;
      }) {}

std::unique_ptr<VekConnectEquation> VekExplicitComputer::CreateEquation(double) const {
  return std::make_unique<ExplicitEquation>(configuration_, tolerance_, places_, sides_[1]);
}

// The range of a coordinate on the way between two places, which is about a cubic.
std::pair<double, double> VekExplicitComputer::FindRange(int coordinate, const Place& a, const Place& b) {
  const double third = (b.x[0] - a.x[0]) / 3, from = a.x[coordinate + 1], to = b.x[coordinate + 1];
  return std::minmax({from, from + a.way[coordinate] * third, to - b.way[coordinate] * third, to});
}

// Whether the way between two places outside may come near the domain.
bool VekExplicitComputer::MayEnter(const VekMathIntervalND& domain, const Place& a, const Place& b) {
  constexpr double kBeside = 0.1;  // of its size
  for (int k = 0; k < 2; ++k) {
    const auto [low, high] = FindRange(k, a, b);
    const double slack = kBeside * (high - low);
    if (high + slack < domain.GetMin(k + 1) || low - slack > domain.GetMax(k + 1)) return false;
  }
  return true;
}

// Whether the way between two places inside may leave the domain. Over the seam of a closed surface it does: there the
// places begin again at the other end.
bool VekExplicitComputer::MayLeave(const VekMathIntervalND& domain, const Place& a, const Place& b) {
  for (int k = 0; k < 2; ++k) {
    const double least = domain.GetMin(k + 1), most = domain.GetMax(k + 1);
    const auto [low, high] = FindRange(k, a, b);
    const double expected = a.x[k + 1] + std::midpoint(a.way[k], b.way[k]) * (b.x[0] - a.x[0]);
    if (low < least || high > most || std::fabs(b.x[k + 1] - expected) > (most - least) / 2) return true;
  }
  return false;
}

// One on each stretch of the curve that has its places in the domain.
void VekExplicitComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr int kSamples = 60, kHalvings = 10;  // the former at least
  const auto look = [&](double t) {
    Place place{{t}, {}, false, false};
    place.isKnown = places_(t, place.x + 1, place.way);
    place.isInside = place.isKnown && domain.ContainsPoint(place.x, tolerance_.Epsg());
    return place;
  };
  const auto add = [&](const Place& place) { starts.AddPoint(place.x), KeepStart(kBySystems, place.x); };
  // Between two places outside.
  const std::function<void(const Place&, const Place&, int)> search = [&](const Place& a, const Place& b, int depth) {
    if (depth == kHalvings || !a.isKnown || !b.isKnown || !MayEnter(domain, a, b)) return;
    const Place middle = look(std::midpoint(a.x[0], b.x[0]));
    if (middle.isInside) return add(middle);
    search(a, middle, depth + 1), search(middle, b, depth + 1);
  };
  Place before{{}, {}, false, false};
  for (const double t : VekSpreadOverSide(sides_[0], 0, domain.GetInterval(0), kSamples)) {
    const Place place = look(t);
    if (place.isInside && (!before.isInside || MayLeave(domain, before, place))) add(place);
    if (!place.isInside && !before.isInside) search(before, place, 0);
    before = place;
  }
}
