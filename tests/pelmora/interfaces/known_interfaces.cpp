// Every interface of the library: whose objects have it, and on which other interface it stands.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "VekOzmItfMetaClass.h"
#include "VekOzmVirtual.h"
#include "VekOzmVirtualMetaClass.h"
#include "pelmora/analysis/VekLocalAnalysis1D.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/analysis/VekLocalComparison2D.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/approximation/VekMathNurbsCurveTools.h"
#include "pelmora/approximation/VekMathNurbsSurfaceTools.h"
#include "pelmora/approximation/VekNurbsCurveTools.h"
#include "pelmora/approximation/VekNurbsQuality.h"
#include "pelmora/approximation/VekNurbsSurfaceTools.h"
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekEnhancedDistanceTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/blend/VekSurTo2DGlobalCompositionMapping.h"
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"
#include "pelmora/blend/VekSurTo2DMapping.h"
#include "pelmora/characteristic/VekExtractTangentAlongDir.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/civil/VekApproxCivilCurve.h"
#include "pelmora/civil/VekApproxClothoide.h"
#include "pelmora/civil/VekCivilCurveRecognizer.h"
#include "pelmora/civil/VekUnfoldCreaseCurveToExtrudeProfile.h"
#include "pelmora/clash/VekClash2D.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurveSurface.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfCurves.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h"
#include "pelmora/comparison/VekCurveAffineSupport.h"
#include "pelmora/comparison/VekDeviationLnCrv.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"
#include "pelmora/comparison/VekExtractSameTangent.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/comparison/VekSurfaceClosure.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"
#include "pelmora/construction/VekPConicsComputation.h"
#include "pelmora/construction/VekTangentLinePtPCrv.h"
#include "pelmora/construction/VekTriTangentPCrv.h"
#include "pelmora/curve_tools/VekBendOperator.h"
#include "pelmora/curve_tools/VekBoxUVFrom3DLoop.h"
#include "pelmora/curve_tools/VekCombiViewPCrv.h"
#include "pelmora/curve_tools/VekPLineOnMultiSurface.h"
#include "pelmora/curve_tools/VekRollLinesComputation.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/distance/VekInclusionPtPCrv.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/distance/VekProjectionInDirectionPtSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/extension/VekDesextrapolator.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolMultiSurface.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/extension/VekMaxOffset.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/extension/VekTwistAnalysis.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionMultiSurface.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekIntersectionTriSur.h"
#include "pelmora/intersection/VekOrientationLoop.h"
#include "pelmora/intersection/VekPositionPtLoop.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/mass/VekCurveCurvilinearParameterization.h"
#include "pelmora/mass/VekCurveUserParameterization.h"
#include "pelmora/mass/VekDynMassProperties1D.h"
#include "pelmora/mass/VekMassProperties1D.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"
#include "pelmora/projection/VekLayDownCrvSur.h"
#include "pelmora/projection/VekListOfProjectionCrvSur.h"
#include "pelmora/projection/VekProjectionCrvSur.h"
#include "pelmora/projection/VekProjectionPtCrv.h"
#include "pelmora/recognition/VekConvertCurveToCanonic.h"
#include "pelmora/recognition/VekCurveToCanonic.h"
#include "pelmora/recognition/VekProfileRecognizer.h"
#include "pelmora/recognition/VekSetOfPointsToCanonic.h"
#include "pelmora/recognition/VekSurfaceRecognizer.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

