#pragma once

// How exactly the plane into which a surface is unrolled represents it.
struct VekSurTo2DMappingTypes {
  enum VekMappingValidity { Exact = 0, Unknown = 2 };
};
