#pragma once

#include "VekBasicTypes.h"

class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekSoftwareConfiguration;

// The common record and dumps of the tests of two places: their options, and the answer.
namespace VekConfusionAnswer {

void WriteTerms(VekOzmStream& stream, double tolerance, VekSoftwareConfiguration* configuration);
void ReadTerms(VekGeoQBRScaleManager* scale, VekOzmStream& stream, double& tolerance,
               VekSoftwareConfiguration*& configuration);

void Write(VekOzmStream& stream, bool isConfused);
bool Read(VekOzmStream& stream);
uchar Validate(VekOzmStream& stream, VekOzmOutput& out, bool isConfused);  // against the recorded answer
void Tell(VekOzmOutput& out, bool isConfused, const char* place);          // `place` ends the sentence

}  // namespace VekConfusionAnswer
