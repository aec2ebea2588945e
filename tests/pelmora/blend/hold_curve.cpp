// Blends that a curve on a face holds.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "MakeKnots.h"
#include "Notched.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SolveFromRandomPlaces.h"
#include "SplineSurface.h"
#include "VekBlendSides.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterruption.h"
#include "VekMathIntervalND.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekSectionsToEdge.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"
#include "pelmora/blend/VekHoldCurveFilletTool.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// A curve on a face, as an edge.
struct Held {
  VekPCurve* onFace;
  VekEdgeCurve* edge;
  int side;  // of the face
  // The edge and the curve on the face may have different parameters, so the place is first
  // carried over to onFace and from there to u and v of the surface. Multiplied by side, the
  // normal points to where the blend is wanted.
  VekMathVector EvalNormal(const VekCrvParam& at) const {
    VekCrvParam there;
    VekSurParam uv;
    edge->GetEquivalentParam(at, edge, onFace, there);
    onFace->GetSurParam(there, uv);
    VekMathVector normal;
    onFace->GetSurface()->EvalNormal(uv, normal);
    return normal * side;
  }
};

struct Model : BlendModel {
  using BlendModel::BlendModel;
  // The line is straight in the parameters of the face, from (u0, v0) to (u1, v1); on a bent face
  // it is bent in space. The edge is a merged curve over that one line, so both describe the same
  // points.
  Held Hold(VekSurface* face, double u0, double v0, double u1, double v1, int side = 1) {
    VekPLine* const line = factory->CreatePLine(face->CreateParam(u0, v0), face->CreateParam(u1, v1), face);
    return {line, VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(line), side};
  }
  // For VekHoldCurveChamferA1ToolType the value is an angle in radians, for the other types in
  // these tests a length.
  std::unique_ptr<VekConnect> Chamfer(const Held& held, VekSurface* surface, int side, int type, double value) {
    tools_.push_back(std::make_unique<VekChamferTool>(newest, value, 0, type));
    return Create(held, surface, side, *tools_.back());
  }
  // With balls, or with circles across a spine.
  std::unique_ptr<VekConnect> Fill(const Held& held, VekSurface* surface, int side = 1, VekCurve* spine = nullptr) {
    // A null spine picks the tool for balls. A circle tool without a spine can therefore not be
    // had from here; the test that needs one builds it by hand and calls Create.
    if (spine)
      tools_.push_back(std::make_unique<VekHoldCurveCircleFilletTool>(newest, spine));
    else
      tools_.push_back(std::make_unique<VekHoldCurveFilletTool>(newest));
    return Create(held, surface, side, *tools_.back());
  }

  // With circles across the spine that end on an edge of a face.
  std::unique_ptr<VekConnect> Reach(const Held& held, VekEdgeCurve* edge, VekPCurve* onFace, VekCurve* spine,
                                    VekPCurve* onOther = nullptr) {
    tools_.push_back(std::make_unique<VekHoldCurveCircleFilletTool>(newest, spine));
    // The query hands out a reference of its own, hence the Release below, once CreateConnect is
    // done with the interface. The tool itself stays in tools_ for the blend that is returned.
    auto* const itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(tools_.back().get(), IID_VekIPGMConnectTool, VekOzmItfKeep));
    // onOther is the curve on the second face of the edge. It is null for an edge with one face,
    // and onFace is null as well for a curve that is free in space.
    std::unique_ptr<VekConnect> blend(CreateConnect(factory, newest, held.edge, held.onFace, held.side, edge, onFace,
                                                    short{1}, short{0}, onOther, short{1}, short{0}, 0, itf,
                                                    VekSkillUnrun));
    itf->Release();
    return blend;
  }

  std::unique_ptr<VekConnect> Create(const Held& held, VekSurface* surface, int side, VekConnectTool& tool) {
    // The guard gives the reference back also when CreateConnect throws, as it has to for curves
    // that do not fit their edge.
    const auto release = [](VekIPGMConnectTool* itf) { itf->Release(); };
    const std::unique_ptr<VekIPGMConnectTool, decltype(release)> itf(static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep)));
    return std::unique_ptr<VekConnect>(
        CreateConnect(factory, newest, held.edge, held.onFace, held.side, surface, side, itf.get(), VekSkillUnrun));
  }

 private:
  // The tools go with the model, so a blend must not be used after the model that made it is gone.
  std::vector<std::unique_ptr<VekConnectTool>> tools_;  // blends borrow theirs
};

// In every section one ball touches the face at the curve and the surface, or a circle across the spine does, and the
// blend is a part of it that leaves both tangentially.
void ExpectHeldBalls(const BlendPiece& blend, const Held& held, const VekSurface* surface, int side,
                     const VekCurve* spine = nullptr) {
  constexpr int kSections = 50;
  const double resolution = surface->GetToleranceObject().Resolution();
  VekCrvParam ends[2];
  int orientation;
  blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  const auto* const guide = static_cast<const VekPCurve*>(blend.piece->GetGuide(1));
  // Support 0 is the held curve. The 51 places are spread evenly over its part in the blend and
  // include both ends.
  for (int k = 0; k <= kSections; ++k) {
    const VekCrvParam onEdge =
        held.edge->CreateParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kSections));
    VekCrvParam onGuide;
    // Carries the place on the curve over to the contact on the surface, so that both contacts
    // belong to one section.
    blend.piece->Report(0, onEdge, 1, onGuide);
    VekSurParam uv;
    guide->GetSurParam(onGuide, uv);
    VekMathVector normals[2] = {held.EvalNormal(onEdge)};
    ASSERT_TRUE(surface->EvalNormal(uv, normals[1]));
    normals[1] = normals[1] * side;
    const VekMathPoint contacts[2] = {held.edge->EvalPoint(onEdge), surface->EvalPoint(uv)};
    VekMathVector arms[2] = {normals[0], normals[1]};
    if (spine) {
      VekCrvParam onSpine;
      blend.piece->Report(0, onEdge, 2, onSpine);
      VekMathVector along = spine->EvalFirstDeriv(onSpine);
      along.Normalize();
      // A circle across the spine touches the surfaces within its plane alone. Its arms are the
      // normals without their share along the spine, brought back to length 1. For a ball the arms
      // stay the normals themselves.
      for (VekMathVector& arm : arms) arm -= along * (arm * along), arm.Normalize();
      for (const VekMathPoint& contact : contacts)
        EXPECT_NEAR((contact - spine->EvalPoint(onSpine)) * along, 0, resolution) << k;
    }
    double radius;
    blend.piece->GetFilletRadius(0, onEdge, radius);
    // Going from either contact along its arm by the radius has to lead to the same centre.
    // Between the floor and an upright wall at x = 0, with a radius of 20, the contacts (20, y, 0)
    // and (0, y, 20) both lead to (20, y, 20).
    EXPECT_LE((contacts[0] + arms[0] * radius).DistanceTo(contacts[1] + arms[1] * radius), 2 * resolution) << k;
    for (const int i : {0, 1}) {
      VekSurParam onBlend;
      ASSERT_TRUE(blend.surface->InvertPoint(contacts[i], onBlend)) << i << " at " << k;
      EXPECT_LE(blend.surface->EvalPoint(onBlend).DistanceTo(contacts[i]), resolution);
      VekMathVector own;
      // At the ends, and where the blend has no normal, as at the tip of a cone, tangency is not
      // compared. That the contacts lie on the blend is checked there all the same.
      if (k == 0 || k == kSections || !blend.surface->EvalNormal(onBlend, own)) continue;
      // As a cosine, 1 - 1e-6 allows an angle of about 0.0014, or 0.08 degrees. The factor
      // orientation makes a blend fail whose normal points to the wrong side.
      EXPECT_GT(own * normals[i] * blend.orientation, 1 - 1e-6) << i << " at " << k;
    }
  }
}

// Every section lies across the line where the tangent planes meet, and has the angle with the face, or the distance
// from that line, that the tool asks for.
void ExpectHeldChamfer(const BlendPiece& blend, const Held& held, const VekSurface* surface, int side, int type,
                       double value) {
  constexpr int kSections = 30;
  const double resolution = surface->GetToleranceObject().Resolution();
  VekCrvParam ends[2];
  int orientation;
  blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  for (int k = 1; k < kSections; ++k) {
    const VekCrvParam onEdge =
        held.edge->CreateParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kSections));
    VekCurve* section;
    VekCrvLimits limits;
    blend.piece->CreateCurve(section, limits, onEdge, 0);
    // A section starts on the held curve and ends on the surface: its low limit has to give foot,
    // and its high limit is where it arrives.
    const VekMathPoint foot = held.edge->EvalPoint(onEdge), arrival = section->EvalPoint(limits.GetHigh());
    VekSurParam uv, onBlend;
    ASSERT_TRUE(surface->InvertPoint(arrival, uv) && blend.surface->InvertPoint(arrival, onBlend)) << k;
    EXPECT_LE(section->EvalPoint(limits.GetLow()).DistanceTo(foot), resolution);
    VekMathVector normals[2] = {held.EvalNormal(onEdge)}, own;
    surface->EvalNormal(uv, normals[1]), blend.surface->EvalNormal(onBlend, own);
    normals[1] = normals[1] * side;
    // The chamfer has to face to the side to which the two supports point together. The
    // orientation makes up for the sense of its own normal.
    EXPECT_GT(own * (normals[0] + normals[1]) * blend.orientation, 0) << k;
    // The cross product of the normals runs along the line where the tangent planes meet, and its
    // length is the sine of the angle between them. Both facts are used below.
    const VekMathVector way = arrival - foot, line = normals[0] ^ normals[1];
    EXPECT_NEAR(way * line / line.Norm(), 0, resolution) << k;
    // way * normals[0] is the height of the arrival above the tangent plane of the face. A section
    // that rises at the angle value has a height of its own length times sin(value).
    if (type == VekHoldCurveChamferA1ToolType)
      EXPECT_NEAR(way * normals[0], way.Norm() * std::sin(value), resolution) << k;
    else if (type == VekHoldCurveChamferApproxD2ToolType)
      EXPECT_NEAR(way * (normals[0] - normals[1] * (normals[0] * normals[1])), value * line.SquareNorm(), resolution);
    else
      EXPECT_NEAR(way * normals[0], value * line.Norm(), resolution) << k;
  }
}

}  // namespace

// Arcs that join smoothly are no kinks, however long the curve is.
TEST(HoldCurve, MakesOneChamferAlongAWindingRoad) {
  Model model;
  constexpr int kBends = 50, kArcs = 8;
  VekSurface* const ground = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -5, -50, 10 * kBends + 5, 50);
  VekSurface* const wall = model.Plane({0, 4, 0}, {1, 4, 0}, {0, 4, 1}, -5, 0, 10 * kBends + 5, 4.2);
  VekMathSetOfPointsND params(1), points(2), first(2), second(2);
  // Eight nodes for each wave of length 10, with the exact first and second derivatives of y =
  // sin(pi * x / 5). Neighbouring arcs share them at their node, so that they join without a kink.
  for (int i = 0; i <= kArcs * kBends; ++i) {
    const double x = 10. * i / kArcs, w = VekPI / 5, y = std::sin(w * x), point[] = {x, y},
                 slope[] = {1, w * std::cos(w * x)}, bend[] = {0, -w * w * y};
    params.AddPoint(&x), points.AddPoint(point), first.AddPoint(slope), second.AddPoint(bend);
  }
  VekPCurve* const road = model.factory->CreatePSpline(params, points, first, second, 0, 1, ground);
  const Held held{road, VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(road),
                  1};
  // Ground and wall are at right angles, so the chamfer arrives 4 above the ground, just below the
  // upper border of the wall at 4.2.
  const auto blend = model.Chamfer(held, wall, 1, VekHoldCurveChamferGenericD2ToolType, 4);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 1);
}

// The curve runs towards the edge between floor and wall: the radius is its distance from there.
TEST(HeldFillet, BetweenPlanesHasTheRadiusOfItsDistance) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
  // The curve starts 20 away from the wall. With 20 at its end the radius is constant, with 5 it
  // shrinks, and with 0 the last ball has no size. In the middle it is 20, 12.5 and 10.
  for (const double end : {20., 5., 0.}) {
    const Held held = model.Hold(floor, 20, -50, end, 50);
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, wall));
    ASSERT_EQ(blends.size(), 1u) << end;
    ExpectHeldBalls(blends[0], held, wall, 1);
    for (const VekGeometry* const border : blends[0].borders) EXPECT_NE(border, nullptr);
    VekCrvParam middle;
    middle.SetParam(0.5, held.edge->GetLimits());
    double radius;
    blends[0].piece->GetFilletRadius(0, middle, radius);
    EXPECT_NEAR(radius, held.edge->EvalPoint(middle).GetX(), 1e-3);
  }
}

