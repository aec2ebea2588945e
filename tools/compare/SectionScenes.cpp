/*
 * Builds scenes for sections: a surface, and the cuts that are laid through it. A function for
 * each kind of scene draws its shape and sizes from the numbers it is given, so the order of the
 * draws decides what comes out. Each cut carries its name, the cutting surface, and a function
 * that tells how far a place is from that surface without evaluating it. Many cuts are put where
 * sections are delicate: at the height of level ground, along rulings, on borders, or a fraction
 * of the resolution beside such a place. The table at the end is the way in to all of them.
 */
#include "SectionScenes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <map>
#include <numbers>

#include "MakeKnots.h"
#include "OrdinaryShapes.h"
#include "RandomSurfaces.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGenericFillet.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"

// A full turn in radians. Angles are written as shares of it: kTurn / 8 is 45 degrees.
static constexpr double kTurn = 2 * std::numbers::pi;

// The function in the result holds its own copy of the plane, so it can be called after the
// argument is gone. What it returns has a sign, which tells the side of the plane. The value only
// goes into the name.
static Cut MakeCut(VekGeoFactory* factory, const char* name, double value, const VekMathPlane& plane) {
  char text[80];
  std::snprintf(text, sizeof text, "%s %.10g", name, value);
  return {text, factory->CreatePlane(plane),
          [plane](const VekMathPoint& place) { return (place - plane.GetOrigin()) * plane.GetNormal(); }};
}

// --- Ground with a height at each pole

namespace {

// Make has to run before the other methods: it creates the surface and fills the counts from which
// CutAtHeights picks. Callers think in heights over a level grid; the turn is applied to poles and
// planes alike, so turned ground has the same sections, only elsewhere in space.
class Ground {
 public:
  static constexpr double kStep = 30;
  // Members are initialized in the order of their declaration, so columns are drawn first, then
  // rows, then whether the ground is turned. One of the four possible draws turns it, around a
  // line through the origin.
  Ground(VekGeoFactory* factory, SceneNumbers& numbers, int least, int most)
      : columns(numbers.Integer(least, most)),
        rows(numbers.Integer(least, most)),
        factory_(factory),
        isTurned_(numbers.Integer(0, 3) == 0),
        turn_(isTurned_ ? 1 : 0, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3))) {}

  template <class GetHeight>
  void Make(int degree, const GetHeight& getHeight) {
    // Poles stand 30 apart in both directions before the turn, whatever the degree.
    VekMathGridOfPoints poles(columns, rows);
    for (int i = 0; i < columns; ++i)
      for (int j = 0; j < rows; ++j) {
        const double height = getHeight(i, j);
        // Counts the height before the turn, with the exact number as the key. Only heights that
        // are equal to the last bit count as one, which is why the callers with plateaus return
        // whole numbers.
        ++counts_[height];
        poles(i, j) = turn_ * VekMathPoint(kStep * i, kStep * j, height);
      }
    // A spline with n poles and simple inner knots has n - degree spans, so it takes one more
    // break than that. With 16 columns of degree 3 there are 14 breaks, from 0 to 390, while the
    // poles reach from 0 to 450.
    std::vector<double> u, v;
    for (int i = 0; i <= columns - degree; ++i) u.push_back(kStep * i);
    for (int j = 0; j <= rows - degree; ++j) v.push_back(kStep * j);
    scene.surface = factory_->CreateNurbsSurface(MakeKnots(degree, u), MakeKnots(degree, v), 0, poles, nullptr);
    scene.name = std::to_string(columns) + " x " + std::to_string(rows) + (isTurned_ ? " turned" : "");
  }
  // The plane goes through the same turn as the poles, so `height` means the same here as in Make.
  void Cut(const char* name, double height) {
    scene.cuts.push_back(MakeCut(factory_, name, height,
                                 VekMathPlane(turn_ * VekMathPoint(0, 0, height), turn_ * VekMathVector(1, 0, 0),
                                              turn_ * VekMathVector(0, 1, 0))));
  }
  // Gets the height back without an inverse transformation, by measuring along the turned z axis
  // from the turned origin.
  double GetHeight(const VekMathPoint& place) const {
    return VekMathVector(turn_ * VekMathPoint(), place) * (turn_ * VekMathVector(0, 0, 1));
  }
  // Cuts at the heights of most poles, between two of them, and within a resolution of one.
  void CutAtHeights(SceneNumbers& numbers) {
    // The negative count comes first in the pair, so that sorting puts the most frequent height in
    // front and, among equal counts, the lowest. Without a call of Make before, the list would be
    // empty and the access to its first element invalid.
    std::vector<std::pair<int, double>> heights;
    for (const auto& [height, count] : counts_) heights.emplace_back(-count, height);
    std::sort(heights.begin(), heights.end());
    heights.resize(std::min<size_t>(heights.size(), 5));
    // With whole heights, 0.3 to 0.7 above one of them is a height that no pole has.
    Cut("between", heights[0].second + numbers.Number(0.3, 0.7));
    for (const auto& [count, height] : heights) Cut("whole", height);
    // Up to 1.5 resolutions above or below the second most frequent height, or the only one if all
    // poles are level.
    const double beside = factory_->GetResolution() * numbers.Number(-1.5, 1.5);
    Cut("beside", heights[heights.size() > 1 ? 1 : 0].second + beside);
  }

  const int columns, rows;
  SectionScene scene;

 private:
  VekGeoFactory* const factory_;
  const bool isTurned_;
  const VekMathTransformation turn_;
  std::map<double, int> counts_;  // of poles at each height
};

}  // namespace

