#pragma once

#include <string>

// How many cases a test with random ones tries: as many as usual, or as PELMORA_LONG_RUN says.
int RunLength(int usual);
// Whether a test looks at a kind of object: PELMORA_KIND names part of the only ones wanted.
bool IsWanted(const std::string& kind);
