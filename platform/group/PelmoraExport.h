#pragma once

// Marks what a caller of the shared library may use; everything else stays hidden inside it.
#define PELMORA_EXPORT __attribute__((visibility("default")))
