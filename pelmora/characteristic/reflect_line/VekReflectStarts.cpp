#include "VekReflectStarts.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "VekBisect.h"
#include "VekCanonicalSurface.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekMathImplicitSystem.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekRevolutionSurface.h"
#include "VekSurface.h"

namespace {

constexpr double kSquare = 1e-15;  // cosine of a right angle, but for rounding
constexpr long kMaxVisits = 400000, kVisitsOfPatch = 1000;
constexpr double kMargin = 1e-4;    // of a patch: lines along its borders shall cross its pieces
constexpr double kTiny = 0.5;       // resolutions: no line is that short
constexpr double kLong = 8;         // times as long as wide
constexpr double kNull = 1e-11;     // radians
constexpr double kNoise = 1e-14;    // relative
constexpr double kLeap = 0.1;       // of the cosine across a piece without a size: the surface folds there
constexpr double kMostTilt = 1e-4;  // radians: by which rounded poles turn the normals of a patch
constexpr double kStrip = 30;       // resolutions: so much beside a region counts as part of it
constexpr double kPassed = 1e-9;    // radians: a place on a border that misses the angle by more is beside its line

using Interval = VekMathInterval;

double Square(double x) { return x * x; }
Interval Square(const Interval& x) { return square(x); }
double Root(double x) { return std::sqrt(x); }
Interval Root(const Interval& x) { return sqrt(x); }
double Inverse(double x) { return x != 0 ? 1 / x : 0; }
Interval Inverse(const Interval& x) { return reciprocal(x); }

template <class T>
struct Vector {
  T x, y, z;
  T operator*(const Vector& b) const { return x * b.x + y * b.y + z * b.z; }
  Vector operator^(const Vector& b) const { return {y * b.z - z * b.y, z * b.x - x * b.z, x * b.y - y * b.x}; }
  Vector operator+(const Vector& b) const { return {x + b.x, y + b.y, z + b.z}; }
  Vector operator*(double f) const { return {f * x, f * y, f * z}; }
  T Norm() const { return Root(Square(x) + Square(y) + Square(z)); }
};

// n * L - cos(angle) |n| |L| with n = Su x Sv and the light L, and its slopes.
template <class T>
struct Equation {
  T f, slopes[2];
  T size;  // |n| |L|

  Equation(const VekReflectPlane& plane, double cosine, const T* jet, bool withSlopes) {
    const VekReflectLight& light = plane.light;
    const double offset = light.eye ? plane.offset : 0;
    const auto get = [&](int i) { return Vector<T>{jet[3 * i], jet[3 * i + 1], jet[3 * i + 2]}; };
    const Vector<T> s[2] = {get(1), get(2)}, n = s[0] ^ s[1];
    const auto fix = [](double value) {
      if constexpr (std::is_same_v<T, double>)
        return value;
      else
        return T(value, value);
    };
    Vector<T> towards;
    if (light.eye)
      towards = {(*light.eye)[0] - jet[0], (*light.eye)[1] - jet[1], (*light.eye)[2] - jet[2]};
    else
      towards = {fix(light.direction[0]), fix(light.direction[1]), fix(light.direction[2])};
    Vector<T> turn;
    if (light.turn) {  // what an offset adds to the velocity is orthogonal to the normal
      turn = {fix((*light.turn)[0]), fix((*light.turn)[1]), fix((*light.turn)[2])};
      towards = towards + (turn ^ get(0));
    }
    const T area = n.Norm();
    // For an offset, the direction of the light depends on the place of the offset, not of its reference.
    const T shift = offset != 0 ? offset * Inverse(area) : fix(0);
    const Vector<T> own = {towards.x - shift * n.x, towards.y - shift * n.y, towards.z - shift * n.z};
    const T distance = light.eye || light.turn ? own.Norm() : fix(1);
    size = area * distance;
    f = n * towards;
    if (cosine != 0) f = f - cosine * size;
    if (offset != 0) f = f - offset * area;
    if (!withSlopes) return;
    const Vector<T> uu = get(3) * 2, uv = get(4), vv = get(5) * 2;
    const Vector<T> turns[2] = {(uu ^ s[1]) + (s[0] ^ uv), (uv ^ s[1]) + (s[0] ^ vv)};
    for (int k = 0; k < 2; ++k) {
      slopes[k] = turns[k] * towards;  // the normal is orthogonal to the surface's own motion
      if (light.turn) slopes[k] = slopes[k] + n * (turn ^ s[k]);
      if (cosine == 0 && offset == 0) continue;
      const T growth = (n * turns[k]) * Inverse(area);
      if (offset != 0) slopes[k] = slopes[k] - offset * growth;
      if (cosine == 0) continue;
      slopes[k] = slopes[k] - cosine * (growth * distance);
      if (!light.eye) continue;
      T motion = area * (towards * s[k]);
      if (offset != 0) motion = motion + offset * (towards * turns[k] - (towards * n) * growth * Inverse(area));
      slopes[k] = slopes[k] + cosine * (motion * Inverse(distance));
    }
  }
};

// Whether a patch is a profile in one plane with the axis about which it is turned.
bool IsTurnedMeridian(const VekSurface& shape, const VekSmoothCell& patch) {
  if (!shape.IsATypeOf(VekRevolutionSurface::kType)) return false;
  constexpr double kLevel = 1e-10;
  VekMathVector side;
  return VekHoldsBetween([&](double place) {
    double jet[9];
    shape.EvalJet(patch.i, patch.j, std::lerp(patch.low[0], patch.high[0], place), 0.5 * (patch.low[1] + patch.high[1]),
                  1, jet);
    const VekMathVector along(jet + 3), across(jet + 6);
    if (side.SquareNorm() == 0 && across.Norm() > 0) side = across / across.Norm();
    return side.SquareNorm() > 0 && std::fabs(along * side) <= kLevel * along.Norm();
  });
}

bool IsOnBorder(const VekMathIntervalND& domain, const double* x) {
  return x[0] == domain.GetMin(0) || x[0] == domain.GetMax(0) || x[1] == domain.GetMin(1) || x[1] == domain.GetMax(1);
}

int SignOf(const Interval& x) { return x.GetMin() > 0 ? 1 : x.GetMax() < 0 ? -1 : 0; }

}  // namespace

