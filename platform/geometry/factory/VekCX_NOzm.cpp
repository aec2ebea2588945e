/*
 * Dumps chosen geometry into a container file that is picked by name at run time. GetDebug settles
 * the path and returns null if nothing is to be written; Save then drops unusable objects and
 * passes the others on as roots, with the factory of the first. The title, line and option
 * arguments have no effect.
 */
#include "VekCX_NOzm.h"

#include <cstdlib>
#include <fstream>
#include <string>

#include "VekError.h"
#include "VekGeometry.h"
#include "VekOzmDebugAvailable.h"
#include "VekSaveContainer.h"

namespace {

// Whether a list with any separators names the category as a whole word.
bool IsListed(const std::string& list, const std::string& category) {
  const auto isWord = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; };
  // A hit inside a longer word is passed over and the search goes on: in "Fillet2,Fillet" the name
  // "Fillet" fails at 0 because of the 2 and succeeds at 8.
  for (size_t at = list.find(category); at != std::string::npos; at = list.find(category, at + 1)) {
    const size_t end = at + category.size();
    if ((at == 0 || !isWord(list[at - 1])) && (end == list.size() || !isWord(list[end]))) return true;
  }
  return false;
}

}  // namespace

VekCX_NOzm* VekCX_NOzm::GetDebug(const VekUnicodeString& name, const VekUnicodeString&, int) {
  std::string path = name.ConvertToChar();
  if (path.empty()) return nullptr;
  if (path.find_first_of("./\\") == std::string::npos) {
    const char* const list = VekOzmDebugAvailable() ? std::getenv("VekCX_NOzm") : nullptr;
    if (!list || !IsListed(list, path)) return nullptr;
    const char* const folder = std::getenv("VekOzmDebugDir");
    // Category "Fillet" without a folder set becomes "./Fillet.vkg".
    path = std::string(folder && *folder ? folder : ".") + "/" + path + ".vkg";
  }
  // Opening for appending tests whether the file can be written without emptying an existing one;
  // a new file is created empty.
  if (!std::ofstream(path, std::ios::binary | std::ios::app)) return nullptr;
  return new VekCX_NOzm(path.c_str());
}

int VekCX_NOzm::Save(const VekListPtrVekGeometry& objects, const VekUnicodeString&, VekCXDumpOneLine*, int) {
  VekGeoFactory* factory = nullptr;
  VekListPtrVekGeometry roots;
  for (int i = 1; i <= objects.Size(); ++i) {
    // Null entries are skipped here, so the overload for two objects may pass null for either.
    if (!objects[i] || !objects[i]->GetFactory()) continue;
    if (!factory) factory = objects[i]->GetFactory();
    roots.Append(objects[i]);
  }
  if (!factory) return 1;
  try {
    return VekSaveContainer(factory, path_.ConvertToChar(), &roots);
  } catch (const VekError::ThrowSmartPtr&) {  // a debug save never disturbs the work
    return 1;
  }
}

int VekCX_NOzm::Save(const VekGeometry* first, const VekGeometry* second, const VekUnicodeString& title,
                     VekCXDumpOneLine* line, int option) {
  VekListPtrVekGeometry objects;
  objects.Append(const_cast<VekGeometry*>(first));
  objects.Append(const_cast<VekGeometry*>(second));
  return Save(objects, title, line, option);
}
