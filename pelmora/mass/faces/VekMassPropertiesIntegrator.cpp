#include "VekMassPropertiesIntegrator.h"

#include <algorithm>
#include <cmath>

#include "VekFormulaBreaks.h"
#include "VekMathIntegration.h"
#include "VekMathInterruption.h"
#include "VekMathPolish.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekSurEvalCommand.h"
#include "VekTolerance.h"

namespace {

constexpr int kSize = VekMassPropertiesIntegrator::kSize;
constexpr double kInnerShare = 0.1;  // of the accuracy: the outer integral must not see the errors of the inner ones

// Surfaces on which the normal changes linearly, at most, along their straight lines. Three points are exact there.
bool HasLinearNormals(const VekSurface& surface, bool isAlongV) {
  const bool isKnown = surface.IsATypeOf(VekPlaneType) || surface.IsATypeOf(VekCylinderType) ||
                       surface.IsATypeOf(VekConeType) || surface.IsATypeOf(VekTabulatedCylinderType);
  return isKnown && (surface.GetStraightIso() & (isAlongV ? VekIsoU : VekIsoV)) != 0;
}

// Gauss's rule of 8 points, in pairs about the middle, with the weights that give the integrand's parts of degree 2 to
// 7.
struct EightPoints {
  static constexpr int kPairs = 4, kParts = 6;
  double places[kPairs] = {0.18343464249564980494, 0.52553240991632898582, 0.79666647741362673959,
                           0.96028985649753623168};
  double weights[kPairs] = {0.36268378337836198297, 0.31370664587788728734, 0.22238103445337447054,
                            0.10122853629037625915};
  double parts[kParts][kPairs];
  EightPoints() {
    for (int k = 0; k < kPairs; ++k) {
      double last = 1, legendre = places[k];
      for (int n = 2; n < kParts + 2; ++n) {
        const double next = ((2 * n - 1) * places[k] * legendre - (n - 1) * last) / n;
        last = legendre, legendre = next;
        parts[n - 2][k] = (n + 0.5) * weights[k] * legendre;
      }
    }
  }
};

// Most patches of a large surface hardly bend: half of the points are enough there.
class PatchIntegration : public VekMathIntegration {
 public:
  using VekMathIntegration::VekMathIntegration;

  // Places hold less far from the origin. What lies below that never settles, however short the pieces are.
  void SetNoise(const double* noise) { std::copy_n(noise, kSize, noise_); }
  bool CheckError(const int& i, const double* errors, const double* values, const int&) const override {
    return errors[i] <= noise_[i] * std::fabs(values[kSize - 1]);
  }

  // False where the parts of the integrands do not fall so fast that those of degree 16 and above, which 8 points
  // cannot see, are rounding or nothing against the targets.
  bool IntegrateSmooth(double from, double to, const double* targets, double* results, double* errors) const {
    VekMathInterruption::Check();
    static const EightPoints rule;
    constexpr double kRounding = 1e-13, kNoise = 1e-14;  // of results, and of parts that are nothing else
    constexpr double kNothing = 1e-5;                    // of a target
    const double middle = 0.5 * (from + to), half = 0.5 * (to - from);
    double samples[2][EightPoints::kPairs][kSize];
    for (int k = 0; k < EightPoints::kPairs; ++k)
      for (const int side : {0, 1}) Eval(middle + (side ? half : -half) * rule.places[k], samples[side][k]);
    for (int i = 0; i < kSize; ++i) {
      double sum = 0, size = 0, parts[EightPoints::kParts] = {};
      for (int k = 0; k < EightPoints::kPairs; ++k) {
        const double before = samples[0][k][i], after = samples[1][k][i], even = after + before, odd = after - before;
        sum += rule.weights[k] * even, size += rule.weights[k] * (std::fabs(before) + std::fabs(after));
        for (int n = 0; n < EightPoints::kParts; n += 2)
          parts[n] += rule.parts[n][k] * even, parts[n + 1] += rule.parts[n + 1][k] * odd;
      }
      // By pairs of degrees, for one of them may vanish by symmetry, and a pair by chance.
      const double first = std::fabs(parts[0]) + std::fabs(parts[1]),
                   second = std::fabs(parts[2]) + std::fabs(parts[3]),
                   third = std::fabs(parts[4]) + std::fabs(parts[5]), noise = kNoise * size;
      const double decay = std::max(second / (first + noise), third / (second + noise)), square = decay * decay;
      const double unseen = std::max(third, second * decay) * square * square * decay;
      errors[i] = std::max(std::fabs(half) * kRounding * size, kNothing * std::fabs(targets[i]));
      if (!(std::fabs(half) * unseen <= errors[i])) return false;
      results[i] = half * sum;
    }
    return true;
  }