struct VekReflectStarts::Bounds {
  Interval f, slopes[2];
  double sizes[2];  // of the piece, in space; 0 along straight lines on which the angle is constant, however long

  // The only unknown along which the equation changes by no more than the noise in this piece; -1: none.
  int GetConstant(const Cell& cell, double noise) const {
    const auto isConstant = [&](int k) {
      const double slope = std::max(std::fabs(slopes[k].GetMin()), std::fabs(slopes[k].GetMax()));
      return slope == 0 || (cell.low[k] < cell.high[k] && slope * (cell.high[k] - cell.low[k]) <= noise);
    };
    return isConstant(0) == isConstant(1) ? -1 : isConstant(0) ? 0 : 1;
  }
};

VekReflectStarts::VekReflectStarts(const VekReflectPlane& plane, bool isOpposite)
    : isRidge(plane.isLevel),
      plane_(plane),
      cosine_(std::fabs(std::cos(plane.light.angle)) < kSquare ? 0
                                                               : (isOpposite ? -1 : 1) * std::cos(plane.light.angle)) {
  patches_ = plane.GetPatches();
  touchSize_ = plane.GetTouchSize();
  FindCrossedPoles();
  for (const VekSmoothCell& patch : patches_) isMeridian_.push_back(IsTurnedMeridian(*plane.shape, patch));
  std::set<std::pair<int, int>> nulls;
  for (const VekSmoothCell& patch : patches_) {
    if (!IsNull(patch)) continue;
    ++regions;
    const double bounds[] = {patch.low[0], patch.high[0], patch.low[1], patch.high[1]};
    parts.emplace_back(2, bounds);
    nulls.insert({patch.i, patch.j});
  }
  // The border of a region is known. A search would not end beside its corners, where the angle hardly changes.
  const auto isBesideRegion = [&](const VekSmoothCell& patch, int k, bool isHigh) {
    const int step = isHigh ? 1 : -1;
    return nulls.contains(k == 0 ? std::pair(patch.i + step, patch.j) : std::pair(patch.i, patch.j + step));
  };
  for (const VekSmoothCell& patch : patches_) {
    Cell cell{&patch, {patch.low[0], patch.low[1]}, {patch.high[0], patch.high[1]}};
    double margins[2];
    for (int k = 0; k < 2; ++k) {
      const double width = patch.high[k] - patch.low[k];
      margins[k] = std::max(kMargin * width, std::min(1.1 * plane.resolution / plane.speed[k], 0.01 * width));
      if (!plane.isPole[k][0] || patch.low[k] > plane.domain.GetMin(k)) cell.low[k] -= margins[k];
      if (!plane.isPole[k][1] || patch.high[k] < plane.domain.GetMax(k)) cell.high[k] += margins[k];
    }
    if (nulls.contains({patch.i, patch.j})) continue;
    const bool isOff = SignOf(Enclose(cell).f) != 0;  // as on most patches
    // Folds turn the normal: there, ridges have the opposite cosine.
    if (!isOff || (isRidge && plane.isFolded)) reached.push_back(patch);
    if (isOff) continue;
    for (int k = 0; k < 2; ++k) {
      const double strip = std::min(kStrip * plane.resolution / plane.speed[k], 0.1 * (patch.high[k] - patch.low[k]));
      for (const bool isHigh : {false, true}) {
        const bool leaves = LeavesRegion(patch, k, isHigh, strip);
        isTouched = isTouched || leaves;
        if (!leaves && !isBesideRegion(patch, k, isHigh)) continue;
        (isHigh ? cell.high : cell.low)[k] += (isHigh ? -1 : 1) * (strip + margins[k]);
      }
    }
    waiting_.push_back(cell);
  }
  isRegion = !parts.empty() && parts.size() == patches_.size();
  if (isRidge) return;
  const long most = kMaxVisits + kVisitsOfPatch * static_cast<long>(waiting_.size());
  for (long visits = 1; !waiting_.empty(); ++visits) {
    VekMathInterruption::Check();
    if (visits > most) {
      isComplete = false;
      break;
    }
    const Cell next = waiting_.back();
    waiting_.pop_back();
    Treat(next);
  }
}

