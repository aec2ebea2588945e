// What every kind of surface has in common: derivatives, functions, normals, images and boxes agree with its points.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <random>

#include "VekMathBox.h"
#include "VekMathFunctionXY.h"
#include "VekMathInterval.h"
#include "VekMathJets.h"
#include "VekMathOBB.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "curves_allocations.h"
#include "surfaces_scene.h"

namespace {

// The suite asks for the names of the entries during static initialisation, before main runs.
// Building the scene on the first call makes it ready by then, which a global in another file
// could not promise.
const SurfaceScene& Scene() {
  static const SurfaceScene scene;
  return scene;
}

// With these bits the evaluator fills ten vectors of three coordinates, so coordinate c of
// derivative k is values[3 * k + c]: 0 is the point, 1 and 2 are the first derivatives in u and v,
// 3 to 5 are uu, uv and vv, and 6 to 9 are uuu, uuv, uvv and vvv.
constexpr int kAll = VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv | VekSurEvalCommand::EvalNormal |
                     VekSurEvalCommand::EvalSecondDeriv | VekSurEvalCommand::EvalThirdDeriv;

struct Place {
  VekSurParam param;
  double width[2];  // of the patch
};

// Random places inside every patch of the limits, on its borders and a little outside.
std::vector<Place> Places(const VekSurface& surface, unsigned seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<double> share(0, 1);
  std::vector<Place> places;
  int i0, j0, i1, j1;
  double unused[4];
  surface.GetLimits().GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], i0, j0, i1, j1);
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j) {
      VekSurLimits patch;
      surface.GetPatchLimits(i, j, patch);
      // The limits may cut a patch short. Without the intersection the shares would spread over a
      // part of the patch that the surface does not use.
      patch.SetToIntersection(surface.GetLimits());
      double u0, v0, u1, v1;
      patch.GetExtremities(u0, v0, u1, v1);
      // Two places lie inside, one on the low border in u, one on the high border in v, and two
      // lie 2 % outside. With u from 2 to 4 a share of 1.02 gives u = 4.04.
      const double shares[][2] = {
          {share(random), share(random)}, {share(random), share(random)}, {0, share(random)}, {share(random), 1},
          {1.02, share(random)},          {share(random), -0.02}};
      for (const auto& at : shares) {
        Place place{VekSurParam(u0 + at[0] * (u1 - u0), v0 + at[1] * (v1 - v0), surface.GetParamReference()),
                    {u1 - u0, v1 - v0}};
        // A place on or beyond a border could as well belong to the neighbour. Naming the patch
        // settles which piece is evaluated there.
        place.param.AttachTo(i, j);
        places.push_back(place);
      }
    }
  return places;
}

// The target keeps the patch of its origin even when the step crosses a border. Differences and
// grids built from such steps stay on one smooth piece, where parameters located afresh would mix
// two.
VekSurParam Shift(const VekSurParam& from, double du, double dv) {
  VekSurParam to(from.GetParamU() + du, from.GetParamV() + dv, from.GetReference());
  to.AttachTo(from.GetPatchU(), from.GetPatchV());  // the same patch goes on
  return to;
}

class EverySurface : public testing::TestWithParam<std::string> {
 protected:
  const VekSurface& surface = *Scene()[GetParam()];
};

std::vector<std::string> Names() {
  std::vector<std::string> names;
  for (const SurfaceScene::Entry& entry : Scene().entries) names.push_back(entry.name);
  return names;
}
// gtest accepts only letters, digits and underscores in the names of instances, so "torus patch"
// becomes torus_patch. Two entries that differ in punctuation alone would collide, which gtest
// rejects.
INSTANTIATE_TEST_SUITE_P(, EverySurface, testing::ValuesIn(Names()), [](const auto& info) {
  std::string name = info.param;
  // The cast below is needed because isalnum is undefined for negative characters.
  for (char& c : name)
    if (!std::isalnum(static_cast<unsigned char>(c))) c = '_';
  return name;
});

