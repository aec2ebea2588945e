/*
 * Measures how well a blend fits between two neighbouring rows by evaluating the arc at evenly
 * spaced inner places and comparing both contacts with their supports there. Each sample may raise
 * the gap; just sections that are circular arcs may raise the sharpness, for which the blend's
 * normal is the derivative of the contact crossed with the direction of the circle.
 */
#include "VekBlendDrift.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekMathInterruption.h"

constexpr int kSamples = 30;  // inside the interval: at its ends a section may have no width

void ComputeMaxGapAndSharpnessOnArc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                                    const VekBlendSides& sides, double least, double& gap, double& sharpness) {
  std::vector<double> row(static_cast<size_t>(layout.size)), derivative(row.size());
  const double start = arc.GetParam(interval), length = arc.GetParam(interval + 1) - start;
  for (int k = 1; k <= kSamples; ++k) {
    VekMathInterruption::Check();
    arc.Eval(start + length * k / (kSamples + 1), row.data(), derivative.data());
    const bool isArc = layout.angle >= 0;
    const VekMathVector centre = isArc ? VekMathVector(&row[size_t(layout.centre)]) : VekMathVector();
    const double cosine = isArc ? std::cos(row[size_t(layout.angle)]) : 0;
    for (int i = 0; i < 2; ++i) {
      const VekBlendLayout::Contact& contact = layout.contacts[i];
      const VekMathVector at(&row[size_t(contact.point)]), other(&row[size_t(layout.contacts[1 - i].point)]);
      gap = std::max(gap, (sides.EvalPoint(i, row.data()) - at).Norm());
      if (!isArc || !sides[i].GetSurface() || (at - other).SquareNorm() < least * least) continue;
      const VekBlendContact support = sides[i].Eval(&row[size_t(contact.param)], false);
      // The direction of the circle at this contact, towards the other. With both radii of length
      // r and the angle a between them, its product with at - centre is r*r*cos a - r*r*cos a = 0,
      // so it is square to the radius.
      const VekMathVector across = (other - centre) - (at - centre) * cosine;
      VekMathVector normal = VekMathVector(&derivative[size_t(contact.point)]) ^ across;
      if (normal * (centre - at) < 0) normal = -normal;
      sharpness = std::max(sharpness, std::atan2((normal ^ support.N).Norm(), normal * support.N * sides[i].GetSide()));
    }
  }
}
