/*
 * Keeps the list of factories that have a display and stores the colours of a container as rows of
 * bytes. The list has one mutex for the whole program, while each table guards its own looks. At a
 * check point, VekWriteShownGeometry has a container's display written if at least one object in
 * it is shown.
 */
#include "VekDisplayTable.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <string>

#include "VekError.h"
#include "VekGeometryContainer.h"
#include "VekLasting.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmDebugDisplay.h"

VekDisplayTable* VekMakeDisplayTable() { return new VekDisplayTable; }
void VekDeleteDisplayTable(VekDisplayTable* table) { delete table; }

namespace {

struct Displays {
  std::mutex mutex;
  std::vector<VekGeoFactory*> factories;
};
Displays& AllDisplays() { return VekLasting<Displays>(); }

constexpr size_t kLookLength = 8;  // tag, r, g, b, shown

}  // namespace

void VekRememberDisplay(VekGeoFactory* factory, bool open) {
  Displays& displays = AllDisplays();
  const std::lock_guard guard(displays.mutex);
  // Taking the factory out first keeps it in the list once when it is opened twice, and makes
  // closing an unknown one harmless.
  std::erase(displays.factories, factory);
  if (open) displays.factories.push_back(factory);
}

void VekForEachDisplay(const std::function<void(VekGeoFactory*)>& visit) {
  Displays& displays = AllDisplays();
  // The mutex is held during the visits, so `visit` must not call this function or
  // VekRememberDisplay: the lock would wait for itself.
  const std::lock_guard guard(displays.mutex);
  for (VekGeoFactory* const factory : displays.factories) visit(factory);
}

void VekWriteShownGeometry(VekGeoFactory* factory, const char* checkPoint) {
  if (!VekOzmDebugAvailable()) return;  // colours that came with a file ask for no pictures
  // Counts across all containers and threads, so a check point passed twice gets two different
  // names.
  static std::atomic<int> number{0};
  VekDisplayTable* const table = VekGeometryContainer::Of(factory)->GetDisplay(false);
  if (!table) return;
  {
    // The block returns the mutex before the display is written, so that file work does not hold
    // up other users of the table.
    const std::lock_guard guard(table->mutex);
    if (std::none_of(table->looks.begin(), table->looks.end(), [](const auto& look) { return look.second.shown; }))
      return;
  }
  const char* const folder = std::getenv("VekOzmDebugDir");
  std::string path = std::string(folder && *folder ? folder : ".") + "/";
  // A slash or space in the name becomes '-', so it cannot lead into another folder: "Fillet/2 a"
  // gives "Fillet-2-a", then "-1" for the first number.
  for (const char* c = checkPoint; *c; ++c)
    path += std::isalnum(static_cast<unsigned char>(*c)) || *c == '_' ? *c : '-';
  path += "-" + std::to_string(++number);
  try {
    VekOzmWriteDisplay(factory, path.c_str());
  } catch (const VekError::ThrowSmartPtr&) {  // a display that cannot be written never disturbs the work
  }
}

// Objects without a look get no row, and without a table the result is empty.
std::vector<uint8_t> VekWriteColours(VekDisplayTable* table, const std::vector<const VekGeometry*>& objects) {
  std::vector<uint8_t> bytes;
  if (!table) return bytes;
  const std::lock_guard guard(table->mutex);
  for (const VekGeometry* const object : objects) {
    const uint32_t tag = object->GetPersistentTag();
    const auto found = table->looks.find(tag);
    if (found == table->looks.end()) continue;
    const VekDisplayTable::Look& look = found->second;
    // The tag goes low byte first: 258 becomes 2, 1, 0, 0. A red of -1, for no colour, becomes
    // 255.
    const uint8_t row[kLookLength] = {static_cast<uint8_t>(tag),       static_cast<uint8_t>(tag >> 8),
                                      static_cast<uint8_t>(tag >> 16), static_cast<uint8_t>(tag >> 24),
                                      static_cast<uint8_t>(look.r),    static_cast<uint8_t>(look.g),
                                      static_cast<uint8_t>(look.b),    look.shown};
    bytes.insert(bytes.end(), row, row + kLookLength);
  }
  return bytes;
}

void VekReadColours(VekGeometryContainer* container, const uint8_t* data, size_t length,
                    const std::function<VekGeometry*(uint32_t)>& find) {
  // A rest shorter than one row is left unread.
  for (; length >= kLookLength; data += kLookLength, length -= kLookLength) {
    uint32_t recorded;
    // Copied because `data` need not be aligned for a 32-bit number.
    std::memcpy(&recorded, data, sizeof recorded);
    const VekGeometry* const object = find(recorded);
    // Only red may be 255, the byte of -1. The other two must be 0 to 15.
    if (!object || (data[4] > 15 && data[4] != 255) || data[5] > 15 || data[6] > 15) continue;
    VekDisplayTable* const table = container->GetDisplay(true);
    const std::lock_guard guard(table->mutex);
    // Stored under the tag the object has now, which may differ from the recorded one. An earlier
    // look is replaced.
    table->looks[object->GetPersistentTag()] = {static_cast<int8_t>(data[4]), static_cast<int8_t>(data[5]),
                                                static_cast<int8_t>(data[6]), data[7] != 0};
  }
}