double VekReflectStarts::Eval(const VekSmoothCell& patch, const double* x, double* size) const {
  double jet[9];
  plane_.shape->EvalJet(patch.i, patch.j, x[0], x[1], 1, jet);
  const Equation<double> equation(plane_, cosine_, jet, false);
  if (size) *size = equation.size;
  return equation.f;
}

// On a turned surface: its normal is that of a meridian, turned. Instead, the light or the eye is turned the other way.
// The tangent of the meridian takes the place of |n|; on a canonical surface it has one length. Only signs count: the
// factor that vanishes at poles is left out. False where it changes its sign.
bool VekReflectStarts::EncloseTurned(const Cell& cell, Bounds& bounds) const {
  const bool isCanonical = plane_.shape->IsATypeOf(VekCanonicalSurface::kType);
  const std::optional<VekMathPoint>& eye = plane_.light.eye;
  if (plane_.light.turn || (eye && (isCanonical || plane_.offset != 0))) return false;
  if (!isCanonical && !isMeridian_[static_cast<size_t>(cell.patch - patches_.data())]) return false;
  const int round = isCanonical ? 0 : 1, up = 1 - round;  // the parameters round the axis and along the meridian
  VekMathAxis frame;
  double unit;  // of the first one, for an angle
  if (isCanonical) {
    const auto& shape = static_cast<const VekCanonicalSurface&>(*plane_.shape);
    shape.GetAxis(frame), unit = shape.GetParamUnit(1);
  } else {
    const auto& shape = static_cast<const VekRevolutionSurface&>(*plane_.shape);
    shape.GetAxis(frame), unit = shape.GetPeriodV() / Vek2PI;
  }
  double middle[2], half[2], centre[9];
  Interval range[2], jet[18];
  for (int k = 0; k < 2; ++k) {
    middle[k] = 0.5 * (cell.low[k] + cell.high[k]), half[k] = 0.5 * (cell.high[k] - cell.low[k]);
    range[k] = k == round ? Interval(middle[k], middle[k]) : Interval(cell.low[k], cell.high[k]);
  }
  plane_.shape->EvalJet(cell.patch->i, cell.patch->j, range[0], range[1], 2, jet);
  plane_.shape->EvalJet(cell.patch->i, cell.patch->j, middle[0], middle[1], 1, centre);
  const VekMathVector across(centre + 3 + 3 * round), along(centre + 3 + 3 * up);
  if (!(across.Norm() > 0)) return false;
  const VekMathVector side = across / across.Norm();
  const auto fix = [](const VekMathVector& a) {
    return Vector<Interval>{Interval(a[0], a[0]), Interval(a[1], a[1]), Interval(a[2], a[2])};
  };
  const auto get = [&](int i) { return Vector<Interval>{jet[3 * i], jet[3 * i + 1], jet[3 * i + 2]}; };
  constexpr double kAtPole = 1e-9;  // of the usual speed: rounding where a profile begins on the axis
  const double least = (get(1 + round) * fix(side)).GetMin();
  if (!(isCanonical ? least > 0 : least >= -kAtPole)) return false;
  const VekMathVector axis = frame.GetFirstDirection() ^ frame.GetSecondDirection(),
                      light = eye ? VekMathVector(frame.GetOrigin(), *eye) : VekMathVector(plane_.light.direction);
  constexpr double kAlongAxis = 1e-14;  // of the light: then it makes the same angle all round, but for rounding
  const VekMathVector level = axis * (axis * light);
  VekMathVector aside = light - level;
  if (aside.Norm() <= kAlongAxis * light.Norm()) aside = VekMathVector();
  const VekMathVector ahead = aside ^ axis;
  const double turn = half[round] / unit;
  const Interval cosine(turn < VekPI ? std::cos(turn) : -1, 1),
      sine(turn < VekPIBY2 ? -std::sin(turn) : -1, turn < VekPIBY2 ? std::sin(turn) : 1);
  const auto turnLight = [&](const VekMathVector& fixed, const VekMathVector& a, const VekMathVector& b) {
    const auto get = [&](int i) { return Interval(fixed[i], fixed[i]) + a[i] * cosine + b[i] * sine; };
    return Vector<Interval>{get(0), get(1), get(2)};
  };
  const VekMathVector outwards = round == 0 ? side : -side;  // its product with the meridian's tangent is the normal
  const Vector<Interval> tangent = get(1 + up), bend = get(up ? 5 : 3) * 2, normal = fix(outwards) ^ tangent,
                         motion = turnLight(VekMathVector(), ahead, -aside);
  Vector<Interval> lights = turnLight(level, aside, ahead);
  VekMathVector towards = light;
  if (eye) {
    towards = VekMathVector(VekMathPoint(centre), *eye);
    lights = lights + fix(VekMathVector(VekMathPoint(), frame.GetOrigin())) + get(0) * -1;
  }
  const double length = along.Norm(), distance = eye ? towards.Norm() : 1,
               there = (outwards ^ along) * towards - cosine_ * length * distance;
  const Interval lengths = isCanonical ? Interval(length, length) : tangent.Norm(),
                 distances = eye ? lights.Norm() : Interval(1, 1);
  const Interval all = normal * lights - cosine_ * lengths * distances;
  bounds.slopes[round] = normal * motion;
  bounds.slopes[up] = (fix(outwards) ^ bend) * lights;
  if (!isCanonical && cosine_ != 0)
    bounds.slopes[up] = bounds.slopes[up] - cosine_ * ((tangent * bend) * Inverse(lengths) * distances);
  if (eye && cosine_ != 0) {
    bounds.slopes[round] = bounds.slopes[round] - cosine_ * (lengths * (lights * motion) * Inverse(distances));
    bounds.slopes[up] = bounds.slopes[up] + cosine_ * (lengths * (lights * tangent) * Inverse(distances));
  }
  bounds.slopes[round] = bounds.slopes[round] * (1 / unit);
  double reach = kNoise * length * distance;
  for (int k = 0; k < 2; ++k)
    reach += half[k] * std::max(std::fabs(bounds.slopes[k].GetMin()), std::fabs(bounds.slopes[k].GetMax()));
  bounds.f = Interval(std::max(all.GetMin(), there - reach), std::min(all.GetMax(), there + reach));
  bounds.sizes[round] = 2 * half[round] * across.Norm(), bounds.sizes[up] = 2 * half[up] * length;
  if (const int k = bounds.GetConstant(cell, 0); k >= 0) bounds.sizes[k] = 0;
  return true;
}