// Each order against sixth-order differences of the one below.
TEST_P(EverySurface, DerivativesAreThoseOfThePoints) {
  // Entry k names the derivative whose difference must give derivative k. For k = 7, which is uuv,
  // the entry is 3, uu, and alongV is true: uu is differenced along v. Entry 0 is not read, as the
  // loop starts at 1.
  static const int below[10] = {-1, 0, 0, 1, 1, 2, 3, 3, 4, 5};  // the derivative that is differenced ...
  static const bool alongV[10] = {false, false, true, false, true, true, false, true, true, true};  // ... and how
  for (const Place& place : Places(surface, 1)) {
    VekSurEvalLocal here;
    surface.Eval(place.param, kAll, here);
    for (int k = 1; k < 10; ++k) {
      // The step follows the width of the patch, so small and large patches are treated alike. A
      // larger step would leave more truncation error, a smaller one would magnify rounding.
      const double width = place.width[alongV[k]], h = 0.003 * width;
      VekSurEvalLocal at[7];
      for (int step = -3; step <= 3; ++step)
        surface.Eval(alongV[k] ? Shift(place.param, 0, step * h) : Shift(place.param, step * h, 0), kAll, at[step + 3]);
      for (int c = 0; c < 3; ++c) {
        const auto y = [&](int step) { return at[step + 3].values[3 * below[k] + c]; };
        // The central difference over three steps each way. For y = x it gives (45 * 2h - 9 * 4h +
        // 6h) / 60h = 1; the middle value has no weight.
        const double difference = (45 * (y(1) - y(-1)) - 9 * (y(2) - y(-2)) + (y(3) - y(-3))) / (60 * h);
        // The scale for the permitted error: the largest sample of this coordinate, or the
        // derivative times the width in whichever coordinate is largest. A coordinate that happens
        // to vanish is thus not held to a tighter bound than its neighbours.
        double size = 0;
        for (int step = -3; step <= 3; ++step) size = std::max(size, std::fabs(y(step)));
        for (int x = 0; x < 3; ++x) size = std::max(size, width * std::fabs(here.values[3 * k + x]));
        // The width turns both derivatives into changes across the patch, comparable with the
        // samples they come from. The 20 keeps the bound at 4e-8 or more where the values are
        // small.
        ASSERT_NEAR(here.values[3 * k + c] * width, difference * width, 2e-9 * (size + 20))
            << "derivative " << k << " coordinate " << c << " at " << place.param.GetParamU() << ", "
            << place.param.GetParamV();
      }
    }
  }
}