namespace {

// An object that says it is of a class.
struct Claiming : VekOzmVirtual {
  // The record is kept by reference and must outlive the object. The ones used here are the static
  // records of the classes.
  explicit Claiming(const VekOzmVirtualMetaClass& record) : record_(record) {}
  // The answer is the record handed in and not one of Claiming itself. The object thus passes for
  // a blend or an intersection without any geometry or factory to build one from.
  const VekOzmVirtualMetaClass& GetMetaClass() const override { return record_; }
  const VekOzmVirtualMetaClass& record_;
};

// One row of the table: an interface, given by the class that it wraps and by the interface that
// it stands on. Its own name is not stored but derived from these two, so a row cannot contradict
// itself.
struct Known {
  // At least seven characters long, because GetName reads that many without looking for the end.
  const char* parent;
  // Points to a static record and is not owned. Records are compared by address below, so it has
  // to be the record itself and not an equal one.
  const VekOzmVirtualMetaClass* wrapped;
  // The family comes from the parent and the rest from the class, less its first three letters.
  // With the parent VekIPGMOperator the class VekConnect gives VekIPGM + Connect, that is
  // VekIPGMConnect.
  std::string GetName() const { return std::string(parent, 7) + (wrapped->GetName() + 3); }  // VekIPGM, VekIOzm
};

// Appends one row for each class, from left to right, all with the same parent. The classes must
// be named in the call, as nothing in the arguments tells them.
template <class... Wrapped>
void Add(std::vector<Known>& all, const char* parent) {
  (all.push_back({parent, &Wrapped::StaticMetaClass()}), ...);
}

// The table is written by hand, one call for each parent. A class may stand in it twice, once for
// each family: VekLocalAnalysis2D gives VekIOzmLocalAnalysis2D and VekIPGMLocalAnalysis2D. The
// names are therefore distinct where the classes are not. An interface that is not entered here is
// not tested.
std::vector<Known> GetAll() {
  std::vector<Known> all;
  // VekLocalAnalysis1D and the two tools for mathematical NURBS appear in this family alone.
  Add<VekDistanceTool, VekLocalAnalysis1D, VekLocalAnalysis2D, VekMathNurbsCurveTools, VekMathNurbsSurfaceTools>(
      all, "VekIOzmVirtual");
  // All of these come again below under VekIPGMOperator, so each class here has an interface in
  // both families.
  Add<VekConfusionPtOnCrvPtOnCrv, VekConfusionPtOnSurPtOnSur, VekDistanceMinPtCrv, VekDynMassProperties1D,
      VekEdgeCurveComputation, VekInclusionPtCrv, VekIntersectionCrvCrv, VekSurTo2DGlobalMapping>(all,
                                                                                                  "VekIOzmOperator");
  // The same holds for these: each comes again under VekIPGMGeoOperator.
  Add<VekConvertCurveToCanonic, VekCurveCurvilinearParameterization, VekCurveUserParameterization, VekDistanceMinCrvCrv,
      VekDistanceMinPtSur, VekInclusionPtSur, VekIntersectionCrvSur, VekIntersectionSurSur, VekNurbsCurveTools,
      VekNurbsSurfaceTools, VekProjectionCrvSur, VekProjectionPtCrv, VekProjectionPtSur, VekReflectCurve>(
      all, "VekIOzmGeoOperator");
  Add<VekDistanceTool, VekLocalAnalysis2D, VekLocalComparison2D>(all, "VekIPGMVirtual");
  // Three of the classes listed here give interfaces that are parents themselves further down:
  // VekConnectTool, VekDynMassProperties1D and VekSurTo2DGlobalMapping.
  Add<VekCombiViewPCrv, VekConfusionPtOnCrvPtOnCrv, VekConfusionPtOnSurPtOnSur, VekConnect,
      VekConnectCheckerInterfaceOfCurveSurface, VekConnectCheckerInterfaceOfCurves, VekConnectTool, VekCornerPCrvPCrv,
      VekDistanceMinPtCrv, VekDynMassProperties1D, VekEdgeCurveComputation, VekExtractSameTangent,
      VekExtractTangentAlongDir, VekFrFApproxCurve, VekFrFApproxSurface, VekInclusionPtCrv, VekInclusionPtPCrv,
      VekIntersectionCrvCrv, VekListOfProjectionCrvSur, VekMaxOffset, VekNurbsQuality, VekProjectionInDirectionPtSur,
      VekSetOfPointsToCanonic, VekSurTo2DGlobalMapping, VekSurTo2DMapping, VekSurfaceClosure, VekTangentLinePtPCrv,
      VekTriTangentPCrv>(all, "VekIPGMOperator");
  // VekCanonicalProjectionCrvSur in this group gives the parent of VekIPGMCurveToCanonic below.
  Add<VekApproxCivilCurve, VekApproxClothoide, VekAutoIntersectionPCrv, VekBendOperator, VekBoxUVFrom3DLoop,
      VekCanonicalProjectionCrvSur, VekCivilCurveRecognizer, VekClash2D, VekConfusionCrvCrv,
      VekConnectCheckerInterfaceOfSurfaces, VekConvertCurveToCanonic, VekCrvLengths, VekCurveAffineSupport,
      VekCurveCurvilinearParameterization, VekCurveUserParameterization, VekDesextrapolator, VekDeviationLnCrv,
      VekDistanceCrvSur, VekDistanceMinCrvCrv, VekDistanceMinPtSur, VekDistanceSurSur, VekExtrapolCurve,
      VekExtrapolMultiSurface, VekExtrapolSurface, VekGeoOctreeSolver, VekIdenticalSurSur, VekInclusionPtSur,
      VekIntersectionCrvSur, VekIntersectionMultiSurface, VekIntersectionPCrvPCrv, VekIntersectionSurSur,
      VekIntersectionTriSur, VekLayDownCrvSur, VekMaxCurveCurvature, VekNurbsCurveTools, VekNurbsSurfaceTools,
      VekOffsetOperator, VekOrientationLoop, VekPConicsComputation, VekPLineOnMultiSurface, VekPositionPtLoop,
      VekProfileRecognizer, VekProjectionCrvSur, VekProjectionPtCrv, VekProjectionPtSur, VekReflectCurve,
      VekRollLinesComputation, VekSurfaceRecognizer, VekSurfaceToCanonic, VekSurfacesGridConcatenate,
      VekTryConfusionCrvCrv, VekTwistAnalysis, VekUnfoldCreaseCurveToExtrudeProfile>(all, "VekIPGMGeoOperator");
  // From here on the parents are interfaces that have a row of their own, so a class must be
  // entered under the nearest one and not under the general operator.
  Add<VekChamferTool, VekConstantFilletTool, VekParallelConnectTool>(all, "VekIPGMConnectTool");
  // The first class keeps the end of its name, which gives VekIPGMDistanceToolProtected beside the
  // parent VekIPGMDistanceTool.
  Add<VekDistanceToolProtected, VekEnhancedDistanceTool>(all, "VekIPGMDistanceTool");
  // The planar mapping has an interface in both families, and each stands on the global mapping of
  // its own family. The composition has only the one in the next group.
  Add<VekSurTo2DGlobalPlanarMapping>(all, "VekIOzmSurTo2DGlobalMapping");
  Add<VekSurTo2DGlobalCompositionMapping, VekSurTo2DGlobalPlanarMapping>(all, "VekIPGMSurTo2DGlobalMapping");
  Add<VekCurveToCanonic>(all, "VekIPGMCanonicalProjectionCrvSur");
  Add<VekMassProperties1D>(all, "VekIPGMDynMassProperties1D");
  return all;
}

}  // namespace