 private:
  double noise_[kSize] = {};  // of the integrals over a unit of area
};

constexpr size_t kManyPieces = 4;
constexpr int kMostMisses = 2;  // then a surface is taken for one that bends

}  // namespace

// Over the inner coordinate at one value of the outer one.
class VekMassPropertiesIntegrator::Across : public PatchIntegration {
 public:
  explicit Across(const VekMassPropertiesIntegrator& face)
      : PatchIntegration(face.configuration_, kSize), face_(face) {}

  void Eval(const double& s, double* values) const override {
    face_.EvalIntegrands(face_.isAlongV_ ? outer_ : s, face_.isAlongV_ ? s : outer_, values);
  }

  // From the reference to `end`. The errors are those of the worst call so far.
  void Integrate(double outer, double end, const double* targets, double* results) {
    outer_ = outer;
    if (face_.isStraight_) {
      Lagrange3(face_.reference_, end, results);
      return;
    }
    std::fill_n(results, kSize, 0.0);
    const double low = std::min(face_.reference_, end), high = std::max(face_.reference_, end);
    if (!(low < high)) return;
    cuts_.assign(std::ranges::upper_bound(face_.cuts_, low), std::ranges::lower_bound(face_.cuts_, high));
    for (const VekSurLine& line : face_.slanted_) {
      const double inner = face_.isAlongV_ ? line.b : line.a, other = face_.isAlongV_ ? line.a : line.b;
      const double cut = (line.c - other * outer) / inner;
      if (cut > low && cut < high) cuts_.push_back(cut);
    }
    std::sort(cuts_.begin(), cuts_.end());
    cuts_.push_back(high);
    if (face_.mayFold_) AddFolds(low);
    double sums[kSize] = {}, part[kSize], errors[kSize], shares[kSize], from = low;
    const double sign = end < face_.reference_ ? -1 : 1;
    for (const double to : cuts_) {
      for (int i = 0; i < kSize; ++i) shares[i] = targets[i] * (to - from) / (high - low);
      if (cuts_.size() < kManyPieces || misses_ > kMostMisses || !IntegrateSmooth(from, to, shares, part, errors))
        Integration(from, to, shares, part, errors), ++misses_;
      else
        misses_ = 0;
      for (int i = 0; i < kSize; ++i) results[i] += sign * part[i], sums[i] += errors[i];
      from = to;
    }
    for (int i = 0; i < kSize; ++i) worst_[i] = std::max(worst_[i], sums[i]);
  }
  const double* GetWorstErrors() const { return worst_; }

 private:
  // Where a surface folds over itself its normal passes through zero, and the area has a corner: cuts there, too.
  void AddFolds(double low) {
    constexpr int kSteps = 12;       // between two cuts
    constexpr double kAside = 1e-9;  // of a step: each side of a cut has its own normal
    folds_.clear();
    for (const double high : cuts_) {
      const double step = (high - low) / kSteps;
      double from = low + kAside * step;
      VekMathVector before = GetNormal(from);
      for (int k = 1; k <= kSteps; ++k) {
        const double to = k < kSteps ? low + k * step : high - kAside * step;
        const VekMathVector after = GetNormal(to);
        if (before * after < 0) folds_.push_back(FindFold(from, to, before, after));
        from = to, before = after;
      }
      folds_.push_back(high);
      low = high;
    }
    cuts_.swap(folds_);
  }
  double FindFold(double from, double to, const VekMathVector& before, const VekMathVector& after) const {
    const auto eval = [&](double s, double& value, double& slope) { value = before * GetNormal(s), slope = NAN; };
    const double atFrom = before * before, atTo = before * after, chord = (atTo - atFrom) / (to - from),
                 accuracy = 1e-6 * (to - from);  // the area errs by its square
    return VekPolishZero(eval, from, atFrom, to, atTo, from - atFrom / chord, chord, accuracy, 0);
  }
  VekMathVector GetNormal(double s) const {
    const double u = face_.isAlongV_ ? outer_ : s, v = face_.isAlongV_ ? s : outer_;
    VekMathVector along[2];
    face_.surface_.EvalFirstDeriv(face_.surface_.CreateParam(u, v), along[0], along[1]);
    return along[0] ^ along[1];
  }