TEST_P(EverySurface, FunctionsAndBasicSurfaceGiveTheSamePoints) {
  // The lock is held while the functions from GetEquation are in use. The checks in this test are
  // EXPECTs, which do not leave it early, so a failure does not skip Unlock at the end.
  surface.Lock();
  const VekMathFunctionXY* whole[3];
  surface.GetEquation(whole[0], whole[1], whole[2]);
  std::unique_ptr<VekMathFunctionXY> copies[3];
  for (int c = 0; c < 3; ++c) copies[c].reset(whole[c]->DeepDuplicate());
  for (const Place& place : Places(surface, 2)) {
    const VekSurParam& at = place.param;
    double together[30];
    VekMathJet::Of(whole, at.GetParamU(), at.GetParamV(), 3, together);
    VekSurEvalLocal here, basic;
    surface.Eval(at, kAll, here);
    surface.GetBasicSurface()->Eval(at, kAll, basic);
    const VekMathFunctionXY* patch[3];
    surface.GetPatchEquation(at.GetPatchU(), at.GetPatchV(), patch[0], patch[1], patch[2]);
    for (int c = 0; c < 3; ++c) {
      double f[6], g[10];
      // The functions of a patch take its local parameters, whereas those of the whole surface
      // take the global ones.
      patch[c]->Eval(at.GetLocalU(), at.GetLocalV(), 7, f, f + 1, f + 2, f + 3, f + 4, f + 5);
      patch[c]->EvalUpToThirdDeriv(at.GetLocalU(), at.GetLocalV(), g, g + 1, g + 2, g + 3, g + 4, g + 5, g + 6, g + 7,
                                   g + 8, g + 9);
      for (int k = 0; k < 10; ++k) {
        const double expected = here.values[3 * k + c], noise = 1e-11 * (10 + std::fabs(expected));
        // Compared without a tolerance: the surface and its basic surface may not differ even by
        // rounding.
        EXPECT_EQ(basic.values[3 * k + c], expected);
        EXPECT_NEAR(g[k], expected, noise * (k > 5 ? 100 : 1)) << k;
        if (k < 6) {
          EXPECT_NEAR(f[k], expected, noise) << k;
        }
      }
      VekSurParam located = at;
      // SetParam locates the parameters afresh, so a place on or outside a border may land in
      // another patch than the one it was attached to. The functions of the whole surface are
      // given global values and cannot be told which patch is meant, so they are compared only
      // where both agree.
      located.SetParam(at.GetParamU(), at.GetParamV());
      if (located.GetPatchU() == at.GetPatchU() && located.GetPatchV() == at.GetPatchV()) {
        EXPECT_NEAR(whole[c]->Eval(at.GetParamU(), at.GetParamV()), here.values[c], 1e-11);
        EXPECT_NEAR(copies[c]->Eval(at.GetParamU(), at.GetParamV()), here.values[c], 1e-11);
        for (int k = 0; k < 10; ++k) {
          const double expected = here.values[3 * k + c];
          EXPECT_NEAR(together[3 * k + c], expected, (k > 5 ? 1e-9 : 1e-11) * (10 + std::fabs(expected))) << k;
        }
      }
    }
  }
  // On grids, which the three functions share.
  double u0, v0, u1, v1;
  surface.GetLimits().GetExtremities(u0, v0, u1, v1);
  const double x[3] = {u0, 0.7 * u0 + 0.3 * u1, u1}, y[2] = {v0, 0.4 * v0 + 0.6 * v1};
  for (const int options : {7, 1})
    for (const VekMathFunctionXY* const f : whole) {
      // Both arrays start at zero, so outputs that the options leave unwritten compare as equal.
      double grid[6][6] = {}, single[6] = {};
      f->EvalGrid(3, x, 2, y, options, grid[0], grid[1], grid[2], grid[3], grid[4], grid[5]);
      for (int at = 0; at < 6; ++at) {
        // The grid runs fastest in y: entry 3 is x[1], y[1].
        f->Eval(x[at / 2], y[at % 2], options, single, single + 1, single + 2, single + 3, single + 4, single + 5);
        for (int k = 0; k < 6; ++k) EXPECT_NEAR(grid[k][at], single[k], 1e-11 * (1 + std::fabs(single[k])));
      }
    }
  surface.Unlock();
}

TEST_P(EverySurface, NormalsAreUnitAndContinueToTheBorders) {
  for (const Place& place : Places(surface, 3)) {
    VekSurEvalLocal here;
    surface.Eval(place.param, kAll, here);
    ASSERT_TRUE(here.hasNormal);
    const VekMathVector normal(here.normal), Su(here.values + 3), Sv(here.values + 6);
    EXPECT_NEAR(normal.Norm(), 1, 1e-14);
    // At a pole a first derivative can vanish. The 1 keeps the bound above rounding there.
    EXPECT_LE(std::fabs(normal * Su), 1e-12 * (1 + Su.Norm()));
    EXPECT_LE(std::fabs(normal * Sv), 1e-12 * (1 + Sv.Norm()));
    // Towards the middle of the patch nothing jumps, at a pole neither.
    VekSurLimits patch;
    surface.GetPatchLimits(place.param.GetPatchU(), place.param.GetPatchV(), patch);
    patch.SetToIntersection(surface.GetLimits());
    double u, v;
    patch.GetMiddle(u, v);
    VekMathVector beside;
    // One millionth of the way to the middle, still in the same patch. The bound of 1e-4 leaves
    // room for curvature but not for a normal that flips, which would differ by 2.
    ASSERT_TRUE(surface.EvalNormal(
        Shift(place.param, 1e-6 * (u - place.param.GetParamU()), 1e-6 * (v - place.param.GetParamV())), beside));
    EXPECT_LE((beside - normal).Norm(), 1e-4);
  }
}