// The sum of six waves is rounded to whole heights, so neighbouring poles often share one. Where 4
// x 4 of them do, a patch of degree 3 is level, and a plane at that height meets it in an area
// instead of a curve.
static SectionScene MakeMap(VekGeoFactory* factory, SceneNumbers& numbers) {
  constexpr int kWaves = 6;
  Ground ground(factory, numbers, 16, 45);
  const double relief = numbers.Number(0.3, 2.5);
  double waves[kWaves][4];
  for (auto& [x, y, phase, height] : waves) {
    // The wave length of 200 to 900 becomes an angle for each pole: a length of 300 gives 2 pi *
    // 30 / 300 = 0.63, thus ten poles to a wave. x and y then split it by the direction in which
    // the wave runs.
    const double wave = kTurn * Ground::kStep / numbers.Number(200, 900), turn = numbers.Number(0, kTurn);
    x = wave * std::cos(turn), y = wave * std::sin(turn);
    phase = numbers.Number(0, kTurn), height = relief * numbers.Number(0.3, 1);
  }
  ground.Make(3, [&](int i, int j) {
    double sum = 0;
    for (const auto& [x, y, phase, height] : waves) sum += height * std::sin(x * i + y * j + phase);
    // Adding 0. turns -0 into 0. The map of counts takes both as the same key and keeps the one
    // that came first, so the name of a cut could otherwise read "-0".
    return std::round(sum) + 0.;  // no -0
  });
  ground.CutAtHeights(numbers);
  return ground.scene;
}

// Floors that were dredged or levelled one after the other, each a rectangle at a whole height.
static SectionScene MakeFloors(VekGeoFactory* factory, SceneNumbers& numbers) {
  Ground ground(factory, numbers, 8, 24);
  struct Floor {
    int low[2], high[2], height;
  };
  std::vector<Floor> floors(static_cast<size_t>(numbers.Integer(2, 6)));
  for (Floor& floor : floors) {
    for (int k = 0; k < 2; ++k) {
      // A floor may begin up to three poles outside the ground and may end beyond it; the test
      // below simply finds no poles there. The smallest one, from -3 to 1, covers only pole 0 in
      // that direction, as `high` is exclusive.
      floor.low[k] = numbers.Integer(-3, (k == 0 ? ground.columns : ground.rows) - 4);
      floor.high[k] = floor.low[k] + numbers.Integer(4, 14);
    }
    floor.height = numbers.Integer(-6, 3);
  }
  const int slope = numbers.Integer(0, 2);
  ground.Make(numbers.Integer(1, 3), [&](int i, int j) {
    // The division is one of integers, so four columns share a step: with slope 2, columns 8 to 11
    // are at height 4. Slope 0 leaves level ground.
    double height = slope * (i / 4);  // terraces
    // The loop does not stop at the first match, so the last floor that covers a pole sets its
    // height, as with works done one after the other.
    for (const Floor& floor : floors)
      if (i >= floor.low[0] && i < floor.high[0] && j >= floor.low[1] && j < floor.high[1]) height = floor.height;
    return height;
  });
  ground.CutAtHeights(numbers);
  return ground.scene;
}