// Balls that grow evenly sweep a cone, whose tip is where they have no size.
TEST(HeldFillet, LiesOnWhatItsBallsSweep) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
  const VekMathPoint tip(0, 50, 0);
  for (const double start : {10., 30., 60.}) {
    // The curve is at x = start * (50 - y) / 100: at start for y = -50 and at a tenth of it for y
    // = 40. Drawn on, it would meet the wall at y = 50, which is the tip.
    const std::vector<BlendPiece> blends =
        model.Blend(model.Fill(model.Hold(floor, start, -50, 0.1 * start, 40), wall));
    ASSERT_EQ(blends.size(), 1u) << start;
    const double slope = 0.01 * start;  // of the radius
    // A ball with the radius r at y has its centre at (r, y, r), where r = slope * (50 - y). The
    // centres thus lie on a line from the tip along this axis, and r divided by the distance from
    // the tip is the sine of half the opening.
    const VekMathVector axis = VekMathVector(slope, -1, slope) / std::hypot(slope, slope, 1);
    const double sine = slope / std::hypot(slope, slope, 1);
    double low[2], high[2];
    blends[0].surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    for (int i = 0; i <= 10; ++i)
      for (int k = 0; k <= 10; ++k) {
        const VekMathVector arm = blends[0].surface->EvalPoint(blends[0].surface->CreateParam(
                                      std::lerp(low[0], high[0], 0.1 * i), std::lerp(low[1], high[1], 0.1 * k))) -
                                  tip;
        // The distance from the cone, measured across it: the distance from the axis times the
        // cosine, less the way along the axis times the sine. It is 0 on the cone that the balls
        // touch. For start = 10 the sine is 0.1 / 1.00995, about 0.099.
        const double above = (arm ^ axis).Norm() * std::sqrt(1 - sine * sine) - arm * axis * sine;
        EXPECT_NEAR(above, 0, 1e-3) << start << ": " << i << ", " << k;
      }
  }
}

// Where the curve passes below the top of a tunnel, the section is a half turn, and the blend would lie on the other
// side of the curve from there on.
TEST(HeldFillet, StaysOnOneSideOfItsCurve) {
  Model model;
  constexpr double kRadius = 30;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // The upper half of a pipe along the y axis: the angles from 0 to pi lead from x = 30 over the
  // top at z = 30 to x = -30.
  VekSurface* const tunnel = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 100, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1), VekMathVector(0, -1, 0)),
      kRadius, 0, 200, 0, VekPI);
  VekSurParam top;
  VekMathVector outwards;
  ASSERT_TRUE(tunnel->InvertPoint(VekMathPoint(0, 0, kRadius), top) && tunnel->EvalNormal(top, outwards));
  // Which way the normal of the cylinder points is asked and not assumed. The balls lie below the
  // tunnel, so the side must be the one that looks down at its top.
  const int inside = outwards.GetZ() > 0 ? -1 : 1;
  const Held held = model.Hold(floor, -20, -50, 20, 50);
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, tunnel, inside));
  ASSERT_EQ(blends.size(), 2u);
  double covered = 0;
  for (const BlendPiece& blend : blends) {
    ExpectHeldBalls(blend, held, tunnel, inside);
    VekCrvParam ends[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    // The curve crosses from x = -20 to 20. The two blends leave out a short stretch around x = 0,
    // where the section comes close to half a turn, so that together they cover a little less than
    // 40.
    covered += std::fabs(held.edge->EvalPoint(ends[1]).GetX() - held.edge->EvalPoint(ends[0]).GetX());
    const double x = held.edge->EvalPoint(ends[0]).GetX();
    double radius;
    blend.piece->GetFilletRadius(0, ends[0], radius);
    // The ball stands on the floor at x, so its centre is sqrt(x^2 + r^2) away from the axis, and
    // it touches the tunnel from inside when that equals kRadius - r. Solved for r this gives the
    // formula: 8.33 at x = 20 and nearly 15 beside the middle.
    EXPECT_NEAR(radius, (kRadius * kRadius - x * x) / (2 * kRadius), 1e-3);
  }
  EXPECT_LT(covered, 40);
  EXPECT_GT(covered, 39);
}

// On a pipe the ball runs askew of the curve. Where its section becomes half a turn the blend ends: behind that place
// the shorter arc lies on the other side.
TEST(HeldFillet, NeverLeapsToTheOtherSide) {
  Model model;
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(), 10, -30, 30, 0, Vek2PI);
  VekSurface* const wall = model.Plane({20, 0, 0}, {20, 1, 0}, {20.5, 0, 1}, -50, -50, 50, 50);
  for (const int side : {1, -1}) {
    // Both curves go 12 round the pipe while they go 24 along it. For side -1 the pipe is used
    // from its other side, and the curve is shifted by 10 around it.
    const Held held = side > 0 ? model.Hold(pipe, 8, -24, 20, 0) : model.Hold(pipe, -2, -24, 10, 0, -1);
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, wall, -1));
    ASSERT_FALSE(blends.empty());
    for (const BlendPiece& blend : blends) {
      constexpr int kSections = 200;
      VekCrvParam ends[2];
      int orientation;
      blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      VekMathPoint last;
      for (int k = 1; k < kSections; ++k) {
        VekCurve* section;
        VekCrvLimits on;
        VekCrvParam middle;
        middle.SetParam(double(k) / kSections, VekCrvLimits(ends[0], ends[1]));
        blend.piece->CreateCurve(section, on, middle, 0);
        middle.SetParam(0.5, on);
        const VekMathPoint now = section->EvalPoint(middle);
        // The middle of a section tells on which side its arc lies. Between neighbours of the 199
        // places it moves by little, while a change to the other arc shows as a jump. The first
        // place has no predecessor to compare with.
        EXPECT_TRUE(k == 1 || now.DistanceTo(last) < 2) << side << ": " << k;
        last = now;
      }
    }
  }
}

// In a trough balls touch the near side and the far one: the narrower blend counts, or where the caller needs it.
TEST(HeldFillet, TouchesTheSurfaceWhereItIsNeeded) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // The profile is z = x^2 / 10 - 40, and u is x + 40. It meets the plane of the floor at x = -20
  // and 20. The curve at x = 5 is nearer to the second, so without limits the contact has to lie
  // at x > 0.
  VekSurface* const trough = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(80 * u - 40, 100 * v - 50, std::pow(80 * u - 40, 2) / 10 - 40); },
      80, 100);
  const Held held = model.Hold(floor, 5, -40, 5, 40);
  for (const double width : {0, 100, 1}) {  // of the part on the far side
    std::unique_ptr<VekConnect> blend = model.Fill(held, trough);
    const bool isFar = width > 0;
    // u from 0 to 40 is the half with x < 0. In v the part starts at 43, that is at y = -7. A
    // width of 1 leaves room for one unit of a curve that is 80 long, and 100 reaches past the
    // border of the trough.
    if (isFar) blend->SetSupportMaxLimits(1, VekSurLimits(0, 43, 40, 43 + width, trough->GetParamReference()));
    // Those of the face on which the curve lies do not matter.
    blend->SetSupportMaxLimits(0, floor->GetLimits()), blend->SetSupportLimits(0, floor->GetLimits());
    const std::vector<BlendPiece> blends = model.Blend(std::move(blend));
    ASSERT_EQ(blends.size(), 1u) << width;
    ExpectHeldBalls(blends[0], held, trough, 1);
    const VekCurve& contact = *blends[0].piece->GetGuide(1);
    EXPECT_EQ(contact.EvalPoint(contact.GetLimits().GetLow()).GetX() < 0, isFar);
  }
}

TEST(HeldFillet, RunsOnFreeFormSurfacesAndFromGivenStarts) {
  Model model;
  VekSurface* const hills = model.Hills();
  VekSurface* const wall = MakeSplineSurface(
      model.factory,
      [](double u, double v) { return VekMathPoint(60 + 6 * std::sin(5 * u) + 9 * v, 100 * u, 60 * v - 20); }, 100, 60);
  const int side = -1;  // the normal of the wall points away from the curve
  const Held held = model.Hold(hills, 30, 5, 45, 90);
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, wall, side));
  ASSERT_EQ(blends.size(), 1u);
  ExpectHeldBalls(blends[0], held, wall, side);

  // A rough start is brought onto it, with the three numbers that tell a place.
  const std::unique_ptr<VekConnect> other = model.Fill(held, wall, side);
  VekCrvParam middle;
  middle.SetParam(0.5, held.edge->GetLimits());
  // 48 and 35 are a rough guess for u and v on the wall. The 17 behind them is a mark that has to
  // come back unchanged, since a place of this blend has no fourth number.
  double start[4] = {middle.GetParam(), 48, 35, 17}, param = 0;
  uchar isUnmoved = 1;
  ASSERT_TRUE(other->ReportInit(nullptr, 0, start, param, isUnmoved, nullptr));
  // The guess was corrected, which clears the flag. The correction moves the contact on the wall
  // and leaves the parameter of the curve as it was.
  EXPECT_EQ(isUnmoved, 0);
  EXPECT_EQ(start[0], middle.GetParam());
  EXPECT_EQ(start[3], 17);
  other->Run();
  EXPECT_EQ(other->GetNumberOfResults(), 1);
}

// Marked, it runs on along the curve, which grows with its face; but not over an end that stays.
TEST(HeldFillet, RunsOnBeyondMarkedCurves) {
  // As the expected ends below show, 0 lets both ends run on, -1 holds the first one, -2 the last
  // one and -3 both.
  for (const int mark : {0, -1, -2, -3}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
    const Held held = model.Hold(floor, 20, -50, 15, 50);
    std::unique_ptr<VekConnect> blend = model.Fill(held, wall);
    VekCrvParam ends[2];
    // The blend is limited to the middle half of the curve, y from -25 to 25. An end that may run
    // on has to reach y = -100 or 100, the border of the floor, although the curve itself stops at
    // 50.
    ends[0].SetParam(0.25, held.edge->GetLimits()), ends[1].SetParam(0.75, held.edge->GetLimits());
    blend->SetSupportLimits(0, VekCrvLimits(ends[0], ends[1]));
    blend->MarkSupport(mark);
    const std::vector<BlendPiece> blends = model.Blend(std::move(blend));
    ASSERT_EQ(blends.size(), 1u) << mark;
    ExpectHeldBalls(blends[0], held, wall, 1);
    int orientation;
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    EXPECT_NEAR(held.edge->EvalPoint(ends[0]).GetY(), mark == -1 || mark == -3 ? -25 : -100, 1e-6) << mark;
    EXPECT_NEAR(held.edge->EvalPoint(ends[1]).GetY(), mark == -2 || mark == -3 ? 25 : 100, 1e-6) << mark;
  }
}

