#include "VekConfusionOfPointsImpls.h"
#include "VekCurveParameterizationImpls.h"
#include "VekIOzmDynMassProperties1DImpl.h"
#include "VekIOzmLocalAnalysis1DImpl.h"
#include "VekIOzmMathNurbsCurveToolsImpl.h"
#include "VekIOzmMathNurbsSurfaceToolsImpl.h"
#include "VekIOzmSurTo2DGlobalPlanarMappingImpl.h"
#include "VekIPGMApproxCivilCurveImpl.h"
#include "VekIPGMApproxClothoideImpl.h"
#include "VekIPGMAutoIntersectionPCrvImpl.h"
#include "VekIPGMBendOperatorImpl.h"
#include "VekIPGMBoxUVFrom3DLoopImpl.h"
#include "VekIPGMCanonicalProjectionCrvSurImpl.h"
#include "VekIPGMChamferToolImpl.h"
#include "VekIPGMCivilCurveRecognizerImpl.h"
#include "VekIPGMClash2DImpl.h"
#include "VekIPGMCombiViewPCrvImpl.h"
#include "VekIPGMConfusionCrvCrvImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfCurvesImpl.h"
#include "VekIPGMConnectCheckerInterfaceOfSurfacesImpl.h"
#include "VekIPGMConnectImpl.h"
#include "VekIPGMConstantFilletToolImpl.h"
#include "VekIPGMConvertCurveToCanonicImpl.h"
#include "VekIPGMCornerPCrvPCrvImpl.h"
#include "VekIPGMCrvLengthsImpl.h"
#include "VekIPGMCurveAffineSupportImpl.h"
#include "VekIPGMCurveToCanonicImpl.h"
#include "VekIPGMDesextrapolatorImpl.h"
#include "VekIPGMDeviationLnCrvImpl.h"
#include "VekIPGMDistanceCrvSurImpl.h"
#include "VekIPGMDistanceMinCrvCrvImpl.h"
#include "VekIPGMDistanceMinPtCrvImpl.h"
#include "VekIPGMDistanceMinPtSurImpl.h"
#include "VekIPGMDistanceSurSurImpl.h"
#include "VekIPGMDistanceToolProtectedImpl.h"
#include "VekIPGMDynMassProperties1DImpl.h"
#include "VekIPGMEdgeCurveComputationImpl.h"
#include "VekIPGMExtractSameTangentImpl.h"
#include "VekIPGMExtractTangentAlongDirImpl.h"
#include "VekIPGMExtrapolCurveImpl.h"
#include "VekIPGMExtrapolMultiSurfaceImpl.h"
#include "VekIPGMExtrapolSurfaceImpl.h"
#include "VekIPGMFrFApproxCurveImpl.h"
#include "VekIPGMFrFApproxSurfaceImpl.h"
#include "VekIPGMGeoOctreeSolverImpl.h"
#include "VekIPGMIdenticalSurSurImpl.h"
#include "VekIPGMInclusionPtCrvImpl.h"
#include "VekIPGMInclusionPtPCrvImpl.h"
#include "VekIPGMInclusionPtSurImpl.h"
#include "VekIPGMIntersectionCrvCrvImpl.h"
#include "VekIPGMIntersectionCrvSurImpl.h"
#include "VekIPGMIntersectionMultiSurfaceImpl.h"
#include "VekIPGMIntersectionPCrvPCrvImpl.h"
#include "VekIPGMIntersectionSurSurImpl.h"
#include "VekIPGMIntersectionTriSurImpl.h"
#include "VekIPGMLayDownCrvSurImpl.h"
#include "VekIPGMListOfProjectionCrvSurImpl.h"
#include "VekIPGMLocalAnalysis2DImpl.h"
#include "VekIPGMLocalComparison2DImpl.h"
#include "VekIPGMMassProperties1DImpl.h"
#include "VekIPGMMaxCurveCurvatureImpl.h"
#include "VekIPGMMaxOffsetImpl.h"
#include "VekIPGMNurbsCurveToolsImpl.h"
#include "VekIPGMNurbsQualityImpl.h"
#include "VekIPGMNurbsSurfaceToolsImpl.h"
#include "VekIPGMOffsetOperatorImpl.h"
#include "VekIPGMOrientationLoopImpl.h"
#include "VekIPGMPConicsComputationImpl.h"
#include "VekIPGMPLineOnMultiSurfaceImpl.h"
#include "VekIPGMParallelConnectToolImpl.h"
#include "VekIPGMPositionPtLoopImpl.h"
#include "VekIPGMProfileRecognizerImpl.h"
#include "VekIPGMProjectionCrvSurImpl.h"
#include "VekIPGMProjectionInDirectionPtSurImpl.h"
#include "VekIPGMProjectionPtCrvImpl.h"
#include "VekIPGMProjectionPtSurImpl.h"
#include "VekIPGMReflectCurveImpl.h"
#include "VekIPGMRollLinesComputationImpl.h"
#include "VekIPGMSetOfPointsToCanonicImpl.h"
#include "VekIPGMSurTo2DGlobalCompositionMappingImpl.h"
#include "VekIPGMSurTo2DGlobalPlanarMappingImpl.h"
#include "VekIPGMSurTo2DMappingImpl.h"
#include "VekIPGMSurfaceClosureImpl.h"
#include "VekIPGMSurfaceRecognizerImpl.h"
#include "VekIPGMSurfaceToCanonicImpl.h"
#include "VekIPGMSurfacesGridConcatenateImpl.h"
#include "VekIPGMTangentLinePtPCrvImpl.h"
#include "VekIPGMTriTangentPCrvImpl.h"
#include "VekIPGMTryConfusionCrvCrvImpl.h"
#include "VekIPGMTwistAnalysisImpl.h"
#include "VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl.h"
#include "pelmora/interfaces/VekIOzmDistanceToolImpl.h"
#include "pelmora/interfaces/VekIPGMEnhancedDistanceToolImpl.h"