// A line across a patch has no width, but derivatives across it that vary along it.
TEST_P(EverySurface, ImagesOfLinesEnclose) {
  // Order 3 has 4 * 5 / 2 = 10 derivatives, and three coordinates make 30 values of them.
  constexpr int kOrder = 3, kValues = 3 * (kOrder + 1) * (kOrder + 2) / 2;
  for (const Place& place : Places(surface, 5))
    for (const int fixed : {0, 1}) {
      const int i = place.param.GetPatchU(), j = place.param.GetPatchV();
      VekSurLimits patch;
      surface.GetPatchLimits(i, j, patch);
      patch.SetToIntersection(surface.GetLimits());
      double low[2], high[2], jet[kValues];
      patch.GetExtremities(low[0], low[1], high[0], high[1]);
      // For fixed = 0 the line stands at the u of the place and runs along v. That u may lie 2 %
      // outside the patch, where the images must hold as well.
      low[fixed] = high[fixed] = fixed ? place.param.GetParamV() : place.param.GetParamU();
      VekMathInterval images[kValues];
      surface.EvalJet(i, j, VekMathInterval(low[0], high[0]), VekMathInterval(low[1], high[1]), kOrder, images);
      double size = 0;  // of the first derivatives
      for (const double ratio : {0., 0.3, 0.8, 1.}) {
        // std::lerp returns the ends exactly at ratios 0 and 1, so rounding cannot push these
        // samples out of the interval.
        surface.EvalJet(i, j, std::lerp(low[0], high[0], ratio), std::lerp(low[1], high[1], ratio), kOrder, jet);
        for (int k = 0; k < kValues; ++k)
          ASSERT_TRUE(images[k].Contains(jet[k], 1e-9 * (1 + std::fabs(jet[k]))))
              << "coefficient " << k << ": " << jet[k] << " not in " << images[k].GetMin() << ", "
              << images[k].GetMax();
        for (int k = 3; k < 9; ++k) size = std::max(size, std::fabs(jet[k]));
      }
      // In one place nothing varies.
      low[1 - fixed] = high[1 - fixed] = 0.5 * (low[1 - fixed] + high[1 - fixed]);
      surface.EvalJet(i, j, VekMathInterval(low[0], high[0]), VekMathInterval(low[1], high[1]), 1, images);
      for (int k = 3; k < 9; ++k) EXPECT_LE(images[k].Length(), 1e-6 * (1 + size)) << "coefficient " << k;
    }
}

