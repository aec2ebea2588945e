#pragma once

#include <string>

// Runs a disabled test of this program in a process of its own, for what is chosen once a process. `environment` holds
// variables as a shell takes them: "VekOzmDebug=1 OzmReplayKeep=Squares". Answers 0 when the test passed; otherwise
// what it wrote is shown.
int RunElsewhere(const std::string& environment, const std::string& test);