// A crest along a line: with a parabola across it is level, with a wave it has a hump between any two poles.
static SectionScene MakeRidge(VekGeoFactory* factory, SceneNumbers& numbers) {
  Ground ground(factory, numbers, 12, 40);
  // The crest runs along the rows in one of four cases, and in any direction through the middle of
  // the ground in the others.
  const bool isLevel = numbers.Integer(0, 1), isOblique = numbers.Integer(0, 3) > 0;
  const double turn = isOblique ? numbers.Number(0, kTurn) : 0, x = std::cos(turn), y = std::sin(turn);
  const double middle[] = {(ground.columns - 1) / 2., (ground.rows - 1) / 2.};
  const double height = numbers.Number(1, 20), wave = kTurn / numbers.Number(6, 16);
  ground.Make(3, [&](int i, int j) {
    // The distance from the crest in steps between poles, times the wave. It is 0 on the crest,
    // where both profiles have their highest value.
    const double across = wave * (x * (i - middle[0]) + y * (j - middle[1]));
    return height * (isLevel ? -0.5 * across * across : std::cos(across));
  });
  // Away from the borders, a pole stands one step after its parameter.
  double top = -1e9;
  // Keeps the samples at least about three poles away from the borders, where the rule above about
  // poles and parameters does not hold. The smallest ground, 12 poles wide, leaves a reach of 3.
  const int reach = std::min(ground.columns, ground.rows) / 2 - 3;
  const VekSurface& surface = *ground.scene.surface;
  // The top is measured, since a spline of degree 3 smooths its poles and stays below the highest
  // of them. There are 50 samples for each step between poles, along the direction (-y, x) of the
  // crest.
  for (int step = -50 * reach; step <= 50 * reach; ++step) {
    const double u = Ground::kStep * (middle[0] - 1 - y * step / 50.),
                 v = Ground::kStep * (middle[1] - 1 + x * step / 50.);
    top = std::max(top, ground.GetHeight(surface.EvalPoint(surface.CreateParam(u, v))));
  }
  const double unit = factory->GetResolution();
  ground.Cut("between", top - 0.4 * height);
  ground.Cut("crest", top);
  // A tenth of the resolution above and below the measured top: the section changes from nothing
  // to two close curves within less than the resolution.
  ground.Cut("above", top + 0.1 * unit);
  ground.Cut("below", top - 0.1 * unit);
  ground.Cut("dips", top - unit * numbers.Number(1, 100));
  return ground.scene;
}

// --- Pipes and cones

static VekMathAxis MakeAxis(SceneNumbers& numbers) {
  const VekMathVector z(numbers.Number(-1, 1), numbers.Number(-1, 1), 1);
  const VekMathVector x = z ^ VekMathVector(0, 1, 0);
  return VekMathAxis(VekMathPoint(), x, z ^ x, z);
}

// The same surface as another program would write it: a free form, mostly with few decimals.
static VekSurface* MakeCopy(VekGeoFactory* factory, VekSurface* surface, SceneNumbers& numbers) {
  const VekSurLimits limits = surface->GetLimits();
  // Covers the whole limits of the surface, within its own tolerance.
  VekNurbsSurface* const copy =
      VekMathNurbsBipar(surface, &limits, surface->GetToleranceObject()).ConvertToNurbsSurface(factory);
  if (numbers.Integer(0, 2) == 0) return copy;
  // Rounds to a tenth of the resolution, so each coordinate moves by at most a twentieth of it.
  // With a resolution of 0.001, 12.34567 becomes 12.3457.
  const double unit = 0.1 * factory->GetResolution();
  VekNurbsBiparData data = copy->GetDefinition();
  for (double& number : data.points) number = std::round(number / unit) * unit;
  copy->SetDefinition(data);
  return copy;
}

// Planes that nearly follow a ruling of a long cylinder or cone give very long, flat sections. The
// length is about 3 to 1000 times the radius.
static SectionScene MakeSlim(VekGeoFactory* factory, SceneNumbers& numbers) {
  const VekMathAxis axis = numbers.Integer(0, 1) ? VekMathAxis() : MakeAxis(numbers);
  VekMathVector x, y, z;
  axis.GetDirections(x, y, z);
  const bool isCone = numbers.Integer(0, 2) == 0, isCopy = numbers.Integer(0, 1);
  // The exponent is drawn evenly, so short and very long shapes are equally frequent.
  const double radius = numbers.Integer(1, 20), length = radius * std::pow(10, numbers.Number(0.5, 3));
  // Its rulings leave the axis at this angle.
  const double opening = isCone ? numbers.Number(0.01, 0.5) : 0;
  SectionScene scene;
  // The cone takes the angle between its rulings and the plane across its axis, hence a quarter
  // turn less the opening.
  scene.surface =
      isCone ? static_cast<VekSurface*>(factory->CreateCone(axis, radius, kTurn / 4 - opening, 0, kTurn, 0, length))
             : factory->CreateCylinder(axis, radius, 0, length, 0, kTurn);
  if (isCopy) scene.surface = MakeCopy(factory, scene.surface, numbers);
  scene.name = std::string(isCone ? "cone" : "cylinder") + (isCopy ? " as free form" : "");
  const double turn = numbers.Number(0, kTurn);
  const VekMathVector out = x * std::cos(turn) + y * std::sin(turn), along = out ^ z;
  // With angle 0 and depth 0 the plane would touch the surface along the whole ruling. The angle
  // tilts it out of that position, and the depth moves it towards the axis: with radius 2 and
  // depth 0.5, a cylinder is cut at a distance of 1 from its axis, halfway along.
  const auto cut = [&](const char* name, double angle, double depth) {  // below a ruling, as a share of the radius
    const VekMathVector ruling = z * std::cos(opening + angle) + out * std::sin(opening + angle);
    const VekMathPoint foot =
        axis.GetOrigin() + z * (length / 2) + out * (radius + length / 2 * std::tan(opening) - depth * radius);
    scene.cuts.push_back(MakeCut(factory, name, angle, VekMathPlane(foot, ruling, along)));
  };
  cut("between", 0.5, 0.5);
  // The angles shrink by a factor of ten each time, from between 0.01 and 0.09 down to between
  // 0.00001 and 0.00009. With depth 0 the plane meets the ruling just at its middle.
  for (int power = 2; power <= 5; ++power)
    cut("slanting", std::pow(10, -power) * numbers.Number(1, 9), numbers.Integer(0, 1) ? 0 : numbers.Number(0, 1));
  return scene;
}

