#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "VekCuttingSurface.h"
#include "VekHoldsBetween.h"
#include "VekLerp.h"
#include "VekMathPoint.h"

class VekKnotVector;
class VekNurbsBiparData;
class VekSurface;
class VekSurLimits;
struct VekHeightFit;
struct VekHeightProducts;

// The signed distance from a cutting surface to any other one, as a polynomial over each patch. To most surfaces it is
// one, or a quotient of two; others are followed by polynomials (VekHeightFit).
//
// From a plane it is one of the same degree. That of curved surfaces is made from the heights above the planes of their
// frame, and has twice the degree, of rings four times: (x² + y² + z² - r²) / 2r for a ball. It differs from the true
// distance d by parts of d² / r only, so both are the same wherever it is compared with the resolution. Far from the
// cutting surface it may be none, and the true one is told.
//
// With weights it is a quotient of two. The weight is positive, so the polynomial above it tells the side alone, and
// what rounding leaves of it: all signs are judged by the distance times the weight, whose greatest value is 1. What is
// told, or compared with a length, is divided by it.
//
// Around the tip of a cone the weight is no polynomial. There the sides are those of a cone with two halves.
//
// A place is given in pieces: (2.5, 0) lies in the middle of the third piece along u, at the low border of v.
class VekHeightPatches {
 public:
  using Place = std::array<double, 2>;
  struct Piece {
    double low, high;                  // of the parameter
    int first = 0;                     // control point
    std::vector<double> blossom = {};  // from control points to coefficients over the piece
    double turn = 0;                   // tangent of a quarter of the angle, where the parameter is one; 0 elsewhere
    double quarter = std::atan(turn);  // of the angle
    // Of a part of such a piece: where it begins and ends, as shares of the tangent and of the angle.
    double tangents[2] = {0, 1}, angles[2] = {0, 1};

    double GetParam(double share) const;
    double GetShare(double param) const;
    double GetSpeed(double share) const;  // of the parameter
    std::array<Piece, 2> Divide(double share, int degree) const;

   private:
    double GetAngle(double share) const;  // as a share of it
  };
  enum Nearness : char { Far, Near, AroundTip };  // of a patch, to a curved cutting surface
  // How patches are halved into cells. Even shares lie on the lines of symmetric surfaces.
  static constexpr int kMostHalvings = 60;
  static constexpr double kUneven = 0.4713;

  // On a line along which one of the parameters is fixed.
  static Place OnLine(int fixed, double line, double at) { return fixed == 0 ? Place{line, at} : Place{at, line}; }
  static std::vector<Piece> FindPieces(const VekKnotVector& knots, double low, double high);  // without coefficients
  static std::vector<Piece> MakePieces(const VekKnotVector& knots, double low, double high);

