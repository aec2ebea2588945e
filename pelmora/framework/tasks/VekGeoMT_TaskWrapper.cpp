/*
 * Carries one task through its life by calling the hooks for allocation, work, transfer and
 * freeing. ProtectGeometry belongs before the threads start: it collects the task's geometry and
 * queries each surface and curve once, so that data built at first use is there before several
 * threads read it. Run then does the work under the platform's task lock, if there is one.
 */
#include "pelmora/framework/VekGeoMT_TaskWrapper.h"

#include <atomic>

#include "VekKnotVector.h"
#include "VekMathMutexList.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekSurfaceTypes.h"

namespace {
// Shared by the whole process, so sequence numbers are unique only between two resets.
constinit std::atomic<int> taskCounter{0};

// The lock that makes whole tasks take turns where the platform cannot have them side by side.
class TaskLock {
 public:
  TaskLock() : list_(VekMathMutexList::GetMutexList()) {
    // Without a list nothing is locked. The list is kept in a member, so the destructor unlocks
    // the same one.
    if (list_) list_->Lock(kTask);
  }
  ~TaskLock() {
    if (list_) list_->Unlock(kTask);
  }
  TaskLock(const TaskLock&) = delete;
  TaskLock& operator=(const TaskLock&) = delete;

 private:
  static constexpr int kTask = 2;
  VekMathMutexList* list_;
};
}  // namespace

VekGeoMT_TaskWrapper::VekGeoMT_TaskWrapper() : sequence_(taskCounter++) {}
VekGeoMT_TaskWrapper::~VekGeoMT_TaskWrapper() = default;
void VekGeoMT_TaskWrapper::ResetCounters() { taskCounter = 0; }

VekBoolean VekGeoMT_TaskWrapper::Run() {
  // Held until DoWork has returned or thrown.
  const TaskLock lock;
  return DoWork();
}

VekBoolean VekGeoMT_TaskWrapper::AllocateHeapMemory() { return DoAllocate(); }
VekBoolean VekGeoMT_TaskWrapper::TransferHeapMemory() { return DoTransfer(); }
VekBoolean VekGeoMT_TaskWrapper::FreeHeapMemory() { return DoFree(); }

void VekGeoMT_TaskWrapper::AddGeometry(VekGeometry* geometry) {
  if (!geometry) return;
  geometries_.Append(geometry);
  if (!geometry->IsATypeOf(VekSurface::kType)) return;
  // The surface underneath is evaluated too and needs the same preparation; one that is its own
  // basic surface is not listed twice.
  VekSurface* basic = static_cast<VekSurface*>(geometry)->GetBasicSurface();
  if (basic && basic != geometry) geometries_.Append(basic);
}

VekBoolean VekGeoMT_TaskWrapper::ProtectGeometry() {
  CollectGeometry();
  // This list counts from 1.
  for (int i = 1; i <= geometries_.Size(); ++i) {
    const VekGeometry* geometry = geometries_[i];
    if (geometry->IsATypeOf(VekSurface::kType))
      ProtectSurface(static_cast<const VekSurface*>(geometry));
    else if (geometry->IsATypeOf(VekCurve::kType))
      ProtectCurve(static_cast<const VekCurve*>(geometry));
  }
  return 1;
}

// What the queries return is discarded: they make the surface build what it builds at first use.
void VekGeoMT_TaskWrapper::ProtectSurface(const VekSurface* surface) {
  const VekMathFunctionXY *x, *y, *z;
  surface->GetEquation(x, y, z);
  const VekSurface* nurbs = surface->IsATypeOf(VekOffsetSurfaceType) ? surface->GetBasicSurface() : surface;
  if (!nurbs || !nurbs->IsATypeOf(VekNurbsSurfaceType)) return;
  const VekKnotVector *u = nurbs->GetKnotVectorU(), *v = nurbs->GetKnotVectorV();
  if (!u || !v) return;
  const double *knotsU = u->GetKnots(), *knotsV = v->GetKnots();
  // One point in the middle of each patch reaches them all: knots 0, 1, 3 make two arcs, with
  // points at 0.5 and 2.
  for (int i = 0; i < u->GetNumberOfArcs(); ++i)
    for (int j = 0; j < v->GetNumberOfArcs(); ++j)
      nurbs->EvalPoint(nurbs->CreateParam(0.5 * (knotsU[i] + knotsU[i + 1]), 0.5 * (knotsV[j] + knotsV[j + 1])));
}

void VekGeoMT_TaskWrapper::ProtectCurve(const VekCurve* curve) {
  if (curve->IsATypeOf(VekPCurve::kType)) ProtectPCurve(static_cast<const VekPCurve*>(curve));
  const VekMathFunctionX *x, *y, *z;
  curve->GetEquation(x, y, z);
}

void VekGeoMT_TaskWrapper::ProtectPCurve(const VekPCurve* curve) {
  const VekMathFunctionX *u, *v;
  curve->GetEquationUV(u, v);
}