TEST(HeldFillet, HasItsCirclesAcrossASpine) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const wall = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(6 * std::sin(5 * u) + 9 * v, 100 * u - 50, 60 * v); },
      100, 60);
  const Held held = model.Hold(floor, -20, -40, -30, 40);
  const VekMathPlane ground(VekMathPoint(-200, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  // The line runs towards falling y, against the held curve, and the arc of the circle towards
  // rising y. The checks of the orientation further down rest on this.
  for (VekCurve* const spine :
       {static_cast<VekCurve*>(model.factory->CreateLine(VekMathPoint(20, 80, 5), VekMathPoint(0, -80, 10))),
        static_cast<VekCurve*>(model.factory->CreateCircle(200, ground, -0.5, 0.5))}) {
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, wall, -1, spine));
    ASSERT_EQ(blends.size(), 1u);
    ExpectHeldBalls(blends[0], held, wall, -1, spine);
    EXPECT_FALSE(blends[0].piece->IsTwistDetectionPertinent());
    for (const VekGeometry* const border : blends[0].borders) EXPECT_NE(border, nullptr);
    VekCrvParam ends[2];
    int orientation;
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    EXPECT_NEAR(held.edge->EvalPoint(ends[0]).DistanceTo(held.edge->EvalPoint(ends[1])), std::hypot(10, 80), 1e-6);

    // A place near the blend is brought onto it, at a given place of the curve or spine.
    VekCrvParam there;
    there.SetParam(0.5, spine->GetLimits());
    for (const bool isOnSpine : {false, true}) {
      const std::unique_ptr<VekConnect> other = model.Fill(held, wall, -1, spine);
      // start holds the parameter of the curve, u, v, the parameter of the spine and a mark. The
      // number that is asked for, on the curve or on the spine, is put 10 off and has to come back
      // to place, while the mark must stay 17.
      const double onEdge = held.edge->GetLimits().GetLowParam() + 40, place = isOnSpine ? there.GetParam() : onEdge;
      double start[5] = {onEdge, 50, 22, there.GetParam(), 17}, param = place;
      start[isOnSpine ? 3 : 0] -= 10;
      uchar isUnmoved = 1;
      ASSERT_TRUE(other->ReportInit(nullptr, isOnSpine ? 2 : 0, start, param, isUnmoved, nullptr));
      EXPECT_NEAR(start[isOnSpine ? 3 : 0], place, 1e-9);
      EXPECT_EQ(start[4], 17);
      other->Run();
      EXPECT_EQ(other->GetNumberOfResults(), 1);
    }

    // A part of the spine makes a part of the blend.
    const std::unique_ptr<VekConnect> part = model.Fill(held, wall, -1, spine);
    VekCrvParam middle;
    middle.SetParam(0.5, spine->GetLimits());
    part->SetSupportLimits(2, VekCrvLimits(spine->GetLimits().GetLow(), middle));
    // The table replaces the numbers 0, 1 and 2 by which the supports are told. The spine is
    // support 2 and has to answer with 9.
    const int numbers[3] = {7, 8, 9};
    part->SetSupportIndexTable(numbers);
    part->Run();
    part->Beginning();
    ASSERT_TRUE(part->Next());
    EXPECT_EQ(part->GetPiece()->GetSupportIndex(2), 9);

    // The piece runs along its curve, and the spine in either sense.
    const int sense = spine->IsATypeOf(VekLine::kType) ? -1 : 1;
    VekCrvParam onSpine[2];
    part->GetPiece()->GetSupportCurveLimits(onSpine[0], onSpine[1], orientation, 2);
    EXPECT_EQ(orientation, sense);
    // The middle of the spine is where the part was cut. If the spine runs against the curve, the
    // piece starts there, at index 0; otherwise it ends there, at index 1.
    EXPECT_NEAR(onSpine[sense > 0].GetParam(), middle.GetParam(), 1e-6);
    VekGeometry* contact;
    part->GetPiece()->GetSupportContact(2, contact, orientation);
    EXPECT_EQ(contact, spine);
    EXPECT_EQ(orientation, 2 * sense);
  }
}

// The spine may lean against the face, and the curve run obliquely to it: no angle between the surfaces is special.
TEST(HeldFillet, IsWholeWhereItsSpineLeansAgainstTheFace) {
  constexpr double kDegree = VekPI / 180;
  // The spine leans by 20 degrees against the floor. up and aside are at right angles to it, so
  // that a normal mixed from them belongs to a plane parallel to the spine. The opening turns this
  // plane about the spine, from which it stays 8 away.
  const VekMathVector along(std::cos(20 * kDegree), 0, std::sin(20 * kDegree)), up(-along.GetZ(), 0, along.GetX()),
      aside(0, -1, 0);
  for (const double opening : {10., 18.9, 25., 90.}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    const VekMathVector normal = up * std::cos(opening * kDegree) + aside * std::sin(opening * kDegree);
    const VekMathPoint below = VekMathPoint() + normal * -8;
    VekSurface* const other = model.Plane(below, below + along, below + (normal ^ along), -300, -300, 300, 300);
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint() + along * -200, VekMathPoint() + along * 200);
    const Held held = model.Hold(floor, -5, -5, 5, 5);
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, other, 1, spine));
    ASSERT_EQ(blends.size(), 1u) << opening;
    ExpectHeldBalls(blends[0], held, other, 1, spine);
    VekCrvParam ends[2];
    int orientation;
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    // The curve runs from (-5, -5) to (5, 5) and is sqrt(200) long, about 14.14. The blend has to
    // take in its full length for each opening.
    EXPECT_NEAR(ends[1] - ends[0], std::hypot(10, 10), 1e-6) << opening;
  }
}

// A face with a narrow step: each of its three parts holds a blend, however short it is.
TEST(HeldFillet, RunsOnEveryStretchBetweenKinks) {
  Model model;
  const double along[4] = {0, 49.5, 50.5, 100}, heights[4] = {0, 0, 0.3, 0.3};
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(along[i], 100 * j - 50, heights[i]);
  // The middle facet rises by 0.3 over a length of 1, and its neighbours are level. The knots at
  // 49.5 and 50.5 are kinks, at which a blend has to end. So three blends come out, the middle one
  // about 1 long.
  VekSurface* const steps =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 49.5, 50.5, 100}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
  VekSurface* const wall = model.Plane({0, 30, 0}, {1, 30, 0}, {0, 30, 1}, 0, 0, 100, 100);
  const Held held = model.Hold(steps, 0, 60, 100, 60);
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, wall, 1, held.edge));
  EXPECT_EQ(blends.size(), 3u);
  for (const BlendPiece& blend : blends) ExpectHeldBalls(blend, held, wall, 1, held.edge);
}

// Parallels of edges over imported patches have jogs, here of 0.05 in 800.
TEST(HeldFillet, IsWholeBesideASmallJog) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 1000, 50);
  VekSurface* const wall = model.factory->CreateCylinder(VekMathAxis({500, -5000, 0}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1}),
                                                         5000, -50, 50, -0.11, 0.11);
  VekMathSetOfPointsND params(1), points(2), first(2), second(2);
  // The line climbs by 0.0015 between x = 100 and 100.1, with a slope of 0.03 halfway, and is
  // straight from there on. Its slope is 0 at both ends of the jog, so that it has no kink at
  // which the blend might be cut.
  for (const auto& [x, y, slope] :
       {std::array{100., 15., 0.}, {100.05, 15.00075, 0.03}, {100.1, 15.0015, 0.}, {900., 15.0015, 0.}}) {
    const double point[] = {x, y}, along[] = {1, slope}, none[] = {0, 0};
    params.AddPoint(&x), points.AddPoint(point), first.AddPoint(along), second.AddPoint(none);
  }
  VekPCurve* const line = model.factory->CreatePSpline(params, points, first, second, 0, 1, floor);
  const Held held{line, VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(line),
                  1};
  // In these tests the first number from RunAndMeasure is compared with a count of blends and the
  // second with a length along the curve.
  EXPECT_EQ(RunAndMeasure(*model.Fill(held, wall), 2)[0], 1);
}

TEST(HeldChamfer, HasTheAngleOrDistanceAskedFor) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const walls[] = {
      model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100),
      model.Plane({0, 0, 0}, {0, 1, 0}, {1, 0, 1}, -100, -100, 100, 100),  // hangs over
      MakeSplineSurface(
          model.factory, [](double u, double v) { return VekMathPoint(3 * std::sin(5 * u) - 20 * v, 100 * u, 60 * v); },
          100, 60)};
  const Held held = model.Hold(floor, 20, 5, 10, 90);
  for (const int type : {VekHoldCurveChamferA1ToolType, VekHoldCurveChamferD2ToolType,
                         VekHoldCurveChamferGenericD2ToolType, VekHoldCurveChamferApproxD2ToolType})
    for (VekSurface* const wall : walls) {
      const double value = type == VekHoldCurveChamferA1ToolType ? 0.5 : 7;
      const std::vector<BlendPiece> blends = model.Blend(model.Chamfer(held, wall, 1, type, value));
      ASSERT_EQ(blends.size(), 1u) << type;
      ExpectHeldChamfer(blends[0], held, wall, 1, type, value);
      for (const VekGeometry* const border : blends[0].borders) EXPECT_NE(border, nullptr);
      int twist;
      VekCrvParam ends[2];
      int orientation;
      blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      blends[0].piece->TwistedSurface(ends[0], ends[1], 0, twist);
      EXPECT_EQ(twist, 0);
      // The curve goes from x = 20 to 10 and from y = 5 to 90. A chamfer that stopped early would
      // have its ends closer together than that.
      EXPECT_NEAR(held.edge->EvalPoint(ends[0]).DistanceTo(held.edge->EvalPoint(ends[1])), std::hypot(10, 85), 1e-6);
    }
}

// Its sections would lie on the wall.
TEST(HeldChamfer, IsNoneWhereTheCurveLiesOnTheSurface) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
  const Held held = model.Hold(floor, 0, 5, 0, 90);
  for (const int side : {1, -1})
    for (const int type : {VekHoldCurveChamferA1ToolType, VekHoldCurveChamferD2ToolType})
      EXPECT_TRUE(model.Blend(model.Chamfer(held, wall, side, type, 0.5)).empty()) << side << ", " << type;
}

// Below the middle of a ball one place of the line has sections all around. A copy of the ball is not quite round
// there.
TEST(HeldChamfer, DoesNotTurnRoundAPlace) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  // The ball touches the floor at the origin, in the middle of the curve. There the two tangent
  // planes coincide, so the line across which a section has to lie has no direction.
  const VekSurface* const ball =
      model.factory->CreateSphere(VekMathAxis({0, 0, 10}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 10);
  VekSurface* const copy =
      VekMathNurbsBipar(ball, nullptr, ball->GetToleranceObject()).ConvertToNurbsSurface(model.factory);
  const std::unique_ptr<VekConnect> blend =
      model.Chamfer(model.Hold(floor, -50, 0, 50, 0), copy, -1, VekHoldCurveChamferA1ToolType, 0.5);
  EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 0);
}

// Of two chamfers the narrower one is wanted. Both are whole wherever the pipe begins on which they arrive.
TEST(HeldChamfer, IsWholeBehindTheSeamOfItsSurface) {
  Model model;
  VekSurface* const post = model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                                                         30, -30, 40, 0, Vek2PI);
  // On a cylinder u is a length round it: 0.9 * pi * 30 is 162 degrees on the post. As u is the
  // same at both ends, the curve is a straight line along the post.
  const Held held = model.Hold(post, 0.9 * VekPI * 30, -23, 0.9 * VekPI * 30, 33);
  std::vector<double> lengths;
  for (const double seam : {0., 0.4, 2., 4.}) {
    // x and y turn together about the axis of the log. This moves the seam where u begins, but not
    // the shape, so the lengths must not depend on it.
    const VekMathVector x(0, std::cos(seam), std::sin(seam)), y(0, -std::sin(seam), std::cos(seam));
    VekSurface* const log =
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(-40, 0, -10), x, y, {1, 0, 0}), 30, 0, 80, 0, Vek2PI);
    lengths.push_back(RunAndMeasure(*model.Chamfer(held, log, -1, VekHoldCurveChamferApproxD2ToolType, 6), 2)[1]);
  }
  for (const double length : lengths) EXPECT_NEAR(length, lengths[0], 1e-2);
}

// The wide one is also made where the narrow ones leave a gap of a fifth of a length, whichever places a march passes.
TEST(HeldChamfer, FillsShortGapsOfNarrowerOnes) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekSurface* const ring = model.factory->CreateTorus(
      VekMathAxis(VekMathPoint(10, 0, 0), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 30, 0, Vek2PI, 10, 0, Vek2PI);
  for (int k = 0; k < 8; ++k) {
    // Other ends of the curve shift the places to which a march comes, while the ring and the gaps
    // stay where they are. The count has to be 5 for each of the eight shifts.
    const Held held = model.Hold(floor, -40 - 0.3 * k, 20, 40 + 0.1 * k, 20);
    const std::unique_ptr<VekConnect> blend = model.Chamfer(held, ring, -1, VekHoldCurveChamferApproxD2ToolType, 6);
    EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 5) << k;
  }
}

