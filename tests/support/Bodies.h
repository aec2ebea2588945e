/*
 * Builds bordered faces for tests: whole surfaces, caps cut off a ball, and a tube with a hole. A
 * face has loops of curves with the side it lies on, and tells where the matter is. Around borders
 * a surface along its own limits, so edges may run along seams, while CutOff takes them from an
 * intersection with a plane that is computed there and then. MakeCaps and MakeTube put such faces
 * together.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <numeric>
#include <utility>
#include <vector>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

inline const VekMathAxis kTilted(VekMathPoint(300, -200, 50), VekMathVector(2, 1, 2), VekMathVector(-2, 2, 1),
                                 VekMathVector(-1, -2, 2));

// With side 1 the face lies to the left of the curve in the parameter plane, with 0 to the right.
struct Edge {
  VekPCurve* curve;
  short side;
};

struct Face {
  VekSurface* surface;
  std::vector<std::vector<Edge>> loops;
  short orientation = -1;  // of the body's matter to the normal
};

struct Bodies : TestModel {
  std::vector<Edge> Around(VekSurface* surface) {
    double u0, v0, u1, v1;
    surface->GetLimits().GetExtremities(u0, v0, u1, v1);
    const double corners[5][2] = {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}, {u0, v0}};
    std::vector<Edge> loop;
    for (int i = 0; i < 4; ++i)
      loop.push_back({factory->CreatePLine(surface->CreateParam(corners[i][0], corners[i][1]),
                                           surface->CreateParam(corners[i + 1][0], corners[i + 1][1]), surface),
                      1});
    return loop;
  }
  Face Whole(VekSurface* surface, short orientation = -1) { return {surface, {Around(surface)}, orientation}; }

  // What a plane through a place cuts off a surface, with intersection curves alone as borders: none leads along a
  // seam.
  std::vector<Face> CutOff(VekSurface* surface, const VekMathPoint& place, const VekMathVector& out) {
    VekMathVector first, second;
    VekMathFrameOf(out, first, second);
    VekSurface* const plane = factory->CreatePlane(VekMathPlane(place, first, second));
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(factory, newest, surface, plane, VekSkillRunNow));
    // The loop must not depend on the order in which pieces come, so each is sorted by the angle
    // of its middle about `place`. That place has to lie inside the section, or the angles would
    // not follow the way round.
    std::vector<std::pair<double, std::array<Edge, 2>>> pieces;  // by their place on the way round
    while (meeting->NextCurve()) {
      const short side = meeting->GetSignatureOn(surface) == VekIntersectionSignNegative;
      VekPCurve* const curve = meeting->GetPCurve(0);
      const VekCrvLimits limits = curve->GetLimits();
      const VekMathVector middle =
          curve->EvalPoint(curve->CreateParam(std::midpoint(limits.GetLowParam(), limits.GetHighParam()))) - place;
      pieces.push_back({std::atan2(middle * second, middle * first), {{{curve, side}, {meeting->GetPCurve(1), side}}}});
    }
    std::sort(pieces.begin(), pieces.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<Edge> loops[2];
    for (const auto& [angle, edges] : pieces) loops[0].push_back(edges[0]), loops[1].push_back(edges[1]);
    // The cap keeps the default -1, its matter behind the normal; the plane has the matter of the
    // cap in front, hence 1.
    return {{surface, {loops[0]}}, {plane, {loops[1]}, 1}};
  }
  // A free-form ball about the origin whose borders stay a few resolutions apart, as those of offsets of rounded data.
  VekSurface* MakeGapingBall(double gap) {
    return MakeSplineSurface(
        factory,
        [gap](double u, double v) {
          // Each end gives way by half the gap over the radius: 0.003 on 30 takes 0.00005 off
          // both. The opening is widest at the equator and narrows with the cosine of the
          // latitude.
          const double longitude = std::lerp(0.5 * gap / kCapRadius, Vek2PI - 0.5 * gap / kCapRadius, u),
                       latitude = VekPI * (v - 0.5);
          return VekMathPoint(kCapRadius * std::cos(longitude) * std::cos(latitude),
                              kCapRadius * std::sin(longitude) * std::cos(latitude), kCapRadius * std::sin(latitude));
        },
        1, 1, 60, 40);
  }
  // Caps of a ball about the origin, each with its middle. The seam and the poles lie anywhere in them, also on their
  // border.
  static constexpr double kCapRadius = 30, kCapHeight = 12;
  std::vector<std::pair<VekMathVector, std::vector<Face>>> MakeCaps() {
    return MakeCaps(factory->CreateSphere(VekMathAxis(), kCapRadius));
  }
  // The ball must lie about the origin with radius kCapRadius, as that of MakeGapingBall does, for
  // the planes are placed by it.
  std::vector<std::pair<VekMathVector, std::vector<Face>>> MakeCaps(VekSurface* ball) {
    // The angle from a cap's middle to its rim: acos(1 - 12/30) = acos(0.6), about 0.927. A middle
    // at latitude pole - reach, about 0.644, thus has the pole right on the rim.
    const double reach = std::acos(1 - kCapHeight / kCapRadius), pole = VekPI / 2;
    std::vector<std::pair<VekMathVector, std::vector<Face>>> caps;
    for (const auto& [longitude, latitude] :
         {std::pair(1., pole), {1., -pole}, {0., 0.}, {0., 1.4}, {2., -1.4}, {2., pole - reach}, {0., reach - pole}}) {
      const VekMathVector out(std::cos(longitude) * std::cos(latitude), std::sin(longitude) * std::cos(latitude),
                              std::sin(latitude));
      caps.push_back({out, CutOff(ball, VekMathPoint() + (kCapRadius - kCapHeight) * out, out)});
    }
    return caps;
  }

  // A tube along the third direction; its walls have seams, its ends holes.
  std::vector<Face> MakeTube(double radius, double hole, double height) {
    std::vector<Face> faces{Whole(factory->CreateCylinder(kTilted, radius, 0, height, 0, 2 * VekPI)),
                            Whole(factory->CreateCylinder(kTilted, hole, 0, height, 0, 2 * VekPI), 1)};
    for (const double h : {0.0, height}) {
      VekSurface* const plane =
          factory->CreatePlane(VekMathPlane(kTilted.GetOrigin() + h * kTilted.GetThirdDirection(),
                                            kTilted.GetFirstDirection(), kTilted.GetSecondDirection()));
      const VekSurParam centre = plane->CreateParam(0, 0);
      // Both planes have their normal along the axis, so the matter is in front at h = 0 and
      // behind at the other end. The circle of the hole takes side 0, for the face is outside it.
      faces.push_back(
          {plane,
           {{{factory->CreatePCircle(radius, centre, plane), 1}}, {{factory->CreatePCircle(hole, centre, plane), 0}}},
           static_cast<short>(h == 0 ? 1 : -1)});
    }
    return faces;
  }
};
