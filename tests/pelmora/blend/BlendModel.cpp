/*
 * Makes blends between two supports, runs them, and checks the resulting surfaces against the
 * geometry of a rolling ball. Create builds an operator that has not run; Blend runs it, keeps it
 * in the model and turns its results into pieces with a surface and two borders. RunAndMeasure and
 * RunWithWorker drive an operator in other ways, to compare counts and lengths or to compute
 * through a serialized job. The checks then take pieces with the same two supports:
 * ExpectRollingBall tests the shape of one piece, ExpectComplete looks for places that no piece
 * reaches, and ExpectCovered compares one piece with a set of others.
 */
#include "BlendModel.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "MakeKnots.h"
#include "SolveFromRandomPlaces.h"
#include "SplineSurface.h"
#include "VekBasicTypes.h"
#include "VekConnectComputer.h"
#include "VekCurve.h"
#include "VekIPGMConnectTool.h"
#include "VekMProcSlaveOperatorConnect.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/factories/BlendFactories.h"

// Defined here, where VekConnect is a complete type, as deleting the operators held in blends_
// needs.
BlendModel::~BlendModel() = default;

std::unique_ptr<VekConnect> BlendModel::Create(const BlendSupport& first, const BlendSupport& second,
                                               VekConnectTool& tool, bool genericOnly) {
  // The query adds a reference to the tool, which is given back on either return below, once the
  // operator has been created.
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  struct Release {
    VekIPGMConnectTool* itf;
    ~Release() { itf->Release(); }
  } release{itf};
  // A point takes the place of the first surface, which is then not looked at. The choice of
  // genericOnly has no effect in this case.
  if (first.point)
    return std::unique_ptr<VekConnect>(
        CreateConnect(factory, newest, first.point, second.surface, second.side, itf, VekSkillUnrun));
  // Uses the factory of the second surface, not the model's own, so supports made in another
  // factory can be blended.
  return std::unique_ptr<VekConnect>(CreateConnect(second.surface->GetFactory(), newest, first.surface, first.side,
                                                   second.surface, second.side, itf, VekSkillUnrun, genericOnly));
}

std::vector<BlendPiece> BlendModel::Blend(const BlendSupport& first, const BlendSupport& second, VekConnectTool& tool,
                                          VekCurve* commonEdge) {
  std::unique_ptr<VekConnect> blend = Create(first, second, tool);
  // Has to be set before Run, which the other overload does.
  if (commonEdge) blend->SetCommonCurve(commonEdge, nullptr, nullptr);
  return Blend(std::move(blend));
}

std::vector<BlendPiece> BlendModel::Blend(std::unique_ptr<VekConnect> created, int first, int second) {
  // The pieces handed back point to results of the operator, so it is kept as long as the model
  // lives.
  blends_.push_back(std::move(created));
  VekConnect& blend = *blends_.back();
  EXPECT_EQ(blend.Run(), 0);
  std::vector<BlendPiece> pieces;
  // Next comes before the first GetPiece: Beginning stands before the first result.
  for (blend.Beginning(); blend.Next();) {
    BlendPiece made{blend.GetPiece(), nullptr, 0, {}};
    VekCrvParam start, end;
    int side;
    const int along = made.piece->GetGuide(0) ? 0 : 1;  // the other contact may be a point
    made.piece->GetSupportCurveLimits(start, end, side, along);
    // Takes start and end as limits on the contact chosen above and fills in the surface, its
    // orientation and both borders.
    made.piece->CreateSurface(made.surface, made.orientation, start, end, along, 15, made.borders.data(), first,
                              second);
    EXPECT_NE(made.surface, nullptr);
    // A piece without a surface has failed already. Leaving it out spares later checks a null
    // pointer.
    if (made.surface) pieces.push_back(made);
  }
  return pieces;
}

