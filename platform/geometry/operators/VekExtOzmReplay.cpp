/*
 * Writes an operator with its inputs to a stream and reads it back through a loader found by the
 * operator's name, so that it can be run again. A replay owns its operator and may hold further
 * objects and containers that the operator needs. Ending it deletes the operator, then the kept
 * objects, and closes the containers last. Closings asked for in the meantime are put off through
 * a list shared by all threads and a marker for each thread. A separate table tells which
 * operators can be recorded, and with which stream version.
 */
#include "VekExtOzmReplay.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "VekGeoFactory.h"
#include "VekGetEntryPoint.h"
#include "VekLasting.h"
#include "VekOzmOperator.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekSoftwareConfiguration.h"

namespace {
// The containers that replays will close, over all threads.
struct HeldFactories {
  std::mutex lock;
  std::vector<VekGeoFactory*> factories;
  std::atomic<int> count{0};  // lets a closing outside every replay pass without the lock
  static HeldFactories& Get() {
    static HeldFactories held;
    return held;
  }
};

// The replay that is deleting its operator and tools in this thread. Containers that these close stay open until the
// last one is deleted.
thread_local VekExtOzmReplay* ending = nullptr;

// Groups the values of one embedded operator, so that a reader without its loader can go on behind it.
constexpr int kOperatorFormat = 1;
constexpr const char* kLibrary = "VekPelmora";
}  // namespace

VekExtOzmReplay::~VekExtOzmReplay() { End(); }

const char* VekExtOzmReplay::IsA() const { return ClassName(); }

int VekExtOzmReplay::IsAKindOf(const char* name) const {
  return std::strcmp(name, ClassName()) == 0 || VekBaseUnknown::IsAKindOf(name);
}

// The flag goes first, so that UnStreamConfig knows whether a configuration follows.
void VekExtOzmReplay::StreamConfig(VekSoftwareConfiguration* configuration, VekOzmStream& stream) {
  stream.WriteBoolean(configuration != nullptr, "HasConfig");
  if (configuration) stream.WriteConfig(configuration, "SoftwareConfiguration");
}

void VekExtOzmReplay::UnStreamConfig(VekOzmStream& stream, VekSoftwareConfiguration*& configuration) {
  configuration = UnStreamConfig(stream);
}

VekSoftwareConfiguration* VekExtOzmReplay::UnStreamConfig(VekOzmStream& stream) {
  if (!stream.Read<bool>()) return nullptr;
  VekSoftwareConfiguration* const made = VekCreateSoftwareConfiguration();
  stream.KeepConfiguration(made);
  stream.ReadConfig(made, "SoftwareConfiguration");
  return made;
}

// Marks the operator's side record too, which is how the operator can tell that it is being
// replayed. Null is accepted and marks nothing.
void VekExtOzmReplay::SetOperator(VekOzmOperator* op) {
  operator_ = op;
  if (op) op->RequireExtensible()->SetReplay(this);
}

// Needs an operator; the replay is counted before the run, so the operator already sees the new
// count while it runs.
int VekExtOzmReplay::RunOperator() {
  ++operator_->replays_;
  return operator_->Run();
}

void VekExtOzmReplay::AddFactoryToClose(VekGeoFactory* factory) {
  // A container is noted once per replay, so End closes it once however often it is added.
  if (!factory || std::find(factories_.begin(), factories_.end(), factory) != factories_.end()) return;
  factories_.push_back(factory);
  HeldFactories& held = HeldFactories::Get();
  const std::lock_guard lock(held.lock);
  held.factories.push_back(factory);
  ++held.count;
}

// True means that the caller must not close the container now, because a replay will. Either some
// replay in any thread already holds it, or a replay is ending in this thread and takes it over
// here.
bool VekReplayDefersClosing(VekGeoFactory* factory) {
  HeldFactories& held = HeldFactories::Get();
  if (held.count.load(std::memory_order_acquire) > 0) {
    const std::lock_guard lock(held.lock);
    if (std::find(held.factories.begin(), held.factories.end(), factory) != held.factories.end()) return true;
  }
  if (!ending || !factory) return false;
  ending->AddFactoryToClose(factory);
  return true;
}

void VekExtOzmReplay::Close() { End(); }

// Serves both Close and the destructor. Every member is emptied as it is handled, so a second call
// finds nothing left to do.
void VekExtOzmReplay::End() noexcept {
  // The outer replay is remembered because deleting an operator may end another replay embedded in
  // it.
  VekExtOzmReplay* const outer = std::exchange(ending, this);
  delete std::exchange(operator_, nullptr);
  // Last kept, first ended. Each entry is removed before its function is called, so that function
  // may keep further objects without upsetting the loop.
  while (!kept_.empty()) {
    const Kept last = kept_.back();
    kept_.pop_back();
    last.end(last.object);
  }
  ending = outer;
  // Runs only after the deletions, which may themselves have added containers to the list.
  for (VekGeoFactory* factory : std::exchange(factories_, {})) {
    HeldFactories& held = HeldFactories::Get();
    {
      const std::lock_guard lock(held.lock);
      // Must come before the closing: as long as the container is listed, VekReplayDefersClosing
      // answers that it has to wait.
      std::erase(held.factories, factory);
      --held.count;
    }
    VekCloseOzmContainer(factory);  // waits once more when this replay is embedded in one that ends
  }
}

int VekExtOzmReplay::GetAvailableOperators(VekListValVekString&) { return 0; }

// The caller owns the array and frees it with delete[]; the operator's name makes no difference.
char* VekExtOzmReplay::GetSharedlibOfOperator(const char*) {
  char* name = new char[std::strlen(kLibrary) + 1];
  return std::strcpy(name, kLibrary);
}

