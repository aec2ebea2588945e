/*
 * Projects one point onto a surface, orthogonally or along a direction, by handing the work to a
 * solver made at construction. The presence of a direction decides the solver, the operator's name
 * and whether the record ends with a vector. Most methods pass inputs to the solver or ask it for
 * results, and a run also sorts the solutions and puts the cursors back. The loaders at the end
 * map several record names to this one class.
 */
#include "pelmora/distance/VekProjectionPtSurImp.h"

#include "VekAskSolver.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekPoint.h"
#include "VekPtSurRecord.h"
#include "VekSurface.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

VekProjectionPtSurImp::VekProjectionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekMathPoint& point, const VekSurface* surface,
                                             const VekMathDirection* direction, VekError** errorOut)
    : VekPtSurOperator(factory, configuration, surface),
      hasDirection_(direction != nullptr),
      direction_(direction ? *direction : VekMathDirection()) {
  // Cleared first, so that null after construction tells the caller that nothing was thrown.
  if (errorOut) *errorOut = nullptr;
  try {
    CreateSolver(point);
  } catch (VekError::ThrowSmartPtr& caught) {
    // Without a place for the error it leaves the constructor. With one, the caller gets the error
    // and an operator that has no solver.
    if (!errorOut) throw;
    *errorOut = caught.Detach();
  }
}

// A missing point is passed on as a missing surface, so that CreateSolver stops before it could
// project the default point.
VekProjectionPtSurImp::VekProjectionPtSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekPoint* point, const VekSurface* surface,
                                             const VekMathDirection* direction, VekError** errorOut)
    : VekProjectionPtSurImp(factory, configuration, point ? point->GetMathPoint() : VekMathPoint(),
                            point ? surface : nullptr, direction, errorOut) {}

// Called again by ReadInput when the direction changes, so what each solver needs from the start,
// such as ProjMode, is set here. Without a surface there is no solver.
void VekProjectionPtSurImp::CreateSolver(const VekMathPoint& point) {
  if (!surface_) return VekOzmnull();
  VekSoftwareConfiguration* configuration = configuration_.Get();
  solver_.reset(hasDirection_ ? VekCreateProjPtSurInDir(GetFactory(), configuration, point, surface_, direction_)
                              : VekCreatePtSur(GetFactory(), configuration, point, surface_, 3, 0));
  if (solver_) solver_->ProjMode = true;
}

// Sorts once the solver has run and sets the cursors of curves and surfaces back, so that the
// caller can begin with the Next methods. The answer is 0 even without a solver, so an empty
// result shows only in the counts.
int VekProjectionPtSurImp::RunOperator() {
  VekTellSolver(solver_, [](VekPtSur& solver) {
    solver.Run();
    solver.BeginningPoint(), solver.SortSolutions();
    solver.BeginningCurve(), solver.BeginningSurface();
  });
  return 0;
}

// --- Results

int VekProjectionPtSurImp::GetNumberOfPoints() {
  return VekAskSolver(solver_, 0, [](VekPtSur& solver) { return solver.GetNumberOfPoints(); });
}

// Each call creates another point in the factory, at the place that GetSurParam answers.
VekCartesianPoint* VekProjectionPtSurImp::GetPoint() {
  if (solver_ && GetFactory()) return GetFactory()->CreateCartesianPoint(surface_->EvalPoint(GetSurParam()));
  VekOzmnull();
  return nullptr;
}

void VekProjectionPtSurImp::GetSolution(VekPtSurSolution& out) {
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.GetSolution(out); });
}

int VekProjectionPtSurImp::GetNumberOfCurves() {
  return VekAskSolver(solver_, 0, [](VekPtSur& solver) { return solver.GetNumberOfCurves(); });
}

void VekProjectionPtSurImp::BeginningCurve() {
  VekTellSolver(solver_, [](VekPtSur& solver) { solver.BeginningCurve(); });
}

int VekProjectionPtSurImp::GetNumberOfSurfaces() {
  return VekAskSolver(solver_, 0, [](VekPtSur& solver) { return solver.GetNumberOfSurfaces(); });
}

void VekProjectionPtSurImp::BeginningSurface() {
  VekTellSolver(solver_, [](VekPtSur& solver) { solver.BeginningSurface(); });
}

bool VekProjectionPtSurImp::NextSurface() {
  return VekAskSolver(solver_, false, [](VekPtSur& solver) { return solver.NextSurface(); });
}

// These are the surface's own limits, not those given to SetLimits.
VekSurLimits VekProjectionPtSurImp::GetSurfaceLimits() { return surface_ ? surface_->GetLimits() : VekSurLimits(); }

// --- Inputs

