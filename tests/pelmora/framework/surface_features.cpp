// What is known of a surface before it is searched: creases, poles, seams, and which places are one.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSurfaceFeatures.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

namespace {

// Surfaces of every kind, at a scale, about the axes of the model or about an inclined one far from its origin.
struct Shapes : TestModel {
  // The unturned case returns early and so keeps the member defaults: unit vectors along the
  // model's axes and a default-built origin and axis.
  Shapes(double scale, bool isTurned) : TestModel(scale) {
    if (!isTurned) return;
    // The numbers are chosen to stay orthonormal: 0.36 + 0.2304 + 0.4096 = 1, 0.64 + 0.1296 +
    // 0.2304 = 1, and the dot product is -0.48 + 0.1728 + 0.3072 = 0. At relies on this, since a
    // skewed frame would change the distances that the tests expect.
    x = VekMathVector(0.6, 0.48, 0.64), y = VekMathVector(-0.8, 0.36, 0.48), z = x ^ y;
    // The shift grows with the scale, so its ratio to the size of the shapes is the same in the
    // small and the large models.
    o = VekMathPoint(300 * s, -200 * s, 500 * s);
    axis = VekMathAxis(o, x, y, z);
  }
  // Takes coordinates in unscaled units and multiplies by s itself, so callers must not scale them
  // first. Lengths given straight to the factory do need their own factor s.
  VekMathPoint At(double a, double b, double c) const { return o + (x * a + y * b + z * c) * s; }

  // A profile through places (distance from the axis, height), with corners there, over knots from 0 to 1.
  VekCurve* Profile(const std::vector<std::pair<double, double>>& places) {
    // Knots are spaced by the number of places and not by their distances: three places give 0,
    // 0.5, 1, and four give 0, 0.333, 0.667, 1. The division needs at least two places.
    std::vector<double> knots;
    VekMathSetOfPoints poles(static_cast<int>(places.size()));
    for (size_t i = 0; i < places.size(); ++i) {
      knots.push_back(double(i) / double(places.size() - 1));
      // The middle coordinate is 0, which keeps the profile in the plane of x and z through the
      // axis.
      poles.Set(static_cast<int>(i), At(places[i].first, 0, places[i].second));
    }
    return factory->CreateNurbsCurve(MakeKnots(1, knots), 0, poles, nullptr);
  }
  // A full turn, in which the profile's parameter becomes u and the angle becomes v. A profile
  // that starts on the axis therefore gives a pole at the low border of u.
  VekSurface* Turn(VekCurve* profile) {
    return factory->CreateRevolutionSurface(profile, profile->GetLimits(), axis, 0, Vek2PI);
  }
  // Of control points f(i, j), over knots from 0 to 1 in both directions; along u with an inner knot in the middle.
  VekSurface* Net(int degree, int n, const std::function<VekMathPoint(int, int)>& f, int firstPatch = 1) {
    // The multiplicity of the inner knot follows from the number of control points: n = 3 with
    // degree 1 and n = 4 with degree 2 both give 1. At degree 1 that allows a corner at 0.5, at
    // degree 2 just a jump of the second derivative.
    VekKnotVector u = MakeKnots(degree, {0, 0.5, 1}, {n - degree - 1});
    // The default firstPatch of 1 gives an offset of 0, and a firstPatch of 0 gives 1.
    u.SetIndexOffset(1 - firstPatch);
    VekMathGridOfPoints grid(n, 2);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < 2; ++j) grid(i, j) = f(i, j);
    return factory->CreateNurbsSurface(u, MakeKnots(1, {0, 1}), 0, grid, nullptr);
  }
  // The rows of control points lie at 0, 100 and second, with the ridge at u = 0.5. The default of
  // 200 gives both halves the same speed, while 250 makes the steps 100 and 150, a jump in speed
  // even when rise is 0.
  VekSurface* Roof(double rise, double second = 200, int firstPatch = 1) {
    return Net(
        1, 3, [=, this](int i, int j) { return At(i < 2 ? 100 * i : second, 150 * j, i == 1 ? rise : 0); }, firstPatch);
  }
  // Here the distance is scaled, so callers pass it unscaled, as they do for At.
  VekSurface* Offset(VekSurface* surface, double distance) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(distance * s, surface,
                                                                                              surface->GetLimits());
  }

  // The constructor replaces these four members together; At and the factory calls must see the
  // same frame.
  VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  VekMathPoint o;
  VekMathAxis axis;
};

