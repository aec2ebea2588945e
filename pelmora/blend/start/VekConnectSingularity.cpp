#include "VekConnectSingularity.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekBisect.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekTolerance.h"

namespace {

// Curvatures of ball and support that differ by more make a search along the whole circle useless.
constexpr double kSameCurvature = 0.01;
constexpr int kSamples = 32;
constexpr int kSpine = 4;  // the unknown behind those of the contacts
// Where movable contacts are put, as parts of the limits. They avoid places that are special in a symmetric model.
constexpr double kBesideMiddle[2] = {0.41, 0.56};

}  // namespace

VekConnectSingularity::VekConnectSingularity(VekSoftwareConfiguration* configuration, const VekBlendSide& first,
                                             const VekBlendSide& second, double radius, const VekMathIntervalND& domain,
                                             const VekTolerance& tolerance, const VekBlendSide* spine)
    : VekConnectEquation(configuration, tolerance, spine ? kSpine + 1 : kSpine),
      sides_{first, second},
      radius_(radius),
      domain_(domain),
      spine_(spine ? std::optional(*spine) : std::nullopt) {}

bool VekConnectSingularity::MayBlock(const VekBlendSide& side, double radius, const VekMathInterval& u,
                                     const VekMathInterval& v) {
  constexpr int kSteps = 4;
  constexpr double kHair = 1e-6;  // of the limits: at an apex itself there is no curvature
  const auto locate = [&](const VekMathInterval& range, int step) {
    return range.GetMin() + range.Length() * std::clamp(1. * step / kSteps, kHair, 1 - kHair);
  };
  double least[2] = {1, 1}, most[2] = {-1, -1};  // speed of the centre as a part of that of the contact
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      const double uv[2] = {locate(u, i), locate(v, j)};
      const VekBlendContact contact = side.Eval(uv, true);
      for (int k = 0; k < 2; ++k) {
        const VekMathVector &speed = k == 0 ? contact.Pu : contact.Pv, &turn = k == 0 ? contact.Nu : contact.Nv;
        const double part = 1 + side.GetSide() * radius * (turn * speed) / speed.SquareNorm();
        least[k] = std::min(least[k], part), most[k] = std::max(most[k], part);
      }
    }
  return (least[0] < kSameCurvature && most[0] > -kSameCurvature) ||
         (least[1] < kSameCurvature && most[1] > -kSameCurvature);
}

// Finds the parameter along which the centre above the support stands still, all through the limits.
bool VekConnectSingularity::FindCircle(const double* x, int support, Circle& circle) const {
  const double above = sides_[support].GetSide() * radius_;
  const VekBlendContact start = sides_[support].Eval(x + 2 * support, true);
  const bool alongU = (start.Pu + start.Nu * above).Norm() < kSameCurvature * start.Pu.Norm();
  if (!alongU && !((start.Pv + start.Nv * above).Norm() < kSameCurvature * start.Pv.Norm())) return false;
  circle.moving = 2 * support + !alongU, circle.fixed = 2 * support + alongU, circle.at = x[circle.fixed];
  double y[4];
  std::copy_n(x, 4, y);
  const auto eval = [&](double share) {
    y[circle.moving] = std::lerp(domain_.GetMin(circle.moving), domain_.GetMax(circle.moving), share);
    return sides_[support].Eval(y + 2 * support, false);
  };
  const auto standsStill = [&](double share) {
    const VekBlendContact contact = eval(share);
    return (contact.P + contact.N * above - centre_).Norm() <= nullLength_;
  };
  if (!standsStill(0) || !standsStill(1) || !VekHoldsBetween(standsStill)) return false;
  const VekMathVector points[] = {eval(0).P, eval(0.25).P, eval(0.5).P};
  circle.normal = (points[1] - points[0]) ^ (points[2] - points[1]);
  const double size = circle.normal.Norm();
  circle.normal = circle.normal / size;
  return size > 0;
}

