#pragma once

#include <cstddef>

#include "PelmoraExport.h"

class VekOzmStream;

// Works on jobs that arrive as a block of bytes, and writes the results to the same block. A process has one current
// slave operator, the last one made; it is used for all jobs. Blocks are made with new char[] and freed with delete[].
class PELMORA_EXPORT VekMProcSlaveOperator {
 public:
  static VekMProcSlaveOperator* GetOperator();  // the current one, or null
  VekMProcSlaveOperator(const VekMProcSlaveOperator&) = delete;
  VekMProcSlaveOperator& operator=(const VekMProcSlaveOperator&) = delete;
  virtual ~VekMProcSlaveOperator();
  // Runs the job in the block and drops the data kept to read it faster.
  virtual int ProcessDataBuffer(char*& data, size_t& capacity, size_t& length);
  virtual void ClearStreamOptimizationData();
  // `length` bytes of `data` are the input; afterwards they are the output, in a larger block where it was needed.
  // Returns 0 or E_FAIL, which leaves the block alone.
  virtual int Run(char*& data, size_t& capacity, size_t& length) = 0;
  virtual int ReadData(VekOzmStream& in);                       // E_NOTIMPL
  virtual int RunRawTask(VekOzmStream& in, VekOzmStream& out);  // E_NOTIMPL

 protected:
  VekMProcSlaveOperator() = default;
  static void SetOperator(VekMProcSlaveOperator* op);
};
