#pragma once

// Exports a name from the shared library; everything else is hidden in it.
#define PELMORA_EXPORT __attribute__((visibility("default")))