// The curve turns away from the wall: it is told where it runs more than 14 degrees askew of the line where both meet,
// and on a cylinder all of the blend is, when that is most of it.
TEST(HeldChamfer, OfABadShapeIsToldWhereItRunsAskew) {
  constexpr double kDegree = VekPI / 180;
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
  VekSurface* const cup = model.factory->CreateCylinder(
      VekMathAxis({60, 0, 20}, VekMathVector(-1, 0, 0), VekMathVector(0, 0, 1), VekMathVector(0, 1, 0)), 60, -100, 100,
      -0.8, 0.8);
  // An arc with the radius 100 around (-69, 0). At the angle t its tangent makes the angle t with
  // the y axis, along which floor and wall meet, so the curve runs askew by 8 degrees at its start
  // and by 32 at its end.
  VekPCurve* const bow =
      model.factory->CreatePCircle(100, floor->CreateParam(-69, 0), 8 * kDegree, 32 * kDegree, floor);
  const Held held{bow, VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(bow), 1};
  for (VekSurface* const support : {wall, cup})
    for (const bool isTold : {false, true}) {
      const int side = support == wall ? 1 : -1;
      VekChamferTool tool(model.newest, 7, 0, VekHoldCurveChamferD2ToolType);
      tool.SetBadShapeStaus(isTold);
      const std::vector<BlendPiece> blends = model.Blend(model.Create(held, support, side, tool));
      ASSERT_EQ(blends.size(), 1u) << side;
      VekCrvParam ends[2];
      int orientation;
      VekMathSetOfLongs kinds;
      VekMathSetOfPointsND zones(2);
      blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      // The bad shape is told when the tool was asked to with SetBadShapeStaus. Without that the
      // same chamfer must pass as a good one.
      ASSERT_EQ(blends[0].piece->TwistedSurface(ends[0], ends[1], 0, kinds, zones), isTold) << side;
      if (!isTold) continue;
      ASSERT_EQ(zones.GetNumberOfPoints(), 1) << side;
      for (const int end : {0, 1}) {
        // A zone is given by two parameters on the held curve, and the tangent there is turned
        // back into an angle. On the plane the zone begins at 14 degrees. On the cylinder it
        // begins with the curve itself at 8, because 18 of the 24 degrees lie beyond the limit.
        const VekMathVector way = held.edge->EvalFirstDeriv(held.edge->CreateParam(zones[0][end]));
        const double first = support == wall ? 14 : 8;
        EXPECT_NEAR(std::atan2(std::fabs(way[0]), std::fabs(way[1])) / kDegree, end ? 32 : first, 1e-3) << side;
      }
    }
}

TEST(HeldChamfer, CanBeReplayed) {
  CheckReplay("VekConnectCrvSur", [](bool isFirst) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
    // The angle is the one input that depends on isFirst; the scene is the same in both cases.
    model.Chamfer(model.Hold(floor, 20, -50, 5, 50), wall, 1, VekHoldCurveChamferA1ToolType, isFirst ? 0.5 : 0.6)
        ->Run();
  });
}

TEST(HeldFillet, NeedsACurveOnAFaceAndCirclesASpine) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
  const Held held = model.Hold(floor, 20, -50, 15, 50), other = model.Hold(floor, 30, -50, 15, 50);
  // The curve on the face has to belong to the edge: one from another line is refused, and so is
  // none at all. Both are found out when the blend is created.
  EXPECT_ANY_THROW(model.Fill({other.onFace, held.edge, 1}, wall));
  EXPECT_ANY_THROW(model.Fill({nullptr, held.edge, 1}, wall));
  VekCurve* const removed = model.factory->CreateLine(VekMathPoint(0, -50, 0), VekMathPoint(0, 50, 0));
  model.factory->Remove(removed);
  // A missing spine and one that has been removed from the factory have to be refused, at the
  // latest when the blend runs.
  for (VekCurve* const spine : {static_cast<VekCurve*>(nullptr), removed}) {
    VekHoldCurveCircleFilletTool tool(model.newest, spine);
    EXPECT_ANY_THROW(model.Create(held, wall, 1, tool)->Run());
  }
}

// A ring on the floor around a boss holds a quarter of a torus, whatever makes it.
TEST(HeldFillet, GoesRoundABoss) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const boss = model.factory->CreateCylinder(VekMathAxis(), 20, 0, 60, 0, Vek2PI);
  VekPCurve* const ring = model.factory->CreatePCircle(30, floor->CreateParam(0, 0), 0, Vek2PI, floor);
  const Held held{ring, VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(ring),
                  1};
  // The ring has the radius 30 and the boss 20, so the balls have the radius 10. A circle about
  // the same axis has the same planes whatever its size is, so that circles across it sweep the
  // same torus as the balls.
  VekCurve* const spine = model.factory->CreateCircle(25, VekMathPlane(), 0, Vek2PI);
  for (VekCurve* const across : {static_cast<VekCurve*>(nullptr), spine}) {
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, boss, 1, across));
    ASSERT_EQ(blends.size(), 1u);
    ExpectHeldBalls(blends[0], held, boss, 1, across);
    const auto* const torus = dynamic_cast<const VekTorus*>(blends[0].surface->GetBasicSurface());
    ASSERT_TRUE(torus);
    EXPECT_NEAR(torus->GetMinorRadius(), 10, 1e-6);
  }
}

// Across the edge the circle above the curve reaches it: (a^2 + h^2) / 2h at the distance a and the height h. Where the
// wall below the edge leans as the circle does there, the blend ends.
TEST(HeldFillet, ReachesAnEdge) {
  constexpr double kHeight = 8;
  const double lean = 0.8;  // of the wall away from the curve
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const wall = model.Plane({0, 0, kHeight}, {0, 1, kHeight}, {lean, 0, kHeight + 1}, -50, 0, 50, 20);
  VekPLine* const onWall = model.factory->CreatePLine(wall->CreateParam(-50, 0), wall->CreateParam(50, 0), wall);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(onWall);
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, -80, 10), VekMathPoint(0, 80, 10));
  // The curve comes from x = 20 down to 2 and so passes the place where the circle is tangent to
  // the wall. That is at 8 * (sqrt(1.64) - 0.8), about 3.845.
  const Held held = model.Hold(floor, 20, -45, 2, 45);
  const std::vector<BlendPiece> blends = model.Blend(model.Reach(held, edge, onWall, spine));
  ASSERT_FALSE(blends.empty());
  std::vector<double> reached;
  for (const BlendPiece& blend : blends) {
    VekCrvParam ends[2];
    int orientation, codes[2];
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    blend.piece->GetStartAndEndDiagnostic(codes[0], codes[1]);
    for (const VekGeometry* const border : blend.borders) EXPECT_NE(border, nullptr);
    for (int k = 0; k <= 20; ++k) {
      const VekCrvParam at = held.edge->CreateParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), k / 20.));
      const double a = held.edge->EvalPoint(at).GetX();
      double radius;
      blend.piece->GetFilletRadius(0, at, radius);
      // The centre is at the height r above the curve, and as far from the edge: a^2 + (r - h)^2 =
      // r^2. At a = 20 this gives 464 / 16 = 29.
      EXPECT_NEAR(radius, (a * a + kHeight * kHeight) / (2 * kHeight), 1e-3) << a;
      VekCrvParam onEdge;
      // The spine runs along y, so its planes meet the curve and the edge at the same y.
      blend.piece->Report(0, at, 1, onEdge);
      EXPECT_NEAR(edge->EvalPoint(onEdge).GetY(), held.edge->EvalPoint(at).GetY(), 1e-3);
    }
    // Ends with the code 16 are gathered as those where the wall becomes tangent. Ends at the end
    // of the curve must not be mixed in, since the condition below does not hold there.
    for (const int i : {0, 1})
      if (codes[i] == 16) reached.push_back(held.edge->EvalPoint(ends[i]).GetX());
  }
  // The radius to the edge is orthogonal to the wall: (a, r - h) * (lean, 1) = 0.
  ASSERT_FALSE(reached.empty());
  for (const double a : reached) {
    const double radius = (a * a + kHeight * kHeight) / (2 * kHeight);
    EXPECT_NEAR(a * lean + (radius - kHeight), 0, 1e-2);
  }
}

// Two walls meet at an edge and lean away from the curve, one a little more than the other. A blend ends where its
// circles are tangent to a wall, and the next one begins there: the middle one is as short as the walls are alike.
TEST(HeldFillet, ReachesAnEdgeBetweenTwoWalls) {
  constexpr double kHeight = 8, kLean = 0.8, kSlope = 0.2;  // of the curve towards the edge
  // Solves the condition of the test above for a. With the radius put in it reads a^2 + 2 *
  // kHeight * lean * a - kHeight^2 = 0, and the positive root is wanted.
  const auto findTangent = [](double lean) { return kHeight * (std::hypot(lean, 1) - lean); };  // away from the edge
  for (const double other : {0.802, 0.81, 0.9}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekPCurve* onWalls[2];
    for (const int k : {0, 1}) {
      VekSurface* const wall =
          model.Plane({0, 0, kHeight}, {0, 1, kHeight}, {k == 0 ? kLean : other, 0, kHeight + 1}, -50, 0, 50, 20);
      onWalls[k] = model.factory->CreatePLine(wall->CreateParam(-50, 0), wall->CreateParam(50, 0), wall);
    }
    VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateIntCurve(onWalls[0], onWalls[1]);
    const Held held = model.Hold(floor, 20, -45, 2, 45);
    const std::unique_ptr<VekConnect> blend =
        model.Reach(held, edge, onWalls[0],
                    model.factory->CreateLine(VekMathPoint(0, -80, 10), VekMathPoint(0, 80, 10)), onWalls[1]);
    // The curve passes one place of tangency for each wall and is cut at both. This leaves a blend
    // before them, one between them and one behind them.
    EXPECT_EQ(RunAndMeasure(*blend, 1)[0], 3) << other;
    double shortest = 1000;
    for (blend->Beginning(); blend->Next();) {
      VekCrvParam ends[2];
      int orientation;
      blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
      shortest = std::min(shortest, held.edge->EvalPoint(ends[0]).DistanceTo(held.edge->EvalPoint(ends[1])));
    }
    // The curve gets nearer by 0.2 for each unit of y, so a difference d in the distance is d *
    // sqrt(1 + 25) along the curve. For the leans 0.8 and 0.802 the distances are 3.845 and 3.839,
    // which leaves a blend of about 0.03.
    EXPECT_NEAR(shortest, (findTangent(kLean) - findTangent(other)) * std::hypot(1, 1 / kSlope), 1e-3) << other;
  }
}

// Straight edges whose faces lean otherwise for half a millimetre. An edge stands for the curve on one of its two
// faces, which need not be the one with the notch.
TEST(HeldFillet, EndsInANotchOfAFace) {
  constexpr double kAway = 20, kHeight = 10, kLean = 0.4;  // circles are tangent to walls that lean by 0.75
  const Notched notch = {.place = 84.3, .width = 0.5, .depth = 1};
  double balls[2];
  for (const int first : {0, 1}) {
    Model model;
    // The border v = 0 of a sheet with the notch, as an edge between that and a plane.
    const auto makeEdge = [&](VekSurface* sheet, VekPCurve*& onSheet) {
      const VekMathPoint start = sheet->EvalPoint(sheet->CreateParam(0, 0));
      VekSurface* const plane =
          model.Plane(start, start + VekMathVector(1, 0, 0), start + VekMathVector(0, 1, 0), 0, -50, 100, 50);
      onSheet = model.factory->CreatePLine(sheet->CreateParam(0, 0), sheet->CreateParam(100, 0), sheet);
      VekPCurve* curves[2] = {onSheet,
                              model.factory->CreatePLine(plane->CreateParam(0, 0), plane->CreateParam(100, 0), plane)};
      return VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
          ->CreateIntCurve(curves[first], curves[1 - first]);
    };
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(-10, 0, 10), VekMathPoint(110, 0, 10));

    Held inFloor = {nullptr, nullptr, 1};
    // makeEdge also sets inFloor.onFace, through its reference parameter. Both members of inFloor
    // are filled after this statement.
    inFloor.edge = makeEdge(
        notch.MakeSurface(model.factory, 2,
                          [](double x, double up, int row) { return VekMathPoint(x, 10 * row, 10 * row * up); }),
        inFloor.onFace);
    VekEdgeCurve* const above = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                    ->CreateMergedCurve(model.factory->CreateLine(VekMathPoint(-5, kAway, kHeight),
                                                                                  VekMathPoint(105, kAway, kHeight)));
    // The line from the curve to the edge rises by 10 in 20. Where the floor rises more steeply
    // than that, it hides the edge. The notch is 1 deep at its middle, so it is beyond 0.5 over
    // sqrt(1 - 0.5) of its width, which is 0.354 of 0.5.
    const double slope = kHeight / kAway, hidden = notch.width * std::sqrt(1 - slope);  // a parabola
    const std::vector<double> answer = RunAndMeasure(*model.Reach(inFloor, above, nullptr, spine), 1);
    EXPECT_NEAR(answer[1], 100 - hidden, 1e-2) << first;
    // Balls against a plane at y = 15 are counted for either order of the two faces. The counts
    // are compared behind the loop, as the order must not matter.
    balls[first] =
        RunAndMeasure(*model.Fill(inFloor, model.Plane({0, 15, 0}, {1, 15, 0}, {0, 15, 1}, -10, -99, 110, 99)), 1)[0];

    const Held held = model.Hold(model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -50, 110, 50), 0, 0, 100, 0);
    VekPCurve* onWall;
    VekEdgeCurve* const edge =
        makeEdge(notch.MakeSurface(model.factory, 2,
                                   [](double x, double out, int row) {
                                     return VekMathPoint(x, kAway + 10 * row * (kLean + out), kHeight + 10 * row);
                                   }),
                 onWall);
    // The wall leans by 0.4 and in the notch by up to 1.4, which is past 0.75. It passes that
    // value once on the way in and once on the way out, and these two places cut the blend in
    // three.
    EXPECT_EQ(RunAndMeasure(*model.Reach(held, edge, onWall, spine), 1)[0], 3) << first;
  }
  EXPECT_EQ(balls[0], balls[1]);
}

