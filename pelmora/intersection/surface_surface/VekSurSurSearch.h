#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "VekMathPoint.h"
#include "VekSurfaceCells.h"

class VekFoldTest;
class VekPlacesInSpace;
class VekSteadyTangents;
class VekSurSurPair;

// Finds the places where two surfaces meet and a further condition holds: on a line of one parameter plane, or where
// the intersection turns back.
//
// Both surfaces are halved again and again. A pair of parts is dropped when enclosures show that no such place lies in
// it, and done when they show that there is one at most, which Newton's method then finds. So nothing is missed,
// however small, except inside parts of a few resolutions; these are reported as contacts when the surfaces touch
// there.
class VekSurSurSearch {
 public:
  explicit VekSurSurSearch(const VekSurSurPair& pair);
  // For a surface that shall meet itself, given twice: every place is one with itself, and not reported. Also for
  // offsets of one surface, which are near each other everywhere.
  void SetFoldTest(std::shared_ptr<const VekFoldTest> test);
  ~VekSurSurSearch();

  // Areas over which the surfaces lie on each other are left out when they are known. `isKnown` reports whether a part
  // of a parameter plane (0 or 1; centre and half widths) lies in one of them: 1, or 0 when it is on its border, or -1.
  using AreaTest = std::function<int(int side, const double* c, const double* h)>;
  void SetSharedAreas(AreaTest isKnown) { isKnown_ = std::move(isKnown); }

  struct Find {
    double x[4];
    bool isContact;      // the surfaces touch there
    VekMathPoint place;  // half way between them
  };
  // Where unknown k has the value: the border u1 = 0 of the first surface meets the second one there.
  std::vector<Find> FindOnLine(int k, double value);
  // Where that line, searched last, only touches the other surface: no curve starts there.
  const std::vector<Find>& GetTouches() const { return touches_; }
  // Whether a good part of that line keeps within the resolution of the other surface. It need not meet it, or may do
  // so again and again. Mostly the search on the line has shown already that too little of it does. `places`, when
  // given, gets some of what does. `leastLength`, in resolutions, is enough of a long line.
  bool RunsAlong(int k, double value, std::vector<std::array<double, 4>>* places = nullptr, double leastLength = 1e4);
  // Where the intersection runs along one slanted direction of the first parameter plane. A loop does so at least
  // twice.
  std::vector<Find> FindTurns();
  // Places where FindTurns found the surfaces within the resolution of each other without meeting. Of a curve of such
  // places the list has some.
  const std::vector<Find>& GetApproaches() const { return approaches_; }
  // Whether the last search met a whole curve or region of solutions and gave up there. What it found is then
  // incomplete; of a surface with itself, it holds places of that curve.
  bool HasContinuum() const { return hasContinuum_; }