bool VekConnectSingularity::Start(const double* x, bool mayMove) {
  std::copy_n(x, dimension_, start_);
  const VekBlendContact contact = sides_[0].Eval(x, false);
  centre_ = contact.P + contact.N * (sides_[0].GetSide() * radius_);
  for (int i = 0; i < 2; ++i)
    if (!FindCircle(x, i, circles_[i])) return false;
  for (int i = 0; i < 2 && mayMove; ++i) {
    const VekMathInterval& along = domain_.GetInterval(circles_[i].moving);
    start_[circles_[i].moving] = spine_ ? FindNearest(GetArmOfSpine(domain_.GetInterval(kSpine).Middle()), i)
                                        : along.GetMin() + kBesideMiddle[i] * along.Length();
  }
  const VekMathVector arms[2] = {GetArm(start_, 0), GetArm(start_, 1)};
  axis_ = FindAxis(arms);
  zero_ = arms[0] - axis_ * (arms[0] * axis_);
  if (!(zero_.Norm() > nullLength_)) return false;
  zero_ = zero_ / zero_.Norm();
  return true;
}

// Circles that cross have halves: the blend lies between those that the contacts stand on, and its axis is the one
// about which these go the same way from one crossing to the other.
VekMathVector VekConnectSingularity::FindAxis(const VekMathVector* arms) const {
  const VekMathVector &n1 = circles_[0].normal, &n2 = circles_[1].normal, crossing = n1 ^ n2;
  bool isBetweenNormals = n1 * n2 >= 0;
  if (const double square = crossing.SquareNorm(); square > tolerance_->SquareAngleEpsilon()) {
    const VekMathVector nearest =
        ((n2 ^ crossing) * (arms[0] * n1) + (crossing ^ n1) * (arms[1] * n2)) / square;  // of the line through both
    if (nearest.Norm() < radius_)
      isBetweenNormals = ((arms[0] - nearest) * (n1 ^ crossing)) * ((arms[1] - nearest) * (n2 ^ crossing)) > 0;
  }
  const VekMathVector axis = isBetweenNormals ? n1 + n2 : n1 - n2;
  return axis / axis.Norm();
}

VekMathVector VekConnectSingularity::GetArm(const double* x, int support) const {
  return sides_[support].EvalPoint(x + 2 * support) - centre_;
}

VekMathVector VekConnectSingularity::GetArmOfSpine(double t) const {
  VekMathVector place;
  spine_->EvalCurve(t, &place, 0);
  return place - centre_;
}

double VekConnectSingularity::GetAzimuth(const VekMathVector& arm) const {
  return std::atan2((axis_ ^ zero_) * arm, zero_ * arm);
}

double VekConnectSingularity::FindNearest(const VekMathVector& arm, int support) const {
  double x[kMaxUnknowns], nearest = 0, least = std::numeric_limits<double>::infinity();
  std::copy_n(start_, dimension_, x);
  const VekMathInterval& along = domain_.GetInterval(circles_[support].moving);
  for (int i = 0; i <= kSamples; ++i) {
    const double at = x[circles_[support].moving] = std::lerp(along.GetMin(), along.GetMax(), double(i) / kSamples);
    if (const double distance = (GetArm(x, support) - arm).Norm(); distance < least) least = distance, nearest = at;
  }
  return nearest;
}

void VekConnectSingularity::Eval(const double* x, double* f) {
  for (int i = 0; i < 2; ++i) f[i] = x[circles_[i].fixed] - circles_[i].at;
  const double azimuth = GetAzimuth(GetArm(x, 0));
  f[2] = radius_ * std::remainder(azimuth - GetAzimuth(GetArm(x, 1)), Vek2PI);
  if (spine_) f[3] = radius_ * std::remainder(azimuth - GetAzimuth(GetArmOfSpine(x[kSpine])), Vek2PI);
}

void VekConnectSingularity::EvalConstraint(const double* x, double& g) {
  g = order_ * ((GetArm(x, 1) - GetArm(x, 0)) * axis_);
  // Beyond these limits the ball may have another size.
  const double hair = 0.1 * nullLength_;
  if (spine_) g = std::min({g, x[kSpine] - domain_.GetMin(kSpine) + hair, domain_.GetMax(kSpine) - x[kSpine] + hair});
}