VekSurface* BlendModel::Plane(const VekMathPoint& origin, const VekMathPoint& towardsU, const VekMathPoint& towardsV,
                              double u0, double v0, double u1, double v1) {
  VekPlane* const plane = factory->CreatePlane(origin, towardsU, towardsV);
  plane->SetLimits(VekSurLimits(u0, v0, u1, v1, plane->GetParamReference()));
  return plane;
}

// Eight steps of 1.25 make a wave of length 10 and height 2. Two waves take 17 points from x = 0
// to 20, with the crest of the first at i = 2. The profile lies at y = -10 and is swept by 20, so
// the sheet is centred on y = 0.
VekSurface* BlendModel::Corrugation(int waves) {
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= 8 * waves; ++i) {
    const double place[] = {1.25 * i, -10, 2 * std::sin(i * Vek2PI / 8)};
    places.AddPoint(place);
  }
  VekCurve* const profile = factory->CreateSpline(places);
  return factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 20);
}

// The heights stay between -4 and 4 whatever the unit, which changes just the last two arguments.
VekSurface* BlendModel::Hills(double unit) {
  return MakeSplineSurface(
      factory, [](double u, double v) { return VekMathPoint(100 * u, 100 * v, 4 * std::sin(6 * u) * std::cos(5 * v)); },
      100 * unit, 100 * unit);
}

// An exact cylinder of four rational quarter arcs, closed by a ninth pole that lies on the first.
// U runs around by arc length, V along the axis from 0 to height.
VekSurface* MakePipe(VekGeoFactory* factory, const VekMathAxis& axis, double radius, double height) {
  constexpr int kPoles = 9;
  VekMathGridOfPoints poles(kPoles, 2);
  double weights[2 * kPoles];
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < 2; ++j) {
      // Even poles lie on the circle. Odd ones are corners of the square around it, at radius /
      // cos 45 degrees, so 14.14 for a radius of 10.
      const double angle = i * VekPI / 4, far = i % 2 ? 1 / std::cos(VekPI / 4) : 1;
      poles(i, j) =
          axis.GetOrigin() + axis.GetThirdDirection() * (j * height) +
          (axis.GetFirstDirection() * std::cos(angle) + axis.GetSecondDirection() * std::sin(angle)) * (radius * far);
      // Corners get the weight cos 45 degrees, about 0.707, without which the arcs would not be
      // circular. The index along U runs fastest.
      weights[j * kPoles + i] = i % 2 ? std::cos(VekPI / 4) : 1;
    }
  // For a radius of 10 a quarter is 15.71 long. Double inner knots separate the arcs: 2 + 1 + 6 =
  // 9 poles.
  const double quarter = radius * VekPIBY2;
  return factory->CreateNurbsSurface(MakeKnots(2, {0, quarter, 2 * quarter, 3 * quarter, 4 * quarter}, {2, 2, 2}),
                                     MakeKnots(1, {0, height}), 1, poles, weights);
}

// Gives the number of results, followed by the total length of the contact on each support, summed
// over the pieces. This allows comparing two runs that may cut the same blend differently.
std::vector<double> RunAndMeasure(VekConnect& blend, int supports) {
  constexpr int kSteps = 64;
  EXPECT_EQ(blend.Run(), 0);
  std::vector<double> answer(size_t(supports) + 1);
  answer[0] = blend.GetNumberOfResults();
  for (blend.Beginning(); blend.Next();)
    for (int i = 0; i < supports; ++i) {
      const VekCurve* const contact = blend.GetPiece()->GetGuide(i);
      VekCrvParam start, end;
      int orientation;
      // A contact that is a point has no curve and adds no length.
      if (!contact) continue;
      blend.GetPiece()->GetSupportCurveLimits(start, end, orientation, i);
      const auto at = [&](int k) {
        return contact->EvalPoint(
            contact->CreateParam(std::lerp(start.GetParam(), end.GetParam(), double(k) / kSteps)));
      };
      // Sums 64 chords, so a curved contact comes out slightly short, in the same way each time it
      // is measured.
      for (int k = 1; k <= kSteps; ++k) answer[size_t(i) + 1] += at(k).DistanceTo(at(k - 1));
    }
  return answer;
}

