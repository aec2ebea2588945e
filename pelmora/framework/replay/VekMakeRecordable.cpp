/*
 * Gives a recording stream runtime level 1, the caller's version, and a new factory.
 */
#include "pelmora/framework/VekMakeRecordable.h"

#include "pelmora/framework/VekGeoStreamFactory.h"

VekExtOzmReplay* VekMakeRecordable(short& levelOfRuntime, short& versionOfStream, short version) {
  levelOfRuntime = 1;
  versionOfStream = version;
  return new VekGeoStreamFactory;
}