// Values are cut to five characters and not rounded, so 2/3 reads 0.666. Each entry ends with a
// space, which the expected strings have to repeat.
std::string List(const std::vector<VekCrease>& creases) {
  std::string text;
  for (const VekCrease& crease : creases)
    text += (crease.k ? "v" : "u") + std::to_string(crease.value).substr(0, 5) + " ";
  return text;
}

// The model is rebuilt for each test and each pair of parameters, so no surface is shared between
// tests.
class SurfaceFeatures : public testing::TestWithParam<std::tuple<double, bool>> {
 protected:
  Shapes m{std::get<0>(GetParam()), std::get<1>(GetParam())};
};

}  // namespace

// Three scales, upright and turned, make six runs of each parameterized test. Expected strings do
// not depend on the run, so a tolerance that ignores the scale shows up as a failure in some of
// them.
INSTANTIATE_TEST_SUITE_P(Models, SurfaceFeatures, testing::Combine(testing::Values(0.01, 1., 100.), testing::Bool()));

TEST_P(SurfaceFeatures, PolesAndSeams) {
  // At 45 degrees sine and cosine are equal, so a ruling of length 10 * s / cos(flat), about 14.14
  // * s, takes the radius from 10 * s down to 0 at the tip. The plain cone stops at 5 * s, where
  // the radius is still about 6.46 * s.
  const double s = m.s, flat = VekPI / 4;
  const VekMathPlane section(m.o, m.x, m.z);
  // Radius and distance of the centre from the axis are both 20 * s, so the circle touches the
  // axis at the angle pi. Limits from pi to 3 pi put both ends of the profile there, which gives
  // two poles and a seam in u at once.
  VekCurve* const ring =
      m.factory->CreateCircle(20 * s, VekMathPlane(m.o + m.x * (20 * s), m.x, m.z), VekPI, 3 * VekPI);
  // A minus stands for the low border and a plus for the high one. The triangle has a pole because
  // both of its control points at i = 0 coincide. The offset cone has none: moving the surface by
  // 5 opens the tip into a circle. The strip's long borders are just 4e-4 * s apart, yet it must
  // count neither as closed nor as a pole.
  const struct {
    const char* name;
    VekSurface* surface;
    const char* poles;  // the borders that are points
    const char* seams;
  } cases[] = {
      {"plane", m.factory->CreatePlane(section), "", ""},
      {"cylinder", m.factory->CreateCylinder(m.axis, 10 * s, 0, 50 * s, 0, Vek2PI), "", "u"},
      {"half a cylinder", m.factory->CreateCylinder(m.axis, 10 * s, 0, 50 * s, 0, VekPI), "", ""},
      {"cone with its tip", m.factory->CreateCone(m.axis, 10 * s, flat, 0, Vek2PI, -10 * s / std::cos(flat), 0), "v-",
       "u"},
      {"cone", m.factory->CreateCone(m.axis, 10 * s, flat, 0, Vek2PI, -5 * s, 0), "", "u"},
      {"sphere", m.factory->CreateSphere(m.axis, 30 * s), "v-v+", "u"},
      {"torus", m.factory->CreateTorus(m.axis, 30 * s, 0, Vek2PI, 10 * s, 0, Vek2PI), "", "uv"},
      {"ring that touches its axis", m.Turn(ring), "u-u+", "uv"},
      {"top", m.Turn(m.Profile({{0, 0}, {30, 10}, {0, 50}})), "u-u+", "v"},
      {"triangle", m.Net(1, 3, [&](int i, int j) { return m.At(500 * i, i * 300 * j, 0); }), "u-", ""},
      // The derivative along v vanishes in one corner alone.
      {"slow corner", m.Net(1, 3, [&](int i, int j) { return m.At(500 * i, i * 300 * j, i == 0 ? 0.01 * j : 0); }), "",
       ""},
      {"strip narrower than the resolution", m.Net(1, 3, [&](int i, int j) { return m.At(10 * i, 4e-4 * j, 0); }), "",
       ""},
      {"offset sphere", m.Offset(m.factory->CreateSphere(m.axis, 30 * s), 5), "v-v+", "u"},
      {"offset cone", m.Offset(m.factory->CreateCone(m.axis, 10 * s, flat, 0, Vek2PI, -10 * s / std::cos(flat), 0), 5),
       "", "u"},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const VekSurfaceFeatures features(*test.surface, test.surface->GetLimits());
    std::string poles, seams;
    for (const int k : {0, 1}) {
      // Borders are visited as u-, u+, v-, v+, and the expected strings must keep that order.
      for (const bool isHigh : {false, true})
        if (features.IsPole(k, isHigh)) poles += std::string(k ? "v" : "u") + (isHigh ? "+" : "-");
      if (features.IsClosed(k)) seams += k ? "v" : "u";
    }
    EXPECT_EQ(poles, test.poles);
    EXPECT_EQ(seams, test.seams);
  }
}

