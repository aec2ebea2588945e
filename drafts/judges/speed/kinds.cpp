// Measures kinds of pairs of surfaces that touch. Prints for each its seconds and what is told: curves, places, areas and
// the length of the curves.   kinds ROUND_SECONDS [FILTER]
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

// Times the intersection of surfaces that touch and sums up what was found. main goes through
// kScenes and four writings of each; every round makes a new Site, lets the scene place its two
// surfaces in that frame, passes them through Import where the writing asks for it, and only then
// starts the clock. Free forms come from Sheet, which reads its poles off blossoms built with P
// and Rise, so where they touch follows from a formula. Import sends shapes that are not yet NURBS
// surfaces through Convert and may round the poles.
struct Pair {
  VekSurface *first, *second;  // the second one is what contacts are judged against
};
using Numbers = std::vector<double>;

// Draws in a frame that no digit of a coordinate is zero in.
struct Site : TestModel {
  VekMathPoint origin{12.3456789, -34.5678912, 56.7891234};
  // Orthonormal, so radii and distances hold in space: x * x is 0.1296 + 0.2304 + 0.64 = 1, x * y
  // is -0.288 + 0.288 = 0, and z becomes (-0.48, -0.64, 0.6). Keep z after x and y, since members
  // are set in the order of their declaration.
  VekMathVector x{0.36, 0.48, 0.8}, y{-0.8, 0.6, 0}, z = x ^ y;

  VekMathPoint At(double a, double b, double c) const { return origin + a * x + b * y + c * z; }
  VekMathAxis Up(double a = 0, double b = 0, double c = 0) const { return VekMathAxis(At(a, b, c), x, y, z); }
  // Without a lean the first direction is y ^ x = -z, so angles start at the bottom and reach the
  // top at PI. That is why the gutters, from PI / 2 to 3 PI / 2, are upper halves.
  VekMathAxis Along(double a = 0, double b = 0, double c = 0, double lean = 0) const {  // leans from y to z
    const VekMathVector way = std::cos(lean) * y + std::sin(lean) * z;
    return VekMathAxis(At(a, b, c), way ^ x, x * -1., way);
  }
  VekMathAxis Across(double a, double b, double c) const { return VekMathAxis(At(a, b, c), z, y * -1., x); }
  VekSurface* Ball(const VekMathAxis& axis, double r) const { return factory->CreateSphere(axis, r); }
  VekSurface* Pipe(const VekMathAxis& axis, double r, double low, double high, double from = 0,
                   double to = Vek2PI) const {
    return factory->CreateCylinder(axis, r, low, high, from, to);
  }
  VekSurface* Ring(const VekMathAxis& axis, double major, double minor, double turn = Vek2PI) const {
    return factory->CreateTorus(axis, major, 0, turn, minor, 0, Vek2PI);
  }
  // The axis is 30 degrees from each side, so leaning it by VekPI / 6 lays one line of the cone
  // flat along y at height 0.
  VekSurface* Cone(const VekMathAxis& axis, double low, double high) const {  // from its tip, as wide as 60 degrees
    return factory->CreateCone(axis, 0, VekPI / 3, 0, Vek2PI, low, high);
  }
  VekSurface* Plate(double height = 0) const {
    VekPlane* const plate = factory->CreatePlane(VekMathPlane(At(0, 0, height), x, y));
    // Reaches beyond the sheets (20) and pipes (30), so that contacts end at the border of the
    // other surface and not here.
    plate->SetLimits(VekSurLimits(-40, -40, 40, 40, plate->GetParamReference()));
    return plate;
  }
  // A height over [-20, 20] x [-20, 20], given by its blossom: exact for any number of patches.
  template <class Height>
  VekSurface* Sheet(int degree, int patches, const Height& height, double lowY = -20) const {
    Numbers knots[2];
    for (int i = 0; i <= patches; ++i) knots[0].push_back(-20 + 40. * i / patches);
    for (int i = 0; i <= patches; ++i) knots[1].push_back(lowY + (20 - lowY) * i / patches);
    // The consecutive knots that pole i depends on, as arguments for the blossom. Clamping repeats
    // the end knots: for degree 3 and 5 patches in x, pole 0 gets -20 three times and pole 2 gets
    // -20, -12, -4.
    const auto getStretch = [&](int d, int i) {
      Numbers at;
      for (int k = 1; k <= degree; ++k)
        at.push_back(knots[d][static_cast<size_t>(std::clamp(i + k - degree, 0, patches))]);
      return at;
    };
    const auto getMean = [&](const Numbers& t) {
      double sum = 0;
      for (double one : t) sum += one;
      return sum / degree;
    };
    const int n = patches + degree;
    VekMathGridOfPoints poles(n, n);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) {
        const Numbers s = getStretch(0, i), t = getStretch(1, j);
        // The height needs the single arguments, not their mean: for -20, -12, -4 the pole of x^2
        // is (240 + 80 + 48) / 3 = 122.67, where the mean would give 144. It must be symmetric and
        // linear in each argument, so P(1, a) * P(1, a) cannot replace P(2, a).
        poles(i, j) = At(getMean(s), getMean(t), height(s, t));
      }
    return factory->CreateNurbsSurface(MakeKnots(degree, knots[0]), MakeKnots(degree, knots[1]), 0, poles, nullptr);
  }
};