bool VekExtOzmReplay::IsTopological() { return false; }
const char* VekExtOzmReplay::GetOzmExtension() { return "vkr"; }

VekReplayLoadFunction VekFindReplayLoader(const char* library, const char* operatorId) {
  if (!library || !operatorId || !*operatorId) return nullptr;
  // An operator with the id Sweep is looked up as VekLoadSweep. What is registered there must have
  // the signature of VekReplayLoadFunction, as the cast does not check it.
  const std::string entry = std::string("VekLoad") + operatorId;
  return reinterpret_cast<VekReplayLoadFunction>(VekFindRegisteredEntryPoint(library, entry.c_str()));
}

namespace {

struct RecordKinds {
  struct Kind {
    short version;
    VekExtOzmReplay* (*make)();
  };
  std::mutex lock;
  std::map<std::string, Kind> byOperator;
};

}  // namespace

// Registering the same id again replaces the earlier entry.
void VekRegisterRecord(const char* operatorId, short version, VekExtOzmReplay* (*make)()) {
  RecordKinds& kinds = VekLasting<RecordKinds>();
  const std::lock_guard guard(kinds.lock);
  kinds.byOperator[operatorId] = {version, make};
}

// Returns a new replay that the caller must release, or null for an unregistered operator, in
// which case both numbers keep their values.
VekExtOzmReplay* VekOzmOperator::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  RecordKinds& kinds = VekLasting<RecordKinds>();
  const std::lock_guard guard(kinds.lock);
  const auto kind = kinds.byOperator.find(GetOperatorId()->ConvertToChar());
  if (kind == kinds.byOperator.end()) return nullptr;
  levelOfRuntime = 1;
  versionOfStream = kind->second.version;
  // The lock is still held during this call, so the function must not register or look up a record
  // kind: the mutex is not recursive.
  return kind->second.make();
}

VekOzmOperator* VekExtOzmReplay::MakeOperator(const char* library, const char* id, VekOzmStream& stream,
                                              short levelOfRuntime, short versionOfStream) {
  const VekReplayLoadFunction load = VekFindReplayLoader(library, id);
  return load ? load(stream, levelOfRuntime, versionOfStream) : nullptr;
}

// The order of the values is the format that ReadOperator expects: id, library, runtime level,
// stream version, then the input and, if wanted, the output. An absent or unregistered operator
// still writes a complete group, with only an empty id in it, and returns E_FAIL.
int VekExtOzmReplay::WriteOperator(VekOzmOperator* op, VekOzmStream& stream, uchar withOutput) {
  short levelOfRuntime = 0, versionOfStream = 0;
  VekExtOzmReplay* own = op ? op->IsRecordable(levelOfRuntime, versionOfStream) : nullptr;
  const std::string id = own ? op->GetOperatorId()->ConvertToChar() : "";  // empty: there is no operator here
  // The name is a copy of its own, so the replay that supplied it can be released before anything
  // is written.
  const std::unique_ptr<char[]> library(own ? own->GetSharedlibOfOperator(id.c_str()) : nullptr);
  if (own) own->Release();
  stream.OpenWriteStreamHeader(kOperatorFormat, "Operator");
  stream.WriteString(id.c_str(), "Operator");
  if (!id.empty()) {
    stream.WriteString(library.get(), "Library");
    stream.WriteShort(levelOfRuntime, "LevelOfRuntime");
    stream.WriteShort(versionOfStream, "VersionOfStream");
    op->WriteInput(stream);
    if (withOutput) op->WriteOutput(stream);
  }
  stream.CloseWriteStreamHeader();
  return id.empty() ? E_FAIL : S_OK;
}

// Null can mean an empty id or an operator without a loader; the group is closed in both cases.
VekOzmOperator* VekExtOzmReplay::ReadOperator(VekOzmStream& stream) {
  VekOzmOperator* op = nullptr;
  stream.OpenReadStreamHeader(kOperatorFormat, "Operator");
  const std::string id = stream.ReadText();
  if (!id.empty()) {
    const std::string library = stream.ReadText();
    const short levelOfRuntime = stream.Read<short>();
    const short versionOfStream = stream.Read<short>();
    op = MakeOperator(library.c_str(), id.c_str(), stream, levelOfRuntime, versionOfStream);
  }
  stream.CloseReadStreamHeader();
  return op;
}

int VekExtOzmReplay::Write(VekOzmStream& stream) { return WriteOperator(operator_, stream, 0); }

int VekExtOzmReplay::Read(VekOzmStream& stream) {
  SetOperator(ReadOperator(stream));
  return operator_ ? S_OK : E_FAIL;
}

void VekExtOzmReplay::VekSaveOzmReplay(VekOzmOperator* op, VekOzmStream& stream, int, int, uchar withOutput, void*) {
  // The writer returns nothing, so a failure is passed on through VekOzmnull.
  if (WriteOperator(op, stream, withOutput) != S_OK) VekOzmnull();
}

// Returns a replay that the caller owns, or null when no operator could be read. The replay is
// released on that path and also when reading throws, before the exception goes on.
VekExtOzmReplay* VekExtOzmReplay::VekLoadOzmReplay(VekOzmStream& stream, VekGeoFactory* factory) {
  auto* replay = new VekExtOzmReplay;
  try {
    if (replay->Read(stream) == S_OK) {
      // The given factory is only a fallback: one that the operator already has is kept.
      if (factory && !replay->operator_->GetFactory()) replay->operator_->DefineFactory(factory);
      return replay;
    }
  } catch (...) {
    replay->Release();
    throw;
  }
  replay->Release();
  return nullptr;
}

// Accepts both numbers and changes nothing.
void VekExtOzmReplayForceUnstreamVersion(int, int) {}