// Both axes lie in the plane x = 0 and the radii are equal, so the full pipes meet in two
// ellipses. At a small angle the longer one reaches about 2 / angle to each side. The surface ends
// at 0.05 to 3 / angle, so it may cut that ellipse short or hold all of it.
static SectionScene MakePipes(VekGeoFactory* factory, SceneNumbers& numbers) {
  constexpr double kRadius = 1;
  const double angle = std::pow(10, numbers.Number(-4, -2)), length = numbers.Number(0.05, 3) / angle;
  SectionScene scene;
  scene.surface = factory->CreateCylinder(VekMathAxis(), kRadius, -length, length, 0, kTurn);
  scene.name = "length " + std::to_string(2 * length);
  for (const double slope : {0.7, angle, 0.5 * angle}) {
    const VekMathVector x(1, 0, 0), z(0, std::sin(slope), std::cos(slope));
    // The comparison is exact on purpose of the values: `slope` is a copy of `angle` in that case.
    // The crossing of the axes then stays within 1 of the middle; for the others it slides along
    // the pipe, the farther the smaller the slope.
    const VekMathPoint origin(0, slope == angle ? 0 : numbers.Number(-0.1, 0.1), numbers.Number(-1, 1));
    VekSurface* const pipe =
        factory->CreateCylinder(VekMathAxis(origin, x, z ^ x, z), kRadius, -4 * length, 4 * length, 0, kTurn);
    char text[80];
    std::snprintf(text, sizeof text, "%s %.10g", slope == 0.7 ? "between" : "slanting", slope);
    scene.cuts.push_back({text, pipe, [=](const VekMathPoint& place) {
                            const VekMathVector way = place - origin;
                            // Takes away the part of the way along the axis, which leaves the
                            // distance from the axis. This needs z to have length 1, as its sine
                            // and cosine give it.
                            return (way - z * (way * z)).Norm() - kRadius;
                          }});
  }
  return scene;
}

// --- Parts

// Plates, cups and rails: a profile on whole numbers, turned around the z axis or extruded along y. Its corners are
// sharp, or rounded off as those of a spline of degree 2.
static VekSurface* MakeProfiled(VekGeoFactory* factory, SceneNumbers& numbers) {
  const int degree = numbers.Integer(1, 2), count = numbers.Integer(degree + 1, 6);
  const bool isTurned = numbers.Integer(0, 1);
  VekMathSetOfPoints poles(count);
  // Turned profiles start on the axis or 10 beside it. No step goes back in x, so a profile never
  // crosses the axis.
  VekMathPoint place(isTurned ? 10 * numbers.Integer(0, 1) : 0, 0, 0);
  const int rise = 10 * (2 * numbers.Integer(0, 1) - 1);
  for (int i = 0; i < count; ++i) {
    poles.Set(i, place);
    // The first step is level, so a profile that starts on the axis leaves it at a right angle.
    // With a rise of 10, a level step of 20, an upright one and a slanting one of 10 give the
    // poles (0, 0), (20, 0), (20, 10) and (30, 20) in x and z.
    const int way = i == 0 ? 0 : numbers.Integer(0, 2);  // level, as from the axis on, slanting or upright
    place = place + VekMathVector(way == 2 ? 0 : 10 * numbers.Integer(1, 2), 0, way == 0 ? 0 : rise);
  }
  std::vector<double> breaks;
  for (int i = 0; i <= count - degree; ++i) breaks.push_back(10 * i);
  VekCurve* const profile = factory->CreateNurbsCurve(MakeKnots(degree, breaks), 0, poles, nullptr);
  if (isTurned)
    return factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0,
                                            numbers.Integer(0, 1) ? kTurn : kTurn / 4);
  return factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(VekMathVector(0, 1, 0)), 0,
                                          50);
}

