/*
 * Starts the running executable again through the shell with one test selected, and hands back the
 * status that pclose reports.
 */
#include "RunElsewhere.h"

#include <cstdio>
#include <filesystem>

int RunElsewhere(const std::string& environment, const std::string& test) {
  // The link is resolved here, because inside the shell /proc/self would be the shell itself.
  const std::string self = std::filesystem::read_symlink("/proc/self/exe");
  // A run of some of the tests only would leave this one out.
  const std::string command = "GTEST_TOTAL_SHARDS=1 GTEST_SHARD_INDEX=0 " + environment + " '" + self +
                              "' --gtest_also_run_disabled_tests --gtest_filter=" + test + " 2>&1";
  std::FILE* const process = popen(command.c_str(), "r");
  if (!process) return -1;
  std::string output;
  char buffer[4096];
  while (const size_t length = std::fread(buffer, 1, sizeof buffer, process)) output.append(buffer, length);
  const int status = pclose(process);
  if (status != 0) std::fputs(output.c_str(), stdout);
  return status;
}
