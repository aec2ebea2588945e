/*
 * Builds a wavy spline wall together with two curves along its border at v = 0, the border in the
 * surface and a spline through points sampled from it, and merges them into one edge. The
 * constructor's order matters, since each step reads what the one before has made: surface,
 * border, profile, pairs of matching parameters, edge, and last the two laws, one of which spans
 * the profile's length.
 */
#pragma once

#include <gtest/gtest.h>

#include <cmath>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekSplineCurve.h"
#include "VekSplineLaw.h"

// A wavy wall whose upper border is also a curve of its own, with other parameters.
struct DraftWall : TestModel {
  explicit DraftWall(double scale = 1) : TestModel(scale) {
    surface = MakeSplineSurface(
        factory,
        [this](double u, double v) {
          return VekMathPoint() +
                 VekMathVector(100 * u, 6 * std::sin(7 * u) + 4 * v * std::sin(5 * u), 10 * u * u - 20 * v) * s;
        },
        100 * s, 20 * s);
    // Runs from u = 100 * s down to 0, against the order in which the points for the profile are
    // sampled.
    border = factory->CreatePLine(surface->CreateParam(100 * s, 0), surface->CreateParam(0, 0), surface);
    VekMathSetOfPointsND points(3), pairs(2);
    constexpr int kPoints = 200;
    for (int i = 0; i <= kPoints; ++i) {
      const VekMathPoint p = surface->EvalPoint(surface->CreateParam(100 * s * i / kPoints, 0));
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
    }
    profile = factory->CreateSpline(points);
    // Finds each sampled point again on both curves, as their parameters agree in neither
    // direction nor speed.
    for (int i = 0; i <= kPoints; ++i) {
      VekCrvParam on[2];
      border->InvertPoint(VekMathPoint(points[i]), on[0]), profile->InvertPoint(VekMathPoint(points[i]), on[1]);
      const double row[] = {on[0].GetParam(), on[1].GetParam()};
      pairs.AddPoint(row);
    }
    edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(border);
    EXPECT_EQ(static_cast<VekMergedCurve*>(edge)->MergeCurve(border, border->GetLimits(), profile, profile->GetLimits(),
                                                             &pairs, 0.1 * s),
              0);
    const double length = profile->GetLimits().GetHighParam(), params[] = {0, length}, ratios[] = {0, 1};
    // Degrees at 0, 0.4 and 1, the span onto which `mapping` takes the profile's length.
    const double at[] = {0, 0.4, 1}, degrees[] = {-20, 35, 5};
    angle = factory->CreateSplineLaw(3, at, degrees);
    mapping = factory->CreateSplineLaw(2, params, ratios);
  }

  VekSurface* surface;
  VekPCurve* border;
  VekCurve* profile;
  VekEdgeCurve* edge;
  VekLaw *angle, *mapping;
};
