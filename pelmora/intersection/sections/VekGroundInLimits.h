#pragma once

#include <array>
#include <functional>
#include <vector>

// Cuts ground that lies on a plane, ball, pipe, cone or ring by the limits of that, a rectangle of its parameters.
//
// The ground is given by its borders, with the ground on their left. What lies within the resolution of a limit counts
// as lying on it. So the borders leave the limits and come back in places that alternate around the rectangle: from
// where a border leaves, the limits bound the ground until the next one comes in. Seams are limits, too: what leaves
// through one comes in on its other side. A pole is a side of the rectangle, along which a border through it turns.
class VekGroundInLimits {
 public:
  using Place = std::array<double, 2>;
  struct Run {  // along a straight line in the parameters of the surface
    Place from, to;
    int rank;  // on the border
  };
  // Along the border of the ground, or along one of the limits.
  struct Way {
    Run run{};           // on the surface, along the border
    int fixed = -1;      // the parameter that is constant along a limit; -1: the border of the ground
    Place start, end{};  // of a limit, as lengths
  };
  struct Loop {
    std::vector<Way> ways;
    bool isHole = false;
  };
  struct Window {  // as lengths
    std::array<Place, 2> limits;
    Place periods{};                 // 0: the parameter doesn't close
    std::array<bool, 2> arePoles{};  // the limits of the second one
  };
  struct Node {
    Place at, on;  // the latter on what limits the ground, as lengths
    bool isInPole = false;
    double width = 1;  // beside a pole, a length of the first one is so much shorter
  };
  struct Ground {
    std::function<Node(const Place&, const Run&)> evaluate;  // in a pole: with the angle at which the run leads there
    std::function<bool(const Place&)> holds;                 // a place, given as lengths
  };

  // `isAlike`: whether the left on the surface is the left there.
  VekGroundInLimits(const Window& window, double resolution, bool isAlike, Ground ground);
  void AddBorder(const std::vector<Run>& runs);
  // False where the borders are no borders of ground.
  bool Cut();
  const std::vector<Loop>& GetLoops() const { return loops_; }
  const std::vector<Way>& GetAdjoining() const { return adjoining_; }  // borders along limits, with the ground outside
  const std::vector<Node>& GetTouches() const { return touches_; }     // single places of that kind

 private:
  enum State { Inside, Outside, Adjoining };
  struct Chord {
    Node start, end;
    Run run;
    State state;
  };
  using Ring = std::vector<Chord>;
  struct Chain {  // a border from where it comes in to where it leaves
    std::vector<Way> ways;
    double start, end;  // positions around the limits
    double length = 0;
    bool isUsed = false;
  };

  struct Line {  // a limit, any number of turns farther; both sides of a seam are one
    double value;
    bool isHigh;
  };
  std::vector<Line> FindLines(size_t k, double low, double high) const;
  Node MakeNode(const Place& at, const Run& run, const Place& near) const;
  void Divide(const Node& a, const Node& b, const Run& run, double sag, std::vector<Node>& nodes) const;
  void Align(std::vector<Node>& side, const Run& run) const;
  void CutAtLimits(const Node& a, const Node& b, const Run& run, Ring& ring) const;
  void MoveToWindow(Node& a, Node& b) const;
  void TurnInPole(const Node& from, const Node& to, Ring& ring) const;
  bool IsBehindSeam(const Chord& last, const Chord& next) const;
  State Judge(const Node& a, const Node& b) const;
  bool IsIn(const Place& on) const;
  void AddTouch(const Chord& before, const Chord& after);
  static void Follow(const Chord& chord, bool isNew, std::vector<Way>& ways);
  bool AddLoop(const Ring& ring);
  double GetLength() const {  // around the limits
    return 2 * (limits_[1][0] - limits_[0][0] + limits_[1][1] - limits_[0][1]);
  }
  double GetPosition(const Place& on) const;  // there, with the inside on the left
  std::vector<Way> FollowLimits(double from, double to) const;
  bool Link(std::vector<Chain>& chains);

  const std::array<Place, 2> limits_;
  const double resolution_;
  const bool isAlike_;
  Window window_;
  std::array<bool, 2> isSeam_;  // whether the limits of a parameter are one line
  const Ground ground_;
  std::vector<Ring> rings_;
  std::vector<Loop> loops_;
  std::vector<Way> adjoining_;
  std::vector<Node> touches_;
};
