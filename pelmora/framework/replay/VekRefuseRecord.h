#pragma once

class VekOzmOperator;

// For loaders that meet a record of an unknown level or version: writes a line to the standard trace output, and
// returns null. The second form is for loaders that check only the level.
VekOzmOperator* VekRefuseRecord(short levelOfRuntime, short versionOfStream);
VekOzmOperator* VekRefuseRecord(short levelOfRuntime);
