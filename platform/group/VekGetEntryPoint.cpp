#include "VekGetEntryPoint.h"

#include <dlfcn.h>

#include <filesystem>
#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "VekLasting.h"

namespace {

struct Entries {
  std::mutex lock;
  std::map<std::pair<std::string, std::string>, void*> addresses;
  std::string hostFolder;  // absolute or empty
};

std::string NameOf(std::string library) {
  for (const char* ending : {".dll", ".so"})
    if (library.ends_with(ending)) library.resize(library.size() - std::char_traits<char>::length(ending));
  return library == "VekPelmora" ? "Pelmora" : library;
}

// Where the code of this library lies.
Dl_info OwnPlace() {
  Dl_info place{};
  dladdr(reinterpret_cast<void*>(&VekGetEntryPoint), &place);
  return place;
}

std::string OwnFolder() {
  const Dl_info place = OwnPlace();
  std::error_code failure;
  std::filesystem::path path = place.dli_fname ? place.dli_fname : "";
  if (!path.is_absolute()) path = std::filesystem::read_symlink("/proc/self/exe", failure);  // linked into a program
  return path.parent_path().string();
}

void* FindInThisLibrary(const char* entry) {
  const Dl_info own = OwnPlace();
  void* library = own.dli_fname ? dlopen(own.dli_fname, RTLD_LAZY | RTLD_NOLOAD) : nullptr;
  if (!library) library = dlopen(nullptr, RTLD_LAZY);
  if (!library) return nullptr;
  void* address = dlsym(library, entry);
  dlclose(library);
  Dl_info found{};  // the search goes on into the libraries that this one needs: those do not count
  return address && dladdr(address, &found) != 0 && found.dli_fbase == own.dli_fbase ? address : nullptr;
}

void* FindInFolder(const std::string& folder, const std::string& name, const char* entry) {
  if (folder.empty()) return nullptr;
  for (const char* prefix : {"lib", ""}) {
    const std::string path = folder + "/" + prefix + name + ".so";
    std::error_code failure;
    if (!std::filesystem::is_regular_file(path, failure)) continue;
    void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!library) continue;
    if (void* address = dlsym(library, entry)) return address;  // the library stays loaded: the address is in use
    dlclose(library);
  }
  return nullptr;
}

}  // namespace

void* VekFindRegisteredEntryPoint(const char* library, const char* entry) {
  if (!library || !entry) return nullptr;
  Entries& entries = VekLasting<Entries>();
  const std::lock_guard guard(entries.lock);
  const auto found = entries.addresses.find({NameOf(library), entry});
  return found == entries.addresses.end() ? nullptr : found->second;
}

void* VekGetEntryPoint(const char* library, const char* entry, const char*, int, int, int) {
  if (void* address = VekFindRegisteredEntryPoint(library, entry)) return address;
  if (!library || !entry) return nullptr;
  const std::string name = NameOf(library);
  if (name == "Pelmora") return FindInThisLibrary(entry);
  if (name.empty() || name.find('/') != std::string::npos) return nullptr;
  std::string hostFolder;
  {
    Entries& entries = VekLasting<Entries>();
    const std::lock_guard guard(entries.lock);
    hostFolder = entries.hostFolder;
  }
  if (void* address = FindInFolder(hostFolder, name, entry)) return address;
  return FindInFolder(OwnFolder(), name, entry);
}

void VekRegisterEntryPoint(const char* library, const char* entry, void* address) {
  if (!library || !entry) return;
  Entries& entries = VekLasting<Entries>();
  const std::lock_guard guard(entries.lock);
  std::pair<std::string, std::string> key(NameOf(library), entry);
  if (address)
    entries.addresses[std::move(key)] = address;
  else
    entries.addresses.erase(key);
}

bool VekSetEntryPointFolder(const char* folder) {
  if (folder && folder[0] != '/') return false;
  Entries& entries = VekLasting<Entries>();
  const std::lock_guard guard(entries.lock);
  entries.hostFolder = folder ? folder : "";
  return true;
}
