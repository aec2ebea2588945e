/*
 * Writes global mappings to a stream and builds them again from it. Stream puts a version, the
 * creator's name and the library's name before the data that Write adds, and UnStream reads them
 * in the same order and picks the reader by the creator's name.
 */
#include "pelmora/blend/VekSurTo2DGlobalMapping.h"

#include <cstring>
#include <memory>

#include "VekOzmStream.h"
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"
#include "pelmora/blend/VekSurTo2DMapping.h"
#include "pelmora/factories/BlendFactories.h"

constexpr short kVersion = 1;

VEK_CLASS_RECORD(VekSurTo2DGlobalMapping, VekOzmOperator)

void VekSurTo2DGlobalMapping::RemoveLocalMapping(VekSurTo2DMapping* local) const { delete local; }

void VekSurTo2DGlobalMapping::Stream(VekOzmStream& stream, const char*) const {
  const char *creator, *library;
  GetCreatorId(creator, library);
  stream.OpenWriteStreamHeader(kVersion, "");
  stream.WriteShort(kVersion, "iVersion");
  stream.WriteString(creator, "CreatorName");
  stream.WriteString(library, "SharedLibName");
  Write(stream);
  stream.CloseWriteStreamHeader();
}

// The names only choose among known readers. The function named in a stream is never looked up and called.
void VekSurTo2DGlobalMapping::UnStream(VekOzmStream& stream, VekGeoFactory* factory, VekSurTo2DGlobalMapping*& result,
                                       const char*) {
  // The result stays null for another version or an unknown creator, so callers must test it. The
  // header is closed in those cases too.
  result = nullptr;
  stream.OpenReadStreamHeader(kVersion, "");
  const short version = stream.Read<short>();
  if (version == kVersion) {
    const std::string creator = stream.ReadText();
    // Read and dropped, because the reader's own data starts behind it.
    stream.ReadText();  // the library
    if (creator == VekSurTo2DGlobalPlanarMapping::kCreatorName)
      VekReadSurTo2DGlobalPlannarMapping(stream, factory, result);
  }
  stream.CloseReadStreamHeader();
}