void VekProjectionPtSurImp::SetLimits(const VekSurLimits* limits) {
  // SetPoint needs to know later whether limits were given. Null goes back to the limits of the
  // surface.
  hasLimits_ = limits != nullptr;
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.SetLimits(limits ? *limits : surface_->GetLimits()); });
}

void VekProjectionPtSurImp::SetInteriorSolMode(bool isOn) {
  interiorSolMode_ = isOn;
  VekTellSolver(solver_, [&](VekPtSur& solver) { solver.InteriorSol = isOn; });
}

void VekProjectionPtSurImp::SetPoint(const VekMathPoint& point) {
  if (!solver_) return VekOzmnull();
  solver_->SetPoint(point);
  if (!hasLimits_ && !interiorSolMode_) return;
  // From this level on, limits and interior mode outlast a change of point. Below it both are
  // undone in the solver, while hasLimits_ and interiorSolMode_ keep their values, so each further
  // point undoes them again.
  if (GetOzmLevel(configuration_.Get(), "VekProjectionPtSurImp::SetPoint") >=
      VekOzmVersionLevel_ProjPtSur_LimInSetPoint)
    return;
  // Older callers rely on a new point being searched on the whole surface.
  static int told = 0;
  vekozmerrordebugoneshotormore(told);
  solver_->InteriorSol = false;
  solver_->SetLimits(surface_->GetLimits());
}

// --- Record

const VekString* VekProjectionPtSurImp::GetOperatorId() {
  // Static, because the caller gets a pointer. Both names are among those the loaders are listed
  // under, which is how a record finds its way back.
  static const VekString orthogonal("VekProjectionPtSur"), inDirection("VekProjectionPtSurInDir");
  return hasDirection_ ? &inDirection : &orthogonal;
}

void VekProjectionPtSurImp::Dump(VekOzmOutput& out) {
  VekPtSurOperator::Dump(out);
  if (hasDirection_)
    out << "Projection in Direction : " << direction_[0] << " " << direction_[1] << " " << direction_[2] << "\n";
}

void VekProjectionPtSurImp::WriteInput(VekOzmStream& stream) {
  VekPtSurOperator::WriteInput(stream);
  // Written after the common inputs, where ReadInput expects it.
  if (hasDirection_) stream.WriteVector(direction_);
}

void VekProjectionPtSurImp::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  VekPtSurOperator::ReadInput(stream, version, scale);
  // Records before this version end the reading here, and the operator keeps the direction it was
  // constructed with.
  if (!hasDirection_ || !solver_ || version < kPtSurRecordVersion) return;
  VekMathVector read;
  stream.ReadVector(read);
  direction_ = read.SquareNorm() > 0 ? VekMathDirection(read) : VekMathDirection();
  // The direction goes into a solver only at its creation, so a new one is needed. The former
  // solver holds the inputs just read and must live until they are copied; the default point below
  // is replaced by that copy.
  const std::unique_ptr<VekPtSur> former = std::move(solver_);
  CreateSolver(VekMathPoint());
  if (solver_) solver_->TakeInputsFrom(*former);
}

extern "C" {
PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionPtSur(VekOzmStream& stream, short /*level*/, short version) {
  return VekLoadPtSurOperator(stream, version, [](const VekPtSur::CommonInput& head) {
    return new VekProjectionPtSurImp(head.Factory, head.Configuration, head.Point, head.Surface);
  });
}
// The records of the solvers for each kind of surface are read as projections, which choose the same solver.
PELMORA_EXPORT VekOzmOperator* VekLoadVekPtSurCanonic(VekOzmStream& stream, short level, short version) {
  return VekLoadVekProjectionPtSur(stream, level, version);
}
PELMORA_EXPORT VekOzmOperator* VekLoadVekPtSurTabCyl(VekOzmStream& stream, short level, short version) {
  return VekLoadVekProjectionPtSur(stream, level, version);
}
PELMORA_EXPORT VekOzmOperator* VekLoadVekProjectionPtSurInDir(VekOzmStream& stream, short /*level*/, short version) {
  return VekLoadPtSurOperator(stream, version, [](const VekPtSur::CommonInput& head) {
    // The constructor copies the direction, so a local one is enough. Its address is what matters:
    // being not null, it makes the operator one with a direction, and ReadInput then reads the
    // vector.
    const VekMathDirection direction;  // it is read from the record later
    return new VekProjectionPtSurImp(head.Factory, head.Configuration, head.Point, head.Surface, &direction);
  });
}
}
// The first three names give an operator without a direction, the last one with it.
static const VekReplayLoader loaders[] = {{"VekProjectionPtSur", &VekLoadVekProjectionPtSur},
                                          {"VekPtSurCanonic", &VekLoadVekPtSurCanonic},
                                          {"VekPtSurTabCyl", &VekLoadVekPtSurTabCyl},
                                          {"VekProjectionPtSurInDir", &VekLoadVekProjectionPtSurInDir}};
