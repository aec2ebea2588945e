// The dump of a blend's start points sees the tools and supports through a view that their family registers.
#include <gtest/gtest.h>

#include <string>

#include "VekConnectView.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekPlane.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

// Stands in for a tool behind the library's pointer type. Its members are reached through the
// functions of the view below.
struct Tool {
  int type;
  VekCurve* spine;
};
// One of the two pointers is set and the other is null, which tells a curve support from a surface
// support.
struct Support {
  VekSurface* surface;
  VekCurve* curve;
};
// Works in both directions: the test hides its own structs behind library pointers, and the view
// turns them back. The result may be read just as the type the object really has.
template <class To, class From>
const To* As(const From* object) {
  return reinterpret_cast<const To*>(object);
}

// The order of the functions is fixed by VekConnectView. The second and third both answer with the
// same spine.
const VekConnectView view = {[](const VekConnectTool* tool) { return As<Tool>(tool)->type; },
                             [](const VekConnectTool* tool) { return As<Tool>(tool)->spine; },
                             [](const VekConnectTool* tool) { return As<Tool>(tool)->spine; },
                             [](const VekConnectSupport* support) { return As<Support>(support)->surface; },
                             [](const VekConnectSupport* support) { return As<Support>(support)->curve; }};

}  // namespace

TEST(ToolsBlendStarts, DrawsWhatTheCoordinatesStandFor) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  VekLine* const edge = factory->CreateLine(VekMathPoint(0, 0, 5), VekMathPoint(10, 0, 5));
  VekLine* const spine = factory->CreateLine(VekMathPoint(0, 9, 9), VekMathPoint(10, 9, 9));
  Support onCurve{nullptr, edge}, onPlane{plane, nullptr};
  const VekConnectView* const former = VekConnectView::Get();
  // A copy and not the pointer, so the former view can be put back whatever happens to the
  // registered one. If there was none, an empty view is restored.
  const VekConnectView kept = former ? *former : VekConnectView();
  VekConnectView::Registration registration(view);

  // A curve support takes one coordinate and a plane two, so type 1 needs 1 + 2 = 3 numbers, type
  // 2 one more for the spine, and type 3 2 + 2 = 4. The unknown type 99 must draw nothing.
  const struct {
    int type;
    std::vector<double> start;
    Support *first, *second;
    int drawn;
  } cases[] = {{1, {2, 3, 4}, &onCurve, &onPlane, 3},     // two contacts and the segment between them
               {2, {2, 3, 4, 1}, &onCurve, &onPlane, 6},  // and the point on the spine with its two segments
               {3, {1, 2, 3, 4}, &onPlane, &onPlane, 3},
               {99, {1, 2, 3, 4}, &onPlane, &onPlane, 0}};
  for (const auto& [type, start, first, second, drawn] : cases) {
    const Tool tool{type, spine};
    VekMathSetOfPointsND inits(static_cast<int>(start.size()));
    inits.AddPoint(start.data());
    VekOzmOutput out(VekOzmOutput::Memory);
    // Drawn objects stay in the factory from case to case, so the difference is what counts.
    const int before = factory->GetNumberOfObjects();
    VekGeoUtility::DumpInit(
        out, As<VekConnectTool>(&tool), factory, &inits, const_cast<VekConnectSupport*>(As<VekConnectSupport>(first)),
        const_cast<VekConnectSupport*>(As<VekConnectSupport>(second)), nullptr, nullptr, inits.GetDimension());
    EXPECT_EQ(factory->GetNumberOfObjects() - before, drawn) << type;
    std::string text;
    out.Get(text);
    // Searching backwards from position 0 can match at the very start alone, which makes this a
    // test of the prefix. The text is expected even for the type that draws nothing.
    EXPECT_EQ(text.rfind("Init 1\t\t:  " + std::to_string(static_cast<int>(start[0])) + "  ", 0), 0u) << text;
  }
  VekConnectView::Registration back(kept);
  VekCloseOzmContainer(factory);
}
