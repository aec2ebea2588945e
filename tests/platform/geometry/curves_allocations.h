#pragma once

// How often this thread has called operator new so far.
long CountAllocations();
// Whether operator new of this thread finds no more memory.
void FailAllocations(bool fail);