VekReflectStarts::Bounds VekReflectStarts::Enclose(const Cell& cell) const {
  if (Bounds bounds; EncloseTurned(cell, bounds)) return bounds;
  Interval jet[18];
  plane_.shape->EvalJet(cell.patch->i, cell.patch->j, Interval(cell.low[0], cell.high[0]),
                        Interval(cell.low[1], cell.high[1]), 2, jet);
  const Equation<Interval> all(plane_, cosine_, jet, true);
  double middle[2], centre[9];
  for (int k = 0; k < 2; ++k) middle[k] = std::lerp(cell.low[k], cell.high[k], VekReflectPlane::kHalf);
  plane_.shape->EvalJet(cell.patch->i, cell.patch->j, middle[0], middle[1], 1, centre);
  const Equation<double> there(plane_, cosine_, centre, false);
  Bounds bounds{all.f, {all.slopes[0], all.slopes[1]}, {}};
  double reach = kNoise * all.size.GetMax();
  for (int k = 0; k < 2; ++k) {
    const double width = cell.high[k] - cell.low[k];
    reach += (1 - VekReflectPlane::kHalf) * width *
             std::max(std::fabs(all.slopes[k].GetMin()), std::fabs(all.slopes[k].GetMax()));
    bounds.sizes[k] = width * Vector<double>{centre[3 * k + 3], centre[3 * k + 4], centre[3 * k + 5]}.Norm();
  }
  bounds.f = Interval(std::max(all.f.GetMin(), there.f - reach), std::min(all.f.GetMax(), there.f + reach));
  if (const int k = bounds.GetConstant(cell, 0.1 * kNull * all.size.GetMax()); k >= 0) {
    // One value of that unknown stands for all. Seen from a point, bounds over a long line would be wide.
    if (cell.low[k] < cell.high[k]) {
      Cell across = cell;
      across.low[k] = across.high[k] = middle[k];
      return Enclose(across);
    }
    bounds.sizes[k] = 0;
  }
  if (const int sign = SignOf(bounds.f) == 0 ? FindSignBesidePole(cell, jet) : 0) bounds.f = Interval(sign, sign);
  return bounds;
}

