#pragma once

// How often this thread has called operator new so far.
long CountAllocations();
// Whether operator new of this thread finds no more memory, from a number of calls on.
void FailAllocations(bool fail, long after = 0);