  VekHeightPatches(const VekSurface& surface, const VekSurLimits& limits, const VekCuttingSurface& cutter,
                   double resolution);
  // False for surfaces that fold or leap, or shrink to a point in the middle of a patch, and where a degree is too
  // high.
  bool IsKnown() const { return isFitted_ || !heights_[0].empty(); }
  bool IsFreeForm() const { return isFreeForm_; }
  // Whether nothing was typed with few decimals, or approximated: then a curved cutter is crossed however flatly.
  bool IsExact() const {
    return !isFreeForm_ && !isFitted_ && cutter_.GetKind() != VekCuttingSurface::Flat && !cutter_.IsRounded();
  }
  const VekCuttingSurface& GetCutter() const { return cutter_; }
  // Measures from a surface that lies higher by so much.
  void Lift(double by);
  double GetLift() const { return lift_; }
  // Makes two pieces of the one that holds a parameter inside.
  void Divide(int d, double param);
  int GetDegree(int d) const { return degree_[d]; }
  const std::vector<Piece>& GetPieces(int d) const { return pieces_[d]; }
  double GetNoise() const { return noise_; }  // smaller distances, times the weight, say nothing about the side
  // Bernstein coefficients of the distance times the weight, by u and then by v. Made at the first request, by one
  // thread.
  const double* Get(int i, int j) const {
    const double* const patch = patches_[GetRank(i, j)].get();
    return patch ? patch : Make(i, j);
  }
  double GetWeight(int i, int j, size_t coefficient) const {
    return hasWeights_ ? Get(i, j)[GetSize() + coefficient] : 1;
  }
  double GetLeastWeight(int i, int j) const;
  double GetWeightGrowth(int i, int j, int d) const;    // the greatest one from one coefficient to the next
  std::array<double, 2> GetBounds(int i, int j) const;  // of the distance
  using Patch = std::array<int, 2>;
  std::vector<Patch> FindPatchesAtPlane() const {  // within the resolution
    std::vector<Patch> found;
    const Patch end{static_cast<int>(pieces_[0].size()), static_cast<int>(pieces_[1].size())};
    if (end[0] == 0 || end[1] == 0) return found;  // the distance isn't known
    for (int k = 0; k < static_cast<int>(isNear_.size()); ++k)
      if (isNear_[static_cast<size_t>(k)] != Far) found.push_back({k / end[1], k % end[1]});
    if (isNear_.empty()) FindPatchesAtPlane({0, 0}, end, found);
    return found;
  }
  double Eval(const Place& x) const;
  double EvalWeighted(const Place& x) const {
    const int i = FindPiece(0, x[0]), j = FindPiece(1, x[1]);
    return GetNearness(i, j) != Far ? EvalPatch(i, j, x, 0, 1)[0] : EvalDistance(x);
  }
  double EvalWeight(const Place& x) const { return hasWeights_ ? EvalNearWeight(x) : 1; }
  // Whether the distance between two places keeps within a length. The way may lead over a seam.
  bool KeepsWithin(double length, const Place& from, const Place& to) const;
  // Coefficients, as above, along a line on which parameter `fixed` has a value, over a piece of the other one.
  void EvalLine(int fixed, double value, int piece, double* b) const;
  int FindPiece(int d, double x) const {
    return std::clamp(static_cast<int>(x), 0, static_cast<int>(pieces_[d].size()) - 1);
  }
  // That of a place and those around it. `goesOn`: behind slim ones, too, as an edge that was rounded by a hair has.
  Patch FindNearPieces(int d, double x, bool goesOn) const;
  double GetParam(int d, double x) const;
  Place GetParams(const Place& x) const { return {GetParam(0, x[0]), GetParam(1, x[1])}; }
  Place KeepInside(const Place& params) const;  // a spline may bend past a border by a hair
  double FindPlace(int d, double param) const;  // it may lie outside
  Place FindPlace(const Place& params) const { return {FindPlace(0, params[0]), FindPlace(1, params[1])}; }
  bool ReachesTip() const { return std::ranges::find(isNear_, char{AroundTip}) != isNear_.end(); }  // or comes near
  std::optional<Place> FindTip() const;  // of a cone on the surface
  // Patches may be of any size. So what lies between two places, and on a way from one, is measured by the parameters.
  Place GetBetween(const Place& from, const Place& to, double share) const;
  Place GetWay(const Place& from, const Place& to, const Place& at) const;  // in pieces as long as those at a place
  Place GoOn(const Place& x, const Place& way, double length, bool wraps = false) const;
  Place GoOnBehindSeam(const Place& x, const Place& way, double length) const {  // of a closed surface
    return GoOn(x, way, length, true);
  }
  VekMathPoint EvalPoint(const Place& x) const;
  double GetLength(const Place& from, const Place& to) const { return EvalPoint(from).DistanceTo(EvalPoint(to)); }
  // Of a side of patches, which may end where it begins.
  double GetLengthOfSide(const Place& from, const Place& to) const {
    const Place middle = VekLerp(from, to, kUneven);
    return GetLength(from, middle) + GetLength(middle, to);
  }
  bool IsInside(const Place& x) const;
  bool IsOnBorder(const Place& x) const;
  bool IsClosed(int d) const { return isClosed_[d]; }  // both ends of a parameter are one line
  // Steps that are one unit long in space, at right angles, the first one along a way. False where there are none.
  bool GetSteps(const Place& x, const Place& way, Place& along, Place& across) const;
  static Place Turn(const Place& along, const Place& across, double angle) {
    const double u = std::cos(angle), v = std::sin(angle);
    return {u * along[0] + v * across[0], u * along[1] + v * across[1]};
  }
  // Whether the surface comes nearer clearly to one side of a line, without passing: then that is where they meet.
  bool IsLowerBeside(const Place& x, int fixed) const;
  // What lies on one side of the cutting surface around a place, on the way on which its shores are nearest. Each way
  // is a unit long in space. `level`: where the cutting surface counts to lie there.
  struct Strip {
    double width = HUGE_VAL;   // half of it, at least what is narrow
    double height = HUGE_VAL;  // of the surface, so many times as far
    double half = 0;           // from the middle between both shores to either one
    double around = HUGE_VAL;  // the height so many times as far from there, on any of the ways
    bool isOnBorder = false;   // which is one of the shores
  };
  Strip MeasureStrip(const Place& x, std::span<const Place> ways, double times, double level = 0) const;
  struct Spot {  // of a section
    VekMathPoint point;
    // The unit direction, with higher ground on its left. Zero where the surface passes the plane so flatly that it
    // doesn't tell.
    VekMathVector way;
    Place step{};  // there
  };
  Spot EvalSpot(const Place& x) const;
  // Moves a place across a way to where the surface passes the plane, or a level beside it, no farther than given.
  // False where it keeps to one side.
  bool MoveToPlane(Place& x, const Place& way, double most, double level = 0) const;
  // The place of a line at a share of the chord between two others, moved across it. Patches may be of any size.
  bool FindOnLine(const Place& from, const Place& to, double share, double most, Place& x, double level = 0) const {
    x = GetBetween(from, to, share);
    return MoveToPlane(x, GetWay(from, to, x), most, level);
  }
  // Beside a side that counts as level, and where it crosses another one, a line may lie a little off the cutting
  // surface. What lies between two places of it does so, too: at another height it would be on another line there.
  double GetLevelBetween(const Place& from, const Place& to, double share) const {
    const double level = MayMissCrossings() ? std::lerp(Eval(from), Eval(to), share) : 0;
    return std::abs(level) <= GetTyped() ? level : 0;
  }
  // What lies so close together is one line, one contact or one place. Lines that come so near to the tip of a cone end
  // there.
  double GetNarrow() const { return 30 * resolution_; }
  // Where the surface passes steeply, patches are no wider between the heights that count as in the plane.
  double GetThin() const { return 3 * resolution_; }
  // A distance of so much is none, where nothing else decides.
  double GetHair() const { return 0.02 * resolution_; }
  // No more than this lies between two places that belong together.
  double GetLevel() const { return IsExact() ? GetLeast() : GetHair(); }
  // So much off lies what was written with few decimals, and meant to be in the plane.
  double GetTyped() const { return IsExact() ? GetLeast() : 0.125 * resolution_; }
  // Whether lines that cross miss each other by what rounding adds.
  bool MayMissCrossings() const { return !IsExact() && cutter_.GetKind() != VekCuttingSurface::Flat; }
  // They cross where the distance stands still so near the cutting surface.
  double GetCrossed() const { return MayMissCrossings() ? GetTyped() : GetHair(); }
  // Rounding may move such a place so far past the border of a patch.
  double GetAside() const { return 0.5 * resolution_; }
  // By so much lines that cross may miss each other, beside a part as deep as given.
  double GetMiss(double depth) const { return 0.002 * depth; }
  // A contact that dips by no more than this is still one.
  double GetDip() const { return std::max(1e-5 * resolution_, 4 * noise_ / leastWeight_); }
  // The least distance that can be seen.
  double GetLeast() const { return std::max(1e-3 * resolution_, 4 * noise_ / leastWeight_); }