// The blossom of x^power: the mean of all products of so many of the arguments.
static double P(int power, const Numbers& t) {
  // sums[i] gathers the products of i different arguments. The power must not exceed their number,
  // which is the degree of the sheet.
  Numbers sums(t.size() + 1);
  sums[0] = 1;
  // Downwards, so that sums[i - 1] does not hold t[k] yet; upwards an argument would be multiplied
  // by itself.
  for (size_t k = 0; k < t.size(); ++k)
    for (size_t i = k + 1; i > 0; --i) sums[i] += sums[i - 1] * t[k];
  double count = 1;
  // Counts the products: two out of three arguments give 3 / 1 * 2 / 2 = 3.
  for (int i = 0; i < power; ++i) count *= (double(t.size()) - i) / (i + 1);
  return sums[static_cast<size_t>(power)] / count;
}
// The same of max(0, x)^degree, for a knot at 0.
static double Rise(const Numbers& t) {
  // A single argument at or below 0 makes the pole 0. The sheet needs an even number of patches
  // for this: 4 give the knots -20, -10, 0, 10, 20, but 5 step from -4 to 4.
  double product = 1;
  for (double one : t) product *= std::max(0., one);
  return product;
}

// Sizes and offsets belong together: a ball of 10 raised by 2 reaches height 12 like its pipe, and
// a ring of 10 - 3 = 7 inside fits a ball or pipe of 7. Changing one number alone makes a pair
// cross or part.
static const struct {
  const char* name;
  std::function<Pair(const Site&)> make;
} kScenes[] = {
    {"ball in a gutter", [](const Site& s) { return Pair{s.Ball(s.Up(), 10), s.Pipe(s.Along(), 10, -30, 30, VekPIBY2, 3 * VekPIBY2)}; }},
    {"ball in a wider gutter", [](const Site& s) { return Pair{s.Ball(s.Up(0, 0, 2), 10), s.Pipe(s.Along(), 12, -30, 30, VekPIBY2, 3 * VekPIBY2)}; }},
    {"ball on a plate", [](const Site& s) { return Pair{s.Ball(s.Along(0, 0, 10), 10), s.Plate()}; }},
    {"ball on a ball", [](const Site& s) { return Pair{s.Ball(s.Along(0, 0, 10), 10), s.Ball(s.Up(0, 0, -15), 15)}; }},
    {"ball in a ring", [](const Site& s) { return Pair{s.Ball(s.Up(), 7), s.Ring(s.Up(), 10, 3)}; }},
    {"pipe on a plate", [](const Site& s) { return Pair{s.Pipe(s.Along(0, 0, 5), 5, -30, 30), s.Plate()}; }},
    {"pipes side by side", [](const Site& s) { return Pair{s.Pipe(s.Along(0, 0, 5), 5, -30, 30), s.Pipe(s.Along(0, 3, -8), 8, -30, 30)}; }},
    {"pipes across each other", [](const Site& s) { return Pair{s.Pipe(s.Along(0, 0, 5), 5, -30, 30), s.Pipe(s.Across(0, 0, -8), 8, -30, 30)}; }},
    {"cone on a plate", [](const Site& s) { return Pair{s.Cone(s.Along(0, 0, 0, VekPI / 6), 2, 20), s.Plate()}; }},
    {"cones side by side", [](const Site& s) { return Pair{s.Cone(s.Along(0, 0, 0, VekPI / 6), 2, 20), s.Cone(s.Along(0, 0, 0, -VekPI / 6), 1, 15)}; }},
    {"ring on a plate", [](const Site& s) { return Pair{s.Ring(s.Up(0, 0, 3), 10, 3), s.Plate()}; }},
    {"ring around a pipe", [](const Site& s) { return Pair{s.Ring(s.Up(), 10, 3), s.Pipe(s.Up(), 7, -30, 30)}; }},
    {"elbow in a pipe", [](const Site& s) { return Pair{s.Ring(s.Up(-12), 12, 4, VekPIBY2), s.Pipe(s.Along(), 4, -20, 5)}; }},
    {"rail on a pipe", [](const Site& s) {
       return Pair{s.Sheet(3, 5, [](const Numbers& a, const Numbers&) { return 0.01 * P(2, a); }), s.Pipe(s.Along(0, 0, -8), 8, -30, 30)}; }},
    {"keel on a plate", [](const Site& s) {
       // This is 0.01 (x - y / 4)^2, so the contact runs askew to the parameter lines.
       return Pair{s.Sheet(3, 5, [](const Numbers& a, const Numbers& b) { return 0.01 * P(2, a) - 0.005 * P(1, a) * P(1, b) + 0.000625 * P(2, b); }), s.Plate()}; }},
    {"crossed contact", [](const Site& s) {  // x^2 (y - x / 2 - 1)
       // Touches along x = 0 and cuts through the plate along y = 1 + x / 2; both lines meet at
       // (0, 1).
       return Pair{s.Sheet(3, 2, [](const Numbers& a, const Numbers& b) { return 0.01 * (P(2, a) * (P(1, b) - 1) - 0.5 * P(3, a)); }), s.Plate()}; }},
    {"crossed valleys", [](const Site& s) {  // x^2 y^2
       return Pair{s.Sheet(3, 5, [](const Numbers& a, const Numbers& b) { return 0.001 * P(2, a) * P(2, b); }), s.Plate()}; }},
    {"dome on a plate", [](const Site& s) {
       return Pair{s.Sheet(3, 8, [](const Numbers& a, const Numbers& b) { return 0.01 * P(2, a) + 0.02 * P(2, b); }), s.Plate()}; }},
    {"dome on a ball", [](const Site& s) {
       // Near the origin the ball falls as (x^2 + y^2) / 30, faster than the sheet does along y,
       // so they share one place only.
       return Pair{s.Sheet(3, 8, [](const Numbers& a, const Numbers& b) { return 0.01 * P(2, a) - 0.02 * P(2, b); }), s.Ball(s.Up(0, 0, -15), 15)}; }},
    {"border in the plane", [](const Site& s) {
       // The sheet starts at y = 0 and touches with that border. The factor stays between 0.6 and
       // 1.4, so it never dips below the plate.
       return Pair{s.Sheet(3, 5, [](const Numbers& a, const Numbers& b) { return 0.01 * P(2, b) * (1 + 0.02 * P(1, a)); }, 0), s.Plate()}; }},
    {"contact that ends inside", [](const Site& s) {
       // Height 0 needs x = 0 and y <= 0, so the line of contact stops at the origin, within a
       // patch corner and not at a border.
       return Pair{s.Sheet(3, 4, [](const Numbers& a, const Numbers& b) { return 0.01 * P(2, a) + 0.001 * Rise(b); }), s.Plate()}; }},
    {"crater on a plate", [](const Site& s) {  // (x^2 + y^2 - 10^2)^2
       return Pair{s.Sheet(4, 4, [](const Numbers& a, const Numbers& b) {
         return 1e-4 * (P(4, a) + 2 * P(2, a) * P(2, b) + P(4, b) - 200 * (P(2, a) + P(2, b)) + 10000); }), s.Plate()}; }},
};

