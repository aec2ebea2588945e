// Blends that grow along their track.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "BlendModel.h"
#include "RandomSurfaces.h"
#include "SplineSurface.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMathVector2D.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmContainer.h"
#include "VekOzmDebug.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "VekTransfoManager.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"
#include "pelmora/blend/VekHoldCurveFilletTool.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekSweepSegmentTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/blend/VekVariableSweepCircleTool.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// Two slopes that meet in a valley along the x axis, a gentle ground with ridges and walls on it, and lines above. All
// bend, or all are planes, upright cylinders and parallel lines. Parameters of surfaces are lengths, or from 0 to 1.
struct LongModel : BlendModel {
  // With `knots` 0 the parameters of the bent surfaces follow the scale: at scale 0.01 a slope 1
  // long has parameters from 0 to 1. Given apart, as 0.01 at scale 1, the same range lies on a
  // slope 100 long. The members below are built before this body runs, so the laws made here can
  // ask `radiusSpine` for its limits.
  explicit LongModel(bool bends = true, double scale = 1, double knots = 0)  // knots 0: the scale
      : BlendModel(scale), bend(bends), knot(knots == 0 ? scale : knots) {
    const VekLine* const line = static_cast<const VekLine*>(radiusSpine);
    const VekCrvLimits on = line->GetLimits();
    // Sizes are told on 0 to 1 and not on the parameters of a curve; `mapping` brings the spine's
    // parameters there. Half-way along `radiusSpine` the mapping gives 0.5 and the size is 6.5 *
    // s.
    size = factory->CreateLinearLaw(0, 4 * s, 1, 9 * s);
    mapping = factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1);
  }
  VekMathPoint At(double x, double y, double z) const { return {x * s, y * s, z * s}; }
  // The plane and the spline cover the same ground: x from 0 to 100 and y from -60 to 60, times s.
  // Slopes of opposite sign cross near y = 0 and so make the valley.
  VekSurface* Slope(double slope, double height) {
    if (bend == 0) return Plane({0, 0, 0}, {1, 0, 0}, {0, 1, slope}, 0, -60 * s, 100 * s, 60 * s);
    return MakeSplineSurface(
        factory,
        [=, this](double u, double v) {
          // u and v run from 0 to 1 here, whatever the knots are: v = 0.5 is y = 0, where the term
          // with the slope and the square vanish and the wave alone is left.
          const double x = 100 * u, y = 120 * v - 60;
          return At(x, y, slope * y + height * std::sin(0.05 * x + 0.02 * y) + 0.002 * y * y);
        },
        100 * knot, 120 * knot);
  }
  // `up` is 1 for a ridge whose back is above its middle and -1 for one that hangs below. The
  // straight one is a full cylinder of radius 5 about a line along x, so `up` makes no difference
  // to it.
  VekSurface* Ridge(double y, double z, int up) {
    if (bend == 0)
      return factory->CreateCylinder(VekMathAxis(At(0, y, z), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 5 * s, 0, 100 * s, 0,
                                     Vek2PI);
    return MakeSplineSurface(
        factory,
        [=, this](double u, double v) {
          // The arch goes a little beyond half a turn: v = 0 gives -18 degrees and v = 1 gives
          // 198. That is 216 degrees, at radius 5 about 18.8 long, which is near the 18 knots
          // asked for across.
          const double turn = VekPI * (1.2 * v - 0.1), radius = 5 + 0.6 * std::sin(4 * u + up);
          return At(100 * u, y + 3 * std::sin(3 * u) + radius * std::cos(turn), z + up * radius * std::sin(turn));
        },
        100 * knot, 18 * knot);
  }
  // `side` is -1 or 1 and mirrors the place of the wall. A bent wall keeps between 5 and 17 from
  // the middle (8 - 3 and 8 + 6 + 3), so the two walls do not meet and the three-surface fillet
  // has room between them.
  VekSurface* Wall(double side) {
    if (bend == 0) {
      // The plane is told by three points, hence the directions are added to `at`. Its limits are
      // those of the bent wall: 100 along x, and z from -5 to 35.
      const VekMathPoint at = At(0, side * 8, 0);
      return Plane(at, at + VekMathVector(1, 0, 0), at + VekMathVector(0, 0, 1), 0, -5 * s, 100 * s, 35 * s);
    }
    return MakeSplineSurface(
        factory,
        [=, this](double u, double v) {
          return At(100 * u, side * (8 + 6 * v + 3 * std::sin(5 * u + side + 2 * v)), 40 * v - 5);
        },
        100 * knot, 40 * knot);
  }
  // The blends want edges, while the lines and the curve on the ground are plain curves. A merged
  // curve over a single one makes the edge.
  VekEdgeCurve* Edge(VekCurve* curve) {
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(curve);
  }
  // Takes coordinates at scale 1, as `At` multiplies them. Points that are scaled already would be
  // scaled twice.
  VekCurve* Line(const VekMathPoint& from, const VekMathPoint& to) {
    return factory->CreateLine(At(from[0], from[1], from[2]), At(to[0], to[1], to[2]));
  }
  // All that there is of the supports counts from now on, as far as anybody wants.
  void Widen() const {
    // Curves and surfaces may have parameters that are lengths, or that follow `knot`. The larger
    // of the two is enough for both: with scale 0.001 and knots 0.01 the step is 1, the whole
    // range of such a surface.
    const double more = 100 * std::max(s, knot);
    for (VekCurve* const curve : {spine, static_cast<VekCurve*>(edge), static_cast<VekCurve*>(heldEdge),
                                  static_cast<VekCurve*>(rims[0]), static_cast<VekCurve*>(rims[1])}) {
      // Curves may not be set beyond what there is of them, so the new limits are cut at the
      // maximal ones. A curve that did not grow along with a blend thus ends where it really ends.
      const VekCrvLimits now = curve->GetLimits(), most = curve->GetMaxLimits();
      curve->SetLimits(VekCrvLimits(std::max(most.GetLowParam(), now.GetLowParam() - more),
                                    std::min(most.GetHighParam(), now.GetHighParam() + more),
                                    curve->GetParamReference()));
    }
    for (VekSurface* const surface : {slopes[0], slopes[1], ground, ridges[0], ridges[1], beside, walls[0], walls[1]}) {
      double ends[4];
      // Bent surfaces keep the limits they have; the rest of the loop is for planes and cylinders,
      // whose limits can simply be moved outwards.
      if (bend != 0) continue;
      surface->GetLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
      // The extremities come as low u, low v, high u, high v. A plane runs along u, so 0 and 2
      // move; a cylinder runs along v, so 1 and 3 move and its full turn in u stays a full turn.
      const int along = surface->IsATypeOf(VekCylinder::kType);
      ends[along] -= more, ends[2 + along] += more;
      surface->SetLimits(VekSurLimits(ends[0], ends[1], ends[2], ends[3], surface->GetParamReference()));
    }
  }
  // The side of a surface that a direction points to.
  static int Side(VekSurface* surface, const VekMathVector& direction) {
    VekSurParam middle;
    VekMathVector normal;
    middle.SetParam(0.5, 0.5, surface->GetLimits());
    surface->EvalNormal(middle, normal);
    return normal * direction > 0 ? 1 : -1;
  }

  // The tool lives as long as the model.
  template <class Tool, class... Arguments>
  VekIPGMConnectTool* Tell(Arguments... arguments) {
    // The arguments are passed by value, and the tool is kept in the model because a connect is
    // made from its interface and run later. A test may tell several tools to one model: they pile
    // up until the model goes.
    tools_.push_back(std::make_unique<Tool>(arguments...));
    interfaces_.emplace_back(static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(tools_.back().get(), IID_VekIPGMConnectTool, VekOzmItfKeep)));
    return interfaces_.back().get();
  }

  // For settings that the interface does not offer. It must be asked for right after `Tell`,
  // before another tool is told, since the callers cast it to the class they have just made.
  VekConnectTool& GetLastTool() const { return *tools_.back(); }

  // `bend` is a number, 0 or 1, so that it can switch off terms in the coordinates below. Both
  // must stay above the surfaces and curves: members are initialised in the order of their
  // declaration, and `Slope`, `Ridge` and `Wall` read them.
  const double bend, knot;  // a surface's parameter per length at scale 1
  VekSurface* const slopes[2] = {Slope(0.6, 8), Slope(-0.5, 5)};
  VekSurface* const ground = Slope(0, 3);
  // One above the ground and one below it, so that the drafts can go from the upper one down and
  // from the lower one up to the ground between them.
  VekSurface* const ridges[2] = {Ridge(0, 12, 1), Ridge(0, -12, -1)};
  VekSurface* const beside = Ridge(30, 12, 1);
  VekSurface* const walls[2] = {Wall(-1), Wall(1)};
  // Longer than the supports by 60 at both ends. A blend over x from 0 to 100 whose middle fifth,
  // 40 to 60, grows by 50 each way reaches from -10 to 110, where sizes are still told.
  VekCurve* const radiusSpine = Line({-60, 0, 0}, {160, 0, 0});
  // With `bend` 0 the ends differ in x alone and the line is parallel to the straight supports.
  // Otherwise it slants, here from (2, 0, 10) to (98, 6, 8).
  VekCurve* const spine = Line({2, 0, 10}, {98, 6 * bend, 10 - 2 * bend});
  VekEdgeCurve* const edge = Edge(Line({4, 3, 13}, {96, 3 - 5 * bend, 13 - 2 * bend}));
  // Given in parameters of the ground, which begin at 0 on a spline but at -60 across a plane. So
  // 80 on the bent ground is y = 20, and on the straight one 20 is the same place.
  VekPCurve* const held = factory->CreatePLine(ground->CreateParam(5 * knot, (bend ? 80 : 20) * knot),
                                               ground->CreateParam(95 * knot, (bend ? 84 : 20) * knot), ground);
  VekEdgeCurve* const heldEdge = Edge(held);
  // The curves from which the drafts start, one above the ground and one below. They are a little
  // apart in y, so neither lies straight over the other.
  VekEdgeCurve* const rims[2] = {Edge(Line({4, 1, 13}, {96, 1 - 3 * bend, 13 - 2 * bend})),
                                 Edge(Line({3, 0.9, -12}, {97, 0.9 - 2.7 * bend, -12 - 2 * bend}))};
  // Set in the constructor's body, as the mapping needs the limits of `radiusSpine`.
  VekLaw *size, *mapping;

 private:
  // An interface is counted, not owned: it is given back by `Release` and must not be deleted.
  struct Release {
    void operator()(VekIPGMConnectTool* itf) const { itf->Release(); }
  };
  std::vector<std::unique_ptr<VekConnectTool>> tools_;
  // Declared after the tools, so destroyed before them: the interfaces are released while their
  // tools still exist. The other order would call `Release` on tools that are gone.
  std::vector<std::unique_ptr<VekIPGMConnectTool, Release>> interfaces_;
};