 private:
  const double* Make(int i, int j) const;
  double Wrap(int d, double param) const;  // that behind the seam of a closed surface
  double GoBehindSide(int d, double side, double other, double step) const;
  void MeasureWeights(const VekNurbsBiparData& data);
  void KeepToReach(const VekNurbsBiparData& data, double* low, double* high);
  using Poles = VekCuttingSurface::Poles;
  Poles GetPoles(const std::vector<Piece>* pieces, const Patch& low, const Patch& high) const;  // without the high one
  void MeasurePoles(const VekNurbsBiparData& data, std::span<const VekMathPlane> planes);
  void LeaveOutIdleDegrees(int d);
  void TakeFit(VekHeightFit fit);
  void TakeProducts(VekHeightProducts products);
  size_t GetSize() const { return static_cast<size_t>((degree_[0] + 1) * (degree_[1] + 1)); }  // of a patch
  void FindPatchesAtPlane(const Patch& low, const Patch& high,
                          std::vector<Patch>& found) const;  // without the high one
  bool ArePolesAside(const Patch& low, const Patch& high) const;
  bool ArePolesFar(const Patch& low, const Patch& high) const;  // from a curved cutting surface
  bool ReachesPlane(int i, int j) const;                        // as far as its coefficients tell
  void Combine(int i, int j, const std::vector<double>& poles, double* b) const;
  // Of the distance times the weight, and the weight: `count` of them from the given one on.
  std::array<double, 2> EvalPatch(int i, int j, const Place& x, size_t first, size_t count) const;
  double EvalNearWeight(const Place& x) const;