// Cuts a surface in all the ways in which drawn parts are cut.
static void CutPart(VekGeoFactory* factory, SceneNumbers& numbers, SectionScene& scene) {
  const VekSurface& surface = *scene.surface;
  // Shared with `evaluate`, which leaves the last parameter here. EvalFirstDeriv below relies on
  // that, so no other evaluation may come between it and the place it belongs to.
  VekSurParam at;
  const auto evaluate = [&](double u, double v) {
    at.SetParam(u, v, surface.GetLimits());
    return surface.EvalPoint(at);
  };
  const auto cut = [&](const char* name, const VekMathPoint& place, const VekMathVector& normal) {
    // Drops cuts without a usable normal, as when both derivatives are parallel or one vanishes at
    // a pole of the surface.
    if (normal.Norm() > 1e-6) scene.cuts.push_back(MakeCut(factory, name, 0, VekMathPlane(place, normal)));
  };
  const VekMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  const VekMathVector slanting(numbers.Number(-1, 1), numbers.Number(-1, 1), numbers.Number(-1, 1));
  cut("general", evaluate(numbers.Number(0.2, 0.8), numbers.Number(0.2, 0.8)), slanting);
  for (const VekMathVector& axis : axes) {
    const VekMathPoint place = evaluate(numbers.Number(0, 1), numbers.Number(0, 1));
    // Rounds to the next multiple of 10, on which the poles of MakeProfiled lie: a place at 37 is
    // cut at 40. Level or upright walls can thus lie within the plane.
    const double height = 10 * std::round(VekMathVector(VekMathPoint(), place) * axis / 10);
    cut("whole", VekMathPoint() + axis * height, axis);
    cut("border", evaluate(numbers.Integer(0, 1), numbers.Integer(0, 1)), axis);
  }
  const VekMathPoint corner = evaluate(numbers.Integer(0, 1), numbers.Number(0, 1));
  cut("border", corner, slanting);
  const VekMathPoint place = evaluate(numbers.Number(0, 1), numbers.Number(0, 1));
  VekMathVector u, v;
  surface.EvalFirstDeriv(at, u, v);
  cut("tangent", place, u ^ v);
  // These normals lie in the tangent plane, so the cuts stand upright on the surface: the first
  // plane holds the derivative by v, the second the one by u. On a ruled surface, one of them
  // follows the ruling.
  cut("ruling", place, v ^ (u ^ v));
  cut("ruling", place, u ^ (u ^ v));
}

// The surface of the result can be null, with no cuts, when none was made or when it is a plane.
// Callers have to check, as MakeToolsOnPart does.
static SectionScene MakePart(VekGeoFactory* factory, SceneNumbers& numbers) {
  SectionScene scene;
  const unsigned seed = static_cast<unsigned>(numbers.Integer(0, 1'000'000));
  const int source = numbers.Integer(0, 3);
  if (source == 0) {
    scene.surface = MakeProfiled(factory, numbers);
    scene.name = "profiled";
  } else if (source < 3) {
    scene.surface = OrdinaryShapes(factory, seed).MakeSurface();
    scene.name = "ordinary";
  } else {
    const std::vector<std::string>& kinds = RandomSurfaces::Kinds();
    // Starts at 1, so the first kind in the list is never asked for.
    scene.name = kinds[static_cast<size_t>(numbers.Integer(1, static_cast<int>(kinds.size()) - 1))];
    scene.surface = RandomSurfaces(factory, seed).Make(scene.name);
  }
  if (!scene.surface) return scene;
  scene.name += std::string(" ") + scene.surface->IsA();
  // Has to come before the copy: as a free form, a plane would no longer be known by its type.
  if (scene.surface->GetType() == VekPlane::kType) {
    scene.surface = nullptr;
    return scene;
  }
  if (numbers.Integer(0, 3) == 0) {
    scene.surface = MakeCopy(factory, scene.surface, numbers);
    scene.name += " as free form";
  }
  CutPart(factory, numbers, scene);
  return scene;
}

// --- What is made from other surfaces, and from curves of any kind

static VekSurface* Offset(VekGeoFactory* factory, VekSurface* surface, double distance) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(distance, surface,
                                                                                            surface->GetLimits());
}