// Sections that open a little too far to be none, for a short way between places where they open equally far to both
// sides.
TEST(HeldFillet, FindsSectionsThatHardlyOpen) {
  constexpr double kLeast = 0.0087;
  Model model;
  VekBlendSides sides(VekBlendSide(model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(8, 0, 0))),
                      VekBlendSide(model.factory->CreateLine(VekMathPoint(0, 9, 5), VekMathPoint(8, 9, 5))));
  sides.Add(VekBlendSide(model.factory->CreateLine(VekMathPoint(0, 0, 9), VekMathPoint(8, 0, 9))));
  // The lowest value is at t = 1.5, where it is -1.25 * 0.0075, about -0.0094. It is beyond
  // -kLeast from t = 1.2 to 1.8, so a search that compares the values at whole numbers, 0.0075 or
  // -0.0075, sees too little everywhere.
  const auto eval = [](double t) { return 0.0075 * (1 - 3 * t + t * t); };  // alike at 0, 1, 2 and 3, but for the sign
  VekSectionsToEdge search(sides, {}, model.factory->GetToleranceObject(), [&](const double* x) {
    return VekSectionsToEdge::Limits{{1, 1}, {0, 0, eval(x[0])}, {0, 0, kLeast}};
  });
  VekMathIntervalND domain(3);
  for (const int k : {0, 1, 2}) domain.SetInterval(k, {0, 8});
  VekMathSetOfPointsND places(3);
  ASSERT_TRUE(search.FindAll(domain, places));
  bool isFound = false;
  // Places behind t = 3.05 open far enough too, but to the positive side. They do not count, as
  // the short stretch between 1 and 2 is what the search might miss.
  for (int k = 0; k < places.GetNumberOfPoints(); ++k) isFound = isFound || eval(places[k][0]) <= -kLeast;
  EXPECT_TRUE(isFound);
}

// Splines that run along the axis of a ring miss it by a little beside the place where they leave it. There planes
// across the ring say nothing, and no search may get lost; the rest has one blend.
TEST(HeldFillet, ReachesAnEdgeThatLeavesTheAxisOfItsSpine) {
  for (const bool leaves : {true, false}) {
    Model model;
    VekMathSetOfPointsND nodes(3);
    for (int k = 0; k <= 60; ++k) {
      // z falls from 40 to -20. The spline that leaves stays on the axis for its first half and
      // ends 50 off in x and in y. The other one goes to and fro between 0 and 1e-5 and has no
      // blend.
      const double t = k / 60., away = leaves ? 200 * std::pow(std::max(0., t - 0.5), 2) : k % 2 * 1e-5;
      const double node[] = {away, away, 40 - 60 * t};
      nodes.AddPoint(node);
    }
    VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                   ->CreateMergedCurve(model.factory->CreateSpline(nodes));
    const Held held = model.Hold(model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -99, -99, 99, 99), 20, -20, 20, 20);
    VekCurve* const ring = model.factory->CreateCircle(
        30, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
    // The flag serves as the expected count, 1 or 0.
    EXPECT_EQ(RunAndMeasure(*model.Reach(held, edge, nullptr, ring), 1)[0], leaves);
  }
}

// However near to the axis an edge is, it has a section in each plane that it turns through, be they few.
TEST(HeldFillet, ReachesAnEdgeThatTurnsCloselyRoundTheAxisOfItsSpine) {
  constexpr double kFrom = 0.3, kTurn = 0.02;
  for (const double away : {0.002, 0.007, 0.1}) {
    Model model;
    VekMathSetOfPointsND nodes(3);
    for (int k = 0; k <= 60; ++k) {
      // The edge turns by 0.02 about the z axis while it sinks from 40 to 10, and it keeps its
      // distance from the axis.
      const double angle = kFrom + kTurn * k / 60,
                   node[] = {away * std::cos(angle), away * std::sin(angle), 40 - k / 2.};
      nodes.AddPoint(node);
    }
    VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                   ->CreateMergedCurve(model.factory->CreateSpline(nodes));
    const Held held = model.Hold(model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -99, -99, 99, 99), 20, -20, 20, 20);
    VekCurve* const ring = model.factory->CreateCircle(
        300, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
    const auto measured = RunAndMeasure(*model.Reach(held, edge, nullptr, ring), 1);
    EXPECT_EQ(measured[0], 1) << away;
    // A plane across the ring holds the z axis and meets the line x = 20 at y = 20 * tan(angle).
    // The angles through which the edge turns, from 0.3 to 0.32, thus fix the length, about 0.44,
    // whatever the distance from the axis is.
    EXPECT_NEAR(measured[1], 20 * (std::tan(kFrom + kTurn) - std::tan(kFrom)), 0.01) << away;
  }
}

// Along a spine that waves, the sections to an edge are lost once in each wave.
TEST(HeldFillet, ReachesAnEdgeInEveryWave) {
  constexpr int kWaves = 160, kNodes = 12 * kWaves;
  constexpr double kLength = 1000;
  Model model;
  // Makes a spline along x with twelve nodes to a wave. sideways and up say how far it swings in y
  // and in z; with 0 it stays level in that direction.
  const auto make = [&](double y, double sideways, double z, double up) {
    VekMathSetOfPointsND nodes(3);
    for (int k = 0; k <= kNodes; ++k) {
      const double part = double(k) / kNodes, wave = std::sin(kWaves * Vek2PI * part);
      const double node[] = {kLength * part, y + sideways * wave, z + up * wave};
      nodes.AddPoint(node);
    }
    return model.factory->CreateSpline(nodes);
  };
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, kLength, 50);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(make(10, 0, 5, 3));
  const Held held = model.Hold(floor, 0, 0, kLength, 0);
  // The curve begins and ends inside a blend.
  EXPECT_EQ(RunAndMeasure(*model.Reach(held, edge, nullptr, make(0, 0.125, 20, 0)), 1)[0], kWaves + 1);
}

// An edge that runs aslant through the sections: few are enough.
TEST(HeldFillet, ReachesAnEdgeAslant) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
          ->CreateMergedCurve(model.factory->CreateLine(VekMathPoint(-15, -50, 8), VekMathPoint(5, 50, 14)));
  VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, -80, 10), VekMathPoint(0, 80, 10));
  const Held held = model.Hold(floor, 20, -45, 12, 45);
  const std::vector<BlendPiece> blends = model.Blend(model.Reach(held, edge, nullptr, spine));
  ASSERT_EQ(blends.size(), 1u);
  // A limit on the effort: with 20 points at most, the piece still has to be right to 1e-3 at the
  // places between them.
  EXPECT_LE(blends[0].piece->GetNumberOfPoints(), 20);
  for (int k = 0; k <= 20; ++k) {
    VekCrvParam at, onEdge;
    at.SetParam(k / 20., held.edge->GetLimits());
    blends[0].piece->Report(0, at, 1, onEdge);
    double radius;
    blends[0].piece->GetFilletRadius(0, at, radius);
    const VekMathPoint foot = held.edge->EvalPoint(at), end = edge->EvalPoint(onEdge);
    EXPECT_NEAR(end.GetY(), foot.GetY(), 1e-3);
    // The circle touches the floor at foot, so its centre is straight above that by the radius,
    // and the end on the edge has to be as far from the centre.
    EXPECT_NEAR(end.DistanceTo(foot + VekMathVector(0, 0, radius)), radius, 1e-3);
  }

  // A start can be moved to another place of each curve.
  const VekCurve* const curves[] = {held.edge, edge, spine};
  // One curve is put at 0.6 of its length, and the others start from their middles. The planes
  // across the spine are those of equal y, so the three places have to end at the y of the moved
  // one; for the edge that is y = 10.
  for (const int moved : {0, 1, 2}) {
    double start[3];
    VekCrvParam at;
    for (const int i : {0, 1, 2}) at.SetParam(0.5, curves[i]->GetLimits()), start[i] = at.GetParam();
    at.SetParam(0.6, curves[moved]->GetLimits());
    double param = at.GetParam();
    uchar isUnmoved = 1;
    ASSERT_TRUE(model.Reach(held, edge, nullptr, spine)->ReportInit(nullptr, moved, start, param, isUnmoved, nullptr));
    EXPECT_EQ(isUnmoved, 0);
    for (const int i : {0, 1, 2})
      EXPECT_NEAR(curves[i]->EvalPoint(curves[i]->CreateParam(start[i])).GetY(), curves[moved]->EvalPoint(at).GetY(),
                  1e-3)
          << i << " at " << moved;
  }
}

// Only the top of an upright ring lies above the floor, for a millimetre beside a long line.
TEST(HeldFillet, ReachesTheTopOfABuriedRing) {
  constexpr double kRadius = 1, kAway = 2, kDepth = 0.866;      // of its middle
  // The chord of a section rises by the height of the ring above the floor over kAway. An arc that
  // turns by half a degree has a chord at a quarter of one, which is pi / 720. This gives the
  // least height, to which kDepth is added as heights count from the middle of the ring.
  const double least = kDepth + kAway * std::tan(VekPI / 720);  // lower circles turn by less than half a degree
  for (const double x : {50., 50.3, 84.4}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -10, 100, 20);
    const VekMathPlane upright(VekMathPoint(x, kAway, -kDepth), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1));
    VekEdgeCurve* const ring = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                   ->CreateMergedCurve(model.factory->CreateCircle(kRadius, upright, 0, Vek2PI));
    const Held held = model.Hold(floor, 0, 0, 100, 0);
    const std::vector<double> answer = RunAndMeasure(*model.Reach(held, ring, nullptr, held.edge), 1);
    EXPECT_EQ(answer[0], 1) << x;
    // The part of the ring above that height is as wide as a chord: 2 * sqrt(1 - 0.8747^2), about
    // 0.97, on a line of 100.
    EXPECT_NEAR(answer[1], 2 * std::sqrt(kRadius * kRadius - least * least), 1e-3) << x;
  }
}

// A line below the middle of a ring: the circles reach both halves, which are equally near, however long the steps are.
TEST(HeldFillet, ReachesBothSidesOfARing) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekEdgeCurve* const ring =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
          ->CreateMergedCurve(model.factory->CreateCircle(
              5, VekMathPlane(VekMathPoint(0, 0, 8), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI));
  const Held held = model.Hold(floor, 0, -40, 0, 40);
  // The ring reaches from y = -5 to 5, and each of its halves holds a blend of the length 10
  // there. If one of the twins were dropped as a duplicate of the other, the sum would be 10.
  EXPECT_NEAR(RunAndMeasure(*model.Reach(held, ring, nullptr, held.edge), 1)[1], 20, 1e-3);
}

// A line that runs into the tube of an upright ring. It hardly moves while the circles get away from its wall, so that
// mirrored ones seem to differ there.
TEST(HeldFillet, GrowsOnBothSidesInATube) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  // The ring stands in the plane y = 0 with its middle 10 above the floor. The middle line of its
  // tube meets the floor at x = -17.3 and 17.3, from sqrt(400 - 100), and the held line runs into
  // the tube at both places.
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis({0, 0, 10}, {1, 0, 0}, {0, 0, -1}, {0, 1, 0}), 20, 0,
                                                      Vek2PI, 5, 0, Vek2PI);
  const Held held = model.Hold(floor, -25, 0, 25, 0);
  // Two places where the line is in the tube, with a blend on either side of the line, make 4.
  EXPECT_EQ(RunAndMeasure(*model.Fill(held, ring, -1, held.edge), 2)[0], 4);
}

