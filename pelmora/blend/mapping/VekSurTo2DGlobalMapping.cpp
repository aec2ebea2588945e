#include "pelmora/blend/VekSurTo2DGlobalMapping.h"

#include <cstring>
#include <memory>

#include "VekOzmStream.h"
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"
#include "pelmora/blend/VekSurTo2DMapping.h"

constexpr short kVersion = 1;

void VekSurTo2DGlobalMapping::RemoveLocalMapping(VekSurTo2DMapping* local) const { delete local; }

void VekSurTo2DGlobalMapping::Stream(VekOzmStream& stream, const char*) const {
  stream.OpenWriteStreamHeader(kVersion, "");
  stream.WriteShort(kVersion, "iVersion");
  stream.WriteString(GetCreatorName(), "CreatorName");
  Write(stream);
  stream.CloseWriteStreamHeader();
}

void VekSurTo2DGlobalMapping::UnStream(VekOzmStream& stream, VekGeoFactory* factory, VekSurTo2DGlobalMapping*& result,
                                       const char*) {
  result = nullptr;
  short version;
  char* text = nullptr;
  stream.OpenReadStreamHeader(kVersion, "");
  stream.ReadShort(version, "iVersion");
  if (version == kVersion) stream.ReadString(text, "CreatorName");
  const std::unique_ptr<char[]> creator(text);
  if (creator && std::strcmp(creator.get(), VekSurTo2DGlobalPlanarMapping::kCreatorName) == 0)
    result = VekSurTo2DGlobalPlanarMapping::Read(stream, factory);
  stream.CloseReadStreamHeader();
}