// Registered at load time, so that an identifier is found before any object was wrapped.
[[maybe_unused]] static const VekOzmItfMetaClass* const known[] = {
    &VekIOzmGeoOperatorImpl::Record(),
    &VekIPGMGeoOperatorImpl::Record(),
    &VekIPGMConnectToolImpl::Record(),
    &VekIOzmLocalAnalysis1DImpl::Record(),
    &VekIOzmLocalAnalysis2DImpl::Record(),
    &VekIPGMLocalAnalysis2DImpl::Record(),
    &VekIPGMLocalComparison2DImpl::Record(),
    &VekIPGMMaxCurveCurvatureImpl::Record(),
    &VekIOzmMathNurbsCurveToolsImpl::Record(),
    &VekIOzmMathNurbsSurfaceToolsImpl::Record(),
    &VekIOzmNurbsCurveToolsImpl::Record(),
    &VekIOzmNurbsSurfaceToolsImpl::Record(),
    &VekIPGMFrFApproxCurveImpl::Record(),
    &VekIPGMFrFApproxSurfaceImpl::Record(),
    &VekIPGMNurbsCurveToolsImpl::Record(),
    &VekIPGMNurbsQualityImpl::Record(),
    &VekIPGMNurbsSurfaceToolsImpl::Record(),
    &VekIPGMSurfacesGridConcatenateImpl::Record(),
    &VekIOzmDistanceToolImpl::Record(),
    &VekIOzmSurTo2DGlobalMappingImpl::Record(),
    &VekIOzmSurTo2DGlobalPlanarMappingImpl::Record(),
    &VekIPGMChamferToolImpl::Record(),
    &VekIPGMConnectImpl::Record(),
    &VekIPGMConstantFilletToolImpl::Record(),
    &VekIPGMDistanceToolImpl::Record(),
    &VekIPGMDistanceToolProtectedImpl::Record(),
    &VekIPGMEnhancedDistanceToolImpl::Record(),
    &VekIPGMParallelConnectToolImpl::Record(),
    &VekIPGMSurTo2DGlobalCompositionMappingImpl::Record(),
    &VekIPGMSurTo2DGlobalMappingImpl::Record(),
    &VekIPGMSurTo2DGlobalPlanarMappingImpl::Record(),
    &VekIPGMSurTo2DMappingImpl::Record(),
    &VekIOzmReflectCurveImpl::Record(),
    &VekIPGMExtractTangentAlongDirImpl::Record(),
    &VekIPGMReflectCurveImpl::Record(),
    &VekIPGMApproxCivilCurveImpl::Record(),
    &VekIPGMApproxClothoideImpl::Record(),
    &VekIPGMCivilCurveRecognizerImpl::Record(),
    &VekIPGMUnfoldCreaseCurveToExtrudeProfileImpl::Record(),
    &VekIPGMClash2DImpl::Record(),
    &VekIOzmConfusionPtOnCrvPtOnCrvImpl::Record(),
    &VekIOzmConfusionPtOnSurPtOnSurImpl::Record(),
    &VekIOzmEdgeCurveComputationImpl::Record(),
    &VekIPGMConfusionCrvCrvImpl::Record(),
    &VekIPGMConfusionPtOnCrvPtOnCrvImpl::Record(),
    &VekIPGMConfusionPtOnSurPtOnSurImpl::Record(),
    &VekIPGMConnectCheckerInterfaceOfCurveSurfaceImpl::Record(),
    &VekIPGMConnectCheckerInterfaceOfCurvesImpl::Record(),
    &VekIPGMConnectCheckerInterfaceOfSurfacesImpl::Record(),
    &VekIPGMCurveAffineSupportImpl::Record(),
    &VekIPGMDeviationLnCrvImpl::Record(),
    &VekIPGMEdgeCurveComputationImpl::Record(),
    &VekIPGMExtractSameTangentImpl::Record(),
    &VekIPGMIdenticalSurSurImpl::Record(),
    &VekIPGMSurfaceClosureImpl::Record(),
    &VekIPGMTryConfusionCrvCrvImpl::Record(),
    &VekIPGMCornerPCrvPCrvImpl::Record(),
    &VekIPGMPConicsComputationImpl::Record(),
    &VekIPGMTangentLinePtPCrvImpl::Record(),
    &VekIPGMTriTangentPCrvImpl::Record(),
    &VekIPGMBendOperatorImpl::Record(),
    &VekIPGMBoxUVFrom3DLoopImpl::Record(),
    &VekIPGMCombiViewPCrvImpl::Record(),
    &VekIPGMPLineOnMultiSurfaceImpl::Record(),
    &VekIPGMRollLinesComputationImpl::Record(),
    &VekIOzmDistanceMinCrvCrvImpl::Record(),
    &VekIOzmDistanceMinPtCrvImpl::Record(),
    &VekIOzmDistanceMinPtSurImpl::Record(),
    &VekIOzmInclusionPtCrvImpl::Record(),
    &VekIOzmInclusionPtSurImpl::Record(),
    &VekIOzmProjectionPtSurImpl::Record(),
    &VekIPGMDistanceCrvSurImpl::Record(),
    &VekIPGMDistanceMinCrvCrvImpl::Record(),
    &VekIPGMDistanceMinPtCrvImpl::Record(),
    &VekIPGMDistanceMinPtSurImpl::Record(),
    &VekIPGMDistanceSurSurImpl::Record(),
    &VekIPGMInclusionPtCrvImpl::Record(),
    &VekIPGMInclusionPtPCrvImpl::Record(),
    &VekIPGMInclusionPtSurImpl::Record(),
    &VekIPGMProjectionInDirectionPtSurImpl::Record(),
    &VekIPGMProjectionPtSurImpl::Record(),
    &VekIPGMDesextrapolatorImpl::Record(),
    &VekIPGMExtrapolCurveImpl::Record(),
    &VekIPGMExtrapolMultiSurfaceImpl::Record(),
    &VekIPGMExtrapolSurfaceImpl::Record(),
    &VekIPGMMaxOffsetImpl::Record(),
    &VekIPGMOffsetOperatorImpl::Record(),
    &VekIPGMTwistAnalysisImpl::Record(),
    &VekIOzmIntersectionCrvCrvImpl::Record(),
    &VekIOzmIntersectionCrvSurImpl::Record(),
    &VekIOzmIntersectionSurSurImpl::Record(),
    &VekIPGMAutoIntersectionPCrvImpl::Record(),
    &VekIPGMGeoOctreeSolverImpl::Record(),
    &VekIPGMIntersectionCrvCrvImpl::Record(),
    &VekIPGMIntersectionCrvSurImpl::Record(),
    &VekIPGMIntersectionMultiSurfaceImpl::Record(),
    &VekIPGMIntersectionPCrvPCrvImpl::Record(),
    &VekIPGMIntersectionSurSurImpl::Record(),
    &VekIPGMIntersectionTriSurImpl::Record(),
    &VekIPGMOrientationLoopImpl::Record(),
    &VekIPGMPositionPtLoopImpl::Record(),
    &VekIOzmCurveCurvilinearParameterizationImpl::Record(),
    &VekIOzmCurveUserParameterizationImpl::Record(),
    &VekIOzmDynMassProperties1DImpl::Record(),
    &VekIPGMCrvLengthsImpl::Record(),
    &VekIPGMCurveCurvilinearParameterizationImpl::Record(),
    &VekIPGMCurveUserParameterizationImpl::Record(),
    &VekIPGMDynMassProperties1DImpl::Record(),
    &VekIPGMMassProperties1DImpl::Record(),
    &VekIOzmProjectionCrvSurImpl::Record(),
    &VekIOzmProjectionPtCrvImpl::Record(),
    &VekIPGMCanonicalProjectionCrvSurImpl::Record(),
    &VekIPGMLayDownCrvSurImpl::Record(),
    &VekIPGMListOfProjectionCrvSurImpl::Record(),
    &VekIPGMProjectionCrvSurImpl::Record(),
    &VekIPGMProjectionPtCrvImpl::Record(),
    &VekIOzmConvertCurveToCanonicImpl::Record(),
    &VekIPGMConvertCurveToCanonicImpl::Record(),
    &VekIPGMCurveToCanonicImpl::Record(),
    &VekIPGMProfileRecognizerImpl::Record(),
    &VekIPGMSetOfPointsToCanonicImpl::Record(),
    &VekIPGMSurfaceRecognizerImpl::Record(),
    &VekIPGMSurfaceToCanonicImpl::Record(),
};
