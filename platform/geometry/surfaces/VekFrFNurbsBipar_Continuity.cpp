// Cuts a NURBS surface where it is less continuous than required.

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekFrFNurbsBipar.h"
#include "VekMathVector.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsPatches.h"
#include "VekSurfaceJet.h"

namespace {

// The jump of each derivative across a knot line, the largest over samples along it.
struct Break {
  // Each jump is scaled by the span to the power of its order, so that it compares with a length
  // tolerance. The jumps are of Taylor coefficients: order 2 holds half the second derivative.
  double jumps[4] = {0, 0, 0, 0};  // of the derivatives of order 0 to 3, as lengths over the neighbouring spans
  double angle = 0;                // between the normals
  double bending = 0;              // relative difference of the curvatures across the line
};

// `flat`: what bends the neighbouring spans by less than this length is no curvature, but rounding.
Break Measure(const VekNurbsPatches& patches, int direction, int arc, double flat) {
  // `own` is the axis that the knot divides, `along` the one that runs down the knot line. The
  // knot lies between the arcs `arc` and `arc` + 1, so both must exist.
  const VekSurPatchAxis &along = direction == 1 ? *patches.GetAxisV() : *patches.GetAxisU(),
                        &own = direction == 1 ? *patches.GetAxisU() : *patches.GetAxisV();
  const size_t rank = size_t(arc - own.first);
  // The shorter neighbour sets the scale: spans of 2 and 0.5 give 0.5, and a jump of 8 at order 2
  // then counts 8 * 0.25 = 2.
  const double knot = own.ends[rank + 1], span = std::min(knot - own.ends[rank], own.ends[rank + 2] - knot);
  Break found;
  for (int patch = along.first; patch <= along.GetLast(); ++patch)
    for (int k = 0; k <= 4; ++k) {
      const size_t at = size_t(patch - along.first);
      const double t = along.ends[at] + 0.25 * k * (along.ends[at + 1] - along.ends[at]);
      double jet[2][3 * VekJetSize(3)];
      VekMathVector normal[2];
      double curvature[2], width = 0;
      // Both sides are evaluated at the same parameters, each with the polynomial of its own
      // patch. That is what makes a jump visible.
      for (int side = 0; side < 2; ++side) {
        if (direction == 1)
          patches.EvalJet(arc + side, patch, knot, t, 3, jet[side]);
        else
          patches.EvalJet(patch, arc + side, t, knot, 3, jet[side]);
        const VekMathVector Su(jet[side] + 3), Sv(jet[side] + 6);
        normal[side] = Su ^ Sv;
        normal[side].Normalize();
        // Coordinates 9 to 11 are the coefficient of u twice, 15 to 17 that of v twice. Each is
        // half a derivative, hence the factor 2 in the normal curvature.
        const VekMathVector across = direction == 1 ? Su : Sv, bend(jet[side] + (direction == 1 ? 9 : 15));
        const double speed = across.SquareNorm();
        curvature[side] = speed > 0 ? 2 * (bend * normal[side]) / speed : 0;
        width = std::max(width, std::sqrt(speed) * span);
      }
      double power = 1;
      for (int order = 0; order <= 3; ++order, power *= span) {
        const int c = direction == 1 ? VekJetIndex(order, 0) : VekJetIndex(0, order);
        const VekMathVector jump = VekMathVector(jet[1] + 3 * c) - VekMathVector(jet[0] + 3 * c);
        found.jumps[order] = std::max(found.jumps[order], jump.Norm() * power);
      }
      found.angle = std::max(found.angle, normal[0].GetAngleTo(normal[1]));
      const double sum = std::fabs(curvature[0]) + std::fabs(curvature[1]);
      // Curvatures of 0.02 and 0.03 give 0.01 / 0.05 = 0.2, opposite signs give 1. The test also
      // keeps a sum of 0 out of the division.
      if (sum * width * width > flat)
        found.bending = std::max(found.bending, std::fabs(curvature[0] - curvature[1]) / sum);
    }
  return found;
}

}  // namespace

