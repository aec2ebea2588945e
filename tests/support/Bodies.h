#pragma once

#include <vector>

#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"

inline const VekMathAxis kTilted(VekMathPoint(300, -200, 50), VekMathVector(2, 1, 2), VekMathVector(-2, 2, 1),
                                 VekMathVector(-1, -2, 2));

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

  // A tube along the third direction; its walls have seams, its ends holes.
  std::vector<Face> MakeTube(double radius, double hole, double height) {
    std::vector<Face> faces{Whole(factory->CreateCylinder(kTilted, radius, 0, height, 0, 2 * VekPI)),
                            Whole(factory->CreateCylinder(kTilted, hole, 0, height, 0, 2 * VekPI), 1)};
    for (const double h : {0.0, height}) {
      VekSurface* const plane =
          factory->CreatePlane(VekMathPlane(kTilted.GetOrigin() + h * kTilted.GetThirdDirection(),
                                            kTilted.GetFirstDirection(), kTilted.GetSecondDirection()));
      const VekSurParam centre = plane->CreateParam(0, 0);
      faces.push_back(
          {plane,
           {{{factory->CreatePCircle(radius, centre, plane), 1}}, {{factory->CreatePCircle(hole, centre, plane), 0}}},
           static_cast<short>(h == 0 ? 1 : -1)});
    }
    return faces;
  }
};