 private:
  using Cell = VekSurfaceCell;
  using Sheet = VekSurfaceCells;
  struct Pair {
    int a, b;
  };
  struct Condition {
    int fixed = -1;  // unknown, or -1 for turns
    double value = 0;
  };
  void SetSlant(const double* speed);  // of u and v
  // Kept until another one is needed, with the patches of the other surface that come within the resolution of it.
  Sheet& GetLine(int k, double value);
  std::vector<VekBoxTree::Pair> FindNearInRow(int k);
  const std::vector<VekBoxTree::Pair>& FindNearPatches();  // of both surfaces
  bool HasNoWidth(int side);
  std::vector<Find> Search(Sheet& first, Sheet& second, std::vector<Pair> pairs, const Condition& condition);
  struct Descent;  // the state of a search
  void Examine(const Pair& pair, Descent& descent);
  // Between the rounds of a search: gives up parts that are in none of these pairs, when there are many.
  void ForgetOthers(Sheet& first, Sheet& second, const std::vector<Pair>& open, const std::vector<Pair>& close = {});
  bool EndsAtContinuum(Descent& descent);
  void AddPlaceOfSmallest(const Cell& a, const Cell& b, const Condition& condition, std::vector<Find>& finds);
  bool IsContinuum(Sheet& first, Sheet& second, const std::vector<Pair>& pairs, const Condition& condition,
                   std::vector<Find>& places) const;
  bool AreOnOneContact(const double* x, const double* y) const;
  bool GoOnInEachOther(Sheet& first, Sheet& second, const Pair& pair) const;
  bool DropContacts(Sheet& first, Sheet& second, std::vector<Pair>& pairs, std::vector<Find>& finds);
  enum Kinship { kStrangers, kNeighbours, kSame };
  Kinship Compare(const Cell& a, const Cell& b) const;  // of parts of one surface
  VekRange3 GetTangent(int side, const Cell& cell, int d) const;
  bool MayHaveOneNormal(const Cell& a, const Cell& b) const;
  enum Verdict {
    kNone,
    kOne,
    kOpen,
    kNothing  // none, and the surfaces don't just come near each other there either
  };
  // Between which values the solutions of a pair lie, and the places where the surfaces come within the resolution.
  struct Room {
    double low[4] = {-1e300, -1e300, -1e300, -1e300}, high[4] = {1e300, 1e300, 1e300, 1e300};
    double mostOfLine = 1e300;  // of a line, no longer a part comes within the resolution; a length of its parameter
  };
  Verdict Judge(const Cell& a, const Cell& b, const Condition& condition, double* x, Room& room) const;
  Verdict JudgeStep(const Cell& a, const Cell& b, const Condition& condition, double* x, Room& room) const;
  bool CrossesSteeply(const Cell& line, const Cell& other, const Condition& condition, double length) const;
  Verdict JudgeGap(Sheet& first, Sheet& second, const Pair& pair, const Condition& condition, int shared, double* x,
                   Room& room) const;
  Verdict Settle(const Cell& a, const Cell& b, const Condition& condition, double* x) const;
  void MoveInside(double* x) const;
  bool Polish(const Cell& a, const Cell& b, const Condition& condition, double* x) const;
  bool FindNear(const Cell& a, const Cell& b, double* x) const;
  bool IsNear(const double* x, const double* y, double reach) const;
  bool FindOnPart(const Cell& a, const Cell& b, const Condition& condition, int steps, bool keepsPlace,
                  double* x) const;
  bool LiesOnLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const;
  bool CrossesLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const;
  bool TouchesLine(const Cell& a, const Cell& b, const Condition& condition, double* x) const;
  void StartFromSmaller(const Cell& a, const Cell& b, double* x) const;
  bool FindContact(const Cell& a, const Cell& b, const Condition& condition, double reach, double* x,
                   bool isOnCurve = false, bool goesOn = false) const;
  void FindApproaches(Sheet& first, Sheet& second, std::vector<Pair> pairs);
  void FindApproachesOnBorders(Sheet& first, Sheet& second, const std::vector<Pair>& pairs);
  bool IsSettled(Sheet& first, Sheet& second, const Pair& pair, bool isAsked) const;
  Verdict JudgeApproach(Sheet& first, Sheet& second, const Pair& pair, double* x) const;
  // `places`, when given, are those of the finds, and get the new ones.
  void Add(std::vector<Find>& finds, const double* x, bool isContact, VekPlacesInSpace* places = nullptr) const;

  const VekSurSurPair& pair_;
  std::shared_ptr<const VekFoldTest> foldTest_;                        // null for any two surfaces
  AreaTest isKnown_;                                                   // null when there are none
  std::optional<std::shared_ptr<const VekSteadyTangents>> steady_[2];  // made for the first approaches; may be null
  std::unique_ptr<Sheet> sheets_[2], line_;
  std::vector<VekBoxTree::Pair> nearLine_;  // a patch of the line with one of the other surface
  std::optional<std::vector<VekBoxTree::Pair>> nearPatches_;
  // Of each unknown, by the row of patches in which it is constant: their indices in the row, with patches of the other
  // surface near them. Made when a line in such a row is searched.
  std::vector<std::vector<VekBoxTree::Pair>> nearRows_[4];
  std::optional<bool> hasNoWidth_[2];
  int lineUnknown_ = -1;
  double lineValue_ = 0;
  double nearLength_ = 0;  // no more of the line comes within the resolution of the other surface; 1e300: not known
  double slant_[2];        // the direction of turns, in the first parameter plane
  double smallest_, contactSize_, margin_;
  std::vector<Find> touches_, approaches_;
  bool hasContinuum_ = false;
};
