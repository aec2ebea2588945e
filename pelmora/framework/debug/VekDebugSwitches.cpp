/*
 * Turns environment variables into the plain fields that the debug object consults. The
 * constructor asks its reader for each variable and runs one step per group; Search is the matcher
 * that the steps with named items share. Channels must be read before timers, because the timer
 * list is looked at only when the TIMER channel has reached kVerbose.
 */
#include "VekDebugSwitches.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekUnicodeString.h"

namespace {

using Names = VekDebugNames;

// The parts of a list; an empty list has one empty part.
std::vector<std::string> Split(std::string_view list) {
  std::vector<std::string> parts;
  for (;;) {
    // Without a further comma the position is npos and substr takes the rest, so "A,,B" gives "A",
    // "" and "B".
    const size_t comma = list.find(',');
    parts.emplace_back(list.substr(0, comma));
    if (comma == std::string_view::npos) return parts;
    list.remove_prefix(comma + 1);
  }
}

// Parts that ConvertToNum refuses are dropped; the others keep their order and their duplicates.
std::vector<int> ReadIntegers(std::string_view list) {
  std::vector<int> values;
  for (const std::string& part : Split(list)) {
    int value;
    if (VekUnicodeString(part).ConvertToNum(&value)) values.push_back(value);
  }
  return values;
}

// As far as the text goes; 0 without digits.
int ReadInteger(const char* text) {
  // A long may be wider than an int, so the clamp comes before the cast: "99999999999" gives
  // 2147483647.
  return static_cast<int>(std::clamp(std::strtol(text, nullptr, 10), -2147483647L, 2147483647L));
}

}  // namespace

VekDebugSwitches::VekDebugSwitches(const Reader& read) {
  // The array has no initial value in the class, and 0 would be a level, not off.
  std::fill_n(channels, Names::kChannels, kOff);
  if (const char* const path = read("VremTraceFile")) traceFile = path;
  ReadChannels(read);
  ReadFlags(read);
  ReadTunings(read);
  if (const char* const text = read("VremReplayID")) ReadReplayIds(text);
  if (channels[Names::TIMER] >= kVerbose) ReadTimers(read("VremTimer"));
  ReadCaptures(read);
  // Being set is what counts here, not the text: VremNoCount=0 also turns the counts off.
  counts = !read("VremNoCount");
  tags = !read("VremNoTags");
  addresses = !read("VremNoAddr");
  comparesScales = read("VremXscaleCompare") != nullptr;
}

VekDebugSwitches::Found VekDebugSwitches::Search(Kind kind, const char* name, const char* list, int& value) {
  value = 0;
  if (!list || !*list || std::strlen(list) > 1024) return NotListed;
  for (const std::string& item : Split(list)) {
    const size_t equals = item.find('=');
    // Without '=' the position is npos and the whole item is compared. The first item with the
    // name decides: "SSWI=1,SSWI=4" gives 1.
    if (item.compare(0, equals, name) != 0) continue;
    if (equals == std::string::npos) return Listed;
    const int given = ReadInteger(item.c_str() + equals + 1);
    const bool fits = kind == Version || (kind == Trace ? given >= -1 && given <= 5 : given == 0 || given == 1);
    // The name still counts as listed: "SSWI=9" acts like plain "SSWI" and gives kWarnings.
    if (!fits) return Listed;
    value = given;
    return ListedWithValue;
  }
  return NotListed;
}