// A kind of blend on the supports of a model, which may have grown since the last time.
struct LongBlend {
  const char* name;
  // Makes a new connect from the model as it is at the moment of the call. The tests call it once
  // for the part and again after the supports have grown, for the whole to compare with. The
  // caller owns the result.
  std::function<VekConnect*(LongModel&)> make;
  // Handed to `CreateSurface`. Blends of two supports keep 0 and 1; those with a third support
  // choose the pair they lie between.
  int first = 0, second = 1;  // the supports between which the surface lies
};

// Both slopes take part with side 1, as both normals point up out of the valley. The connect is
// not run here: `MakePart` does that.
VekConnect* BetweenSlopes(LongModel& m, VekIPGMConnectTool* tool) {
  return CreateConnect(m.factory, m.newest, m.slopes[0], 1, m.slopes[1], 1, tool, VekSkillUnrun, false);
}
// The curve goes in twice, as an edge and as the curve on the ground that it was made of. It lies
// at y = 20 and beyond, while `walls[1]` stands about y = 8 at its foot, so the blend is on the
// wall's side towards larger y.
VekConnect* FromAHeldCurve(LongModel& m, VekIPGMConnectTool* tool) {
  return CreateConnect(m.factory, m.newest, m.heldEdge, m.held, LongModel::Side(m.ground, {0, 0, 1}), m.walls[1],
                       LongModel::Side(m.walls[1], {0, 1, 0}), tool, VekSkillUnrun);
}
// `second`: a length, or an angle.
LongBlend MakeChamfer(const char* name, int type, double second, bool isAngle) {
  // Lengths grow with the model and angles do not: a second value of 4 becomes 0.04 at scale 0.01,
  // but 0.4 radians stays 0.4. The values are captured by copy, since the function is called long
  // after this one has returned.
  return {name, [=](LongModel& m) {
            return BetweenSlopes(m, m.Tell<VekChamferTool>(m.newest, 6 * m.s, isAngle ? second : second * m.s, type));
          }};
}
LongBlend MakeHeldChamfer(const char* name, int type, double value, bool isAngle) {
  // The curve settles one end of the section, so one value is enough. It goes first and the second
  // is 0.
  return {name, [=](LongModel& m) {
            return FromAHeldCurve(m, m.Tell<VekChamferTool>(m.newest, isAngle ? value : value * m.s, 0., type));
          }};
}

