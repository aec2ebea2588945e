// Replays records of operators and tells whether they still give the recorded results.
//
//   pelmora_replay [--batch] RECORD...
//
// To record, run a program with VekOzmDebug=1, OzmReplayDir=FOLDER and OzmReplayKeep=OPERATOR (or "all"). To replay at
// another scale of the model, set VekOzmDebug=1 and OzmScaleValue=SCALE.

#include <cstdio>
#include <cstring>
#include <exception>
#include <string>

#include "VekError.h"
#include "VekOzmOutput.h"
#include "VekReplayOzmRecord.h"
#include "VekUnicodeString.h"

static bool Replay(const char* record, bool batch) {
  VekOzmOutput quiet;
  VekReplayResult result;
  std::string answer = "not loaded";
  try {
    result = VekReplayOzmRecord(record, batch ? quiet : VekOzmOutput::GetOut(), batch);
    if (result.loaded) answer = result.valid ? "valid" : "NOT VALID";
  } catch (VekError::ThrowSmartPtr& caught) {
    answer = caught->GetMessageText().ConvertToChar();
  } catch (const std::exception& caught) {
    answer = caught.what();
  }
  VekOzmOutput::GetOut().Flush();
  if (result.loaded)
    std::printf("%s: %s, the run answered %d after %.6f s\n", record, answer.c_str(), result.runCode, result.seconds);
  else
    std::printf("%s: %s\n", record, answer.c_str());
  return result.loaded && result.valid;
}

int main(int count, char** arguments) {
  bool batch = false;
  int replayed = 0, failed = 0;
  for (int i = 1; i < count; ++i) {
    if (std::strcmp(arguments[i], "--batch") == 0) {
      batch = true;
      continue;
    }
    ++replayed;
    if (!Replay(arguments[i], batch)) ++failed;
  }
  if (replayed == 0) {
    std::fprintf(stderr, "usage: pelmora_replay [--batch] RECORD...\n");
    return 2;
  }
  if (replayed > 1) std::printf("%d of %d records are valid\n", replayed - failed, replayed);
  return failed == 0 ? 0 : 1;
}