// Each question about creases has its own answer: a row of control points at unequal distances makes a speed jump in a
// plane, and a bend that sets in makes curvatures jump where tangents do not.
TEST_P(SurfaceFeatures, Creases) {
  const double s = m.s;
  VekSurface* const roof = m.Roof(30);
  // It bends where its line crosses the ridge: inside its only arc.
  VekCurve* const overRoof = m.factory->CreatePLine(roof->CreateParam(0.2, 0.1), roof->CreateParam(0.8, 0.9), roof);
  // The columns differ where one kind of break comes without the others. The uneven flat roof
  // changes speed but not its normal. The bent net has equal tangents at its inner knot and just
  // its curvature jumps. Offsetting the roof pushes its two faces along different normals and
  // tears them apart at the ridge, hence the gap.
  const struct {
    const char* name;
    VekSurface* surface;
    const char *creases, *ofCurvature, *ofNormal, *gaps;
  } cases[] = {
      {"sphere", m.factory->CreateSphere(m.axis, 30 * s), "", "", "", ""},
      {"roof", roof, "u0.500 ", "u0.500 ", "u0.500 ", ""},
      {"extended roof", m.Roof(30, 200, 0), "u0.500 ", "u0.500 ", "u0.500 ", ""},
      {"flat roof", m.Roof(0), "", "", "", ""},
      {"uneven flat roof", m.Roof(0, 250), "u0.500 ", "u0.500 ", "", ""},
      {"straight, then bent", m.Net(2, 4, [&](int i, int j) { return m.At(100 * i, 90 * j, i == 3 ? 20 : 0); }), "",
       "u0.500 ", "", ""},
      {"offset roof", m.Offset(roof, 5), "u0.500 ", "u0.500 ", "u0.500 ", "u0.500 "},
      {"top", m.Turn(m.Profile({{0, 0}, {30, 10}, {30, 40}, {0, 50}})), "u0.333 u0.666 ", "u0.333 u0.666 ",
       "u0.333 u0.666 ", ""},
      {"extrusion of a line over the roof",
       m.factory->CreateTabulatedCylinder(overRoof, overRoof->GetLimits(), VekMathDirection(m.y), 0, 50 * s), "u0.700 ",
       "u0.700 ", "u0.700 ", ""},
      // A crease that reaches a pole, where nothing tells its sides.
      {"folded triangle", m.Net(1, 3, [&](int i, int j) { return m.At(100 * i * j, 200 * j, i == 1 ? 50 * j : 0); }),
       "u0.500 ", "u0.500 ", "u0.500 ", ""},
      {"flat triangle", m.Net(1, 3, [&](int i, int j) { return m.At(100 * i * j, 200 * j, 0); }), "", "", "", ""},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const VekSurfaceFeatures features(*test.surface, test.surface->GetLimits());
    EXPECT_EQ(List(features.FindCreases()), test.creases);
    EXPECT_EQ(List(features.FindCreasesOfCurvature()), test.ofCurvature);
    // The length grows with the model, so the same answers are expected at each scale.
    EXPECT_EQ(List(features.FindCreasesOfNormal(10 * s)), test.ofNormal);
    EXPECT_EQ(List(features.FindGaps()), test.gaps);
  }
  // The roof has a single crease at u = 0.5, which splits the unit square into two smooth parts.
  const std::vector<VekCrease> creases = VekSurfaceFeatures(*roof, roof->GetLimits()).FindCreases();
  VekMathIntervalND domain(2);
  for (const int k : {0, 1}) domain.SetMin(k, 0), domain.SetMax(k, 1);
  // The first place lies just before the crease, the second exactly on it.
  const double before[] = {0.49999, 0.5}, on[] = {0.5, 0.5};
  // The comparison is strict: the part before the crease has to end short of it, while a place on
  // the crease belongs to the part that starts there. Evaluating up to the end of the lower part
  // thus never touches the other side.
  EXPECT_LT(VekGetSmoothPart(domain, creases, before).GetMax(0), 0.5);
  EXPECT_EQ(VekGetSmoothPart(domain, creases, on).GetMin(0), 0.5);
}