// Beside a pole the derivative around it vanishes, and so does the equation: all bounds are too wide until pieces are
// much smaller than their distance from there. Divided by that distance, this derivative is about the mixed second one.
// Returns the sign of the equation, or 0 when it has none or there is no pole.
int VekReflectStarts::FindSignBesidePole(const Cell& cell, const Interval* jet) const {
  constexpr double kBeside = 2;     // of the piece's width
  constexpr double kPoint = 1e-12;  // of the usual speed
  for (int k = 0; k < 2; ++k)
    for (const bool isHigh : {false, true}) {
      const VekSmoothCell& patch = *cell.patch;
      if (!IsAtPole(patch, k, isHigh)) continue;
      const double pole = plane_.limits[k][isHigh];
      if (std::fabs((isHigh ? cell.high : cell.low)[k] - pole) > kBeside * (cell.high[k] - cell.low[k])) continue;
      double x[2], there[9];
      x[k] = pole, x[1 - k] = 0.5 * (cell.low[1 - k] + cell.high[1 - k]);
      plane_.shape->EvalJet(patch.i, patch.j, x[0], x[1], 1, there);
      const int around = 3 + 3 * (1 - k);
      if (!(VekMathVector(there + around).Norm() <= kPoint * plane_.speed[1 - k])) continue;
      Interval range[2], all[18], scaled[18];
      for (int d = 0; d < 2; ++d) range[d] = Interval(cell.low[d], cell.high[d]);
      range[k] = isHigh ? Interval(cell.low[k], pole) : Interval(pole, cell.high[k]);
      plane_.shape->EvalJet(patch.i, patch.j, range[0], range[1], 2, all);
      std::copy_n(jet, 18, scaled);
      for (int c = 0; c < 3; ++c) scaled[around + c] = all[12 + c] * (isHigh ? -1. : 1.);
      return SignOf(Equation<Interval>(plane_, cosine_, scaled, false).f);
    }
  return 0;
}

bool VekReflectStarts::IsAtPole(const VekSmoothCell& patch, int k, bool isHigh) const {
  return plane_.isPole[k][isHigh] &&
         (isHigh ? patch.high[k] == plane_.domain.GetMax(k) : patch.low[k] == plane_.domain.GetMin(k));
}

// Finds the poles through which lines run. There the equation has no slope, so that pieces beside them would be halved
// without end. Such lines leave the pole, and are found farther off.
void VekReflectStarts::FindCrossedPoles() {
  constexpr int kPlaces = 16;
  constexpr double kNear = 2;  // resolutions
  for (int k = 0; k < 2; ++k)
    for (const bool isHigh : {false, true}) {
      if (!plane_.isPole[k][isHigh]) continue;
      const double border = isHigh ? plane_.domain.GetMax(k) : plane_.domain.GetMin(k),
                   width = std::min(touchSize_ / plane_.speed[k], 0.1 * plane_.domain.GetInterval(k).Length()),
                   inside = isHigh ? border - width : border + width;
      double errors[2] = {};  // the largest ones beside the pole, and farther off
      for (int i = 0; i < kPlaces; ++i)
        for (const bool isInside : {false, true}) {
          double x[2];
          x[k] = isInside ? inside : border;
          x[1 - k] = std::lerp(plane_.domain.GetMin(1 - k), plane_.domain.GetMax(1 - k), (i + 0.5) / kPlaces);
          errors[isInside] = std::max(errors[isInside], plane_.GetAngleError(x));
        }
      if (errors[0] * touchSize_ <= kNear * plane_.resolution * errors[1]) besidePole_[k][isHigh] = inside;
    }
}

bool VekReflectStarts::IsBesideCrossedPole(const Cell& cell) const {
  for (int k = 0; k < 2; ++k)
    if (cell.high[k] <= besidePole_[k][0] || cell.low[k] >= besidePole_[k][1]) return true;
  return false;
}