extern "C" int ExecuteConnectComputer(char*& data, size_t& capacity, size_t& length);

// Does the work of Run in separate steps: the job is written to bytes, computed by the worker's
// entry point, read back into the computer, and made into pieces.
void RunWithWorker(VekConnect& blend) {
  VekConnectComputer* const computer = blend.CreateComputer();
  const std::vector<char> job = VekMProcSlaveOperatorConnect::MakeJob(blend, *computer);
  size_t capacity = job.size(), length = capacity;
  // An array of its own, as the worker takes the pointer and both sizes by reference. After the
  // call data and length describe the answer and no longer the job.
  char* data = new char[capacity];
  std::copy(job.begin(), job.end(), data);
  ASSERT_EQ(ExecuteConnectComputer(data, capacity, length), S_OK);
  VekOzmStream answer(data, length);
  computer->UpdateOutput(answer);
  // Not before UpdateOutput, since the stream reads from this memory.
  delete[] data;
  EXPECT_EQ(blend.BuildPieces(), 0);
}

void ExpectRollingBall(const BlendPiece& blend, const BlendSupport& first, const BlendSupport& second, double radius) {
  ExpectRollingBall(blend, first, second, [=](const VekMathPoint*, const VekMathVector*) { return radius; });
}

// At each section the two contacts must lie on their supports with matching tangent planes, the
// ball's centre must be the same from either side, and the points between must lie on the ball.
// The radius may depend on both contacts and normals.
void ExpectRollingBall(const BlendPiece& blend, const BlendSupport& first, const BlendSupport& second,
                       const std::function<double(const VekMathPoint*, const VekMathVector*)>& getRadius) {
  constexpr int kSections = 97, kAcross = 5;  // no whole number of rows
  // A hundredth of a degree in radians, about 1.7e-4.
  const double resolution = blend.surface->GetToleranceObject().Resolution(), slope = 0.01 * VekPI / 180;
  const BlendSupport supports[2] = {first, second};
  double worst = 0, worstAngle = 0;
  for (int k = 0; k <= kSections; ++k) {
    VekSurParam onBlend[2];
    VekMathPoint contacts[2], centres[2];
    VekMathVector normals[2];
    for (int i = 0; i < 2; ++i) {
      const auto* const border = dynamic_cast<const VekPCurve*>(blend.borders[size_t(i)]);
      ASSERT_NE(border, nullptr);
      VekCrvParam at;
      // The same ratio on both borders is taken to be the same section.
      at.SetParam(double(k) / kSections, border->GetLimits());
      border->GetSurParam(at, onBlend[i]);
      contacts[i] = blend.surface->EvalPoint(onBlend[i]);
      VekSurParam onSupport;
      ASSERT_NE(supports[i].surface->InvertPoint(contacts[i], onSupport), 0) << "off support " << i << " at " << k;
      VekMathVector normal, own;
      ASSERT_TRUE(supports[i].surface->EvalNormal(onSupport, normal) && blend.surface->EvalNormal(onBlend[i], own));
      // Turned to the side on which the ball lies, so adding the radius along it leads to the
      // centre.
      normals[i] = normal * supports[i].side;
      worst = std::max(worst, contacts[i].DistanceTo(supports[i].surface->EvalPoint(onSupport)));
      // The length of the cross product is the sine of the angle between the normals. Rounding may
      // lift it above 1, where asin is undefined. Opposite normals give 0 as well, so the
      // direction is checked apart, on the first support.
      worstAngle = std::max(worstAngle, std::asin(std::min(1., (normal ^ own).Norm())));
      if (i == 0) {
        EXPECT_GT(normal * own * (supports[0].side * blend.orientation), 0);
      }
    }
    const double radius = getRadius(contacts, normals);
    for (int i = 0; i < 2; ++i) centres[i] = contacts[i] + normals[i] * radius;
    worst = std::max(worst, centres[0].DistanceTo(centres[1]));
    // Four points between the contacts, at ratios 0.2 to 0.8 on a straight line in the parameters
    // of the blend.
    for (int j = 1; j < kAcross; ++j) {
      VekSurParam inside;
      const double ratio = double(j) / kAcross;
      inside.SetParam(ratio, ratio, onBlend[0], onBlend[1]);
      worst = std::max(worst, std::fabs(centres[0].DistanceTo(blend.surface->EvalPoint(inside)) - radius));
    }
  }
  EXPECT_LE(worst, resolution);
  EXPECT_LE(worstAngle, slope);
}

