/*
 * Builds the record of one meeting of two edges, with its place and a direction derived from the
 * matter sides of both bodies, and turns crossing codes into text. Both codes stay unknown here.
 */
#include "VekClash2DCrossing.h"

#include "VekClashBody.h"

const char* VekClash2DCrossingCodeText(int code) {
  static const char* const texts[] = {"CoiOpp_-8", "OnCoi__-7", "CoiIn__-6", "InCoi__-5", "InIn___-4", "InOn___-3",
                                      "OnIn___-2", "InOut__-1", "Unknown_0", "OutIn___1", "OnOut___2", "OutOn___3",
                                      "OutOut__4", "OutCoi__5", "CoiOut__6", "CoiOn___7", "CoiSame_8"};
  // Subtracting the lowest code gives the index: -8 becomes 0, -1 becomes 7. Numbers out of range
  // give the text of the unknown code.
  return texts[code >= CoiOpp && code <= CoiSame ? code - CoiOpp : UnknownCode - CoiOpp];
}

// The other constructor marks a stretch, so the mark is taken back here.
VekClash2DCrossing::VekClash2DCrossing(const VekClashEdge& edge1, double t1, const VekClashEdge& edge2, double t2)
    : VekClash2DCrossing(edge1, t1, t1, edge2, t2, t2) {
  isStretch = false;
}

VekClash2DCrossing::VekClash2DCrossing(const VekClashEdge& edge1, double t1, double u1, const VekClashEdge& edge2,
                                       double t2, double u2)
    : edge{&edge1, &edge2}, t{t1, t2}, u{u1, u2}, isStretch(true), point(edge1.EvalPoint2D(t1)) {
  VekMathDirection2D left[2];  // into the matter
  for (int k = 0; k < 2; ++k) {
    const VekMathDirection2D along(edge[k]->EvalTangent2D(t[k]));
    // The tangent follows the curve; edge sense and matter side decide which way to turn it.
    const int sense = edge[k]->GetSense() * (edge[k]->GetBody().IsMatterLeft() ? 1 : -1);
    left[k] = VekMathDirection2D(-sense * along[1], sense * along[0]);
  }
  // Where the bodies touch from outside, the inward normals oppose each other and add up: (0, 1) -
  // (0, -1) points along (0, 1).
  direction = VekMathDirection2D(left[0] - left[1]);
}
