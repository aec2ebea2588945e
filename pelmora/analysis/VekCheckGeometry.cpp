/*
 * Keeps one process-wide check setting, 0 until set, that threads may share.
 */
#include "pelmora/analysis/VekCheckGeometry.h"

#include <atomic>

static constinit std::atomic<int> decided{0};

int GetCheckGeometry() { return decided.load(std::memory_order_relaxed); }
void SetCheckGeometry(int check) { decided.store(check, std::memory_order_relaxed); }
