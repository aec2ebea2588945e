#pragma once

// The status of an object in its container. Implicit objects are working geometry: a removal may cascade to them, and a
// saved file holds them only where an explicit one needs them. The mode never deletes anything by itself.
enum VekOzmMode { VekOzmImplicit = 7, VekOzmExplicit = 8 };