// Ground with a floor at a height, or hills, or a random sheet, each at a distance at which it hardly folds.
static SectionScene MakeOffset(VekGeoFactory* factory, SceneNumbers& numbers) {
  SectionScene scene;
  // Four draws for three sources: hills get two of them.
  const int source = numbers.Integer(0, 3), side = 2 * numbers.Integer(0, 1) - 1;
  if (source == 0) {
    scene.name = "sheet";
    scene.surface = RandomSurfaces(factory, static_cast<unsigned>(numbers.Integer(0, 1'000'000))).Make("offset NURBS");
  } else {
    const int n = numbers.Integer(4, 12), degree = numbers.Integer(2, 3), first = numbers.Integer(0, n - 1);
    const double wave = numbers.Number(0.3, 0.8), turn = numbers.Number(0, kTurn);
    scene.name = source == 1 ? "floor" : "hills";
    VekMathGridOfPoints poles(n, n);
    for (int i = 0; i < n; ++i)
      for (int j = 0; j < n; ++j) {
        // The hills are 3 high with at most 0.8 / 10 = 0.08 per unit of length, so this wave bends
        // by at most 3 * 0.08 * 0.08 = 0.019, a radius of about 52. That is far more than the
        // offset of at most 4.
        const double hill = 3 * std::sin(wave * i + turn) * std::cos(wave * j);
        // The floor is level up to column `first` and then climbs by 1 for each 10. If `first` is
        // the last column, all of it is level.
        poles(i, j) = VekMathPoint(10 * i, 10 * j, source == 1 ? std::max(i - first, 0) : hill);
      }
    std::vector<double> knots;
    for (int i = 0; i <= n - degree; ++i) knots.push_back(10 * i);
    scene.surface = factory->CreateNurbsSurface(MakeKnots(degree, knots), MakeKnots(degree, knots), 0, poles, nullptr);
    scene.surface = Offset(factory, scene.surface, side * numbers.Integer(1, 4));
  }
  CutPart(factory, numbers, scene);
  return scene;
}

// What balls of one radius touched that rolled along a straight edge or a bend, whose walls may lean away on the way.
static SectionScene MakeFillet(VekGeoFactory* factory, SceneNumbers& numbers) {
  SectionScene scene;
  const int way = numbers.Integer(0, 2), rows = numbers.Integer(4, 24);
  const double radius = numbers.Integer(2, 5), half = numbers.Integer(0, 1) ? kTurn / 8 : numbers.Number(0.2, 1.3);
  // Even at the end, t = 100, half the opening is at most 1.3 + 0.2 = 1.5, just less than a
  // quarter turn.
  const double bend = way == 0 ? 0 : numbers.Number(0.002, 0.015), widening = way == 2 ? numbers.Number(0, 0.002) : 0;
  scene.name = std::array{"straight", "bent", "widening"}[static_cast<size_t>(way)];
  const auto evaluate = [&](double t, double* row) {  // a section across the tangent of a parabola
    // Fills ten numbers: the two places of contact, the center of the ball, and the angle between
    // the contacts as seen from it. `out` is perpendicular to the tangent (slope, 1) of the path,
    // so both contacts are exactly one radius away from the center.
    const double slope = 2 * bend * (t - 50), norm = std::hypot(1, slope), open = half + widening * t;
    const VekMathPoint center(bend * (t - 50) * (t - 50), t, 0);
    const VekMathVector out(radius / norm, -slope * radius / norm, 0), up(0, 0, radius);
    const VekMathPoint places[] = {center + out * std::cos(open) - up * std::sin(open),
                                   center + out * std::cos(open) + up * std::sin(open), center};
    for (int k = 0; k < 9; ++k) row[k] = places[k / 3][k % 3];
    row[9] = 2 * open;
  };
  VekMathSetOfPointsND params(1), values(10), d1(10), d2(10);
  for (int i = 0; i < rows; ++i) {
    constexpr double kStep = 0.01;
    const double t = 100. * i / (rows - 1);
    double here[10], before[10], after[10];
    // The formula also holds outside 0 to 100, so the first and last rows can take a step to
    // either side like the others.
    evaluate(t, here), evaluate(t - kStep, before), evaluate(t + kStep, after);
    params.AddPoint(&t), values.AddPoint(here);
    for (int k = 0; k < 10; ++k) {
      // Central differences: the sum of both steps gives the first derivative, their difference
      // the second. Both are read before `before` and `after` are reused for the results.
      const double low = here[k] - before[k], high = after[k] - here[k];
      before[k] = (low + high) / (2 * kStep), after[k] = (high - low) / (kStep * kStep);
    }
    d1.AddPoint(before), d2.AddPoint(after);
  }
  scene.surface = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateGenericFillet(
      params, values, d1, d2, 3, 6, 9, radius);
  CutPart(factory, numbers, scene);
  return scene;
}

