#pragma once

// How the extension of a surface is specified.
struct VekExtrapolSurfaceTypes {
  enum VekSurfaceSide {
    LowU = 1,
    HighU,
    LowV,
    HighV,
    LowULowV,
    HighULowV,
    LowUHighV,
    HighUHighV,
    BothU,
    BothV,
    AllSides
  };
  // The meaning of the two numbers of the extension: lengths in space along u and v, or differences of parameters.
  enum VekExtrapolVectForm { LengthForm = 0, ParameterForm = 1, InnerLengthForm = 2 };
};