  // --- Curved cutting surfaces
  size_t GetRank(int i, int j) const { return static_cast<size_t>(i) * pieces_[1].size() + static_cast<size_t>(j); }
  char GetNearness(int i, int j) const { return isNear_.empty() ? char{Near} : isNear_[GetRank(i, j)]; }
  double EvalDistance(const Place& x) const { return cutter_.GetDistance(EvalPoint(x)) - lift_; }
  using Hulls = std::array<std::array<double, 2>, 3>;  // bounds of the heights above the planes of the frame
  struct NearPatch {
    int i, j;
    Hulls hulls;
  };
  bool FindNearPatches();
  bool ComesNear(int i, int j, Hulls& hulls) const;
  std::vector<double> GetHeightsInFrame(int i, int j) const;
  Hulls GetHulls(const std::vector<double>& b) const;
  bool HasNearPart(const std::vector<double>& b, int halvings) const;
  double GetWayFromTip(int i, int j) const;
  void MakeProducts(int i, int j, double* b) const;
  double MeasureRounding(const Hulls& hulls, char nearness) const;
  bool IsBlurred(const Hulls& hulls) const;
  bool HalvePieces(const std::vector<NearPatch>& near, bool mayBeTip);

  const VekSurface& surface_;
  const VekCuttingSurface cutter_;
  const double resolution_;
  bool isFreeForm_ = false;
  bool isFitted_ = false;  // and not made from control points
  bool hasWeights_ = false;
  double noise_ = 0, leastWeight_ = 1;
  int given_[2] = {}, base_[2] = {}, degree_[2] = {};  // of the surface; that it needs; of the distance
  int rows_ = 0;                                       // of control points
  std::vector<double> heights_[3];  // of the control points above the planes of the frame, times their weights
  std::vector<double> weights_;     // of the control points; empty without them
  // Which patches come near a curved cutting surface; empty for a plane.
  std::vector<char> isNear_;
  double lift_ = 0;
  std::vector<Piece> pieces_[2];
  bool isClosed_[2] = {};
  const bool isUneven_;  // its parameters may leap in speed between patches
  mutable std::vector<std::unique_ptr<double[]>> patches_;
};
