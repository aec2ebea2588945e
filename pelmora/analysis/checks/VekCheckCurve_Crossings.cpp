// Where a curve on a surface crosses itself.

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekMathVector2D.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekSurParam.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekCheckCurve.h"

namespace {

struct Crossing {
  double t1, t2;
};

// Cuts the curve into chords in the parameter plane, takes pairs of chords that come near each
// other as first guesses and refines them with Newton's method. The curve is held by reference and
// must outlive the search.
class Search {
 public:
  Search(const VekPCurve& curve, const VekCrvLimits& limits)
      : curve_(curve), low_(limits.GetLowParam()), high_(limits.GetHighParam()) {
    // Chords short enough that loops of free forms take several of them.
    const int count = std::min(16 * curve.GetNumberOfArcs() + 16, 2000);
    for (int i = 0; i <= count; ++i) {
      Place place;
      place.t = low_ + (high_ - low_) * i / count;
      Eval(place.t, place.x, nullptr);
      places_.push_back(place);
    }
  }

  std::vector<Crossing> Run() {
    const double epsilon = curve_.GetToleranceObject().Epsg();
    const int count = static_cast<int>(places_.size()) - 1;
    const bool isClosed = std::hypot(places_[0].x[0] - places_[count].x[0], places_[0].x[1] - places_[count].x[1]) <=
                          curve_.GetToleranceObject().Resolution();
    // Neighbouring chords share a point and would always meet, so j starts two further on. On a
    // closed curve the first and last chord are neighbours as well.
    for (int i = 0; i < count; ++i)
      for (int j = i + 2; j < count; ++j) {
        if (!AreNear(i, j) || (isClosed && i == 0 && j == count - 1)) continue;
        double t1 = 0.5 * (places_[i].t + places_[i + 1].t), t2 = 0.5 * (places_[j].t + places_[j + 1].t);
        if (!Improve(t1, t2, epsilon)) continue;
        const double step = (high_ - low_) / count;
        // The steps may slide to the trivial answer t1 = t2 or, on a closed curve, to its two
        // ends. With 32 chords over 0 to 32, differences under 0.5 and, when closed, over 31.5 are
        // dropped.
        if (t2 - t1 < 0.5 * step || (isClosed && t2 - t1 > high_ - low_ - 0.5 * step)) continue;
        // A crossing near the end of a chord can be reached from several pairs, so answers closer
        // than a thousandth of a step are taken as the same.
        const bool isKnown = std::any_of(found_.begin(), found_.end(), [&](const Crossing& known) {
          return std::fabs(known.t1 - t1) + std::fabs(known.t2 - t2) < 1e-3 * step;
        });
        if (!isKnown) found_.push_back({t1, t2});
      }
    return found_;
  }

 private:
  struct Place {
    double t, x[2];
  };

  void Eval(double t, double x[2], double* d) const {
    VekSurParam place;
    VekMathVector2D d1;
    curve_.EvalUV(curve_.CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &d1);
    place.GetParams(x[0], x[1]);
    if (d) d[0] = d1[0], d[1] = d1[1];
  }

  // Whether the boxes of two chords meet, with a margin for how far the curve leaves them.
  bool AreNear(int i, int j) const {
    for (const int k : {0, 1}) {
      const double a0 = places_[i].x[k], a1 = places_[i + 1].x[k], b0 = places_[j].x[k], b1 = places_[j + 1].x[k];
      // A tenth of both chord lengths together, so 0.2 for two chords of length 1.
      const double margin =
          0.1 * (std::hypot(places_[i + 1].x[0] - places_[i].x[0], places_[i + 1].x[1] - places_[i].x[1]) +
                 std::hypot(places_[j + 1].x[0] - places_[j].x[0], places_[j + 1].x[1] - places_[j].x[1]));
      if (std::max(a0, a1) + margin < std::min(b0, b1) || std::max(b0, b1) + margin < std::min(a0, a1)) return false;
    }
    return true;
  }

  // Newton's steps towards C(t1) = C(t2).
  bool Improve(double& t1, double& t2, double epsilon) const {
    const double reach = 2 * (high_ - low_) / static_cast<double>(places_.size() - 1), from1 = t1, from2 = t2;
    for (int i = 0; i < 20; ++i) {
      double a[2], b[2], da[2], db[2];
      Eval(t1, a, da);
      Eval(t2, b, db);
      const double x = b[0] - a[0], y = b[1] - a[1];
      if (std::hypot(x, y) <= epsilon) return true;
      const double determinant = db[0] * da[1] - da[0] * db[1];
      if (determinant == 0) return false;
      // Solves a + da * dt1 = b + db * dt2. For a = (0, 0), da = (1, 1), b = (2, 0) and db = (-1,
      // 1) the determinant is -2 and both steps are 1, which meet at (1, 1).
      t1 += (db[0] * y - db[1] * x) / determinant;
      t2 += (da[0] * y - da[1] * x) / determinant;
      // Each parameter must stay within two chords of its first guess; the negated form also
      // rejects NaN.
      if (!(std::fabs(t1 - from1) < reach && std::fabs(t2 - from2) < reach) || t1 < low_ || t2 > high_) return false;
    }
    return false;
  }

  const VekPCurve& curve_;
  const double low_, high_;
  std::vector<Place> places_;
  std::vector<Crossing> found_;
};

}  // namespace

void VekCheckCurve::CheckCrossings() {
  const std::vector<Crossing> crossings = Search(static_cast<const VekPCurve&>(*curve_), limits_).Run();
  if (crossings.empty()) return;
  found_.hasBadGeometry = true;
  if (out_)
    *out_ << "ERROR : AutoIntersecting Curve. Nb Of SelfIntersection = " << static_cast<int>(crossings.size())
          << "\n                First SelfIntersection near parameters " << crossings[0].t1 << " and "
          << crossings[0].t2 << "\n";
}
