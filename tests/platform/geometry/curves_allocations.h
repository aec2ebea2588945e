#pragma once

// How often this thread has called operator new so far.
long CountAllocations();