// The kinds do not depend on a model, so the list is made once and shared by the tests. What
// belongs to a model, as laws and tools, is made inside the functions when they are called.
const std::vector<LongBlend>& GetBlends() {
  static const std::vector<LongBlend> blends = {
      {"constant fillet",
       [](LongModel& m) { return BetweenSlopes(m, m.Tell<VekConstantFilletTool>(m.newest, 6 * m.s)); }},
      {"chordal fillet",
       [](LongModel& m) { return BetweenSlopes(m, m.Tell<VekChordalFilletTool>(m.newest, 6 * m.s)); }},
      {"variable fillet",
       [](LongModel& m) {
         return BetweenSlopes(m, m.Tell<VekVariableFilletTool>(m.newest, m.radiusSpine, m.size, m.mapping));
       }},
      {"smooth variable fillet",
       [](LongModel& m) {
         // `Tell` gives back an interface, which has no continuity mode, so the mode is set on the
         // tool itself, before the connect is made from it.
         VekIPGMConnectTool* const tool = m.Tell<VekVariableFilletTool>(m.newest, m.radiusSpine, m.size, m.mapping);
         static_cast<VekVariableFilletTool&>(m.GetLastTool()).SetContinuityMode(VekVariableFilletTool::G1);
         return BetweenSlopes(m, tool);
       }},
      {"circles across a spine",
       [](LongModel& m) {
         // Two spines with different tasks: the sections stand across `spine`, and the size is
         // read along `radiusSpine`.
         return BetweenSlopes(m,
                              m.Tell<VekVariableCircleFilletTool>(m.newest, m.spine, m.radiusSpine, m.size, m.mapping));
       }},
      {"circles across a spine, with a size that varies along another short one",
       [](LongModel& m) {
         // The edge covers x from 4 to 96, less than the supports, so a blend that grows past them
         // also needs sizes from beyond the edge's ends.
         return BetweenSlopes(m, m.Tell<VekVariableCircleFilletTool>(m.newest, m.spine, m.edge, m.size, m.mapping));
       }},
      {"variable chordal fillet",
       [](LongModel& m) {
         return BetweenSlopes(m, m.Tell<VekVariableChordalFilletTool>(m.newest, m.radiusSpine, m.size, m.mapping));
       }},
      MakeChamfer("chamfer by distances", VekChamferD1D2ToolType, 4, false),
      MakeChamfer("chamfer by distance and angle", VekChamferD1A1ToolType, 0.4, true),
      MakeChamfer("chamfer by width and angle", VekChamferDA1ToolType, 0.4, true),
      MakeChamfer("approximated chamfer", VekChamferApproxD1D2ToolType, 5.5, false),
      {"rolling edge",
       [](LongModel& m) {
         // The edge comes without surfaces beside it, so the ball rolls on the edge itself. Its
         // diameter is 24, while the edge is at most about 16 above the ground: it reaches both
         // all along.
         return CreateConnect(m.factory, m.newest, m.edge, nullptr, 1, 0, nullptr, 1, 0, 1, m.ground,
                              LongModel::Side(m.ground, {0, 0, 1}), m.Tell<VekConstantFilletTool>(m.newest, 12 * m.s),
                              VekSkillUnrun);
       }},
      {"rolling edge of varying size",
       [](LongModel& m) {
         // Not the model's own `size`: near x = 0 that is about 5.4, a ball too small to touch an
         // edge 13 high and the ground at once. From 10 to 15 the ball bridges the gap everywhere.
         return CreateConnect(
             m.factory, m.newest, m.edge, nullptr, 1, 0, nullptr, 1, 0, 1, m.ground,
             LongModel::Side(m.ground, {0, 0, 1}),
             m.Tell<VekVariableFilletTool>(m.newest, m.radiusSpine,
                                           m.factory->CreateLinearLaw(0, 10 * m.s, 1, 15 * m.s), m.mapping),
             VekSkillUnrun);
       }},
      {"smooth rolling edge of varying size",
       [](LongModel& m) {
         VekIPGMConnectTool* const tool = m.Tell<VekVariableFilletTool>(
             m.newest, m.radiusSpine, m.factory->CreateLinearLaw(0, 10 * m.s, 1, 15 * m.s), m.mapping);
         static_cast<VekVariableFilletTool&>(m.GetLastTool()).SetContinuityMode(VekVariableFilletTool::G1);
         return CreateConnect(m.factory, m.newest, m.edge, nullptr, 1, 0, nullptr, 1, 0, 1, m.ground,
                              LongModel::Side(m.ground, {0, 0, 1}), tool, VekSkillUnrun);
       }},
      {"held fillet", [](LongModel& m) { return FromAHeldCurve(m, m.Tell<VekHoldCurveFilletTool>(m.newest)); }},
      MakeHeldChamfer("held chamfer by angle", VekHoldCurveChamferA1ToolType, 0.7, true),
      MakeHeldChamfer("held chamfer by distance", VekHoldCurveChamferGenericD2ToolType, 6, false),
      MakeHeldChamfer("approximated held chamfer", VekHoldCurveChamferApproxD2ToolType, 6, false),
      {"approximated held chamfer of old",
       [](LongModel& m) {
         // This type takes its length as the first value, and is told on the tool itself to
         // approximate. As with the continuity mode, that has to be done before the connect is
         // made.
         VekIPGMConnectTool* const tool = m.Tell<VekChamferTool>(m.newest, 6 * m.s, 0., VekHoldCurveChamferD2ToolType);
         static_cast<VekChamferTool&>(m.GetLastTool()).SetApproxChamferMode();
         return FromAHeldCurve(m, tool);
       }},
      {"held circles",
       [](LongModel& m) { return FromAHeldCurve(m, m.Tell<VekHoldCurveCircleFilletTool>(m.newest, m.spine)); }},
      {"held circles up to an edge",
       [](LongModel& m) {
         // In place of the wall there is an edge with null for both surfaces beside it: the
         // circles run from the held curve to the edge.
         return CreateConnect(m.factory, m.newest, m.heldEdge, m.held, LongModel::Side(m.ground, {0, 0, 1}), m.edge,
                              nullptr, short{1}, short{0}, nullptr, short{0}, short{0}, 0,
                              m.Tell<VekHoldCurveCircleFilletTool>(m.newest, m.spine), VekSkillUnrun);
       }},
      {"swept circle",
       [](LongModel& m) {
         // The edge bounds the circles and `spine` places the sections; the ground is the one
         // surface that is touched, on its upper side.
         return CreateConnect(m.factory, m.newest, m.ground, LongModel::Side(m.ground, {0, 0, 1}), m.edge, m.spine,
                              m.Tell<VekSweepCircleTool>(12 * m.s), VekSkillUnrun);
       }},
      {"swept circle of varying size",
       [](LongModel& m) {
         return CreateConnect(
             m.factory, m.newest, m.ground, LongModel::Side(m.ground, {0, 0, 1}), m.edge, m.spine,
             m.Tell<VekVariableSweepCircleTool>(m.newest, m.radiusSpine,
                                                m.factory->CreateLinearLaw(0, 10 * m.s, 1, 15 * m.s), m.mapping),
             VekSkillUnrun);
       }},
      {"swept segment",
       [](LongModel& m) {
         // A segment has no size to tell: the edge, the ridge and the section across the spine
         // settle it.
         return CreateConnect(m.factory, m.newest, m.beside, LongModel::Side(m.beside, {0, 0, 1}), m.edge, m.spine,
                              m.Tell<VekSweepSegmentTool>(), VekSkillUnrun);
       }},
      {"swept segment between surfaces",
       [](LongModel& m) {
         // As before, but both ends are on ridges, 30 apart, and the segment lies on top of them.
         return CreateConnect(m.factory, m.newest, m.ridges[0], LongModel::Side(m.ridges[0], {0, 0, 1}), m.beside,
                              LongModel::Side(m.beside, {0, 0, 1}), m.spine, m.Tell<VekSweepSegmentTool>(),
                              VekSkillUnrun);
       }},
      {"fillet of three surfaces",
       [](LongModel& m) {
         // No tool either: a ball that touches both walls and the ground has its radius from them.
         // The sides point inwards, +y for the wall at negative y and -y for the other. The
         // surface goes from wall to wall, hence supports 0 and 2; the ground between them only
         // guides it.
         return CreateConnect(m.factory, m.newest, m.walls[0], LongModel::Side(m.walls[0], {0, 1, 0}), m.ground,
                              LongModel::Side(m.ground, {0, 0, 1}), m.walls[1], LongModel::Side(m.walls[1], {0, -1, 0}),
                              VekSkillUnrun);
       },
       0, 2},
  };
  // Filled at the first call, from the list above and the drafts, which are easier to make in
  // loops. Later calls return the same vector, so references to its elements stay good.
  static std::vector<LongBlend> all;
  if (!all.empty()) return all;
  all = blends;
  // A draft has two surfaces, one from each upper or lower support to the ground, which is support
  // 2. `face` chooses the one to be grown. With two ways of smoothing and two sorts of supports
  // this adds eight kinds.
  for (const int face : {0, 1})
    for (const double smooth : {0.3, 0.}) {
      // Captured by copy in the functions below, together with `smooth`, because both end with the
      // turn of the loop.
      const auto tell = [=](LongModel& m) {
        constexpr double kDegree = VekPI / 180;
        // The smoothing is a length and goes with the scale, the angles do not. With 0.3 the mode
        // is `Ideal`; with 0 it is `MasterSlave1` and there is nothing to smooth.
        return m.Tell<VekDraftBothSidesTool>(
            m.newest, VekMathVector(0, 0, 1), VekMathVector(0, 0, -1), 8 * kDegree, 6 * kDegree,
            smooth > 0 ? VekDraftBothSidesTool::Ideal : VekDraftBothSidesTool::MasterSlave1, smooth * m.s);
      };
      all.push_back({"drafts on both sides between curves",
                     [=](LongModel& m) {
                       return CreateConnect(m.factory, m.newest, m.rims[0], nullptr, 1, 0, nullptr, 0, 0, 1, m.rims[1],
                                            nullptr, 1, 0, nullptr, 0, 0, 1, m.ground, tell(m), VekSkillUnrun);
                     },
                     face, 2});
      all.push_back({"drafts on both sides between surfaces",
                     [=](LongModel& m) {
                       // The lower ridge is used on its under side, so its direction is the
                       // opposite of the upper one's.
                       return CreateConnect(m.factory, m.newest, m.ridges[0], m.ridges[1], m.ground, tell(m),
                                            LongModel::Side(m.ridges[0], {0, 0, 1}),
                                            LongModel::Side(m.ridges[1], {0, 0, -1}), VekSkillUnrun);
                     },
                     face, 2});
    }
  return all;
}

// Blends run along u, but for cylinders, which run along their axis.
int FindAlong(const VekSurface& blend) { return blend.GetBasicSurface()->IsATypeOf(VekCylinder::kType); }

// A length in parameters, over the maximal limits: what `SetLimits` cuts off still counts, and
// what `Grow` adds is seen without setting the limits anew. For low u, low v, high u, high v it is
// the third less the first along u, and the fourth less the second along v.
double GetLength(const VekSurface& blend) {
  double ends[4];
  blend.GetMaxLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
  return ends[2 + FindAlong(blend)] - ends[FindAlong(blend)];
}

