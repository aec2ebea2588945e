/*
 * Tells hosts which operators can be replayed and which shared library each one comes from. Two
 * classes do this in the same way and differ in their list: one offers the general operators, the
 * other the drivers of blends. Both leave the question of the library to VekExtOzmReplay. The
 * static module object receives one entry function for each class, and such an entry ties the
 * class to the interface, together with a function that creates an instance. The meta objects
 * behind this are fetched on first use, kept, and also answer the questions about types.
 */
#include "pelmora/framework/VekGeoStreamFactory.h"

#include <iterator>

#include "VekFillDictionary.h"
#include "VekOMModule.h"
#include "VekObjectModel.h"
#include "VekString.h"
#include "pelmora/framework/VekGeoImplStreamFactory.h"

namespace {
// The operators that hosts offer for replay, in the order in which they show them. A replay itself uses the registered
// loaders, which also cover operators that run only inside others.
constexpr const char* kOperators[] = {"VekConfusionCrvCrv",
                                      "VekConnectCheckerInterfaceOfCurves",
                                      "VekConnectCheckerInterfaceOfSurfaces",
                                      "VekDeviationLnCrv",
                                      "VekDistanceCrvSur",
                                      "VekDistanceMinPtSur",
                                      "VekDistanceSurSur",
                                      "VekInclusionPtSurImp",
                                      "VekProjPtSurGen",
                                      "VekProjectionInDirectionPtSur",
                                      "VekPtSurRevol",
                                      "VekAutoIntersectionPCrv",
                                      "VekCircleTriRelations",
                                      "VekIntersectionPCrvPCrv",
                                      "VekIntersectionEdgeCrvEdgeCrv",
                                      "VekOrientationLoop",
                                      "VekPConicsComputation",
                                      "VekPolarExtremumCoordPCrv",
                                      "VekTriTangentPCrv",
                                      "VekBoundingBoxOp",
                                      "VekCouplingEdgeCrvSur",
                                      "VekDesextrapolator",
                                      "VekDistanceMinCrvCrv",
                                      "VekEdgeCurveOffset",
                                      "VekEdgeCurveReconv",
                                      "VekExtrapolCurve",
                                      "VekExtrapolSurface",
                                      "VekExtrapolSurfacesForOffset",
                                      "VekHomotopy3Sur",
                                      "VekHomotopyCrvSur",
                                      "VekIntersectionCrvCrv",
                                      "VekIntersectionCrvSur",
                                      "VekIntersectionPlnPln",
                                      "VekIntersectionSurSurGen",
                                      "VekIntersectionSurSurTg",
                                      "VekIntersectionSurSurWithInits",
                                      "VekIntersectionMultiSurface",
                                      "VekIntersectionMultiSurfaceInterpol",
                                      "VekMaxOffset",
                                      "VekOffsetOperator",
                                      "VekPCurvesOffset",
                                      "VekTangentLinePCrvPCrv",
                                      "VekReflectCurveBase",
                                      "VekSpecialPCrvPCrvInitReconvOp",
                                      "VekTwistAnalysis",
                                      "VekLayDownCrvSur",
                                      "VekProjectionCrvSur",
                                      "VekCombiViewPCrv",
                                      "VekCurveToCanonic",
                                      "VekEdgeCurveSharpnessCut",
                                      "VekGeoPreTransformation",
                                      "VekMaxCurveCurvature",
                                      "VekSurfaceToCanonic",
                                      "VekTryConfusionCrvCrv",
                                      "VekRollLinesComputation",
                                      "VekConnectDraftBothSidesNtrlNtrl",
                                      "VekDistanceMinPtCrv",
                                      "VekInclusionPtCrv",
                                      "VekConfusionPtOnCrvPtOnCrv",
                                      "VekConfusionPtOnPCrvPtOnPCrv",
                                      "VekConfusionPtOnSurPtOnSur",
                                      "VekConnectPtSur",
                                      "VekProjectionCrvCrv",
                                      "VekInclusionPtPCrv",
                                      "VekEdgeCurveComputation",
                                      "VekDraftCrv",
                                      "VekVarDraftCrv",
                                      "VekSetOfPointsToCanonic",
                                      "VekExtrapolSurfaces",
                                      "VekEdgeCrvSimplify",
                                      "VekCrvLength",
                                      "VekPositionPtLoop",
                                      "VekPositionPtVol",
                                      "VekCrossingInterEdgeCrvSur",
                                      "VekCrvLengths",
                                      "VekFrFApproxCurveCx2",
                                      "VekFrFApproxSurfaceCx2",
                                      "VekConnectSphereReconverge",
                                      "VekMassProperties1D",
                                      "VekMathNurbsCurveToolkit",
                                      "VekNurbsCurveToolkit",
                                      "VekMathNurbsSurfaceToolkit",
                                      "VekNurbsSurfaceToolkit",
                                      "VekCompareGeometryOpe",
                                      "VekConfusionSurSur",
                                      "VekSurfaceRecognizer",
                                      "VekExtraDistance",
                                      "VekClash2D",
                                      "VekMassProperties3DPartialFace",
                                      "VekAnalysisPtSurGen",
                                      "VekDistanceExtremaCrvCrvImp",
                                      "VekCouplingProjection",
                                      "VekDistanceExtremaPCrvPCrvImp",
                                      "VekExtrapolMultiSurface",
                                      "VekConnectStartInPlane",
                                      "VekConnectStartInPlane3D",
                                      "VekVariableConnectStartInPlane",
                                      "VekVariableConnectStartInPlane3D",
                                      "VekTritangentConnectStartInPlane3D",
                                      "VekCanonicGeoRecognizer",
                                      "VekFilletGeoRecognizer",
                                      "VekChamferGeoRecognizer",
                                      "VekDraftGeoRecognizer",
                                      "VekSurRecExtractFromCircleRadius",
                                      "VekSurRecExtractForOffset",
                                      "VekSurRecPredictAnOffsetPoint",
                                      "VekSurRecPredictOffsetPoints",
                                      "VekSurRecExtractFromSphRadius",
                                      "VekSurRecRadiusLawAnchors",
                                      "VekSurRecAdvServices",
                                      "VekApproxClothoideImp",
                                      "VekUnfoldCreaseCurveToExtrudeProfileImpl",
                                      "VekConnectTwistedSurface",
                                      "VekApproxCivilCurveImp",
                                      "VekComputeCivilTransitionCurvesImpl",
                                      "VekCivilCurveRecognizerImpl",
                                      "VekIntCurveReducer",
                                      "VekPtSur_ProjInclDist",
                                      "VekBreakPCurveImport"};
// Offered by VekGeoImplStreamFactory only, except for VekConnectPtSur, which is in the list above
// too. A host that joins both lists gets that name twice.
constexpr const char* kBlendDrivers[] = {"VekConnectCrvCrv",     "VekConnectCrvCrvSur",      "VekConnectCrvSur",
                                         "VekConnectCrvSurSur",  "VekConnectDraftBothSides", "VekConnectSurSur",
                                         "VekConnectTriTangent", "VekConnectPtSur"};

// Taking the array by reference lets the compiler find its length, so a name can be added to a
// list without a count to keep in step.
template <size_t N>
int Append(const char* const (&ids)[N], VekListValVekString& list) {
  // The names go behind whatever the list already holds. Nothing is cleared, so one list can be
  // passed to both factories in turn, and a second call on the same factory repeats its names.
  for (const char* id : ids) list.Append(id);
  return 0;
}

// Registers a class for hosts, which create replay objects by name.
template <class Replay>
void* Register() {
  // The interface is given by its name, not by a class, and with size 0, where GetMeta passes the
  // sizeof of a real class. The name must match the one that hosts ask for.
  VekMetaClass* const interfaceClass = kfr::internal::fct_RetrieveMetaObject(
      "VekIOzmStreamFactory", 1, VekBaseUnknown::MetaObject(), "VekNull", "Pelmora", 0);
  // The lambda captures nothing, which is what lets it turn into the plain function pointer that
  // the dictionary takes. It ignores both arguments and returns a new object, which this code does
  // not keep or delete.
  const VekCreateImplementation create = [](VekBaseUnknown*, VekBaseUnknown*) -> VekBaseUnknown* { return new Replay; };
  // The cast to void* hides the signature from the compiler. Declaring the creator as
  // VekCreateImplementation keeps it checked up to this point, so any change to it belongs in that
  // type.
  VekFillDictionary::Register(Replay::MetaObject(), interfaceClass, reinterpret_cast<void*>(create), nullptr, 1);
  // There is no result to give. The pointer is returned only to fit the signature of the entries
  // below.
  return nullptr;
}
// Naming Register here is also what instantiates it for a class. A further factory class needs its
// own entry, or the module never gets to know it.
void* (*const kEntries[])() = {&Register<VekGeoImplStreamFactory>, &Register<VekGeoStreamFactory>};
// Nothing else refers to this object; it is there for its constructor, which runs during static
// initialisation. The table holds only constant addresses, so it is complete by then.
const VekOMModule module({std::begin(kEntries), std::end(kEntries)});

template <class Replay>
VekMetaClass* GetMeta() {
  // Each factory class has its own static, set on the first call and the same from then on; C++
  // makes that first call safe between threads. The inner call fetches the meta object of the base
  // first, which gives the chain from the factory over VekExtOzmReplay to VekBaseUnknown.
  static VekMetaClass* const meta = kfr::internal::fct_RetrieveMetaObject(
      Replay::ClassName(), 1,
      kfr::internal::fct_RetrieveMetaObject(VekExtOzmReplay::ClassName(), 1, VekBaseUnknown::MetaObject(), "VekNull",
                                            "Pelmora", sizeof(VekExtOzmReplay)),
      "VekNull", "Pelmora", sizeof(Replay));
  return meta;
}
}  // namespace

