#pragma once

class VekOzmOutput;

// For lines that only developers want to read: the standard output in a process with debugging, else one that writes
// nowhere. Errors and warnings go to VekOzmOutput::GetOut.
VekOzmOutput& VekGetBlendTrace();
