// Fillets between random edges, against a search for every ball that touches both.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "RandomCurves.h"
#include "VekCircle.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekMathSetOfPoints.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// A hit of the search: the centre lies one radius from both edges, in the normal planes at both
// contacts.
struct Ball {
  double t;  // on the first edge
  VekMathPoint centre;
};

// Of length one, so that products with it are lengths. A tangent that vanishes has no direction to
// give.
VekMathVector UnitTangent(const VekCurve& curve, double t) {
  VekMathVector tangent = curve.EvalFirstDeriv(curve.CreateParam(t));
  tangent.Normalize();
  return tangent;
}

// Along the second edge: two centres lie in both normal planes, one radius from the first edge. Their distance from the
// second edge passes the radius at each ball.
std::vector<Ball> FindBallsAt(const VekCurve& first, double t, const VekCurve& second, double radius) {
  // A step is 1/500 of the edge's range; 40 halvings narrow it to about 2e-15 of the range, the
  // limit of a double.
  constexpr int kSteps = 500, kHalvings = 40;
  const VekMathPoint place = first.EvalPoint(first.CreateParam(t));
  const VekMathVector along = UnitTangent(first, t);
  VekMathPoint centre;
  // How far the ball is off the second edge at w; NaN where there is no centre.
  const auto evalGap = [&](double w, int side) {
    const VekMathPoint other = second.EvalPoint(second.CreateParam(w));
    // The normal planes cross in a line along `axis`. Where the tangents are parallel it is zero,
    // and the divisions below give no number.
    const VekMathVector tangent = UnitTangent(second, w), axis = along ^ tangent;
    // From `place` to the nearest point of that line: square to `along`, and as far along
    // `tangent` as `other` is. With `along` = x and `tangent` = y, `axis` is z and the foot is the
    // y part of other - place.
    const VekMathVector foot = (axis ^ along) * ((other - place) * tangent / axis.SquareNorm());
    // `side` chooses between the two points of the line at the radius from `place`. If the line
    // passes farther off, the root is of a negative number, hence NaN. Each call overwrites
    // `centre`, which the caller reads afterwards.
    centre = place + foot + axis * (side * std::sqrt((radius * radius - foot.SquareNorm()) / axis.SquareNorm()));
    return centre.DistanceTo(other) - radius;
  };
  std::vector<Ball> balls;
  const double low = second.GetLimits().GetLowParam(), high = second.GetLimits().GetHighParam();
  for (const int side : {-1, 1})
    for (int k = 0; k < kSteps; ++k) {
      double a = low + (high - low) * k / kSteps, b = low + (high - low) * (k + 1) / kSteps;
      const double atA = evalGap(a, side);
      // Written as a negation so that NaN at either end is skipped as well.
      if (!(atA * evalGap(b, side) < 0)) continue;
      for (int i = 0; i < kHalvings; ++i) {
        const double middle = 0.5 * (a + b);
        (evalGap(middle, side) * atA > 0 ? a : b) = middle;
      }
      // At a kink the gap changes its sign by a jump, so what the halving closes in on is no zero.
      // This call also sets `centre` for the a that is kept, so it has to come before the push.
      if (std::fabs(evalGap(a, side)) < 1e-6 * radius) balls.push_back({t, centre});  // not at a kink
    }
  return balls;
}

// Balls beside which an edge runs into them are no use, and need not be found.
bool IsCut(const Ball& ball, VekEdgeCurve* const* edges, double radius) {
  constexpr int kSamples = 2000;
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k <= kSamples; ++k) {
      VekCrvParam at;
      at.SetParam(double(k) / kSamples, edges[i]->GetLimits());
      // The contacts themselves are one radius away, so the limit is a little less: at a radius of
      // 10, an edge has to come nearer than 9.99 to count.
      if (edges[i]->EvalPoint(at).DistanceTo(ball.centre) < 0.999 * radius) return true;
    }
  return false;
}

