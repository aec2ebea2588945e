#pragma once

#include <functional>
#include <numeric>
#include <vector>

#include "VekBlendBound.h"
#include "VekPlaceTree.h"
#include "VekTolerance.h"

class VekMathInterval;

// The places of a curve that lie in planes across a spine, each with the place of the spine whose plane that is: all
// such pairs as one line. A place of the curve belongs to several where planes across the spine meet.
class VekPlacesAcross : public VekPlaceLine {
 public:
  // No piece runs over a place where the curve's faces change their formula: its own one, and the given ones.
  VekPlacesAcross(const VekBlendSide& curve, const VekBlendSide& spine, const VekTolerance& tolerance,
                  std::vector<VekBlendSide> onFaces = {});

  // Finds all pairs on these stretches. False where whole areas of them meet the condition. `mayCount`: whether those
  // in two cells, of the curve and the spine, are needed.
  using CellTest = std::function<bool(const VekPlaceCell& onCurve, const VekPlaceCell& onSpine)>;
  bool FindAlong(const VekMathInterval& onCurve, const VekMathInterval& onSpine, const CellTest& mayCount = {});
  // Finds the pairs of single places of the curve. The line stands still at each, over a length of 1.
  bool FindAt(const std::vector<double>& onCurve, const VekMathInterval& onSpine);

  // From now on its places are the centres of circles above the curve, whose radius varies along the spine.
  void LiftBy(const VekMathFunctionX& radius) { radius_ = &radius; }

  double GetMiddle(size_t piece) const { return std::midpoint(borders_[piece], borders_[piece + 1]); }
  template <class Real>
  struct Pair {
    Real onCurve, onSpine;
  };
  // Without what a piece goes on by.
  struct End {
    double at;
    Pair<double> pair;
  };
  End GetEnd(size_t piece, bool isHigh) const;
  // Whether the line runs there as the spine's parameter does; else as that of the curve.
  bool FollowsSpine(size_t piece) const { return pieces_[piece].leading == 1; }
  // Above 0 where the curve runs on along the spine, below 0 where it runs back.
  double EvalSpeed(double at) const;
  // False where it does the one or the other in the whole piece.
  bool MayTurn(size_t piece) const { return pieces_[piece].mayTurn; }

  template <class Real>
  Pair<Real> LocatePair(const Real& at) const;
  // The place of the curve. The normal is that of the section, the derivative a unit vector along the spine; above the
  // curve it is as long as the radius.
  template <class Real>
  VekPlace<Real> Locate(const Real& at) const {
    const Pair<Real> pair = LocatePair(at);
    const VekPlace<Real> held = VekPlaceOnCurve(face_, pair.onCurve), across = VekPlaceOnCurve(spine_, pair.onSpine);
    const VekTriple<Real> normal = VekNormalAcross(across, held), along = across.D.Unit();
    if (!radius_) return {held.P, normal, along};
    const Real radius = VekEvalLaw(*radius_, spine_, pair.onSpine);
    return {held.P + normal * radius, normal, along * radius};
  }
  VekPlace<VekGradient<2>> Eval(const VekGradient<2>& at) const override;

 private:
  // Each piece goes on at both ends, in small lengths: roots there lie inside, and apart from those of the next piece.
  static constexpr double kBeyond = 2;

  // Two parameters: of the curve and of the spine. The leading one follows the line. The other one is the only root of
  // the condition in its range.
  struct Piece {
    int leading = 0;
    double low[2], high[2];  // ranges
    double ends[2];          // the other one where the leading one begins and ends
    double sense = 1;        // of the condition as the other one grows
    bool mayTurn = false;    // the place of the spine may come back
    bool isBehind = false;   // places of the spine on both sides are nearer to the curve: no section belongs there
    bool IsPoint() const { return low[leading] == high[leading]; }
  };
  // How far the place of the curve lies before the plane across the spine, times the speed of that.
  template <class Real>
  Real Measure(const Real* pair) const {
    const VekPlace<Real> across = VekPlaceOnCurve(spine_, pair[1]);
    return (VekPlaceOnCurve(curve_, pair[0]).P - across.P) * across.D;
  }
  double Measure(int leading, double at, double other) const;
  double FindOther(const Piece& piece, double at) const;
  size_t FindPiece(double at) const;
  void Restart();
  bool Find(const VekMathInterval& onCurve, const VekMathInterval& onSpine, const CellTest& mayCount = {});
  enum class Content { kNothing, kPiece, kUnclear };
  Content Judge(const VekPlaceCell* const* cells, Piece& piece) const;
  bool IsBesideAxis(const VekPlaceCell* const* cells) const;
  bool MeasureBesideAxis(const VekPlaceCell* const* cells, VekBlendBound<2>& f, double& close) const;
  bool IsAxis(const VekPlaceCell* const* cells, double near) const;
  Content Clip(Piece& piece, const VekBlendBound<2>& f, double close) const;

  const VekBlendSide face_, curve_, spine_;  // the first one is the curve with normals
  const VekTolerance& tolerance_;
  const VekMathFunctionX* radius_ = nullptr;
  VekPlaceTree trees_[2];
  std::vector<Piece> pieces_;
};

template <class Real>
VekPlacesAcross::Pair<Real> VekPlacesAcross::LocatePair(const Real& at) const {
  const size_t k = FindPiece(VekGetValue(at));
  const Piece& piece = pieces_[k];
  const int leading = piece.leading, other = 1 - leading;
  Real pair[2];
  if (piece.IsPoint()) {
    pair[leading] = piece.low[leading], pair[other] = piece.ends[0];
    return {pair[0], pair[1]};
  }
  pair[leading] = at - Real(borders_[k] + kBeyond * tolerance_.Epsg() - piece.low[leading]);
  const double root = FindOther(piece, VekGetValue(pair[leading]));
  pair[other] = root;
  if constexpr (!std::is_same_v<Real, double>) {
    VekGradient<1> near[2] = {VekGetValue(pair[0]), VekGetValue(pair[1])};
    near[other].d[0] = 1;
    const Real slope = Measure(near).d[0];
    // Each step of Newton's method adds a derivative.
    for (int derivative = 1; derivative <= 2; ++derivative) pair[other] = pair[other] - Measure(pair) / slope;
  }
  return {pair[0], pair[1]};
}

template <class Real>
VekPlace<Real> VekPlaceOnCurve(const VekPlacesAcross& line, const Real& at) {
  return line.Locate(at);
}
template <int N>
VekPlace<VekBlendBound<N>> VekPlaceOnCurve(const VekPlacesAcross&, const VekBlendBound<N>& at) {
  return VekPlaceOnCurve(VekBlendSide(), at);
}