// Asks for `length` more at both ends, so a surface that can go on gets longer by twice that. One
// that cannot may get less, and nothing is reported here: the tests look at the length afterwards.
void Grow(VekSoftwareConfiguration* configuration, VekSurface* surface, double length) {
  const bool alongV = FindAlong(*surface);
  for (const bool isHigh : {false, true}) {
    // Read anew for each end, since the first extension has already moved the limits.
    const VekSurLimits limits = surface->GetMaxLimits();
    const VekSurParam from = isHigh ? limits.GetHigh() : limits.GetLow();
    const double way = isHigh ? length : -length;
    // The cast counts on the sides being numbered 1 for low u, 2 for high u, 3 for low v and 4 for
    // high v. The way is negative at a low end, as it points out of the surface.
    VekExtrapolSurface(
        surface->GetFactory(), surface, &from, static_cast<VekExtrapolSurface::VekSurfaceSide>(1 + 2 * alongV + isHigh),
        alongV ? VekMathVector2D(0, way) : VekMathVector2D(way, 0), 0, configuration, VekExtrapolSurface::ParameterForm)
        .Run();
  }
}

// A fifth of the first piece of a blend.
BlendPiece MakePart(const LongBlend& kind, VekConnect& blend) {
  // Starts out empty, so `surface` stays null where the blend has no piece. Callers have to look
  // before they use it.
  BlendPiece part{};
  blend.Run();
  blend.Beginning();
  if (!blend.Next()) return part;
  part.piece = blend.GetPiece();
  VekCrvParam ends[2];
  part.piece->GetSupportCurveLimits(ends[0], ends[1], part.orientation, 0);
  const double low = ends[0].GetParam(), length = ends[1].GetParam() - low;
  // Of a track from 0 to 100 this keeps 40 to 60. So much of the blend is left at both ends that
  // the grown part can be compared with a blend calculated in one go: twice its own length on each
  // side gives the whole piece.
  ends[0].SetParam(low + 0.4 * length), ends[1].SetParam(low + 0.6 * length);
  part.piece->CreateSurface(part.surface, part.orientation, ends[0], ends[1], 0, 0, nullptr, kind.first, kind.second);
  return part;
}

}  // namespace

// A part of a blend, grown beyond the supports, which grow with it, is the blend of the longer supports.
TEST(LongerBlends, AreThoseOfLongerSupports) {
  // At "small" and "large" the parameters shrink and grow with the lengths. The last two separate
  // them: the surfaces run from 0 to 1, once over a length of 100 and once over 0.1.
  const struct {
    const char* name;
    bool bends;
    double scale, knots;
  } models[] = {{"bent", true, 1, 0},
                {"straight", false, 1, 0},
                {"small", true, 0.01, 0},
                {"large", true, 1000, 0},
                {"knots from 0 to 1", true, 1, 0.01},
                {"knots from 0 to 1 in metres", true, 0.001, 0.01}};
  for (const auto& m : models)
    for (const LongBlend& kind : GetBlends()) {
      SCOPED_TRACE(testing::Message() << kind.name << ", " << m.name);
      // A new model for each kind, because growing a blend may extend its supports, and the next
      // kind would start from longer ones.
      LongModel model(m.bends, m.scale, m.knots);
      const std::unique_ptr<VekConnect> blend(kind.make(model));
      const BlendPiece part = MakePart(kind, *blend);
      ASSERT_NE(part.surface, nullptr);
      // The part is a fifth of the track, so 2.5 times its length at each end makes 6 fifths: it
      // passes each old end by half a part.
      const double before = GetLength(*part.surface), more = 2.5 * before;
      Grow(model.newest, part.surface, more);
      EXPECT_NEAR(GetLength(*part.surface), before + 2 * more, 1e-6 * m.scale);
      // The supports may grow as far as needed, but not without bound. For straight models there
      // is no such check, and 0 passes.
      EXPECT_LT(m.bends ? GetLength(*model.slopes[0]) : 0, 500 * model.knot);  // 100 before
      // Has to come after the growth and before the second `make`: otherwise the new blend would
      // end at the old limits and not cover the part.
      model.Widen();
      ExpectCovered(part, model.Blend(std::unique_ptr<VekConnect>(kind.make(model)), kind.first, kind.second));
    }
}

// The supports are flat, but no planes: they end, and one sooner than the other.
TEST(LongerBlends, StayCylindersBeyondTheirSupports) {
  BlendModel model;
  // Splines through flat points. Knots along u span `to - from`, so the parameter is a length.
  const auto makeFlat = [&](double from, double to, double y, double z) {
    return MakeSplineSurface(
        model.factory, [=](double u, double v) { return VekMathPoint(std::lerp(from, to, u), v * y, v * z); },
        to - from, 40);
  };
  // Along x the floor goes from -5 to 100 and the wall from 0 to 93. They have 0 to 93 in common,
  // whose middle fifth is 37.2 to 55.8; with 60 more at each end it passes the ends of both.
  const BlendSupport floor{makeFlat(-5, 100, 40, 0), 1}, wall{makeFlat(0, 93, 0, 40), -1};
  VekConstantFilletTool tool(model.newest, 5);
  const std::unique_ptr<VekConnect> blend = model.Create(floor, wall, tool);
  // `MakePart` reads only the two support numbers of a kind, so a kind without a function will do.
  BlendPiece part = MakePart({"", nullptr}, *blend);
  // Checked first, as it also decides the direction: `FindAlong` takes v for a cylinder.
  ASSERT_TRUE(part.surface && part.surface->GetBasicSurface()->IsATypeOf(VekCylinder::kType));
  const double before = GetLength(*part.surface);
  Grow(model.newest, part.surface, 60);
  EXPECT_NEAR(GetLength(*part.surface), before + 120, 1e-6);
}

// An arc is a part of a circle, which begins where the arc does: there the blend goes on over the circle's end.
TEST(LongerBlends, GoOnAtBothEndsOfAnArc) {
  BlendModel model;
  const VekMathPlane ground(VekMathPoint(0, 0, 0), VekMathVector(0, 0, 1));
  // From 1 to 2.5 radians at radius 25, so 37.5 long, and far from closing. Both ends lie inside
  // the circle, with more of it on either side.
  VekCurve* const arc = model.factory->CreateCircle(25, ground, 1, 2.5);
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50), 1},
      wall{model.factory->CreateTabulatedCylinder(arc, arc->GetLimits(), VekMathDirection(0, 0, 1), 0, 20), 1};
  VekChamferTool tool(model.newest, 3, 3, VekChamferD1D2ToolType);
  const std::vector<BlendPiece> blend = model.Blend(floor, wall, tool);
  // The whole piece is grown here, not a fifth of it, so the very first step already leaves the
  // arc at both ends.
  ASSERT_EQ(blend.size(), 1u);
  const double before = GetLength(*blend[0].surface);
  Grow(model.newest, blend[0].surface, 5);
  EXPECT_NEAR(GetLength(*blend[0].surface), before + 10, 1e-6);
}

// An imported corner is round as far as it was imported, and another curve where it grows.
TEST(LongerBlends, GoAsFarAsTheirSupportsAreRound) {
  BlendModel model;
  // The points lie on a quarter turn or so, 1.5 radians at radius 25, which is 37.5 long like its
  // knots. The spline merely comes close to the circle.
  VekSurface* const corner = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(25 * std::cos(1.5 * u), 25 * std::sin(1.5 * u), 20 * v); }, 37.5, 20,
      30, 4);
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50), 1}, wall{corner, 1};
  VekConstantFilletTool tool(model.newest, 3);
  const std::unique_ptr<VekConnect> blend = model.Create(floor, wall, tool);
  const BlendPiece part = MakePart({"", nullptr}, *blend);
  // The corner is recognised as round, so the fillet is a torus although its support is a spline.
  ASSERT_TRUE(part.surface && part.surface->GetBasicSurface()->IsATypeOf(VekTorus::kType));
  const double before = GetLength(*part.surface);
  // Asks for 9 times the part, of which 5 times is the length of the round corner. The least that
  // is accepted is just under these 5: the part must fill the old support, whatever happens
  // beyond.
  Grow(model.newest, part.surface, 4 * before);
  EXPECT_GT(GetLength(*part.surface), 4.99 * before);
}

