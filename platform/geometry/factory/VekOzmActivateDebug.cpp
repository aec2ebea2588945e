/*
 * Writes the shown geometry of each display at a check point, under the operation's name joined to
 * that of the point.
 */
#include "VekOzmActivateDebug.h"

#include <atomic>
#include <string>

#include "VekDisplayTable.h"
#include "VekOzmDebugAvailable.h"

namespace {

// Shared by all objects; check points are on from the start.
std::atomic<int> debugMode{1};

}  // namespace

VekOzmActivateDebug::VekOzmActivateDebug(const char* name) : name_(name) {}
void VekOzmActivateDebug::SetDebugMode(int mode) { debugMode = mode; }

void VekOzmActivateDebug::CheckPoint(const char* name, void*) {
  if (VekOzmDebugAvailable() && debugMode != 0) {
    const std::string point = std::string(name_.ConvertToChar()) + "_" + (name ? name : "");
    VekForEachDisplay([&point](VekGeoFactory* factory) { VekWriteShownGeometry(factory, point.c_str()); });
  }
  // Happens even when check points are silenced; no member may be used afterwards.
  if (deleteItself_) delete this;
}
void VekOzmActivateDebug::SetDelActivateDebug(bool deleteItself) { deleteItself_ = deleteItself; }
