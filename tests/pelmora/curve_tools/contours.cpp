// Loose curves of a parameter space that are chained into contours.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <random>
#include <vector>

#include "VekMathConstants.h"
#include "VekTolerance.h"
#include "pelmora/curve_tools/VekArrayManagement.h"
#include "pelmora/curve_tools/VekContourPCurves.h"

namespace {

using Curve = VekMathSetOfPointsNDTwoTangents;

// A part of a circle about a centre, with its image in a second parameter plane.
Curve Arc(double x, double y, double from, double to, int points = 9) {
  Curve curve(4, points);
  // The image (2v, -u) is linear in u and v, so the same formula carries points and tangents over
  // to the second plane. Tangents take the sense as a factor because an arc with falling angles
  // runs the other way.
  const auto at = [&](double angle, bool isTangent, double sense) {
    const double c = std::cos(angle), s = std::sin(angle);
    const double u = isTangent ? -s * sense : x + c, v = isTangent ? c * sense : y + s;
    return std::vector<double>{u, v, 2 * v, -u};
  };
  for (int i = 0; i < points; ++i) curve.AddPoint(at(from + (to - from) * i / (points - 1), false, 1).data());
  const double sense = to > from ? 1 : -1;
  curve.SetFirstTangent(at(from, true, sense).data()), curve.SetLastTangent(at(to, true, sense).data());
  return curve;
}
const double* End(const Curve& curve, bool isLast) { return curve[isLast ? curve.GetNumberOfPoints() - 1 : 0]; }

}  // namespace

// Circles, some of them with a gap, are cut to pieces that come in any order and sense, and some twice.
TEST(Contours, ChainPiecesInAnyOrder) {
  std::mt19937 random(3);
  for (int trial = 0; trial < 300; ++trial) {
    SCOPED_TRACE(trial);
    std::vector<Curve> pieces;
    std::vector<int> sizes, open;
    const int circles = 1 + trial % 5;
    for (int k = 0; k < circles; ++k) {
      // A gap is made only where there are at least two pieces, so no circle vanishes. A single
      // piece is a full turn that closes on itself.
      const int n = 1 + static_cast<int>(random() % 12), missing = n > 1 && random() % 2;
      for (int i = 0; i < n - missing; ++i) {
        const double from = Vek2PI * i / n, to = Vek2PI * (i + 1) / n;
        const bool isBack = random() % 2;
        // Radius 1 and centres 3 apart keep the circles from touching, so each must become a
        // component of its own.
        pieces.push_back(isBack ? Arc(3 * k, 0, to, from) : Arc(3 * k, 0, from, to));
        // About one piece in four comes twice, either as an exact copy or reversed with 5 to 24
        // points. The sizes leave these out, so inserting has to recognise a duplicate by its
        // course, not by its points.
        if (random() % 4 == 0)
          pieces.push_back(random() % 2 ? Arc(3 * k, 0, to, from, 5 + static_cast<int>(random() % 20)) : pieces.back());
      }
      sizes.push_back(n - missing), open.push_back(missing);
    }
    std::shuffle(pieces.begin(), pieces.end(), random);
    VekContourPCurves contour(nullptr, 1e-6);
    for (const Curve& piece : pieces) contour.Insert(&piece);

    ASSERT_EQ(contour.GetNumberOfConnexComponents(), circles);
    EXPECT_EQ(contour.GetNumberOfPCurves(), std::accumulate(sizes.begin(), sizes.end(), 0));
    // The original is emptied right after copying, so the copy must not depend on its lists.
    const VekContourPCurves copy(contour);
    contour.Reset();
    EXPECT_EQ(contour.GetNumberOfPCurves(), 0);
    for (int c = 0, rank = 0; c < circles; ++c) {
      int size;
      short* orientations;
      Curve** const list = copy.GetList(c, size, &orientations);
      // Components come in any order. A point of circle k has u between 3k - 1 and 3k + 1, so a
      // third of it rounds to k.
      const auto k = static_cast<size_t>(std::lround((*list[0])[0][0] / 3));
      EXPECT_EQ(size, sizes[k]);
      EXPECT_EQ(copy.GetComponentSize(c), size);
      EXPECT_EQ(copy.IsClosed(c), !open[k]);
      for (int i = 0; i < size; ++i) {
        // The rank runs on through the components, so the flat numbering must follow the order of
        // the lists.
        EXPECT_EQ(copy.GetPCurve(rank++), list[i]);
        if (i + 1 == size && open[k]) break;
        // A piece with positive orientation is left at its last point, and one with negative
        // orientation is entered there. In a closed chain the last piece leads back to the first,
        // and the points must meet in both planes.
        const double *const here = End(*list[i], orientations[i] > 0), *const next =
                                                                           End(*list[(i + 1) % size],
                                                                               orientations[(i + 1) % size] < 0);
        for (int j = 0; j < 4; ++j) EXPECT_NEAR(here[j], next[j], 1e-6);
      }
    }
    EXPECT_EQ(copy.GetPCurve(copy.GetNumberOfPCurves()), nullptr);
  }
}

TEST(Contours, KnowIsoLines) {
  // From a to b, u stays 1 while v rises, and in the second pair the last value stays 7 while the
  // other falls from 5 to 4. From a to a nothing moves, so both parameters of the first pair are
  // reported and the second pair is not.
  const double a[] = {1, 2, 5, 7}, b[] = {1, 3, 4, 7}, c[] = {1, 1, 1, 7};
  const struct {
    const double *from, *to;
    int found, iso[2], pairStart[2], increasing[2];
  } cases[] = {{a, b, 2, {1, 2}, {0, 2}, {1, 0}}, {a, c, 2, {1, 2}, {0, 2}, {0, 0}}, {a, a, 2, {1, 2}, {0, 0}, {0, 0}}};
  for (const auto& known : cases) {
    Curve curve(4, 2);
    curve.AddPoint(known.from), curve.AddPoint(known.to);
    VekIsoParameter iso[2];
    int pairStart[2], increasing[2];
    ASSERT_EQ(IsAnIsopar(&curve, iso, pairStart, increasing, VekGetDefaultTolerance()), known.found);
    for (int i = 0; i < known.found; ++i) {
      EXPECT_EQ(iso[i], known.iso[i]);
      EXPECT_EQ(pairStart[i], known.pairStart[i]);
      EXPECT_EQ(increasing[i], known.increasing[i]);
    }
  }
  const Curve bent = Arc(0, 0, 0, 1);
  VekIsoParameter iso[2];
  int pairStart[2], increasing[2];
  EXPECT_EQ(IsAnIsopar(&bent, iso, pairStart, increasing, VekGetDefaultTolerance()), 0);
}

TEST(Contours, GrowArrays) {
  const VekArrayManagement manager(nullptr, 4);
  // The first array lives on the stack, so growing must leave it alone and copy its values. The
  // capacity goes 4, 8, 16, 32, and the caller deletes the array it ends up with.
  int inside[4] = {1, 2, 3, 4}, *array = inside, capacity = 4;
  for (int round = 0; round < 3; ++round) manager.GrowIntArray(array, capacity, 1);
  EXPECT_EQ(capacity, 32);
  EXPECT_TRUE(std::equal(inside, inside + 4, array));
  delete[] array;
  double* none = nullptr;
  capacity = 0;
  // Doubling would never get away from a capacity of 0, so growing from nothing has to give 2
  // places for one more value.
  EXPECT_EQ(manager.GrowDoubleArray(none, capacity, 1), 2);
  delete[] none;
}
