/*
 * Builds the input of clash tests: bodies of one domain in a shared plane, whose parameters u and
 * v equal x and y. A polygon is first turned into lines, so that it ends up in the same MakeBody
 * as a list of curves.
 */
#pragma once

#include <memory>
#include <vector>

#include "TestModel.h"
#include "VekBody.h"
#include "VekDomain.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "pelmora/clash/VekClash2D.h"
#include "pelmora/factories/ClashFactories.h"

using Polygon = std::vector<VekMathPoint2D>;

// Flat bodies in the plane z = 0.
struct ClashBodies : TestModel {
  using TestModel::TestModel;
  VekPlane* const plane =
      factory->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));

  std::unique_ptr<VekClash2D> Make() {
    return std::unique_ptr<VekClash2D>(CreateVekClash2D(factory, newest, factory->GetResolution()));
  }
  VekSurParam At(const VekMathPoint2D& p) const { return plane->CreateParam(p[0], p[1]); }
  // Each edge covers the whole range of its curve, forwards, so the curves must follow one another
  // head to tail.
  VekBody* MakeBody(const std::vector<VekPCurve*>& loop) {
    VekBody* const body = factory->CreateBody();
    VekDomain* const wire = body->AddDomain(1);
    for (VekPCurve* curve : loop) {
      const VekCrvLimits limits = curve->GetLimits();
      wire->AddEdge(curve, limits.GetLow(), limits.GetHigh(), 1);
    }
    return body;
  }
  VekBody* MakeBody(const Polygon& corners) {
    std::vector<VekPCurve*> loop;
    // The last corner is joined to the first, so the list must not repeat it.
    for (size_t i = 0; i < corners.size(); ++i)
      loop.push_back(factory->CreatePLine(At(corners[i]), At(corners[(i + 1) % corners.size()]), plane));
    return MakeBody(loop);
  }
};
