/*
 * Turns questions about a draft's rulings into sign changes of scalar functions along the profile
 * parameter. FindRuled, FindSound and CutAtTurns hand such a function to Cut, which looks for its
 * roots between the jumps and returns adjoining parts; the first two then test the middle of each
 * part and drop those that fail. FindReach searches the same jump-free parts for extremes instead
 * of roots. The rulings and the tolerance are held by reference, so both have to outlive the
 * object.
 */
#include "VekDraftZones.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "MinimizeFunctionX.h"
#include "SolveFunctionX.h"
#include "VekCurve.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekSearchAttributes.h"

using Stretch = VekDraftZones::Stretch;

namespace {

template <class Value>
class Function : public VekMathBasisFunctionX {
 public:
  Function(const VekTolerance& tolerance, Value value) : VekMathBasisFunctionX(tolerance, 0, 1), value_(value) {}
  const char* IsA() const override { return "VekDraftZones"; }
  // The wrapped callable yields plain values only, so a search has to manage without derivatives.
  bool IsOption(int options) const override { return (options & ~VekEvalValue) == 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override { return value_(t); }
  VekMathFunctionX* Duplicate() const override { return new Function(*_TolObject, value_); }

 private:
  const Value value_;
};

}  // namespace

VekDraftZones::VekDraftZones(const VekDraftRulings& rulings, const VekTolerance& tolerance, double longest)
    : rulings_(rulings), tolerance_(tolerance), unit_(longest), jumps_(rulings.FindJumps()) {
  constexpr double kBeside = 1e-9;
  const VekCrvLimits all = rulings.GetProfile().GetMaxLimits();
  // Relative to the parameter range: a profile from 0 to 10 gets a margin of 1e-8.
  beside_ = kBeside * (all.GetHighParam() - all.GetLowParam());
}

// Takes the margin out on both sides of each jump: 0 to 1 with a jump at 0.5 and a margin of 1e-9
// becomes 0 to 0.5 - 1e-9 and 0.5 + 1e-9 to 1. There is at least one part in the result.
std::vector<Stretch> VekDraftZones::GetSmoothParts(Stretch on) const {
  std::vector<Stretch> parts;
  for (const double jump : jumps_) {
    // Leaving early relies on ascending jumps.
    if (jump - beside_ >= on.high) break;
    if (jump - beside_ > on.low) parts.push_back({on.low, jump - beside_});
    on.low = std::max(on.low, jump + beside_);
  }
  if (on.low < on.high || parts.empty()) parts.push_back(on);
  return parts;
}

// The stretch, cut where the function changes its sign. Where it only touches 0, rounding makes two roots of one.
template <class Value>
std::vector<Stretch> VekDraftZones::Cut(Stretch on, Value value) const {
  const VekCurve& profile = rulings_.GetProfile();
  const VekSearchAttributes attributes(tolerance_, 0);
  const Function function(tolerance_, value);
  std::vector<double> places;
  const std::vector<Stretch> smooth = GetSmoothParts(on);
  for (size_t i = 0; i < smooth.size(); ++i) {
    // At a jump the function can leap over 0 without a root in either part. Opposite signs beside
    // it reveal that, and taking the margin off again puts the cut on the jump itself.
    if (i > 0 && value(smooth[i - 1].high) * value(smooth[i].low) < 0) places.push_back(smooth[i].low - beside_);
    VekMathSetOfPointsND roots(1);
    SolveFunctionX(function, VekMathInterval(smooth[i].low, smooth[i].high), roots, &attributes.list);
    for (int k = 0; k < roots.GetNumberOfPoints(); ++k) places.push_back(roots[k][0]);
  }
  std::vector<Stretch> parts;
  double from = on.low;
  for (const double place : places) {
    const double speed = profile.EvalFirstDeriv(profile.CreateParam(place)).Norm();
    // Parameter distance times speed approximates a length. With speed 2 and a resolution of 1e-6,
    // a root 4e-7 behind the last cut is 8e-7 away and is skipped.
    if (std::min(place - from, on.high - place) * speed <= tolerance_.Resolution()) continue;
    parts.push_back({from, place});
    from = place;
  }
  parts.push_back({from, on.high});
  return parts;
}

std::vector<Stretch> VekDraftZones::FindRuled(Stretch on) const {
  constexpr double kBeside = 1e-4;  // so close to the end of the room a ruling is known; at scale 1
  const VekCurve& profile = rulings_.GetProfile();
  std::vector<Stretch> parts = Cut(on, [this](double t) { return rulings_.EvalRoom(t); });
  const double none = tolerance_.SquareAngleEpsilon();
  // The negated comparison drops parts whose room is NaN, too.
  std::erase_if(parts, [&](Stretch part) { return !(rulings_.EvalRoom(0.5 * (part.low + part.high)) > none); });
  const auto getStep = [&](double end) {
    // An end that still has room stays where it is. Others move inwards by a length converted to a
    // parameter step: 5e-5 at scale 1 and speed 2.
    if (rulings_.HasLastRuling() || rulings_.EvalRoom(end) > none) return 0.;
    return kBeside * tolerance_.Scale() / profile.EvalFirstDeriv(profile.CreateParam(end)).Norm();
  };
  for (Stretch& part : parts) part.low += getStep(part.low), part.high -= getStep(part.high);
  return parts;
}

Stretch VekDraftZones::FindReach(Stretch on) const {
  // An angle in place of the inverse of a length, which has poles. Rulings that meet as far away as this, in parts of
  // the longest one, count as parallel. Their angle is noise, and a search would look for its peaks.
  constexpr double kParallel = 1e-6;
  // Neighbouring rulings meet at the length -square / turn, which equals unit_ / tan(angle), so
  // the sign of the angle tells the side. Square 1, turn -0.1 and unit_ 10 give 45 degrees and the
  // length 10. Subtracting kParallel avoids a step where the function becomes 0.
  const auto angle = [this](double t) {
    const VekDraftRulings::Fold fold = rulings_.EvalFold(t);
    const double angle = std::atan2(-fold.turn * unit_, fold.square);
    return std::fabs(angle) > kParallel ? angle - std::copysign(kParallel, angle) : 0;  // also what is not finite
  };
  // The larger the angle, the shorter the length. Starting from 0 makes a side on which nothing
  // meets infinite.
  double least = 0, most = 0;
  const auto look = [&](double t) { least = std::min(least, angle(t)), most = std::max(most, angle(t)); };
  const VekSearchAttributes attributes(tolerance_, 0);
  const Function function(tolerance_, angle);
  for (const Stretch& part : GetSmoothParts(on)) {
    const VekMathInterval interval(part.low, part.high);
    VekMathSetOfPointsND lowest(1), highest(1);
    MinimizeFunctionX(function, interval, lowest, &attributes.list);
    MaximizeFunctionX(function, interval, highest, &attributes.list);
    for (const VekMathSetOfPointsND* const places : {&lowest, &highest})
      for (int i = 0; i < places->GetNumberOfPoints(); ++i) look((*places)[i][0]);
    look(part.low), look(part.high);
  }
  const auto length = [&](double a) {
    return a == 0 ? std::numeric_limits<double>::infinity() : unit_ / std::fabs(std::tan(std::fabs(a) + kParallel));
  };
  return {-length(least), length(most)};
}

std::vector<Stretch> VekDraftZones::FindSound(Stretch on, Stretch lengths) const {
  std::vector<Stretch> sound = {on};
  for (const double length : {lengths.low, lengths.high}) {
    if (length == 0) continue;
    const double most = length * (1 - tolerance_.LengthFactor());  // rulings may just meet at their ends
    const auto keep = [this, most](double t) {
      const VekDraftRulings::Fold fold = rulings_.EvalFold(t);
      // Linear in the length, so where it is positive at a negative and at a positive length, it
      // is positive between them as well. Square 1 and turn -0.1 give 0.2 at length 8, but -0.2 at
      // 12.
      return fold.square + most * fold.turn;
    };
    std::vector<Stretch> left;
    for (const Stretch& stretch : sound)
      for (const Stretch& part : Cut(stretch, keep))
        if (keep(0.5 * (part.low + part.high)) > 0) left.push_back(part);
    sound = std::move(left);
  }
  return sound;
}

std::vector<Stretch> VekDraftZones::CutAtTurns(Stretch on) const {
  return Cut(on, [this](double t) { return rulings_.EvalSide(t); });
}