// Places are given by shares of the limits, and moved by a length in space.
TEST_P(SurfaceFeatures, OnePlace) {
  // The two lengths lie a factor of ten apart, and the answers must change somewhere between them.
  // The exact threshold is left open.
  const double s = m.s, near = 0.3e-3 * s, far = 3e-3 * s;
  VekSurface* const cylinder = m.factory->CreateCylinder(m.axis, 10 * s, 0, 50 * s, 0, Vek2PI);
  VekSurface* const sphere = m.factory->CreateSphere(m.axis, 30 * s);
  VekSurface* const torus = m.factory->CreateTorus(m.axis, 30 * s, 0, Vek2PI, 10 * s, 0, Vek2PI);
  // The control points lie 4000 apart over half a unit of u, which is a speed of 8000 * s.
  // Dividing a length by that speed turns it into a step of the parameter.
  VekSurface* const net = m.Net(1, 3, [&](int i, int j) { return m.At(4000 * i, 3000 * j, 0); });
  // Slow at its start: there a step in u is a hundredth of what it is elsewhere.
  VekSurface* const uneven = m.Net(1, 3, [&](int i, int j) { return m.At(i == 2 ? 4000 : 40 * i, 3000 * j, 0); });
  // Two parameters on opposite sides of a seam may be one point in space without being one place.
  // At a pole they are one place even half a turn apart, since the other parameter means nothing
  // there.
  const struct {
    const char* name;
    VekSurface* surface;
    double a[2], b[2], step[2];  // the step moves b
    bool isPlace, isPoint;
  } cases[] = {
      {"beside", cylinder, {0.3, 0.3}, {0.3, 0.3}, {near, 0}, true, true},
      {"apart", cylinder, {0.3, 0.3}, {0.3, 0.3}, {far, 0}, false, false},
      {"across a seam", cylinder, {0, 0.3}, {1, 0.3}, {-near, 0}, false, true},
      {"apart across a seam", cylinder, {0, 0.3}, {1, 0.3}, {-far, 0}, false, false},
      {"on a seam", cylinder, {0, 0.3}, {1, 0.3}, {0, far}, false, false},
      {"round a pole", sphere, {0.1, 1}, {0.6, 1}, {0, 0}, true, true},
      {"beside a pole", sphere, {0.1, 1}, {0.9, 1}, {0, -near}, true, true},
      {"apart at a pole", sphere, {0.1, 1}, {0.6, 1}, {0, -far}, false, false},
      {"corner of two seams", torus, {0, 0}, {1, 1}, {-near, 0}, false, true},
      {"knots from 0 to 1", net, {0.5, 0.5}, {0.5, 0.5}, {near / (8000 * s), 0}, true, true},
      {"apart, knots from 0 to 1", net, {0.5, 0.5}, {0.5, 0.5}, {far / (8000 * s), 0}, false, false},
      {"slow parameter", uneven, {0.2, 0.5}, {0.2, 0.5}, {near / (80 * s), 0}, true, true},
      {"fast parameter", uneven, {0.8, 0.5}, {0.8, 0.5}, {far / (7920 * s), 0}, false, false},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    const VekSurfaceFeatures features(*test.surface, test.surface->GetLimits());
    double low[2], high[2], a[2], b[2];
    test.surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    // The step is added after the share is mapped, as it is in units of the parameter. std::lerp
    // returns the limits exactly for shares 0 and 1, so the seam and pole cases start right on the
    // border.
    for (int k = 0; k < 2; ++k)
      a[k] = std::lerp(low[k], high[k], test.a[k]), b[k] = std::lerp(low[k], high[k], test.b[k]) + test.step[k];
    // Both questions have to be symmetric in their two places.
    for (const bool isSwapped : {false, true}) {
      EXPECT_EQ(isSwapped ? features.IsSamePlace(b, a) : features.IsSamePlace(a, b), test.isPlace);
      EXPECT_EQ(isSwapped ? features.IsSamePoint(b, a) : features.IsSamePoint(a, b), test.isPoint);
    }
  }
}