// Conics and helices that were turned or extruded; with some of them, what lies at a distance.
static SectionScene MakeProfile(VekGeoFactory* factory, SceneNumbers& numbers) {
  SectionScene scene;
  const int kind = numbers.Integer(0, 3);
  const VekMathPlane frame(VekMathPoint(10 * numbers.Integer(1, 3), 0, 0), VekMathVector(1, 0, 0),
                           VekMathVector(0, 0, 1));
  const double half = 10 * numbers.Integer(1, 2);
  VekCurve* profile;
  if (kind == 0)
    profile = factory->CreateParabola(numbers.Integer(5, 20), frame, -half, half);
  else if (kind == 1)
    profile = factory->CreateHyperbola(10, numbers.Integer(5, 20), frame, -1, 1);
  else if (kind == 2)
    profile = factory->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 10, 0, kTurn * numbers.Integer(1, 3) / 2, 0);
  else
    profile = factory->CreateEllipse(10, 5, frame, -kTurn / 4, kTurn / 4);
  scene.name = std::array{"parabola", "hyperbola", "helix", "ellipse"}[static_cast<size_t>(kind)];
  // A helix is only extruded, and along z, its own axis, which gives a wall around that axis. The
  // conics lie in the plane of x and z and are extruded across it, along y.
  const bool isTurned = kind != 2 && numbers.Integer(0, 1);
  if (isTurned)
    scene.surface = factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0,
                                                     numbers.Integer(1, 4) * kTurn / 4);
  else
    scene.surface = factory->CreateTabulatedCylinder(
        profile, profile->GetLimits(), VekMathDirection(VekMathVector(0, kind == 2 ? 0 : 1, kind == 2)), 0, 50);
  scene.name += isTurned ? " turned" : " extruded";
  // Ellipses always get an offset. Their tightest bend has a radius of 5 * 5 / 10 = 2.5, so a
  // distance of 2 comes close to folding but does not reach it.
  if (kind == 3 || numbers.Integer(0, 2) == 0)
    scene.surface = Offset(factory, scene.surface, 2), scene.name += " offset";
  CutPart(factory, numbers, scene);
  return scene;
}

// --- Balls, pipes, cones and rings that cut parts

enum class Tool { Ball, Pipe, Cone, Ring };

static constexpr double kSlope = 1;  // of the rulings of cones

// `size` is the radius of balls and pipes, that of a cone at the origin of its axis, and that of
// the circle in the middle of a ring's tube. The functions copy what they need, as they outlive
// this call. They return negative numbers inside the tool.
static Cut MakeTool(VekGeoFactory* factory, Tool kind, const std::string& name, const VekMathAxis& axis, double size) {
  constexpr double kFar = 1000, kTube = 0.3;  // of rings: of their size
  const VekMathPoint origin = axis.GetOrigin();
  const VekMathVector z = axis.GetThirdDirection();
  const auto getHeights = [=](const VekMathPoint& place) {  // beside the axis, and along it
    const VekMathVector way = place - origin;
    return std::array{(way - z * (way * z)).Norm(), way * z};
  };
  const std::string text = std::string(name) + " " + std::to_string(size);
  switch (kind) {
    case Tool::Ball:
      return {text, factory->CreateSphere(axis, size),
              [=](const VekMathPoint& place) { return place.DistanceTo(origin) - size; }};
    case Tool::Pipe:
      return {text, factory->CreateCylinder(axis, size, -kFar, kFar, 0, kTurn),
              [=](const VekMathPoint& place) { return getHeights(place)[0] - size; }};
    case Tool::Cone:  // with its tip behind the origin
      return {text, factory->CreateCone(axis, size, kSlope, 0, kTurn, -size / std::cos(kSlope), kFar),
              [=](const VekMathPoint& place) {
                const auto [beside, along] = getHeights(place);
                // The position along the ruling, from where it passes the height of the origin.
                // Before the tip, the tip itself is the nearest place; after it, the distance is
                // taken across the ruling. With size 10 the tip is at -18.5; the origin is at -5.4
                // and thus 8.4 inside.
                const double way = (beside - size) * std::cos(kSlope) + along * std::sin(kSlope);
                return way < -size / std::cos(kSlope) ? std::hypot(beside, along + size * std::tan(kSlope))
                                                      : (beside - size) * std::sin(kSlope) - along * std::cos(kSlope);
              }};
    default:
      return {text, factory->CreateTorus(axis, size, 0, kTurn, kTube * size, 0, kTurn), [=](const VekMathPoint& place) {
                const auto [beside, along] = getHeights(place);
                return std::hypot(beside - size, along) - kTube * size;
              }};
  }
}

