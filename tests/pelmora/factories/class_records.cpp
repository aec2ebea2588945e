// Hosts find interfaces by the record of a class.
#include <gtest/gtest.h>

#include <set>
#include <string>

#include "VekOzmVirtualMetaClass.h"
#include "pelmora/analysis/VekLocalAnalysis1D.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/analysis/VekLocalComparison2D.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/approximation/VekMathNurbsCurveTools.h"
#include "pelmora/approximation/VekMathNurbsSurfaceTools.h"
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"
#include "pelmora/civil/VekApproxCivilCurve.h"
#include "pelmora/civil/VekApproxClothoide.h"
#include "pelmora/civil/VekCivilCurveRecognizer.h"
#include "pelmora/civil/VekUnfoldCreaseCurveToExtrudeProfile.h"
#include "pelmora/comparison/VekCurveAffineSupport.h"
#include "pelmora/comparison/VekDeviationLnCrv.h"
#include "pelmora/comparison/VekExtractSameTangent.h"
#include "pelmora/construction/VekPConicsComputation.h"
#include "pelmora/curve_tools/VekRollLinesComputation.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"
#include "pelmora/intersection/VekOrientationLoop.h"
#include "pelmora/intersection/VekPositionPtLoop.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"
#include "pelmora/recognition/VekConvertCurveToCanonic.h"
#include "pelmora/recognition/VekCurveToCanonic.h"
#include "pelmora/recognition/VekSetOfPointsToCanonic.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

namespace {

// The pack expands into one StaticMetaClass().GetName() call per class, and the set keeps equal
// names once, so any repeat leaves it smaller than the list. A class without a StaticMetaClass of
// its own still compiles, because name lookup finds the one it inherits. It then yields the name
// of its base, which shows up only if that base, or another class falling back on it, is in the
// list too. If one of 28 classes does so, 27 names meet an expected 28.
template <class... Classes>
void ExpectOwnRecords() {
  // Holding the names as std::string compares their text, not the addresses of any character
  // arrays behind them.
  const std::set<std::string> names{Classes::StaticMetaClass().GetName()...};
  EXPECT_EQ(names.size(), sizeof...(Classes));
}

}  // namespace

// A class that shared the record of its base would let any operator answer for its interface.
TEST(ClassRecords, OperatorsHaveTheirOwn) {
  // The bases stand in the same list as the operators, since a borrowed record is only noticed
  // next to its owner. Nothing is constructed here, as the check needs static members alone. A new
  // operator has to be added by hand, and naming a class twice fails the test just as a shared
  // record does.
  ExpectOwnRecords<VekGeoOperator, VekOzmOperator, VekApproxCivilCurve, VekApproxClothoide, VekAutoIntersectionPCrv,
                   VekCanonicalProjectionCrvSur, VekCivilCurveRecognizer, VekConvertCurveToCanonic, VekCrvLengths,
                   VekCurveAffineSupport, VekCurveToCanonic, VekDeviationLnCrv, VekExtractSameTangent,
                   VekGeoOctreeSolver, VekLocalAnalysis1D, VekLocalAnalysis2D, VekLocalComparison2D,
                   VekMathNurbsCurveTools, VekMathNurbsSurfaceTools, VekMaxCurveCurvature, VekOrientationLoop,
                   VekPConicsComputation, VekPositionPtLoop, VekRollLinesComputation, VekSetOfPointsToCanonic,
                   VekSurfaceToCanonic, VekSurfacesGridConcatenate, VekUnfoldCreaseCurveToExtrudeProfile>();
}