// A shape as other systems write it, of rational arcs.
static VekNurbsSurface* Convert(const Site& site, const VekSurface& shape) {
  const bool isFlat = shape.GetType() == VekPlane::kType,
             isStraight = isFlat || shape.GetType() == VekCylinder::kType || shape.GetType() == VekCone::kType;
  double low[2], high[2];
  shape.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  VekMathVector unit[2];
  shape.EvalFirstDeriv(shape.CreateParam(low[0], (low[1] + high[1]) / 2), unit[0], unit[1]);
  const int degrees[2] = {isFlat ? 1 : 2, isStraight ? 1 : 2};
  // A closed direction gets four quarter arcs, an open one two. Each arc must stay below 180
  // degrees, or its weight would fall to 0.
  const int arcs[2] = {isFlat ? 1 : shape.IsClosedU() ? 4 : 2, isStraight ? 1 : shape.IsClosedV() ? 4 : 2};
  Numbers knots[2];
  for (const int d : {0, 1})
    for (int i = 0; i <= arcs[d]; ++i) knots[d].push_back(std::lerp(low[d], high[d], double(i) / arcs[d]));
  const auto getWay = [&](int d, double u, double v) {
    VekMathVector ways[2];
    shape.EvalFirstDeriv(shape.CreateParam(u, v), ways[0], ways[1]);
    return ways[d] * (1 / ways[d].Norm());
  };
  // The cosine of half the angle between the tangents at both ends: 0.7071 for a quarter arc.
  const auto getWeight = [](const VekMathVector& a, const VekMathVector& b) { return std::sqrt((1 + a * b) / 2); };
  // Where the end tangents of an arc meet. For radius 10 and a quarter arc the chord is 14.142,
  // and 14.142 / (2 * 0.7071) = 10. If both ends coincide, as at the pole of a ball, the corner
  // falls onto them.
  const auto getCorner = [](const VekMathPoint& a, const VekMathVector& way, const VekMathPoint& b, double weight) {
    return a + way * (a.DistanceTo(b) / (2 * weight));
  };
  const int rows = degrees[0] * arcs[0] + 1, columns = degrees[1] * arcs[1] + 1;
  VekMathGridOfPoints poles(rows, columns);
  Numbers weights(static_cast<size_t>(rows * columns), 1);
  const auto weigh = [&](int i, int j, double weight) { weights[static_cast<size_t>(j * rows + i)] *= weight; };
  for (int i = 0; i < rows; i += degrees[0]) {
    const double u = knots[0][static_cast<size_t>(i / degrees[0])];
    for (int j = 0; j < columns; j += degrees[1])
      poles(i, j) = shape.EvalPoint(shape.CreateParam(u, knots[1][static_cast<size_t>(j / degrees[1])]));
    // Corners of the arcs along v, for the rows that lie on the surface.
    for (int j = 1; j < columns && !isStraight; j += 2) {
      const double* const v = &knots[1][static_cast<size_t>(j / 2)];
      const VekMathVector way = getWay(1, u, v[0]);
      const double weight = getWeight(way, getWay(1, u, v[1]));
      poles(i, j) = getCorner(poles(i, j - 1), way, poles(i, j + 1), weight);
      // The odd rows between get the root from each neighbour, which makes one full weight. With
      // the weight along u from below, two quarter arcs give 0.7071 * 0.7071 = 0.5.
      for (int k = std::max(0, i - 1); k <= std::min(i + 1, rows - 1); ++k)
        if (k == i || k % 2) weigh(k, j, k == i ? weight : std::sqrt(weight));
    }
  }
  // Must come after the loop above, as it also builds on the corners along v in the rows before
  // and after.
  for (int i = 1; i < rows && !isFlat; i += 2) {
    // One tangent serves all columns, since circles around the same axis run parallel at the same
    // u. It is taken at the middle of v because it vanishes at the poles of a ball.
    const double *const u = &knots[0][static_cast<size_t>(i / 2)], middle = (low[1] + high[1]) / 2;
    const VekMathVector way = getWay(0, u[0], middle);
    const double weight = getWeight(way, getWay(0, u[1], middle));
    for (int j = 0; j < columns; ++j)
      poles(i, j) = getCorner(poles(i - 1, j), way, poles(i + 1, j), weight), weigh(i, j, weight);
  }
  const auto makeKnots = [](int degree, const Numbers& values) {
    // Inner knots are repeated as often as the degree, which matches degree * arcs + 1 poles.
    return MakeKnots(degree, values, std::vector<int>(values.size() - 2, degree));
  };
  return site.factory->CreateNurbsSurface(makeKnots(degrees[0], knots[0]), makeKnots(degrees[1], knots[1]), !isFlat,
                                          poles, isFlat ? nullptr : weights.data());
}
static VekSurface* Import(const Site& site, VekSurface* shape, double unit) {
  // A NURBS surface is not copied: rounding below changes the very surface that was passed in.
  VekNurbsSurface* const copy = shape->GetType() == VekNurbsSurface::kType ? static_cast<VekNurbsSurface*>(shape)
                                                                           : Convert(site, *shape);
  if (unit == 0) return copy;
  VekNurbsBiparData data = copy->GetDefinition();
  // Moves each coordinate by up to half a unit, so surfaces that touched exactly now do so only
  // nearly. Knots and weights stay as they are.
  for (double& coordinate : data.points) coordinate = std::round(coordinate / unit) * unit;
  copy->SetDefinition(data);
  return copy;
}

