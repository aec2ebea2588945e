#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

// Cuts ground that lies in a plane by the limits of that plane, a rectangle.
//
// The ground is given by its borders, with the ground on their left. What lies within the resolution of a limit counts
// as lying on it. So the borders leave the limits and come back in places that alternate around the rectangle: from
// where a border leaves, the limits bound the ground until the next one comes in.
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
    int fixed = -1;      // the parameter of the plane that is constant along a limit; -1: the border of the ground
    Place start, end{};  // of a limit, on the plane, as lengths
  };
  struct Loop {
    std::vector<Way> ways;
    bool isBorder = true;  // of the ground as it was given
  };

  // `evaluate`: the place on the plane, as lengths. `isAlike`: whether the left on the surface is the left there.
  VekGroundInLimits(const std::array<Place, 2>& limits, double resolution, bool isAlike,
                    std::function<Place(const Place&)> evaluate);
  void AddBorder(const std::vector<Run>& runs);
  // False where the borders are no borders of ground.
  bool Cut();
  const std::vector<Loop>& GetLoops() const { return loops_; }
  const std::vector<Way>& GetAdjoining() const { return adjoining_; }  // borders along limits, with the ground outside
  const std::vector<Place>& GetTouches() const { return touches_; }    // single places of that kind

 private:
  struct Node {
    Place at, on;
  };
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

  Node MakeNode(const Place& at) const;
  void Divide(const Node& a, const Node& b, double sag, std::vector<Node>& nodes) const;
  void Align(std::vector<Node>& side) const;
  void CutAtLimits(const Node& a, const Node& b, const Run& run, Ring& ring) const;
  State Judge(const Node& a, const Node& b) const;
  bool IsIn(const Place& on) const;
  void AddTouch(const Chord& before, const Chord& after);
  static void Follow(const Chord& chord, bool isNew, std::vector<Way>& ways);
  double GetLength() const {  // around the limits
    return 2 * (limits_[1][0] - limits_[0][0] + limits_[1][1] - limits_[0][1]);
  }
  double GetPosition(const Place& on) const;  // there, with the inside on the left
  std::vector<Way> FollowLimits(double from, double to) const;
  bool AreOnGround() const;
  bool Link(std::vector<Chain>& chains);

  const std::array<Place, 2> limits_;
  const double resolution_;
  const bool isAlike_;
  const std::function<Place(const Place&)> evaluate_;
  std::vector<Ring> rings_;
  std::vector<Loop> loops_;
  std::vector<Way> adjoining_;
  std::vector<Place> touches_;
};
