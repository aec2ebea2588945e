// Where a surface meets the ring of faces around a vertex.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>

#include "TestModel.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionVertexSur.h"

namespace {

// Two faces of one plane, z = 0: the ring is a rectangle of 2 by 1 about the origin, shifted along x.
struct Model : TestModel {
  // The order of these members matters: face is built from x and y, and faces from face.
  const VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  const VekSurface* const face = factory->CreatePlane(VekMathPlane(VekMathPoint(), x, y));
  const VekSurface* const faces[2] = {face, face};
  std::unique_ptr<VekIntersectionVertexSur> Meet(const VekSurface* target, double shift, double size = 1) {
    // The corners go round the rectangle, two to a face. The sides at y = ±size / 2 run within
    // faces 0 and 1, and the two short sides pass over the edges between them. This decides below
    // which kind of point a crossing is.
    const VekSurParam params[4] = {
        face->CreateParam(shift - size, -size / 2), face->CreateParam(shift + size, -size / 2),
        face->CreateParam(shift + size, size / 2), face->CreateParam(shift - size, size / 2)};
    std::unique_ptr<VekIntersectionVertexSur> op(
        VekCreateIntersectionVertexSur(factory, newest, 2, faces, params, target));
    op->Run();
    return op;
  }
};

}  // namespace

TEST(VertexOnSurface, IsCrossedOnFacesAndEdges) {
  Model m;
  const VekSurface* const across = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.y, m.z));  // x = 0
  const VekSurface* const along = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.z, m.x));   // y = 0
  const VekSurface* const ball =
      m.factory->CreateSphere(VekMathAxis(VekMathPoint(10, 0, 0), m.x, m.y, m.z), 10);  // x = 0.0125 at y = 0.5
  for (const VekSurface* target : {across, ball}) {
    const auto op = m.Meet(target, 0.3);
    ASSERT_EQ(op->GetNumberOfVBFPoints(), 2);
    EXPECT_EQ(op->GetNumberOfVBEPoints() + op->GetNumberOfMixedPoints(), 0);
    // No point has been stepped to yet, so there is no sign to tell.
    EXPECT_EQ(op->GetSignatureVBF(), VekIntersectionSignUnknown);
    int signs = 0;
    // The points come in the order of the faces, one on each, so the index is also the number of
    // the face.
    for (int i = 0; op->NextVBFPoint(); ++i) {
      VekSurParam onTarget, onFace;
      int face = -1;
      op->GetSurfaceParam(onTarget, face, onFace);
      EXPECT_EQ(face, i);
      EXPECT_LT(target->EvalPoint(onTarget).DistanceTo(m.face->EvalPoint(onFace)), 1e-5);
      EXPECT_NEAR(m.face->EvalPoint(onFace).GetX(), target == ball ? 0.0125 : 0, 1e-4);
      signs += op->GetSignatureVBF();
    }
    EXPECT_EQ(signs, 0) << "the ring enters and leaves";
  }
  // The plane y = 0 cuts the short sides, which pass over the edges, so the same ring now gives
  // edge points and no face points.
  const auto edges = m.Meet(along, 0.3);
  EXPECT_EQ(edges->GetNumberOfVBEPoints(), 2);
  EXPECT_EQ(edges->GetNumberOfVBFPoints(), 0);
  // Shifted by 1, the ring reaches from x = 0 to 2 and has two corners in the plane. These are the
  // mixed points.
  const auto places = m.Meet(across, 1);
  EXPECT_EQ(places->GetNumberOfMixedPoints(), 2);
  EXPECT_EQ(places->GetNumberOfVBFPoints() + places->GetNumberOfVBEPoints(), 0);
  VekSurParam param;
  // With a ring this small it is the place of the vertex that decides: in the plane, or 1 away
  // from it.
  EXPECT_TRUE(m.Meet(across, 0, 1e-4)->IsVertexSolution(param));
  EXPECT_FALSE(m.Meet(across, 1, 1e-4)->IsVertexSolution(param));
}

TEST(VertexOnSurface, IsCrossedOnBothSidesOfASeam) {
  Model m;
  for (const double turn : {-0.05, 0., 0.05}) {  // the seam lies beside the ring's middle, or in it
    // The direction from the axis to the seam. For a turn of 0 it leads to the origin; for ±0.05
    // the seam is at y = ±10 sin 0.05 = ±0.4998, just beside the ring's sides at ±0.5, where the
    // crossings are.
    const VekMathVector toSeam(-std::cos(turn), std::sin(turn), 0);
    const VekSurface* const pipe =
        m.factory->CreateCylinder(VekMathAxis(VekMathPoint(10, 0, 0), toSeam, m.z ^ toSeam, m.z), 10, -5, 5, 0, Vek2PI);
    const auto op = m.Meet(pipe, 0.3);
    // A crossing near the seam must be neither lost nor counted once for each side.
    ASSERT_EQ(op->GetNumberOfVBFPoints(), 2) << turn;
    while (op->NextVBFPoint()) {
      VekSurParam onTarget, onFace;
      int face = -1;
      op->GetSurfaceParam(onTarget, face, onFace);
      EXPECT_LT(pipe->EvalPoint(onTarget).DistanceTo(m.face->EvalPoint(onFace)), 1e-5);
    }
  }
}

TEST(VertexOnSurface, IsCrossedBesideAPole) {
  Model m;
  const VekSurface* const ball = m.factory->CreateSphere(VekMathAxis(VekMathPoint(), m.x, m.y, m.z), 50);
  // The distances from the centre are about 50.35 and 49.59, on either side of the radius 50, and
  // both places are close to the pole at z = 50.
  const VekMathPoint from(0.0403, -0.17282, 50.3489), to(-0.62127, 0.75019, 49.57917);  // out of the ball and into it
  const VekSurface* const face = m.factory->CreatePlane(VekMathPlane(from, to - from, m.z));
  // With one face the ring has two corners: the way there crosses the ball within the face, the
  // way back over the edge. That makes one point of each kind.
  const VekSurParam params[2] = {face->CreateParam(0, 0), face->CreateParam(from.DistanceTo(to), 0)};
  const std::unique_ptr<VekIntersectionVertexSur> op(
      VekCreateIntersectionVertexSur(m.factory, m.newest, 1, &face, params, ball));
  op->Run();
  EXPECT_EQ(op->GetNumberOfVBFPoints(), 1);
  EXPECT_EQ(op->GetNumberOfVBEPoints(), 1);
}

TEST(VertexOnSurface, LeavesOutCrossingsThatItDoesNotReach) {
  Model m;
  const VekSurface* const across = m.factory->CreatePlane(VekMathPlane(VekMathPoint(), m.y, m.z));  // x = 0
  const auto op = m.Meet(across, 0.3);
  // The limits keep y from 2 to 3 on the plane, but the ring crosses it at y = ±0.5. The second
  // run must drop the two points of the first.
  op->SetLimits(VekSurLimits(2, -1, 3, 1, across->GetParamReference()));
  testing::internal::CaptureStdout();
  op->Run();
  // Without the flush, text still in the buffer would escape the capture.
  VekOzmOutput::GetOut().Flush();
  const std::string told = testing::internal::GetCapturedStdout();
  EXPECT_EQ(op->GetNumberOfVBFPoints(), 0);
  EXPECT_EQ(told, "");  // the output belongs to the caller
}