// The farthest place of the line beside a pole has the asked distance from it, whatever the parameter does there.
TEST_P(SurfaceFeatures, BesideAPole) {
  // The net's edge at v = 0 begins with two coincident control points and leaves the pole with
  // zero speed, while its edge at v = 1 leaves at once. A step found from the derivative on the
  // slow edge alone would be wrong for the other.
  VekSurface* const surfaces[] = {m.factory->CreateSphere(m.axis, 30 * m.s), m.Net(2, 4, [&](int i, int j) {
                                    return m.At(0, i * i * 100 * j, i < 2 ? 0 : i * 100);
                                  })};
  for (const int i : {0, 1}) {
    const VekSurfaceFeatures features(*surfaces[i], surfaces[i]->GetLimits());
    // The sphere's pole lies on the low border of v, the net's on the low border of u.
    const int k = 1 - i;
    ASSERT_TRUE(features.IsPole(k, false));
    double x[2], high[2], farthest = 0;
    surfaces[i]->GetLimits().GetExtremities(x[0], x[1], high[0], high[1]);
    // Evaluated before x[k] is moved. The other coordinate is arbitrary here, as the whole border
    // is one point.
    const VekMathPoint pole = surfaces[i]->EvalPoint(surfaces[i]->CreateParam(x[0], x[1]));
    x[k] = features.GetBesidePole(k, false, 0.01 * m.s, 0.3);
    // Two ends are enough to find the farthest place. On the sphere the line is a circle around
    // the pole, and on the net it is a straight segment, where the distance to a point is greatest
    // at an end.
    for (const double other : {x[1 - k], high[1 - k]}) {
      x[1 - k] = other;
      farthest = std::max(farthest, surfaces[i]->EvalPoint(surfaces[i]->CreateParam(x[0], x[1])).DistanceTo(pole));
    }
    // The tolerance is a thousandth of the asked distance.
    EXPECT_NEAR(farthest, 0.01 * m.s, 1e-5 * m.s);
  }
}

