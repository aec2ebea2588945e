#pragma once

class VekBlendSides;
class VekConnectEquation;
class VekTolerance;

// Tells whether a blend leads through a place that solves its equation. Borrows all that it is made of.
class VekStartTest {
 public:
  VekStartTest(VekConnectEquation& equation, const VekBlendSides& sides, const VekTolerance& tolerance);

  // False where a surface has no normal, as at a pole.
  bool HasRegularNormals(const double* x) const;
  // Whether a contact stands where the first two sides touch each other: nothing is to be blended there.
  bool IsTouching(const double* x) const;
  // False where a ball can go anywhere, as between a wall and a rounding of its own radius, and where it cannot be
  // distinguished from one with a single contact, as between a wall and a rounding that are tangent to each other.
  // `mayBeNarrow`: it is known that there are two contacts, however close.
  bool HasDirection(const double* x, bool mayBeNarrow = false) const;

 private:
  bool IsDoubleRoot(const double* x, const double* speeds, const double* directions, double slope) const;

  VekConnectEquation& equation_;
  const VekBlendSides& sides_;
  const VekTolerance& tolerance_;
  const int dimension_;  // number of unknowns
};