  const VekMassPropertiesIntegrator& face_;
  double outer_ = 0, worst_[kSize] = {};
  int misses_ = 0;
  std::vector<double> cuts_, folds_;
};

// Over the parameter of the line.
class VekMassPropertiesIntegrator::Along : public PatchIntegration {
 public:
  Along(const VekMassPropertiesIntegrator& face, const Line& line, Across& across)
      : PatchIntegration(face.configuration_, kSize), face_(face), line_(line), across_(across) {}

  void Eval(const double& t, double* values) const override {
    double place[2], speed[2];
    line_(t, place, speed);
    const int outer = face_.isAlongV_ ? 0 : 1;
    across_.Integrate(place[outer], place[1 - outer], innerTargets_, values);
    // The other way round along v: there the border of a region runs clockwise.
    for (int i = 0; i < kSize; ++i) values[i] *= face_.isAlongV_ ? -speed[outer] : speed[outer];
  }

  double innerTargets_[kSize];

 private:
  const VekMassPropertiesIntegrator& face_;
  const Line& line_;
  Across& across_;
};

VekMassPropertiesIntegrator::VekMassPropertiesIntegrator(VekSoftwareConfiguration* configuration,
                                                         const VekSurface& surface, const int* order,
                                                         const VekMathPoint& mean, bool isSurfacic, bool isAlongV,
                                                         double reference)
    : configuration_(configuration),
      surface_(surface),
      order_{order[0], order[1], order[2]},
      mean_(mean),
      isSurfacic_(isSurfacic),
      isAlongV_(isAlongV),
      reference_(reference),
      isStraight_(HasLinearNormals(surface, isAlongV)),
      mayFold_(surface.IsATypeOf(VekOffsetSurfaceType) || surface.IsATypeOf(VekProcOffsetSurfaceType)) {
  if (isStraight_) return;
  surface.FindLines(lines_);
  for (const VekSurLine& line : lines_) {
    const double inner = isAlongV_ ? line.b : line.a, other = isAlongV_ ? line.a : line.b;
    if (inner == 0) continue;
    if (other == 0)
      cuts_.push_back(line.c / inner);
    else
      slanted_.push_back(line);
  }
  std::ranges::sort(cuts_);
}

void VekMassPropertiesIntegrator::EvalIntegrands(double u, double v, double* values) const {
  VekSurEvalLocal place;
  surface_.Eval(surface_.CreateParam(u, v), VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv, place);
  double rows[3][3];
  for (int row = 0; row < 3; ++row)
    for (int i = 0; i < 3; ++i) rows[row][order_[i]] = place.values[3 * row + i];
  const VekMathVector normal =
      VekMathVector(rows[1][0], rows[1][1], rows[1][2]) ^ VekMathVector(rows[2][0], rows[2][1], rows[2][2]);
  const double x = rows[0][0] - mean_[0], y = rows[0][1] - mean_[1], z = rows[0][2] - mean_[2];
  const double area = normal.Norm();
  // Below the surface the weight is spread evenly from 0 to z: a power n of z has the weight 1 / (n + 1).
  const double w = isSurfacic_ ? area : z * normal.GetZ();
  const double half = isSurfacic_ ? w : w / 2, third = isSurfacic_ ? w : w / 3;
  const double all[kSize] = {
      w, x * w, y * w, z * half, x * x * w, y * y * w, z * z * third, y * z * half, x * z * half, x * y * w, area};
  std::copy_n(all, kSize, values);
}

void VekMassPropertiesIntegrator::IntegrateCurve(const VekPCurve& curve, double from, double to, const double* targets,
                                                 double* results, double* errors) const {
  const double low = std::min(from, to), high = std::max(from, to);
  std::vector<double> cuts{low, high};
  VekAddFormulaBreaks(&curve, low, high, cuts);
  std::sort(cuts.begin(), cuts.end());
  const auto line = [&](double t, double place[2], double speed[2]) {
    VekSurParam param;
    VekMathVector2D derivative;
    curve.EvalUV(curve.CreateParam(t), VekCrvEvalCommand::EvalUpToFirstDerivative, &param, &derivative);
    param.GetParams(place[0], place[1]);
    speed[0] = derivative.GetX(), speed[1] = derivative.GetY();
  };
  Integrate(line, cuts, targets, results, errors);
  if (to < from)
    for (int i = 0; i < kSize; ++i) results[i] = -results[i];
}