// `use` is called with the unknown where the function, a length, is null within the limits. At the limits, zeros may be
// missed by rounding only.
void VekConnectSingularity::VisitZeros(int unknown, const std::function<double(double)>& gap,
                                       const std::function<void()>& use) const {
  constexpr double kHair = 1e-3;  // of what counts as null
  const double low = domain_.GetMin(unknown), step = domain_.GetInterval(unknown).Length() / kSamples;
  const double hair = kHair * nullLength_;
  double last = gap(low);
  if (std::fabs(last) <= hair) use();
  for (int i = 1; i <= kSamples; ++i) {
    const double a = low + (i - 1) * step, b = i == kSamples ? domain_.GetMax(unknown) : low + i * step;
    const double next = gap(b), before = last;
    last = next;
    // A jump by a whole turn is no zero.
    if (before * next > 0 || std::fabs(before - next) > VekPI * radius_) continue;
    gap(VekBisect(a, b, [&](double x) { return gap(x) * before > 0; }).inside);
    use();
  }
  if (std::fabs(gap(domain_.GetMax(unknown))) <= hair) use();
}

// The contact on the other support that belongs to the one on this support: there may be several within the limits.
void VekConnectSingularity::CompletePair(const double* x, int support, VekMathSetOfPointsND& starts) {
  double y[kMaxUnknowns], f[kMaxUnknowns];
  std::copy_n(x, dimension_, y);
  const int moving = circles_[1 - support].moving;
  const auto gap = [&](double at) {
    y[moving] = at;
    Eval(y, f);
    return f[2];
  };
  VisitZeros(moving, gap, [&] {
    double width;
    EvalConstraint(y, width);
    if (width > nullLength_) starts.AddPoint(y);
  });
}

void VekConnectSingularity::FindStarts(VekMathSetOfPointsND& starts) {
  double x[kMaxUnknowns];
  std::copy_n(start_, dimension_, x);
  for (int i = 0; i < 2; ++i) x[circles_[i].fixed] = circles_[i].at;
  if (spine_) x[kSpine] = domain_.GetInterval(kSpine).Middle();
  // The contacts of the start show in which order both contacts lie. Where neither has a partner within the limits, the
  // ends of the limits do.
  VekMathSetOfPointsND own(dimension_);
  for (const int order : {1, -1})
    for (int i = 0; i < 2 && own.GetNumberOfPoints() == 0; ++i) order_ = order, CompletePair(x, i, own);
  if (!spine_) starts.AddSet(own, 0);
  const auto findOthers = [&] { spine_ ? FindStartsAlongSpine(x, starts) : FindStartsAtEnds(x, starts); };
  if (own.GetNumberOfPoints() > 0) return findOthers();
  for (const int order : {1, -1})
    if (starts.GetNumberOfPoints() == 0) order_ = order, findOthers();
}

void VekConnectSingularity::FindStartsAtEnds(double* x, VekMathSetOfPointsND& starts) {
  for (int i = 0; i < 2; ++i) {
    const int moving = circles_[i].moving;
    for (const double end : {domain_.GetMin(moving), domain_.GetMax(moving)}) {
      x[moving] = end;
      CompletePair(x, i, starts);
    }
    x[moving] = start_[moving];
  }
}

void VekConnectSingularity::FindStartsAlongSpine(double* x, VekMathSetOfPointsND& starts) {
  const int moving = circles_[0].moving;
  const auto gap = [&](double at) {
    double f[kMaxUnknowns];
    x[moving] = at;
    Eval(x, f);
    return f[3];
  };
  for (int i = 1; i < kSamples; ++i) {
    x[kSpine] = std::lerp(domain_.GetMin(kSpine), domain_.GetMax(kSpine), double(i) / kSamples);
    VisitZeros(moving, gap, [&] { CompletePair(x, 0, starts); });
  }
}