void VekDebugSwitches::ReadChannels(const Reader& read) {
  const char* const list = read("VremTrace");
  int value;
  const auto apply = [&](const char* name, int* first, int count) {
    const Found found = Search(Trace, name, list, value);
    if (found == Listed) std::fill_n(first, count, kWarnings);
    if (found == ListedWithValue && value >= 0) std::fill_n(first, count, value);
  };
  // ALL goes first so that single names can override it: "ALL=1,SSWI=4" leaves SSWI at 4 and the
  // others at 1.
  apply("ALL", channels, Names::kChannels);
  for (int i = 0; i < Names::kChannels; ++i) apply(Names::channels[i], channels + i, 1);
  // A variable named like a channel puts it at kWarnings, whatever the list gave. The channel
  // without a name is skipped, as it cannot be a variable.
  for (int i = 0; i < Names::kChannels; ++i)
    if (*Names::channels[i] && read(Names::channels[i])) channels[i] = kWarnings;
  // A family of intersections takes the most detailed level of its steps.
  if (channels[Names::SSINT] == kOff)
    channels[Names::SSINT] = std::max({channels[Names::SSWI], channels[Names::SSGEN], channels[Names::PPINT]});
  if (channels[Names::ASINT] == kOff)
    channels[Names::ASINT] = std::max(channels[Names::ASINT_INT], channels[Names::ASINT_PROC]);
  if (const char* const precision = read("VremTracePrecision")) tracePrecision = std::max(ReadInteger(precision), 0);
}

void VekDebugSwitches::ReadFlags(const Reader& read) {
  int value;
  const char* list = read("VremFunctions");
  for (int i = 0; i < Names::kFunctions; ++i)
    functions[i] = Search(Function, Names::functions[i], list, value) != NotListed;
  // The order matters. SSGEN alone first sets SSINT, and SSINT then sets SSWI, so the three flags
  // end up equal.
  if (functions[Names::SSGEN_SurfSwap] || functions[Names::SSWI_SurfSwap]) functions[Names::SSINT_SurfSwap] = 1;
  if (functions[Names::SSINT_SurfSwap]) functions[Names::SSGEN_SurfSwap] = functions[Names::SSWI_SurfSwap] = 1;

  list = read("VremVisual");
  // ALL has to be the whole text here; as one item among others it is just a name that matches
  // nothing.
  const bool all = list && std::strcmp(list, "ALL") == 0;
  for (int i = 0; i < Names::kVisuals; ++i)
    visuals[i] = all || Search(Visual, Names::visuals[i], list, value) != NotListed;

  const Found found = Search(Version, "Flag0", read("VremVersion"), value);
  forcesLevel = found != NotListed;
  // "Flag0=5" forces level 5, while plain "Flag0" forces the level of the build.
  if (forcesLevel) forcedLevel = found == ListedWithValue ? static_cast<short>(value) : VekOzmGetBuildLevel();
}

void VekDebugSwitches::ReadTimers(const char* list) {
  int value;
  for (int i = 0; i < Names::kTimers; ++i) timers[i] = !list || Search(Timer, Names::timers[i], list, value) == Listed;
}

void VekDebugSwitches::ReadTunings(const Reader& read) {
  for (int i = 0; i < Names::kTunings; ++i) {
    const char* const text = read(Names::tunings[i].name);
    // isSet stays false here, which tells an absent variable from one whose value is 0.
    if (!text) continue;
    tunings[i].isSet = true;
    if (Names::tunings[i].isInteger)
      tunings[i].integer = ReadInteger(text);
    else
      tunings[i].real = std::strtod(text, nullptr);
  }
}

// "SSINT=3,7": the third and the seventh run counted on that channel.
void VekDebugSwitches::ReadReplayIds(const char* text) {
  const char* const equals = std::strchr(text, '=');
  if (!equals) return;
  // For "SSINT=3,7" the name is found at 25 and the ids become 3 and 7.
  const std::string_view name(text, static_cast<size_t>(equals - text));
  const auto found = std::find(Names::channels, Names::channels + Names::kChannels, name);
  if (found != Names::channels + Names::kChannels) replayChannel = static_cast<int>(found - Names::channels);
  replayIds = ReadIntegers(equals + 1);
}

void VekDebugSwitches::ReadCaptures(const Reader& read) {
  const char* const mode = read("VekOzmReplay");
  if (!mode || *mode != '4') return;
  if (const char* const list = read("VremReplayTags")) replayTags = ReadIntegers(list);
  // Split gives one empty part for an empty list, which would turn captures on below; hence the
  // test of the first character.
  if (const char* const list = read("VremReplayTypes"); list && *list) replayTypes = Split(list);
  capturesReplays = !replayTags.empty() || !replayTypes.empty();
}
