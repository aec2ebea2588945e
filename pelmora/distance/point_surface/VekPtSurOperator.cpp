/*
 * Forwards operator calls to the solver held in solver_, so the distance, inclusion and projection
 * operators share one body of code and no geometry is worked out here. Results come back through
 * VekAskSolver, which is handed a fallback value, and inputs go in through VekTellSolver. On
 * replay ReadInput has to come before DumpOutput from a stream and ValidateOutput, because it
 * stores the scale manager under this operator and they fetch it from there.
 */
#include "pelmora/distance/VekPtSurOperator.h"

#include "VekAskSolver.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPoint.h"
#include "VekPtSurRecord.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekMakeRecordable.h"

// Stores the surface and the configuration but sets no solver here, which is why GetTimer and
// IsRecordable test solver_ before they use it.
template <class Interface>
VekPtSurOperator<Interface>::VekPtSurOperator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                              const VekSurface* surface)
    : Interface(factory), surface_(surface), configuration_(configuration) {}

template <class Interface>
VekPtSurOperator<Interface>::~VekPtSurOperator() = default;

// --- Results

template <class Interface>
VekSurParam VekPtSurOperator<Interface>::GetSurParam() {
  return VekAskSolver(solver_, VekSurParam(), [](VekPtSur& solver) { return solver.GetSurParam(); });
}

template <class Interface>
VekPointOnSurface* VekPtSurOperator<Interface>::GetPointOnSurface() {
  return VekAskSolver<VekPointOnSurface*>(solver_, nullptr,
                                          [](VekPtSur& solver) { return solver.GetPointOnSurface(); });
}

template <class Interface>
double VekPtSurOperator<Interface>::GetDistance() {
  // A distance is not negative, so the fallback -1 cannot be taken for a result, whereas 0 would
  // mean a point on the surface.
  return VekAskSolver(solver_, -1., [](VekPtSur& solver) { return solver.GetDistance(); });
}

template <class Interface>
void VekPtSurOperator<Interface>::BeginningPoint() {
  // The comma fixes the order: SortSolutions starts after BeginningPoint has finished, within the
  // same call, so a caller need not sort before going on with NextPoint.
  VekTellSolver(solver_, [](VekPtSur& solver) { solver.BeginningPoint(), solver.SortSolutions(); });
}

template <class Interface>
bool VekPtSurOperator<Interface>::NextPoint() {
  return VekAskSolver(solver_, false, [](VekPtSur& solver) { return solver.NextPoint(); });
}

template <class Interface>
VekGeoOpTimer* VekPtSurOperator<Interface>::GetTimer() {
  return solver_ ? solver_->GetTimer() : nullptr;
}

// --- Inputs

template <class Interface>
void VekNearPtSurOperator<Interface>::SetLimits(const VekSurLimits& limits) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetLimits(limits); });
}

template <class Interface>
void VekNearPtSurOperator<Interface>::SetPoint(const VekMathPoint& point) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetPoint(point); });
}

template <class Interface>
void VekNearPtSurOperator<Interface>::SetPoint(const VekPoint* point) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetPoint(point); });
}

template <class Interface>
void VekNearPtSurOperator<Interface>::SetPoint(const VekMathPoint& point, const VekSurParam& start) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetPoint(point, start); });
}

template <class Interface>
void VekNearPtSurOperator<Interface>::SetPoint(const VekPoint* point, const VekSurParam& start) {
  // Takes the coordinates out and goes through the overload for VekMathPoint, so the solver is not
  // given the VekPoint itself. When VekIsGiven rejects the pointer, VekOzmnull is called and the
  // solver keeps the point it had.
  VekIsGiven(point) ? SetPoint(point->GetMathPoint(), start) : VekOzmnull();
}

template <class Interface>
void VekNearPtSurOperator<Interface>::SetBorderSolutionMode(bool counts) {
  // The two flags have opposite senses: counts = true is stored as InteriorSol = false.
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.InteriorSol = !counts; });
}

template <class Interface>
void VekNearPtSurOperator<Interface>::SetFastMode(bool isFast) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.FastMode = isFast; });
}

// --- Record: the solver's blocks. They have the layout of the base class, because a replay may choose another solver.

