#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "VekOverlapFollower.h"

class VekSurSurPair;
class VekSurSurResultCurve;

// The areas over which two surfaces lie on each other, also where they part inside both.
//
// Surfaces that are one over a part of a patch are one over all of it, so such areas end on borders of patches. These
// lines of both surfaces are walked from crossing to crossing; a piece with something in common on one side alone is a
// piece of the border. From its corners, lines may go on along which the surfaces only touch.
class VekSharedArea {
 public:
  explicit VekSharedArea(const std::shared_ptr<VekSurSurPair>& pair);

  bool IsCheap() const;  // to explore: there are few lines
  // Explores the area around a place where the surfaces touch; nothing when they touch along a curve or in a point.
  void Explore(const double* place);
  // Whether surfaces that lie on each other are not the same there, but approximations.
  bool HasApproximations() const { return hasApproximations_; }
  // The whole border of all that was explored, in as few pieces as it has corners.
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeBorders() const { return MakeCurves(found_.borders, false); }
  // The lines on which the surfaces touch, and part on both sides.
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeContacts() const { return MakeCurves(found_.contacts, true); }

 private:
  struct Place {
    double x[4];
  };
  struct Piece {  // of the line on which unknown k has the value number `line`
    int k;
    size_t line;
    Place start, middle, end;
    int inside = 0;  // on which side of a border the area lies: 1 towards higher values of k, or -1
  };
  // How far an unknown can go, the other one of its surface kept, until a line of either surface is met. False when the
  // surfaces part on the way, or when there is no way.
  bool Travel(const Place& from, int unknown, int sense, Place& end, Place* middle) const;
  using Places = std::map<std::pair<long, long>, std::vector<Place>>;
  std::pair<long, long> GetCell(const Place& place) const;
  bool IsKnown(const Place& place, const Places& known) const;
  bool IsNew(const Place& place, Places& known) const;  // which it joins
  void SetNear(double near);
  bool ExploreApproximations(const double* place);
  void ExploreAround(const double* place);
  using Pair = std::array<std::ptrdiff_t, 4>;
  Pair FindPair(const Place& place) const;
  struct Common {
    bool areOne = false;
    std::vector<Piece> sides;
  };
  struct Beyond {
    Pair cells;
    bool isTwin = false, isNowhere = false;
  };
  const Common& Compare(const Pair& cells, const Place& inside);
  Beyond FindBeyond(const Pair& cells, const Piece& piece) const;
  bool IsOnOuterBorder(const Piece& piece) const;
  bool AreApart(std::vector<double> gaps) const;
  bool PartClearly(const Piece& border) const;
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeCurves(std::vector<Piece> pieces, bool areContacts) const;

  const std::shared_ptr<VekSurSurPair> pair_;
  std::vector<double> lines_[4];  // increasing, with the bounds of the domain
  double near_;                   // how far apart the surfaces may be where they coincide, in resolutions
  std::optional<VekOverlapFollower> follower_;
  struct Found {
    Places crossings, middles, inside;  // `middles`: of borders and contacts; `inside`: of pieces inside areas
    Places walked[4];                   // the middles of all pieces on lines of each unknown
    std::vector<Piece> borders, contacts;
    std::vector<double> gaps;  // between the surfaces, on lines inside areas
  } found_;
  bool hasApproximations_ = false, areOne_ = false;  // the surfaces, where they coincide
  std::map<Pair, Common> pairs_;
  std::set<Pair> known_;
  double pairsNear_ = 0;
};
