/*
 * Finds the places on a surface that lie within a tolerance of a point, by means of a solver
 * created for inclusion. RunOperator runs the solver, goes to the first solution and sorts; the
 * getters then read the solver's results. The setters pass their values to the same solver, so
 * they have to be called before the run they are meant for. Recorded operators are rebuilt by the
 * loader at the end, which handles two layouts.
 */
#include "pelmora/distance/VekInclusionPtSurImp.h"

#include "VekAskSolver.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmStream.h"
#include "VekPtSurRecord.h"
#include "VekSurface.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kStandsAlone = 2 };

}  // namespace

VekInclusionPtSurImp::VekInclusionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekMathPoint& point, const VekSurface* surface,
                                           const double& tolerance)
    : VekNearPtSurOperator(factory, configuration, surface) {
  solver_.reset(VekCreatePtSurForInclusion(factory, configuration, point, surface, tolerance));
}

int VekInclusionPtSurImp::RunOperator() {
  VekTellSolver(solver_, [](VekPtSur& solver) {
    solver.Run();
    solver.BeginningPoint(), solver.SortSolutions();
  });
  // The result is 1 whatever was found, so callers learn from GetNumberOfPoints whether there is a
  // solution.
  return 1;
}

int VekInclusionPtSurImp::GetNumberOfPoints() {
  return VekAskSolver(solver_, 0, [](VekPtSur& solver) { return solver.GetNumberOfPoints(); });
}

int VekInclusionPtSurImp::GetSignature() {
  // The -1 stands in for the signature when there is no solver, whereas the number of points is
  // then 0.
  return VekAskSolver(solver_, -1, [](VekPtSur& solver) { return solver.GetSignature(); });
}

bool VekInclusionPtSurImp::IsAnInteriorSolution() {
  return VekAskSolver(solver_, false, [](VekPtSur& solver) { return solver.IsAnInteriorSolution(); });
}

void VekInclusionPtSurImp::GetSolution(VekPtSurSolution& out) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.GetSolution(out); });
}

void VekInclusionPtSurImp::SetSurfaceBox(const VekMathBox& box) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetSurfaceBox(box); });
}

void VekInclusionPtSurImp::SetSortCriteria(int k1, int k2, int k3) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetSortCriteria(k1, k2, k3); });
}

void VekInclusionPtSurImp::SetTolerance(double tolerance) {
  VekTellSolver(solver_, [&](VekPtSur& solver) {
    // Solutions found under the former tolerance may not fit the new one, so they are dropped. The
    // tolerance acts as the solver's bound on distance, and a new run is needed afterwards.
    solver.ResetSolutions();
    solver.SetMaxDistanceBound(tolerance);
  });
}

const VekString* VekInclusionPtSurImp::GetOperatorId() { return VekIdOf<"VekInclusionPtSur">(); }

VekExtOzmReplay* VekInclusionPtSurImp::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // The flag is static, so all operators of this class share it, and it is atomic because they may
  // be asked from several threads.
  static std::atomic<bool> isTold{false};
  VekTellOfSolverRecords("InclusionPtSur", isTold);
  return VekNearPtSurOperator::IsRecordable(levelOfRuntime, versionOfStream);
}

namespace {

VekInclusionPtSurImp* MakeFromRecord(const VekPtSur::CommonInput& head) {  // the tolerance is read later
  // The factory's resolution only fills the constructor's argument until the recorded tolerance
  // replaces it.
  return new VekInclusionPtSurImp(head.Factory, head.Configuration, head.Point, head.Surface,
                                  head.Factory->GetResolution());
}

}  // namespace

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekInclusionPtSur(VekOzmStream& stream, short /*level*/,
                                                                   short version) {
  // Records from version 2 on go straight to the common reader.
  if (version >= kStandsAlone) return VekLoadPtSurOperator(stream, version, MakeFromRecord);
  // The first records have a header of their own.
  stream.OpenReadStreamHeader(version, "VekInclusionPtSur");
  // The solver's record lies inside that header, so it must be read in full before the header is
  // closed.
  VekOzmOperator* op = VekLoadPtSurOperator(stream, version, MakeFromRecord);
  stream.CloseReadStreamHeader();
  return op;
}
// Also registered under the name that hosts show, and under the one that its solver may be recorded with.
static const VekReplayLoader loaders[] = {{"VekInclusionPtSur", &VekLoadVekInclusionPtSur},
                                          {"VekInclusionPtSurImp", &VekLoadVekInclusionPtSur},
                                          {"VekInclusionPtSurInDir", &VekLoadVekInclusionPtSur}};
