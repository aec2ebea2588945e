/*
 * Records runs of operators into files for a later replay. Run consults the settings, lets the
 * operator write its inputs into memory, runs it, adds the outputs or the error, and saves the
 * file if it is to be kept. The settings are shared by the threads under a lock, while the chain
 * of open records, the prefix and the switch for single records belong to each thread. Failures in
 * steps that go through Try are traced and swallowed, whereas errors of the operator itself pass
 * on to the caller.
 */
#include "VekOzmReplayRecord.h"

#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <exception>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGetEnv.h"
#include "VekGuard.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmOperator.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReplayFile.h"
#include "VekSoftwareConfiguration.h"
#include "VekUnicodeString.h"

// Starts as true so that the first run gets as far as GetSettings, which reads the environment and
// lowers the flag when there is nothing to record.
std::atomic<bool> VekOzmReplayRecord::armed_{true};

namespace {
constexpr size_t kLongestName = 200;  // of a file; prefixes come from model data

struct Settings {
  std::string folder;
  std::string keep;  // an operator id, "all" or empty
  bool forced;       // other switches keep records, so every operator has to be recorded

  bool KeepsAll() const { return keep == "all"; }
  // Decides whether a run is gathered in memory, not whether its file is written. With an empty
  // keep every id passes, but a named operator's file is then saved only if ForceKeepWritingRecord
  // marked it.
  bool Records(const std::string& id) const { return forced || keep.empty() || KeepsAll() || id == keep; }
};
const Settings* settings = nullptr;  // null: off, or not read yet
bool asked = false;
std::mutex settingsLock;

// The caller holds settingsLock. Setting asked, even when the folder is null or empty, stops
// GetSettings from reading the environment over a choice made by Arm.
void Set(const char* folder, const char* keep, bool forced) {
  delete settings;
  settings = folder && *folder ? new Settings{folder, keep ? keep : "", forced} : nullptr;
  asked = true;
}

const Settings* GetSettings(std::atomic<bool>& armed) {
  // Leaves without the lock while recording is off, which keeps ordinary runs cheap.
  if (!armed.load(std::memory_order_relaxed)) return nullptr;
  const std::lock_guard lock(settingsLock);
  if (!asked) {
    const bool available = VekOzmDebugAvailable();
    Set(available ? VekGetEnv("OzmReplayDir") : nullptr, VekGetEnv("OzmReplayKeep"),
        VekGetEnv("VremReplayTypes") || VekGetEnv("VremReplayTags"));
  }
  armed.store(settings != nullptr, std::memory_order_relaxed);
  return settings;
}

// A run that is being recorded; the innermost one of the thread leads to the others. It lives on the stack of its run.
struct OpenRecord {
  OpenRecord* outer;
  bool keep = false;
};
thread_local OpenRecord* innermost = nullptr;
thread_local bool singleRecords = false;
thread_local char nextPrefix[kLongestName + 1] = "";  // no destructor: the library can be unloaded

struct OpenRecordScope {
  explicit OpenRecordScope(OpenRecord& record) { innermost = &record; }
  // Runs during unwinding too, so a run that throws does not leave a pointer to its dead stack
  // frame in the chain.
  ~OpenRecordScope() { innermost = innermost->outer; }
  OpenRecordScope(const OpenRecordScope&) = delete;
  OpenRecordScope& operator=(const OpenRecordScope&) = delete;
};

void Trace(const std::string& line) { VekOzmOutput::GetOut() << line + "\n"; }

// Runs a step of the recording. False when it failed, after a trace line: recording never disturbs a run.
template <class Step>
bool Try(const std::string& id, const char* what, Step&& step) {
  std::string reason = "unknown error";
  try {
    VekError* error = VekGuard(step);
    if (!error) return true;
    reason = error->GetMessageText().ConvertToChar();
    Flush(error);
  } catch (const std::exception& exception) {
    reason = exception.what();
  } catch (...) {
  }
  Trace("Record of " + id + " dropped, " + what + ": " + reason);
  return false;
}

std::vector<unsigned char> GetBytes(const VekOzmStream& stream) {
  std::vector<unsigned char> bytes(stream.GetLength());
  stream.GetMemoryCopy(bytes.data(), bytes.size());
  return bytes;
}

std::string GetFileName(const std::string& prefix, const std::string& id) {
  static std::atomic<unsigned> number{0};
  const std::string end = "_" + std::to_string(getpid()) + "_" + std::to_string(++number) + ".vkr";
  std::string name = prefix + id;
  // A slash in a prefix or an id would otherwise be taken for a folder in the path.
  for (char& c : name)
    if (!std::isalnum(static_cast<unsigned char>(c)) && !std::strchr("_-[]=", c)) c = '_';
  // Only the front is cut, since the process and the running number at the end keep names apart.
  // With the end "_4321_7.vkr", 11 characters long, 200 - 11 = 189 remain for prefix and id.
  return name.substr(0, kLongestName - end.size()) + end;
}

// Reports once for each operator id that its records could not be replayed.
void ReportMissingLoader(const std::string& id) {
  static std::mutex lock;
  static std::set<std::string> reported;
  const std::lock_guard guard(lock);
  if (reported.insert(id).second) Trace("No record of " + id + ": there is no function to load it");
}

void FillHead(VekReplayFile& file, VekOzmOperator& op) {
  file.buildLevel = VekOzmGetBuildLevel();
  // Without a factory the scale keeps the value that the file object started with, and the
  // category follows from that.
  if (VekGeoFactory* factory = op.GetFactory()) file.scale = factory->GetToleranceObject().Scale();
  file.scaleCategory = VekTolerance::ConvertScaleToScaleCategory(file.scale);
}

// A null error stands for an exception of a foreign type, recorded with an empty class and code 0.
void SetError(VekReplayFile& file, VekError* error) {
  file.failed = true;
  file.errorClass = error ? error->IsA() : "";
  file.errorCode = error ? error->GetId() : 0;
  file.errorText = error ? error->GetMessageText().ConvertToChar() : "not an error of the platform";
}
}  // namespace

