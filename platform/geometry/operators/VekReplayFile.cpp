/*
 * Writes the record of one operator run to disk and reads it back. Saving puts the fields into a
 * memory stream, places the magic bytes before it and lets the file appear under its final name
 * only when it is complete. Loading takes the whole file into memory, checks the magic bytes and
 * then reads the fields in the same order. The failed flag decides in both directions whether an
 * output section or an error description follows, so the two sides must change together.
 */
#include "VekReplayFile.h"

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <memory>

#include "VekGeometricObjectsInputError.h"
#include "VekGuard.h"
#include "VekMathStream.h"
#include "VekUnicodeString.h"

namespace {
// The mark stands before the stream block, so a foreign file is recognized before anything is
// parsed. It has no terminating zero.
constexpr char kMagic[4] = {'V', 'K', 'R', '1'};
constexpr int kFormat = 1;  // a reader refuses newer ones

// Every failure gives an empty vector, as does an empty file; Load treats them alike.
std::vector<unsigned char> ReadFile(const char* path) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) return {};
  const auto length = std::filesystem::file_size(path, error);
  if (error) return {};
  std::vector<unsigned char> bytes(length);
  std::ifstream file(path, std::ios::binary);
  // This also fails when the file has become shorter since its size was taken.
  if (!file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(length))) return {};
  return bytes;
}

std::vector<unsigned char> ReadSection(VekMathStream& in) {
  size_t length = 0;
  const unsigned char* bytes = in.ReadBytes(length);
  // The bytes are copied because the record outlives the stream, which is local to Load.
  return {bytes, bytes + length};
}

void ReadBlock(VekReplayFile& record, VekMathStream& in) {
  int format = 0, code = 0;
  in.ReadLong(format);
  // The format is tested before any other field is read, since a newer one may arrange them
  // differently. Format 1 passes, 2 raises an error.
  if (format > kFormat) VekGeometricObjectsInputError::Raise("It was written by a newer version");
  in.ReadLong(record.buildLevel);
  record.id = in.ReadText();
  record.library = in.ReadText();
  in.ReadShort(record.levelOfRuntime);
  in.ReadShort(record.versionOfStream);
  in.ReadLong(record.scaleCategory);
  in.ReadDouble(record.scale);
  record.input = ReadSection(in);
  unsigned char failed = 0;
  in.ReadBoolean(failed);
  record.failed = failed != 0;
  if (!record.failed) {
    record.output = ReadSection(in);
    return;
  }
  record.errorClass = in.ReadText();
  in.ReadLong(code);
  // The code travels as a signed number. For example 0x80004005 is stored as -2147467259, and this
  // cast restores it.
  record.errorCode = static_cast<unsigned>(code);
  record.errorText = in.ReadText();
}
}  // namespace

bool VekReplayFile::Save(const std::string& path) const {
  VekMathStream out;
  out.WriteLong(kFormat, "Format");
  out.WriteLong(buildLevel, "BuildLevel");
  out.WriteString(id.c_str(), "Operator");
  out.WriteString(library.c_str(), "Library");
  out.WriteShort(levelOfRuntime, "LevelOfRuntime");
  out.WriteShort(versionOfStream, "VersionOfStream");
  out.WriteLong(scaleCategory, "ScaleCategory");
  out.WriteDouble(scale, "Scale");
  out.WriteBytes(input.data(), input.size(), "Input");
  out.WriteBoolean(failed, "Failed");
  if (failed) {
    out.WriteString(errorClass.c_str(), "ErrorClass");
    out.WriteLong(static_cast<int>(errorCode), "ErrorCode");
    out.WriteString(errorText.c_str(), "ErrorText");
  } else {
    out.WriteBytes(output.data(), output.size(), "Output");
  }
  std::vector<char> block(out.GetLength());
  out.GetMemoryCopy(block.data(), block.size());

  // The temporary name lies in the same folder, so the rename does not have to cross file systems.
  const std::string unfinished = path + ".part";
  {
    std::ofstream file(unfinished, std::ios::binary | std::ios::trunc);
    file.write(kMagic, sizeof kMagic);
    file.write(block.data(), static_cast<std::streamsize>(block.size()));
    // Closing flushes the buffer, so a disk that is full shows up in the test below. It also ends
    // the use of the file before it is removed or renamed.
    file.close();
    if (!file) {
      std::remove(unfinished.c_str());
      return false;
    }
  }
  std::error_code error;
  // An earlier record of the same name is replaced by this step.
  std::filesystem::rename(unfinished, path, error);
  if (error) std::remove(unfinished.c_str());
  return !error;
}

VekReplayFile VekReplayFile::Load(const char* path) {
  // A null path becomes an empty name and ends in the error for unreadable files.
  const std::string name = path ? path : "";
  const std::vector<unsigned char> bytes = ReadFile(name.c_str());
  if (bytes.empty()) VekGeometricObjectsInputError::Raise(("The record " + name + " can not be read").c_str());
  if (bytes.size() < sizeof kMagic || std::memcmp(bytes.data(), kMagic, sizeof kMagic) != 0)
    VekGeometricObjectsInputError::Raise((name + " is not the record of an operator").c_str());
  VekReplayFile record;
  VekError* error = VekGuard([&] {
    VekMathStream in(bytes.data() + sizeof kMagic, bytes.size() - sizeof kMagic);
    ReadBlock(record, in);
  });
  if (error) {
    // The text is copied first, because the error is given up by the next line.
    const std::string reason = error->GetMessageText().ConvertToChar();
    Flush(error);
    VekGeometricObjectsInputError::Raise(("The record " + name + " is damaged: " + reason).c_str());
  }
  return record;
}
