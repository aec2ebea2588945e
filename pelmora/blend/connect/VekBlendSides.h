#pragma once

#include "VekBlendSide.h"
#include "VekMathImplicitSystem.h"

// Room for the unknowns of any blend.
constexpr int kVekUnknowns = VekMathImplicitSystem::kMaxUnknowns;

// The geometry that a blend is built on: its supports, up to three, in the order of the kind's layout, and behind them
// the spines along which its sizes vary. The unknowns of its equation begin with the parameters of all these, one after
// the other. A copyable value that borrows the geometry.
class VekBlendSides {
 public:
  static constexpr int kMost = 5;
  VekBlendSides() = default;
  VekBlendSides(const VekConnectSupport* supports, int count);
  VekBlendSides(const VekBlendSide& first, const VekBlendSide& second);
  void Add(const VekBlendSide& side);
  // Gives curves parameters that are nearly lengths. The two functions below convert unknowns from the supports' own
  // parameters to those of the sides, and back.
  void UseLengths();
  void GoRound(int side) { sides_[side].GoRound(); }
  void ToSides(double* x) const;
  void ToSupports(double* x) const;

  int GetNumber() const { return count_; }
  const VekBlendSide& operator[](int side) const { return sides_[side]; }
  const VekBlendSide* begin() const { return sides_; }
  const VekBlendSide* end() const { return sides_ + count_; }
  int GetParam(int side) const { return params_[side]; }      // its first unknown
  int GetNumberOfParams() const { return params_[count_]; }   // of all sides
  VekMathVector EvalPoint(int side, const double* x) const {  // x: all unknowns, or a row
    return sides_[side].EvalPoint(x + params_[side]);
  }
  // What units of so many unknowns are worth in length, on average: 1 where they are nearly lengths, or no places.
  void FindLengths(int unknowns, double* lengths) const;
  // The speeds with which the places move with each unknown; 1 for unknowns without places, and where a place stands
  // still.
  void FindSpeeds(const double* x, int unknowns, double* speeds) const;

 private:
  VekBlendSide sides_[kMost];
  int params_[kMost + 1] = {};
  int count_ = 0;
};