// As far as the contacts go, and where one of them almost rests.
TEST(LongerBlends, AreTheWholeOfWhichTheyWereAPart) {
  for (const unsigned seed : {122, 138, 500, 715}) {
    SCOPED_TRACE(seed);
    BlendModel model;
    RandomSurfaces random(model.factory, seed);
    // A seed stands for this order of calls: two surfaces, then the size. Another call in between
    // would give other supports, and the seeds would no longer pick the cases they were chosen
    // for.
    VekSurface* const surfaces[2] = {random.MakeAny(), random.MakeAny()};
    const double size = random.Number(1, 12);
    VekConstantFilletTool fillet(model.newest, size);
    VekChamferTool chamfer(model.newest, size, 0.6, VekChamferD1A1ToolType);
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&fillet, &chamfer}) {
      const std::unique_ptr<VekConnect> blend = model.Create({surfaces[0], 1}, {surfaces[1], 1}, *tool);
      const BlendPiece part = MakePart({"", nullptr}, *blend);
      // Not every pair of supports and tool gives a blend; such a pair is passed over.
      if (!part.surface) continue;
      // Made before the part grows, so that it lies on the supports as they were.
      const std::vector<BlendPiece> whole = model.Blend({surfaces[0], 1}, {surfaces[1], 1}, *tool);
      // The part becomes 1 + 2 * 1.99 = 4.98 fifths of the track and stays just inside the whole.
      Grow(model.newest, part.surface, 1.99 * GetLength(*part.surface));
      // Growing moves the maximal limits. Setting them as the limits brings the whole grown
      // surface into the comparison.
      part.surface->SetLimits(part.surface->GetMaxLimits());
      ExpectCovered(part, whole);
    }
  }
}

// Where a support was extended, it may bend otherwise: contacts leap to another speed there.
TEST(LongerBlends, AreExactBesideTheOldBorder) {
  for (const unsigned seed : {28, 29}) {
    BlendModel model;
    RandomSurfaces random(model.factory, seed);
    VekSurface* const supports[2] = {random.MakeAny(), random.MakeAny()};
    const double radius = random.Number(1, 12);
    VekConstantFilletTool tool(model.newest, radius);
    const std::vector<BlendPiece> blends = model.Blend({supports[0], 1}, {supports[1], 1}, tool);
    ASSERT_FALSE(blends.empty());
    VekSurface* const blend = blends[0].surface;
    Grow(model.newest, blend, 5);
    double worst = 0;
    // A ball that touches both supports has one centre. From each contact the centre is found by
    // going one radius along that support's normal, and the distance between the two results is
    // the error of the surface there. Both supports have side 1, hence the plus sign.
    for (int k = 0; k <= 400; ++k) {
      VekMathPoint centres[2];
      for (const int i : {0, 1}) {
        VekSurParam at, onSupport;
        VekMathVector normal;
        // `i` is also the place across: 0 is the border on the first support and 1 the one on the
        // second.
        at.SetParam(k / 400., i, blend->GetMaxLimits());
        const VekMathPoint contact = blend->EvalPoint(at);
        // Looks within the maximal limits, as contacts of the grown ends may lie on the extended
        // part of a support.
        ASSERT_TRUE(supports[i]->InvertPoint(contact, supports[i]->GetMaxLimits(), onSupport));
        supports[i]->EvalNormal(onSupport, normal);
        centres[i] = contact + normal * radius;
      }
      worst = std::max(worst, centres[0].DistanceTo(centres[1]));
    }
    EXPECT_LE(worst, 1e-3) << seed;
  }
}

// What was saved and loaded grows as what stayed.
TEST(LongerBlends, GrowAgainWhenTheyAreLoaded) {
  constexpr int kPlaces = 20;
  for (const LongBlend& kind : GetBlends()) {
    SCOPED_TRACE(kind.name);
    LongModel model;
    const std::unique_ptr<VekConnect> blend(kind.make(model));
    VekSurface* const here = MakePart(kind, *blend).surface;
    ASSERT_NE(here, nullptr);
    // Grown once before saving, so that the stream holds a surface that has already been extended,
    // and extended supports too.
    Grow(model.newest, here, 10);
    VekOzmStream out;
    VekOzmDebug::VekSaveOzmContainer(model.factory, out);
    std::vector<char> bytes(out.GetLength());
    size_t length = bytes.size();
    out.GetMemoryCopy(bytes.data(), length);
    VekOzmStream in(bytes.data(), bytes.size());
    VekGeoFactory* const loaded = VekOzmDebug::OzmLoadRootContainer(in, nullptr, 0);
    // The tag survives saving and loading and finds the same surface in the other container;
    // pointers would not.
    auto* const there = static_cast<VekSurface*>(loaded->FindObject(here->GetPersistentTag()));
    ASSERT_NE(there, nullptr);
    const double before = GetLength(*here);
    // After loading, both grow by 10 at each end, so the length is compared with `before`, which
    // already includes the first growth.
    for (VekSurface* const surface : {here, there}) Grow(model.newest, surface, 10);
    EXPECT_NEAR(GetLength(*here), before + 20, 1e-6);
    for (int k = 0; k <= kPlaces; ++k) {
      VekSurParam at;
      at.SetParam(double(k) / kPlaces, 0.3, here->GetMaxLimits());
      // Compared at equal parameters and not at equal fractions, so the loaded surface must also
      // have kept its parametrisation.
      EXPECT_LT(here->EvalPoint(at).DistanceTo(there->EvalPoint(there->CreateParam(at.GetParamU(), at.GetParamV()))),
                1e-6)
          << k;
    }
    VekCloseOzmContainer(loaded);
  }
}

// A left-hand version of a part is made from the right-hand one; a mould is larger than its part, and often not by the
// same factor in all directions. Parameters grow only with one factor.
TEST(LongerBlends, GrowLikeTheirImages) {
  constexpr int kPlaces = 20;
  // `ratio` tells how much the parameters grow with the map. Where the factors differ by
  // direction, and for a mirror, it is 1.
  const struct {
    const char* name;
    double matrix[9], ratio;
  } maps[] = {{"mirrored", {-1, 0, 0, 0, 1, 0, 0, 0, 1}, 1},
              {"stretched", {1.02, 0, 0, 0, 1.01, 0, 0, 0, 1.005}, 1},
              {"scaled", {1.5, 0, 0, 0, 1.5, 0, 0, 0, 1.5}, 1.5}};
  for (const auto& [name, matrix, ratio] : maps)
    for (const LongBlend& kind : GetBlends()) {
      SCOPED_TRACE(testing::Message() << kind.name << ", " << name);
      const VekMathTransformation map(VekMath3x3Matrix(matrix), VekMathVector(0, 0, 0));
      LongModel model;
      const std::unique_ptr<VekConnect> blend(kind.make(model));
      VekSurface* const here = MakePart(kind, *blend).surface;
      ASSERT_NE(here, nullptr);
      // The copy is made before either has grown, so the image has to extend by itself.
      VekTransfoManager copies(map, model.factory, VekTransfoManager::kCopy, model.newest);
      copies.Add(here);
      copies.Run();
      auto* const there = static_cast<VekSurface*>(copies.ReadImage(here));
      const double before = GetLength(*here);
      // An image 1.5 times as large gets 15 for the original's 10. With `before` 20 the original
      // ends at 40 and the image at 60.
      Grow(model.newest, here, 10), Grow(model.newest, there, 10 * ratio);
      EXPECT_NEAR(GetLength(*there), ratio * (before + 20), 1e-6);
      for (int k = 0; k <= kPlaces; ++k) {
        VekSurParam at;
        at.SetParam(double(k) / kPlaces, 0.3, here->GetMaxLimits());
        const VekMathPoint image = there->EvalPoint(there->CreateParam(ratio * at.GetParamU(), ratio * at.GetParamV()));
        // Both ways must meet: growing and then mapping, or mapping and then growing.
        EXPECT_LT(image.DistanceTo(map * here->EvalPoint(at)), 1e-4) << k;
      }
    }
}

