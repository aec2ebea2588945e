#pragma once

#include <unistd.h>

#include <filesystem>
#include <string>
#include <vector>

// An empty folder of this process, which goes with the scope.
struct TemporaryFolder {
  TemporaryFolder() { std::filesystem::remove_all(path), std::filesystem::create_directory(path); }
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  ~TemporaryFolder() { std::filesystem::remove_all(path); }
  std::vector<std::filesystem::path> Files() const {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(path)) files.push_back(entry.path());
    return files;
  }

  const std::filesystem::path path = std::filesystem::temp_directory_path() / ("pelmora_" + std::to_string(getpid()));
};