// Searches from random places for pairs of points that meet the conditions, and expects both
// points of each pair on one and the same piece.
void ExpectComplete(const std::vector<BlendPiece>& blends, const BlendSupport& first, const BlendSupport& second,
                    int trials,
                    const std::function<bool(const VekMathPoint*, const VekMathVector*, double*)>& conditions) {
  const BlendSupport supports[2] = {first, second};
  VekMathPoint contacts[2];
  VekMathVector normals[2];
  // Takes u and v on the first support, then on the second, and leaves its results in contacts and
  // normals, which the conditions read.
  const auto eval = [&](const double* x) {
    bool isRegular = true;
    for (int i = 0; i < 2; ++i) {
      const VekSurParam at = supports[i].surface->CreateParam(x[2 * i], x[2 * i + 1]);
      contacts[i] = supports[i].surface->EvalPoint(at);
      // The call stands first, so that the second normal is evaluated even where the first has
      // failed.
      isRegular = supports[i].surface->EvalNormal(at, normals[i]) && isRegular;
      normals[i] *= supports[i].side;
    }
    return isRegular;
  };
  // One range per unknown. GetExtremities gives both lower bounds before the upper ones, hence the
  // order of the indices.
  std::vector<std::array<double, 2>> box(4);
  for (size_t i = 0; i < 2; ++i)
    supports[i].surface->GetLimits().GetExtremities(box[2 * i][0], box[2 * i + 1][0], box[2 * i][1], box[2 * i + 1][1]);
  const std::vector<std::vector<double>> solutions = SolveFromRandomPlaces(
      box, trials, [&](const double* x, double* f) { return eval(x) && conditions(contacts, normals, f); });
  // Without any solution the loop below would check nothing and pass.
  EXPECT_GT(solutions.size(), 0u);
  for (const std::vector<double>& x : solutions) {
    // Evaluated again, since contacts still holds what the solver tried last.
    eval(x.data());
    VekSurParam there;
    EXPECT_TRUE(std::any_of(blends.begin(), blends.end(),
                            [&](const BlendPiece& blend) {
                              return blend.surface->InvertPoint(contacts[0], there) &&
                                     blend.surface->InvertPoint(contacts[1], there);
                            }))
        << x[0] << ", " << x[1] << ", " << x[2] << ", " << x[3];
  }
}

// Takes 12 by 12 points of the piece, borders included. Neighbouring points may lie on different
// ones of the others. It works one way: what the others have beyond this piece is not noticed.
void ExpectCovered(const BlendPiece& blend, const std::vector<BlendPiece>& others) {
  constexpr int kSteps = 11;
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= kSteps; ++j) {
      VekSurParam at, there;
      at.SetParam(double(i) / kSteps, double(j) / kSteps, blend.surface->GetLimits());
      const VekMathPoint point = blend.surface->EvalPoint(at);
      bool isCovered = false;
      for (const BlendPiece& other : others) isCovered = isCovered || other.surface->InvertPoint(point, there);
      ASSERT_TRUE(isCovered) << i << ", " << j;
    }
}