// A curve that runs into the wall: where they meet, the fillet has shrunk to nothing.
TEST(LongerBlends, StayAsTheyAreWhereTheyCannotGoOn) {
  LongModel model(false);
  // On the straight ground the parameters are x and y: the curve goes from y = 20 to y = 8 at x =
  // 95, which is just where the wall stands. The distance to the wall, and with it the fillet,
  // falls to 0 there.
  VekPLine* const line =
      model.factory->CreatePLine(model.ground->CreateParam(5, 20), model.ground->CreateParam(95, 8), model.ground);
  const std::vector<BlendPiece> blends = model.Blend(std::unique_ptr<VekConnect>(CreateConnect(
      model.factory, model.newest, model.Edge(line), line, LongModel::Side(model.ground, {0, 0, 1}), model.walls[1],
      LongModel::Side(model.walls[1], {0, 1, 0}), model.Tell<VekHoldCurveFilletTool>(model.newest), VekSkillUnrun)));
  ASSERT_EQ(blends.size(), 1u);
  VekSurface* const blend = blends[0].surface;
  const double before = GetLength(*blend);
  const VekSurLimits limits = blend->GetMaxLimits();
  // Adds up what `Run` returns, 1 for an end that went on. `Grow` would drop it, so the two ends
  // are extended here one by one.
  int grown = 0;
  for (const bool isHigh : {false, true}) {
    const VekSurParam from = isHigh ? limits.GetHigh() : limits.GetLow();
    grown +=
        VekExtrapolSurface(model.factory, blend, &from, isHigh ? VekExtrapolSurface::HighU : VekExtrapolSurface::LowU,
                           VekMathVector2D(10, 0), 0, model.newest, VekExtrapolSurface::ParameterForm)
            .Run();
  }
  // Just the end away from the wall goes on, and the length gains 10 once and not twice.
  EXPECT_EQ(grown, 1);
  EXPECT_NEAR(GetLength(*blend), before + 10, 1e-6);
}

// A ball rolls towards a hollow that is narrower than itself, on a floor beside an edge, or on a wall and a floor.
TEST(LongerBlends, EndBeforeTheyFold) {
  BlendModel model;
  const auto makeHollow = [&](double depth, bool isWall) {
    return MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double x = 100 * u, y = -30 + 60 * v, away = (x - 60) / 4;
          // A dent of the given depth at x = 60. At its bottom the radius of curvature is about 4
          // * 4 / depth: 5.3 for depth 3 and 4 for depth 4, both less than the ball's 10. With
          // depth 0 there remains a gentle wave.
          const double z = 0.5 * std::sin(x / 15) - depth * std::exp(-0.5 * away * away);
          // The wall is the same surface turned up: the height goes to y, so its dent goes back
          // from the ball. The floor lies 6 lower to leave room under the edge at z = 0.
          return isWall ? VekMathPoint(x, -z, y) : VekMathPoint(x, y, z - 6);
        },
        100, 60, 100, 8);
  };
  VekSurface* const floor = makeHollow(3, false);
  VekConstantFilletTool tool(model.newest, 10);
  const auto itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(line);
  // Two blends by the same tool: a ball between the edge and the dented floor, and one between an
  // even floor and a dented wall. The tool is declared earlier and so outlives them.
  const std::unique_ptr<VekConnect> blends[] = {
      std::unique_ptr<VekConnect>(CreateConnect(model.factory, model.newest, edge, nullptr, 1, 0, nullptr, 1, 0, 1,
                                                floor, LongModel::Side(floor, {0, 0, 1}), itf, VekSkillUnrun)),
      model.Create({makeHollow(0, false), 1}, {makeHollow(4, true), 1}, tool)};
  // Given back once the connects are made from it; the tool itself stays until the end of the
  // test.
  itf->Release();
  for (const auto& blend : blends) {
    SCOPED_TRACE(&blend - blends);
    blend->Run();
    blend->Beginning();
    ASSERT_TRUE(blend->Next());
    VekConnectPieceCx2& piece = *blend->GetPiece();
    VekCrvParam ends[2];
    int orientation;
    piece.GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    const double low = ends[0].GetParam(), length = ends[1].GetParam() - low;
    // A piece from 0.1 to 0.3 of the track lies well before the dent, and 70 more would take it
    // past. It has to stop by itself.
    ends[0].SetParam(low + 0.1 * length), ends[1].SetParam(low + 0.3 * length);
    VekSurface* surface = nullptr;
    piece.CreateSurface(surface, orientation, ends[0], ends[1], 0, 0, nullptr);
    ASSERT_NE(surface, nullptr);
    Grow(model.newest, surface, 70);
    double box[4];
    surface->GetMaxLimits().GetExtremities(box[0], box[1], box[2], box[3]);
    // Both borders are followed, since a fold shows where a contact turns back. Along each one x
    // must increase from step to step, but for 1e-6.
    for (const double v : {box[1], box[3]}) {
      double last = surface->EvalPoint(surface->CreateParam(box[0], v)).GetX();
      for (int k = 1; k <= 500; ++k) {
        const double x = surface->EvalPoint(surface->CreateParam(std::lerp(box[0], box[2], k / 500.), v)).GetX();
        ASSERT_GT(x, last - 1e-6);
        last = x;
      }
      // Stopping early is not enough to pass: the contacts have to come near the dent at 60.
      EXPECT_GT(last, 50);
    }
  }
}

// Under a line a floor falls away. Circles that touch it and end on the line have become half a turn 20 before the
// middle.
TEST(LongerBlends, EndAtHalfATurn) {
  // Across x the floor is level, at height 0.4 * x. Half a turn is reached where the line is a
  // whole diameter above it: 12 - 0.4 * x = 20, so x = -20. Beyond that the circle cannot reach.
  constexpr double kSlope = 0.4, kRadius = 10, kHeight = 12, kEnd = (kHeight - 2 * kRadius) / kSlope;
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, kSlope}, {0, 1, 0}, -100, -100, 100, 100);
  VekCurve* const line = model.factory->CreateLine(VekMathPoint(-60, 0, kHeight), VekMathPoint(60, 0, kHeight));
  VekSweepCircleTool tool(kRadius);
  const auto itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const std::unique_ptr<VekConnect> blend(
      CreateConnect(model.factory, model.newest, floor, 1, line, line, itf, VekSkillUnrun));
  itf->Release();
  const BlendPiece part = MakePart({"", nullptr}, *blend);
  ASSERT_NE(part.surface, nullptr);
  // Much more than there is room for towards negative x; the end found below must come from the
  // geometry and not from the length asked for.
  Grow(model.newest, part.surface, 3 * GetLength(*part.surface));
  double first = 100;
  for (int k = 0; k <= 200; ++k) {
    VekSurParam place;
    place.SetParam(k / 200., 0, part.surface->GetMaxLimits());
    first = std::min(first, part.surface->EvalPoint(place).GetX());
  }
  EXPECT_NEAR(first, kEnd, 1e-2);
  const double before = GetLength(*part.surface);
  // `Grow` asks for 10 at both ends, but the one at half a turn must stay, so at most 10 may be
  // added in all.
  Grow(model.newest, part.surface, 10);
  EXPECT_LE(GetLength(*part.surface), before + 10);
}

// The nearest place of a bent spine need not be that of a section. A spine for the radius may be endless.
TEST(LongerBlends, FollowBentSpines) {
  LongModel model;
  // x goes from 4 to 96 in 41 points. `turns` is the angle in radians that the sine goes through,
  // since 0.025 * 40 is 1; the cosine in z goes through 4.
  const auto bend = [&](double y, double z, double aside, double turns) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= 40; ++i) {
      const double row[] = {4 + 2.3 * i, y + aside * std::sin(0.025 * turns * i), z + aside * std::cos(0.1 * i)};
      points.AddPoint(row);
    }
    return model.factory->CreateSpline(points);
  };
  VekEdgeCurve* const edge = model.Edge(bend(3, 13, 3, 4));
  VekSurface* const ground = model.ground;
  for (const double turns : {5., 6., 7.}) {
    VekCurve* const spine = bend(2, 10, 10, turns);
    // The pointers are raw until the loop below takes them over one by one. Both kinds use the
    // spine to place their sections, which is where a wrong nearest place would show.
    VekConnect* const made[] = {
        CreateConnect(model.factory, model.newest, ground, LongModel::Side(ground, {0, 0, 1}), edge, spine,
                      model.Tell<VekVariableSweepCircleTool>(
                          model.newest, model.radiusSpine, model.factory->CreateLinearLaw(0, 10, 1, 15), model.mapping),
                      VekSkillUnrun),
        CreateConnect(model.factory, model.newest, model.ridges[0], LongModel::Side(model.ridges[0], {0, 0, 1}),
                      model.beside, LongModel::Side(model.beside, {0, 0, 1}), spine, model.Tell<VekSweepSegmentTool>(),
                      VekSkillUnrun)};
    for (VekConnect* const kind : made) {
      const std::unique_ptr<VekConnect> blend(kind);
      VekSurface* const surface = MakePart({"", nullptr}, *blend).surface;
      ASSERT_NE(surface, nullptr);
      const double before = GetLength(*surface);
      Grow(model.newest, surface, before);
      // One more length at each end, so three in all: the bends may not stop it.
      EXPECT_NEAR(GetLength(*surface), 3 * before, 1e-6) << turns << ", " << &kind - made;
    }
  }
}