int VekReadPtSurVersion(VekOzmStream& stream, int version) {
  // An old record has no version before its block: 4 comes back as 4 and the stream does not move.
  // With 5 a short is consumed, and a block marked 10 gives 10. Because of that side effect, call
  // this once for each block, just before reading it.
  if (version < kPtSurRecordVersion) return version;
  return stream.Read<short>();
}

void VekTellOfSolverRecords(const char* name, std::atomic<bool>& isTold) {
  const char* kept = VekOzmReplayRecord::GetKeepName();
  // The exchange must stay last: it runs only when the kept name matches, so other names do not
  // use up the one message. Being atomic, it lets a single thread through when several arrive
  // together.
  if (!kept || VekString("Vek") + name != kept || isTold.exchange(true)) return;
  VekOzmOutput::GetOut() << "\n =============================\n Since Unification of PtSur Operators in JTR31sp2 \n "
                         << name
                         << " Replays should be replaced by PtSur Replays \n Please Record PtSur Replay instead of "
                         << name << " Replay\n =============================\n\n";
}

template <class Interface>
VekExtOzmReplay* VekPtSurOperator<Interface>::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  // Without a solver there is nothing to replay: the result is null and both reference arguments
  // stay as the caller set them.
  if (solver_) return VekMakeRecordable(levelOfRuntime, versionOfStream, kPtSurRecordVersion);
  VekOzmnull();
  return nullptr;
}

template <class Interface>
void VekPtSurOperator<Interface>::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.Dump(out); });
}

template <class Interface>
void VekPtSurOperator<Interface>::WriteInput(VekOzmStream& stream) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.WriteInput(stream, true); });
}

template <class Interface>
void VekPtSurOperator<Interface>::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  // Stored under this operator, not under the solver, so that the output methods can look it up
  // later with the same key.
  VekGeoQBRScaleManager::SetScaleManager(this, scale);
  VekTellSolver(solver_, [&](VekPtSur& solver) {
    // The qualified name bypasses an override in the solver's own class, so records from version 5
    // on are read in the base layout whichever solver is in use. Older ones, such as version 4, go
    // through the ordinary call and may follow the solver's own layout.
    version < kPtSurRecordVersion ? solver.ReadInput(stream, version, scale)
                                  : solver.VekPtSur::ReadInput(stream, version, scale);
  });
}

template <class Interface>
void VekPtSurOperator<Interface>::WriteOutput(VekOzmStream& stream) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.WriteOutput(stream, true); });
}

template <class Interface>
void VekPtSurOperator<Interface>::DumpOutput(VekOzmOutput& out) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.DumpOutput(out); });
}

template <class Interface>
void VekPtSurOperator<Interface>::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  VekTellSolver(solver_, [&](VekPtSur& solver) {
    solver.DumpOutput(stream, out, VekReadPtSurVersion(stream, version), VekGeoQBRScaleManager::GetScaleManager(this));
  });
}

template <class Interface>
VekOzmOperator::VekCheckDiagnostic VekPtSurOperator<Interface>::CheckOutput(VekOzmOutput& out) {
  return VekAskSolver(solver_, VekOzmOperator::VekCheckError,
                      [&](VekPtSur& solver) { return solver.CheckOutput(out); });
}

template <class Interface>
uchar VekPtSurOperator<Interface>::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  return VekAskSolver(solver_, false, [&](VekPtSur& solver) {
    // The version stands in the stream ahead of the block, so it is taken out before the solver
    // starts to read.
    const int ofBlock = VekReadPtSurVersion(stream, version);
    return solver.ValidateOutput(stream, out, ofBlock, VekGeoQBRScaleManager::GetScaleManager(this));
  });
}

// The template bodies are in this source file, so an interface needs a line here before other
// sources can link to it. VekProjectionPtSur is instantiated for VekPtSurOperator alone, without
// the setters of VekNearPtSurOperator.
template class VekPtSurOperator<VekDistanceMinPtSur>;
template class VekPtSurOperator<VekInclusionPtSur>;
template class VekPtSurOperator<VekProjectionPtSur>;
template class VekNearPtSurOperator<VekDistanceMinPtSur>;
template class VekNearPtSurOperator<VekInclusionPtSur>;
