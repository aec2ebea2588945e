/*
 * Keeps the process-wide pointer to the current slave operator and supplies the default steps
 * around a job.
 */
#include "VekMProcSlaveOperator.h"

#include <atomic>

#include "VekBasicTypes.h"

static std::atomic<VekMProcSlaveOperator*> current{nullptr};

VekMProcSlaveOperator* VekMProcSlaveOperator::GetOperator() { return current.load(); }
void VekMProcSlaveOperator::SetOperator(VekMProcSlaveOperator* op) { current.store(op); }

VekMProcSlaveOperator::~VekMProcSlaveOperator() {
  VekMProcSlaveOperator* self = this;
  // Clears the pointer only if it still refers to this object, so destroying an older operator
  // leaves a newer one current. A failed exchange overwrites its expected value, hence the local
  // copy.
  current.compare_exchange_strong(self, nullptr);
}

int VekMProcSlaveOperator::ProcessDataBuffer(char*& data, size_t& capacity, size_t& length) {
  const int status = Run(data, capacity, length);
  ClearStreamOptimizationData();
  return status;
}

void VekMProcSlaveOperator::ClearStreamOptimizationData() {}
int VekMProcSlaveOperator::ReadData(VekOzmStream&) { return E_NOTIMPL; }
int VekMProcSlaveOperator::RunRawTask(VekOzmStream&, VekOzmStream&) { return E_NOTIMPL; }