// A surface may begin less than the resolution behind the start of its contacts.
TEST(LongerBlends, GoOnFromBesideTheEndsOfTheirContacts) {
  for (const unsigned seed : {38, 54}) {
    BlendModel model;
    RandomSurfaces random(model.factory, seed);
    VekSurface* const supports[2] = {random.MakeAny(), random.MakeAny()};
    VekConstantFilletTool tool(model.newest, random.Number(1, 12));
    const std::unique_ptr<VekConnect> blend = model.Create({supports[0], 1}, {supports[1], 1}, tool);
    blend->Run(), blend->Beginning();
    ASSERT_TRUE(blend->Next());
    VekConnectPieceCx2& piece = *blend->GetPiece();
    VekCrvParam from, to;
    int orientation;
    VekSurface* surface = nullptr;
    piece.GetSupportCurveLimits(from, to, orientation, 0);
    // The limits just read are replaced. The start is put half the resolution along the track, so
    // near to the end of the contacts that the two count as the same point; the end goes to the
    // middle.
    piece.ReportOnTrack(0.5 * model.factory->GetResolution(), 0, from);
    piece.ReportOnTrack(0.5 * piece.GetLength(), 0, to);
    piece.CreateSurface(surface, orientation, from, to, 0, 0, nullptr);
    ASSERT_NE(surface, nullptr);
    const double before = surface->GetMaxLimits().GetLow().GetParamU();
    // Must go on in front of the start as well as behind, without an exception.
    EXPECT_NO_THROW(Grow(model.newest, surface, 3)) << seed;
    EXPECT_NEAR(surface->GetMaxLimits().GetLow().GetParamU(), before - 3, 1e-6) << seed;
  }
}

// Between two balls and a post a fillet gets nearly flat where the post ends.
TEST(LongerBlends, GoOnWhereTheirArcsAreFlat) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Run at once, so the loop over the pieces can begin without `Run`.
  const std::unique_ptr<VekConnect> blend(CreateConnect(
      model.factory, model.newest, model.factory->CreateSphere(VekMathAxis({-20, -10, 10}, z, x, y), 20), 1,
      model.factory->CreateSphere(VekMathAxis({-20, 10, -10}, x, y, z), 20), 1,
      model.factory->CreateCylinder(VekMathAxis({0, -10, 20}, x, y, z), 5, -40, 40, 0, VekPI), 1, VekSkillRunNow));
  blend->Beginning();
  ASSERT_TRUE(blend->Next());
  VekConnectPieceCx2& piece = *blend->GetPiece();
  VekCrvParam from, to;
  int orientation;
  VekSurface* surface = nullptr;
  piece.GetSupportCurveLimits(from, to, orientation, 0);
  // As with the other fillet of three surfaces, the surface lies between supports 0 and 2, the
  // first ball and the post. The whole piece is taken, so it grows from its very ends.
  piece.CreateSurface(surface, orientation, from, to, 0, 0, nullptr, 0, 2);
  ASSERT_NE(surface, nullptr);
  const double before = GetLength(*surface);
  Grow(model.newest, surface, 5);
  EXPECT_NEAR(GetLength(*surface), before + 10, 1e-6);
}

// The limits of a spine tell how blends stand beside its bends: they are the same for the next piece.
TEST(LongerBlends, LeaveTheLimitsOfTheirSpine) {
  LongModel model;
  // The spine is the curve where the slopes meet, so it ends with them and has to be extended when
  // the blend passes their ends.
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, model.slopes[0], model.slopes[1], VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekEdgeCurve* const spine = meeting->GetEdgeCurve();
  const VekCrvLimits before = spine->GetLimits();
  // The model's own mapping belongs to `radiusSpine`; this one brings the limits of the new spine
  // to 0 and 1.
  const std::unique_ptr<VekConnect> blend(
      BetweenSlopes(model, model.Tell<VekVariableFilletTool>(
                               model.newest, spine, model.size,
                               model.factory->CreateLinearLaw(before.GetLowParam(), 0, before.GetHighParam(), 1))));
  VekSurface* const surface = MakePart({"", nullptr}, *blend).surface;
  ASSERT_NE(surface, nullptr);
  const double length = GetLength(*surface);
  Grow(model.newest, surface, 2.5 * length);
  EXPECT_GT(GetLength(*surface), 5.5 * length);
  // Both sides of the rule: there is more of the spine than before, yet its limits still lie
  // within the old ones.
  EXPECT_GT(spine->GetMaxLimits().GetHighParam(), before.GetHighParam() + 1);
  EXPECT_TRUE(before.IsContaining(spine->GetLimits(), 1e-9));
}

// Where a spine comes back, another place of it may be nearer than the section's own.
TEST(LongerBlends, StayBesideTheirPartOfASpineThatComesBack) {
  BlendModel model;
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 60, 40), 1},
      wall{model.Plane({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 0, 0, 40, 60), 1};
  VekMathSetOfPointsND points(3);
  for (int i = 0; i <= 60; ++i) {
    // x goes out to 70 and back to 0 while y rises to 7. So x = 35 is passed at t = 1/6 and at
    // 5/6, less than 5 apart, but with different sizes. Taking the nearest place could jump from
    // one to the other.
    const double t = i / 60., place[] = {70 * std::sin(VekPI * t), 7 * t, 0};
    points.AddPoint(place);
  }
  VekCurve* const spine = model.factory->CreateSpline(points);
  VekLaw* const mapping =
      model.factory->CreateLinearLaw(spine->GetLimits().GetLowParam(), 0, spine->GetLimits().GetHighParam(), 1);
  VekVariableFilletTool fillet(model.newest, spine, model.factory->CreateLinearLaw(0, 7, 1, 9), mapping);
  VekVariableChordalFilletTool chordal(model.newest, spine, model.factory->CreateLinearLaw(0, 10, 1, 12), mapping);
  for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&fillet, &chordal}) {
    const std::unique_ptr<VekConnect> blend = model.Create(floor, wall, *tool);
    const BlendPiece part = MakePart({"", nullptr}, *blend);
    ASSERT_NE(part.surface, nullptr);
    const double before = GetLength(*part.surface);
    // 1 + 2 * 1.9 = 4.8 of the 5 parts of the track, so the result stays inside the whole and can
    // be compared with it.
    Grow(model.newest, part.surface, 1.9 * before);
    EXPECT_NEAR(GetLength(*part.surface), 4.8 * before, 1e-6);
    part.surface->SetLimits(part.surface->GetMaxLimits());
    ExpectCovered(part, model.Blend(floor, wall, *tool));
  }
}

// An edge may end on the border of a face, but in the middle of the surface on which the blend goes on.
TEST(LongerBlends, FollowEdgesThatEndOnBorders) {
  LongModel model;
  VekSurface* const land = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u - 50, y = 100 * v - 50;
        return VekMathPoint(x, y, 4 * std::cos(x / 20) * std::sin(y / 30));
      },
      100, 100, 8, 8);
  // Part of a cylinder, from 0 to 2 radians and upwards from z = 0. At angle 0 the land is at
  // height 0 too, so the edge begins at a corner of the post, while the land goes on around it.
  VekSurface* const post = model.factory->CreateCylinder(VekMathAxis(), 20, 0, 40, 0, 2);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, land, post, VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekEdgeCurve* const edge = meeting->GetEdgeCurve();
  VekVariableFilletTool tool(
      model.newest, edge, model.factory->CreateLinearLaw(0, 2, 1, 4),
      model.factory->CreateLinearLaw(edge->GetLimits().GetLowParam(), 0, edge->GetLimits().GetHighParam(), 1));
  tool.SetContinuityMode(VekVariableFilletTool::G1);
  // Calculated first, on supports that no growth has touched.
  const std::vector<BlendPiece> whole = model.Blend({land, 1}, {post, 1}, tool);
  const std::unique_ptr<VekConnect> blend = model.Create({land, 1}, {post, 1}, tool);
  const BlendPiece part = MakePart({"", nullptr}, *blend);
  ASSERT_NE(part.surface, nullptr);
  const double before = GetLength(*part.surface);
  Grow(model.newest, part.surface, 1.9 * before);
  EXPECT_NEAR(GetLength(*part.surface), 4.8 * before, 1e-6);
  part.surface->SetLimits(part.surface->GetMaxLimits());
  ExpectCovered(part, whole);
}

