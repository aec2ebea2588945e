/*
 * Finds the nearest place on a surface to a point by driving a solver that is created with the
 * operator. RunOperator runs it and, when it finds nothing and no setting accounts for that,
 * searches a second time in another way. The getters then read the solver, so they are meaningful
 * only after a run; without a solver they fall back to fixed answers, such as -1 for the distance.
 */
#include "pelmora/distance/VekDistanceMinPtSurImp.h"

#include "VekAskSolver.h"
#include "VekIdOf.h"
#include "VekPtSurRecord.h"
#include "pelmora/distance/VekAnalysisPtSurGen.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

VekDistanceMinPtSurImp::VekDistanceMinPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint& point, const VekSurface* surface)
    : VekNearPtSurOperator(factory, configuration, surface) {
  solver_.reset(VekCreatePtSur(factory, configuration, point, surface, 2, 0));
  if (solver_) solver_->BestSolution = true;
}

int VekDistanceMinPtSurImp::RunOperator() {
  if (!solver_ || !VekIsGiven(surface_)) {
    // Solutions of an earlier run are dropped, or the getters would still report them after this
    // failure.
    if (solver_) solver_->ResetSolutions();
    VekOzmnull();
    return 0;
  }
  solver_->Run();
  // No result is a valid answer when places on borders do not count, or those beyond a distance.
  if (solver_->GetNumberOfPoints() > 0 || solver_->InteriorSol || solver_->HasDistanceBound()) return 1;
  // A solver of kind 0 skips the general analysis at whatever level and goes on to the repeated
  // run below.
  if (solver_->GetSolverKind() != 0 && GetOzmLevel(configuration_.Get(), "VekDistanceMinPtSurImp::RunOperator") >= 1) {
    VekAnalysisPtSurGen general(GetFactory(), configuration_.Get(), VekMathPoint(), surface_);
    // The default point above only serves to construct the analysis: its inputs come from the
    // solver before it runs. Its solutions go back the same way, because the getters ask only
    // solver_.
    general.TakeInputsFrom(*solver_);
    general.Run();
    solver_->TakeSolutionsFrom(general);
    return 1;
  }
  const bool wasFast = solver_->FastMode;
  // The flag holds for this one repeat and is then put back, so that a later run starts with the
  // former setting. The return value is 1 even if the repeat finds nothing.
  solver_->FastMode = true;
  solver_->Run();
  solver_->FastMode = wasFast;
  return 1;
}

int VekDistanceMinPtSurImp::GetDiagnostic() {
  return VekAskSolver(solver_, 0, [](VekPtSur& solver) { return solver.GetDiagnostic(); });
}

double VekDistanceMinPtSurImp::GetMinDistance() {
  return VekAskSolver(solver_, -1., [](VekPtSur& solver) { return solver.GetMinDistance(); });
}

bool VekDistanceMinPtSurImp::IsAnInteriorSolution() {
  return VekAskSolver(solver_, false, [](VekPtSur& solver) { return solver.IsAnInteriorSolution(); });
}

void VekDistanceMinPtSurImp::SetSolutionMode(int mode) {
  // Mode 0 turns BestSolution on and mode 2 turns it off; other values leave the setting as it
  // was.
  if (mode == 0 || mode == 2) VekTellSolver(solver_, [&](VekPtSur& solver) { solver.BestSolution = mode == 0; });
}

void VekDistanceMinPtSurImp::SetMaxDistanceBound(double distance) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetMaxDistanceBound(distance); });
}

const VekString* VekDistanceMinPtSurImp::GetOperatorId() { return VekIdOf<"VekDistanceMinPtSur">(); }

VekExtOzmReplay* VekDistanceMinPtSurImp::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  static std::atomic<bool> isTold{false};
  VekTellOfSolverRecords("DistanceMinPtSur", isTold);
  return VekNearPtSurOperator::IsRecordable(levelOfRuntime, versionOfStream);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDistanceMinPtSur(VekOzmStream& stream, short /*level*/,
                                                                     short version) {
  return VekLoadPtSurOperator(stream, version, [](const VekPtSur::CommonInput& head) {
    return new VekDistanceMinPtSurImp(head.Factory, head.Configuration, head.Point, head.Surface);
  });
}
static const VekReplayLoader loader("VekDistanceMinPtSur", &VekLoadVekDistanceMinPtSur);