// Patches come from files with rounded poles: a cylinder along the light is then one with normals that are a hair
// aside, here and there to either side. A search for the lines between them would not end.
bool VekReflectStarts::IsNull(const VekSmoothCell& patch) const {
  double shorter = 1e300;
  for (int k = 0; k < 2; ++k) shorter = std::min(shorter, (patch.high[k] - patch.low[k]) * plane_.speed[k]);
  const double tilt = shorter > 0 ? std::min(kMostTilt, 2 * plane_.resolution / shorter) : 0;
  const double change = tilt * std::max(std::fabs(std::sin(plane_.light.angle)), 0.5 * tilt);  // of the cosine
  return IsNull({&patch, {patch.low[0], patch.low[1]}, {patch.high[0], patch.high[1]}}, std::max(change, kNull));
}

// A formula that vanishes at scattered places vanishes everywhere.
bool VekReflectStarts::IsNull(const Cell& cell, double noise) const {
  return VekHoldsAllOver([&](double s, double t) {
    const double x[2] = {std::lerp(cell.low[0], cell.high[0], s), std::lerp(cell.low[1], cell.high[1], t)};
    double size;
    const double f = Eval(*cell.patch, x, &size);
    return std::fabs(f) <= noise * size;
  });
}

// Returns whether the angle is the wanted one along a border of a patch, and changes from there on slower than
// linearly: then the border ends a region, or is a line that only touches the angle. No march follows such a line.
bool VekReflectStarts::LeavesRegion(const VekSmoothCell& patch, int k, bool high, double strip) const {
  return VekHoldsBetween([&](double share) {
    double x[2], f[3], size;
    x[1 - k] = std::lerp(patch.low[1 - k], patch.high[1 - k], share);
    for (int i = 0; i < 3; ++i) {
      x[k] = high ? patch.high[k] - i * strip : patch.low[k] + i * strip;
      f[i] = std::fabs(Eval(patch, x, &size));
      if (i == 0 && f[0] > kNull * size) return false;
    }
    return !(f[2] < 3 * f[1] && f[1] > kNull * size);  // twice as much for a line, four times and more else
  });
}

void VekReflectStarts::Treat(const Cell& cell) {
  if (IsBesideCrossedPole(cell)) return;
  const Bounds bounds = Enclose(cell);
  if (SignOf(bounds.f) != 0) return;
  if (std::max(bounds.sizes[0], bounds.sizes[1]) <= kTiny * plane_.resolution) return AddPlaceIfCrossed(cell);
  const int signs[2] = {SignOf(bounds.slopes[0]), SignOf(bounds.slopes[1])};
  if (signs[0] != 0 && signs[1] != 0) {  // the line runs across the diagonal along which the equation grows
    const double from[2] = {signs[0] > 0 ? cell.low[0] : cell.high[0], signs[1] > 0 ? cell.low[1] : cell.high[1]};
    const double to[2] = {signs[0] > 0 ? cell.high[0] : cell.low[0], signs[1] > 0 ? cell.high[1] : cell.low[1]};
    return AddPlace(cell, 0, from, to);
  }
  for (int k = 0; k < 2; ++k) {
    if (signs[k] == 0) continue;
    Cell borders[2] = {cell, cell};
    borders[0].high[k] = cell.low[k], borders[1].low[k] = cell.high[k];
    const int ends[2] = {SignOf(Enclose(borders[0]).f), SignOf(Enclose(borders[1]).f)};
    if (ends[0] == 0 || ends[1] == 0) break;
    if (ends[0] == ends[1]) return;
    double from[2], to[2];
    from[k] = cell.low[k], to[k] = cell.high[k];
    from[1 - k] = to[1 - k] = 0.5 * (cell.low[1 - k] + cell.high[1 - k]);
    return AddPlace(cell, k, from, to);
  }
  if (IsNull(cell, kNull)) {  // a region, or the floor of a valley that is as flat
    ++regions;
    AddTouch(cell, bounds);
    return;
  }
  if (std::max(bounds.sizes[0], bounds.sizes[1]) <= touchSize_ && IsTouched(cell, bounds.sizes)) {
    AddTouch(cell, bounds);
    return;
  }
  Halve(cell, bounds);
}

// No line is as short as a tiny piece, but a longer one may run through it: where a surface nearly folds, its normal
// turns so fast that the bounds of the slopes stay wide down to here. Where it does fold, the normal leaps to the other
// side, past every angle: that is no line.
void VekReflectStarts::AddPlaceIfCrossed(const Cell& cell) {
  double corners[2][2];            // with the least and the greatest value
  double least = 0, greatest = 0;  // of the cosine, from the wanted one
  for (const double u : {cell.low[0], cell.high[0]})
    for (const double v : {cell.low[1], cell.high[1]}) {
      const double x[2] = {u, v};
      double size;
      const double f = Eval(*cell.patch, x, &size);
      if (std::fabs(f) <= kNull * size) continue;
      if (f / size < least) least = f / size, std::copy_n(x, 2, corners[0]);
      if (f / size > greatest) greatest = f / size, std::copy_n(x, 2, corners[1]);
    }
  if (least < 0 && greatest > 0 && greatest - least < kLeap) AddPlace(cell, 0, corners[0], corners[1]);
}