// As far along as it was asked for, and as wide.
TEST(LongerBlends, GrowAcrossAtOnce) {
  for (const bool bends : {true, false})
    for (const LongBlend& kind : GetBlends()) {
      SCOPED_TRACE(testing::Message() << kind.name << (bends ? "" : ", straight"));
      LongModel model(bends);
      const std::unique_ptr<VekConnect> blend(kind.make(model));
      VekSurface* const surface = MakePart(kind, *blend).surface;
      ASSERT_NE(surface, nullptr);
      const VekSurParam from = surface->GetMaxLimits().GetHigh();
      const bool alongV = FindAlong(*surface);
      // 20 along the track and 2 across it, exchanged for cylinders, which run along v.
      const VekMathVector2D more = alongV ? VekMathVector2D(2, 20) : VekMathVector2D(20, 2);
      // One call for the corner, not one for each side: both directions must be served, and `Run`
      // tells that it went on.
      EXPECT_EQ(VekExtrapolSurface(model.factory, surface, &from, VekExtrapolSurface::HighUHighV, more, 0, model.newest,
                                   VekExtrapolSurface::ParameterForm)
                    .Run(),
                1);
      const VekSurParam to = surface->GetMaxLimits().GetHigh();
      EXPECT_NEAR(to.GetParamU(), from.GetParamU() + more[0], 1e-6);
      EXPECT_NEAR(to.GetParamV(), from.GetParamV() + more[1], 1e-6);
    }
}

// Where two pipes of one width touch, the fillets of all their edges run out in one point.
TEST(LongerBlends, EndInPoints) {
  BlendModel model;
  VekConstantFilletTool fillet(model.newest, 5);
  for (const double height : {-10., 0., 10.}) {
    // The third direction is the axis, so the beam lies along x from -40 to 40, at the given
    // height. Both pipes have radius 30, and they touch at (0, 30, height) and (0, -30, height).
    const VekMathAxis along({-40, 0, height}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0});
    const BlendSupport post{model.factory->CreateCylinder(VekMathAxis(), 30, -50, 50, 0, Vek2PI), 1},
        beam{model.factory->CreateCylinder(along, 30, 0, 80, 0, Vek2PI), 1};
    const std::unique_ptr<VekConnect> blend = model.Create(post, beam, fillet);
    const BlendPiece part = MakePart({"", nullptr}, *blend);
    // More than there is, so both ends run until the fillet has shrunk to a point.
    Grow(model.newest, part.surface, 200);
    const VekSurLimits all = part.surface->GetMaxLimits();
    for (const VekSurParam& end : {all.GetLow(), all.GetHigh()}) {
      const VekMathPoint place = part.surface->EvalPoint(end);
      // The sign of y chooses which of the two points an end is compared with.
      EXPECT_LT(place.DistanceTo({0, std::copysign(30, place.GetY()), height}), 1e-3);
    }
  }
}

// A fifth of a ring about a post grows until it closes, also over the seam of the post and the start of the spine. The
// seam of an imported post is a slight crease; the post must not grow beyond it.
TEST(LongerBlends, RunRoundARing) {
  BlendModel model;
  VekSurface* const posts[] = {model.factory->CreateCylinder(VekMathAxis(), 20, -60, 60, 0, Vek2PI),
                               MakeSplineSurface(
                                   model.factory,
                                   [](double u, double v) {
                                     // At u = 1 the turn is set to 0 exactly: the sine of a whole
                                     // turn is not quite 0 in floating point, and the last points
                                     // have to be the first ones for the surface to close.
                                     const double turn = u < 1 ? Vek2PI * u : 0;
                                     return VekMathPoint(20 * std::cos(turn), 20 * std::sin(turn), 120 * v - 60);
                                   },
                                   20 * Vek2PI, 120, 60, 4)};
  VekConstantFilletTool fillet(model.newest, 5);
  VekChamferTool chamfer(model.newest, 4, 6, VekChamferD1D2ToolType);
  // Starts a quarter turn away from the start of the posts, so the seam of the post and the start
  // of the spine are crossed at different places.
  VekCurve* const ring = model.factory->CreateCircle(
      20, VekMathPlane(VekMathPoint(), VekMathVector(0, -1, 0), VekMathVector(1, 0, 0)), 0, Vek2PI);
  const VekCrvLimits on = ring->GetLimits();
  VekVariableFilletTool variable(model.newest, ring, model.factory->CreateConstantLaw(0, 1, 7),
                                 model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  for (const auto& [surface, slope] : {std::pair{posts[0], 0.}, {posts[0], 0.3}, {posts[1], 0.3}})
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&fillet, &chamfer, &variable}) {
      SCOPED_TRACE(testing::Message() << surface->IsA() << ", slope " << slope);
      const BlendSupport post{surface, 1};
      // A level floor gives a round track, a sloping one an ellipse.
      const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, slope}, {0, 1, 0}, -100, -100, 100, 100), 1};
      const std::unique_ptr<VekConnect> blend = model.Create(floor, post, *tool);
      const BlendPiece part = MakePart({"", nullptr}, *blend);
      const double before = GetLength(*part.surface);
      Grow(model.newest, part.surface, before);
      EXPECT_NEAR(GetLength(*part.surface), 3 * before, 1e-6);
      // The part has 3 fifths by now, and 3 times as much at each end would go round several
      // times. It must stop when the ring is closed.
      Grow(model.newest, part.surface, 3 * before);
      EXPECT_TRUE(part.surface->IsClosedU());
      // The post is asked as well: had it been extended over its seam, it would no longer be
      // closed.
      EXPECT_TRUE(surface->IsClosedU());
      part.surface->SetLimits(part.surface->GetMaxLimits());
      ExpectCovered(part, model.Blend(floor, post, *tool));
    }
}

// Each turn round a post crosses its seam.
TEST(LongerBlends, WindAsOftenAsTheirEdge) {
  constexpr int kTurns = 24;
  LongModel model(false);
  VekSurface* const post = model.factory->CreateCylinder(VekMathAxis(), 20, -60, 12 * kTurns + 60, 0, Vek2PI);
  // Radius 24 about a post of 20, rising 12 with each turn. The post is 60 longer than the helix
  // at both ends, so it does not bound the blend, and a ball of radius 6 easily spans the gap of
  // 4.
  VekEdgeCurve* const edge =
      model.Edge(model.factory->CreateHelix(VekMathAxis(), VekMathPoint(24, 0, 0), 12, 0, Vek2PI * kTurns));
  const std::unique_ptr<VekConnect> blend(CreateConnect(model.factory, model.newest, edge, nullptr, 1, 0, nullptr, 1, 0,
                                                        1, post, 1, model.Tell<VekConstantFilletTool>(model.newest, 6),
                                                        VekSkillUnrun));
  const BlendPiece part = MakePart({"", nullptr}, *blend);
  ASSERT_NE(part.surface, nullptr);
  // The first piece ends where the edge crosses the seam, after one turn, and the part is a fifth
  // of it.
  const double turn = 5 * GetLength(*part.surface);
  // Asks for all the turns on both sides, so the result depends on the edge's ends and not on
  // which turn the first piece was.
  Grow(model.newest, part.surface, kTurns * turn);
  EXPECT_GT(GetLength(*part.surface), (kTurns - 0.1) * turn);
}

TEST(LongerBlends, AreWiderPlanesBetweenPlanes) {
  LongModel model;
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
      wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50), -1};
  VekChamferTool tool(model.newest, 4, 4, VekChamferD1D2ToolType);
  const std::vector<BlendPiece> blends = model.Blend(floor, wall, tool);
  ASSERT_EQ(blends.size(), 1u);
  // The planes end at x = 0 and 100, and so does the chamfer; 10 more at each end makes 120.
  // Between planes it is a plane itself, hence the narrow tolerance.
  Grow(model.newest, blends[0].surface, 10);
  EXPECT_NEAR(GetLength(*blends[0].surface), 120, 1e-9);
}