// The order counts: main loops over these values and uses them as indices into kWritings.
enum Writing { kExact, kNurbs, kTyped, kBothTyped };  // of the first, or of both
constexpr const char* kWritings[] = {"exact", "nurbs", "typed", "both typed"};

static double GetNow() {
  timespec now;
  // Processor time of this thread alone, so waiting is left out, and so is work done in other
  // threads.
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) + 1e-9 * double(now.tv_nsec);
}

int main(int count, char** arguments) {
  const double budget = count > 1 ? std::atof(arguments[1]) : 0;  // seconds for each kind
  const std::string filter = count > 2 ? arguments[2] : "";
  for (const auto& scene : kScenes)
    for (int writing = kExact; writing <= kBothTyped; ++writing) {
      const std::string name = std::string(scene.name) + ", " + kWritings[writing];
      // Matches any part of the full name, so "typed" also selects "both typed", while ", typed"
      // does not.
      if (name.find(filter) == std::string::npos) continue;
      double best = HUGE_VAL, spent = 0, length = 0;
      int curves = 0, places = 0, areas = 0;
      bool hasFailed = false;
      // At least two rounds, even without a budget. Only intersecting counts towards it, not
      // building the surfaces.
      for (int time = 0; time < 2 || spent < budget; ++time) {
        const Site site;  // nothing is known from the last time
        Pair pair = scene.make(site);
        // A free form is a NURBS surface anyway: there the other one is written as such.
        const bool isFree = pair.first->GetType() == VekNurbsSurface::kType;
        // 0 keeps the converted poles unrounded; the typed writings round to 1e-3.
        if (writing != kExact && !(writing == kNurbs && isFree))
          pair.first = Import(site, pair.first, writing == kNurbs ? 0 : 1e-3);
        if (writing == kBothTyped || (writing == kNurbs && isFree))
          pair.second = Import(site, pair.second, writing == kNurbs ? 0 : 1e-3);
        const double start = GetNow();
        // Declared after site, so the result is destroyed before the model it was computed in.
        std::unique_ptr<VekIntersectionSurSur> op;
        try {
          op.reset(VekCreateIntersection(site.factory, site.newest, pair.first, pair.second, VekSkillRunNow));
        } catch (VekError::ThrowSmartPtr&) {
          // op stays empty, but the time still counts and the rounds go on.
          hasFailed = true;
        }
        const double taken = GetNow() - start;
        best = std::min(best, taken), spent += taken;
        // Results are read from the first round only. If that one fails, the counts stay 0
        // whatever later rounds do.
        if (time > 0 || !op) continue;
        curves = op->GetNumberOfCurves(), places = op->GetNumberOfPoints(), areas = op->GetNumberOfSurfaces();
        while (op->NextCurve()) {
          const VekEdgeCurve* const edge = op->GetEdgeCurve();
          // Such a curve is in the count but adds nothing to the length.
          if (!edge) continue;
          const VekCrvLimits l = edge->GetLimits();
          const auto at = [&](int i) {
            return edge->EvalPoint(edge->CreateParam(std::lerp(l.GetLowParam(), l.GetHighParam(), i / 100.)));
          };
          // A sum of 100 chords, slightly short: a circle of radius 7 gives 43.975 instead of
          // 43.982, which one printed decimal hides.
          for (int i = 0; i < 100; ++i) length += at(i).DistanceTo(at(i + 1));
        }
      }
      std::printf("%s\t%.9f\t%s%d curves, %.1f long, %d places, %d areas\n", name.c_str(), best,
                  hasFailed ? "error, " : "", curves, length, places, areas);
      // Shows each line at once, even in a pipe, should a later kind take long or end the program.
      std::fflush(stdout);
    }
}