void VekReflectStarts::AddTouch(const Cell& cell, const Bounds& bounds) {
  isTouched = true;
  touches.push_back({*cell.patch,
                     {0.5 * (cell.low[0] + cell.high[0]), 0.5 * (cell.low[1] + cell.high[1])},
                     std::max(bounds.sizes[0], bounds.sizes[1])});
}

// Returns whether the equation reaches zero in a piece without changing its sign. It may do so between two lines that
// are no farther apart than those that count as one.
bool VekReflectStarts::IsTouched(const Cell& cell, const double* sizes) const {
  constexpr int kSteps = 4;
  constexpr double kStep = 1. / kSteps;
  int sign = 0;
  double size, f[kSteps + 1][kSteps + 1];
  const auto eval = [&](double u, double v) {
    const double x[2] = {std::lerp(cell.low[0], cell.high[0], u), std::lerp(cell.low[1], cell.high[1], v)};
    return Eval(*cell.patch, x, &size);
  };
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      f[i][j] = eval(i * kStep, j * kStep);
      if (std::fabs(f[i][j]) <= kNull * size) continue;
      if (sign * f[i][j] < 0) return false;
      sign = f[i][j] > 0 ? 1 : -1;
    }
  if (std::max(sizes[0], sizes[1]) <= VekReflectPlane::kTouch * plane_.resolution) return true;
  // In a larger piece the other sign may hide between these places: where the equation is least along each row and
  // column, and in all of the piece.
  const auto descend = [&](double* at, int k) {
    double step = kStep;
    for (int n = 0; n < 3; ++n, step *= 0.1) {
      double beside[2][2] = {{at[0], at[1]}, {at[0], at[1]}};
      beside[0][k] -= step, beside[1][k] += step;
      const double low = sign * eval(beside[0][0], beside[0][1]), high = sign * eval(beside[1][0], beside[1][1]),
                   bend = low + high - 2 * sign * eval(at[0], at[1]);
      if (bend > 0) at[k] = std::clamp(at[k] + step * std::clamp(0.5 * (low - high) / bend, -1., 1.), 0., 1.);
    }
    return sign * eval(at[0], at[1]);
  };
  const auto isBetweenLines = [&](const double* at) {
    if (sign * eval(at[0], at[1]) >= 0) return false;
    const double du = 0.5 * VekReflectPlane::kTouch * plane_.resolution / sizes[0],
                 dv = 0.5 * VekReflectPlane::kTouch * plane_.resolution / sizes[1];
    return (sizes[0] > 0 && (sign * eval(at[0] - du, at[1]) < 0 || sign * eval(at[0] + du, at[1]) < 0)) ||
           (sizes[1] > 0 && (sign * eval(at[0], at[1] - dv) < 0 || sign * eval(at[0], at[1] + dv) < 0));
  };
  double least = 1e300, lowest[2] = {};
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i <= kSteps; ++i) {
      const auto get = [&](int j) { return std::fabs(k == 0 ? f[j][i] : f[i][j]); };
      int nearest = 0;
      for (int j = 1; j <= kSteps; ++j)
        if (get(j) < get(nearest)) nearest = j;
      double at[2];
      at[k] = nearest * kStep, at[1 - k] = i * kStep;
      const double value = descend(at, k);
      if (isBetweenLines(at)) return false;
      if (value < least) least = value, std::copy_n(at, 2, lowest);
    }
  for (const int k : {0, 1, 0, 1}) descend(lowest, k);
  return !isBetweenLines(lowest);
}

// Halves the longer side, or the other one of a long piece when the equation changes more across it: a wave round a
// large disk would be cut into as many pieces as it is longer than wide.
void VekReflectStarts::Halve(const Cell& cell, const Bounds& bounds) {
  int k = bounds.sizes[0] >= bounds.sizes[1] ? 0 : 1;
  const auto getChange = [&](int of) {
    const Interval& slope = bounds.slopes[of];
    return std::max(std::fabs(slope.GetMin()), std::fabs(slope.GetMax())) * (cell.high[of] - cell.low[of]);
  };
  if (bounds.sizes[1 - k] > VekReflectPlane::kTouch * plane_.resolution &&
      bounds.sizes[k] > kLong * bounds.sizes[1 - k] && getChange(1 - k) > getChange(k))
    k = 1 - k;
  Halve(cell, k);
}

