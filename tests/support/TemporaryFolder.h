/*
 * Creates a directory with a unique name on construction and removes it with its contents on
 * destruction.
 */
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

// A new folder that nobody else uses, and that goes with the scope.
struct TemporaryFolder {
  TemporaryFolder() = default;
  // A copy would hold the same path and remove the folder while the other still uses it.
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  ~TemporaryFolder() { std::filesystem::remove_all(path); }
  std::vector<std::filesystem::path> Files() const {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(path)) files.push_back(entry.path());
    return files;
  }

  const std::filesystem::path path = [] {
    std::string name = std::filesystem::temp_directory_path() / "pelmora_XXXXXX";
    // The six X are replaced in place, so the string returned below is the real name.
    if (!mkdtemp(name.data())) std::abort();
    return name;
  }();
};
