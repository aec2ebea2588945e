#pragma once

#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "VekGroups.h"
#include "VekHeightPatches.h"
#include "VekLevelPatches.h"

// The lines along which the distance to the plane changes its sign, and the sides of patches that lie in the plane.
//
// Patches are halved into cells until the distance grows steadily through each one. The places at which the sides of a
// cell are passed then tell its lines, and neighbours share them: no line is lost, found twice or left without an end.
// On the way all parts of the surface between the lines are told apart. A part that cannot be seen, as it hardly leaves
// the plane, is counted to those around it, and its lines are none.
//
// Lines end at borders, on level sides, and where more than two of them meet.
class VekSectionLines {
 public:
  using Place = VekHeightPatches::Place;
  struct Chain {  // in pieces
    std::vector<Place> places;
    bool isClosed = false;  // then it has its first place again at its end
  };
  using Stretch = VekLevelPatches::Stretch;

  // `cutsBorders`: and level sides, where other lines end on them. `isSmooth`: beside a crease a part may be slim
  // without being flat. `saddles`: where lines cross. Beside them all parts are slim.
  VekSectionLines(const VekHeightPatches& heights, const VekLevelPatches& patches, double resolution, bool cutsBorders,
                  bool isSmooth, std::span<const Place> saddles);
  std::vector<Chain>& GetChains() { return chains_; }
  // Level sides from which the surface leaves to one side of the plane.
  const std::vector<Stretch>& GetStretches() const { return stretches_; }
  const std::vector<Place>& GetDips() const { return dips_; }  // the deepest places of parts that cannot be seen
  const std::vector<Place>& GetMeetings() const { return meetings_; }  // corners in which several lines end
  using Bay = std::pair<double, Place>;                                // its width, and the middle between its shores
  const std::vector<Bay>& GetBays() const { return bays_; }

 private:
  struct Root {
    Place x;
    std::optional<VekHeightPatches::Spot> spot;
    int node = -1;             // where a line ends on a corner or a level side
    bool isEnd = false;        // on one of them
    int chords[2] = {-1, -1};  // one at an end
  };
  struct Side {                     // what lies along a side of a cell, from low to high
    std::vector<int> roots, parts;  // of the surface: one more than roots
  };
  struct Part {
    int sign;
    double depth = 0;  // the greatest distance seen
    Place deepest{};
    double level = -1;     // so far off the plane lie sides beside it that count as level; -1: there are none
    bool isInTip = false;  // that counts as level
  };
  struct Chord {
    int ends[2];
    int parts[2];               // on both sides
    std::vector<Place> places;  // between the ends
    bool isDone = false;
  };
  struct Cell {
    Place low, high;
    const Side* sides[4];  // low v, high u, high v, low u
    // Between two lines that run side by side: the parameter across them, and a way from the low to the high end of the
    // other one, as shares of the first. The line on either side of it is passed once, as in a steady cell.
    int across = -1;
    double crest[2] = {};
    double GetCrest(double x) const {  // by the other parameter
      const size_t a = across == 0 ? 1 : 0;
      return std::lerp(crest[0], crest[1], (x - low[a]) / (high[a] - low[a]));
    }
    bool IsBehindCrest(const Place& x) const {
      const size_t d = across == 0 ? 0 : 1;
      return across >= 0 && (x[d] - low[d]) / (high[d] - low[d]) > GetCrest(x[1 - d]);
    }
  };
  struct Node {
    Place x;
    std::vector<std::array<size_t, 2>> ends = {};  // of chains: which one, and 1 for its last place
    bool isFixed = false;                          // on ground or a stretch: lines end there in any case
    bool isOnStretch[2] = {};                      // of either parameter
  };
  struct Piece {  // of a stretch
    Stretch stretch;
    int start;  // node
    bool isBorder;
  };
  struct Trace;

  int AddPart(int sign);
  int Find(int part) const { return static_cast<int>(groups_.Find(static_cast<size_t>(part))); }
  void Unite(int a, int b);
  bool IsSeen(int part) { return parts_[static_cast<size_t>(Find(part))].depth > resolution_; }  // more won't matter
  void Sample(int part, const Place& x, double height);
  int GetSign(int part) { return parts_[static_cast<size_t>(Find(part))].sign; }
  int AddRoot(const Place& x, int node = -1);
  int GetCorner(int i, int j);

  Side MakeSide(int fixed, double line, double low, double high, const double* b, int n, int firstPart, int lastPart,
                bool isLevel = false, const bool* passes = nullptr);
  bool IsTouch(int fixed, const Place& x, double height) const;
  bool IsShort(int fixed, double line, double from, double to) const;
  bool IsPassed(int i, int j);
  const Side& GetSide(int fixed, int line, int piece);

  void TracePatch(int i, int j);
  void Halve(const Trace& trace, Cell& cell, const double* b, int depth);
  bool FindCrest(const int degree[2], const double* b, double noise, double shallow, Cell& cell);
  void SampleBesideSides(const Cell& cell);
  void Connect(const Trace& trace, const Cell& cell, const double* b, const bool isSteady[2]);
  void AddChord(const Trace& trace, const Cell& cell, const double* b, int along, int from, int to, int right,
                int left);
  struct Stop {  // on a line
    Place x;
    VekHeightPatches::Spot spot;
    bool isEnd;
  };
  void Bend(const Trace& trace, const Cell& cell, const double* b, int along, const Stop& from, const Stop& to,
            int depth, std::vector<Place>& places) const;

  void UniteAcrossSeams();
  void HideParts();
  bool IsHidden(int part, const std::vector<int>& chords) const;
  bool IsAtCrossing(int root, double depth) const;
  bool IsTold(int chord) {
    const Chord& c = chords_[static_cast<size_t>(chord)];
    return GetSign(c.parts[0]) != GetSign(c.parts[1]);
  }

  void FindBays();

  void FollowChords();
  void DivideLevelSides();
  void JoinChains();

  const VekHeightPatches& heights_;
  const VekLevelPatches& patches_;
  const double resolution_;
  const bool cutsBorders_, isSmooth_, isClosed_[2];
  const std::span<const Place> saddles_;
  const int n_[2];
  std::vector<std::vector<double>> halves_;  // of a patch: both of them at each depth
  std::vector<Part> parts_;
  VekGroups groups_;  // of parts that are one
  std::vector<Root> roots_;
  std::vector<Chord> chords_;
  std::vector<Node> nodes_;
  std::vector<Piece> pieces_;
  std::map<std::array<int, 2>, int> corners_;
  std::map<std::array<int, 2>, bool> passed_;
  std::map<std::array<int, 3>, Side> sides_;                 // fixed, line, piece: those that are not level
  std::map<std::array<int, 3>, std::array<Side, 2>> level_;  // as seen from the patches before and after
  std::vector<Chain> chains_;
  std::vector<Stretch> stretches_;
  std::vector<Place> dips_, meetings_;
  std::vector<Bay> bays_;
};