void VekOzmReplayRecord::Arm(const char* folder, const char* keepName) {
  const std::lock_guard lock(settingsLock);
  Set(folder, keepName, false);
  armed_.store(settings != nullptr, std::memory_order_relaxed);
}

bool VekOzmReplayRecord::IsRecording() { return innermost != nullptr; }
bool VekOzmReplayRecord::GetDisableMultiple() { return singleRecords; }
void VekOzmReplayRecord::SetDisableMultiple(bool disable) { singleRecords = disable; }

void VekOzmReplayRecord::SetPrefixeName(const char* prefix) {
  std::snprintf(nextPrefix, sizeof nextPrefix, "%s", prefix ? prefix : "");
}

void VekOzmReplayRecord::ForceKeepWritingRecord(int depth) {
  // Depth 0 marks the innermost record, 1 the one around it. A depth beyond the outermost marks
  // nothing. Runs that are not recorded have no place in the chain and are not counted.
  OpenRecord* record = innermost;
  while (record && depth-- > 0) record = record->outer;
  if (record) record->keep = true;
}

const char* VekOzmReplayRecord::GetKeepName() {
  const Settings* current = GetSettings(armed_);
  return current && !current->keep.empty() && !current->KeepsAll() ? current->keep.c_str() : nullptr;
}

int VekOzmReplayRecord::Run(VekOzmOperator& op) {
  const Settings* current = GetSettings(armed_);
  if (!current) return op.RunOperator();
  // An operator that belongs to a replay is run without making a new record of it.
  if (op.extension_ && op.extension_->GetReplay()) return op.RunOperator();
  if (innermost && singleRecords) return op.RunOperator();

  VekReplayFile file;
  file.id = op.GetOperatorId()->ConvertToChar();
  if (!current->Records(file.id)) return op.RunOperator();
  VekExtOzmReplay* replay = nullptr;
  if (!Try(file.id, "not recordable", [&] { replay = op.IsRecordable(file.levelOfRuntime, file.versionOfStream); }) ||
      !replay)
    return op.RunOperator();
  struct Release {
    void operator()(VekExtOzmReplay* object) const { object->Release(); }
  };
  const std::unique_ptr<VekExtOzmReplay, Release> owner(replay);
  const std::string prefix = nextPrefix;
  // Cleared before the operator runs, so that the prefix names this record and not those of inner
  // runs. Runs that returned earlier leave it for the next one.
  nextPrefix[0] = 0;
  const std::unique_ptr<char[]> library(replay->GetSharedlibOfOperator(file.id.c_str()));
  if (!VekFindReplayLoader(library.get(), file.id.c_str())) {
    ReportMissingLoader(file.id);
    return op.RunOperator();
  }
  file.library = library.get();

  // Written before the run, which may change the operator or its inputs.
  const bool inputWritten = Try(file.id, "its inputs could not be written", [&] {
    FillHead(file, op);
    VekOzmStream stream;
    op.WriteInput(stream);
    file.input = GetBytes(stream);
  });
  if (!inputWritten) return op.RunOperator();

  OpenRecord record{innermost};
  const auto save = [&] {
    // Asked only after the run, because the mark may be set at any time during it.
    if (!record.keep && !current->KeepsAll() && file.id != current->keep) return;
    const std::string path = current->folder + "/" + GetFileName(prefix, file.id);
    if (!file.Save(path)) Trace("Record of " + file.id + " dropped, it can not be written to " + current->folder);
  };
  int result = 0;
  try {
    // Ends with the try block, so the record has already left the chain when a handler or the step
    // for the outputs saves it.
    const OpenRecordScope scope(record);
    result = op.RunOperator();
  } catch (VekError::ThrowSmartPtr& caught) {
    // Try keeps a failure to save from replacing the operator's own error, which is then thrown on
    // unchanged.
    Try(file.id, "its error could not be written", [&] { SetError(file, caught.Get()), save(); });
    throw;
  } catch (VekError* error) {
    Try(file.id, "its error could not be written", [&] { SetError(file, error), save(); });
    throw;
  } catch (...) {
    Try(file.id, "its error could not be written", [&] { SetError(file, nullptr), save(); });
    throw;
  }
  // The result is returned even if this step fails; the file is then dropped.
  Try(file.id, "its outputs could not be written", [&] {
    VekOzmStream stream;
    op.WriteOutput(stream);
    file.output = GetBytes(stream);
    save();
  });
  return result;
}