// Images of functions and boxes hold every point; boxes are no more than 1 % wider than the surface.
TEST_P(EverySurface, ImagesAndBoxesEnclose) {
  std::mt19937 random(4);
  std::uniform_real_distribution<double> share(0, 1);
  const VekTolerance& tolerance = surface.GetToleranceObject();
  for (int trial = 0; trial < 12; ++trial) {
    // A part of one patch, from large to small.
    const std::vector<Place> places = Places(surface, 5);
    const Place& place = places[size_t(trial) % places.size()];
    VekSurLimits patch;
    surface.GetPatchLimits(place.param.GetPatchU(), place.param.GetPatchV(), patch);
    patch.SetToIntersection(surface.GetLimits());
    double u0, v0, u1, v1;
    patch.GetExtremities(u0, v0, u1, v1);
    // Integer division halves the size with every second trial: 1, 1, 0.5, 0.5, down to 1/32 in
    // the last two. As a and b stay below 1 - size, or are 0 for the full size, the part remains
    // within its patch.
    const double size = std::pow(0.5, trial / 2), a = share(random) * (1 - size), b = share(random) * (1 - size);
    const double lowU = u0 + a * (u1 - u0), highU = lowU + size * (u1 - u0), lowV = v0 + b * (v1 - v0),
                 highV = lowV + size * (v1 - v0);
    const VekSurParam corner = Shift(place.param, lowU - place.param.GetParamU(), lowV - place.param.GetParamV());
    // The patch functions want local parameters. Adding the widths to the local corner relies on
    // local and global parameters differing by a shift only.
    const VekMathInterval x(corner.GetLocalU(), corner.GetLocalU() + highU - lowU),
        y(corner.GetLocalV(), corner.GetLocalV() + highV - lowV);
    const VekMathFunctionXY* xyz[3];
    surface.GetPatchEquation(corner.GetPatchU(), corner.GetPatchV(), xyz[0], xyz[1], xyz[2]);
    VekMathInterval images[3][6];
    for (int c = 0; c < 3; ++c) {
      images[c][0] = xyz[c]->Eval(x, y, tolerance);
      images[c][1] = xyz[c]->EvalFirstDerivX(x, y, tolerance), images[c][2] = xyz[c]->EvalFirstDerivY(x, y, tolerance);
      images[c][3] = xyz[c]->EvalSecondDerivX2(x, y, tolerance);
      images[c][4] = xyz[c]->EvalSecondDerivXY(x, y, tolerance);
      images[c][5] = xyz[c]->EvalSecondDerivY2(x, y, tolerance);
    }
    VekMathBox box;
    surface.GetBoundingBox(VekSurLimits(lowU, lowV, highU, highV, surface.GetParamReference()), box);
    // A direction of unit length, 0.36 + 0.2304 + 0.4096 = 1, that is aligned with no axis.
    const VekMathVector across(0.6, -0.48, 0.64);
    VekMathInterval hull;
    // The extents are asked for the whole patch and so must hold the points of this part of it.
    surface.GetHullExtents(corner.GetPatchU(), corner.GetPatchV(), corner.GetPatchU(), corner.GetPatchV(), 1, &across,
                           &hull);
    VekMathOBB oriented(box);
    ASSERT_TRUE(surface.GetOrientedBox(VekSurLimits(lowU, lowV, highU, highV, surface.GetParamReference()), oriented));
    VekMathPoint corners[8];
    oriented.GetCorners(corners);
    VekMathBox seen;
    constexpr int kGrid = 40;
    for (int i = 0; i <= kGrid; ++i)
      for (int j = 0; j <= kGrid; ++j) {
        VekSurEvalLocal here;
        surface.Eval(Shift(corner, (highU - lowU) * i / kGrid, (highV - lowV) * j / kGrid), kAll, here);
        const VekMathPoint point(here.values);
        seen.AddInside(point);
        ASSERT_TRUE(box.IsContaining(point, 1e-14)) << trial;
        ASSERT_TRUE(hull.Contains(across * VekMathVector(here.values), 1e-14)) << trial;
        for (int axis = 0; axis < 3; ++axis) {  // the corners next to the first one lead along the axes
          const VekMathVector edge = corners[axis == 0 ? 1 : axis == 1 ? 3 : 4] - corners[0];
          if (edge.Norm() < 1e-9) continue;  // a plane: its thickness has no direction
          const double along = (point - corners[0]) * edge / edge.Norm();
          ASSERT_GE(along, -1e-12);
          ASSERT_LE(along, edge.Norm() + 1e-12);
        }
        for (int c = 0; c < 3; ++c)
          for (int k = 0; k < 6; ++k)
            ASSERT_TRUE(images[c][k].Contains(here.values[3 * k + c], 1e-12 * (1 + std::fabs(here.values[3 * k + c]))))
                << "derivative " << k << " trial " << trial << " " << here.values[3 * k + c] << " not in "
                << images[c][k].GetMin() << ", " << images[c][k].GetMax();
      }
    double tight[6], loose[6], widest = 0;
    seen.GetLimits(tight), box.GetLimits(loose);
    // The slack on each axis is a share of the widest extent. A plane square to an axis has no
    // extent along it, and a share of that would permit nothing.
    for (int c = 0; c < 6; c += 2) widest = std::max(widest, tight[c + 1] - tight[c]);
    for (int c = 0; c < 6; c += 2) {
      EXPECT_LE(tight[c] - loose[c], 0.011 * widest) << trial;  // the grid misses a little itself
      EXPECT_LE(loose[c + 1] - tight[c + 1], 0.011 * widest) << trial;
    }
  }
}