// `at` is a parameter on the first edge. Without a section the answer is a default point, which
// callers can't tell from a real centre. The section has to be a circle, for the cast isn't
// checked.
VekMathPoint GetCentre(VekConnectPieceCx2& piece, const VekCrvParam& at) {
  VekCurve* section = nullptr;
  VekCrvLimits limits;
  piece.CreateCurve(section, limits, at, 0);
  VekMathPoint centre;
  if (section) static_cast<VekCircle*>(section)->GetCenter(centre);
  return centre;
}

// With knots from 0 to 1, creases and jumps of curvature.
VekCurve* MakeWinding(VekGeoFactory* factory, RandomCurves& random) {
  const int degree = random.Integer(2, 5), inner = random.Integer(0, 3);
  std::vector<double> knots = {0};
  std::vector<int> multiplicities;
  // Number of poles: degree + 1, and one more for each inner knot as often as it is repeated.
  // Degree 3 with inner knots of multiplicities 1 and 3 needs 4 + 1 + 3 = 8.
  int count = degree + 1;
  for (int k = 1; k <= inner; ++k) {
    // A knot repeated as often as the degree keeps only the position continuous, which allows a
    // crease; with fewer repetitions the jump moves to higher derivatives.
    knots.push_back(double(k) / (inner + 1)), multiplicities.push_back(random.Integer(1, degree));
    count += multiplicities.back();
  }
  knots.push_back(1);
  const VekMathPoint from = random.Point(), to = random.Point();
  VekMathSetOfPoints poles(count);
  // The poles are spaced evenly from one random point to another and then each is shifted at
  // random, so the curve winds but still gets from one end to the other.
  for (int k = 0; k < count; ++k)
    poles[k] = from + (to - from) * (double(k) / (count - 1)) + (random.Point(0.25) - VekMathPoint());
  return factory->CreateNurbsCurve(MakeKnots(degree, knots, multiplicities), 0, poles, nullptr);
}

// A curve that is an edge already is used as it is; others are wrapped in a merged curve.
VekEdgeCurve* ToEdge(BlendModel& model, VekCurve* curve) {
  if (auto* const edge = dynamic_cast<VekEdgeCurve*>(curve)) return edge;
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)->CreateMergedCurve(curve);
}

// Makes the blend without running it, from edges alone, with no surfaces beside them. The
// reference that the query takes on the tool's interface is given back once the blend has been
// made.
std::unique_ptr<VekConnect> Connect(BlendModel& model, VekEdgeCurve* const* edges, VekConstantFilletTool& tool) {
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  std::unique_ptr<VekConnect> blend(CreateConnect(model.factory, model.newest, edges[0], nullptr, 0, 0, nullptr, 0, 0,
                                                  edges[1], nullptr, 0, 0, nullptr, 0, 0, itf, VekSkillUnrun));
  itf->Release();
  return blend;
}

}  // namespace