// Where the edge sinks to the face, the circles become flat, and their centres run away. The blend goes on up to there,
// in either sense of its curve.
TEST(HeldFillet, ReachesAnEdgeUntilItIsFlat) {
  for (const unsigned seed : {130u, 222u, 247u}) {
    std::vector<double> measures[2];
    for (const bool isTurned : {false, true}) {
      Model model;
      // Both passes draw the same numbers from the same seed and so build the same scene. The
      // order of the draws below must not depend on isTurned, or the passes would differ in more
      // than the sense of the curve.
      RandomSurfaces random(model.factory, seed);
      VekSurface* const face = random.MakeAny();
      double low[2], high[2], ends[2][2];
      face->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      for (double* const end : ends)
        for (const int k : {0, 1}) end[k] = random.Number(low[k], high[k]);
      const VekMathPoint from = face->EvalPoint(face->CreateParam(ends[0][0], ends[0][1])),
                         to = face->EvalPoint(face->CreateParam(ends[1][0], ends[1][1]));
      const VekMathVector way = to - from, aside = random.Direction() * random.Number(5, 20),
                          turn = random.Direction() * random.Number(0, 5);
      // The edge is the chord of the curve, moved aside, turned a little and drawn out by a tenth
      // at either end. The spine is either this line too or the chord itself, drawn out by 0.3 at
      // either end.
      VekCurve* const line = model.factory->CreateLine(from + aside - way * 0.1, to + aside + turn + way * 0.1);
      const int side = random.Integer(0, 1) ? 1 : -1;
      VekCurve* const spine = random.Integer(0, 1) ? line : model.factory->CreateLine(from - way * 0.3, to + way * 0.3);
      const double *const start = ends[isTurned], *const end = ends[!isTurned];
      const Held held = model.Hold(face, start[0], start[1], end[0], end[1], side);
      VekEdgeCurve* const edge =
          VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(line);
      measures[isTurned] = RunAndMeasure(*model.Reach(held, edge, nullptr, spine), 2);
    }
    ASSERT_EQ(measures[0].size(), measures[1].size());
    for (size_t k = 0; k < measures[0].size(); ++k) EXPECT_NEAR(measures[0][k], measures[1][k], 0.02) << seed;
  }
}

// Across a bent curve sections belong to places that need not be the nearest ones.
TEST(HeldFillet, GrowsAcrossItsOwnCurve) {
  int grown = 0;
  for (const unsigned seed : {40u, 49u, 81u, 105u}) {
    Model model;
    RandomSurfaces random(model.factory, seed);
    const auto make = [&] { return random.MakeAny(); };
    VekSurface *const face = make(), *const surface = make();
    double u[2], v[2];
    face->GetLimits().GetExtremities(u[0], v[0], u[1], v[1]);
    const auto pick = [&](const double* range) { return random.Number(range[0], range[1]); };
    const double ends[4] = {pick(u), pick(v), pick(u), pick(v)};
    const int sides[2] = {random.Integer(0, 1) ? 1 : -1, random.Integer(0, 1) ? 1 : -1};
    const Held held = model.Hold(face, ends[0], ends[1], ends[2], ends[3], sides[0]);
    const std::unique_ptr<VekConnect> blend = model.Fill(held, surface, sides[1], held.edge);
    blend->Run();
    for (blend->Beginning(); blend->Next();) {
      VekCrvParam whole[2], part[2];
      int orientation = 0;
      blend->GetPiece()->GetSupportCurveLimits(whole[0], whole[1], orientation, 0);
      // Short pieces are passed over. Of the others the part from 0.4 to 0.6 is made, so that the
      // surface ends well inside the piece.
      if (whole[1] - whole[0] < 5) continue;
      part[0].SetParam(0.4, VekCrvLimits(whole[0], whole[1])), part[1].SetParam(0.6, VekCrvLimits(whole[0], whole[1]));
      VekSurface* made = nullptr;
      blend->GetPiece()->CreateSurface(made, orientation, part[0], part[1], 0, 0, nullptr);
      const VekSurParam from = made->GetMaxLimits().GetHigh();
      VekExtrapolSurface(model.factory, made, &from, VekExtrapolSurface::HighU, VekMathVector2D(1, 0), 0, model.newest,
                         VekExtrapolSurface::ParameterForm)
          .Run();
      // The surface was asked to grow by 1 in u at its high end, so its limit has to move by just
      // that.
      EXPECT_NEAR(made->GetMaxLimits().GetHigh().GetParamU(), from.GetParamU() + 1, 1e-6) << seed;
      ++grown;
    }
  }
  // Keeps the test from passing without a check: if the pieces were missing or too short, nothing
  // would have been grown.
  EXPECT_GE(grown, 4);
}

// Along a bow sections lean as their size changes. In its middle their centres run back alone: nothing folds.
TEST(HeldFillet, IsNotTwistedInTheMiddleOfABow) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, -10, -60, 80, 60);
  VekMathSetOfPointsND places(2);
  for (int x = -10; x <= 10; ++x) {
    // The bow is 14 away from the wall in its middle and 16 at both ends. The balls have this
    // distance as their radius, so their size falls and rises again along the curve.
    const double place[] = {double(x), 15 - std::cos(VekPI * x / 10)};
    places.AddPoint(place);
  }
  VekPCurve* const bow = model.factory->CreatePSpline(places, 0, 1, floor);
  const Held held{bow, VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(bow), 1};
  const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, wall));
  ASSERT_EQ(blends.size(), 1u);
  double last = -100;
  for (int k = 0; k <= 100; ++k) {
    VekSurParam middle;
    middle.SetParam(k / 100., 0.5, blends[0].surface->GetMaxLimits());
    const double x = blends[0].surface->EvalPoint(middle).GetX();
    // Follows the middles of the sections from one end of the surface to the other. If x stood
    // still or fell there, the surface would run back over itself.
    EXPECT_GT(x, last) << k;
    last = x;
  }
  VekCrvParam ends[2];
  int orientation;
  VekMathSetOfLongs kinds;
  VekMathSetOfPointsND zones(2);
  blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  EXPECT_FALSE(blends[0].piece->TwistedSurface(ends[0], ends[1], 0, kinds, zones));
}

// The lowest place of a ball faces the plate, so that the conditions of a held ball are met there for the whole curve.
TEST(HeldFillet, MissesNoStretchBesideAnImportedBall) {
  // The middle of the ball is 10 below the plate and its radius is 30, so it cuts the plate in a
  // circle whose radius has the square 900 - 100 = 800. The line x = 25 crosses this circle where
  // y^2 = 800 - 625 = 175.
  const double end = 40, crossing = std::sqrt(175);  // of the curve, and where the ball comes out of the plate
  for (const double turn : {0., 0.3, 1.}) {
    Model model;
    VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
    const VekMathVector x(std::cos(turn), std::sin(turn), 0), z(0, 0, 1);
    const VekSurface* const ball = model.factory->CreateSphere(VekMathAxis(VekMathPoint(0, 0, -10), x, z ^ x, z), 30);
    VekSurface* const imported =
        VekMathNurbsBipar(ball, nullptr, ball->GetToleranceObject()).ConvertToNurbsSurface(model.factory);
    for (const int faceSide : {1, -1})
      for (const int side : {1, -1}) {
        const Held held = model.Hold(plate, 25, -end, 25, end, faceSide);
        // With side 1 the blend takes the parts of the line outside the circle, 2 * (40 - 13.23) =
        // 53.5 long, and with side -1 the part inside, 26.5 long. The side of the plate and the
        // turn of the ball must change neither.
        EXPECT_NEAR(RunAndMeasure(*model.Fill(held, imported, side), 1)[1], 2 * (side > 0 ? end - crossing : crossing),
                    0.01)
            << turn << ", " << faceSide << ", " << side;
      }
  }
}

// An edge may come in short pieces, however large the balls are beside them.
TEST(HeldFillet, RunsOnShortCurves) {
  for (const double length : {0.02, 0.5})
    for (const double lean : {-0.5, 0., 3.}) {
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -100, length, 100);
      // The wall goes by lean in y for each unit in z, and it is just as wide as the curve is
      // long. The curve lies 10 away from its foot, which is 500 times the shorter of the two
      // lengths.
      VekSurface* const wall = model.Plane({0, 0, 0}, {0, lean, 1}, {1, 0, 0}, 0, 0, 100, length);
      VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(length, 0, 0));
      for (VekCurve* const across : {static_cast<VekCurve*>(nullptr), spine}) {
        const std::vector<double> answer =
            RunAndMeasure(*model.Fill(model.Hold(floor, 0, 10, length, 10), wall, 1, across), 2);
        EXPECT_EQ(answer[0], 1) << length << " " << lean;
        EXPECT_NEAR(answer[2], length, 1e-6) << length << " " << lean;
      }
    }
}

// The line on a floor waves more than the wall beside it, and lies behind it once in each wave.
TEST(HeldFillet, IsMadeInEveryWave) {
  constexpr int kWaves = 100;
  constexpr double kLength = 70 * kWaves;
  const auto wave = [](double u) { return std::sin(kWaves * Vek2PI * u); };
  Model model;
  const auto make = [&](const std::function<VekMathPoint(double, double)>& f) {
    return MakeSplineSurface(model.factory, f, kLength, 20, 8 * kWaves + 1, 4);
  };
  VekSurface* const wall = make([&](double u, double v) { return VekMathPoint(kLength * u, wave(u), 25 * v - 5); });
  VekSurface* const floor =
      make([&](double u, double v) { return VekMathPoint(kLength * u, -10 + v * (12.2 + 2 * wave(u)), 0); });
  // At v = 17 / 20 the floor is at y = 0.37 + 1.7 * wave, while the wall is at y = wave. The line
  // lies behind the wall where 0.37 + 0.7 * wave is negative, which is a short stretch around the
  // lowest place of each wave.
  const Held held = model.Hold(floor, 0, 17, kLength, 17);
  const std::unique_ptr<VekConnect> ball = model.Fill(held, wall, -1),
                                    chamfer = model.Chamfer(held, wall, -1, VekHoldCurveChamferGenericD2ToolType, 6);
  for (VekConnect* const blend : {ball.get(), chamfer.get()}) {
    ASSERT_EQ(blend->Run(), 0);
    EXPECT_EQ(RunAndMeasure(*blend, 1)[0], kWaves + 1);  // the line begins and ends inside a blend
  }
}

// A line runs behind a wall, but for a notch of 1 mm in either of them.
TEST(HeldFillet, IsMadeInAShortNotch) {
  constexpr double kBehind = 0.05, kDepth = 0.15;
  for (const bool isInWall : {false, true}) {
    Model model;
    VekMathSetOfPointsND params(1), places(3), first(3), second(3);
    // The notch is 1 wide around x = 61.5 and level at its nodes. It goes into the line or, with
    // the other sign, into the wall. In both cases the line is in front of the wall where the
    // notch is deeper than kBehind.
    for (const auto& [x, depth] : {std::array{0., 0.}, {61., 0.}, {61.5, kDepth}, {62., 0.}, {100., 0.}}) {
      const double place[] = {x, isInWall ? -depth : depth - kBehind, 0}, along[] = {1, 0, 0}, none[] = {0, 0, 0};
      params.AddPoint(&x), places.AddPoint(place), first.AddPoint(along), second.AddPoint(none);
    }
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -10, 100, 10);
    VekSurface* wall = model.Plane({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 0, 0, 10, 100);
    // This straight line is used when the wall has the notch. Otherwise the curve and its edge are
    // both replaced below, since they have to describe the same points.
    Held held = model.Hold(floor, 0, -kBehind, 100, -kBehind);
    if (isInWall) {
      VekCurve* const profile = model.factory->CreateSpline(params, places, first, second);
      // Draws the profile up along z from 0 to 10, so that its notch becomes a groove through the
      // full height of the wall.
      wall = model.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 10);
    } else {
      held.onFace = model.factory->CreatePSpline(params, places, first, second, 0, 1, floor);
      held.edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(held.onFace);
    }
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
    for (VekCurve* const across : {static_cast<VekCurve*>(nullptr), spine}) {
      const std::vector<double> answer = RunAndMeasure(*model.Fill(held, wall, isInWall ? -1 : 1, across), 1);
      EXPECT_EQ(answer[0], 1) << "notch in the wall: " << isInWall
                              << ", circles across a spine: " << (across != nullptr);
      // The notch is deeper than 0.05, a third of its depth, over about 0.6 of its width of 1.
      EXPECT_NEAR(answer[1], 0.6, 0.05);
    }
  }
}

