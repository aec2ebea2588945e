// Fillets whose contacts are a given distance apart.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekBlendTwists.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekNurbsSurface.h"
#include "VekSphere.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"

namespace {

// The radius is not given but worked out at each place. Contacts lie at the centre minus the
// radius times the unit normal, so their distance is the radius times the length of the difference
// of the normals. ExpectRollingBall then checks the ball of the radius returned here; the distance
// itself is compared in the callback.
void ExpectChord(const BlendPiece& blend, const BlendSupport& first, const BlendSupport& second, double chord) {
  const double resolution = blend.surface->GetToleranceObject().Resolution();
  ExpectRollingBall(blend, first, second, [=](const VekMathPoint* contacts, const VekMathVector* normals) {
    EXPECT_NEAR(contacts[0].DistanceTo(contacts[1]), chord, resolution);
    // At a right angle the normals differ by a vector of length sqrt(2), so a chord of 6 gives a
    // radius of 4.243.
    return chord / (normals[0] - normals[1]).Norm();
  });
}

}  // namespace

TEST(ChordalFillet, IsACylinderBetweenPlanes) {
  for (const double degrees : {30., 90., 120.}) {  // between the supports' normals
    BlendModel model;
    const double angle = degrees * VekPI / 180;
    // The cross product of the wall's directions is (0, -sin, -cos); side -1 turns it to (0, sin,
    // cos), which stands at the wanted angle to the floor's (0, 0, 1).
    const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
        wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, -std::cos(angle), std::sin(angle)}, 20, -50, 60, 50), -1};
    VekChordalFilletTool tool(model.newest, 6);
    const std::vector<BlendPiece> blends = model.Blend(floor, wall, tool);
    ASSERT_EQ(blends.size(), 1u);
    ExpectChord(blends[0], floor, wall, 6);
    ASSERT_TRUE(blends[0].surface->GetBasicSurface()->IsATypeOf(VekCylinder::kType));
    const auto& cylinder = static_cast<const VekCylinder&>(*blends[0].surface->GetBasicSurface());
    // Half the chord is the radius times the sine of half the angle: 30 degrees gives 11.59, 90
    // gives 4.243 and 120 gives 3.464.
    EXPECT_NEAR(cylinder.GetRadius(), 3 / std::sin(angle / 2), 1e-9);
  }
}

TEST(ChordalFillet, GoesRoundAndIsCompleteOnFreeFormSurfaces) {
  BlendModel model;
  const auto makeHills = [&](double slope, double height) {
    return MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double x = 100 * u, y = 120 * v - 60;
          return VekMathPoint(x, y, slope * y + height * std::sin(0.05 * x + 0.02 * y) + 0.002 * y * y);
        },
        100, 120);
  };
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
  VekSurface* const ball = model.factory->CreateSphere(
      VekMathAxis(VekMathPoint(3, 4, 5), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 20);
  const BlendSupport pairs[][2] = {{{makeHills(0.6, 8), 1}, {makeHills(-0.5, 5), 1}}, {{plate, 1}, {ball, 1}}};
  for (const auto& [first, second] : pairs) {
    VekChordalFilletTool tool(model.newest, 6);
    const std::vector<BlendPiece> blends = model.Blend(first, second, tool);
    ASSERT_EQ(blends.size(), 1u);
    ExpectChord(blends[0], first, second, 6);
    ExpectComplete(blends, first, second, 200,
                   [](const VekMathPoint* contacts, const VekMathVector* normals, double* f) {
                     // A ball gives chord = radius * (normals[0] - normals[1]). That vector is at
                     // right angles to the sum of the unit normals and lies in their plane, hence
                     // two zeros beside the condition on the length.
                     const VekMathVector chord = contacts[1] - contacts[0];
                     f[0] = chord.Norm() - 6, f[1] = chord * (normals[0] + normals[1]);
                     f[2] = chord * (normals[0] ^ normals[1]);
                     // On the wanted side chord * normals[0] is the radius times one minus the
                     // cosine between the normals, thus positive; the mirrored solution makes it
                     // negative. Chords above 12, twice the target, pass whatever their sign.
                     return chord * normals[0] > 0 || chord.Norm() > 12;
                   });
  }
}

// Between supports that are smooth to each other, within half a degree, there is nothing to be rounded.
TEST(ChordalFillet, IsFoldedWhereItsArcsAreStraight) {
  for (const double degrees : {0.4, 0.6}) {
    BlendModel model;
    const double angle = degrees * VekPI / 180;
    const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
        wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, -std::cos(angle), std::sin(angle)}, 0, -50, 100, 50), -1};
    VekChordalFilletTool tool(model.newest, 6);
    const std::vector<BlendPiece> blends = model.Blend(floor, wall, tool);
    ASSERT_EQ(blends.size(), 1u);
    VekCrvParam ends[2];
    int orientation, kind;
    blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    blends[0].piece->TwistedSurface(ends[0], ends[1], 0, kind);
    // The contacts stay about 3 from the edge in both cases, but the radius is 859 at 0.4 degrees
    // and 573 at 0.6.
    EXPECT_EQ(kind, degrees < 0.5 ? VekBlendTwistsInside : VekBlendNoTwist);
  }
}

TEST(ChordalFillet, CanBeReplayed) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 100, 50);
  VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0.3, 1}, 0, 0, 100, 50);
  CheckReplay("VekConnectSurSur", [&](bool isFirst) {
    VekChordalFilletTool tool(model.newest, isFirst ? 6 : 7);
    model.Create({floor, 1}, {wall, -1}, tool)->Run();
  });
}
