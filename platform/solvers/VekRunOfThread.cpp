/*
 * Gives each thread its own record, zeroed before any run starts.
 */
#include "VekRunOfThread.h"

constinit thread_local VekRunOfThread vekRunOfThread{};
