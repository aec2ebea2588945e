#pragma once

// Where each quantity stands in a section row of a kind of blend: one constant a kind. Rows begin with the marched
// unknowns, which begin with the parameters of the supports in their order; points take three columns, surface
// parameters two. Angles stand behind all lengths. The frame reads rows through it and never asks which kind it works
// for. -1: the kind has no such column.
struct VekBlendLayout {
  struct Contact {
    int param = -1;         // first column of the parameters on the support
    int point = -1;         // first column of the contact point; none on the last support when it only guides sections
    bool isPassed = false;  // a curve through which sections pass, at any angle; else their arcs touch it
  };
  int size = 0;      // columns of a row
  int unknowns = 0;  // of them marched
  Contact contacts[3];
  int centre = -1, angle = -1, spine = -1;
  // Between which supports the surfaces of a piece lie.
  struct Face {
    int first = -1, second = -1;
    int inner = -1;  // one that the surface touches between them
  };
  Face faces[2] = {{0, 1}, {}};
  int pole = -1;    // of conics: where the tangents at both contacts meet
  int middle = -1;  // of arcs that a surface takes by their first half: the point where that ends
  // False: a blend is nothing but its contacts, which may lie on each other.
  constexpr bool HasSurface() const { return faces[0].first >= 0; }

  constexpr int GetNumberOfContacts() const {
    int count = 0;
    while (count < 3 && contacts[count].point >= 0) ++count;
    return count;
  }
  constexpr int GetNumberOfSupports() const {
    const int count = GetNumberOfContacts();
    return count + (count < 3 && contacts[count].param >= 0);
  }
};