void VekMassPropertiesIntegrator::IntegrateSegment(const VekSurParam& from, const VekSurParam& to,
                                                   const double* targets, double* results, double* errors) const {
  const double u = from.GetParamU(), v = from.GetParamV(), du = to.GetParamU() - u, dv = to.GetParamV() - v;
  std::vector<double> cuts{0, 1};
  for (const VekSurLine& line : lines_)
    if (const double speed = line.a * du + line.b * dv; speed != 0)
      if (const double t = (line.c - line.a * u - line.b * v) / speed; t > 0 && t < 1) cuts.push_back(t);
  std::sort(cuts.begin(), cuts.end());
  const auto line = [&](double t, double place[2], double speed[2]) {
    place[0] = u + t * du, place[1] = v + t * dv;
    speed[0] = du, speed[1] = dv;
  };
  Integrate(line, cuts, targets, results, errors);
}

double VekMassPropertiesIntegrator::GetDistanceFromMean(const double place[2]) const {
  const VekMathPoint point = surface_.EvalPoint(surface_.CreateParam(place[0], place[1]));
  VekMathPoint ordered;
  for (int i = 0; i < 3; ++i) ordered[order_[i]] = point[i];
  return ordered.DistanceTo(mean_);
}

// `reach`: how far the surface goes from the mean point.
void VekMassPropertiesIntegrator::GetNoise(double reach, double* noise) const {
  constexpr double kRoundings = 20;
  const double away = (mean_ - VekMathPoint()).Norm();
  const double area = reach > 0 ? kRoundings * 0x1p-52 * away / reach : 0, weight = isSurfacic_ ? area : area * reach;
  noise[0] = weight, noise[kSize - 1] = area;
  std::fill_n(noise + 1, 3, weight * reach);
  std::fill_n(noise + 4, 6, weight * reach * reach);
}

void VekMassPropertiesIntegrator::Integrate(const Line& line, const std::vector<double>& cuts, const double* targets,
                                            double* results, double* errors) const {
  std::fill_n(results, kSize, 0.0);
  std::fill_n(errors, kSize, 0.0);
  const int outer = isAlongV_ ? 0 : 1;
  const double smallest = surface_.GetToleranceObject().MinLength();
  const double whole = cuts.back() - cuts.front();
  int misses = 0;
  for (size_t piece = 1; piece < cuts.size(); ++piece) {
    const double from = cuts[piece - 1], to = cuts[piece];
    if (to - from <= 1e-13 * whole) continue;
    // How far the outer coordinate runs, and the inner one from the reference: when either is 0, there is no region.
    constexpr int kSamples = 8;
    double way = 0, reach = 0, before = 0, size = 0;
    for (int k = 0; k <= kSamples; ++k) {
      double place[2], speed[2];
      line(from + (to - from) * k / kSamples, place, speed);
      if (k > 0) way += std::fabs(place[outer] - before);
      before = place[outer];
      reach = std::max(reach, std::fabs(place[1 - outer] - reference_));
      if (k % (kSamples / 2) == 0) size = std::max(size, GetDistanceFromMean(place));
    }
    if (way <= smallest || reach <= smallest) continue;
    Across across(*this);
    Along along(*this, line, across);
    double noise[kSize], shares[kSize], part[kSize], partErrors[kSize];
    GetNoise(size, noise);
    across.SetNoise(noise), along.SetNoise(noise);
    for (int i = 0; i < kSize; ++i) {
      shares[i] = targets[i] * (0.5 * (to - from) / whole + 0.5 / static_cast<double>(cuts.size() - 1));
      along.innerTargets_[i] = kInnerShare * shares[i] / way;
    }
    if (cuts.size() <= kManyPieces || misses > kMostMisses ||
        !along.IntegrateSmooth(from, to, shares, part, partErrors))
      along.Integration(from, to, shares, part, partErrors), ++misses;
    else
      misses = 0;
    for (int i = 0; i < kSize; ++i) {
      results[i] += part[i];
      errors[i] += partErrors[i] + way * across.GetWorstErrors()[i];
    }
  }
}