// Searches at 11 places of the first edge and compares each ball with the sections of the blend
// there. The pair's number is the seed, so a failure can be repeated from its trace.
TEST(BallsBetweenEdges, AreAllFound) {
  constexpr int kPairs = 60, kPlaces = 11;
  int found = 0;
  for (const double scale : {1., 1e3})
    for (int pair = 0; pair < kPairs; ++pair) {
      SCOPED_TRACE(testing::Message() << scale << " " << pair);
      BlendModel model(scale);
      RandomCurves random(model.factory, static_cast<unsigned>(pair), 100 * scale);
      VekEdgeCurve* edges[2];
      for (VekEdgeCurve*& edge : edges) {
        const std::vector<std::string>& kinds = RandomCurves::Kinds();
        VekCurve* const curve = pair % 2 ? MakeWinding(model.factory, random)
                                         : random.Make(kinds[size_t(random.Integer(0, int(kinds.size()) - 1))]);
        edge = ToEdge(model, curve);
      }
      const double radius = random.Number(10, 60) * scale, resolution = model.factory->GetResolution();
      VekConstantFilletTool tool(model.newest, radius);
      const std::unique_ptr<VekConnect> blend = Connect(model, edges, tool);
      blend->Run();
      // Also where a contact comes to rest and turns back.
      for (blend->Beginning(); blend->Next();) EXPECT_LE(blend->GetPiece()->GetNumberOfPoints(), 60);
      const VekCrvLimits limits = edges[0]->GetLimits();
      for (int k = 0; k < kPlaces; ++k) {
        VekCrvParam at;
        // The places run from 0.37 / 11 to 10.37 / 11 of the range and so stay clear of its ends.
        at.SetParam((k + 0.37) / kPlaces, limits);
        for (const Ball& ball : FindBallsAt(*edges[0], at.GetParam(), *edges[1], radius)) {
          // Stays at the radius if no piece covers this place, which is far above the resolution
          // and so counts as missed.
          double nearest = radius;
          for (blend->Beginning(); blend->Next();) {
            VekConnectPieceCx2& piece = *blend->GetPiece();
            VekCrvParam start, end;
            int sense;
            if (!piece.GetGuide(0)) continue;
            piece.GetSupportCurveLimits(start, end, sense, 0);
            if (start <= at && at <= end) nearest = std::min(nearest, GetCentre(piece, at).DistanceTo(ball.centre));
          }
          found += nearest <= resolution;
          // IsCut goes through thousands of points, so it is asked just for balls that were
          // missed.
          if (nearest > resolution && !IsCut(ball, edges, radius))
            ADD_FAILURE() << "missed by " << nearest << " at " << k;
        }
      }
    }
  // Keeps the test from passing when the search itself finds next to nothing.
  EXPECT_GE(found, 1000);
}

// Where tracks start on a jump of curvature, at which one may turn back, and where an edge bends almost as the ball
// does.
TEST(BallsBetweenEdges, StandAboveTheirContacts) {
  constexpr int kSections = 36;
  for (const unsigned pair : {19u, 99u, 105u, 191u, 193u}) {
    // Zero until the first scale is done; the second one has to give as many pieces, since the
    // same seed makes the same shapes.
    size_t pieces = 0;
    for (const double scale : {1., 1e3}) {
      SCOPED_TRACE(testing::Message() << scale << " " << pair);
      BlendModel model(scale);
      RandomCurves random(model.factory, pair, 100 * scale);
      VekEdgeCurve* edges[2];
      for (VekEdgeCurve*& edge : edges) edge = ToEdge(model, MakeWinding(model.factory, random));
      const double radius = random.Number(10, 60) * scale, resolution = model.factory->GetResolution();
      VekConstantFilletTool tool(model.newest, radius);
      double worst = 0;
      const std::vector<BlendPiece> blends = model.Blend(Connect(model, edges, tool));  // each makes its surface
      EXPECT_TRUE(pieces == 0 || pieces == blends.size());
      pieces = blends.size();
      for (const BlendPiece& blend : blends) {
        VekCrvParam ends[2], at[2];
        int sense;
        blend.piece->GetSupportCurveLimits(ends[0], ends[1], sense, 0);
        // Inner sections only: k runs from 1 to 35, which leaves out both ends of the piece.
        for (int k = 1; k < kSections; ++k) {
          at[0] = edges[0]->CreateParam(ends[0].GetParam() + (ends[1].GetParam() - ends[0].GetParam()) * k / kSections);
          // Gives the contact on the second edge that belongs to this one on the first.
          blend.piece->Report(0, at[0], 1, at[1]);
          const VekMathPoint centre = GetCentre(*blend.piece, at[0]);
          for (int i = 0; i < 2; ++i) {
            const VekMathVector arm = centre - edges[i]->EvalPoint(at[i]);
            // Two faults for each contact, both lengths: how far the arm is off the radius, and
            // how far it leans along the edge.
            worst = std::max(
                {worst, std::fabs(arm.Norm() - radius), std::fabs(arm * UnitTangent(*edges[i], at[i].GetParam()))});
          }
        }
      }
      EXPECT_LE(worst, 0.2 * resolution);
    }
  }
}
