#pragma once

class VekOzmOutput;

// For lines that only developers want to read: the standard output in a process with debugging, else an output that
// writes nowhere.
VekOzmOutput& VekGetDebugTrace();
