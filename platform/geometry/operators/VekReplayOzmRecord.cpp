/*
 * Runs a recorded operator again and judges the outcome. The loader rebuilds the operator from the
 * input section; then come the input check, the timed run, the output check and the comparison
 * with the recorded output. Errors in the checks and dumps are printed and do not stop the replay,
 * whereas an error in the run ends it and is compared with the recorded one.
 */
#include "VekReplayOzmRecord.h"

#include <chrono>
#include <optional>
#include <string>

#include "VekExtOzmReplay.h"
#include "VekGuard.h"
#include "VekOzmIsUnderQBR.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReplayFile.h"
#include "VekUnicodeString.h"

namespace {
// Runs a step whose failure stops nothing; false, after a line, when it raised an error.
template <class Step>
bool Try(VekOzmOutput& out, const char* what, Step&& step) {
  VekError* error = VekGuard(step);
  if (!error) return true;
  out << std::string(what) + " raised: " + error->GetMessageText().ConvertToChar() + "\n";
  Flush(error);
  return false;
}

// Whether the run ended as the recorded one did: without an error, or with one of the same class and code.
bool IsSameEnd(const VekReplayFile& file, const VekError* error) {
  // When at least one side has no error, they agree only if both have none.
  if (!error || !file.failed) return !error && !file.failed;
  return file.errorClass == error->IsA() && file.errorCode == error->GetId();
}

VekReplayResult Replay(const VekReplayFile& file, VekOzmStream& input, VekOzmStream& output, VekExtOzmReplay& context,
                       VekOzmOutput& out) {
  VekReplayResult result;
  // The contexts are set before the loader reads, because geometry that is read hands its factory
  // to the replay.
  input.SetReplayContext(&context);
  output.SetReplayContext(&context);
  context.SetOperator(
      context.MakeOperator(file.library.c_str(), file.id.c_str(), input, file.levelOfRuntime, file.versionOfStream));
  VekOzmOperator* op = context.GetOperator();
  if (!op) {
    // The loader is looked up again only to choose the message.
    const bool hasLoader = VekFindReplayLoader(file.library.c_str(), file.id.c_str()) != nullptr;
    out << file.id + " was not loaded" + (hasLoader ? "\n" : ": " + file.library + " has no VekLoad" + file.id + "\n");
    return result;
  }
  result.loaded = true;

  Try(out, "Dump", [&] { op->Dump(out); });
  if (!Try(out, "CheckInput", [&] { result.input = op->CheckInput(out); }))
    result.input = VekOzmOperator::VekCheckWarning;

  const auto start = std::chrono::steady_clock::now();
  VekError* error = VekGuard([&] { result.runCode = context.RunOperator(); });
  result.seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  // This is final only if this run or the recorded one failed; otherwise the comparison of the
  // outputs replaces it.
  result.valid = IsSameEnd(file, error);
  if (error) {
    out << std::string("Run raised ") + error->IsA() + ": " + error->GetMessageText().ConvertToChar() + "\n";
    Flush(error);
    result.runCode = E_FAIL;
    return result;
  }

  Try(out, "DumpOutput", [&] { op->DumpOutput(out); });
  if (!Try(out, "CheckOutput", [&] { result.output = op->CheckOutput(out); }))
    result.output = VekOzmOperator::VekCheckWarning;
  // A failed record has no output section to compare with. Since this run succeeded, the result is
  // already invalid.
  if (file.failed) {
    out << "The recorded run raised " + file.errorClass + ": " + file.errorText + "\n";
    return result;
  }
  // It stays 0 when the comparison raises an error, which makes the result invalid.
  uchar agrees = 0;
  Try(out, "ValidateOutput", [&] { agrees = op->ValidateOutput(output, out, file.versionOfStream); });
  result.valid = agrees != 0;
  return result;
}
}  // namespace

VekReplayResult VekReplayOzmRecord(const char* path, VekOzmOutput& out, bool batch) {
  const VekReplayFile file = VekReplayFile::Load(path);
  // The optional keeps the mark alive until the function ends.
  std::optional<VekOzmIsUnderQBR::Batch> batchMark;
  if (batch) batchMark.emplace();
  // The streams hold what the operator was given (configurations): they go after everything that the context deletes.
  VekOzmStream input(file.input.data(), file.input.size()), output(file.output.data(), file.output.size());
  // Declared last, it is destroyed first, also when an error leaves the function.
  struct Context {
    VekExtOzmReplay* replay = new VekExtOzmReplay;
    ~Context() { replay->Release(); }
  } context;
  return Replay(file, input, output, *context.replay, out);
}
