#pragma once

#include <functional>

// Records runs of an operator and replays them in processes of their own: at the recorded scale and at 100 times that
// scale they must be valid, and with the results of another run they must not. A loader that leaves its inputs at the
// recorded scale fails, too. `run` makes the operator and runs it once; its results for true and false must differ.
// With `otherId` the records are read under that name instead.
void CheckReplay(const char* operatorId, const std::function<void(bool)>& run, const char* otherId = nullptr);