// Takes the surface of MakePart and replaces its planes by tools.
template <Tool kind, bool isTip = false>
static SectionScene MakeToolsOnPart(VekGeoFactory* factory, SceneNumbers& numbers) {
  SectionScene scene = MakePart(factory, numbers);
  scene.cuts.clear();
  if (!scene.surface) return scene;
  const VekSurface& surface = *scene.surface;
  const auto makeAxis = [&](const VekMathPoint& origin, const VekMathVector& z) {
    const VekMathVector x =
        z ^ (std::abs(z * VekMathVector(0, 0, 1)) > 0.9 * z.Norm() ? VekMathVector(1, 0, 0) : VekMathVector(0, 0, 1));
    return VekMathAxis(origin, x, z ^ x, z);
  };
  VekSurParam at;
  const auto evaluate = [&](double u, double v) {
    at.SetParam(u, v, surface.GetLimits());
    return surface.EvalPoint(at);
  };
  const VekMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  if (isTip) {  // of a cone, on the surface
    for (int i = 0; i < 6; ++i) {
      const VekMathPoint tip = i % 2 == 0 ? evaluate(0.25 * numbers.Integer(1, 3), 0.25 * numbers.Integer(1, 3))
                                          : evaluate(numbers.Number(0, 1), numbers.Number(0, 1));
      const VekMathVector slanting(numbers.Number(-1, 1), numbers.Number(-1, 1), numbers.Number(-1, 1)),
          axis = i < 3 ? axes[i] : slanting * (1 / slanting.Norm());
      const double size = 10 * numbers.Integer(1, 3);
      // The tip lies size * tan(kSlope) behind the origin of the axis, so moving the origin
      // forward by as much puts the tip on the surface. This is why `slanting` is brought to
      // length 1 first.
      scene.cuts.push_back(MakeTool(factory, kind, i < 3 ? "along" : "slanting",
                                    makeAxis(tip + axis * (size * std::tan(kSlope)), axis), size));
    }
    return scene;
  }
  for (int i = 0; i < 2; ++i) {
    const VekMathPoint place = evaluate(numbers.Number(0, 1), numbers.Number(0, 1));
    const VekMathVector slanting(numbers.Number(-1, 1), numbers.Number(-1, 1), numbers.Number(-1, 1)),
        beside(numbers.Number(-9, 9), numbers.Number(-9, 9), numbers.Number(-9, 9));
    scene.cuts.push_back(MakeTool(factory, kind, "general", makeAxis(place + beside, slanting), numbers.Number(5, 30)));
  }
  for (const VekMathVector& axis : axes) {
    const VekMathPoint place = evaluate(numbers.Number(0, 1), numbers.Number(0, 1)),
                       corner(10 * std::round(place.GetX() / 10), 10 * std::round(place.GetY() / 10),
                              10 * std::round(place.GetZ() / 10));
    scene.cuts.push_back(MakeTool(factory, kind, "whole", makeAxis(corner, axis), 10 * numbers.Integer(1, 3)));
    // The surface passes the axis of the tool, where balls have a pole.
    const double size = 10 * numbers.Integer(1, 3);
    // The origin is `size` away from the place along the axis, so a ball of that radius passes
    // through the place exactly at its pole.
    scene.cuts.push_back(MakeTool(factory, kind, "pole", makeAxis(place + axis * size, axis), size));
  }
  return scene;
}

// The list is built at the first call and lives until the program ends, so references to it stay
// valid.
const std::vector<SectionKind>& GetSectionKinds() {
  static const std::vector<SectionKind> kinds = {{"maps", MakeMap},
                                                 {"floors", MakeFloors},
                                                 {"ridges", MakeRidge},
                                                 {"slim", MakeSlim},
                                                 {"pipes", MakePipes},
                                                 {"parts", MakePart},
                                                 {"offsets", MakeOffset},
                                                 {"fillets", MakeFillet},
                                                 {"profiles", MakeProfile},
                                                 {"balls", MakeToolsOnPart<Tool::Ball>},
                                                 {"tubes", MakeToolsOnPart<Tool::Pipe>},
                                                 {"cones", MakeToolsOnPart<Tool::Cone>},
                                                 {"tips", MakeToolsOnPart<Tool::Cone, true>},
                                                 {"rings", MakeToolsOnPart<Tool::Ring>}};
  return kinds;
}
