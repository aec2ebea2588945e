/*
 * Saves a container to a file and opens one from a file. Both ways pass through a block of bytes
 * in memory: VekWriteBlock makes it and VekReadBlock takes it apart, while the functions here
 * choose the roots and deal with the file. Missing arguments give 1 or null, whereas trouble with
 * the file raises an input error that names the path.
 */
#include "VekSaveContainer.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <random>
#include <string>

#include "VekContainerFormat.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryContainer.h"
#include "VekReportIf.h"

namespace {

[[noreturn]] void FailOnFile(const char* what, const std::string& path) {
  VekGeometricObjectsInputError::Raise((std::string(what) + " \"" + path + "\"").c_str());
}

}  // namespace

int VekSaveContainer(VekGeoFactory* factory, const char* path, const VekListPtrVekGeometry* roots) {
  if (VekReportIf(!factory || !path)) return 1;
  VekGeometryContainer* const container = VekGeometryContainer::Of(factory);
  // Has to outlive the call of VekWriteBlock, since the list below has only bare pointers to the
  // same objects.
  std::vector<VekGeometryUse<const VekGeometry>> held;
  std::vector<const VekGeometry*> list;
  if (roots) {
    for (int i = 1; i <= roots->Size(); ++i) list.push_back((*roots)[i]);
  } else {
    held = container->HoldExplicit();
    list.assign(held.begin(), held.end());
  }
  VekWrittenObjects written;
  const std::vector<uint8_t> bytes = VekWriteBlock(list, container, written, false);

  // A unique name: not another file of the user's, nor the one of a save at the same time.
  const std::string target = path, beside = target + "." + std::to_string(std::random_device()()) + ".new";
  std::ofstream file(beside, std::ios::binary | std::ios::trunc);
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Closed before the test, because buffered bytes may be written only now and a full disk may
  // show only here.
  file.close();
  std::error_code fault;
  if (file) std::filesystem::rename(beside, target, fault);
  // Both tests are needed: when writing failed, no rename was tried and the fault is still empty.
  if (file && !fault) return 0;
  std::filesystem::remove(beside, fault);
  FailOnFile("This file cannot be written:", target);
}

VekGeoFactory* VekLoadContainer(const char* path, VekListPtrVekGeometry* roots) {
  if (VekReportIf(!path)) return nullptr;
  std::error_code fault;
  // Some systems open a directory as a stream, so the kind of the path is tested first.
  if (!std::filesystem::is_regular_file(path, fault)) FailOnFile("This is no file:", path);
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  // The file was opened at its end, so the position is the length. Failure to open and failure to
  // tell both end in -1.
  const std::streamoff length = file ? static_cast<std::streamoff>(file.tellg()) : -1;
  if (length < 0) FailOnFile("This file cannot be opened:", path);
  std::vector<uint8_t> bytes(static_cast<size_t>(length));
  file.seekg(0);
  file.read(reinterpret_cast<char*>(bytes.data()), length);
  // A read that gets fewer bytes than asked for sets the fail state, for example if the file
  // became shorter meanwhile.
  if (!file) FailOnFile("This file cannot be read:", path);
  VekReadObjects read;
  const std::vector<VekGeometry*> list = VekReadBlock(bytes.data(), bytes.size(), read);
  if (!read.container) FailOnFile("This file holds no container:", path);
  // Nothing is appended before the checks above have passed, so a file they reject leaves the
  // caller's list as it was.
  if (roots)
    for (VekGeometry* const root : list) roots->Append(root);
  return read.container->GetFace(VekOzmExplicit);
}
