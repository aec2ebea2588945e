/*
 * Both answers come from environment variables read at each call; unset ones leave the defaults.
 */
#include "RunLength.h"

#include <cstdlib>

int RunLength(int usual) {
  const char* text = std::getenv("PELMORA_LONG_RUN");
  return text ? std::atoi(text) : usual;
}

bool IsWanted(const std::string& kind) {
  const char* wanted = std::getenv("PELMORA_KIND");
  return !wanted || kind.find(wanted) != std::string::npos;
}
