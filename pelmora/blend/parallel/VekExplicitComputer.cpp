#include "VekExplicitComputer.h"

#include <algorithm>
#include <limits>

#include "VekConnectEquation.h"
#include "VekContactPiece.h"
#include "VekMathNxNFullMatrix.h"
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
  // Places cost much, and solvers ask for one several times.
  bool Look(double t) {
    if (t == t_) return isThere_;
    t_ = t, isThere_ = places_(t, uv_, duv_);
    if (!isThere_) return false;
    VekBlendContact contact;
    surface_.Eval(uv_, false, contact);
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

// One on each stretch of the curve that has its places in the domain, if no sample misses it.
void VekExplicitComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr int kSamples = 60;
  bool wasThere = false;
  for (int k = 0; k <= kSamples; ++k) {
    double x[3] = {std::lerp(domain.GetMin(0), domain.GetMax(0), double(k) / kSamples)}, slopes[2];
    const bool isThere = places_(x[0], x + 1, slopes) && domain.ContainsPoint(x, tolerance_.Epsg());
    if (isThere && !wasThere) starts.AddPoint(x), KeepStart(kBySystems, x);
    wasThere = isThere;
  }
}