// A corner in one of hundreds of patches is a crease of the whole line.
TEST(SurfaceFeatures, CreasesOfOnePatchAreFound) {
  TestModel model;
  // The raised point bends just the patches that touch it, so looking at a sample of patches could
  // miss the corner.
  constexpr int kPatches = 200, kRaised = 102;
  std::vector<double> knots;
  VekMathGridOfPoints grid(kPatches + 1, 3);
  for (int i = 0; i <= kPatches; ++i) {
    knots.push_back(i);
    for (int j = 0; j < 3; ++j) grid(i, j) = VekMathPoint(i, j, i == kRaised && j == 1 ? 0.5 : 0);
  }
  const VekSurface* const sheet =
      model.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 1, 2}), 0, grid, nullptr);
  int across = 0;
  // Creases of u are left out, as the raised point also bends the sheet at its own knot and at the
  // neighbouring ones. Along v one answer is expected, not one for each patch.
  for (const VekCrease& crease : VekSurfaceFeatures(*sheet, sheet->GetLimits()).FindCreases()) across += crease.k == 1;
  EXPECT_EQ(across, 1);
}

// A tube whose seam is sharp in a few of hundreds of patches, and a disc whose middle has a slot in one of them.
TEST(SurfaceFeatures, OfOnePatchDecideAboutSeamsAndPoles) {
  TestModel model;
  constexpr int kPatches = 200, kNotch = 102;
  std::vector<double> knots, weights;
  for (int i = 0; i <= kPatches; ++i) knots.push_back(i);
  for (const bool hasNotch : {false, true}) {
    // Nine control points of a circle made of four rational quarter arcs. The first equals the
    // last, which closes the tube.
    constexpr int kRound[9][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
    VekMathGridOfPoints tube(9, kPatches + 1), disc(kPatches + 1, 2);
    for (int j = 0; j <= kPatches; ++j) {
      const bool isNotch = hasNotch && j == kNotch;
      for (int i = 0; i < 9; ++i) {
        // The remainder picks i = 0 and i = 8, so both ends of the row move together from 10 to
        // 11. The tube stays closed there, but its tangents, (-1, 10) and (1, 10), no longer
        // agree.
        tube(i, j) = VekMathPoint(10 * kRound[i][0] + (isNotch && i % 8 == 0), 10 * kRound[i][1], j);
        // The corner points at odd i get the weight of a quarter arc, the cosine of 45 degrees.
        // Weights depend on i alone, so those of the first round, which stay at the front, serve
        // the second round as well.
        weights.push_back(i % 2 ? std::sqrt(0.5) : 1);
      }
      const double angle = Vek2PI * j / kPatches;
      // The centre is a row of coincident points. The notch moves one of them halfway to the rim,
      // and this opens the slot.
      disc(j, 0) = VekMathPoint(isNotch ? 5 * std::cos(angle) : 0, isNotch ? 5 * std::sin(angle) : 0, 0);
      disc(j, 1) = VekMathPoint(10 * std::cos(angle), 10 * std::sin(angle), 0);
    }
    // Degree 2 with three double inner knots needs 3 + 3 * 2 = 9 control points, the size of
    // kRound.
    const VekSurface* const round = model.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 2, 3, 4}, {2, 2, 2}),
                                                                      MakeKnots(1, knots), 1, tube, weights.data());
    EXPECT_EQ(VekSurfaceFeatures(*round, round->GetLimits()).GoesOn(0, true), !hasNotch);
    const VekSurface* const flat =
        model.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 1}), 0, disc, nullptr);
    EXPECT_EQ(VekSurfaceFeatures(*flat, flat->GetLimits()).IsPole(1, false), !hasNotch);
  }
}

// As callers may hand them over.
TEST(FeaturesWithinLimits, ThatRunBackwards) {
  Shapes m(1, false);
  const VekSurface& roof = *m.Roof(30);
  // Just u runs backwards, from 0.8 to 0.2. The roof has the same height of 12 at both, but they
  // lie 120 apart, so it must not be taken for closed.
  const VekSurLimits backwards(roof.CreateParam(0.8, 0), roof.CreateParam(0.2, 1));
  EXPECT_FALSE(VekSurfaceFeatures(roof, backwards).IsClosed(0));
}