// Asks for every interface on an object of every class in the table. It must be there exactly when
// the class is the wrapped one or derives from it, and must then lead back to the wrapped class
// and to the parent in the table.
TEST(KnownInterfaces, BelongToTheirClassAlone) {
  const std::vector<Known> all = GetAll();
  for (const Known& known : all) {
    const std::string name = known.GetName();
    // The identifier is computed from the name alone. A slip in the table thus shows up as an
    // interface that is not found on its own class.
    const GUID id = VekMakeInterfaceId(name);
    for (const Known& other : all) {
      // The object is a temporary and gone after this line, while the record that was found is
      // used further on.
      const VekOzmItfMetaClass* const record = VekOzmItfMetaClass::Find(id, Claiming(*other.wrapped));
      // Works both ways: an interface that is missing on a derived class fails, and so does one
      // that turns up on a stranger. If A derives from B, the interface of B is found on A, but
      // that of A is not found on B. The first mismatch ends the test.
      ASSERT_EQ(record != nullptr, other.wrapped->IsAKindOf(*known.wrapped))
          << name << " of " << other.wrapped->GetName();
      // Not found, and rightly so, as the line above has established. There is no parent to look
      // at.
      if (!record) continue;
      // Even when the object is of a derived class, the record must name the class that introduced
      // the interface.
      EXPECT_EQ(&record->GetImplementation(), known.wrapped) << name;
      // An assertion that ends the test, because the next line follows the pointer.
      ASSERT_TRUE(record->GetParent()) << name;
      // The parent is compared by identifier, so it need not have a row itself: VekIOzmVirtual and
      // VekIPGMOperator have none.
      EXPECT_TRUE(record->GetParent()->GetId() == VekMakeInterfaceId(known.parent)) << name;
    }
  }
}
