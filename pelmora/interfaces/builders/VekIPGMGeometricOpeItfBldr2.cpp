#include "VekIPGMGeometricOpeItfBldr2.h"

#include <iterator>

#include "VekBuilder.h"
#include "VekFactoryTools.h"
#include "VekIPGMAutoIntersectionPCrvImpl.h"
#include "VekIPGMChamferToolImpl.h"
#include "VekIPGMCombiViewPCrvImpl.h"
#include "VekIPGMConnectImpl.h"
#include "VekIPGMConstantFilletToolImpl.h"
#include "VekIPGMCurveToCanonicImpl.h"
#include "VekIPGMDesextrapolatorImpl.h"
#include "VekIPGMDeviationLnCrvImpl.h"
#include "VekIPGMExtrapolCurveImpl.h"
#include "VekIPGMExtrapolSurfaceImpl.h"
#include "VekIPGMIntersectionPCrvPCrvImpl.h"
#include "VekIPGMMassProperties1DImpl.h"
#include "VekIPGMMaxCurveCurvatureImpl.h"
#include "VekIPGMMaxOffsetImpl.h"
#include "VekIPGMNurbsQualityImpl.h"
#include "VekIPGMOffsetOperatorImpl.h"
#include "VekIPGMOrientationLoopImpl.h"
#include "VekIPGMPConicsComputationImpl.h"
#include "VekIPGMPositionPtLoopImpl.h"
#include "VekIPGMRollLinesComputationImpl.h"
#include "VekIPGMSetOfPointsToCanonicImpl.h"
#include "VekOzmOperator.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/approximation/VekNurbsQuality.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/construction/VekPConicsComputation.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/extension/VekLawUtilities.h"
#include "pelmora/extension/VekMaxOffset.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/framework/Remove.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekCrvQuinticInterpolationCx2.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"
#include "pelmora/intersection/VekOrientationLoop.h"
#include "pelmora/intersection/VekPositionPtLoop.h"
#include "pelmora/intersection/VekTrackTools.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