void VekReflectStarts::Halve(const Cell& cell, int k) {
  Cell parts[2] = {cell, cell};
  parts[0].high[k] = parts[1].low[k] = std::lerp(cell.low[k], cell.high[k], VekReflectPlane::kHalf);
  waiting_.push_back(parts[0]), waiting_.push_back(parts[1]);
}

bool VekReflectStarts::FindRoot(const VekSmoothCell& patch, const double* a, const double* b, double* x) const {
  const double start = Eval(patch, a), end = Eval(patch, b);
  if (start * end > 0) return false;
  VekBisect<40>(0, 1, [&](double share) {
    for (int k = 0; k < 2; ++k) x[k] = std::lerp(a[k], b[k], share);
    return Eval(patch, x) * start > 0;
  });
  return true;
}

// Whether the patch and the next one have different angles at a place on their common border.
bool VekReflectStarts::LeapsAt(const VekSmoothCell& patch, const double* x) const {
  for (int k = 0; k < 2; ++k)
    for (const double border : {patch.low[k], patch.high[k]}) {
      if (border <= plane_.domain.GetMin(k) || border >= plane_.domain.GetMax(k) ||
          std::fabs(x[k] - border) * plane_.speed[k] > plane_.resolution)
        continue;
      double before[2] = {x[0], x[1]}, behind[2] = {x[0], x[1]};
      before[k] = std::nextafter(border, -HUGE_VAL), behind[k] = border;
      if (std::fabs(plane_.GetAngleError(before) - plane_.GetAngleError(behind)) > kPassed) return true;
    }
  return false;
}

// One place on the line that crosses a piece, inside the patch if it comes there.
void VekReflectStarts::AddPlace(const Cell& cell, int steep, const double* from, const double* to) {
  const VekSmoothCell& patch = *cell.patch;
  double x[2];
  if (!FindRoot(patch, from, to, x)) return;
  const auto isInside = [&](const double* y) {
    return y[0] >= patch.low[0] && y[0] <= patch.high[0] && y[1] >= patch.low[1] && y[1] <= patch.high[1];
  };
  for (int i = 0; i < 10 && !isInside(x); ++i) {
    double a[2], b[2], y[2];
    a[steep] = cell.low[steep], b[steep] = cell.high[steep];
    a[1 - steep] = b[1 - steep] = std::lerp(cell.low[1 - steep], cell.high[1 - steep], (i + 0.5) / 10);
    if (FindRoot(patch, a, b, y) && isInside(y)) std::copy_n(y, 2, x);
  }
  double start[2], tangent[2], offset = 0;
  for (int k = 0; k < 2; ++k) x[k] = start[k] = std::clamp(x[k], patch.low[k], patch.high[k]);
  const bool leaps = LeapsAt(patch, x);
  bool hasTangent = plane_.equation->EvalTangent(x, tangent) == VekMathOK;
  if (leaps || !hasTangent) {  // a crease belongs to the next patch, which may not have the line
    for (int k = 0; k < 2; ++k)
      if (x[k] == patch.high[k] && x[k] < plane_.domain.GetMax(k)) x[k] = start[k] = std::nextafter(x[k], -HUGE_VAL);
    hasTangent = plane_.equation->EvalTangent(x, tangent) == VekMathOK;
  }
  if (!hasTangent) return;
  for (int k = 0; k < 2; ++k) offset -= tangent[k] * x[k];
  if (plane_.equation->SolveOnHyperPlane(plane_.domain, tangent, offset, x) != VekMathOK ||
      ((leaps || IsOnBorder(plane_.domain, x)) && plane_.GetAngleError(x) > kPassed)) {
    besides.push_back({start[0], start[1]});
    return;
  }
  // From the middle of a long piece the solver may come to another line. Shorter ones lie nearer to their own.
  const auto getLength = [&](int k) { return (cell.high[k] - cell.low[k]) * plane_.speed[k]; };
  const int longer = getLength(0) >= getLength(1) ? 0 : 1;
  const bool isElsewhere = x[0] < cell.low[0] || x[0] > cell.high[0] || x[1] < cell.low[1] || x[1] > cell.high[1];
  if (isElsewhere && getLength(longer) > kLong * getLength(1 - longer)) return Halve(cell, longer);
  for (int k = 0; k < 2; ++k)
    if (std::fabs(x[k] - start[k]) > 2 * (cell.high[k] - cell.low[k])) return;
  places.push_back({x[0], x[1]});
}
