#pragma once

#include <array>
#include <vector>

class VekOverlapFollower;
class VekSurSurPair;

// A smooth cell of each surface: whether both are one, and which pieces of their sides lie on the other one.
//
// Places are (u1, v1, u2, v2).
class VekCellPair {
 public:
  using Place = std::array<double, 4>;
  struct Piece {
    int k;  // the unknown that is constant there
    bool isHigh;
    Place start, middle, end;
  };

  // `low` and `high` bound the cells. `near` is how far apart they may be where they are one, and `beside` how far a
  // side may run beside one of the other cell; both in resolutions. `given`: a place that both have, or hardly beside
  // it.
  VekCellPair(const VekSurSurPair& pair, const VekOverlapFollower& follower, const Place& low, const Place& high,
              double near, double beside, const Place& given);

  bool AreOne() const { return areOne_; }  // they keep that near wherever one lies over the other
  const std::vector<Piece>& GetSides() const { return sides_; }

 private:
  bool IsInside(int side, const Place& x) const;
  double GetWay(int side, double u, double v, const Place& from) const;
  bool Find(int side, double u, double v, Place& x);
  void FindStart(const Place& given);
  void CompareInside(int side);
  void FindPieces(int k, bool isHigh);

  const VekSurSurPair& pair_;
  const VekOverlapFollower& follower_;
  const Place low_, high_;
  const double near_, beside_;
  std::vector<Place> known_;  // places that both have: the nearest one starts the search for another one
  bool haveParted_ = false, areOne_ = false;
  std::vector<Piece> sides_;
};