// Planes across a long line meet a thin post beside it only for a short stretch, in which no arc or patch ends.
TEST(HeldFillet, IsMadeBesideAThinPost) {
  constexpr double kRadius = 1, kAway = 10;
  for (const double x : {50., 50.3, 84.4}) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -10, 100, 20);
    VekSurface* const post = model.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(x, kAway, 0), VekMathVector(0, 1, 0), VekMathVector(-1, 0, 0), VekMathVector(0, 0, 1)),
        kRadius, -5, 30, 0, Vek2PI);
    const Held held = model.Hold(floor, 0, 0, 100, 0);
    const std::vector<BlendPiece> blends = model.Blend(model.Fill(held, post, 1, held.edge));
    ASSERT_EQ(blends.size(), 1u) << x;
    ExpectHeldBalls(blends[0], held, post, 1, held.edge);
    VekCrvParam ends[2];
    int orientation;
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    // Planes across the line meet the post while they are within kRadius of its axis. The blend is
    // thus 2 long on a line of 100.
    EXPECT_NEAR(held.edge->EvalPoint(ends[0]).DistanceTo(held.edge->EvalPoint(ends[1])), 2 * kRadius, 1e-3) << x;
  }
}

// At every place of the curve where a search from random places finds a section, there is one that is as narrow: of
// several the narrowest is wanted.
TEST(HeldFillet, MissesNoSection) {
  int found = 0;
  for (unsigned seed = 0; seed < 40; ++seed) {
    Model model;
    RandomSurfaces random(model.factory, seed);
    const auto make = [&] { return random.MakeAny(); };
    VekSurface *const face = make(), *const surface = make();
    double u[2], v[2], low[2], high[2];
    face->GetLimits().GetExtremities(u[0], v[0], u[1], v[1]);
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    const auto pick = [&](const double* range) { return random.Number(range[0], range[1]); };
    const double ends[4] = {pick(u), pick(v), pick(u), pick(v)};
    const Held held = model.Hold(face, ends[0], ends[1], ends[2], ends[3], random.Integer(0, 1) ? 1 : -1);
    const int side = random.Integer(0, 1) ? 1 : -1;
    // A chamfer, a ball, or circles across the curve itself.
    for (const double setback : {15., 0., -1.}) {
      // A positive setback asks for a chamfer with that distance, 0 for a ball and a negative one
      // for circles across the curve. The branches below use the same code.
      const bool isAcross = setback < 0;
      const std::unique_ptr<VekConnect> blend =
          setback > 0 ? model.Chamfer(held, surface, side, VekHoldCurveChamferGenericD2ToolType, setback)
                      : model.Fill(held, surface, side, isAcross ? held.edge : nullptr);
      blend->Run();
      VekMathPoint contacts[2];
      VekMathVector normals[2], along;
      // Sets contacts, normals and along for one place: the parameter of the curve, u and v. It
      // returns false where no section can be judged, that is where the surface has no normal or
      // the normals are so nearly parallel that their cross product is 0.02 or less.
      const auto eval = [&](const double* x) {
        const VekCrvParam on = held.edge->CreateParam(x[0]);
        const VekSurParam at = surface->CreateParam(x[1], x[2]);
        contacts[0] = held.edge->EvalPoint(on), contacts[1] = surface->EvalPoint(at);
        normals[0] = held.EvalNormal(on);
        if (!surface->EvalNormal(at, normals[1])) return false;
        normals[1] = normals[1] * side;
        along = held.edge->EvalFirstDeriv(on);
        if (setback == 0) {  // the way of the ball, with the radius that it has here
          constexpr double kStep = 1e-3;
          const VekMathVector way = contacts[1] - contacts[0];
          // The ball touches the face at the first contact and passes through the second: |way - r
          // * n|^2 = r^2 gives r = way^2 / (2 * way * n). With r held fixed, its centre moves as
          // the contact does, plus r times the change of the normal, which is taken as a
          // difference over kStep.
          const double radius = way.SquareNorm() / (2 * (way * normals[0]));
          along += (held.EvalNormal(held.edge->CreateParam(x[0] + kStep)) - normals[0]) * (radius / kStep);
        }
        along.Normalize();
        if (isAcross) {
          // The circle lies in the plane across the curve, so the share of the normal along the
          // curve is taken off. If less than 0.02 is left, the surface is nearly parallel to that
          // plane and gives no direction to touch it.
          normals[1] -= along * (normals[1] * along);
          if (normals[1].Norm() < 0.02) return false;
          normals[1].Normalize();
        }
        return (normals[0] ^ normals[1]).Norm() > 0.02;
      };
      const auto isSection = [&](const double* x, double* f) {
        if (!eval(x)) return false;
        const VekMathVector way = contacts[1] - contacts[0], line = normals[0] ^ normals[1];
        // For a ball or circle way is r * (n0 - n1), which is orthogonal to n0 + n1 as both have
        // length 1. For a chamfer the height above the face has to be the setback times the sine
        // between the planes. The next line puts both contacts into one section.
        f[0] = setback > 0 ? way * normals[0] - setback * line.Norm() : way * (normals[0] + normals[1]);
        f[1] = isAcross ? way * along : way * line / line.Norm();
        return true;
      };
      const VekCrvLimits on = held.edge->GetLimits();
      const std::vector<std::array<double, 2>> box = {
          {on.GetLowParam(), on.GetHighParam()}, {low[0], high[0]}, {low[1], high[1]}};
      for (const std::vector<double>& x : SolveFromRandomPlaces(box, 100, isSection)) {
        // The search leaves contacts and normals at whatever place it tried last, so they are set
        // anew for the solution that is looked at.
        eval(x.data());
        const VekMathVector way = contacts[1] - contacts[0];
        // On the other side of a support; or along the curve instead of across.
        if (way * normals[0] < 0.05 || way * normals[1] > -0.05 || std::fabs((normals[0] ^ normals[1]) * along) < 0.02)
          continue;
        ++found;
        bool isThere = false;
        for (blend->Beginning(); blend->Next() && !isThere;) {
          const VekConnectPieceCx2& piece = *blend->GetPiece();
          VekCrvParam range[2], onGuide;
          int orientation;
          piece.GetSupportCurveLimits(range[0], range[1], orientation, 0);
          // A piece that does not reach this place of the curve says nothing about it.
          if (x[0] < range[0].GetParam() || x[0] > range[1].GetParam()) continue;
          piece.Report(0, held.edge->CreateParam(x[0]), 1, onGuide);
          // The section of the piece may differ from the one that was found, but must not be more
          // than 0.01 wider. A piece without a guide on the surface cannot be measured and is
          // accepted.
          isThere =
              !piece.GetGuide(1) || piece.GetGuide(1)->EvalPoint(onGuide).DistanceTo(contacts[0]) <= way.Norm() + 1e-2;
        }
        EXPECT_TRUE(isThere) << seed << ", setback " << setback << ": " << x[0] << ", " << x[1] << ", " << x[2];
      }
    }
  }
  // Keeps the test from passing for want of sections to compare.
  EXPECT_GT(found, 50);
}

// A ring held around the top of a bar: the supports become parallel there, and the balls infinite, within a few steps.
TEST(HeldFillet, EndsWhereItsSupportsAreHalfADegreeApart) {
  Model m;
  VekSurface* const post = MakePipe(m.factory, VekMathAxis({10, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 10, 40);
  VekSurface* const log =
      m.factory->CreateCylinder(VekMathAxis({-40, 0, 0}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 10, 0, 80, 0, 2 * VekPI);
  const double turn = 20 * VekPI;
  // A full turn round the post is 20 * pi long. The curve goes round it at the height 28, from a
  // tenth to nine tenths of a turn.
  const std::unique_ptr<VekConnect> blend = m.Fill(m.Hold(post, 0.1 * turn, 28, 0.9 * turn, 28), log);
  ASSERT_EQ(blend->Run(), 0);
  int found = 0;
  for (blend->Beginning(); blend->Next();) {
    VekCrvParam ends[2];
    int orientation;
    blend->GetPiece()->GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
    for (const VekCrvParam& end : ends) {
      const double height = blend->GetPiece()->GetGuide(1)->EvalPoint(end).GetZ();
      if (std::fabs(height) > 1) continue;
      // At the height z on the log its normal is tilted by asin(z / 10) against the level normals
      // of the post. Half a degree is pi / 360, so the blends end 0.087 above or below the middle
      // of the log. The count found makes sure that such ends were met at all.
      EXPECT_NEAR(std::fabs(height), 10 * std::sin(VekPI / 360), 1e-5);
      ++found;
    }
  }
  EXPECT_GE(found, 2);
}

// The line passes over the top of the ring where it ends: there the ball turns half round, but hardly sooner or later.
TEST(HeldFillet, EndsAtOnePlaceAtAnyScale) {
  std::vector<double> expected;
  for (const double s : {1., 1000.}) {
    Model m(s);
    VekSurface* const floor =
        m.Plane({}, VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -50 * s, -50 * s, 50 * s, 50 * s);
    VekSurface* const ring = m.factory->CreateTorus(VekMathAxis({0, 0, -5 * s}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
                                                    20 * s, 0, 2 * VekPI, 10 * s, 0, 2 * VekPI);
    std::vector<double> told = RunAndMeasure(*m.Fill(m.Hold(floor, -40 * s, 20 * s, 40 * s, 20 * s), ring, -1), 2);
    ASSERT_GT(told[0], 0);
    // The lengths are divided by the scale, but not the count in told[0]. The first pass sets what
    // is expected, so the comparison tells something in the second pass.
    for (size_t k = 1; k < told.size(); ++k) told[k] /= s;
    if (expected.empty()) expected = told;
    ASSERT_EQ(told.size(), expected.size());
    for (size_t k = 0; k < told.size(); ++k) EXPECT_NEAR(told[k], expected[k], 1e-5) << k;
  }
}

// Curves on surfaces that touch, coincide or stand upright on each other hold the same blends wherever the part stands.
TEST(HeldFillet, IsTheSameInAnAlignedPart) {
  const AlignedModels models;
  VekHoldCurveFilletTool tool(models.newest);
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const std::vector<std::string> faults = models.Compare(
      &AlignedPart::curves, &AlignedPart::surfaces, 1e-2,
      [&](const AlignedPart& part, VekCurve* curve, VekSurface* surface) {
        std::vector<double> answers;
        // Pairs with a curve other than these two return an empty list before a blend is made.
        if (std::none_of(part.curves.begin(), part.curves.end(), [&](const auto& named) {
              return named.is == curve &&
                     (named.name == "middle line of the plate" || named.name == "border of the ring");
            }))
          return answers;
        auto* const line = dynamic_cast<VekPCurve*>(curve);
        VekEdgeCurve* const edge =
            VekGeoFactoryProtected::GetFactoryProtectedInterface(models.factory)->CreateMergedCurve(line);
        // Each side adds its count of blends and the sum of the distances between their ends. Both
        // are added even when there is no blend, so that the lists have the same length.
        for (const int side : {1, -1}) {
          const std::unique_ptr<VekConnect> blend(
              CreateConnect(models.factory, models.newest, edge, line, 1, surface, side, itf, VekSkillUnrun));
          blend->Run();
          double length = 0;
          for (blend->Beginning(); blend->Next();) {
            VekCrvParam on[2];
            int orientation;
            blend->GetPiece()->GetSupportCurveLimits(on[0], on[1], orientation, 0);
            length += edge->EvalPoint(on[0]).DistanceTo(edge->EvalPoint(on[1]));
          }
          answers.push_back(blend->GetNumberOfResults()), answers.push_back(length);
        }
        return answers;
      });
  // The lambda hands the interface to each blend that it makes, so the reference is given back
  // after Compare has returned.
  itf->Release();
  for (const std::string& fault : faults) ADD_FAILURE() << fault;
}

// Across the middle of a rounding stand mirrored chamfers. Steps that differ between their marches make none the wider.
TEST(HeldChamfer, HasItsMirrorImage) {
  const AlignedModels models;
  VekChamferTool tool(models.newest, 5, 0, VekHoldCurveChamferD2ToolType);
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  for (const AlignedPart* const part : {&models.drawn, &models.turned}) {
    // The name has to exist among the surfaces of the part, since the result of the search is used
    // directly.
    const auto find = [&](const char* name) {
      return std::find_if(part->surfaces.begin(), part->surfaces.end(), [&](const auto& s) { return s.name == name; })
          ->is;
    };
    VekSurface* const rounding = find("rounding");
    VekSurParam ends[2];
    // The line runs from one end of the rounding to the other, halfway across it. It is the place
    // where the mirrored chamfers are equally wide, so neither may be dropped in favour of the
    // other.
    for (const int i : {0, 1}) ends[i].SetParam(0.5, i, rounding->GetLimits());
    VekPCurve* const line = models.factory->CreatePLine(ends[0], ends[1], rounding);
    VekEdgeCurve* const edge =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(models.factory)->CreateMergedCurve(line);
    const std::unique_ptr<VekConnect> blend(
        CreateConnect(models.factory, models.newest, edge, line, -1, find("ring"), 1, itf, VekSkillUnrun));
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 2);
  }
  itf->Release();
}

// Two tracks change places in the short gap that narrower ones leave. A scene that is its own mirror image has blends
// that are, too, wherever the march put their points.
TEST(HeldFillet, ComesInPairsOnBothSidesOfAMirror) {
  Model model;
  const double slope = std::sqrt(0.5);
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}),
                                                         10, -30, 30, 0, Vek2PI);
  VekSurface* const branch = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(), {slope, 0, -slope}, {0, 1, 0}, {slope, 0, slope}), 5, 0, 40, 0, Vek2PI);
  double low[2], high[2];
  pipe->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // Three quarters of the way from -30 to 30 is 15 along the pipe. The curve is the full circle
  // there, and it is also the spine of its own blend.
  const double at = std::lerp(low[1], high[1], 0.75);
  const Held ring = model.Hold(pipe, low[0], at, high[0], at);
  std::vector<double> ends;
  for (const BlendPiece& blend : model.Blend(model.Fill(ring, branch, -1, ring.edge))) {
    VekCrvParam on[2];
    int orientation;
    blend.piece->GetSupportCurveLimits(on[0], on[1], orientation, 0);
    for (const VekCrvParam& end : on) ends.push_back(blend.piece->GetGuide(0)->EvalPoint(end).GetY());
  }
  std::sort(ends.begin(), ends.end());
  // Four blends with two ends each. The scene is its own image when y changes its sign, so in
  // sorted order the first end has to be the negative of the last, the second that of the last but
  // one, and so on.
  ASSERT_EQ(ends.size(), 8);
  for (size_t k = 0; k < 4; ++k) EXPECT_NEAR(ends[k], -ends[7 - k], 1e-3);
}

