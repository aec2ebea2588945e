#pragma once

#include <atomic>

#include "VekOzmStream.h"
#include "pelmora/distance/VekPtSur.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// The version of the records of the operators that use a solver. The solver's blocks in them have a version of their
// own, written before each.
inline constexpr short kPtSurRecordVersion = 5;
// The first version of a block that tells for which question its solver was made. Blocks are written without that, but
// can be read with it.
inline constexpr short kPtSurHasMode = 10;

// Reads the version of the block that follows.
int VekReadPtSurVersion(VekOzmStream& stream, int version);

// Makes an operator from its record: `make` gets the head, which always has a surface.
template <class Make>
VekOzmOperator* VekLoadPtSurOperator(VekOzmStream& stream, int version, Make make) {
  if (version >= kPtSurRecordVersion) VekReadPtSurVersion(stream, version);  // the level of runtime
  VekPtSur::CommonInput head;
  VekPtSur::ReadCommonInput(stream, VekReadPtSurVersion(stream, version), head);
  if (!head.Surface) return nullptr;
  auto* op = make(head);
  op->ReadInput(stream, version, head.Scale);
  return op;
}

// The same for a solver that has a record of its own.
template <class Make>
VekOzmOperator* VekLoadPtSurSolver(VekOzmStream& stream, short version, Make make) {
  const bool isOld = version < kPtSurRecordVersion;
  if (!isOld) {
    stream.Read<short>();  // the level
    stream.ReadShort(version);
  }
  VekPtSur::CommonInput input;
  VekPtSur::ReadCommonInput(stream, version, input);
  if (!input.Surface) return nullptr;
  if (!input.HasOwnConfiguration && isOld) input.Configuration = nullptr;
  auto* op = make(input);
  VekGeoQBRScaleManager::SetScaleManager(op, input.Scale);
  op->ReadInput(stream, version, input.Scale);
  return op;
}

// While records of the operator "Vek" + name are wanted: writes once in a process that the records of its solver
// contain more.
void VekTellOfSolverRecords(const char* name, std::atomic<bool>& isTold);
