#pragma once

#include <cassert>

// The column of a quantity in a section row. A kind may have none, and then it must not be read.
class VekBlendColumn {
 public:
  constexpr VekBlendColumn(int column = -1) : column_(column) {}
  constexpr operator int() const {
    assert(column_ >= 0);
    return column_;
  }
  constexpr int GetOrNone() const { return column_; }  // -1 for none
  friend constexpr bool operator>=(VekBlendColumn a, int b) { return a.column_ >= b; }
  friend constexpr bool operator<(VekBlendColumn a, int b) { return a.column_ < b; }

 private:
  int column_;
};

// Where each quantity stands in a section row of a kind of blend: one constant a kind. Rows begin with the marched
// unknowns, which begin with the parameters of the supports in their order; points take three columns, surface
// parameters two. Angles stand behind all lengths. The frame reads rows through it and never asks which kind it works
// for.
struct VekBlendLayout {
  struct Contact {
    VekBlendColumn param{};  // first column of the parameters on the support
    VekBlendColumn point{};  // first column of the contact point; none on the last support when it only guides sections
    bool isPassed = false;   // a curve through which sections pass, at any angle; else their arcs touch it
  };
  int size = 0;      // columns of a row
  int unknowns = 0;  // of them marched
  Contact contacts[3];
  VekBlendColumn centre{}, angle{}, spine{};
  // Between which supports the surfaces of a piece lie.
  struct Face {
    int first = -1, second = -1;
    int inner = -1;  // one that the surface touches between them
  };
  Face faces[2] = {{0, 1}, {}};
  VekBlendColumn pole{};        // of conics: where the tangents at both contacts meet
  VekBlendColumn middle{};      // of arcs that a surface takes by their first half: the point where that ends
  bool hasSecondSpine = false;  // in the column behind the first
  // The arcs lie on what balls of varying radius sweep: their centres are not the balls', and may run back alone.
  bool isEnvelope = false;
  // False: a blend is nothing but its contacts, which may lie on each other.
  constexpr bool HasSurface() const { return faces[0].first >= 0; }

  // Whether the blend touches a support. Other supports, and spines, only determine where sections stand, or how large
  // they are.
  constexpr bool IsTouched(int support) const { return support < 3 && contacts[support].point >= 0; }

  constexpr int GetNumberOfContacts() const {
    int count = 0;
    while (count < 3 && contacts[count].point >= 0) ++count;
    return count;
  }
  constexpr int GetNumberOfSupports() const {
    const int count = GetNumberOfContacts();
    return count + (count < 3 && contacts[count].param >= 0);
  }
  constexpr int GetNumberOfSpines() const { return spine >= 0 ? 1 + hasSecondSpine : 0; }
};
