// Blends that grow along their track.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "SplineSurface.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathVector2D.h"
#include "VekNurbsSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/extension/VekExtrapolSurface.h"

namespace {

struct LongModel : BlendModel {
  VekSurface* MakeHills(double slope, double height) {
    return MakeSplineSurface(
        factory,
        [=](double u, double v) {
          const double x = 100 * u, y = 120 * v - 60;
          return VekMathPoint(x, y, slope * y + height * std::sin(0.05 * x + 0.02 * y) + 0.002 * y * y);
        },
        100, 120);
  }
  std::vector<std::unique_ptr<VekConnectTool>> MakeTools() {
    VekCurve* const spine = factory->CreateLine(VekMathPoint(-60, 0, 0), VekMathPoint(160, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    VekLaw *const size = factory->CreateLinearLaw(0, 4, 1, 9), *const mapping = factory->CreateLinearLaw(
                                                                   on.GetLowParam(), 0, on.GetHighParam(), 1);
    std::vector<std::unique_ptr<VekConnectTool>> tools;
    tools.push_back(std::make_unique<VekConstantFilletTool>(newest, 6));
    tools.push_back(std::make_unique<VekChordalFilletTool>(newest, 6));
    tools.push_back(std::make_unique<VekVariableFilletTool>(newest, spine, size, mapping));
    tools.push_back(std::make_unique<VekVariableChordalFilletTool>(newest, spine, size, mapping));
    tools.push_back(std::make_unique<VekChamferTool>(newest, 6, 4, VekChamferD1D2ToolType));
    tools.push_back(std::make_unique<VekChamferTool>(newest, 6, 0.4, VekChamferD1A1ToolType));
    tools.push_back(std::make_unique<VekChamferTool>(newest, 6, 0.4, VekChamferDA1ToolType));
    tools.push_back(std::make_unique<VekChamferTool>(newest, 6, 5.5, VekChamferApproxD1D2ToolType));
    return tools;
  }
  void Grow(VekSurface* surface, double length) {
    for (const auto side : {VekExtrapolSurface::LowU, VekExtrapolSurface::HighU}) {
      const VekSurLimits limits = surface->GetMaxLimits();
      const bool isLow = side == VekExtrapolSurface::LowU;
      const VekSurParam from = isLow ? limits.GetLow() : limits.GetHigh();
      VekExtrapolSurface(factory, surface, &from, side, VekMathVector2D(isLow ? -length : length, 0), 0, newest,
                         VekExtrapolSurface::ParameterForm)
          .Run();
    }
  }
};

double GetLength(const VekSurface& blend) {
  const VekSurLimits limits = blend.GetMaxLimits();
  return limits.GetHigh().GetParamU() - limits.GetLow().GetParamU();
}

}  // namespace

// A part of a blend, grown beyond the supports, which grow with it, is the blend of the longer supports.
TEST(LongerBlends, AreThoseOfLongerSupports) {
  for (size_t kind = 0; kind < LongModel().MakeTools().size(); ++kind) {
    LongModel model;
    const std::vector<std::unique_ptr<VekConnectTool>> tools = model.MakeTools();
    const BlendSupport first{model.MakeHills(0.6, 8), 1}, second{model.MakeHills(-0.5, 5), 1};
    const std::unique_ptr<VekConnect> blend = model.Create(first, second, *tools[kind]);
    blend->Run();
    blend->Beginning();
    ASSERT_TRUE(blend->Next()) << kind;
    VekConnectPieceCx2* const piece = blend->GetPiece();
    VekCrvParam ends[2];
    int orientation;
    piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    const double low = ends[0].GetParam(), length = ends[1].GetParam() - low;
    ends[0].SetParam(low + 0.4 * length), ends[1].SetParam(low + 0.6 * length);
    VekSurface* surface = nullptr;
    piece->CreateSurface(surface, orientation, ends[0], ends[1], 0, 0, nullptr);
    const double before = GetLength(*surface);
    model.Grow(surface, 0.4 * length + 20);
    EXPECT_NEAR(GetLength(*surface), before + 2 * (0.4 * length + 20), 1e-6) << kind;
    const BlendPiece grown{piece, surface, orientation, {}};
    ExpectCovered(grown, model.Blend(first, second, *tools[kind]));
  }
}

// As far along as it was asked for, and as wide.
TEST(LongerBlends, GrowAcrossAtOnce) {
  LongModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::vector<BlendPiece> blends = model.Blend({model.MakeHills(0.6, 8), 1}, {model.MakeHills(-0.5, 5), 1}, tool);
  ASSERT_FALSE(blends.empty());
  VekSurface* const blend = blends[0].surface;
  const VekSurLimits before = blend->GetMaxLimits();
  const VekSurParam from = before.GetHigh();
  EXPECT_EQ(VekExtrapolSurface(model.factory, blend, &from, VekExtrapolSurface::HighUHighV, VekMathVector2D(20, 2), 0,
                               model.newest, VekExtrapolSurface::ParameterForm)
                .Run(),
            1);
  const VekSurParam to = blend->GetMaxLimits().GetHigh();
  EXPECT_NEAR(to.GetParamU(), from.GetParamU() + 20, 1e-6);
  EXPECT_NEAR(to.GetParamV(), from.GetParamV() + 2, 1e-9);
}

TEST(LongerBlends, AreWiderPlanesBetweenPlanes) {
  LongModel model;
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
      wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50), -1};
  VekChamferTool tool(model.newest, 4, 4, VekChamferD1D2ToolType);
  const std::vector<BlendPiece> blends = model.Blend(floor, wall, tool);
  ASSERT_EQ(blends.size(), 1u);
  model.Grow(blends[0].surface, 10);
  EXPECT_NEAR(GetLength(*blends[0].surface), 120, 1e-9);
}