int VekFrFNurbsBipar::ConvertToContinuousNurbsBipares(int orderU, int orderV, int mode, int, int, const double tol1[2],
                                                      const double tol2[2], double, VekFrFNurbsBipar**& pieces, int& nU,
                                                      int& nV, int*& cutsU, int*& cutsV) const {
  pieces = nullptr, cutsU = cutsV = nullptr, nU = nV = 0;
  std::vector<int> ranks[2];
  std::vector<double> cuts[2];
  for (const int direction : {1, 2}) {
    const VekKnotVector& knots = data_->GetKnots(direction);
    const int order = std::clamp(direction == 1 ? orderU : orderV, 0, 3);
    for (int k = 2; k < knots.GetNumberOfKnots(); ++k) {
      const bool isGeometric = mode == 2 && (tol1[1] > 0 || tol2[1] > 0);
      // With degree 5 and order 2, multiplicity 3 still leaves two continuous derivatives and is
      // skipped, while 4 is measured. The geometric test has to measure each inner knot.
      if (!isGeometric && knots.GetKnotMultiplicity(k) <= knots.GetDegree() - order) continue;  // by construction
      // Knot k, counted from 1, ends the arc k - 2, counted from 0, and Measure wants the arc
      // below the knot.
      const Break found = Measure(GetPatches(), direction, knots.GetFirstArc() + k - 2, tolerance_.Epsg());
      bool isBroken = false;
      for (int derivative = 0; derivative <= order; ++derivative)
        isBroken =
            isBroken || found.jumps[derivative] > (derivative == 0 ? tolerance_.Resolution() : tolerance_.Epsg());
      if (isGeometric) {
        isBroken = isBroken || (tol1[1] > 0 && found.angle > tol1[1]);
        isBroken = isBroken || (tol2[1] > 0 && (found.angle > tol2[1] || found.bending > tol2[1]));
      }
      if (!isBroken) continue;
      ranks[direction - 1].push_back(k);
      cuts[direction - 1].push_back(knots.GetKnots()[k - 1]);
    }
  }
  nU = static_cast<int>(cuts[0].size()) + 1, nV = static_cast<int>(cuts[1].size()) + 1;
  pieces = new VekFrFNurbsBipar*[size_t(nU) * size_t(nV)];
  int n = 0;
  // Splitting into rows along v first, then each row along u, puts piece (i, j) at j * nU + i. The
  // intermediate arrays and surfaces are freed here; the pieces go to the caller.
  const std::unique_ptr<VekMathNurbsBipar*[]> rows(Explode(cuts[1].data(), nV - 1, 2));
  for (int j = 0; j < nV; ++j) {
    const std::unique_ptr<VekMathNurbsBipar> row(rows[size_t(j)]);
    const std::unique_ptr<VekMathNurbsBipar*[]> parts(row->Explode(cuts[0].data(), nU - 1, 1));
    for (int i = 0; i < nU; ++i) {
      const std::unique_ptr<VekMathNurbsBipar> part(parts[size_t(i)]);
      VekFrFNurbsBipar* const piece = pieces[n++] = new VekFrFNurbsBipar(part->GetData(), tolerance_);
      if (mode == 2) continue;
      // Where the surface is continuous, knots are removed.
      for (const int direction : {1, 2}) {
        const int order = std::clamp(direction == 1 ? orderU : orderV, 0, 3);
        // A copy, since KnotRemoval changes the knots of the piece while k still counts the old
        // ones.
        const VekKnotVector knots = piece->GetData().GetKnots(direction);
        // Degree 3 and order 2 allow multiplicity 1, so a knot of multiplicity 3 has a surplus of
        // 2. KnotRemoval takes fewer away where the shape would leave the tolerance.
        for (int k = 2; k < knots.GetNumberOfKnots(); ++k)
          if (const int surplus = knots.GetKnotMultiplicity(k) - (knots.GetDegree() - order); surplus > 0)
            piece->KnotRemoval(knots.GetKnots()[k - 1], surplus, direction);
      }
    }
  }
  const auto copy = [](const std::vector<int>& from) {
    // At least one zeroed entry is allocated, so the caller gets an array to delete even without
    // cuts. The number of valid ranks is nU - 1 or nV - 1.
    int* const result = new int[std::max<size_t>(from.size(), 1)]();
    std::copy(from.begin(), from.end(), result);
    return result;
  };
  cutsU = copy(ranks[0]), cutsV = copy(ranks[1]);
  return 0;
}

int VekFrFNurbsBipar::ConvertToContinuousNurbsBipares(int order, VekFrFNurbsBipar**& pieces, int& nU, int& nV,
                                                      int*& cutsU, int*& cutsV, int) const {
  const double none[2] = {0, 0};
  return ConvertToContinuousNurbsBipares(order, order, 0, 0, 0, none, none, 0, pieces, nU, nV, cutsU, cutsV);
}
