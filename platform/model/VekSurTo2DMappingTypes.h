#pragma once

// How exactly the plane on which a surface is laid shows it.
struct VekSurTo2DMappingTypes {
  enum VekMappingValidity { Exact = 0, Unknown = 2 };
};