VekGeoStreamFactory::VekGeoStreamFactory() = default;
// Adds to the caller's list and returns 0 in every case.
int VekGeoStreamFactory::GetAvailableOperators(VekListValVekString& ids) { return Append(kOperators, ids); }
char* VekGeoStreamFactory::GetSharedlibOfOperator(const char* id) {
  // The id is passed on without a look at kOperators, so a name missing from the list is not
  // turned away here. The other factory does the same, so either one gives the same answer for an
  // id.
  return VekExtOzmReplay::GetSharedlibOfOperator(id);
}
// Answers for the factory as a whole, since it takes no operator id.
bool VekGeoStreamFactory::IsTopological() { return false; }
// Static, because Register needs the meta object before any instance exists. That call can be the
// one that creates it.
VekMetaClass* VekGeoStreamFactory::MetaObject() { return GetMeta<VekGeoStreamFactory>(); }
// The same name under which GetMeta fetches the meta object, so the two ways of asking for the
// type agree.
const char* VekGeoStreamFactory::IsA() const { return ClassName(); }
// Goes through the meta object instead of comparing with ClassName, so that the bases set up in
// GetMeta are taken into account.
int VekGeoStreamFactory::IsAKindOf(const char* name) const { return MetaObject()->IsAKindOf(name); }

// From here on the second factory repeats the first, with kBlendDrivers in place of kOperators. A
// change to the behaviour of one usually has to be made in both.
VekGeoImplStreamFactory::VekGeoImplStreamFactory() = default;
int VekGeoImplStreamFactory::GetAvailableOperators(VekListValVekString& ids) { return Append(kBlendDrivers, ids); }
char* VekGeoImplStreamFactory::GetSharedlibOfOperator(const char* id) {
  return VekExtOzmReplay::GetSharedlibOfOperator(id);
}
bool VekGeoImplStreamFactory::IsTopological() { return false; }
// The template keeps a separate static for this class, so its meta object is never mixed up with
// that of VekGeoStreamFactory.
VekMetaClass* VekGeoImplStreamFactory::MetaObject() { return GetMeta<VekGeoImplStreamFactory>(); }
const char* VekGeoImplStreamFactory::IsA() const { return ClassName(); }
int VekGeoImplStreamFactory::IsAKindOf(const char* name) const { return MetaObject()->IsAKindOf(name); }