class VekIPGMGeometricOpeItfBldr2Impl
    : public VekBuilder<VekIPGMGeometricOpeItfBldr2Impl, VekIPGMGeometricOpeItfBldr2, IID_VekIPGMGeometricOpeItfBldr2> {
 public:
  static constexpr const char* kName = "VekIPGMGeometricOpeItfBldr2Impl";

  VekIPGMAutoIntersectionPCrv* CreateAutoIntersectionPCrv(Factory factory, Rules rules, const VekPCurve* curve,
                                                          const VekCrvLimits& limits) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMAutoIntersectionPCrvImpl>(new VekAutoIntersectionPCrv(factory, rules, curve, limits));
  }
  VekIPGMAutoIntersectionPCrv* CreateAutoIntersectionPCrv(Factory factory, const VekPCurve* curve,
                                                          const VekCrvLimits& limits) override {
    return CreateAutoIntersectionPCrv(factory, nullptr, curve, limits);
  }
  VekBreakPCurveImport* CreateBreakPCurveImport(VekFrFNurbsMultiForm* curve, int nU, const double* knotsU, int nV,
                                                const double* knotsV, const VekTolerance& tolerance) override {
    return ::VekCreateBreakPCurveImport(nullptr, curve, nU, knotsU, nV, knotsV, tolerance);
  }
  VekBreakPCurveImport* CreateBreakPCurveImport(Rules rules, const VekPCurve* pcurve,
                                                VekSurfaceImport* surface) override {
    return ::VekCreateBreakPCurveImport(rules, pcurve, surface);
  }
  VekBreakPCurveImport* CreateBreakPCurveImport(Rules rules, VekFrFNurbsMultiForm* curve, int nU, const double* knotsU,
                                                int nV, const double* knotsV, const VekTolerance& tolerance) override {
    return ::VekCreateBreakPCurveImport(rules, curve, nU, knotsU, nV, knotsV, tolerance);
  }
  VekBreakPCurveImport* CreateBreakPCurveImport(const VekPCurve* curve, VekSurfaceImport* surface) override {
    return ::VekCreateBreakPCurveImport(nullptr, curve, surface);
  }
  VekIPGMChamferTool* CreateChamferTool(double first, double second, VekCurve* hold) override {
    return CreateChamferTool(nullptr, first, second, hold);
  }
  VekIPGMChamferTool* CreateChamferTool(double first, double second, int type) override {
    return CreateChamferTool(nullptr, first, second, type);
  }
  VekIPGMChamferTool* CreateChamferTool(Rules rules, double first, double second, VekCurve* hold) override {
    return Wrap<VekIPGMChamferToolImpl>(new VekChamferTool(rules, first, second, hold));
  }
  VekIPGMChamferTool* CreateChamferTool(Rules rules, double first, double second, int type) override {
    return Wrap<VekIPGMChamferToolImpl>(new VekChamferTool(rules, first, second, type));
  }
  VekCloneAndMovePCurve* CreateCloneAndMovePCurve(Rules rules, const VekPCurve* curve, const VekCrvLimits& limits,
                                                  const VekSurface* target, double tolerance) override {
    return ::CreateCloneAndMovePCurve(rules, curve, limits, target, tolerance);
  }
  VekCloneAndMovePCurve* CreateCloneAndMovePCurve(Factory factory, Rules rules, const VekPCurve* pcurve,
                                                  const VekCrvLimits& limits, const VekSurface* target,
                                                  double tolerance) override {
    return ::CreateCloneAndMovePCurve(factory, rules, pcurve, limits, target, tolerance);
  }
  VekIPGMCombiViewPCrv* CreateCombiViewPCrv(Factory factory, const VekGeometry* first, const VekGeometry* second,
                                            const VekPlane* firstSupport, const VekPlane* secondSupport,
                                            const VekPlane* resultSupport, Skill skill) override {
    return Wrap<VekIPGMCombiViewPCrvImpl>(
        ::CreateCombiViewPCrv(factory, first, second, firstSupport, secondSupport, resultSupport, skill));
  }
  void MapConfusionParameters(VekMathSetOfPointsND* pairs, const VekCurve* curve1, const VekEdgeCurve* edgeCurve1,
                              const VekCurve* curve2, const VekEdgeCurve* edgeCurve2) override {
    ::VekMapConfusionParameters(pairs, curve1, edgeCurve1, curve2, edgeCurve2);
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface1, int number1,
                                const VekSurface* surface2, int number2, const VekSurface* surface3, int number3,
                                VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, surface1, number1, surface2, number2, surface3, number3, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve1, const VekPCurve* pcurve1,
                                int number, const VekEdgeCurve* edgeCurve2, const VekPCurve* pcurve2, short flag1,
                                short flag2, const VekPCurve* pcurve3, short flag3, short flag4, unsigned char flag5,
                                VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, edgeCurve1, pcurve1, number, edgeCurve2, pcurve2,
                                                    flag1, flag2, pcurve3, flag3, flag4, flag5, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface1, int orientation1,
                                const VekSurface* surface2, int orientation2, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, surface1, orientation1, surface2, orientation2, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface1, int number1,
                                const VekSurface* surface2, int number2, const VekSurface* surface3, int number3,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, surface1, number1, surface2, number2, surface3, number3, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface1, const VekSurface* surface2,
                                const VekSurface* surface3, VekIPGMConnectTool* tool, int number1, int number2,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, surface1, surface2, surface3, tool, number1, number2, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface1, const VekSurface* surface2,
                                VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, surface1, surface2, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekCurve* curve, int number1,
                                const VekSurface* surface, int number2, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, curve, number1, surface, number2, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekPoint* point, const VekSurface* surface,
                                int number, VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, point, surface, number, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekPoint* point, const VekSurface* surface,
                                int number, VekIPGMConnectTool* tool, VekListPtrVekSurface& surfaces,
                                VekListPtrVekSurParam& places, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, point, surface, number, tool, surfaces, places, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekPCurve* pcurve1,
                                int number1, const VekPCurve* pcurve2, int number2, const VekSurface* surface,
                                int number3, VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, edgeCurve, pcurve1, number1, pcurve2, number2, surface, number3, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekPCurve* pcurve1,
                                int number1, int number2, const VekPCurve* pcurve2, int number3, int number4,
                                const VekSurface* surface, int number5, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, edgeCurve, pcurve1, number1, number2, pcurve2,
                                                    number3, number4, surface, number5, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekPCurve* pcurve1,
                                int number1, int number2, const VekPCurve* pcurve2, int number3, int number4,
                                unsigned char flag, const VekSurface* surface, int number5, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, edgeCurve, pcurve1, number1, number2, pcurve2,
                                                    number3, number4, flag, surface, number5, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface, const VekCurve* curve1,
                                const VekCurve* curve2, VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, surface, curve1, curve2, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface, int number,
                                const VekCurve* curve1, const VekCurve* curve2, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, surface, number, curve1, curve2, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekSurface* surface1, int number1,
                                const VekSurface* surface2, int number2, const VekCurve* curve,
                                VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, surface1, number1, surface2, number2, curve, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve1, const VekPCurve* pcurve1,
                                int number1, int number2, const VekPCurve* pcurve2, int number3, int number4,
                                const VekEdgeCurve* edgeCurve2, const VekPCurve* pcurve3, int number5, int number6,
                                const VekPCurve* pcurve4, int number7, int number8, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, edgeCurve1, pcurve1, number1, number2, pcurve2,
                                                    number3, number4, edgeCurve2, pcurve3, number5, number6, pcurve4,
                                                    number7, number8, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve1, const VekPCurve* pcurve1,
                                int number1, int number2, const VekPCurve* pcurve2, int number3, int number4,
                                unsigned char flag1, const VekEdgeCurve* edgeCurve2, const VekPCurve* pcurve3,
                                int number5, int number6, const VekPCurve* pcurve4, int number7, int number8,
                                unsigned char flag2, VekIPGMConnectTool* tool, Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, edgeCurve1, pcurve1, number1, number2, pcurve2,
                                                    number3, number4, flag1, edgeCurve2, pcurve3, number5, number6,
                                                    pcurve4, number7, number8, flag2, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve, const VekPCurve* pcurve,
                                int number1, const VekSurface* surface, int number2, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(
        ::CreateConnect(factory, rules, edgeCurve, pcurve, number1, surface, number2, tool, skill));
  }
  VekIPGMConnect* CreateConnect(Factory factory, Rules rules, const VekEdgeCurve* edgeCurve1, const VekPCurve* pcurve1,
                                short flag1, short flag2, const VekPCurve* pcurve2, short flag3, short flag4,
                                unsigned char flag5, const VekEdgeCurve* edgeCurve2, const VekPCurve* pcurve3,
                                short flag6, short flag7, const VekPCurve* pcurve4, short flag8, short flag9,
                                unsigned char flag10, const VekSurface* surface, VekIPGMConnectTool* tool,
                                Skill skill) override {
    return Wrap<VekIPGMConnectImpl>(::CreateConnect(factory, rules, edgeCurve1, pcurve1, flag1, flag2, pcurve2, flag3,
                                                    flag4, flag5, edgeCurve2, pcurve3, flag6, flag7, pcurve4, flag8,
                                                    flag9, flag10, surface, tool, skill));
  }
  VekIPGMConstantFilletTool* CreateConstantFilletTool(double radius) override {
    return CreateConstantFilletTool(nullptr, radius);
  }
  VekIPGMConstantFilletTool* CreateConstantFilletTool(Rules rules, double radius) override {
    return Wrap<VekIPGMConstantFilletToolImpl>(new VekConstantFilletTool(rules, radius));
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, const VekEdgeCurve* curve,
                                              const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                              const VekSurface* support, Skill skill) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(::CreateCurveToCanonic(factory, curve, start, end, support, skill));
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, const VekCurve* curve, const VekCrvLimits& limits,
                                              const VekSurface* support, Skill skill) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(::CreateCurveToCanonic(factory, curve, limits, support, skill));
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, Rules rules, const VekEdgeCurve* curve,
                                              const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                              const VekSurface* support) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(
        ::VekCreateCurveToCanonic(factory, rules, curve, start, end, support, VekSkillUnrun));
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, Rules rules, const VekCurve* curve,
                                              const VekCrvLimits& limits, const VekSurface* support) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(
        ::VekCreateCurveToCanonic(factory, rules, curve, limits, support, VekSkillUnrun));
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, const VekEdgeCurve* curve,
                                              const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                              const VekSurface* support) override {
    return CreateCurveToCanonic(factory, nullptr, curve, start, end, support);
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, const VekCurve* curve, const VekCrvLimits& limits,
                                              const VekSurface* support) override {
    return CreateCurveToCanonic(factory, nullptr, curve, limits, support);
  }
  VekIPGMCurveToCanonic* CreateCurveToCanonic(Factory factory, int count, const VekCurve* const* curves,
                                              const VekCrvParam* starts, const VekCrvParam* ends,
                                              const VekSurface* support) override {
    return Wrap<VekIPGMCurveToCanonicImpl>(
        ::VekCreateCurveToCanonic(factory, nullptr, count, curves, starts, ends, support));
  }
  VekIPGMDesextrapolator* CreateDesextrapolator(Factory factory, const VekCurve* curve, const VekCrvLimits* limits,
                                                unsigned char duplicateMode, Skill skill) override {
    return Wrap<VekIPGMDesextrapolatorImpl>(::VekCreateDesextrapolator(factory, curve, limits, duplicateMode, skill));
  }
  VekIPGMDesextrapolator* CreateDesextrapolator(Factory factory, const VekSurface* surface, const VekSurLimits* limits,
                                                unsigned char duplicateMode, Skill skill) override {
    return Wrap<VekIPGMDesextrapolatorImpl>(::VekCreateDesextrapolator(factory, surface, limits, duplicateMode, skill));
  }
  VekIPGMDesextrapolator* CreateDesextrapolator(Factory factory, Rules rules, const VekCurve* curve,
                                                const VekCrvLimits* limits, unsigned char duplicateMode,
                                                Skill skill) override {
    return Wrap<VekIPGMDesextrapolatorImpl>(
        ::VekCreateDesextrapolator(factory, rules, curve, limits, duplicateMode, skill));
  }
  VekIPGMDesextrapolator* CreateDesextrapolator(Factory factory, Rules rules, const VekSurface* surface,
                                                const VekSurLimits* limits, unsigned char duplicateMode,
                                                Skill skill) override {
    return Wrap<VekIPGMDesextrapolatorImpl>(
        ::VekCreateDesextrapolator(factory, rules, surface, limits, duplicateMode, skill));
  }
  VekIPGMDeviationLnCrv* CreateDeviationLnCrv(Factory factory, const VekMathLine& line, const VekCurve* curve,
                                              Skill skill) override {
    return Wrap<VekIPGMDeviationLnCrvImpl>(::CreateDeviationLnCrv(factory, line, curve, skill));
  }
  VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory factory, Rules rules, VekEdgeCurve* edgeCurve,
                                                 const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                 const VekCurve* curve1, const VekCurve* curve2) override {
    return new VekEdgeCurveQuality(factory, rules, edgeCurve, start, end, curve1, curve2);
  }
  VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory factory, Rules rules, VekEdgeCurve* edgeCurve,
                                                 const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                 int count, VekCurve** curves) override {
    if (VekReportMissing(factory) || VekReportMissingItems(count, curves)) return nullptr;
    return new VekEdgeCurveQuality(factory, rules, edgeCurve, start, end, count, curves);
  }
  VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory factory, VekEdgeCurve* edgeCurve,
                                                 const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                 const VekCurve* curve1, const VekCurve* curve2) override {
    return VekReportMissing(factory) ? nullptr
                                     : new VekEdgeCurveQuality(factory, edgeCurve, start, end, curve1, curve2);
  }
  VekPGMEdgeCurveQuality* CreateEdgeCurveQuality(Factory factory, VekEdgeCurve* edgeCurve,
                                                 const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                                 int count, VekCurve** curves) override {
    if (VekReportMissing(factory) || VekReportMissingItems(count, curves)) return nullptr;
    return new VekEdgeCurveQuality(factory, edgeCurve, start, end, count, curves);
  }
  VekIPGMExtrapolCurve* CreateExtrapolCurve(Factory factory, VekCurve* curve, const VekCrvParam& from, double length,
                                            short direction, Rules rules) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMExtrapolCurveImpl>(new VekExtrapolCurve(factory, curve, from, length, direction, rules));
  }
  VekIPGMExtrapolSurface* CreateExtrapolation(Factory factory, const VekSurface* surface, const VekSurParam* place,
                                              VekExtrapolSurfaceTypes::VekSurfaceSide surfaceSide,
                                              const VekMathVector2D& vector2D, short flag, Skill skill, Rules rules,
                                              VekExtrapolSurfaceTypes::VekExtrapolVectForm extrapolVectForm) override {
    return Wrap<VekIPGMExtrapolSurfaceImpl>(
        ::CreateExtrapolation(factory, surface, place, surfaceSide, vector2D, flag, skill, rules, extrapolVectForm));
  }
  VekIPGMExtrapolSurface* CreateExtrapolation(Factory factory, const VekSurface* surface, const VekSurParam* from,
                                              VekExtrapolSurfaceTypes::VekSurfaceSide side,
                                              const VekMathVector2D& extension, short allowCreation, Skill skill,
                                              Rules rules) override {
    return CreateExtrapolation(factory, surface, from, side, extension, allowCreation, skill, rules,
                               VekExtrapolSurface::LengthForm);
  }
  VekIPGMExtrapolCurve* CreateExtrapolation(Factory factory, const VekCurve* curve, const VekCrvParam& param,
                                            double length, VekCrvSide side, Rules rules) override {
    return Wrap<VekIPGMExtrapolCurveImpl>(::VekCreateExtrapolation(factory, curve, param, length, side, rules));
  }
  VekIPGMExtrapolCurve* CreateExtrapolation(Factory factory, const VekCurve* curve, const VekCrvParam& param,
                                            double length, Skill skill, short direction, Rules rules) override {
    return Wrap<VekIPGMExtrapolCurveImpl>(
        ::CreateExtrapolation(factory, curve, param, length, skill, direction, rules));
  }
  VekIPGMIntersectionPCrvPCrv* CreateIntersectionPCrvPCrv(Factory factory, Rules rules, const VekPCurve* curve1,
                                                          const VekPCurve* curve2) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMIntersectionPCrvPCrvImpl>(new VekIntersectionPCrvPCrv(factory, rules, curve1, curve2));
  }
  VekIPGMIntersectionPCrvPCrv* CreateIntersectionPCrvPCrv(Factory factory, Rules rules, const VekPCurve* curve1,
                                                          const VekCrvLimits& limits1, const VekPCurve* curve2,
                                                          const VekCrvLimits& limits2) override {
    return VekReportMissing(factory) ? nullptr
                                     : Wrap<VekIPGMIntersectionPCrvPCrvImpl>(new VekIntersectionPCrvPCrv(
                                           factory, rules, curve1, limits1, curve2, limits2));
  }
  VekIPGMIntersectionPCrvPCrv* CreateIntersectionPCrvPCrv(
      Factory factory, Rules rules, const VekEdgeCurve* edge1, const VekPCurve* curve1, const VekCrvLimits& limits1,
      const VekEdgeCurve* edge2, const VekPCurve* curve2, const VekCrvLimits& limits2,
      const VekPointOnEdgeCurve* start1, const VekPointOnEdgeCurve* end1, const VekPointOnEdgeCurve* start2,
      const VekPointOnEdgeCurve* end2) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMIntersectionPCrvPCrvImpl>(new VekIntersectionPCrvPCrv(
                     factory, rules, edge1, curve1, limits1, edge2, curve2, limits2, start1, end1, start2, end2));
  }
  VekIPGMIntersectionPCrvPCrv* CreateIntersectionNoCheck(Factory factory, Rules rules,
                                                         const VekPointOnEdgeCurve* start1,
                                                         const VekPointOnEdgeCurve* end1, const VekPCurve* pcurve1,
                                                         const VekPointOnEdgeCurve* start2,
                                                         const VekPointOnEdgeCurve* end2, const VekPCurve* pcurve2,
                                                         Skill skill) override {
    return Wrap<VekIPGMIntersectionPCrvPCrvImpl>(
        ::VekCreateIntersectionNoCheck(factory, rules, start1, end1, pcurve1, start2, end2, pcurve2, skill));
  }
  VekIPGMIntersectionPCrvPCrv* CreateIntersection(Factory factory, Rules rules, const VekPCurve* pcurve1,
                                                  const VekPCurve* pcurve2, Skill skill) override {
    return Wrap<VekIPGMIntersectionPCrvPCrvImpl>(::VekCreateIntersection(factory, rules, pcurve1, pcurve2, skill));
  }
  VekIPGMIntersectionPCrvPCrv* CreateIntersection(Factory factory, Rules rules, const VekPCurve* pcurve1,
                                                  const VekCrvLimits& limits1, const VekPCurve* pcurve2,
                                                  const VekCrvLimits& limits2, Skill skill) override {
    return Wrap<VekIPGMIntersectionPCrvPCrvImpl>(
        ::VekCreateIntersection(factory, rules, pcurve1, limits1, pcurve2, limits2, skill));
  }
  VekIPGMIntersectionPCrvPCrv* CreateIntersection(Factory factory, Rules rules, const VekPointOnEdgeCurve* start1,
                                                  const VekPointOnEdgeCurve* end1, const VekPCurve* pcurve1,
                                                  const VekPointOnEdgeCurve* start2, const VekPointOnEdgeCurve* end2,
                                                  const VekPCurve* pcurve2, Skill skill) override {
    return Wrap<VekIPGMIntersectionPCrvPCrvImpl>(
        ::VekCreateIntersection(factory, rules, start1, end1, pcurve1, start2, end2, pcurve2, skill));
  }
  VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekPCurve* curve1, const VekCrvParam& param1,
                                                            const VekPCurve* curve2,
                                                            const VekCrvParam& param2) override {
    return ::VekIntersectionPCrvPCrvSignature(curve1, param1, curve2, param2);
  }
  VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekPointOnCurve* point1,
                                                            const VekPointOnCurve* point2) override {
    return ::VekIntersectionPCrvPCrvSignature(point1, point2);
  }
  VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekPointOnEdgeCurve* point1, const VekPCurve* curve1,
                                                            const VekPointOnEdgeCurve* point2,
                                                            const VekPCurve* curve2) override {
    return ::VekIntersectionPCrvPCrvSignature(point1, curve1, point2, curve2);
  }
  VekIntersectionPCrvPCrvSign IntersectionPCrvPCrvSignature(const VekMathVector2D& tangent1,
                                                            const VekMathVector2D& tangent2) override {
    return ::VekIntersectionPCrvPCrvSignature(tangent1, tangent2);
  }
  VekPGMLawUtilities* CreateLawUtilities(Factory factory, Rules rules) override {
    return new VekLawUtilities(factory, rules);
  }
  VekPGMLawUtilities* CreateLawUtilities(Factory factory) override { return new VekLawUtilities(factory); }
  VekIPGMMassProperties1D* CreateMassProperties1D(const VekCurve* curve) override {
    return Wrap<VekIPGMMassProperties1DImpl>(new VekMassProperties1D(curve));
  }
  VekIPGMMassProperties1D* CreateMassProperties1D(Rules rules, const VekCurve* curve) override {
    return Wrap<VekIPGMMassProperties1DImpl>(new VekMassProperties1D(rules, curve));
  }
  VekIPGMMaxCurveCurvature* CreateMaxCurveCurvature(Factory factory, Rules rules, const VekCurve* curve,
                                                    const VekCrvLimits& limits) override {
    return Wrap<VekIPGMMaxCurveCurvatureImpl>(::VekCreateMaxCurveCurvature(factory, rules, curve, limits));
  }
  VekIPGMMaxCurveCurvature* CreateMaxCurveCurvature(Factory factory, Rules rules, const VekPCurve* pcurve,
                                                    const VekCrvLimits& limits, short orientation) override {
    return Wrap<VekIPGMMaxCurveCurvatureImpl>(
        ::VekCreateMaxCurveCurvature(factory, rules, pcurve, limits, orientation));
  }
  VekIPGMMaxOffset* CreateMaxOffset(Factory factory, Rules rules, const VekSurface* surface,
                                    const VekSurLimits& limits) override {
    return VekReportMissing(factory) ? nullptr
                                     : Wrap<VekIPGMMaxOffsetImpl>(new VekMaxOffset(factory, rules, surface, limits));
  }
  VekIPGMNurbsQuality* CreateNurbsQuality(Factory factory, VekFrFNurbsMultiForm* curve) override {
    return CreateNurbsQuality(factory, nullptr, curve);
  }
  VekIPGMNurbsQuality* CreateNurbsQuality(Factory factory, VekFrFNurbsMultiForm* curve, const VekMathFunctionXY* x,
                                          const VekMathFunctionXY* y, const VekMathFunctionXY* z) override {
    return CreateNurbsQuality(factory, nullptr, curve, x, y, z);
  }
  VekIPGMNurbsQuality* CreateNurbsQuality(Factory factory, VekFrFNurbsBipar* surface) override {
    return CreateNurbsQuality(factory, nullptr, surface);
  }
  VekIPGMNurbsQuality* CreateNurbsQuality(Factory factory, Rules rules, VekFrFNurbsMultiForm* curve) override {
    return VekReportMissing(factory) ? nullptr
                                     : Wrap<VekIPGMNurbsQualityImpl>(new VekNurbsQuality(factory, rules, curve));
  }
  VekIPGMNurbsQuality* CreateNurbsQuality(Factory factory, Rules rules, VekFrFNurbsMultiForm* curve,
                                          const VekMathFunctionXY* x, const VekMathFunctionXY* y,
                                          const VekMathFunctionXY* z) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMNurbsQualityImpl>(new VekNurbsQuality(factory, rules, curve, x, y, z));
  }
  VekIPGMNurbsQuality* CreateNurbsQuality(Factory factory, Rules rules, VekFrFNurbsBipar* surface) override {
    return VekReportMissing(factory) ? nullptr
                                     : Wrap<VekIPGMNurbsQualityImpl>(new VekNurbsQuality(factory, rules, surface));
  }
  VekIPGMOffsetOperator* CreateOffsetOperator(Factory factory, Rules rules, const VekSurface* surface, double offset,
                                              const VekSurLimits* limits) override {
    return Wrap<VekIPGMOffsetOperatorImpl>(::VekCreateOffsetOperator(factory, rules, surface, offset, limits));
  }
  VekIPGMOrientationLoop* CreateOrientationLoop(Factory factory, int n, const VekPCurve* const* curves,
                                                const VekCrvParam* starts, const VekCrvParam* ends) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMOrientationLoopImpl>(new VekOrientationLoop(factory, n, curves, starts, ends));
  }
  VekIPGMPConicsComputation* CreatePConicsComputation(Factory factory, const VekSurface* surface) override {
    return Wrap<VekIPGMPConicsComputationImpl>(::CreatePConicsComputation(factory, surface));
  }
  VekIPGMPConicsComputation* CreatePConicsComputation(Factory factory, Rules rules, VekSurface* surface) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMPConicsComputationImpl>(new VekPConicsComputation(factory, rules, surface));
  }
  VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory factory, Rules rules, const VekSurParam& place, int n,
                                              const VekPCurve* const* curves, const VekCrvParam* starts,
                                              const VekCrvParam* ends, double tolerance,
                                              unsigned char parametric) override {
    return VekReportMissing(factory) ? nullptr
                                     : Wrap<VekIPGMPositionPtLoopImpl>(new VekPositionPtLoop(
                                           factory, rules, place, n, curves, starts, ends, tolerance, parametric));
  }
  VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory factory, Rules rules, const VekSurParam& place, int n,
                                              const VekPCurve* const* curves, const VekCrvParam* starts,
                                              const VekCrvParam* ends, double tolerance) override {
    return CreatePositionPtLoop(factory, rules, place, n, curves, starts, ends, tolerance, 1);
  }
  VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory factory, Rules rules, const VekSurParam& place, int n,
                                              const VekPCurve* const* curves, const VekCrvParam* starts,
                                              const VekCrvParam* ends) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMPositionPtLoopImpl>(new VekPositionPtLoop(factory, rules, place, n, curves, starts, ends));
  }
  VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory factory, const VekSurParam& place, int n,
                                              const VekPCurve* const* curves, const VekCrvParam* starts,
                                              const VekCrvParam* ends, double tolerance) override {
    return VekReportMissing(factory) ? nullptr
                                     : Wrap<VekIPGMPositionPtLoopImpl>(
                                           new VekPositionPtLoop(factory, place, n, curves, starts, ends, tolerance));
  }
  VekIPGMPositionPtLoop* CreatePositionPtLoop(Factory factory, const VekSurParam& place, int n,
                                              const VekPCurve* const* curves, const VekCrvParam* starts,
                                              const VekCrvParam* ends) override {
    return VekReportMissing(factory)
               ? nullptr
               : Wrap<VekIPGMPositionPtLoopImpl>(new VekPositionPtLoop(factory, place, n, curves, starts, ends));
  }
  void RadiusOfCurvatureVector(const double* a, const double* b, double* result,
                               const VekTolerance& tolerance) override {
    if (!VekReportMissingItems(3, a, b, result)) ::VekRadiusOfCurvatureVector(a, b, result, tolerance);
  }
  void RescaleSecondVector(const double* a, const double* b, double* result, const VekTolerance& tolerance) override {
    if (!VekReportMissingItems(3, a, b, result)) ::VekRescaleSecondVector(a, b, result, tolerance);
  }
  void Remove(VekOzmOperator*& op) override { ::Remove(op); }
  VekQuinticInterpolation* OldDeprecatedVekCreateCrvQuinticInterpolation(const VekMathSetOfPointsND* points,
                                                                         const double* parameters,
                                                                         VekMathSetOfPointsND* first,
                                                                         VekMathSetOfPointsND* second, const int* flags,
                                                                         Skill skill) override {
    return ::OldDeprecatedVekCreateCrvQuinticInterpolation(nullptr, points, parameters, first, second, flags, skill,
                                                           nullptr);
  }
  VekQuinticInterpolation* CreateCrvQuinticInterpolationCx5(Factory factory, const VekMathSetOfPointsND* points,
                                                            const double* parameters, VekMathSetOfPointsND* first,
                                                            VekMathSetOfPointsND* second, const int* flags,
                                                            Skill skill) override {
    return ::VekCreateCrvQuinticInterpolationCx5(factory, points, parameters, first, second, flags, skill);
  }
  VekQuinticInterpolation* OldDeprecatedCreateCrvQuinticInterpolation(const VekMathSetOfPointsND* points,
                                                                      const double* parameters,
                                                                      VekMathSetOfPointsND* first,
                                                                      VekMathSetOfPointsND* second, const int* flags,
                                                                      Skill skill) override {
    return ::OldDeprecatedCreateCrvQuinticInterpolation(nullptr, points, parameters, first, second, flags, skill,
                                                        nullptr);
  }
  VekQuinticInterpolation* PrivCreateCrvQuinticInterpolation(Factory factory, Rules rules,
                                                             const VekMathSetOfPointsND* points, const double* params,
                                                             VekMathSetOfPointsND* d1, VekMathSetOfPointsND* d2,
                                                             const int* flags, int option) override {
    return ::VekPrivCreateCrvQuinticInterpolation(factory, rules, points, params, d1, d2, flags, option);
  }
  VekIPGMRollLinesComputation* CreateRollLinesComputation(Factory factory, Rules rules) override {
    return Wrap<VekIPGMRollLinesComputationImpl>(::VekCreateRollLinesComputation(factory, rules));
  }
  VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory factory, const VekMathSetOfPoints* points,
                                                          double tolerance, unsigned form, Skill skill) override {
    return Wrap<VekIPGMSetOfPointsToCanonicImpl>(::CreateSetOfPointsToCanonic(factory, points, tolerance, form, skill));
  }
  VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory factory, const VekMathPoint* point, int count,
                                                          double tolerance, unsigned form, Skill skill) override {
    return Wrap<VekIPGMSetOfPointsToCanonicImpl>(
        ::CreateSetOfPointsToCanonic(factory, point, count, tolerance, form, skill));
  }
  VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory factory, Rules rules,
                                                          const VekMathSetOfPoints* points, double tolerance,
                                                          unsigned form, Skill skill) override {
    return Wrap<VekIPGMSetOfPointsToCanonicImpl>(
        ::VekCreateSetOfPointsToCanonic(factory, rules, points, tolerance, form, skill));
  }
  VekIPGMSetOfPointsToCanonic* CreateSetOfPointsToCanonic(Factory factory, Rules rules, const VekMathPoint* point,
                                                          int count, double tolerance, unsigned form,
                                                          Skill skill) override {
    return Wrap<VekIPGMSetOfPointsToCanonicImpl>(
        ::VekCreateSetOfPointsToCanonic(factory, rules, point, count, tolerance, form, skill));
  }
  VekApproxFunctionXByPiecewisePol* CreateApproxFunctionXByPiecewisePol(Rules rules, const VekMathFunctionX* functionX,
                                                                        const VekMathInterval& interval,
                                                                        double tolerance1,
                                                                        const VekTolerance& tolerance2) override {
    return ::CreateApproxFunctionXByPiecewisePol(rules, functionX, interval, tolerance1, tolerance2);
  }
  double GetExtrapolParamLength(Rules rules, const VekTolerance& tolerance, const VekSurface* surface,
                                const VekSurParam& param, uchar inU, double length) override {
    return VekExtrapolSurface::GetExtrapolParamLength(rules, tolerance, surface, param, inU, length);
  }
  VekBreakPCurveImport* CreateBreakPCurveImport(VekFrFNurbsMultiForm* curve, int nU, const double* knotsU, int nV,
                                                const double* knotsV) override {
    return CreateBreakPCurveImport(curve, nU, knotsU, nV, knotsV, VekGetDefaultTolerance());
  }
};

void* (*const kEntries[])() = {&VekIPGMGeometricOpeItfBldr2Impl::Register};
const VekOMModule module({std::begin(kEntries), std::end(kEntries)});

}  // namespace

VekMetaClass* VekIPGMGeometricOpeItfBldr2::MetaObject() {
  static VekMetaClass* const meta =
      kfr::internal::fct_RetrieveMetaObject("VekIPGMGeometricOpeItfBldr2", 1, VekBaseUnknown::MetaObject(), "VekNull",
                                            "Pelmora", sizeof(VekIPGMGeometricOpeItfBldr2));
  return meta;
}

// For hosts that look it up in the library.
extern "C" PELMORA_EXPORT VekBaseUnknown* CreateBOAVekIPGMGeometricOpeItfBldr2VekIPGMGeometricOpeItfBldr2Impl(
    VekBaseUnknown* object, VekBaseUnknown* owner) {
  return VekIPGMGeometricOpeItfBldr2Impl::Create(object, owner);
}
