/*
 * Holds what equations between a point and a curve share: the point, the three coordinate
 * functions, and the copying and streaming of both. Derived classes supply the formula, and Renew
 * to build an object of their own type. Stream and ReadRecord must keep the same field order.
 */
#include "pelmora/distance/VekEquationPtCrv.h"

#include <cstring>

#include "VekGivenArray.h"
#include "VekMathFunctionDomainType.h"
#include "VekMathStream.h"

VekEquationPtCrv::VekEquationPtCrv(VekSoftwareConfiguration* configuration, const double point[3],
                                   const VekMathFunctionX* x, const VekMathFunctionX* y, const VekMathFunctionX* z,
                                   const VekTolerance& tolerance, short streamType)
    : VekMathCombinedFunctionX(tolerance),
      c_({x, y, z}),
      configuration_(configuration),
      isComplete_(x && y && z),
      streamType_(streamType) {
  std::copy_n(VekGivenArray(point), 3, p_);
}

int VekEquationPtCrv::GetDirectComponents(int n, const VekMathFunctionGeneral** components) const {
  return c_.Components(n, components);
}

VekMathFunctionX* VekEquationPtCrv::DeepDuplicateWithTol(const VekTolerance* tolerance) const {
  if (!isComplete_) return nullptr;
  std::unique_ptr<VekEquationPtCrv> copy(Renew(tolerance ? *tolerance : GetTolerance()));
  // Renew passes on the same coordinate functions, so the copy is independent of this equation
  // only after this step.
  copy->c_.OwnCopies(tolerance);
  return copy.release();
}

// --- Streaming

short VekEquationPtCrv::GetStreamDomainType(char* domain) const {
  if (domain) std::memcpy(domain, VekMathFunctionDomainType_Pelmora, 3);
  return streamType_;
}

bool VekEquationPtCrv::_IsStreamable(int, bool& answer) const { return answer = true; }

void VekEquationPtCrv::Stream(VekMathStream& stream, const char*) const {
  // An incomplete equation writes nothing at all, not even a head.
  if (!IsComplete()) return;
  StreamHead(stream, this, IsA());
  stream.WriteShort(1);
  for (const double coordinate : p_) stream.WriteDouble(coordinate);
  for (int i = 0; i < 3; ++i) c_[i].Stream(stream);
}

bool VekEquationPtCrv::ReadRecord(VekMathStream& stream, const VekTolerance& tolerance, Record& record) {
  stream.Read<short>();  // the version, which nothing depends on
  for (double& coordinate : record.point) stream.ReadDouble(coordinate);
  // All three functions are read before any is checked. Each passes to its owner at once, so a
  // failed read leaks none of them.
  for (std::unique_ptr<VekMathFunctionX>* part : {&record.x, &record.y, &record.z}) {
    VekMathFunctionX* read = nullptr;
    UnStream(stream, read, tolerance);
    part->reset(read);
  }
  return record.x && record.y && record.z;
}