TEST_P(EverySurface, InversionGivesTheParameterBack) {
  const VekSurLimits limits = surface.GetLimits();
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  std::mt19937 random(6);
  // The samples keep off the borders: on the seam of a closed surface or at a pole one point has
  // several parameters, and the search might return another than the one put in.
  std::uniform_real_distribution<double> share(0.01, 0.99);
  for (int trial = 0; trial < 40; ++trial) {
    const VekSurParam at = surface.CreateParam(u0 + share(random) * (u1 - u0), v0 + share(random) * (v1 - v0));
    VekSurParam found;
    const VekMathPoint point = surface.EvalPoint(at);
    ASSERT_EQ(surface.InvertPoint(point, limits, found), 1) << at.GetParamU() << ", " << at.GetParamV();
    EXPECT_NEAR(found.GetParamU(), at.GetParamU(), 1e-11 * (u1 - u0));
    EXPECT_NEAR(found.GetParamV(), at.GetParamV(), 1e-11 * (v1 - v0));
    VekMathVector normal;
    surface.EvalNormal(at, normal);
    const double resolution = surface.GetToleranceObject().Resolution();
    // The resolution decides what counts as on the surface: 1.1 times it along the normal must
    // give no solution, 0.9 times it at least one.
    EXPECT_EQ(surface.InvertPoint(point + normal * (1.1 * resolution), limits, found), 0);
    EXPECT_NE(surface.InvertPoint(point + normal * (0.9 * resolution), limits, found), 0);
  }
}

TEST_P(EverySurface, EvaluationAllocatesNothing) {
  VekSurEvalLocal result;
  const std::vector<Place> places = Places(surface, 7);
  double batch[2 * 24 * 4], uv[8];
  const auto evaluate = [&] {
    for (const Place& place : places) {
      surface.Eval(place.param, kAll, result);
      for (int k = 0; k < 4; ++k) uv[2 * k] = place.param.GetLocalU(), uv[2 * k + 1] = place.param.GetLocalV();
      surface.EvalPatch(place.param.GetPatchU(), place.param.GetPatchV(), uv, 4, 3, batch);
      VekMathBox box;
      surface.GetBoundingBox(box);
      surface.GetPatchBox(place.param.GetPatchU(), place.param.GetPatchV(), box);
      const VekMathFunctionXY* xyz[3];
      surface.GetPatchEquation(place.param.GetPatchU(), place.param.GetPatchV(), xyz[0], xyz[1], xyz[2]);
      surface.GetEquation(xyz[0], xyz[1], xyz[2]);
    }
  };
  // The first run may fill whatever is built on demand. Only the second, over the same places,
  // must do without allocations.
  evaluate();
  const long before = CountAllocations();
  evaluate();
  EXPECT_EQ(CountAllocations(), before);
}

// A model scaled by f has all parameters multiplied by f.
TEST_P(EverySurface, ScalesWithItsParameters) {
  // Static, so one large scene serves the instances of this test instead of being built again for
  // each name.
  static const SurfaceScene large(1000);
  const VekSurface& scaled = *large[GetParam()];
  for (const Place& place : Places(surface, 8)) {
    VekSurParam at = scaled.CreateParam(1000 * place.param.GetParamU(), 1000 * place.param.GetParamV());
    // The indices of patches do not change with the scale, so places on borders are compared on
    // the same piece.
    at.AttachTo(place.param.GetPatchU(), place.param.GetPatchV());
    EXPECT_LE(
        scaled.EvalPoint(at).DistanceTo(VekMathPoint() + (surface.EvalPoint(place.param) - VekMathPoint()) * 1000),
        1e-7);
  }
}

}  // namespace