// Below a vault over its own curve all of them come in pairs, of which the narrowest change along the curve.
TEST(HeldFillet, IsMadeInTheMiddleOfAVault) {
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -40, -40, 40, 40);
  VekSurface* const vault = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 80 * u - 40, y = 80 * v - 40, wave = 3 * std::sin(y / 4);
        // The height is even in x, so the vault is its own mirror image about the plane x = 0. The
        // waves along y shift weight from one cosine to the other, which changes which of its
        // humps is nearest.
        return VekMathPoint(x, y, 20 + (4 + wave) * std::cos(x / 5) + (4 - wave) * std::cos(x / 3) + 0.02 * x * x);
      },
      80, 80, 40, 40);
  // On the middle line a section and its mirror image are equally narrow, and both are kept. Moved
  // aside by 0.01, the line has one of the two a little narrower, which wins alone. So the count
  // and the length are halved.
  const std::vector<double> middle = RunAndMeasure(*model.Fill(model.Hold(floor, 0, -40, 0, 40), vault, -1), 1),
                            beside = RunAndMeasure(*model.Fill(model.Hold(floor, 0.01, -40, 0.01, 40), vault, -1), 1);
  EXPECT_EQ(middle[0], 2 * beside[0]);
  EXPECT_NEAR(middle[1], 2 * beside[1], 0.1);
}

// Below waves some lie between two places of the curve, and some only a few resolutions clear of the waves.
TEST(HeldChamfer, IsFoundHoweverShortAndFlat) {
  const struct {
    // waves and phases shape the surface below, which swings by 4 about height. from and to are
    // the ends of the curve, and chamfers is the count that is expected. In the last two scenes
    // height is less than 4, so the waves dip below the floor.
    double waves[2], phases[2], height, from[2], to[2];
    int side, chamfers;
  } scenes[] = {{{14, 11}, {31.2, 20.8}, 5.08, {-40, 10}, {40, 10}, -1, 9},
                {{30, 25}, {11.7, 7.8}, 3.78, {-2.2, 10}, {3, 12}, 1, 2},
                {{30, 25}, {12.3, 8.2}, 3.82, {-1.8, 10}, {3, 12}, 1, 1}};
  for (const auto& scene : scenes)
    for (const double unit : {100., 0.1}) {  // what the parameters of the waves reach to
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
      // The unit stretches the parameters but not the shape. The count must be the same for both,
      // so steps and tolerances of a search have to be measured in space.
      VekSurface* const waves = MakeSplineSurface(
          model.factory,
          [&](double u, double v) {
            return VekMathPoint(100 * u - 50, 100 * v - 50,
                                scene.height + 4 * std::sin(scene.waves[0] * u + scene.phases[0]) *
                                                   std::cos(scene.waves[1] * v + scene.phases[1]));
          },
          unit, unit);
      const Held held = model.Hold(floor, scene.from[0], scene.from[1], scene.to[0], scene.to[1]);
      const std::unique_ptr<VekConnect> blend =
          model.Chamfer(held, waves, scene.side, VekHoldCurveChamferA1ToolType, 0.7);
      EXPECT_EQ(RunAndMeasure(*blend, 2)[0], scene.chamfers) << unit;
    }
}

// The wide one is the narrowest only where the others end, which on a small part is a few resolutions away.
TEST(HeldChamfer, HasTheSamePiecesOnASmallPart) {
  const double slope = std::sqrt(0.5);
  // The sizes shrink to a tenth, but the model is not given the scale, unlike in
  // EndsAtOnePlaceAtAnyScale. Its resolution thus stays the same and becomes ten times as large
  // beside the part.
  for (const double s : {1., 0.1}) {
    Model model;
    VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}),
                                                           10 * s, -30 * s, 30 * s, 0, Vek2PI);
    VekSurface* const branch = model.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(), {slope, 0, -slope}, {0, 1, 0}, {slope, 0, slope}), 5 * s, 0, 40 * s, 0, Vek2PI);
    double low[2], high[2];
    pipe->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    const double at = std::lerp(low[1], high[1], 0.8);
    const Held ring = model.Hold(pipe, low[0], at, high[0], at);
    EXPECT_EQ(RunAndMeasure(*model.Chamfer(ring, branch, -1, VekHoldCurveChamferGenericD2ToolType, 6 * s), 2)[0], 5);
  }
}

// The floor lies in the plane of two of the sections, and all of them meet its edges in one place: nearly everything
// there seems a start, and none is. Counted are the steps of the search, each for 32.
TEST(HeldFillet, IsSoonGivenUpWhereEverySectionMeetsABorder) {
  // Static, so that the callback below can count without a capture. It is set back to 0 before
  // each run.
  static int steps;
  Model model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(VekMathPoint(), {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 20,
                                                      0, Vek2PI, 5, 0, Vek2PI);
  double low[2], high[2];
  ring->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const double at = std::lerp(low[0], high[0], 0.3);
  for (const int faceSide : {1, -1})
    for (const int side : {1, -1}) {
      // The curve is the small circle of the tube at 0.3 of a turn, and also the spine. The planes
      // across it share the axis of that circle, which lies in the plane of the floor. So each of
      // them meets the borders of the floor where this one line does.
      const Held held = model.Hold(ring, at, low[1], at, high[1], faceSide);
      const std::unique_ptr<VekConnect> blend = model.Fill(held, floor, side, held.edge);
      steps = 0;
      const VekMathInterruption count([](int, int) -> unsigned char { return ++steps, 0; });
      EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 0);
      EXPECT_LT(steps, 10000) << faceSide << ", " << side;
    }
}

TEST(HeldFillet, CanBeReplayed) {
  for (const bool hasSpine : {false, true})
    CheckReplay("VekConnectCrvSur", [hasSpine](bool isFirst) {
      Model model;
      VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
      VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
      VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, -80, 10), VekMathPoint(20, 80, 5));
      const Held held = model.Hold(floor, 20, -50, 5, 50);
      const std::unique_ptr<VekConnect> blend = model.Fill(held, wall, 1, hasSpine ? spine : nullptr);
      // Cuts a support to a part of its curve that starts at 0.3 and ends at 0.6 or 0.7, as
      // isFirst says. The spine, support 2, can be limited where the blend has one.
      const auto limit = [&](int support, const VekCurve* curve) {
        VekCrvParam ends[2];
        ends[0].SetParam(0.3, curve->GetLimits()), ends[1].SetParam(isFirst ? 0.6 : 0.7, curve->GetLimits());
        blend->SetSupportLimits(support, VekCrvLimits(ends[0], ends[1]));
      };
      limit(0, held.edge);
      if (hasSpine) limit(2, spine);
      blend->Run();
    });
}

TEST(HeldFillet, CanBeReplayedAtAnEdge) {
  CheckReplay("VekConnectCrvCrv", [](bool isFirst) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekSurface* const wall = model.Plane({0, 0, 8}, {0, 1, 8}, {0, 0, 9}, -50, 0, 50, 20);
    const Held edge = model.Hold(wall, -50, 0, 50, 0);
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, -80, 10), VekMathPoint(0, 80, 10));
    // The end of the curve, at x = 12 or 13, is the one input that depends on isFirst.
    model.Reach(model.Hold(floor, 20, -45, isFirst ? 12 : 13, 45), edge.edge, edge.onFace, spine)->Run();
  });
}

TEST(HeldFillet, ItsStartsCanBeReplayed) {
  CheckReplay("VekConnectReportInitCrvSur", [](bool isFirst) {
    Model model;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
    VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100, -100, 100, 100);
    VekCurve* const spine = model.factory->CreateLine(VekMathPoint(0, -80, 10), VekMathPoint(20, 80, 5));
    const std::unique_ptr<VekConnect> blend = model.Fill(model.Hold(floor, 20, -50, 5, 50), wall, 1, spine);
    // start holds the parameter of the curve, u, v and the parameter of the spine. param is the
    // place wanted on support 0: 50 agrees with start[0], while 60 asks for another place.
    double start[4] = {50, 3, 12, 80}, param = isFirst ? 50 : 60;
    uchar isUnmoved;
    EXPECT_TRUE(blend->ReportInit(nullptr, 0, start, param, isUnmoved, nullptr));
  });
}

// Beside the tips of a ring its sections get as small as points, and the arcs nearly straight. They end at half a
// degree.
TEST(HeldFillet, CirclesEndWhereTheyAreNearlyStraight) {
  // An arc that touches the floor has a chord at half the angle by which it turns, hence a quarter
  // of a degree where the arc turns by half a degree.
  constexpr double kEnd = 0.25 * VekPI / 180;  // between the chord of such an arc and the floor
  for (const double turn : {0., 0.8}) {
    Model model;
    const double c = std::cos(turn), s = std::sin(turn);
    // Three orthogonal vectors of length 1. For turn = 0 the first is the x axis, while the others
    // lean against y and z in the proportion 0.6 to 0.8. The floor is thus never level, and
    // results that rest on the axes of the coordinates would show.
    const VekMathVector x(c, 0.6 * s, 0.8 * s), y(-s, 0.6 * c, 0.8 * c), z = x ^ y;
    const VekMathPoint centre;
    VekSurface* const floor = model.Plane(centre, centre + x, centre + y, -50, -50, 50, 50);
    VekSurface* const ring =
        model.factory->CreateTorus(VekMathAxis(centre + x * 10, x, y, z), 30, 0, Vek2PI, 10, 0, Vek2PI);
    const Held held = model.Hold(floor, -40, 20, 40, 20);
    int straight = 0;
    for (const BlendPiece& blend : model.Blend(model.Fill(held, ring, 1, held.edge))) {
      const auto* const border = dynamic_cast<const VekCurve*>(blend.borders[1]);
      ASSERT_TRUE(border);
      for (const VekCrvParam& end : {border->GetStartLimit(), border->GetEndLimit()}) {
        const VekMathVector place = border->EvalPoint(end) - centre;
        // The curve lies at 20 along y in the floor. The height of the end above the floor,
        // divided by its distance from the curve, is the slope of the chord of the last arc.
        const double slope = place * z / (20 - place * y);
        // Ends with clearly steeper arcs come about for another reason and are passed over. So are
        // those less than 1 away from the curve or behind it, where the quotient would say little.
        if (std::fabs(slope) > 2 * kEnd || 20 - place * y < 1) continue;
        EXPECT_NEAR(slope, std::tan(kEnd), 1e-6) << turn;
        ++straight;
      }
    }
    // Makes sure that the ends meant here were found, three for either turn; without it the loop
    // could pass without a comparison.
    EXPECT_EQ(straight, 3);
  }
}
